/*
 * Ties a small typed record to the model nodes of special objects and looks after it from creation
 * by file name through copying, scaling rules and storage to its release. SPECIAL_TYPES holds what
 * differs between the types, and the Layout templates fix the order of fields for reading and
 * writing alike. The record hangs on the model node, while NF_SPECIAL_OBJECT marks the whole tree
 * below it, so that a part can climb to the record. The flag has to be set before
 * ED_SpecialObj_Get or ED_SpecialObj_LoadData accepts a node.
 */
#include "game/scene/special_objects.h"

#include <cstring>
#include <memory>

#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/scene/entity_commands.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/chunk_reader.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/nodes.h"

namespace {

struct s_Type {
  e_ED_SpecialObjType type;
  const char* file;
  u32 shown;  // place of its show switch
  u32 tag;    // of its chunk in scene files
  u32 rights;
  u32 pages;  // e_ED_KindMask
};
// The rows must follow e_ED_SpecialObjType without gaps, because the type is turned into an index:
// 359 - 356 = 3 is the sound sector. Sectors and portals share switch 3, so they are shown and
// hidden together.
const s_Type SPECIAL_TYPES[] = {
    {ED_SOT_CORNER, "corner.bes", 0, CH_CORNER, 10, KM_CORNER},
    {ED_SOT_EXPECT_DANGER, "expect_danger.bes", 1, CH_EXPECT_DANGER, 10, KM_EXPECT_DANGER},
    {ED_SOT_INTEREST_POINT, "interest_point.bes", 2, CH_INTEREST_POINT, 10, 0},
    {ED_SOT_SOUND_SECTOR, "sndsector.bes", 3, CH_SOUND_SECTOR, 4, KM_SOUND_SECTOR},
    {ED_SOT_SOUND_PORTAL, "sndportal.bes", 3, CH_SOUND_PORTAL, 4, KM_SOUND_PORTAL},
    {ED_SOT_SOUND_DUMMY, "snddummy.bes", 4, CH_SOUND_DUMMY, 4, 0},
    {ED_SOT_SOUND_OCCLUDER, "sndocluder.bes", 5, CH_SOUND_OCCLUDER, 4, KM_SOUND_OCCLUDER},
    {ED_SOT_SOUND_INCLUDER, "sndincluder.bes", 6, CH_SOUND_INCLUDER, 4, KM_SOUND_SECTOR},
    {ED_SOT_RAIN, "rain.bes", 7, CH_RAIN, 1, KM_RAIN},
    {ED_SOT_SCENE_BOX, "scenebbox.bes", 8, CH_SCENE_BOX, 4, 0},
};

// The type must be one of the table's, as it serves as an index unchecked.
const s_Type& TypeOf(const s_ED_SpecialObjData& data) { return SPECIAL_TYPES[data.type - ED_SOT_CORNER]; }

// The name has to start the path or follow a slash: "x/rain.bes" fits "rain.bes", but "train.bes"
// does not.
bool HasFileName(const char* path, const char* name) {
  const char* at = strstr(path, name);
  return at && (at == path || at[-1] == '\\' || at[-1] == '/');
}

// IO is a reader or a writer, and the order of these calls is the stored format; moving one makes
// existing data unreadable. Includers and CH_SOUND_SECTOR_1 chunks do without sector_switch.
template <class IO, class T>
void LayoutSector(IO& io, T& s, bool with_switch) {
  io.Value(s.eax_id);
  io.Value(s.loop_id);
  io.Value(s.calm_preset);
  io.Value(s.normal_preset);
  io.Value(s.alarm_preset);
  io.Value(s.inside);
  if (with_switch) io.Value(s.sector_switch);
  io.Value(s.preset_id);
}

template <class IO, class T>
void Layout(IO& io, T& data) {
  // The type itself is not stored here, so a reader must have set data.type beforehand.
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
      io.Value(data.portal.sound_radius);
      io.Value(data.portal.open_damping);
      io.Value(data.portal.close_damping);
      io.Value(data.portal.damping_radius);
      io.Value(data.portal.portal_switch);
      io.Value(data.portal.modifies);
      io.Value(data.portal.preset_id);
      break;
    case ED_SOT_SOUND_OCCLUDER:
      io.Value(data.occluder_value);
      io.Value(data.occluder_factor);
      break;
    case ED_SOT_RAIN:
      LayoutRain(io, data.rain);
      break;
    // Interest points, sound dummies and scene boxes have no fields of their own, so nothing is
    // stored for them.
    default:
      break;
  }
}

}  // namespace

// ---- records ----

s_ED_SpecialObjData* ED_SpecialObj_Get(const s_NOD* nod) {
  // The flag sorts out ordinary nodes; otherwise a plain node below some model would climb for
  // nothing. A flagged model that has no record yet also gives null.
  if (!ED_NOD_HasSpecialData(nod)) return nullptr;
  while (nod && nod->kind != NK_MODEL) nod = nod->parent;
  return nod ? nod->special : nullptr;
}

