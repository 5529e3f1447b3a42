// Polygons, ways and obstacles of one array, and the queries over both.
#include <algorithm>
#include <deque>
#include <random>

#include "engine/physics/shapes.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/ai/navigation/way_queries.h"
#include "tests/game/ai/navigation/ground.h"

// Checks how an array stores rings, finds ways over them and keeps obstacles, and then the free
// queries that choose between two arrays. Expected numbers are worked out by hand from small
// rectangles, except in the random test, where ShortestWay computes a slower answer to compare
// with. The AiObstacles tests share a fixture that sets AIGA_StaticArray and AIGA_DynamicArray to
// its own two arrays. Obstacles come and go between questions, with no call to bring an array up
// to date.
static const t_Ring L_SHAPE{{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {1, 2, 0}, {0, 2, 0}};

TEST(AiArray, StoresConvexCounterClockwisePolygons) {
  c_GM_AiArray array;
  const t_Ring clockwise{{5, 0, 0}, {5, 1, 0}, {6, 1, 0}, {6, 0, 0}}, flat{{0, 5, 0}, {1, 5, 0}, {2, 5, 0}};
  // The L is split in two, the clockwise square is turned round, and the flat, empty and NAN rings
  // are dropped: 2 + 1 = 3 polygons with an area of 3 + 1 = 4.
  Build(&array, {L_SHAPE, clockwise, flat, {}, {{NAN, 0, 0}, {1, 0, 0}, {1, 1, 0}}});
  // Comes after Build with no new BeginAdding, so it must not count.
  array.AddPolygon(Rect(9, 9, 10, 10), 0);

  ASSERT_EQ(array.GetPolygonCount(), 3u);
  EXPECT_EQ(array.GetPolygon(0)->vertices, (t_Ring{{1, 1, 0}, {1, 2, 0}, {0, 2, 0}, {0, 0, 0}}));
  EXPECT_EQ(array.GetPolygon(1)->vertices, (t_Ring{{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}}));
  EXPECT_FLOAT_EQ(Area(array), 4);
  EXPECT_EQ(WayLength(array, {0.5f, 0.5f, 0}, {5.5f, 0.5f, 0}), NO_WAY);

  c_Vector3 a, b;
  bool one_way;
  float border = 0;
  // The diagonal inside the L has ground on both sides and is no border, so 8 round the L and 4
  // round the square make 12.
  for (array.FirstBorderEdge(false); array.NextBorderEdge(&a, &b, &one_way);) border += a.Dist(b);
  EXPECT_FLOAT_EQ(border, 12);
}

TEST(AiArray, WayBendsAtTheCornerAndKeepsToItsBound) {
  c_GM_AiArray array;
  Build(&array, {L_SHAPE});
  const c_Vector3 from{1.8f, 0.4f, 0}, to{0.4f, 1.8f, 0};
  // The straight line would leave the L, so the way bends at (1, 1) into two pieces of hypot(0.8,
  // 0.6) = 1. A bound of 1.99 is then just too short.
  EXPECT_NEAR(WayLength(array, from, to), 2, 1e-5);
  ASSERT_EQ(array.GetWayCount(), 2u);
  EXPECT_EQ(array.GetWayPolygon(0), array.GetPolygon(1));
  EXPECT_EQ(array.GetWayPoint(0, 1), c_Vector3(1, 1, 0));
  EXPECT_EQ(array.GetWayPoint(1, 0), c_Vector3(1, 1, 0));
  EXPECT_EQ(WayLength(array, from, to, 1.99f), NO_WAY);
  EXPECT_NEAR(WayLength(array, from, {0.8f, 0.4f, 0}, 0.1f), 1, 1e-5) << "within one polygon no bound counts";
}

TEST(AiArray, TellsFloorsApartByHeight) {
  c_GM_AiArray array;
  Build(&array, {Rect(0, 0, 4, 4, 0), Rect(0, 0, 4, 4, 1)});
  for (const auto& [z, floor] : {std::pair(0.3f, 0u), std::pair(0.7f, 1u)}) {
    // Start and end are one point, so 0 means a way of one polygon, unlike NO_WAY.
    ASSERT_EQ(WayLength(array, {2, 2, z}, {2, 2, z}), 0);
    EXPECT_EQ(array.GetWayPolygon(0), array.GetPolygon(floor));
  }
  EXPECT_FALSE(array.SetStart({2, 2, -1.5f}));
  EXPECT_FALSE(array.GetNearestPoint({2, 2, -1.5f}, nullptr, nullptr));

  c_Vector3 at;
  ASSERT_TRUE(array.GetNearestPoint({6, 1, -0.5f}, nullptr, &at));
  EXPECT_EQ(at, c_Vector3(4, 1, 0));
  ASSERT_TRUE(array.IntersectSegment({1, 2, 2}, {1, 2, -2.5f}, &at));
  EXPECT_NEAR(at.z, 1, 1e-5);
  EXPECT_FALSE(array.IntersectSegment({5, 2, 2}, {5, 2, -2.5f}, &at));
}

TEST(AiArray, NoClimbPolygonLeadsOnlyDown) {
  // Down is open at either rise; up is still allowed at 0.09 and refused at 0.15.
  for (const float rise : {0.09f, 0.15f}) {
    c_GM_AiArray array;
    array.BeginAdding();
    array.AddPolygon(Rect(0, 0, 2, 2), 0);
    array.AddPolygon(t_Ring{{2, 0, 0}, {3, 0, rise}, {3, 2, rise}, {2, 2, 0}}, AIA_POLY_DOWNHILL_ONLY);
    array.AddPolygon(Rect(3, 0, 5, 2, rise), 0);
    array.Build();
    EXPECT_GT(WayLength(array, {4, 1, rise}, {1, 1, 0}), 0);
    EXPECT_EQ(WayLength(array, {1, 1, 0}, {4, 1, rise}) > 0, rise < 0.1f);
  }
}

// Both arrays hold the same three squares, joined at x = 10 and x = 20, so the straight way from
// west to east is 28 long. The destructor clears the globals before the arrays they point at are
// gone.
class AiObstacles : public testing::Test {
 protected:
  AiObstacles() {
    for (c_GM_AiArray* array : {&fixed, &live})
      Build(array, {Rect(0, 0, 10, 10), Rect(10, 0, 20, 10), Rect(20, 0, 30, 10)});
    AIGA_StaticArray = &fixed;
    AIGA_DynamicArray = &live;
  }
  ~AiObstacles() override { AIGA_StaticArray = AIGA_DynamicArray = nullptr; }

  c_GM_AiArray fixed, live;
  const c_Vector3 west{1, 5, 0}, east{29, 5, 0};
};

// A detour goes over the obstacle's corners: round Rect(13, 2, 17, 8) it is hypot(12, 3) twice and
// 4 along the side, about 28.74. Where an obstacle reaches y = -1, only the upper side is left.
TEST_F(AiObstacles, WaysGoRoundThemWhileTheyAreThere) {
  const struct {
    const char* what;
    t_Ring points;
    float length;
  } cases[] = {
      {"in the middle of a polygon", Rect(13, 2, 17, 8), 2 * std::hypot(12.0f, 3.0f) + 4},
      {"over a part of a portal", Rect(8, -1, 12, 8), std::hypot(7.0f, 3.0f) + 4 + std::hypot(17.0f, 3.0f)},
      {"up to a portal from one side", Rect(8, 8, 9.997f, 9), 28},
      {"over a whole portal", Rect(9, -1, 11, 11), NO_WAY},
      {"over a whole polygon", Rect(9, -1, 21, 11), NO_WAY},
      {"on another floor", Rect(9, -1, 11, 11, 3), 28},
      {"without area", {{15, -1, 0}, {15, 5, 0}, {15, 11, 0}}, 28},
  };
  for (const auto& each : cases) {
    s_GM_AiObstaclePoly obstacle(each.points);
    obstacle.AddToBoth();
    // Adding twice must count once: a single RemoveObstacle on fixed has to clear live too, or the
    // straight 28 would not come back.
    obstacle.AddToBoth();
    EXPECT_NEAR(WayLength(live, west, east), each.length, 0.15) << each.what;
    fixed.RemoveObstacle(&obstacle);
    EXPECT_NEAR(WayLength(live, west, east), 28, 1e-4) << each.what;
  }
}

// The shortest way round rectangles leads over their corners.
static float ShortestWay(const std::vector<t_Ring>& walls, c_Vector3 from, c_Vector3 to) {
  // Clips the line against each wall, drawn in by 0.02 so that running along a side or over a
  // corner stays free. For a wall from (2, 2) to (4, 4) and a line from (0, 3) to (6, 3), x gives
  // in = 0.34 and out = 0.66, y sets no limit, and the line is blocked.
  const auto is_free = [&](const c_Vector3& a, const c_Vector3& b) {
    return std::ranges::none_of(walls, [&](const t_Ring& wall) {
      float in = 0, out = 1;  // the part of the line that lies inside
      for (int axis = 0; axis < 2; axis++) {
        const float low = wall[0][axis] + 0.02f, high = wall[2][axis] - 0.02f, way = b[axis] - a[axis];
        if (std::fabs(way) < 1e-6f && (a[axis] <= low || a[axis] >= high)) return false;
        if (std::fabs(way) < 1e-6f) continue;
        in = std::max(in, std::min((low - a[axis]) / way, (high - a[axis]) / way));
        out = std::min(out, std::max((low - a[axis]) / way, (high - a[axis]) / way));
      }
      return in < out;
    });
  };
  std::vector<c_Vector3> points{from, to};
  for (const t_Ring& wall : walls) points.insert(points.end(), wall.begin(), wall.end());
  std::vector<float> length(points.size(), 1e9f);
  length[0] = 0;
  // A shortest way visits no point twice, so as many rounds as there are points are enough to
  // settle every length.
  for (size_t round = 0; round < points.size(); round++)
    for (size_t i = 0; i < points.size(); i++)
      for (size_t k = 0; k < points.size(); k++)
        if (const float way = length[i] + points[i].Dist(points[k]); way < length[k] && is_free(points[i], points[k]))
          length[k] = way;
  return length[1];
}

TEST_F(AiObstacles, NoWayMakesADetourWhereverItBegins) {
  std::mt19937 random(1);
  const auto whole = [&](u32 below) { return static_cast<float>(random() % below); };
  for (int round = 0; round < 100; round++) {
    std::vector<t_Ring> walls;
    // A deque leaves its elements in place as it grows, so the pointers given to AddObstacle stay
    // good.
    std::deque<s_GM_AiObstaclePoly> obstacles;
    for (int i = 0; i < 3; i++) {
      const float x = 2 + 9 * i + whole(4), y = 2 + whole(4);
      walls.push_back(Rect(x, y, x + 1 + whole(3), y + 1 + whole(3)));
      live.AddObstacle(&obstacles.emplace_back(walls.back()));
    }
    const auto beside_a_wall = [&] {
      const t_Ring& wall = walls[random() % walls.size()];
      return outline::Lerp(wall[0], wall[1], whole(5) / 4) - c_Vector3(0, whole(3) / 2, 0);
    };
    for (int i = 0; i < 20; i++) {
      const c_Vector3 from = beside_a_wall(), to = beside_a_wall();
      const float length = WayLength(live, from, to);
      if (length == NO_WAY) continue;
      ASSERT_LT(length, ShortestWay(walls, from, to) * 1.05f + 0.1f) << round << " " << i;
    }
    for (s_GM_AiObstaclePoly& obstacle : obstacles) obstacle.Remove();
  }
}

TEST_F(AiObstacles, FirstQuestionAfterAChangeIsAnsweredRight) {
  const c_Vector3 middle{15, 5, 0};
  s_GM_AiObstaclePoly cover(Rect(9, -1, 21, 11)), post(Rect(12, 1, 13, 2));
  cover.AddToDynamic();
  post.AddToDynamic();
  EXPECT_FALSE(live.SetStart(middle));
  c_Vector3 nearest;
  ASSERT_TRUE(fixed.GetNearestPoint(middle, nullptr, &nearest));
  EXPECT_EQ(nearest, middle);
  cover.Remove();
  EXPECT_TRUE(live.SetStart(middle));

  EXPECT_FALSE(live.IsSegmentClear(live.GetPolygon(1), {11, 1.5f, 0}, {12.5f, 1.5f, 0}));
  EXPECT_FALSE(live.IsSegmentClear(live.GetPolygon(1), {12.2f, 1.5f, 0}, {12.5f, 1.5f, 0}));
  EXPECT_TRUE(live.IsSegmentClear(live.GetPolygon(1), {11, 1.5f, 0}, {11.9f, 1.5f, 0}));
}

TEST(AiArray, ObstacleMayOutliveItsArray) {
  s_GM_AiObstaclePoly door(Rect(1, 1, 2, 2));
  // The second pass shows that the door can be added again after the array that held it is gone.
  for (int level = 0; level < 2; level++) {
    c_GM_AiArray array;
    Build(&array, {Rect(0, 0, 4, 4)});
    array.AddObstacle(&door);
    EXPECT_FALSE(array.SetStart({1.5f, 1.5f, 0}));
  }
}

TEST(AiBodyObstacles, HullOrDownwardFacesAtAnkleHeight) {
  s_collision_design box;
  for (int i = 0; i < 8; i++) box.vtx.push_back({{i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f}});
  box.face = {4, 0, 2, 3, 1, 4, 4, 5, 7, 6, 4, 0, 1, 5, 4};
  // Each run is a count and then that many corners. Only the first, 0 2 3 1 at z = -1, faces down,
  // and its outline comes out 0.1 wider than the hull: 11.1 against 10 + 1.
  box.com = {0, 0, 1};
  c_Matrix world;
  GAM_MAT_FromEulerPos(&world, 0, 0, 0, 10, 0, 3);
  for (const u32 hull : {0, 1}) {
    box.convex_hull = hull;
    const auto outlines = c_GM_AiArray::MakeBodyObstacles(box, world);
    ASSERT_EQ(outlines.size(), 1u);
    ASSERT_EQ(outlines[0].size(), 4u);
    EXPECT_NEAR(outline::Bounds(outlines[0]).max_x, hull ? 11 : 11.1, 1e-5);
    EXPECT_NEAR(outlines[0][0].z, 3.15, 1e-5);
  }
  box.vtx.resize(2);
  EXPECT_TRUE(c_GM_AiArray::MakeBodyObstacles(box, world).empty());
}

TEST_F(AiObstacles, QueriesFallBackToTheStaticArrayWhenAllowed) {
  float length = 0;
  EXPECT_TRUE(GM_AIGA_GetWayLength({-3, 5, 0}, east, 29, &length, nullptr, false));
  EXPECT_FLOAT_EQ(length, 29) << "from the edge of the ground";
  EXPECT_FALSE(GM_AIGA_GetWayLength(west, east, 27.9f, nullptr, nullptr, true));
  c_Vector3 nearest;
  EXPECT_TRUE(GM_AIGA_FindNearestReachable(west, {1e9f, 5, 0}, nullptr, &nearest)) << "a script has put somebody there";
  EXPECT_EQ(nearest, west);

  // Blocks the whole strip, but in the dynamic array only, so a way is left just for calls that
  // allow the static one.
  s_GM_AiObstaclePoly crowd(Rect(14, -1, 15, 11));
  crowd.AddToDynamic();
  c_Vector3 points[8];
  u32 count = 0;
  EXPECT_FALSE(GM_AIGA_GetWayLength(west, east, 99, nullptr, nullptr, false));
  EXPECT_TRUE(GM_AIGA_GetWayLength(west, east, 99, nullptr, nullptr, true));
  EXPECT_FALSE(GM_AIGA_FindWayPoints(west, east, points, &count, 8, nullptr, false, 0));
  ASSERT_TRUE(GM_AIGA_FindWayPoints(west, east, points, &count, 2, nullptr, true, 0));
  EXPECT_EQ(count, 2u);
  ASSERT_TRUE(GM_AIGA_FindWayPoints(west, east, points, &count, 8, nullptr, true, 0));
  // West, the two shared edges at x = 10 and x = 20, and east.
  ASSERT_EQ(count, 4u);

  c_Vector3 along;
  ASSERT_TRUE(GM_AIGA_PointAlongWay(points, count, 14, &along));
  EXPECT_EQ(along, c_Vector3(15, 5, 0));
  EXPECT_FALSE(GM_AIGA_PointAlongWay(points, count, 28, &along));
  // 2 back to the way at (15, 5) and 14 from there to its end.
  EXPECT_FLOAT_EQ(GM_AIGA_RemainingWayLength({15, 7, 0}, points, count), 16);

  AIGA_StaticArray = AIGA_DynamicArray = nullptr;
  EXPECT_FALSE(GM_AIGA_GetWayLength(west, east, 99, nullptr, nullptr, true));
  EXPECT_FALSE(GM_AIGA_FindWayPoints(west, east, points, &count, 8, nullptr, true, 0));
}
