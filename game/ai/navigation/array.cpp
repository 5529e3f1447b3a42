// Building an array, its portals, and questions about the ground without obstacles.
#include "game/ai/navigation/array.h"

#include <algorithm>
#include <cstddef>

#include "engine/physics/geometry.h"
#include "game/ai/navigation/convex_partition.h"

using namespace outline;

// Stores walkable ground as convex polygons and links those that share an edge, so that ways can
// be searched across them. The calls must come in the order BeginAdding, AddPolygon, Build; a call
// in another state is ignored. Build sets up the sphere tree, gives each polygon one whole piece,
// creates the graph nodes between neighbours and numbers the connected areas. Height, segment and
// border questions then work on the polygons without regard to obstacles.
c_GM_AiArray* AIGA_StaticArray = nullptr;
c_GM_AiArray* AIGA_DynamicArray = nullptr;

void c_GM_AiArray_WayGraph::AddNode(const c_Vector3& end_a, const c_Vector3& end_b, s_GM_AiArrayPiece* from,
                                    s_GM_AiArrayPiece* to) {
  // A removed node is used again before a new one is made. Pieces and unused hold plain pointers,
  // so nodes must keep their addresses.
  if (unused.empty()) unused.push_back(&nodes.emplace_back());
  s_GM_AiWayNode* const node = unused.back();
  unused.pop_back();
  node->end_a = end_a;
  node->end_b = end_b;
  node->side[0] = from;
  node->side[1] = to;
  for (s_GM_AiArrayPiece* piece : node->side) piece->nodes.push_back(node);
}

void c_GM_AiArray_WayGraph::RemoveNode(s_GM_AiWayNode* node) {
  // The pieces must forget the node before it is cleared, since its sides tell which pieces those
  // are.
  for (s_GM_AiArrayPiece* piece : node->side) std::erase(piece->nodes, node);
  *node = {};
  unused.push_back(node);
}

c_GM_AiArray::c_GM_AiArray() : tree(COM_SphTree_New()) {}

c_GM_AiArray::~c_GM_AiArray() {
  for (s_GM_AiObstaclePoly* obstacle : obstacles) {
    std::erase(obstacle->arrays, this);
    // This reads the polygons of this array, so it must happen while they still exist. An obstacle
    // that lies in no other array loses its pieces as well.
    std::erase_if(obstacle->touched, [&](const s_GM_AiArrayPoly* polygon) { return polygon->array == this; });
    if (obstacle->arrays.empty()) obstacle->pieces.clear();
  }
  COM_SphTree_Release(tree);
}

void c_GM_AiArray::BeginAdding() {
  if (state == e_State::empty) state = e_State::adding;
}

void c_GM_AiArray::AddPolygon(std::span<const c_Vector3> points, u32 flags) {
  if (state != e_State::adding) return;
  for (t_Ring& ring : DecomposeRing(points)) {
    s_GM_AiArrayPoly& polygon = polygons.emplace_back();
    polygon.flags = flags;
    // One slot for each edge; a null one marks a border or an edge not joined yet.
    polygon.neighbours.resize(ring.size());
    polygon.sphere = BoundingSphere(ring);
    polygon.vertices = std::move(ring);
    polygon.array = this;
  }
}

void c_GM_AiArray::Build() {
  if (state != e_State::adding) return;
  state = e_State::built;
  // The tree works on the polygons where they lie, and neighbours are pointers too, so the list
  // must not grow from here on. The state built makes AddPolygon refuse.
  COM_SphTree_Build(tree, polygons.data(), sizeof(s_GM_AiArrayPoly), offsetof(s_GM_AiArrayPoly, sphere),
                    GetPolygonCount());
  found.resize(polygons.size());
  // Needs a loop of its own: LinkWhole takes the address of the first piece on both sides, so all
  // of them must exist before the joining starts.
  for (s_GM_AiArrayPoly& polygon : polygons) polygon.pieces = {{&polygon, {}, polygon.vertices}};
  for (s_GM_AiArrayPoly& polygon : polygons) JoinNeighbours(&polygon);
  LabelComponents();
}

std::span<s_GM_AiArrayPoly*> c_GM_AiArray::Query(const s_sphere& sphere) {
  u32 count = static_cast<u32>(found.size());
  if (count) COM_SphTree_Collide(tree, &sphere, reinterpret_cast<void**>(found.data()), &count);
  // The result lies in the shared buffer found and is overwritten by the next query, so a loop
  // over it must not query again.
  return std::span(found).first(count);
}

