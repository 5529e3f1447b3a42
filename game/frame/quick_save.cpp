/*
 * Saves and loads a game played alone, on the player's keys or at the mission's request. Both
 * kinds of save share one timer: a request only arms it, GAM_QuickSaveKeys counts it down, and
 * Write does the work once it has run out. A mission save waits in the manager until the timer is
 * free, while a quick save asked for during a mission save's countdown is hung behind it.
 * GAM_WriteDueSave writes at once whatever still waits, except during a film.
 */
#include "game/frame/quick_save.h"

#include <utility>

#include "engine/core/texts.h"
#include "engine/input/input.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/save_and_load.h"
#include "game/gui/texts.h"
#include "game/level/save_format.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

namespace {

enum e_Text : u32 {
  TEXT_MISSION_SAVED = 3164,
  TEXT_SAVING = 3166,
  TEXT_NO_SAVES_LEFT = 3167,
  TEXT_QUICK_SAVED = 3168,
  TEXT_SAVES_LEFT = 3169,
  TEXT_QUICK_1 = 3170,
  TEXT_QUICK_2 = 3171,
  TEXT_QUICK_LOADED = 3172,
  TEXT_NO_QUICK_SAVE = 3175,
  TEXT_NO_SAVING = 3176,
  TEXT_NOT_NOW = 3177,
};
constexpr float QUICK_DELAY = 0.2f, MISSION_DELAY = 1;  // seconds from the request to the writing

template <class... A>
void Show(u32 text, float seconds, const A&... args) {
  char16_t line[512];
  WTXT_Format(line, std::size(line), text, args...);
  GM_notices.AddMessage(HUD_LIST_MESSAGES, line, seconds, 0xFFFFFFFF);
}

bool IsPlayerAlive() {
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  return player && player->character && player->character->GetPhase() == e_GM_pl_phase::alive;
}
// Somebody dead, or the end of the mission, would overwrite the oldest good save with one that is lost already.
bool CanSave() { return IsPlayerAlive() && GM_manager.end_type == GM_END_NONE; }

// A count of -1 means no limit: it is neither lowered nor shown. With 3 left, the save holds 2 and
// the player reads 2; if writing fails, the count goes back to 3.
bool WritePlayersSave(bool stays) {
  i32& left = GM_manager.quick_saves_left;
  const std::string path = stays ? GM_manager.GetNewSavePath() : GM_manager.GetQuickSaveSlot();
  const u32 texts[] = {stays ? TEXT_QUICK_2 : TEXT_QUICK_1, TEXT_QUICK_2, 0};
  const i32 before = left;
  if (left > 0) left--;  // the save itself holds the lower number
  if (!GAM_SAV_Save(path.c_str(), texts)) {
    left = before;
    return false;
  }
  Show(TEXT_QUICK_SAVED, 4, GAM_GetLevelTitle(GAM_loaded_file));
  if (left != -1) Show(TEXT_SAVES_LEFT, 4.5f, left);
  return true;
}

// A quiet save hides only the news of success; Write still reports a failure.
bool WriteMissionSave(const s_GM_MissionSave& save) {
  const u32 words[] = {save.number, save.text, save.quiet};
  if (!GAM_SAV_Save(GM_manager.GetMissionSavePath(save.number).c_str(), words)) return false;
  if (!save.quiet) Show(TEXT_MISSION_SAVED, 4);
  return true;
}

// What the timer has waited for.
bool Write() {
  // The request is taken out before anything can fail, so a refused or failed save isn't tried
  // again and the loop in GAM_WriteDueSave comes to an end.
  const s_GM_SaveTimer due = std::exchange(GM_save_timer, {});
  // A quick save leaves a waiting mission save where it is, to be armed or written next.
  const s_GM_MissionSave of_mission = due.quick ? s_GM_MissionSave() : std::exchange(GM_manager.mission_save, {});
  // A refusal counts as success, so no failure is shown; a quick save that was to follow is
  // dropped with it.
  if (!CanSave()) return true;
  SNDS_Music_PauseAll();
  COM_SndExt_PausePlayers();
  const bool written = due.quick ? WritePlayersSave(due.stays) : WriteMissionSave(of_mission);
  COM_SndExt_PlayPlayers();
  SNDS_Music_UnPauseAll();
  if (written)
    GM_manager.ContinueHere();
  else
    Show(TXT_NOT_SAVED, 8);
  // Also after a failure: the quick save gets its own attempt.
  if (due.quick_follows) GM_save_timer = {QUICK_DELAY, true, due.following_stays};
  return written;
}

void TickTimer(float dt) {
  if (GAM_CED_IsRunning()) return;  // who loads a game finds no film: its end would never come
  GM_save_timer.left -= dt;
  if (GM_save_timer.left <= 0) Write();
}

// The end of the mission drops the request for good, but a death is only looked at in Write, when
// the delay is over. The whole timer is overwritten, so this may only be called while none runs.
void ArmMissionSave() {
  if (GM_manager.end_type != GM_END_NONE) {
    GM_manager.mission_save = {};
    return;
  }
  GM_save_timer = {MISSION_DELAY, false};
  if (!GM_manager.mission_save.quiet) Show(TEXT_SAVING, 4);
}

bool PlaysAlone() { return GAM_state == GAM_STATE_GAME && GNT_game.kind == GNT_KIND_SINGLE; }
// Counts a quick save hung behind a mission save too, so no second one can be asked for meanwhile.
bool IsQuickSaveDue() { return GM_save_timer.left > 0 && (GM_save_timer.quick || GM_save_timer.quick_follows); }
bool IsKeyFor(e_GAM_CTL control) { return INP_UC_GetStatusJustPressed(&GAM_controls.ctl[control]) && PlaysAlone(); }
bool MayQuickSave() { return GM_rules.quick_saves_enabled && !GAM_CED_IsRunning() && CanSave(); }

void QuickLoad() {
  std::string path;
  if (!GM_manager.FindNewestQuickSave(&path)) return Show(TEXT_NO_QUICK_SAVE, 4);
  if (!GAM_SAV_Load(path.c_str()))
    Show(TXT_DAMAGED_SAVE, 8);
  else if (GAM_IsGameMode())
    Show(TEXT_QUICK_LOADED, 4, GAM_GetLevelTitle(GAM_loaded_file));
  // The press that led here is used up, whether or not the save could be loaded.
  INP_UC_Clear(&GAM_controls.ctl[CTL_QUICK_LOAD]);
}

}  // namespace

