/*
 * Hangs doors and sets a truck on wheels in a small world, pushes or drives them, and checks where
 * they come to rest. Leaf builds a door around a crate and Push strikes it along the direction the
 * engine calls opening; Start tilts the ground, inserts the truck and adds its four wheels. Most
 * checks wait for Settle, and a rest callback counts falling asleep and waking in two globals that
 * SetUp clears. A node is inserted before impulses, states or wheels are given to it.
 */
#include "engine/physics/doors.h"
#include "engine/physics/vehicles.h"
#include "tests/engine/physics/small_world.h"

namespace {
u32 slept, woke;
int CountRest(u32 kind, void*) {
  slept += kind == TESMOR_SLEPT;
  woke += kind == TESMOR_WOKE;
  return 0;
}

class Doors : public c_SmallWorld {
 public:
  void SetUp() override {
    c_SmallWorld::SetUp();
    Ground();
    BuildLevel();
    COM_Tesmor_Init(nullptr, nullptr);
    slept = woke = 0;
  }
  // A leaf of 0.9 x 0.05 x 2 m; its hinge is the upright through (0, 5, 0).
  s_NOD* Leaf(u32 kind) {
    s_NOD* n = Crate({0.45f, 5, 1}, {0.45f, 0.025f, 1}, 30);
    n->phs->door = new s_Tesmor_door;
    s_Tesmor_door& d = *n->phs->door;
    d.kind = kind;
    // Measured from the leaf's centre: (0.45, 5, 1) plus this offset is the foot of the upright at
    // (0, 5, 0).
    d.hinge = {-0.45f, 0, -1};
    d.axis = kind == DOOR_HINGED ? c_Vector3(0, 0, 1) : c_Vector3(1, 0, 0);
    d.leaf = {1, 0, 0};
    d.max = PI / 2;
    d.travel = 0.8f;
    d.friction = 0.5f;
    EXPECT_TRUE(Insert(n, 0x23, 2, CountRest, TE_REST));
    return n;
  }
  static void Push(s_NOD* n, float strength) {
    c_Vector3 dir, handle;
    ASSERT_TRUE(COM_Tesmor_GetDoorsOpenningDirection(n, &dir));
    EXPECT_NEAR(dir.Length(), 1, 1e-4f);
    // The handle lies 0.35 beyond the leaf's centre, 0.8 m from the hinge. The direction is the
    // opening one, so a negative strength shuts the door.
    const c_Vector3 local{0.35f, 0, 0}, impulse = dir * strength;
    n->pos->LocalToWorld(&handle, local);
    EXPECT_TRUE(COM_Tesmor_ApplyExternalImpulse(n, &impulse, &handle));
  }
};
}  // namespace

TEST_F(Doors, PushedOpenPulledShutAndLatched) {
  for (u32 kind : {DOOR_HINGED, DOOR_SLIDING}) {
    s_NOD* door = Leaf(kind);
    EXPECT_EQ(COM_Tesmor_GetDoorsOpenState(door), 0);
    c_Vector3 closed, open, shut;
    door->pos->GetWorldPos(&closed);
    Settle();
    // The first Settle may already have counted a rest, so the counters start again for the push
    // alone.
    slept = woke = 0;
    Push(door, 60);
    EXPECT_EQ(woke, 1u);
    Settle();
    EXPECT_EQ(slept, 1u);
    EXPECT_EQ(COM_Tesmor_GetDoorsOpenState(door), 1) << "exactly 1 at the stop";
    door->pos->GetWorldPos(&open);
    // A quarter turn carries the centre 0.45 * sqrt(2) = 0.64 m and a sliding leaf travels 0.8 m,
    // so one limit serves both kinds.
    EXPECT_GT(open.Dist(closed), 0.5f);
    EXPECT_NEAR(open.z, closed.z, 1e-3f) << "a leaf never sags";
    Push(door, -60);
    Settle();
    EXPECT_EQ(COM_Tesmor_GetDoorsOpenState(door), 0);
    EXPECT_TRUE(COM_Tesmor_MakeDoorsClosed(door));
    door->pos->GetWorldPos(&shut);
    EXPECT_NEAR(shut.Dist(closed), 0, 1e-4f);

    slept = 0;
    COM_Tesmor_MakeItStatic(door);
    Push(door, 60);
    Settle();
    EXPECT_EQ(COM_Tesmor_GetDoorsOpenState(door), 0) << "latched";
    COM_Tesmor_SetDoorsOpenState(door, 0.5f);
    EXPECT_NEAR(COM_Tesmor_GetDoorsOpenState(door), 0.5f, 1e-4f);
    c_Vector3 floor[4];
    ASSERT_TRUE(COM_Tesmor_GetDoorsFloorProjection(door, floor, 4, 0.33f));
    for (const auto& p : floor) EXPECT_NEAR(p.z, 0, 1e-3f);
    EXPECT_NEAR(floor[0].Dist(floor[1]) * floor[1].Dist(floor[2]), (0.9f + 0.66f) * (0.05f + 0.66f), 0.01f);
    COM_Tesmor_Del(door);
    EXPECT_EQ(door->phs->door->hinge, c_Vector3(-0.45f, 0, -1)) << "as the model had it, for the next time";
  }
}

