/*
 * Drives the rigid body simulation through its public calls and compares where bodies end up,
 * which callbacks they send and what queries find. A test makes crates over a flat ground, inserts
 * them, advances time in fixed ticks and reads the state back. The fixture builds the level before
 * it starts the simulation, and bodies come after both. Callbacks that go through Record collect
 * in one shared list, which is emptied before each test and again wherever a test wants to count
 * afresh.
 */
#include <cstring>
#include <map>

#include "engine/physics/character_move.h"
#include "engine/physics/constraints.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "tests/engine/physics/small_world.h"
#include "tests/engine/scene/scene_fixture.h"

namespace {
std::vector<std::pair<u32, const void*>> events;
int Record(u32 kind, void* data) {
  // A contact arrives as a record of its own, so its node is taken out; for the other kinds the
  // pointer itself is kept. Thus Count can compare with a node in either case.
  events.push_back({kind, kind == TESMOR_CONTACT ? static_cast<s_Tesmor_contact*>(data)->nod : data});
  return 0;
}
u32 Count(u32 kind, const s_NOD* n) {
  return u32(std::count(events.begin(), events.end(), std::pair<u32, const void*>{kind, n}));
}

class Bodies : public c_SmallWorld {
 public:
  // The ground has to hang under root before the level is built. The simulation starts without a
  // sound player; a test that wants one initialises it again.
  void SetUp() override {
    c_SmallWorld::SetUp();
    events.clear();
    Ground();
    BuildLevel();
    COM_Tesmor_Init(nullptr, nullptr);
  }
};
}  // namespace

TEST_F(Bodies, CrateFallsAndSleepsAndSaysSoOnce) {
  s_NOD* crate = Crate({0.3f, 0.2f, 3}, {0.5f, 0.4f, 0.3f}, 40, {0.3f, 0.2f, 0.5f});
  ASSERT_TRUE(Insert(crate, TM_GRAVITY | TM_PUSHABLE, 2, Record, TE_REST | TE_CONTACT));
  EXPECT_LT(Settle(), 6);
  const s_Tesmor_obj_state s = State(crate);
  s_bound box;
  // The crate starts tilted and may come to rest on any side, so the lowest point of its box is
  // compared with the ground, not the height of its middle.
  ASSERT_TRUE(COM_Tesmor_GetObjectWorldSpaceBBox(crate, &box));
  EXPECT_NEAR(box.min_z, 0, 0.02f);
  // Exactly zero, without tolerance: a sleeper keeps no remainder of its speed.
  EXPECT_EQ(s.lin_vel, c_Vector3());
  EXPECT_EQ(Count(TESMOR_SLEPT, crate), 1u);
  EXPECT_EQ(Count(TESMOR_WOKE, crate), 0u);
  EXPECT_GE(Count(TESMOR_CONTACT, crate), 1u);
  c_Vector3 shown;
  crate->pos->GetWorldPos(&shown);
  EXPECT_NEAR(shown.Dist(s.pos), 0, 1e-4f);

  // Emptied so that the counts below belong to the push alone. 100 on a mass of 40 gives 2.5 m/s,
  // applied at the body's own position.
  events.clear();
  const c_Vector3 push{100, 0, 0};
  ASSERT_TRUE(COM_Tesmor_ApplyExternalImpulse(crate, &push, &s.pos));
  EXPECT_EQ(Count(TESMOR_WOKE, crate), 1u) << "at once, not with the next round";
  Settle();
  EXPECT_GT(State(crate).pos.x, s.pos.x + 0.2f);
  EXPECT_EQ(Count(TESMOR_SLEPT, crate), 1u);
}

TEST_F(Bodies, StackStands) {
  std::vector<s_NOD*> stack;
  for (int i = 0; i < 5; i++) {
    // Each crate starts 1 cm above the one below: the first ends at 1.01, the second begins at
    // 1.52 - 0.5 = 1.02. Odd ones are shifted by 2 cm, so the stack isn't perfectly straight. Once
    // closed up, the middles lie at 0.5, 1.5 and so on.
    stack.push_back(Crate({0.02f * float(i % 2), 0, 0.51f + 1.01f * float(i)}));
    Insert(stack.back());
  }
  EXPECT_LT(Settle(), 5);
  for (int i = 0; i < 5; i++) {
    const c_Vector3 p = State(stack[size_t(i)]).pos;
    EXPECT_NEAR(p.z, 0.5f + float(i), 0.05f);
    EXPECT_NEAR(p.x, 0, 0.1f);
  }
  // What rested on a crate falls when it goes.
  COM_Tesmor_Del(stack[0]);
  Settle();
  // The second crate has come down by its full height, from 1.5 to 0.5.
  EXPECT_NEAR(State(stack[1]).pos.z, 0.5f, 0.05f);
}

