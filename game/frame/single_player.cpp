// The game manager's single-player half: levels one after the other, and how a mission ends.
#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "game/ai/level_ai.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/camera/camera.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/movie.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/script/globals.h"
#include "game/core/script/sc_records.h"
#include "game/core/view_modes.h"
#include "game/editor/test_game.h"
#include "game/frame/developer/tools.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/save_and_load.h"
#include "game/gui/texts.h"
#include "game/level/level.h"
#include "game/level/save_format.h"
#include "game/level/script_camera.h"
#include "game/menus/screens.h"
#include "game/net/core/network_game.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

namespace {

constexpr float END_FADE = 1.9f;    // seconds until the end camera takes over
constexpr float END_CHOICE = 3.0f;  // until the player may restart or load
constexpr u32 SUPERVISED_PLAYER = SND_MUSIC;
constexpr u32 TEXT_HIT_FRIEND = 3151;

// A moment of the mission's end: passed in the frame that ends at `now`.
bool Passes(float moment, float before, float now) { return before < moment && now >= moment; }

bool IsPressed(e_GAM_CTL control) { return INP_UC_GetStatusJustPressed(&GAM_controls.ctl[control]); }

}  // namespace

void c_GM_Manager::DoTick_SP(float dt) {
  switch (state) {
    case GM_SP_START:
      return StartLevel();
    case GM_SP_PLAYING:
      SupplyPlayer(dt);
      if (GAM_time.frames_of_level > GAM_FRAME_SCENE_SHOWN && end_type == GM_END_NONE && TakeProgressLost())
        GM_notices.AddMessage(HUD_LIST_MESSAGES, WTXT_Get(TXT_NOT_SAVED), 8, 0xFFFFFFFF);
      if (GAM_time.frames_of_level > GAM_FRAME_SCENE_SHOWN) TellStoryLoss();
      friendly_fire = std::max(friendly_fire - dt / 60, 0.0f);
      return EndTick(dt);
    case GM_SP_AFTER:
      return AfterLevel();
    case GM_SP_CREDITS:
      if (GM_movie.IsPlaying()) return;
      state = GM_SP_CREDITS_2;
      GM_movie.Play("fmv\\jt2_credits_rest.bik");
      return;
    case GM_SP_CREDITS_2:
      if (!GM_movie.IsPlaying()) EndSingle();
      return;
    default:
      return;
  }
}

// A level may not say who plays it, wherever it is played from. Its scripts may bring him when they hear that it is
// shown or in the tick after that, or after what it begins with then: a film, a cutscene or a camera of theirs.
void c_GM_Manager::SupplyPlayer(float dt) {
  constexpr float AFTER_FILM = 2;
  had_player |= GAM_HasLocalPlayer();
  if (had_player || end_type != GM_END_NONE || GAM_IsLevelLoading()) return;
  const bool is_of_campaign = !campaign.is_own && !GAM_PlaysScene();
  if (GAM_time.frames_of_level <= GAM_FRAME_SOUND_STARTS && (is_of_campaign || GAM_HasScriptedMarksOnly())) return;
  if (GAM_CED_IsRunning() || GM_movie.IsPlaying() || GAM_script_camera.frames)
    player_due = AFTER_FILM;
  else if ((player_due -= dt) <= 0)
    GM_CreateDefaultPlayer(GM_run.kind == GM_RUN_TEST ? GM_PLAYER_OF_TEST_GAME : GM_PLAYER_AT_MARK, 0);
}

void c_GM_Manager::StartLevel() {
  const bool goes_on = new_game && GM_run.kind == GM_RUN_CAMPAIGN && position;
  if (new_game) {
    s_GM_ChosenCampaign chosen = std::move(*this);
    const s_GM_Run run = GM_run;
    EndGame();
    static_cast<s_GM_ChosenCampaign&>(*this) = std::move(chosen);
    GM_run = run;
    mode = GM_MODE_SINGLE;
  }
  GAM_LeaveGame();  // what that level says at its end is not about this mission
  BeginMission();
  GM_rules.force_subtitles = campaign.force_subtitles;
  state = GM_SP_PLAYING;
  if (position >= campaign.levels.size()) return COM_message("c_GM_Manager::_DoTick_SP() error - map not found");
  const s_GM_CampaignLevel& level = campaign.levels[position];
  if (goes_on) campaign.ReadVariables(level.number, &GAM_script_globals);
  if (GM_run.kind == GM_RUN_CAMPAIGN) KeepWayOn(level.number);
  ED_SCN_Init(std::string(level.file).c_str(), true, 0);  // the next tick ends one that does not start
}

