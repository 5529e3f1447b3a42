// The game's own kinds of scene nodes.
#pragma once

#include <vector>

#include "base/types.h"
#include "engine/scene/node.h"

enum e_GAM_UDNodKind : u32 {
  UDK_PLAYER = 257,
  UDK_FAUNA = 258,
  UDK_MP_HELPER = 259,
  UDK_RESPAWN_POINT = 260,  // value: respawn group, -1 = none
  UDK_SPECTATOR_CAMERA = 261,
  UDK_NORTHSTAR = 262,
  UDK_AIA_VERTEX = 263,  // value: entity index of its polygon
  UDK_AIA_POLY = 264,    // s_AIA_PolyData
  UDK_MISSING_PART = 265,
};

struct s_GAM_PlayerNod {
  u32 value = 1;
  char script[64] = {};  // name of the player script, may be empty
};

enum e_GAM_Fauna : u32 {
  FAUNA_BUTTERFLY = 1,
  FAUNA_DRAGONFLY = 2,
  FAUNA_WASP = 4,
  FAUNA_FLY = 8,
  FAUNA_FROG = 0x10,
  FAUNA_PARROT = 0x20,
  FAUNA_DOVE = 0x40,
  FAUNA_RAT = 0x80,
  FAUNA_DUCK = 0x100,
  FAUNA_HEN = 0x200,
  FAUNA_BUFFALO = 0x400,
  FAUNA_FLIES = FAUNA_DRAGONFLY | FAUNA_WASP | FAUNA_FLY,
  FAUNA_INSECTS = FAUNA_FLIES | FAUNA_BUTTERFLY,
  FAUNA_WALKERS = FAUNA_FROG | FAUNA_RAT | FAUNA_DUCK | FAUNA_HEN | FAUNA_BUFFALO,
  FAUNA_BIRDS = FAUNA_PARROT | FAUNA_DOVE,
};
inline constexpr const char* GAM_FAUNA_NAMES[] = {"Butterfly", "Dragonfly", "Wasp", "Fly", "Frog",   "Parrot",
                                                  "Dove",      "Rat",       "Duck", "Hen", "Buffalo"};  // by bit
struct s_GAM_FaunaNod {
  u32 types = 0;  // e_GAM_Fauna
  float radius = 10;
  u32 count = 1;
  u8 hemisphere = 0, colliding = 0;
  float max_height = 10, predator_radius = 5, shoot_radius = 15;
  float respawn_time = 20, alert_radius_factor = 5;
  u8 ai_makes_alert = 1;
  u32 unused_ranges = ~0u;  // not in files: what its animals do not have
  u32 shown_radius = 0;
};
struct s_GAM_MpHelperNod {
  i32 group = -1, key = -1;  // from 1, places in the helpers' definition file
  i32 preview = -1;          // not in files
};
struct s_GAM_CameraNod {
  i32 character = -1;  // code in the cameras' definition file
  u32 value = 1;       // number of its text; 0 = not offered to spectators
};

// Part of a model that could not be loaded: what the scene file said of it, for the next saving.
struct s_GAM_MissingPart {
  std::vector<u8> record;
};
bool GAM_IsPlaceholder(const s_NOD* root);  // of such a model: below it hang a marked box and the missing parts

// The engine's questions about nodes of these kinds. The others' data is left alone.
void GAM_UDNOD_CreateData(s_NOD*);
void GAM_UDNOD_ReleaseData(s_NOD*);
uptr GAM_UDNOD_CopyData(s_NOD* copy, const s_NOD* source);  // 1 = an AI polygon
void GAM_UDNOD_FillFaces(s_NOD*);
const char* GAM_UDNOD_GetName(const s_NOD*);

// World positions of the polygon's vertices; those whose entity is gone are left out. Returns how many.
u32 GAM_UDNOD_GetPolyVertexPositions(const s_NOD* poly, c_Vector3* out);

void GAM_EVENT_LoadPath(s_BES_Event*);
void GAM_EVENT_FreePath(s_BES_Event*);
