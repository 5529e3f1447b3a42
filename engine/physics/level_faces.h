// The level's static geometry: lines, spheres and moving spheres against it, for sight, shots, steps and cameras.
// A line is its start and the vector to its end. Factors run from 0 (start) to 1 (end).
#pragma once

#include "engine/physics/shapes.h"

struct s_COM_GROW_type;

// One hit of a missile. The game adds characters and bodies to the same list.
struct s_COM_COL_info_col {
  float factor = 0;
  u8 kind = 0;
  union {
    const c_cface* face;
    void* player;
    s_NOD* nod;
  };
  union {
    intptr_t part;
    const s_COM_ColMat_MissileGroup* groups;
  };
  c_Vector3 normal;
  bool passes = false;  // the missile flies on behind it
  float cost = 0;
  float budget = 0;

  s_COM_COL_info_col() : face(nullptr), part(0) {}
};

void COL_Init();
void COL_Release();
void COL_BuildOCT_from_NOD_1(s_NOD* root);  // collects faces and collision spheres
// What happens to the files that hold the sign of the level's faces: a trusted one saves working it out.
enum e_COL_Files : u32 { COL_FILES_TRUSTED = 0, COL_FILES_CHECKED = 1, COL_FILES_WRITTEN = 2 };
// Builds the search trees and keeps "col.oct" and "wat.oct" in `folder` up to date. Without a folder no file is
// touched.
void COL_BuildOCT_from_NOD_2(const char* folder, e_COL_Files files);
// What is computed from a level's faces is kept beside it, and ends with their sign. False: there is none for the faces
// of the running game. `sign`: takes one for any faces, and tells for which; with it the file goes on being theirs.
bool COL_ReadCache(const char* path, std::vector<u8>* out, u64* sign = nullptr);
bool COL_WriteCache(const char* path, std::vector<u8> bytes, const u64* sign = nullptr);
void COL_OCT_Fill_ColMats();  // faces without a material get the default one; after a reload too
bool COL_CFaces_GetAllSceneBoundFromCfaceList(s_bound*);  // false and a zero box without faces
bool COL_CFaces_GetSceneBound(s_bound*);

u32 COL_OCT_GetFaces_Low(const s_sphere*, const c_cface** out, u32 cap);
int COM_COL_GR_GetTypeFaces(const s_COM_GROW_type*, const c_cface** out);  // number; out null = count only; < 0 failure

// Sight: true = blocked; `t` and `face` may be null; the face of a hit body is valid until the next call. `ignore`
// covers the node and all below.
bool COL_GetLineCollision(const c_Vector3* start, const c_Vector3* seg, const s_NOD* ignore, float* t,
                          const c_cface** face);
// `start` and `seg` hold n entries each. `want_hit` true: is every line blocked? False: is every
// line free?
bool COL_GetLinesCollision(const c_Vector3* start, const c_Vector3* seg, u32 n, bool want_hit);
bool COL_GetLineCollisionForMissile(const c_Vector3* start, const c_Vector3* seg);
bool COL_GetLineFirstCollision(const c_Vector3* start, const c_Vector3* seg, float* t, const c_cface** face);
// Hits, nearest first. `cut` = factor of the first one that stops the missile, else 1, or the last one given when there
// are more than `cap`.
u32 COL_GetMissileCollisions(const c_Vector3* start, const c_Vector3* seg, s_COM_COL_info_col*, u32 cap, float* cut,
                             u32 group);
u32 COL_GetMissileSphCollisions(const c_Vector3* start, const c_Vector3* seg, s_COM_COL_info_col*, u32 cap, float* cut,
                                u32 group);
bool COM_COL_IsAnyVisible(const c_Vector3* from, const c_Vector3* pts, u32 n);
// `rate` gets a value for each point: 0 hidden .. 1 clear.
void COM_COL_AreVisible(const c_Vector3* from, const c_Vector3* pts, u32 n, float* rate);

// True = hit after the part `t` of the move; negative when the sphere overlaps something from the start. False sets t
// to 1.
bool COL_MoveSphere(const s_sphere*, const c_Vector3* move, float* t, const s_NOD* ignore);
bool COL_MoveSphereCollide(const s_sphere*, const c_Vector3* move);
bool COM_COL_SphereCollide(const s_sphere*);  // true = overlaps
// 0 touches nothing, 1 ground, 2 what is too steep.
int COM_COL_GetSphereCollisionsMinZNormal(const s_sphere*, float min_z, const c_cface** face);
