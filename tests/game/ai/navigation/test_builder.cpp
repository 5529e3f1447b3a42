// Turns the designer's polygons into ground that can be walked.
#include <algorithm>
#include <deque>
#include <random>

#include "engine/core/log.h"
#include "game/ai/navigation/builder.h"
#include "tests/game/ai/navigation/ground.h"

// Runs rings through the builder and checks the ground that comes out. BuildLevel sets the shrink
// and corner angles, adds walkable and blocked rings, and calls Run; only if that succeeds does
// Fill write the array and ReportFlaws use what Fill returned. The first tests compare areas,
// components and ways with numbers worked out by hand. The next ones read the log, where rings
// appear under the names yard0, yard1 and so on, counted from their place in the list. The last
// test sets random walls and obstacles against s_Model, which knows only distances to walls.
static int BuildLevel(c_GM_AiArray* array, const std::vector<t_Ring>& walkable, const std::vector<t_Ring>& blocked,
                      float shrink = 0.34f) {
  c_GM_AiArrayBuilder builder;
  builder.SetShrink(shrink);
  builder.SetWalkableCornerAngle(1.885f);
  builder.SetBlockedCornerAngle(1.885f);
  for (const t_Ring& ring : walkable) builder.AddWalkable(ring, 0, "yard" + std::to_string(&ring - walkable.data()));
  for (const t_Ring& ring : blocked) builder.AddBlocked(ring, "wall");
  if (!builder.Run()) return 0;
  builder.ReportFlaws(array, builder.Fill(array));
  return 1;
}

// Takes the highest component number as the count, which holds as long as they run from 1 without
// gaps; an empty array gives 0.
static u32 CountComponents(c_GM_AiArray& array) {
  u32 count = 0;
  for (u32 i = 0; i < array.GetPolygonCount(); i++) count = std::max(count, array.GetPolygon(i)->component);
  return count;
}

TEST(AiBuilder, KeepsABodyAwayFromBordersAndHoles) {
  // Borders move in by 0.34 and holes grow by as much: 10 - 0.68 = 9.32 for a side, 2 + 0.68 =
  // 2.68 for a hole. A shared edge does not move, so two yards give 20 - 0.68 = 19.32. Walls round
  // a closed room take 6.68 squared and leave 3.32 squared inside, as a second component.
  constexpr float SIDE = 9.32f, SQUARE = SIDE * SIDE;
  const t_Ring yard = Rect(0, 0, 10, 10);
  const struct {
    const char* what;
    std::vector<t_Ring> walkable, blocked;
    float area;
    u32 components;
  } cases[] = {
      {"one square", {yard}, {}, SQUARE, 1},
      {"a shared edge stays", {yard, Rect(10, 0, 20, 10)}, {}, 19.32f * SIDE, 1},
      {"three at a corner", {yard, Rect(10, 0, 20, 10), Rect(0, 10, 10, 20)}, {}, SQUARE + 2 * 10 * SIDE, 1},
      {"apart", {yard, Rect(11, 0, 21, 10)}, {}, 2 * SQUARE, 2},
      {"overlapping", {yard, yard, Rect(5, 5, 15, 15)}, {}, 3 * SQUARE, 3},
      {"a hole", {yard}, {Rect(4, 4, 6, 6)}, SQUARE - 2.68f * 2.68f, 1},
      {"a notch", {yard}, {Rect(4, -1, 6, 2)}, SQUARE - 2.68f * 2, 1},
      {"a hole over a shared edge", {yard, Rect(10, 0, 20, 10)}, {Rect(9, 4, 11, 6)}, 19.32f * SIDE - 2.68f * 2.68f, 1},
      {"a hole that all but touches a shared edge",
       {yard, Rect(10, 0, 20, 10)},
       {Rect(7, 4, 9.658f, 6)},
       19.32f * SIDE - 3.34f * 2.68f,
       1},
      {"a closed room",
       {yard},
       {Rect(2, 2, 8, 3), Rect(2, 7, 8, 8), Rect(2, 2, 3, 8), Rect(7, 2, 8, 8)},
       SQUARE - 6.68f * 6.68f + 3.32f * 3.32f,
       2},
      {"a hole on another floor", {yard}, {Rect(4, 4, 6, 6, 1.6f)}, SQUARE, 1},
      {"covered", {yard}, {Rect(-1, -1, 11, 11)}, 0, 0},
      {"too narrow", {Rect(0, 0, 10, 0.6f), Rect(20, 0, 20.5f, 0.5f)}, {}, 0, 0},
  };
  for (const auto& each : cases) {
    c_GM_AiArray array;
    ASSERT_TRUE(BuildLevel(&array, each.walkable, each.blocked)) << each.what;
    EXPECT_NEAR(Area(array), each.area, 0.01) << each.what;
    EXPECT_EQ(CountComponents(array), each.components) << each.what;
  }
}

