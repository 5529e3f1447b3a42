// The weapons that the character carries, while the player chooses one with the wheel.
#include <algorithm>

#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/quads.h"
#include "game/characters/player.h"
#include "game/core/settings/profile_store.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {
constexpr float OPEN_TIME = 3, CLOSING_TIME = 0.25f, BLINK = 0.1f;  // seconds; open: after the last step
constexpr u32 CATEGORIES = 16;
}  // namespace

// Lists the weapons that can be chosen, in the player's own order of categories. Without such
// settings the order of the inventory stays and nothing is left out.
void c_GM_hud::BuildWeaponList(const c_GM_player* player) {
  std::vector<u32>& types = weapon_list.types;
  types.resize(LIST_WEAPONS);
  // The list was first made as large as it can get, to serve as a buffer, and is now cut to the
  // number found.
  types.resize(player->inventory.ListSelectableWeaponIds(types.data(), LIST_WEAPONS));
  u32 order[CATEGORIES], count = CATEGORIES;
  if (!GAM_OPT_GetInventorySettings(order, &count)) return;
  // Answers count for an unknown weapon or a category not in the settings. With the order 3, 1 a
  // weapon of slot 1 gets 1, and one of slot 5 gets 2 and is removed below.
  const auto place = [&](u32 id) {
    const c_tweap* const type = GM_weapons.GetTweap(id);
    return type ? std::find(order, order + count, type->slot) - order : count;
  };
  std::erase_if(types, [&](u32 id) { return place(id) == count; });
  // Stable, so weapons of one category keep the order of the inventory.
  std::stable_sort(types.begin(), types.end(), [&](u32 a, u32 b) { return place(a) < place(b); });
}

// Answers the menu that takes the keys instead, else the place in the list.
u32 c_GM_hud::StepWeaponList(c_GM_player* player, int step) {
  for (u32 slot = 0; slot < HUD_MENUS; slot++)
    if (menus[slot].IsOpen()) return slot;
  // A choice was just made; steps are ignored until its blinking ends.
  if (weapon_list.state == weapon_list.CLOSING) return 0;
  const std::vector<u32>& types = weapon_list.types;
  if (weapon_list.state == weapon_list.CLOSED) {
    BuildWeaponList(player);
    if (types.empty()) return 0;
    const c_weap* const weapon = player->GetCurWeapon();
    weapon_list.state = weapon_list.OPEN;
    // The step that opens the list starts from the weapon in hand and already moves on from it.
    weapon_list.selected = weapon ? weapon->type->id : 0;
  }
  if (types.empty()) return 0;  // all were taken away while it was open
  const auto found = std::find(types.begin(), types.end(), weapon_list.selected);
  const int last = static_cast<int>(types.size()) - 1;
  // Stops at both ends and does not wrap: of four weapons, a step on from 3 stays at 3. If the
  // selected weapon is gone, the first is taken and the step does not count.
  const int at = found == types.end() ? 0 : std::clamp(static_cast<int>(found - types.begin()) + step, 0, last);
  weapon_list.selected = types[at];
  weapon_list.time = OPEN_TIME;
  return static_cast<u32>(at);
}

u32 c_GM_hud::WeaponListPrev(c_GM_player* player) { return StepWeaponList(player, -1); }
u32 c_GM_hud::WeaponListNext(c_GM_player* player) { return StepWeaponList(player, 1); }

void c_GM_hud::WeaponListChoose(c_GM_player* player) {
  const c_weap* const weapon = player->GetCurWeapon();
  s_GM_pl_weapsel place;
  // Changes only to a weapon that is still carried and not already in hand; the list closes either
  // way.
  if (player->inventory.FindWeaponSlot(weapon_list.selected, &place.slot, &place.index) &&
      !(weapon && weapon->type->id == weapon_list.selected))
    player->inventory.ChangeWeapon(&place, true, true, 0);
  weapon_list.state = weapon_list.CLOSING;
  weapon_list.time = CLOSING_TIME;
}

void c_GM_hud::WeaponListClose() {
  weapon_list.state = weapon_list.CLOSED;
  // Necessary, because DrawWeaponList does not ask for the state and draws whatever is in the
  // list.
  weapon_list.types.clear();
}

void c_GM_hud::CheckWeaponList(const c_GM_player* player) {
  // A list that is already closing may finish its blinking.
  if (weapon_list.state != weapon_list.OPEN) return;
  const s_GM_veh_seat* const seat = player ? player->link.GetSeat() : nullptr;
  const bool free_hands = player && player->link.type == PL_LINK_NONE && !player->busy.IsBusy();
  // Stays open just for a local human with free hands or in a gunner's seat.
  if (!player || !player->IsLocalHuman() || !(free_hands || (seat && seat->kind == SEAT_GUNNER))) WeaponListClose();
}

void c_GM_hud::TickWeaponList(float dt) {
  if (weapon_list.state == weapon_list.CLOSED) return;
  const c_GM_player* const player = GNT_players->local_character;
  weapon_list.time -= dt;
  // The time ends both states: an open list after the last step, a closing one after its blinking.
  if (!player || player->team_cmd.IsHoldingCommand() || weapon_list.time <= 0) return WeaponListClose();
  // Rebuilt in every tick, so weapons gained or lost meanwhile show up.
  BuildWeaponList(player);
}

void c_GM_hud::DrawWeaponList() const {
  const bool closing = weapon_list.state == weapon_list.CLOSING;
  const float right = GetWidth() - 10;
  float y = 10;
  for (const u32 id : weapon_list.types) {
    c_tweap* const type = GM_weapons.GetTweap(id);
    if (!type) return;
    const bool selected = id == weapon_list.selected;
    float alpha = opacity * 255;
    if (closing && selected)
      alpha = std::fmod(weapon_list.time, BLINK) > BLINK / 2 ? 255 : 0.3f * 255;
    else if (closing)
      alpha = weapon_list.time * 4 * 255;
    u32 width, height;
    I3D_driver->TextureSize(type->hud_icon, &width, &height);
    // The icon's right half is the picture for the selected weapon, the left half for the others.
    const float half = static_cast<float>(height) / 2, u = selected ? 0.5f : 0;
    const s_HUD_Rect place{right - static_cast<float>(width), y, right, y + half};
    GAM_HUD_KeepFree(place);
    c_HUD_Quads(type->hud_icon, 1, 1).Add(place, {u, 0, u + 0.5f, 1}, GAM_HUD_Colour(HUD_WHITE, alpha));
    y += half + 2;
  }
}
