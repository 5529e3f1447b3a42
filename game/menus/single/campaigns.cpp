/*
 * Reads the campaign definitions, keeps those that load, and picks among them by progress and by
 * the times of saved games. Load fills `all` and comes first; AddOtherLevels may then append
 * entries for further saved games. The pointers that the Find methods hand out lead into `all`, so
 * a later Load or AddOtherLevels can make them invalid. The profile summary leaves that list alone
 * and reads campaigns of its own while another profile's folder is set.
 */
#include "game/menus/single/campaigns.h"

#include <algorithm>

#include "engine/core/texts.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "game/core/game_flow.h"
#include "game/gui/texts.h"
#include "game/level/save_format.h"
#include "game/menus/single/own_levels.h"

namespace {

// The order counts: Load keeps it, and FindStory and FindTraining take the first match. The
// player's own levels come last.
std::vector<const char*> DefinitionFiles() {
  std::vector<const char*> files(std::begin(GMENU_CAMPAIGN_FILES), std::end(GMENU_CAMPAIGN_FILES));
  if (FS_FileExists(GMENU_OWN_LEVELS)) files.push_back(GMENU_OWN_LEVELS);
  return files;
}

// The first saved game stands for the newest. A campaign without any loses to one that has some,
// and on equal times neither is newer.
bool HasNewerSave(const c_GM_Campaign& a, const c_GM_Campaign& b) {
  return !a.saves.empty() && (b.saves.empty() || W_TIME_Compare(a.saves[0].run.saved, b.saves[0].run.saved) > 0);
}

// A training that is over leads nowhere while a story waits.
bool WasPlayedLater(const c_GM_Campaign& a, const c_GM_Campaign& b) {
  // If just one of the two is a training already won, the other counts as later: a training
  // finished today loses to a story played last week. Otherwise the times decide.
  const bool is_over = a.is_training && a.IsWon(), is_other_over = b.is_training && b.IsWon();
  if (is_over != is_other_over) return is_other_over;
  return W_TIME_Compare(a.GetLastPlayed(), b.GetLastPlayed()) > 0;
}

const char16_t* ProgressText(const c_GM_Campaign& campaign) {
  constexpr u32 TEXT_NOT_STARTED = 3447, TEXT_FINISHED = 3448;
  if (!campaign.HasProgress()) return WTXT_Get(TEXT_NOT_STARTED);
  if (campaign.IsWon()) return WTXT_Get(TEXT_FINISHED);
  // The level noted in the progress may not be found in the definition; the first level's name
  // then stands in.
  const s_GM_CampaignLevel* const level = campaign.FindLevel(campaign.ReadProgress(GM_PROGRESS_PRESENT), nullptr);
  return WTXT_Get((level ? *level : campaign.levels.front()).name_text);
}

}  // namespace

void s_GMENU_Campaigns::Load() {
  all.clear();
  // Init fills the new entry in place, so one that fails is taken off again. The count includes
  // the new entry itself, hence more than 1; a namesake is logged but stays in the list.
  for (const char* const file : DefinitionFiles())
    if (!all.emplace_back().Init(file))
      all.pop_back();
    else if (std::ranges::count(all, all.back().name, &c_GM_Campaign::name) > 1)
      LOG_BadFile(file, "another campaign has the same name, so they share saved games and progress");
}

bool GMENU_FindMission(const std::string& level, c_GM_Campaign* campaign, u32* place) {
  for (const char* const file : DefinitionFiles()) {
    // Each try loads over the same object, so after false the caller has no match in it, and
    // *place is untouched.
    const s_GM_CampaignLevel* const found = campaign->Load(file) ? campaign->FindLevelOfFile(level.c_str()) : nullptr;
    if (!found) continue;
    *place = static_cast<u32>(found - campaign->levels.data());
    return true;
  }
  return false;
}

c_GM_Campaign* s_GMENU_Campaigns::FindLastPlayed() {
  c_GM_Campaign* last = nullptr;
  for (c_GM_Campaign& campaign : all)
    if (campaign.HasProgress() && (!last || WasPlayedLater(campaign, *last))) last = &campaign;
  return last;
}

u32 s_GMENU_Campaigns::FindNewestSaved() const {
  // max_element wants a less-than, hence the swapped arguments. Without any saved games the result
  // is 0, and for an empty list too, where no such entry exists.
  const auto newest = std::ranges::max_element(all, [](auto& a, auto& b) { return HasNewerSave(b, a); });
  return static_cast<u32>(newest - all.begin());
}

void s_GMENU_Campaigns::AddOtherLevels() {
  for (const bool earlier : {false, true}) {
    // This reference holds for one round, as the next emplace_back may move the entries.
    c_GM_Campaign& others = all.emplace_back();
    others.BeOfScene("");
    if (earlier) others.name.clear();  // single missions of an earlier version lie beside the folders
    others.BuildSaveList();
    if (others.saves.empty()) all.pop_back();
  }
}