TEST(AiBuilder, CutsOffSharpCorners) {
  // The gap narrows to this tip. Moving its sides out by 0.34 and letting them meet would put the
  // corner about 1.73 below the tip, across the way at y = 4.6. Cut off, it leaves that way
  // straight, while (5, 4.7), only 0.3 from the tip, stays closed.
  const c_Vector3 tip{5, 5, 0};
  const t_Ring left{{0, 0, 0}, {5, 0, 0}, tip, {4, 10, 0}, {0, 10, 0}};
  const t_Ring right{{5, 0, 0}, {10, 0, 0}, {10, 10, 0}, {6, 10, 0}, tip};
  c_GM_AiArray slit, spike;
  ASSERT_TRUE(BuildLevel(&slit, {left, right}, {}));
  ASSERT_TRUE(BuildLevel(&spike, {Rect(0, 0, 10, 10)}, {{tip, {6, 10, 0}, {4, 10, 0}}}));
  for (c_GM_AiArray* array : {&slit, &spike}) {
    EXPECT_FALSE(array->SetStart({5, 4.7f, 0}));
    EXPECT_NEAR(WayLength(*array, {1, 4.6f, 0}, {9, 4.6f, 0}), 8, 1e-4);
  }
}

// Seen from above, the ground at both ends of stairs also goes along their side.
TEST(AiBuilder, StairsKeepTheirWidthBesideTheFloorsThatTheyJoin) {
  for (const float overlap : {-0.01f, 0.0f, 0.01f}) {
    SCOPED_TRACE(overlap);
    const float side = 5 + overlap;
    const t_Ring stairs{{2, 5, 0}, {7, 5, 3}, {7, 6.2f, 3}, {2, 6.2f, 0}};
    const t_Ring below{{0, 0, 0}, {9, 0, 0}, {9, side, 0}, {2, 5, 0}, {2, 6.2f, 0}, {0, 6.2f, 0}};
    const t_Ring above{{0, 0, 3}, {9, 0, 3}, {9, 6.2f, 3}, {7, 6.2f, 3}, {7, 5, 3}, {0, side, 3}};
    c_GM_AiArray array;
    ASSERT_TRUE(BuildLevel(&array, {below, stairs, above}, {}));
    EXPECT_EQ(CountComponents(array), 1);
    for (const float x : {1.7f, 2.1f, 4.5f, 6.9f, 7.3f}) {
      // Height on the stairs, 3 up over 5 along, held at 0 and 3 where x lies on a floor past
      // either end. Of the width from 5 to 6.2, only 5.34 to 5.86 may be open.
      const float z = std::clamp((x - 2) * 0.6f, 0.0f, 3.0f);
      EXPECT_FALSE(array.SetStart({x, 5.32f, z})) << x;
      EXPECT_TRUE(array.SetStart({x, 5.36f, z})) << x;
      EXPECT_TRUE(array.SetStart({x, 5.84f, z})) << x;
      EXPECT_FALSE(array.SetStart({x, 5.88f, z})) << x;
    }
    EXPECT_NE(WayLength(array, {5, 2, 0}, {5, 2, 3}), NO_WAY);
  }
}

// Their corners all but line up, which tempts to split the ground between them into slivers.
TEST(AiBuilder, AHutThatIsTurnedBesideAnotherHasAWayIn) {
  // Walls 0.2 thick round a room, with a doorway from y = -0.7 to 0.7 that keeps 1.4 - 0.68 = 0.72
  // free. A room cut off from the yard would count as another component.
  const t_Ring hut{{-3, -0.7f, 0},  {-3, -2.5f, 0},   {3, -2.5f, 0},     {3, 2.5f, 0},
                   {-3, 2.5f, 0},   {-3, 0.7f, 0},    {-2.8f, 0.7f, 0},  {-2.8f, 2.3f, 0},
                   {2.8f, 2.3f, 0}, {2.8f, -2.3f, 0}, {-2.8f, -2.3f, 0}, {-2.8f, -0.7f, 0}};
  t_Ring turned;
  const c_Vector3 x{std::cos(107 * PI / 180), std::sin(107 * PI / 180), 0}, y{-x.y, x.x, 0};
  for (const c_Vector3& corner : hut) turned.push_back(x * corner.x + y * corner.y + c_Vector3(10, 0, 0));
  c_GM_AiArray array;
  ASSERT_TRUE(BuildLevel(&array, {Rect(-10, -10, 20, 10)}, {hut, turned}));
  EXPECT_EQ(CountComponents(array), 1);
}