TEST_F(Doors, CrateBlocksALeaf) {
  // The crate's near side is 0.5 m beyond the hinge line. The end of a 0.9 m leaf gets there when
  // sin(angle) = 0.5 / 0.9, about 0.59 rad or 0.37 of the quarter turn, well inside the wide
  // limits below.
  s_NOD *door = Leaf(DOOR_HINGED), *crate = Crate({0.5f, 5.9f, 0.4f}, {0.4f, 0.4f, 0.4f}, 400);
  Insert(crate);
  Settle();
  Push(door, 30);
  Settle();
  EXPECT_GT(COM_Tesmor_GetDoorsOpenState(door), 0.2f);
  EXPECT_LT(COM_Tesmor_GetDoorsOpenState(door), 0.8f);
}

TEST_F(Doors, LeafJammedBetweenTwoHurlsNobodyAway) {
  constexpr float MAN = 80, WRECK = 1000, ANGLE = 0.6f, DEEP = 0.15f;
  const c_Vector3 hinge{0, 5, 0.9f}, leaf{std::cos(ANGLE), std::sin(ANGLE), 0}, side{-leaf.y, leaf.x, 0};
  for (const float mass : {MAN, WRECK})
    for (const float along : {0.4f, 0.8f}) {
      s_NOD* const door = Leaf(DOOR_HINGED);
      // Half a box and half a leaf, 0.3 + 0.025, are the distance at which they just touch. Taking
      // DEEP off sinks each box 0.15 m into the leaf from its own side.
      const c_Vector3 at = hinge + leaf * along, apart = side * (0.325f - DEEP), half{0.3f, 0.3f, 0.9f};
      s_NOD* const behind = Crate(at + apart, half, MAN, {0, 0, ANGLE});
      s_NOD* const before = Crate(at - apart, half, mass, {0, 0, ANGLE});
      for (s_NOD* const one : {behind, before}) {
        Insert(one, TM_GRAVITY, 16);
        // Both sleep while the leaf is set between them, so the overlap is there in full when the
        // first round runs.
        COM_Tesmor_GoSleep(one);
      }
      COM_Tesmor_SetDoorsOpenState(door, ANGLE / (PI / 2));
      for (int i = 0; i < 10; i++) COM_Tesmor_DoTick(TESMOR_ROUND);
      for (int i = 0; i < 10; i++) {
        Push(door, 15);
        COM_Tesmor_DoTick(TESMOR_ROUND);
        EXPECT_LT(State(behind).lin_vel.Length(), 3) << mass << " " << along;
      }
      for (s_NOD* const one : {door, behind, before}) COM_Tesmor_Del(one);
    }
}

class Vehicles : public c_SmallWorld {
 public:
  s_NOD* truck = nullptr;
  void Start(float slope) {
    s_NOD* ground = Ground(200, 40);
    ground->pos->SetRot(-slope, 0, 0);
    BuildLevel();
    COM_Tesmor_Init(nullptr, nullptr);
    truck = Crate({0, 0, 1.5f}, {0.9f, 2, 0.6f}, 1300, {-slope, 0, 0});
    ASSERT_TRUE(Insert(truck, TM_GRAVITY | TM_PUSHABLE, 10));
    s_Tesmor_wheel wheels[4];
    for (int i = 0; i < 4; i++) {
      // Bit 0 of the number picks left or right and bit 1 rear or front: 0 and 1 are the rear
      // pair, 2 and 3 the front pair that SteersToTheRight turns.
      wheels[i].attach = {i & 1 ? 0.8f : -0.8f, i & 2 ? 1.4f : -1.4f, -0.3f};
      wheels[i].rest = 0.4f;
      wheels[i].radius = 0.4f;
    }
    // The wheels are an array of this method, so nothing may read them through v once Start has
    // returned.
    const s_Tesmor_vehicle v{truck, 4, wheels};
    ASSERT_TRUE(COM_Tesmor_AddVehicle(&v));
  }
  void All(void (*set)(s_NOD*, u32, float), float value) {
    for (u32 i = 0; i < 4; i++) set(truck, i, value);
  }
};