// A story waits for its player, whatever he has tried out since.
s_GMENU_WayOn s_GMENU_Campaigns::FindWayOn() {
  s_GMENU_WayOn way;
  s_W_Time latest;
  // Keeps the candidate with the latest time; on equal times the one taken first stays.
  const auto take = [&](const s_GMENU_WayOn& other, const s_W_Time& time) {
    if (way.campaign && W_TIME_Compare(time, latest) <= 0) return;
    way = other;
    latest = time;
  };
  // Stories under way are weighed among themselves first, so one played last month still beats a
  // training played today.
  for (c_GM_Campaign& campaign : all)
    if (!campaign.is_training && campaign.IsUnderWay())
      take({s_GMENU_WayOn::CAMPAIGN, &campaign}, campaign.GetLastPlayed());
  if (way.campaign) return way;
  const bool story_waits = FindStory() && !FindStory()->IsWon();
  for (c_GM_Campaign& campaign : all) {
    // After the return above, a campaign under way can only be a training.
    if (campaign.IsUnderWay()) take({s_GMENU_WayOn::CAMPAIGN, &campaign}, campaign.GetLastPlayed());
    if (campaign.IsWon() && story_waits) take({s_GMENU_WayOn::NEW_CAMPAIGN, FindStory()}, campaign.GetLastPlayed());
    if (campaign.IsWon() && !story_waits) take({s_GMENU_WayOn::MISSIONS, &campaign}, campaign.GetLastPlayed());
    const s_GM_CampaignRun run = campaign.ReadRun();
    const auto alone = std::ranges::find_if(campaign.saves, [&](const s_GM_CampaignSave& save) {
      const bool is_alone = save.run.kind == GM_RUN_MISSION || save.run.kind == GM_RUN_LEVEL;
      return is_alone && !run.HasLeft(save);
    });
    // The place is an index into campaign.saves and holds until that list changes.
    if (alone != campaign.saves.end())
      take({s_GMENU_WayOn::SAVE, &campaign, static_cast<u32>(alone - campaign.saves.begin())}, alone->run.saved);
  }
  return way;
}

c_GM_Campaign* s_GMENU_Campaigns::FindTraining() {
  const auto found = std::ranges::find_if(all, &c_GM_Campaign::is_training);
  return found == all.end() ? nullptr : &*found;
}

c_GM_Campaign* s_GMENU_Campaigns::FindStory() {
  const auto first = std::ranges::find(all, false, &c_GM_Campaign::is_training);
  return first == all.end() ? nullptr : &*first;
}

// A campaign's own name is that of a folder; players know it by its first mission.
const char16_t* GMENU_GetCampaignTitle(const c_GM_Campaign& campaign) {
  // Tested first, because front() must not be called on an empty list of levels.
  if (campaign.definition.empty()) return WTXT_Get(TXT_OTHER_LEVELS);
  return WTXT_Get(campaign.is_own ? u32{TXT_OWN_LEVELS} : campaign.levels.front().name_text);
}

t_GUIB_BitmapRef GMENU_ReadThumbnail(const c_GM_Campaign& campaign, u32 save) {
  t_GUIB_BitmapRef picture(new c_GUIB_Bitmap(SAV_PICTURE_W, SAV_PICTURE_H));
  if (!campaign.ReadSaveThumbnail(save, picture.get())) picture.reset();
  return picture;
}

// Campaigns look for their saved games in the manager's profile, which is pointed elsewhere only meanwhile.
bool GAM_OPT_ProfileSummary(const char* profile_folder, s_OPT_ProfileSummary* out) {
  const std::string own_folder = GM_flow->GetProfileFolder();
  GM_flow->SetProfileFolder(profile_folder);
  *out = {};
  // Has no saved games yet, so the first campaign with one replaces it.
  c_GM_Campaign newest;
  for (u32 i = 0; i < GMENU_CAMPAIGNS; i++) {
    c_GM_Campaign campaign;
    if (!campaign.Init(GMENU_CAMPAIGN_FILES[i])) continue;
    out->title[i] = GMENU_GetCampaignTitle(campaign);
    out->progress[i] = ProgressText(campaign);
    // A copy, since `campaign` ends with this round.
    if (HasNewerSave(campaign, newest)) newest = campaign;
  }
  // Read before the folder is set back, as the picture belongs to the other profile.
  out->thumbnail = GMENU_ReadThumbnail(newest, 0);
  GM_flow->SetProfileFolder(own_folder.substr(0, own_folder.rfind('\\')).c_str());
  return true;
}
