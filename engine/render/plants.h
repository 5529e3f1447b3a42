// Grass around the camera and the kinds of plants that cover a level's ground.
#pragma once

#include "base/types.h"

struct s_GRASS;
s_GRASS* COM_GRASS_Create(const char* folder, u32 max);  // null when the folder has no grass
void COM_GRASS_Release(s_GRASS*);
void COM_GRASS_UpdateTimer(s_GRASS*, float dt);
void COM_GRASS_Render(s_GRASS*);

constexpr u32 COM_GROW_DRAWN = 1;  // in the flags of a type
struct s_COM_GROW_type {           // 24 bytes in files
  char letter = 0;
  u8 pad[3] = {};
  u32 flags = 0;
  float density = 0;  // square metres for one plant
  float square = 0;   // metres: side of a bucket and view distance
  u32 spare[2] = {};
};
bool COM_GROW_Init(const char* folder);
u32 COM_GROW_GetTypes(s_COM_GROW_type** first);  // valid until the next Init or LoadTypes
void COM_GROW_LoadTypes(u32 n, const u8* data, u32* pos);
