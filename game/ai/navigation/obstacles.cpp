// Obstacles only mark the polygons under them; those are cut when a question gets to them.
#include <algorithm>

#include "base/numbers.h"
#include "engine/physics/shapes.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/convex_partition.h"

using namespace outline;

void s_GM_AiObstaclePoly::AddToBoth() {
  if (AIGA_StaticArray) AIGA_StaticArray->AddObstacle(this);
  AddToDynamic();
}

void s_GM_AiObstaclePoly::AddToDynamic() {
  if (AIGA_DynamicArray) AIGA_DynamicArray->AddObstacle(this);
}

// RemoveObstacle takes its array off the list, which is what ends the loop.
void s_GM_AiObstaclePoly::Remove() {
  while (!arrays.empty()) arrays.back()->RemoveObstacle(this);
}

// The pieces are a little larger than the outline, so that a way along them stays clear of it.
static std::vector<t_Ring> GetObstaclePieces(t_Points points) {
  constexpr float INFLATION = 0.01f;
  std::vector<t_Ring> pieces = DecomposeRing(points);
  for (t_Ring& piece : pieces) {
    const c_Vector3 middle = Mean(piece);
    // Each corner moves 1 cm away from the middle whatever the size of the piece: at 2 m the
    // factor is 0.005, and 2 * 0.005 is 0.01. Pieces that shared an edge now overlap, so no gap
    // opens between them.
    for (c_Vector3& point : piece) point += (point - middle) * (INFLATION / point.Dist(middle));
  }
  return pieces;
}

static void MarkChanged(s_GM_AiArrayPoly* polygon) {
  polygon->dirty = true;
  polygon->change_count++;
}

void c_GM_AiArray::AddObstacle(s_GM_AiObstaclePoly* obstacle) {
  if (std::ranges::count(obstacle->arrays, this)) return;
  obstacle->arrays.push_back(this);
  obstacles.push_back(obstacle);
  if (obstacle->pieces.empty()) obstacle->pieces = GetObstaclePieces(obstacle->points);
  if (obstacle->pieces.empty()) return;

  for (s_GM_AiArrayPoly* polygon : Query(BoundingSphere(obstacle->points))) {
    const auto is_beside = [&](const t_Ring& piece) { return AreSeparated(polygon->vertices, piece, 0); };
    // The sphere finds too many polygons; what counts is that a piece overlaps in plan and the
    // heights are close, so ground on another floor stays open.
    if (!OverlapsHeight(polygon->vertices, obstacle->points) || std::ranges::all_of(obstacle->pieces, is_beside))
      continue;
    polygon->obstacles.push_back(obstacle);
    obstacle->touched.push_back(polygon);
    MarkChanged(polygon);
  }
}

// An obstacle leaves all its arrays together, so the first of them opens the ground of both.
void c_GM_AiArray::RemoveObstacle(s_GM_AiObstaclePoly* obstacle) {
  if (!std::erase(obstacle->arrays, this)) return;
  std::erase(obstacles, obstacle);
  // `touched` holds the polygons of both arrays. The first call empties it, and the call for the
  // other array merely shortens the lists.
  for (s_GM_AiArrayPoly* polygon : obstacle->touched) {
    std::erase(polygon->obstacles, obstacle);
    MarkChanged(polygon);
  }
  obstacle->touched.clear();
  // The pieces are made afresh from the points on the next add, so the points may change in
  // between.
  obstacle->pieces.clear();
}

static std::vector<t_Ring> SubtractObstacles(const s_GM_AiArrayPoly& polygon) {
  std::vector<t_Ring> rings{polygon.vertices};
  for (const s_GM_AiObstaclePoly* obstacle : polygon.obstacles)
    for (const t_Ring& cutter : obstacle->pieces) {
      std::vector<t_Ring> left;
      for (t_Ring& ring : rings) SubtractConvex(std::move(ring), cutter, &left);
      rings = std::move(left);
    }
  return rings;
}

void c_GM_AiArray::RebuildPolygon(s_GM_AiArrayPoly* polygon) {
  if (!polygon->dirty) return;
  // The way and the labels point to nodes that are about to be removed.
  path_nodes.clear();
  has_labels = false;
  // The portals go before the pieces, to which they hold pointers. RemoveNode has to shorten
  // piece.nodes, or the loop would not end.
  for (s_GM_AiArrayPiece& piece : polygon->pieces)
    while (!piece.nodes.empty()) graph.RemoveNode(piece.nodes.back());

  polygon->pieces.clear();
  for (t_Ring& ring : SubtractObstacles(*polygon)) polygon->pieces.push_back({polygon, {}, std::move(ring)});
  polygon->cut = !polygon->obstacles.empty();
  polygon->dirty = false;
  // Portals take the addresses of the pieces, so linking waits until the vector has stopped
  // growing.
  LinkPieces(polygon);
}

