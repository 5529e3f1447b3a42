/*
 * Copies the selected entities into records outside the scene and pastes them by making new
 * entities from those. Copying fills `clipboard`, `ways` and `is_same_scene` together; pasting
 * only reads them, so one copy can be pasted many times. MakeAll first makes the entities and
 * notes which number became which, and only then hangs and links them, because a record may name
 * one that is made later. ED_ForgetHolder has to hear of entities that go, or a record could hang
 * its copy on whatever has that number next.
 */
#include "game/editor/selection/clipboard.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include "engine/core/messages.h"
#include "engine/scene/waypoints.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/picking.h"
#include "game/editor/selection/scene_memory.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/grid.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/scene/placements.h"
#include "game/scene/scene_queries.h"

namespace {

struct s_Copied {
  u32 number = 0;  // in its scene, as that of the waypoint
  u32 waypoint = 0;
  std::string name{};
  s_ED_State state{};
  s_ED_Stand alone{};  // where it stands in the world, when what it hangs on does not come along
  std::optional<s_ED_RespawnGroup> respawn{};  // numbers mean other groups in other scenes
};
std::vector<s_Copied> clipboard;
std::vector<std::pair<u32, u32>> ways;  // from other waypoints to copied ones
// While false, links to entities and waypoints that were not copied are dropped, as their numbers
// may mean others here.
bool is_same_scene = false;             // the one that they were copied from

using t_Numbers = std::map<u32, u32>;  // those of the originals and of their copies

bool IsCopied(u32 number) { return std::ranges::count(clipboard, number, &s_Copied::number) != 0; }
u32 Renumbered(const t_Numbers& numbers, u32 number) {
  const auto found = numbers.find(number);
  return found == numbers.end() ? 0 : found->second;
}

// ---- copying ----

// The middle of the selection at the height where its models and people touch the ground.
c_Vector3 Foot() {
  // Only z is lowered, x and y stay the pivot's: with the pivot at height 2 and the lowest corner
  // at 0.4 the foot lies at 0.4. Without a shape among the selected the pivot's own height stays.
  c_Vector3 foot = ED_SEL_GetPivot();
  for (const s_ED_SelItem& entry : ED_selection.entries) {
    const c_ED_entity& entity = *ED_ent_list.Get(entry.entity);
    const u32 kind = entity.nod->kind;
    const bool has_shape = kind == NK_MODEL && entity.bounds && entity.bounds->min_x <= entity.bounds->max_x;
    s_bound box;
    if (!(has_shape || kind == UDK_PLAYER || kind == UDK_RESPAWN_POINT) || !ED_SEL_GetBox(entry, &box)) continue;
    c_Vector3 corners[8];
    ED_ENT_GetBoxCorners(&box, entity.nod, corners);
    for (const c_Vector3& corner : corners) foot.z = std::min(foot.z, corner.z);
  }
  return foot;
}

s_ED_Stand StandInWorld(const s_NOD* nod) {
  // Starts from the local stand to keep its light part; the references then overwrite place, turn
  // and size with those from the world matrix.
  s_ED_Stand stand = ED_NOD_GetStand(nod);
  auto& [p, r, s, light] = stand;
  GAM_MAT_Decompose(ED_NOD_WorldMatrix(nod), &r.x, &r.y, &r.z, &s.x, &s.y, &s.z, &p.x, &p.y, &p.z);
  return stand;
}

// The corners of an area go with it, and never without.
std::vector<u32> Copyable() {
  std::vector<u32> entities;
  for (const u32 number : ED_SEL_GetWhole()) {
    const s_NOD* const root = ED_ent_list.GetNod(number);
    // A corner that is selected by itself is passed over here; it comes in below through its area.
    if (root->kind == NK_SECTOR || root->kind == NK_BACKGROUND || root->kind == UDK_AIA_VERTEX) continue;
    entities.push_back(number);
    if (const s_AIA_PolyData* area = ED_AIARRAY_GetPoly(root))
      entities.insert(entities.end(), area->vertices.begin(), area->vertices.end());
  }
  return entities;
}

s_Copied CopyOf(u32 number) {
  s_NOD* const root = ED_ent_list.GetNod(number);
  const u32 waypoint = root->kind == NK_WAYPOINT ? static_cast<u32>(root->value) : 0;
  s_Copied copied{number, waypoint, root->dev_name, ED_MEMORY_OfEntity(root)};
  copied.alone = copied.state.holder.entity ? StandInWorld(root) : copied.state.stand;
  if (root->kind == UDK_RESPAWN_POINT)
    for (const s_ED_RespawnGroup& group : ED_respawn_groups)
      if (group.id == static_cast<i32>(root->value)) copied.respawn = group;
  return copied;
}

// Links out of a copied waypoint travel with it, so only those into it from outside are noted:
// with 3 to 5 and 5 to 7, and just 5 copied, that is (3, 5).
void CopyWays() {
  ways.clear();
  const auto is_copied = [](u32 waypoint) { return std::ranges::count(clipboard, waypoint, &s_Copied::waypoint) != 0; };
  for (u32 from = 1; from < WP_MAX; from++)
    if (const c_COM_WP* waypoint = is_copied(from) ? nullptr : COM_WP_Get(from))
      for (u32 i = 0; i < waypoint->nlinks; i++)
        if (is_copied(waypoint->link[i])) ways.emplace_back(from, waypoint->link[i]);
}

bool Copy() {
  const std::vector<u32> entities = Copyable();
  // Leaves before anything is cleared, so a failed copy keeps the former one.
  if (entities.empty()) {
    OSI_Set(ED_selection.entries.empty() ? "Select what shall be copied" : "That can't be copied");
    return false;
  }
  clipboard.clear();
  for (const u32 number : entities) clipboard.push_back(CopyOf(number));
  CopyWays();
  is_same_scene = true;
  OSI_Set("Copied: %d", static_cast<int>(ED_SEL_GetWhole().size()));
  return true;
}

// ---- pasting ----

s_NOD* Make(const s_Copied& copied) {
  if (copied.state.kind == UDK_NORTHSTAR && !ED_ENT_MayAddNorthstar()) return nullptr;
  s_NOD* const root = ED_SCN2_Make_Entity(copied.state.nodes, 0, copied.state.model, true);
  if (!root) return nullptr;
  if (copied.respawn) {
    const s_ED_RespawnGroup& group = *copied.respawn;
    ED_respawn_groups.Add(group.name.c_str(), group.colour, group.limit);  // unless there is one of that name
    root->value = static_cast<uptr>(ED_respawn_groups.Find(group.name.c_str())->id);
  }
  // Comes after the group is set, since a respawn point is counted by root->value.
  ED_ENT_LeaveFullGroup(root->entity);
  ED_ent_list.MakeUniqueName(root->entity);
  return root;
}

// Three cases, say for a holder 12: if it was copied as 40, the copy hangs on 40; if not, but 12
// still exists in the same scene, it hangs on 12; otherwise it stands free at `alone`, since
// state.stand is relative to the holder.
void Hang(const s_Copied& copied, const t_Numbers& numbers) {
  const u32 number = Renumbered(numbers, copied.number);
  if (!number) return;
  s_NodRef holder = copied.state.holder;
  const u32 copy = Renumbered(numbers, holder.entity);
  if (copy) holder.entity = copy;  // the copy hangs on a copy, not on the original
  const bool stands = copy || (is_same_scene && ED_ent_list.GetNod(holder.entity));
  ED_MEMORY_Hang(number, stands ? holder : s_NodRef(), stands ? copied.state.stand : copied.alone);
}

void LinkWaypoints(const t_Numbers& waypoints) {
  for (const auto& [original, copy] : waypoints) {
    c_COM_WP& waypoint = *COM_WP_Get(copy);
    // Closes up the links in place. With 4 and 6 copied as 20 and 22, the links 4, 9, 6 become 20,
    // 9, 22 in the same scene, and 20, 22 in another.
    u16 kept = 0;
    for (u32 i = 0; i < waypoint.nlinks; i++) {
      const u32 to = Renumbered(waypoints, waypoint.link[i]);
      if (to || is_same_scene) waypoint.link[kept++] = to ? static_cast<u16>(to) : waypoint.link[i];
    }
    waypoint.nlinks = kept;
  }
  // The original link stays and one to the copy is added, unless that waypoint is gone or has
  // WP_MAX_LINKS already.
  for (const auto& [from, to] : ways)
    if (c_COM_WP* other = is_same_scene ? COM_WP_Get(from) : nullptr; other && other->nlinks < WP_MAX_LINKS)
      if (const u32 copy = Renumbered(waypoints, to)) other->link[other->nlinks++] = static_cast<u16>(copy);
  COM_WAY_RecalculateLengths();
}

// Areas of the AI's ground and their corners name each other.
void LinkArea(s_NOD* root, const t_Numbers& numbers) {
  if (root->kind == UDK_AIA_VERTEX) root->value = Renumbered(numbers, static_cast<u32>(root->value));
  if (s_AIA_PolyData* area = ED_AIARRAY_GetPoly(root))
    for (u32& vertex : area->vertices) vertex = Renumbered(numbers, vertex);
}

std::vector<u32> MakeAll() {
  const s_ED_Unrecorded unrecorded;
  const s_ED_Unlocked unlocked;
  t_Numbers numbers, waypoints;
  t_ED_Copies copies;
  std::vector<u32> made;
  for (const s_Copied& copied : std::vector(clipboard)) {
    const s_NOD* root = Make(copied);
    if (!root) continue;
    numbers[copied.number] = root->entity;
    made.push_back(root->entity);
    copies.emplace_back(copied.name, root->entity);
    if (copied.waypoint) waypoints[copied.waypoint] = static_cast<u32>(root->value);
  }
  ED_ENT_NameTogether(copies);
  for (const s_Copied& copied : clipboard) Hang(copied, numbers);
  if (!waypoints.empty()) LinkWaypoints(waypoints);
  for (const u32 number : made) {
    s_NOD* const root = ED_ent_list.GetNod(number);
    LinkArea(root, numbers);
    ED_ent_list.Get(number)->UpdateBounds();
    ED_UpdateSectorItemsOfNod(root);
  }
  // Corners are left out of the result, so that ED_Paste selects the areas and not their corners.
  std::erase_if(made, [](u32 number) { return ED_ent_list.GetNod(number)->kind == UDK_AIA_VERTEX; });
  return made;
}

}  // namespace