TEST_F(Bodies, WhatSleepsOnABodyFallsWhenThatSlidesAway) {
  s_NOD* const sledge = Crate({0, 0, 0.26f}, {1, 1, 0.25f}, 200);
  s_NOD* const load = Crate({0, 0, 0.72f}, {0.2f, 0.2f, 0.2f}, 10);
  Insert(sledge);
  Insert(load);
  Settle();
  // The sledge is 0.5 high and the load's half height is 0.2, hence 0.7.
  ASSERT_NEAR(State(load).pos.z, 0.7f, 0.02f);
  s_Tesmor_obj_state raised = State(load);
  raised.pos.z += 0.01f;  // not every sleeper touches what it rests on
  // Put to sleep by hand, since left awake it would sink back that centimetre and touch the sledge
  // again.
  ASSERT_TRUE(COM_Tesmor_SetState(load, &raised, true) && COM_Tesmor_GoSleep(load));
  s_Tesmor_obj_state pushed = State(sledge);
  pushed.lin_vel = {15, 0, 0};
  ASSERT_TRUE(COM_Tesmor_SetState(sledge, &pushed, true));
  Settle();
  // 0.2 is the load's half height, so it lies on the ground and no longer on the sledge or in the
  // air.
  EXPECT_NEAR(State(load).pos.z, 0.2f, 0.02f);
}

TEST_F(Bodies, WhatGathersSpeedShovesASleeperWhereverItMeetsHim) {
  s_NOD* const car = Crate({0, 0, 9}, {0.5f, 0.5f, 0.5f}, 1300);
  s_NOD* const sleeper = Crate({3, 0, 9}, {0.5f, 0.5f, 0.5f}, 20);
  // Without TM_GRAVITY both stay at height 9, and nothing but the motor and the collision changes
  // their speed.
  Insert(car, TM_PUSHABLE);
  Insert(sleeper, TM_PUSHABLE);
  s_Tesmor_obj_state start = State(car), before_it = State(sleeper);
  start.lin_vel = {1, 0, 0};
  for (int place = 0; place < 20; place++) {
    // The gap between the two runs from 0.1 to 0.157 m. At 1 m/s a round of 0.04 s covers 0.04 m,
    // so the 20 places let the collision fall at different moments within a round.
    before_it.pos.x = 1.1f + 0.003f * float(place);
    ASSERT_TRUE(COM_Tesmor_SetState(car, &start, true) && COM_Tesmor_SetState(sleeper, &before_it, true));
    ASSERT_TRUE(COM_Tesmor_GoSleep(sleeper));
    // Mass times 8 m/s², so a round adds 8 * 0.04 = 0.32 m/s. Taking along a sleeper of 20 costs a
    // car of 1300 about 1.5 percent of its speed, far less than that; hence the car has to gain in
    // each round, even in the one where they meet.
    const c_Vector3 motor{1300 * 8, 0, 0};
    COM_Tesmor_SetExternalForce(car, &motor, &start.pos);
    for (int round = 0; round < 5; round++) {
      const float speed = State(car).lin_vel.x;
      COM_Tesmor_DoTick(0.04f);
      ASSERT_GT(State(car).lin_vel.x, speed) << before_it.pos.x - 1 << " m before him";
    }
  }
}

TEST_F(Bodies, BoardsAndBlocksSettleOnTheGround) {
  std::vector<s_NOD*> heap;
  u32 dice = 7;
  const auto any = [&](float lo, float hi) {
    // A fixed seed gives the same numbers on each run. The upper 24 bits are used, which a float
    // holds exactly, and dividing by 2^24 keeps the fraction below 1.
    dice = dice * 1664525 + 1013904223;
    return lo + (hi - lo) * float(dice >> 8) / 16777216;
  };
  for (int i = 0; i < 60; i++) {
    // The product of the half sizes is an eighth of the volume, so 2400 means 300 per cubic metre.
    // The added 0.2 matters for the smallest blocks: 0.03 on each axis would otherwise weigh just
    // 0.065.
    const c_Vector3 half{any(0.03f, 0.7f), any(0.03f, 0.7f), any(0.03f, 0.7f)};
    heap.push_back(Crate({any(-2, 2), any(-2, 2), 1 + float(i) * 0.3f}, half, 0.2f + half.x * half.y * half.z * 2400,
                         {any(0, 3), any(0, 3), 0}));
    Insert(heap.back());
  }
  EXPECT_LT(Settle(), 15) << "nothing rocks for ever";
  EXPECT_EQ(COM_Tesmor_GetNumGnaweds(), 0u);
  // No half size is below 0.03, so a middle at 0.02 or lower would mean a block sunk into the
  // ground.
  for (s_NOD* n : heap) EXPECT_GT(State(n).pos.z, 0.02f);
}

