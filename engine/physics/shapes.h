// What a scene node knows about its collisions and its physics: hit faces, surface materials, collision designs,
// physics set-ups, doors and constraints. Plain data, filled by the model reader.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

struct s_NOD;
struct c_COM_ColMat;
struct s_ShootTree;

// `c_cface::set`: who collides with a face.
enum : u32 { CFACE_WALK = 1, CFACE_MISSILE = 2, CFACE_WATER = 4 };

// One collision triangle. Level faces are in world space; those of a node or of a collision design in node space.
struct c_cface {
  c_Vector3 v[3];
  c_Vector3 n;  // unit normal
  c_COM_ColMat* mat = nullptr;
  s_NOD* nod = nullptr;
  u32 set = 0;
};

// How a surface answers one group of missiles.
struct s_COM_ColMat_MissileGroup {
  u32 drop = 0;  // sprite of the hit mark
  u32 particle = 0;
  u32 sound = 0;
  u32 sound2 = 0;        // played now and then as well
  float cost = 0;        // below 0: a missile passes and loses this much; else it stops or ricochets
  float ric_cos = 0;     // ricochets when (reversed direction . normal) is smaller
  float ric_spread = 0;  // random part of the new direction
  i32 ric_chance = 0;    // percent
  float mark_reach = 0;  // how far away marks are still made
};

// What a step, a fall or another event of a character does on a surface.
struct s_COM_ColMat_CharEvent {
  u32 sound = 0;
  u32 particle = 0;
  float noise = 0;  // radius in which enemies hear it
};

constexpr u32 COLMAT_GROUPS = 27;
constexpr u16 COLMAT_DEFAULT = 'C' | '-' << 8;
constexpr u16 COLMAT_FLESH = 'Y' | 'O' << 8;  // of characters

struct c_COM_ColMat {
  s_COM_ColMat_MissileGroup group[COLMAT_GROUPS];
  float ptc_a[2] = {1, 1};  // particle sizes for missiles with drop extension 1 and 2
  float ptc_b[2] = {1, 1};
  u16 code = COLMAT_DEFAULT;  // first letter, second letter or '-' in the high byte
  bool is_water = false;
  u32 fog_on = 0;
  u32 fog_colour = 0;
  float water[5] = {};  // [0], [1] near and far end of the fog below the surface, [4] depth of the water
  i32 water_sound = 0;
  u32 land_sound = 0;
  float loudest_knock = 200;  // kg m/s, with which a body made of it strikes something
  u32 splash = 0;
  float friction = 0.6f;                   // of bodies made of it, on whatever they slide
  char grow_type = 0;                      // letter of the vegetation that grows here
  std::vector<s_COM_ColMat_CharEvent> ev;  // index = number of the surface event - 1
};

// Collision shape, relative to the centre of mass. Shared by duplicates and world items through `refs`.
struct s_collision_design {
  struct Vtx {
    c_Vector3 p;
    float w[5] = {};
  };
  struct Sph {
    c_Vector3 c;
    float r = 0;
    float w[2] = {};
  };
  i32 refs = 1;
  std::vector<Vtx> vtx;
  std::vector<Sph> sph;   // the shape is these spheres and a box around each part of the vertices
  c_Vector3 com;          // centre of mass in node space, set when a body is made from it
  std::vector<u16> face;  // counted index lists: n, i0 .. i(n-1); vertices that share one are a part
  u32 num_faces = 0;
  std::vector<c_Vector3> world;  // scratch for whoever moves the vertices to world space
  bool convex_hull = false;
  s_bound box{};                            // kept by COM_Tesmor_RebuildCollisionDesignTree
  std::vector<c_cface> shoot;               // triangles for shots, in node space; empty = the faces above
  std::shared_ptr<const s_ShootTree> tree;  // finds them, made on demand
};

// `s_BES_PHS_init::flags`
enum : u32 {
  PHS_GROUP_1 = 1,
  PHS_GROUP_2 = 2,
  PHS_GROUP_4 = 4,
  PHS_SYNC = 0x100,          // synchronised in multiplayer
  PHS_FRAGMENT = 0x1000000,  // piece of a broken pane
};

// What the model reader makes of a door: hinge and axis in node space, in world space once the body is in the world.
struct s_Tesmor_door {
  u32 kind = 1;  // DOOR_HINGED, DOOR_SLIDING
  c_Vector3 hinge;
  c_Vector3 axis;
  c_Vector3 leaf;  // unit horizontal direction from the hinge along the closed leaf
  float min = 0;   // radians
  float max = 0;
  float travel = 0;    // metres, sliding doors
  float friction = 0;  // how fast the leaf loses speed: rad/s or m/s per second
  u32 portal = 0;
  char sound[32] = {};
};
enum : u32 { DOOR_HINGED = 1, DOOR_SLIDING = 2 };

struct TesmorBody;

// Physics set-up of one node; never shared between nodes.
struct s_BES_PHS_init {
  u32 flags = 0;
  float mass = 0;                        // 0 = immovable
  s_collision_design* design = nullptr;  // null = takes no part; holds one reference
  c_Vector3 com;                         // centre of mass in node space
  c_COM_ColMat* mat = nullptr;
  bool ai_obstacle = false;
  s_Tesmor_door* door = nullptr;
  std::string glass;           // template of the fragments, "" for everything but panes
  TesmorBody* body = nullptr;  // null while not in the world
};

// Kind data of constraint nodes.
struct s_BES_Constraint {
  u32 type = 0;  // CONSTRAINT_BALL, CONSTRAINT_HINGE, CONSTRAINT_FIXED
  s_NOD* a = nullptr;
  s_NOD* b = nullptr;  // null = the world
  c_Vector3 pivot;     // node space of the constraint's node
  c_Vector3 axis;
  float min = 0;  // radians; no limits when min >= max
  float max = 0;
  float friction = 0;
};
enum : u32 { CONSTRAINT_BALL = 0, CONSTRAINT_HINGE = 1, CONSTRAINT_FIXED = 2 };
