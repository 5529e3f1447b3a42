// Changes from everything that can carry a character into everything else, by whatever brings him there.
#include "engine/render/scene_draw.h"
#include "engine/scene/barriers.h"
#include "engine/scene/ladders.h"
#include "game/characters/damage/hit.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/core/view_modes.h"
#include "game/frame/manager.h"
#include "game/script/functions/players.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "tests/game/weapons/range.h"

namespace {

// The meadow is where each test lets him walk and shoot at the end, so it needs free ground to the
// north.
const c_Vector3 MEADOW{-34, 8, 0}, GUN{-40, -8, 0.1f}, FENCE{-18, 9, 0};

// Looked up at each use and never kept, since loading or a restart may put another character in
// his place.
c_GM_player& He() { return *GM_LocalCharacter(); }
c_GM_mwp& Gun() { return *GM_mwps.Get(0); }
c_GM_vehicle& Car() { return *GM_vehicles.Get(0); }

// The search fills in the side and the landing place that the move needs. He need not stand at the
// fence: the move begins from wherever the state before has left him.
void CrossFence() {
  const s_sphere near{FENCE, 3};
  const c_Vector3 east{1, 0, 0};
  int side;
  c_Vector3 target;
  c_BARANIM* const fence = COM_BARANIM_Get(&near, &side, &target, &east, 0.5f);
  He().StartBarMove(fence, static_cast<u32>(side), target, nullptr);
}

void FallIntoComa(float force = 0) {
  s_GM_pl_hit hit;
  hit.part = PL_PART_LEG;
  hit.dir = {0, 1, 0};
  hit.force = force;
  // Dividing by the part's factor cancels it, so 1.2 of his full health arrives. He falls into a
  // coma rather than dies only if his flags allow it, which the callers set first.
  hit.damage = 1.2f * He().health.Full() / He().health.GetPartFactor(hit.part);
  He().ApplyDamage(&hit, PL_DAMAGE_WEAPON);
}

// The order is used: it must match the table below, and the loops run up to IN_COMA to leave out
// the coma as a beginning. STATES is the count.
enum e_State { LIES, AT_GUN, IN_SEAT, ON_LADDER, OVER_FENCE, IN_COMA, STATES };
// Here lasts has to be true for its own state alone, because Begin asks all of them and expects a
// single yes.
struct s_State {
  const char* name;
  void (*begin)();
  bool (*lasts)();
};
const s_State states[STATES] = {
    {"lies", [] { He().stance.wanted = PL_PRONE; }, [] { return He().lying.body != nullptr; }},
    {"at the gun", [] { He().link.LinkMwp(&Gun(), 1); }, [] { return Gun().GetUser() == &He(); }},
    {"in the seat", [] { He().link.EnterVehicle(&Car(), 1, 1); }, [] { return Car().seats[1].occupant == &He(); }},
    {"on the ladder", [] { He().AttachLadder(COM_LADDER_Get(0), false); },
     [] { return He().ladder.ladder != nullptr; }},
    {"over the fence", CrossFence, [] { return He().bar_move.active != 0; }},
    {"in coma", [] { FallIntoComa(); }, [] { return He().GetPhase() == e_GM_pl_phase::coma; }},
};

class Changes : public c_Range {
 protected:
  void SetUp() override {
    Enter("levels\\ford\\ford.sco");
    ASSERT_TRUE(GM_mwps.Create("tripod.bes", GUN, 0, 1, 0, 0, 0));
  }

  // Begins as somebody who came running, and aimed.
  void Begin(e_State state) {
    He().pl_flags |= PL_COMA_ALLOWED | PL_NO_BLEEDING;
    // Sprinting, aiming, speed, a busy moment and an open weapon list are all set by hand, so that
    // the change has something to clear away.
    He().gait.sprinting = He().aim.weight = 1;
    He().vel = {0, 5, 0};
    He().busy.Start(PL_BUSY_ALL, 0.05f);
    GM_hud.WeaponListNext(&He());
    states[state].begin();
    Frames(3);
    // This also shows that the state before has ended, when one Begin follows another.
    for (const s_State& other : states) EXPECT_EQ(other.lasts(), &other == &states[state]) << other.name;
    // Lying down is just a wish for another stance and takes him over by nothing else, so the
    // checks of what he brought along are left to the other states.
    if (state == LIES) return;
    EXPECT_EQ(He().gait.sprinting, 0);
    EXPECT_EQ(He().GetViewZoom(), 1);
    EXPECT_LT(He().vel.Length(), 1.1f);
    EXPECT_FALSE(GM_hud.IsWeaponListOpen());
    EXPECT_FALSE(He().blocker && He().blocker->in_array) << "soldiers still walk round where he was";
    // The two sides must differ: he has to be busy in a coma, and not busy in any other state.
    EXPECT_NE(He().busy.IsBusy(), state != IN_COMA);
  }

