// Reads the entity table and the node records of a scene file into the entity list and the scene tree.
#include <algorithm>
#include <cstring>

#include "base/numbers.h"
#include "engine/core/calling_off.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/render/lighting.h"
#include "engine/render/sectors.h"
#include "engine/scene/kind_data.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "engine/scene/waypoints.h"
#include "game/core/level_folder.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/chunk_reader.h"
#include "game/scene/file/node_chunks.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/nodes.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/scenes.h"
#include "game/scene/special_objects.h"

// ---- entity table ----

// A scene that was copied into another level's folder names models of its old one.
static std::string Reroot(const std::string& name) {
  if (COM_TXT_strings_same_len(name.c_str(), "g\\", 2)) return name;
  if (!GAM_level_dir.empty() && COM_TXT_strings_same_len(name.c_str(), GAM_level_dir.c_str(), GAM_level_dir.size()))
    return name;
  const size_t first = name.find('\\'), second = first == std::string::npos ? first : name.find('\\', first + 1);
  // With fewer than two backslashes there is no folder pair to swap, so only what follows the last
  // one is left. With none at all, rfind gives npos, the added 1 wraps to 0 and the whole name
  // comes back.
  if (second == std::string::npos) return name.substr(name.rfind('\\') + 1);
  const std::string here = GAM_level_dir + name.substr(second);
  // The new path counts only if a file is there. Otherwise the old name stays, so that LoadModel
  // asks for and reports the name the scene really holds.
  return BF_FileExist(here.c_str()) ? here : name;
}

static bool IsNoFile(const std::string& name) { return COM_TXT_strings_same(name.c_str(), ED_EMPTY_BES); }

// A missing model may be replaced by another. Else a marked box stands for it, so that the rest can be seen. False
// then.
static bool LoadModel(std::string* name) {
  if (IsNoFile(*name)) return true;
  // Asks again for as long as the name leads to no file, since a chosen replacement may be missing
  // too. It ends when ChooseModel returns false.
  for (std::string chosen; !BF_FileExist(name->c_str()) && ED_scene_watcher->ChooseModel(*name, &chosen);) {
    // The path is changed inside the string's buffer while the string keeps its old size. The
    // assignment through c_str() then takes only what stands before the closing zero.
    COM_TXT_ReleativeToDir(chosen.data(), FS_GetCurrent());
    *name = chosen.c_str();
  }
  if (ED_ent_list.FindLoadedBES(name->c_str())) return true;
  // Kept for the message below: a file that exists but can't be loaded is called damaged, any
  // other is called not there.
  const bool exists = BF_FileExist(name->c_str());
  if (exists && ED_ent_list.LoadBES(name->c_str())) return true;
  COM_message("%s: the model %s is %s; a marked box stands for it", GAM_GetLevelPath(), *name,
              exists ? "damaged" : "not there");
  // The entity keeps the name of the model it lacks. FindSubNode later recognises instances of the
  // box and keeps the records of their parts instead of looking for them.
  ED_ent_list.LoadPlaceholder(name->c_str());
  ED_scene_state.incomplete = true;
  return false;
}

std::vector<std::string> ED_SCN2_Load_ModelNames(s_ByteReader& in) {
  // The smallest name is just its length word, so an entry takes at least four bytes; the letters
  // are then counted one byte each.
  std::vector<std::string> names(in.Count(sizeof(u32)));
  for (std::string& name : names) in.Text(name, in.Count(1));
  return names;
}

// Loads the models first, then gives each listed slot its model name. No nodes are made here:
// ED_SCN2_Load_Nod fills the slots later. False means a damaged table, too many missing models or
// a load that was called off; a bad slot number alone only marks the scene incomplete.
bool ED_SCN2_Load_Entities(s_ByteReader& in, u32 version, u32 header_flags) {
  constexpr u32 MOST_MISSING = 200;  // with more it is no level of this game
  std::vector<std::string> names = ED_SCN2_Load_ModelNames(in);
  if (in.failed) {
    COM_message("Scene file is damaged: entity table");
    return false;
  }

  COM_LDR_StartPart(0.13f, static_cast<u32>(names.size()) + 1);
  u32 missing = 0;
  for (std::string& name : names) {
    // The name is changed in the list itself, because the entities below take their model names
    // from it by index. The name that stands for no file must stay as it is, or IsNoFile would no
    // longer know it.
    if (version >= 6 && !(header_flags & SCO_PATHS_ROOTED) && !IsNoFile(name)) name = Reroot(name);
    missing += !LoadModel(&name);
    // The 200th model replaced by a box is still accepted; the 201st ends the load.
    if (missing > MOST_MISSING) {
      COM_message("%s: too many models are not there", GAM_GetLevelPath());
      return false;
    }
    COM_LDR_Update();
    if (COM_IsCalledOff()) return false;
  }

  const u32 entities = in.Count(2 * sizeof(u32));
  for (u32 i = 0; i < entities; i++) {
    // The two declarations run in order, so the slot is read before the name index, as they stand
    // in the file.
    const u32 slot = in.U32(), name = in.U32();
    // Slot 0 can't be used, since an entity number of 0 marks a node that is only part of
    // something else. The pair has been read by now, so passing over it leaves the reader at the
    // next one.
    if (!slot || !ED_ent_list.AllocEntity(slot)) {
      LG(LOG_ERROR, "Scene file: entity index %u is not possible or used twice", slot);
      ED_scene_state.incomplete = true;
    } else if (name < names.size()) {
      // An index beyond the list leaves the name empty, and MakeEntity then builds the node from
      // its kind alone.
      ED_ent_list.ent[slot]->bes = names[name];
    }
  }
  if (in.failed) {
    COM_message("Scene file is damaged: entity table");
    return false;
  }
  return true;
}

// Rooms are made before their models get a place, and objects may stand in those of later entities.
static void PlaceRooms(s_NOD* nod) {
  COM_SPO_UpdateSectorDependances(nod);
  for (s_NOD* child : nod->children) PlaceRooms(child);
}

// Places all portals, also those that hang in no room.
static void PlacePortals(s_NOD* nod) {
  if (nod->kind == NK_PORTAL) COM_SPO_UpdatePortalDependances(static_cast<s_BES_Portal*>(nod->data));
  for (s_NOD* child : nod->children) PlacePortals(child);
}

