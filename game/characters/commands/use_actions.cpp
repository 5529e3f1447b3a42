// What the use key would do for the local player at this moment.
#include <algorithm>

#include "engine/core/texts.h"
#include "game/ai/agent.h"
#include "game/characters/commands/use_prompt.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/level/level.h"
#include "game/level/physics/doors.h"
#include "game/net/rules/chat_line.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

enum e_Text : u32 {
  TEXT_GIVE_UP = 3105,
  TEXT_TAKE_GUN = 3129,
  TEXT_LEAVE_GUN = 3130,
  TEXT_CLOSE_MENU = 3133,
  TEXT_PUSH = 3135,
  TEXT_PULL = 3137,
  TEXT_DOOR = 3139,
  TEXT_TAKE_ITEM = 3160,
  TEXT_SWAP_ITEM = 3161,
  TEXT_CANNOT_TAKE = 3162,
  TEXT_TAKE_ROUNDS = 3163,
  TEXT_MEDIC = 3185,
  TEXT_AMMO = 3186,
  TEXT_GUNNER = 3187,
  TEXT_NO_VEHICLES = 3520,
};
constexpr u32 MEDICAL_REQUEST = 1, AMMO_REQUEST = 2;  // s_SC_PC_CmdMenu::flags
constexpr float HELP_DISTANCE2 = 3 * 3, ITEM_DISTANCE = 2.5f, ITEM_SPEED2 = 3 * 3;

bool IsAllowed(e_GM_PcSwitch what) {
  // A level without such a record forbids nothing.
  const s_SC_PC_Control* const switches = GM_level.GetPcControl();
  return !switches || switches->allowed[what];
}

std::u16string Format(u32 text, const char16_t* a, const char16_t* b = u"") {
  // The result is limited to this buffer. The text from the table is the format, and `b` matters
  // only for texts with a second place.
  char16_t out[256];
  FMT_16(out, std::size(out), WTXT_Get(text), a, b);
  return out;
}

const char16_t* GetGunName(const c_GM_mwp& gun) {
  const c_tweap* const type = GM_weapons.GetTweap(gun.weapon_type);
  return type ? type->GetUserName() : u"";
}

// One action with the entry that does it and the one that does nothing.
bool Offer(s_GM_pl_prompt* prompt, u32 type, uptr object, std::u16string text, i32 value = 0) {
  // The result is true in every case, so that callers can fill the prompt and report success in
  // one return. `value` comes back to DoUse as the choice.
  prompt->type = type;
  prompt->object = object;
  prompt->Add(value, std::move(text));
  prompt->Close();
  return true;
}

bool CanBeAsked(const c_GM_player& other, u32 request) {
  s_SC_PC_CmdMenu requests;
  GM_level.GetCommandMenu(&requests);
  // In single player the level has to switch each kind of request on; in multiplayer the flags
  // don't matter.
  return other.IsFreeToMove() && (GNT_game.IsMultiplayer() || requests.flags & request);
}

bool OfferHelp(c_GM_player* p, const c_GM_player& other, u32* icon, s_GM_pl_prompt* prompt) {
  c_Vector3 mine, his;
  p->GetBodyPos(&mine);
  other.GetBodyPos(&his);
  if (!p->IsFreeToMove() || other.GetPhase() != e_GM_pl_phase::alive || p->IsEnemy(&other) ||
      mine.Dist2(his) >= HELP_DISTANCE2)
    return false;
  // The order decides when several kinds of help are possible: a comrade with both supplies offers
  // ammunition only to a player who can't be healed at that moment.
  if (CanBeAsked(other, MEDICAL_REQUEST) && other.HasMedicSupplies(true) && p->CanBeHealed()) {
    *icon = PL_ICON_MEDIC;
    return Offer(prompt, PL_USE_MEDIC, 0, WTXT_Get(TEXT_MEDIC));
  }
  if (CanBeAsked(other, AMMO_REQUEST) && other.HasAmmoSupplies(true) && p->inventory.CouldAmmoBeRefilled()) {
    *icon = PL_ICON_AMMO;
    return Offer(prompt, PL_USE_AMMO, 0, WTXT_Get(TEXT_AMMO));
  }
  // Only an AI at a mounted gun can be asked to leave it. RequestGunnerAI repeats these conditions
  // when the choice is made.
  if (other.ai && other.link.type == PL_LINK_GUN && other.ai->props.mwpRange > 0)
    return Offer(prompt, PL_USE_GUNNER, 0, WTXT_Get(TEXT_GUNNER));
  return false;
}

