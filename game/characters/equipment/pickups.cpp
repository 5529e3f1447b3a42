// Taking things up: ammunition that lies at the feet, weapons and magazines through the use key.
#include <algorithm>
#include <cstring>
#include <span>

#include "engine/core/texts.h"
#include "engine/script/handles.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

// Moves ammunition and weapons that lie in the level into a character's inventory, and keeps the
// server's count of his reserves up to date. CheckPickups searches around the feet and requests
// ammunition that fits, while CanUseItem grades one item into a use code. PickupItem takes such a
// code with the item's id, and ApplyItem carries it out through TakeAmmoOf or TakeWeapon. Both end
// in AddAmmo, which caps the new total and reports it in multiplayer.
constexpr float REACH = 0.45f, STEP2 = 0.05f * 0.05f;
constexpr u32 SOUND_TAKEN = 507;

void ShowTaken(const c_GM_player& p, const char16_t* name) {
  if (!p.IsLocalPlayer()) return;
  GAM_HUD_PlaySound(SOUND_TAKEN);
  GAM_HUD_ShowTaken(name);
}
void ShowAmmoTaken(const c_GM_player& p, u32 type) {
  if (const s_GM_AmmoType* const kind = GM_weapons.GetAmmoType(type)) ShowTaken(p, WTXT_Get(kind->name_text));
}

// The weapons that use this ammunition, and the one that its item names, hear of it; they may change what he carries.
void TakeAmmoOf(c_GM_player* p, const s_GM_item* item, u32 ammo, u32 count, bool report) {
  p->inventory.AddAmmo(ammo, i32(count), report);
  ShowAmmoTaken(*p, ammo);
  const u32 named = GM_items.GetType(item->type)->weapon_callback;
  u32 carried[PL_SLOTS * PL_SLOT_SIZE];
  // The ids are copied before the first callback runs, because a callback may change the
  // inventory. For the same reason each id is looked up again, and one that has gone meanwhile is
  // passed over.
  for (const u32 id : std::span(carried, p->inventory.ListWeaponIds(carried, std::size(carried)))) {
    c_weap* const weapon = p->inventory.GetWeapon(id);
    if (weapon && (id == named || std::ranges::count(weapon->type->magazines, ammo, &s_GM_Magazine::ammo)))
      weapon->ScrWeap_AmmoPickCallback(SCR_H(item), count);
  }
}

// The rounds that a loose weapon still holds. False when nothing is known of them.
bool GetRounds(const s_GM_item& item, s_GM_item_state* out) {
  // With too little data *out stays as it was, so callers must test the answer before they read
  // the state.
  if (item.data.size() < sizeof *out) return false;
  memcpy(out, item.data.data(), sizeof *out);
  return true;
}

void TakeWeapon(c_GM_player* p, const s_GM_item& item, const s_GM_itemtype& type, u32 use) {
  s_GM_item_state state;
  const bool known = GetRounds(item, &state);
  c_weap* const weapon = p->inventory.AddWeapon(type.weapon, known ? &state : nullptr);
  // Without room or with an unknown type nothing has been sent yet, so the server hears nothing of
  // the attempt.
  if (!weapon) return;
  const bool swapped = use == PL_ITEM_SWAP_WEAPON;
  // The type and the swap flag share one 16-bit field. The rounds start at zero and stay so when
  // the item's state is not known.
  s_MSG_WeaponPickup message{u16(p->GetNetID()), u16(type.weapon | (swapped ? MSG_WEAPON_TAKE : 0)), {}};
  if (known) {
    message.ammo[0] = u16(state.rounds[0]);
    message.ammo[1] = u16(state.rounds[1]);
  }
  GNT_SendToServer(CLN_WEAPPICKUP, message);
  if (weapon->bayonet) GNT_SendToServer(CLN_WEAPBAYONETCHANGE, s_MSG_PlayerWeapon{message.player, u16(type.weapon)});
  // After a swap the new weapon is taken at once; otherwise the one in hand is put away first.
  // TakeInHand tells the server nothing, hence the call after it.
  p->inventory.TakeInHand(type.weapon, swapped);
  p->inventory.TellWeapon(type.weapon);
  // Only what the new weapon did not accept goes to the reserve: with 30 rounds in the item and 20
  // in the weapon, 10 are added.
  for (u32 i = 0; known && i < WEAP_MAGAZINES; i++)  // what has no magazine is used up from the pockets
    if (state.rounds[i] > weapon->rounds[i])
      p->inventory.AddAmmo(weapon->type->magazines[i].ammo, i32(state.rounds[i] - weapon->rounds[i]), false);
  ShowTaken(*p, weapon->type->GetUserName());
}

}  // namespace

