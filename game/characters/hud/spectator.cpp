/*
 * Lets a spectator fly freely, follow a player from behind or look through his eyes, and draws the
 * texts for it. Tick handles the keys, and ApplyCamera turns mode and watched into settings of the
 * view. Validate stands between them: after it, either the mode is free or the watched player
 * exists and suits the mode. When the local player stops spectating, Reset gives the view back.
 * The rest draws the round's result and the prompts for respawning and for changing the watched
 * player.
 */
#include "game/characters/hud/spectator.h"

#include <algorithm>
#include <vector>

#include "engine/core/texts.h"
#include "engine/input/input.h"
#include "engine/render/sectors.h"
#include "game/characters/camera/camera.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/player.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/rules.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

GM_OfLevel<c_GM_hud_spectator, GM_NotSaved<"of many players">> GM_hud_spectator;

namespace {
constexpr u32 MOST = 64, FILTER = GNT_F_IN_PLAY | GNT_F_DEAD | GNT_F_COMA;
constexpr float HOLD_TIME = 3, JUMP_DISTANCE = 3;
constexpr u32 TEXT_HUD_KEY = 3189, TEXT_RESULTS = 3420, TEXT_KEYS = 3449, TEXT_STATE = 3470, TEXT_FLY = 3475,
              TEXT_WATCH = 3476;

bool IsInSight(c_GM_player* player, u32 mode) {
  if (!player || !player->gnt_player->IsInPlay()) return false;
  // Looking through the eyes needs a living player; from behind, a dead one will do as long as his
  // hit test is still on.
  if (mode == WATCH_THROUGH_EYES) return player->GetPhase() == e_GM_pl_phase::alive;
  return player->GetPhase() != e_GM_pl_phase::dead || !player->IsHitTestOff();
}

}  // namespace

u32 c_GM_hud_spectator::GetPlayers(c_GM_player** out, u32 max) const {
  // The filter admits dead players and those in coma, so IsInSight sorts out whoever does not suit
  // the present mode. The order of the others is kept, which Switch and DrawNames need for
  // stepping and listing.
  c_GM_player** const end = out + GNT_players->GetPlayers(out, max, FILTER);
  return static_cast<u32>(std::remove_if(out, end, [&](c_GM_player* p) { return !IsInSight(p, mode); }) - out);
}

void c_GM_hud_spectator::Validate() {
  const auto get = [&] { return GNT_players->FindGMPlayer(watched); };
  // Falls back in steps: if the watched player can't be looked through, he is watched from behind;
  // if he is not in sight at all, the first suitable player replaces him; if there is none, the
  // camera flies.
  if (mode == WATCH_THROUGH_EYES && !IsInSight(get(), mode)) mode = WATCH_FROM_BEHIND;
  if (mode != WATCH_FROM_BEHIND || IsInSight(get(), mode)) return;
  c_GM_player* players[MOST];
  if (GetPlayers(players, MOST))
    watched = players[0]->GetNetID();
  else
    mode = WATCH_FREE;
}

void c_GM_hud_spectator::Switch(int step) {
  c_GM_player* players[MOST];
  c_GM_player** const end = players + GetPlayers(players, MOST);
  c_GM_player** const present = std::find_if(players, end, [&](c_GM_player* p) { return p->GetNetID() == watched; });
  // The list does not wrap round: at either end, or if the watched player is not in it, nothing
  // changes.
  if (present == end || present + step < players || present + step >= end) return;
  watched = present[step]->GetNetID();
  switched = true;
}

void c_GM_hud_spectator::TickKeys() {
  if (INP_GetKeyJustPressed(KEY_SPACE)) hide_hud = !hide_hud;
  // From free flight Enter leads to the view from behind, after that it alternates between the two
  // views of a player. Validate has to follow, as the new mode may not suit the watched player.
  if (INP_GetKeyJustPressed(KEY_ENTER)) mode = mode == WATCH_FROM_BEHIND ? WATCH_THROUGH_EYES : WATCH_FROM_BEHIND;
  Validate();
  if (mode == WATCH_FREE) return;
  if (INP_GetKeyJustPressed(KEY_UP) || INP_GetKeyJustPressed(KEY_DOWN)) {
    mode = WATCH_FREE;
    // Free flight begins at the stored spectator position and direction instead of where the free
    // camera was left.
    GAM_free_camera.position = GNT_game.spectator_position;
    GAM_FreeCam_LookAlong(GNT_game.spectator_direction);
  } else if (INP_GetKeyJustPressed(KEY_LEFT)) {
    Switch(-1);
  } else if (INP_GetKeyJustPressed(KEY_RIGHT)) {
    Switch(1);
  }
}

