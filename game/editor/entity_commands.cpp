// Entities that come into the scene: made, copied, or with another model.
#include "game/editor/entity_commands.h"

#include <algorithm>
#include <cstring>

#include "base/format.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "game/editor/journal.h"
#include "game/editor/nodes.h"
#include "game/editor/scene_queries.h"
#include "game/editor/selection.h"
#include "game/editor/small_dialogs.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/scene/special_objects.h"

// ---- making ----

static u32 Make(u32 kind, u32 index, const char* file, u32 extra) {
  // Takes a slot and fills it. If Create fails the slot is given back, so callers see either a
  // complete entity or 0.
  index = ED_ent_list.AllocEntity(index);
  if (!index || ED_ent_list.Get(index)->Create(index, kind, file, extra)) return index;
  ED_ent_list.DeleteEntity(index);
  return 0;
}

static void Introduce(u32 index) {
  ED_ent_list.DeselectAll();
  ED_ent_list.Select({index, nullptr});
  ED_ent_list.MakeUniqueName(index);
}

// The new root takes the selected entities in and stands in their middle.
static void GatherSelection(u32 index) {
  // Averages the positions of whole entities: two at x 0 and 10 put the new root at 5. Parts of
  // entities and roots without a position don't count, and if nothing is left the new root stays
  // where it was made.
  c_Vector3 sum;
  float count = 0;
  for (const s_ED_SelItem& entry : ED_ent_list.selection)
    if (!entry.nod && entry.Root()->pos) sum += ED_NOD_WorldPos(entry.Root()), count++;
  if (count == 0) return;
  // The root is moved before it takes the others in, as children would be carried along with their
  // parent.
  ED_ent_list.Get(index)->Command(EC_SET_POS, nullptr, sum.DivBy(count));
  ED_ent_list.SetParentOfSelected(static_cast<i32>(index));
}

bool ED_ENT_MayAddNorthstar() {
  if (!ED_ENT_FindNextOfKind(1, UDK_NORTHSTAR)) return true;
  COM_message("ERROR: Northstar already in scene.");
  return false;
}

u32 ED_CreateEntity(u32 kind, u32 index, u32 extra) {
  // Refused before a slot is taken, so there is nothing to undo.
  if (kind == ENT_NORTHSTAR && !ED_ENT_MayAddNorthstar()) return 0;
  index = Make(kind, index, nullptr, extra);
  // During a replay the entity is only made. Placing, selecting and renaming are for entities that
  // the designer makes by hand.
  if (!index || ED_ReplayDepth || kind == ENT_WORLD_SECTOR) return index;
  // This has to come before Introduce, which clears the selection that GatherSelection reads.
  kind == ENT_HIERARCHY_DUMMY ? GatherSelection(index) : ED_ENT_PlaceAheadOfCamera(index);
  Introduce(index);
  return index;
}

u32 ED_OBJ_InsertOfKind(const char* file, u32 kind, u32 index, int ahead) {
  // A null or empty file name is let through and makes an entity without a model file; only a real
  // name has to exist.
  if (file && *file && !BF_FileExist(file)) {
    LG(LOG_ERROR, "ED_OBJ_Insert: %s not found", file);
    COM_message("ED_OBJ_Insert: %s not found", file);
    return 0;
  }
  index = Make(kind, index, file, 0);
  if (!index) return 0;
  if (!ED_ReplayDepth) {
    if (ahead) ED_ENT_PlaceAheadOfCamera(index);
    Introduce(index);
  }
  // This runs in a replay too, unlike the placing and naming above.
  ED_UpdateSectorItemsOfNod(ED_ent_list.GetNod(index));
  return index;
}

u32 ED_OBJ_Insert(const char* file, u32 slot, int ahead) { return ED_OBJ_InsertOfKind(file, ENT_BES, slot, ahead); }

static void LinkNeighbours(s_NOD* dummy) {
  constexpr float SMALLEST = 0.001f;
  float radius = 0;
  // A cancel and a radius below a millimetre both end here without a change.
  if (!ED_AskValue(&radius) || radius < SMALLEST) return;
  const c_Vector3 centre = ED_NOD_WorldPos(dummy);
  for (u32 i = 1; i < ED_ent_list.count; i++) {
    const s_NOD* root = ED_ent_list.GetNod(i);
    // The distance is measured between the positions of the roots, not their boxes, and the radius
    // itself still counts as inside. The dummy can't become its own child, since only models and
    // objects are taken.
    if (root && (root->kind == NK_MODEL || root->kind == NK_OBJECT) && ED_NOD_WorldPos(root).Dist(centre) <= radius)
      ED_ent_list.Get(i)->Command(EC_SET_PARENT, nullptr, dummy);
  }
  ED_ent_list.Get(dummy->entity)->UpdateBounds();
  ED_scene.MarkChanged();
}

