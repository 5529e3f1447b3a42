// The weapons that a character carries: eight slots, each with room for some.
#include <algorithm>

#include "engine/script/handles.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/player.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/players/classes.h"
#include "game/players/messages.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/items.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {
// Slots that SelectWeapon tries in this order when the wanted weapon isn't carried; it falls back
// to no others.
constexpr u8 FALLBACK[] = {2, 1, 0, 3};
// Indexed by slot, the higher number wins. Slots beyond those listed get 0. With slot 3 in hand
// (8), a new weapon of slot 2 (10) is taken, but not the other way round.
constexpr int PRIORITY[PL_SLOTS] = {0, 9, 10, 8, 7};  // of what is taken into the hands at once
}  // namespace

c_weap* s_GM_pl_inventory::AddWeapon(u32 type, const s_GM_item_state* state, u32 script_flag) {
  if (!GM_weapons.GetTweap(type)) return nullptr;
  if (!KeepsWeapon(type)) RemoveWeapon(type);  // one that hasn't fallen yet
  // RemoveAllWeapons raises this counter, so a different value after NewWeap shows that the list
  // was emptied meanwhile, and the new weapon is let go.
  const u32 before = emptied;
  c_weap* weapon = GM_weapons.NewWeap(type, owner, nullptr, state, script_flag);
  if (!weapon) return nullptr;
  const u32 slot = weapon->type->slot;
  // Its script may have given him others in place of all that he had.
  if (slot >= PL_SLOTS || count[slot] >= std::min(room[slot], PL_SLOT_SIZE) || emptied != before) {
    weapon->Release();
    return nullptr;
  }
  // Added at the end, so the places that held and next name stay right.
  return weapons[slot][count[slot]++] = weapon;
}

bool s_GM_pl_inventory::RemoveWeapon(u32 type) {
  u8 slot, index;
  if (!FindWeaponSlot(type, &slot, &index)) return false;
  // Both places follow the weapons that move up. With held at {2, 1}, removing {2, 0} makes it {2,
  // 0}; removing {2, 1} itself leaves no slot chosen.
  for (s_GM_pl_weapsel* const place : {&held, &next}) {
    if (place->Equals({slot, index}))
      *place = {PL_NO_SLOT, 0};
    else if (place->slot == slot && place->index > index)
      place->index--;
  }
  c_weap* weapon = weapons[slot][index];
  std::copy(&weapons[slot][index + 1], &weapons[slot][count[slot]], &weapons[slot][index]);
  weapons[slot][--count[slot]] = nullptr;
  // Released last, when the list is already in order, so whatever this calls doesn't find the
  // weapon there.
  weapon->Release();
  return true;
}

// A copy of the list of weapons, for whoever runs their scripts: those may change what is carried.
struct s_Carried {
  explicit s_Carried(const s_GM_pl_inventory& inventory) {
    for (u32 slot = 0; slot < PL_SLOTS; slot++)
      last = std::copy_n(inventory.weapons[slot], inventory.count[slot], last);
  }
  // A copy's last would still point into the array of the original.
  s_Carried(const s_Carried&) = delete;
  s_Carried& operator=(const s_Carried&) = delete;
  c_weap* const* begin() const { return weapons; }
  c_weap* const* end() const { return last; }

 private:
  c_weap* weapons[PL_SLOTS * PL_SLOT_SIZE];
  c_weap** last = weapons;
};

void s_GM_pl_inventory::RemoveAllWeapons() {
  const s_Carried leaving(*this);
  // Counter and lists are settled before the first Release, so weapons that a script adds during
  // the releases are kept and AddWeapon and GiveStartWeapons can notice the change.
  emptied++;
  std::fill_n(&weapons[0][0], PL_SLOTS * PL_SLOT_SIZE, nullptr);
  std::fill_n(count, PL_SLOTS, 0);
  // This names slot 0 and not PL_NO_SLOT: while the slot is empty there is no current weapon, and
  // the first one added to slot 0 is in hand at once.
  held.slot = held.index = 0;
  for (c_weap* const weapon : leaving) weapon->Release();
}