void c_GM_Manager::EndTick(float dt) {
  const float before = end_time;
  if (end_type == GM_END_NONE) return;
  end_time += dt;
  if (end_type == GM_END_FAILED)
    FailedTick(before);
  else if (IsEndDone(before))
    state = GM_SP_AFTER;
}

// A lost mission waits for the player to restart it or to load a save. Never done by itself.
void c_GM_Manager::FailedTick(float before) {
  if (Passes(0.1f, before, end_time)) COM_MusicMng_SetVolumeFadeAll(0, 1, true);
  if (Passes(0.2f, before, end_time)) COM_MusicMng_Play("ini\\sp\\failedmusic.ini", nullptr);
  if (Passes(END_FADE, before, end_time) && GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON) SwitchToEndCamera();
  if (Passes(END_CHOICE, before, end_time)) {
    COM_SndExt_PlayerFade_All(4, 0);
    COM_SndExt_PlayerFade_Set(SUPERVISED_PLAYER, 1, 1, 0);
  }
  if (end_time < END_CHOICE) return;
  if (quick_load_offer == 1 && IsPressed(CTL_FIRE)) {
    std::string save;
    quick_load_offer = 0;
    if (!FindNewestSave(&save, true)) return;
    if (!GAM_SAV_LoadFresh(save.c_str())) {
      end.text = WTXT_Get(TXT_DAMAGED_SAVE);
      return;
    }
    state = GM_SP_PLAYING;
    end_type = GM_END_NONE;
    return;
  }
  if (IsPressed(CTL_USE)) RestartMission();
}

bool c_GM_Manager::CanRestart() const { return mode == GM_MODE_SINGLE && state == GM_SP_PLAYING; }

// The script variables get back the values that they had when the mission began.
void c_GM_Manager::RestartMission() {
  if (GM_run.kind == GM_RUN_TEST) return RestartTestGame();
  if (began_before_change) LeaveSavesBehind();
  state = GM_SP_PLAYING;
  const auto variables = GM_level.GetGlobalsAtStart();
  GAM_LeaveGame();
  GAM_script_globals = variables;
  BeginMission();
  ED_SCN_Init(std::string(GAM_loaded_file).c_str(), true, 0);
}

// Restarts from the scene as it stands in the editor, which its file may not know.
void c_GM_Manager::RestartTestGame() {
  GAM_Manager_F8pressed();
  ED_TESTGAME_RestoreScene();
  GAM_Manager_F8pressed();
}

void c_GM_Manager::SwitchToEndCamera() {
  constexpr float SHORTEST_DIRECTION2 = 0.1f;
  const s_SC_PC_Control nothing;
  GM_level.SetPcControl(&nothing);
  const c_Vector3& d = end.direction;
  if (end.watched) {
    GAM_options.spectator_target = end.watched;
    const c_GNT_player* const watched = GNT_players->FindPlayer(end.watched);
    if (watched && watched->character) GAM_Camera_SeeFallen(watched->character);
    GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
  } else if (d.Length2() > SHORTEST_DIRECTION2) {
    GAM_free_camera.position = end.position;
    GAM_FreeCam_LookAlong(d);
    GAM_options.SetViewMode(GAM_VIEW_FIXED);
  } else {
    if (const c_GNT_player* const player = GNT_players->GetLocalNetPlayer()) GAM_options.spectator_target = player->id;
    GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
  }
  GAM_options.teleport_frames = 4;
}

bool c_GM_Manager::IsEndDone(float before) {
  constexpr float MOVIE_START = 0.7f;
  switch (end_type) {
    case GM_END_COMPLETED:
      if (end.movie.empty()) {
        if (Passes(4, before, end_time)) GM_hud.FadeTo(true, 1);
        return end_time > 5;
      }
      if (before == 0) GM_hud.FadeTo(true, 1.66667f);
      if (Passes(MOVIE_START, before, end_time)) {
        GM_movie.Play(end.movie.c_str());
        return false;
      }
      return end_time > MOVIE_START && !GM_movie.IsPlaying();
    case GM_END_SHORT:
      if (before == 0) GM_hud.FadeTo(true, 1);
      return end_time > 1;
    default:
      return true;
  }
}

