// Health and stance at the lower left, ammunition and guns at the lower right, who else sits in the vehicle.
#include <algorithm>
#include <cmath>

#include "base/format.h"
#include "base/random.h"
#include "engine/core/texts.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/players/player.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {
constexpr float BAR = 196;           // longest fill, in texels and on the screen
constexpr float FULL_STAMINA = 380;  // fills its bar
constexpr u32 HIDDEN_ICON = 0xFFFF;
constexpr float AMMO_SIZE = 1.2f;  // of its numbers
constexpr u32 TEXT_AIR = 3191, TEXT_AIR_IN_SEAT = 3192;

// Indexed by the stance. The figures differ in width, 63, 67 and 136, and the strip behind them is
// sized from the one that is drawn.
constexpr s_HUD_Rect STANCES[] = {{0, 0, 63, 84}, {63, 0, 130, 84}, {128, 0, 264, 84}};
constexpr s_HUD_Rect LYING_DEAD{264, 0, 350, 84};

// The part `from` to `to` (0 to 1) of a bar; the texture's row is `v0` to `v1`.
void AddBar(c_HUD_Quads* quads, float y0, float y1, float from, float to, float v0, float v1, u32 argb) {
  to = std::min(to, 1.0f);
  // Screen and texture advance by the same amount, so a shorter bar is cut off and not squeezed:
  // from 0 to 0.5 it covers 14 to 112 on the screen and 8 to 106 in the texture. Shares above 1
  // are cut to the full bar, and an empty or reversed span draws nothing.
  if (to > from) quads->Add({14 + from * BAR, y0, 14 + to * BAR, y1}, {8 + from * BAR, v0, 8 + to * BAR, v1}, argb);
}

void DrawHealth(c_HUD_Quads* quads, const c_GM_player& player, float y, u32 argb) {
  quads->Add({10, y, 214, y + 21}, {4, 424, 208, 445}, argb);
  const float health = player.health.Share();
  // In a coma the bar shows what is left on the way from 0 down to -1: a health of -0.25 fills
  // three quarters, 147 pixels.
  if (player.GetPhase() == e_GM_pl_phase::coma) return AddBar(quads, y + 4, y + 17, 0, 1 + health, 390, 403, argb);
  // In the remaining phases the frame stays empty.
  if (player.GetPhase() != e_GM_pl_phase::alive) return;
  // The kept share is drawn from the right end, so 0.2 covers 0.8 to 1. It comes before the
  // health, which is painted over it where the two meet.
  if (player.health.KeptShare() > 0) AddBar(quads, y + 4, y + 17, 1 - player.health.KeptShare(), 1, 390, 403, argb);
  AddBar(quads, y + 4, y + 17, 0, health, 407, 420, argb);
}

void DrawStance(c_HUD_Quads* quads, const c_GM_player& player, float y, u32 argb) {
  const bool alive = player.GetPhase() == e_GM_pl_phase::alive;
  // A stance above 2 uses the last figure instead of reading past the table.
  const s_HUD_Rect& figure = alive ? STANCES[std::min(player.stance.now, 2u)] : LYING_DEAD;
  // The strip is 8 wider than the figure, 4 on each side, and takes its opacity from the alpha of
  // the figure's colour.
  GAM_HUD_DrawStrip({10, y - 90, 18 + figure.x1 - figure.x0, y}, static_cast<float>(argb >> 24) / 255);
  quads->Add({14, y - 86, 14 + figure.x1 - figure.x0, y - 2}, figure, argb);
}

// Shows the air that is left above the stance, while the head is under water.
void DrawAir(c_HUD_Quads* quads, const c_GM_player& player, float y, float alpha) {
  constexpr u32 AIR = 0xA0E0FF, SHORT = 0xFF6040;
  const float left = player.breath.AirLeft();
  // The advice turns from white to the warning colour once no air is left.
  const u32 colour = GAM_HUD_Colour(left > 0 ? HUD_WHITE : SHORT, alpha);
  const u32 advice = player.link.type == PL_LINK_NONE ? TEXT_AIR : TEXT_AIR_IN_SEAT;
  GAM_HUD_DrawLine(14, y - 135, 1, colour, GAM_HUD_NameKeys(WTXT_Get(advice)).c_str());
  quads->Add({10, y - 110, 214, y - 89}, {4, 473, 208, 494}, GAM_HUD_Colour(HUD_WHITE, alpha));
  AddBar(quads, y - 106, y - 93, 0, left, 383, 385, GAM_HUD_Colour(AIR, alpha));
}
}  // namespace

