/*
 * Tests the jeep of the range: driving by key, seats and exits, damage, recorded drives, tracks
 * and the state sent over the network. Car() looks up vehicle 0 on each call and so stays usable
 * after SaveAndLoad, while references to players are fetched anew. Tests that drive begin with
 * GetIn, which waits until the engine runs; others seat people through link.EnterVehicle or place
 * the car by setting its physics state. The gearbox test needs no range and works on an engine of
 * its own.
 */
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/commands/use_prompt.h"
#include "game/characters/hud/notices.h"
#include "game/core/script/sc_records.h"
#include "game/level/messages.h"
#include "game/script/functions/nodes.h"
#include "game/weapons/vehicles/recorder.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/characters/anim/key_frame_files.h"
#include "tests/game/weapons/range.h"

namespace {

class Jeep : public c_Range {
 protected:
  static c_GM_vehicle& Car() { return *GM_vehicles.Get(0); }
  static c_Vector3 Place() { return GM_PartPos(Car().root); }
  void GetIn() {
    StandAt({12.3f, 0, 0}, Place() + c_Vector3(0, 0, 0.2f));
    Hold(CTL_USE);
    Seconds(1.2f);  // until the engine runs
    ASSERT_EQ(Car().GetDriver(), &Me());
  }
};

TEST_F(Jeep, IsDrivenSteeredSavedReversedAndLeft) {
  GetIn();
  Me().contacts.QueuePush({3, 0, 0});  // a server's, of the car that still rolled
  Seconds(0.2f);
  EXPECT_EQ(Me().vel.Length(), 0) << "he would shoot like one who runs, as long as he rides";
  Hold(CTL_FORWARD, 5);
  EXPECT_GT(Place().y, 15);
  // Without steering, the car must keep to the line x = 14 on which it was parked.
  EXPECT_NEAR(Place().x, 14, 0.5f);
  EXPECT_GT(Car().engine.gear, 1u);
  const float speed = Car().engine.speed;
  SaveAndLoad();
  ASSERT_EQ(Car().GetDriver(), &Me());
  Frames(4);
  EXPECT_NEAR(Car().engine.speed, speed, 1);
  Hold(CTL_RIGHT, 0.6f);
  EXPECT_GT(GM_PartHeading(Car().root), 0.1f);

  // The back key brakes a car that rolls forward. It is released once the car stands and pressed
  // anew, which then drives it backwards.
  Key(CTL_BACK, 1);
  ASSERT_TRUE(Until([] { return Car().engine.speed < 0.05f; }));
  Key(CTL_BACK, 0);
  Seconds(0.2f);
  Hold(CTL_BACK, 2);
  // The velocity along the car's own y axis is its speed ahead, whatever its heading, and is
  // negative in reverse.
  EXPECT_LT(Car().GetVelocity().Dot(GM_PartAxis(Car().root, AXIS_Y)), -1);
  Hold(CTL_FORWARD, 4);
  EXPECT_GT(Car().GetVelocity().Dot(GM_PartAxis(Car().root, AXIS_Y)), 1);

  Hold(CTL_BACK, 3);
  Hold(CTL_USE);
  EXPECT_EQ(Me().link.type, PL_LINK_NONE);
  EXPECT_LT(Me().pos.DistXY(Place()), 2.5f);
  EXPECT_TRUE(Until([] { return Car().engine.level == 0 && COM_Tesmor_IsSleeping(Car().root); }));

  // The driver's door is where the wall ends.
  constexpr float WALL_END = 8, WALL_Y = 12.5f;
  s_Tesmor_obj_state parked;
  COM_Tesmor_GetState(Car().root, &parked);
  // The door's offset from the body in world axes. It stays valid because the car is moved without
  // being turned, and it puts the door at x = 7.6, y = 12.5, just inside the wall that ends at 8.
  const c_Vector3 door = GM_PartPos(Car().seats[0].exit) - parked.pos;
  parked.pos.x = WALL_END - 0.4f - door.x;
  parked.pos.y = WALL_Y - door.y;
  COM_Tesmor_SetState(Car().root, &parked, 1);
  Frames(2);
  c_Vector3 out;
  float heading;
  ASSERT_TRUE(Car().FindExitPos(&Me(), 0, &out, &heading));
  // Either past the end of the wall or at least half a metre to one side of its middle.
  EXPECT_TRUE(out.x > WALL_END || std::fabs(out.y - WALL_Y) > 0.5f) << "nobody gets out into a wall";
}

TEST_F(Jeep, HasSeatsThatAreChosenWithoutAShot) {
  StandAt({12.3f, 0, 0}, Place() + c_Vector3(0, 0, 0.2f));
  const c_weap& rifle = *Me().GetCurWeapon();
  const u32 rounds = rifle.rounds[0];
  // The use key stays down, and meanwhile the fire key picks a seat instead of shooting.
  Key(CTL_USE, 1);
  Seconds(0.5f);
  Hold(CTL_FIRE);
  EXPECT_EQ(Car().GetDriver(), &Me());
  EXPECT_EQ(rifle.rounds[0], rounds);
  Hold(CTL_FIRE);
  EXPECT_LE(Car().horn_time, 0) << "nor does the second click of a double one sound the horn";
  // After this pause a click is no longer part of the double one, and the driver's fire key sounds
  // the horn.
  Seconds(0.4f);
  Hold(CTL_FIRE);
  EXPECT_GT(Car().horn_time, 0);
}

TEST_F(Jeep, KeepsItsGearWhenTheDriverLetsOffTheGasForAMoment) {
  GetIn();
  Hold(CTL_FORWARD, 5);
  const u32 gear = Car().engine.gear;
  Seconds(0.2f);
  Key(CTL_FORWARD, 1);
  // The frame runs in the loop's last part, so the gear is checked in the very moment the gas
  // comes back and in nine frames after it. Shifting up is allowed.
  for (int frame = 0; frame < 10; frame++, Frames(1)) ASSERT_GE(Car().engine.gear, gear);
  Key(CTL_FORWARD, 0);
}

TEST_F(Jeep, ShiftsByHandOnlyForADriverWhoIsToldOfIt) {
  const auto get_speed_ahead = [] { return Car().GetVelocity().Dot(GM_PartAxis(Car().root, AXIS_Y)); };
  GetIn();
  // Emptied first, so that the one line found below is the notice about shifting by hand.
  GM_notices.lists[HUD_LIST_MESSAGES].lines.clear();
  Hold(CTL_WEAPON_SPECIAL);
  EXPECT_EQ(GM_notices.lists[HUD_LIST_MESSAGES].lines.size(), 1u);
  Hold(CTL_USE);
  Seconds(1);
  GetIn();
  // The back key drives in reverse again, which shows that shifting by hand ended when the driver
  // got out.
  Hold(CTL_BACK, 2);
  EXPECT_LT(get_speed_ahead(), -1) << "the next one isn't";

  // The car is still rolling backwards when the driver takes over the gears; the forward key must
  // nevertheless drive it ahead.
  Hold(CTL_WEAPON_SPECIAL);
  Hold(CTL_WEAPON_SLOT);
  Hold(CTL_FORWARD, 4);
  EXPECT_GT(get_speed_ahead(), 1) << "the pedals are still swapped";
}

TEST_F(Jeep, StaysOnItsWheelsHoweverHardItIsSteered) {
  GetIn();
  s_Tesmor_obj_state start;
  COM_Tesmor_GetState(Car().root, &start);
  start.pos.y = -90;
  for (const e_GAM_CTL side : {CTL_LEFT, CTL_RIGHT})
    for (const bool on_the_gas : {true, false}) {
      // Each of the four runs starts from the same place and attitude, with a long way ahead of
      // it.
      COM_Tesmor_SetState(Car().root, &start, 1);
      Hold(CTL_FORWARD, 10);
      // At a lower speed the steering would be no test of the car's balance.
      ASSERT_GT(Car().engine.speed, 13);
      Key(CTL_FORWARD, on_the_gas);
      Key(side, 1);
      // The up axis keeps more than 0.9 of its length upright, which is a lean of less than about
      // 26 degrees, checked every 0.2 s for two seconds.
      for (u32 i = 0; i < 10; i++, Seconds(0.2f)) ASSERT_GT(GM_PartAxis(Car().root, AXIS_Z).z, 0.9f);
      Key(side, 0);
      Key(CTL_FORWARD, 0);
    }
}

TEST_F(Jeep, IsLeftOverTheBackWhenItsDoorsAreBlocked) {
  constexpr float WALL_Y = 12.5f;
  s_Tesmor_obj_state parked;
  COM_Tesmor_GetState(Car().root, &parked);
  parked.pos.x = 0;
  parked.pos.y = WALL_Y - 1.1f;
  // A quarter turn puts one side of the car, with its door, against the wall.
  COM_Tesmor_EulerXYZAnglesToQuaternion(0, 0, PI / 2, parked.rot);
  COM_Tesmor_SetState(Car().root, &parked, 1);
  Frames(2);
  // The index of the seat whose exit is at the wall: if that of seat 0 lies before the wall it is
  // 1, otherwise 0. The other seat then gets the same exit, so neither door leads into the open.
  const u32 at_wall = GM_PartPos(Car().seats[0].exit).y < WALL_Y;
  Car().seats[!at_wall].exit = Car().seats[at_wall].exit;
  c_Vector3 out;
  float heading;
  ASSERT_TRUE(Car().FindExitPos(&Me(), 0, &out, &heading));
  // Whatever way is found, it must be on the car's side of the wall and not through it.
  EXPECT_LT(out.y, WALL_Y);
}

TEST_F(Jeep, IsOfferedByItsDistanceAndNotByThatOfThePointLookedAt) {
  constexpr float NEAR_SIDE = 0.75f;
  constexpr struct {
    float beside;         // metres from the near side
    c_Vector3 looked_at;  // from the middle of the car
    u32 entry;
  } LOOKS[] = {
      {1.5f, {-0.7f, 0, 0.3f}, VEH_ENTRY_FREE},
      {2, {0.6f, 0, 0.3f}, VEH_ENTRY_FREE},  // over the near side into the cabin
      {2, {0, 0, 3}, VEH_ENTRY_NONE},
      {3.5f, {-0.7f, 0, 0.3f}, VEH_ENTRY_NONE},
  };
  for (const auto& look : LOOKS) {
    // For the first row this is x = 14 - 0.75 - 1.5 = 11.75. The last row looks at the same point
    // as the first and is refused for its distance alone.
    StandAt({Place().x - NEAR_SIDE - look.beside, 0, 0}, Place() + look.looked_at);
    c_GM_vehicle* found = nullptr;
    EXPECT_EQ(GM_vehicles.FindUnderAim(&Me(), &found, nullptr), look.entry) << look.beside << " m beside it";
  }
}

TEST_F(Jeep, KillsThoseInsideWhenItTurnsOverAndLetsGoOfThemWhenItIsRemoved) {
  // The target belongs to the other side, so the car is hostile to the player while it sits
  // inside.
  Target().link.EnterVehicle(&Car(), 1, 0);
  EXPECT_EQ(Car().GetEntryStatus(&Me()), VEH_ENTRY_HOSTILE);
  s_GM_pl_prompt offered;
  Car().BuildSeatMenu(&offered, 0, 1, 0, 1);
  EXPECT_TRUE(offered.entries.at(0).disabled) << "a taken seat";
  // With this factor he takes no harm from the fall, so it must be the overturned car itself that
  // kills him.
  Target().health.SetTakenFactor(0);
  s_Tesmor_obj_state state;
  COM_Tesmor_GetState(Car().root, &state);
  state.pos.z += 2;
  COM_Tesmor_EulerXYZAnglesToQuaternion(0, PI, 0, state.rot);
  COM_Tesmor_SetState(Car().root, &state, 1);
  c_GM_player& victim = Target();
  Seconds(0.2f);
  EXPECT_EQ(victim.GetPhase(), e_GM_pl_phase::dead);
  // The car now holds a living driver and a dead passenger, and removing it has to free both of
  // them.
  Me().link.EnterVehicle(&Car(), 0, 0);
  ASSERT_TRUE(c_GM_vehicle::Remove(Car().script_nod));
  EXPECT_EQ(Me().link.type, PL_LINK_NONE);
  EXPECT_EQ(victim.link.type, PL_LINK_NONE);
  // Once let go, the dead man must fall from the seat's height instead of staying in the air.
  Seconds(1.5f);
  EXPECT_LT(victim.pos.z, 0.3f) << "he lies on the ground";
}

TEST_F(Jeep, BlownUpItTakesItsCrewAlongAndStaysAWreck) {
  Target().link.EnterVehicle(&Car(), 1, 0);
  SaveAndLoad();
  c_GM_player& victim = Target();
  for (int i = 0; i < 2; i++) {
    // Checked before each blast, so the first one alone must leave the crew alive and the second
    // must kill.
    EXPECT_EQ(victim.GetPhase(), e_GM_pl_phase::alive);
    GM_weapons.AddEffect({.center = Place() + c_Vector3(0, 2, 0), .radius = 1.5f, .damage = 1, .budget = 10});
    Frames(4);
  }
  EXPECT_EQ(victim.GetPhase(), e_GM_pl_phase::dead);
  Seconds(2);
  const float lies = Place().z;
  SaveAndLoad();
  // Woken by hand, because a sleeping wreck would keep its height even if loading had given it
  // wheels again.
  COM_Tesmor_WakeUp(Car().root->dstr);
  Seconds(1);
  EXPECT_NEAR(Place().z, lies, 0.05f) << "it has no wheels to stand on";
  EXPECT_TRUE(Car().destroyed);
  EXPECT_EQ(Car().health, 0);
  EXPECT_EQ(Car().root->dstr, Nod("jeep", "wreck"));
  // The wreck can no longer be aimed at from the side.
  EXPECT_FALSE(Car().AimTest(Place() + c_Vector3(-2, 0, 0), {1, 0, 0}, nullptr));
  SC_NOD_Restore(Nod("jeep"));
  Seconds(1.1f);
  EXPECT_FALSE(Nod("jeep", "parts")->flags & NF_HIERARCHY_OFF) << "its wheels are seen again";
}

TEST_F(Jeep, ItsPassengerAimsWithAKeyThatTogglesAndItsDriverDoesNot) {
  TST_Command("opt.gen.aimswitch 1");
  Me().link.EnterVehicle(&Car(), 1, false);
  // One press is enough: the aim has to last after the key is released.
  Hold(CTL_AIM);
  Seconds(0.5f);
  EXPECT_EQ(Me().aim.weight, 1);
  // Taking the driver's seat drops the aim, and going back to seat 1 must not bring it back.
  for (const u32 seat : {0, 1}) {
    Me().link.SwitchSeat(seat, false);
    Seconds(0.5f);
    EXPECT_EQ(Me().aim.weight, 0) << "seat " << seat;
  }
}

TEST_F(Jeep, RepeatsARecordedDrive) {
  GetIn();
  c_GM_VehRecorder recorder;
  recorder.Init(&Car());
  Key(CTL_FORWARD, 1);
  for (int i = 0; i < 10; i++) {
    // Ten frames at 0 to 1.8 s, which is why the length read after loading is 1.8 and not 2.
    recorder.AddFrame(static_cast<float>(i) * 0.2f);
    Seconds(0.2f);
  }
  Key(CTL_FORWARD, 0);
  std::vector<u8> bytes;
  ASSERT_TRUE(recorder.SaveManm("drive.manm") && FS_ReadAll("drive.manm", &bytes));
  EXPECT_EQ(bytes.size(), 433u);
  EXPECT_FALSE(recorder.SaveVa("no\\such\\folder\\drive.va"));
  ASSERT_TRUE(recorder.SaveVa("drive.va") && FS_ReadAll("drive.va", &bytes));
  // Lacks the last byte of the recording, and starting it has to be refused.
  fwriteall_safe("cut.va", bytes.data(), bytes.size() - 1);
  Car().StartAnim("cut.va", 0);
  EXPECT_FALSE(Car().IsAnimating());

  const std::string movie = Movie("jeep", "drive.va"), tracks = Head(2, 0);
  fwriteall_safe("a.ced", movie.data(), movie.size());
  fwriteall_safe("a.manm", tracks.data(), tracks.size());
  GAM_CED_Play("a.ced", "a.manm");
  EXPECT_TRUE(Car().IsAnimating());
  // The recording would run for 1.8 s, so the car stops here because the cutscene is over.
  Seconds(0.3f);
  EXPECT_FALSE(Car().IsAnimating()) << "it ends with the cutscene";

  Car().StartAnim("drive.va", 0);
  Frames(4);
  EXPECT_NEAR(Place().y, 0, 0.1f);
  SaveAndLoad();
  ASSERT_FLOAT_EQ(Car().GetAnimLength(), 1.8f);
  Car().SetAtEndAndStopAnim();
  s_Tesmor_obj_state state;
  COM_Tesmor_GetState(Car().root, &state);
  // Compared without a tolerance: the car is put exactly where the last frame was recorded.
  EXPECT_EQ(state.pos, recorder.frames.back().state.pos);
  EXPECT_FALSE(Car().IsAnimating());
  recorder.AddFrame(2);  // the vehicle that it knew went with the loading
  EXPECT_EQ(recorder.frames.size(), 10u);
}

TEST_F(Jeep, ItsStateReachesAClient) {
  s_GNT_TesmorObjState sent{.has_nod = 1}, got;
  // No snapshot has been pushed yet, so there is nothing to send.
  EXPECT_FALSE(Car().WriteNetState(&sent.slot, 0, 0));
  Car().wheels.resize(VEH_WHEELS);
  Car().steering.value = -0.5f;
  // More than the message can carry; it arrives as 20000.
  Car().engine.rpm = 30000;
  Car().engine.gear = 3;
  Car().health = 0.5f;
  for (u32 step = 0; step < 5; step++) {
    s_GM_veh_snapshot snapshot;
    // The left key is down in the last two of the five steps, and the replay has to give them back
    // in the same order.
    Car().controls[VC_LEFT] = step >= 3;
    Car().FillNetSnapshot(&snapshot, false);
    Car().PushNetSnapshot(snapshot);
    // Changed after the first snapshot, so that the gear received tells which step the message
    // took it from.
    Car().engine.gear = 4;
  }
  ASSERT_TRUE(Car().WriteNetState(&sent.slot, 1, 1));
  const s_GNT_BitStream message = GNT_Pack(SRV_TESMOROBJSTATUS, sent);
  // Skips the leading byte, which is not part of the record that is read here.
  s_GNT_BitStream stream(message.buffer + 1, message.GetByteLength() - 1);
  ASSERT_TRUE(GNT_ReadLast(&stream, &got));
  EXPECT_NEAR(got.slot.pose.position.x, 14, 0.1f);
  Car().ReadNetState(got.slot);
  for (u32 step = 0; step < 5; step++) {
    Car().PlayReplayStep();
    EXPECT_EQ(Car().controls[VC_LEFT], step >= 3);
  }
  EXPECT_EQ(Car().engine.gear, 3u);  // as at the first of the five steps
  EXPECT_NEAR(Car().steering.value, -0.5f, 0.01f);
  EXPECT_NEAR(Car().engine.rpm, 20000, 1);
  EXPECT_NEAR(Car().health, 0.5f, 0.02f);
}

TEST_F(Jeep, AStateOfTheMapBeforeStopsItOnlyForAMoment) {
  c_GNT_TesmorObj object;
  const auto hears = [&](i32 frame) {
    s_GNT_TesmorObjState state{.has_nod = 1};
    state.slot.frame = frame;
    state.slot.pose.moving = 1;
    return object.ReadState(state);
  };
  for (const i32 frame : {0, 5, 10, 15}) EXPECT_TRUE(hears(frame));
  // Three frames behind the newest is a late state and is dropped. The 20 that follows 12000 is so
  // far behind that the count must have begun again.
  EXPECT_FALSE(hears(12)) << "overtaken on the way";
  EXPECT_TRUE(hears(12000)) << "as after a rest of some minutes";
  // The answer is left open, as this first low frame may be refused; from the next one on, states
  // have to be taken.
  hears(20);
  for (const i32 frame : {25, 30, 35}) EXPECT_TRUE(hears(frame));
  EXPECT_EQ(object.last_frame, 35);
  // Playing stays behind the newest state received.
  EXPECT_LT(object.play_frame, 35);
}

TEST_F(Jeep, ATrackFollowsItsWheelsAndIsPutBack) {
  s_NOD* const belt = Nod("jeep", "steer");
  // The place before the track moves the belt, needed to compare with at the end.
  const s_POS_Transform rest = GM_PartPlace(belt);
  const s_SC_Vehicle_TrackWheel drive{Nod("jeep", "flag"), 0};
  const s_SC_Vehicle_TrackSegment segment{belt, Nod("jeep", "wheel1"), Nod("jeep", "wheel3")};
  // Steering would otherwise move the same node as the track.
  Car().steering.nod = nullptr;
  ASSERT_EQ(Car().AddTrack({Car().script_nod, 1, &drive, 1, &segment, 0.1f}), 1u);
  GetIn();
  Hold(CTL_FORWARD, 1.5f);
  EXPECT_NEAR(Car().tracks[0]->speed, Car().engine.speed, 1);
  EXPECT_GT(Car().tracks[0]->phase[1], 0);
  EXPECT_NE(GM_PartPlace(belt).position.z, rest.position.z);
  EXPECT_EQ(GM_PartPlace(drive.nod).rotation.x, 0);  // without a radius it can't turn
  SaveAndLoad();
  ASSERT_EQ(Car().tracks.size(), 1u);
  c_GM_vehicle::Remove(Car().script_nod);
  // The belt had been shifted when the game was saved, so its place of rest has to be in the saved
  // game too. The node is looked up anew after loading.
  EXPECT_EQ(GM_PartPlace(Nod("jeep", "steer")).position, rest.position);
}

TEST(Gearbox, ShiftsByEngineSpeedAndWaitsBeforeItGoesBack) {
  s_GM_veh_engine engine;
  engine.gear_count = 3;
  engine.final_drive = 1;
  engine.shift_delay = 1;
  engine.drives = 1;
  for (u32 gear = 1; gear <= 3; gear++) {
    engine.gears[gear] = static_cast<float>(gear);
    engine.shift_up[gear] = 3000;
    engine.shift_down[gear] = 2000;
  }
  u32 controls[VEH_CONTROLS] = {};
  const struct {
    float dt, wheel_rpm;
    u32 gear;
  } steps[] = {{0.1f, 100, 1}, {0.1f, 3100, 2}, {0.1f, 2500, 2}, {0.1f, 1900, 2}, {1, 1900, 1}, {0.1f, 50000, 3}};
  // Shifting up does not wait, but 1900 leaves gear 2 only after the delay of one second has
  // passed. At 50000 a single call goes from gear 1 to 3.
  for (const auto& step : steps) {
    engine.Gearbox(step.dt, controls, step.wheel_rpm);
    EXPECT_EQ(engine.gear, step.gear) << step.wheel_rpm;
  }
  controls[VC_GEARBOX] = 1;
  for (int i = 0; i < 5; i++) {
    // Pressed five times, although three steps lead from gear 3 to 0; the unsigned gear has to
    // stop there and not wrap round.
    controls[VC_SHIFT_DOWN] = 1;
    engine.Gearbox(0.1f, controls, 100);
  }
  EXPECT_EQ(engine.gear, 0u);
  EXPECT_EQ(engine.GetTorque(), 0);  // a ratio of 0
  EXPECT_EQ(engine.rpm, engine.rpm_driving);
}

}  // namespace
