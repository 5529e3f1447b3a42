// What the client does for the human at this machine: answers the press-fire request, reports that he sleeps, tells him
// of a promotion.
#include "engine/core/texts.h"
#include "engine/input/input.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/game_flow.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/players/who_plays.h"

void s_GNT_LocalState::Tick(float dt) {
  AnswerPressFire(dt);
  ReportIdle(dt);
  ShowPromotion(dt);
}

// A click while a menu is open belongs to the menu and does not count as the press.
static bool IsFireJustPressed() {
  return !GM_flow->IsMenuOpen() && INP_UC_GetStatusJustPressed(&GAM_controls.ctl[CTL_FIRE]);
}

// press_fire holds a player id; 0 means that no request is open. The answer goes out at the first
// press of fire, or without a press while press_fire_timer is above 0, even if answered is set.
// Sending zeroes the timer, so a forced answer is not repeated in the next tick.
void s_GNT_LocalState::AnswerPressFire(float dt) {
  if (press_fire && ((!answered && IsFireJustPressed()) || press_fire_timer > 0)) {
    GNT_main.client->Send(CLN_PRESSFIRE_PRESSED, s_MSG_Player{static_cast<u16>(press_fire)});
    answered = true;
    press_fire_timer = 0;
  }
  press_fire_timer -= dt;
}

// Also the dead and those who write or read a menu are awake.
static bool UsesControls() {
  const s_INP_MouseState& mouse = *INP_GetMouseState();
  bool any = mouse.dx || mouse.dy || mouse.wheel || mouse.hold || mouse.hold2 || mouse.hold3;
  for (u32 key = 0; key < 256; key++) any |= INP_GetKey(key);
  return any;
}

// Who is dead and may not enter yet can only wait.
static bool CanAct(const c_GNT_player* player, u32 press_fire) {
  const bool fights =
      player && player->IsInPlay() && player->character && player->character->GetPhase() == e_GM_pl_phase::alive;
  return fights || press_fire;
}

// Time is added first and cleared afterwards, so that a frame with input ends at 0. While the
// player can't act, the count stands still instead of starting over.
void s_GNT_LocalState::ReportIdle(float dt) {
  if (!GNT_game.IsMpClient()) return;
  if (CanAct(GNT_players->GetLocalNetPlayer(), press_fire)) idle_time += dt;
  if (UsesControls()) idle_time = 0;
  if (idle_time <= 60) return;
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  if (!player || !player->character) {
    idle_time = 0;
    return;
  }
  const i32 limit = OPT_GetInt("srv.kickidle");
  // The count is in seconds, the limit in minutes: with a limit of 5, 299 s give 4.98 and nothing
  // is sent, 300 s report 5 minutes. A limit of 0 or less turns reports off.
  if (limit <= 0 || idle_time / 60 < static_cast<float>(limit)) return;
  GNT_main.client->Send(CLN_SYSTEM,
                        s_MSG_ClnSystem{.kind = s_MSG_ClnSystem::IDLE, .minutes = static_cast<u32>(idle_time / 60)});
  idle_time = 0;
}

void s_GNT_LocalState::ShowPromotion(float dt) {
  constexpr u32 ICON = 8, SOUND = 3148, HINT_TEXT = 3180, FRAMES = 300;
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  if (!player) return;
  const u32 rank = player->score.rank;
  // The rank that arrives while the level is starting is no promotion, hence the wait of 300
  // frames. last_rank follows in any case, so a rise skipped here is not announced later.
  if (rank > last_rank && rank > 1 && GAM_time.frames_of_level > FRAMES && player->character) promotion_time = 7;
  last_rank = rank;
  if (promotion_time <= 0) return;
  promotion_time -= dt;
  if (promotion_time <= 0) return GM_notices.InfoIcon_Remove(ICON);
  // The icon doubles as the mark that sound and hint have been given; without this check they
  // would repeat in every tick of the 7 seconds.
  if (!GM_rules.has_ranks || GM_notices.InfoIcon_Has(ICON)) return;
  GAM_HUD_PlaySound(SOUND);
  GM_notices.InfoIcon_Add(ICON, 0xFFFFFFFF, 0, nullptr);
  GM_notices.AddMessage(HUD_LIST_MESSAGES, WTXT_Get(HINT_TEXT), 10, 0xFFFFFFFF);
}