// Everything stands where the rooms are now, but for parts whose sectors were chosen by hand. An earlier version has
// marked only the top of what they were `chosen` for; what its model has got since is in no sector yet.
static void FindSectors(s_NOD* nod, bool chosen) {
  // Nothing below a background node is put into sectors; ReadSectorRefs drops stored references
  // there as well.
  if (nod->flags & NF_BACKGROUND) return;
  // A choice holds for the parts of one entity only. An entity that hangs below another one starts
  // without it.
  if (nod->flags & NF_ENTITY) chosen = false;
  if (nod->kind == NK_LIGHT) COM_SPO_LinkLights(nod);
  // Remembered before the flag changes below, because the children need the old value. A marked
  // object keeps the sectors that the file gave it. An unmarked one below a chosen node gets the
  // mark if it has sectors, and is linked by its position if it has none.
  const bool is_marked = nod->flags & NF_CHOSEN_SECTORS;
  if (!nod->obj)
    nod->flags &= ~NF_CHOSEN_SECTORS;
  else if (chosen && nod->obj->sectors)
    nod->flags |= NF_CHOSEN_SECTORS;
  else if (!is_marked)
    SPO_LinkObject(nod->obj);
  for (s_NOD* child : nod->children) FindSectors(child, chosen || is_marked);
}

// Runs after the nodes are read. Rooms come first, then portals, then the objects and lights that
// are sorted into them; only after that are slots without a node given up.
void ED_SCN2_DeleteFailedEntities() {
  if (ED_ent_list.root_nod) {
    PlaceRooms(ED_ent_list.root_nod);
    PlacePortals(ED_ent_list.root_nod);
    FindSectors(ED_ent_list.root_nod, false);
  }
  // Starts at 1, as slot 0 stands for no entity.
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    c_ED_entity* entity = ED_ent_list.Get(i);
    if (!entity) continue;
    if (entity->nod) {
      entity->UpdateOwnBounds(false);
      continue;
    }
    COM_message("SCO load failed: deleting entity '%s'", entity->bes);
    // The slot is emptied and not cut out of the list, so the numbers of all other entities stay
    // valid.
    ED_ent_list.ent[i] = nullptr;
    ED_scene_state.incomplete = true;
    ED_scene_state.lost++;
  }
}

// ---- chunks ----

