// What interrupts all else that a computer-controlled character does: getting in somewhere, helping, making sure.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/core/script/sc_records.h"

class c_GM_mwp;
class c_GM_pl_ai;
class c_GM_player;
class c_GM_vehicle;
struct s_GM_pl_ai_movedata;
struct s_GM_pl_ai_moveparams;

enum e_GM_pl_ai_spectask : u32 {
  AI_TASK_NONE = 0,
  AI_TASK_ENTER_VEHICLE = 1,
  AI_TASK_ENTER_GUN = 2,
  AI_TASK_HEAL = 3,
  AI_TASK_GIVE_AMMO = 4,
  AI_TASK_SEARCH_BODY = 5,
  AI_TASKS,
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

struct s_GM_pl_ai_errand {
  static constexpr u32 WAYS_IN = 5;  // that may fail until he gives up getting in
  c_GM_pl_ai* owner = nullptr;
  u32 task = AI_TASK_NONE;  // e_GM_pl_ai_spectask
  u32 stage = 0;            // e_GM_pl_ai_specstage
  float timer = 0;
  c_Vector3 goal;
  c_GM_vehicle* vehicle = nullptr;
  u32 seat = 0;
  c_GM_mwp* gun = nullptr;
  c_GM_player* target = nullptr;
  u32 tries = WAYS_IN;  // left
  float delay = 0;      // until it says that it is coming
  u32 side = 0;         // of the body
  float look_dist2 = 0;
  u32 action = 0;  // e_GM_pl_ai_bodyaction
  s_SC_P_Ai_Medik medic;
  float medic_timer = 0;  // to the next look for patients

  bool DoTick(float dt);  // false: there is none
  static bool SpecTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);

  // --- errand.cpp ---
  void SpecTask_EnterVehicle(c_GM_vehicle* to_enter, u32 on_seat);
  void SpecTask_EnterMwp(c_GM_mwp* to_enter);
  static bool IsMwpClaimed(const c_GM_mwp* gun);  // somebody is on the way to it, or nobody can be
  // He has got in. An order that was repeated while the server answered would take him back as soon as he leaves.
  void EndEntering();
  void CallOffEntering();  // he is sent elsewhere
  bool IsEntering() const { return task == AI_TASK_ENTER_VEHICLE || task == AI_TASK_ENTER_GUN; }

  // --- supplies.cpp ---
  void SpecTask_GotoHeal(c_GM_player* patient);
  void SpecTask_GiveAmmo(c_GM_player* receiver);
  void _DoTick_MedicCheck(float dt);  // heals whoever needs it most, himself first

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
