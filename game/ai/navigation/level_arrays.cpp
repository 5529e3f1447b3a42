/*
 * Turns the polygon nodes of a scene into the two navigation arrays and keeps resting objects in
 * the dynamic one as obstacles. GM_AIGA_Init gathers the polygons into one builder and fills both
 * arrays from it, so they start with the same ground. Afterwards the obstacle list follows the
 * objects: coming to rest makes new obstacles from the body, moving drops them. Obstacles take
 * themselves out of the arrays when they are destroyed, so they have to go before the arrays do.
 */
#include "game/ai/navigation/level_arrays.h"

#include <algorithm>
#include <utility>

#include "base/placement.h"
#include "engine/core/log.h"
#include "engine/physics/bodies.h"
#include "engine/physics/shapes.h"
#include "engine/scene/node.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/builder.h"
#include "game/core/forget.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"

using namespace outline;

// ---- the ground ----

bool GM_AIGA_GetPolygonPoints(const s_NOD* polygon, std::vector<c_Vector3>* out) {
  const s_AIA_PolyData* const data = ED_AIARRAY_GetPoly(polygon);
  if (!data) return false;
  out->clear();
  for (const u32 entity : data->vertices) {
    const s_NOD* const vertex = ED_ent_list.GetNod(entity);
    if (!vertex || !vertex->pos) {
      LG(LOG_ERROR, "AI polygon \"%s\" is left out: its vertex %u does not exist", polygon->dev_name, entity);
      return false;
    }
    vertex->pos->GetWorldPos(&out->emplace_back());
  }
  return true;
}

c_Vector3 ED_AIARRAY_SumVertexPositions() {
  c_Vector3 sum, at;
  for (u32 i = 1; i < ED_ent_list.count; i++) {
    const s_NOD* const nod = ED_ent_list.GetNod(i);
    if (nod && nod->kind == UDK_AIA_VERTEX && nod->pos) sum += *nod->pos->GetWorldPos(&at);
  }
  return sum;
}

static void AddScenePolygons(c_GM_AiArrayBuilder* builder) {
  t_Ring points;
  for (u32 i = 1; i < ED_ent_list.count; i++) {
    const s_NOD* const nod = ED_ent_list.GetNod(i);
    if (!GM_AIGA_GetPolygonPoints(nod, &points)) continue;
    const s_AIA_PolyData& data = *ED_AIARRAY_GetPoly(nod);
    if (data.kind == AIA_WALKABLE) builder->AddWalkable(points, data.flags, nod->dev_name, i);
    // A hole that is a blocker is not cut out, so the ground under it can still be closed and
    // opened by an obstacle.
    if (data.kind == AIA_HOLE && !(data.flags & AIA_POLY_BLOCKER)) builder->AddBlocked(points, nod->dev_name);
  }
}

bool GM_AIGA_Init(s_AIA_Flaw* flaw) {
  constexpr float BODY_RADIUS = 0.34f, SHARP_CORNER = 1.8849558f;  // 108 degrees
  // The old arrays go first, so after a failed build both pointers are null and adding an obstacle
  // does nothing.
  GM_AIGA_Release();
  c_GM_AiArrayBuilder builder;
  AddScenePolygons(&builder);
  builder.SetShrink(BODY_RADIUS);
  builder.SetBlockedCornerAngle(SHARP_CORNER);
  builder.SetWalkableCornerAngle(SHARP_CORNER);
  if (!builder.Run(flaw)) return false;
  AIGA_StaticArray = new c_GM_AiArray;
  AIGA_DynamicArray = new c_GM_AiArray;
  const std::vector<size_t> origins = builder.Fill(AIGA_StaticArray);
  builder.Fill(AIGA_DynamicArray);
  builder.ReportFlaws(AIGA_StaticArray, origins);
  return true;
}

void GM_AIGA_Release() {
  GM_ai_dyn_obstacles.ReleaseAll();
  delete std::exchange(AIGA_StaticArray, nullptr);
  delete std::exchange(AIGA_DynamicArray, nullptr);
}

// ---- objects that lie on it ----

c_GM_AiDynObstacles GM_ai_dyn_obstacles;

c_GM_AiDynObstacles::s_GM_AiDynObstacle* c_GM_AiDynObstacles::Find(const s_NOD* nod) {
  const auto found = std::ranges::find(entries, nod, &s_GM_AiDynObstacle::nod);
  return found == entries.end() ? nullptr : &*found;
}

static void ForgetNode(e_GM_Gone kind, const void* object) {
  if (kind == e_GM_Gone::node) GM_ai_dyn_obstacles.RemoveNod(static_cast<const s_NOD*>(object));
}

void c_GM_AiDynObstacles::AddNod(s_NOD* nod) {
  // The static is initialised once, so the callback is registered with the first object and not
  // again.
  [[maybe_unused]] static const bool registered = (GM_OnForget(ForgetNode), true);
  if (!Find(nod)) entries.push_back({nod, {}});
}

void c_GM_AiDynObstacles::RemoveNod(const s_NOD* nod) {
  std::erase_if(entries, [&](const s_GM_AiDynObstacle& entry) { return entry.nod == nod; });
}

void c_GM_AiDynObstacles::UpdateNod(const s_NOD* nod) {
  s_GM_AiDynObstacle* const entry = Find(nod);
  if (!entry) return;
  // Clearing destroys the old obstacles, which opens their ground; an object without a body or
  // design then stays listed with none.
  entry->obstacles.clear();
  if (!nod->pos || !nod->phs || !nod->phs->design) return;
  // The arrays keep the address of each record, which unique_ptr holds fixed while the vector
  // grows.
  for (const t_Ring& points : c_GM_AiArray::MakeBodyObstacles(*nod->phs->design, *nod->pos->GetWorldMatrixPtr()))
    entry->obstacles.emplace_back(std::make_unique<s_GM_AiObstaclePoly>(points))->AddToDynamic();
}

void c_GM_AiDynObstacles::ReleaseNodPolys(const s_NOD* nod) {
  if (s_GM_AiDynObstacle* const entry = Find(nod)) entry->obstacles.clear();
}

// Both calls change the obstacles of an entry but not the list itself, so the loop stays valid.
void c_GM_AiDynObstacles::UpdateAll() {
  for (const s_GM_AiDynObstacle& entry : entries)
    COM_Tesmor_IsSleeping(entry.nod) ? UpdateNod(entry.nod) : ReleaseNodPolys(entry.nod);
}
