/*
 * Keeps the entities of the open scene in numbered slots, and the loaded models they are copied
 * from. AllocEntity hands out a slot, Create makes the node by its kind or duplicates a loaded
 * model, hangs it under root_nod and measures it. Slot and node point at each other: the slot owns
 * the node, and the node carries the index and NF_ENTITY, by which the searches find the way back.
 * Release takes the scene down in order: entities, loaded models, root. LoadAllLM hands the
 * level's light files to the objects they name.
 */
#include "game/scene/entity_list.h"

#include <cstring>

#include "base/codepage.h"
#include "base/hash.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lightmaps.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "engine/sound/sounds.h"
#include "game/core/level_folder.h"
#include "game/core/retire.h"
#include "game/scene/entity_commands.h"
#include "game/scene/node_kinds.h"
#include "game/scene/scene_queries.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/scenes.h"
#include "game/scene/selection_groups.h"
#include "game/scene/sound/sound_database.h"
#include "game/scene/special_objects.h"

c_ED_ent_list ED_ent_list;
s_ED_ShowSwitches ED_show_switches;

static c_ED_SceneWatcher nobody;
c_ED_SceneWatcher* ED_scene_watcher = &nobody;

constexpr u32 BES_LOAD_ENTITY = 772;

void ED_SetShowHideTypes(u32 mask) {
  // Bit i is switch i: mask 5 turns on 0 and 2 and the rest off.
  for (u32 i = 0; i < 32; i++) ED_show_switches.now[i] = ED_show_switches.saved[i] = mask >> i & 1;
}

// ---- life ----

static void SetName(s_NOD* nod, const char* name) { FMT_8(nod->dev_name, sizeof nod->dev_name, "%s", name); }

// The root must exist before the world sector is made, as Create hangs new nodes under it.
int c_ED_ent_list::Init() {
  Release();
  root_nod = new s_NOD;
  SetName(root_nod, "KS2_Root_Nod");
  return static_cast<int>(ED_ENT_Make(ENT_WORLD_SECTOR, 0, nullptr, 0));
}

void c_ED_ent_list::Release() {
  room.Give();
  ED_scene_watcher->OnEmptied();
  SNDS_UnloadSoundDatabase(ED_SND_LEVEL_SLOT);
  ED_sel_groups.Clear();
  // Each entity releases its own tree only.
  for (auto& entity : ent) {
    // An entity hung under another would go with the other's tree and then be released again
    // through its own slot, so such nodes are first moved to the root.
    if (!entity || !entity->nod || entity->nod->parent == root_nod) continue;
    BES_NOD_SetParent(entity->nod, root_nod);
    if (entity->nod->pos) entity->nod->pos->SetParent(nullptr);
  }
  for (auto& entity : ent)
    if (entity) entity->Release();
  ent.clear();
  visitors.clear();
  count = 0;
  for (s_LoadedBES& model : loaded) {
    ED_SpecialObj_FreeData(model.nod);
    BES_ReleaseNOD(model.nod);
  }
  loaded.clear();
  if (root_nod && !root_nod->children.empty()) LG(LOG_ERROR, "c_ED_ent_list::Release: this->root_nod->children!=0");
  BES_ReleaseNOD(root_nod);
  root_nod = nullptr;
}

// ---- slots ----

u32 c_ED_ent_list::AllocEntity(u32 index) {
  if (!index) {
    // Slot 0 is never given out, as 0 means failure.
    for (index = 1; Get(index);) index++;
    // A number below count may have belonged to a deleted entity, which groups and watcher may
    // still know. With count 6 and slot 3 empty, 3 is reused and cleared there first; with no gap,
    // 6 is new.
    if (index < count) {
      ED_sel_groups.ForgetEntity(index);
      ED_scene_watcher->OnNumberFreed(index);
    }
  }
  if (index > ED_MAX_ENTITY || Get(index)) return 0;
  if (index >= ent.size()) ent.resize(index + 1);
  // One past the highest slot used; deleting does not lower it.
  if (index >= count) count = index + 1;
  ent[index] = std::make_unique<c_ED_entity>();
  return index;
}

