// The ground that the AI walks on: convex polygons, cut into pieces by obstacles, and the portals between them.
#pragma once

#include <deque>
#include <span>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "game/ai/navigation/obstacle.h"
#include "game/scene/ai_array_nodes.h"

struct c_OctTree;
struct s_collision_design;
struct s_GM_AiWayNode;

constexpr float AIA_UNBOUNDED = 1.0e20f;

// A convex part of a polygon that is free to walk on. From each of its portals one gets to all the others.
struct s_GM_AiArrayPiece {
  s_GM_AiArrayPoly* polygon = nullptr;
  std::vector<s_GM_AiWayNode*> nodes;
  std::vector<c_Vector3> vertices;  // counter-clockwise
};

struct s_GM_AiArrayPoly {
  u32 flags = 0;                              // e_AIA_PolyFlag
  bool dirty = false;                         // the obstacles changed since the pieces were made
  bool cut = false;                           // else its only piece is the whole polygon
  u32 component = 0;                          // the same, from 1, for all that hang together without obstacles
  u32 change_count = 1;                       // grows with each obstacle that comes or goes
  std::vector<s_GM_AiArrayPoly*> neighbours;  // across the edge from vertex i to i + 1; null at the border
  std::vector<c_Vector3> vertices;            // counter-clockwise
  std::vector<s_GM_AiArrayPiece> pieces;      // none: wholly covered
  std::vector<s_GM_AiObstaclePoly*> obstacles;
  s_sphere sphere;
  c_GM_AiArray* array = nullptr;
};

// A portal: the stretch that two pieces share.
struct s_GM_AiWayNode {
  c_Vector3 end_a, end_b;           // right and left for who leaves side[0]
  s_GM_AiArrayPiece* side[2] = {};  // null: the record is unused

  // The rest belongs to the search whose stamp it bears.
  u32 stamp = 0;
  u8 entry_side = 0;
  bool is_done = false;          // the way to it is final
  float cost = 0, estimate = 0;  // from the start to `via`, and straight on to the end
  c_Vector3 via;
  s_GM_AiWayNode* predecessor = nullptr;

  c_Vector3 Middle() const { return (end_a + end_b) * 0.5f; }
  s_GM_AiArrayPiece* FarSide() const { return side[entry_side ^ 1]; }
};

class c_GM_AiArray_WayGraph {
 public:
  std::deque<s_GM_AiWayNode> nodes;

  void AddNode(const c_Vector3& end_a, const c_Vector3& end_b, s_GM_AiArrayPiece* from, s_GM_AiArrayPiece* to);
  void RemoveNode(s_GM_AiWayNode* node);
  // Whether a way may go from one portal to another through a polygon with these flags.
  static bool IsLinked(const s_GM_AiWayNode& from, const s_GM_AiWayNode& to, u32 flags) {
    constexpr float MAX_RISE = 0.1f;
    return !(flags & AIA_POLY_DOWNHILL_ONLY) || to.Middle().z - from.Middle().z <= MAX_RISE;
  }
  void DebugDraw() const;

 private:
  std::vector<s_GM_AiWayNode*> unused;
};

struct s_GM_AiWaySection {  // the run of a way through one polygon
  s_GM_AiArrayPoly* polygon = nullptr;
  u32 first = 0, last = 0;  // way points
};

class c_GM_AiArray {
 public:
  c_GM_AiArray();
  c_GM_AiArray(const c_GM_AiArray&) = delete;
  c_GM_AiArray& operator=(const c_GM_AiArray&) = delete;
  ~c_GM_AiArray();

  // --- building: array.cpp ---
  void BeginAdding();
  void AddPolygon(std::span<const c_Vector3> points, u32 flags);  // any simple polygon; a degenerate one is dropped
  void Build();

  // --- the ground as it was built: array.cpp ---
  u32 GetPolygonCount() const { return static_cast<u32>(polygons.size()); }
  s_GM_AiArrayPoly* GetPolygon(u32 index) { return &polygons[index]; }
  std::span<s_GM_AiArrayPoly*> Query(const s_sphere& sphere);  // whose spheres meet it; good until the next one
  static void GetPolygonBounds(const s_GM_AiArrayPoly* polygon, s_bound* out);
  static bool GetHeightAt(const c_Vector3& point, const s_GM_AiArrayPoly* polygon, float* z);
  bool IntersectSegment(const c_Vector3& from, const c_Vector3& to, c_Vector3* out);
  // Edges without a neighbour. With `tells_one_way`, those that lead only downwards come with their higher end first.
  bool FirstBorderEdge(bool tells_one_way);
  bool NextBorderEdge(c_Vector3* a, c_Vector3* b, bool* one_way);

