// What the game manager knows of saved games: where they are, which is the newest, and its own block in them.
#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/files/block_fields.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/play_rules.h"
#include "game/editor/test_game.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/gui/texts.h"
#include "game/level/level.h"
#include "game/level/save_format.h"
#include "game/menus/single/campaigns.h"
#include "game/net/core/network_game.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

namespace {

constexpr u32 QUICK_SAVES = 3;
constexpr u32 LEVEL_NAME = 256;  // bytes

struct s_Save {
  std::string path;
  s_GAM_SAV_Header header;
  s_GM_Run run;

  bool Read(const std::string& file) {
    path = file;
    return GAM_SAV_ReadHeader(path.c_str(), &header, &run);
  }
  bool IsOfThisLevel() const { return !strncmp(header.level, GAM_GetLevelPath().c_str(), sizeof header.level); }
  bool IsOfThisMission() const {
    const auto mission = [&](u32 place) { return GM_manager.campaign.FindLevelOfFile(header.level, place); };
    return IsOfThisLevel() && (GM_run.kind != GM_RUN_CAMPAIGN || mission(run.position) == mission(GM_manager.position));
  }
  bool IsOfThisRun() const { return GM_run.Owns(run); }
  // The highest difficulty makes no saves: one from an easier game would end the present one.
  bool IsEasier() const { return GM_rules.difficulty == GM_REALISTIC && header.difficulty != GM_REALISTIC; }
  // The saves of an earlier way through a campaign stay. A mission that is played alone once more has three in all.
  bool GivesWay() const {
    return IsOfThisRun() || (GM_run.kind != GM_RUN_CAMPAIGN && run.kind == GM_run.kind && IsOfThisLevel());
  }
};

// Of equal times the later one.
bool FindNewest(const std::string& folder, bool same_level, bool of_missions, s_Save* newest) {
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile((folder + "*.k3g").c_str(), false, &find); path;
       path = BF_FindNextFile(&find)) {
    if (!of_missions && isdigit(static_cast<u8>(path[folder.size()]))) continue;
    s_Save save;
    if (!save.Read(path) || save.header.version != SAV_VERSION || !save.IsOfThisRun()) continue;
    if (same_level && (!save.IsOfThisMission() || save.IsEasier())) continue;
    if (newest->path.empty() || W_TIME_Compare(save.run.saved, newest->run.saved) >= 0) *newest = save;
  }
  return !newest->path.empty();
}

}  // namespace

std::string c_GM_Manager::GetQuickSavePath(u32 slot) const {
  return campaign.GetSaveFolder() + FMT_Text("qs%d.k3g", slot);
}

// The first free one, until the run has its three: then the oldest of those.
std::string c_GM_Manager::GetQuickSaveSlot() const {
  s_Save oldest;
  for (u32 slot = 0, own = 0; own < QUICK_SAVES; slot++) {
    s_Save save;
    if (!save.Read(GetQuickSavePath(slot))) return save.path;
    if (!save.GivesWay()) continue;
    own++;
    if (oldest.path.empty() || W_TIME_Compare(save.run.saved, oldest.run.saved) <= 0) oldest = save;
  }
  return oldest.path;
}

std::string c_GM_Manager::GetNewSavePath() const {
  std::string path;
  for (u32 i = 0; path.empty() || FS_FileExists(path.c_str()); i++)
    path = campaign.GetSaveFolder() + FMT_Text("save%d.k3g", i);
  return path;
}

std::string c_GM_Manager::GetMissionSavePath(u32 number) const {
  const std::string folder = campaign.GetSaveFolder();
  std::string path = folder + FMT_Text("%d.k3g", number);
  s_Save there;
  for (u32 copy = 2; there.Read(path) && !there.GivesWay(); copy++) path = folder + FMT_Text("%d_%d.k3g", number, copy);
  return path;
}

bool c_GM_Manager::FindNewestQuickSave(std::string* out) const {
  s_Save newest;
  if (!FindNewest(campaign.GetSaveFolder(), true, false, &newest)) return false;
  *out = newest.path;
  return true;
}

bool c_GM_Manager::FindNewestSave(std::string* out, bool same_level) const {
  s_Save newest;
  if (!FindNewest(campaign.GetSaveFolder(), same_level, true, &newest)) return false;
  *out = newest.path;
  return true;
}

