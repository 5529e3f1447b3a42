// The place that a character holds with its back to a wall, next to the corner around which it looks and shoots.
#pragma once

#include "base/math.h"
#include "game/ai/hideout.h"

class c_GM_player;
struct s_GM_pl_animstate;

enum e_GM_pl_ai_cornerphase : u32 {
  AI_CORNER_REST = 1,
  AI_CORNER_LEAN_OUT = 2,
  AI_CORNER_LEAN_BACK = 3,
  AI_CORNER_PEEK = 4,
  AI_CORNER_LOOK_OUT = 5,
  AI_CORNER_STEP_IN = 6,  // along the arm, towards the corner
  AI_CORNER_STEP_OUT = 7,
  AI_CORNER_PHASES,
};

struct s_GM_pl_ai_hidepose : s_GM_pl_ai_cornerref {  // the place that it holds at a corner; none without a hideout
  u32 phase = 0;                                     // e_GM_pl_ai_cornerphase
  float progress = 0;                                // peeking: the aim sideways; looking out: seconds
  float tilt = 0;                                    // peeking: the aim downwards; looking out: seconds to stay out
  float hold_timer = 0;
  float uncovered_time = 0;

  bool IsPeeking() const { return hideout && phase == AI_CORNER_PEEK; }
  const s_GM_pl_ai_cornerref* Place() const { return hideout ? this : nullptr; }
  // The character has come to that hideout; when it is a corner, it stands at `wanted` on its arm, or near it.
  void StartAfterMove(c_GM_player* player, c_GM_Hideout* reached, float wanted);
  float StartPeek(float hold);  // only from rest; else it answers the phase less 1
  void EndPeek();
  void StartLookOut(float stay) {
    phase = AI_CORNER_LOOK_OUT;
    progress = 0;
    tilt = stay;
  }
  void DoTick(const c_GM_player& player, float dt);
  void CountUncovered(float dt);
  bool IsAroundCorner(const c_Vector3& target) const;
  float GetPeekAmount(const c_Vector3& target) const;             // the sideways aim that faces it, 0 to 1
  void GetWorldViewPos(c_Vector3* eye, c_Vector3* angles) const;  // the angles may be null
  // Both answer 0 or false when it holds no place.
  u32 GetCornerPoints(const c_GM_player& player, c_Vector3* out) const;  // what others can see of it, at most 6
  bool GetHidePoseAnim(const c_GM_player& player, s_GM_pl_animstate* out) const;
};
