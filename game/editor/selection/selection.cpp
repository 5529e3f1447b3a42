/*
 * Keeps the list of selected entities and parts, and answers what an operation may do with it. An
 * entry is an entity number with an optional node, and a s_NodRef is its lasting name for the time
 * when nodes are replaced. Changes go through Select and Deselect, which write journal records,
 * and end in SelectionChanged, which raises a serial and refreshes the helpers. The serial also
 * tells the cached set of nodes when it is out of date. Deleting, hiding and measuring work on the
 * same list.
 */
#include "game/editor/selection/selection.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/scene/node.h"
#include "engine/scene/waypoints.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor_tools/special_object_guides.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_commands.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"
#include "game/scene/scene_queries.h"
#include "game/scene/selection_groups.h"

u32 ED_selection_serial;
bool ED_sub_select;

// ---- entries and their names ----

s_NOD* s_ED_SelItem::Root() const { return ED_ent_list.GetNod(entity); }
s_NOD* s_ED_SelItem::Node() const { return nod ? nod : Root(); }
s_NodRef s_ED_SelItem::Name() const { return {entity, nod ? nod->id : 0}; }

// Id 0 names the whole entity. A part that is gone gives an empty entry and not the entity, so
// that nothing larger than was named gets selected.
s_ED_SelItem ED_SEL_Find(const s_NodRef& name) {
  if (!ED_ent_list.GetNod(name.entity)) return {};
  if (!name.id) return {name.entity, nullptr};
  s_NOD* nod = ED_ent_list.GetSubEntity(name.entity, name.id);
  return nod ? s_ED_SelItem{name.entity, nod} : s_ED_SelItem{};
}

// A node outside any numbered entity, such as the scene's root, gives an empty entry. The root of
// an entity stands for the whole, so its node is left null.
s_ED_SelItem ED_SEL_EntryOf(s_NOD* nod) {
  const i32 index = ED_GetEntityIndexOfNod(nod);
  if (index <= 0) return {};
  return {static_cast<u32>(index), nod->flags & NF_ENTITY ? nullptr : nod};
}

std::vector<s_NodRef> ED_SEL_Names() {
  std::vector<s_NodRef> names;
  for (const s_ED_SelItem& entry : ED_selection.entries) names.push_back(entry.Name());
  return names;
}

std::vector<s_ED_SelItem> ED_SEL_GetMovable() {
  std::vector<s_ED_SelItem> entries = ED_selection.entries;
  std::erase_if(entries, [](const s_ED_SelItem& entry) {
    return !ED_NOD_MayEdit(entry.Root()) || ED_ent_list.Get(entry.entity)->IsLocked(entry.nod);
  });
  // What hangs on another one of them goes along with it.
  std::unordered_set<const s_NOD*> nodes;
  // The set is built after locked entries are gone. If a locked model and a lamp hanging on it are
  // both selected, the lamp stays in the result, since nothing else will carry it.
  for (const s_ED_SelItem& entry : entries) nodes.insert(entry.Node());
  std::erase_if(entries, [&](const s_ED_SelItem& entry) {
    const s_NOD* above = entry.Node()->parent;
    while (above && !nodes.contains(above)) above = above->parent;
    return above != nullptr;
  });
  return entries;
}

// A whole dummy stands for the entities in its tree, itself included; parts don't count. The
// result keeps the order of selection, with each entity named once even if it is selected and also
// lies below a selected dummy.
std::vector<u32> ED_SEL_GetWhole() {
  std::vector<u32> whole;
  std::unordered_set<u32> known;
  const auto add = [&](const s_NOD* nod) {
    const bool is_own = nod->flags & NF_ENTITY && nod->kind != UDK_AIA_VERTEX;  // corners belong to their areas
    if (is_own && known.insert(nod->entity).second) whole.push_back(nod->entity);
  };
  for (const s_ED_SelItem& entry : ED_selection.entries) {
    if (entry.nod) continue;
    if (entry.Root()->kind == NK_DUMMY)
      ED_NOD_ForTree(entry.Root(), add);
    else
      add(entry.Root());
  }
  return whole;
}

c_ED_KeepSelection::c_ED_KeepSelection() : names(ED_SEL_Names()) {}

// Entries are looked up by name again, because the nodes may have been replaced meanwhile. They
// are put in directly and not through Select, so no journal records arise, and names that lead
// nowhere are dropped.
c_ED_KeepSelection::~c_ED_KeepSelection() {
  ED_selection.entries.clear();
  for (const s_NodRef& name : names)
    if (const s_ED_SelItem entry = ED_SEL_Find(name); entry.entity) ED_selection.entries.push_back(entry);
  ED_selection.SelectionChanged();
}