void c_GM_hud::DrawHealthPanel(const c_GM_player* player, const s_Switches& switches) const {
  // The reduced display still shows the panel in a coma. `player` is used without a test, so it
  // must not be null.
  if (switches.reduced && player->GetPhase() != e_GM_pl_phase::coma) return;
  const auto colour = [&](u32 value) { return GAM_HUD_Colour(HUD_WHITE, values[value].Steady(opacity)); };
  const float y = GetHeight() - 30;
  // Entered before anything is drawn, so that text placed later avoids the panel. It reaches down
  // to y + 26, where the thin bar for the rank ends.
  GAM_HUD_KeepFree({10, y - 86, 214, y + 26});
  const u32 health_colour = colour(HUD_VALUE_HEALTH);
  c_HUD_Quads quads(textures[HUD_TEX_MAIN], 512, 512);
  DrawHealth(&quads, *player, y, health_colour);
  // In a vehicle its health takes the place of stance and stamina, in the colour of the player's
  // own health so that both fade together.
  if (player->link.type == PL_LINK_VEHICLE && player->link.vehicle) {
    quads.Add({10, y - 27, 214, y - 6}, {4, 473, 208, 494}, health_colour);
    AddBar(&quads, y - 23, y - 10, 0, player->link.vehicle->health, 456, 469, health_colour);
  } else {
    DrawStance(&quads, *player, y, colour(HUD_VALUE_STANCE));
    if (!switches.no_panels) {
      // Both stamina bars start at the left end, so the limit is drawn first and the present
      // amount over it. A limit of 380 fills the whole bar, 190 left covers half of it, 98 pixels;
      // in the other order the limit would hide the amount.
      AddBar(&quads, y - 5, y - 1, 0, player->stamina.Most() / FULL_STAMINA, 374, 378, colour(HUD_VALUE_STAMINA));
      AddBar(&quads, y - 5, y - 1, 0, player->stamina.Left() / FULL_STAMINA, 382, 386, colour(HUD_VALUE_STAMINA));
    }
  }
  if (player->breath.under && player->GetPhase() == e_GM_pl_phase::alive)
    DrawAir(&quads, *player, y, values[HUD_VALUE_HEALTH].Steady(opacity));
  if (GNT_game.IsMultiplayer() && player->gnt_player)
    AddBar(&quads, y + 23, y + 26, 0, player->gnt_player->score.RankProgress(), 449, 452,
           colour(HUD_VALUE_RANK_POINTS));
}

// ---- ammunition ----

static const c_tweap::s_Hud* GetWeaponHud(const c_GM_player* player, u32* magazine) {
  const c_weap* const weapon = player->GetCurWeapon();
  // Without a weapon `*magazine` is not set, so callers may read it just when the result is not
  // null. A result also proves that there is a current weapon and that the index fits its
  // magazines, and callers rely on both without testing again.
  if (!weapon) return nullptr;
  *magazine = weapon->GetHudMagazineId();
  return *magazine < WEAP_MAGAZINES ? &weapon->type->hud[*magazine] : nullptr;
}

i32 c_GM_hud::GetMagazineRounds(const c_GM_player* player) const {
  u32 magazine;
  const c_tweap::s_Hud* const hud = GetWeaponHud(player, &magazine);
  // 0 stands for an empty magazine as well as for a weapon that shows none.
  return hud && hud->magazine_icon < NO_ICON ? static_cast<i32>(player->GetCurWeapon()->rounds[magazine]) : 0;
}

i32 c_GM_hud::GetReserveAmmo(const c_GM_player* player, u32* icon) const {
  u32 magazine;
  const c_tweap::s_Hud* const hud = GetWeaponHud(player, &magazine);
  if (!hud) return 0;
  // A weapon may dictate the number, which then replaces the count from the inventory, even where
  // the type has no icon for a reserve. If it is to be random, each call gives another one and the
  // icon is exchanged, provided that the caller passed one.
  if (const auto& given = player->GetCurWeapon()->hud_reserve; given.on) {
    if (given.random && icon) *icon = HIDDEN_ICON;
    return given.random ? crt_rand() : given.value;
  }
  if (hud->reserve_icon >= NO_ICON) return 0;
  const s_GM_Magazine& kind = player->GetCurWeapon()->type->magazines[magazine];
  const u32 count = player->inventory.GetAmmo(kind.ammo);
  // Counted in magazines, a partly filled one counts as whole: 31 rounds at 30 each give (31 + 29)
  // / 30 = 2. A capacity of 0 falls back to single rounds and so avoids a division by zero.
  return static_cast<i32>(hud->in_magazines && kind.capacity ? (count + kind.capacity - 1) / kind.capacity : count);
}