// He flies with the keys that he walks with, unless they are letters of what he types.
bool c_GM_hud_spectator::Flies(u32 direction) const {
  // The order gives `direction` its meaning: 0 forward, 1 back, 2 left, 3 right. Larger values are
  // answered with false.
  constexpr e_GAM_CTL KEYS[] = {CTL_FORWARD, CTL_BACK, CTL_LEFT, CTL_RIGHT};
  return direction < std::size(KEYS) && GM_hud.IsSpectating() && !GM_MP_chat_line.IsOpen() &&
         INP_UC_GetStatus(&GAM_controls.ctl[KEYS[direction]]) == 1;
}

void c_GM_hud_spectator::ApplyCamera() {
  c_GM_player* const player = mode == WATCH_FREE ? nullptr : GNT_players->FindGMPlayer(watched);
  // The character set here is the one whose surroundings and supplies the radar shows; in the
  // other two modes there is none.
  GNT_players->local_character = mode == WATCH_THROUGH_EYES ? player : nullptr;
  if (mode == WATCH_FREE) {
    GAM_options.SetViewMode(GAM_VIEW_FREE);
  } else if (mode == WATCH_FROM_BEHIND) {
    GAM_options.spectator_target = watched;
    GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
    GAM_options.spectator_hold = HOLD_TIME;
    // Reading the player without a null check relies on Validate having run in this Tick. After a
    // switch, or a move of more than 3 metres since the last frame, the camera snaps to him
    // instead of gliding there.
    if (switched || (player->pos - last_pos).Length2() > JUMP_DISTANCE * JUMP_DISTANCE) {
      switched = false;
      GAM_camera_snap = true;
    }
    last_pos = player->pos;
  } else {
    // Set again in each frame of this view, so the teleport call below continues for two more
    // frames after leaving it.
    jump_frames = 3;
    GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  }
  if (jump_frames > 0) {
    jump_frames--;
    COM_SPO_CameraTeleported();
  }
}

void c_GM_hud_spectator::Tick() {
  if (!GM_hud.IsSpectating()) return Reset();
  const c_GNET_replay* const replay = GNT_main.client->replay.get();
  // While the result is shown or a replay is playing, keys and camera settings are left as they
  // are.
  if (GM_hud.IsRoundEndShown() || (replay && replay->IsPlaying())) return;
  if (GM_MP_chat_line.IsOpen())
    Validate();  // whom he watches may fall while he types
  else
    TickKeys();
  ApplyCamera();
}

void c_GM_hud_spectator::Reset() {
  // His side and his first life may arrive in one frame: then the camera is his own already.
  const bool plays = GNT_players->local_character && GNT_players->local_character->IsLocalHuman();
  // Runs once on leaving, since the mode is free afterwards. If the local character is already his
  // own, view and character must stay untouched; otherwise the watched player's character would
  // remain set as the local one.
  if (mode != WATCH_FREE && !plays) {
    GAM_options.SetViewMode(GAM_VIEW_FREE);
    if (mode == WATCH_THROUGH_EYES) GNT_players->local_character = nullptr;
    GAM_options.own_player = 0;
  }
  mode = WATCH_FREE;
  hide_hud = false;
}

// ---- texts ----

void c_GM_hud_spectator::Render() {
  if (!GM_hud.IsSpectating() || GM_hud.IsRoundEndShown()) return;
  // The watched player may have gone since the last Tick, and both the state text and the names
  // depend on the mode.
  Validate();
  char16_t text[256];
  // The names of the modes follow the text with the placeholder, so they must be in the order of
  // the mode values.
  WTXT_Format(text, std::size(text), TEXT_STATE, WTXT_Get(TEXT_STATE + 1 + mode));
  GAM_HUD_DrawRightAligned(GetWidth() - 15, GetHeight() - 140, 3, 0xFFFFFFFF, text);
  if (mode != WATCH_FREE) DrawNames();
  const std::u16string keys = GAM_HUD_NameKeys(WTXT_Get(mode == WATCH_FREE ? TEXT_FLY : TEXT_WATCH));
  GAM_HUD_DrawCentred(GetHeight() - 40, 3, 0xFFFFFFFF, keys.c_str());
}

