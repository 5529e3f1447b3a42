// Entities are made anew in their slots: from their model files as these are now, or from another file.
#include <algorithm>
#include <map>
#include <optional>

#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/render/particles.h"
#include "engine/render/sectors.h"
#include "engine/scene/model_file.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/file_dialogs.h"
#include "game/editor/panel/database.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/sector_binding.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"
#include "game/scene/placements.h"
#include "game/scene/scenes.h"
#include "game/scene/special_objects.h"

namespace {

using t_Entities = std::vector<u32>;

// ---- what the scene has set for a node ----

struct s_ED_NodeSnapshot {
  u64 id = 0;
  u32 kind = 0;
  std::optional<s_POS_Transform> place;
  std::string script;
  float clip2 = 0;
  std::optional<s_BES_Sector> sector;
  std::optional<s_GAM_SectorUserData> sector_light;
  std::optional<s_BES_Portal> portal;
};

struct s_EntitySnapshot {
  std::vector<s_ED_NodeSnapshot> nodes;
  std::vector<s_ED_ObjectSettings> objects;
  u32 root_flags = 0;
  std::optional<s_ED_SpecialObjData> special;
};

void ED_SnapshotNodeProps(const s_NOD* nod, std::vector<s_ED_NodeSnapshot>* out) {
  s_ED_NodeSnapshot& saved = out->emplace_back();
  saved.id = nod->id;
  saved.kind = nod->kind;
  saved.script = nod->text;
  saved.clip2 = nod->clip2;
  if (ED_NOD_HasTransform(nod)) saved.place = *nod->pos->transform;
  if (nod->kind == NK_PORTAL && nod->data) saved.portal = *static_cast<const s_BES_Portal*>(nod->data);
  if (nod->kind == NK_SECTOR && nod->data) {
    saved.sector = *static_cast<const s_BES_Sector*>(nod->data);
    if (const s_GAM_SectorUserData* light = SPO_GetSectorUserData(saved.sector->spo)) saved.sector_light = *light;
  }
  for (const s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) ED_SnapshotNodeProps(child, out);
}

s_EntitySnapshot SnapshotOf(const s_NOD* root) {
  s_EntitySnapshot saved{{}, ED_NOD_SaveObjectSettings(root), root->flags, {}};
  ED_SnapshotNodeProps(root, &saved.nodes);
  if (root->special) saved.special = *root->special;
  return saved;
}

// Nodes that the model no longer has are passed over.
template <class F>
void ForSavedNodes(u32 index, const s_EntitySnapshot& snapshot, F f) {
  for (const s_ED_NodeSnapshot& saved : snapshot.nodes) {
    s_NOD* nod = &saved == &snapshot.nodes[0] ? ED_ent_list.GetNod(index) : ED_ent_list.GetSubEntity(index, saved.id);
    if (nod) f(nod, saved);
  }
}

void ED_RestoreNodePlacements(u32 index, const s_EntitySnapshot& snapshot, bool all_nodes) {
  s_NOD* root = ED_ent_list.GetNod(index);
  ForSavedNodes(index, snapshot, [&](s_NOD* nod, const s_ED_NodeSnapshot& saved) {
    if (saved.place && all_nodes) ED_NOD_SetTransform(nod, *saved.place);
    nod->text = saved.script;
    nod->clip2 = saved.clip2;
  });
  root->flags = snapshot.root_flags;
  if (root->special && snapshot.special) {
    *root->special = *snapshot.special;
    root->special->nod = root;
  }
  ED_ent_list.Get(index)->UpdateBounds();
  ED_NOD_UpdateSectors(root);
}

void RestoreSector(s_BES_Sector* sector, s_BES_Sector saved, std::optional<s_GAM_SectorUserData> light) {
  saved.spo = sector->spo;
  *sector = saved;
  if (!light || !sector->spo) return;
  light->sector = sector->spo;
  SPO_SetSectorUserData(sector->spo, new s_GAM_SectorUserData(*light));
}

void RestorePortal(s_BES_Portal* portal, s_BES_Portal saved) {
  saved.spo = portal->spo;
  saved.twin = portal->twin;
  *portal = saved;
  COM_SPO_UpdatePortalProperties(portal);
}

void ED_RestoreNodeKindProps(u32 index, const s_EntitySnapshot& snapshot) {
  ED_NOD_RestoreObjectSettings(ED_ent_list.GetNod(index), snapshot.objects);
  ForSavedNodes(index, snapshot, [](s_NOD* nod, const s_ED_NodeSnapshot& saved) {
    if (nod->kind != saved.kind) return;
    if (saved.sector && nod->data)
      RestoreSector(static_cast<s_BES_Sector*>(nod->data), *saved.sector, saved.sector_light);
    if (saved.portal && nod->data) RestorePortal(static_cast<s_BES_Portal*>(nod->data), *saved.portal);
  });
}

// ---- which entities ----

const char* FileOf(u32 index) { return ED_ent_list.Get(index)->bes.c_str(); }

t_Entities SelectedModels() {
  t_Entities models;
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (!entry.nod && entry.Root()->kind == NK_MODEL) models.push_back(entry.entity);
  return models;
}

// One selected entity for each model file.
t_Entities SelectedTypes() {
  t_Entities types;
  for (const u32 index : SelectedModels())
    if (std::ranges::none_of(types, [&](u32 other) { return COM_TXT_strings_same(FileOf(other), FileOf(index)); }))
      types.push_back(index);
  return types;
}

t_Entities EntitiesOfTypes(const t_Entities& types) {
  t_Entities all;
  for (u32 index = 1; index < ED_ent_list.ent.size(); index++) {
    const auto same = [&](u32 type) { return COM_TXT_strings_same(FileOf(type), FileOf(index)); };
    if (ED_ent_list.GetNod(index) && std::ranges::any_of(types, same)) all.push_back(index);
  }
  return all;
}

// Takes the selection's models out of the cache. One whose file can't be read any more stays, and so do its entities.
t_Entities UnloadSelectedTypes() {
  PTC_Release(false);
  t_Entities readable;
  for (const u32 index : SelectedTypes()) {
    if (COM_TXT_strings_same(FileOf(index), ED_EMPTY_BES)) continue;
    s_NOD* trial = BES_Load(FileOf(index), 0);
    if (!trial) {
      COM_message("c_ED_ent_list::ChangeBES_File failed");
      continue;
    }
    BES_ReleaseNOD(trial);
    ED_ent_list.UnloadBES(FileOf(index));
    readable.push_back(index);
  }
  return EntitiesOfTypes(readable);
}

// ---- making them anew ----

// A level item stays one. `file` null = its own.
bool ExchangeModel(u32 index, const char* file, bool model_settings, bool keep_name) {
  const s_ED_Unrecorded unrecorded;
  const s_NOD* old = ED_ent_list.GetNod(index);
  const u32 kind = old->flags & NF_VARIANT ? ENT_VARIANT : ENT_BES, item_type = old->item_type;
  if (!ED_ent_list.ChangeBES_File(index, kind, file ? file : FileOf(index), model_settings, keep_name)) return false;
  ED_ent_list.GetNod(index)->item_type = item_type;
  return true;
}

// Restores all but what names other entities: those may not be made anew yet, and ED_RestoreNodeKindProps follows.
bool ED_ReloadEntityKeepProps(u32 index, const s_EntitySnapshot& snapshot, bool all_placements) {
  if (!ExchangeModel(index, nullptr, true, true)) return false;
  ED_RestoreNodePlacements(index, snapshot, all_placements);
  return true;
}

// Returns those that were exchanged. An entity that hangs below another one is hung back by the exchange of either, so
// their order does not matter.
t_Entities Exchange(t_Entities entities, const char* file, bool model_settings, bool keep_names) {
  std::erase_if(entities, [&](u32 index) { return !ExchangeModel(index, file, model_settings, keep_names); });
  return entities;
}

c_ED_SectorList ED_SEL_CollectGraphicsSectors(const t_Entities& entities) {
  c_ED_SectorList sectors;
  for (const u32 index : entities) sectors.Collect(ED_ent_list.GetNod(index));
  return sectors;
}

// The links of the scene's objects ended with the old sectors.
void BindToNewSectors(const t_Entities& entities) {
  ED_BindAllToSectors(false, ED_SEL_CollectGraphicsSectors(entities));
}

t_Entities ED_ReplaceBESOfTypes(const char* file, bool keep_names) {
  PTC_Release(false);
  return Exchange(EntitiesOfTypes(SelectedTypes()), file, true, keep_names);
}

}  // namespace

