// What the game asks of the one who leads the program from level to level: the game manager.
#pragma once

#include <string>

#include "base/math.h"
#include "base/types.h"

class c_GM_JoinProgress;
class c_GM_player;
struct s_GNT_JoinRecord;
struct s_SC_MissionEnd;

enum e_GM_EndType : u32 {
  GM_END_NONE = 0,
  GM_END_FAILED = 1,
  GM_END_COMPLETED = 2,
  GM_END_SHORT = 3,
  GM_END_AT_ONCE = 4
};

struct s_GM_MissionEnd {
  u32 type = GM_END_NONE;
  u32 watched = 0;  // player id, 0 = nobody
  c_Vector3 position, direction;
  std::string movie;
  std::u16string text;
};

struct s_GM_MissionSave {  // asked for by a mission script, written a second later
  u32 number = 0;          // 0 = none pending; also the name of the file
  u32 text = 0;            // description
  u32 quiet = 0;
};

class c_GM_GameFlow {
 public:
  // A single player's mission.
  virtual void EndMission(const s_GM_MissionEnd& end) = 0;
  virtual void SetMissionEnd(const s_SC_MissionEnd* end) = 0;
  // Ignored among several players, in single missions and at the hardest.
  virtual void RequestMissionSave(const s_GM_MissionSave& save) = 0;
  virtual void AddFriendlyFire(float value, c_GM_player* victim) = 0;
  virtual void OnFriendLost(c_GM_player* victim) = 0;  // by the player's hand
  virtual void OnLocalPlayerDied() = 0;
  virtual void RenderMissionEnd() = 0;                         // draws nothing while none has ended
  virtual bool TakeWeaponChoice(u32* first, u32* second) = 0;  // false: the menu left the weapons to the level

  // What the local player sees.
  virtual void SetShockTime(float seconds) = 0;  // never lowers it
  virtual bool CanSwitchSpectatorTarget() const = 0;

  // Menus over the game. The limbo menu is where players of a network game choose side, class and group.
  virtual bool IsMenuOpen() const = 0;
  virtual void OpenLimbo(u32 page) = 0;  // one that is open stays
  virtual void CloseLimbo() = 0;
  virtual void OnSidesLocked() = 0;  // or opened again

  // What the menus ask for.
  virtual const std::string& GetProfileFolder() = 0;  // ends with a backslash
  virtual void SetProfileFolder(const char* folder) = 0;
  virtual void UpdateSettingAfterProfileChange() = 0;
  virtual void ApplyTextureOptions() = 0;
  virtual void StartJoin(const s_GNT_JoinRecord* record, c_GM_JoinProgress* progress) = 0;

  // The maps of a server.
  virtual void MpSrv_RequestMapChange(const char* map, const char* mode) = 0;  // null: the next of the rotation
  virtual bool MpSrv_Restart(bool round) = 0;  // false: the mode's script refuses a new round
  virtual void MpSrv_InitModeSettings() = 0;

  // What a client hears of its server.
  virtual void FinishJoinProgress(const char16_t* text) = 0;  // null: joined
  virtual bool OnLoadMap() = 0;                               // the running map; false: it does not start
  virtual void OnLocalPlayerCreated() = 0;
  virtual void OnLoadFinished() = 0;
  virtual void OnRestartNotice() = 0;
  virtual void OnRestart(bool round) = 0;
  virtual void OnReleaseForNextMap() = 0;

 protected:
  ~c_GM_GameFlow() = default;
};
inline c_GM_GameFlow* GM_flow = nullptr;  // always there while the module runs
