// Ammunition in reserve, what may be picked up, and what a dead character leaves behind.
#include <algorithm>

#include "base/bytes.h"
#include "base/random.h"
#include "engine/scene/node.h"
#include "game/characters/player.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/network_game.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

// Null for a number from PL_AMMO_TYPES up, so SetAmmo and CanPickupAmmo can refuse such a type
// before the ammo array is touched.
const s_GM_AmmoType* GetType(u32 ammo) { return ammo < PL_AMMO_TYPES ? GM_weapons.GetAmmoType(ammo) : nullptr; }

// Calls f with each kind of ammunition that carried weapons use, also when several use the same.
template <class F>
void ForEachKind(const c_GM_player& player, F f) {
  // A magazine with ammunition 0 is passed over, and so are numbers from PL_AMMO_TYPES up, so f
  // may index arrays of that size with what it gets.
  for (u32 slot = 0; slot < PL_SLOTS; slot++)
    for (u32 i = 0; i < player.inventory.count[slot]; i++)
      for (const s_GM_Magazine& magazine : player.inventory.weapons[slot][i]->type->magazines)
        if (magazine.ammo && magazine.ammo < PL_AMMO_TYPES) f(magazine.ammo);
}

// Names each kind once, in the order of the slots. GetMissingAmmo depends on that: two weapons
// that share one half-full kind count as 0.5 missing, not as 1.
std::vector<u32> ListKinds(const c_GM_player& player, bool refillable) {
  std::vector<u32> kinds;
  ForEachKind(player, [&](u32 ammo) {
    if (refillable && !GetType(ammo)->refill) return;
    if (std::find(kinds.begin(), kinds.end(), ammo) == kinds.end()) kinds.push_back(ammo);
  });
  return kinds;
}

// Fills these kinds up to the maximum; a weapon that comes with the ammunition is taken into the hands.
void FillUp(c_GM_player* player, const std::vector<u32>& kinds) {
  // The list is finished before the loop starts, so AddWeapon may change the slots without
  // disturbing a walk over them. Kinds that only a weapon added here uses are not filled.
  for (const u32 ammo : kinds) {
    const u32 most = GM_weapons.GetAmmoMax(ammo, player->gnt_player);
    player->inventory.ammo[ammo] = static_cast<i32>(most);
    const u32 weapon = static_cast<u32>(GetType(ammo)->weapon);
    // A kind with a maximum of 0 brings no weapon. One that is carried already is neither added
    // again nor taken into the hands.
    if (most && weapon && !player->inventory.HasWeapon(weapon) && player->inventory.AddWeapon(weapon))
      player->inventory.TakeInHand(weapon, true);
  }
}

// How many items the rounds make, each flung away from the body. Answers the rounds that they hold.
u32 DropRounds(const c_GM_player& player, u32 ammo, u32 weapon) {
  const u32 item_type = GM_items.FindTypeByAmmo(ammo, weapon);
  if (!item_type) return 0;
  const u32 in_item = GM_items.GetType(item_type)->ammo_count;
  if (!in_item) return 0;
  // Only full items are made, and a negative cap counts as 0. With 70 rounds, 30 in an item and a
  // cap of 5 it is min(2, 5) = 2 items, so at most 60 rounds are answered.
  const u32 count =
      std::min(player.inventory.GetAmmo(ammo) / in_item, static_cast<u32>(std::max(GetType(ammo)->drop_cap, 0)));
  u32 dropped = 0;
  for (u32 i = 0; i < count; i++) {
    c_Vector3 place;
    if (!player.GetWorldHipsPos(&place)) place = player.pos + c_Vector3(0, 0, 0.6f);
    s_GM_itemcreate record;
    record.flags = ITEM_C_TEST | ITEM_C_GROUND_TURNED;
    record.type = item_type;
    // Separate declarations fix the order of the random draws as z, y, x. As arguments of the
    // constructor they would be drawn in an unspecified order.
    const float z = GAM_FRandSym(0.25f), y = 0.25f - GAM_FRandSym(0.5f), x = 0.25f - GAM_FRandSym(0.5f);
    record.pos = place + c_Vector3(x, y, z);
    record.velocity = {1 - GAM_FRandSym(2), 1 - GAM_FRandSym(2), 0};
    record.spin = {-2.0f, 0.5f, 0.3f};
    record.net.flags = ITEM_NET_GROUP;
    record.net.group = 257;
    // Rounds count only when their item really came into being, so the answer can be less than
    // count * in_item.
    if (GM_items.Create(record, true)) dropped += in_item;
  }
  return dropped;
}
}  // namespace