namespace {

struct s_SectorRef {  // sectors may stand behind the objects that name them
  s_NOD* nod = nullptr;
  s_NodRef sector;
};

// The state of one load, handed by reference through all levels of the recursion. An end mark met
// deep in the tree therefore stops the loops of every level above it. `records` is the caller's
// reader and moves on with it, while `in` is replaced for each chunk.
struct s_NodeLoad {
  s_ByteReader& records;
  u32 version = 0;
  bool ended = false;      // the word behind the last record was met
  s_SCO_ChunkReader in{};  // the chunk that is being read
  std::vector<s_SectorRef> sector_refs{};
  bool in_place = false;     // the nodes are in the scene already
  bool from_editor = false;  // its own record, not a file's
  u32 number = 0;            // the entity's, whatever the record says
  bool is_copy = false;      // beside the one that was written
  bool is_foreign = false;   // of a user map
};

// The cast is unchecked: the caller must know that the node's kind goes with T. For chunk readers
// the kind and need columns of CHUNK_ROWS see to that.
template <class T>
T* Data(s_NOD* nod) {
  return static_cast<T*>(nod->data);
}

// Takes 4 + 8 = 12 bytes, the entry size that ReadSectorRefs counts with.
s_NodRef ReadRef(s_ByteReader& in) {
  const u32 entity = in.U32();
  return {entity, in.U64()};
}

// The mark may stand on a node further up, so the whole way to the root is looked at, beginning
// with the node itself.
bool IsBackground(const s_NOD* nod) {
  for (; nod; nod = nod->parent)
    if (nod->flags & NF_BACKGROUND) return true;
  return false;
}

// Sets the place and also creates the data of several kinds. The placement chunk must therefore
// come before those kinds' own chunks: Fits turns down a NEEDS_DATA row while nod->data is null,
// and the chunk would be passed over.
void ReadPlacement(s_NOD* nod, s_NodeLoad& load) {
  s_SCO_ChunkReader& in = load.in;
  in.Skip(SCO_UNREAD_PLACE_WORDS * sizeof(u32));
  // Braces make the three reads run from left to right. Arguments in parentheses would have no
  // fixed order, and position, rotation and scale could change places.
  const s_POS_Transform place{in.Vec3(), in.Vec3(), in.Vec3()};
  // A length that is not a number fails the <= test too, so such a place ends the load just as one
  // beyond 1e6 does. The editor's own records skip this test.
  if (!load.from_editor && !IsPossible(place)) in.failed = true;
  // Nodes made by a plain `new s_NOD` come here without a position. Hang could not tie it to the
  // parent then, so it is done here.
  if (!nod->pos) {
    nod->pos = new c_POS;
    nod->pos->Init(nod->parent ? nod->parent->pos : nullptr, 0);
  }
  if (!in.failed && nod->pos->transform) {
    nod->pos->SetPos(place.position);
    nod->pos->SetRot(place.rotation);
    nod->pos->SetScale(place.scale.x, place.scale.y, place.scale.z);
  }
  // Data that exists is kept, so reading an entity in place creates nothing twice. Lights get
  // theirs in ReadLight, because creating one needs the type from its own chunk.
  if (load.in_place || nod->data || nod->kind == NK_LIGHT || nod->kind == NK_BACKGROUND) return;
  switch (nod->kind) {
    case NK_DUMMY:
      if (!nod->mesh) BES_NOD_DUM_Fill_nod_cface(nod, 1);
      break;
    case NK_EVENT:
      NOD_CreateData(nod, 0);
      BES_NOD_DUM_Fill_nod_cface(nod, 1);
      break;
    case NK_SCRIPT_HELPER:
      NOD_CreateData(nod, 0);
      BES_NOD_DUM_Fill_nod_cface(nod, 0.1f);
      break;
    case NK_ITEM:
      NOD_CreateData(nod, 0);
      BES_NOD_DUM_Fill_nod_cface(nod, 0.3f);
      break;
    default:
      if (nod->kind >= NK_USER) NOD_CreateData(nod, 0);
  }
}

// The counts in the chunk are those of the model when the level was written. Values that the
// present model has no room for are still read, since the fields behind them would shift
// otherwise.
void ReadObject(s_NOD* nod, s_NodeLoad& load) {
  s_SCO_ChunkReader& in = load.in;
  I3D_obj* obj = nod->obj;
  const u32 levels = in.U8();
  for (u32 i = 0; i < levels; i++) {
    const float dist2 = in.F32();
    // A negative distance leaves the one that the model brought along.
    if (obj->lod && i < obj->lod->count && !(dist2 < 0)) obj->lod->dist2[i] = dist2;
  }
  u32 words = in.U8();
  // The marker 0xFF stands where the count of words would be. The bytes FF, a 4-byte value, 03
  // thus mean: take the value as sw, then read three words. Without the marker the first byte is
  // the count itself.
  if (words == SCO_LOD_FOLLOWS) {
    const u32 sw = in.U32();
    if (obj->lod) obj->lod->sw = sw;
    words = in.U8();
  }
  // Only a run of exactly three words holds densities; a run of any other length is read and
  // dropped. isnormal turns down zero, infinities and values that are not a number, and the
  // density then stays.
  for (u32 i = 0; i < words; i++)
    if (const float density = in.F32(); words == SCO_DENSITY_WORDS && std::isnormal(density)) obj->density[i] = density;
  ED_NOD_SetObjectFlags(nod, in.U32());
  obj->lgt_a = std::max(in.F32(), 0.0f);
  // Older levels have no such field; reading it there would take the bytes of lgt_c.
  if (load.version >= 2) obj->lgt_b = std::max(in.F32(), 0.0f);
  obj->lgt_c = in.U32();
  obj->lgt_d = in.U32();
}

// Only notes down the references. LinkSectors resolves them once all nodes exist.
void ReadSectorRefs(s_NOD* nod, s_NodeLoad& load) {
  const bool ignored = IsBackground(nod);
  const u32 n = load.in.Count(12);
  for (u32 i = 0; i < n; i++) {
    const s_NodRef sector = ReadRef(load.in);
    if (!ignored) load.sector_refs.push_back({nod, sector});
  }
}

void ReadLight(s_NOD* nod, s_NodeLoad& load) {
  // Levels before version 4 have no type word and begin with the light's own values.
  const u32 type = load.version >= 4 ? load.in.U32() : 0;
  if (!nod->data) nod->data = BES_CreateLight(nod->pos, type);
  auto* light = Data<s_lig_light>(nod);
  LayoutLight(load.in, *light);
  // These flags are set after LayoutLight, because it overwrites light->flags with the stored
  // ones. A spot light is known by the lowest bit of its type.
  light->flags |= LF_CHANGED;
  if (type & 1) light->flags |= LF_SPOT;
  BES_NOD_LIG_Fill_nod_cface(nod);
}

void ReadLightSectors(s_NOD* nod, s_NodeLoad& load) {
  // Any other word means that no references are used. What is left of the chunk needs no skipping,
  // as SCO_TakeChunk has already moved the file past it.
  if (load.in.U32() != 1) return;
  if (nod->data && I3D_driver) I3D_driver->LightSectorsChanged(Data<s_lig_light>(nod));
  ReadSectorRefs(nod, load);
}

void ReadEvent(s_NOD* nod, s_NodeLoad& load) {
  auto* event = Data<s_BES_Event>(nod);
  LayoutEvent(load.in, *event);
  // The pauses are the two values here that are checked: an infinite one, or one that is not a
  // number, becomes 0.
  if (!IsFinite(event->least_pause)) event->least_pause = 0;
  if (!IsFinite(event->more_pause)) event->more_pause = 0;
}

// Registers the node under its waypoint number, or updates the one it has. A new node has value 0
// and must get its number from WAY_WP_Create. A node that has value 7 is only read again in place,
// and only from a record that also says 7. When the number can't be had, value stays 0, and
// FindFlaw then has the entity removed.
void ReadWaypoint(s_NOD* nod, s_NodeLoad& load) {
  s_SCO_Waypoint way;
  LayoutWaypoint(load.in, way);
  // The original still holds the stored number, so a copy takes a free one. Its links keep leading
  // to the waypoints that the original leads to.
  const u32 id = load.is_copy ? WAY_WP_FindFree() : way.id;
  std::vector<u16>& link = way.links;
  // A waypoint that can't have its number is given up.
  if (nod->value ? nod->value != id || !load.in_place : !WAY_WP_Create(id, nod)) return;
  nod->value = id;
  c_COM_WP* wp = COM_WP_Get(id);
  wp->flags = way.flags | WPF_READ;
  // Starting from none lets a second reading replace the links instead of adding to them.
  wp->nlinks = 0;
  wp->radius = IsFinite(way.radius) ? way.radius : 0.5f;
  // A bad link is overwritten by the last one, and the index stays, because the link moved in is
  // still unchecked. From {3, bad, 5} comes {3, 5}, and the 5 is looked at next.
  for (size_t i = 0; i < link.size();) {
    if (link[i] < WP_MAX) {
      i++;
      continue;
    }
    link[i] = link.back();
    link.pop_back();
    COM_message("way to wrong waypoint removed from %s", nod->dev_name);
  }
  for (u16 to : link) {
    // Links beyond the waypoint's room are dropped without a message.
    if (wp->nlinks == WP_MAX_LINKS) break;
    // The record holds no lengths, so each link starts with the same one.
    wp->len[wp->nlinks] = 10;
    wp->link[wp->nlinks++] = to;
  }
  BES_NOD_DUM_Fill_nod_cface(nod, 0.25f);
}

void ReadPlayerScript(s_NOD* nod, s_NodeLoad& load) {
  std::string name;
  LayoutText(load.in, name);
  auto* player = Data<s_GAM_PlayerNod>(nod);
  // The closing zero needs a byte as well, so a name exactly as long as the buffer is refused. The
  // script that the player had stays then.
  if (name.size() >= sizeof player->script) return LG(LOG_ERROR, "Player %s: script name is too long", nod->dev_name);
  FMT_8(player->script, sizeof player->script, "%s", name);
}

// The older layout lacks dist4, which stands in the middle of LayoutPortal, so that function can't
// read it. The field keeps the value it had.
void ReadPortal1(s_NOD* nod, s_NodeLoad& load) {
  auto* portal = Data<s_BES_Portal>(nod);
  s_SCO_ChunkReader& in = load.in;
  in.Value(portal->closing);
  in.Value(portal->items_closing);
  in.Value(portal->start_fading);
  LayoutColour(in, *portal);
  in.Value(portal->flags);
  COM_SPO_UpdatePortalProperties(portal);
}

void ReadPortal(s_NOD* nod, s_NodeLoad& load) {
  LayoutPortal(load.in, *Data<s_BES_Portal>(nod));
  COM_SPO_UpdatePortalProperties(Data<s_BES_Portal>(nod));
}

// The user data is filled on its own and handed over only when the chunk was read whole and the
// sector has its counterpart in `spo`. On an early return the unique_ptr frees it; after release()
// it is no longer owned here.
void ReadSector(s_NOD* nod, s_NodeLoad& load) {
  auto user = std::make_unique<s_GAM_SectorUserData>();
  auto* sector = Data<s_BES_Sector>(nod);
  LayoutSector(load.in, *user, *sector);
  if (load.in.failed || !sector->spo) return;
  user->sector = sector->spo;
  SPO_SetSectorUserData(sector->spo, user.release());
}

void ReadValue(s_NOD* nod, s_NodeLoad& load) {
  const u32 value = load.in.U32();
  // Limited to two kinds, because CH_VALUE may stand at any node, and for a waypoint the same
  // field holds its number.
  if (nod->kind == UDK_RESPAWN_POINT || nod->kind == UDK_AIA_VERTEX) nod->value = value;
}

void ReadLod(s_NOD* nod, s_NodeLoad& load) {
  auto* lod = Data<s_BES_LodNod>(nod);
  const u32 n = load.in.Count(sizeof(float));
  for (u32 i = 0; i < n; i++) {
    const float dist = load.in.F32();
    // Distances beyond those of the model are still read, so that `sw` is taken from the right
    // place.
    if (i < lod->dist.size()) lod->dist[i] = dist;
  }
  load.in.Value(lod->sw);
}

// Reads into a separate object first, so a damaged chunk leaves the polygon untouched. `old` is
// for the layout without flags. The node may come without data, which is why its rows ask for
// NEEDS_NODE only.
void ReadPoly(s_NOD* nod, s_NodeLoad& load, bool old) {
  s_AIA_PolyData read;
  LayoutPoly(load.in, read, old);
  if (load.in.failed) return;
  if (!nod->data) nod->data = new s_AIA_PolyData;
  *Data<s_AIA_PolyData>(nod) = std::move(read);
}

// What must be there before a row's function is called. The functions use nod->data or nod->obj
// unchecked on the strength of it.
enum e_Need : u8 { NEEDS_NODE, NEEDS_DATA, NEEDS_OBJECT };

// Ties a tag to the kind of node it belongs to and to the function that reads it. A known tag at a
// node of another kind is passed over silently.
struct s_ChunkRow {
  u32 tag;
  u32 kind;
  e_Need need;
  void (*read)(s_NOD*, s_NodeLoad&);
};
// Matches nodes of every kind in Fits.
constexpr u32 ANY_KIND = ~0u;

// Older layouts keep their own tags and rows beside the present ones, so old levels can still be
// read. A new chunk needs a row here, or ReadChunk hands it to the special objects and reports it
// as unknown if they don't take it.
const s_ChunkRow CHUNK_ROWS[] = {
    {CH_PLACEMENT, ANY_KIND, NEEDS_NODE, ReadPlacement},
    {CH_OBJECT, NK_OBJECT, NEEDS_OBJECT, ReadObject},
    {CH_LIGHT, NK_LIGHT, NEEDS_NODE, ReadLight},
    {CH_EVENT_1, NK_EVENT, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) {
       // This layout has no impulse between param and the pauses, so LayoutEvent would read the
       // pauses from the wrong place.
       auto* event = Data<s_BES_Event>(nod);
       s_SCO_ChunkReader& in = load.in;
       in.Value(event->type);
       in.Value(event->sound);
       in.Value(event->teff);
       in.Value(event->param);
       in.Value(event->least_pause);
       in.Value(event->more_pause);
     }},
    {CH_WAYPOINT, NK_WAYPOINT, NEEDS_NODE, ReadWaypoint},
    {CH_PLAYER, UDK_PLAYER, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) { load.in.Value(Data<s_GAM_PlayerNod>(nod)->value); }},
    {CH_PLAYER_SCRIPT, UDK_PLAYER, NEEDS_DATA, ReadPlayerScript},
    {CH_UNUSED_9, ANY_KIND, NEEDS_NODE, [](s_NOD*, s_NodeLoad& load) { load.in.Skip(28); }},
    {CH_FAUNA_1, UDK_FAUNA, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) {
       auto* fauna = Data<s_GAM_FaunaNod>(nod);
       s_SCO_ChunkReader& in = load.in;
       in.Value(fauna->types);
       in.Value(fauna->radius);
       in.Value(fauna->count);
       in.Value(fauna->colliding);
       in.Value(fauna->hemisphere);
     }},
    {CH_SECTOR, NK_SECTOR, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) {
       for (u32& word : Data<s_BES_Sector>(nod)->file_words) load.in.Value(word);
     }},
    {CH_PORTAL_1, NK_PORTAL, NEEDS_DATA, ReadPortal1},
    {CH_OCCLUDER, NK_OCCLUDER, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) { load.in.Value(Data<s_BES_Occluder>(nod)->value); }},
    {CH_OBJECT_SECTORS, NK_OBJECT, NEEDS_OBJECT, ReadSectorRefs},
    {CH_LIGHT_SECTORS, NK_LIGHT, NEEDS_DATA, ReadLightSectors},
    {CH_FAUNA, UDK_FAUNA, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) { LayoutFauna(load.in, *Data<s_GAM_FaunaNod>(nod)); }},
    {CH_SECTOR_DATA_1, NK_SECTOR, NEEDS_DATA, ReadSector},
    {CH_VALUE, ANY_KIND, NEEDS_NODE, ReadValue},
    {CH_MP_HELPER, UDK_MP_HELPER, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) {
       *Data<s_GAM_MpHelperNod>(nod) = {};  // what it showed before a step was taken back
       LayoutMpHelper(load.in, *Data<s_GAM_MpHelperNod>(nod));
     }},
    {CH_RESPAWN_POINT, UDK_RESPAWN_POINT, NEEDS_NODE, ReadValue},
    {CH_CAMERA, UDK_SPECTATOR_CAMERA, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) { LayoutCamera(load.in, *Data<s_GAM_CameraNod>(nod)); }},
    {CH_LOD, NK_LOD, NEEDS_DATA, ReadLod},
    {CH_ITEM, NK_ITEM, NEEDS_DATA, [](s_NOD* nod, s_NodeLoad& load) { load.in.Value(*Data<u32>(nod)); }},
    {CH_UNUSED_24, ANY_KIND, NEEDS_NODE,
     [](s_NOD*, s_NodeLoad& load) {
       // One word is dropped, then comes a byte count and as many bytes.
       load.in.U32();
       load.in.Skip(load.in.U32());
     }},
    {CH_BACKGROUND, NK_BACKGROUND, NEEDS_NODE,
     [](s_NOD*, s_NodeLoad& load) {
       COM_REN_SetBackgroudFogColor(load.in.U32());
       ED_scene_state.background_fog_set = true;
     }},
    {CH_AIA_VERTEX, UDK_AIA_VERTEX, NEEDS_NODE, ReadValue},
    {CH_AIA_POLY_1, UDK_AIA_POLY, NEEDS_NODE, [](s_NOD* nod, s_NodeLoad& load) { ReadPoly(nod, load, true); }},
    {CH_SCRIPT_HELPER, NK_SCRIPT_HELPER, NEEDS_DATA,
     [](s_NOD* nod, s_NodeLoad& load) { LayoutHelper(load.in, *Data<s_BES_ScrHelper>(nod)); }},
    {CH_AIA_POLY, UDK_AIA_POLY, NEEDS_NODE, [](s_NOD* nod, s_NodeLoad& load) { ReadPoly(nod, load, false); }},
    {CH_VARIANT, NK_MODEL, NEEDS_NODE, [](s_NOD* nod, s_NodeLoad& load) { load.in.Value(nod->item_type); }},
    {CH_EVENT_2, NK_EVENT, NEEDS_DATA, ReadEvent},
    {CH_SECTOR_DATA_2, NK_SECTOR, NEEDS_DATA, ReadSector},
    {CH_EVENT, NK_EVENT, NEEDS_DATA, ReadEvent},
    {CH_SECTOR_DATA, NK_SECTOR, NEEDS_DATA, ReadSector},
    {CH_PORTAL, NK_PORTAL, NEEDS_DATA, ReadPortal},
};