TEST_F(Bodies, SameStartSameResult) {
  std::vector<c_Vector3> first;
  for (int run = 0; run < 2; run++) {
    std::vector<s_NOD*> crates;
    for (int i = 0; i < 12; i++) {
      crates.push_back(Crate({float(i % 3) * 0.9f, float(i / 3) * 0.3f, 1 + float(i) * 0.8f}, {0.5f, 0.3f, 0.4f}, 20,
                             {float(i), 0.3f, 0}));
      Insert(crates.back());
    }
    // Three seconds of falling and colliding, in which a difference in the order of contacts would
    // grow into different positions.
    for (int i = 0; i < 100; i++) COM_Tesmor_DoTick(0.03f);
    for (size_t i = 0; i < crates.size(); i++) {
      const s_Tesmor_obj_state s = State(crates[i]);
      if (run == 0) {
        first.push_back(s.pos);
        first.push_back(s.lin_vel);
      } else {
        // Two entries per crate, position then velocity, so crate 5 has entries 10 and 11. They
        // are compared bit for bit in effect, with no tolerance.
        EXPECT_TRUE(first[i * 2] == s.pos && first[i * 2 + 1] == s.lin_vel) << i;
      }
    }
    // The second run needs a world without the first run's crates, which would lie in its way.
    COM_Tesmor_Init(nullptr, nullptr);
  }
}

TEST_F(Bodies, NonsenseHurtsNobodyElse) {
  s_NOD *victim = Crate({0, 0, 0.5f}), *other = Crate({3, 0, 0.5f});
  Insert(victim);
  Insert(other);
  Settle();
  const c_Vector3 before = State(other).pos, huge{1e30f, -1e30f, 1e30f}, nan{NAN, 0, 0}, zero;
  // Huge but finite is accepted, NaN is refused. For a position the rule is stricter: 1e20 is
  // finite too and is turned down below.
  EXPECT_TRUE(COM_Tesmor_ApplyExternalImpulse(victim, &huge, &zero));
  EXPECT_FALSE(COM_Tesmor_ApplyExternalImpulse(victim, &nan, &zero));
  s_Tesmor_obj_state s = State(victim);
  s.pos.x = NAN;
  EXPECT_FALSE(COM_Tesmor_SetState(victim, &s, 1));
  s.pos.x = 1e20f;
  EXPECT_FALSE(COM_Tesmor_SetState(victim, &s, 1));
  // The victim flies out of the world, is stopped there and told of.
  const s_bound space{-100, 100, -100, 100, -50, 100};
  COM_Tesmor_SetSimulationSpaceBound(&space);
  Settle(10);
  EXPECT_EQ(COM_Tesmor_GetNumSimulated(), 0u);
  EXPECT_TRUE(std::isfinite(State(victim).pos.Length()));
  // The neighbour was at rest 3 m away and must not have been stirred by any of this.
  EXPECT_NEAR(State(other).pos.Dist(before), 0, 1e-4f);
  // Nodes and designs without sense are refused or made small.
  s_NOD* broken = Crate({NAN, 0, 0});
  EXPECT_FALSE(Insert(broken));
  // All eight corners fall on one point, so the body has neither volume nor extent, and yet it has
  // to land on the ground.
  s_NOD* flat = Crate({6, 0, 1}, {0, 0, 0});
  EXPECT_TRUE(Insert(flat));
  Settle();
  EXPECT_GT(State(flat).pos.z, -0.1f);
}

