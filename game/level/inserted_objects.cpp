/*
 * Puts duplicates of model files below nodes of the scene and keeps an item for each, so that they
 * can be found, removed and saved. Insert shares one loaded model among the items of the same
 * file, hangs the duplicate on its parent and enters it in ED_ent_list. Remove goes through
 * Forget, which takes the item and the entity away before the node is released. Load reads back
 * what Save wrote and runs each object through Insert again, so parents have to come before their
 * children.
 */
#include "game/level/inserted_objects.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ranges>

#include "base/hash.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/block_fields.h"
#include "engine/files/paths.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "game/core/forget.h"
#include "game/core/retire.h"
#include "game/core/script/load.h"
#include "game/level/object_scripts.h"
#include "game/level/save_format.h"
#include "game/scene/entity_list.h"

c_GAM_InsertedBES_list GAM_inserted_objects;

namespace {

// An object as a saved game holds it.
struct s_SavedObject {
  u32 parent_entity = 0;
  u64 parent_id = 0;
  std::string file;
  u32 no_entity = 0;
  u32 entity = 0;
  s_POS_Transform transform;
  u32 has_script = 0;
  std::string name;

  // Serves both writing and reading, so the order here is the format. On reading, has_name starts
  // at 0 and is overwritten by the stored value before it decides whether a name follows.
  void Layout(const auto& io) {
    io(NAMED(parent_entity, parent_id, file, no_entity));
    if (!no_entity) io(NAMED(entity, transform.position, transform.rotation, transform.scale, has_script));
    u32 has_name = !name.empty();
    io(NAMED(has_name));
    if (has_name) io(NAMED(name));
  }
  // Parent 0 stands for the root of the scene. A null result makes Insert fail, so an object whose
  // parent is gone is left out with a warning.
  s_NOD* FindParent() const {
    if (!parent_entity) return ED_ent_list.root_nod;
    s_NOD* const root = ED_ent_list.GetNod(GAM_SAV_FindEntity(parent_entity));
    return root ? BES_FindSubEntity(root, parent_id) : nullptr;
  }
};

// Takes the file name by value because the extension is cut off in place.
void RestoreScript(s_NOD* nod, std::string file) {
  COM_TXT_CutFilenameExtension(file.data());
  if (const u32 script = GAM_SCR_LoadIfThere(file.c_str(), "inserted")) GAM_OBJSCR_AddLink(nod, script, 0);
}

}  // namespace

// An item of the same file lends its model, so a file is loaded once while anything made from it
// is listed. The deleter releases the model with its last user.
std::shared_ptr<s_NOD> c_GAM_InsertedBES_list::GetModel(const char* file) const {
  const auto same = std::ranges::find_if(items, [&](const auto& item) { return item->file == file; });
  if (same != items.end()) return (*same)->model;
  const bool marks = !strcmp(file, GAM_MARKER);
  if (!marks && !BF_FileExist(file)) return nullptr;
  return {marks ? BES_LoadPlaceholder(file) : BES_Load(file, 0), BES_ReleaseNOD};
}

// An item of the current round does not count, so two alike things inserted in one round both
// stay.
s_NOD* c_GAM_InsertedBES_list::FindFormer(const s_NOD* parent, const std::string& file, const std::string& name) const {
  const auto former = std::ranges::find_if(items, [&](const auto& item) {
    return item->lasts && item->round < round && item->nod->parent == parent && item->file == file &&
           item->name == name;
  });
  return former == items.end() ? nullptr : (*former)->nod;
}

s_NOD* c_GAM_InsertedBES_list::Insert(s_NOD* parent, const char* file, bool no_entity, const char* name, u32 entity,
                                      bool lasts) {
  // This share of the model keeps it loaded even if Remove below drops the last item that used it.
  const std::shared_ptr<s_NOD> model = parent ? GetModel(file) : nullptr;
  if (!model) return nullptr;
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::node) GAM_inserted_objects.Forget(static_cast<s_NOD*>(const_cast<void*>(gone)));
  });
  // Moved into the item at the end, so the room stays taken as long as the item exists.
  c_FS_ForeignRoom room;
  if ((SCR_IsForeign() || FS_IsForeign(file)) && model->model && !room.Take(model->model->bytes_each)) {
    LG(LOG_ERROR, "%s is not inserted: the user map has too many or too large things", file);
    return nullptr;
  }
  if (s_NOD* const former = lasts ? FindFormer(parent, file, name ? name : "") : nullptr) {
    entity = former->entity;  // the other machines know it by that
    GAM_OBJSCR_Release(former);
    Remove(former);
    if (!SCR_H(parent)) return nullptr;  // its script has removed that, too
  }
  s_NOD* const nod = BES_NOD_Duplicate(model.get(), nullptr, false, 0);
  if (name && *name) {
    NOD_SetName(nod, name);
    // The id has to follow the name: Save stores the parent's id for whatever hangs on this node,
    // and FindParent searches by it.
    nod->id = COM_HashString(name);
  }
  BES_NOD_SetParent(nod, parent);
  if (nod->pos) nod->pos->SetParent(parent->pos);
  ED_ent_list.visitors.push_back(nod);
  if (!no_entity && ED_ent_list.AddNodAsEntity(nod, entity)) ED_ent_list.Get(nod->entity)->bes = file;
  items.push_back(std::make_unique<s_GAM_InsertedBES>(
      s_GAM_InsertedBES{model, nod, file, no_entity, name && *name ? name : "", lasts, round, std::move(room)}));
  return nod;
}

