/*
 * Serves the mounted gun of the test range by key and by direct calls, and checks its aim, heat,
 * saved state and removal. Gun() looks up gun 0 anew on each call, so the tests can go on using it
 * after SaveAndLoad. The tests that fire it by key call TakeGun first, which needs the player
 * standing behind the gun; the limits test turns the gun without a user.
 */
#include "game/weapons/mounted_weapon.h"
#include "tests/game/weapons/range.h"

namespace {

class MountedGun : public c_Range {
 protected:
  static c_GM_mwp& Gun() { return *GM_mwps.Get(0); }
  void TakeGun() {
    StandAt({-8, -1.5f, 0}, GM_PartPos(Gun().use_nod));
    Hold(CTL_USE);
    Seconds(0.5f);
    ASSERT_EQ(Gun().GetUser(), &Me());
  }
};

TEST_F(MountedGun, IsServedFiredSavedAndLeft) {
  const auto tilt = [] { return GM_PartPlace(Gun().pitch_nod).rotation.x; };
  const float untouched = tilt();
  SaveAndLoad();
  EXPECT_EQ(tilt(), untouched);
  TakeGun();
  const c_Vector3 chest = Target().pos + c_Vector3(0, 0, 1.2f);
  ASSERT_EQ(Gun().TurnToTarget(&chest, 10, nullptr, 0), MWP_TURN_DONE);
  const float yaw = Gun().yaw;
  SaveAndLoad();
  ASSERT_EQ(Gun().GetUser(), &Me());
  EXPECT_EQ(Gun().yaw, yaw);
  Hold(CTL_FIRE, 0.1f);
  EXPECT_LT(Target().health.Now(), Target().health.Full());
  EXPECT_EQ(Me().inventory.GetWeapon(RIFLE)->rounds[0], 20u);

  Gun().heat_per_shot = 0.5f;
  Key(CTL_FIRE, 1);
  EXPECT_TRUE(Until([] { return Gun().overheated; }, 1));
  // The trigger stays down, so the heat can only fall below 0.9 while overheating blocks the
  // shots, and its later rise shows that firing resumes without a new press.
  Seconds(1.5f);
  EXPECT_LT(Gun().heat, 0.9f);  // no shots meanwhile
  EXPECT_TRUE(Until([] { return Gun().heat > 0.95f; }, 1));
  Key(CTL_FIRE, 0);
  Hold(CTL_USE);
  EXPECT_EQ(Me().link.type, PL_LINK_NONE);
  EXPECT_EQ(Gun().user, 0u);
}

TEST_F(MountedGun, IsOfferedWhereverOneStandsBehindIt) {
  for (const c_Vector3 place : {c_Vector3(-8, -0.5f, 0), c_Vector3(-8.3f, -0.6f, 0), c_Vector3(-8, -1.6f, 0),
                                c_Vector3(-7.5f, -0.35f, 0), c_Vector3(-7.2f, -1.5f, 0)}) {
    StandAt(place, GM_PartPos(Gun().pitch_nod));
    EXPECT_EQ(GM_mwps.FindUsable(&Me()), &Gun()) << place.x << " " << place.y;
  }
}

TEST_F(MountedGun, TurnsWithinItsLimits) {
  for (const c_Vector3 target : {c_Vector3(-5, 4, 0), c_Vector3(-12, 6, 2), c_Vector3(-8, 50, 0.75f)}) {
    EXPECT_EQ(Gun().TurnToTarget(&target, 10, nullptr, 0), MWP_TURN_DONE);
    // With a unit aim direction this length is the target's distance from the line of fire, so 50
    // m ahead is held as strictly as 5 m.
    EXPECT_LT((target - Gun().GetMuzzlePos()).Cross(Gun().GetAimDir()).Length(), 0.002f) << target.x;
  }
  const c_Vector3 behind{-8, -5, 1}, pivot = GM_PartPos(Gun().pitch_nod), right{-4, 4, 1};
  EXPECT_EQ(Gun().TurnToTarget(&behind, 10, nullptr, 0), MWP_TURN_REFUSED);
  EXPECT_EQ(Gun().TurnToTarget(&pivot, 10, nullptr, 0), MWP_TURN_REFUSED);
  // The last accepted target lay straight ahead, so the yaw starts near 0; 0.1 s at 2 radians a
  // second gives 0.2, short of the target.
  EXPECT_EQ(Gun().TurnToTarget(&right, 0.1f, nullptr, 0), MWP_TURNS);
  EXPECT_NEAR(Gun().yaw, 0.2f, 1e-4);

  float yaw_rest = 0, pitch_rest = 0;
  Gun().TurnByInput(0.1f, -1, 0, &yaw_rest, &pitch_rest);  // two radians a second
  EXPECT_NEAR(Gun().yaw, 0.4f, 1e-4);
  EXPECT_NEAR(yaw_rest, -2 / 30.0f, 1e-4);
  Gun().TurnByInput(1, -2, 2, &yaw_rest, &pitch_rest);
  EXPECT_EQ(Gun().yaw, Gun().yaw_max);
  EXPECT_EQ(Gun().pitch, Gun().pitch_min);
}

TEST_F(MountedGun, OfAWeaponThatIsGoneLeavesTheSavedGameReadable) {
  Gun().weapon_type = 200;
  // An unusual length that must come back although no weapon has the saved type.
  Gun().barrel_length = 3;
  SaveAndLoad();
  EXPECT_EQ(Gun().weapon, nullptr);
  EXPECT_EQ(Gun().barrel_length, 3);
  TakeGun();
  Hold(CTL_FIRE, 0.2f);
  EXPECT_EQ(Gun().heat, 0);
}

TEST_F(MountedGun, IsSetDownAndTakenUpAgain) {
  EXPECT_FALSE(GM_mwps.Create("..\\..\\mwp\\mgun_tripod.bes", {}, 0, 1, 0, 0, 0));
  EXPECT_FALSE(GM_mwps.Create("none.bes", {}, 0, 1, 0, 0, 0));
  Me().inventory.RemoveWeapon(RIFLE);
  // The odd count of 37 identifies this weapon's magazine on its way into the tripod gun and back
  // into the hand.
  Me().inventory.AddWeapon(MACHINE_GUN)->rounds[0] = 37;
  ASSERT_TRUE(GM_mwps.Create("tripod.bes", {0, 2, 0}, 0, 1, Me().GetNetID(), 0, MACHINE_GUN));
  Me().inventory.RemoveWeapon(MACHINE_GUN);
  SaveAndLoad();
  ASSERT_EQ(Me().link.type, PL_LINK_GUN);
  const u32 entity = Me().link.gun->id;
  Hold(CTL_FIRE_MODE);
  Seconds(2);
  EXPECT_EQ(GM_mwps.Count(), 1u);
  EXPECT_EQ(ED_ent_list.Get(entity), nullptr);
  EXPECT_EQ(Me().link.type, PL_LINK_NONE);
  EXPECT_EQ(Me().GetCurWeapon()->type->id, MACHINE_GUN);
  EXPECT_EQ(Me().GetCurWeapon()->rounds[0], 37u);
}

}  // namespace