// ---- choosing ----

static u32 waiting;
static bool has_changed;

static void RefreshHelpers() {
  if (waiting || !has_changed) return;
  waiting++;  // the refresh may change the selection itself
  ED_SpecialObj_RefreshHelpers();
  waiting--;
  // Cleared after the refresh, so that changes made by the refresh itself don't ask for another
  // one.
  has_changed = false;
}

void c_ED_Selection::SelectionChanged() {
  ED_selection_serial++;
  has_changed = true;
  RefreshHelpers();
}

c_ED_SelectingMany::c_ED_SelectingMany() { waiting++; }
c_ED_SelectingMany::~c_ED_SelectingMany() {
  waiting--;
  RefreshHelpers();
}

// Has to run while the entity list still knows the root, because whole entries are recognised
// through it. It raises the serial without refreshing the helpers or writing a record, since the
// node is just going away.
void ED_SEL_ForgetNode(s_NOD* nod) {
  const auto goes = [nod](const s_ED_SelItem& entry) { return entry.nod == nod || entry.Root() == nod; };
  if (goes(ED_selection.marked)) ED_selection.marked = {};
  if (std::erase_if(ED_selection.entries, goes)) ED_selection_serial++;
}

void ED_SEL_ForgetScene() {
  ED_selection.entries.clear();
  ED_selection.last_picked = 0;
  ED_selection.marked = {};
  ED_selection_serial++;
}

static void Record(const s_ED_SelItem& entry, u32 of_entity, u32 of_sub) {
  ED_scene.Add({.type = entry.nod ? of_sub : of_entity, .node = entry.Name()});
}

// An empty entry fails here for want of a root, so Select can be given the result of a failed
// ED_SEL_Find. The root's flag also blocks its parts.
static bool IsSelectable(const s_ED_SelItem& entry) {
  const s_NOD *root = entry.Root(), *sub = entry.nod;
  if (!root || root->flags & NF_NOT_SELECTABLE) return false;
  return !sub || !(sub->flags & NF_NOT_SELECTABLE || (sub->kind == NK_OBJECT && !sub->obj));
}

void c_ED_Selection::Select(s_ED_SelItem entry) {
  if (!IsSelectable(entry) || IsSelected(entry)) return;
  entries.push_back(entry);
  nodes.insert(entry.Node());
  // IsSelected has just brought the set up to date, so adding one node suffices. If the serial is
  // 7, the set is marked 8, and SelectionChanged makes it 8. Without this, each of many selections
  // would rebuild the whole set.
  nodes_serial = ED_selection_serial + 1;  // the serial that this change gets
  Record(entry, JT_SELECT, JT_SELECT_SUB);
  SelectionChanged();
}

void c_ED_Selection::Deselect(s_ED_SelItem entry) {
  const auto found = std::find(entries.rbegin(), entries.rend(), entry);  // undoing begins with the last one
  if (found != entries.rend()) {
    // A reverse iterator's base() lies one element further on, so the step with next is needed to
    // erase the element that was found and not its neighbour.
    entries.erase(std::next(found).base());
    Record(entry, JT_DESELECT, JT_DESELECT_SUB);
  }
  SelectionChanged();
}

void c_ED_Selection::DeselectAll() {
  for (const s_ED_SelItem& entry : entries) Record(entry, JT_DESELECT, JT_DESELECT_SUB);
  entries.clear();
  SelectionChanged();
}

void c_ED_Selection::AddToSelection(u32 group) {
  if (group >= ED_sel_groups.groups.size()) return;
  const c_ED_SelectingMany many;
  // The members are copied, so the loop doesn't depend on the group staying as it is while entries
  // are selected.
  for (const s_NodRef& member : std::vector(ED_sel_groups.groups[group].members)) Select(ED_SEL_Find(member));
}

void c_ED_Selection::SelectOnly(u32 group) {
  // Checked here as well as in AddToSelection, because otherwise a wrong group number would empty
  // the selection.
  if (group >= ED_sel_groups.groups.size()) return;
  DeselectAll();
  AddToSelection(group);
}