// The first edge that the two have in common and that nobody else has taken, as its index in each of them.
static std::optional<std::pair<u32, u32>> FindSharedEdge(const s_GM_AiArrayPoly& a, const s_GM_AiArrayPoly& b) {
  for (u32 i = 0; i < a.vertices.size(); i++)
    for (u32 k = 0; k < b.vertices.size(); k++)
      if (!a.neighbours[i] && !b.neighbours[k] && IsSameEdge(a.vertices, i, b.vertices, k)) return std::pair(i, k);
  return std::nullopt;
}

void c_GM_AiArray::JoinNeighbours(s_GM_AiArrayPoly* polygon) {
  for (s_GM_AiArrayPoly* other : Query(polygon->sphere)) {
    // Comparing addresses handles each pair once and skips the polygon itself.
    if (other <= polygon) continue;
    // Two polygons may share several edges. Each round fills a slot on both sides, so the search
    // moves on and comes to an end.
    while (const auto edge = FindSharedEdge(*polygon, *other)) {
      polygon->neighbours[edge->first] = other;
      other->neighbours[edge->second] = polygon;
      LinkWhole(polygon, edge->first);
    }
  }
}

void c_GM_AiArray::LinkWhole(s_GM_AiArrayPoly* polygon, u32 edge) {
  graph.AddNode(polygon->vertices[edge], After(polygon->vertices, edge), &polygon->pieces[0],
                &polygon->neighbours[edge]->pieces[0]);
}

void c_GM_AiArray::LabelComponents() {
  // Labels begin at 1, because 0 means not reached yet.
  u32 label = 0;
  std::vector<s_GM_AiArrayPoly*> waiting;
  for (s_GM_AiArrayPoly& first : polygons) {
    if (first.component) continue;
    first.component = ++label;
    for (waiting = {&first}; !waiting.empty();) {
      const s_GM_AiArrayPoly* const polygon = waiting.back();
      waiting.pop_back();
      for (s_GM_AiArrayPoly* neighbour : polygon->neighbours)
        if (neighbour && !neighbour->component) {
          // Labelled when it is put on the list, not when it is taken off, so no polygon gets in
          // twice.
          neighbour->component = label;
          waiting.push_back(neighbour);
        }
    }
  }
}

void c_GM_AiArray::GetPolygonBounds(const s_GM_AiArrayPoly* polygon, s_bound* out) { *out = Bounds(polygon->vertices); }

bool c_GM_AiArray::GetHeightAt(const c_Vector3& point, const s_GM_AiArrayPoly* polygon, float* z) {
  const auto height = HeightAt(polygon->vertices, point);
  if (height) *z = *height;
  return height.has_value();
}

bool c_GM_AiArray::IntersectSegment(const c_Vector3& from, const c_Vector3& to, c_Vector3* out) {
  const c_Vector3 segment = to - from;
  std::optional<float> nearest;
  // A sphere around the middle with half the length as its radius encloses the whole segment.
  for (const s_GM_AiArrayPoly* polygon : Query({Lerp(from, to, 0.5f), segment.Length() / 2})) {
    const t_Ring& ring = polygon->vertices;
    // The ring is split into a fan of triangles from its first corner: five corners give three
    // triangles.
    for (size_t i = 2; i < ring.size(); i++) {
      c_cface face{{ring[0], ring[i - 1], ring[i]}, (ring[i - 1] - ring[0]).Cross(ring[i] - ring[0])};
      face.n.Normalize();
      float t;
      if (CALC_InterLineCface(&from, &segment, &face, &t)) nearest = std::min(t, nearest.value_or(t));
    }
  }
  if (nearest) *out = Lerp(from, to, *nearest);
  return nearest.has_value();
}

bool c_GM_AiArray::FirstBorderEdge(bool tells_one_way) {
  // The position is kept in the array itself, so two walks along the border cannot run at the same
  // time.
  border = {0, 0, tells_one_way};
  return !polygons.empty();
}

bool c_GM_AiArray::NextBorderEdge(c_Vector3* a, c_Vector3* b, bool* one_way) {
  for (; border.polygon < polygons.size(); border.polygon++, border.vertex = 0) {
    const s_GM_AiArrayPoly& polygon = polygons[border.polygon];
    const size_t count = polygon.vertices.size();
    while (border.vertex < count) {
      // The last edge comes first: with four corners the order is 3, 0, 1, 2. The counter has
      // already moved on, so the next call resumes behind this edge.
      const size_t edge = (border.vertex++ + count - 1) % count;
      if (polygon.neighbours[edge]) continue;
      *a = polygon.vertices[edge];
      *b = After(polygon.vertices, edge);
      *one_way = border.tells_one_way && polygon.flags & AIA_POLY_DOWNHILL_ONLY;
      // A one-way edge is handed out with its higher end as a.
      if (*one_way && a->z < b->z) std::swap(*a, *b);
      return true;
    }
  }
  return false;
}
