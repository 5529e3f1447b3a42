// What the program does between frames: campaign, test game, multiplayer server or client, and what comes next.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <utility>

#include "base/math.h"
#include "game/core/game_flow.h"
#include "game/core/run.h"
#include "game/core/spans.h"
#include "game/frame/menu_slots.h"
#include "game/menus/single/campaign.h"

class c_GM_JoinProgress;
class c_GM_MP_ServerSettings;
class c_GM_CommonMenu;
class c_GM_player;
struct s_GAM_SAV_Header;
struct s_GNET_Film;
struct s_GNT_JoinRecord;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_MissionEnd;

enum e_GM_ManagerMode : u32 {
  GM_MODE_IDLE = 0,  // menus or editor
  GM_MODE_SERVER = 1,
  GM_MODE_CLIENT = 2,
  GM_MODE_SINGLE = 3,
};

// Sub-states of a single-player game.
enum : u32 { GM_SP_START = 0, GM_SP_PLAYING = 1, GM_SP_AFTER = 2, GM_SP_CREDITS = 3, GM_SP_CREDITS_2 = 4 };
// Sub-states of a client.
enum : u32 { GM_CLN_START = 0, GM_CLN_CONNECTING = 1, GM_CLN_JOINED = 2, GM_CLN_PLAYING = 3 };

struct s_GM_ServerStart {
  bool dedicated = false;
  u32 rotation = 0;                                  // entry to begin with
  std::unique_ptr<c_GM_MP_ServerSettings> settings;  // the manager keeps it
  s_GM_ServerStart();
  ~s_GM_ServerStart();
};

// What a single player's attempt at a mission has come to.
struct s_GM_Mission {
  u32 end_type = GM_END_NONE;
  float end_time = 0;        // seconds since the mission ended
  int quick_load_offer = 0;  // -1 not looked up yet, 1 this level has a save
  s_GM_MissionEnd end;
  float friendly_fire = 0;  // above 1 the mission is lost
  s_GM_MissionSave mission_save;
  bool got_weapon_choice = false;  // so has who goes on with a saved game
};

struct s_GM_ChosenCampaign {
  c_GM_Campaign campaign;                 // of any run: a level that stands in none has one of its own
  u32 position = 0;                       // index of the campaign's level
  std::array<u32, 2> weapon_choice = {};  // of a single mission
};

struct s_GM_ManagedGame : s_GM_Mission, s_GM_ChosenCampaign {
  e_GM_ManagerMode mode = GM_MODE_IDLE;
  u32 state = GM_SP_START;  // of a single player's game
  u32 client_state = GM_CLN_START;
  bool server_runs = false;
  bool new_game = false;      // the campaign's first level has not started yet, another game may still run
  i32 quick_saves_left = -1;  // -1 any number

  std::unique_ptr<c_GM_MP_ServerSettings> server_settings;
  bool dedicated = false;
  u32 rotation = 0;  // running entry
  struct {
    bool wanted = false;
    std::string map{}, mode{};
    bool anew = false;  // the running one, read from its files again
  } map_request;

  std::unique_ptr<s_GNT_JoinRecord> join;
  std::shared_ptr<c_GM_JoinProgress> join_progress;
  bool joined_by_command_line = false;
};

struct s_GM_ManagedLevel {
  float shock_time = 0;       // seconds of the full-screen effect left
  bool scripts_load = false;  // player scripts are loading behind the loading screen
  u32 scripts_to_load = 0;
  bool new_round_wanted = false;     // by its scripts
  bool has_ended = false;            // hears its last events: who leaves a mission has neither won nor lost it
  bool began_before_change = false;  // goes on from a game that was saved when the mission was another
  bool had_player = false;           // a script that takes him away wants nobody in his place
  float player_due = 0;              // seconds until the game brings one, while no film goes on
};
void Layout(const auto& io, s_GM_ManagedLevel& level) {
  io(NAMED(level.shock_time, level.began_before_change, level.had_player));
}

