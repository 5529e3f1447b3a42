// Writes the entity table and the node records of a scene file.
#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/safe_file.h"
#include "engine/render/lighting.h"
#include "engine/render/sectors.h"
#include "engine/scene/waypoints.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/node_chunks.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/special_objects.h"

// ---- one chunk at a time ----

static std::vector<u8> chunk;

// A chunk starts with its tag and a second word that merely holds four bytes until
// ED_SCN2_Save_EndB knows the length. Bytes left over from a chunk that was never ended are
// reported and dropped, so two chunks can't be open at once.
void ED_SCN2_Save_BeginB(u32 tag) {
  if (!chunk.empty()) COM_message("ED_SCN2_Save_BeginB error");
  chunk.clear();
  ED_SCN2_Save_AddB(tag);
  ED_SCN2_Save_AddB(tag);  // place of the length
}

void ED_SCN2_Save_AddB(const void* data, u32 size) {
  const auto* bytes = static_cast<const u8*>(data);
  chunk.insert(chunk.end(), bytes, bytes + size);
}

// The stored length counts the tag and the length word too: a chunk with one u32 in it says 12.
// ED_SCN2_Save_BeginB must have run before, because the length is copied over bytes 4 to 7 of the
// buffer. Emptying the buffer afterwards lets the next chunk begin without the error message.
void ED_SCN2_Save_EndB(FILE* file) {
  const u32 length = static_cast<u32>(chunk.size());
  memcpy(chunk.data() + sizeof(u32), &length, sizeof length);
  fwrite_safe(chunk.data(), length, file);
  chunk.clear();
}