void ED_ENT_Create(u32 kind) {
  const auto& selection = ED_ent_list.selection;
  if (kind == ENT_LIGHT) {
    // A cancelled question gives 0 and makes nothing. The last argument is 1 for a spot light and
    // 0 for an omni light.
    if (const e_ED_LightChoice form = ED_AskLightForm()) ED_CreateEntity(kind, 0, form == LIGHT_SPOT);
  } else if (kind == ENT_HIERARCHY_DUMMY && selection.size() == 1 && !selection[0].nod &&
             selection[0].Root()->kind == NK_DUMMY) {
    // With exactly one dummy selected, the command makes no new one but fills the selected one
    // with its neighbours.
    LinkNeighbours(selection[0].Root());
  } else {
    ED_CreateEntity(kind, 0, 0);
  }
}

void ED_ENT_PlaceAheadOfCamera(u32 index) {
  constexpr float DISTANCE = 1.5f;  // in half diagonals
  c_ED_entity* entity = ED_ent_list.Get(index);
  s_bound box;
  if (!ED_SEL_GetBox({index, nullptr}, &box)) return LG(LOG_ERROR, "ED_ENT_PlaceAheadOfCamera");
  // The low corner, the centre and the entity's own origin are all brought into world space, so
  // that distances and offsets between them can be used together.
  c_Vector3 low{box.min_x, box.min_y, box.min_z}, origin;
  c_Vector3 centre = (low + c_Vector3{box.max_x, box.max_y, box.max_z}) * 0.5f;
  if (c_POS* pos = entity->nod->pos) {
    for (c_Vector3* point : {&low, &centre, &origin}) pos->LocalToWorld(point, c_Vector3(*point));
  } else {
    LG(LOG_INFO, "ED_ENT_PlaceAheadOfCamera ???");
  }
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  // Puts the centre of the box, not the origin, on the line of sight; adding origin minus centre
  // makes up for a model whose origin is at its foot. With a half diagonal of 4 the centre is 6
  // ahead, so the camera is outside the box.
  entity->Command(EC_SET_POS, nullptr, camera.pos + camera.dir * (DISTANCE * centre.Dist(low)) + origin - centre);
}

// ---- names ----

namespace {

struct s_NumberedName {
  std::string base;
  u32 number = 0;
};

// Cuts a number after "#" off a name: "crate#12" gives "crate" and 12. Names such as "crate12",
// "crate#" or "#7" stay whole, with number 0.
s_NumberedName Split(const std::string& name) {
  // Nine digits fit a u32 in any case; ten might not.
  constexpr size_t MOST_DIGITS = 9;
  const size_t mark = name.find_last_not_of("0123456789");
  if (mark == std::string::npos || !mark || name[mark] != '#') return {name};
  const std::string digits = name.substr(mark + 1);
  if (digits.empty() || digits.size() > MOST_DIGITS) return {name};
  return {name.substr(0, mark), static_cast<u32>(std::stoul(digits))};
}

}  // namespace

void c_ED_ent_list::MakeUniqueName(u32 index) {
  s_NOD* root = GetNod(index);
  if (!root) return;
  // The base is taken without its number, so a copy of "crate#2" is counted among the crates and
  // doesn't become "crate#2#1".
  const std::string base = Split(root->dev_name).base;
  std::vector<u32> taken;
  bool clash = false;
  for (u32 i = 1; i < count; i++) {
    const s_NOD* other = GetNod(i);
    if (!other || i == index || !COM_TXT_strings_same_len(other->dev_name, base.c_str(), static_cast<u32>(base.size())))
      continue;
    // Comparing lengths as well keeps "crateBig" out of the numbers for "crate", although it
    // begins the same.
    if (const s_NumberedName name = Split(other->dev_name); name.base.size() == base.size())
      taken.push_back(name.number);
    clash = clash || COM_TXT_strings_same(other->dev_name, root->dev_name);
  }
  // A name that nobody else has is kept, numbered or not. After a clash the list can't be empty,
  // because the clashing name is in it, so back() below is valid.
  if (!clash) return;
  std::ranges::sort(taken);
  // Finds the first hole between numbers in use: with 0, 1 and 3 taken the hole is after 1, and
  // the new name ends in #2. Without a hole the highest number plus one is used, so a single
  // "crate" leads to "crate#1".
  const auto gap = std::ranges::adjacent_find(taken, [](u32 a, u32 b) { return b > a + 1; });
  const std::string name = FMT_Text("%s#%u", base, (gap == taken.end() ? taken.back() : *gap) + 1);
  // The field must also hold the closing zero. A name that doesn't fit is not cut; the entity
  // keeps its old one.
  if (name.size() >= sizeof root->dev_name)
    return COM_message(
        "ERROR: memory buffer for entity name overflow,\n       cannot create unigue name for entity:\n       '%s'",
        root->dev_name);
  strcpy(root->dev_name, name.c_str());
}