  void Leave(const c_Vector3& to) {
    // After a coma he needs time to get up and take his weapon again, and the script's move should
    // find him on his feet.
    if (He().Heal(true)) Until([] { return !(He().fallen.stand_up_time > 0) && He().GetCurWeapon(); });
    He().SetPos_FromScript(&to, nullptr, nullptr, 0);
  }

  // The player walks, looks and shoots, and all that belongs to him is where he is.
  void ExpectFree() {
    // Needs open ground to the north, where he has to cover more than 1.2 m in 0.8 s. The rounds
    // are set to 10 first, so that a single shot shows as fewer.
    for (const s_State& state : states) EXPECT_FALSE(state.lasts()) << state.name;
    const c_Vector3 start = He().pos;
    He().GetCurWeapon()->rounds[0] = 10;
    LookAt(start + c_Vector3(0, 10, 1.6f));
    Key(CTL_FORWARD, 1);
    Seconds(0.8f);
    EXPECT_GT(He().pos.y, start.y + 1.2f);
    Key(CTL_FORWARD, 0);
    Seconds(0.3f);
    Hold(CTL_FIRE);
    EXPECT_LT(He().GetCurWeapon()->rounds[0], 10u);

    c_Vector3 hips, body;
    I3D_CameraProp camera;
    He().GetViewCamera(&camera, 0);
    ASSERT_TRUE(He().GetWorldHipsPos(&hips) && He().phys_body.GetDisplacement(&body) && He().collision.shape);
    const std::pair<const char*, c_Vector3> parts[] = {
        {"hips", hips}, {"body", body}, {"spheres", He().collision.spheres[0].center}, {"camera", camera.pos}};
    // Heights differ by nature, so only the distance on the ground counts. A part left behind at
    // the gun or the car would be metres away.
    for (const auto& [name, at] : parts) EXPECT_LT(at.DistXY(He().pos), 0.4f) << name;
    EXPECT_EQ(GAM_options.GetViewMode(), GAM_VIEW_FIRST_PERSON);
    EXPECT_GT(He().stamina.Left(), 0);
  }
};

TEST_F(Changes, LeaveNothingBehind) {
  // Five beginnings times five changes, less the two that would kill him, make 23 pairs. Where
  // both are the same state it is begun once, and just the leaving is tried.
  for (u32 from = LIES; from < IN_COMA; from++)
    for (u32 to = AT_GUN; to < STATES; to++) {
      if (to == IN_COMA && (from == AT_GUN || from == IN_SEAT)) continue;  // he would die
      SCOPED_TRACE(std::string(states[from].name) + ", then " + states[to].name);
      Begin(e_State(from));
      if (from != to) Begin(e_State(to));
      Leave(MEADOW);
      ExpectFree();
      // A failed ASSERT in a helper returns from that helper only, so the loop has to ask for it
      // and stop.
      if (HasFatalFailure()) return;
    }
}

TEST_F(Changes, GoOnAfterLoadingAndEndThenAsEver) {
  for (u32 state = LIES; state < IN_COMA; state++) {
    SCOPED_TRACE(states[state].name);
    Begin(e_State(state));
    SaveAndLoad();
    // Exactly the saved state has to come back. A second yes would mean that loading has mixed two
    // of them.
    for (u32 other = LIES; other < STATES; other++) EXPECT_EQ(states[other].lasts(), other == state) << other;
    Leave(MEADOW);
    ExpectFree();
  }
}

TEST_F(Changes, EndWithTheLevel) {
  for (u32 state = LIES; state < STATES; state++) {
    SCOPED_TRACE(states[state].name);
    Begin(e_State(state));
    GM_manager.RestartMission();
    // The restart takes a while to bring a character into play, and He() may be used only from
    // then on.
    ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && He().GetCurWeapon(); }));
    // The gun was made by the test and is no part of the level, so a new start needs a new one.
    ASSERT_TRUE(GM_mwps.Create("tripod.bes", GUN, 0, 1, 0, 0, 0));
    Seconds(1.5f);
    Leave(MEADOW);
    ExpectFree();
  }
}

TEST_F(Changes, ShowTheHandsThatMayShootInASeat) {
  for (const auto& [flags, shown] : {std::pair{0u, 1}, {u32{SEAT_NO_WEAPONS}, 0}}) {
    // The seat is changed before he takes it, so that he enters it with these flags.
    Car().seats[1].kind = SEAT_PLAIN;
    Car().seats[1].flags = flags;
    Begin(IN_SEAT);
    Seconds(0.2f);
    EXPECT_EQ(GM_fpv.IsVisible(), shown);
    Leave(MEADOW);
  }
}

