// What stands between the wishes of a computer-controlled character and its keys: aiming, turning, the trigger.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_pl_ai;
class c_GM_player;
struct s_GM_pl_ai_firepose;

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
  void DoTick(float dt);
  void SetDistance(float new_distance, const c_GM_player* target);
  // False: a friend other than `excluded` stands near the first metres of the line.
  bool IsFireLineFree(const c_Vector3& start, const c_Vector3& direction, const c_GM_player* excluded) const;

 private:
  c_Vector3 NewOffset(const c_GM_player* target) const;
  void Wander(const c_GM_player* target);
  void Restart(float new_distance, const c_GM_player* target);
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

  void Start(c_GM_player* player, float angle);  // if it is large enough
  void DoTick(c_GM_player* player, float dt);
};