bool c_GAM_InsertedBES_list::Forget(s_NOD* nod) {
  const auto found = std::ranges::find_if(items, [nod](const auto& item) { return item->nod == nod; });
  if (found == items.end()) return false;
  std::unique_ptr<s_GAM_InsertedBES> item = std::move(*found);
  items.erase(found);
  GM_Retire(&item);  // the node still has parts of the model
  // The number may belong to another node by now, whose entity must stay.
  if (ED_ent_list.GetNod(nod->entity) == nod) ED_ent_list.RemoveEntityKeepNode(nod->entity);
  nod->flags &= ~NF_ENTITY;
  std::erase(ED_ent_list.visitors, nod);
  return true;
}

void c_GAM_InsertedBES_list::Remove(s_NOD* nod) {
  if (Forget(nod)) BES_ReleaseNOD(nod);
}

void c_GAM_InsertedBES_list::Clear(bool lasting_too) {
  // Goes from the end, so children go before their parents. One Remove can take several items: if
  // the one at 4 takes 2 and 3 with it, the size is 2 and the places 3 and 2 are skipped.
  for (size_t i = items.size(); i-- > 0;)
    if (i < items.size() && (lasting_too || !items[i]->lasts)) Remove(items[i]->nod);
}

// What hangs on a weapon or a loose item is hung there again by the script that has done it.
static bool StandsInScene(const std::unique_ptr<s_GAM_InsertedBES>& item) {
  return BES_NOD_Is_Child(ED_ent_list.root_nod, item->nod);
}

void c_GAM_InsertedBES_list::Save(const s_SAV_Writer& out) const {
  out.Each("items", items | std::views::filter(StandsInScene), [&](const auto& item) {
    const s_NOD* const nod = item->nod;
    s_SavedObject saved;
    // A parent without an entity gives a negative index; it is stored as 0, which FindParent reads
    // as the root.
    saved.parent_entity = static_cast<u32>(std::max(ED_GetEntityIndexOfNod(nod->parent), 0));
    saved.parent_id = nod->parent->id;
    saved.file = item->file;
    saved.no_entity = item->no_entity;
    saved.name = item->name;
    if (!item->no_entity) {
      saved.entity = nod->entity;
      saved.transform = *nod->pos->transform;
      saved.has_script = nod->obj_script != nullptr;
    }
    saved.Layout(out);
  });
}

void c_GAM_InsertedBES_list::Load(const s_SAV_Reader& in) {
  in.Each("items", [&] {
    s_SavedObject saved;
    saved.Layout(in);
    if (in.Failed()) return;
    // If the saved number 57 is in use, 0 asks for any other. When the node then gets 80, the pair
    // 57 and 80 is reported below, for references in the save that still say 57.
    const u32 free_number = ED_ent_list.Get(saved.entity) ? 0 : saved.entity;
    s_NOD* const nod = Insert(saved.FindParent(), saved.file.c_str(), saved.no_entity, saved.name.c_str(), free_number);
    if (!nod) return LG(LOG_WARNING, "Saved game: %s cannot be inserted again", saved.file);
    if (!saved.no_entity && nod->entity != saved.entity) GAM_SAV_RenumberEntity(saved.entity, nod->entity);
    const s_POS_Transform& t = saved.transform;
    // Numbers from the file that are not finite are not applied; the node then keeps the placement
    // it was inserted with.
    if (!saved.no_entity && nod->pos && nod->pos->transform && IsFinite(t.position) && IsFinite(t.rotation) &&
        IsFinite(t.scale)) {
      nod->pos->SetPos(t.position);
      nod->pos->SetRot(t.rotation);
      nod->pos->SetScale(t.scale.x, t.scale.y, t.scale.z);
    }
    if (saved.has_script) RestoreScript(nod, saved.file);
    BES_UpdateSecList(nod);
  });
}