// Every number that can arrive from a message, a file or a script, in every call that takes one.
TEST_F(Bodies, NumbersFromOutsideNeverSpread) {
  constexpr float values[] = {NAN,  INFINITY, -INFINITY, 1e30f, -1e30f, 3e38f, 1e18f, -1e12f,
                              1e8f, 1e-30f,   0,         -0.3f, 1,      2,     50,    300};
  u32 dice = 1;
  // The top 4 bits give 0 to 15, one for each of the 16 values. The fixed seed makes a failing
  // round repeatable.
  const auto any = [&] { return values[(dice = dice * 1664525 + 1013904223) >> 28]; };
  const auto vector = [&] { return c_Vector3(any(), any(), any()); };
  const s_bound space{-100, 100, -100, 100, -50, 100};
  COM_Tesmor_SetSimulationSpaceBound(&space);
  s_sphere balls[2] = {{{0, 0, 0.4f}, 0.4f}, {{0, 0, 1.2f}, 0.4f}};
  std::vector<s_NOD*> crates;
  for (int i = 0; i < 8; i++) crates.push_back(Crate({float(i % 4) * 0.9f, float(i / 4) * 0.9f, 1}));
  for (int round = 0; round < 1500; round++) {
    s_NOD* n = crates[size_t(round % 8)];
    // Eight rounds out of 24 put each crate back in once; in the 16 that follow it lives with
    // whatever it has been given.
    if (round % 24 < 8) {
      // The body is taken out before its mass and design change, and the tree is rebuilt after the
      // corner has moved, since it was made from the old corners. Mostly ordinary values are set
      // here, -0.5 being the corner's own place, so a crate recovers from earlier nonsense.
      COM_Tesmor_Del(n);
      n->phs->mass = round % 3 ? 40 : any();
      n->phs->com = {0, 0, round % 5 ? 0 : any()};
      n->phs->design->vtx[0].p.x = round % 7 ? -0.5f : any();
      COM_Tesmor_RebuildCollisionDesignTree(n->phs->design);
      n->pos->SetPos(float(round % 4), 1, 1);
      Insert(n, round % 3 ? 3 : u32(round));
    }
    const c_Vector3 a = vector(), b = vector();
    s_Tesmor_obj_state s;
    switch (round % 6) {
      case 0:
        COM_Tesmor_ApplyExternalImpulse(n, &a, &b);
        break;
      case 1:
        COM_Tesmor_SetExternalForce(n, &a, &b);
        break;
      case 2:
        // A crate whose last Insert was refused has no state to change.
        if (!COM_Tesmor_GetState(n, &s)) break;
        s.lin_vel = a;
        s.ang_vel = b;
        s.rot[round % 4] = any();
        COM_Tesmor_SetState(n, &s, 1);
        break;
      case 3:
        if (!COM_Tesmor_GetState(n, &s)) break;
        s.pos = a;
        s.lin_mom = b;
        s.ang_mom = vector();
        COM_Tesmor_SetState(n, &s, 1);
        break;
      case 4: {
        u8 saved[4096];
        const u32 size = COM_Tesmor_SaveObjectState(n, saved, sizeof saved);
        if (!size) break;
        const float value = any();
        // One 4-byte value behind the first 8 bytes is replaced. In a record of 108 bytes there
        // are 25 such places, and round 34 hits place 34 % 25 = 9, at byte 44. memcpy is used
        // because the byte buffer needn't be aligned for a float.
        memcpy(saved + 8 + 4 * (u32(round) % ((size - 8) / 4)), &value, 4);
        COM_Tesmor_LoadObjectState(n, saved, nullptr);
        break;
      }
      default: {
        const s_sphere ball{a, any()};
        s_COL_obj walker{2, balls, round % 2 ? a : c_Vector3(0, 0, 1), b, 0};
        const c_cface* faces[4];
        s_COM_COL_info_col hits[4];
        s_NOD* found[4];
        float t;
        COL_OBJ_DoTick(&walker, any(), nullptr, nullptr, 0);
        EXPECT_TRUE(round % 2 || std::isfinite(walker.pos.Length()));
        COL_MoveSphere(&ball, &b, &t, nullptr);
        COL_GetLineCollision(&a, &b, nullptr, &t, faces);
        COL_GetMissileCollisions(&a, &b, hits, 4, &t, 1);
        COL_OCT_GetFaces_Low(&ball, faces, 4);
        COM_COL_GetSphereCollisionsMinZNormal(&ball, any(), faces);
        WAT_OCT_GetFacesLine(&a, &b, faces, 4);
        COM_Tesmor_EnumerateObjectsInSphere(&ball, found, 4);
        COM_Tesmor_Fire(&a, &b, nullptr, nullptr, 3);
      }
    }
    // Every 50th round the length of the tick itself is one of the odd values.
    COM_Tesmor_DoTick(round % 50 ? 0.04f : any());
    // All crates are looked at after each tick, not just the one that was changed, so a bad number
    // that passes to a neighbour by contact shows up in the same round. One NaN or infinity among
    // the summands makes the whole sum not finite.
    for (s_NOD* o : crates)
      if (COM_Tesmor_GetState(o, &s)) {
        ASSERT_TRUE(std::isfinite(s.pos.Length() + s.lin_vel.Length() + s.ang_vel.Length() + s.rot[0])) << round;
      }
  }
  // The ground is cleared so that the last crate lands on it and not on another one.
  for (s_NOD* o : crates) COM_Tesmor_Del(o);
  s_NOD* sound = Crate({0, 0, 2});
  Insert(sound);
  EXPECT_LT(Settle(), 3);
  EXPECT_NEAR(State(sound).pos.z, 0.5f, 0.02f) << "the world goes on as before";
}

