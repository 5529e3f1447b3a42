// The records of single nodes in selection files.
#include <algorithm>

#include "base/format.h"
#include "base/numbers.h"
#include "engine/core/utf8.h"
#include "engine/files/paths.h"
#include "engine/render/sectors.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/waypoints.h"
#include "game/editor/selection/selection_file.h"
#include "game/editor_tools/mp_limits.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/file/chunk_reader.h"
#include "game/scene/file/node_chunks.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/placements.h"
#include "game/scene/special_objects.h"

// Returns the text as it was read and reports a bad one through `in.failed` alone, so callers have
// to look there. The check works on a copy without the leading star and the colons: "*this:name"
// is checked as "thisname". A drive such as "C:" would be hidden by that, hence the separate look
// at path[1], which in a text of one character is the closing zero.
std::string ED_SCE_ReadPath(s_ByteReader& in, u32 length) {
  std::string path;
  in.Text(path, length);
  std::string checked = path.starts_with('*') ? path.substr(1) : path;  // "*disable automatic script"
  std::erase(checked, ':');                                             // "CurLev:name", "*this:name"
  if (!path.empty() && (path[1] == ':' || !FS_CheckForeign(checked.c_str(), ""))) in.failed = true;
  return path;
}

namespace {

using t_Out = s_ED_SCE_Export;
using t_In = s_ED_SCE_Import;

// Stands where the older head has the length of the name, so the first word tells the two forms
// apart.
constexpr u32 HEAD_MARK = 0xFFFFFFFF;
constexpr u32 OWN_FLAGS = NF_ENTITY | NF_SPECIAL_OBJECT | SCO_RUNTIME_NOD_FLAGS;  // never taken from a file

template <class T>
T& Data(const s_NOD* nod) {
  return *static_cast<T*>(nod->data);
}

// Where a record has pointers and other words of the running program.
template <size_t SIZE, class IO>
void Gap(IO& io) {
  // Serves both directions: a writer puts out the zeros, a reader fills this array, which is then
  // dropped.
  u8 zeros[SIZE] = {};
  io.Block(zeros, SIZE);
}

// The part of a scene file's layout that the record has: what scenes have gained since begins anew.
template <size_t SIZE>
void LayoutFirst(s_ByteWriter& out, auto layout) {
  // Lays everything out in a scratch buffer and keeps its first SIZE bytes, so `layout` must
  // produce at least that many. Fields added at its end do not change the record.
  s_ByteWriter whole;
  layout(whole);
  out.Block(whole.bytes.data(), SIZE);
}
template <size_t SIZE>
void LayoutFirst(s_ByteReader& in, auto layout) {
  // The inner reader ends after SIZE bytes, so fields that the record lacks cannot eat into what
  // follows it. The outer one moves on by exactly SIZE, however much `layout` takes.
  s_SCO_ChunkReader first(in.data + in.position, std::min(SIZE, in.Left()));
  in.Skip(SIZE);
  if (!in.failed) layout(first);
}

// ---- head ----

// Entities stand in the world: the file may not hold their parents.
void WritePlacement(const s_NOD* nod, s_ByteWriter& out) {
  // A node without a transform of its own gets the default one, which keeps the size of the head
  // the same. For an entity that hangs on something, the world matrix is taken apart into
  // position, rotation and scale instead.
  s_POS_Transform place = ED_NOD_HasTransform(nod) ? *nod->pos->transform : s_POS_Transform();
  if (nod->flags & NF_ENTITY && nod->pos && nod->pos->parent) {
    auto& [p, r, s] = place;
    GAM_MAT_Decompose(ED_NOD_WorldMatrix(nod), &r.x, &r.y, &r.z, &s.x, &s.y, &s.z, &p.x, &p.y, &p.z);
  }
  LayoutTransform(out, place);
}

void ED_SCE_WriteRecordHead(const s_NOD* nod, s_ByteWriter& out) {
  out.U32(HEAD_MARK);
  out.U32(static_cast<u32>(strlen(nod->dev_name) + 1));
  out.TextZ(nod->dev_name);
  ED_SCE_WriteText<u32>(out, nod->text);
  // The file does not say whether a placement follows. The reader decides by its own node's `pos`,
  // so both nodes must agree on having one.
  if (nod->pos) WritePlacement(nod, out);
  out.F32(nod->clip2);
}

// The older form has neither mark nor script.
void ED_SCE_ReadRecordHead(s_NOD* nod, s_ByteReader& in) {
  const u32 first = in.U32();
  std::string name;
  // The name "box" is stored as the mark, 4 and four bytes; in the older form the 4 comes first
  // and is already in `first`.
  in.Text(name, first == HEAD_MARK ? in.U32() : first);
  if (first == HEAD_MARK) nod->text = ED_SCE_ReadPath(in, in.U32());
  s_POS_Transform place;
  if (nod->pos) LayoutTransform(in, place);
  nod->clip2 = in.F32();
  // A name must leave room for its closing zero. All checks come before the name and the placement
  // are applied; after a failure ReadEntity deletes the entity, with whatever was already set.
  if (name.size() >= sizeof nod->dev_name || !IsPossible(place) || !IsFinite(nod->clip2)) in.failed = true;
  if (in.failed) return;
  NOD_SetName(nod, name.c_str());
  ED_NOD_SetTransform(nod, place);
}

// ---- bodies that read as they are written ----

struct s_Nothing {
  static void Layout(auto&, const s_NOD*) {}
};
// The second word comes first in the record; the order of these calls is the file's format.
struct s_Sector {
  static void Layout(auto& io, const s_NOD* nod) {
    io.Value(Data<s_BES_Sector>(nod).file_words[1]);
    io.Value(Data<s_BES_Sector>(nod).file_words[0]);
  }
};
struct s_Occluder {
  static void Layout(auto& io, const s_NOD* nod) { io.Value(Data<s_BES_Occluder>(nod).value); }
};
struct s_Item {
  static void Layout(auto& io, const s_NOD* nod) { io.Value(Data<u32>(nod)); }
};
// The record has 48 bytes: 35 from the scene layout and 13 that are skipped.
struct s_Fauna {
  static void Layout(auto& io, const s_NOD* nod) {
    LayoutFirst<35>(io, [&](auto& first) { LayoutFauna(first, Data<s_GAM_FaunaNod>(nod)); });
    Gap<13>(io);
  }
};
struct s_MpHelper {
  static void Layout(auto& io, const s_NOD* nod) {
    io.Value(Data<s_GAM_MpHelperNod>(nod).group);
    io.Value(Data<s_GAM_MpHelperNod>(nod).key);
    Gap<4>(io);
  }
};
struct s_Camera {
  static void Layout(auto& io, const s_NOD* nod) {
    io.Value(Data<s_GAM_CameraNod>(nod).character);
    io.Value(Data<s_GAM_CameraNod>(nod).value);
  }
};

// ---- the others ----

void WriteModel(const s_NOD* nod, t_Out& file) {
  file.out.U32(nod->flags);
  ED_SpecialObj_ExportData(nod, file.out);
  if (nod->flags & NF_VARIANT) file.out.U32(nod->item_type);
}

// Records of version 1 end with the head.
void ReadModel(s_NOD* nod, u32 version, t_In& file) {
  if (version < 2) return;
  // Bits in OWN_FLAGS keep the node's value, all others take the file's. A bit of OWN_FLAGS that
  // is set only in the file is ignored, one that is set only in the node survives.
  nod->flags = (nod->flags & OWN_FLAGS) | (file.in.U32() & ~OWN_FLAGS);
  if (!ED_SpecialObj_ImportData(nod, file.in)) file.in.failed = true;
  // WriteModel stores this word depending on the flags it wrote, so the test must come after they
  // are taken over.
  if (nod->flags & NF_VARIANT) file.in.Value(nod->item_type);
}

// Destruction stages that do not show have only their template.
void WriteObject(const s_NOD* nod, t_Out& file) {
  if (const I3D_obj* obj = nod->obj ? nod->obj : nod->obj_tpl) {
    file.out.F32(obj->lgt_b);
    file.out.F32(obj->lgt_a);
  }
}

// The two numbers are read whenever WriteObject wrote them, also for a node that has only its
// template and cannot use them; otherwise the next record would start in the wrong place.
void ReadObject(s_NOD* nod, u32 version, t_In& file) {
  if (version < 2 || (!nod->obj && !nod->obj_tpl)) return;
  const float ambient = file.in.F32(), directional = file.in.F32();
  if (nod->obj) {
    // Negative values become 0, and so does NaN, because std::max returns its first argument
    // unless that is less than the second. Swapping the arguments would let NaN through.
    nod->obj->lgt_b = std::max(0.0f, ambient);
    nod->obj->lgt_a = std::max(0.0f, directional);
  }
}

// One list of fields for writing and reading, so the two cannot drift apart. Changing it changes
// the format.
void LayoutWholeLight(auto& io, s_lig_light& light) {
  io.Value(light.colour);
  io.Value(light.radius);
  io.Value(light.cos_phi);
  io.Value(light.cos_theta);
  io.Value(light.const_f);
  io.Value(light.linear_f);
  io.Value(light.flags);
  Gap<4>(io);
  io.Value(light.position);
  io.Value(light.direction);
  Gap<4>(io);
}

void WriteLight(const s_NOD* nod, t_Out& file) {
  LayoutWholeLight(file.out, Data<s_lig_light>(nod));
  // This second placement is there only for lights without LF_OWN_POSITION. ReadLight tests the
  // flag that it has just read, and skips as many bytes.
  if (!(Data<s_lig_light>(nod).flags & LF_OWN_POSITION)) WritePlacement(nod, file.out);
}

void ReadLight(s_NOD* nod, u32, t_In& file) {
  s_lig_light& light = Data<s_lig_light>(nod);
  LayoutWholeLight(file.in, light);
  if (!(light.flags & LF_OWN_POSITION)) file.in.Skip(sizeof(s_POS_Transform));  // the node's, which the head has set
  // Set after the layout, which overwrites all flags with those from the file.
  light.flags |= LF_CHANGED;
  BES_NOD_LIG_Fill_nod_cface(nod);
}

void LayoutWholeEvent(auto& io, s_BES_Event& event) {
  io.Value(event.file_words[0]);
  io.Value(event.type);
  io.Value(event.sound);
  io.Value(event.teff);
  io.Value(event.param);
  io.Value(event.file_words[1]);
  io.Value(event.impulse);
  io.Value(event.least_pause);
  io.Value(event.more_pause);
  Gap<24>(io);
  io.Value(event.point);
}

void WriteEvent(const s_NOD* nod, t_Out& file) {
  LayoutWholeEvent(file.out, Data<s_BES_Event>(nod));
  ED_SCE_WriteText<u32>(file.out, Data<s_BES_Event>(nod).path);
}

void ReadEvent(s_NOD* nod, u32 version, t_In& file) {
  s_BES_Event& event = Data<s_BES_Event>(nod);
  LayoutWholeEvent(file.in, event);
  // Version 1 has no path, and the event keeps the one it has.
  if (version >= 2) event.path = ED_SCE_ReadPath(file.in, file.in.U32());
  if (!IsFinite(event.least_pause) || !IsFinite(event.more_pause)) file.in.failed = true;
}

// Links are stored as places in `file.waypoints`, and those that lead out of the export are left
// out. With waypoints 7, 12, 9 in the file, links to 12 and 30 become a count of 1 and the place
// 1.
void WriteWaypoint(const s_NOD* nod, t_Out& file) {
  const c_COM_WP& waypoint = *COM_WP_Get(static_cast<u32>(nod->value));
  file.out.U32(waypoint.flags);
  if (waypoint.flags & WPF_CIRCLE) file.out.F32(waypoint.radius);
  std::vector<u16> places;
  for (u32 i = 0; i < waypoint.nlinks; i++)
    if (const auto at = std::ranges::find(file.waypoints, waypoint.link[i]); at != file.waypoints.end())
      places.push_back(static_cast<u16>(at - file.waypoints.begin()));
  file.out.U16(static_cast<u16>(places.size()));
  for (const u16 place : places) file.out.U16(place);
}

// Only collects the places; LinkWaypoints turns them into numbers when all waypoints exist. A
// count above WP_MAX_LINKS fails before any place is read.
void ReadWaypoint(s_NOD* nod, u32, t_In& file) {
  c_COM_WP& waypoint = *COM_WP_Get(static_cast<u32>(nod->value));
  file.in.Value(waypoint.flags);
  if (waypoint.flags & WPF_CIRCLE) file.in.Value(waypoint.radius);
  const u32 links = file.in.U16();
  if (links > WP_MAX_LINKS || !IsFinite(waypoint.radius)) file.in.failed = true;
  for (u32 i = 0; i < links && !file.in.failed; i++) file.waypoint_links[nod->entity].push_back(file.in.U16());
}

void WritePortal(const s_NOD* nod, t_Out& file) {
  LayoutFirst<23>(file.out, [&](auto& first) { LayoutPortal(first, Data<s_BES_Portal>(nod)); });
}

// Reads field by field, unlike the writer, because version 1 lacks `dist4` in the middle. The
// order has to match the first 23 bytes of LayoutPortal.
void ReadPortal(s_NOD* nod, u32 version, t_In& file) {
  s_BES_Portal& portal = Data<s_BES_Portal>(nod);
  s_ByteReader& in = file.in;
  in.Value(portal.closing);
  in.Value(portal.items_closing);
  in.Value(portal.start_fading);
  if (version >= 2) in.Value(portal.dist4);
  LayoutColour(in, portal);
  in.Value(portal.flags);
  COM_SPO_UpdatePortalProperties(&portal);
}

void WriteHelper(const s_NOD* nod, t_Out& file) {
  LayoutFirst<20>(file.out, [&](auto& first) { LayoutHelper(first, Data<s_BES_ScrHelper>(nod)); });
  ED_SCE_WriteText<u16>(file.out, Data<s_BES_ScrHelper>(nod).script);
}

// Version 1 holds the radius alone, version 2 adds the script, and version 3 has the first 20
// bytes of the scene layout in place of the radius.
void ReadHelper(s_NOD* nod, u32 version, t_In& file) {
  s_BES_ScrHelper& helper = Data<s_BES_ScrHelper>(nod);
  if (version >= 3)
    LayoutFirst<20>(file.in, [&](auto& first) { LayoutHelper(first, helper); });
  else
    file.in.Value(helper.radius);
  if (version >= 2) helper.script = ED_SCE_ReadPath(file.in, file.in.U16());
}

void LayoutLod(auto& io, s_BES_LodNod& lod) {
  for (float& distance : lod.dist) io.Value(distance);
  io.Value(lod.sw);
  io.Value(lod.file_word);
}

void WriteLod(const s_NOD* nod, t_Out& file) {
  file.out.U32(static_cast<u32>(Data<s_BES_LodNod>(nod).dist.size()));
  LayoutLod(file.out, Data<s_BES_LodNod>(nod));
}

// The count must equal that of the node, which the model gives. LayoutLod runs over the node's own
// distances, so with another count all later fields would be read from the wrong bytes.
void ReadLod(s_NOD* nod, u32, t_In& file) {
  if (file.in.U32() != Data<s_BES_LodNod>(nod).dist.size()) file.in.failed = true;
  LayoutLod(file.in, Data<s_BES_LodNod>(nod));
}

void WritePlayer(const s_NOD* nod, t_Out& file) {
  const s_GAM_PlayerNod& player = Data<s_GAM_PlayerNod>(nod);
  file.out.U32(player.value);
  file.out.Text(player.script, sizeof player.script);
}

void ReadPlayer(s_NOD* nod, u32, t_In& file) {
  s_GAM_PlayerNod& player = Data<s_GAM_PlayerNod>(nod);
  file.in.Value(player.value);
  const std::string script = ED_SCE_ReadPath(file.in, sizeof player.script);
  // The field has a fixed size, and a text that fills it completely would have no room for its
  // closing zero.
  if (script.size() >= sizeof player.script) file.in.failed = true;
  FMT_8(player.script, sizeof player.script, "%s", script);
}

// Stores the group's name, as its id means something only in this scene. A point without a known
// group gets an empty name, which ReadRespawnPoint turns into NO_GROUP.
void WriteRespawnPoint(const s_NOD* nod, t_Out& file) {
  const auto group = std::ranges::find(ED_respawn_groups, static_cast<i32>(nod->value), &s_ED_RespawnGroup::id);
  ED_SCE_WriteText<u16>(file.out, group == ED_respawn_groups.end() ? "" : group->name);
}

// The point joins the group of that name, which is made when the scene has none, unless that is full.
void ReadRespawnPoint(s_NOD* nod, u32 version, t_In& file) {
  constexpr u32 NO_GROUP = ~0u;
  nod->value = NO_GROUP;
  // Version 1 has a single number here instead of a name. It is passed over, and the point stays
  // without a group.
  if (version < 2) return file.in.Skip(sizeof(u32));
  const std::string name = TXT_AsUtf8(ED_SCE_ReadText<u16>(file.in));
  if (name.empty() || file.in.failed) return;
  const s_ED_RespawnGroup usual;
  ED_respawn_groups.Add(name.c_str(), usual.colour, usual.limit);
  const i32 group = ED_respawn_groups.Find(name.c_str())->id;
  nod->value = static_cast<u32>(group);
  if (!ED_RESPGRP_ShowCount(group, nullptr)) nod->value = NO_GROUP;
}

// Stores the vertex's place in its polygon's ring: entity 16 in the ring 14, 15, 16, 17 gives 2.
// If it is not in the ring, the ring's size is stored, which ED_SCE_LinkAiaVertices ignores.
void WriteVertex(const s_NOD* nod, t_Out& file) {
  const s_NOD* polygon = nod->parent;
  const std::vector<u32> ring =
      polygon->kind == UDK_AIA_POLY && polygon->data ? Data<s_AIA_PolyData>(polygon).vertices : std::vector<u32>();
  file.out.U32(static_cast<u32>(std::ranges::find(ring, nod->entity) - ring.begin()));
}

// The polygon becomes the parent only after this record is read, so the place waits in the map.
void ReadVertex(s_NOD* nod, u32, t_In& file) { file.vertex_places[nod->entity] = file.in.U32(); }

void WritePolygon(const s_NOD* nod, t_Out& file) {
  const s_AIA_PolyData polygon = nod->data ? Data<s_AIA_PolyData>(nod) : s_AIA_PolyData();
  file.out.U32(polygon.kind);
  file.out.U32(static_cast<u32>(polygon.vertices.size()));
  file.out.U32(polygon.flags);
  for (const u32 vertex : polygon.vertices) file.out.U32(vertex);
}

// The stored numbers are another scene's: each vertex that comes along fills its place later.
void ReadPolygon(s_NOD* nod, u32 version, t_In& file) {
  if (!nod->data) nod->data = new s_AIA_PolyData;
  s_AIA_PolyData& polygon = Data<s_AIA_PolyData>(nod);
  file.in.Value(polygon.kind);
  // Only the number of vertices is used. The ring starts with zeros, and a vertex that does not
  // come along leaves its 0 there. The stored indices are skipped after the flags, where they
  // stand in the file.
  polygon.vertices.assign(file.in.Count(sizeof(u32)), 0);
  if (version >= 2) file.in.Value(polygon.flags);
  file.in.Skip(polygon.vertices.size() * sizeof(u32));
}

// Whoever changes what `write` puts out must raise `version` and keep `read` able to handle the
// lower ones. `needs_data` keeps both functions from being called for a node without `data`.
struct s_Record {
  u32 kind;
  u16 version;  // the one that is written; all before it are read too
  bool needs_data;
  void (*write)(const s_NOD*, t_Out&);
  void (*read)(s_NOD*, u32 version, t_In&);
};

// Makes a record of version 1 whose one Layout serves both directions. It cannot tell versions
// apart, so a body that changes needs its own pair of functions. Only s_Nothing gets by without
// the node's data.
template <class BODY>
constexpr s_Record Plain(u32 kind) {
  return {kind, 1, !std::is_same_v<BODY, s_Nothing>, [](const s_NOD* nod, t_Out& file) { BODY::Layout(file.out, nod); },
          [](s_NOD* nod, u32, t_In& file) { BODY::Layout(file.in, nod); }};
}

// A kind that is neither here nor in the list of HasRecord makes writing and reading fail. Kinds
// that keep everything in the node itself, such as the respawn point with its `value`, do not need
// data.
const s_Record RECORDS[] = {
    {NK_MODEL, 2, false, WriteModel, ReadModel},
    {NK_OBJECT, 2, false, WriteObject, ReadObject},
    Plain<s_Nothing>(NK_DUMMY),
    {NK_LIGHT, 1, true, WriteLight, ReadLight},
    {NK_EVENT, 2, true, WriteEvent, ReadEvent},
    {NK_WAYPOINT, 1, true, WriteWaypoint, ReadWaypoint},
    Plain<s_Sector>(NK_SECTOR),
    {NK_PORTAL, 2, true, WritePortal, ReadPortal},
    Plain<s_Occluder>(NK_OCCLUDER),
    {NK_SCRIPT_HELPER, 3, true, WriteHelper, ReadHelper},
    {NK_LOD, 1, true, WriteLod, ReadLod},
    Plain<s_Item>(NK_ITEM),
    {UDK_PLAYER, 1, true, WritePlayer, ReadPlayer},
    Plain<s_Fauna>(UDK_FAUNA),
    Plain<s_MpHelper>(UDK_MP_HELPER),
    {UDK_RESPAWN_POINT, 2, false, WriteRespawnPoint, ReadRespawnPoint},
    Plain<s_Camera>(UDK_SPECTATOR_CAMERA),
    Plain<s_Nothing>(UDK_NORTHSTAR),
    {UDK_AIA_VERTEX, 1, false, WriteVertex, ReadVertex},
    {UDK_AIA_POLY, 2, false, WritePolygon, ReadPolygon},
};

// Nodes of these kinds take no bytes in the file, but their children are still visited, in both
// directions. Adding or removing a kind shifts all records behind such a node in existing files.
bool HasRecord(const s_NOD* nod) {
  constexpr u32 WITHOUT[] = {NK_COLLISION, 4, NK_WALK_COLLISION, NK_MISSILE_COLLISION, NK_CONSTRAINT, UDK_MISSING_PART};
  return !std::ranges::count(WITHOUT, nod->kind);
}

const s_Record* RecordOf(const s_NOD* nod) {
  const s_Record* record = std::ranges::find(RECORDS, nod->kind, &s_Record::kind);
  return record != std::end(RECORDS) && (nod->data || !record->needs_data) ? record : nullptr;
}

}  // namespace