// Looks at the magazines of the carried weapons and not at the reserve, so it is true even with no
// rounds left.
bool s_GM_pl_inventory::CarriesAmmoUser(u32 type) const {
  bool found = false;
  ForEachKind(*owner, [&](u32 ammo_kind) { found |= ammo_kind == type; });
  return found;
}

// The reserve is signed. A negative amount and an unknown type both read as 0, which keeps the
// unsigned comparisons elsewhere right.
u32 s_GM_pl_inventory::GetAmmo(u32 type) const {
  return type < PL_AMMO_TYPES ? static_cast<u32>(std::max(ammo[type], 0)) : 0;
}

bool s_GM_pl_inventory::SetAmmo(u32 type, i32 amount, bool take) {
  const s_GM_AmmoType* known = GetType(type);
  if (!known) return false;
  // Sets the amount and doesn't add to it; negative becomes 0, and nothing here holds it to the
  // maximum.
  ammo[type] = std::max(amount, 0);
  // Ammunition that comes with a weapon brings that weapon too, but an amount of 0 doesn't.
  if (amount > 0 && known->weapon) GiveWeapon(static_cast<u32>(known->weapon), take);
  return true;
}

void s_GM_pl_inventory::AddAllAmmo(bool only_for_carried) {
  // Without the flag each known type is set to its maximum, and SetAmmo then also gives the
  // weapons that come with them, without taking them into the hands.
  if (only_for_carried) return FillUp(owner, ListKinds(*owner, false));
  for (u32 type = 0; type < PL_AMMO_TYPES; type++)
    SetAmmo(type, static_cast<i32>(GM_weapons.GetAmmoMax(type, owner->gnt_player)), false);
}

void s_GM_pl_inventory::RefillAmmo() { FillUp(owner, ListKinds(*owner, true)); }

// Uses the same list as RefillAmmo, so it is true just when one of the kinds that RefillAmmo would
// fill is below its maximum.
bool s_GM_pl_inventory::CouldAmmoBeRefilled() const {
  for (const u32 type : ListKinds(*owner, true))
    if (GetAmmo(type) < GM_weapons.GetAmmoMax(type, owner->gnt_player)) return true;
  return false;
}

// Adds up the missing share of each refillable kind: 30 of 120 and 60 of 60 give 0.75 + 0. A
// maximum of 0 is skipped, since it would be a division by zero.
float s_GM_pl_inventory::GetMissingAmmo() const {
  float missing = 0;
  for (const u32 type : ListKinds(*owner, true))
    if (const u32 most = GM_weapons.GetAmmoMax(type, owner->gnt_player))
      missing += 1 - static_cast<float>(GetAmmo(type)) / static_cast<float>(most);
  return missing;
}

bool s_GM_pl_inventory::CanPickupWeapon(u32 type, u32* swap) const {
  if (swap) *swap = 0;
  const c_tweap* wanted = GM_weapons.GetTweap(type);
  if (!wanted || wanted->slot >= PL_SLOTS || HasWeapon(type)) return false;
  const u32 carried = count[wanted->slot];
  // The array holds PL_SLOT_SIZE weapons, so a larger room doesn't count. A full slot is refused
  // before a swap is considered.
  if (carried >= std::min(room[wanted->slot], PL_SLOT_SIZE)) return false;
  if (wanted->slot == 1) return carried == 0;
  if (wanted->slot != 2) return true;
  // Here the stamina decides in place of the number of weapons, and it must be strictly more than
  // the weapon takes.
  if (GNT_game.IsMultiplayer() && owner->pl_flags & PL_WEIGHT_COUNTS) return owner->stamina.Most() > wanted->stamina;
  const u32 limit = GNT_game.weapons_pickup[1];
  if (carried < limit) return true;
  // The answer stays false, but the caller learns which weapon could be exchanged. With a limit of
  // 1 and one carried, that is the first of slot 2; it exists because carried is at least limit,
  // which isn't 0.
  if (limit && swap) *swap = weapons[2][0]->type->id;
  return false;
}