// On 0 the node still belongs to the caller. It is not hung into the tree or measured here.
u32 c_ED_ent_list::AddNodAsEntity(s_NOD* nod, u32 index) {
  index = AllocEntity(index);
  if (!index) return 0;
  ent[index]->nod = nod;
  nod->entity = index;
  nod->flags |= NF_ENTITY;
  return index;
}

void c_ED_ent_list::DeleteEntity(u32 index) {
  c_ED_entity* entity = Get(index);
  if (!entity) return;
  // Entities below it must outlive it, so they leave the tree before it is released.
  if (entity->nod) UnparentChildrenOf(entity->nod);
  entity->Release();
  ent[index] = nullptr;
}

void c_ED_ent_list::RemoveEntityKeepNode(u32 index) {
  if (!Get(index)) return;
  ED_scene_watcher->OnNumberFreed(index);
  // Release frees the node it holds, so the node is taken out first.
  ent[index]->nod = nullptr;
  ent[index]->Release();
  GM_Retire(&ent[index]);  // whoever hears that its node goes may be called by itself
}

u32 c_ED_ent_list::GetEntityID(const c_ED_entity* entity) const {
  for (u32 i = 0; entity && i < ent.size(); i++)
    if (ent[i].get() == entity) return i;
  LG(LOG_ERROR, "c_ED_ent_list::GetEntityID");
  return 0;
}

s_NOD* c_ED_ent_list::GetSubEntity(u32 index, u64 id) const { return BES_GetSubEntity(GetNod(index), id); }

i32 c_ED_ent_list::FindEntityOfNod(const s_NOD* nod) const {
  if (!nod) return -1;
  // The node's own number is tried first but confirmed against the slot; the search is for nodes
  // whose number does not fit. A node further down in an entity's tree gives -1, unlike in
  // ED_GetEntityIndexOfNod, which climbs to the entity.
  if (GetNod(nod->entity) == nod) return static_cast<i32>(nod->entity);
  for (u32 i = 1; i < ent.size(); i++)
    if (GetNod(i) == nod) return static_cast<i32>(i);
  return -1;
}

i32 ED_GetEntityIndexOfNod(const s_NOD* nod) {
  while (nod && !(nod->flags & NF_ENTITY)) nod = nod->parent;
  return nod ? static_cast<i32>(nod->entity) : -1;
}

i32 ED_NOD_EntityIndexUp(const s_NOD* nod) { return ED_GetEntityIndexOfNod(nod); }

c_SPO_Sector* ED_GetWorldSector() {
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    const s_NOD* nod = ED_ent_list.GetNod(i);
    // Sectors inside models have another parent than the root and are passed over.
    if (nod && nod->kind == NK_SECTOR && nod->parent == ED_ent_list.root_nod)
      return nod->data ? static_cast<s_BES_Sector*>(nod->data)->spo : nullptr;
  }
  return nullptr;
}

// ---- loaded models ----

s_NOD* c_ED_ent_list::FindLoadedBES(const char* path) const {
  for (const s_LoadedBES& model : loaded)
    if (COM_TXT_strings_same(model.name.c_str(), path)) return model.nod;
  return nullptr;
}

static s_NOD* KeepLoaded(c_ED_ent_list* list, const std::string& name, s_NOD* model) {
  ED_NOD_NameDoorsConstraints(model, 0);
  ED_SpecialObj_CreateFromBES(name.c_str(), model);
  list->loaded.push_back({name, model});
  BES_Fill_FL_UNDERSECTOR(model);
  return model;
}

s_NOD* c_ED_ent_list::LoadBES(const char* path) {
  if (!BF_FileExist(path)) {
    COM_message("File not found: %s", path);
    return nullptr;
  }
  const std::string name = TXT_Lower(path ? path : "");
  s_NOD* const model = BES_Load(name.c_str(), BES_LOAD_ENTITY);
  return model ? KeepLoaded(this, name, model) : nullptr;
}

// Kept under its path like a loaded model, so MakeModel finds it there and entities of that path
// can still be made.
void c_ED_ent_list::LoadPlaceholder(const char* path) { KeepLoaded(this, TXT_Lower(path), BES_LoadPlaceholder(path)); }