const std::unordered_set<const s_NOD*>& c_ED_Selection::SelectedNodes() const {
  // Comparing the sizes catches entries that were added or erased when the serial hasn't been
  // raised yet.
  if (nodes_serial == ED_selection_serial && nodes.size() == entries.size()) return nodes;
  nodes_serial = ED_selection_serial;
  nodes.clear();
  for (const s_ED_SelItem& entry : entries) nodes.insert(entry.Node());
  return nodes;
}

bool c_ED_Selection::IsSelected(const s_ED_SelItem& entry) const {
  return entry.Node() && SelectedNodes().contains(entry.Node());
}

void c_ED_Selection::RemoveEntityFromSelection(u32 index) {
  if (std::erase_if(entries, [index](const s_ED_SelItem& entry) { return entry.entity == index; })) SelectionChanged();
}

// Also true for a node below a selected one, as it goes up through the parents until it meets one
// from the set.
bool ED_SEL_IsNodeSelected(const s_NOD* nod) {
  const auto& selected = ED_selection.SelectedNodes();
  while (nod && !selected.contains(nod)) nod = nod->parent;
  return nod != nullptr;
}

u32 ED_SEL_GetKindMask() {
  constexpr u32 FOR_SEVERAL = KM_LIGHT | KM_SPOT_LIGHT | KM_OBJECT_LODS | KM_EFFECT_EVENT | KM_OBJECT | KM_WAYPOINT |
                              KM_MODEL | KM_COMMON | KM_FAUNA | KM_PORTAL | KM_SECTOR | KM_SOUND_SECTOR |
                              KM_SOUND_PORTAL | KM_RAIN | KM_SOUND_OCCLUDER;
  const auto& entries = ED_selection.entries;
  if (entries.empty()) return 0;
  // A single entry keeps all its kinds; several start from the kinds that can be handled together.
  // The loop then leaves only the bits that all entries share, so a mixed selection can end at 0.
  u32 mask = entries.size() == 1 ? ~0u : FOR_SEVERAL;
  for (const s_ED_SelItem& entry : entries) mask &= ED_GetNodeKindMask(entry.Node());
  return mask;
}

// ---- the first entry ----

s_NOD* c_ED_Selection::GetFirstNode() const { return entries.empty() ? nullptr : entries[0].Node(); }
const char* c_ED_Selection::GetFirstName() const { return entries.empty() ? nullptr : GetFirstNode()->dev_name; }

// Without a node or a transform `out` keeps its old value, so callers have to set it beforehand.
static void GetPart(const s_NOD* nod, c_Vector3 s_POS_Transform::*part, c_Vector3* out) {
  if (nod && nod->pos && nod->pos->transform) *out = *nod->pos->transform.*part;
}
void c_ED_Selection::GetFirstPosition(c_Vector3* out) const {
  GetPart(GetFirstNode(), &s_POS_Transform::position, out);
}
void c_ED_Selection::GetFirstRotation(c_Vector3* out) const {
  GetPart(GetFirstNode(), &s_POS_Transform::rotation, out);
}
void c_ED_Selection::GetFirstScale(c_Vector3* out) const { GetPart(GetFirstNode(), &s_POS_Transform::scale, out); }

// ---- what operations must not touch ----

static void Drop(bool (*unwanted)(const s_ED_SelItem&)) {
  // Deselect erases from the list, hence the copy. The helpers are refreshed at most once, after
  // the last entry, though each deselection gets its own record.
  const c_ED_SelectingMany many;
  for (const s_ED_SelItem& entry : std::vector(ED_selection.entries))
    if (unwanted(entry)) ED_selection.Deselect(entry);
}

void ED_SEL_DropPortalEntries() {
  Drop([](const s_ED_SelItem& e) { return e.nod && (e.nod->kind == NK_PORTAL || e.nod->kind == NK_OCCLUDER); });
}

void ED_SEL_DropTopSectorEntries() {
  Drop([](const s_ED_SelItem& e) { return e.Node()->kind == NK_SECTOR && e.Node()->parent == ED_ent_list.root_nod; });
}

void ED_SEL_DropBackgroundEntries() {
  Drop([](const s_ED_SelItem& e) { return e.Node()->kind == NK_BACKGROUND; });
}

void ED_SEL_DropVariantEntries() {
  // The root is tested, so parts of a variant are dropped as well.
  Drop([](const s_ED_SelItem& e) { return e.Root()->kind == NK_MODEL && e.Root()->flags & NF_VARIANT; });
}

void ED_SEL_DropUnplaceable() {
  ED_SEL_DropPortalEntries();
  ED_SEL_DropTopSectorEntries();
}

// ---- deleting and hiding ----