void c_GM_hud::DrawAmmoPanel(const c_GM_player* player, bool reduced) const {
  // At a fixed gun the heat is shown even in the reduced display, while a gun in a vehicle seat is
  // left out there.
  if (player->link.type == PL_LINK_GUN) return DrawGunHeat(player->link.gun);
  if (const s_GM_veh_seat* seat = player->link.GetSeat()) {
    if (seat->kind == SEAT_GUN && !reduced) DrawGunHeat(seat->gun);
    // Of those in a vehicle seat, just the gunner kind goes on to the ammunition of the player's
    // own weapon.
    if (seat->kind != SEAT_GUNNER) return;
  }
  u32 magazine;
  const c_tweap::s_Hud* const hud = GetWeaponHud(player, &magazine);
  if (!hud) return;
  const float x = GetWidth() - 58;
  const auto draw = [&](u32 icon, float y, i32 number, float alpha) {
    // Leaves before the strip is entered, so an invisible number pushes no text aside.
    if (icon >= NO_ICON || !(alpha > 0)) return;
    const s_HUD_Rect strip{x - 52, y + 2, x + 54, y + 52};
    GAM_HUD_KeepFree(strip);
    GAM_HUD_DrawStrip(strip, alpha / 255);
    // Eight icons to a row, with the first row at 204: icon 11 is column 3 in row 1, at 180, 264.
    const float u = static_cast<float>(icon % 8) * 60, v = static_cast<float>(icon / 8) * 60 + 204;
    c_HUD_Quads(textures[HUD_TEX_MAIN], 512, 512)
        .Add({x, y, x + 60, y + 60}, {u, v, u + 60, v + 60}, GAM_HUD_Colour(HUD_WHITE, alpha));
    const std::string text = FMT_Text("%d", number);
    // The number ends where the icon begins, so it grows to the left as it gets longer.
    I3D_driver->Text(x - I3D_driver->TextWidth(2, AMMO_SIZE, text.c_str()), y + 10, 2, AMMO_SIZE, AMMO_SIZE,
                     GAM_HUD_Colour(HUD_TEXT_GREEN, alpha), text.c_str());
  };
  const s_Value& reserve = values[HUD_VALUE_RESERVE];
  u32 reserve_icon = hud->reserve_icon;
  // Has to run before the drawing, as it may exchange `reserve_icon`.
  const i32 in_reserve = GetReserveAmmo(player, &reserve_icon);
  // In the reduced display the reserve uses FlashOnly, and the magazine is left out altogether.
  draw(reserve_icon, GetHeight() - 58, in_reserve, reduced ? reserve.FlashOnly(opacity) : reserve.Steady(opacity));
  if (!reduced)
    draw(hud->magazine_icon, GetHeight() - 108, GetMagazineRounds(player), values[HUD_VALUE_MAGAZINE].Steady(opacity));
}

// Guns that can overheat show their heat, slow ones how long the next shot takes.
void c_GM_hud::DrawGunHeat(const c_GM_mwp* gun) const {
  if (!gun || !gun->weapon) return;
  const c_weap& weapon = *gun->weapon;
  const bool heats = gun->heat_per_shot > 0;
  // A gun that does not heat gets a display just if its first batch fires at a rate below 2; one
  // without batches gets none.
  if (!heats && (weapon.type->batches.empty() || weapon.type->batches[0].rate >= 2)) return;
  // For guns without heat, `hud_next_shot` is itself the share as long as it is below 2. From 2 on
  // the share follows from the readiness: 0.25 gives 0.75.
  const float share = std::clamp(heats                      ? gun->heat
                                 : weapon.hud_next_shot < 2 ? weapon.hud_next_shot
                                                            : 1 - weapon.readiness,
                                 0.0f, 1.0f);
  const float x = GetWidth() - 115, y = GetHeight() - 30, v = heats ? 23.0f : 44.0f;
  c_HUD_Quads quads(textures[HUD_TEX_GUN_HEAT], texture_width[HUD_TEX_GUN_HEAT], texture_height[HUD_TEX_GUN_HEAT]);
  quads.Add({x + 1, y + 1, x + 105, y + 21}, {1, 1, 105, 21}, 0xFFFFFFFF);
  // Like the other bars, the fill is cut at the share and not squeezed: half is 50.5 of 101
  // pixels. The row at 23 is for heat, the one at 44 for the next shot.
  quads.Add({x + 2, y + 2, x + 2 + share * 101, y + 19}, {2, v, 2 + share * 101, v + 17}, 0xFFFFFFFF);
}

// ---- vehicles ----

void c_GM_hud::DrawVehicleCrew(const c_GM_player* player) const {
  if (!GNT_game.IsMultiplayer() || player->link.type != PL_LINK_VEHICLE || !player->link.vehicle) return;
  float y = GetHeight() - 140;
  for (const s_GM_veh_seat& seat : player->link.vehicle->seats) {
    const c_GM_player* const occupant = seat.GetOccupant();
    // Empty seats and the player himself take no row, so the list has no gaps.
    if (!occupant || occupant == player) continue;
    char16_t line[256];
    FMT_16(line, std::size(line), u"%s - %s", occupant->GetNameW(), WTXT_Get(seat.name_text));
    GAM_HUD_DrawRightAligned(GetWidth() - 15, y, 3, GAM_HUD_Colour(HUD_TEXT_GREEN, 255), line);
    // Further names go upwards, away from the ammunition below.
    y -= 20;
  }
}