void c_ED_ent_list::UnloadBES(const char* path) {
  for (s_LoadedBES& model : loaded) {
    if (!COM_TXT_strings_same(model.name.c_str(), path)) continue;
    ED_SpecialObj_FreeData(model.nod);
    BES_ReleaseNOD(model.nod);
    // The last model fills the gap, so the order changes; the loop must end here, as its iterators
    // may no longer hold.
    model = loaded.back();
    loaded.pop_back();
    return;
  }
}

// Searches the whole tree under top except for `but` itself, which would otherwise find its own
// id.
static bool IsIdTaken(const s_NOD* top, const s_NOD* but, u64 id) {
  if (top != but && top->id == id) return true;
  for (const s_NOD* child : top->children)
    if (IsIdTaken(child, but, id)) return true;
  return false;
}

void ED_NOD_NameDoorsConstraints(s_NOD* nod, u32 counter) {
  if (nod->kind == NK_CONSTRAINT && !nod->id) {
    const s_NOD* top = nod;
    while (top->parent) top = top->parent;
    // The id is the hash of the name, so the number goes up until no other node of the tree has
    // it. The counter is passed by value: two siblings both start at 1, the second finds it taken
    // and becomes 2.
    do {
      FMT_8(nod->dev_name, sizeof nod->dev_name, "DoorsConstraints#%d", ++counter);
      nod->id = COM_HashString(nod->dev_name);
    } while (IsIdTaken(top, nod, nod->id));
  }
  for (s_NOD* child : nod->children) ED_NOD_NameDoorsConstraints(child, counter);
}

// ---- making entities ----

struct s_EntityKind {
  s_NOD* (*make)(u32 parameter);
  u32 show;  // switch that is turned on with a new one
};
template <u32 KIND>
static s_NOD* MakeGameNod(u32) {
  return BES_NOD_CreateUserDefined(KIND);
}
static s_NOD* MakeDummy(u32) { return BES_NOD_CreateDummy(); }

// Indexed by kind, so the rows must stay in the order of the ENT_ numbers.
static const s_EntityKind ENTITY_KINDS[ENT_KINDS] = {
    {nullptr, SHOW_BES},
    {MakeDummy, SHOW_DUMMY},
    {BES_NOD_CreateLight, SHOW_LIGHT},
    {[](u32) { return BES_NOD_CreateEvent(EV_EFFECT); }, SHOW_EVENT},
    {BES_NOD_CreateWaypoint, SHOW_WAYPOINT},
    {MakeGameNod<UDK_PLAYER>, SHOW_PLAYER},
    {[](u32) { return BES_NOD_CreateEvent(EV_SOUND); }, SHOW_SOUND_EVENT},
    {MakeDummy, SHOW_DUMMY},
    {MakeGameNod<UDK_FAUNA>, SHOW_FAUNA},
    {[](u32) { return BES_NOD_CreateWorldSector(); }, SHOW_SWITCHES},
    {[](u32) { return BES_NOD_CreateScrHelper(); }, SHOW_SCRIPT_HELPER},
    {MakeGameNod<UDK_MP_HELPER>, SHOW_MP_HELPER},
    {MakeGameNod<UDK_RESPAWN_POINT>, SHOW_RESPAWN_POINT},
    {MakeGameNod<UDK_SPECTATOR_CAMERA>, SHOW_SPECTATOR_CAMERA},
    {nullptr, SHOW_VARIANT},
    {MakeGameNod<UDK_NORTHSTAR>, SHOW_NORTHSTAR},
    {MakeGameNod<UDK_AIA_VERTEX>, SHOW_AI_ARRAY},
    {MakeGameNod<UDK_AIA_POLY>, SHOW_AI_ARRAY},
};

