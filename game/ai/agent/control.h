// What stands between the wishes of a computer-controlled character and its keys: aim, turning, obstacles, dangers.
#pragma once

#include "base/box.h"
#include "base/math.h"
#include "game/ai/table.h"

class c_GM_Hideout;
class c_GM_pl_ai;
class c_GM_player;
struct s_GM_AiMovingPeril;
struct s_GM_pl_ai_firepose;
struct s_GM_pl_ai_movedata;

enum e_GM_pl_ai_reqkind : u32 { AI_REQ_NONE = 0, AI_REQ_PLAYER = 1, AI_REQ_POINT = 2 };
enum e_GM_pl_ai_reqflag : u32 {
  AI_REQ_AIM = 1,  // which parts of the posture it asks for
  AI_REQ_LEAN = 2,
  AI_REQ_STANCE = 4,
  AI_REQ_POSTURE = 7,
  AI_REQ_RECHECK = 0x20,  // the line of fire, every frame
  AI_REQ_LOOK_ONLY = 0x100,
  AI_REQ_BLIND = 0x200,  // fires whatever is in the way
  AI_REQ_FOUR_LINES = 0x400,
};

struct s_GM_pl_ai_wish {  // of the body; it stays until a behaviour wishes something else
  u32 stance = 0, sprint = 0;
  float yaw = 0, pitch = 0;
  u32 aim = 0;
  float lean = 0;

  void Face(const c_Vector3& from, const c_Vector3& point);
  void TakePose(const s_GM_pl_ai_firepose& pose);
};

struct s_GM_pl_ai_lasttarget {
  float valid = 0;  // above 0 there is one
  c_Vector3 pos;
  c_GM_player* player = nullptr;
};

struct s_GM_pl_ai_shootreq {  // this frame's wish to look or to shoot
  u32 kind = AI_REQ_NONE;
  u32 flags = 0;
  c_GM_player* player = nullptr;
  c_Vector3 point;  // of a player: used while he is hidden
  float aim = 0, lean = 0;
  u32 stance = 0;
  float recheck = 0;  // until it tests again whether the player is visible
  u32 visible = 0;
};

// Whether those parts of the posture (e_GM_pl_ai_reqflag) are as they shall be.
bool HasPosture(const c_GM_player& player, u32 parts, u32 stance, float aim, float lean);

enum e_GM_pl_ai_orderflag : u32 {  // s_SC_P_AI_WatchShoot::flags
  AI_ORDER_SHOOT = 1,
  AI_ORDER_KEEP_STANCE = 2,
  AI_ORDER_KEEP_AIM = 4,
  AI_ORDER_IN_SIGHT = 8,
  AI_ORDER_CHECK_LINE = 0x10,
  AI_ORDER_FOUR_LINES = 0x20,
};

struct s_GM_pl_ai_aimpoint {  // the error of its aim wanders from one offset to the next
  c_GM_pl_ai* owner = nullptr;
  float hold_time = 0;  // above 0: it aimed a moment ago
  float distance = 0;
  float blend_time = 0, blend_len = 0;
  c_Vector3 from, to;

  c_Vector3 GetOffset() const;
  c_Vector3 NewOffset(const c_GM_player* target) const;
  void DoTick(float dt);
  void Wander(const c_GM_player* target);
  void Restart(float new_distance, const c_GM_player* target);
  void SetDistance(float new_distance, const c_GM_player* target);
  // False: a friend other than `excluded` stands near the first metres of the line.
  bool IsFireLineFree(const c_Vector3& start, const c_Vector3& direction, const c_GM_player* excluded) const;
};

struct s_GM_pl_ai_steadiness {  // turning unsettles the aim
  float value = 0;
  float last_yaw = 0;

  void DoTick(const c_GM_pl_ai& ai, float dt);
  bool CanFire(const c_GM_pl_ai& ai, const c_Vector3& eye, const c_Vector3& target) const;
};

struct s_GM_pl_ai_turnanim {  // of turning in place
  u32 id = 0;                 // its number; 0 = none
  float start_yaw = 0, end_yaw = 0;
  float rest = 0;  // what the animation itself does not turn
  float elapsed = 0, length = 0;
};

struct s_GM_pl_ai_barrier {  // watches the way ahead for what must be climbed over or ducked under
  c_GM_player* owner = nullptr;
  u32 climb = 0;
  float duck_timer = 0, climb_timer = 0;
  c_Vector3 climb_dir;  // of the last crossing: it doesn't climb straight back
  u32 duck = 0;

  void DoTick(float dt);

 private:
  void LookForBarrier(const c_Vector3& to_target);
  bool MustDuck(c_Vector3 to_target) const;
};

enum e_GM_pl_ai_perilstate : u32 { AI_PERIL_IDLE = 0, AI_PERIL_FLEEING = 1, AI_PERIL_HOLDING = 2 };

struct s_GM_pl_ai_peril {  // keeps out of the perils of its group
  c_GM_pl_ai* owner = nullptr;
  u32 state = AI_PERIL_IDLE;
  u32 stance = 0;
  float check_timer = 0;
  u32 version = 0;  // of the group's perils, at the last check
  c_Vector3 check_pos;
  u32 reject_version = 0;
  c_Vector3 reject_pos;
  t_GM_AiTable<c_GM_Hideout*, 64> rejected;  // from there, the way to these leads through a peril

  void DoTick(float dt);
  bool GetForcedStance(u32* out = nullptr) const;  // true: it is kept down
  bool IsRejectListValid() const;
  bool IsRejected(const c_GM_Hideout* hideout) const;
  void Reject(c_GM_Hideout* hideout);
  static bool OnMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);

 private:
  u32 GroupVersion() const;
  void Flee();
};

struct s_GM_pl_ai_perilarea {
  t_GM_AiTable<s_sphere, 3> spheres;  // along the flight
  u32 speech = 0;                     // said by who stands in it
  float speed = 0;                    // above 0 it passes, and all between the first two spheres is in its way

  c_Vector3 GetNearest(const c_Vector3& point) const;  // of what it makes dangerous, without its radius
  bool Touches(const s_sphere& sphere) const;
};

struct s_GM_pl_ai_moveperil {  // runs from what it sees flying
  c_GM_pl_ai* owner = nullptr;
  float check_timer = 0;
  t_GM_AiTable<u32, 8> known;
  t_GM_AiTable<s_GM_pl_ai_perilarea, 8> areas;

  void DoTick(float dt);
  bool IsRunning() const;                                              // he looks where he runs
  const s_GM_pl_ai_perilarea* IsInArea(const s_sphere& sphere) const;  // the first that touches it, or null
  static bool BuildArea(s_GM_pl_ai_perilarea* out, const c_Vector3& pos, const s_GM_AiMovingPeril& peril, u32 speech);

 private:
  void Notice();
  void BuildAreas();
  void Flee();
  bool WillMeet(const s_GM_pl_ai_perilarea& area) const;
  const s_GM_pl_ai_perilarea* FindThreat() const;
  void RunAside(const s_GM_pl_ai_perilarea& area) const;
};
