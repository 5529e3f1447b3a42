// The mind of a computer-controlled character: it learns, decides, and fills the same input record as the controls.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/script/sc_records.h"

class c_GM_Hideout;
class c_GM_mwp;
class c_GM_pl_ai;
class c_GM_player;
class c_GM_vehicle;
class c_GNT_player;
class c_weap;
struct s_GM_AiFakeDanger;
struct s_GM_pl_animstate;
struct s_GM_pl_hit;
struct s_GM_pl_input;
struct s_GM_pl_ai_knownenemy;

enum e_GM_pl_ai_mode : u32 {
  AI_PEACE = 0,
  AI_DANGER = 1,  // watches a fake danger
  AI_ALERT = 2,
  AI_BATTLE = 3,
  AI_SCRIPT = 100,  // a level script steers it
};

struct s_GM_pl_ai_turnanim {  // of turning in place
  u32 id = 0;                 // its number; 0 = none
  float startYaw = 0, endYaw = 0;
  float rest = 0;  // what the animation itself does not turn
  float elapsed = 0, length = 0;
};

enum e_GM_pl_ai_teammode : u32 {
  AI_TEAM_NONE = 0,
  AI_TEAM_ASKS = 1,  // takes commands when its script agrees
  AI_TEAM_JOINED = 2,
};

class c_GM_pl_ai_teamcmd {  // what the local human has ordered
 public:
  c_GM_pl_ai* owner = nullptr;
  u32 mode = AI_TEAM_NONE;  // e_GM_pl_ai_teammode
  u32 type = 0;             // e_GM_teamcmd
  u32 serial = 0;           // of the command
  c_GM_player* target = nullptr;
  c_Vector3 pos;
  c_GM_Hideout* hideout = nullptr;
  float timer = 0;
  u32 state = 0;  // 1: the task has been started

  void SetMode(u32 to);
  // Without a position the old one stays; without a hideout it looks for none.
  void SetTask(u32 task, const c_Vector3* to, c_GM_player* at, u32 command, c_GM_Hideout* cover);
  void DoTick(float dt);
};

class c_GM_pl_ai_situation {  // what it knows of its enemies
 public:
  u32 fireStarted = 0;      // set by its weapon: those who heard it react from now on
  u32 reactionPending = 0;  // it fired before it had really seen its target

  s_GM_pl_ai_knownenemy* FindEntry(const c_GM_player* enemy, u32* index = nullptr) const;  // null: not known
  void UpdateEntry(c_GM_player* enemy, const c_Vector3& pos, u32 heard);

  // For scripts.
  u32 Forget(u32 tables);                         // 1 known enemies, 2 suspects, 4 glimpses, 8 reports
  u32 KnowsAbout(const c_GNT_player* who) const;  // 1 to 4: the first of these tables that has him
  c_GNT_player* GetNearest(u32 table, float range, float* unused) const;
  void UpdateEnemy(c_GNT_player* enemy);  // where he is now
};

enum e_GM_pl_ai_spectask : u32 {
  AI_TASK_NONE = 0,
  AI_TASK_ENTER_VEHICLE = 1,
  AI_TASK_ENTER_GUN = 2,
  AI_TASK_HEAL = 3,
  AI_TASK_GIVE_AMMO = 4,
};

struct s_GM_pl_ai_peace {
  float peaceTime = 0;  // seconds since the last alarm
};

class c_GM_pl_ai {
 public:
  c_GM_player* player = nullptr;
  u32 mode = AI_PEACE;  // e_GM_pl_ai_mode
  s_SC_P_AI_props props;
  c_GM_pl_ai_situation situation;
  s_GM_pl_ai_peace peace;
  float burstSoundTimer = 0;  // seconds left of the sound of its last burst
  s_GM_pl_ai_turnanim turnAnim;
  c_GM_pl_ai_teamcmd teamCmd;

  void Init(c_GM_player* owner);
  void DoTick(float dt);
  void Fill_UserInput(s_GM_pl_input* input, float dt);
  int IsScriptMode() const { return mode == AI_SCRIPT; }
  float GetFireTime(const c_weap* weapon) const;  // seconds of a burst; null: the weapon in hand

