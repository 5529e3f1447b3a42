/*
 * Checks the questions a level can be asked: what a line, a moving sphere or a missile meets,
 * which faces are water, what material lies underfoot, and whether cached files still fit. Most
 * tests place nodes, give them boxes or triangles, call BuildLevel and then ask; loose crates come
 * in after COM_Tesmor_Init. The face tree and the sphere tree are held against a plain search
 * through the same random data. Hits are mostly given as a fraction of the segment asked about, so
 * expected places are worked out from start and length.
 */
#include <cfloat>

#include "engine/core/calling_off.h"
#include "engine/physics/face_tree.h"
#include "engine/physics/geometry.h"
#include "tests/engine/physics/small_world.h"

namespace {
struct s_Dice {
  u32 state = 1;
  float operator()(float lo, float hi) {
    // The product wraps at 32 bits, which is defined for unsigned numbers, so the same seed gives
    // the same row of numbers in each run. The upper 24 bits divided by 2^24 give a fraction from
    // 0 to just below 1, which a float holds exactly.
    state = state * 1664525 + 1013904223;
    return lo + (hi - lo) * float(state >> 8) / 16777216;
  }
  // Braces fix the order of the three throws from left to right; as arguments of a plain function
  // call they could come in another order on another compiler.
  c_Vector3 In(float size) { return {(*this)(-size, size), (*this)(-size, size), (*this)(-size, size)}; }
};
class Level : public c_SmallWorld {};
}  // namespace

// The tree against every face one by one.
TEST(FaceTree, FindsWhatASearchOfAllFacesFinds) {
  s_Dice dice;
  std::vector<c_cface> faces;
  for (int i = 0; i < 3000; i++) {
    c_cface f;
    f.v[0] = dice.In(20);
    // One face in fifty may be ten times as large as the rest, so that the tree also has to deal
    // with faces that reach across many small ones.
    for (int k = 1; k < 3; k++) f.v[k] = f.v[0] + dice.In(i % 50 ? 1.5f : 15);
    f.n = (f.v[1] - f.v[0]).Cross(f.v[2] - f.v[0]);
    f.n.Normalize();
    // The sets run through 1, 2 and 3. A search for set 1 or set 2 therefore also finds the faces
    // marked 3, which belong to both.
    f.set = 1 + u32(i % 3);
    faces.push_back(f);
  }
  c_FaceTree tree;
  // Build is handed a copy, because the plain search below still needs the list in its own order.
  tree.Build(std::vector<c_cface>(faces));
  const auto any = [](const c_cface&) { return true; };
  for (int i = 0; i < 500; i++) {
    const c_Vector3 start = dice.In(22), seg = dice.In(15);
    const u32 sets = 1 + u32(i % 2);
    const float radius = dice(0.1f, 2);
    float nearest = 1, t = 1;
    u32 touched = 0, found = 0;
    s_SweepHit swept, hit;
    for (const auto& f : faces) {
      if (!(f.set & sets)) continue;
      float at;
      if (CALC_InterLineCface(&start, &seg, &f, &at)) nearest = std::min(nearest, at);
      s_FacePacket p;
      // A packet has four places. This face goes into place 0 and the others are emptied, so that
      // the distance read from [0] belongs to this face alone.
      for (int k = 1; k < 4; k++) p.Clear(k);
      p.Set(0, f, 0);
      const v4 away = PacketAway(p, Same(start) - Load(p.corner));
      touched += Dot(away, away)[0] <= radius * radius;
      if (swept.t >= 0) PacketSweep(p, 1, start, radius, 0.001f, seg, &swept);
    }
    tree.FirstOnLine(start, seg, sets, &t, any);
    EXPECT_NEAR(t, nearest, 1e-4f);
    EXPECT_EQ(tree.AnyOnLine(start, seg, sets, any), nearest < 1);
    // Returning false keeps the search going, so the count covers the faces touched and does not
    // end at the first.
    tree.InSphere(start, radius, sets, [&](u32, c_Vector3) {
      found++;
      return false;
    });
    EXPECT_EQ(found, touched);
    tree.Sweep(start, radius, 0.001f, seg, sets, &hit, any);
    // For a negative time the sign alone is compared; the value is checked just for hits at or
    // after the start.
    EXPECT_EQ(hit.t < 0, swept.t < 0);
    if (hit.t >= 0) {
      EXPECT_NEAR(hit.t, swept.t, 1e-4f);
    }
  }
}

