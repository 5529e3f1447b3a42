// Ways across 2,000 polygons (100 us) and building their arrays (2 s), beside Detour where it is installed.
#include <chrono>
#include <cstdio>
#include <random>

#include "game/ai/navigation/array.h"
#include "game/ai/navigation/builder.h"
#ifdef COMPARE_DETOUR
#include <DetourNavMeshBuilder.h>
#include <DetourNavMeshQuery.h>
#endif

using outline::t_Ring;

// Gives the shortest of the rounds rather than their mean, since interruptions only ever add time.
// The work runs again in each round, so it has to reset whatever it sums up.
static double Microseconds(int rounds, const auto& work) {
  double best = 1e30;
  for (int i = 0; i < rounds; i++) {
    const auto start = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

// The corners run counter-clockwise with x to the right and y up: Rect(4, 8, 4, 4) gives (4, 8),
// (8, 8), (8, 12) and (4, 12), all at height 0.
static t_Ring Rect(float x, float y, float width, float depth) {
  return {{x, y, 0}, {x + width, y, 0}, {x + width, y + depth, 0}, {x, y + depth, 0}};
}

struct s_Level {
  const char* name;
  // Side of the square that the level covers. Trips takes four fifths of it as the least distance
  // between two ends, and CompareDetour takes it as the far bound of the mesh.
  float size;
  std::vector<t_Ring> walkable, blocked;
};

static s_Level Tiles() {
  s_Level level{"tiles, one in six missing", 200, {}, {}};
  // The fixed seed gives the same tiles in each run. A place stays empty when its draw is a
  // multiple of six, so about 2,080 of the 2,500 are filled.
  std::mt19937 random(1);
  for (int y = 0; y < 50; y++)
    for (int x = 0; x < 50; x++)
      if (random() % 6) level.walkable.push_back(Rect(x * 4.0f, y * 4.0f, 4, 4));
  return level;
}

static s_Level Town() {
  s_Level level{"one field with 700 houses", 280, {Rect(0, 0, 280, 280)}, {}};
  std::mt19937 random(2);
  const auto upto = [&](float most) { return static_cast<float>(random() % 1000) * most / 1000; };
  // One house to a cell of 10 m, 27 cells to a row: house 30 is in column 3 of row 1, its corner
  // between (32, 12) and (35, 15). A house ends before 11 m from its cell's corner and the next
  // begins at 12 at the earliest, so a gap of at least 1 m stays free.
  for (int i = 0; i < 700; i++)
    level.blocked.push_back(Rect(static_cast<float>(i % 27) * 10 + 2 + upto(3),
                                 static_cast<float>(i / 27) * 10 + 2 + upto(3), 2 + upto(4), 2 + upto(4)));
  return level;
}

static void Build(const s_Level& level, c_GM_AiArray* first, c_GM_AiArray* second) {
  c_GM_AiArrayBuilder builder;
  builder.SetShrink(0.34f);
  builder.SetWalkableCornerAngle(1.885f);
  builder.SetBlockedCornerAngle(1.885f);
  for (const t_Ring& ring : level.walkable) builder.AddWalkable(ring, 0, "");
  for (const t_Ring& ring : level.blocked) builder.AddBlocked(ring, "");
  builder.Run();
  // The argument is evaluated first, so the array is already filled when its flaws are reported.
  // Both arrays come from the one Run above.
  builder.ReportFlaws(first, builder.Fill(first));
  builder.Fill(second);
}

// Detour takes no more than six corners, so both search the same ground in such polygons.
static void LimitCorners(c_GM_AiArray& from, c_GM_AiArray* to) {
  to->BeginAdding();
  for (u32 i = 0; i < from.GetPolygonCount(); i++) {
    t_Ring ring = from.GetPolygon(i)->vertices;
    // Each round cuts off the first six corners and then drops the second to fifth, so the edge
    // from the first to the sixth is shared with the rest. Eleven corners 0 to 10 give the hexagon
    // 0 to 5, then 0, 5, 6, 7, 8, 9, then the triangle 0, 9, 10. At least three corners are left,
    // as seven is the fewest that gets cut.
    for (; ring.size() > 6; ring.erase(ring.begin() + 1, ring.begin() + 5)) to->AddPolygon(std::span(ring).first(6), 0);
    to->AddPolygon(ring, 0);
  }
  to->Build();
}

static float Length(std::span<const c_Vector3> points) {
  float length = 0;
  for (size_t i = 1; i < points.size(); i++) length += points[i].Dist(points[i - 1]);
  return length;
}

using t_Trip = std::pair<c_Vector3, c_Vector3>;

// Each trip leads from one side of the level to the other.
static std::vector<t_Trip> Trips(c_GM_AiArray& array, float size) {
  std::vector<t_Trip> trips;
  std::mt19937 random(3);
  const auto pick = [&] { return array.GetPolygon(static_cast<u32>(random() % array.GetPolygonCount())); };
  // Draws until 200 pairs pass, so the array must hold polygons of one component that lie far
  // enough apart: over 160 m in the tiles, over 224 m in the town.
  while (trips.size() < 200) {
    const s_GM_AiArrayPoly *from = pick(), *to = pick();
    if (from->component == to->component && from->sphere.center.Dist(to->sphere.center) > size * 0.8f)
      trips.push_back({from->sphere.center, to->sphere.center});
  }
  return trips;
}

static void Report(const char* who, const std::vector<t_Trip>& trips, const auto& find) {
  double metres = 0;
  const double took = Microseconds(20, [&] {
    // The work runs 20 times, so the sum begins anew or the printed length would be that of all
    // rounds.
    metres = 0;
    for (const auto& [from, to] : trips) metres += find(from, to);
  });
  const double count = static_cast<double>(trips.size());
  printf("  %-7s %7.1f us for a way of %.1f m\n", who, took / count, metres / count);
}

#ifdef COMPARE_DETOUR
// Detour has y up and its vertices on a grid.
static void CompareDetour(c_GM_AiArray& array, const std::vector<t_Trip>& trips, float size) {
  // Vertices are u16, so the step limits the level to 65535 * 0.005, about 327 m. The larger
  // level, 280 m, reaches 56000.
  constexpr float CELL = 0.005f;
  constexpr u16 NONE = 0xFFFF;
  constexpr int CORNERS = DT_VERTS_PER_POLYGON, MOST = 2048;
  // The default filter passes only polygons with at least one flag set, hence the 1 for each.
  std::vector<u16> vertices, polygons, flags(array.GetPolygonCount(), 1);
  std::vector<u8> areas(array.GetPolygonCount());
  for (u32 i = 0; i < array.GetPolygonCount(); i++) {
    const s_GM_AiArrayPoly& polygon = *array.GetPolygon(i);
    const size_t count = polygon.vertices.size(), at = polygons.size();
    // Each polygon takes two runs of CORNERS slots, first its vertex numbers, then the neighbour
    // across each edge. What isn't filled in stays NONE.
    polygons.resize(at + 2 * CORNERS, NONE);
    for (size_t k = 0; k < count; k++) {
      const c_Vector3& vertex = polygon.vertices[count - 1 - k];
      // Swapping y and z turns the winding round, so the corners are taken backwards. New edge k
      // runs from old corner count-1-k to count-2-k, which is the old edge that starts at
      // count-2-k. The extra count keeps the unsigned sum from going below zero: with four corners
      // and k = 3 it gives 3, the edge from 3 to 0.
      const s_GM_AiArrayPoly* const neighbour = polygon.neighbours[(2 * count - 2 - k) % count];
      polygons[at + k] = static_cast<u16>(vertices.size() / 3);
      if (neighbour) polygons[at + CORNERS + k] = static_cast<u16>(neighbour - array.GetPolygon(0));
      vertices.insert(vertices.end(),
                      {static_cast<u16>(vertex.x / CELL + 0.5f), 0, static_cast<u16>(vertex.y / CELL + 0.5f)});
    }
  }
  dtNavMeshCreateParams params{};
  params.verts = vertices.data();
  params.vertCount = static_cast<int>(vertices.size() / 3);
  params.polys = polygons.data();
  params.polyCount = static_cast<int>(flags.size());
  params.nvp = CORNERS;
  params.polyFlags = flags.data();
  params.polyAreas = areas.data();
  params.bmax[0] = params.bmax[2] = size;
  params.bmax[1] = 1;
  params.cs = params.ch = CELL;
  params.walkableClimb = 1;
  params.buildBvTree = true;
  u8* data = nullptr;
  int bytes = 0;
  dtNavMesh mesh;
  dtNavMeshQuery query;
  // The order matters: the mesh needs the data, and the query needs the mesh. With
  // DT_TILE_FREE_DATA the mesh owns the data and frees it.
  if (!dtCreateNavMeshData(&params, &data, &bytes) || dtStatusFailed(mesh.init(data, bytes, DT_TILE_FREE_DATA)) ||
      dtStatusFailed(query.init(&mesh, 4096)))
    return void(puts("  Detour refuses the polygons"));

  const dtQueryFilter filter;
  std::vector<dtPolyRef> path(MOST);
  std::vector<c_Vector3> points(MOST);
  Report("Detour", trips, [&](c_Vector3 from, c_Vector3 to) {
    const float start[] = {from.x, 0, from.y}, end[] = {to.x, 0, to.y}, reach[] = {0.01f, 1, 0.01f};
    dtPolyRef first = 0, last = 0;
    int crossed = 0, count = 0;
    query.findNearestPoly(start, reach, &filter, &first, nullptr);
    query.findNearestPoly(end, reach, &filter, &last, nullptr);
    query.findPath(first, last, start, end, &filter, path.data(), &crossed, MOST);
    // Detour writes three floats for each point straight into the vectors. Its y and z are swapped
    // against ours, which doesn't change the length.
    query.findStraightPath(start, end, path.data(), crossed, &points[0].x, nullptr, nullptr, &count, MOST,
                           DT_STRAIGHTPATH_ALL_CROSSINGS);
    return Length(std::span(points).first(static_cast<size_t>(count)));
  });
}
#endif

int main() {
  for (const s_Level& level : {Tiles(), Town()}) {
    c_GM_AiArray first, second, array;
    const double building = Microseconds(1, [&] { Build(level, &first, &second); });
    printf("%s: both arrays of %u polygons in %.0f ms\n", level.name, first.GetPolygonCount(), building / 1000);
    LimitCorners(first, &array);
    const auto trips = Trips(array, level.size);
    Report("ours", trips, [&](c_Vector3 from, c_Vector3 to) {
      array.SetStart(from);
      array.SetEnd(to);
      array.FindWay(AIA_UNBOUNDED);
      return Length(array.GetWayPoints());
    });
#ifdef COMPARE_DETOUR
    CompareDetour(array, trips, level.size);
#endif
  }
}
