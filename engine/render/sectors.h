// Sectors, portals and walkers: which rooms the camera sees, and what stands in them.
#pragma once

#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

struct c_SPO_Occluder;
struct c_SPO_Portal;
struct c_SPO_Sector;
struct I3D_CameraProp;
class I3D_obj;
struct s_BES_Portal;
struct s_BES_Sector;
struct s_I3D_obj_seclink;
struct s_NOD;

struct s_GAM_SectorUserData {  // 80 bytes in files, written field by field with a first word of 0
  c_SPO_Sector* sector = nullptr;
  u32 light_on = 0;
  c_Vector3 colour1{0, 0, 0};  // ambient
  u32 dir_on = 0;
  c_Vector3 dir{0, 0, 0}, colour2{0, 0, 0};
  u32 fog_on = 0;
  c_Vector3 fog_colour{0, 0, 0};  // 0..1
  float fog_start = 0, fog_end = 0, extra1 = 10000, extra2 = 1;
};

struct c_SPO_Sector {
  s_NOD* nod = nullptr;
  s_BES_Sector* bes = nullptr;
  s_GAM_SectorUserData* user = nullptr;  // owned
  // Whoever turns a house turns its rooms: the box lies along these axes of the world.
  c_Vector3 axes[3]{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  s_bound box{};
  bool has_box = false;  // else it is the world around all others
  std::vector<s_BES_Portal*> portals;
  std::vector<I3D_obj*> items;
  bool visible = true;  // from the camera, this frame
};

struct c_SPO_Walker {  // a point that knows its sector
  c_Vector3 pos{0, 0, 0};
  c_SPO_Sector* sector = nullptr;
  std::vector<c_SPO_Sector*> touched;  // within half a metre
  u32 value = 0;
};

void COM_SPO_Release();
void COM_SPO_Update();  // after the camera, each frame
void COM_SPO_CameraTeleported();

// Made with the kind data of sector, portal and occluder nodes, deleted with it.
c_SPO_Sector* SPO_SECTOR_Create(s_NOD*, s_BES_Sector*);
void SPO_SECTOR_Release(c_SPO_Sector*);
c_SPO_Portal* SPO_PORTAL_Create(s_NOD*, s_BES_Portal*);
void SPO_PORTAL_Release(c_SPO_Portal*);
c_SPO_Occluder* SPO_OCCLUDER_Create(s_NOD*);
void SPO_OCCLUDER_Release(c_SPO_Occluder*);

c_SPO_Sector* COM_SPO_FindSectorFromPoint(const c_Vector3*);  // null outside all
c_SPO_Sector* COM_SPO_GetSceneCameraSector();                 // may be null
// False only when no open way of portals leads there.
bool COM_SPO_IsPointVisibleFromPoint(const c_Vector3* eye, c_SPO_Sector* eye_sector, const c_Vector3* p,
                                     c_SPO_Sector* p_sector);
bool COM_SPO_IsPointTouchableFromPoint(const c_Vector3* eye, c_SPO_Sector* eye_sector, const c_Vector3* p,
                                       c_SPO_Sector* p_sector, float reach);
bool COM_SPO_AreVisibleInCameraOccludingData(const c_SPO_Walker*, const I3D_CameraProp*);
bool COM_SPO_ItemIsVisible(const c_SPO_Walker*);  // from the camera, this frame
bool COM_SPO_SectorInteriorIsVisible(const c_SPO_Sector*);

s_BES_Sector* COM_SPO_GetBESSector(c_SPO_Sector*);
s_NOD* COM_SPO_GetSPOSectorNOD(c_SPO_Sector*);
s_NOD* COM_SPO_GetSPOPortalNOD(s_BES_Portal*);
s_NOD* COM_SPO_GetPortalForNOD(s_NOD* door);  // the portal in the door's frame, or null
u32 COM_SPO_GetNumberOfSectors();
bool COM_SPO_GetSectorBoundingSphere(s_NOD*, c_Vector3* centre, float* radius);

void SPO_LinkObject(I3D_obj*);  // with the sectors that its box touches, whatever was chosen for it
void COM_SPO_InsertItem(c_SPO_Sector*, I3D_obj*);
void COM_SPO_RemoveItem(c_SPO_Sector*, I3D_obj*);
s_I3D_obj_seclink* COM_Alloc_seclistlink();
void COM_Free_seclistlink(s_I3D_obj_seclink*);

void COM_SPO_UpdateSectorDependances(s_NOD*);  // box and portals of one sector
void COM_SPO_UpdateSectorItemsDependences(s_NOD* root, const c_Vector3* centres, const float* radii, u32 n);
void COM_SPO_LinkLights(s_NOD* root);  // those that are not bound to sectors by hand; files keep only the others' links
void COM_SPO_ClearLightsSectors(s_NOD* root, const c_Vector3* centres, const float* radii, u32 n);
void COM_SPO_UpdatePortalDependances(s_BES_Portal*);
void COM_SPO_UpdatePortalDependances(s_NOD* root, const c_Vector3* centres, const float* radii, u32 n);
void COM_SPO_UpdatePortalProperties(s_BES_Portal*);  // open state and distances; the caller also does the twin

s_GAM_SectorUserData* SPO_GetSectorUserData(c_SPO_Sector*);
const s_GAM_SectorUserData* SPO_GetWorldUserData();                // with the scene's own light, whatever scripts bring
void SPO_SetSectorUserData(c_SPO_Sector*, s_GAM_SectorUserData*);  // made with `new`; the sector owns it

c_SPO_Walker* SPO_WALKER_Create();
void SPO_WALKER_Release(c_SPO_Walker*);
void SPO_WALKER_Move(c_SPO_Walker*, const c_Vector3* delta);
void SPO_WALKER_Teleport(c_SPO_Walker*, const c_Vector3* pos);
void SPO_UpdateNodSPOWalker(s_NOD*, c_SPO_Walker*);  // the node is drawn in the walker's sectors; null takes it out