TEST_F(Bodies, FastBodyStaysAboveTheGround) {
  s_NOD* stone = Crate({0, 0, 40}, {0.05f, 0.05f, 0.05f}, 1);
  Insert(stone);
  s_Tesmor_obj_state s = State(stone);
  // In a tick of 0.02 s the stone falls 190 * 0.02 = 3.8 m and is itself 0.1 thick. Comparing
  // positions at the ends of ticks alone would miss the ground.
  s.lin_vel = {20, 0, -190};
  COM_Tesmor_SetState(stone, &s, 1);
  Settle();
  EXPECT_NEAR(State(stone).pos.z, 0.05f, 0.02f);
}

TEST_F(Bodies, WhatIsThrownStopsSoonerTheMoreFrictionItsMaterialHas) {
  Put(Data("ini/colmat.ini"), "[GN]\nfriction = 2\n");
  // The fixture has already read the materials, so they are read again now that the file is there,
  // and before the crate below asks for one by name.
  COM_ColMat_InitFromIni();
  // The crates are 5 m apart across the throw and don't disturb each other. They differ in
  // material alone; the first keeps the one that a new phs starts with.
  s_NOD* const thrown[] = {Crate({0, 0, 0.1f}, {0.03f, 0.03f, 0.05f}, 0.5f),
                           Crate({0, 5, 0.1f}, {0.03f, 0.03f, 0.05f}, 0.5f)};
  thrown[1]->phs->mat = COM_COLMAT_GetFromName('G' | 'N' << 8, true);
  for (s_NOD* const nod : thrown) {
    Insert(nod);
    s_Tesmor_obj_state s = State(nod);
    s.lin_vel = {12, 0, 0};
    COM_Tesmor_SetState(nod, &s, 1);
  }
  Settle();
  EXPECT_LT(State(thrown[1]).pos.x, 0.7f * State(thrown[0]).pos.x);
}

// A grenade at one's feet has to be heard, other small things don't clatter.
TEST_F(Bodies, KnocksAreAsLoudAsTheirMaterialSays) {
  Put(Data("ini/colmat.ini"), "[ME]\nland = 1\n[GN]\nland = 2\nknock = 20\n");
  // The numbers after land in the materials are the sounds listed here, and they are also the keys
  // of the map below.
  Put(Data("snd2/sounds.txt"), "1 - len=100\n2 - len=100\n");
  COM_ColMat_InitFromIni();
  PLT_SND_Release();
  // The player asks this function about each source. The source carries the knock's handle in src,
  // and the physics answers with the volume for it.
  COM_SndExt_CreatePlayers([](u32 query, void* source, uintptr_t, s_SNDS_CBOut* out) {
    const auto* const knock = reinterpret_cast<void*>(static_cast<s_SndCtrl*>(source)->src);
    if (query & SNDS_ASK_VOLUME) COM_Tesmor_Sounds_EventGetVolume(knock, &out->volume);
    if (query & SNDS_ASK_STOP) COM_SndCtrl_Release(source);
    return true;
  });
  // Initialised again, now with a player, before the crates go in; the fixture had passed none.
  COM_Tesmor_Init(COM_SndExt_GetPlayer(SND_WORLD), nullptr);
  s_NOD* const dropped[] = {Crate({0, 0, 2}, {0.03f, 0.03f, 0.05f}, 0.5f),
                            Crate({1, 0, 2}, {0.03f, 0.03f, 0.05f}, 0.5f)};
  dropped[0]->phs->mat = COM_COLMAT_GetFromName('M' | 'E' << 8, true);
  dropped[1]->phs->mat = COM_COLMAT_GetFromName('G' | 'N' << 8, true);
  for (s_NOD* const nod : dropped) Insert(nod);
  std::map<u32, float> loudest;
  for (int frame = 0; frame < 50; frame++) {
    COM_Tesmor_DoTick(0.02f);
    COM_SndExt_RenderFramePlayers(0.02f);
    // The gain changes from frame to frame and a sound may be over by the last one, so the loudest
    // moment of each is kept. A sound seen for the first time starts from 0.
    for (const s_PLT_Sound& sound : PLT_SND_Playing())
      loudest[sound.sound] = std::max(loudest[sound.sound], sound.gain);
  }
  PLT_SND_Release();
  EXPECT_GT(loudest[1], 0);
  // Both are dropped alike and weigh the same, so the difference comes from the knock value that
  // one of the materials has. The first must still be audible, just faintly.
  EXPECT_LT(loudest[1], 0.06f);
  EXPECT_GT(loudest[2], 0.1f);
}

