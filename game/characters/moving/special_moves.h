// States in which an animation moves the whole body: climbing a ladder, crossing a barrier, a move that a script or the
// AI ordered.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_pl_anims;
struct c_BES_Ladder;
struct c_ske_stream;
struct s_GNT_LadderState;
struct s_GNT_SpecialMove;

enum e_GM_pl_ladderphase : u32 {
  PL_LADDER_ON_BOTTOM = 1,
  PL_LADDER_OFF_BOTTOM = 2,
  PL_LADDER_ON_TOP = 3,  // 5 and 6: the same at ladders with a top exit
  PL_LADDER_OFF_TOP = 4,
  PL_LADDER_ON_EXIT = 5,
  PL_LADDER_OFF_EXIT = 6,
  PL_LADDER_IDLE = 7,
  PL_LADDER_UP = 8,
  PL_LADDER_DOWN = 9,
};
struct s_GM_pl_ladder {
  c_BES_Ladder* ladder = nullptr;  // null = not on one
  u32 phase = 0;                   // e_GM_pl_ladderphase
  float time = 0, length = 0;      // of the phase
  u32 rung = 0;
  float pitch = 0, heading = 0;  // of the view; heading relative to the ladder's

  u32 GetLadderAnimId() const;
  void SetLadderPhaseDuration(const c_GM_pl_anims& anims);  // as long as the animation of the phase
  void GetLadderPose(c_Vector3* out, c_Vector3* angles) const;
  float GetLadderWeight() const;  // how far he has turned to the ladder, 0 to 1
  void GetLadderRecord(s_GNT_LadderState* out) const;
};

// What other machines need to show the same crossing.
struct s_GM_pl_barcopy {
  u32 barrier = 0;  // its id
  u32 point = 0;    // the side it begins at
  c_Vector3 target, end, correction;
  u32 variant = 0;
  float heading = 0;
  // Where the body was when the crossing was heard of. This is not sent.
  c_Vector3 start;
  float start_heading = 0;
};
struct s_GM_pl_barmove {
  u32 active = 0;
  u32 phase = 0;  // 0 towards the barrier, 1 across, 2 over
  float time = 0;
  float start_heading = 0, move_heading = 0;
  float saved_yaw = 0, saved_pitch = 0;
  float free_pitch = 0, free_yaw = 0;  // where the player looks meanwhile
  c_ske_stream* stream = nullptr;      // of the barrier animations
  float length = 0;
  u32 ref_stance = 0, end_stance = 0;
  c_Vector3 start_pos, target, end_pos;
  c_Vector3 correction;  // what the animation's own way lacks to the end position
  u32 type = 0, variant = 0;
  s_GM_pl_barcopy copy;
};

struct s_GM_pl_specmove {
  u32 active = 0;
  u32 anim = 0;  // number in the animation database
  float heading = 0;
  float time = 0, length = 0;
  c_Vector3 target;
  u32 stance = 0;  // at the end
  c_Vector3 way;   // what the animation's own way lacks to the target
  c_Vector3 start;
  c_ske_stream* stream = nullptr;  // of the class it was started with; null after loading: that of class 0

  void CopyNetWords(s_GNT_SpecialMove* out) const;
};