// --- reserves ---

static bool ReportAmmo(const c_GM_player* p, u32 type) {
  constexpr u32 MOST_SENT = 4095;  // counts travel in 12 bits
  // True means multiplayer, not that a message went out: a type of 64 or more is passed over and
  // still answers true. A total of 5000 is sent as 4095.
  if (!GNT_game.IsMultiplayer()) return false;
  if (type < PL_AMMO_TYPES)
    GNT_SendToServer(CLN_AMMOCHANGE, s_MSG_Ammo{p->GetNetID(), type, std::min(p->inventory.GetAmmo(type), MOST_SENT)});
  return true;
}

bool s_GM_pl_inventory::TakeAmmo(u32 type, i32 amount, bool report) {
  const i32 before = i32(GetAmmo(type));
  // The reserve stops at zero: taking 8 from 5 leaves 0.
  SetAmmo(type, std::max(before - amount, 0), false);
  // True only when a report was asked for and none was made, because the amount is zero or the
  // game is not multiplayer. With `report` false ReportAmmo is not even called.
  return report && !(amount && ReportAmmo(owner, type));
}

bool s_GM_pl_inventory::AddAmmo(u32 type, i32 amount, bool take) {
  const i32 before = i32(GetAmmo(type)), most = i32(GM_weapons.GetAmmoMax(type, owner->gnt_player));
  const c_weap* const in_hand = owner->GetCurWeapon();
  // The sum is made in 64 bits so that a huge amount can't overflow before the cap. With 90
  // carried, a maximum of 100 and 30 added, the total becomes 100.
  const bool result = SetAmmo(type, i32(std::min(i64{before} + amount, i64{most})), take);
  // A full reserve does not change and so causes no message.
  const bool is_reported = i32(GetAmmo(type)) != before && ReportAmmo(owner, type);
  const c_weap* const taken = owner->GetCurWeapon();
  if (taken && taken != in_hand) TellWeapon(taken->type->id);  // it has come with them
  return !is_reported && result;
}

// --- things that lie about ---

void s_GM_pl_inventory::CheckPickups(float) {
  // Both sides are squared distances, so a new search needs a move of more than 0.05. The far-off
  // starting value of checked_pos lets the first call through.
  if (!(owner->pos.Dist2(owner->pickups.checked_pos) > STEP2)) return;
  owner->pickups.checked_pos = owner->pos;
  s_GM_item* items[64];
  const u32 found = GM_items.EnumInSphere({owner->pos, REACH}, items, std::size(items));
  for (u32 i = 0; i < found; i++) {
    const u32 type = GM_items.GetType(items[i]->type)->ammo;
    const s_GM_AmmoType* const kind = type ? GM_weapons.GetAmmoType(type) : nullptr;
    // Requested rounds count as carried until the request is settled. With a maximum of 100, 60
    // carried and 40 pending, nothing more is asked for.
    if (!kind || GetAmmo(type) + GetPendingAmmo(type) >= GM_weapons.GetAmmoMax(type, owner->gnt_player)) continue;
    u32 swap = 0;
    // Ammunition that brings a weapon along needs that weapon carried already or room for it. The
    // swap answer is dropped, so walking over an item never costs a carried weapon.
    if (!kind->weapon || HasWeapon(u32(kind->weapon)) || CanPickupWeapon(u32(kind->weapon), &swap))
      RequestItem(items[i], PL_ITEM_AMMO, true);
  }
}