// The only nodes inside an entity that can go alone.
static bool IsLoosePortalOfWorld(const s_NOD* nod) {
  if (nod->kind != NK_PORTAL || !nod->data || static_cast<const s_BES_Portal*>(nod->data)->twin) return false;
  const s_NOD* sector = nod->parent;
  return sector && sector->kind == NK_SECTOR && sector->data &&
         static_cast<const s_BES_Sector*>(sector->data)->spo == ED_GetWorldSector();
}

static void Delete(const s_ED_SelItem& entry, c_ED_SectorChanges* sectors) {
  sectors->Collect(entry.Root());
  // The parent's entity has to be found before the node goes. Afterwards its bounds are updated,
  // as they may have included what was deleted; for something directly in the scene there is no
  // such entity.
  const s_ED_SelItem above = ED_SEL_EntryOf(entry.Node()->parent);
  if (entry.nod)
    BES_ReleaseNOD(entry.nod);
  else
    ED_ent_list.DeleteEntity(entry.entity);
  if (above.Root()) ED_ent_list.Get(above.entity)->UpdateBounds();
  ED_scene.MarkChanged();
}

u32 c_ED_Selection::DeleteSelected() {
  ED_SEL_DropTopSectorEntries();
  ED_SEL_DropBackgroundEntries();
  c_ED_SectorChanges sectors;
  bool any = false;
  // Deleting can shorten the list, so a copy is walked. IsSelected compares the part's address
  // without reading the node, which matters when it went with an earlier entry.
  for (const s_ED_SelItem& entry : std::vector(entries)) {
    // An entry may have gone with one before it.
    if (!IsSelected(entry) || !ED_NOD_MayEdit(entry.Root())) continue;
    if (entry.nod && !IsLoosePortalOfWorld(entry.nod)) continue;
    Delete(entry, &sectors);
    any = true;
  }
  if (any) ED_scene.Add({.type = JT_DELETED});
  COM_WAY_RecalculateLengths();  // no way may lead to a number that will soon mean another waypoint
  // Counted before clearing: entries that are still in the list were not deleted, for example
  // those that may not be edited or parts that can't go alone.
  const u32 left = static_cast<u32>(entries.size());
  entries.clear();
  SelectionChanged();
  sectors.Update();
  return left;
}

void c_ED_Selection::HideSelected() {
  for (const s_ED_SelItem& entry : entries) {
    if (!ED_NOD_MayEdit(entry.Root())) continue;
    // Entries stay selected when hidden. The second argument tells a part from a whole entity.
    ED_NOD_Hide(entry.Node(), entry.nod != nullptr);
    ED_scene.MarkChanged();
  }
}

void ED_HideSelected() { ED_selection.HideSelected(); }

void ED_UnhideSelected() {
  if (!ED_ent_list.root_nod) return;
  ED_NOD_Unhide(ED_ent_list.root_nod);
  ED_scene.MarkChanged();
}

// ---- where it is ----

bool ED_SEL_GetBox(const s_ED_SelItem& entry, s_bound* out) {
  if (!entry.Root()) return false;
  if (const s_AIA_PolyData* area = ED_AIARRAY_GetPoly(entry.Root())) {
    *out = ED_NO_BOX;
    // An area's box comes from the places of its corners, and missing corners are skipped. If none
    // is found, the box keeps its minimum above its maximum and the result is false.
    for (const u32 corner : area->vertices)
      if (const s_NOD* nod = ED_AIARRAY_GetVertex(corner)) ED_BOX_Grow(out, ED_NOD_GetStand(nod).position);
    return out->min_x <= out->max_x;
  }
  const s_bound* bounds = entry.nod ? nullptr : ED_ent_list.Get(entry.entity)->bounds.get();
  // Stored bounds exist only for whole entities. Parts, and entities whose bounds are absent or
  // empty, fall back on the box of the node itself.
  if (!bounds || bounds->min_x > bounds->max_x) return ED_NOD_GetOwnBox(entry.Node(), out);
  *out = *bounds;
  return true;
}

// The mean of the world positions, with each entry counting once whatever its size: entries at x =
// 2 and x = 6 give 4. Nodes without a position don't count, and the check on `count` avoids a
// division by zero when none has one.
c_Vector3 ED_SEL_GetPivot() {
  c_Vector3 sum;
  float count = 0;
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (entry.Node()->pos) {
      sum += ED_NOD_WorldPos(entry.Node());
      count++;
    }
  return count > 0 ? sum.DivBy(count) : sum;
}