  // --- ways: way_search.cpp. A result stays until the next search; all is counted from the start. ---
  bool SetStart(const c_Vector3& point);  // false: the point is not on free ground
  bool SetEnd(const c_Vector3& point);
  void FindWay(float bound);
  u32 GetWayCount() const { return static_cast<u32>(sections.size()); }  // sections; 0 = no way
  u32 GetWayPointCount(u32 section) const { return sections[section].last - sections[section].first + 1; }
  // Point 0 of a section repeats the last one of the section before.
  const c_Vector3& GetWayPoint(u32 section, u32 point) const { return way_points[sections[section].first + point]; }
  s_GM_AiArrayPoly* GetWayPolygon(u32 section) const { return sections[section].polygon; }
  std::span<const c_Vector3> GetWayPoints() const { return way_points; }  // of all sections, each once
  // `polygon` and `nearest` may be null. What is farther away than `within` need not be found.
  bool GetNearestPoint(const c_Vector3& point, s_GM_AiArrayPoly** polygon, c_Vector3* nearest,
                       float within = AIA_UNBOUNDED);

  // --- obstacles: obstacles.cpp ---
  void AddObstacle(s_GM_AiObstaclePoly* obstacle);
  void RemoveObstacle(s_GM_AiObstaclePoly* obstacle);
  void RebuildPolygon(s_GM_AiArrayPoly* polygon);  // nothing unless it is dirty
  static bool IsSegmentClear(const s_GM_AiArrayPoly* polygon, const c_Vector3& from, const c_Vector3& to);
  // The outlines that a collision shape covers on the ground.
  static std::vector<std::vector<c_Vector3>> MakeBodyObstacles(const s_collision_design& shape, const c_Matrix& world);

  // --- debug_draw.cpp: held keys add G portals, H uncut portals, P S M N the last search, E the border ---
  void DebugDraw();

 private:
  struct s_Place {
    s_GM_AiArrayPoly* polygon = nullptr;
    c_Vector3 point;
  };
  struct s_Open {
    float total = 0;
    s_GM_AiWayNode* node = nullptr;
  };

  void JoinNeighbours(s_GM_AiArrayPoly* polygon);
  void LabelComponents();

  bool IsUsable(s_GM_AiArrayPoly* polygon, const c_Vector3& point);
  s_Place Place(const c_Vector3& point);
  void RebuildAround(s_GM_AiArrayPoly* polygon);
  s_GM_AiWayNode* Search(s_GM_AiArrayPiece* first, const s_GM_AiArrayPiece* last, float bound);
  void Reach(s_GM_AiArrayPiece* piece, s_GM_AiWayNode* entered, float bound);
  void MakeWayPoints();
  void StraightenWay(u32 first, u32 last);
  void MakeSections();

  void LinkPieces(s_GM_AiArrayPoly* polygon);
  void LinkWhole(s_GM_AiArrayPoly* polygon, u32 edge);

  void DrawWay(u32 colour, float lift) const;
  void DrawSections() const;
  void DrawWayPoints() const;
  void DrawSearch(bool only_the_way) const;
  void DrawUncutGraph() const;
  void DrawBorderEdges(u32 colour, float lift);

  enum class e_State { empty, adding, built };
  e_State state = e_State::empty;
  std::vector<s_GM_AiArrayPoly> polygons;
  c_OctTree* tree = nullptr;
  std::vector<s_GM_AiArrayPoly*> found;
  c_GM_AiArray_WayGraph graph;
  std::vector<s_GM_AiObstaclePoly*> obstacles;
  struct {
    u32 polygon = 0, vertex = 0;
    bool tells_one_way = false;
  } border;

  s_Place start, end;
  u32 search_stamp = 0;
  bool has_labels = false;                  // those of the last search all lie on portals that still exist
  std::vector<s_Open> open;                 // a heap, the shortest total on top
  std::vector<s_GM_AiWayNode*> path_nodes;  // way point i + 1 lies on node i
  std::vector<c_Vector3> way_points;
  std::vector<s_GM_AiWaySection> sections;
};

// Null outside a running level. Both have the same ground, doors and blockers; the dynamic one also knows where
// characters stand and objects lie.
extern c_GM_AiArray* AIGA_StaticArray;
extern c_GM_AiArray* AIGA_DynamicArray;