void s_GM_pl_inventory::TickWeapons(float dt, const s_GM_pl_input* input) {
  const s_GM_veh_seat* seat = owner->link.GetSeat();
  // At another gun none of his own weapons counts as in hand, so none of them gets the input.
  const bool other_gun = owner->link.type == PL_LINK_GUN || (seat && seat->kind == SEAT_GUN);
  for (c_weap* const weapon : s_Carried(*this)) {
    // The copy may still name a weapon that the tick of an earlier one has removed.
    if (GM_IsRetired(weapon)) continue;
    // Asked anew for each weapon, since a tick may change what is in hand.
    const bool in_hand = !other_gun && weapon == owner->GetCurWeapon();
    weapon->DoTick(dt, in_hand, in_hand ? input : nullptr);
  }
}

bool s_GM_pl_inventory::HasWeapon(u32 type) const { return GetWeapon(type) != nullptr; }
// Differs from HasWeapon for a weapon with put_away above 0: that one is still in its slot, but
// AddWeapon may replace it.
bool s_GM_pl_inventory::KeepsWeapon(u32 type) const {
  const c_weap* const weapon = GetWeapon(type);
  return weapon && !(weapon->put_away > 0);
}

c_weap* s_GM_pl_inventory::GetWeapon(u32 type) const {
  u8 slot, index;
  return FindWeaponSlot(type, &slot, &index) ? weapons[slot][index] : nullptr;
}

static c_weap* GetWeaponAt(const s_GM_pl_inventory& carried, s_GM_pl_weapsel place) {
  // An index past the count gives null, so a place may safely name a slot that has been emptied.
  return place.slot < PL_SLOTS && place.index < carried.count[place.slot] ? carried.weapons[place.slot][place.index]
                                                                          : nullptr;
}
c_weap* c_GM_player::GetCurWeapon() const { return GetWeaponAt(inventory, inventory.held); }
// While a weapon is being put away, held still names it, and the choice already made stands in
// next.
c_weap* s_GM_pl_inventory::GetChosen() const { return GetWeaponAt(*this, change == PL_CHANGE_PUT_AWAY ? next : held); }

// When nothing is found, slot and index stay as they were; SelectWeapon passes held itself and
// depends on that.
bool s_GM_pl_inventory::FindWeaponSlot(u32 type, u8* slot, u8* index) const {
  for (u32 s = 0; s < PL_SLOTS; s++)
    for (u32 i = 0; i < count[s]; i++)
      if (weapons[s][i]->type->id == type) {
        *slot = static_cast<u8>(s);
        *index = static_cast<u8>(i);
        return true;
      }
  return false;
}

u32 s_GM_pl_inventory::ListWeaponIds(u32* out, u32 max) const {
  u32 listed = 0;
  for (u32 s = 0; s < PL_SLOTS; s++)
    for (u32 i = 0; i < count[s] && listed < max; i++) out[listed++] = weapons[s][i]->type->id;
  return listed;
}

u32 s_GM_pl_inventory::ListSelectableWeaponIds(u32* out, u32 max) const {
  u32 listed = 0;
  // The limit is tested first, so no script is asked once the list is full.
  for (c_weap* const weapon : s_Carried(*this))
    if (listed < max && weapon->ScrWeap_CanSelect()) out[listed++] = weapon->type->id;
  return listed;
}

