/*
 * Makes AI polygons and changes them through their vertices, which are entities of their own; the
 * polygon's data holds their indices in ring order. Most changes start from the selection, which
 * is copied before anything is moved, deleted or deselected. Welding and moving first bring
 * vertices to the same place, then remove neighbours that coincide in the rings concerned. Places
 * are handled in world space and turned into the parent's space when a node is moved.
 */
#include "game/editor_tools/ai_array_polygons.h"

#include <memory>
#include <utility>

#include "base/format.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"

namespace {

// A node's own position is relative to its parent, so the world position goes through the inverse
// of the parent's matrix. Without a parent the two are the same.
void MoveTo(s_NOD* nod, c_Vector3 world) {
  c_Vector3 local = world;
  if (c_Matrix inverse; nod->pos->parent)
    GAM_MAT_TransformPointSafe(&local, world, GAM_MAT_Inverse(*nod->pos->parent->GetWorldMatrixPtr(), &inverse));
  nod->pos->SetPos(local);
  ED_scene.MarkChanged();
}

// Creates an entity at a given place, not ahead of the camera as by hand. Selecting it is no step to undo.
u32 CreateAt(u32 kind, c_Vector3 at) {
  const s_ED_Unrecorded unrecorded;
  const u32 index = ED_CreateEntity(kind, 0, 0);
  if (!index) return 0;
  MoveTo(ED_ent_list.GetNod(index), at);
  ED_ent_list.MakeUniqueName(index);
  // The new entity becomes the sole selection, so callers that still need the old one have to read
  // it before.
  ED_selection.DeselectAll();
  ED_selection.Select({index, nullptr});
  return index;
}

// A copy: selecting and deleting change the selection while it is walked.
std::vector<u32> Selected(u32 kind) {
  std::vector<u32> entities;
  for (const s_ED_SelItem& item : ED_selection.entries)
    if (const s_NOD* nod = item.Root(); nod && nod->kind == kind) entities.push_back(item.entity);
  return entities;
}

void DeselectPolys() {
  for (u32 poly : Selected(UDK_AIA_POLY))
    if (ED_AIARRAY_GetPoly(ED_ent_list.GetNod(poly))) ED_selection.Deselect({poly, nullptr});
}

// 0 = no vertex lies on the one before it.
u32 FindDuplicate(u32 poly) {
  // Squared, so vertices up to 0.01 apart count as one.
  constexpr float SAME_PLACE2 = 0.0001f;
  const s_AIA_PolyData* const data = ED_AIARRAY_GetPoly(ED_ent_list.GetNod(poly));
  if (!data || data->vertices.empty()) return 0;
  // Starting from the last vertex checks the closing edge too. Of a pair the later one in the ring
  // is returned, across the closing edge the first of the ring. A ring of one vertex is its own
  // neighbour and counts as a duplicate.
  const s_NOD* before = ED_AIARRAY_GetVertex(data->vertices.back());
  for (u32 vertex : data->vertices) {
    const s_NOD* const nod = ED_AIARRAY_GetVertex(vertex);
    if (nod && before && ED_NOD_WorldPos(nod).Dist2(ED_NOD_WorldPos(before)) <= SAME_PLACE2) return vertex;
    before = nod;
  }
  return 0;
}

}  // namespace

// ---- making ----

u32 ED_AIARRAY_CreateVertex(c_Vector3 at) { return CreateAt(ENT_AIA_VERTEX, at); }

// The vertices must already exist, and there must be at least one, as their number is divided by.
// If the node can't be made, they are left as they were.
bool ED_AIARRAY_CreatePoly(u32 kind, const std::vector<u32>& vertices) {
  c_Vector3 sum;
  for (const c_Vector3& corner : ED_AIARRAY_GetRing(vertices)) sum += corner;
  // The node goes to the middle of its corners before they are attached to it.
  const u32 index = CreateAt(ENT_AIA_POLY, sum.DivBy(static_cast<float>(vertices.size())));
  if (!index) return false;
  s_NOD* const poly = ED_ent_list.GetNod(index);
  poly->data = new s_AIA_PolyData{kind, vertices, 0};
  for (u32 vertex : vertices) ED_AIARRAY_Attach(vertex, poly);
  if (kind == AIA_HOLE) {
    FMT_8(poly->dev_name, sizeof poly->dev_name, "AIA hole");
    // CreateAt made the general name unique; the new one for holes needs it again.
    ED_ent_list.MakeUniqueName(index);
  }
  // Recorded once the polygon has its data and children, so making it is a single step.
  ED_scene.Add({.type = JT_MADE});
  return true;
}

std::optional<s_AIA_EdgePoint> ED_AIARRAY_FindEdgePoint(const s_NOD* poly, c_Vector3 near, float reach2) {
  std::optional<s_AIA_EdgePoint> best;
  const s_AIA_PolyData* const data = ED_AIARRAY_GetPoly(poly);
  const t_AIA_Ring ring = data ? ED_AIARRAY_GetRing(data->vertices) : t_AIA_Ring();
  for (size_t end = 0; end < ring.size(); end++) {
    // Edge 0 is the closing one, from the last corner to the first.
    const c_Vector3 point = ED_AIARRAY_ClosestPointOnSegment(near, end ? ring[end - 1] : ring.back(), ring[end]);
    if (!(point.Dist2(near) <= reach2)) continue;
    // The reach shrinks to the best distance so far, so the nearest edge wins. At equal distance,
    // as at a shared corner, it is the later one.
    reach2 = point.Dist2(near);
    best = {point, end};
  }
  return best;
}