TEST_F(Level, SetsAndIgnoredNodes) {
  s_NOD *solid = Node({5, 0, 0}), *unseen = Node({10, 0, 0}), *fence = Node({15, 0, 0}), *pond = Node({20, 0, 0});
  for (s_NOD* n : {solid, unseen, fence}) Box(n, {0.5f, 2, 2});
  unseen->kind = NK_WALK_COLLISION;
  fence->kind = NK_MISSILE_COLLISION;
  Triangle(pond, {-2, -5, 0}, {2, -5, 0}, {0, 5, 0}, "WA");
  // This triangle and the next have no usable area or place. BuildLevel has to cope with them, and
  // the fence must still be met at 14.5.
  Triangle(fence, {0, 0, 0}, {0, 0, 0}, {1, 1, 1});
  Triangle(fence, {0, 0, 0}, {0, NAN, 0}, {1, 1, 1});
  BuildLevel();
  // Gives the x of the hit, or 0 for a free line: over 30 m from 0, a fraction of 0.15 becomes
  // 4.5.
  const auto line = [](float from, float to, const s_NOD* ignore = nullptr) {
    const c_Vector3 start{from, 0, 0}, seg{to - from, 0, 0};
    float t;
    return COL_GetLineCollision(&start, &seg, ignore, &t, nullptr) ? from + (to - from) * t : 0;
  };
  const auto sphere = [](float from, float to, const s_NOD* ignore = nullptr) {
    const s_sphere s{{from, 0, 0}, 0.25f};
    const c_Vector3 move{to - from, 0, 0};
    float t;
    const int hit = COL_MoveSphere(&s, &move, &t, ignore);
    EXPECT_EQ(hit, t != 1);
    return hit ? from + (to - from) * t : 0;
  };
  EXPECT_NEAR(line(0, 30), 4.5f, 1e-3f);
  EXPECT_NEAR(line(0, 30, solid), 14.5f, 1e-3f) << "an invisible wall does not block the view";
  EXPECT_NEAR(sphere(0, 30), 4.25f, 1e-3f);
  EXPECT_NEAR(sphere(0, 30, solid), 9.25f, 1e-3f);
  EXPECT_EQ(sphere(11, 30), 0) << "missile collision stops no sphere";
  EXPECT_LT(sphere(5.4f, 8), 5.4f) << "starts inside";
  // The box begins at 4.5. The first ball ends exactly there and touches without colliding unless
  // it moves inwards; the second is 0.05 deep.
  const s_sphere touching{{4.25f, 0, 0}, 0.25f}, inside{{4.3f, 0, 0}, 0.25f};
  const c_Vector3 away{-1, 0, 0}, along{0, 1, 0}, into{1, 0, 0};
  EXPECT_FALSE(COL_MoveSphereCollide(&touching, &away));
  EXPECT_FALSE(COL_MoveSphereCollide(&touching, &along));
  EXPECT_TRUE(COL_MoveSphereCollide(&touching, &into));
  EXPECT_FALSE(COM_COL_SphereCollide(&touching));
  EXPECT_TRUE(COM_COL_SphereCollide(&inside));
  const c_Vector3 nowhere{NAN, 0, 0};
  EXPECT_FALSE(COL_GetLineCollision(&nowhere, &into, nullptr, nullptr, nullptr));

  // The fixed crate hides, the small loose one does not.
  COM_Tesmor_Init(nullptr, nullptr);
  Insert(Crate({2, 0, 0}, {0.3f, 0.3f, 0.3f}, 0));
  Insert(Crate({1, 0, 0}, {0.3f, 0.3f, 0.3f}, 10));
  EXPECT_NEAR(line(0, 30), 1.7f, 1e-3f);
}

