/*
 * Plays the yard level and checks what its scripts are told, how its crate, door and pane behave,
 * and what line and use queries find. A test starts from a freshly started level, acts on it by
 * direct calls or key presses, lets game time pass and then reads the state back. Reading Events()
 * also empties it, so each string holds just what has come since the last reading. The pane is
 * followed through GM_level.destructibles, which takes blows as events and works on them as time
 * goes on.
 */
#include "engine/physics/doors.h"
#include "game/characters/player.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/line_collide.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/script_helpers.h"
#include "game/players/who_plays.h"
#include "game/script/functions/players.h"
#include "game/weapons/items.h"
#include "tests/game/scene/yard.h"

class Level : public c_Yard {
 protected:
  void SetUp() override { ASSERT_TRUE(StartLevel(YARD)); }
};

TEST_F(Level, TellsItsScriptsInOrderAndTicksThemAsTheyAsk) {
  Seconds(1);
  EXPECT_EQ(Events(), "watch 1, level 5, crate 1, level 10, crate 6, watch 5, level 10, level 9, ");
  // A copy is needed because the globals run on. In 4 seconds the level gains 8 ticks, one each
  // half second, the crate 16 and the watch 4. The tolerance of 1 is for a tick that falls on
  // either edge.
  const auto before = GAM_script_globals;
  Seconds(4);
  EXPECT_NEAR(GAM_script_globals[LEVEL_TICKS] - before[LEVEL_TICKS], 8, 1);
  EXPECT_NEAR(GAM_script_globals[CRATE_TICKS] - before[CRATE_TICKS], 16, 1);
  EXPECT_NEAR(GAM_script_globals[WATCH_TICKS] - before[WATCH_TICKS], 4, 1);
  GM_level.skip_enabled = 1;
  Do("key SPACE 0.1");
  Seconds(0.3f);
  Do("key SPACE 0.1");
  Seconds(0.3f);
  // This covers all since the first reading: the seconds of ticking leave no entry, and two
  // presses of the key give a single event.
  EXPECT_EQ(Events(), "level 17, ");
  GAM_ChangeEditor_Game(1, 1, 1, 0);
  EXPECT_EQ(Events(), "crate 2, watch 2, level 6, ");
}

TEST_F(Level, CrateFallsRestsAndIsBackAtItsPlaceAfterwards) {
  s_NOD* crate = Body("crate");
  c_Vector3 start, end;
  crate->pos->GetWorldPos(&start);
  Seconds(1);
  // Drops what the start has told, so that the later reading holds only the waking and the
  // resting.
  Events();
  Throw(crate, {8, 8, 3});
  ASSERT_TRUE(Until([&] { return COM_Tesmor_IsSleeping(crate); }));
  Frames(2);
  EXPECT_NEAR(State(crate).pos.z, 0.4f, 0.02f);
  EXPECT_EQ(Events(), "crate wakes, crate rests, ");
  GAM_ChangeEditor_Game(1, 1, 1, 0);
  crate->pos->GetWorldPos(&end);
  EXPECT_LT(end.Dist(start), 0.02f);
}

TEST_F(Level, DoorIsLatchedFromTheStart) {
  c_Vector3 opening;
  ASSERT_TRUE(COM_Tesmor_GetDoorsOpenningDirection(Door().nod, &opening));
  // The blow goes the way the door would open, so it is the latch that has to hold it. A blow the
  // other way would prove nothing.
  const c_Vector3 blow = opening * 100, middle = State(Door().nod).pos;
  COM_Tesmor_ApplyExternalImpulse(Door().nod, &blow, &middle);
  Seconds(0.5f);
  EXPECT_EQ(COM_Tesmor_GetDoorsOpenState(Door().nod), 0);
}

TEST_F(Level, DoorOpensLatchesAndStaysShutWhenLocked) {
  const c_Vector3 eye(4, 0.7f, 1.2f), look(2, 0, 0);
  EXPECT_EQ(Door().CanUse(eye, look), 1u);
  // Both segments run along the floor from x 4 to 6. The one at y 0.7 crosses the door, the one at
  // y 2 passes beside it.
  EXPECT_EQ(GNT_doors.FindDoorOnSegment({4, 0.7f, 0}, {6, 0.7f, 0}), &Door());
  EXPECT_EQ(GNT_doors.FindDoorOnSegment({4, 2, 0}, {6, 2, 0}), nullptr);
  AskToOpenDoor();
  ASSERT_TRUE(Until([] { return Door().open > 0.5f; }));
  Seconds(2);
  Door().SendAction(DOOR_PULL, 2);
  // The door must have latched before it is locked, as the push that follows is expected to leave
  // it below 0.01 open.
  ASSERT_TRUE(Until([] { return Door().latched; }));
  Door().SetState(DOOR_LOCKED);
  Door().SendAction(DOOR_PUSH, 2);
  Seconds(1);
  EXPECT_LT(Door().open, 0.01f);
  EXPECT_EQ(Door().CanUse(eye, look), 3u);
}