  // Life of the character.
  void ResetInput();  // wishes what the character does now
  void ReleaseMove();
  void OnReleaseAlive(int keep_body);
  void OnDamaged(const s_GM_pl_hit* hit);
  void OnPushed(c_GM_player* pusher, const c_Vector3& point, const c_Vector3& push);
  void ForgetPlayer(const c_GM_player* gone);
  void ForgetFakeDanger(const s_GM_AiFakeDanger* gone);
  void Save() const;
  void Load(const u8* data, u32* position);

  // Moving.
  float GetMoveSpeedLimit(float limit, int* at_end);
  int GetDirToTarget(c_Vector3* out) const;  // 0: it makes for no point
  int IsMoveIdle() const;                    // it follows neither a way nor a point
  void FindLadder();                         // gets on one that leads nearer to where it goes
  void CancelPosBlend();                     // the character was placed anew
  void LookTo(float heading);                // without turning there
  void StopMove(const char* reason);         // as the callback of the move hears it
  void FinishMove();                         // it has arrived
  u32 CountEnemies() const;                  // known and suspected
  void LookAt(const c_Vector3& point, float delay, float seconds);
  float GetViewAngle(float distance) const;  // how wide it sees at that distance, radians
  int IsOnWayObject() const;
  void GiveUpGun();  // the local human wants the gun that it serves
  void GoToHeal(c_GM_player* patient);
  void GiveAmmo(c_GM_player* receiver);
  int HasSpecialTask() const;    // healing, entering a vehicle, searching a body
  float GetGunnerRange() const;  // how far it goes to serve a gun, 0 = not at all

  // While it peeks from a place at a corner; 0: it holds none. The angles may be null.
  int GetCornerView(c_Vector3* eye, c_Vector3* angles) const;
  u32 GetCornerPoints(c_Vector3* out) const;  // what others can see of it there, at most 6

  // What the body shows.
  int GetHidePoseAnim(s_GM_pl_animstate* out);  // 0: it holds no place at a corner
  u32 GetTurnAnimId() const { return turnAnim.id; }
  int IsDangerWatchPose() const;

  // What scripts order and ask.
  void GetProps(s_SC_P_AI_props* out) const { *out = props; }
  void SetProps(const s_SC_P_AI_props* record);
  void SetMainTask(const s_SC_P_Ai_MainTask* record);
  int HasMainTask() const;
  void SetScriptMode(u32 on);
  void GetScriptModeProps(s_SC_P_AI_ScriptModeProps* out) const;
  void SetScriptModeProps(const s_SC_P_AI_ScriptModeProps* record);
  void FromScript_MoveAt(const c_Vector3* target, c_GM_Hideout* hideout, u32 callback);
  int FromScript_StopMoving();
  void OccHO_ForSetPos(c_GM_Hideout* hideout);  // where it stands
  void SetWatchShoot(const s_SC_P_AI_WatchShoot* order);
  void GetMoveStyle(s_SC_P_AI_MoveStyle* out) const;
  void SetMoveStyle(const s_SC_P_AI_MoveStyle* record);
  void GetStandStyle(s_SC_P_AI_StandStyle* out) const;
  void SetStandStyle(const s_SC_P_AI_StandStyle* record);
  int GetStatus(s_SC_P_AI_status* out) const;
  int CanSeePlayer(c_GNT_player* other, float range, u32 view_cone) const;
  void GetMedikProps(s_SC_P_Ai_Medik* out) const;
  void SetMedikProps(const s_SC_P_Ai_Medik* record);
  void SpecTask_EnterVehicle(c_GM_vehicle* vehicle, u32 seat);
  void SpecTask_EnterMwp(c_GM_mwp* gun);
  void SpecTask_GotoHeal(c_GM_player* patient);
  void SpecTask_GiveAmmo(c_GM_player* receiver);
  int IsMwpClaimed(const c_GM_mwp* gun) const;  // by another one, or out of reach for all

  u32 specTask = AI_TASK_NONE;  // e_GM_pl_ai_spectask
};
