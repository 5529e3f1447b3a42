// Drawing the scene: the frame's list of nodes, single nodes at once, helper figures, the camera.
#pragma once

#include <vector>

#include "base/box.h"
#include "base/placement.h"
#include "engine/render/i3d_driver.h"

struct c_ISKE;

struct s_REN_HandPart {  // a piece of the hands and the skin it wears
  s_I3D_Item* item = nullptr;
  I3D_TEX tex = 0;
};
struct s_REN_Hands {
  std::vector<s_REN_HandPart> part;
};
struct s_REN_Iske {  // a character: body and head with their skeletons
  s_NOD* body = nullptr;
  c_ISKE* body_iske = nullptr;
  s_NOD* head = nullptr;
  c_ISKE* head_iske = nullptr;
  s_REN_Hands* hands = nullptr;
};

void BES_REN_Init();
void BES_REN_Release();
void BES_REN_Clear();   // empties the list; the frame's arrangement begins
void BES_REN_Render();  // draws the list with the present camera, then the game's late passes
struct s_REN_Stats {
  u32 nodes = 0, objects = 0, specials = 0;  // drawn
  u32 scene_objects = 0, scene_lights = 0;   // met, drawn or not
};
s_REN_Stats BES_REN_Stats();  // of the last frame

void REN_SetCamera(const I3D_CameraProp*);
const I3D_CameraProp* REN_Get_REN_camera();  // never null
s_REN_VideoOpt* REN_GetVideoOpt();           // writable, never null
// The next picture leaves out the plants between the camera and this point.
void REN_LookThroughLeaves(const I3D_CameraProp&, const c_Vector3& at);
bool REN_sphere_visible(const s_sphere*);
bool REN_sphere_visible_planes(const s_sphere*, u32 planes);                  // 6 = with near and far
bool REN_Bbox_IsIn2DRect(const s_bound*, const c_POS*, const float rect[4]);  // the whole box inside x0, y0, x1, y1
void REN_Bbox_Render(const s_bound*, const c_POS*, u32 argb, bool turned);
void REN_RenderNOD(s_NOD*, u32 flags);
void REN_Render_Nod_Iske(const s_REN_Iske*, bool preview, bool hands);
void COM_I3DCamera_DirUp_From_RXYZ(float rx, float ry, float rz, c_Vector3* dir, c_Vector3* up);

// What a drawing leaves out.
enum e_REN_Hide : u32 {
  HIDE_OBJECTS = 0x2,
  HIDE_DUMMIES = 0x4,
  HIDE_LIGHTS = 0x8,
  HIDE_COLLISION = 0x10,
  HIDE_EVENTS = 0x40,
  HIDE_WAYPOINTS = 0x80,
  HIDE_FAR_LODS = 0x400,  // everything is drawn as from close by
  HIDE_SECTORS = 0x800,
  HIDE_OCCLUDERS = 0x1000,
  HIDE_EFFECT_SPHERES = 0x2000,
  HIDE_SOUND_EVENTS = 0x8000,
  HIDE_WALK_COLLISION = 0x10000,
  HIDE_MISSILE_COLLISION = 0x20000,
  HIDE_STAGE_14 = 0x40000,
  HIDE_STAGE_16 = 0x80000,
  HIDE_SCRIPT_HELPERS = 0x400000,
  HIDE_VARIANTS = 0x800000,
  HIDE_SPECIAL_OBJECTS = 0x1000000,
  HIDE_HELPERS = 0xCFFADC,  // all that only the editor shows, but for special objects
};

// Queued between BES_REN_Clear and BES_REN_Render, drawn at once outside.
void BES_RenderNOD(s_NOD*, u32 hide);
bool REN_IsSeen(s_NOD*, u32 hide);  // by its own look or the figure that stands for it, wherever the camera looks
void BES_RenderNOD_HIE(s_NOD*);     // lines from a node up to the root
void BES_RenderNOD_iske(s_NOD* body, c_ISKE*, s_NOD* head, c_ISKE*, void* hands);  // hands: s_REN_Hands, copied
void BES_RenderSpecial(c_POS*, u32 kind, u32 type, u32 index);
void BES_RenderGrow(s_NOD*, u32 alpha, float light);  // one plant at once

struct s_REN_Special {  // drawn by the game through the node hook
  u32 kind = 10;
  s_NOD* nod = nullptr;
  const void* inst = nullptr;
  float dist = 0, angle = 0, light = 1;
  u32 flag = 0, alpha = 255;
};
void COM_REN_AddSpecial(const s_REN_Special*);

// Helper figures, drawn at once.
void BES_DoRenderDummy(c_POS*, u32 argb, float size, u32 solid);
void BES_DoRenderLvlCamera(c_POS*, u32 argb, float size);
void BES_DoRenderNorthstar(c_POS*, u32 argb, float size);
void COM_RenderSphere(const s_sphere*, u32 segments, const c_Matrix*, u32 argb);
