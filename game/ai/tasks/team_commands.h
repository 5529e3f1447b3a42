// What the local human has ordered a computer-controlled character to do.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_Hideout;
class c_GM_pl_ai;
class c_GM_player;
class c_GNT_player;
struct s_SC_P_Ai_MainTask;

enum e_GM_pl_ai_teammode : u32 {
  AI_TEAM_NONE = 0,
  AI_TEAM_ASKS = 1,  // takes commands when its script agrees
  AI_TEAM_JOINED = 2,
};

struct s_GM_pl_ai_firemark {  // where it is to give cover fire
  u32 active = 0;
  c_Vector3 point;
  float radius = 0;
};

class c_GM_pl_ai_teamcmd {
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
  s_GM_pl_ai_firemark cover_fire_mark;

  void SetMode(u32 to);
  static bool Join(c_GNT_player* member);  // one who has not decided yet asks his script, which may take him away
  // A null position keeps the old one; without a hideout it looks for none.
  void SetTask(u32 task, const c_Vector3* to, c_GM_player* at, u32 command, c_GM_Hideout* cover);
  void DoTick(float dt);
  void DoTick_InVehicle(float dt);
  bool GivesCoverFire() const;
  bool IsHurrying() const;  // he takes no cover on the way
  void LoseTarget();

 private:
  void ClearOrders();
  bool LeadsAway() const;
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