// ---- copies ----

// A plain model comes fresh from its file's tree: a test game may have broken the source.
static s_NOD* CopyTree(const c_ED_entity& source, u32 index) {
  s_NOD* root = source.nod;
  // Special and variant models differ from what their file gives, so they are copied from the node
  // in the scene.
  const bool plain = root->kind == NK_MODEL && !root->special && !(root->flags & NF_VARIANT);
  s_NOD* model = plain ? ED_ent_list.FindLoadedBES(source.bes.c_str()) : nullptr;
  // A copy from the file's tree then gets its settings from the scene's node. Otherwise a node
  // below a parent passes on its world matrix, because Duplicate hangs the copy under root_nod and
  // the parent's share of the place would be lost.
  s_NOD* copy = BES_NOD_Duplicate(model ? model : root, nullptr, nullptr, !model, index);
  if (root->kind == NK_MODEL) ED_SpecialObj_CopyData(model ? model : root, copy);
  if (model)
    ED_NOD_CopySettings(copy, root);
  else if (root->pos && root->pos->parent)
    BES_POS_FillMoveFromMatrix(copy->pos, root->pos->GetWorldMatrixPtr());
  return copy;
}

u32 c_ED_entity::Duplicate(u32 index) {
  if (!nod || nod->kind == NK_BACKGROUND) return 0;
  if (nod->kind == UDK_NORTHSTAR && !ED_ENT_MayAddNorthstar()) return 0;
  index = ED_ent_list.AllocEntity(index);
  if (!index) return 0;
  c_ED_entity* copy = ED_ent_list.Get(index);
  copy->bes = bes;
  copy->nod = CopyTree(*this, index);
  // The flag marks the root of an entity; CollectLinkedEntities stops at it.
  copy->nod->flags |= NF_ENTITY;
  BES_NOD_SetParent(copy->nod, ED_ent_list.root_nod);
  copy->UpdateBounds();
  ED_ent_list.MakeUniqueName(index);
  ED_scene.MarkChanged();
  return index;
}

// A copy belongs to the same group as its source, which may make one too many. It then loses its
// membership but stays in the scene; a respawn point, for instance, gets group -1.
static void LeaveFullGroup(u32 index) {
  s_NOD* root = ED_ent_list.GetNod(index);
  if (root->kind == UDK_MP_HELPER && root->data && !ED_MPHLP_CheckCount(index, nullptr, nullptr))
    *static_cast<s_GAM_MpHelperNod*>(root->data) = {};
  if (root->kind == UDK_RESPAWN_POINT && !ED_RESPGRP_ShowCount(static_cast<i32>(root->value), nullptr))
    root->value = static_cast<uptr>(-1);
  if (root->kind == UDK_SPECTATOR_CAMERA && root->data && !ED_SPECCAM_CheckEntity(index))
    static_cast<s_GAM_CameraNod*>(root->data)->character = -1;
}

std::vector<u32> c_ED_Selection::CopySelectedEntities() {
  constexpr size_t MOST_COPIES = 1000;
  ED_SEL_DropUnplaceable();
  // Vertices are taken out of the selection itself, not just skipped. Listeners are told only if
  // there were some.
  if (std::erase_if(selection, [](const s_ED_SelItem& e) { return !e.nod && e.Root()->kind == UDK_AIA_VERTEX; }))
    SelectionChanged();
  std::vector<u32> copies;
  for (const s_ED_SelItem& entry : std::vector(selection)) {
    // The limit holds for one call and counts finished copies, so entries that were skipped don't
    // use it up.
    if (copies.size() == MOST_COPIES) break;
    if (entry.nod || !ED_NOD_MayEdit(entry.Root())) continue;
    const u32 copy = ED_ent_list.Get(entry.entity)->Duplicate(0);
    if (!copy) continue;
    LeaveFullGroup(copy);
    copies.push_back(copy);
  }
  return copies;
}