class c_GM_Manager : public c_GM_GameFlow,
                     public GM_OfGame<s_GM_ManagedGame, GM_SavedIn<SAV_MANAGER>>,
                     public GM_OfLevel<s_GM_ManagedLevel, GM_Saved<"shock">> {
 public:
  c_GM_Manager();
  ~c_GM_Manager();

  bool DoTick(float dt);
  // The one place where a game ends, of whatever kind; what shows next is for the caller to say.
  void EndGame();

  // Single player.
  bool StartCampaign(const char* definition, u32 position, bool single_mission);
  // As a menu shows it: its files may have changed since, and another level would have the position.
  void StartCampaign(const c_GM_Campaign& shown, u32 position, bool single_mission);
  bool PlayLevel(const std::string& file);  // alone; false: it does not start
  void PlayScene();                         // the one that is open in the editor
  bool TakeWeaponChoice(u32* first, u32* second) override;
  void SetShockTime(float seconds) override;
  void ApplyTextureOptions() override;

  // Mission ends.
  void SetMissionEnd(const s_SC_MissionEnd* end) override;
  void RequestMissionSave(const s_GM_MissionSave& save) override;
  void EndMission(const s_GM_MissionEnd& end) override;
  void AddFriendlyFire(float value, c_GM_player* victim) override;
  void OnFriendLost(c_GM_player* victim) override;
  void OnLocalPlayerDied() override;
  void RenderMissionEnd() override;
  bool CanRestart() const;
  void RestartMission();

  // Saved games. Paths are game paths; the finders answer 0 and leave `out` alone when there is none.
  std::string GetQuickSavePath(u32 slot) const;
  std::string GetQuickSaveSlot() const;
  bool FindNewestQuickSave(std::string* out) const;              // that the player made, of this run and level
  bool FindNewestSave(std::string* out, bool same_level) const;  // of this run
  std::string GetNewSavePath() const;
  std::string GetMissionSavePath(u32 number) const;
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
  void LoadRun(const s_SAV_Reader& in);
  void OnLoaded(const s_GAM_SAV_Header& save);
  void ContinueHere();
  void OnLoadBrokenOff();
  bool TakeProgressLost() { return std::exchange(progress_lost, false); }  // who asks tells the player

  // Profile.
  const std::string& GetProfileFolder() override;
  s_W_Time GetMoment();  // the local time, but later than all that the profile knows
  void SetProfileFolder(const char* folder) override;
  void UpdateSettingAfterProfileChange() override;

  // Menus.
  bool IsMenuOpen() const override { return GM_menus.IsAnyOpen(); }
  void OpenLimbo(u32 page) override;
  void CloseLimbo() override { GM_menus.CloseLimbo(); }
  void OnSidesLocked() override;

  // Multiplayer server.
  void StartMpServer(s_GM_ServerStart* start);
  bool StartDedicatedFromMenu(c_GM_MP_ServerSettings* settings, c_GM_CommonMenu* menu, bool dedicated);
  void MpSrv_RequestMapChange(const char* map, const char* mode) override;
  void MpSrv_Tick();
  void MpSrv_NextMap(bool keep_index);
  // False: there is no other one. `place`: of its script that never ends.
  bool MpSrv_LeaveHangingMap(const std::string& place);
  bool MpSrv_Restart(bool round) override;
  void MpSrv_InitModeSettings() override;
  void OnGroundBuilt() const;  // of the level that starts: the map can be played, so the clients follow

  // Multiplayer client.
  void StartJoin(const s_GNT_JoinRecord* record, c_GM_JoinProgress* progress) override;
  void MpCln_Tick();
  void FinishJoinProgress(const char16_t* text) override;
  bool PlayReplay(s_GNET_Film film);
  bool CanSwitchSpectatorTarget() const override;
  void OnReleaseForNextMap() override;
  void OnRestartNotice() override;
  void OnRestart(bool round) override;
  bool OnLoadMap() override;
  void OnLoadFinished() override;
  void OnLocalPlayerCreated() override;

 private:
  void BeginMission();
  void FindPlaceInCampaign();
  void LoseLoaded(u32 text);
  void TellStoryLoss();
  void LeaveSavesBehind();
  void BeginRun(const s_GM_Run& run, s_GM_ChosenCampaign chosen);
  void ShockTick(float dt);
  bool ReportNetError();
  bool EndHangingLevel();
  void DoTick_SP(float dt);
  void RestartTestGame();
  void SupplyPlayer(float dt);
  void StartLevel();
  void EndTick(float dt);
  void FailedTick(float before);
  void SwitchToEndCamera();
  void KeepProgress();
  void KeepWayOn(u32 number);
  bool IsEndDone(float before);
  void AfterLevel();
  void EndSingle();  // back where the program is at home: main menu or editor
  void StartServer();
  bool StartMapOfRotation();
  bool StartMap();
  bool StartLevelOfMap();
  void ChangeMap();
  void CloseDedicatedServer();
  void KeepSettings();
  void SaveProfileSettings(const std::string& folder) const;
  void RestartSound() const;

  std::string profile_folder, applied_folder;
  u64 settings_kept_at = 0;    // clock
  bool progress_lost = false;  // a campaign's files can't be written
};
extern c_GM_Manager GM_manager;

void GAM_Manager_F8pressed();  // from the editor into its test game, and back
