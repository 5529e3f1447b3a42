// Keeps a computer-controlled character out of dangerous places, and lets it run from what comes flying.
#pragma once

#include "base/box.h"
#include "base/math.h"
#include "game/ai/table.h"

class c_GM_Hideout;
class c_GM_pl_ai;
class c_GM_player;
struct s_GM_AiMovingPeril;
struct s_GM_area;
struct s_GM_pl_ai_movedata;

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
  bool IsRejected(const c_GM_Hideout* hideout) const;
  void Reject(c_GM_Hideout* hideout);
  static bool OnMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);

 private:
  u32 GroupVersion() const;
  bool IsRejectListValid() const;
  void Flee();
  bool RunIntoTheOpen(const s_GM_area* bounds) const;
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

 private:
  void Notice();
  bool IsRide(const s_GM_AiMovingPeril& peril) const;
  void BuildAreas();
  static bool BuildArea(s_GM_pl_ai_perilarea* out, const c_Vector3& pos, const s_GM_AiMovingPeril& peril, u32 speech);
  void Flee();
  bool WillMeet(const s_GM_pl_ai_perilarea& area) const;
  const s_GM_pl_ai_perilarea* FindThreat() const;
  void RunAside(const s_GM_pl_ai_perilarea& area) const;
};
