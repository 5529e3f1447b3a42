/*
 * Builds small levels out of boxes, moves character bodies through them in short ticks and checks
 * where they end up. An upright body is three spheres that COL_OBJ_DoTick carries along; Walk
 * feeds it a pace and a growing fall, tick after tick, and a test sets its place beforehand. The
 * last test uses a lying body instead, which is created, ticked and released through calls of its
 * own. Boxes have to stand before BuildLevel, and a crate has to be inserted before a walk can
 * meet it.
 */
#include "engine/physics/character_move.h"
#include "engine/physics/prone_body.h"
#include "tests/engine/physics/small_world.h"

namespace {
class Characters : public c_SmallWorld {
 public:
  // Standing: spheres from the feet to the head.
  s_sphere standing[3] = {{{0, 0, 0.33f}, 0.33f}, {{0, 0, 0.93f}, 0.32f}, {{0, 0, 1.5f}, 0.3f}};
  s_COL_obj body;

  void SetUp() override {
    c_SmallWorld::SetUp();
    Ground();
    COM_Tesmor_Init(nullptr, nullptr);
    body.count = 3;
    // The body points at the fixture's own array and holds no spheres itself, so the array must
    // live as long as the body is ticked.
    body.sph = standing;
  }
  // Walks with gravity, as the game does: the velocity of each frame is what the last move left.
  void Walk(c_Vector3 pace, float seconds, s_COL_past_info* info = nullptr, int pass = 0,
            const s_COM_COL_sphdo* self = nullptr) {
    float fall = 0;
    for (float t = 0; t < seconds; t += 0.02f) {
      fall -= 9.81f * 0.02f;
      body.dir = {pace.x, pace.y, fall};
      COL_OBJ_DoTick(&body, 0.02f, self, info, pass);
      // dir goes in as a speed and is read back as the metres of this tick, hence the division: a
      // drop of 0.004 m gives -0.2 m/s. Upward movement is cut to 0, so climbing a step does not
      // turn into a jump in the next tick.
      fall = std::min(body.dir.z / 0.02f, 0.0f);
      ASSERT_TRUE(COL_OBJ_NoCollideStatic(&body, 0, COL_MASK_STATIC, nullptr)) << "inside something at " << t;
    }
  }
};
}  // namespace

TEST_F(Characters, ClimbsStairsStopsAtWallsAndInCorners) {
  // Box i is centred at half its height, so its top lies at 0.18 * (i + 1): 0.18 for the first,
  // 1.8 for the tenth, level with the landing.
  for (int i = 0; i < 10; i++)
    Box(Node({0, 3 + 0.3f * float(i), 0.09f * float(i + 1)}), {2, 0.15f, 0.09f * float(i + 1)});
  Box(Node({0, 10, 1.5f}), {2, 4, 0.3f});            // landing at 1.8
  Box(Node({10, 0, 2}), {0.1f, 5, 2});               // a wall, x = 9.9
  Box(Node({5, 5, 2}, {0, 0, 0.7f}), {6, 0.1f, 2});  // and one that makes a sharp corner with it
  BuildLevel();
  body.pos = {0, 0, 0.1f};
  Walk({0, 4, 0}, 2.5f);
  EXPECT_NEAR(body.pos.z, 1.8f, 0.05f);

  body.pos = {7, -2, 0.1f};
  Walk({4, 2, 0}, 1);
  EXPECT_NEAR(body.pos.x, 9.9f - 0.33f, 0.01f);
  EXPECT_NEAR(body.pos.y, 0, 0.2f) << "slides along the wall";
  s_COL_past_info info;
  Walk({4, 4, 0}, 3, &info);
  EXPECT_TRUE(info.touch_static);
  EXPECT_TRUE(info.blocked);
  const c_Vector3 corner = body.pos;
  Walk({4, 4, 0}, 1);
  EXPECT_NEAR(body.pos.Dist(corner), 0, 0.01f) << "does not shiver";

  // A step of 15 m in one frame ends at the wall as well; a start inside a wall is pushed out.
  body.pos = {0, -3, 0.01f};
  body.dir = {750, 0, 0};
  COL_OBJ_DoTick(&body, 0.02f, nullptr, nullptr, 0);
  EXPECT_NEAR(body.pos.x, 9.57f, 0.01f);
  // The lowest sphere now reaches 9.7 + 0.33 = 10.03, which is 0.13 into the wall, and a tick
  // without speed has to bring it back.
  body.pos.x = 9.7f;
  body.dir = {};
  COL_OBJ_DoTick(&body, 0.02f, nullptr, nullptr, 0);
  EXPECT_LT(body.pos.x, 9.58f);
  body.dir = {NAN, 0, 0};
  EXPECT_FALSE(COL_OBJ_DoTick(&body, 0.02f, nullptr, nullptr, 0));
  EXPECT_TRUE(std::isfinite(body.pos.x));
}

