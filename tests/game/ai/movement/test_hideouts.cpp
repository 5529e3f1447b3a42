// Hideouts of a level: collected, measured, kept in hos.dat, found; and the areas that they are asked for by.

#include "engine/files/paths.h"
#include "game/scene/entity_list.h"
#include "tests/game/ai/movement/outpost.h"

// Tries the hideouts that the outpost level collects in GM_entities, and the areas used to ask for
// them. The outpost tests read what the level start has measured; the cache test then rewrites
// hos.dat, runs InitForGame again and takes the presence of the log as the sign that measuring
// took place. The other tests need no level and check shapes built by hand against results that
// can be worked out on paper.
static std::string InLevel(const char* file) { return FMT_Text("%s\\%s", GAM_GetLevelSubDir(), file); }

static const s_GM_HideExtended& Corner() { return *GM_entities.hideouts.at(0).Extended(); }

TEST_F(Outpost, HideoutsAreMeasuredAgainstTheLevel) {
  ASSERT_EQ(GM_entities.hideouts.size(), 5u);
  EXPECT_TRUE(GAM_VEC_IsNear(Corner().pos, {-3.4f, -6.9f, 0}, 0.02f));
  EXPECT_TRUE(GAM_VEC_IsNear(Corner().ends[0], {0, 2.15f, 0}, 0.01f));
  EXPECT_TRUE(GAM_VEC_IsNear(Corner().ends[1], {2.15f, 0, 0}, 0.01f));
  EXPECT_EQ(Corner().profiles[1].states[31], HIDE_SAMPLE_FREE);

  const s_GM_HidePoint& point = *GM_entities.hideouts[1].Point();
  const c_Vector3 west = point.pos - c_Vector3(9, 0, 0), east = point.pos + c_Vector3(9, 0, 0);
  EXPECT_TRUE(point.mask & c_GM_Hideout::GetDirectionMask(point.pos, &west, 1, nullptr));
  EXPECT_FALSE(point.mask & c_GM_Hideout::GetDirectionMask(point.pos, &east, 1, nullptr));

  c_GM_player holder, asker;
  GM_entities.hideouts[3].TryOccupy(&holder);
  // Only hideouts[3] is held, yet the asker gets neither of the two lines while the holder gets
  // both. The count is set to 8 anew for each query because it is passed by pointer.
  for (const auto& [who, lines] : {std::pair(&holder, 2u), std::pair(&asker, 0u)}) {
    c_GM_Hideout* found[8];
    u32 count = 8;
    EXPECT_EQ(GM_entities.GetHideouts({{0, -0.9f, 0}, 1}, found, &count, who, nullptr, 0), lines);
  }
  GM_entities.hideouts[3].Leave(&holder);

  // The box spans -28.5 to -9.5 in x and -18.5 to 0.5 in y. Its corners lie about 13.4 from its
  // centre, so a search within 9.5 of the centre would miss what sits in one.
  s_GM_area box{{}, {c_BoxOriented{{-19, -9, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 9.5f, 9.5f, 1}}};
  c_GM_Hideout* found[8];
  u32 count = 8;
  EXPECT_EQ(GM_entities.GetHideoutsInArea(&box, found, &count, 0), 1u) << "the circle, in a corner of the box";
}

TEST_F(Outpost, HideoutCacheIsUsedOnlyWhenItIsWholeAndUpToDate) {
  const std::string cache = InLevel("hos.dat"), log = InLevel("hos_log.txt");
  std::vector<u8> good, text;
  ASSERT_TRUE(FS_ReadAll(cache.c_str(), &good));
  ASSERT_TRUE(FS_ReadAll(log.c_str(), &text));
  EXPECT_TRUE(std::string(text.begin(), text.end()).ends_with("\n no problem found\n"));
  // 48 bytes come first, then one record for each of the five hideouts, the corner's 189 leading,
  // and 8 bytes close the file. The offsets in the cases below rest on this layout.
  ASSERT_EQ(good.size(), 48u + 189 + 17 + 73 + 2 * 77 + 8);

  // Each case replaces the byte at `at` and writes only `size` bytes. The log is deleted before
  // loading, so it exists afterwards only if the hideouts were measured again, and the cache must
  // end up equal to the good one either way.
  const struct {
    const char* what;
    size_t size, at;
    u8 byte;
    bool measures;
  } cases[] = {
      {"as written", good.size(), 0, 4, false},
      {"for other faces", good.size(), good.size() - 1, static_cast<u8>(~good.back()), true},
      {"another version", good.size(), 0, 3, true},
      {"other hideouts", good.size(), 11, 0, true},
      {"other ground", good.size(), 39, 0, true},
      {"another kind behind the corner", good.size(), 48 + 189, 2, true},
      {"cut short", good.size() - 1, 0, 4, true},
  };
  for (const auto& each : cases) {
    std::vector<u8> bytes = good;
    bytes[each.at] = each.byte;
    FILE* const file = FS_fopen(cache.c_str(), "wb");
    fwrite(bytes.data(), 1, each.size, file);
    fclose(file);
    FS_Delete(log.c_str());
    GM_entities.InitForGame(ED_ent_list.root_nod);
    EXPECT_EQ(FS_FileExists(log.c_str()), each.measures) << each.what;
    EXPECT_NEAR(Corner().lengths[0], 2.15f, 0.01f) << each.what;
    EXPECT_TRUE(FS_ReadAll(cache.c_str(), &bytes) && bytes == good) << each.what;
  }
}

TEST(Hideout, CircleGivesTheHeightOfTheSpotThatItNames) {
  // The profile starts at 1 and spreads 2.55 over the 255 steps of a sample, so a sample of 100
  // gives 1 + 100 * 0.01 = 2, and an empty one gives 1.
  s_GM_HideCircle circle{{}, 2, {1, 2.55f}};
  circle.profile.heights[0] = 100;  // the sample towards +x
  const c_GM_Hideout hideout{.shape = circle};
  c_Vector3 spot;
  hideout.GetNearestPos({9, 0, 0}, &spot);
  EXPECT_TRUE(GAM_VEC_IsNear(spot, {2, 0, 2}, 0.001f));
  hideout.GetNearestPos({0, 9, 0}, &spot);
  EXPECT_TRUE(GAM_VEC_IsNear(spot, {0, 2, 1}, 0.001f));
}

TEST(Hideout, DistancesBetweenShapesAndRangesThatFaceAll) {
  s_GM_HideLine line;
  line.a = {3, -1, 0};
  line.b = {3, 1, 0};
  s_GM_HideExtended corner;
  corner.pos = {8, 5, 0};
  corner.ends[0] = {0, -5, 0};
  corner.ends[1] = {5, 0, 0};
  const c_GM_Hideout shapes[] = {
      {.shape = s_GM_HidePoint{}}, {.shape = line}, {.shape = s_GM_HideCircle{{-1, 0, 0}, 2, {}}}, {.shape = corner}};
  // The circle counts by its rim, even from inside: it spans -3 to 1 in x, so the point at the
  // origin is 1 away from it. The corner's first arm reaches down to (8, 0), hence 8, 5 and 7.
  const float distances[4][4] = {{0, 3, 1, 8}, {3, 0, 2, 5}, {1, 2, 0, 7}, {8, 5, 7, 0}};
  for (int i = 0; i < 4; i++)
    for (int k = 0; k < 4; k++) EXPECT_NEAR(std::sqrt(shapes[i].NearestDistance2(shapes[k])), distances[i][k], 1e-4);

  float low, high;
  // A facing may be up to 60 degrees off a target, so two targets leave 120 degrees less the angle
  // between them, here about 12.7. They lie on both sides of south, where the angle wraps round.
  // For nearly opposite targets nothing is left, which shows as low above high.
  const c_Vector3 either_side_of_south[] = {{1, -9, 0}, {-1, -9, 0}}, opposite[] = {{9, 0, 0}, {-9, 1, 0}};
  shapes[0].GetFacingRange(either_side_of_south, 2, &low, &high);
  EXPECT_NEAR(high - low, TWO_PI / 3 - 2 * std::atan(1 / 9.0f), 1e-4);
  shapes[0].GetFacingRange(opposite, 2, &low, &high);
  EXPECT_GT(low, high);
}

TEST(Area, SegmentsInsideAndWithoutLength) {
  s_GM_area area{{{{10, 0, 0}, 1}}, {c_BoxOriented{}}};
  EXPECT_FALSE(area.IsInside({11, 0, 0}));
  // A segment without length is tested as a point. The one from y -5 to -2 stops 1 short of the
  // sphere's rim and misses, while the one that goes on to y 4 hits.
  const struct {
    c_Vector3 start, delta;
    int hits;
  } cases[] = {{{10, 0, 0}, {}, 1},         {{5, 0, 0}, {}, 0},          {{}, {0.1f, 0, 0}, 1},
               {{10, -5, 0}, {0, 9, 0}, 1}, {{10, -5, 0}, {0, 3, 0}, 0}, {{0, -5, 0}, {0, 9, 0}, 1}};
  for (const auto& each : cases) EXPECT_EQ(area.IntersectsSegment(each.start, each.delta), each.hits) << &each - cases;
  s_sphere bounds;
  area.GetBoundingSphere(&bounds);
  EXPECT_EQ(bounds.center, c_Vector3(5, 0, 0));
  EXPECT_EQ(bounds.radius, 6);
}