TEST(AiBuilder, NamesBadPolygonsAndRefusesOnlyThoseThatCrossThemselves) {
  // The bad ring is yard1, next to a good square, and the first new line in the log must name it.
  // The last ring does not cross itself as drawn: its waist from 4.8 to 5.2 is 0.4 wide, less than
  // twice the shrink of 0.34, and it is refused all the same.
  const struct {
    t_Ring ring;
    int goes_on;
    const char* told;
  } cases[] = {
      {{{20, 0, 0}, {21, 0, 0}, {22, 0, 0}}, 1, "is degenerate"},
      {{{20, 0, 0}}, 1, "is degenerate"},
      {{{20, 0, 0}, {NAN, 0, 0}, {22, 3, 0}}, 1, "is degenerate"},
      {{{20, 0, 0}, {3e30f, 0, 0}, {22, 3, 0}}, 1, "is degenerate"},
      {Rect(20, 0, 30, 0.5f), 1, "is too narrow"},
      {Rect(20, 0, 25, 5), 1, "is not connected"},
      {Rect(10, 2, 15, 8), 1, "is not connected"},  // along a part of an edge
      {Rect(8, 8, 15, 15, 0.2f), 1, "overlaps"},
      {{{20, 0, 0}, {30, 10, 0}, {30, 0, 0}, {20, 10, 0}}, 0, "crosses itself"},
      {{{20, 0, 0}, {25, 4.8f, 0}, {30, 0, 0}, {30, 10, 0}, {25, 5.2f, 0}, {20, 10, 0}}, 0, "crosses itself"},
  };
  for (const auto& each : cases) {
    const auto log = [] { return std::string(LOG_F_GetLogText(0) ? LOG_F_GetLogText(0) : ""); };
    const size_t before = log().size();
    c_GM_AiArray array;
    EXPECT_EQ(BuildLevel(&array, {Rect(0, 0, 10, 10), each.ring}, {}), each.goes_on) << each.told;
    const std::string said = log().substr(before), first = said.substr(0, said.find('\n'));
    EXPECT_TRUE(first.find("\"yard1\"") != first.npos && first.find(each.told) != first.npos) << said;
  }
}

TEST(AiBuilder, SaysNothingOfNeighboursAndOfFloorsAboveEachOther) {
  const std::string before = LOG_F_GetLogText(0) ? LOG_F_GetLogText(0) : "";
  const t_Ring up{{10, 0, 0}, {20, 0, 1.5f}, {20, 5, 1.5f}, {10, 5, 0}};
  const t_Ring landing{{20, 0, 1.5f}, {25, 0, 1.5f}, {25, 10, 1.5f}, {20, 10, 1.5f}, {20, 5, 1.5f}};
  const t_Ring back{{20, 5, 1.5f}, {20, 10, 1.5f}, {2, 10, 3}, {2, 6, 3}};
  // The extra corner at (10, 5) makes the edge shared with the stairs a whole edge on both sides;
  // one shared only in part would be told as not connected.
  const t_Ring floor{{0, 0, 0}, {10, 0, 0}, {10, 5, 0}, {10, 10, 0}, {0, 10, 0}};
  c_GM_AiArray array;
  ASSERT_TRUE(BuildLevel(&array, {floor, up, landing, back}, {Rect(3, 2, 5, 3)}));
  EXPECT_EQ(LOG_F_GetLogText(0) ? LOG_F_GetLogText(0) : "", before);
}

TEST(AiBuilder, MoreNeighboursThanAnyFixedListHolds) {
  constexpr int COUNT = 700;
  t_Ring hall;
  std::vector<t_Ring> rings;
  for (int i = 0; i <= COUNT; i++) hall.push_back({2.0f * i, 0, 0});
  for (int i = 0; i < COUNT; i++) rings.push_back(Rect(2.0f * i, -2, 2.0f * i + 2, 0));
  hall.insert(hall.end(), {{2 * COUNT, 9, 0}, {0, 9, 0}});
  rings.push_back(hall);
  c_GM_AiArray array;
  ASSERT_TRUE(BuildLevel(&array, rings, {}));
  // Crosses the edge between the hall and the last rectangle but one, straight from y = -1 to 5.
  EXPECT_NEAR(WayLength(array, {2 * COUNT - 3, -1, 0}, {2 * COUNT - 3, 5, 0}), 6, 1e-3);
}

// ---- against a plain model: random walls, many of which touch and line up ----