namespace {

// Lets the Layout templates write into the open chunk. A vector is taken apart into x, y and z
// because ED_SCN2_Save_AddB accepts numbers and enums alone; other types stop the build there.
struct s_ChunkIO {  // for layouts
  void Block(const void* data, u32 size) { ED_SCN2_Save_AddB(data, size); }
  template <class T>
  void Value(const T& v) {
    if constexpr (std::is_same_v<T, c_Vector3>) {
      Value(v.x);
      Value(v.y);
      Value(v.z);
    } else {
      ED_SCN2_Save_AddB(v);
    }
  }
} io;

// The cast is unchecked, so the caller has to know the node's kind. For the rows below, Wanted has
// compared the kind and, unless the value is in place, found the pointer set.
template <class T>
const T* Data(const s_NOD* nod) {
  return static_cast<const T*>(nod->data);
}

void AddSectors(const std::vector<c_SPO_Sector*>& sectors) {
  ED_SCN2_Save_AddB(static_cast<u32>(sectors.size()));
  for (c_SPO_Sector* sector : sectors) {
    // A sector without a node is still written, as entity 0 and id 0, so that the number of pairs
    // agrees with the count in front of them.
    const s_NOD* nod = COM_SPO_GetSPOSectorNOD(sector);
    ED_SCN2_Save_AddB(nod ? ED_GetEntityIndexOfNod(nod) : 0);
    ED_SCN2_Save_AddB(nod ? nod->id : u64{0});
  }
}

// ---- one function for each kind of chunk ----

void AddPlacement(s_NOD* nod) {
  // Needs a node whose pos has a transform; AddNode tests this first. The world scale is taken
  // from the real place, even if the transform below is replaced.
  c_POS& pos = *nod->pos;
  c_Vector3 scale;
  pos.GetWorldScale(&scale);
  ED_SCN2_Save_AddB(pos.flags & POS_FLAG_FROZEN);
  ED_SCN2_Save_AddB(std::max({scale.x, scale.y, scale.z}));
  io.Value(scale);
  // The whole scene would count as damaged when it is opened again with such a place in it.
  const bool possible = IsPossible(*pos.transform);
  if (!possible) COM_message("'%s' is too far or too large; it is saved at its parent's place", nod->dev_name);
  // A place that fails the test is replaced in the file by a default transform, while the node in
  // memory keeps its own.
  s_POS_Transform place = possible ? *pos.transform : s_POS_Transform();
  LayoutTransform(io, place);
}

void AddObject(s_NOD* nod) {
  const I3D_obj& obj = *nod->obj;
  const bool levels = obj.kind == I3D_OBJ_GROUPED && obj.lod;
  // The count is a single byte, so it stops at 255: of 300 levels, the first 255 distances are
  // written and the rest are left out.
  const u8 count = levels ? static_cast<u8>(std::min(obj.lod->count, 255u)) : 0;
  ED_SCN2_Save_AddB(count);
  for (u32 i = 0; i < count; i++) ED_SCN2_Save_AddB(obj.lod->dist2[i]);
  // The mark and the switch value follow whenever there is a level record, even one with a count
  // of 0. Without a record the density count comes directly after the distance count.
  if (levels) {
    ED_SCN2_Save_AddB(static_cast<u8>(SCO_LOD_FOLLOWS));
    ED_SCN2_Save_AddB(obj.lod->sw);
  }
  // If all densities are exactly 1, a count of 0 stands for them and no values follow; a single
  // different one makes all SCO_DENSITY_WORDS values go into the file.
  const bool usual = std::ranges::all_of(obj.density, [](float density) { return density == 1; });
  ED_SCN2_Save_AddB(usual ? u8{0} : SCO_DENSITY_WORDS);
  for (u32 i = 0; !usual && i < SCO_DENSITY_WORDS; i++) ED_SCN2_Save_AddB(obj.density[i]);
  ED_SCN2_Save_AddB(obj.flags);
  // Negative numbers become 0 for these two, whereas the two light values after them are written
  // as they are.
  ED_SCN2_Save_AddB(std::max(obj.lgt_a, 0.0f));
  ED_SCN2_Save_AddB(std::max(obj.lgt_b, 0.0f));
  ED_SCN2_Save_AddB(obj.lgt_c);
  ED_SCN2_Save_AddB(obj.lgt_d);
}

void AddObjectSectors(s_NOD* nod) {
  std::vector<c_SPO_Sector*> sectors;
  // The linked list is collected first because AddSectors puts the count in front. An object in no
  // sector gets a chunk with count 0.
  for (const s_I3D_obj_seclink* link = nod->obj->sectors; link; link = link->next) sectors.push_back(link->sector);
  AddSectors(sectors);
}

void AddSector(s_NOD* nod) {
  for (const u32 word : Data<s_BES_Sector>(nod)->file_words) ED_SCN2_Save_AddB(word);
}

void AddSectorData(s_NOD* nod) {
  const auto* sector = Data<s_BES_Sector>(nod);
  // A sector without user data is written with default values, so its chunk has the same form
  // either way.
  const s_GAM_SectorUserData* user = SPO_GetSectorUserData(sector->spo);
  LayoutSector(io, user ? *user : s_GAM_SectorUserData(), *sector);
}

void AddLod(s_NOD* nod) {
  const auto* lod = Data<s_BES_LodNod>(nod);
  ED_SCN2_Save_AddB(static_cast<u32>(lod->dist.size()));
  for (float dist : lod->dist) ED_SCN2_Save_AddB(dist);
  ED_SCN2_Save_AddB(lod->sw);
}

void AddLight(s_NOD* nod) {
  // Works on a copy, so that clearing LF_CHANGED for the file doesn't clear it in the light that
  // is in use.
  s_lig_light light = *Data<s_lig_light>(nod);
  ED_SCN2_Save_AddB(COM_REN_GetLightIndex(&light));
  light.flags &= ~LF_CHANGED;
  LayoutLight(io, light);
}

void AddLightSectors(s_NOD* nod) {
  const auto* light = Data<s_lig_light>(nod);
  // Without a driver the mode is 0 and the chunk ends after it. A list of sectors follows for mode
  // 1 alone, which also means that a driver exists further down.
  const u32 mode = I3D_driver ? I3D_driver->LightSectorMode(light) : 0;
  ED_SCN2_Save_AddB(mode);
  if (mode != 1) return;
  // The first call gets no buffer and gives the number of sectors, which sizes the vector; the
  // second call fills it.
  std::vector<c_SPO_Sector*> sectors(I3D_driver->LightSectors(light, nullptr, 0));
  I3D_driver->LightSectors(light, sectors.data(), static_cast<u32>(sectors.size()));
  AddSectors(sectors);
}

void AddWaypoint(s_NOD* nod) {
  // The node holds the waypoint's number, not a pointer. If no waypoint has that number, the
  // number is still saved, together with the values of a default waypoint.
  const c_COM_WP* wp = COM_WP_Get(static_cast<u32>(nod->value));
  const c_COM_WP none;
  if (!wp) wp = &none;
  s_SCO_Waypoint way{
      static_cast<u16>(nod->value), wp->flags & ~u32{WPF_READ}, wp->radius, {wp->link, wp->link + wp->nlinks}};
  LayoutWaypoint(io, way);
}

void AddPlayerScript(s_NOD* nod) {
  const char* script = Data<s_GAM_PlayerNod>(nod)->script;
  // The search for the end stops at the size of the array, so a script that fills it without a
  // terminator is written whole. The terminator itself isn't stored; the length in front replaces
  // it.
  const u32 length = static_cast<u32>(strnlen(script, sizeof(s_GAM_PlayerNod::script)));
  ED_SCN2_Save_AddB(length);
  ED_SCN2_Save_AddB(script, length);
}

void AddValue(s_NOD* nod) { ED_SCN2_Save_AddB(static_cast<u32>(nod->value)); }

// Both ENTITIES and VARIANTS ask for NF_ENTITY; VARIANTS asks for NF_VARIANT as well.
enum e_For : u8 { EVERY_NODE, ENTITIES, VARIANTS };

// Ties a node kind to one chunk and the function that fills it. A kind may have several rows, and
// then yields several chunks: NK_LIGHT gives CH_LIGHT and then CH_LIGHT_SECTORS. The function may
// only add bytes, since WriteRow has already opened the chunk.
struct s_Row {
  u32 kind;
  u32 tag;
  e_For whom;
  void (*add)(s_NOD*);
  bool in_place = false;  // the data is a value and may be 0
};
const s_Row ROWS[] = {
    // in the order of the file
    {NK_OBJECT, CH_OBJECT, EVERY_NODE, AddObject},
    {NK_OBJECT, CH_OBJECT_SECTORS, EVERY_NODE, AddObjectSectors},
    {NK_SECTOR, CH_SECTOR, EVERY_NODE, AddSector},
    {NK_SECTOR, CH_SECTOR_DATA, EVERY_NODE, AddSectorData},
    {NK_PORTAL, CH_PORTAL, EVERY_NODE, [](s_NOD* nod) { LayoutPortal(io, *Data<s_BES_Portal>(nod)); }},
    {NK_OCCLUDER, CH_OCCLUDER, EVERY_NODE, [](s_NOD* nod) { io.Value(Data<s_BES_Occluder>(nod)->value); }},
    {NK_LOD, CH_LOD, EVERY_NODE, AddLod},
    {NK_MODEL, CH_VARIANT, VARIANTS, [](s_NOD* nod) { io.Value(nod->item_type); }, true},
    {NK_LIGHT, CH_LIGHT, ENTITIES, AddLight},
    {NK_LIGHT, CH_LIGHT_SECTORS, ENTITIES, AddLightSectors},
    {NK_EVENT, CH_EVENT, ENTITIES, [](s_NOD* nod) { LayoutEvent(io, *Data<s_BES_Event>(nod)); }},
    {NK_WAYPOINT, CH_WAYPOINT, ENTITIES, AddWaypoint, true},
    {NK_SCRIPT_HELPER, CH_SCRIPT_HELPER, ENTITIES, [](s_NOD* nod) { LayoutHelper(io, *Data<s_BES_ScrHelper>(nod)); }},
    {NK_BACKGROUND, CH_BACKGROUND, ENTITIES, [](s_NOD*) { io.Value(COM_REN_GetBackgroudFogColor()); }, true},
    {NK_ITEM, CH_ITEM, ENTITIES, [](s_NOD* nod) { io.Value(*Data<u32>(nod)); }},
    {UDK_PLAYER, CH_PLAYER, ENTITIES, [](s_NOD* nod) { io.Value(Data<s_GAM_PlayerNod>(nod)->value); }},
    {UDK_PLAYER, CH_PLAYER_SCRIPT, ENTITIES, AddPlayerScript},
    {UDK_FAUNA, CH_FAUNA, ENTITIES, [](s_NOD* nod) { LayoutFauna(io, *Data<s_GAM_FaunaNod>(nod)); }},
    {UDK_MP_HELPER, CH_MP_HELPER, ENTITIES, [](s_NOD* nod) { LayoutMpHelper(io, *Data<s_GAM_MpHelperNod>(nod)); }},
    {UDK_RESPAWN_POINT, CH_RESPAWN_POINT, ENTITIES, AddValue, true},
    {UDK_SPECTATOR_CAMERA, CH_CAMERA, ENTITIES, [](s_NOD* nod) { LayoutCamera(io, *Data<s_GAM_CameraNod>(nod)); }},
    {UDK_AIA_VERTEX, CH_AIA_VERTEX, ENTITIES, AddValue, true},
    {UDK_AIA_POLY, CH_AIA_POLY, ENTITIES, [](s_NOD* nod) { LayoutPoly(io, *Data<s_AIA_PolyData>(nod)); }},
};

bool Wanted(const s_Row& row, const s_NOD* nod) {
  if (row.kind != nod->kind) return false;
  if (row.whom != EVERY_NODE && !(nod->flags & NF_ENTITY)) return false;
  if (row.whom == VARIANTS && !(nod->flags & NF_VARIANT)) return false;
  // Objects keep their contents in obj, so data isn't asked there. For in-place rows zero is a
  // real value: a respawn point with value 0 gets its chunk, while an event with null data gets
  // none.
  return nod->kind == NK_OBJECT ? nod->obj != nullptr : row.in_place || nod->data;
}

// Both the entity table and the tree leave out these nodes. The two must use the same test, or the
// table would list an entity that has no node record, or the reverse.
bool IsVisitor(s_NOD* nod) { return std::ranges::count(ED_ent_list.visitors, nod) || ED_scene_watcher->IsBegun(nod); }

struct s_Children {
  std::vector<s_NOD*> plain, entities;
};

// Picks and sorts the children that go into the file. Head counts and recursion both use this
// result, so they agree. A child left out here takes everything below it along.
s_Children StoredChildren(const s_NOD* nod) {
  s_Children children;
  const bool has_box = GAM_IsPlaceholder(nod);
  for (s_NOD* child : nod->children) {
    if (IsVisitor(child) || (has_box && child->kind == NK_OBJECT)) continue;
    if (child->flags & NF_ENTITY)
      children.entities.push_back(child);
    else if (nod != ED_ent_list.root_nod)  // what hangs there without being an entity is made by the running game
      children.plain.push_back(child);
  }
  return children;
}

void AddHead(const s_NOD* nod, const s_Children& children) {
  // The entity number and NF_ENTITY are refreshed by ED_SCN2_Save_Entities, so in a whole scene
  // the table has to be written before the nodes. A node that is no entity gets number 0.
  const s_SCO_NodeHead head{.kind = nod->kind,
                            .plain = static_cast<u32>(children.plain.size()),
                            .entities = static_cast<u32>(children.entities.size()),
                            .entity = nod->flags & NF_ENTITY ? nod->entity : 0,
                            .flags = nod->flags & ~SCO_RUNTIME_NOD_FLAGS,
                            .clip2 = nod->clip2,
                            .id = nod->id,
                            .name = nod->dev_name,
                            .text = nod->text};
  LayoutNodeHead(io, head);
}

// Writes the part as it was read, except for what hangs below it.
void AddMissingPart(const s_NOD* nod, const s_Children& children, FILE* file) {
  s_ByteWriter out;
  const std::vector<u8>& record = Data<s_GAM_MissingPart>(nod)->record;
  // Twelve bytes are copied, the eight bytes of the two counts are replaced, and the rest follows
  // unchanged: for a record of 100 bytes that is 12 + 8 + 80. The size stays the same, so the
  // lengths inside the record remain true. The record must hold at least 20 bytes for the
  // subtraction below.
  constexpr size_t BEFORE = 3 * sizeof(u32), COUNTS = 2 * sizeof(u32);  // tag, length and kind stand before them
  out.Block(record.data(), BEFORE);
  out.U32(static_cast<u32>(children.plain.size()));
  out.U32(static_cast<u32>(children.entities.size()));
  out.Block(record.data() + BEFORE + COUNTS, record.size() - BEFORE - COUNTS);
  SCO_Write(out, file);
}

void WriteHead(const s_NOD* nod, const s_Children& children, FILE* file) {
  ED_SCN2_Save_BeginB(CH_NODE);
  AddHead(nod, children);
  ED_SCN2_Save_EndB(file);
}

void WriteRow(const s_Row& row, s_NOD* nod, FILE* file) {
  // An unwanted row leaves no trace in the file, not even an empty chunk.
  if (!Wanted(row, nod)) return;
  ED_SCN2_Save_BeginB(row.tag);
  row.add(nod);
  ED_SCN2_Save_EndB(file);
}

void AddNode(s_NOD* nod, const s_Children& children, FILE* file) {
  WriteHead(nod, children, file);
  // A static pos has no transform to write. It is reported, and the node goes into the file
  // without a placement chunk.
  if (nod->pos && !nod->pos->transform) {
    COM_message("ED_SCN2_Save_Nod: ->pos is static!");
  } else if (nod->pos) {
    ED_SCN2_Save_BeginB(CH_PLACEMENT);
    AddPlacement(nod);
    ED_SCN2_Save_EndB(file);
  }
  // Called between two chunks, when the shared buffer is empty.
  if (nod->kind == NK_MODEL && nod->flags & NF_ENTITY) ED_SpecialObj_SaveData(nod, file);
  for (const s_Row& row : ROWS) WriteRow(row, nod, file);
}

// Writes where the node stands below its parent, however far that is.
void WritePlace(const s_NOD* nod, FILE* file) {
  if (!nod->pos || !nod->pos->transform) return;
  ED_SCN2_Save_BeginB(CH_PLACEMENT);
  // Zeros stand in for the words that AddPlacement puts before the transform, so a changed world
  // scale or frozen flag makes no difference to these bytes.
  for (int unread = 0; unread < SCO_UNREAD_PLACE_WORDS; unread++) ED_SCN2_Save_AddB(0);
  LayoutTransform(io, *nod->pos->transform);
  ED_SCN2_Save_EndB(file);
}

// Writes a node and its plain children, either with their sector lists or with everything else.
// Each pass repeats the heads, except for missing parts, which write nothing of their own in the
// sector pass.
void WriteSettings(s_NOD* nod, bool sectors, FILE* file) {
  // Child entities are left out, so the heads count 0 of them and the recursion below doesn't
  // reach them.
  const s_Children children{StoredChildren(nod).plain, {}};
  if (nod->kind == UDK_MISSING_PART) {
    if (!sectors) AddMissingPart(nod, children, file);
  } else {
    const u32 marks = std::exchange(nod->flags, nod->flags & ~NF_INACTIVE_SHAPE);  // follows the selection
    WriteHead(nod, children, file);
    // The flags were changed just for the head; the live node gets them back before anything else
    // looks at it.
    nod->flags = marks;
    if (!sectors) WritePlace(nod, file);
    if (!sectors && nod->kind == NK_MODEL && nod->flags & NF_ENTITY) ED_SpecialObj_SaveData(nod, file);
    const u32 flags = nod->obj ? nod->obj->flags : 0;
    if (nod->obj) nod->obj->flags &= ~I3D_OBJ_MODEL_FLAGS;  // nobody sets these, and some change while it is drawn
    // Takes a row when its being a sector list equals the wish for sector lists: with `sectors`
    // set, CH_LIGHT is skipped and CH_LIGHT_SECTORS is written; without it, the other way round.
    for (const s_Row& row : ROWS)
      if (sectors == (row.tag == CH_OBJECT_SECTORS || row.tag == CH_LIGHT_SECTORS)) WriteRow(row, nod, file);
    // AddObject reads the flags from the live object, so they are masked during the loop and put
    // back here.
    if (nod->obj) nod->obj->flags = flags;
  }
  for (s_NOD* child : children.plain) WriteSettings(child, sectors, file);
}

}  // namespace

