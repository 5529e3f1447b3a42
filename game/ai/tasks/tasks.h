// What a computer-controlled character has been told to do: errands, team commands, serving a gun.
#pragma once

#include <memory>

#include "base/math.h"
#include "base/types.h"
#include "game/ai/area.h"

class c_GM_Hideout;
class c_GM_mwp;
class c_GM_pl_ai;
class c_GM_player;
class c_GM_vehicle;
class c_GNT_player;
struct s_GM_pl_ai_knownenemy;
struct s_GM_pl_ai_movedata;
struct s_GM_pl_ai_moveparams;
struct s_GM_veh_seat;
struct s_SC_P_Ai_MainTask;

enum e_GM_pl_ai_taskflag : u32 {  // of a main task
  AI_MAIN_ANY_COVER = 1,          // when none hides
  AI_MAIN_KEEP = 2,               // when done
  AI_MAIN_ALERT_TESTS = 4,        // in battle too
  AI_MAIN_APPROACH = 8,           // each cover is nearer than the one before
  AI_MAIN_WAIT_FOR_CHECKS = 0x10,
  AI_MAIN_TOWARDS_ENEMIES = 0x20,
  AI_MAIN_TOWARDS_SUSPECTS = 0x40,
  AI_MAIN_ONLY_CALM = 0x80,  // no steps when alert or in battle
  AI_MAIN_LEASH_WAY = 0x100,
  AI_MAIN_NO_COVER_MOVES = 0x200,
  AI_MAIN_QUIET_DONE = 0x400,
  AI_MAIN_QUIET_STEP = 0x800,
  AI_MAIN_DONE = 0x10000,  // and kept
  AI_MAIN_FRESH = 0x20000,
};
enum e_GM_pl_ai_taskstate : u32 { AI_MAIN_WAITING = 1, AI_MAIN_STEPPING = 2 };

enum e_GM_pl_ai_spectask : u32 {
  AI_TASK_NONE = 0,
  AI_TASK_ENTER_VEHICLE = 1,
  AI_TASK_ENTER_GUN = 2,
  AI_TASK_HEAL = 3,
  AI_TASK_GIVE_AMMO = 4,
  AI_TASK_SEARCH_BODY = 5,
};
enum e_GM_pl_ai_specstage : u32 {
  AI_STAGE_START = 0,
  AI_STAGE_WALKING = 1,
  AI_STAGE_ARRIVED = 2,
  AI_STAGE_PREPARING = 3,
  AI_STAGE_ACTING = 4,
  AI_STAGE_FINISHING = 5,
};
enum e_GM_pl_ai_bodyaction : u32 { AI_BODY_SEARCH = 0, AI_BODY_SEARCH_AND_SHOOT = 1, AI_BODY_SHOOT = 2 };

enum e_GM_pl_ai_teammode : u32 {
  AI_TEAM_NONE = 0,
  AI_TEAM_ASKS = 1,  // takes commands when its script agrees
  AI_TEAM_JOINED = 2,
};

struct s_GM_pl_ai_maintask {  // how far it has come, then what was ordered
  c_GM_pl_ai* owner = nullptr;
  u32 state = 0;  // e_GM_pl_ai_taskstate
  float step_timer = 0;
  c_GM_Hideout* hideout = nullptr;  // of the last step
  float approach = 0;               // its way to the goal
  float wait = 0;
  u32 id = 0;                     // 0 = none
  u32 flags = 0;                  // e_GM_pl_ai_taskflag
  c_GM_player* player = nullptr;  // whom it follows
  c_Vector3 pos;
  std::unique_ptr<s_GM_area> area;
  float stepDist = 0, radius = 0, height = 0, keepNear = 0;
  float arriveDist = 0, arriveHeight = 0;
  float battleMoveDist = 0, battleHoldDist = 0, alertMoveDist = 0, alertHoldDist = 0;
  float percent = 0, leash2 = 0, waitMin = 0, waitRand = 0;

  void SetMainTask(const s_SC_P_Ai_MainTask* record);
  void DoTick(float dt);
  void End(bool silent);  // silent: only the level script hears of it
  void Drop();            // nobody does
  static bool MainTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);

 private:
  bool IsDone() const;
  bool CheckDone(bool silent);
  bool Step();  // false: not now
};