void c_GM_hud_spectator::DrawNames() const {
  constexpr int NAMES = 11;
  c_GM_player* players[MOST];
  const int count = static_cast<int>(GetPlayers(players, MOST));
  const int present = static_cast<int>(
      std::find_if(players, players + count, [&](c_GM_player* p) { return p->GetNetID() == watched; }) - players);
  if (present == count) return;
  int last = count - 1;
  // Keeps the watched name among eleven rows. Of 20 players, number 3 gives rows 0 to 10, number 8
  // gives 3 to 13 and number 18 gives 9 to 19.
  if (count > NAMES) last = std::min(last, present < 5 ? NAMES - 1 : present + 5);
  float y = GetHeight() - 180;
  // Drawn from the bottom upwards, so the lowest row stays in place whatever the number of names.
  for (int i = last; i >= 0 && i > last - NAMES; i--, y -= 20)
    GAM_HUD_DrawRightAligned(GetWidth() - 15, y, 3, i == present ? 0xFFFFFFFF : 0xBBBBBBBB, players[i]->GetNameW());
}

// True only when somebody is the best.
bool c_GM_hud::IsRoundEndShown() const {
  return GNT_main.client && GNT_main.client->results.on && GNT_main.client->results.player;
}

bool c_GM_hud::IsSpectating() const {
  const c_GNT_player* const own = GNT_game.IsMultiplayer() ? GNT_players->GetLocalNetPlayer() : nullptr;
  // Sides 0 and 1 take part; any higher number makes a spectator.
  return own && own->info.side > 1;
}

bool c_GM_hud::DrawRoundEnd() const {
  if (!IsRoundEndShown()) return false;
  const s_GNT_Results& results = GNT_main.client->results;
  constexpr u32 COLOUR = 0xFF000000 | HUD_TEXT_GREEN;
  char16_t text[256], key[64];
  float y = GetHeight() * 0.6f;
  WTXT_Format(text, std::size(text), TEXT_RESULTS, results.name.c_str());
  GAM_HUD_DrawCentred(y, 2, COLOUR, text);
  y += 15 + I3D_driver->FontHeight(2);
  u32 line = TEXT_RESULTS;
  // The three texts come right after TEXT_RESULTS, in the order of this list. The casts give its
  // numbers one common type.
  for (const i32 number : {results.score, static_cast<i32>(results.kills), static_cast<i32>(results.deaths)}) {
    WTXT_Format(text, std::size(text), ++line, number);
    GAM_HUD_DrawCentred(y, 4, COLOUR, text);
    y += I3D_driver->FontHeight(4) + 8;
  }
  GAM_HUD_FormatKeyName(&GAM_controls.ctl[CTL_HUD_PANEL], key, std::size(key));
  WTXT_Format(text, std::size(text), TEXT_HUD_KEY, key);
  GAM_HUD_DrawCentred(GetHeight() - 30, 3, COLOUR, text);
  return true;
}

void c_GM_hud::DrawRespawnPrompt() const {
  const s_GNT_LocalState* const local = GNT_main.client ? &GNT_main.client->local : nullptr;
  if (!local || !local->press_fire) return;
  char16_t text[MP_TEXT_LENGTH];
  const u32 colour = GM_MP_main.mode_script._Call_GetPressFire_Text(local->press_fire, text);
  // The mode's script has the first say; if its text is empty, a default is chosen by whether the
  // request was answered.
  const char16_t* const shown = *text             ? text
                                : local->answered ? u"Press Fire, already pressed, default text"
                                                  : u"Press Fire, default text";
  GAM_HUD_DrawCentred(GetHeight() - 100, 3, colour, GAM_HUD_NameKeys(shown).c_str());
}

// Only where the keys lead to somebody else.
void c_GM_hud::DrawSpectatorKeys() const {
  // The caller must make sure that there is a local net player, as the pointer is used unchecked.
  const u32 watched = GAM_options.spectator_target, side = GNT_players->GetLocalNetPlayer()->info.side;
  // Getting the same target back means that there is nobody else to switch to.
  if (GNT_HasMutator("blackdead") || GAM_Spectator_NextTarget(watched, 1, true, side) == watched) return;
  char16_t right[255], left[255], text[512];
  GAM_HUD_FormatKeyName(&GAM_controls.ctl[CTL_RIGHT], right, std::size(right));
  GAM_HUD_FormatKeyName(&GAM_controls.ctl[CTL_LEFT], left, std::size(left));
  WTXT_Format(text, std::size(text), TEXT_KEYS, right, left);
  GAM_HUD_DrawCentred(GetHeight() - 40, 3, 0xFFFFFFFF, text);
}