const s_ED_SpecialObjData* ED_SpecialObj_GetOwn(const s_NOD* nod, u32 type) {
  return nod && nod->special && nod->special->type == type ? nod->special : nullptr;
}

bool ED_NOD_HasSpecialData(const s_NOD* nod) { return nod && nod->flags & NF_SPECIAL_OBJECT; }

void ED_SpecialObj_MarkTree(s_NOD* nod) {
  nod->flags |= NF_SPECIAL_OBJECT;
  for (s_NOD* child : nod->children) ED_SpecialObj_MarkTree(child);
}

void ED_SpecialObj_CreateFromBES(const char* path, s_NOD* model) {
  // A model that has a record keeps it, along with the settings made in it.
  if (model->kind != NK_MODEL || model->special) return;
  for (const s_Type& type : SPECIAL_TYPES) {
    if (!HasFileName(path, type.file)) continue;
    ED_SpecialObj_MarkTree(model);
    model->special = new s_ED_SpecialObjData;
    model->special->type = type.type;
    model->special->nod = model;
    // Comes after the record exists, since the shapes are chosen from its shape_flags.
    if (type.type == ED_SOT_EXPECT_DANGER) ED_SpecialObj_ShowDangerShapes(model, true);
    return;
  }
}

void ED_SpecialObj_CopyData(const s_NOD* source, s_NOD* target) {
  if (source->kind != NK_MODEL || !ED_NOD_HasSpecialData(source) || !source->special) return;
  ED_SpecialObj_MarkTree(target);
  // Source and target must be different nodes, because the target's record goes before the
  // source's is copied.
  delete target->special;
  target->special = new s_ED_SpecialObjData(*source->special);
  // The copied pointer still names the source, and ED_SpecialObj_ConstrainScale searches for
  // shapes below this node.
  target->special->nod = target;
  if (target->special->type == ED_SOT_EXPECT_DANGER) ED_SpecialObj_ShowDangerShapes(target, true);
}

void ED_SpecialObj_FreeData(s_NOD* nod) {
  if (!nod) return;
  delete nod->special;
  nod->special = nullptr;
}

bool ED_SpecialObj_IsKindHidden(const s_NOD* nod) {
  const s_ED_SpecialObjData* data = ED_SpecialObj_Get(nod);
  return data && !ED_show_switches.now[SHOW_SPECIAL + TypeOf(*data).shown];
}

// The argument speaks of hiding and the switch of showing, hence the negation. It affects all
// objects under that switch, not just this node.
void ED_SpecialObj_SetKindShown(const s_NOD* nod, bool hide) {
  if (const s_ED_SpecialObjData* data = ED_SpecialObj_Get(nod))
    ED_show_switches.now[SHOW_SPECIAL + TypeOf(*data).shown] = !hide;
}

u32 ED_SpecialObj_GetTypeRights(u32 type) {
  // The subtraction is unsigned, so one comparison covers both ends: 355 - 356 wraps to 4294967295
  // and yields 0 as well.
  return type - ED_SOT_CORNER < std::size(SPECIAL_TYPES) ? SPECIAL_TYPES[type - ED_SOT_CORNER].rights : 0;
}

u32 ED_SpecialObj_GetNodeRights(const s_NOD* nod) {
  const s_ED_SpecialObjData* data = ED_SpecialObj_Get(nod);
  return data ? TypeOf(*data).rights : 1;
}

u32 ED_SpecialObj_GetKindMaskBit(const s_NOD* nod) {
  const s_ED_SpecialObjData* data = ED_SpecialObj_Get(nod);
  return data ? TypeOf(*data).pages : 0;
}

// ---- shapes ----

s_NOD* ED_SpecialObj_FindShape(s_NOD* root, const char* name) {
  // The root bears whatever name the designer gave it.
  s_NOD* shape = BES_FindNodNameBegin(root, name, static_cast<int>(strlen(name)), false);
  return shape == root ? nullptr : shape;
}

void ED_SpecialObj_ShowShape(s_NOD* root, const char* name, bool on) {
  if (s_NOD* shape = ED_SpecialObj_FindShape(root, name))
    shape->flags = on ? shape->flags & ~NF_INACTIVE_SHAPE : shape->flags | NF_INACTIVE_SHAPE;
}

void ED_SpecialObj_ShowDangerShapes(s_NOD* root, bool on) {
  for (const s_ED_DangerArea& area : ED_danger_areas) {
    // The box flag alone decides. With the default 9 = 1 + 8 the activation area has its box bit
    // and shows the box; the deactivation area lacks bit 4 and shows the sphere.
    const bool box = root->special->shape_flags & area.box_flag;
    ED_SpecialObj_ShowShape(root, area.box, on && box);
    ED_SpecialObj_ShowShape(root, area.sphere, on && !box);
  }
}

