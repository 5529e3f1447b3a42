// What stands in the middle of the picture: an action that is possible now, else the cross-hair.
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/render/scene_draw.h"
#include "engine/render/spanned_width.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/quads.h"
#include "game/characters/player.h"
#include "game/core/module.h"
#include "game/core/settings/known_settings.h"
#include "game/level/save_format.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"

namespace {
// Entry 0, white, also serves for settings outside the table: -1 becomes a huge u32 and fails the
// size test.
constexpr u32 COLOURS[] = {0xFFFFFF, 0xFFFF00, 0x00FF00, 0xFF0000, 0x0000FF};
// Stands in for the recoil spread, so the gap at a gun changes with the view angle and the window
// alone.
constexpr float GUN_SPREAD = 0.03f;

enum e_Sight { NO_SIGHT, ON_FOOT, AT_GUN };

e_Sight GetSight(const c_GM_player& player) {
  switch (player.link.type) {
    case PL_LINK_NONE:
      return ON_FOOT;
    case PL_LINK_GUN:
      return AT_GUN;
    case PL_LINK_VEHICLE: {
      const s_GM_veh_seat* seat = player.link.GetSeat();
      if (!seat || !seat->HasCrosshair()) return NO_SIGHT;
      return seat->gun ? AT_GUN : ON_FOOT;
    }
    default:
      COM_message("Undefined link type: %d", player.link.type);
      return ON_FOOT;
  }
}

// A held command wins over all other tests here, so the cross-hair shows even without a weapon or
// while the player is busy.
bool IsShownOnFoot(const c_GM_player& player) {
  if (player.team_cmd.IsHoldingCommand()) return true;
  const c_weap* weapon = player.GetCurWeapon();
  if (player.aim.weight > 0 || !weapon || player.busy.IsBusy() || player.inventory.change != PL_CHANGE_NONE)
    return false;
  const u32 magazine = std::min(weapon->GetHudMagazineId(), WEAP_MAGAZINES - 1);
  const bool drowned = REN_Get_REN_camera()->water && weapon->type->flags & WTF_NOT_UNDER_WATER;
  return weapon->type->hud[magazine].crosshair && !drowned && !(weapon->flags & WF_ONLY_AIMED);
}
}  // namespace

void c_GM_hud::DrawCrosshair(c_GM_player* player, bool reduced) const {
  if (player->binoculars.up) return;
  const e_Sight sight = GetSight(*player);
  if (sight == NO_SIGHT) return;
  const u32 setting = static_cast<u32>(OPT_GetInt("opt.gen.crosshaircolor"));
  const u32 colour = COLOURS[setting < std::size(COLOURS) ? setting : 0];
  c_HUD_Quads quads(textures[HUD_TEX_MAIN], texture_width[HUD_TEX_MAIN], texture_height[HUD_TEX_MAIN]);

  // An action icon takes the cross-hair's place and ends the drawing. It comes before the on-foot
  // test, so a reduced HUD or a busy player still gets it.
  if (action_hint.shown && GM_save_timer.left <= 0 && action_hint.icon != NO_ICON && !action_hint.shot &&
      player->aim.weight == 0) {
    const float x = GAM_screen_width / 2 - 30, y = GAM_screen_height / 2 - 30;
    // Icons lie eight to a row, 60 texels apart, from v 84 down: icon 10 gives u = 2 * 60 = 120
    // and v = 1 * 60 + 84 = 144.
    const float u = static_cast<float>(action_hint.icon % 8) * 60;
    const float v = static_cast<float>(action_hint.icon / 8) * 60 + 84;
    quads.Add({x, y, x + 60, y + 60}, {u, v, u + 60, v + 60}, GAM_HUD_Colour(colour, opacity * 255));
    return;
  }
  if (sight == ON_FOOT && (reduced || !IsShownOnFoot(*player))) return;

  const bool clear = sight == AT_GUN || player->team_cmd.IsHoldingCommand();
  // On foot without a command the aim weight cannot be above 0 here; weight 0 gives 100, half of
  // the clear 200.
  const float alpha = clear ? 200 : std::floor(player->aim.weight * 100 + 100);
  const u32 argb = GAM_HUD_Colour(colour, alpha * opacity);
  float left, top, width, height;
  I3D_driver->Viewport(&left, &top, &width, &height);
  const float x = left + width / 2, y = top + height / 2;
  width = I3D_SpannedWidth(width, height);
  const float spread = sight == AT_GUN ? GUN_SPREAD : player->recoil.GetSpread();
  // The gap is the spread's share of the view angle, laid on half the width: 0.03 of an angle of 1
  // at width 1000 gives 15. With a negative gap no bar is drawn.
  const float gap = Ratio(spread, player->GetViewZoom() * GAM_properties.fov * DEGREE, -1) * width * 0.5f;
  if (gap < 0) return;
  // At width 1000 a bar is 30 long plus 2.5 at both ends, and its half width is 1.5 + 2.5 = 4.
  const float end = width * 0.03f + gap, thick = width * 0.0025f;
  const float half = 1.5f + thick;
  quads.Add({x - half, y - end - thick, x + half, y - gap + thick}, {70, 318, 77, 333}, argb);
  quads.Add({x - half, y + gap - thick, x + half, y + end + thick}, {70, 343, 77, 358}, argb);
  quads.Add({x - end - thick, y - half, x - gap + thick, y + half}, {54, 334, 69, 341}, argb);
  quads.Add({x + gap - thick, y - half, x + end + thick, y + half}, {79, 334, 94, 341}, argb);
}
