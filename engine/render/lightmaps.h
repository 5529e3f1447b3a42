// Light computed once for what never moves, and the sunlight test.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/render/lighting.h"

struct s_NOD;

struct s_BES_LM_calc {
  char folder[260] = {};  // where the light files go
  u32 nobject = 0;
  void* objects = nullptr;  // filled by BES_NOD_LM_Add
  s_lig_scene_lighting lighting;
  u32 nenvironment = 0;
  void* environment = nullptr;
};

int BES_NOD_LM_Add(s_NOD*, void** list, u32* count, bool whole, u32 entity);
int BES_NOD_LM_Load(const char* dir, s_NOD*, u32 entity, bool whole);    // objects that got their light
int BES_NOD_LM_Delete(s_NOD*, bool whole, u32 entity, const char* dir);  // files removed
void BES_LM_calc_Release(s_BES_LM_calc*);                                // frees both lists

bool LMG_KeepsLight(const s_NOD* object);                     // it is lit and stands still
bool LMG_ComputeLightData(s_BES_LM_calc*, bool shadow_maps);  // true = all files written
bool LMG_SaveObsBlocks(s_BES_LM_calc*);
bool LMG_Initialize(s_BES_LM_calc*);
float LMG_GetLightingInSpace(const c_Vector3*);  // 0..1, between the two above

bool LDT_TranslateFileName(const char* path, u32* entity, u64* id);  // false = no light file's name

bool COM_SHM_Load(const char* ldt_folder);
void COM_SHM_Release();
void COM_SHM_InitPos(const c_Vector3*);
float COM_SHM_IsLightActive();  // sunlight at that point, 0..1