u32 c_ED_Selection::DuplicateSelected(u32 copies, c_Vector3 step) {
  if (selection.empty()) return 0;
  const s_ED_Unrecorded unrecorded;
  std::vector<s_ED_SelItem> made;
  // The originals stay selected throughout, so each round copies them and not the last copies.
  // That is why the step is multiplied: a step of 2 with three copies gives offsets 2, 4 and 6.
  for (u32 round = 1; round <= copies; round++) {
    made.clear();
    for (u32 index : CopySelectedEntities()) made.push_back({index, nullptr});
    ED_ENT_CommandAll(made, EC_MOVE_BY, {{}, step * static_cast<float>(round)});
  }
  // Only the copies of the last round end up selected, as `made` is emptied at the start of each.
  DeselectAll();
  for (const s_ED_SelItem& entry : made) Select(entry);
  return static_cast<u32>(selection.size());
}

// ---- another model ----

static bool CanLoad(const char* file) {
  // No file is a valid choice: the entity then has no model.
  if (!file || !*file) return true;
  std::string name = file;
  // The path is rewritten in place, hence the copy of the caller's text.
  COM_TXT_ReleativeToDir(name.data(), FS_GetCurrent());
  return ED_ent_list.FindLoadedBES(name.c_str()) || ED_ent_list.LoadBES(name.c_str());
}

// Finds the nearest entities below a node and goes no deeper, as their own children stay with
// them. With a lamp on a table in a house, the house yields only the table.
static void CollectLinkedEntities(const s_NOD* nod, std::vector<u32>* found) {
  for (const s_NOD* child : nod->children)
    child->flags& NF_ENTITY ? found->push_back(child->entity) : CollectLinkedEntities(child, found);
}

int c_ED_ent_list::ChangeBES_File(u32 index, const char* file, int model_settings, int keep_name) {
  return ChangeBES_File(index, ENT_BES, file, model_settings, keep_name);
}

int c_ED_ent_list::ChangeBES_File(u32 index, u32 kind, const char* file, int model_settings, int keep_name) {
  const auto fail = [] { return COM_message("c_ED_ent_list::ChangeBES_File failed"), 0; };
  const s_NOD* old = GetNod(index);
  // These hold the scene or their polygon together.
  if (ED_GetNodeKindMask(old) & (KM_SECTOR | KM_AIA_VERTEX | KM_AIA_POLY)) return fail();
  if (!old || !old->pos || !old->pos->transform || !CanLoad(file)) return fail();
  // Everything the new entity takes over is copied here, because the old node is gone after
  // DeleteEntity.
  const std::string new_file = file ? file : "", name = old->dev_name;  // `file` may be the entity's own text
  s_NOD* parent = old->parent;
  const s_POS_Transform transform = *old->pos->transform;
  // With model_settings the list stays empty, and the new model keeps the settings from its file.
  const auto settings = model_settings ? std::vector<s_ED_ObjectSettings>() : ED_NOD_SaveObjectSettings(old);
  std::vector<u32> linked;
  CollectLinkedEntities(old, &linked);

  // Both guards last until the function returns, so they cover deleting, making and linking.
  const c_ED_KeepSelection keep;
  const s_ED_Unlocked unlocked;
  ED_scene.MarkChanged();
  // The slot must be free before Make can take the same index again. CanLoad was asked earlier for
  // this reason: a failure after this line leaves no entity at the index.
  DeleteEntity(index);
  if (!Make(kind, index, new_file.c_str(), 0)) return fail();

  s_NOD* root = GetNod(index);
  // The saved transform is relative to this parent, so it is written after the linking, over
  // whatever position that gave.
  Get(index)->Command(EC_SET_PARENT, nullptr, parent);
  *root->pos->transform = transform;
  // The transform was written directly, so the flags have to say that matrices derived from it are
  // out of date.
  root->pos->flags |= POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY;
  // Linked entities are found again by index and hung under the new root.
  for (u32 child : linked) Get(child)->Command(EC_SET_PARENT, nullptr, root);
  if (keep_name)
    strcpy(root->dev_name, name.c_str());
  else
    MakeUniqueName(index);
  Get(index)->UpdateBounds();
  ED_NOD_RestoreObjectSettings(root, settings);
  ED_NOD_UpdateSectors(root);
  return 1;
}