void ED_SCN2_Save_Entity(s_NOD* entity, bool sectors, FILE* file) {
  WriteSettings(entity, sectors, file);
  s_ByteWriter end;
  // The end mark is a bare word without a length, unlike the chunks before it.
  end.U32(CH_END);
  SCO_Write(end, file);
}

void ED_SCN2_Save_Nod(s_NOD* nod, FILE* file) {
  const s_Children children = StoredChildren(nod);
  nod->kind == UDK_MISSING_PART ? AddMissingPart(nod, children, file) : AddNode(nod, children, file);
  // Parents come before children and plain children before entities, as in the head's two counts.
  // A head with 2 plain children and 1 entity is thus followed by three subtrees in that order,
  // and no record has to name its parent.
  for (s_NOD* child : children.plain) ED_SCN2_Save_Nod(child, file);
  for (s_NOD* child : children.entities) ED_SCN2_Save_Nod(child, file);
}

// ---- entity table ----

void ED_SCN2_Save_Entities(FILE* file) {
  std::vector<std::string> names;
  std::unordered_map<std::string, u32> known;  // by lower-case name
  s_ByteWriter table;
  u32 entities = 0;
  for (u32 i = 0; i < ED_ent_list.ent.size(); i++) {
    const c_ED_entity* entity = ED_ent_list.Get(i);
    if (!entity || !entity->nod || IsVisitor(entity->nod)) continue;
    // Saving also changes the nodes: they get their index in the list and the entity flag, which
    // AddHead and Wanted read later.
    entity->nod->entity = i;
    entity->nod->flags |= NF_ENTITY;
    i32 name = -1;
    if (!entity->bes.empty()) {
      std::string key = entity->bes;
      COM_TXT_ConvertToSmallCaseString(key.data());
      // Spelling differences in case share one name: "Oak" and then "OAK" both get index 0, and
      // "Oak" is stored. For a known name emplace keeps the old index; for a new one the size
      // before the push is its index.
      const auto [at, is_new] = known.emplace(key, static_cast<u32>(names.size()));
      if (is_new) names.push_back(entity->bes);
      name = static_cast<i32>(at->second);
    }
    // Empty places and visitors are skipped, so the numbers may have gaps and are written out. A
    // name of -1 means that the entity has no model file.
    table.U32(i);
    table.I32(name);
    entities++;
  }
  // The names stand before the table in the file but are complete only after the loop, hence the
  // second buffer.
  s_ByteWriter out;
  out.U32(static_cast<u32>(names.size()));
  for (const std::string& name : names) {
    out.U32(static_cast<u32>(name.size()));
    out.Block(name.data(), name.size());
  }
  out.U32(entities);
  SCO_Write(out, file);
  SCO_Write(table, file);
}