bool s_GM_pl_inventory::CanPickupAmmo(u32 type, u32 amount, u32* swap) const {
  if (swap) *swap = 0;
  const s_GM_AmmoType* known = GetType(type);
  // Any shortage is enough, even if the whole amount doesn't fit: 119 of 120 still accepts an item
  // of 30.
  if (!type || !amount || !known || GetAmmo(type) >= GM_weapons.GetAmmoMax(type, owner->gnt_player)) return false;
  const u32 weapon = static_cast<u32>(known->weapon);
  // When the weapon is carried already, CanPickupWeapon isn't asked and swap stays 0.
  return !weapon || HasWeapon(weapon) || CanPickupWeapon(weapon, swap);
}

void s_GM_pl_inventory::RequestItem(s_GM_item* item, u32 use, bool request_list) {
  if (!GNT_game.IsRunning()) return;
  if (!request_list) owner->pickups.asked = true;
  // Only multiplayer games number their items.
  const u32 id = GNT_game.IsMultiplayer() ? (item->net_object ? item->net_object->id : 0) : SCR_H(item);
  // The item is noted before the request goes out, so a second request for it, or one that finds
  // the list full, sends nothing.
  if (GNT_game.IsMultiplayer() && request_list && !AddPendingItem(id, item->type)) return;
  GNT_SendToServer(CLN_ITEM_PICKUP_REQUEST,
                   s_MSG_ItemPickup{owner->GetNetID(), id, use, static_cast<u32>(request_list)});
}

bool s_GM_pl_inventory::AddPendingItem(u32 item, u32 type) {
  if (owner->pickups.count >= std::size(owner->pickups.pending)) return false;
  for (u32 i = 0; i < owner->pickups.count; i++)
    if (owner->pickups.pending[i].item == item) return false;
  owner->pickups.pending[owner->pickups.count++] = {item, type};
  return true;
}

void s_GM_pl_inventory::RemovePendingItem(u32 item) {
  for (u32 i = 0; i < owner->pickups.count; i++) {
    if (owner->pickups.pending[i].item != item) continue;
    // The last entry fills the gap, so the order isn't kept. One match is all there can be,
    // because AddPendingItem refuses an item that is listed.
    owner->pickups.pending[i] = owner->pickups.pending[--owner->pickups.count];
    return;
  }
}

u32 s_GM_pl_inventory::GetPendingAmmo(u32 type) const {
  u32 sum = 0;
  for (u32 i = 0; i < owner->pickups.count; i++)
    if (const s_GM_itemtype* item = GM_items.GetType(owner->pickups.pending[i].type); item->ammo == type)
      sum += item->ammo_count;
  return sum;
}

void s_GM_pl_inventory::DropInventory(c_weap* weapon) {
  if (!GNT_game.IsServer()) return;
  const c_tweap* type = weapon->type;
  const u16 id = static_cast<u16>(owner->GetNetID());
  // A weapon without an item type isn't dropped itself, but the rounds for its magazines still
  // are, further down.
  if (const u32 item = GM_items.FindTypeByWeap(type->id)) {
    const c_Vector3 spin{GAM_FRandSym(1), GAM_FRandSym(1), GAM_FRandSym(1)};
    const c_Vector3 dir{1 - GAM_FRandSym(2), 1 - GAM_FRandSym(2), 0};
    s_GM_item_state state;
    weapon->GetDropState(&state);
    s_GNT_Drop drop{0, item, id, {}};
    // The order of these fields is the format of the drop's data; whatever reads it has to take
    // them in the same order.
    s_ByteWriter data;
    data.U16(state.rounds[0]);
    data.U16(state.rounds[1]);
    data.U8(state.bayonet);
    data.U8(state.batch);
    drop.data = data.bytes;
    if (GNT_main.server->DropIntoWorld(drop, owner, &dir, &spin))
      GNT_SendToClients(s_GNT_To::All(), SRV_WEAPRELEASE, s_MSG_WeaponRelease{static_cast<u8>(type->id), id});
  }
  // The message carries what DropRounds answers, the rounds in items that were really created; for
  // 0 none is sent.
  for (const s_GM_Magazine& magazine : type->magazines)
    if (const u32 dropped = DropRounds(*owner, magazine.ammo, type->id))
      GNT_SendToClients(s_GNT_To::All(), SRV_AMMOREMOVE,
                        s_MSG_AmmoRemove{static_cast<u8>(magazine.ammo), id, static_cast<u16>(dropped)});
}