// Answers a weapon only if it was carried before. For a new one the answer is null whether or not
// it was added, so a caller has to ask GetWeapon.
c_weap* s_GM_pl_inventory::GiveWeapon(u32 type, bool take) {
  if (c_weap* carried = GetWeapon(type)) return carried;
  const u32* const put_away = GetPutAway();
  // Read before AddWeapon, whose script may change what is in hand. A weapon on its way out counts
  // in place of the current one.
  const c_weap* in_hand = put_away ? GetWeapon(*put_away) : owner->GetCurWeapon();
  const c_weap* added = AddWeapon(type);
  if (!added || !take) return nullptr;
  // Equal priority isn't enough: a second weapon of the same slot stays out of the hands.
  if (in_hand && PRIORITY[in_hand->type->slot] >= PRIORITY[added->type->slot]) return nullptr;
  TakeInHand(type, true);
  return nullptr;
}

void s_GM_pl_inventory::GiveStartWeapons() {
  std::vector<u32> chosen, forced;
  if (const c_GNT_player* const player = owner->gnt_player) {
    chosen = player->info.weapons;
    const bool has_class = GNT_game.IsMultiplayer() && player->IsHuman();
    if (const s_GM_MP_Class* played = has_class ? GM_MP_classes.GetClass(player->info.class_index) : nullptr)
      forced = played->forced_weapons;
  }
  std::erase(chosen, PL_EMPTY_HANDS);  // a script may hand on all that he had
  // Empty hands come exactly once and first: {7, PL_EMPTY_HANDS, 9} becomes {PL_EMPTY_HANDS, 7,
  // 9}. A character without a network player gets them alone.
  chosen.insert(chosen.begin(), PL_EMPTY_HANDS);
  RemoveAllWeapons();
  // Has to be read after RemoveAllWeapons, which raises the counter itself; an earlier value would
  // stop both loops before their first weapon.
  const u32 begun = emptied;  // a weapon's script that arms him anew has the last word
  for (const u32 type : chosen)
    if (emptied == begun) AddWeapon(type);
  for (const u32 type : forced)
    if (emptied == begun && !HasWeapon(type)) AddWeapon(type);
}

void s_GM_pl_inventory::StartWeaponTake(s_GM_pl_weapsel place) {
  change = PL_CHANGE_TAKE;
  held.slot = place.slot;
  held.index = place.index;
  change_time = GM_fpv.SetAction(owner, FPV_TAKE, nullptr, 0);
}

u32 s_GM_pl_inventory::SelectWeapon(u32 type) {
  // Ends a change that is under way; the weapon is in hand at once, without the action that
  // StartWeaponTake sets.
  change = PL_CHANGE_NONE;
  if (FindWeaponSlot(type, &held.slot, &held.index)) return held.index;
  // Takes the first weapon of the first slot that has one. With all four empty, held keeps its old
  // value, and the index answered may belong to no weapon.
  for (const u8 slot : FALLBACK) {
    if (!count[slot]) continue;
    held.slot = slot;
    held.index = 0;
    break;
  }
  return held.index;
}

void c_GM_player::WriteWeaponState(s_MSG_StartStatus* out) const {
  out->health = health.Now();
  for (u32 slot = 0; slot < PL_SLOTS; slot++)
    for (u32 i = 0; i < inventory.count[slot]; i++)
      if (const c_weap& weapon = *inventory.weapons[slot][i]; !(weapon.put_away > 0))
        out->weapons.push_back({weapon.type->id, weapon.bayonet != 0});
  // The weapon being changed to is sent, not the one being put away; 0 means none.
  const c_weap* held = inventory.GetChosen();
  out->held = held ? held->type->id : 0;
  anims.WriteSystemAnims(out);
  move_props.Write(out, ai != nullptr);
}