struct s_GM_pl_ai_errand {  // interrupts everything else
  c_GM_pl_ai* owner = nullptr;
  u32 task = AI_TASK_NONE;  // e_GM_pl_ai_spectask
  u32 stage = 0;            // e_GM_pl_ai_specstage
  float timer = 0;
  c_Vector3 goal;
  c_GM_vehicle* vehicle = nullptr;
  u32 seat = 0;
  c_GM_mwp* gun = nullptr;
  c_GM_player* target = nullptr;
  u32 tries = 0;
  float delay = 0;  // until it says that it is coming
  u32 side = 0;     // of the body
  float look_dist2 = 0;
  u32 action = 0;  // e_GM_pl_ai_bodyaction

  bool DoTick(float dt);  // false: there is none
  static bool SpecTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);

  // --- special_tasks.cpp ---
  void SpecTask_EnterVehicle(c_GM_vehicle* to_enter, u32 on_seat);
  void SpecTask_EnterMwp(c_GM_mwp* to_enter);
  static bool IsMwpClaimed(const c_GM_mwp* gun);  // somebody is on the way to it, or nobody can be
  // He has got in. An order that was repeated while the server answered would take him back as soon as he leaves.
  void EndEntering();

  // --- supplies.cpp ---
  void SpecTask_GotoHeal(c_GM_player* patient);
  void SpecTask_GiveAmmo(c_GM_player* receiver);

  // --- body_search.cpp ---
  void SpecTask_SearchKilled(float factor);  // of the usual range; if there is a body in it

 private:
  void Start(u32 what);
  void Walk(const char* name, const c_Vector3& to, const s_GM_pl_ai_moveparams* params);
  void Abort(const char* reason);

  void EnterVehicle(float dt);
  void EnterGun(float dt);

  void DoTick_Supply(float dt);
  void WalkToTarget();
  void BeginHandOver();
  void MoveAwayAfterUse();

  void DoTick_SearchKilled(float dt);
  // Without `from` the spot is on the side that was chosen; otherwise on the nearer side that can be reached.
  bool FindSpotBeside(const c_GM_player* other, c_Vector3* out, const c_Vector3* from);
  void WalkToBody(const c_Vector3& spot);
  void Approach();
  void BeginSearch();
  void AimAtBody(u32 flags, float seconds, u32 next_stage, float stage_time);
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
  static bool Join(c_GNT_player* member);  // one who has not decided yet asks his script, which may take him away
  // A null position keeps the old one; without a hideout it looks for none.
  void SetTask(u32 task, const c_Vector3* to, c_GM_player* at, u32 command, c_GM_Hideout* cover);
  void DoTick(float dt);
  bool GivesCoverFire() const;
  void LoseTarget();

 private:
  void ClearOrders();
  void Start(const s_SC_P_Ai_MainTask& task);
  void StartHold();
  void Finish();
  bool HasArrived() const;
  void _DoTick_Follow();
  void _DoTick_Move();
  void _DoTick_MoveFast();
  void _DoTick_CoverFire(float dt);
  void _DoTick_Attack(float dt);
};

struct s_GM_pl_ai_firemark {  // where it is to give cover fire
  u32 active = 0;
  c_Vector3 point;
  float radius = 0;
};

struct s_GM_pl_ai_mwpstate {  // after the local human has asked for its gun
  float leave_timer = 0;
  u32 move_away = 0;

  void GiveUpGun() { *this = {10, 1}; }
};

struct s_GM_pl_ai_vehicle {  // aims a mounted gun, or its own weapon from a seat
  c_GM_pl_ai* owner = nullptr;
  float repick_timer = 0, aim_timer = 0;
  c_Vector3 aim_pos;
  c_GM_player* target = nullptr;       // while there is one the trigger is held
  float wish_pitch = 0, wish_yaw = 0;  // of the view from a seat
  u32 fire = 0;                        // a scripted order has the gun on its target

  void DoTick(float dt);
  void CeaseFire() {
    target = nullptr;
    fire = 0;
  }

  // The nearest known enemy who can be hit, and where; null: there is none.
  c_GM_player* PickGunTarget(c_GM_mwp* gun, c_Vector3* point) const;
  c_GM_player* PickSeatTarget(c_Vector3* point) const;
  // True when the enemy is within the limits of gun or seat, with neither a wall nor a friend in the way. `frame` may
  // be null.
  bool CanGunHit(c_GM_mwp* gun, const s_GM_pl_ai_knownenemy& enemy, c_Vector3* point) const;
  bool CanGunHitPoint(c_GM_mwp* gun, const c_Vector3& point, const c_GM_player* excluded = nullptr) const;
  bool CanSeatHit(const s_GM_veh_seat* seat, const c_Matrix* frame, const s_GM_pl_ai_knownenemy& enemy,
                  c_Vector3* point) const;

 private:
  void FollowOrder(float dt);
  c_GM_player* PickTarget();
  bool Aim(float dt);
};