// Scripts end what he is in, or take it away under him.
TEST_F(Changes, AreMadeByScripts) {
  c_GNT_player* const player = He().gnt_player;
  // The places are read while the car still stands. The case that removes it comes last, because
  // Car() would no longer give that car afterwards.
  const struct {
    const char* what;
    e_State from;
    std::function<void()> end;
    c_Vector3 beside;
  } cases[] = {
      {"off the gun", AT_GUN, [=] { SC_P_Mwp_Unlink(player); }, GUN},
      {"out of the car", IN_SEAT, [=] { SC_P_Vehicle_Unlink(player); }, GM_PartPos(Car().root)},
      {"the car is gone", IN_SEAT, [] { c_GM_vehicle::Remove(Car().script_nod); }, GM_PartPos(Car().root)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Leave(MEADOW);
    Begin(c.from);
    Seconds(0.5f);
    // In the seat this key changes to the view from outside, so the end of the ride has a view to
    // bring back.
    if (c.from == IN_SEAT) Hold(CTL_JUMP);
    EXPECT_EQ(GAM_options.GetViewMode() == GAM_VIEW_THIRD_PERSON, c.from == IN_SEAT);
    // The direction is compared by the dot product: 0.9 allows about 25 degrees between before and
    // after.
    c_Vector3 looked, looks;
    He().GetViewDir(&looked);
    c.end();
    Frames(2);
    He().GetViewDir(&looks);
    EXPECT_GT(looked.Dot(looks), 0.9f) << "he goes on looking there";
    EXPECT_LT(He().pos.DistXY(c.beside), 3);
    EXPECT_EQ(GAM_options.GetViewMode(), GAM_VIEW_FIRST_PERSON);
    EXPECT_EQ(He().link.type, PL_LINK_NONE);
  }
}

TEST_F(Changes, WhoIsOnlyTurnedByAScriptStaysWhereHeIs) {
  for (const e_State state : {AT_GUN, IN_SEAT, ON_LADDER}) {
    SCOPED_TRACE(states[state].name);
    Begin(state);
    Seconds(0.5f);
    const c_Vector3 place = He().pos;
    const float heading = He().view.yaw + 0.1f;
    // A null place means that he is only turned, and that must not end what he is in.
    SC_P_SetPos(He().gnt_player, nullptr, nullptr, &heading);
    Seconds(0.5f);
    EXPECT_TRUE(states[state].lasts());
    EXPECT_LT(He().pos.Dist(place), 0.3f);
    Leave(MEADOW);
    ExpectFree();
  }
}

TEST_F(Changes, ABodyInComaGoesWhereAScriptPutsIt) {
  const c_Vector3 there{-30, 12, 0};
  for (const u32 limp : {0u, 3u}) {
    SCOPED_TRACE(limp);
    // On the second round this wakes him from the coma of the first, since a new one must begin
    // from health.
    Leave(MEADOW);
    REN_GetVideoOpt()->ragdoll = limp;
    He().pl_flags |= PL_COMA_ALLOWED | PL_NO_BLEEDING;
    FallIntoComa();
    Seconds(1);
    ASSERT_EQ(He().GetPhase(), e_GM_pl_phase::coma);
    SC_P_SetPos(He().gnt_player, &there, nullptr, nullptr);
    Seconds(1);
    c_Vector3 hips;
    ASSERT_TRUE(He().GetWorldHipsPos(&hips));
    EXPECT_LT(hips.Dist(there), 0.8f);
    EXPECT_LT(He().pos.Dist(there), 0.8f);
  }
}

TEST_F(Changes, WhoWakesFromAComaStandsUpWhereHeLay) {
  for (const float force : {0.0f, 2700.0f}) {  // a blast leaves a limp body
    SCOPED_TRACE(force);
    Leave(MEADOW);
    REN_GetVideoOpt()->ragdoll = 3;
    He().pl_flags |= PL_COMA_ALLOWED | PL_NO_BLEEDING;
    FallIntoComa(force);
    Seconds(4);
    // The force alone decides here: without it he falls by an animation, with 2700 his body goes
    // limp, and both have to be able to rise.
    EXPECT_EQ(He().IsLimp(), force > 0);
    ASSERT_TRUE(He().Heal(true));
    EXPECT_TRUE(Until([] { return He().stance.now == PL_STAND; }, 8)) << He().pos.z;
  }
}

TEST_F(Changes, FromWaterIntoABoatSaveWhoHasNoAirLeft) {
  // The fixture has already started another level, which must end before this one begins.
  Stop();
  Enter("levels\\lakeside\\lakeside.sco");
  const c_Vector3 bed{34, 8, -2.9f};
  He().SetPos_FromScript(&bed, nullptr, nullptr, 0);
  ASSERT_TRUE(Until([&] {
    // Held there anew on each look, until his breath has been stopped for a while.
    He().pos = bed;  // else he rises
    return He().breath.held > 0.5f;
  }));
  for (u32 i = 0; i < GM_vehicles.Count(); i++)
    if (GM_PartPos(GM_vehicles.Get(i)->root).x > 20) He().link.EnterVehicle(GM_vehicles.Get(i), 0, 1);
  Seconds(0.2f);
  EXPECT_EQ(He().link.type, PL_LINK_VEHICLE);
  EXPECT_EQ(He().breath.held, 0);
}

}  // namespace
