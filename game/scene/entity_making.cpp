// Entities that come into the scene: made, copied, or with another model.
#include <algorithm>
#include <cstring>

#include "base/format.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "game/scene/entity_commands.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"
#include "game/scene/scene_queries.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/special_objects.h"

// Brings entities into list slots in three ways: made by kind and file, copied from another
// entity, or rebuilt with a different model. AllocEntity hands out the slot first, and index 0
// means failure all the way up; a slot whose Create fails is deleted again. A model change is a
// delete followed by ED_ENT_Make on the same index, so whatever refers to the entity by number
// still finds it. MakeUniqueName then settles names that clash, and ED_scene_watcher hears of
// copies and model changes.
u32 ED_ENT_Make(u32 kind, u32 index, const char* file, u32 extra) {
  index = ED_ent_list.AllocEntity(index);
  if (!index || ED_ent_list.Get(index)->Create(index, kind, file, extra)) return index;
  ED_ent_list.DeleteEntity(index);
  return 0;
}

// A missing file is refused before a slot is taken. A null or empty path goes on to ED_ENT_Make,
// since a model may be made without a file.
u32 ED_ENT_MakeFromFile(u32 kind, u32 index, const char* file) {
  const bool stands_in = file && ED_ent_list.FindLoadedBES(file);  // a marked box may have its name
  if (!file || !*file || stands_in || BF_FileExist(file)) return ED_ENT_Make(kind, index, file, 0);
  LG(LOG_ERROR, "ED_OBJ_Insert: %s not found", file);
  COM_message("ED_OBJ_Insert: %s not found", file);
  return 0;
}

bool ED_ENT_MayAddNorthstar() {
  if (!ED_ENT_FindNextOfKind(1, UDK_NORTHSTAR)) return true;
  COM_message("ERROR: Northstar already in scene.");
  return false;
}

// ---- names ----

namespace {

struct s_NumberedName {
  std::string base;
  u32 number = 0;
};

// "crate#12" gives "crate" and 12. "crate12", "crate#" and "#12" stay whole with number 0, because
// the mark needs text before it and digits after it.
s_NumberedName Split(const std::string& name) {
  constexpr size_t MOST_DIGITS = 9;
  const size_t mark = name.find_last_not_of("0123456789");
  if (mark == std::string::npos || !mark || name[mark] != '#') return {name};
  const std::string digits = name.substr(mark + 1);
  // Nine digits end at 999999999, so neither stoul nor the later + 1 can overflow a u32.
  if (digits.empty() || digits.size() > MOST_DIGITS) return {name};
  return {name.substr(0, mark), static_cast<u32>(std::stoul(digits))};
}

}  // namespace

// Spares most names the whole comparison. Small and capital letters are alike.
static bool MayBegin(const char* name, const std::string& base) {
  // Clears the one bit in which ASCII capital and small letters differ. A few other pairs pass
  // too, which is harmless as the full comparison follows.
  constexpr char BUT_FOR_CASE = ~0x20;
  return base.empty() || (((name[0] ^ base[0]) | (name[base.size() - 1] ^ base.back())) & BUT_FOR_CASE) == 0;
}

// Keeps the name unless another entity has the same one. Otherwise it takes the number after the
// first run: with 0, 1 and 3 taken, "crate" becomes "crate#2"; with only 5 taken, "crate#5"
// becomes "crate#6".
void c_ED_ent_list::MakeUniqueName(u32 index) {
  s_NOD* root = GetNod(index);
  if (!root) return;
  const std::string base = Split(root->dev_name).base;
  std::vector<u32> taken;
  bool clash = false;
  for (u32 i = 1; i < count; i++) {
    const s_NOD* other = GetNod(i);
    if (!other || i == index || !MayBegin(other->dev_name, base) ||
        !COM_TXT_strings_same_len(other->dev_name, base.c_str(), static_cast<u32>(base.size())))
      continue;
    // Only the beginning was compared so far; "crateBig" also begins with "crate" and drops out
    // here by its length.
    if (const s_NumberedName name = Split(other->dev_name); name.base.size() == base.size())
      taken.push_back(name.number);
    clash = clash || COM_TXT_strings_same(other->dev_name, root->dev_name);
  }
  // A clashing name splits like this one and so has put its number into `taken`, which makes
  // back() below valid.
  if (!clash) return;
  std::ranges::sort(taken);
  const auto gap = std::ranges::adjacent_find(taken, [](u32 a, u32 b) { return b > a + 1; });
  const std::string name = FMT_Text("%s#%u", base, (gap == taken.end() ? taken.back() : *gap) + 1);
  if (name.size() >= sizeof root->dev_name)
    return COM_message(
        "ERROR: memory buffer for entity name overflow,\n       cannot create unigue name for entity:\n       '%s'",
        root->dev_name);
  strcpy(root->dev_name, name.c_str());
}

// ---- copies ----