const s_ChunkRow* FindRow(u32 tag) {
  for (const s_ChunkRow& row : CHUNK_ROWS)
    if (row.tag == tag) return &row;
  return nullptr;
}

// False for a null node, so the chunks of something that could not be made are passed over by
// their length.
bool Fits(const s_ChunkRow& row, const s_NOD* nod) {
  if (!nod || (row.kind != ANY_KIND && row.kind != nod->kind)) return false;
  return row.need == NEEDS_DATA ? nod->data != nullptr : row.need == NEEDS_OBJECT ? nod->obj != nullptr : true;
}

// Reads one chunk and leaves the file at the next tag. An unknown tag is offered to the special
// objects before anything is taken off, because they read from the tag on. Otherwise the whole
// chunk comes off first, so it doesn't matter how much of it the row's function uses.
void ReadChunk(s_NOD* nod, s_NodeLoad& load) {
  const u32 tag = SCO_PeekTag(load.records);
  const s_ChunkRow* const row = FindRow(tag);
  if (!row && nod && ED_SpecialObj_LoadData(nod, load.records)) return;
  load.in = SCO_TakeChunk(load.records);
  if (row && Fits(*row, nod) && !load.records.failed) {
    row->read(nod, load);
    // A chunk that ends within a value spoils the whole load, not just this node.
    load.records.failed |= load.in.failed;
  }
  if (row || !nod) return;
  LG(LOG_FAULT, "ED_SCN2_Load_Nod, unknown id: %d", tag);
  COM_message("ED_SCN2_Load_Nod, unknown id: %d", tag);
}