// What does not fit or is unknown is left out.
void c_GM_player::ReadNetInventory(const s_MSG_StartStatus& m) {
  u32 carried[PL_SLOTS * PL_SLOT_SIZE];
  // Starts with all that is carried, and each type that the message names is crossed off. Carrying
  // 1, 4 and 6 with 4 and 9 named, 4 stays, 9 is added, and 1 and 6 are removed at the end.
  std::vector<u32> unnamed(carried, carried + inventory.ListWeaponIds(carried, std::size(carried)));
  health.Set(std::min(m.health, health.Full()));
  for (const auto& [type, bayonet] : m.weapons) {
    const auto known = std::find(unnamed.begin(), unnamed.end(), type);
    const bool has_it = known != unnamed.end();
    if (has_it) unnamed.erase(known);
    c_weap* const weapon = has_it ? inventory.GetWeapon(type) : inventory.AddWeapon(type);
    // A bayonet in the message counts only for a weapon whose type has one.
    if (weapon) weapon->bayonet = bayonet && weapon->type->bayonet;
  }
  for (const u32 type : unnamed) inventory.RemoveWeapon(type);
  // Follows the removals, since those can shift or clear what is held.
  inventory.SelectWeaponOfType(m.held, true);
  anims.ReadSystemAnims(m);
  move_props.Read(m);
}

// The player takes up again what he dropped when he fell: one item for each of his weapons goes.
void s_GM_pl_inventory::GiveRespawnKit() {
  // The weapons have to come first, because AddAllAmmo(true) fills only the kinds that carried
  // weapons use.
  GiveStartWeapons();
  AddAllAmmo(true);
  SelectWeapon(owner->gnt_player->info.preferred_weapon);
  std::vector<u32> dropped;
  for (const u32 weapon : owner->gnt_player->info.weapons)
    if (const u32 type = GM_items.FindTypeByWeap(weapon)) dropped.push_back(type);
  if (dropped.empty()) return;
  s_GM_item* items[64];
  const u32 found =
      GM_items.FindInSphere({owner->pos, 2}, dropped.data(), u32(dropped.size()), items, std::size(items));
  std::vector<u32> taken;  // handles: the end of one may be that of another
  for (u32 i = 0; i < found; i++) {
    // Each item found uses up one entry of the list. With two weapons of one type and three such
    // items nearby, two items go and the third stays.
    const auto type = std::find(dropped.begin(), dropped.end(), items[i]->type);
    if (type == dropped.end()) continue;
    dropped.erase(type);
    taken.push_back(SCR_H(items[i]));
  }
  for (const u32 handle : taken)
    if (s_GM_item* const item = SCR_P<s_GM_item>(handle)) GM_items.Remove(item, false);
}

void s_GM_pl_inventory::DropWeaponsOnDeath(bool in_coma) {
  if (!owner->gnt_player || owner->gnt_player->info.flags & GNT_INFO_KEEPS_WEAPONS) return;
  const c_GM_player* const own = GNT_players->local_character;
  // In single player an enemy of the local character leaves all its weapons, in a coma as well as
  // dead.
  if (!GNT_game.IsMultiplayer() && own && own->IsEnemy(owner)) {
    // The types are listed first, since each weapon that is dropped leaves the slots.
    u32 types[PL_SLOTS * PL_SLOT_SIZE];
    const u32 carried = ListWeaponIds(types, std::size(types));
    for (u32 i = 0; i < carried; i++)
      if (c_weap* const weapon = GetWeapon(types[i])) DropInventory(weapon);
    return;
  }
  c_weap* const in_hand = owner->GetCurWeapon();
  constexpr u32 LONG_WEAPONS = 2;
  // Everyone else drops at most the weapon in hand: in multiplayer whatever it is, in single
  // player only one from slot 2, and not in a coma.
  if (in_hand && (GNT_game.IsMultiplayer() || (!in_coma && in_hand->type->slot == LONG_WEAPONS)))
    DropInventory(in_hand);
}

void s_GM_pl_inventory::PreloadWeapons() {
  if (!owner->gnt_player) return;
  // Types that the weapon system doesn't know are passed over.
  for (const u32 weapon : owner->gnt_player->info.weapons)
    if (c_tweap* type = GM_weapons.GetTweap(weapon)) type->Preload(owner->IsLocalHuman());
}
