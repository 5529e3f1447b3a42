// Markers of the level's design: models known by their file names that carry a small record of their own.
#pragma once

#include <cstdio>

#include "base/bytes.h"
#include "base/math.h"
#include "base/types.h"

struct s_NOD;

enum e_ED_SpecialObjType : u32 {
  ED_SOT_CORNER = 356,
  ED_SOT_EXPECT_DANGER = 357,
  ED_SOT_INTEREST_POINT = 358,
  ED_SOT_SOUND_SECTOR = 359,
  ED_SOT_SOUND_PORTAL = 360,
  ED_SOT_SOUND_DUMMY = 361,
  ED_SOT_SOUND_OCCLUDER = 362,
  ED_SOT_SOUND_INCLUDER = 363,
  ED_SOT_RAIN = 364,
  ED_SOT_SCENE_BOX = 365,
};

struct s_ED_SoundSectorData {  // of sectors and includers
  i32 eax_id = 0, loop_id = 0, calm_preset = 0, normal_preset = 0, alarm_preset = 0;
  u32 inside = 1;
  u32 sector_switch = 0;  // 1: the sector of whatever lies in no other
  i32 preset_id = 0;
};
struct s_ED_SoundPortalData {
  float sound_radius = 2;
  i32 open_damping = 0, close_damping = 90;  // percent
  float damping_radius = 2;
  u32 portal_switch = 1, modifies = 1;
  i32 preset_id = 0;
};
struct s_ED_RainData {
  float values[9] = {10, 1, 6, 0.1f, 0, 20, 1, 1, 0.01f};
  u8 colour[4] = {190, 190, 190, 100};  // red, green, blue, alpha
};
template <class IO, class T>
void LayoutRain(IO& io, T& rain) {
  for (auto& value : rain.values) io.Value(value);
  for (auto& part : rain.colour) io.Value(part);
}

struct s_ED_SpecialObjData {  // only the members of its type mean anything
  e_ED_SpecialObjType type = ED_SOT_CORNER;
  s_NOD* nod = nullptr;
  u32 ai_flag = 0;      // corner
  u32 shape_flags = 9;  // expected danger: 1 box, 2 sphere activates, 4 box, 8 sphere ends it
  s_ED_SoundSectorData sector{};
  s_ED_SoundPortalData portal{};
  i32 occluder_value = 0;
  float occluder_factor = 1;
  s_ED_RainData rain{};
};

// The two areas of an expected danger; each is a box or a sphere.
struct s_ED_DangerArea {
  const char *box, *sphere;  // names of the shapes
  u32 box_flag, sphere_flag;
  const char* Shape(u32 flags) const { return flags & box_flag ? box : sphere; }
};
constexpr s_ED_DangerArea ED_danger_areas[2] = {{"Activation_box", "Activation_sphere", 1, 2},
                                                {"Deactivation_box", "Deactivation_sphere", 4, 8}};

// The record of the node or of the special object that it is part of; null for ordinary nodes.
s_ED_SpecialObjData* ED_SpecialObj_Get(const s_NOD*);
const s_ED_SpecialObjData* ED_SpecialObj_GetOwn(const s_NOD*, u32 type);  // of this node, when it is of that type

void ED_SpecialObj_CreateFromBES(const char* path, s_NOD* model);  // path in lower case
void ED_SpecialObj_MarkTree(s_NOD*);
void ED_SpecialObj_CopyData(const s_NOD* source, s_NOD* target);
void ED_SpecialObj_FreeData(s_NOD*);
bool ED_NOD_HasSpecialData(const s_NOD*);

bool ED_SpecialObj_IsKindHidden(const s_NOD*);
void ED_SpecialObj_SetKindShown(const s_NOD*, bool hide);
s_NOD* ED_SpecialObj_FindShape(s_NOD* root, const char* name);  // by the beginning of its name; null = none
void ED_SpecialObj_ShowShape(s_NOD* root, const char* name, bool on);
void ED_SpecialObj_ShowDangerShapes(s_NOD* root, bool on);  // the chosen two; the others are hidden
u32 ED_SpecialObj_GetTypeRights(u32 type);
u32 ED_SpecialObj_GetNodeRights(const s_NOD*);
u32 ED_SpecialObj_GetKindMaskBit(const s_NOD*);
bool ED_SpecialObj_ConstrainScale(s_NOD*, u32 command, c_Vector3* scale);  // true refuses the command

void ED_SpecialObj_AddChunk(const s_ED_SpecialObjData&, s_ByteWriter*);
void ED_SpecialObj_SaveData(s_NOD*, FILE*);
bool ED_SpecialObj_LoadData(s_NOD*,
                            s_ByteReader&);  // the reader stands at a chunk; false = not this node's, nothing read
// These serve files of selections; ordinary nodes write nothing. False = too short, or of another type of node.
bool ED_SpecialObj_ExportData(const s_NOD*, s_ByteWriter&);
bool ED_SpecialObj_ImportData(s_NOD*, s_ByteReader&);

s_NOD* ED_SNDSEC_FindTwinPortal(const s_NOD*);  // the portal's other half, null = none
void ED_SNDSEC_ApplySectorPreset(s_NOD*);
void ED_SNDSEC_ApplyPortalPreset(s_NOD*);
void ED_SNDSEC_ApplyIncluderPreset(s_NOD*);
void ED_SNDSEC_SetPortalModifies(s_NOD*);