bool OfferInteraction(const c_GM_player& p, const c_GM_player& other, s_GM_pl_prompt* prompt) {
  c_Vector3 mine, his;
  // The distance is taken between the heads. A count of 0 means that the script offers nothing.
  if (!other.interaction.count || !p.GetWorldHeadPos(&mine) || !other.GetWorldHeadPos(&his) ||
      !(mine.Dist(his) < other.interaction.range))
    return false;
  prompt->type = PL_USE_INTERACT;
  prompt->object = other.GetNetID();
  // The value is the index of the text, and the script gets that same number back from DoUse.
  for (u32 i = 0; i < other.interaction.count; i++) prompt->Add(i32(i), WTXT_Get(other.interaction.text[i]));
  prompt->Close();
  return true;
}

bool OfferDoor(const c_Vector3& eye, const c_Vector3& dir, u32* icon, s_GM_pl_prompt* prompt) {
  c_GNT_Door* door = nullptr;
  const u32 action = GNT_doors.FindUsable(eye, dir, &door);
  if (!action) return false;
  if (action == DOOR_RATTLE) {
    *icon = PL_ICON_DOOR;
    return Offer(prompt, PL_USE_DOOR, 0, WTXT_Get(TEXT_DOOR));
  }
  const bool pushes = action == DOOR_PUSH;
  prompt->type = pushes ? PL_USE_DOOR_PUSH : PL_USE_DOOR_PULL;
  // The first entry, value 0, is the movement that was found for the door, so a short press does
  // that. Value 1 is the opposite one, for which DoUse turns the sign of the strength.
  prompt->Add(0, WTXT_Get(pushes ? TEXT_PUSH : TEXT_PULL));
  prompt->Add(1, WTXT_Get(pushes ? TEXT_PULL : TEXT_PUSH));
  prompt->Close();
  return true;
}

bool OfferItem(c_GM_player* p, const c_Vector3& eye, const c_Vector3& dir, u32* icon, s_GM_pl_prompt* prompt) {
  // At 3 m/s or faster no item is offered.
  if (!(p->vel.Length2() < ITEM_SPEED2)) return false;
  s_GM_item* const item = GM_items.FindPickup(eye, dir * ITEM_DISTANCE, p);
  if (!item) return false;
  // True with an empty prompt: while an earlier pickup is pending nothing can be chosen, and the
  // search doesn't go on to guns and vehicles behind the item.
  if (p->pickups.IsWaiting()) return true;
  u32 swap = 0;
  const uptr object = reinterpret_cast<uptr>(item);
  switch (p->inventory.CanUseItem(item, &swap)) {
    case PL_ITEM_UNUSABLE:
      return false;
    // The hint names the item, but choosing it has no effect, because TakeItem stops at this
    // result.
    case PL_ITEM_NOTHING:
      *icon = PL_ICON_REFUSED;
      return Offer(prompt, PL_USE_ITEM, object, Format(TEXT_CANNOT_TAKE, item->GetName()));
    case PL_ITEM_WEAPON:
    case PL_ITEM_AMMO:
      return Offer(prompt, PL_USE_ITEM, object, Format(TEXT_TAKE_ITEM, item->GetName()), 1);
    case PL_ITEM_MAGAZINES:
      return Offer(prompt, PL_USE_ITEM, object, Format(TEXT_TAKE_ROUNDS, item->GetName()), 1);
    default: {
      // The other results are exchanges. `swap` is the weapon type to be given up, and its name is
      // the first in the text.
      const c_tweap* const given = GM_weapons.GetTweap(swap);
      return Offer(prompt, PL_USE_ITEM, object,
                   Format(TEXT_SWAP_ITEM, given ? given->GetUserName() : u"", item->GetName()), 1);
    }
  }
}

bool OfferVehicle(c_GM_player* p, u32* icon, s_GM_pl_prompt* prompt) {
  c_GM_vehicle* vehicle = nullptr;
  const u32 entry = GM_vehicles.FindUnderAim(p, &vehicle, prompt);
  if (entry == VEH_ENTRY_NONE) {
    *prompt = {};
    return false;
  }
  if (GNT_game.IsMultiplayer() && OPT_IsOn("srv.vehiclesdisabled")) {
    // Without entries no menu can open, and the key text alone makes the hint.
    prompt->entries.clear();
    prompt->key_text = WTXT_Get(TEXT_NO_VEHICLES);
    *icon = PL_ICON_REFUSED;
    return true;
  }
  // A vehicle that can't be entered still counts as found, with the sign of refusal.
  if (entry != VEH_ENTRY_FREE) *icon = PL_ICON_REFUSED;
  return true;
}

