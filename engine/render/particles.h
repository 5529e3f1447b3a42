// Particle effects: types, short ones at a point, long ones that follow a node.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct s_NOD;

struct s_TEFFSub {  // one kind of particle of an effect
  char name[32] = {};
  char texture[64] = {};
  u32 count = 8;                       // particles at the start
  float life = 1, life_random = 0.3f;  // seconds
  float size = 0.2f, grow = 0.5f;      // metres, metres per second
  float speed = 1, spread = 1;         // metres per second; 0 straight along `dir`, 1 all ways
  c_Vector3 dir{0, 0, 1};
  float gravity = 0;                              // metres per second squared, downwards
  float drag = 0;                                 // share of the speed lost in a second
  u32 colour = 0xFFFFFFFF, colour2 = 0x00FFFFFF;  // at the start and at the end
  u32 glow = 0;                                   // 1 adds its light to what is behind
};
struct s_TEFF {
  char name[32] = {};  // empty = free entry
  u32 nsub = 0;
  s_TEFFSub* sub = nullptr;
  float repeat = 0;  // seconds between two, in the particle editor
};
extern s_TEFF teff[200];

void PTC_Init();               // a second call reads the types anew
void PTC_Release(bool final);  // false drops live effects, true also the types
void PTC_DoTick(float dt);
void PTC_Create_Static(u32 type, const c_Vector3& pos, float size, float factor);
void PTC_Create_RotatedZ(u32 type, const c_Vector3& pos, float angle, float size, float size2);
void PTC_Render(int layer);  // 0 world, 1 first person
u32 PTC_Count();             // particles alive

// Effects that last `duration` seconds and start anew every `interval`.
void COM_Create_PtcExt(u32 type, s_NOD*, float duration, float interval, float size, float factor, bool node_space,
                       const c_Vector3*, bool fpv);
void COM_PtcExt_DoTick(float dt);
void COM_PtcExt_Release();