TEST_F(Characters, PushesCratesStandsOnThemAndMeetsOthers) {
  BuildLevel();
  s_NOD* crate = Crate({0, 2, 0.5f});
  Insert(crate);
  Settle();
  body.pos = {0, 0, 0.01f};
  s_COL_past_info info;
  Walk({0, 2, 0}, 1, &info);
  EXPECT_NEAR(body.pos.y, 1.5f - 0.33f, 0.01f);
  ASSERT_EQ(info.count, 1u);
  EXPECT_EQ(info.c[0].nod, crate);
  EXPECT_NEAR(info.c[0].impact.y, 0.5f, 0.02f);
  Walk({0, 2, 0}, 1, &info, 1);
  EXPECT_GT(body.pos.y, 2.5f) << "passes through when told to";

  body.pos = {0, 2, 1.2f};
  Walk({}, 1);
  EXPECT_NEAR(body.pos.z, 1, 0.01f);
  // With the feet at z = 1 the ball's lowest point is 1 + 0.28 - 0.31 = 0.97, just below the
  // crate's top, so it must touch that face.
  const s_sphere feet{body.pos + c_Vector3(0, 0, 0.28f), 0.31f};
  const c_cface* face;
  EXPECT_EQ(COM_COL_GetSphereCollisionsMinZNormal(&feet, 0.64f, &face), 1);
  ASSERT_TRUE(face);
  EXPECT_EQ(face->nod, crate);

  s_sphere other[1] = {{{3, 0, 1}, 0.5f}};
  s_COM_COL_sphdo them;
  them.count = 1;
  them.sph = other;
  COM_COL_SphDO_Add(&them);
  // A free walk would end at x = 5. The other's sphere at x = 3 holds him near 3 - (0.5 + 0.32) =
  // 2.18.
  body.pos = {1, 0, 0.01f};
  Walk({2, 0, 0}, 2, &info);
  EXPECT_TRUE(info.touch_char);
  EXPECT_LT(body.pos.x, 2.3f);
  EXPECT_TRUE(COL_OBJ_NoCollideStatic(&body, 0, 7, nullptr));
  EXPECT_FALSE(COM_COL_SphDO_CollideStatic(&them, 7)) << "never in its own way";
  COM_COL_SphDO_Remove(&them);
  Walk({2, 0, 0}, 1);
  EXPECT_GT(body.pos.x, 3);
}

TEST_F(Characters, TwoInOnePlacePartSidewaysAndNotThroughAWall) {
  Box(Node({0.45f, 0, 1}), {0.05f, 5, 1});  // thinner than they are
  BuildLevel();
  s_sphere other[3];
  s_COM_COL_sphdo them;
  them.count = 3;
  them.sph = other;
  // Added before its spheres are placed: the loop below moves them afterwards, and the other body
  // has to be met at the new places.
  COM_COL_SphDO_Add(&them);
  // At 0 the two coincide and their centres give no direction to part in. 0.06 is nearly the most
  // that fits beside the wall, whose near face at 0.4 less a radius of 0.33 leaves 0.07.
  for (const float apart : {0.0f, 0.03f, 0.06f}) {
    const c_Vector3 place{0, 0, 0.01f};
    for (int i = 0; i < 3; i++) other[i] = {standing[i].center + place, standing[i].radius};
    body.pos = place + c_Vector3(apart, 0, 0);  // they would push him towards the wall
    for (int step = 0; step < 50; step++) {
      const c_Vector3 from = body.pos;
      Walk({0, 1, 0}, 0.02f);
      EXPECT_LT(body.pos.Dist(from), 0.1f);
    }
    EXPECT_NEAR(body.pos.z, 0, 0.02f);
    EXPECT_LT(body.pos.x, 0.4f);
    EXPECT_GT(body.pos.DistXY(place), 0.6f);
  }
  COM_COL_SphDO_Remove(&them);
}

