/*
 * Keeps the records that turn a model into a special object, and saves and loads them as chunks of
 * scene files. The record belongs to the model node, while NF_SPECIAL_OBJECT marks the nodes of
 * its tree; ED_SpecialObj_Get uses both to get from a part to the record. One table ties each type
 * to its model file, show switch and chunk tag, and creating, hiding, saving and loading all use
 * it. Loading needs a model that is marked already and has no record yet.
 */
#include "game/editor_tools/special_objects.h"

#include <cstring>
#include <memory>

#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/scene/entity_list.h"
#include "game/scene/scene_file.h"

// Nine switches for ten types: sound sectors and sound portals share number 3.
u32 ED_special_shown[9] = {1, 1, 1, 1, 1, 1, 1, 1, 1};

namespace {

struct s_Type {
  e_ED_SpecialObjType type;
  const char* file;
  u32 shown;  // place of its show switch
  u32 tag;    // of its chunk in scene files
};
// TypeOf indexes this by type, so the rows must stay in the order of the enum, starting with
// ED_SOT_CORNER.
const s_Type types[] = {
    {ED_SOT_CORNER, "corner.bes", 0, 28},          {ED_SOT_EXPECT_DANGER, "expect_danger.bes", 1, 29},
    {ED_SOT_INTEREST_POINT, "interest_point.bes", 2, 31}, {ED_SOT_SOUND_SECTOR, "sndsector.bes", 3, 44},
    {ED_SOT_SOUND_PORTAL, "sndportal.bes", 3, 37}, {ED_SOT_SOUND_DUMMY, "snddummy.bes", 4, 38},
    {ED_SOT_SOUND_OCCLUDER, "sndocluder.bes", 5, 48}, {ED_SOT_SOUND_INCLUDER, "sndincluder.bes", 6, 40},
    {ED_SOT_RAIN, "rain.bes", 7, 42},              {ED_SOT_SCENE_BOX, "scenebbox.bes", 8, 43},
};
// Only loading knows these two; saving writes such objects with the tags 44 and 48.
constexpr u32 TAG_OLD_SECTOR = 36, TAG_OLD_OCCLUDER = 39;

const s_Type& TypeOf(const s_ED_SpecialObjData& data) { return types[data.type - ED_SOT_CORNER]; }

// The name must begin the path or follow a slash: "maps/rain.bes" fits rain.bes, but "train.bes"
// does not, as a 't' stands before the match.
bool HasFileName(const char* path, const char* name) {
  const char* at = strstr(path, name);
  return at && (at == path || at[-1] == '\\' || at[-1] == '/');
}

void Show(s_NOD* nod, const char* name, bool on) {
  s_NOD* shape = BES_FindNodNameBegin(nod, name, static_cast<int>(strlen(name)), 0, 0);
  if (!shape) return;
  if (on)
    shape->flags &= ~NF_INACTIVE_SHAPE;
  else
    shape->flags |= NF_INACTIVE_SHAPE;
}

// The value 1 stands for the activation shape and 4 for the deactivation shape, a box when set:
// flags of 1 give a box for activation and a sphere for deactivation.
void ShowDangerShapes(s_NOD* nod, u32 flags) {
  Show(nod, "Activation_box", flags & 1);
  Show(nod, "Activation_sphere", !(flags & 1));
  Show(nod, "Deactivation_box", flags & 4);
  Show(nod, "Deactivation_sphere", !(flags & 4));
}

// Reader and writer share this, so the order of the calls is the file format. An includer and the
// old sector chunk have no sector_switch.
template <class IO, class T>
void LayoutSector(IO& io, T& s, bool with_switch) {
  io.Value(s.eax_id), io.Value(s.loop_id), io.Value(s.calm_preset), io.Value(s.normal_preset), io.Value(s.alarm_preset);
  io.Value(s.inside);
  if (with_switch) io.Value(s.sector_switch);
  io.Value(s.preset_id);
}

// The type must be set before this runs, as it chooses the fields. Types without a case, such as
// the sound dummy, store none.
template <class IO, class T>
void Layout(IO& io, T& data) {
  switch (data.type) {
    case ED_SOT_CORNER:
      io.Value(data.ai_flag);
      break;
    case ED_SOT_EXPECT_DANGER:
      io.Value(data.shape_flags);
      break;
    case ED_SOT_SOUND_SECTOR:
      LayoutSector(io, data.sector, true);
      break;
    case ED_SOT_SOUND_INCLUDER:
      LayoutSector(io, data.sector, false);
      break;
    case ED_SOT_SOUND_PORTAL:
      io.Value(data.portal.sound_radius), io.Value(data.portal.open_damping), io.Value(data.portal.close_damping);
      io.Value(data.portal.damping_radius), io.Value(data.portal.portal_switch), io.Value(data.portal.modifies);
      io.Value(data.portal.preset_id);
      break;
    case ED_SOT_SOUND_OCCLUDER:
      io.Value(data.occluder_value), io.Value(data.occluder_factor);
      break;
    case ED_SOT_RAIN:
      for (auto& value : data.rain.values) io.Value(value);
      for (auto& part : data.rain.colour) io.Value(part);
      break;
    default:
      break;
  }
}

}  // namespace