// Stops in front of the next node's tag without taking it, as ReadHead needs it. The end mark is a
// single word with no length behind it, so it is skipped directly and not taken as a chunk.
void ReadChunks(s_NOD* nod, s_NodeLoad& load) {
  while (!load.records.failed && load.records.Left() >= sizeof(u32)) {
    const u32 tag = SCO_PeekTag(load.records);
    if (tag == CH_NODE || tag == CH_NODE_OLD) return;
    if (tag == CH_END) {
      load.records.Skip(sizeof(u32));
      load.ended = true;
      return;
    }
    ReadChunk(nod, load);
  }
  load.records.failed = true;  // the file ends among its nodes
}

// ---- nodes ----

constexpr u32 MAX_DEPTH = 1000;

// Any tag but CH_NODE is read in the old layout, which has no text at its end.
s_SCO_NodeHead ReadHead(s_ByteReader& in) {
  const u32 tag = SCO_PeekTag(in);
  if (tag != CH_NODE && tag != CH_NODE_OLD) COM_message("ED_SCN2_Load_Nod err 1");
  s_SCO_ChunkReader chunk = SCO_TakeChunk(in);
  s_SCO_NodeHead head;
  LayoutNodeHead(chunk, head, tag != CH_NODE);
  in.failed |= chunk.failed;
  // These marks are set by the program itself, NF_ENTITY by MakeEntity, and are not taken from the
  // file.
  head.flags &= ~(NF_OCCLUDER_SHAPE | NF_SECTOR_SHAPE | NF_ENTITY);
  return head;
}

