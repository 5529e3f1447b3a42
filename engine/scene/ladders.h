// Ladders of the level and the ways of getting on them.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct s_NOD;

constexpr float LADDER_RUNG = 1.2f;  // metres between two rungs

struct c_BES_Ladder {
  bool top_exit = false;
  bool enabled = true;  // the game switches it; a disabled one is not found by the searches below
  i32 list_index = 0;   // the game's
  s_NOD* nod = nullptr;
  c_Vector3 bottom{0, 0, 0}, top{0, 0, 0};  // where one stands before and after climbing
  c_Vector3 step{0, 0, 0};                  // one rung along the axis
  c_Vector3 normal{0, 0, 0};                // outwards, towards the climber
  float heading = 0;                        // of the normal; a climber looks the other way
  u32 top_rung = 0;
};

void COM_LADDER_Tree_Create(s_NOD* root);
void COM_LADDER_Tree_Release();
int COM_LADDER_GetNumber();
c_BES_Ladder* COM_LADDER_Get(int i);  // in scene order
c_BES_Ladder* COM_LADDER_Get(u32 entity, u64 id);
c_BES_Ladder* COM_LADDER_Get(s_NOD*);
// The ladder whose end a move passes; `view` may be null.
c_BES_Ladder* COM_LADDER_Get(const c_Vector3* from, const c_Vector3* to, const c_Vector3* view, bool* is_top);
// The ladder that a jump reaches above its first rung.
c_BES_Ladder* COM_LADDER_GetJumpOn(const c_Vector3* from, const c_Vector3* to, const c_Vector3* view, float* rung);
// A ladder at `pos` that leads nearer to the height of `target`.
c_BES_Ladder* COM_LADDER_GetForAI(const c_Vector3* pos, const c_Vector3* target, bool* from_below);