// Answers the text to show, or 0 if saving is allowed. A mission save that is counting down is no
// obstacle.
u32 GAM_WhyNoQuickSave() {
  if (!GM_manager.quick_saves_left) return GM_rules.difficulty == GM_REALISTIC ? TEXT_NO_SAVING : TEXT_NO_SAVES_LEFT;
  return PlaysAlone() && !IsQuickSaveDue() && MayQuickSave() ? 0u : TEXT_NOT_NOW;
}

void GAM_QuickSave(bool stays) {
  INP_UC_Clear(&GAM_controls.ctl[CTL_QUICK_SAVE]);
  if (const u32 why_not = GAM_WhyNoQuickSave()) return Show(why_not, 4);
  // Only a mission save can be counting down here, as a quick one has been refused above. Asked
  // for 0.4 seconds into its delay of 1, the quick save is written about 0.8 seconds later: 0.6
  // for the rest and 0.2 of its own.
  if (GM_save_timer.left > 0) {
    GM_save_timer.quick_follows = true;
    GM_save_timer.following_stays = stays;
  } else {
    GM_save_timer = {QUICK_DELAY, true, stays};
  }
  Show(TEXT_SAVING, 4);
}

u32 GAM_WriteDueSave() {
  const auto is_due = [] { return GM_save_timer.left > 0 || GM_manager.mission_save.number; };
  if (!PlaysAlone() || !is_due()) return 0;
  if (GAM_CED_IsRunning()) return CanSave() ? u32{TXT_SAVED_AFTER_FILM} : 0;
  // A mission save with a quick save behind it takes two turns, and one failure is enough to
  // report.
  bool written = true;
  while (is_due()) written &= Write();
  return written ? 0 : u32{TXT_NOT_SAVED};
}

void GAM_QuickSaveKeys(float dt) {
  // Counting comes before arming, so a new mission save isn't shortened by this update's time, and
  // one that waited for a quick save can be armed in the same call.
  if (GM_save_timer.left > 0) TickTimer(dt);
  if (GM_manager.mission_save.number && GM_save_timer.left <= 0 && !GAM_CED_IsRunning()) ArmMissionSave();
  // Holds back the keys alone; the timer above goes on.
  if (INP_GetKey(KEY_SCROLL_LOCK)) return;
  if (IsKeyFor(CTL_QUICK_SAVE) && !IsQuickSaveDue()) GAM_QuickSave(false);
  // Nothing is loaded while a save is pending, including one that the line above has just asked
  // for.
  if (IsKeyFor(CTL_QUICK_LOAD) && GM_save_timer.left <= 0) QuickLoad();
}