TEST_F(Vehicles, ClimbsASlopeAndSleepsThere) {
  Start(20 * PI / 180);
  All(COM_Tesmor_SetVehicleWheelBrake, 3000);
  EXPECT_LT(Settle(), 8);
  const c_Vector3 parked = State(truck).pos;
  EXPECT_GT(COM_Tesmor_GetVehicleWheelCompression(truck, 0), 0.01f);
  c_Vector3 ahead{0, 1, 0}, up;
  const s_Tesmor_obj_state s = State(truck);
  COM_Tesmor_RotateVector(&ahead, s.rot, &up);
  EXPECT_NEAR(up.z, std::sin(20 * PI / 180), 0.05f) << "stands on its wheels, nose up";

  All(COM_Tesmor_SetVehicleWheelBrake, 0);
  All(COM_Tesmor_SetVehicleWheelMotor, 700);
  All(COM_Tesmor_SetVehicleWheelAngularSpeedLimit, 20);
  // Sleep is forbidden for the drive and the truck woken by hand, since it came to rest above;
  // both are needed before the rounds start.
  COM_Tesmor_EnableSleeping(truck, 0);
  COM_Tesmor_WakeUp(truck);
  for (int i = 0; i < 250; i++) COM_Tesmor_DoTick(0.04f);
  EXPECT_GT(State(truck).pos.y, parked.y + 10);
  EXPECT_NEAR(State(truck).pos.x, parked.x, 0.5f) << "straight ahead";
  EXPECT_LT(COM_Tesmor_GetVehicleWheelAngularSpeed(truck, 0), 21);
  All(COM_Tesmor_SetVehicleWheelMotor, 0);
  All(COM_Tesmor_SetVehicleWheelBrake, 3000);
  COM_Tesmor_EnableSleeping(truck, 1);
  EXPECT_LT(Settle(), 10);
  EXPECT_EQ(COM_Tesmor_GetVehicleWheelCompression(truck, 16), 0) << "no such wheel";
}

TEST_F(Vehicles, AFerryOfTwoPartsTakesItAlong) {
  Start(0);
  s_NOD* const parts[] = {Crate({-1, 0, 0.1f}, {1, 3, 0.1f}, 0), Crate({1, 0, 0.1f}, {1, 3, 0.1f}, 0)};
  for (s_NOD* part : parts) ASSERT_TRUE(Insert(part));
  All(COM_Tesmor_SetVehicleWheelBrake, 3000);
  ASSERT_LT(Settle(), 8);
  const c_Vector3 parked = State(truck).pos;
  for (u32 i = 0; i < 100; i++) {
    for (s_NOD* part : parts) {
      s_Tesmor_obj_state s = State(part);
      // 0.05 m in each 0.02 s tick is 2.5 m/s, 5 m after 100 ticks. Both parts move before the
      // tick, so the seam under the truck stays closed.
      s.pos.x += 0.05f;
      COM_Tesmor_SetState(part, &s, true);
    }
    COM_Tesmor_DoTick(0.02f);
  }
  EXPECT_LT(State(truck).pos.Dist(parked + c_Vector3(5, 0, 0)), 0.05f);
  EXPECT_LT(Settle(), 8);
}

TEST_F(Vehicles, SteersToTheRight) {
  Start(0);
  Settle();
  // A quaternion with w first holds half the angle. The full turn is PI / 2 - 0.4, about 1.17 rad,
  // which takes the x axis to (0.39, 0.92): 0.4 rad to the right of straight ahead.
  const float a = (PI / 2 - 0.4f) / 2, right[4] = {std::cos(a), 0, 0, std::sin(a)};
  COM_Tesmor_SetVehicleWheelSteer(truck, 2, right);
  COM_Tesmor_SetVehicleWheelSteer(truck, 3, right);
  All(COM_Tesmor_SetVehicleWheelMotor, 200);
  All(COM_Tesmor_SetVehicleWheelAngularSpeedLimit, 8);
  COM_Tesmor_EnableSleeping(truck, 0);
  COM_Tesmor_WakeUp(truck);
  for (int i = 0; i < 75; i++) COM_Tesmor_DoTick(0.04f);
  const s_Tesmor_obj_state s = State(truck);
  EXPECT_GT(s.pos.x, 0.5f);
  EXPECT_LT(s.ang_vel.z, -0.1f);
  EXPECT_NEAR(s.pos.z, 1, 0.5f);
}
