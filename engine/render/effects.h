// Flares and blood.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct s_COM_FlareInit {  // twelve words, as scripts hand them over
  u32 type = 0;
  c_Vector3 pos{0, 0, 0};
  float size = 1;
  u32 argb = 0xFFFFFFFF;
  float fade_start = 0, fade_end = 0;  // camera distances; 0 = never fades
  u32 spare[4] = {};
};
void COM_FLR_TypesRelease();
u32 COM_FLR_Create(const s_COM_FlareInit*);  // a number for scripts, 0 = none
void COM_FLR_Release(u32);
void COM_FLRs_DoTick(float dt);
void COM_FLRs_Render();
void COM_FLRs_ReleaseAfterLevel();

void COM_BLOODMNG_Init(float fade_distance, float lifetime);
void COM_BLOODMNG_DoTick(float dt);
void COM_BLOODMNG_Render();
void COM_BLOODMNG_Release();
void COM_BLOODMNG_Add(const c_Vector3* pos, const c_Vector3* dir, float size, float reach, float angle);
