// The camera's frustum and the nodes' world matrices, shared by what draws the scene.
#pragma once

#include "base/math.h"
#include "engine/render/i3d_driver.h"

const c_Matrix& REN_WorldMatrix(const s_NOD*);  // identity without placement
bool REN_IsBackground(const s_NOD*);            // the sky, or a part of it
float REN_ViewDistance2(const c_Vector3&);      // from the camera, as levels of detail count it
bool REN_BoxVisible(const c_Vector3& mid, const c_Vector3& half);
bool REN_FaceVisible(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c);  // from any thread
// One object with its light; `alpha` on top of its own.
struct s_REN_ObjectDraw {
  u32 alpha = 255;
  u32 items = I3D_ITEMS_ALL;
  bool in_front = false;
  e_I3D_Patch patch = e_I3D_Patch::none;
  const c_Matrix* world = nullptr;  // in place of the node's own
  const I3D_TEX* tex = nullptr;     // one per item
};
void REN_DrawObjectAs(const I3D_obj&, const s_NOD*, const s_REN_ObjectDraw&);
void REN_DrawObject(const I3D_obj&, const s_NOD*);
// What is drawn between these two is lit and drawn by all cores together, in its order. Until then objects may move and
// fade but not change otherwise.
void REN_CollectObjects();
void REN_DrawCollected();
void REN_DrawPlant(const I3D_obj&, const s_NOD*, u32 alpha, float light);  // lit evenly
c_Matrix REN_Billboard(const s_NOD*);                                      // its front, -y, towards the camera
s_I3D_Fog REN_CameraFog();                                                 // of the water, room or scene it is in
void REN_DrawHelperFigure(s_NOD*);