void c_GM_Manager::AfterLevel() {
  if (GM_run.kind != GM_RUN_CAMPAIGN) return EndSingle();
  if (++position < campaign.levels.size()) {
    state = GM_SP_START;
    return;
  }
  if (campaign.is_training) return EndSingle();  // the films end the story, which has not begun yet
  GM_menus.CloseMain();
  state = GM_SP_CREDITS;
  COM_MusicMng_SetVolumeFadeAll(0, 1, true);
  GM_menus.PlayMusic();
  GM_movie.Play("fmv\\jt2_credits_kestrion.bik");
}

void c_GM_Manager::EndSingle() {
  GM_menus.CloseMain();  // the game may have been paused
  EndGame();
  if (!GM_run.ends_in_editor) GM_menus.OpenMain(GMENU_MAIN_FRONT);
}

// ---- how a mission ends ----

void c_GM_Manager::SetMissionEnd(const s_SC_MissionEnd* record) {
  s_GM_MissionEnd next;
  next.type = record->kind;
  next.watched = record->player ? record->player->GetPlayerId() : 0;
  next.position = record->camera_pos;
  next.direction = record->camera_dir;
  next.movie.assign(record->movie, strnlen(record->movie, sizeof record->movie));
  if (record->text) next.text = record->text;
  EndMission(next);
}

void c_GM_Manager::RequestMissionSave(const s_GM_MissionSave& save) {
  if (GNT_game.IsMultiplayer() || GM_run.kind == GM_RUN_MISSION || GM_rules.difficulty >= GM_REALISTIC) return;
  mission_save = save;
}

void c_GM_Manager::EndMission(const s_GM_MissionEnd& next) {
  if (has_ended || (end_type != GM_END_NONE && end_type != next.type)) return;
  if (mode == GM_MODE_SINGLE && state != GM_SP_PLAYING) return;  // a late call would end the next level
  const std::u16string why = end_type == next.type ? std::move(end.text) : std::u16string();
  end = next;
  if (end.text.empty()) end.text = why;  // who falls after the mission is lost still reads what he has lost it by
  if (end_type == next.type) return;  // scripts may say it in every tick, and it comes to its end all the same
  if (next.type == GM_END_FAILED) {
    quick_load_offer = -1;
    GM_Speech.RemoveAll(false, true);  // nobody has orders for the dead
  } else if (mode == GM_MODE_SINGLE && GM_run.kind != GM_RUN_TEST) {
    KeepProgress();
  }
  end_type = next.type;
  end_time = 0;
}

// Saved at once: who quits before the next level begins has won all the same.
void c_GM_Manager::KeepProgress() {
  if (GM_run.kind != GM_RUN_CAMPAIGN) {
    progress_lost |= !campaign.LeaveMission(GAM_GetLevelPath(), GetMoment());
    return;
  }
  if (campaign.ReadRun().begun != GM_run.begun) ContinueHere();  // else a later one that it had reached would stay
  const u32 next = position + 1;
  if (next == campaign.levels.size()) {
    s_GM_CampaignRun run = campaign.ReadRun();
    run.won = GetMoment();
    progress_lost |= !campaign.WriteRun(run);
  }
  if (next < campaign.levels.size()) return KeepWayOn(campaign.levels[next].number);
  campaign.UnlockAll();
  KeepWayOn(campaign.levels.back().number + 1);  // one that an update adds there is the next
}

// With what the scripts take along: who quits before he saves there begins that mission as he would have now.
void c_GM_Manager::KeepWayOn(u32 number) {
  progress_lost |= !campaign.WriteProgress(number, GM_rules.difficulty, GAM_script_globals);
}

void c_GM_Manager::AddFriendlyFire(float value, c_GM_player* victim) {
  if (mode != GM_MODE_SINGLE || end_type != GM_END_NONE) return;
  const u32 ai_mode = GM_AI_GetMode(victim);
  friendly_fire += ai_mode == AI_MODE_ALERT ? value / 2 : ai_mode == AI_MODE_BATTLE ? value / 3 : value;
  if (friendly_fire > 1) OnFriendLost(victim);
}

void c_GM_Manager::OnFriendLost(c_GM_player* victim) {
  char16_t why[256];
  WTXT_Format(why, std::size(why), TEXT_HIT_FRIEND, victim->GetNameW());
  s_GM_MissionEnd lost;
  lost.type = GM_END_FAILED;
  lost.watched = victim->gnt_player ? victim->gnt_player->GetPlayerId() : 0;
  lost.text = why;
  EndMission(lost);
}

void c_GM_Manager::OnLocalPlayerDied() {
  if (mode != GM_MODE_SINGLE || end_type != GM_END_NONE) return;
  s_GM_MissionEnd lost;
  lost.type = GM_END_FAILED;
  EndMission(lost);
}