TEST_F(Bodies, StateTakesWhatTheCallerChanged) {
  s_NOD* crate = Crate({0, 0, 20});
  // Mode 0 leaves out gravity, so a velocity stays as it was set.
  Insert(crate, 0);
  s_Tesmor_obj_state s = State(crate);
  s.lin_vel = {1, 2, 3};
  ASSERT_TRUE(COM_Tesmor_SetState(crate, &s, 1));
  EXPECT_EQ(State(crate).lin_vel, c_Vector3(1, 2, 3)) << "velocities hold when the momenta were left alone";
  s = State(crate);
  // Velocity and momentum agree in a state just read, so the one that differs afterwards is what
  // the caller meant. Here the momentum wins: 80 / 40 = 2 m/s along x, and the old 2 and 3 on the
  // other axes are gone.
  s.lin_mom = {80, 0, 0};
  COM_Tesmor_SetState(crate, &s, 1);
  EXPECT_EQ(State(crate).lin_vel, c_Vector3(2, 0, 0));
  s = State(crate);
  s.lin_mom = s.ang_mom = {};
  COM_Tesmor_SetState(crate, &s, 1);
  EXPECT_EQ(State(crate).lin_vel, c_Vector3());

  // A held body stays, and flies off with what it got when it is let go.
  s.flags = TM_HELD;
  COM_Tesmor_SetState(crate, &s, 1);
  const c_Vector3 push{40, 0, 0}, at = s.pos;
  COM_Tesmor_ApplyExternalImpulse(crate, &push, &at);
  COM_Tesmor_DoTick(0.4f);
  EXPECT_EQ(State(crate).pos, at);
  // Read again after the impulse, so that the flags are the one thing this write changes. The push
  // of 40 on a mass of 40 makes 1 m/s, which is 0.4 m in the 0.4 s that follow.
  s = State(crate);
  s.flags = 0;
  COM_Tesmor_SetState(crate, &s, 1);
  COM_Tesmor_DoTick(0.4f);
  EXPECT_NEAR(State(crate).pos.x, 0.4f, 0.02f);
}

TEST_F(Bodies, SavedStateComesBackQuietly) {
  s_NOD* crate = Crate({0, 0, 0.5f});
  Insert(crate, TM_GRAVITY, 2, Record, TE_REST);
  Settle();
  u8 saved[4096];
  // A buffer that is too small gives 0 and no part of a record.
  EXPECT_EQ(COM_Tesmor_SaveObjectState(crate, saved, 20), 0u);
  const u32 length = COM_Tesmor_SaveObjectState(crate, saved, sizeof saved);
  ASSERT_GT(length, 0u);
  const c_Vector3 rest = State(crate).pos, push{200, 0, 200};
  COM_Tesmor_ApplyExternalImpulse(crate, &push, &rest);
  COM_Tesmor_DoTick(0.2f);
  // Emptied after the push, so that what is left in the list could come from loading alone. The
  // body goes back to sleep without a message about it.
  events.clear();
  u32 used = 0;
  EXPECT_TRUE(COM_Tesmor_LoadObjectState(crate, saved, &used));
  EXPECT_EQ(used, length);
  EXPECT_EQ(State(crate).pos, rest);
  EXPECT_TRUE(COM_Tesmor_IsSleeping(crate));
  EXPECT_TRUE(events.empty());
  EXPECT_FALSE(COM_Tesmor_LoadObjectState(nullptr, saved, &used));
  EXPECT_EQ(used, length) << "a record without a node can be passed over";
}

TEST_F(Bodies, ShotsComeInOrderAndStopWhereTheFilterSays) {
  std::vector<s_NOD*> row;
  // The crates stand at x = 12, 9, 6 and 3, so the last one made is hit first. That the order of
  // insertion is the reverse shows that hits are sorted by distance.
  for (int i = 0; i < 4; i++) row.push_back(Crate({float(4 - i) * 3, 0, 0.5f}, {0.5f, 0.5f, 0.5f}, 0));
  Insert(row[0], 1, 2);
  Insert(row[1], 1, 2);
  // The crate in group 16 stands in the line of fire as well, but appears in none of the expected
  // lists.
  Insert(row[2], 1, 16);
  Insert(row[3], 1, 2);
  row[1]->phs->flags |= PHS_SYNC;
  const c_Vector3 start{0, 0, 0.4f}, seg{20, 0, 0};
  struct {
    const s_NOD* ignore;
    u32 mode;
    std::vector<s_NOD*> hit;
  } cases[] = {{nullptr, FIRE_OTHERS | FIRE_SYNC, {row[3], row[1], row[0]}},
               {nullptr, FIRE_SYNC, {row[1]}},
               {row[3], FIRE_OTHERS | FIRE_SHAPE, {row[0]}}};
  for (auto& c : cases) {
    ASSERT_EQ(COM_Tesmor_Fire(&start, &seg, c.ignore, nullptr, c.mode), c.hit.size());
    for (u32 i = 0; i < c.hit.size(); i++) {
      s_NOD* nod;
      float t;
      c_Vector3 n;
      const s_COM_ColMat_MissileGroup* groups;
      // Shots are read by index from the latest Fire, so this has to happen before the next case
      // fires.
      ASSERT_TRUE(COM_Tesmor_GetShot(i, &n, &t, &groups, &nod));
      EXPECT_EQ(nod, c.hit[i]);
      c_Vector3 at;
      nod->pos->GetWorldPos(&at);
      // t is a fraction of the segment, which is 20 long: the nearest crate has its front at 2.5,
      // so t is 0.125. The normal points back at the shooter.
      EXPECT_NEAR(t * 20, at.x - 0.5f, 1e-3f);
      EXPECT_NEAR(n.x, -1, 1e-3f);
      EXPECT_TRUE(groups);
    }
  }
  // True ends the shot, but the hit it was given for still counts. The crate at t = 0.125 passes,
  // the next lies beyond 0.2 and is the second and last.
  const t_TesmorFilter too_thick = [](s_NOD*, float t, const s_COM_ColMat_MissileGroup*) { return t > 0.2f; };
  EXPECT_EQ(COM_Tesmor_Fire(&start, &seg, nullptr, too_thick, 3), 2u);
}