// The clock may have been put back since the last save, or since another campaign was begun.
s_W_Time c_GM_Manager::GetMoment() {
  s_W_Time latest, now;
  const auto take = [&](const s_W_Time& time) {
    if (W_TIME_Compare(time, latest) > 0) latest = time;
  };
  s_BF_FindFile find;
  const std::string saves = GetProfileFolder() + "saves\\";
  for (const char* path = BF_FindFirstFile((saves + "*.k3g").c_str(), true, &find); path; path = BF_FindNextFile(&find))
    if (s_Save save; save.Read(path)) take(save.run.saved);
  for (const char* path = BF_FindFirstFile((saves + "*" + c_GM_Campaign::RUN_FILE).c_str(), true, &find); path;
       path = BF_FindNextFile(&find)) {
    const s_GM_CampaignRun run = c_GM_Campaign::ReadRun(path);
    take(run.begun);
    take(run.won);
    for (const auto& left : run.left) take(left.time);
  }
  if (W_TIME_Compare(*W_GetLocalTime(&now), latest) > 0) return now;
  latest.ms++;  // beyond a second, too: it is only compared
  return latest;
}

// An earlier version reads the kind of the run here, and knows three.
void c_GM_Manager::Save(const s_SAV_Writer& out) const {
  const u32 kind = std::min<u32>(GM_run.kind, GM_RUN_MISSION);
  out(NAMED(state, end_type, quick_saves_left, GM_rules.quick_saves_enabled, GM_rules.difficulty, kind));
  if (kind == GM_RUN_CAMPAIGN) out(NAMED(position, campaign.definition));
  out(NAMED(friendly_fire, weapon_choice));
}

void c_GM_Manager::Load(const s_SAV_Reader& in) {
  u32 kind = 0;
  BeginMission();
  got_weapon_choice = true;
  weapon_choice = {};
  in.Former(sizeof mode);
  in(NAMED(state, end_type, quick_saves_left, GM_rules.quick_saves_enabled, GM_rules.difficulty, kind));
  GM_run = s_GM_Run{static_cast<e_GM_RunKind>(std::min<u32>(kind, GM_RUN_MISSION)), "", {}};
  if (GM_run.kind == GM_RUN_CAMPAIGN) {
    in("position, definition", position, GM_run.campaign);
    if (!campaign.Init(GM_run.campaign.c_str())) GM_run.kind = GM_RUN_MISSION;
  }
  if (GM_run.kind != GM_RUN_CAMPAIGN) campaign.BeOfScene("");
  GM_rules.force_subtitles = campaign.force_subtitles;
  in(NAMED(friendly_fire, weapon_choice));
  in.Former(LEVEL_NAME);  // the level itself is known by its own block

  // Only single-player games are saved. What else stands there comes from a damaged file.
  mode = GM_MODE_SINGLE;
  new_game = false;
  state = state <= GM_SP_CREDITS_2 ? state : u32{GM_SP_PLAYING};
  GM_rules.difficulty = std::min<u32>(GM_rules.difficulty, GM_REALISTIC);
  if (end_type > GM_END_AT_ONCE) end_type = GM_END_NONE;
  if (!(friendly_fire >= 0 && friendly_fire <= 1)) friendly_fire = 0;
}

// Block by block: the campaign of a run through one has been read by now, or is gone.
void c_GM_Manager::LoadRun(const s_SAV_Reader& in) {
  s_GM_Run run;
  GAM_SAV_LayoutRun(in, run);
  GM_run.begun = run.begun;
  GM_run.campaign = run.campaign;
  if (GM_run.kind == GM_RUN_CAMPAIGN || run.kind == GM_RUN_CAMPAIGN) return;
  GM_run.kind = std::min(run.kind, GM_RUN_LEVEL);
  if (run.campaign.empty() || !FS_FileExists(run.campaign.c_str()) || !campaign.Load(run.campaign.c_str()))
    campaign.BeOfScene("");
}

// Missions may have come or gone before this one since it was saved. One that is gone itself is played alone.
void c_GM_Manager::FindPlaceInCampaign() {
  if (GM_run.kind != GM_RUN_CAMPAIGN) return;
  if (const s_GM_CampaignLevel* const found = campaign.FindLevelOfFile(GAM_GetLevelPath().c_str(), position))
    position = static_cast<u32>(found - campaign.levels.data());
  else
    GM_run.kind = GM_RUN_MISSION;
}