// Reloads the models with the settings of their files, or with what the scene has set for them.
void ED_SelectBESTypesReload(bool model_settings) {
  for (const u32 index : UnloadSelectedTypes()) {
    const s_EntitySnapshot before = SnapshotOf(ED_ent_list.GetNod(index));
    if (ExchangeModel(index, nullptr, model_settings, true) && !model_settings)
      ED_RestoreNodePlacements(index, before, false);
  }
}

void GAM_ED_ReloadSelectedTypesGeometry(int all) {
  t_Entities entities = UnloadSelectedTypes();
  // All are noted first: objects name sectors of other entities that are about to go.
  std::map<u32, s_EntitySnapshot> snapshots;
  for (const u32 index : entities) snapshots[index] = SnapshotOf(ED_ent_list.GetNod(index));
  std::erase_if(entities, [&](u32 index) { return !ED_ReloadEntityKeepProps(index, snapshots[index], all); });
  for (const u32 index : entities) ED_RestoreNodeKindProps(index, snapshots[index]);
  BindToNewSectors(entities);
}

void ED_SelectBESesReplace(bool all, const char* file) {
  if (ED_SCN_GetFormat(GAM_loaded_file.c_str()) != SCENE_SCO)
    return COM_message("Current scene must be save as *.sco\nto activate BES replaceator.");
  const std::string model = file ? file : ED_SelectBESFileDialog(nullptr);
  if (model.empty()) return;
  const bool keep_names = !ED_AskYesNo(ED_MainWindow(), "To change the entity names?", "That is a serious question!");
  BindToNewSectors(all ? ED_ReplaceBESOfTypes(model.c_str(), keep_names)
                       : Exchange(SelectedModels(), model.c_str(), true, keep_names));
}
