/*
 * Shoots, throws, stabs and heals on the test range, and checks what each action costs, whom it
 * reaches and what a saved game keeps. Many tests press keys and then let time pass, because
 * selecting, reloading and throwing are finished only some frames later; others hand shots,
 * reports, blasts and tracers straight to GM_weapons. Loaded() and Chest() are read anew on each
 * call, so they follow the weapon in hand and the target's present place. The last test does
 * without the range and passes explosions through a bit stream.
 */
#include "engine/desktop/steps.h"
#include "engine/physics/bodies.h"
#include "engine/scene/model_file.h"
#include "game/core/bit_stream.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/script/functions/players.h"
#include "game/weapons/definition_compiler.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/weapons/range.h"

namespace {

class Shooting : public c_Range {
 protected:
  static u32 Loaded() { return Me().GetCurWeapon()->rounds[0]; }
  static c_Vector3 Chest() { return Target().pos + c_Vector3(0, 0, 1.2f); }

  // Reports a shot from there that hit the target, as a client does.
  static int Report(const c_Vector3& from, float damage, u32 part, e_GM_ShotTag tag) {
    s_GM_shot shot{.head = {Me().GetNetID(), 2, 0, 1, 0, from}};
    shot.items.push_back({.tag = SHOT_ENERGY, .energy = 0.01f, .range = 100});
    shot.items.push_back({.tag = tag, .hit = {Target().GetNetID(), part, damage, 2, RIFLE, Chest()}});
    // A last hit ends the report by itself; after another tag a closing item has to follow, here
    // one that carries no end point.
    if (tag != SHOT_LAST_HIT) shot.items.push_back({.tag = SHOT_CLOSED});
    // The flags are those of a replay on the server with the statistics taken out.
    return GM_weapons.ProcessShot(shot, nullptr, SHOT_SERVER_REPLAY & ~SHOT_O_STATISTICS);
  }
};

TEST_F(Shooting, OthersAreToldOfTheEventThatSoundsAndFlashes) {
  for (u32 id = 1; id < 100; id++) {
    const c_tweap* const type = GM_weapons.GetTweap(id);
    if (!type) continue;
    for (const s_GM_WeapBatch& batch : type->batches) {
      const auto sounds = [](const s_GM_ShotEvent& shot) { return shot.sounds.normal != 0; };
      // A batch without sounds passes, and so does an empty one, because none_of is then true and
      // front() is not reached. A batch whose first sound comes with a later shot fails.
      EXPECT_TRUE(std::ranges::none_of(batch.shots, sounds) || sounds(batch.shots.front())) << "weapon " << id;
    }
  }
}

TEST_F(Shooting, TriggerFireModeAndReload) {
  EXPECT_EQ(GM_weapon_compiler.errors, 0u);
  const u32 reserve = Me().inventory.GetAmmo(RIFLE_ROUNDS);
  float highest = 0;
  Key(CTL_FIRE, 1);
  for (int i = 0; i < 10; i++) {
    Seconds(0.05f);
    // Looking up is a negative pitch, so the smallest value is the highest point. It is sampled
    // during the burst, as the view need not stay there afterwards.
    highest = std::min(highest, Me().view.pitch);
  }
  Key(CTL_FIRE, 0);
  Frames(2);
  // Half a second of automatic fire takes about 5 of the 20 rounds; one more or less depends on
  // the frame in which the key is released.
  EXPECT_NEAR(Loaded(), 15, 1);
  EXPECT_LT(highest, 0) << "the muzzle climbs";
  Hold(CTL_FIRE_MODE);
  Seconds(1.5f);
  EXPECT_EQ(Me().GetCurWeapon()->batch, 1u) << "whose rounds are shown and reloaded";
  const u32 before = Loaded();
  Hold(CTL_FIRE, 1);
  EXPECT_EQ(Loaded(), before - 1) << "single shots";
  Hold(CTL_FIRE);
  // Counts every round missing from the full 20, the burst included: with 15 left after the burst,
  // the two single shots leave 13 and spent is 7.
  const u32 spent = 20 - Loaded();
  Hold(CTL_RELOAD);  // before the rifle is ready again
  Seconds(0.2f);
  Hold(CTL_FIRE, 0.2f);
  EXPECT_EQ(Loaded(), 20 - spent);  // nothing leaves during a reload
  // Saved in the middle of the reload, which must then finish after loading and take just the
  // spent rounds from the reserve, not a full magazine.
  SaveAndLoad();
  EXPECT_TRUE(Until([] { return !Me().GetCurWeapon()->IsBusy(); }));
  EXPECT_EQ(Loaded(), 20u);
  EXPECT_EQ(Me().inventory.GetAmmo(RIFLE_ROUNDS), reserve - spent);
  EXPECT_EQ(Me().GetCurWeapon()->batch, 1u);
}

TEST_F(Shooting, ShotsHurtWhomTheyReachAndPushLightThings) {
  const float whole = Target().health.Now();
  StandAt({-4, 16, 0}, Chest());  // behind the wall
  Hold(CTL_FIRE);
  Seconds(0.5f);
  EXPECT_EQ(Loaded(), 19u);
  EXPECT_EQ(Target().health.Now(), whole);
  StandAt({-4, 6, 0}, Chest());
  Hold(CTL_FIRE);
  Seconds(0.5f);
  EXPECT_LT(Target().health.Now(), whole);
  EXPECT_EQ(SC_P_SetHp(Target().gnt_player, whole), 1);
  // Health set by script must still hold after a frame has run.
  Frames(1);
  EXPECT_EQ(Target().health.Now(), whole);

  s_NOD* const gun = Nod("mgun", "item");
  // The gun has to be asleep beforehand, or finding it awake after the shot would prove nothing.
  ASSERT_TRUE(COM_Tesmor_IsSleeping(gun));
  s_Tesmor_obj_state state;
  COM_Tesmor_GetState(gun, &state);
  GM_weapons.SendShot({2, &Me(), state.pos + c_Vector3(0, 0, 1), {0, 0, -1}});
  EXPECT_FALSE(COM_Tesmor_IsSleeping(gun));
}

TEST_F(Shooting, FromTheHipTheyScatter) {
  // Enough health that no hit kills the target, which has to last through all the shots.
  Target().health.SetFull(1e5f);
  const auto hits = [&](u32 shots, float distance) {
    StandAt(Target().pos - c_Vector3(0, distance, 0), Chest());
    u32 count = 0;
    for (u32 shot = 0; shot < shots; shot++) {
      // Filled up before each shot, so that any loss afterwards means this shot has hit; the
      // comparison then adds 1 or 0.
      Target().health.Restore();
      Seconds(0.5f);
      // The aim is taken again each time because the recoil of the shot before has moved the view.
      LookAt(Chest());
      Hold(CTL_FIRE);
      count += Target().health.Now() < Target().health.Full();
    }
    return count;
  };
  // At a round each, 2 near shots and 18 far ones use up exactly the 20 rounds of a full rifle, so
  // no reload comes between them. At 100 m at least three must miss.
  EXPECT_EQ(hits(2, 20), 2u);
  EXPECT_LE(hits(18, 100), 15u) << "shots from the hip scatter";

  constexpr u32 SHOTGUN = 11, PELLETS = 5;
  ASSERT_TRUE(Me().inventory.AddWeapon(SHOTGUN));
  Me().inventory.SelectWeapon(SHOTGUN);
  Seconds(2.5f);
  StandAt({2, 2, 0}, {2, 12, 1.5f});
  // Without the old marks, the indices 0 to 4 belong to the pellets of this one shot.
  GM_weapons.marks.clear();
  Hold(CTL_FIRE);
  Seconds(0.3f);
  const auto middle = [](u32 mark) {
    c_Vector3 sum;
    const auto& corners = GM_weapons.marks[mark]->vertices;
    for (const s_I3D_VtxWT& corner : corners) sum += corner.p;
    return sum * (1 / static_cast<float>(corners.size()));
  };
  ASSERT_EQ(GM_weapons.marks.size(), PELLETS);
  float apart = 0;
  // Distances are taken from the first mark only; one pellet more than 0.1 m away from it is
  // enough.
  for (u32 i = 1; i < PELLETS; i++) apart = std::max(apart, middle(i).Dist(middle(0)));
  EXPECT_GT(apart, 0.1f) << "the pellets of one shot spread";
}

TEST_F(Shooting, EachShotOfABurstScattersTheNextOne) {
  const c_weap& rifle = *Me().GetCurWeapon();
  // Goes by the mode that is wanted and gives each change 1.5 s, so that the next press is not
  // lost in one still under way.
  while (!(rifle.type->batches[rifle.wanted_batch].flags & WBF_AUTOMATIC)) {
    Hold(CTL_FIRE_MODE);
    Seconds(1.5f);
  }
  // Without the constant part of the spread, what is left is the share that shots have added,
  // exactly 0 at rest.
  const auto shaken = [] { return Me().recoil.GetSpread() - Me().recoil.spread; };
  // Returns the peak and not the final value, since the added spread fades. The second of rest at
  // the end lets the next measurement start from 0 again.
  const auto most = [&](float seconds) {
    float found = 0;
    Key(CTL_FIRE, 1);
    for (float t = 0; t < seconds; t += 0.02f) {
      Seconds(0.02f);
      found = std::max(found, shaken());
    }
    Key(CTL_FIRE, 0);
    Seconds(1);
    return found;
  };
  EXPECT_EQ(shaken(), 0);
  // The two are measured in this order; 0.02 s is a single pass of the loop, long enough for one
  // shot, and 0.8 s is a burst.
  const float single = most(0.02f), burst = most(0.8f);
  EXPECT_GT(single, 0.02f);
  EXPECT_GT(burst, single * 1.1f);
  EXPECT_EQ(shaken(), 0);
}

TEST_F(Shooting, TheBayonetAndTheButtHaveKeys) {
  // At 1.2 m the target is within reach of both the butt and the bayonet.
  StandAt(Target().pos - c_Vector3(0, 1.2f, 0), Chest());
  const u32 loaded = Loaded();
  Target().health.SetFull(1000);
  // SetFull alone is not relied on to raise the present health; the comparison with 1000 needs it
  // filled up.
  Target().health.Restore();
  Hold(CTL_BUTT_STROKE);
  Seconds(1);
  const float bruised = Target().health.Now();
  EXPECT_LT(bruised, 1000);
  Hold(CTL_BAYONET);
  Seconds(2);
  ASSERT_TRUE(Me().GetCurWeapon()->bayonet);
  LookAt(Chest());
  // With the bayonet fixed, the fire key stabs: the target is hurt but the magazine stays as it
  // was.
  Hold(CTL_FIRE);
  Seconds(1);
  EXPECT_LT(Target().health.Now(), bruised);
  EXPECT_EQ(Loaded(), loaded);
  Hold(CTL_BAYONET);
  Seconds(2);
  EXPECT_FALSE(Me().GetCurWeapon()->bayonet);
}

TEST_F(Shooting, TheServerBelievesOnlyReportedHitsThatCanBe) {
  const float whole = Target().health.Now();
  const c_Vector3 clear{-4, 5, 1.2f};
  // Negative damage would heal the target, and the next report names a body part of 7; neither may
  // change its health.
  Report(clear, -50, PL_PART_BODY, SHOT_LAST_HIT);
  Report(clear, 10, 7, SHOT_LAST_HIT);
  const c_Vector3 crate = GM_PartPos(Nod("crate", "crate"));
  // Starts a tenth of the distance beyond the crate, on the line from the chest through its
  // middle, so the crate is in the way.
  Report(crate + (crate - Chest()) * 0.1f, 10, PL_PART_BODY, SHOT_LAST_HIT);
  EXPECT_EQ(Target().health.Now(), whole);
  EXPECT_EQ(Report(clear, 10, PL_PART_BODY, SHOT_HIT), 0);  // closed without an end point
  EXPECT_LT(Target().health.Now(), whole);
}

TEST_F(Shooting, AThrownGrenadeGoesOffAlsoAfterLoading) {
  const u32 items = GM_items.Count();
  Me().inventory.SelectWeapon(GRENADE);
  Seconds(2.5f);
  Hold(CTL_FIRE);
  EXPECT_EQ(GM_items.Count(), items) << "the arm has not let go of it yet";
  // Items are numbered from 0, so once the count has grown by one, the new grenade is the item
  // with the old count as its index.
  ASSERT_TRUE(Until([&] { return GM_items.Count() == items + 1; }, 0.6f));
  EXPECT_EQ(Me().inventory.GetAmmo(4), 1u);
  Seconds(2.5f);
  const c_Vector3 lies = GM_PartPos(GM_items.Get(items)->body), beside = lies + c_Vector3(2, 0, 0);
  EXPECT_GT(lies.y, 5);
  Target().SetPos_FromScript(&beside, nullptr, nullptr, 0);
  // The grenade has been lying with its fuse running for 2.5 s; loading must keep the time that is
  // left, or it would go off too late for the 1.5 s allowed below.
  SaveAndLoad();
  EXPECT_TRUE(Until([&] { return GM_items.Count() == items; }, 1.5f));
  // The item goes first and the blast is applied in a frame after it, so the harm is looked for a
  // little later.
  Frames(2);
  EXPECT_LT(Target().health.Now(), Target().health.Full());
}

TEST_F(Shooting, AGrenadeIsNoShieldAgainstTheOneBesideIt) {
  Me().inventory.SelectWeapon(GRENADE);
  Seconds(2.5f);
  // A positive pitch looks down, which drops both grenades at the thrower's feet. They are thrown
  // about 1.4 s apart, so the second is still lying there when the first goes off.
  Me().view.pitch = 1.1f;
  Hold(CTL_FIRE, 0.3f);
  Seconds(1.1f);
  Hold(CTL_FIRE, 0.3f);
  const float whole = Me().health.Now();
  EXPECT_TRUE(Until([&] { return Me().health.Now() < whole; }, 2.5f));
}

TEST_F(Shooting, AGrenadeInTheSwingOutlastsASavedGameAndItsThrower) {
  const u32 items = GM_items.Count();
  const auto swing = [&] {
    Me().inventory.SelectWeapon(GRENADE);
    Seconds(2.5f);
    Hold(CTL_FIRE);
    EXPECT_EQ(GM_items.Count(), items);
  };
  swing();
  SaveAndLoad();
  ASSERT_TRUE(Until([&] { return GM_items.Count() == items + 1; }, 0.6f));
  // Waits for the first grenade to be gone, because swing() expects the old count again.
  ASSERT_TRUE(Until([&] { return GM_items.Count() == items; }, 4));
  swing();
  // Taken before he dies: the grenade in his hand has to drop close to this place at once, instead
  // of being lost or flying as if thrown.
  const c_Vector3 here = Me().pos;
  Me().Kill(&Target(), 0, 1000);
  ASSERT_EQ(GM_items.Count(), items + 1);
  EXPECT_LT(GM_PartPos(GM_items.Get(items)->body).Dist(here), 3);
}

TEST_F(Shooting, AMedkitTreatsTheComradeInFrontAndNoEnemy) {
  constexpr u32 MEDKIT = 60, BANDAGES = 22;
  Me().inventory.AddWeapon(MEDKIT);
  Me().inventory.SelectWeapon(MEDKIT);
  const auto is_treated = [](const c_GM_player& who) { return who.health.Share() > 0.6f; };
  for (const bool is_enemy : {true, false}) {
    GM_level.SetSideAlly(Me().GetSide(), Target().GetSide(), is_enemy);
    Me().inventory.ammo[BANDAGES] = 1;
    // Both start each pass at half health, so a share above 0.6 tells who was treated. As enemies
    // he treats himself, as comrades the one in front of him.
    for (c_GM_player* const one : {&Me(), &Target()}) one->health.Set(one->health.Full() / 2);
    StandAt(Target().pos - c_Vector3(0, 2, 0), Chest());
    Hold(CTL_FIRE);
    EXPECT_TRUE(Until([&] { return is_treated(is_enemy ? Me() : Target()); }, 4)) << is_enemy;
    EXPECT_FALSE(is_treated(is_enemy ? Target() : Me())) << is_enemy;
  }
  // He himself is still at half health from the second pass; with a healthy comrade in front of
  // him, the treatment must now go to him.
  Target().health.Restore();
  Me().inventory.ammo[BANDAGES] = 1;
  Hold(CTL_FIRE);
  EXPECT_TRUE(Until([&] { return is_treated(Me()); }, 4)) << "he needs none";
}

TEST_F(Shooting, ABlastLiftsThingsAndStopsAtWalls) {
  const auto blast = [this](const c_Vector3& at) {
    s_GM_explosion explosion{.center = at, .radius = 6, .damage = 30, .impulse = 5000, .budget = 10};
    // The directions have to be computed before the explosion is handed over, and the frame below
    // is the one that applies it.
    explosion.ComputeDirs();
    GM_weapons.AddEffect(explosion);
    Frames(1);
  };
  // The wall lies between this blast and the target, though the radius reaches across it; the next
  // blast is on the target's side.
  blast({-4, 14, 1});
  EXPECT_EQ(Target().health.Now(), Target().health.Full());
  blast({-4, 8, 1});
  EXPECT_LT(Target().health.Now(), Target().health.Full());
  const auto harm_at = [&](float distance) {
    // Restored before each blast, so that the harm of one distance is not added to that of the
    // other.
    Target().health.Restore();
    blast(Target().pos + c_Vector3(0, -distance, 1));
    return Target().health.Full() - Target().health.Now();
  };
  const float far = harm_at(4.5f);
  EXPECT_GT(far, 0);
  EXPECT_GT(harm_at(2), 1.5f * far) << "a blast hurts less far away";

  s_NOD* const crate = Nod("crate", "crate");
  const float height = GM_PartPos(crate).z;
  blast(GM_PartPos(crate) + c_Vector3(0, -1, 2));  // from above
  Seconds(0.2f);
  EXPECT_GT(GM_PartPos(crate).z, height + 0.2f);
}

TEST_F(Shooting, ABlastThatIsDueComesAfterLoading) {
  s_GM_explosion explosion{.center = Target().pos + c_Vector3(1, 0, 1), .radius = 6, .damage = 30, .budget = 10};
  explosion.ComputeDirs();
  GM_weapons.AddEffect(explosion);  // in the next frame; what has caused it is gone
  // Loading comes before the frame that would apply the blast, so the harm can only come from a
  // blast kept in the saved game.
  SaveAndLoad();
  EXPECT_LT(Target().health.Now(), Target().health.Full());
}

TEST_F(Shooting, TracersAndCasesAreRefusedWhenTheyCannotBeShownAndEndByThemselves) {
  // A path of 4.9 is shorter than the tracer's own length of 5.
  s_GM_TracerPath path{.count = 2, .points = {{}, {0, 4.9f, 0}}, .speed = 100, .length = 5};
  path.style = &GM_weapons.GetTracerSettings().styles[1];
  EXPECT_FALSE(GM_weapons.AddTracer(path));  // it would never have faded in
  path.points[1].y = 20;
  // Fills all the places there are; the limit of 100 only ends the loop if tracers were never
  // refused.
  u32 taken = 0;
  while (taken < 100 && GM_weapons.AddTracer(path)) taken++;
  EXPECT_EQ(taken, WEAP_TRACERS);
  // Path and tracer together are 25 long, which takes 0.25 s at a speed of 100, so after 0.3 s
  // there must be room again.
  Seconds(0.3f);
  EXPECT_TRUE(GM_weapons.AddTracer(path));
  path.speed = 0;
  EXPECT_FALSE(GM_weapons.AddTracer(path));

  const auto cases = [] {
    s_NOD* found[8];
    const s_sphere around{{4, 5, 0}, 2};
    return COM_Tesmor_EnumerateObjectsInSphere(&around, found, 8);
  };
  GM_weapons.GetTweap(RIFLE)->cartridge = BES_Load("g\\items\\pistol.bes", 0);
  s_NOD* const ejector = BES_NOD_CreateDummy();
  ejector->pos->SetPos(4, 5, 1);
  GM_weapons.AddFlyOffCartridge({.weapon = RIFLE, .nod = ejector, .pos = {1, 0, 1}});
  // The node is released right after the call; the case has to fly on without it.
  BES_ReleaseNOD(ejector);
  Seconds(0.5f);
  EXPECT_EQ(cases(), 1u);
  GM_weapons.TickCartridges(15);
  EXPECT_EQ(cases(), 0u);
}

TEST_F(Shooting, TheDevelopersListGivesTheWeaponOfItsRow) {
  desk::c_Steps steps({}, [](const desk::s_STEP& step, const std::string& why) { FAIL() << step.text << ": " << why; });
  // The answers are laid down before the dialog is opened, since nobody is there to choose a row
  // or click.
  std::string error;
  for (const char* step : {"on IDD_WEAPONS", "choose 1013 [37] mgun", "click 1", "end"})
    ASSERT_TRUE(steps.Add(step, 1, &error)) << error;
  steps.RunNext();
  GM_ChoosePlayerWeapon();
  Seconds(0.5f);
  EXPECT_TRUE(Me().inventory.HasWeapon(MACHINE_GUN));
  EXPECT_FALSE(Me().inventory.HasWeapon(RIFLE));
  EXPECT_EQ(Me().inventory.GetAmmo(3), 400u);
  ASSERT_NE(Me().GetCurWeapon(), nullptr);
  EXPECT_EQ(Me().GetCurWeapon()->type->id, MACHINE_GUN);
}

TEST(Explosion, ConesSurviveTheNetworkAndBadRecordsAreRefused) {
  const auto send = [](const s_GM_explosion& from, s_GM_explosion* to) {
    u8 bytes[128] = {};
    s_GNT_BitStream stream(bytes, sizeof bytes);
    from.WriteBits(&stream);
    // Rewinds the stream, so that reading begins with the first bit written.
    stream.position = 0;
    return to->ReadBits(&stream);
  };
  s_GM_explosion got;
  ASSERT_TRUE(
      send({.radius = 5, .elevation = -0.5f, .elevation_half = 0.3f, .heading = PI / 2, .heading_half = 0.5f}, &got));
  // Negative elevation points up and heading PI / 2 along x. This point rises by atan(1/2) = 0.46
  // radians, within 0.3 of the cone's 0.5. Of the points refused below, one lies as far down and
  // the other a quarter turn aside; the centre itself counts as inside.
  EXPECT_TRUE(got.IsInCone({2, 0, 1}));
  EXPECT_TRUE(got.IsInCone({}));
  EXPECT_FALSE(got.IsInCone({2, 0, -1}));
  EXPECT_FALSE(got.IsInCone({0, 2, 1}));
  EXPECT_FALSE(send({.radius = 0}, &got));
  EXPECT_FALSE(send({.center = {NAN, 0, 0}, .radius = 5}, &got));
}

}  // namespace