// Records hold neither the kind nor the number of children. The reader walks the tree of the
// freshly inserted model in the same order, so the model must have the same nodes as at the
// export. Children that are entities are passed over, as each has its own entry if it is exported.
bool ED_SCE_WriteNode(const s_NOD* nod, s_ED_SCE_Export* file) {
  if (HasRecord(nod)) {
    const s_Record* record = RecordOf(nod);
    if (!record) return false;
    file->out.U16(record->version);
    ED_SCE_WriteRecordHead(nod, file->out);
    record->write(nod, *file);
  }
  return std::ranges::all_of(
      nod->children, [&](const s_NOD* child) { return child->flags & NF_ENTITY || ED_SCE_WriteNode(child, file); });
}

bool ED_SCE_ReadNode(s_NOD* nod, s_ED_SCE_Import* file) {
  if (HasRecord(nod)) {
    const s_Record* record = RecordOf(nod);
    const u32 version = file->in.U16();
    // Version 0 and versions above the one that is written here are refused, as their length is
    // unknown.
    if (!record || version < 1 || version > record->version) return false;
    ED_SCE_ReadRecordHead(nod, file->in);
    if (!file->in.failed) record->read(nod, version, *file);
    if (file->in.failed) return false;
  }
  // Needs no test for child entities: ReadEntity calls this before it hangs anything from the file
  // on the new entity. The first child that fails ends the walk.
  return std::ranges::all_of(nod->children, [&](s_NOD* child) { return ED_SCE_ReadNode(child, file); });
}
