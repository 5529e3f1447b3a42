// Every kind of vehicle and item in the hands of a single player, and of scripts.
#include <cmath>

#include "game/core/script/globals.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/players/messages.h"
#include "game/weapons/vehicles/recorder.h"
#include "tests/game/weapons/lakeside.h"
#include "tests/game/weapons/range.h"

namespace {

// The player in the lakeside level, with short ways into a seat and to an item, and a way to run
// script statements and learn which check failed.
class Lakeside : public c_Range {
 protected:
  // Replaces the SetUp of c_Range without calling it, so a test here begins in this level
  // directly.
  void SetUp() override { Enter("levels\\lakeside\\lakeside.sco"); }

  // Seats him without the walk and the use key, also straight from another vehicle. The ASSERT
  // ends only this helper, so the calling test goes on after a failure.
  void Sit(const char* vehicle, u32 seat) {
    Me().link.EnterVehicle(&Vehicle(vehicle), seat, 1);
    Seconds(1.1f);  // until the engine runs
    ASSERT_EQ(Vehicle(vehicle).seats[seat].occupant, &Me());
  }
  // Stands 0.6 beside the item, looks at it and holds the use key. It returns once no change of
  // weapon is pending, so the next step finds his hands free. An item of that type must exist.
  void Take(u32 item_type) {
    s_Tesmor_obj_state lies;
    COM_Tesmor_GetState(ItemOfType(item_type)->body, &lies);
    StandAt({lies.pos.x + 0.6f, lies.pos.y, 0}, lies.pos);
    Hold(CTL_USE);
    EXPECT_TRUE(Until([] { return !Me().inventory.change; }, 3));
  }
  // Runs the statements once; the answer is the number of the first CHECK that fails, from 1, or 0.
  static int FirstFailure(const std::string& checks) {
    // g_n numbers the checks, and global 0 keeps the first failure because a later one finds it
    // set: if checks 2 and 5 fail, the answer is 2. Global 0 is not cleared here, so it has to be
    // 0 beforehand. The statements can use jeep and pc.
    EXPECT_EQ(Compile("checks",
                      "int g_n; void CHECK(int holds) { g_n++; if (!holds && !SC_ggi(0)) SC_sgi(0, g_n); }\n"
                      "int OnEvent(s_GAM_LevelScriptEvent *e) {\n"
                      "  unsigned long jeep = SC_NOD_GetNoMessage_Entity(\"jeep\"), pc = SC_PC_Get();\n" +
                          checks + "\n  return 1; }"),
              "");
    const u32 script = GAM_SCR_Load("checks", "test");
    s_GAM_LevelScriptEvent event;
    EXPECT_EQ(SCR_ExecScript(script, &event), 1) << SCR_GetExecError(script);
    // The answer is in a global variable of the game, so it can be read after the script is gone.
    SCR_DeleteScript(script);
    return SC_ggi(0);
  }
};

class EachVehicle : public Lakeside, public testing::WithParamInterface<const char*> {};
// The last argument names each run after its vehicle, so a failure tells carrier or boat instead
// of an index.
INSTANTIATE_TEST_SUITE_P(, EachVehicle, testing::Values("carrier", "boat"), [](auto& p) { return p.param; });

TEST_P(EachVehicle, IsEnteredDrivenSavedTurnedShotFromAndLeft) {
  const char* const name = GetParam();
  const c_Vector3 start = PlaceOf(name);
  StandAt({start.x - 2.8f, 0, 0}, start);
  Hold(CTL_USE);
  Seconds(1.1f);
  ASSERT_EQ(Vehicle(name).GetDriver(), &Me());
  Hold(CTL_FORWARD, 2);
  EXPECT_GT(PlaceOf(name).y, 3);
  EXPECT_GT(Vehicle(name).engine.rpm_smooth, 1500);
  // Saved on the move. The key for driving is pressed afresh afterwards, so the turn below shows
  // that engine and steering still work in the loaded vehicle.
  SaveAndLoad();
  Key(CTL_FORWARD, 1);
  Hold(CTL_RIGHT, 1);
  Key(CTL_FORWARD, 0);
  EXPECT_GT(GM_PartHeading(Vehicle(name).root), 0.15f);
  EXPECT_NEAR(PlaceOf(name).z, start.z, 0.15f);
  // Exactly one, since a load that started the sound without ending the earlier one would leave
  // two.
  EXPECT_EQ(Playing(SOUND_IDLE), 1);

  Key(CTL_USE, 1);
  Seconds(0.5f);
  // Pressed while the use key is still down, the number chooses a seat: key 2 stands for seat 1,
  // as seats count from 0.
  Do("key 2");
  Frames(8);
  Key(CTL_USE, 0);
  ASSERT_EQ(Me().link.seat, 1u);
  SaveAndLoad();
  // Fetched only after the load, as the vehicle and its gun may be other objects by then.
  c_GM_mwp& gun = *Vehicle(name).seats[1].gun;
  ASSERT_EQ(gun.GetUser(), &Me());
  const u32 own_rounds = Me().GetCurWeapon()->rounds[0];
  Hold(CTL_FIRE, 1);
  EXPECT_GT(gun.heat, 0);
  // The same key fires the weapon in his hands when he is on foot, so his own rounds must not
  // change while he serves the gun.
  EXPECT_EQ(Me().GetCurWeapon()->rounds[0], own_rounds);
  // The gun sits on the vehicle, and its shots must not hit their own carrier.
  EXPECT_EQ(Vehicle(name).health, 1);

  Seconds(1);
  Hold(CTL_USE);
  EXPECT_EQ(Me().link.type, PL_LINK_NONE);
  EXPECT_EQ(gun.user, 0u);
  EXPECT_LT(Me().pos.DistXY(PlaceOf(name)), 3);
}

TEST_F(Lakeside, UnderWaterEnginesStopAndWhoSitsThereDrowns) {
  for (const char* sunken : {"jeep", "carrier"}) {
    SCOPED_TRACE(sunken);
    Sit(sunken, 0);
    s_Tesmor_obj_state bed;
    ASSERT_TRUE(COM_Tesmor_GetState(Vehicle(sunken).root, &bed));
    bed.pos = {35, 10, -2.3f};
    // Stops any motion it had, so a speed measured below could come only from the engine, which is
    // asked to drive all the time.
    bed.lin_vel = {};
    COM_Tesmor_SetState(Vehicle(sunken).root, &bed, 1);
    Key(CTL_FORWARD, 1);
    Seconds(3);
    EXPECT_TRUE(Me().breath.under);
    EXPECT_TRUE(Screen().HasText("gets you out"));
    EXPECT_LT(Vehicle(sunken).engine.speed, 0.3f);
    EXPECT_EQ(Vehicle(sunken).engine.level, 0);
    Key(CTL_FORWARD, 0);
    // Full health first, so that the loss awaited next is one that happens from now on, by
    // drowning.
    Me().health.Restore();
    EXPECT_TRUE(Until([] { return Me().health.Now() < Me().health.Full(); }, 12));
    Me().health.Restore();
    // The second vehicle has to begin with full breath, or he would drown there on what the first
    // one used up.
    Me().breath = {};
  }
}

TEST_F(Lakeside, WhoDrivesIntoTheLakeDoesNotRollOverAndGetsOut) {
  Sit("jeep", 0);
  s_Tesmor_obj_state shore;
  ASSERT_TRUE(COM_Tesmor_GetState(Vehicle("jeep").root, &shore));
  // A heading of a points along (-sin a, cos a). For -0.38 at speed 15 that is about 5.6 in x,
  // towards the water, and 13.9 in y, along the shore.
  constexpr float TURN = -0.38f, SPEED = 15;  // along the shore and into the water
  shore.pos.x = 17;
  shore.pos.y = 22;
  // Elements 0 and 3 of the quaternion are the cosine and sine of half the angle, which makes a
  // turn about the vertical axis. The other two stay as they were at rest.
  shore.rot[0] = std::cos(TURN / 2);
  shore.rot[3] = std::sin(TURN / 2);
  shore.lin_vel = {-std::sin(TURN) * SPEED, std::cos(TURN) * SPEED, 0};
  COM_Tesmor_SetState(Vehicle("jeep").root, &shore, true);
  Key(CTL_FORWARD, 1);
  ASSERT_TRUE(Until([] { return PlaceOf("jeep").z < -1; }, 5));
  Seconds(2);
  Key(CTL_FORWARD, 0);
  // Above 0.5 the jeep's own up axis leans less than 60 degrees from the vertical.
  EXPECT_GT(GM_PartAxis(Vehicle("jeep").root, AXIS_Z).z, 0.5f);
  Hold(CTL_USE);
  EXPECT_EQ(Me().link.type, PL_LINK_NONE);
  EXPECT_EQ(Me().GetPhase(), e_GM_pl_phase::alive);
}

TEST_F(Lakeside, ABoatGetsOffTheShoreByGoingBack) {
  Sit("boat", 0);
  s_Tesmor_obj_state afloat;
  ASSERT_TRUE(COM_Tesmor_GetState(Vehicle("boat").root, &afloat));
  // 1.57 points straight at the shore, in the direction of -x; the other two meet it at a slant,
  // one with y growing and one with y falling.
  for (const float turn : {0.7f, 1.57f, 2.2f}) {  // to the left, from ahead
    SCOPED_TRACE(turn);
    // Each round starts from a copy of the state taken while the boat lay undisturbed, so the last
    // stranding leaves no trace in height or motion.
    s_Tesmor_obj_state state = afloat;
    state.pos.x = 32;
    state.rot[0] = std::cos(turn / 2);
    state.rot[3] = std::sin(turn / 2);
    COM_Tesmor_SetState(Vehicle("boat").root, &state, 1);
    Hold(CTL_FORWARD, 8);
    Seconds(2);
    ASSERT_LT(PlaceOf("boat").x, 21) << "it lies on the shore";
    Key(CTL_BACK, 1);
    EXPECT_TRUE(Until([] { return Vehicle("boat").engine.speed > 2; }, 10)) << "it floats";
    Key(CTL_BACK, 0);
  }
}

TEST_F(Lakeside, ABoatThatBeginsAboveTheWaterFloatsInIt) {
  const c_Vector3 afloat = PlaceOf("boat");
  s_NOD* const boat = Vehicle("boat").script_nod;
  // Releasing the object, moving its node and setting it up again builds the boat as a level would
  // that had placed it 0.6 too high.
  GM_level.ObjScr_Release(boat);
  boat->pos->SetPos(afloat + c_Vector3(0, 0, 0.6f));
  GM_level.ObjScr_Init(boat);
  Sit("boat", 0);
  Hold(CTL_FORWARD, 1);
  // Sit and the drive give it about two seconds to settle at the height it had before.
  EXPECT_NEAR(PlaceOf("boat").z, afloat.z, 0.1f);
}

TEST_F(Lakeside, WhoStandsBesideAVehicleIsHurtWhenItBlowsUp) {
  for (const char* name : {"jeep", "carrier"}) {
    SCOPED_TRACE(name);
    // A tenth of the harm lets him live through the first explosion and be there for the second,
    // yet still shows as a loss of more than 0.05.
    Me().health.SetTakenFactor(0.1f);
    Me().health.Restore();
    StandAt({PlaceOf(name).x - 2.8f, 0, 0}, PlaceOf(name));
    EXPECT_EQ(Me().health.Share(), 1);
    GM_level.ObjScr_Message(Vehicle(name).script_nod, 334, 100, 0, nullptr);
    Frames(3);
    EXPECT_LT(Me().health.Share(), 0.95f);
  }
}

TEST_F(Lakeside, ATippedBoatCalmsDownAtEveryRateOfFrames) {
  for (const char* rate : {"25", "30"}) {
    SCOPED_TRACE(rate);
    // The rate is an option of the start, so the game is started anew for each one.
    Stop();
    ASSERT_TRUE(Start({"--level", "levels\\lakeside\\lakeside.sco", "--rate", rate}));
    Frames(50);
    s_Tesmor_obj_state state;
    ASSERT_TRUE(COM_Tesmor_GetState(Vehicle("boat").root, &state));
    state.ang_vel.y = 2;
    COM_Tesmor_SetState(Vehicle("boat").root, &state, 1);
    // Counted in frames: 300 are 12 seconds at a rate of 25 and 10 seconds at 30. Within that the
    // boat has to fall asleep and not merely slow down.
    Frames(300);
    ASSERT_TRUE(COM_Tesmor_GetState(Vehicle("boat").root, &state));
    EXPECT_LT(state.ang_vel.Length(), 0.1f);
    EXPECT_TRUE(COM_Tesmor_IsSleeping(Vehicle("boat").root));
  }
}

TEST_F(Lakeside, WhoRidesIsWhereHisVehicleIsAlsoUnseenAndAfterLoading) {
  const struct {
    const char* vehicle;
    u32 seat;
  } rides[] = {{"jeep", 0}, {"jeep", 1}, {"carrier", 0}, {"carrier", 1}};
  // His place is asked for in five ways, from the raw position to the spot where others hear him,
  // because one of them could lag behind the vehicle while the others follow.
  const auto expect_aboard = [](const char* vehicle) {
    c_Vector3 head, chest;
    Me().GetWorldHeadPos(&head);
    Me().GetSightPos(&chest);
    for (const c_Vector3& at : {Me().pos, Me().GetPos(), head, chest, Me().walkers.heard_pos})
      EXPECT_LT(at.Dist(PlaceOf(vehicle)), 2.5f) << vehicle;
  };
  for (const auto& ride : rides) {
    SCOPED_TRACE(ride.seat);
    Sit(ride.vehicle, ride.seat);
    s_Tesmor_obj_state moved;
    ASSERT_TRUE(COM_Tesmor_GetState(Vehicle(ride.vehicle).root, &moved));
    // A jump of 15 is far more than the 2.5 allowed, so a place remembered from before it would
    // fail.
    moved.pos.y += 15;
    COM_Tesmor_SetState(Vehicle(ride.vehicle).root, &moved, 1);
    Frames(3);
    expect_aboard(ride.vehicle);
    SaveAndLoad();
    expect_aboard(ride.vehicle);
  }
}

TEST_F(Lakeside, ATurretTurnsAudiblyAndItsBarrelsWreckAJeepThatThenFallsSilent) {
  Sit("jeep", 0);
  EXPECT_EQ(Playing(SOUND_START), 1);
  // Fire sounds the horn for the driver. Two presses may still leave only one horn playing.
  Hold(CTL_FIRE);
  Hold(CTL_FIRE);
  EXPECT_EQ(Playing(SOUND_HORN), 1);
  // Going straight from one vehicle to the other must also free the seat he leaves.
  Sit("carrier", 1);
  EXPECT_TRUE(Vehicle("jeep").IsEmpty());

  const c_Vector3 target = PlaceOf("jeep") + c_Vector3(0, 1, 0.3f);
  EXPECT_TRUE(Until([&] { return Turret().TurnToTarget(&target, 0.02f, nullptr, 0) == MWP_TURN_DONE; }, 2));
  EXPECT_EQ(Playing(SOUND_TURRET), 1);
  Turret().TurnToTarget(&target, 1, nullptr, 0);
  Key(CTL_FIRE, 1);
  // The barrels take turns, so the flashes are awaited in the order 1, 0, 1, each becoming visible
  // within 0.3 seconds.
  for (const u32 barrel : {1, 0, 1})
    EXPECT_TRUE(Until([barrel] { return !(Turret().barrels[barrel].flash->flags & NF_NOT_RENDERED); }, 0.3f));
  Vehicle("jeep").SetHealth(0.02f);
  // Gives the empty jeep a working engine at the moment of its end; otherwise the silence checked
  // below would prove nothing.
  Vehicle("jeep").engine.level = 1;
  EXPECT_TRUE(Until([] { return Vehicle("jeep").destroyed; }, 0.5f));
  Key(CTL_FIRE, 0);
  Seconds(1);
  EXPECT_EQ(Playing(SOUND_IDLE), 0);
  EXPECT_EQ(Playing(SOUND_TURRET), 0);
}

TEST_F(Lakeside, TheDriverShiftsByHandAndPullsTheHandbrake) {
  Sit("jeep", 0);
  const s_GM_veh_engine& engine = Vehicle("jeep").engine;
  Hold(CTL_WEAPON_SPECIAL);
  Hold(CTL_WEAPON_SLOT);
  Hold(CTL_FORWARD, 2);
  EXPECT_EQ(engine.gear, 2u);
  EXPECT_GT(engine.speed, 2);
  // The forward key stays down while the handbrake is pulled, so the brake has to win against a
  // pulling engine and not just against rolling.
  Key(CTL_FORWARD, 1);
  Key(CTL_PRONE, 1);
  Seconds(1.5f);
  EXPECT_LT(engine.speed, 1) << "the handbrake is stronger than the engine";
  Key(CTL_PRONE, 0);
  Key(CTL_FORWARD, 0);

  // Kept because the vehicle cannot be asked after its removal. The reference to its engine must
  // not be used from there on either.
  const c_Vector3 here = PlaceOf("jeep");
  c_GM_vehicle::Remove(Vehicle("jeep").script_nod);
  EXPECT_LT(Me().pos.DistXY(here), 2);
}

TEST_F(Lakeside, EveryKindOfItemIsTaken) {
  enum : u32 { RIFLE_ITEM = 1, MACHINE_GUN_ITEM = 3, GRENADES = 4, ROUNDS = 5, BOX = 8, SUPPLY_WEAPON = 61 };
  // Everything he is about to find is taken from him first, so the counts below come from the
  // items alone. Their order matters: the rifle item brings 20 rounds, and the next item's 40 make
  // 60.
  Me().inventory.RemoveWeapon(GRENADE);
  Me().inventory.SetAmmo(4, 0, false);
  Me().inventory.SetAmmo(RIFLE_ROUNDS, 0, false);
  Me().inventory.RemoveWeapon(MACHINE_GUN);
  ItemOfType(RIFLE_ITEM)->data[2] = 9;  // a second magazine
  Take(RIFLE_ITEM);                     // he has one: only its rounds
  // The item stays behind with its six bytes set to zero, since he keeps the rifle he already had.
  EXPECT_EQ(ItemOfType(RIFLE_ITEM)->data, std::vector<u8>(6));
  EXPECT_EQ(Me().inventory.GetAmmo(RIFLE_ROUNDS), 20u);
  Take(ROUNDS);
  EXPECT_EQ(Me().inventory.GetAmmo(RIFLE_ROUNDS), 60u);
  // Standing 0.2 from the grenades is enough to take them, without the use key.
  StandAt(GM_PartPos(ItemOfType(GRENADES)->body) + c_Vector3(0.2f, 0, 0), {});
  EXPECT_TRUE(Me().inventory.HasWeapon(GRENADE));

  Take(BOX);
  ASSERT_EQ(Me().GetCurWeapon()->type->id, SUPPLY_WEAPON);
  EXPECT_EQ(Me().inventory.GetAmmo(23), 3u);
  // With one supply left, two presses of fire mend the jeep only once: 0.5 + 0.25 = 0.75.
  Me().inventory.SetAmmo(23, 1, false);
  Vehicle("jeep").SetHealth(0.5f);
  StandAt({-2, 0, 0}, PlaceOf("jeep"));
  Hold(CTL_FIRE);
  Hold(CTL_FIRE);
  EXPECT_NEAR(Vehicle("jeep").health, 0.75f, 0.01f);

  Take(MACHINE_GUN_ITEM);
  // The fire mode key sets the machine gun down, which takes it from his inventory. Use lets go of
  // it and takes hold of it again while it stands, and the fire mode key brings it back into his
  // hands, so the count must return to this number.
  const u32 guns = GM_mwps.Count();
  Hold(CTL_FIRE_MODE);
  Seconds(0.5f);
  ASSERT_EQ(Me().link.type, PL_LINK_GUN);
  EXPECT_FALSE(Me().inventory.HasWeapon(MACHINE_GUN));
  Hold(CTL_USE);
  Seconds(1);
  ASSERT_EQ(Me().link.type, PL_LINK_NONE);
  EXPECT_TRUE(Me().GetCurWeapon());
  Hold(CTL_USE);
  Seconds(0.5f);
  ASSERT_EQ(Me().link.type, PL_LINK_GUN);
  Hold(CTL_FIRE_MODE);
  Seconds(1);
  EXPECT_EQ(GM_mwps.Count(), guns);
  EXPECT_EQ(Me().GetCurWeapon()->type->id, MACHINE_GUN);
  StandAt({8, -1.5f, 1.6f}, {8, 2, 2});
  Hold(CTL_FIRE_MODE);
  Seconds(0.5f);
  EXPECT_EQ(GM_mwps.Count(), guns) << "the carrier would drive away below it";
}

TEST_F(Lakeside, WhatIsTakenUpIsNextWhateverTheHandsDo) {
  constexpr u32 gun_item = 3;
  const struct {
    // Each case makes the hands busy before the gun is asked for, one by a change to the pistol
    // and one by letting the rifle fall.
    const char* name;
    void (*begin)();
  } cases[] = {{"a weapon is chosen", [] { Me().inventory.SelectWeaponOfType(PISTOL, false); }},
               {"a weapon falls", [] { EXPECT_TRUE(Me().inventory.DropWeapon(RIFLE)); }}};
  for (const bool saved : {false, true})
    for (const auto& [name, begin] : cases) {
      SCOPED_TRACE(name);
      Me().inventory.RemoveWeapon(MACHINE_GUN);
      // The second case has dropped the rifle, so it is handed out again and every round begins
      // with it in his hands.
      if (!Me().inventory.HasWeapon(RIFLE)) Me().inventory.AddWeapon(RIFLE);
      Me().inventory.SelectWeapon(RIFLE);
      Seconds(0.5f);
      const c_Vector3 beside = Me().pos + c_Vector3(1, 0, 0.5f);
      s_GM_item* const gun = GM_items.Create({.type = gun_item, .pos = beside}, true);
      ASSERT_TRUE(gun);
      begin();
      // Long enough for the first change to begin and too short for it to end, so the request
      // arrives in the middle of it.
      Frames(2);
      Me().inventory.RequestItem(gun, PL_ITEM_WEAPON, false);
      Frames(2);
      s_MSG_StartStatus told;  // to who joins now
      Me().WriteWeaponState(&told);
      // Only a few frames have passed and the hands are still busy, yet a newcomer must be told of
      // the weapon that they will hold in the end.
      EXPECT_EQ(told.held, MACHINE_GUN);
      if (saved) SaveAndLoad();
      Seconds(3);
      ASSERT_TRUE(Me().GetCurWeapon());
      EXPECT_EQ(Me().GetCurWeapon()->type->id, MACHINE_GUN);
    }
}

TEST_F(Lakeside, AWeaponsScriptHearsOfTheAmmunitionThatNamesIt) {
  constexpr u32 rounds_item = 5;
  ASSERT_EQ(Compile("told", "int OnEvent(s_SC_Weapscr_info *e) { if (e->code == 15) SC_sgi(0, e->data); return 1; }"),
            "");
  Me().inventory.GetWeapon(PISTOL)->weap_script = GAM_SCR_Load("told", "test");
  // The script belongs to the pistol while the rounds are for the rifle. Only this entry in the
  // item's type connects the two, so the 40 checked below must have come by way of it.
  GM_items.GetType(rounds_item)->weapon_callback = PISTOL;
  Me().inventory.SetAmmo(RIFLE_ROUNDS, 0, false);
  Take(rounds_item);
  EXPECT_EQ(SC_ggi(0), 40);
}

TEST_F(Lakeside, ScriptsHandleItems) {
  const u32 before = GM_items.Count();
  // Reading three bytes with room for two yields size 0. SC_Item_Find compares the length as well:
  // the bytes 2, 3, 4 are found with size 3 and not with 2. Only SC_Item_InitData changes the
  // length, to 4. The plain item lies in the same ball as the one of type 2 and outlives the
  // removal, which goes by type. The last item, without pickup and with a force of 0, is left for
  // the checks after the load.
  EXPECT_EQ(FirstFailure(R"(
    s_SC_ItemCreate info; s_SC_Area area; s_sphere ball;
    unsigned char data[4] = {1, 2, 3, 4}, got[4];
    unsigned long size = 2, item, plain;
    info.type = 2;
    info.pos.z = 9;
    info.data = data;
    info.data_size = 3;
    item = SC_Item_Create(&info);          CHECK(SC_Item_IsValid(item) && SC_Item_IsAlreadyInitialized(item));
                                           CHECK(SC_Tesmor_IsValid(SC_Item_GetTesmorNod(item)));
    SC_Item_GetData(item, got, &size);     CHECK(size == 0 && !got[0]);
    SC_Item_SetData(item, data + 1);       CHECK(SC_Item_Find(2, data + 1, 3) == item && !SC_Item_Find(2, data + 1, 2));
    SC_Item_InitData(item, data, 4);
    size = 4;
    SC_Item_GetData(item, got, &size);     CHECK(size == 4 && got[3] == 4);
    SC_Item_PickupEnable(item, 0);         CHECK(!SC_Item_PickupIsEnabled(item));

    info.type = 0;
    info.model = "g/items/rifle.bes";
    plain = SC_Item_Create(&info);         CHECK(SC_Item_GetScriptNod(plain));
    ball.center.z = 9;
    ball.radius = 1;
    area.nSpheres = 1;
    area.spheres = &ball;
    SC_Items_RemoveAll(2, &area);          CHECK(!SC_Item_IsValid(item) && SC_Item_IsValid(plain));
    SC_Item_Release(plain);
    info.pos.x = -5;
    info.net_flags = 6;
    info.mass = 3;
    info.force = 0;
    SC_Item_PickupEnable(SC_Item_Create(&info), 0);
  )"),
            0);
  Frames(2);
  SaveAndLoad();
  Seconds(0.5f);
  // Of the three items the script made, two were removed, so one more than before remains.
  ASSERT_EQ(GM_items.Count(), before + 1);
  EXPECT_NEAR(GM_PartPos(ItemOfType(0)->body).z, 9, 0.1f);  // a force of its own in place of its weight
  EXPECT_EQ(ItemOfType(0)->flags, ITEM_NO_PICKUP);
}

TEST_F(Lakeside, ScriptsHandleVehiclesAndGuns) {
  Sit("jeep", 0);
  c_GM_VehRecorder recorder;
  recorder.Init(&Vehicle("jeep"));
  Key(CTL_FORWARD, 1);
  // Takes 101 frames at steps of 1/50 second, from 0 to 2.0, which is the length that
  // SC_VEH_StartAnim reports below.
  for (int i = 0; i <= 100; i++) {
    recorder.AddFrame(static_cast<float>(i) / 50);
    Frames(1);
  }
  Key(CTL_FORWARD, 0);
  // Drives away from the end of the recorded path, so that the jeep can be on it later only
  // because the recording plays.
  Hold(CTL_BACK, 1.5f);
  ASSERT_TRUE(recorder.SaveVa("drive.va"));
  Sit("boat", 1);
  // Health is cut from 1.5 to 1. Starting a recording answers with its length, or with 0 when one
  // is running already or the file is missing, so it is stopped between the attempts. The script
  // ends with the recording set to 1 second, on which the frame compared below depends. Seat 0 of
  // the jeep stays closed to the player, and a seat whose exit node does not exist is refused.
  EXPECT_EQ(FirstFailure(R"(
    unsigned long post = SC_NOD_Get(SC_NOD_GetNoMessage_Entity("boat"), "post");
    c_Vector3 at;                          CHECK(SC_MWP_GetUsing(post) == pc && !SC_MWP_GetUsing(jeep));
                                           CHECK(SC_MWP_GetEntryPoint(post, &at) && at.x > 23);
    SC_MWP_Remove(post);                   CHECK(!SC_MWP_GetEntryPoint(post, &at));
    SC_VEH_SetHealthInfo(jeep, 1.5f);      CHECK(SC_VEH_GetHealthInfo(jeep) == 1 && *SC_VEH_GetName(jeep) == 'J');
    SC_VEH_EnableSeatForPC(jeep, 0, 0);    CHECK(SC_VEH_ChangeStativAnimation(jeep, 0, "none", 1) == 0);
                                           CHECK(SC_VEH_ChangeStativAnimation(jeep, 0, "sit", 1) > 0.9f);
                                           CHECK(SC_VEH_GetAnimCurTime(jeep) == -1 && !SC_VEH_SetAnimCurTime(jeep, 1));
                                           CHECK(SC_VEH_StartAnim(jeep, "drive.va") == 2);
    SC_VEH_StopAnim(jeep);                 CHECK(SC_VEH_StartAnim(jeep, "none.va") == 0);
    SC_VEH_StartAnim(jeep, "drive.va");    CHECK(SC_VEH_SetAnimCurTime(jeep, 1) && SC_VEH_GetAnimCurTime(jeep) == 1);
                                           CHECK(SC_VEH_StartAnim(jeep, "drive.va") == 0);
    s_SC_VehicleSeatInit seat;
    seat.view_nod = "eye2";                CHECK(SC_VEH_AddSeat(jeep, &seat) == 1);
    seat.exit_nod = "nowhere";             CHECK(SC_VEH_AddSeat(jeep, &seat) == 0);
    SC_P_CollisionsEnable(pc, 1);
  )"),
            0);
  EXPECT_FALSE(Me().collision.on) << "he sits";
  FirstFailure("SC_P_CollisionsEnable(pc, 0);");
  Seconds(0.6f);
  // The recording was set to 1 second and has run for 0.6 since, so it stands at 1.6, and 1.6 * 50
  // gives frame 80.
  EXPECT_LT(PlaceOf("jeep").Dist(recorder.frames[80].state.pos), 0.6f);
  EXPECT_GT(COM_Tesmor_GetVehicleWheelAngularSpeed(Vehicle("jeep").root, 0), 5);  // nobody drives, yet no brake holds
  // Only 0.4 seconds of the 2 are left by then.
  EXPECT_TRUE(Until([] { return !Vehicle("jeep").IsAnimating(); }, 0.6f));

  Hold(CTL_FIRE);  // at a gun that is gone
  // The script's last wish while he sat was no collisions, and leaving the seat must not switch
  // them on again by itself.
  Me().link.UnlinkVehicle(0);
  Seconds(1);
  EXPECT_FALSE(Me().collision.on) << "switched off while he sat";
  FirstFailure("SC_P_CollisionsEnable(pc, 1);");
  EXPECT_TRUE(Me().collision.on);
  StandAt(PlaceOf("jeep") - c_Vector3(2, 0, 0.6f), PlaceOf("jeep"));
  Hold(CTL_USE);
  Seconds(0.2f);
  // The script closed seat 0 to him, so the use key puts him in the next one. Sit goes past that
  // rule, as the next line shows.
  EXPECT_EQ(Vehicle("jeep").seats[1].occupant, &Me());
  Sit("jeep", 0);
  const float phase = Me().anims.cur_state.items[0].phase;
  Seconds(0.2f);
  EXPECT_NE(Me().anims.cur_state.items[0].phase, phase);  // the script's pose plays by itself
}

}  // namespace
