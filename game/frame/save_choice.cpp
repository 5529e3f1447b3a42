// What the game manager knows of saved games: where they are, which is the newest, and its own block in them.
#include <algorithm>
#include <cstring>

#include "engine/core/texts.h"
#include "engine/files/archive.h"
#include "engine/files/block_fields.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/play_rules.h"
#include "game/frame/manager.h"
#include "game/level/save_format.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

namespace {

constexpr u32 QUICK_SAVES = 3;
constexpr u32 LEVEL_NAME = 256;  // bytes

bool ReadHeader(const std::string& path, s_GAM_SAV_Header* out) {
  return GAM_SAV_ReadHeader(path.c_str(), out) && out->version == SAV_VERSION;
}

s_W_Time TimeOf(const s_GAM_SAV_Header& h) { return {h.year, h.month, h.day, h.hour, h.minute, h.second, h.ms}; }

// Keeps the newest save; of equal times the later one.
struct s_Newest {
  std::string path;
  s_W_Time time;

  void Take(const std::string& candidate, const s_GAM_SAV_Header& header) {
    if (!path.empty() && W_TIME_Compare(TimeOf(header), time) < 0) return;
    path = candidate;
    time = TimeOf(header);
  }
  bool Give(std::string* out) const {
    if (path.empty()) return false;
    *out = path;
    return true;
  }
};

// The highest difficulty makes no saves: one from an easier game would end the present one.
bool IsOfThisLevel(const s_GAM_SAV_Header& header) {
  const bool is_easier = GM_rules.difficulty == GM_REALISTIC && header.difficulty != GM_REALISTIC;
  return !is_easier && !strncmp(header.level, GAM_GetLevelPath().c_str(), sizeof header.level);
}

}  // namespace

static std::string SaveFolder(const c_GM_Manager& manager, const std::string& profile) {
  if (manager.save_mode == GM_SAVE_TEST_GAME) return profile + "saves\\F8\\";
  if (manager.save_mode == GM_SAVE_CAMPAIGN) return manager.campaign.GetSaveFolder();
  return manager.save_mode == GM_SAVE_SINGLE_MISSION ? profile + "saves\\" : "";
}

std::string c_GM_Manager::GetQuickSavePath(u32 slot) const {
  const std::string folder = SaveFolder(*this, GM_manager.GetProfileFolder());
  return folder.empty() ? "" : folder + FMT_Text("qs%d.k3g", slot);
}

std::string c_GM_Manager::GetMissionSavePath(u32 number) const {
  return campaign.GetSaveFolder() + FMT_Text("%d.k3g", number);
}

std::string c_GM_Manager::GetQuickSaveSlot() const {
  std::string oldest;
  s_W_Time oldest_time;
  for (u32 slot = 0; slot < QUICK_SAVES; slot++) {
    s_GAM_SAV_Header header;
    const std::string path = GetQuickSavePath(slot);
    if (!GAM_SAV_ReadHeader(path.c_str(), &header)) return path;
    if (!oldest.empty() && W_TIME_Compare(TimeOf(header), oldest_time) > 0) continue;
    oldest = path;
    oldest_time = TimeOf(header);
  }
  return oldest;
}

bool c_GM_Manager::FindNewestQuickSave(std::string* out) const {
  s_Newest newest;
  for (u32 slot = 0; slot < QUICK_SAVES; slot++) {
    s_GAM_SAV_Header header;
    const std::string path = GetQuickSavePath(slot);
    if (ReadHeader(path, &header) && IsOfThisLevel(header)) newest.Take(path, header);
  }
  return newest.Give(out);
}

bool c_GM_Manager::FindNewestSave(std::string* out, bool same_level) const {
  const std::string folder = SaveFolder(*this, GM_manager.GetProfileFolder());
  if (folder.empty()) return false;
  s_Newest newest;
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile((folder + "*.k3g").c_str(), false, &find); path;
       path = BF_FindNextFile(&find)) {
    s_GAM_SAV_Header header;
    if (ReadHeader(path, &header) && (!same_level || IsOfThisLevel(header))) newest.Take(path, header);
  }
  return newest.Give(out);
}

void c_GM_Manager::Save() const {
  GAM_SAV_Put(mode, state, end_type, quick_saves_left, GM_rules.quick_saves_enabled, GM_rules.difficulty, save_mode);
  if (save_mode == GM_SAVE_CAMPAIGN) {
    GAM_SAV_Put(position);
    GAM_SAV_ExtendStr(campaign.definition.c_str());
  }
  GAM_SAV_Put(friendly_fire);
  char level[LEVEL_NAME] = {};
  FMT_8(level, sizeof level, "%s", GAM_GetLevelPath());
  GAM_SAV_Put(level);
}

void c_GM_Manager::Load(const s_SAV_Reader& in) {
  u32 saved_mode = 0;
  BeginMission();
  got_weapon_choice = true;
  in(saved_mode, state, end_type, quick_saves_left, GM_rules.quick_saves_enabled, GM_rules.difficulty, save_mode);
  if (save_mode == GM_SAVE_CAMPAIGN) {
    std::string definition;
    in(position, definition);
    weapon_choice = {};
    if (!campaign.Load(definition.c_str()) || position >= campaign.levels.size()) save_mode = GM_SAVE_SINGLE_MISSION;
  }
  GM_rules.force_subtitles = save_mode == GM_SAVE_CAMPAIGN && campaign.force_subtitles;
  in(friendly_fire);
  in.Take(LEVEL_NAME);  // the level itself is known by its own block

  // Only single-player games are saved: whatever else stands there comes from a damaged file.
  mode = GM_MODE_SINGLE;
  new_game = false;
  state = state <= GM_SP_CREDITS_2 ? state : u32{GM_SP_PLAYING};
  GM_rules.difficulty = std::min<u32>(GM_rules.difficulty, GM_REALISTIC);
  if (end_type > GM_END_AT_ONCE) end_type = GM_END_NONE;
  if (save_mode > GM_SAVE_SINGLE_MISSION) save_mode = GM_SAVE_SINGLE_MISSION;
  if (!(friendly_fire >= 0 && friendly_fire <= 1)) friendly_fire = 0;
}

// A level without its player is what a damaged save may leave: it counts as lost, so that it can be begun anew.
void c_GM_Manager::OnLoadBrokenOff() {
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  const bool lives = player && player->character && player->character->GetPhase() == e_GM_pl_phase::alive;
  if (!GAM_IsGameMode() || lives) return;
  if (mode != GM_MODE_SINGLE) {
    mode = GM_MODE_SINGLE;
    save_mode = GM_SAVE_SINGLE_MISSION;
  }
  state = GM_SP_PLAYING;
  end_type = GM_END_NONE;
  s_GM_MissionEnd lost;
  lost.type = GM_END_FAILED;
  EndMission(lost);
  quick_load_offer = 0;  // the offer would be the same save
}

// The campaign goes on with that game, even if another run was begun since.
void c_GM_Manager::OnLoaded(const s_GAM_SAV_Header& save) const {
  const s_W_Time saved = TimeOf(save);
  if (save_mode == GM_SAVE_CAMPAIGN && W_TIME_Compare(saved, campaign.ReadRun().begun) < 0)
    campaign.WriteRun({GM_rules.difficulty, saved});
}