bool OfferOnFoot(c_GM_player* p, u32* icon, s_GM_pl_prompt* prompt) {
  c_Vector3 eye, angles, dir;
  p->GetWorldViewPos(&eye, &angles);
  c_GM_player::GetDirFromAngles(angles, &dir);
  std::u16string text;
  // The first match wins, from here to the weapon in hand, so the order of these tests is the
  // priority of the actions. An object's own text goes before the one from the table.
  if (const s_GM_ActiveObject* const object = GM_level.FindUseObject(eye, dir, p, icon, &text))
    return Offer(prompt, PL_USE_SCENE_OBJECT, reinterpret_cast<uptr>(object->nod),
                 text.empty() ? std::u16string(WTXT_Get(object->text)) : text);
  *icon = PL_ICON_USE;
  // Needs somebody whom the HUD has as watched. Help goes before the menu that his script offers.
  if (const c_GM_player* const other = GM_hud.GetWatchedPlayer())
    if (OfferHelp(p, *other, icon, prompt) || OfferInteraction(*p, *other, prompt)) return true;
  if (OfferDoor(eye, dir, icon, prompt) || OfferItem(p, eye, dir, icon, prompt)) return true;
  if (c_GM_mwp* const gun = IsAllowed(PC_TAKE_GUN) ? GM_mwps.FindUsable(p) : nullptr)
    return Offer(prompt, PL_USE_TAKE_GUN, reinterpret_cast<uptr>(gun), Format(TEXT_TAKE_GUN, GetGunName(*gun)));
  if (IsAllowed(PC_ENTER_VEHICLE) && OfferVehicle(p, icon, prompt)) return true;
  *icon = PL_ICON_NONE;
  // Comes last, so a weapon's own menu shows only when nothing in the world can be used.
  c_weap* const weapon = p->GetCurWeapon();
  if (!weapon || !weapon->ScrWeap_GetInfo_UseMenu(prompt)) return false;
  prompt->type = PL_USE_WEAPON;
  return true;
}

}  // namespace

void s_GM_pl_prompt::Add(i32 value, std::u16string text) {
  // One slot stays free for the entry that Close adds; what doesn't fit is dropped silently.
  if (entries.size() < PL_PROMPT_ENTRIES - 1) entries.push_back({value, false, 0, std::move(text)});
}
// The value -1 means "do nothing": DoUse returns on it and ShowHint gives it no text.
void s_GM_pl_prompt::Close() { entries.push_back({-1, false, 0, WTXT_Get(TEXT_CLOSE_MENU)}); }

// Runs in each frame for the hint and once more in DoUse to confirm a choice, so it must only look
// and not change anything in the world. Both outputs are reset first and are valid also when it
// returns false.
bool c_GM_player::FindUseActions(u32* icon, s_GM_pl_prompt* prompt) {
  *prompt = {};
  *icon = PL_ICON_NONE;
  if (GM_MP_chat_line.IsOpen()) return false;
  const e_GM_pl_phase phase = GetPhase();
  // In a coma giving up is the sole action, and only until it has been used.
  if (phase == e_GM_pl_phase::coma)
    return !(pl_flags & PL_COMA_ACTION_USED) && Offer(prompt, PL_USE_COMA, 0, WTXT_Get(TEXT_GIVE_UP), 1);
  if (phase == e_GM_pl_phase::dead || ladder.ladder) return false;
  // One who sits at a gun or in a vehicle gets only what concerns that seat; the surroundings
  // aren't searched.
  switch (link.type) {
    case PL_LINK_GUN:
      if (!IsAllowed(PC_LEAVE_GUN)) return false;
      return Offer(prompt, PL_USE_LEAVE_GUN, reinterpret_cast<uptr>(link.gun),
                   Format(TEXT_LEAVE_GUN, GetGunName(*link.gun)));
    case PL_LINK_VEHICLE:
      return link.vehicle->BuildSeatMenu(prompt, link.seat, !(link.seat_lock > 0), IsAllowed(PC_LEAVE_SEAT),
                                         IsAllowed(PC_CHANGE_SEAT));
  }
  return OfferOnFoot(this, icon, prompt);
}

void s_GM_pl_interaction::SetInteraction(const s_SC_P_Interaction* record) {
  // Cleared before the test for null, so a missing record withdraws the menu.
  count = 0;
  if (!record) return;
  // A range of 0 in the record stands for 4.
  range = record->range == 0 ? 4 : record->range;
  // The count is limited to the 8 places of `text`; all 8 are copied, but only the first `count`
  // are offered.
  count = std::min<u32>(record->count, std::size(text));
  std::copy_n(record->texts, std::size(text), text);
}