namespace {

struct s_Model {
  std::vector<t_Ring> walls;

  // Turn is an edge's length times the distance from its line, so the smallest quotient is how
  // deep the point lies inside a convex counter-clockwise ring, negative outside. In Rect(0, 0, 4,
  // 2) the point (1, 0.5) has depth 0.5.
  static float Depth(const t_Ring& wall, c_Vector3 point) {
    float depth = 1e9f;
    for (size_t i = 0; i < wall.size(); i++) {
      const c_Vector3& next = outline::After(wall, i);
      depth = std::min(depth, static_cast<float>(outline::Turn(wall[i], next, point)) / wall[i].Dist(next));
    }
    return depth;
  }
  float Depth(c_Vector3 point) const {  // below 0: free
    // Turned round, so that leaving the ground counts like entering a wall.
    float depth = -Depth(Rect(0, 0, 20, 20), point);
    for (const t_Ring& wall : walls) depth = std::max(depth, Depth(wall, point));
    return depth;
  }
  // Samples both ends and points less than 0.1 apart; what happens between two samples goes
  // unseen.
  float DeepestOn(c_Vector3 a, c_Vector3 b) const {
    float depth = -1e9f;
    const int steps = 1 + static_cast<int>(a.Dist(b) * 10);
    for (int i = 0; i <= steps; i++) depth = std::max(depth, Depth(outline::Lerp(a, b, 1.0f * i / steps)));
    return depth;
  }
};

// Whole-number places and sizes, with no turn half the time, make walls touch and line up. Another
// order of draws would change what every seed stands for.
t_Ring RandomWall(std::mt19937& random) {
  const auto whole = [&](u32 below) { return static_cast<float>(random() % below); };
  const c_Vector3 at{whole(21), whole(21), 0};
  const float width = 1 + whole(5), depth = 1 + whole(2), angle = random() % 2 ? 0 : whole(628) / 100;
  const c_Vector3 x = c_Vector3(std::cos(angle), std::sin(angle), 0) * width;
  const c_Vector3 y = c_Vector3(-std::sin(angle), std::cos(angle), 0) * depth;
  return {at, at + x, at + x + y, at + y};
}

}  // namespace

TEST(AiBuilder, RandomWallsAndObstaclesAgreeWithAPlainModel) {
  // The later ones have corners within a millimetre of a shared edge, and ways that turn back around a point.
  for (const u32 seed : {0, 1, 2, 3, 4, 5, 130, 143, 905, 1603, 3152, 3374}) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    s_Model model;
    for (int i = 0; i < 14; i++) model.walls.push_back(RandomWall(random));
    c_GM_AiArray array;
    ASSERT_TRUE(BuildLevel(&array, {Rect(0, 0, 10, 20), Rect(10, 0, 20, 20)}, model.walls, 0));
    std::deque<s_GM_AiObstaclePoly> obstacles;
    for (int i = 0; i < 8; i++) {
      array.AddObstacle(&obstacles.emplace_back(RandomWall(random)));
      // The answer is dropped: this puts a question between two additions instead of asking only
      // after the last.
      array.GetNearestPoint(obstacles.back().points[0], nullptr, nullptr);
      // Odd obstacles stay and join the model; the even ones are removed below, so both describe
      // the same ground.
      if (i % 2) model.walls.push_back(obstacles.back().points);
    }
    for (int i = 0; i < 8; i += 2) obstacles[i].Remove();

    const auto anywhere = [&] {
      // Two declarations fix the order of the draws; as arguments of one call they could come in
      // either order.
      const float y = random() % 2000 / 100.0f, x = random() % 2000 / 100.0f;
      return c_Vector3(x, y, 0);
    };
    for (int i = 0; i < 60; i++) {
      const c_Vector3 from = anywhere(), to = anywhere(), over = anywhere();
      if (model.Depth(from) > 0.02f) {
        ASSERT_FALSE(array.SetStart(from));
      }
      const float length = WayLength(array, from, to);
      const auto way = array.GetWayPoints();
      for (size_t k = 1; length != NO_WAY && k < way.size(); k++) ASSERT_LT(model.DeepestOn(way[k - 1], way[k]), 0.02f);
      // A random point in between gives a known way without any search. Only if it keeps more than
      // 0.07 from the walls must the array find one too, at most 5% longer.
      if (std::max(model.DeepestOn(from, over), model.DeepestOn(over, to)) > -0.07f) continue;
      ASSERT_NE(length, NO_WAY);
      ASSERT_LT(length, (from.Dist(over) + over.Dist(to)) * 1.05f);
    }
  }
}