void c_GM_Manager::OnLoaded(const s_GAM_SAV_Header& save) {
  FindPlaceInCampaign();
  const bool is_campaign = GM_run.kind == GM_RUN_CAMPAIGN;
  if (GM_run.kind == GM_RUN_TEST && !ED_TESTGAME_PlaysScene()) GM_run.kind = GM_RUN_LEVEL;
  if (GM_run.begun == s_W_Time() && (is_campaign || GM_run.kind == GM_RUN_MISSION)) {  // by an earlier version
    GM_run.begun = save.GetTime();
    const s_W_Time present = campaign.ReadRun().begun;
    if (is_campaign && W_TIME_Compare(present, GM_run.begun) < 0) GM_run.begun = present;
    if (!is_campaign && GMENU_FindMission(GAM_GetLevelPath(), &campaign, &position))
      GM_run.campaign = campaign.definition;
  }
  // Who has begun anew and thinks better of it goes on with that game. A way on which he has come further waits for
  // him, until he saves or wins here.
  if (!is_campaign || campaign.ReadRun().begun == GM_run.begun || campaign.GetNewestOfRun()) return;
  if (campaign.FindLevel(campaign.ReadProgress(GM_PROGRESS_PRESENT), nullptr) != campaign.levels.data()) return;
  campaign.DeleteProgress();
  progress_lost |= !campaign.BeginRun(GM_rules.difficulty, GM_run.begun);
}

// "Continue" leads into this mission, also if a later one was reached or another run was begun since.
void c_GM_Manager::ContinueHere() {
  if (GM_run.kind != GM_RUN_CAMPAIGN || position >= campaign.levels.size()) return;
  if (campaign.ReadRun().begun != GM_run.begun) progress_lost |= !campaign.BeginRun(GM_rules.difficulty, GM_run.begun);
  progress_lost |=
      !campaign.ReturnTo(campaign.levels[position].number, GM_rules.difficulty, GM_level.GetGlobalsAtStart());
}

// Nobody is offered saves of a mission that had to begin anew: with it begins another run.
void c_GM_Manager::LeaveSavesBehind() {
  GM_run.begun = GetMoment();
  if (GM_run.kind == GM_RUN_CAMPAIGN) return ContinueHere();
  progress_lost |= !campaign.LeaveMission(GAM_GetLevelPath(), GM_run.begun);
}

// A mission that a saved game has left so counts as lost: the player reads why, and may begin it anew.
void c_GM_Manager::LoseLoaded(u32 text) {
  s_GM_MissionEnd lost;
  lost.type = GM_END_FAILED;
  lost.text = WTXT_Get(text);
  EndMission(lost);
  quick_load_offer = 0;  // the offer would be the same save
}

void c_GM_Manager::TellStoryLoss() {
  if (std::exchange(GM_loaded_story.is_told, true)) return;
  began_before_change |= GM_loaded_story.loss != STORY_WHOLE;
  if (GM_loaded_story.loss == STORY_LOST) LoseLoaded(TXT_MISSION_TOO_CHANGED);
  if (GM_loaded_story.loss == STORY_IN_PARTS) GM_menus.OpenMain({.kind = GMENU_MAIN_PAUSE, .offers_restart = true});
}

// A damaged save may leave a level without its player, or none at all.
void c_GM_Manager::OnLoadBrokenOff() {
  if (!GAM_IsGameMode() && !GNT_main.GetNetError()) {
    GAM_failed_start = {WTXT_Get(TXT_LOAD_GAME), TXT_ToUtf8(WTXT_Get(TXT_DAMAGED_SAVE))};
    GNT_main.SetNetError(GNT_ERR_NO_MAP, 0);
  }
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  const bool lives = player && player->character && player->character->GetPhase() == e_GM_pl_phase::alive;
  if (!GAM_IsGameMode() || lives) return;
  if (mode != GM_MODE_SINGLE) {
    mode = GM_MODE_SINGLE;
    GM_run.kind = GM_RUN_MISSION;
  }
  state = GM_SP_PLAYING;
  end_type = GM_END_NONE;
  LoseLoaded(TXT_DAMAGED_SAVE);
}