void ED_ForgetHolder(u32 number) {
  if (!number) is_same_scene = false;
  // What hangs on a copied holder is left as it is, since its copy will hang on the holder's copy.
  for (s_Copied& copied : clipboard)
    if (number && copied.state.holder.entity == number && !IsCopied(number)) {
      copied.state.holder = {};
      copied.state.stand = copied.alone;
    }
}

void ED_Copy() { Copy(); }

// Nothing goes that could not come back.
void ED_Cut() {
  if (!Copy()) return;
  const c_ED_SelectingMany many;
  // Takes in what hangs on the selection too, as that was copied with it; then parts and whatever
  // Copyable refused are deselected, so that they survive the deletion.
  for (const u32 number : ED_SEL_GetWhole()) ED_selection.Select({number, nullptr});
  for (const s_ED_SelItem& entry : std::vector(ED_selection.entries))
    if (entry.nod || !IsCopied(entry.entity)) ED_selection.Deselect(entry);
  ED_selection.DeleteSelected();
}

void ED_Paste() {
  const std::vector<u32> made = MakeAll();
  if (made.empty()) return OSI_Set("Nothing was copied yet");
  ED_scene.Add({.type = JT_MADE});
  c_Vector3 foot;
  {
    const c_ED_SelectingMany many;
    ED_selection.DeselectAll();
    for (const u32 index : made) ED_selection.Select({index, nullptr});
    // Measured while all copies are still selected, because Foot goes through the selection.
    foot = Foot();
    const std::set<u32> all(made.begin(), made.end());
    for (const u32 index : made) {  // a parent stands for what hangs on it, see ED_SEL_GetWhole
      const u32 holder = ED_MEMORY_GetHolder(ED_ent_list.GetNod(index)).entity;
      if (all.contains(holder) && ED_ent_list.GetNod(holder)->kind == NK_DUMMY) ED_selection.Deselect({index, nullptr});
    }
  }
  const s_ED_View view = ED_GetView();
  // The cursor counts from the view's middle with y upwards, the screen from the top left: at 800
  // by 600 the cursor (100, 50) becomes (500, 250).
  const float x = view.width / 2 + view.cursor.x, y = view.height / 2 - view.cursor.y;
  const bool in_view = x >= 0 && y >= 0 && x < view.width && y < view.height;
  s_ED_RayPick ray = ED_SEL_RayAtScreen(x, y);
  ray.filter = PICK_UNSELECTED;
  if (in_view) ray = ED_SEL_RayPickGround(ray);
  // With the mouse outside the view or no ground under it, the copies stay where they were made.
  if (!ray.nod) return;
  const s_ED_Unrecorded unrecorded;
  ED_selection.SelMoveBy(ray.point - foot);
}
