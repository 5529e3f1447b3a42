/*
 * Keeps a two-way link between polygon nodes and their vertex nodes: the polygon's data lists
 * entity indices in ring order, and each attached vertex holds its polygon's index in `value`.
 * Indices are looked up anew and checked by kind at each use. Deleting either side can delete the
 * other, so each handler cuts its own link before it calls the entity list.
 */
#include "game/scene/ai_array_nodes.h"

#include <memory>
#include <utility>

#include "engine/scene/node_geometry.h"
#include "game/scene/entity_commands.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"

// A vertex without a position counts as none, so callers may use `pos` without a test.
s_NOD* ED_AIARRAY_GetVertex(u32 entity) {
  s_NOD* const nod = ED_ent_list.GetNod(entity);
  return nod && nod->kind == UDK_AIA_VERTEX && nod->pos ? nod : nullptr;
}

s_AIA_PolyData* ED_AIARRAY_GetPoly(const s_NOD* nod) {
  return nod && nod->kind == UDK_AIA_POLY ? static_cast<s_AIA_PolyData*>(nod->data) : nullptr;
}

s_AIA_PolyData* ED_AIARRAY_GetPolyOfVertex(const s_NOD* vertex) {
  return vertex ? ED_AIARRAY_GetPoly(ED_ent_list.GetNod(ED_AIARRAY_PolyIndexOf(vertex))) : nullptr;
}

// Vertices that are gone are skipped, so the ring can be shorter than the list and its places need
// not match.
std::vector<c_Vector3> ED_AIARRAY_GetRing(const std::vector<u32>& vertices) {
  std::vector<c_Vector3> ring;
  for (u32 vertex : vertices)
    if (const s_NOD* nod = ED_AIARRAY_GetVertex(vertex)) ring.push_back(ED_NOD_WorldPos(nod));
  return ring;
}

u32 ED_AIARRAY_PolyIndexOf(const s_NOD* vertex) { return static_cast<u32>(vertex->value); }

void ED_AIARRAY_Attach(u32 vertex, s_NOD* poly) {
  // Lives until the function returns, so the parent command runs under it too.
  const s_ED_Unlocked unlocked;
  c_ED_entity* const entity = ED_ent_list.Get(vertex);
  // Sets the vertex's half of the link only; the caller adds the index to the ring. The vertex
  // must exist.
  entity->nod->value = poly->entity;
  entity->Command(EC_SET_PARENT, nullptr, poly);
}

// ---- nodes that go and nodes that are copied ----

constexpr size_t FEWEST_VERTICES = 3;

// A node that goes with the tree above it: the entity list may name freed nodes then, and must be left alone.
static bool GoesWithItsParent(const s_NOD* nod) { return nod->parent != nullptr; }

static u32 MakeVertex(c_Vector3 at) {
  const u32 index = ED_ENT_Make(ENT_AIA_VERTEX, 0, nullptr, 0);
  if (!index) return 0;
  ED_ent_list.GetNod(index)->pos->SetPos(at);
  ED_ent_list.MakeUniqueName(index);
  return index;
}

void ED_AIARRAY_OnVertexDeleted(s_NOD* vertex) {
  if (GoesWithItsParent(vertex)) return;
  // Must come before `value` is cleared, because the polygon is found through it.
  s_AIA_PolyData* const data = ED_AIARRAY_GetPolyOfVertex(vertex);
  const u32 poly = static_cast<u32>(std::exchange(vertex->value, 0));
  // A triangle that loses a corner has 2 left and goes as a whole; a square keeps 3 and stays. A
  // vertex that its ring does not list leaves the polygon alone.
  if (data && std::erase(data->vertices, vertex->entity) && data->vertices.size() < FEWEST_VERTICES)
    ED_ent_list.DeleteEntity(poly);
}

void ED_AIARRAY_OnPolyDeleted(s_NOD* poly) {
  // Takes ownership first, so the data is freed on the early return as well.
  const std::unique_ptr<s_AIA_PolyData> data(ED_AIARRAY_GetPoly(poly));
  poly->data = nullptr;  // before its vertices go and report back
  if (!data || GoesWithItsParent(poly)) return;
  // With the node's pointer cleared, the vertices' handler finds no ring, so this list cannot
  // shrink during the loop. Vertices that meanwhile name another polygon are spared.
  for (u32 vertex : data->vertices)
    if (const s_NOD* nod = ED_AIARRAY_GetVertex(vertex); nod && ED_AIARRAY_PolyIndexOf(nod) == poly->entity)
      ED_ent_list.DeleteEntity(vertex);
}

void ED_AIARRAY_OnPolyDuplicated(const s_NOD* source, s_NOD* copy) {
  const s_AIA_PolyData* const from = ED_AIARRAY_GetPoly(source);
  if (!from || !source->pos) return;
  BES_POS_FillMoveFromMatrix(copy->pos, source->pos->GetWorldMatrixPtr());
  // The copy takes kind and flags but gets vertices of its own; shared indices would tie both
  // polygons to the same nodes.
  auto data = std::make_unique<s_AIA_PolyData>(s_AIA_PolyData{from->kind, {}, from->flags});
  for (const c_Vector3& corner : ED_AIARRAY_GetRing(from->vertices)) {
    const u32 vertex = MakeVertex(corner);
    if (!vertex) {
      // All or nothing: the vertices made so far go again, and the new data is freed without
      // reaching the node.
      for (u32 made : data->vertices) ED_ent_list.DeleteEntity(made);
      return;
    }
    ED_AIARRAY_Attach(vertex, copy);
    data->vertices.push_back(vertex);
  }
  // From here the node owns the data, and OnPolyDeleted frees it.
  copy->data = data.release();
}