// Leaves the flags out, since each caller mixes those of the file and those of the node in its own
// way.
void Apply(s_NOD* nod, const s_SCO_NodeHead& head) {
  nod->id = head.id;
  nod->clip2 = head.clip2;
  NOD_SetName(nod, head.name.c_str());
}

void Hang(s_NOD* nod, s_NOD* parent) {
  nod->parent = parent;
  if (!parent) return;
  parent->children.push_back(nod);
  // Works only if both have a position already. A node that gets one later is tied to its parent
  // in ReadPlacement.
  if (nod->pos && parent->pos) nod->pos->SetParent(parent->pos);
}

// Makes an instance of the entity's model, loading the model if it is not there yet. Null costs
// only this entity, unless the room for a user map is used up: then `failed` ends the whole load.
s_NOD* MakeModel(const c_ED_entity& entity, s_NOD* parent, const s_SCO_NodeHead& head, s_NodeLoad& load) {
  if (IsNoFile(entity.bes)) {
    s_NOD* nod = BES_NOD_CreateEmptyBES();
    nod->entity = head.entity;
    Hang(nod, parent);
    return nod;
  }
  s_NOD* model = ED_ent_list.FindLoadedBES(entity.bes.c_str());
  if (!model) {  // copies take no time, and there are thousands
    COM_INFW_SetText("Creating object: %s", head.name);
    model = ED_ent_list.LoadBES(entity.bes.c_str());
  }
  if (!model) {
    COM_message("ED_SCN2_Load_Nod, load bes failed: %s", entity.bes);
    return nullptr;
  }
  // The room is charged for each instance, not once for each model, so many copies of one model
  // use it up too.
  if (load.is_foreign && model->model && !ED_ent_list.room.Take(model->model->bytes_each)) {
    LG(LOG_ERROR, "%s: the scene has too many or too large things for a user map", GAM_loaded_file);
    load.records.failed = true;
    return nullptr;
  }
  s_NOD* nod = BES_NOD_Duplicate(model, parent, true, head.entity);
  Hang(nod, parent);
  return nod;
}

// Portals and occluders that were drawn in the editor belong to no model.
s_NOD* MakeSectorPart(s_NOD* parent, const s_SCO_NodeHead& head) {
  auto* nod = new s_NOD;
  nod->kind = head.kind;
  nod->flags = head.flags;
  nod->pos = new c_POS;
  nod->pos->Init(nullptr, 0);
  Apply(nod, head);
  Hang(nod, parent);
  NOD_CreateData(nod, 0);
  if (head.kind == NK_PORTAL)
    BES_NOD_CreateWorldSectorPortalNodData(nod);
  else
    BES_NOD_CreateWorldSectorOccluderNodData(nod);
  return nod;
}

// A node made by plain `new` has no position yet. ReadPlacement gives it one, and if that chunk
// never comes, FindFlaw has the entity removed.
s_NOD* MakeBuiltIn(s_NOD* parent, const s_SCO_NodeHead& head) {
  if (head.kind == NK_PORTAL || head.kind == NK_OCCLUDER) return MakeSectorPart(parent, head);
  s_NOD* nod = head.kind == NK_SECTOR  ? BES_NOD_CreateWorldSector()
               : head.kind == NK_DUMMY ? BES_NOD_CreateDummy()
                                       : new s_NOD;
  nod->kind = head.kind;
  Hang(nod, parent);
  return nod;
}

s_NOD* MakeEntity(s_NOD* parent, const s_SCO_NodeHead& head, s_NodeLoad& load) {
  const c_ED_entity* entity = ED_ent_list.Get(head.entity);
  // An entity that has its node already refuses a second record with the same number.
  if (!entity || entity->nod) {
    LG(LOG_ERROR, "Scene file: node %s has no entity of its own (%u)", head.name, head.entity);
    ED_scene_state.incomplete = true;
    ED_scene_state.lost++;
    return nullptr;
  }
  s_NOD* nod = nullptr;
  u32 flags = head.flags | NF_ENTITY;
  if (!entity->bes.empty()) {
    nod = MakeModel(*entity, parent, head, load);
    // This mark comes from the model and must be taken over before the flags are replaced below.
    if (nod) flags |= nod->flags & NF_SPECIAL_OBJECT;
  } else {
    nod = MakeBuiltIn(parent, head);
  }
  if (!nod) return nullptr;
  Apply(nod, head);
  nod->flags = flags;
  nod->entity = head.entity;
  return nod;
}

// Nobody sees the part; what hangs below it keeps its place.
s_NOD* MakeMissingPart(s_NOD* parent, const s_SCO_NodeHead& head) {
  auto* nod = new s_NOD;
  // With this kind, the chunks meant for the part's real kind fail the test in Fits. ReadNode
  // keeps the record as bytes instead.
  nod->kind = UDK_MISSING_PART;
  nod->pos = new c_POS;
  nod->pos->Init(nullptr, 0);
  Apply(nod, head);
  Hang(nod, parent);
  NOD_CreateData(nod, 0);
  return nod;
}

// Finds what a record without an entity number stands for. In a placeholder it becomes a missing
// part; without a model above, only portals and occluders are made; in a real model the part is
// looked up by its id. Null drops the record, though its chunks are still read past.
s_NOD* FindSubNode(s_NOD* parent, s_NOD* instance, const s_SCO_NodeHead& head) {
  if (instance && GAM_IsPlaceholder(instance)) return MakeMissingPart(parent, head);
  if (!instance && (head.kind == NK_PORTAL || head.kind == NK_OCCLUDER)) return MakeSectorPart(parent, head);
  if (!instance || !ED_SCN2_KeepsPart(head.kind)) return nullptr;
  s_NOD* nod = BES_GetSubEntity(instance, head.id);
  // An id that leads back to the instance itself is no part of it, and counts as not found.
  if (!nod || nod == instance) {
    LG(LOG_WARNING, "Subentity [ %s ] not found in [ %s ]", head.name, instance->dev_name);
    return nullptr;
  }
  // Takes the bits of NF_KEPT_FROM_MODEL from the model and the rest from the file. If that mask
  // were 0x0F, 0x35 in the file and 0x1A in the model would give 0x30 | 0x0A = 0x3A.
  nod->flags = (head.flags & ~NF_KEPT_FROM_MODEL) | (nod->flags & NF_KEPT_FROM_MODEL);
  Apply(nod, head);
  return nod;
}