TEST_F(Bodies, CallbacksMayDeleteWhatTheyAreToldOf) {
  s_NOD *a = Crate({0, 0, 1.2f}), *b = Crate({0.1f, 0, 2.6f});
  const t_TesmorCb remove = [](u32 kind, void* data) {
    // The body goes while the tick that found the contact is still running, so the simulation
    // can't go on using it after the callback returns.
    if (kind == TESMOR_CONTACT) COM_Tesmor_Del(static_cast<s_Tesmor_contact*>(data)->nod);
    return 0;
  };
  Insert(a, 3, 2, remove, TE_CONTACT);
  Insert(b, 3, 2, remove, TE_CONTACT);
  Settle();
  EXPECT_FALSE(a->phs->body);
  EXPECT_FALSE(b->phs->body);
}

TEST_F(Bodies, ConstraintsHold) {
  for (u32 type : {CONSTRAINT_BALL, CONSTRAINT_HINGE, CONSTRAINT_FIXED}) {
    s_NOD *lamp = Crate({1, 0, 5}, {0.2f, 0.2f, 0.2f}, 5), *second = Crate({2, 0, 5}, {0.2f, 0.2f, 0.2f}, 5);
    Insert(lamp);
    Insert(second);
    std::vector<s_NOD*> joints;
    for (float x : {0.0f, 1.5f}) {
      // The joints lie at x = 0, between the world and the lamp, and at x = 1.5, halfway between
      // the two bodies. Turning the node by PI / 2 lays the hinge's z axis along y, so the bodies
      // swing in the x-z plane and y has to stay near 0.
      s_NOD* j = Node({x, 0, 5}, {PI / 2, 0, 0});
      j->kind = NK_CONSTRAINT;
      j->data = new s_BES_Constraint{type, lamp, x > 0 ? second : nullptr, {}, {0, 0, 1}, 0, 0, 0.5f};
      ASSERT_TRUE(COM_Tesmor_AddConstraint(j));
      joints.push_back(j);
    }
    s_NOD* group[2];
    // Goes in as the room in group and comes back as the number of bodies found.
    u32 count = 2;
    EXPECT_TRUE(COM_Tesmor_EnumAllHingeGroupObjectsByOneOfThem(second, group, &count));
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(group[0], lamp);
    for (int i = 0; i < 250; i++) {
      COM_Tesmor_DoTick(0.04f);
      // The lamp starts 1 m from the first joint and has to keep that distance in each round, not
      // just at the end.
      const c_Vector3 hang = State(lamp).pos - c_Vector3(0, 0, 5);
      ASSERT_NEAR(hang.Length(), 1, 0.05f) << type << " at round " << i;
    }
    if (type == CONSTRAINT_FIXED)
      EXPECT_NEAR(State(second).pos.z, 5, 0.1f);
    else
      EXPECT_LT(State(second).pos.z, 4);
    if (type == CONSTRAINT_HINGE) {
      EXPECT_NEAR(State(second).pos.y, 0, 0.02f);
    }
    // Removing a body takes its joints along, which also clears the place for the next type.
    COM_Tesmor_Del(lamp);
    COM_Tesmor_Del(second);
    EXPECT_FALSE(COM_Tesmor_IsConstraintInserted(joints[0]));
  }
}

