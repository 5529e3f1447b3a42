// The campaigns that the menus offer, and how far a profile has come in them.
#pragma once
#include "game/gui/bitmap.h"
#include "game/menus/single/campaign.h"

constexpr const char* GMENU_CAMPAIGN_FILES[] = {"ini\\sp\\campaign1.txt", "ini\\sp\\campaign2.txt"};
constexpr u32 GMENU_CAMPAIGNS = 2;

// What "Continue" does: a campaign goes on, or one of its saved games of a single mission; a won one leads to others.
struct s_GMENU_WayOn {
  enum e_Kind { NOWHERE, CAMPAIGN, SAVE, NEW_CAMPAIGN, MISSIONS } kind = NOWHERE;
  c_GM_Campaign* campaign = nullptr;
  u32 save = 0;
};

struct s_GMENU_Campaigns {
  std::vector<c_GM_Campaign> all;  // those that can be read, with the saved games of the manager's profile
  void Load();
  void AddOtherLevels();            // whose saved games belong to no campaign
  c_GM_Campaign* FindLastPlayed();  // null: none was begun
  u32 FindNewestSaved() const;      // the place of the one with the newest saved game
  s_GMENU_WayOn FindWayOn();
  c_GM_Campaign* FindTraining();  // null: there is none
  c_GM_Campaign* FindStory();     // the first that is no training; null: there is none
};

// The campaign in whose folder a level's saved games lie, and its place there. False: it stands in none.
bool GMENU_FindMission(const std::string& level, c_GM_Campaign* campaign, u32* place);

const char16_t* GMENU_GetCampaignTitle(const c_GM_Campaign& campaign);
t_GUIB_BitmapRef GMENU_ReadThumbnail(const c_GM_Campaign& campaign, u32 save);  // null: it has none

struct s_OPT_ProfileSummary {
  const char16_t *title[GMENU_CAMPAIGNS] = {}, *progress[GMENU_CAMPAIGNS] = {};  // null: no such campaign
  t_GUIB_BitmapRef thumbnail;                                                    // of the newest saved game
};
bool GAM_OPT_ProfileSummary(const char* profile_folder, s_OPT_ProfileSummary* out);