s_NOD* MakeRoot(const s_SCO_NodeHead& head) {
  // The root must be a model node without an entity number; anything else means that this is no
  // scene.
  if (head.kind != NK_MODEL || head.entity) return nullptr;
  auto* root = new s_NOD;
  Apply(root, head);
  root->flags = head.flags;
  return root;
}

// The scene's first entity is the world around all others.
void AddWorldSector(s_NOD* root, size_t place) {
  s_NOD* sector = BES_NOD_CreateWorldSector();
  if (!ED_ent_list.AddNodAsEntity(sector, 0)) return BES_ReleaseNOD(sector);
  sector->parent = root;
  // Put at the place of the first entity, behind the root's own parts.
  root->children.insert(root->children.begin() + static_cast<i64>(place), sector);
}

// Why an entity cannot stay after its chunks were read; null = it is whole.
const char* FindFlaw(const s_NOD* nod) {
  if (!nod->pos && nod->kind != NK_BACKGROUND) return "has no place";
  switch (nod->kind) {
    case NK_WAYPOINT:
      // The value is still 0 if ReadWaypoint could not get the number.
      return nod->value ? nullptr : "has a waypoint number that is not possible or used twice";
    case NK_LIGHT:
    case UDK_AIA_POLY:
      return nod->data ? nullptr : "lacks its data";
    // Such nodes are fine as parts, but FindFlaw is asked about entities only.
    case NK_OBJECT:
    case NK_LOD:
    case NK_CONSTRAINT:
      return "is of a kind that only models hold";
    default:
      return nullptr;
  }
}

struct s_Place {              // where a record hangs
  s_NOD* parent = nullptr;    // nearest node above that was made
  s_NOD* instance = nullptr;  // model whose parts follow
  bool dropped = false;       // part of something that could not be made
  u32 depth = 0;
};

// Reads one record with all that hangs below it: the head, then the node for it, then its chunks,
// then first its parts and after them its entities. A record whose node can't be made is still
// read to its end, because the next record begins only there.
s_NOD* ReadNode(const s_Place& place, s_NodeLoad& load) {
  s_ByteReader& in = load.records;
  // Calling off is treated as a failure, which makes the loops on all levels stop. The depth limit
  // keeps a damaged file from using up the stack.
  if (place.depth > MAX_DEPTH || COM_IsCalledOff()) in.failed = true;
  // Taken before the head, as the record of a missing part includes it.
  const size_t start = in.position;
  s_SCO_NodeHead head = ReadHead(in);
  if (in.failed) return nullptr;
  // Only an entity gets the new number. Parts must keep their 0, or they would be taken for
  // entities.
  if (head.entity && load.number) head.entity = load.number;

  const bool is_root = !place.parent;
  s_NOD* nod = nullptr;
  if (is_root)
    nod = MakeRoot(head);
  else if (head.entity)
    nod = MakeEntity(place.parent, head, load);
  else if (!place.dropped)
    nod = FindSubNode(place.parent, place.instance, head);
  if (nod) nod->text = head.text;
  if (is_root && !nod) return nullptr;

  ReadChunks(nod, load);
  if (nod && nod->kind == UDK_MISSING_PART) {
    // ReadChunks has already passed the end mark if there was one, and it isn't part of the
    // record. If the mark took bytes 96 to 99, position is 100 and the record ends at 96.
    const size_t end = in.position - (load.ended ? sizeof(u32) : 0);
    Data<s_GAM_MissingPart>(nod)->record.assign(in.data + start, in.data + end);
  }
  if (const char* flaw = nod && head.entity ? FindFlaw(nod) : nullptr) {
    LG(LOG_ERROR, "Scene file: %s %s", nod->dev_name, flaw);
    // The node is about to be released, and LinkSectors would otherwise still use the pointer.
    std::erase_if(load.sector_refs, [nod](const s_SectorRef& ref) { return ref.nod == nod; });
    BES_ReleaseNOD(nod);
    nod = nullptr;
  }
  // Done only once the entity has proved whole. A slot left without a node is what
  // ED_SCN2_DeleteFailedEntities looks for.
  if (nod && head.entity) ED_ent_list.ent[head.entity]->nod = nod;

  const bool is_model = nod && head.entity && !ED_ent_list.ent[head.entity]->bes.empty();
  // Parts of a model entity are looked up in that model, parts of another entity in none, and
  // parts of a part in the same model as before. If the node was not made, its children hang from
  // the nearest node above, and parts among them are dropped.
  s_Place below{nod ? nod : place.parent,
                is_model      ? nod
                : head.entity ? nullptr
                              : place.instance,
                !nod, place.depth + 1};
  for (u32 i = 0; i < head.plain && !load.ended && !in.failed; i++) ReadNode(below, load);
  // Entities don't depend on the model above them, so they are made even where the parts were
  // dropped.
  below = {below.parent, nullptr, false, below.depth};
  // Where the first entity will stand, behind all children that the node has by now.
  const size_t first = nod ? nod->children.size() : 0;
  for (u32 i = 0; i < head.entities && !load.ended && !in.failed; i++) ReadNode(below, load);
  // The test for an empty rest comes first, since there is no child at `first` then. A root never
  // loses its node on the way here, as the flaw test is for entities only.
  if (is_root && (first == nod->children.size() || nod->children[first]->kind != NK_SECTOR)) AddWorldSector(nod, first);
  return nod;
}

void LinkSectors(const s_NodeLoad& load) {
  for (const s_SectorRef& ref : load.sector_refs) {
    s_NOD* sector = ED_ent_list.GetSubEntity(ref.sector.entity, ref.sector.id);
    // A reference that no longer leads to a sector is left out, and the object stays without that
    // link.
    if (!sector || sector->kind != NK_SECTOR || !sector->data) continue;
    if (c_SPO_Sector* spo = Data<s_BES_Sector>(sector)->spo) ED_NOD_LinkSectorAlone(ref.nod, spo);
  }
}

}  // namespace