// A portal for each stretch along which the two touch.
static void AddContacts(c_GM_AiArray_WayGraph* graph, s_GM_AiArrayPiece* piece, s_GM_AiArrayPiece* other) {
  constexpr float GAP = 0.005f;  // more than the cuts round off, less than any obstacle is thick
  for (size_t i = 0; i < piece->vertices.size(); i++) {
    const c_Vector3 &a = piece->vertices[i], &b = After(piece->vertices, i);
    const float length = a.DistXY(b);
    for (size_t k = 0; k < other->vertices.size() && length > GAP; k++) {
      // Both rings run counter-clockwise, so touching edges run in opposite directions and the
      // other one is read backwards. With a (0,0), b (4,0) and an edge from d (3,0) to c (1,0),
      // `from` is 1 and `to` is 3.
      const c_Vector3 &c = After(other->vertices, k), &d = other->vertices[k];
      const float from = std::max(0.0f, Dot(c - a, b - a) / length), to = std::min(length, Dot(d - a, b - a) / length);
      if (to - from <= GAP) continue;
      const c_Vector3 first = Lerp(a, b, from / length), last = Lerp(a, b, to / length);
      if (std::max(std::fabs(Turn(c, d, first)), std::fabs(Turn(c, d, last))) <= GAP * c.DistXY(d))
        graph->AddNode(first, last, piece, other);
    }
  }
}

// A neighbour that is still dirty makes the portals to this polygon when its own turn comes.
void c_GM_AiArray::LinkPieces(s_GM_AiArrayPoly* polygon) {
  auto& pieces = polygon->pieces;
  for (size_t i = 0; i < pieces.size(); i++)
    for (size_t k = i + 1; k < pieces.size(); k++) AddContacts(&graph, &pieces[i], &pieces[k]);

  const auto& neighbours = polygon->neighbours;
  for (u32 edge = 0; edge < neighbours.size(); edge++) {
    s_GM_AiArrayPoly* const neighbour = neighbours[edge];
    if (!neighbour || neighbour->dirty) continue;
    if (!polygon->cut && !neighbour->cut) {
      LinkWhole(polygon, edge);
    } else if (std::ranges::find(neighbours, neighbour) == neighbours.begin() + edge) {
      // AddContacts tries all edges of both pieces, so a neighbour that lies beyond several edges
      // is taken at the first; otherwise its portals would be made repeatedly.
      for (s_GM_AiArrayPiece& piece : pieces)
        for (s_GM_AiArrayPiece& other : neighbour->pieces) AddContacts(&graph, &piece, &other);
    }
  }
}

// Whether the segment crosses the outline or ends inside it.
static bool RunsInto(t_Points ring, const c_Vector3& from, const c_Vector3& to) {
  bool ends_inside = false;
  for (size_t i = 0; i < ring.size(); i++) {
    const c_Vector3 &a = ring[i], &b = After(ring, i);
    if ((Turn(from, to, a) > 0) == (Turn(from, to, b) > 0)) continue;
    const auto at = IntersectLines(from, to, a, b);
    if (!at || at->s <= 0) continue;
    // A crossing beyond the end does not block by itself, but an odd number of them means that the
    // segment ends inside.
    if (at->s < 1) return true;
    ends_inside = !ends_inside;
  }
  return ends_inside;
}

// The outlines are tested and not the larger pieces, so a way along the edge of a cut is clear.
bool c_GM_AiArray::IsSegmentClear(const s_GM_AiArrayPoly* polygon, const c_Vector3& from, const c_Vector3& to) {
  return std::ranges::none_of(
      polygon->obstacles, [&](const s_GM_AiObstaclePoly* obstacle) { return RunsInto(obstacle->points, from, to); });
}

static std::vector<t_Ring> GetDownwardFaces(const s_collision_design& shape, t_Points vertices) {
  constexpr float DOWNWARDS = -0.001f, ENLARGED = 1.1f;
  std::vector<t_Ring> faces;
  // A face is its corner count followed by that many indices: in 3, 0, 1, 2, 4, ... the faces
  // start at 0 and 4.
  for (size_t at = 0; at < shape.face.size(); at += shape.face[at] + 1) {
    t_Ring face;
    for (size_t i = at + 1; i <= at + shape.face[at] && i < shape.face.size(); i++)
      if (shape.face[i] < vertices.size()) face.push_back(vertices[shape.face[i]]);
    if (face.size() < 3 || !(Turn(face[0], face[1], face[2]) < DOWNWARDS)) continue;
    const c_Vector3 middle = Mean(face);
    for (c_Vector3& point : face) point = Lerp(middle, point, ENLARGED);
    faces.push_back(std::move(face));
  }
  return faces;
}

std::vector<t_Ring> c_GM_AiArray::MakeBodyObstacles(const s_collision_design& shape, const c_Matrix& world) {
  constexpr float ABOVE_LOWEST = 0.15f;
  t_Ring vertices;
  for (const auto& vertex : shape.vtx)
    if (!IsFinite(*GAM_MAT_TransformPoint(&vertices.emplace_back(), vertex.p + shape.com, world))) return {};
  // All corners take one height near the foot, so the top of a tall body does not close a floor
  // above it: standing at 0 it counts as 0.15, and ground at 2.5 is more than 1 m away.
  const float height = Bounds(vertices).min_z + ABOVE_LOWEST;
  for (c_Vector3& vertex : vertices) vertex.z = height;
  if (!shape.convex_hull) return GetDownwardFaces(shape, vertices);
  t_Ring hull = ConvexHull(std::move(vertices));
  if (hull.size() < 3) return {};
  return {hull};
}
