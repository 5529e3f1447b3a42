// The game's own kinds of scene nodes, and what the engine asks the game about nodes.
#pragma once

#include "base/types.h"
#include "engine/scene/node.h"

struct c_CAM_Anim;

enum e_GAM_UDNodKind : u32 {
  UDK_PLAYER = 257,
  UDK_FAUNA = 258,
  UDK_MP_HELPER = 259,
  UDK_RESPAWN_POINT = 260,  // value: respawn group, -1 = none
  UDK_SPECTATOR_CAMERA = 261,
  UDK_NORTHSTAR = 262,
  UDK_AIA_VERTEX = 263,  // value: entity index of its polygon
  UDK_AIA_POLY = 264,    // s_AIA_PolyData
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
};
struct s_GAM_FaunaNod {
  u32 types = 0;  // e_GAM_Fauna
  float radius = 10;
  u32 count = 1;
  u8 hemisphere = 0, colliding = 0;
  float max_height = 10, predator_radius = 5, shoot_radius = 15;
  float respawn_time = 20, alert_radius_factor = 5;
  u8 ai_makes_alert = 1;
  i32 runtime = -1;  // not in files
  u32 shown_radius = 0;
};
struct s_GAM_MpHelperNod {
  i32 group = -1, key = -1;  // from 1, places in the helpers' definition file
  i32 preview = -1;          // not in files
};
struct s_GAM_CameraNod {
  i32 character = -1;  // code in the cameras' definition file
  u32 value = 0;
};

// Further operations of the node hook, asked by the game and its editor alone.
enum e_GAM_UDNodOp : u32 {
  UD_DRAW_CARTRIDGES = 7,
  UD_MARK_PASS = 11,
  UD_PROGRESS_TEXT = 15,
  UD_ENTITY_CREATED = 16,
  UD_ENTITY_NAME = 18,
  UD_IS_SPECIAL_HIDDEN = 19,
  UD_DRAW_HELPER_RING = 20,
  UD_GET_GRASS = 22,
  UD_BUILD_SOUND_SECTORS = 23,
  UD_IS_HIDDEN = 24,
  UD_GET_WATER_FOG = 25,
  UD_GET_ENTITY_BOX = 31,
  UD_IS_SELECTED = 32,
};
uptr GAM_UDNOD_Callback(s_NOD*, u32 operation, void* data);

struct s_GAM_SavedRef {  // data of UD_READ_SAVED_REF
  s_NOD* nod = nullptr;  // out
  const u8* data = nullptr;
  u32* position = nullptr;
};

// Drawing in the editor.
void GAM_UDNOD_Draw(s_NOD*);
void GAM_UDNOD_DrawSelected(s_NOD*);
void GAM_UDNOD_DrawHelperRing(c_POS*, float radius);
void GAM_UDNOD_DrawPath(const s_BES_Event&);

const char* GAM_UDNOD_GetName(const s_NOD*);
void GAM_InitScenePlayers(int force);
// World positions of the polygon's vertices; those whose entity is gone are left out. Returns how many.
u32 GAM_UDNOD_GetPolyVertexPositions(const s_NOD* poly, c_Vector3* out);
void GAM_UDNOD_LoadSpecCameraTable();

// A point of the scene that moves with a placement; its world position is computed when it is asked for.
struct s_GAM_HelperPoint {
  c_Vector3 local, world;
  c_POS* pos = nullptr;
  u32 flags = 4;  // 4 = `world` is out of date
  c_Vector3 GetWorld();
};
