/*
 * Checks what hangs on a posed skeleton, and what happens when physics takes the pose over. Both
 * go in the same rounds: something is moved, ISKE_Skelet_Set works out the bones' world matrices,
 * and the checks read these or the nodes that follow them. The falls share a level with flat
 * ground and a slope, and a clock that is moved by hand. SKE_DieNow starts a fall from the last
 * pose, so the skeleton must be posed first; Run moves it on, and SKE_ReleaseSIK gives the bones
 * back to the animation.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "base/clock.h"
#include "base/random.h"
#include "engine/physics/bodies.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/scene/node.h"
#include "engine/skeleton/attachments.h"
#include "engine/skeleton/pose.h"
#include "engine/skeleton/ragdoll.h"
#include "tests/temporary_game.h"

namespace {

using Attachments = c_TemporaryGame;

TEST_F(Attachments, FollowTheirBone) {
  Put(Data("gun.eqp"), "eqp 1\nbone RHand\npos 0 -.5 0\n");  // half a metre in front of the hand
  Put(Data("bad.eqp"), "eqp 1\nbone RHand\npos 0 -.5\n");
  s_EQP_File* file = EQP_LoadFile("gun.eqp");
  ASSERT_TRUE(file);
  EXPECT_FALSE(EQP_LoadFile("none.eqp") || EQP_LoadFile("bad.eqp"));
  c_ISKE* iske = PLT_SKE_LoadForModel("none.ske");
  s_NOD *gun = BES_NOD_CreateDummy(), *flash = BES_NOD_CreateDummy(), *hat = BES_NOD_CreateDummy();
  flash->pos->SetParent(gun->pos);
  flash->pos->SetPos(0, 0, 1);
  EXPECT_TRUE(ISKE_AddAttObjExt(iske, file, gun));
  EXPECT_TRUE(ISKE_AddAttObjExt(iske, file, hat));
  c_Matrix matrix;
  EXPECT_FALSE(EQP_GetMatrix(iske, file, &matrix)) << "not posed yet";
  EQP_Release(file);  // the game keeps its files, but may not
  c_Vector3 at;
  // The right hand is at (0.23, 0.03, 0.87) from the skeleton's place. The bone's front is -y and
  // the skeleton looks to +y, so the -.5 of the file gives y = 0.03 + 0.5; flash sits 1 above gun,
  // so z = 1.87. The second x shows that the nodes follow and were not just placed once.
  for (const float x : {5.0f, 7.0f}) {
    iske->pos = {x, 0, 0};
    ISKE_Skelet_Set(iske);
    flash->pos->GetWorldPos(&at);
    EXPECT_LT(at.Dist({x + 0.23f, 0.53f, 1.87f}), 0.001f);
  }
  BES_ReleaseNOD(hat);  // its owner does not ask the skeleton
  EXPECT_TRUE(ISKE_RemAttObjExt(iske, gun));
  EXPECT_FALSE(ISKE_RemAttObjExt(iske, gun));
  gun->pos->SetPos(1, 1, 1);
  iske->pos = {};
  ISKE_Skelet_Set(iske);
  flash->pos->GetWorldPos(&at);
  EXPECT_LT(at.Dist({1, 1, 2}), 0.001f) << "has its own placement again";
  ISKE_Release(iske);
  BES_ReleaseNOD(flash);
  BES_ReleaseNOD(gun);
}

class Ragdoll : public c_TemporaryGame {
 protected:
  Ragdoll() {
    clk::Manual(1);
    COM_ColMat_InitFromIni();
    COL_Init();
    floor = BES_NOD_CreateEmptyBES();
    floor->flags |= NF_LEVEL_COLLISION;
    floor->kind = NK_COLLISION;
    floor->cfaces = std::make_shared<std::vector<c_cface>>();
    // The faces have to be in the node before COL_BuildOCT_from_NOD_1 is given it. The slope
    // starts where the flat ground ends and rises by 0.5 a metre, to 20 at y = 90.
    AddGround(-50, 50, 0);
    AddGround(50, 90, SLOPE);
    COL_BuildOCT_from_NOD_1(floor);
    COL_BuildOCT_from_NOD_2("", COL_FILES_WRITTEN);
    COL_OCT_Fill_ColMats();
    COM_Tesmor_Init(nullptr, nullptr);
    const s_bound space = {-100, 100, -100, 100, -100, 100};
    COM_Tesmor_SetSimulationSpaceBound(&space);
    COM_SIK_Initialize();
    iske = PLT_SKE_LoadForModel("none.ske");
    iske->pos = {3, 4, 0};
    ISKE_Skelet_Set(iske);
  }
  // Takes down the bodies, then the physics, then the level they lay on. The skeleton may go after
  // COM_SIK_Release, which clears its sik.
  ~Ragdoll() override {
    COM_SIK_Release();
    COM_Tesmor_Release();
    ISKE_Release(iske);
    COL_Release();
    BES_ReleaseNOD(floor);
    clk::Manual(0);
  }
  // Two triangles make a strip 100 wide, with its south edge at height 0. Both go round in the
  // same sense seen from above, and the normal (0, -slope, 1) is at right angles to the rise (0,
  // 1, slope).
  void AddGround(float south, float north, float slope) {
    const c_Vector3 low(0, south, 0), high(0, north, (north - south) * slope), east(50, 0, 0);
    c_Vector3 up(0, -slope, 1);
    up.Normalize();
    for (const bool second : {false, true}) {
      c_cface face{};
      face.v[0] = low - east;
      face.v[1] = second ? high + east : low + east;
      face.v[2] = second ? high - east : high + east;
      face.n = up;
      face.nod = floor;
      floor->cfaces->push_back(face);
    }
  }
  // Moves clock and physics by the same 0.04 seconds, 40'000'000 nanoseconds, and poses
  // afterwards, so that the matrices show the last step. A part of a step counts as a whole one:
  // 0.1 / 0.04 = 2.5 gives three.
  void Run(float seconds) {
    for (int i = 0; i < seconds / 0.04f; i++) {
      clk::Advance(40'000'000);
      COM_Tesmor_DoTick(0.04f);
      ISKE_Skelet_Set(iske);
    }
  }
  c_Vector3 Front(u32 bone) { return -iske->skelet->world[bone].Row(1); }
  float Height(u32 bone) { return iske->skelet->world[bone].m[3][2]; }

  static constexpr float SLOPE = 0.5f;
  s_NOD* floor;
  c_ISKE* iske;
};

TEST_F(Ragdoll, FallsAwayFromThePushAndComesToRest) {
  c_ske_skelet* skelet = iske->skelet;
  EXPECT_FALSE(SKE_SIK_IsMoving(skelet));
  const c_Vector3 shot(0, -60, 0);  // from the front: it looks to +y
  ASSERT_TRUE(SKE_DieNow(skelet, &shot));
  EXPECT_TRUE(skelet->flags & SKE_PHYSICS);
  EXPECT_NEAR(Height(SKE_HEAD), 1.6f, 0.01f) << "starts from the pose that was shown";
  EXPECT_TRUE(SKE_SIK_IsMoving(skelet));
  Run(15);
  EXPECT_FALSE(SKE_SIK_IsMoving(skelet));
  EXPECT_GT(Front(SKE_PELVIS).z, 0) << "lies on its back";
  EXPECT_LT(skelet->world[SKE_HEAD].m[3][1], skelet->world[SKE_PELVIS].m[3][1] - 0.4f);
  c_Vector3 chest;
  COM_SIK_GetIKObjectByIndex(skelet->sik, 1)->pos->GetWorldPos(&chest);
  EXPECT_LT(chest.Dist(skelet->world[SKE_SPINE1].Row(3)), 0.001f);
  EXPECT_FALSE(COM_SIK_GetIKObjectByIndex(skelet->sik, 11) || COM_SIK_GetIKObjectByIndex(nullptr, 0));
  const c_Vector3 twitch(0, 0, 120), at = skelet->world[SKE_L_FOREARM].Row(3);
  COM_Tesmor_ApplyExternalImpulse(skelet->sik->body[4], &twitch, &at);  // reaches the one real body
  Run(0.04f);
  EXPECT_TRUE(SKE_SIK_IsMoving(skelet));
  SKE_ReleaseSIK(skelet);
  EXPECT_FALSE(skelet->sik || skelet->flags & SKE_PHYSICS);
  ISKE_Skelet_Set(iske);
  EXPECT_NEAR(Height(SKE_HEAD), 1.6f, 0.01f);
}

TEST_F(Ragdoll, EachLiesInItsOwnWayOnTheGround) {
  c_ske_skelet* skelet = iske->skelet;
  const auto reach = [&](u32 a, u32 b) { return skelet->world[a].Row(3).Dist(skelet->world[b].Row(3)); };
  c_Vector3 before;
  crt_srand(1);
  for (int fall = 0; fall < 60; fall++) {
    // Falls 2 and 3 of each four are on the slope, and the push changes sides with each fall, so
    // all four pairs come up. At y = 70 the ground is (70 - 50) * 0.5 = 10 high; the ground below
    // a bone is found in the same way.
    const bool on_slope = fall % 4 > 1;
    iske->pos = on_slope ? c_Vector3(3, 70, 20 * SLOPE) : c_Vector3(3, 4, 0);
    ISKE_Skelet_Set(iske);
    const float neck = reach(SKE_SPINE1, SKE_HEAD);
    const c_Vector3 shot(0, fall % 2 ? 60.0f : -60.0f, 0);
    ASSERT_TRUE(SKE_DieNow(skelet, &shot));
    Run(2);
    for (u32 bone = 0; bone < SKE_HUMAN_BONES; bone++) {
      const float ground = on_slope ? (skelet->world[bone].m[3][1] - 50) * SLOPE : 0;
      EXPECT_GT(Height(bone), ground) << bone << " in fall " << fall;
      EXPECT_LT(Height(bone), ground + 0.5f) << bone << " in fall " << fall;
    }
    EXPECT_LT(reach(SKE_SPINE1, SKE_HEAD), neck + 0.01f) << fall;
    const c_Vector3 shape(reach(SKE_L_HAND, SKE_R_HAND), reach(SKE_L_FOOT, SKE_R_FOOT), reach(SKE_HEAD, SKE_L_HAND));
    EXPECT_GT(shape.Dist(before), 0.03f) << fall;
    before = shape;
    SKE_ReleaseSIK(skelet);
  }
}

TEST_F(Ragdoll, ARifleKnocksItDownAndDoesNotThrowIt) {
  const c_Vector3 shot(0, -200, 0), stood = iske->skelet->world[SKE_PELVIS].Row(3);
  ASSERT_TRUE(SKE_DieNow(iske->skelet, &shot));
  Run(3);
  EXPECT_LT(iske->skelet->world[SKE_PELVIS].Row(3).Dist(stood), 2);
}

TEST_F(Ragdoll, SurvivesSavingButNotBadData) {
  const c_Vector3 shot(0, 60, 0);  // from behind
  SKE_DieNow(iske->skelet, &shot);
  SKE_ReleaseSIK(iske->skelet);  // the next one lies in another way
  SKE_DieNow(iske->skelet, &shot);
  Run(15);
  u8 data[1024];
  const u32 size = SKE_SIK_Save(iske->skelet, data, sizeof data);
  ASSERT_EQ(size, 336u);
  // A buffer that is too small and a skeleton that has not fallen both give 0. Both calls get
  // data, which must still hold the first save for the loads below.
  EXPECT_EQ(SKE_SIK_Save(iske->skelet, data, 300), 0u);
  c_ISKE* loaded = PLT_SKE_LoadForModel("none.ske");
  EXPECT_EQ(SKE_SIK_Save(loaded->skelet, data, sizeof data), 0u);
  for (const u32 cut : {0u, 100u, 323u}) EXPECT_FALSE(SKE_SIK_Load(loaded->skelet, data, cut));
  u8 bad[324];
  memcpy(bad, data, sizeof bad);
  memset(bad + 16, 0xFF, 4);  // a place that is no number
  EXPECT_FALSE(SKE_SIK_Load(loaded->skelet, bad, sizeof bad));
  // 324 bytes are enough and 323 are not: the last 12 of the 336 may be missing.
  EXPECT_TRUE(SKE_SIK_Load(loaded->skelet, data, sizeof bad)) << "of an older game";
  ASSERT_TRUE(SKE_SIK_Load(loaded->skelet, data, size));
  EXPECT_LT(Front(SKE_PELVIS).z, 0) << "lies on its face";
  for (const u32 bone : {SKE_PELVIS, SKE_HEAD, SKE_L_FOOT})
    EXPECT_LT(loaded->skelet->world[bone].Row(3).Dist(iske->skelet->world[bone].Row(3)), 0.05f) << bone;
  const auto speed = [](const c_ISKE* of) {
    s_Tesmor_obj_state ball;
    COM_Tesmor_GetState(of->skelet->sik->body[0], &ball);
    return ball.lin_vel;
  };
  SKE_DieNow(iske->skelet, &shot);
  Run(0.1f);
  // The inner call runs first and fills data with the moving body, three steps after the new push.
  SKE_SIK_Load(loaded->skelet, data, SKE_SIK_Save(iske->skelet, data, sizeof data));
  EXPECT_GT(speed(loaded).y, 0);
  EXPECT_EQ(speed(loaded), speed(iske)) << "or it would slide off a boat";
  // The destructor calls this again, so it has to bear a second call.
  COM_SIK_Release();  // ends all of them
  EXPECT_FALSE(loaded->skelet->sik || iske->skelet->sik);
  EXPECT_FALSE(SKE_DieNow(iske->skelet, nullptr)) << "no physics between levels";
  ISKE_Release(loaded);
}

}  // namespace
