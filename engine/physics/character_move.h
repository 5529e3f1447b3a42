// Moving a character's spheres through the world: they slide along what they meet and never end inside anything.
#pragma once

#include "engine/physics/shapes.h"

constexpr float COL_BODY_RADIUS = 0.33f;  // of a person: at his feet while he stands, all along while he lies

struct s_COL_obj {
  u32 count = 0;
  s_sphere* sph = nullptr;  // relative to pos
  c_Vector3 pos, dir;
  bool own = false;  // the spheres belong to this object
};

// Spheres of a character as others meet them; owned and kept up to date by the character.
struct s_COM_COL_sphdo {
  void* owner = nullptr;
  u32 ai = 0;
  u32 count = 0;
  s_sphere* sph = nullptr;  // world space
  float mass = 0;
  s_sphere bound{};
  s_sphere stance[3] = {};  // around the spheres when standing, crouching, prone; relative to the character
};

constexpr u32 COL_PAST_CONTACTS = 8;

struct s_COL_past_info {
  bool touch_static = false, touch_body = false, touch_char = false;
  bool blocked = false;  // less than a tenth of the wanted way was made
  u32 count = 0;
  struct {
    s_NOD* nod = nullptr;
    c_Vector3 pos, impact;
    c_cface* face = nullptr;
  } c[COL_PAST_CONTACTS];
};

s_COL_obj* COL_OBJ_Create(float radius);  // one sphere
void COL_OBJ_Release(s_COL_obj*);
void COL_OBJ_SetPos(s_COL_obj*, const c_Vector3*);
void COL_OBJ_SetDir(s_COL_obj*, const c_Vector3*);
void COL_OBJ_GetPos(const s_COL_obj*, c_Vector3*);
// `dir` goes in as a velocity and comes out as the way that the velocity left after sliding would make in dt.
// True = touched something. `self` is never tested; pass_bodies true goes through movable bodies and characters.
bool COL_OBJ_DoTick(s_COL_obj*, float dt, const s_COM_COL_sphdo* self, s_COL_past_info*, bool pass_bodies);

enum : u32 { COL_MASK_CHARACTERS = 1, COL_MASK_STATIC = 2, COL_MASK_BODIES = 4 };
// Mind the results: the first answers true for a FREE place, the second true for a BLOCKED one.
bool COL_OBJ_NoCollideStatic(const s_COL_obj*, u32 group, u32 mask, const s_COM_COL_sphdo* self);
bool COM_COL_SphDO_CollideStatic(const s_COM_COL_sphdo*, u32 mask);

void COM_COL_SphDO_Add(s_COM_COL_sphdo*);
void COM_COL_SphDO_Remove(s_COM_COL_sphdo*);
void Calculate_BSphere_spheres(const s_sphere*, u32 count, s_sphere* out);  // sphere around spheres
