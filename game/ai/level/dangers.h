// Where scripts tell the AI that danger is, that it is to be expected, or that it comes flying.
#pragma once

#include <optional>
#include <string>

#include "base/math.h"
#include "base/types.h"
#include "engine/script/script.h"
#include "game/ai/area.h"

class c_GM_player;
struct s_GM_pl_ai_cornerref;
struct s_NOD;

struct s_GM_AiPeril {  // a place that a group keeps out of
  u32 id = 0;
  std::optional<c_Vector3> point;  // dangerous wherever it sees, within the radius
  float radius2 = 0;
  std::optional<s_GM_area> area;
  float time = 0;  // seconds left; 0 and less: for good
  s_SCR_Maker maker{};

  bool TouchesSphere(const s_sphere& sphere) const { return area && area->IntersectsSphere(sphere); }
  // Whether it would threaten the character at `pos` in that stance, or at the corner when one is given.
  bool Threatens(c_GM_player* character, const c_Vector3& pos, u32 stance, const s_GM_pl_ai_cornerref* corner) const;
};

enum e_GM_AiFakeDangerState : u32 { FAKE_DANGER_PENDING = 0, FAKE_DANGER_CHECKING = 1, FAKE_DANGER_DONE = 2 };

struct s_GM_AiFakeDanger {  // a place that a group checks before it moves on
  u32 id = 0;
  u32 deactivated = 0;  // at the last assignment a member was in `deactivation`
  u32 reserved = 0;
  std::string name;
  float check_left = 0, total_time = 0;  // seconds of watching: still to do, and all
  float time_out = 0;
  u32 state = FAKE_DANGER_PENDING;
  c_Vector3 pos;  // of its icon
  s_GM_area activation, deactivation;
  s_SCR_Maker maker{};

  void Init(s_NOD* nod, float check_time, u32 new_id);
  bool IsChecking() const { return state == FAKE_DANGER_CHECKING; }
  bool IsDone() const { return state == FAKE_DANGER_DONE; }
  bool TouchesDeactivation(const s_sphere& sphere) const { return deactivation.IntersectsSphere(sphere); }
  void Activate();
  bool CountDown(float dt);  // true: done now
  float GetProgress() const;
};

enum e_GM_AiMovingPerilFlag : u32 {
  MOVING_PERIL_ONLY_AHEAD = 1,     // to be noticed
  MOVING_PERIL_ONLY_IN_SIGHT = 2,  // the same
  MOVING_PERIL_PASSES = 4          // it is enough to step aside
};

struct s_GM_AiMovingPeril {  // a danger that flies, known to all
  u32 id = 0;
  u32 flags = 0;  // e_GM_AiMovingPerilFlag
  u32 side = 0;
  s_NOD* nod = nullptr;
  c_Vector3 start, velocity;
  float radius = 0;
  float path[3] = {};    // gravity, drag, time of flight
  float reach2[2] = {};  // squared: within which it can be seen, and heard
  float life = 0;        // seconds
  u32 speech_group = 0, speech_friendly = 0;
  u32 friendly = 0;

  void GetTrajectory(c_Vector3* out, u32* count) const;  // count: room in `out`, then how many are in it
};