// ---- records ----

s_ED_SpecialObjData* ED_SpecialObj_Get(const s_NOD* nod) {
  // The mark is tested first, so an unmarked part gives null even below a model that has a record.
  if (!ED_NOD_HasSpecialData(nod)) return nullptr;
  while (nod && nod->kind != NK_MODEL) nod = nod->parent;
  return nod ? nod->special : nullptr;
}

const s_ED_SpecialObjData* ED_SpecialObj_GetOwn(const s_NOD* nod, u32 type) {
  return nod && nod->special && nod->special->type == type ? nod->special : nullptr;
}

int ED_NOD_HasSpecialData(const s_NOD* nod) { return nod && nod->flags & NF_SPECIAL_OBJECT; }

void ED_SpecialObj_MarkTree(s_NOD* nod) {
  nod->flags |= NF_SPECIAL_OBJECT;
  for (s_NOD* child : nod->children) ED_SpecialObj_MarkTree(child);
}

void ED_SpecialObj_CreateFromBES(const char* path, s_NOD* model) {
  if (model->kind != NK_MODEL || model->special) return;
  for (const s_Type& type : types) {
    if (!HasFileName(path, type.file)) continue;
    ED_SpecialObj_MarkTree(model);
    model->special = new s_ED_SpecialObjData;
    model->special->type = type.type;
    model->special->nod = model;
    if (type.type == ED_SOT_EXPECT_DANGER) ShowDangerShapes(model, model->special->shape_flags);
    return;
  }
}

// The target's old record is deleted before the source's is copied, so the two must be different
// nodes.
void ED_SpecialObj_CopyData(const s_NOD* source, s_NOD* target) {
  if (source->kind != NK_MODEL || !ED_NOD_HasSpecialData(source) || !source->special) return;
  ED_SpecialObj_MarkTree(target);
  delete target->special;
  target->special = new s_ED_SpecialObjData(*source->special);
  // The copied record still points to the source's node until this line.
  target->special->nod = target;
  if (target->special->type == ED_SOT_EXPECT_DANGER) ShowDangerShapes(target, target->special->shape_flags);
}

void ED_SpecialObj_FreeData(s_NOD* nod) {
  if (!nod) return;
  delete nod->special;
  nod->special = nullptr;
}

int ED_SpecialObj_IsKindHidden(const s_NOD* nod) {
  const s_ED_SpecialObjData* data = ED_SpecialObj_Get(nod);
  return data && !ED_special_shown[TypeOf(*data).shown];
}

// A nonzero argument hides, and it does so for each object whose type has the same switch.
void ED_SpecialObj_SetKindShown(const s_NOD* nod, int hide) {
  if (const s_ED_SpecialObjData* data = ED_SpecialObj_Get(nod)) ED_special_shown[TypeOf(*data).shown] = !hide;
}

// ---- scene files ----

struct s_ChunkWriter {
  template <class T>
  void Value(const T& v) {
    ED_SCN2_Save_AddB(v);
  }
};

void ED_SpecialObj_SaveData(s_NOD* nod, FILE* file) {
  if (!nod->special) return;
  ED_SCN2_Save_BeginB(TypeOf(*nod->special).tag);
  s_ChunkWriter out;
  Layout(out, *nod->special);
  ED_SCN2_Save_EndB(file);
}

int ED_SpecialObj_LoadData(s_NOD* nod, s_ByteReader& in) {
  if (nod->kind != NK_MODEL || !ED_NOD_HasSpecialData(nod) || nod->special) return 0;
  // Reading works on a copy, so an unknown tag returns 0 with the caller's reader where it was.
  s_ByteReader at = in;
  const u32 tag = at.U32();
  at.Skip(sizeof(u32));
  auto data = std::make_unique<s_ED_SpecialObjData>();
  data->nod = nod;
  if (tag == TAG_OLD_SECTOR) {
    data->type = ED_SOT_SOUND_SECTOR;
    LayoutSector(at, data->sector, false);
  } else if (tag == TAG_OLD_OCCLUDER) {
    // No fields are read for an old occluder; its value and factor keep their defaults.
    data->type = ED_SOT_SOUND_OCCLUDER;
  } else {
    const s_Type* found = nullptr;
    for (const s_Type& type : types)
      if (type.tag == tag) found = &type;
    if (!found) return 0;
    data->type = found->type;
    Layout(at, *data);
  }
  in = at;
  nod->special = data.release();
  return 1;
}

// ---- sound sectors ----

s_NOD* ED_SNDSEC_FindTwinPortal(const s_NOD* nod) {
  c_Vector3 here;
  nod->pos->GetWorldPos(&here);
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    s_NOD* other = ED_ent_list.GetNod(i);
    if (!other || other == nod || !ED_SpecialObj_GetOwn(other, ED_SOT_SOUND_PORTAL)) continue;
    c_Vector3 there;
    other->pos->GetWorldPos(&there);
    // Twins are less than 0.001 apart, since 1e-6 is the squared distance. The first one in the
    // list wins.
    if (there.Dist2(here) < 1e-6f) return other;
  }
  return nullptr;
}