TEST_F(Bodies, SleepingChainSwingsAsOneAndFallsWhenCut) {
  s_NOD *upper = Crate({0, 0, 5}, {0.2f, 0.2f, 0.2f}, 5), *lower = Crate({0, 0, 4}, {0.2f, 0.2f, 0.2f}, 5);
  Insert(upper);
  Insert(lower);
  // The hook hangs the upper body from the world 1 m above it, and the link sits midway between
  // the two.
  s_NOD *hook = Node({0, 0, 6}), *link = Node({0, 0, 4.5f});
  for (s_NOD* joint : {hook, link}) {
    joint->kind = NK_CONSTRAINT;
    joint->data = new s_BES_Constraint{CONSTRAINT_BALL, upper, joint == link ? lower : nullptr, {}, {0, 0, 1}, 0, 0, 0};
    ASSERT_TRUE(COM_Tesmor_AddConstraint(joint));
  }
  ASSERT_LT(Settle(), 5);
  const c_Vector3 push{20, 0, 0}, at{0, 0, 4};
  // Only the lower body is pushed, at its middle, with 20 / 5 = 4 m/s. The upper one was asleep
  // and can move just by being woken and pulled through the link.
  COM_Tesmor_ApplyExternalImpulse(lower, &push, &at);
  COM_Tesmor_DoTick(0.4f);
  EXPECT_GT(State(upper).pos.x, 0.1f);

  // Both sleep again, so cutting the hook has to wake them.
  COM_Tesmor_GoSleep(upper);
  COM_Tesmor_GoSleep(lower);
  ASSERT_TRUE(COM_Tesmor_DelConstraint(hook));
  Settle();
  // Even if the chain comes down upright, the upper body ends at about 0.2 + 1 = 1.2.
  EXPECT_LT(State(upper).pos.z, 1.5f);
}

TEST_F(Bodies, ALiftTakesAlongWhatAClientHoldsStillOnIt) {
  s_NOD* const lift = Crate({0, 0, 0.1f}, {1, 1, 0.1f}, 0);
  s_NOD* const load = Crate({0, 0, 0.4f}, {0.2f, 0.2f, 0.2f}, 10);
  Insert(lift);
  Insert(load);
  Settle();
  // From here on the load doesn't move by itself; its height can change only through the lift.
  COM_Tesmor_MakeItStatic(load);
  s_Tesmor_obj_state s = State(lift);
  for (u32 i = 0; i < 10; i++) {
    s.pos.z += 0.05f;
    COM_Tesmor_SetState(lift, &s, true);
    COM_Tesmor_DoTick(0.02f);
    c_Vector3 shown;
    load->pos->GetWorldPos(&shown);
    // The half heights add up to 0.1 + 0.2 = 0.3. What counts is the node's position, which is
    // what gets drawn.
    EXPECT_NEAR(shown.z - s.pos.z, 0.3f, 0.01f);
  }
}

TEST_F(Bodies, CollisionSphereCarriesACrateFarFromAnyFace) {
  // A node with a radius and no faces. The level from the fixture doesn't know it yet, hence the
  // second build. The sphere's top is at 10 + 3 = 13, and the crate's half height makes 13.5.
  Node({0, 0, 10})->radius = 3;
  BuildLevel();
  s_NOD* crate = Crate({0, 0, 13.6f});
  Insert(crate);
  Settle(2);
  EXPECT_NEAR(State(crate).pos.z, 13.5f, 0.05f);
}

TEST_F(Bodies, ModelsBecomeBodiesThatGoWithTheirNodes) {
  // Three shapes make one body: a seat whose underside is at 0.9 and two legs that reach down to
  // the node's origin. This is why the node itself ends at height 0.
  t_Node model = Model(R"(bes 1
node object "bench" at 0 0 2 rot 0 0 90
  box 3 1 0.1  0 0 0.95
  phs mass 40 low 0.2 group 2
  shape box 3 1 0.1  0 0 0.95
  shape box 0.2 1 0.9  -1.4 0 0.45
  shape box 0.2 1 0.9  1.4 0 0.45
end
)");
  ASSERT_TRUE(model);
  s_NOD* bench = BES_GetNod(model.get(), "bench");
  ASSERT_TRUE(Insert(bench));
  Settle();
  c_Vector3 at;
  bench->pos->GetWorldPos(&at);
  EXPECT_NEAR(at.Length(), 0, 0.02f) << "stands on its legs";
  EXPECT_NEAR(State(bench).pos.z, 0.3f, 0.02f) << "the middle of its mass";
  // Turned by 90 degrees the bench lies along y; below the seat there is room.
  const s_sphere below{{0, 0, 0.45f}, 0.4f}, leg{{0, 1.4f, 0.45f}, 0.4f};
  COM_Tesmor_MakeItStatic(bench);
  EXPECT_FALSE(COM_COL_SphereCollide(&below));
  EXPECT_TRUE(COM_COL_SphereCollide(&leg));
  // The nodes go with the model, and bench must not be used any more. The body has to vanish too,
  // so the same ball now meets nothing.
  model.reset();
  EXPECT_FALSE(COM_COL_SphereCollide(&leg));
  EXPECT_EQ(COM_Tesmor_GetNumSimulated(), 0u);
}
