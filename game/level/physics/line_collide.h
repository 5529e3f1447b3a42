// What a line hits, in order, and how far a missile gets on it: level, spheres, water, characters, movable objects.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/physics/level_faces.h"

enum e_GAM_COL_HitKind : u8 {
  GAM_COL_HIT_PLAYER = 1,
  GAM_COL_HIT_GEOMETRY = 2,
  GAM_COL_HIT_PHYSICS = 3,
  GAM_COL_HIT_WATER = 4,
  GAM_COL_HIT_SPHERE = 5,
};
enum e_GAM_COL_Flag : u32 {
  COLF_GEOMETRY = 1,  // and collision spheres
  COLF_PLAYERS = 2,
  COLF_PHYSICS = 4,
  COLF_PHYSICS_SYNC = 8,
  COLF_WATER = 0x10,
  COLF_REMOTE_HUMANS = 0x20,
  COLF_PHYSICS_SHAPE = 0x40,
};

constexpr float GAM_COL_PLAYER_COST = 6;  // of a missile's strength

struct s_GAM_COL_LineCollide {
  u32 flags = 0;
  const c_Vector3* start = nullptr;
  const c_Vector3* segment = nullptr;
  const void* ignore = nullptr;  // a character or a node
  i32 missile_group = -1;        // of the missile's type; -1 = no missile: group 1, nothing ricochets
  u32 capacity = 0;
  float player_tolerance = 0.05f;
  float budget = 1000;  // strength of the missile; out: what is left, -1 = it was stopped
  s_COM_COL_info_col* results = nullptr;
  u32 count = 0;  // out
  u32 ricochet = 0;
  c_Vector3 ricochet_direction;
};

bool GAM_COL_GetLineCollide(s_GAM_COL_LineCollide*);  // true = something was hit
