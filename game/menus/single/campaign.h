// A campaign: its levels, the player's progress through them and its saved games.
#pragma once

#include <string>
#include <vector>

#include "game/core/run.h"
#include "game/core/script/globals.h"
#include "game/core/system/time.h"

class c_GUIB_Bitmap;

struct s_GM_CampaignLevel {
  u32 name_text = 0, description_text = 0;  // text numbers
  u32 number = 0;                           // 0..255, as progress counts
  std::string file;                         // scene
  bool visible = false;                     // in the menus
  std::string picture;
};

struct s_GM_CampaignSave {
  std::string file;  // without folder
  u32 mission = 0;   // text of its name, 0 = the level is none of the campaign
  std::string level;
  u32 text[2] = {};
  u32 difficulty = 0;
  s_W_Time time;  // as the clock said; run.saved tells which is newer
  s_GM_Run run;
};

struct s_GM_CampaignRun {  // the player's present way through it
  u32 difficulty = 0;
  s_W_Time begun;
  s_W_Time won{};  // no time before that
  // Missions played alone that were won or had to begin anew: what was saved of them before leads no further.
  struct s_Left {
    std::string level;
    s_W_Time time{};
  };
  std::vector<s_Left> left{{""}};  // the first one counts for all, as an earlier version kept it

  void Leave(const std::string& level, const s_W_Time& time);
  bool HasLeft(const s_GM_CampaignSave& save) const;
};

enum e_GM_Progress {
  GM_PROGRESS_PRESENT,  // of the running campaign
  GM_PROGRESS_BEST,     // ever, which unlocks levels
};

class c_GM_Campaign {
 public:
  static constexpr u32 ALL_LEVELS = 99;  // the best progress once the last level is won

  bool Load(const char* file);               // false: no valid level in it; the campaign is empty then
  bool Init(const char* file);               // with its saved games
  void BeOfScene(const std::string& level);  // which stands in no campaign, or in the editor
  void Release();

  u32 ReadProgress(e_GM_Progress which, u32* difficulty = nullptr) const;  // 0 without a file
  // What scripts take along into the level that the present progress names. Leaves them alone for another level.
  void ReadVariables(u32 number, t_SC_Globals* variables) const;
  // These five answer false when the file can't be written. The first never lowers what is stored.
  bool WriteProgress(u32 number, u32 difficulty, const t_SC_Globals& variables = {}) const;
  // An earlier mission is played on, and that is where one continues.
  bool ReturnTo(u32 number, u32 difficulty, const t_SC_Globals& variables) const;
  bool WriteRun(const s_GM_CampaignRun& run) const;
  bool BeginRun(u32 difficulty, const s_W_Time& begun) const;  // its missions that were played alone stay left
  bool LeaveMission(const std::string& level, const s_W_Time& time) const;  // played alone: see s_GM_CampaignRun::left
  bool HasProgress() const;
  bool IsWon() const;
  bool IsUnderWay() const;  // begun and not won
  void DeleteProgress() const;
  static constexpr const char* RUN_FILE = "run.dat";
  s_GM_CampaignRun ReadRun() const;  // begun before all times without a file
  static s_GM_CampaignRun ReadRun(const char* path);
  s_W_Time GetLastPlayed() const;  // as far as its files tell
  void UnlockAll() const;
  u32 CountUnlocked() const;

  // "err" twice when there is no such visible level.
  void GetVisibleLevel(u32 index, const char16_t** name, const char16_t** description, const char** picture) const;
  // The first one from that number on, else the last.
  const s_GM_CampaignLevel* FindLevel(u32 number, u32* index) const;
  // The nearest to that place: a campaign may have one level twice, and missions may have come or gone before it.
  const s_GM_CampaignLevel* FindLevelOfFile(const char* file, u32 place = 0) const;

  void BuildSaveList();  // newest first
  const s_GM_CampaignSave* GetSave(u32 index) const;
  const s_GM_CampaignSave* GetNewestOfRun() const;  // of the present way through the campaign
  bool ReadSaveThumbnail(u32 index, c_GUIB_Bitmap* picture) const;
  void DeleteSaves(const u32* indices, u32 count);
  std::string GetSaveFolder() const;  // ends with a backslash

  std::string name;  // of its folder of saved games
  std::string definition;
  bool force_subtitles = false;
  bool is_training = false;  // the main menu offers it to newcomers
  bool is_own = false;       // made in the editor: its texts are written out, and every level can be chosen
  std::vector<s_GM_CampaignLevel> levels;
  std::vector<s_GM_CampaignSave> saves;

 private:
  struct s_Reached {
    u32 then = 0, now = 0;       // number of the mission
    bool is_of_another = false;  // campaign of the same name
    t_SC_Globals variables{};
  };
  u32 ReadNumber(e_GM_Progress which, u32* difficulty = nullptr) const;
  bool WriteNumber(e_GM_Progress which, u32 number, u32 difficulty) const;
  bool ReadReached(e_GM_Progress which, s_Reached* out) const;  // false: an earlier version has written none
  void KeepBest() const;
  bool WriteReached(e_GM_Progress which, u32 number, u32 difficulty, const t_SC_Globals& variables) const;
};