TEST_F(Level, PlayersAreNotOfferedADoorWithoutAHandle) {
  // The eye and the look are those that give 1 in the test before, so the handle alone makes the
  // difference.
  Door().handle = nullptr;
  EXPECT_EQ(Door().CanUse({4, 0.7f, 1.2f}, {2, 0, 0}), 0u);
}

TEST_F(Level, PaneBreaksWhereItIsHitAndItsFragmentsFallAndFade) {
  HitPane();
  Seconds(2);
  // There is one letter for each fragment, in the order of the list: l has come loose, H still
  // hangs and - is gone. An unbroken pane reads "whole".
  ASSERT_EQ(Fragments(), "lHHHHHHH");
  EXPECT_EQ(Body("window")->dstr, nullptr);
  const auto& fragments = GM_level.destructibles->FindBroken(Body("window"))->fragments;
  EXPECT_LT(State(fragments[0]->nod).pos.z, 0.5f);
  const c_Vector3 second(-2.15f, 5, 1.725f);
  EXPECT_LT(State(fragments[1]->nod).pos.Dist(second), 0.02f);

  s_Tesmor_obj_state flat = State(fragments[0]->nod);  // on the ground below the second one
  flat.pos = {second.x, second.y, 0.05f};
  // The squares add up to 0.5 + 0.5 + 0 + 0 = 1, which keeps the rotation at unit length.
  flat.rot[0] = flat.rot[1] = std::sqrt(0.5f);
  flat.rot[2] = flat.rot[3] = 0;
  COM_Tesmor_SetState(fragments[0]->nod, &flat, 1);
  s_GAM_DSTR_Event blow;
  blow.kind = DSTR_HIT;
  blow.pane = Body("window");
  // The loose piece now shares x and y with this point and differs only in height. The blow has to
  // take the hanging piece, which makes the second letter an l.
  blow.point = second;
  blow.knock_out_radius = 0;
  GM_level.destructibles->AddEvent(blow);
  Seconds(1);
  EXPECT_EQ(Fragments(), "llHHHHHH");
  // One large tick ages the fragments without playing all that time. The loose ones vanish and the
  // hanging ones stay.
  GM_level.destructibles->Tick(25);
  EXPECT_EQ(Fragments(), "--HHHHHH");
  GM_level.destructibles->Forget(Body("window"));
  EXPECT_FALSE(GM_level.destructibles->FindBroken(nullptr)) << "a pane that nobody has is not the one that has gone";
  GAM_ChangeEditor_Game(1, 1, 1, 0);
  EXPECT_TRUE(Body("window")->obj);
}

TEST_F(Level, ThePieceOfAPaneFallsThatIsHit) {
  HitPane();
  Seconds(1);
  s_GAM_DSTR_Event blow;
  blow.kind = DSTR_HIT;
  blow.pane = Body("window");
  // Fragment 6 is the seventh letter of the string. The l at the front comes from HitPane().
  blow.point = State(GM_level.destructibles->FindBroken(blow.pane)->fragments[6]->nod).pos;
  blow.point.y -= 0.005f;  // nearer to its front, as what comes from there
  blow.knock_out_radius = 0;
  GM_level.destructibles->AddEvent(blow);
  Seconds(1);
  EXPECT_EQ(Fragments(), "lHHHHHlH");
}