static s_NOD* MakeModel(c_ED_entity* entity, u32 index, const char* path) {
  if (!path || !*path) {
    entity->bes = ED_EMPTY_BES;
    s_NOD* nod = BES_NOD_CreateEmptyBES();
    nod->entity = index;
    return nod;
  }
  std::string name = path;
  // Changes the path inside the string's own buffer, so the length is corrected after it.
  COM_TXT_ReleativeToDir(name.data(), FS_GetCurrent());
  name.resize(strlen(name.c_str()));
  s_NOD* model = ED_ent_list.FindLoadedBES(name.c_str());
  if (!model) model = ED_ent_list.LoadBES(name.c_str());
  if (!model) return nullptr;
  entity->bes = name;
  // The loaded model stays as the pattern; the entity gets a copy marked with its index.
  s_NOD* nod = BES_NOD_Duplicate(model, nullptr, false, index);
  ED_SpecialObj_CopyData(model, nod);
  if (nod->special) ED_SpecialObj_SetKindShown(nod, false);
  return nod;
}

bool c_ED_entity::Create(u32 index, u32 kind, const char* path, u32 parameter) {
  if (kind >= ENT_KINDS) return false;
  const s_EntityKind& how = ENTITY_KINDS[kind];
  bounds = nullptr;
  nod = how.make ? how.make(parameter) : MakeModel(this, index, path);
  if (!nod) return false;
  if (kind == ENT_VARIANT) nod->flags |= NF_VARIANT;
  nod->entity = index;
  nod->flags |= NF_ENTITY;
  BES_NOD_SetParent(nod, ED_ent_list.root_nod);
  UpdateBounds();
  // Turns the kind's switch on along with the new entity. Kinds with SHOW_SWITCHES have no switch,
  // and the test also keeps the index below that limit.
  if (how.show < SHOW_SWITCHES && !(kind == ENT_BES && nod->special)) ED_show_switches.now[how.show] = 1;
  return true;
}

void c_ED_entity::Release() {
  bounds = nullptr;
  bes.clear();
  if (!nod) return;
  ED_SpecialObj_FreeData(nod);
  BES_ReleaseNOD(nod);
  nod = nullptr;
}

void ED_SCN_CreateBackground() {
  auto* nod = new s_NOD;
  SetName(nod, "Background");
  nod->kind = NK_BACKGROUND;
  if (ED_ent_list.AddNodAsEntity(nod, 0)) return BES_NOD_SetParent(nod, ED_ent_list.root_nod);
  BES_ReleaseNOD(nod);
}

// ---- bounds ----

void ED_NOD_AccumulateBounds(s_NOD* nod, s_bound* box, const c_Matrix* to_box, u32 without) {
  if (nod->mesh) {
    c_Matrix m = *to_box;
    if (nod->pos) m = c_Matrix::Product(*to_box, *nod->pos->GetWorldMatrixPtr());
    const c_Vector3 ends[2] = {nod->mesh->min, nod->mesh->max};
    // The bits of i choose the corner: 5 is max x, min y, max z. All eight are needed, as turning
    // may make any of them the outermost.
    for (int i = 0; i < 8; i++) {
      c_Vector3 p;
      GAM_MAT_TransformPoint(&p, {ends[i & 1].x, ends[i >> 1 & 1].y, ends[i >> 2].z}, m);
      ED_BOX_Grow(box, p);
    }
  }
  for (s_NOD* child : nod->children)
    if (!(child->flags & without) && BES_NOD_IsNoLowDstr(child)) ED_NOD_AccumulateBounds(child, box, to_box, without);
}

static void Measure(c_ED_entity& entity) {
  c_Matrix to_node;
  to_node.SetIdentity();
  // The inverse brings the box into the node's own space, so moving the entity does not change it.
  if (entity.nod->pos) GAM_MAT_Inverse(*entity.nod->pos->GetWorldMatrixPtr(), &to_node);
  if (!entity.bounds) entity.bounds = std::make_unique<s_bound>();
  *entity.bounds = ED_NO_BOX;
  ED_NOD_AccumulateBounds(entity.nod, entity.bounds.get(), &to_node);
}

static void LightSector(s_NOD* nod) {
  const auto* sector = static_cast<s_BES_Sector*>(nod->data);
  // Only a sector without user data gets the default, so what was set before stays.
  if (sector && sector->spo && !SPO_GetSectorUserData(sector->spo)) BES_NOD_SetWorldSectorDefaultUserData(nod);
}