TEST_F(Characters, LyingBodyFollowsASlopeAndStopsAtAWall) {
  Box(Node({0, 7, 0.9f}, {-0.35f, 0, 0}), {3, 4, 0.1f});  // a ramp of 20 degrees towards +y
  Box(Node({-6, 0, 1}), {0.1f, 5, 1});
  BuildLevel();
  c_Matrix north;
  GAM_MAT_Identity(&north);
  const c_Vector3 start{0, 0, 0.34f}, inside{-6, 0, 0.34f};
  EXPECT_FALSE(COM_SNEAK2_Create(&inside, &north, nullptr));
  c_SNEAK2* body = COM_SNEAK2_Create(&start, &north, nullptr);
  ASSERT_TRUE(body);
  s_SNEAK2_ColInfo info;
  s_sphere s[3];
  const auto look = [&] {
    c_Vector3 v;
    COM_SNEAK2_GetLookVector(body, &v);
    return v;
  };
  const auto crawl = [&](float fwd, float side, float turn, float seconds) {
    for (float t = 0; t < seconds; t += 0.02f) {
      COM_SNEAK2_DoTick(body, nullptr, 0.02f, fwd, side, turn, &info);
      for (u32 i = 0; i < 3; i++) COM_SNEAK2_GetSphere(body, i, &s[i]);
      ASSERT_NEAR(s[0].center.Dist(s[1].center), 0.66f, 0.1f);
      ASSERT_NEAR(s[1].center.Dist(s[2].center), 0.66f, 0.1f);
    }
  };
  crawl(0, 0, 0, 0.5f);
  EXPECT_NEAR(s[1].center.z, 0.33f, 0.01f);
  EXPECT_TRUE(info.touch_static);
  crawl(1.5f, 0, 0, 4.5f);
  EXPECT_GT(s[1].center.y, 5.5f);
  EXPECT_NEAR(look().z, std::sin(0.35f), 0.08f);
  u8 saved[1024];
  const u32 size = COM_SNEAK2_GetData(body, saved, sizeof saved);
  c_SNEAK2* copy = COM_SNEAK2_Create(saved, size, nullptr);
  ASSERT_TRUE(copy);
  s_sphere same;
  COM_SNEAK2_GetSphere(copy, 2, &same);
  EXPECT_EQ(same.center, s[2].center);
  EXPECT_FALSE(COM_SNEAK2_Create(saved, size - 1, nullptr));
  COM_SNEAK2_Release(copy);

  COM_SNEAK2_Release(body);
  body = COM_SNEAK2_Create(&start, &north, nullptr);
  crawl(0, 0, 1, PI / 2);
  EXPECT_NEAR(look().x, -1, 0.1f) << "a positive turn goes to the left";
  crawl(2, 0, 0, 4);
  EXPECT_NEAR(s[0].center.x, -5.9f + 0.33f, 0.02f);
  COM_SNEAK2_DoTick(body, nullptr, 0.04f, 2, 0, 0, &info);       // a long one bends it by centimetres
  // If a speed is a distance divided by the tick, straightening the bend by 1 cm within 0.0001 s
  // would read as 100 m/s. Such a correction must not show up as a blow.
  COM_SNEAK2_DoTick(body, nullptr, 0.0001f, 2, 0, 0.5f, &info);  // the first frame after a saved game is as short
  for (u32 i = 0; i < 3; i++) {
    c_Vector3 v;
    COM_SNEAK2_GetVelocity(body, i, &v);
    EXPECT_LT(v.Length(), 8) << "a blow that hurts is faster";
  }
  COM_SNEAK2_Release(body);
}
