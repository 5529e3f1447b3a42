// Name and health of whoever is under the cross-hair.
#include <algorithm>

#include "base/format.h"
#include "engine/core/texts.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/quads.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/players/classes.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {
// Setting the target again renews the full time; once it is no longer set, the name stays whole
// down to 0.1 s and then fades.
constexpr float TIME = 0.2f, FADE = 0.1f;
constexpr float HEALTH_BAR = 39;

// Adds a title in brackets, as in "Name [ Title ]": the class in a multiplayer game, otherwise the
// text from the player's info. Without a title the name stands alone.
std::u16string GetLabel(const c_GM_player& player) {
  const c_GNT_player* const net = player.gnt_player;
  const char16_t* title = nullptr;
  if (GNT_game.IsMultiplayer()) {
    const s_GM_MP_Class* const its_class = net ? GM_MP_classes.GetClass(net->info.class_index) : nullptr;
    if (its_class) title = its_class->GetName();
  } else if (net && net->info.title_text) {
    title = WTXT_Get(net->info.title_text);
  }
  if (!title) return player.GetNameW();
  char16_t text[256];
  FMT_16(text, std::size(text), u"%s [ %s ]", player.GetNameW(), title);
  return text;
}
}  // namespace

void c_GM_hud::SetWatchedPlayer(const c_GM_player* player, bool show_health) {
  // A null player leaves the last target in place, so its name can fade out.
  if (!player) return;
  // Clears the other kind of target too, so a player and a vehicle are never set together.
  watched = {};
  watched.time = TIME;
  watched.name = GetLabel(*player);
  watched.show_health = show_health;
  watched.health = std::max(player->health.Share(), 0.0f);
  watched.player = player->GetNetID();
}

void c_GM_hud::SetWatchedVehicle(c_GM_vehicle* vehicle, float value) {
  watched = {};
  watched.time = TIME;
  watched.name = vehicle->GetName();
  watched.show_health = true;
  // Taken as a share, where 1 fills the bar; DrawWatchedTarget cuts off what lies above.
  watched.health = std::max(vehicle->health, 0.0f);
  watched.vehicle = vehicle;
  watched.value = value;
}

// Only the id is stored, so the character is looked up anew and may be null.
c_GM_player* c_GM_hud::GetWatchedPlayer() const { return GNT_players->FindGMPlayer(watched.player); }

c_GM_vehicle* c_GM_hud::GetWatchedVehicle(float* value) const {
  // Without a watched vehicle the caller's value stays untouched.
  if (watched.vehicle && value) *value = watched.value;
  return watched.vehicle;
}

void c_GM_hud::DrawWatchedTarget() const {
  if (!(watched.time > 0) || IsRoundEndShown()) return;
  const float y = GetHeight() / 2 + 40;
  const u32 colour = GAM_HUD_Colour(HUD_WHITE, std::min(watched.time / FADE, 1.0f) * opacity * 255);
  GAM_HUD_DrawCentred(y, 3, colour, watched.name.c_str());
  if (!watched.show_health) return;
  const float x = (GetWidth() - 40) / 2;
  const float fill = std::min(watched.health, 1.0f) * HEALTH_BAR;
  c_HUD_Quads quads(textures[HUD_TEX_MAIN], 512, 512);
  quads.Add({x, y + 14, x + HEALTH_BAR, y + 17}, {8, 369, 47, 372}, colour);
  // Lies over the empty bar, with screen and texture cut alike: a health of 0.5 shows 19.5 of 39
  // pixels.
  if (fill > 0) quads.Add({x, y + 14, x + fill, y + 17}, {8, 364, 8 + fill, 367}, colour);
}