// FindSubNode drops the records of model parts of any kind that is not in this list.
bool ED_SCN2_KeepsPart(u32 kind) {
  constexpr u32 KINDS[] = {NK_OBJECT, NK_COLLISION, NK_DUMMY, NK_SECTOR, NK_LOD, NK_PORTAL, NK_OCCLUDER};
  return std::ranges::count(KINDS, kind) != 0;
}

s_NOD* ED_SCN2_Load_Nod(s_ByteReader& in, u32 version) {
  s_NodeLoad load{in, version};
  load.is_foreign = FS_IsForeign(GAM_loaded_file.c_str());
  s_NOD* root = ReadNode({}, load);
  if (!load.ended) in.failed = true;  // the counts of children and the records disagree
  if (root) LinkSectors(load);
  return root;
}

// ---- single entities, for the editor ----

static s_NodeLoad LoadOfEditor(s_ByteReader& in) {
  s_NodeLoad load{in, SCO_VERSION};
  load.from_editor = true;
  return load;
}

// References from a record are added to the links that exist, so the old links have to go before
// it is read.
static void LeaveSectors(s_NOD* nod) {
  if (nod->kind == NK_OBJECT && nod->obj) ED_NOD_UnlinkAllSectors(nod);
  auto* light = nod->kind == NK_LIGHT ? Data<s_lig_light>(nod) : nullptr;
  if (light && LIG_GetExt(light).light) {
    LIG_MakeExt(light)->sectors.clear();
    LIG_MakeExt(light)->sector_mode = 0;
  }
}

static void ReadInPlace(s_NOD* nod, const s_SCO_NodeHead& head, s_NodeLoad& load) {
  // These flags describe the node in the running scene, not what the record says. A part also
  // keeps what FindSubNode would take from its model, while an entity takes that from the record.
  constexpr u32 KEPT = SCO_RUNTIME_NOD_FLAGS | NF_ENTITY | NF_SPECIAL_OBJECT | NF_INACTIVE_SHAPE;
  const u32 kept = nod->flags & NF_ENTITY ? KEPT : KEPT | NF_KEPT_FROM_MODEL;
  nod->flags = (head.flags & ~kept) | (nod->flags & kept);
  nod->text = head.text;
  Apply(nod, head);
  if (nod->obj) std::ranges::fill(nod->obj->density, 1.0f);  // only unusual ones are written
  ReadChunks(nod, load);
}

// Parts that belong to no model come and go alone.
static s_NOD* FindOrMakePart(s_NOD* entity, const s_SCO_NodeHead& head) {
  // Only a sector may get a missing part back, and with no model given FindSubNode makes just
  // portals and occluders. For other entities an unknown id gives null.
  s_NOD* const nod = BES_GetSubEntity(entity, head.id);
  return nod || entity->kind != NK_SECTOR ? nod : FindSubNode(entity, nullptr, head);
}

static void ReleaseOtherParts(const s_NOD* entity, const std::vector<u64>& named) {
  // Goes through a copy of the list, because releasing a part may change the entity's children.
  // Entities that hang here are left alone.
  for (s_NOD* part : std::vector(entity->children))
    if (!(part->flags & NF_ENTITY) && !std::ranges::count(named, part->id)) BES_ReleaseNOD(part);
}

// Puts a record back onto an entity that stays in the scene. The first head is the entity's own
// and the rest are its parts, one after another up to the end mark; the counts in the heads are
// not used. With `sectors`, just the mark for chosen sectors is taken from the heads, and names,
// texts and other flags stay.
void ED_SCN2_Load_Entity(const std::vector<u8>& record, bool sectors, s_NOD* entity) {
  s_ByteReader in(record);
  s_NodeLoad load = LoadOfEditor(in);
  load.in_place = true;
  std::vector<u64> named;
  for (bool is_root = true; !load.ended && !in.failed; is_root = false) {
    const s_SCO_NodeHead head = ReadHead(in);
    // Noted even if the node turns out null, so that ReleaseOtherParts spares every part that the
    // record names.
    named.push_back(head.id);
    s_NOD* nod = is_root ? entity : FindOrMakePart(entity, head);
    if (nod && nod->kind == UDK_MISSING_PART) nod = nullptr;  // nobody can change it
    if (nod && sectors) {
      LeaveSectors(nod);
      nod->flags = (nod->flags & ~NF_CHOSEN_SECTORS) | (head.flags & NF_CHOSEN_SECTORS);
    }
    // Chunks are also read for a null node, to reach the next head.
    nod && !sectors ? ReadInPlace(nod, head, load) : ReadChunks(nod, load);
  }
  LinkSectors(load);
  if (entity->kind == NK_SECTOR) ReleaseOtherParts(entity, named);
  if (sectors && entity->kind == NK_LIGHT) COM_SPO_LinkLights(entity);  // unless they were chosen by hand
}

s_NOD* ED_SCN2_Make_Entity(const std::vector<u8>& record, u32 number, const std::string& model, bool is_copy) {
  // The number that was really given is used from here on; 0 means there was none.
  number = ED_ent_list.AllocEntity(number);
  if (!number) return nullptr;
  // Must be set before ReadNode, because MakeEntity decides by this name whether to copy a model
  // or to build the node from its kind.
  ED_ent_list.Get(number)->bes = model;
  const bool needs_file = !model.empty() && !IsNoFile(model) && !ED_ent_list.FindLoadedBES(model.c_str());
  // Loading ahead lets MakeModel find the model, and a failure leads to a placeholder instead of
  // losing the entity.
  if (needs_file && !ED_ent_list.LoadBES(model.c_str())) ED_ent_list.LoadPlaceholder(model.c_str());
  s_ByteReader in(record);
  s_NodeLoad load = LoadOfEditor(in);
  load.number = number;
  load.is_copy = is_copy;
  // With the scene's root as parent, the record is read as an entity and not as a root. If no node
  // comes of it, the slot is given back.
  if (s_NOD* const nod = ReadNode({ED_ent_list.root_nod}, load)) return nod;
  ED_ent_list.DeleteEntity(number);
  return nullptr;
}