// A plain model comes fresh from its file's tree: a test game may have broken the source. The scene alone has the
// missing parts.
static s_NOD* CopyTree(const c_ED_entity& source, u32 index) {
  s_NOD* root = source.nod;
  const bool plain =
      root->kind == NK_MODEL && !root->special && !(root->flags & NF_VARIANT) && !GAM_IsPlaceholder(root);
  s_NOD* model = plain ? ED_ent_list.FindLoadedBES(source.bes.c_str()) : nullptr;
  s_NOD* copy = BES_NOD_Duplicate(model ? model : root, nullptr, !model, index);
  if (root->kind == NK_MODEL) ED_SpecialObj_CopyData(model ? model : root, copy);
  // A copy of the scene's own node has a transform relative to the source's parent. Duplicate
  // hangs the copy under the scene root, so there the world matrix becomes its move.
  if (model)
    ED_NOD_CopySettings(copy, root);
  else if (root->pos && root->pos->parent)
    BES_POS_FillMoveFromMatrix(copy->pos, root->pos->GetWorldMatrixPtr());
  return copy;
}

// The refusals come before AllocEntity, so they leave no slot to give back. The copy goes under
// the scene root even when its source hangs on another entity.
u32 c_ED_entity::Duplicate(u32 index) {
  if (!nod || nod->kind == NK_BACKGROUND) return 0;
  if (nod->kind == UDK_NORTHSTAR && !ED_ENT_MayAddNorthstar()) return 0;
  index = ED_ent_list.AllocEntity(index);
  if (!index) return 0;
  c_ED_entity* copy = ED_ent_list.Get(index);
  copy->bes = bes;
  copy->nod = CopyTree(*this, index);
  copy->nod->flags |= NF_ENTITY;
  BES_NOD_SetParent(copy->nod, ED_ent_list.root_nod);
  copy->UpdateBounds();
  ED_ent_list.MakeUniqueName(index);
  ED_scene_watcher->OnChanged();
  return index;
}

// ---- another model ----

static bool CanLoad(const char* file) {
  if (!file || !*file) return true;
  std::string name = file;
  COM_TXT_ReleativeToDir(name.data(), FS_GetCurrent());
  // Loading here means that a bad file is found while the old entity still exists.
  return ED_ent_list.FindLoadedBES(name.c_str()) || ED_ent_list.LoadBES(name.c_str());
}

// Holds numbers instead of node pointers, because the part's node is deleted with the old model.
struct s_Linked {
  u32 entity = 0;
  u64 part = 0;  // that it hangs on; 0: the model itself
};
// Stops at each entity root, so entities further down stay with the one they hang on. Entity 7 on
// a part with id 40 gives {7, 40}, directly on the model {7, 0}.
static void CollectLinkedEntities(const s_NOD* nod, std::vector<s_Linked>* found) {
  for (const s_NOD* child : nod->children) {
    if (child->flags & NF_ENTITY)
      found->push_back({child->entity, nod->flags & NF_ENTITY ? 0 : nod->id});
    else
      CollectLinkedEntities(child, found);
  }
}

bool c_ED_ent_list::ChangeBES_File(u32 index, const char* file, bool model_settings, bool keep_name) {
  return ChangeBES_File(index, ENT_BES, file, model_settings, keep_name);
}

bool c_ED_ent_list::ChangeBES_File(u32 index, u32 kind, const char* file, bool model_settings, bool keep_name) {
  const auto fail = [] {
    COM_message("c_ED_ent_list::ChangeBES_File failed");
    return false;
  };
  const s_NOD* old = GetNod(index);
  // These hold the scene or their polygon together.
  if (ED_GetNodeKindMask(old) & (KM_SECTOR | KM_AIA_VERTEX | KM_AIA_POLY)) return fail();
  if (!old || !old->pos || !old->pos->transform || !CanLoad(file)) return fail();
  const std::string new_file = file ? file : "", name = old->dev_name;  // `file` may be the entity's own text
  s_NOD* parent = old->parent;
  const s_POS_Transform transform = *old->pos->transform;
  const auto settings = model_settings ? std::vector<s_ED_ObjectSettings>() : ED_NOD_SaveObjectSettings(old);
  std::vector<s_Linked> linked;
  CollectLinkedEntities(old, &linked);

  const s_ED_Unlocked unlocked;
  ED_scene_watcher->OnChanged();
  ED_scene_watcher->OnRemake(false);
  // Frees the slot for the same index. The linked entities move to the scene root and so outlive
  // the old model.
  DeleteEntity(index);
  const u32 made = ED_ENT_Make(kind, index, new_file.c_str(), 0);
  // Comes before the test of `made`, so that the call with false is matched on failure too.
  ED_scene_watcher->OnRemake(true);
  if (!made) return fail();

  s_NOD* root = GetNod(index);
  // Link recomputes the local transform to keep the world place, so the saved one, which is
  // relative to this parent, must be written afterwards.
  Get(index)->Command(EC_SET_PARENT, nullptr, parent);
  *root->pos->transform = transform;
  root->pos->flags |= POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY;
  // The model has to stand in its final place by now, since Link works out each child's local
  // transform from it. A child whose part is absent from the new model hangs on the root.
  for (const auto& [child, part] : linked) {
    s_NOD* const same = part ? GetSubEntity(index, part) : nullptr;
    Get(child)->Command(EC_SET_PARENT, nullptr, same ? same : root);
  }
  if (keep_name)
    strcpy(root->dev_name, name.c_str());
  else
    MakeUniqueName(index);
  Get(index)->UpdateBounds();
  ED_NOD_RestoreObjectSettings(root, settings);
  ED_NOD_UpdateSectors(root);
  return true;
}