TEST_F(Level, PaneBreaksUnderACrateButNothingElseBreaksLikeGlass) {
  GM_level.pane_tree->BreakAlongSweep({{2, 5, 0.4f}, 0.5f}, 1, 1, {0, 0.1f, 0}, 1);
  Frames(2);
  // An object whose dstr is itself stands there whole, so the sweep along the crate has not broken
  // it.
  ASSERT_EQ(Body("crate")->dstr, Body("crate"));
  // The pane stands at y 5, so from y 4 at a speed of 8 the crate reaches it within about an
  // eighth of a second.
  Throw(Body("crate"), {-2, 4, 1.6f}, {0, 8, 0});
  Seconds(1);
  EXPECT_NE(Fragments().find('l'), std::string::npos) << Fragments();
  EXPECT_GT(State(Body("crate")).pos.y, 6) << "it goes through";
  for (const s_GAM_DSTR_Fragment* piece : GM_level.destructibles->FindBroken(Body("window"))->fragments) {
    // The list keeps its length when pieces go, so an entry can be null.
    if (!piece || !piece->loose) continue;
    EXPECT_LT(State(piece->nod).pos.z, 0.9f) << "no loose piece hangs in the air";
  }
}

TEST_F(Level, WhoWalksThroughAPaneKnocksPiecesOutAndWhoPassesItDoesNot) {
  // Starts at y 3 and walks north for two seconds, past the pane at y 5. Reaching y 6 shows that
  // the player was not held up, so only x decides whether the pane is touched. The walk beside it
  // has to come first, while the pane is whole.
  const auto walk = [this](float x) {
    const c_Vector3 from(x, 3, 0);
    const float north = 0;
    SC_P_SetPos(GNT_players->GetLocalNetPlayer(), &from, nullptr, &north);
    Do("key W 2");
    Seconds(2);
    EXPECT_GT(GNT_players->local_character->pos.y, 6);
  };
  walk(-0.8f);
  EXPECT_EQ(Fragments(), "whole");
  walk(-2);
  EXPECT_NE(Fragments().find('l'), std::string::npos) << Fragments();
}

TEST_F(Level, AThrownThingBreaksAPaneAndFliesOn) {
  constexpr u32 PISTOL_ITEM = 2;
  // Tells whether the item got through. It starts half a unit before the pane; at speed 1.5 it
  // could cover 0.75 in this time and reach y 5.25, so staying below 5.1 means that the pane has
  // stopped it.
  const auto hit = [this](float speed) {
    const s_GM_item* const thrown =
        GM_items.Create({.type = PISTOL_ITEM, .pos = {-2, 4.5f, 1.6f}, .velocity = {0, speed, 0}}, 0);
    Seconds(0.5f);
    return State(thrown->body).pos.y > 5.1f;
  };
  EXPECT_FALSE(hit(1.5f)) << "too gently";
  EXPECT_EQ(Fragments(), "whole");
  EXPECT_TRUE(hit(14));
  EXPECT_NE(Fragments(), "whole");
}

TEST_F(Level, StageTakesThePlaceOfAnObjectAndGivesItBack) {
  s_NOD *crate = Body("crate"), *boards = BES_GetNod(crate, "crate_broken");
  s_Tesmor_obj_state state;
  // The stages are the broken boards, nothing at all and the crate itself. At most one of the two
  // nodes has a shape at a time, and the body answers only for the whole crate. The crate comes
  // last to show that it returns.
  for (s_NOD* stage : {boards, static_cast<s_NOD*>(nullptr), crate}) {
    ED_BES_NOD_ChangeDSTR(crate, stage, nullptr, 0, 0);
    Frames(2);
    EXPECT_EQ(crate->obj != nullptr, stage == crate);
    EXPECT_EQ(boards->obj != nullptr, stage == boards);
    EXPECT_EQ(COM_Tesmor_GetState(crate, &state) != 0, stage == crate);
  }
}

TEST_F(Level, LineGoesAsFarAsItsBudget) {
  const c_Vector3 start(2, 5, 2), down(0, 0, -4);  // through the crate's wood into the floor
  const u32 all = COLF_GEOMETRY | COLF_PHYSICS | COLF_PHYSICS_SYNC;
  // With the full budget the line passes the crate (3) and ends in the floor (2). A budget of 3 is
  // used up in the wood, geometry alone does not see the crate, and without budget or flags
  // nothing is hit.
  const struct {
    u32 flags;
    float budget;
    const char* hits;  // kinds, each with '>' when the missile goes on
  } cases[] = {{all, 1000, "3>2"}, {all, 3, "3"}, {COLF_GEOMETRY, 1000, "2"}, {all, 0, ""}, {0, 1000, ""}};
  for (const auto& [flags, budget, expected] : cases) {
    s_COM_COL_info_col hits[16];
    s_GAM_COL_LineCollide query;
    query.flags = flags;
    query.budget = budget;
    query.start = &start;
    query.segment = &down;
    query.results = hits;
    query.capacity = std::size(hits);
    EXPECT_EQ(GAM_COL_GetLineCollide(&query), *expected != 0);
    std::string found;
    for (u32 i = 0; i < query.count; i++) found += std::to_string(hits[i].kind) + (hits[i].passes ? ">" : "");
    EXPECT_EQ(found, expected);
  }
}