// ---- how they scale ----

// The factor that is farthest from 1; of equal ones the later.
static float DominantFactor(const c_Vector3& scale) {
  int axis = 0;
  for (int i = 1; i < 3; i++)
    if (std::fabs(scale[i] - 1) >= std::fabs(scale[axis] - 1)) axis = i;
  return scale[axis];
}

static bool IsDangerSphere(s_NOD* root, const s_NOD* nod) {
  for (const s_ED_DangerArea& area : ED_danger_areas)
    if (nod == ED_SpecialObj_FindShape(root, area.sphere)) return true;
  return false;
}

bool ED_SpecialObj_ConstrainScale(s_NOD* nod, u32 command, c_Vector3* scale) {
  // For a shape inside the object this is still the record of the model, so data->nod is the root
  // from which the spheres are sought.
  const s_ED_SpecialObjData* const data = ED_SpecialObj_Get(nod);
  if (!data || (command != EC_SET_SCALE && command != EC_MULT_SCALE)) return false;
  const float factor = DominantFactor(*scale);
  // A corner stretches along x whichever axis was pulled: {1, 3, 1} becomes {3, 1, 1}.
  if (data->type == ED_SOT_CORNER) *scale = {factor, 1, 1};
  // One factor on all axes keeps these in proportion. The boxes of an expected danger may be
  // stretched freely.
  if (data->type == ED_SOT_INTEREST_POINT || data->type == ED_SOT_SOUND_INCLUDER ||
      (data->type == ED_SOT_EXPECT_DANGER && IsDangerSphere(data->nod, nod)))
    *scale = {factor, factor, factor};
  return false;
}

// ---- scene files ----

void ED_SpecialObj_AddChunk(const s_ED_SpecialObjData& data, s_ByteWriter* out) {
  s_ByteWriter chunk;
  Layout(chunk, data);
  SCO_AddChunk(out, TypeOf(data).tag, chunk);
}

void ED_SpecialObj_SaveData(s_NOD* nod, FILE* file) {
  if (!nod->special) return;
  s_ByteWriter out;
  ED_SpecialObj_AddChunk(*nod->special, &out);
  SCO_Write(out, file);
}

bool ED_SpecialObj_LoadData(s_NOD* nod, s_ByteReader& in) {
  if (nod->kind != NK_MODEL || !ED_NOD_HasSpecialData(nod)) return false;
  const u32 tag = SCO_PeekTag(in);
  // Reading goes on in a copy, and the caller's reader moves on only after success. After false it
  // still stands at the chunk, for others to try.
  s_ByteReader behind = in;
  s_SCO_ChunkReader at = SCO_TakeChunk(behind);
  if (behind.failed) return false;
  auto data = std::make_unique<s_ED_SpecialObjData>();
  data->nod = nod;
  // This tag and the next are not in the table. The sector keeps sector_switch at 0, and the
  // occluder keeps its default value and factor, since its content is not read.
  if (tag == CH_SOUND_SECTOR_1) {
    data->type = ED_SOT_SOUND_SECTOR;
    LayoutSector(at, data->sector, false);
  } else if (tag == CH_SOUND_OCCLUDER_1) {
    data->type = ED_SOT_SOUND_OCCLUDER;
  } else {
    const s_Type* found = nullptr;
    for (const s_Type& type : SPECIAL_TYPES)
      if (type.tag == tag) found = &type;
    if (!found) return false;
    data->type = found->type;
    Layout(at, *data);
  }
  // A chunk that is too short is refused before the node is touched.
  if (at.failed) return false;
  in = behind;
  // An existing record is overwritten in place, so pointers to it stay good.
  if (nod->special)
    *nod->special = *data;
  else
    nod->special = data.release();
  return true;
}

// ---- files of selections ----

bool ED_SpecialObj_ExportData(const s_NOD* nod, s_ByteWriter& out) {
  if (!nod->special) return true;
  out.U32(nod->special->type);
  Layout(out, *nod->special);
  return true;
}

bool ED_SpecialObj_ImportData(s_NOD* nod, s_ByteReader& in) {
  if (!nod->special) return true;
  // Reading into a copy keeps the node's record whole if the data end early, and carries over its
  // nod pointer.
  s_ED_SpecialObjData read = *nod->special;
  // The type is consumed even when it does not fit, so the reader has moved after this refusal.
  if (in.U32() != read.type) return false;
  Layout(in, read);
  if (in.failed) return false;
  *nod->special = read;
  if (read.type == ED_SOT_EXPECT_DANGER) ED_SpecialObj_ShowDangerShapes(nod, true);
  return true;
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
    // The distance is squared: 1e-6 means closer than 0.001.
    if (there.Dist2(here) < 1e-6f) return other;
  }
  return nullptr;
}
