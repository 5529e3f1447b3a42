// What the editor asks of nodes and does with whole trees of them.
#pragma once

#include <array>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/scene/node.h"

// The node and everything below it, other entities too; nothing for null.
template <class Nod, class Visit>
void ED_NOD_ForTree(Nod* nod, const Visit& visit) {
  if (!nod) return;
  visit(nod);
  for (Nod* child : nod->children) ED_NOD_ForTree(child, visit);
}
c_Vector3 ED_NOD_WorldPos(const s_NOD*);

// Chooses the groups of the properties page.
enum e_ED_KindMask : u32 {
  KM_ENTITY = 1,
  KM_LIGHT = 2,
  KM_SPOT_LIGHT = 4,
  KM_OBJECT_LODS = 8,
  KM_EFFECT_EVENT = 0x20,
  KM_OBJECT = 0x40,
  KM_WAYPOINT = 0x80,
  KM_MODEL = 0x100,
  KM_COMMON = 0x200,
  KM_PLAYER = 0x400,
  KM_SOUND_EVENT = 0x800,
  KM_FAUNA = 0x1000,
  KM_PORTAL = 0x2000,
  KM_SECTOR = 0x4000,
  KM_SCRIPT_HELPER = 0x8000,
  KM_BACKGROUND = 0x10000,
  KM_MP_HELPER = 0x20000,
  KM_RESPAWN_POINT = 0x40000,
  KM_SPECTATOR_CAMERA = 0x80000,
  KM_LOD = 0x100000,
  KM_ITEM = 0x200000,
  KM_NORTHSTAR = 0x400000,
  KM_AIA_VERTEX = 0x800000,
  KM_AIA_POLY = 0x1000000,
  KM_CORNER = 0x2000000,
  KM_EXPECT_DANGER = 0x4000000,
  KM_SOUND_SECTOR = 0x8000000,
  KM_SOUND_PORTAL = 0x10000000,
  KM_RAIN = 0x20000000,
  KM_SOUND_OCCLUDER = 0x40000000,
};
u32 ED_GetNodeKindMask(const s_NOD*);

u32 ED_GetNodeTypeRights(u32 kind, const s_NOD*);  // classes of rights; the node may be null

bool ED_IsNodeKindHidden(const s_NOD*);  // by the show switches
bool ED_NOD_HasVisibleKind(const s_NOD*);
u32 ED_GetShowHideMask();
void ED_NOD_Hide(s_NOD*, bool only_this);  // does not enter other entities
void ED_NOD_Unhide(s_NOD*);

void ED_NOD_CopySettings(s_NOD* target, s_NOD* source);  // between trees of one model

// All but what stays as the model set it. A level item keeps its body: without that nobody could pick it up.
void ED_NOD_SetObjectFlags(s_NOD* object, u32 flags);

// What was set for an object in the scene, kept while its model is exchanged.
struct s_ED_ObjectSettings {
  u64 id = 0;
  float ambient = 1, directional = 1;
  u32 light_c = 0, light_d = 0, flags = 0;
  std::array<float, 3> density{};
  bool has_body = false, chosen_sectors = false;
  std::vector<s_NodRef> sectors;
};
std::vector<s_ED_ObjectSettings> ED_NOD_SaveObjectSettings(const s_NOD* root);
void ED_NOD_RestoreObjectSettings(s_NOD* root, const std::vector<s_ED_ObjectSettings>&);

struct s_ED_SectorMark {
  s_NOD* nod = nullptr;
  bool marked = false;
};
std::vector<s_ED_SectorMark> ED_NOD_CollectSectors(s_NOD*);  // null = the whole scene
c_SPO_Sector* ED_NOD_GetSector(const s_NOD*);                // null for other kinds of nodes
void ED_NOD_UnlinkAllSectors(s_NOD* object);                 // without what is below it
void ED_NOD_FreeSectorLinks(s_NOD*);                         // with it
void ED_NOD_UpdateSectors(s_NOD*);

void ED_NOD_CollectLights(const s_NOD*, std::vector<s_lig_light*>* lights);  // appended, each once, up to 500 in all
bool ED_NOD_HasPhysics(const s_NOD*);
bool ED_NOD_HasMovingPhysics(const s_NOD*);
bool ED_NOD_SamePortalProps(const s_NOD* a, const s_NOD* b);