TEST_F(Level, OtherCachesAreMadeAnewOnlyForOtherFaces) {
  constexpr const char* CACHE = "levels\\test\\data\\plants.dat";
  std::filesystem::create_directories(Data("levels/test/data"));
  s_NOD* house = Node({5, 0, 0});
  Box(house, {1, 1, 1});
  // The rows build on each other: a round leaves a cache behind and the next one asks whether it
  // still fits. Their order is part of the test.
  struct {
    float at;
    e_COL_Files files;
    bool fits;
    const char* why;
  } steps[] = {{5, COL_FILES_TRUSTED, false, "no file yet"},
               {5, COL_FILES_CHECKED, true, "the same"},
               {6, COL_FILES_TRUSTED, true, "trusted unseen"},
               {6, COL_FILES_CHECKED, false, "the house has moved"},
               {6, COL_FILES_WRITTEN, true, "the same"}};
  for (const auto& s : steps) {
    house->pos->SetPos(s.at, 0, 0);
    COL_BuildOCT_from_NOD_1(&root);
    COL_BuildOCT_from_NOD_2("levels\\test\\data", s.files);
    std::vector<u8> bytes;
    EXPECT_EQ(COL_ReadCache(CACHE, &bytes), s.fits) << s.why;
    EXPECT_TRUE(COL_WriteCache(CACHE, {1, 2, 3}) && COL_ReadCache(CACHE, &bytes)) << s.why;
    EXPECT_EQ(bytes, (std::vector<u8>{1, 2, 3}));
    // The bound must follow the house even where old caches are trusted: at 6 with a half size of
    // 1 it ends at 7.
    s_bound bound;
    EXPECT_TRUE(COL_CFaces_GetSceneBound(&bound));
    EXPECT_EQ(bound.max_x, s.at + 1);
  }
  EXPECT_NE(Read("levels\\test\\data\\wat.oct"), "(none)");

  // A callback that returns true calls the work off. It is emptied again before the read, which
  // must then find the three bytes of the last full write and not the single new one.
  COM_OnLongWork([](e_COM_WayOut) { return true; });
  COL_WriteCache(CACHE, {4});
  COM_OnLongWork({});
  std::vector<u8> bytes;
  EXPECT_TRUE(COL_ReadCache(CACHE, &bytes));
  EXPECT_EQ(bytes.size(), 3u) << "what was called off is incomplete";
}

TEST_F(Level, MaterialsKeepTheirPlaceThroughAReload) {
  const u32 wood = 'w' | 'o' << 8, bamboo = 'W' | 'B' << 8;
  c_COM_ColMat* mat = COM_COLMAT_GetFromName(wood, 1);
  ASSERT_TRUE(mat);
  // The first index counts letters from 0, the second from 1, because 0 there stands for a name of
  // one letter. The two letters are packed low byte first, and small ones match capitals.
  EXPECT_EQ(mat, COM_COLMAT_Get('W' - 'A', 'O' - 'A' + 1));
  EXPECT_FALSE(COM_COLMAT_GetFromName(bamboo, 1));
  EXPECT_EQ(COM_COLMAT_GetFromName('C' | 'X' << 8, 0), COM_COLMAT_GetFromName(COLMAT_DEFAULT, 1))
      << "the first letter alone";
  Put(Data("ini/colmat.ini"),
      "[WO]\nmissile = -1, 1, 2, 3, 4, -7.5, 0, 0, 0, 1\nmissile2 = 3, 0, 0, 0, 0, nan\n"
      "event = 2, 77, 5, 12.5\n[WB]\ngrow = g\n[??]\n");
  COM_ColMat_Release();
  EXPECT_FALSE(COM_COLMAT_GetFromName(wood, 1));
  EXPECT_TRUE(COM_ColMat_InitFromIni());
  // Faces hold pointers to materials, so a reload has to fill the same places again; a moved table
  // would leave those pointers behind.
  EXPECT_EQ(COM_COLMAT_GetFromName(wood, 1), mat);
  // Group 26 has no line of its own and is answered by the line for -1. Group 3 has one, and its
  // zeros take that answer away.
  EXPECT_EQ(COM_ColMat_Get_MissileGroup(26, mat)->cost, -7.5f);
  EXPECT_FALSE(COM_ColMat_Get_MissileGroup(3, mat)) << "an entry of zeros is none";
  EXPECT_FALSE(COM_ColMat_Get_MissileGroup(27, mat));
  EXPECT_EQ(COM_COLMAT_GetFromName(bamboo, 1)->grow_type, 'g');

  Triangle(Node({0, 0, 0}), {-3, -3, 0}, {3, -3, 0}, {0, 3, 0}, "WO");
  BuildLevel();
  const c_Vector3 foot{0, 0, 0.2f}, down{0, 0, -0.7f};
  c_Vector3 way;
  const s_COM_ColMat_CharEvent* step = COM_ColMat_GetCharEvent(2, &foot, &down, &way);
  ASSERT_TRUE(step);
  EXPECT_EQ(step->sound, 77u);
  EXPECT_NEAR(way.z, -0.2f, 1e-5f);
  EXPECT_FALSE(COM_ColMat_GetCharEvent(9, &foot, &down, &way));

  // The crate's own surface counts for who stands on it.
  COM_Tesmor_Init(nullptr, nullptr);
  s_NOD* crate = Crate({0, 0, 0.05f}, {0.5f, 0.5f, 0.05f});
  // The crate's top at 0.1 lies between the foot and the floor. Its material has no event 2, so
  // the floor's event must not come through.
  for (auto& f : crate->phs->design->shoot) f.mat = COM_COLMAT_GetFromName(bamboo, 1);
  Insert(crate);
  EXPECT_FALSE(COM_ColMat_GetCharEvent(2, &foot, &down, &way));
}

