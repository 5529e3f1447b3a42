// Pictures projected onto the level's faces: foot shadows, bullet marks, scorches.
#pragma once

#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "engine/render/i3d_driver.h"

struct c_cface;
struct s_TEXPROJ;  // a projector
struct s_TP_Tri;   // a triangle it made

s_TEXPROJ* COM_TEXPROJ_CteateTextureProjector();
void COM_TEXPROJ_DestroyTextureProjector(s_TEXPROJ*);
void COM_TEXPROJ_EnableOrtogonalProjection(s_TEXPROJ*);
void COM_TEXPROJ_DisableSortingAndTriangleClipping(s_TEXPROJ*);
void COM_TEXPROJ_DisableLimitAngle(s_TEXPROJ*);
void COM_TEXPROJ_DisableNearPlaneClipping(s_TEXPROJ*);
void COM_TEXPROJ_EnableOthoDistaiceSoftAlphaBlending(s_TEXPROJ*);
void COM_TEXPROJ_SetMaxProjectFaces(s_TEXPROJ*, u32);
void COM_TEXPROJ_SetProjectorFov(s_TEXPROJ*, float half_w, float half_h);  // orthogonal: half the rectangle's sizes
void COM_TEXPROJ_SetAlphaDistance(s_TEXPROJ*, float);
void COM_TEXPROJ_SetProjectorMaxProjectionDistance(s_TEXPROJ*, float);
void COM_TEXPROJ_SetProjectorSpace(s_TEXPROJ*, const c_Matrix*);  // rows: two side axes, the direction, the origin
bool COM_TEXPROJ_Run(s_TEXPROJ*);
const s_TP_Tri* COM_TEXPROJ_GetFirstProjectedTriangle(s_TEXPROJ*);
const s_TP_Tri* COM_TEXPROJ_GetNextProjectedTriangle(s_TEXPROJ*);  // null ends the walk
const c_Vector3* COM_TEXPROJ_GetVertex_A(const s_TP_Tri*);
const c_Vector3* COM_TEXPROJ_GetVertex_B(const s_TP_Tri*);
const c_Vector3* COM_TEXPROJ_GetVertex_C(const s_TP_Tri*);
const float* COM_TEXPROJ_GetTexel_a(const s_TP_Tri*);  // u, v, alpha 0..1
const float* COM_TEXPROJ_GetTexel_b(const s_TP_Tri*);
const float* COM_TEXPROJ_GetTexel_c(const s_TP_Tri*);

struct s_TPR_Request {  // a mark on the level's faces
  c_Vector3 eye{0, 0, 0}, target{0, 0, 0};
  float size = 0, rotation = 0;
  float facing = 0;  // a face is taken while the cosine between view and normal is at most this
  float offset = 0;  // how far the triangles stand off the face
  u32 limit = 0;     // triangles that fit into `vtx`
  u32 made = 0;      // out
  s_I3D_VtxWT* vtx = nullptr;
};
void COM_TPR_calculate(s_TPR_Request*);

// One explosion at a time: faces found, then copied out (three vertices each), then forgotten.
u32 COM_ExplMapper_Init(const s_sphere*);
void COM_ExplMapper_FillFaces(s_I3D_VtxMap*);
void COM_ExplMapper_Release();

std::vector<const c_cface*> COM_TEXPROJ_GetFaces(const s_sphere&);  // of the level, all that it touches