u32 s_GM_pl_inventory::CanUseItem(s_GM_item* item, u32* swap) {
  const s_GM_itemtype& type = *GM_items.GetType(item->type);
  *swap = 0;
  if (type.weapon) {
    // The order is the preference: the whole weapon, then an exchange for a carried one, then only
    // the rounds in it.
    if (CanPickupWeapon(type.weapon, swap)) return PL_ITEM_WEAPON;
    if (*swap) return PL_ITEM_SWAP_WEAPON;
    const c_tweap* const weapon = GM_weapons.GetTweap(type.weapon);
    s_GM_item_state state;
    // CanPickupAmmo may leave a type in *swap when it refuses. The reset after the loop keeps that
    // from being read as an exchange for the item's own ammunition below.
    if (weapon && GetRounds(*item, &state))
      for (u32 i = 0; i < WEAP_MAGAZINES; i++)
        if (CanPickupAmmo(weapon->magazines[i].ammo, state.rounds[i], swap)) return PL_ITEM_MAGAZINES;
    *swap = 0;
  }
  if (type.ammo) {
    if (CanPickupAmmo(type.ammo, type.ammo_count, swap)) return PL_ITEM_AMMO;
    if (*swap) return PL_ITEM_SWAP_AMMO;
  }
  // "Nothing" is an item of a usable kind of which he can take nothing now; PickupItem ignores
  // both of these answers.
  return type.weapon || type.ammo ? PL_ITEM_NOTHING : PL_ITEM_UNUSABLE;
}

void s_GM_pl_inventory::ApplyItem(s_GM_item* item, u32 use, bool request_list) {
  const s_GM_itemtype& type = *GM_items.GetType(item->type);
  switch (use) {
    case PL_ITEM_AMMO:
    case PL_ITEM_SWAP_AMMO: {
      s_GM_item_state state;
      // For an item that names both a weapon and ammunition, a carried weapon of that type takes
      // over the stored rounds: they replace its own and are not added.
      if (c_weap* const carried = type.weapon ? GetWeapon(type.weapon) : nullptr; carried && GetRounds(*item, &state)) {
        carried->rounds[0] = state.rounds[0];
        carried->rounds[1] = state.rounds[1];
      }
      return TakeAmmoOf(owner, item, type.ammo, type.ammo_count, request_list);
    }
    case PL_ITEM_MAGAZINES: {
      const c_tweap* const weapon = GM_weapons.GetTweap(type.weapon);
      s_GM_item_state state;
      if (!weapon || !GetRounds(*item, &state)) return;
      for (u32 i = 0; i < WEAP_MAGAZINES; i++)
        if (state.rounds[i]) TakeAmmoOf(owner, item, weapon->magazines[i].ammo, state.rounds[i], request_list);
      return;
    }
    case PL_ITEM_WEAPON:
    case PL_ITEM_SWAP_WEAPON:
      return TakeWeapon(owner, *item, type, use);
  }
}

void s_GM_pl_inventory::PickupItem(u32 id, u32 use, bool request_list) {
  // The id is a network id in multiplayer and a script handle otherwise.
  s_GM_item* const item = GNT_game.IsMultiplayer() ? GM_items.FindByNetId(id) : SCR_P<s_GM_item>(id);
  if (!request_list) owner->pickups.asked = false;
  // The pending entry goes even when the item no longer exists, or its rounds would go on counting
  // in GetPendingAmmo.
  if (request_list && GNT_game.IsMultiplayer()) RemovePendingItem(id);
  if (item && use > PL_ITEM_NOTHING) ApplyItem(item, use, request_list);
}