TEST_F(Level, WaterIsFoundFromBelowLowestFirst) {
  s_NOD *upper = Node({0, 0, 5}), *lower = Node({0, 0, 1});
  for (s_NOD* n : {upper, lower}) Triangle(n, {-9, -9, 0}, {9, -9, 0}, {0, 9, 0}, "WA");
  BuildLevel();
  // The line rises 8 m and meets the lower water at 1 / 8 = 0.125 and the upper at 5 / 8 = 0.625.
  // A cut of 0.5 therefore leaves one hit further down.
  const c_Vector3 start{0, 0, 0}, up{0.01f, 0, 8};
  const c_cface* faces[4];
  ASSERT_EQ(WAT_OCT_GetFacesLine(&start, &up, faces, 4), 2u);
  EXPECT_EQ(faces[0]->nod, lower);
  EXPECT_LT(faces[0]->n.z, -0.99f);
  EXPECT_NEAR(CALC_DistPointPlane(&start, faces[0]), 1, 1e-4f) << "positive below the surface";
  EXPECT_EQ(WAT_OCT_GetFacesLine(&start, &up, faces, 1), 1u);
  float t;
  EXPECT_TRUE(WAT_GetLineFirstCollision(&start, &up, &t, faces));
  EXPECT_NEAR(t, 0.125f, 1e-4f);
  EXPECT_FALSE(COL_GetLineFirstCollision(&start, &up, &t, faces)) << "water is no ground";
  s_COM_COL_info_col hits[4];
  float cut = 0.5f;
  EXPECT_EQ(WAT_GetMissileCollisions(&start, &up, hits, 4, &cut, 1), 1u) << "what lies beyond the cut is dropped";
}

TEST_F(Level, MissilesPassWoodAndStopAtStone) {
  const char* mats[] = {"WO", "WO", "ST", "WO"};
  // The farthest sheet is made first, at x = 8, and the nearest last, at x = 2, so hits in the
  // right order cannot come from the order of building.
  for (int i = 0; i < 4; i++) Triangle(Node({float(4 - i) * 2, 0, 0}), {0, -3, -3}, {0, 3, -3}, {0, 0, 5}, mats[i]);
  BuildLevel();
  const c_Vector3 start, seg{10, 0, 0};
  s_COM_COL_info_col hits[8];
  float cut;
  // The line meets wood at 2, stone at 4, wood at 6 and 8 metres.
  ASSERT_EQ(COL_GetMissileCollisions(&start, &seg, hits, 8, &cut, 1), 2u);
  EXPECT_NEAR(hits[0].factor, 0.2f, 1e-5f);
  EXPECT_LT(hits[0].cost, 0);
  EXPECT_NEAR(cut, 0.4f, 1e-5f);
  EXPECT_NEAR(hits[1].normal.x, -1, 1e-5f);
  ASSERT_EQ(COL_GetMissileCollisions(&start, &seg, hits, 1, &cut, 1), 1u);
  EXPECT_NEAR(cut, 0.2f, 1e-5f) << "no room for more: nothing beyond the last one is known";
}

