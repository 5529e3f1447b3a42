// The level's faces and collision spheres as the simulation, the characters and the vehicles search them.
#pragma once

#include <vector>

#include "engine/physics/contacts.h"
#include "engine/physics/level_faces.h"

struct s_LevelBall {  // a collision node without triangles
  s_sphere sphere;
  c_cface face;  // stands for it in results
};

const c_FaceTree& LevelTree();
const c_cface& LevelFace(u32 index);
void LevelFacesInBox(const s_TreeBox&, std::vector<u32>* out);
void LevelBallsIn(const s_TreeBox&, std::vector<u32>* out);
void TouchLevelBalls(const s_Solid&, float reach, s_Touches*);
// What characters collide with; hit->face is NONE for a collision sphere.
void SweepLevel(const s_sphere&, float slack, c_Vector3 move, s_SweepHit* hit);
const std::vector<s_LevelBall>& LevelBalls();
c_FaceTree& WaterFaces();

// Keeps the nearest hits of a missile in order and drops what lies behind the one that stops it. The new count.
u32 AddMissileHit(s_COM_COL_info_col* hits, u32 count, u32 cap, const s_COM_COL_info_col& hit, float* limit);
s_COM_COL_info_col MissileHit(const c_cface& face, float t, c_Vector3 normal, u32 group);
// Adds the hits on those faces of one tree that `sets` names, up to `reach`, which then tells how far the missile gets.
u32 MissileHits(const c_FaceTree&, u32 sets, const c_Vector3& start, const c_Vector3& seg, u32 group,
                s_COM_COL_info_col* out, u32 cap, float* reach);
