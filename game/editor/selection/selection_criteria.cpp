// Commands that select whatever meets a condition.
#include <algorithm>

#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lightmaps.h"
#include "engine/render/sectors.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/toolbar.h"
#include "game/editor/view/modes.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"
#include "game/scene/special_objects.h"

namespace {

// Replaces the selection with the whole entities whose root passes `test`. The test runs when the
// old selection is already gone, so whoever needs something from it collects that before the call,
// as ED_SEL_SelectLightsOfSelection does.
template <class Test>
void SelectEntities(const Test& test) {
  const c_ED_SelectingMany many;
  ED_selection.DeselectAll();
  for (u32 i = 1; i < ED_ent_list.count; i++)
    if (const s_NOD* root = ED_ent_list.GetNod(i); root && test(root)) ED_selection.Select({i, nullptr});
}

using t_ObjectTest = bool (*)(const I3D_obj&);

// Selects the matching nodes of one entity, depth first. A background node ends the walk for what
// hangs below it, while an object that fails the test still has its children looked at. Child
// entities are left to the loop in SelectObjects: walked here as well, their nodes would come up
// twice, and under the wrong entity.
void SelectObjectsBelow(u32 entity, s_NOD* nod, t_ObjectTest test) {
  if (nod->flags & NF_BACKGROUND) return;
  if (nod->kind == NK_OBJECT && nod->obj && nod->obj->kind != I3D_OBJ_MEMBER && test(*nod->obj))
    ED_selection.Select({entity, nod});
  for (s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) SelectObjectsBelow(entity, child, test);
}

void SelectObjects(t_ObjectTest test) {
  const c_ED_SelectingMany many;
  ED_selection.DeselectAll();
  for (u32 i = 1; i < ED_ent_list.count; i++)
    if (s_NOD* root = ED_ent_list.GetNod(i)) SelectObjectsBelow(i, root, test);
}

// Follows the object's chain of sector links, since one object can be linked to several sectors.
// At the end of the chain `link` is null, which gives false.
bool IsInSector(const s_NOD* nod, const c_SPO_Sector* sector) {
  if (nod->kind != NK_OBJECT || !nod->obj || nod->flags & (NF_BACKGROUND | NF_NO_SECTORS)) return false;
  const s_I3D_obj_seclink* link = nod->obj->sectors;
  while (link && link->sector != sector) link = link->next;
  return link;
}

}  // namespace

void ED_SelectObjForLM() {
  SelectObjects([](const I3D_obj& obj) {
    return obj.baked.empty() && LMG_KeepsLight(obj.nod) && !ED_NOD_HasSpecialData(ED_SEL_EntryOf(obj.nod).Root());
  });
}

void ED_SelectObjWithLM() {
  SelectObjects([](const I3D_obj& obj) { return !obj.baked.empty(); });
}

void ED_SelectObj_SubDynFlNoPHS() {
  SelectObjects([](const I3D_obj& obj) { return obj.flags & I3D_OBJ_DYNAMIC && !obj.nod->phs; });
}

void ED_SelectObj_BESesMovePhs() { SelectEntities(ED_NOD_HasMovingPhysics); }
void GAM_ED_SelectAllDynamicObjects() { SelectEntities(ED_NOD_HasPhysics); }

// Tests a range of types, so the sound types must stay together in their enumeration, between
// ED_SOT_SOUND_SECTOR and ED_SOT_SOUND_INCLUDER.
void GAM_ED_SelectSndsecEntities() {
  SelectEntities([](const s_NOD* root) {
    return root->special && root->special->type >= ED_SOT_SOUND_SECTOR && root->special->type <= ED_SOT_SOUND_INCLUDER;
  });
}

void GAM_ED_SelectObjectsOfSelectedSector() {
  const auto& selection = ED_selection.entries;
  const auto first = std::ranges::find_if(selection, [](const s_ED_SelItem& e) { return ED_NOD_GetSector(e.Node()); });
  if (first == selection.end()) return;
  // Fetched before DeselectAll: `selection` refers to the live entries, so `first` must not be
  // used once they are removed.
  const c_SPO_Sector* sector = ED_NOD_GetSector(first->Node());
  const c_ED_SelectingMany many;
  ED_selection.DeselectAll();
  ED_NOD_ForTree(ED_ent_list.root_nod, [sector](s_NOD* nod) {
    if (IsInSector(nod, sector)) ED_selection.Select({ED_SEL_EntryOf(nod).entity, nullptr});
  });
}

void GAM_ED_SelectAllWithSameProps() {
  if (ED_selection.entries.size() != 1) return COM_message("Multiselection not allowed.");
  // Looked up while the node is still selected; for an empty selection GetFirstNode returns null.
  const s_NOD* reference = ED_selection.GetFirstNode();
  const c_ED_SelectingMany many;
  ED_selection.DeselectAll();
  ED_NOD_ForTree(ED_ent_list.root_nod, [reference](s_NOD* nod) {
    if (ED_NOD_SamePortalProps(reference, nod)) ED_selection.Select(ED_SEL_EntryOf(nod));
  });
}

void GAM_ED_SelectCameraSector() {
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  // Happens before the search, so a camera that is in no sector leaves nothing selected.
  ED_selection.DeselectAll();
  if (c_SPO_Sector* sector = COM_SPO_FindSectorFromPoint(&camera.pos))
    ED_selection.Select(ED_SEL_EntryOf(COM_SPO_GetSPOSectorNOD(sector)));
}

void GAM_ED_DoRandomSelection() {
  constexpr size_t FEW = 9;  // may all go; of more, at most the half
  const auto& selection = ED_selection.entries;
  if (selection.empty()) return;
  const auto below = [](size_t limit) { return static_cast<size_t>(crt_rand()) % limit; };
  // The number of draws lies between 1 and the limit: with 9 entries up to 9, with 10 at most 10 /
  // 2 = 5. The size is asked anew for each draw, because the list shrinks meanwhile.
  for (size_t left = below(selection.size() > FEW ? selection.size() / 2 : selection.size()) + 1; left; left--)
    ED_selection.Deselect(selection[below(selection.size())]);
}

void ED_SEL_SelectLightsOfSelection() {
  // Collected first, because SelectEntities empties the selection that this list is made from.
  // Lights are matched by their data pointer, so one that is listed twice does no harm.
  std::vector<s_lig_light*> lights;
  for (const s_ED_SelItem& entry : ED_selection.entries) ED_NOD_CollectLights(entry.Node(), &lights);
  SelectEntities([&](const s_NOD* root) { return root->kind == NK_LIGHT && std::ranges::count(lights, root->data); });
}

// Flips the mode at each call instead of setting a given one. With `update_toolbar` false the
// button is not touched.
void Sel_mode(bool update_toolbar) {
  ED_sub_select = !ED_sub_select;
  OSI_Set(ED_sub_select ? "Sel_mode: SUBENTITY" : "Sel_mode: ENTITY");
  if (update_toolbar) ED_TB_CheckButton(TOOL_SUB_SELECT, ED_sub_select);
  ED_GetModeName();
}