TEST_F(Level, ObjectIsUsedWithinItsRangeAndNotThroughOthers) {
  GM_level.CreateActiveObject(Body("crate"), 2, 0);
  const auto uses = [](const c_Vector3& eye, const c_Vector3& look) {
    u32 flag = 0;
    std::u16string text;
    return GM_level.FindUseObject(eye, look, nullptr, &flag, &text) != nullptr;
  };
  // The crate is at y 5 and its range is 2. From y 3.5 it is 1.5 away, from y 2 it is 3 away,
  // though the look is long enough for both. The last eye is near enough but has the floor in
  // between.
  EXPECT_TRUE(uses({2, 3.5f, 0.5f}, {0, 5, 0}));
  EXPECT_FALSE(uses({2, 2, 0.5f}, {0, 5, 0}));
  EXPECT_FALSE(uses({2, 5, -1.5f}, {0, 0, 1}));
}

TEST_F(Level, PushedObjectLetsCharactersThroughForAWhile) {
  GAM_phs_objects.AddSleeper(Body("crate"));
  Seconds(1.5f);
  // The second call starts the wait again. At 3 seconds the first wait would be over, but only 1.5
  // have passed since the second; after 2.5 the crate can be pushed again.
  GAM_phs_objects.AddSleeper(Body("crate"));
  Seconds(1.5f);
  EXPECT_FALSE(State(Body("crate")).flags & TM_PUSHABLE);
  Seconds(1);
  EXPECT_TRUE(State(Body("crate")).flags & TM_PUSHABLE);
}

TEST_F(Level, RestingPlacesAreFoundAnewWhenTheirFileDoesNotFit) {
  const std::string path = "levels\\test\\data\\yard\\tesmor.mss";
  const t_Bytes good = Read(path);
  // The word at 4 counts records of 48 bytes that follow the 8 bytes of the head, and 12 more
  // bytes stand before the states. With 2 records the first state would be at 8 + 96 + 12 = 116.
  const size_t first_state = 8 + Word(good, 4) * 48 + 12;
  for (const t_Bytes& bad : {WithWord(good, 0, 3), WithWord(good, 12, 0x42000000), WithWord(good, 28, 0x42000000),
                             WithWord(good, first_state + 4, 4000), Cut(good, first_state + 9)}) {
    Write(path, bad);
    ASSERT_TRUE(ED_SCN_Init(YARD, 1, 0));
    // Equal bytes show that the file was not only refused but written anew, with the same result
    // as before.
    EXPECT_EQ(Read(path), good);
  }
}

TEST_F(Level, FindsTheScriptOfAnAreaByItsNameAlone) {
  s_NOD* const area = Entity("watch");
  static_cast<s_BES_ScrHelper*>(area->data)->script = "watch";
  GAM_script_helpers.Init(ED_ent_list.root_nod);
  EXPECT_TRUE(GAM_script_helpers.Find("watch"));
}

TEST_F(Level, LoadsEachOfTheAreasThatShareAName) {
  s_NOD* const area = Entity("watch");
  s_NOD* const twin = BES_NOD_Duplicate(area, area->parent, false, 4711);
  // The copy is marked as an entity and hung beside the first by hand, so that the next Init()
  // meets two areas of one name.
  twin->flags |= NF_ENTITY;
  area->parent->children.push_back(twin);
  GAM_script_helpers.Init(ED_ent_list.root_nod);
  const auto tick = [] {
    GAM_script_helpers.Find("watch")->Raise(HEV_TICK);
    return GAM_script_globals[WATCH_TICKS];
  };
  tick();
  const u32 ticks = tick();
  s_ByteWriter saved;
  GAM_script_helpers.Save(s_SAV_Writer{saved});
  GAM_script_helpers.Init(ED_ent_list.root_nod, true);
  s_ByteReader in(saved.bytes);
  GAM_script_helpers.LoadSave(s_SAV_Reader{in});
  // Going on by exactly one shows that the count came back from the save and was not begun anew or
  // taken from the twin.
  EXPECT_EQ(tick(), ticks + 1);
  // The scripts are released while the twin that they were set up from still exists.
  GAM_script_helpers.Release();
  BES_ReleaseNOD(twin);
}