void ED_AIARRAY_InsertVertexOnEdge(s_NOD* poly, const s_AIA_EdgePoint& where) {
  const u32 vertex = ED_AIARRAY_CreateVertex(where.point);
  if (!vertex) return;
  // The node must be a polygon with data, as one for which FindEdgePoint gave a place is.
  std::vector<u32>& ring = ED_AIARRAY_GetPoly(poly)->vertices;
  // Going in ahead of the edge's end splits that edge: with end 2 the vertex lands between corners
  // 1 and 2. With end 0 it becomes the new first corner, which lies on the closing edge.
  ring.insert(ring.begin() + static_cast<ptrdiff_t>(where.end), vertex);
  ED_AIARRAY_Attach(vertex, poly);
}

// ---- joining vertices ----

void ED_AIARRAY_WeldSelected(float reach2) {
  struct s_Weld {
    s_NOD* nod;
    // Points into the vector below, which therefore must not grow once welding has begun.
    const s_Weld* into;
  };
  std::vector<s_Weld> vertices;
  for (u32 entity : Selected(UDK_AIA_VERTEX))
    if (s_NOD* nod = ED_AIARRAY_GetVertex(entity)) vertices.push_back({nod, nullptr});
  for (const s_Weld& keeper : vertices) {
    if (keeper.into) continue;
    for (s_Weld& other : vertices) {
      const c_Vector3 a = ED_NOD_WorldPos(keeper.nod), b = ED_NOD_WorldPos(other.nod);
      // Equal places are passed over, which also keeps a vertex from being welded to itself.
      if (other.into || a == b || a.Dist2(b) > reach2) continue;
      // The keeper moves to the middle and the next distance is measured from there. With a reach
      // of 1 and vertices at 0, 0.8 and 1.2, the first goes to 0.4, which brings the third within
      // reach, and all end at 0.8.
      MoveTo(keeper.nod, (a + b) * 0.5f);
      other.into = &keeper;
    }
  }
  for (const s_Weld& vertex : vertices) {
    const s_Weld* last = &vertex;  // a keeper may have been merged into a later one
    while (last->into) last = last->into;
    if (vertex.into) MoveTo(vertex.nod, ED_NOD_WorldPos(last->nod));
  }
  ED_AIARRAY_RemoveDuplicateVertices();
}

void ED_AIARRAY_MoveSelectedTo(c_Vector3 target) {
  for (u32 entity : Selected(UDK_AIA_VERTEX))
    if (s_NOD* nod = ED_AIARRAY_GetVertex(entity)) MoveTo(nod, target);
  ED_AIARRAY_RemoveDuplicateVertices();
}

void ED_AIARRAY_RemoveDuplicateVertices() {
  std::vector<u32> polys;
  // Collected while the selection still names the vertices; it is emptied before any of them is
  // deleted. A polygon may come up several times, and later rounds then find nothing to remove.
  for (u32 vertex : Selected(UDK_AIA_VERTEX)) polys.push_back(ED_AIARRAY_PolyIndexOf(ED_ent_list.GetNod(vertex)));
  ED_selection.entries.clear();
  ED_selection.SelectionChanged();
  for (u32 poly : polys) {
    // Relies on the deletion taking the vertex out of the polygon's ring; otherwise the same one
    // would be found forever.
    while (const u32 vertex = FindDuplicate(poly)) {
      ED_ent_list.DeleteEntity(vertex);
      ED_scene.MarkChanged();
    }
  }
}

// ---- selecting ----

void ED_AIARRAY_SelectNear(c_Vector3 point, float reach2) {
  // Index 0 stands for no entity. What was selected before stays selected.
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* nod = ED_AIARRAY_GetVertex(i); nod && ED_NOD_WorldPos(nod).Dist2(point) < reach2)
      ED_selection.Select({i, nullptr});
}

void ED_AIARRAY_SelectPolysOfVertices() {
  for (u32 vertex : Selected(UDK_AIA_VERTEX)) {
    const u32 poly = ED_AIARRAY_PolyIndexOf(ED_ent_list.GetNod(vertex));
    // A vertex that belongs to no polygon stays selected.
    if (!poly) continue;
    ED_selection.Select({poly, nullptr});
    ED_selection.Deselect({vertex, nullptr});
  }
}

void ED_AIARRAY_SelectVerticesOfPolys() {
  for (u32 poly : Selected(UDK_AIA_POLY))
    if (const s_AIA_PolyData* data = ED_AIARRAY_GetPoly(ED_ent_list.GetNod(poly)))
      for (u32 vertex : data->vertices) ED_selection.Select({vertex, nullptr});
  DeselectPolys();
}

void ED_AIARRAY_KeepVerticesOfSelectedPolys() {
  for (u32 vertex : Selected(UDK_AIA_VERTEX))
    if (!ED_selection.IsSelected({ED_AIARRAY_PolyIndexOf(ED_ent_list.GetNod(vertex)), nullptr}))
      ED_selection.Deselect({vertex, nullptr});
  // Comes last, because the loop above asks which polygons are selected.
  DeselectPolys();
}