TEST(Geometry, LinesAndTrees) {
  const c_Vector3 a{0, 0, 0}, b{4, 0, 0}, c{2, 1, 3}, d{2, 1, -3}, zero;
  float ta, tb;
  EXPECT_TRUE(CALC_NearestLineLine(&a, &b, &c, &d, &ta, &tb));
  EXPECT_NEAR(ta, 0.5f, 1e-5f);
  EXPECT_NEAR(tb, 0.5f, 1e-5f);
  EXPECT_FALSE(CALC_NearestLineLine(&a, &b, &a, &b, &ta, &tb));
  EXPECT_NEAR(CALC_LineSegLineSegDist2(&a, &b, &c, &d), 1, 1e-5f);
  const c_Vector3 above{3, 0, 1}, beyond{7, 0.001f, 1};  // all but parallel to the first line
  EXPECT_NEAR(CALC_LineSegLineSegDist2(&a, &b, &above, &beyond), 1, 1e-5f);
  const c_Vector3 east{1, 0, 0};
  const s_sphere ball{{400, 0, 0.15f}, 0.1f};
  EXPECT_FALSE(CALC_InterLineSphere(&a, &east, &ball, nullptr)) << "the ray passes beside it";
  EXPECT_EQ(CALC_NearestPointLineSegment(&c, &a, &zero, nullptr), 0) << "a line without length is a point";

  // The slanted side is u + v = 1.5 and cuts a corner with two sides of 0.5 off the unit square: 1
  // - 0.125 = 0.875. Four cuts can give a triangle at most 7 corners, which is 5 triangles or 15
  // points.
  s_VtxUV tri[3] = {{{0, 0, 0}, 0, -1, -1}, {{3, 0, 0}, 0, 2.5f, -1}, {{0, 3, 0}, 0, -1, 2.5f}}, out[15];
  const u32 triangles = CALC_CLIP_UV2D(tri, out, 5);
  float area = 0;
  for (u32 i = 0; i < triangles; i++)
    area += (out[i * 3 + 1].u - out[i * 3].u) * (out[i * 3 + 2].v - out[i * 3].v) -
            (out[i * 3 + 1].v - out[i * 3].v) * (out[i * 3 + 2].u - out[i * 3].u);
  EXPECT_NEAR(area * 0.5f, 0.875f, 1e-5f) << "the square less one corner";

  struct s_Record {
    int name;
    s_sphere sphere;
  };
  s_Dice dice;
  std::vector<s_Record> records;
  for (int i = 0; i < 400; i++) records.push_back({i, {dice.In(30), dice(0.1f, 4)}});
  c_OctTree* tree = COM_SphTree_New();
  u32 count = 8;
  void* found[400];
  // A tree built from nothing must still answer. count goes in as the room in found and comes back
  // as the number found, here from 8 to 0.
  COM_SphTree_Build(tree, nullptr, sizeof(s_Record), offsetof(s_Record, sphere), 0);
  COM_SphTree_Collide(tree, &a, &b, found, &count);
  EXPECT_EQ(count, 0u);
  COM_SphTree_Build(tree, records.data(), sizeof(s_Record), offsetof(s_Record, sphere), 400);
  for (int i = 0; i < 50; i++) {
    const c_Vector3 from = dice.In(30), to = dice.In(30);
    std::vector<void*> wanted;
    for (auto& r : records)
      if (CALC_InterLineGlobe(&from, &to, &r.sphere)) wanted.push_back(&r);
    count = 400;
    COM_SphTree_Collide(tree, &from, &to, found, &count);
    // Compared as lists, so the tree has to give the records in the order of the array, none
    // twice. The pointers lead into records, which must not grow after the build.
    EXPECT_EQ(std::vector<void*>(found, found + count), wanted);
  }
  COM_SphTree_Release(tree);
}