void c_ED_entity::UpdateOwnBounds(bool link_sectors) {
  if (!nod || nod->kind == NK_BACKGROUND) return;
  if (nod->kind == NK_SECTOR) LightSector(nod);
  if (nod->kind == NK_LIGHT) COM_SPO_LinkLights(nod);
  if (!bes.empty()) {
    for (s_NOD* child : nod->children) {
      if (child->kind != NK_SECTOR) continue;
      COM_SPO_UpdateSectorDependances(child);
      LightSector(child);
    }
    if (link_sectors) BES_UpdateSecList(nod);
  }
  Measure(*this);
}

void c_ED_entity::UpdateBounds() {
  if (!nod) return;
  UpdateOwnBounds(ED_scene_state.links_sectors);
  // The box of an entity above takes in this one, so it is measured again too. The climb ends at
  // the first node that is no entity.
  for (const s_NOD* above = nod->parent; above && above->flags & NF_ENTITY; above = above->parent) {
    c_ED_entity* entity = ED_ent_list.Get(above->entity);
    if (entity && entity->nod == above) Measure(*entity);
  }
}

// ---- light files ----

static bool TakeLightmap(const char* file) {
  u32 entity = 0;
  u64 id = 0;
  if (!LDT_TranslateFileName(file, &entity, &id)) return false;
  const s_NOD* nod = ED_ent_list.GetSubEntity(entity, id);
  // False makes the file a stray for LoadAllLM, also when the object exists but does not load it.
  return nod && nod->kind == NK_OBJECT && nod->obj && nod->obj->LoadLightmap(file);
}

// The open one is a copy, or what was not saved lies beside it.
static bool SceneHasOtherStates() {
  s_BF_FindFile find;
  // A scene a.b looks for a_unsaved*; without a dot the whole name is used.
  const std::string unsaved = GAM_loaded_file.substr(0, GAM_loaded_file.rfind('.')) + "_unsaved*";
  const bool found = BF_FindFirstFile(unsaved.c_str(), false, &find);
  BF_FindFileStop(&find);
  return found || !ED_scene_state.copy.empty();
}

void c_ED_ent_list::LoadAllLM(bool keep_strays) {
  // Files are deleted only when the scene is complete, not a copy and without unsaved states.
  keep_strays = keep_strays || ED_scene_state.incomplete || SceneHasOtherStates();
  const std::string folder = FMT_Text("%s\\ldt", GAM_GetLevelSubDir());
  LG(LOG_INFO, "c_ED_ent_list::LoadAllLM(%s)", folder);
  for (const char* mask : {"*.vlt", "*.ldt"}) {
    s_BF_FindFile find;
    const std::string pattern = folder + "\\" + mask;
    for (const char* file = BF_FindFirstFile(pattern.c_str(), false, &find); file && *file;
         file = BF_FindNextFile(&find)) {
      LG(LOG_INFO, "%s", file);
      if (TakeLightmap(file)) continue;
      // A model that is missing today, or in this state of the scene, would lose its light for ever.
      if (keep_strays) {
        LG(LOG_WARNING, "Light file without object: %s", file);
        continue;
      }
      LG(LOG_INFO, "Deleting incorrect file: %s", file);
      // Windows does not delete a read-only file.
      FS_SetWritable(file);
      FS_Delete(file);
    }
    BF_FindFileStop(&find);
  }
  LG(LOG_INFO, "c_ED_ent_list::LoadAllLM end");
}

// ---- counts for the host ----

u32 GAM_ED_GetNumEntities() { return ED_ent_list.count; }

u32 GAM_ED_GetNumBESes() {
  u32 n = 0;
  // Empty slots add nothing here, while the count in GAM_ED_GetNumEntities includes them.
  for (u32 i = 0; i < ED_ent_list.ent.size(); i++) {
    const s_NOD* nod = ED_ent_list.GetNod(i);
    n += nod && nod->kind == NK_MODEL;
  }
  return n;
}
