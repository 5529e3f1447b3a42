// The bunker: rooms that hide and sound, and objects that swing, fall and burst.
#include "engine/input/input.h"
#include "engine/render/sectors.h"
#include "engine/scene/scene_events.h"
#include "engine/sound/heard.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sound_tables.h"
#include "engine/sound/sounds.h"
#include "game/ai/agent.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/core/module.h"
#include "game/frame/frame.h"
#include "game/frame/save_and_load.h"
#include "game/level/save_format.h"
#include "game/players/who_plays.h"
#include "game/scene/camera_paths/camera_file.h"
#include "game/scene/sound/sector_sounds.h"
#include "game/script/functions/nodes.h"
#include "game/script/functions/physics.h"
#include "game/script/functions/players.h"
#include "game/script/functions/sounds.h"
#include "tests/game/scene/yard.h"

// Each test starts the bunker level, moves the player, the door or loose bodies, lets time pass
// and then asks the engine what is drawn, what is heard and where things lie. The helpers read
// sounds from the list of those playing and places from world matrices, so the tests see what the
// player would get and not what a script has asked for. Many tests save and load in between and
// expect the same answers afterwards.
class Bunker : public c_Yard {
 protected:
  static constexpr const char *BUNKER = "levels\\bunker\\bunker.sco", *SAVE = "Saves\\save0.k3g";
  static constexpr float SOUND_IS_BACK = 1;  // seconds after the first picture
  // Those without a value count on from the one before: VENTILATION is 8005 and BELL 8009. A new
  // name in between would shift the rest.
  enum : u32 { STONE = 5016, WIND = 8004, VENTILATION, DRIP, GENERATOR, CREAK, BELL, AIRCRAFT = 8011 };

  // The enemy is left almost blind, so that he does not take part in tests about other things and
  // can notice the player only by ear.
  void SetUp() override {
    ASSERT_TRUE(StartLevel(BUNKER));
    Seconds(0.5f);
    Enemy().ai->props.sightRange = 0.1f;
  }
  // An assertion that fails in here ends only this helper, and the calling test goes on. Tests go
  // on using nodes that they looked up before the load.
  void SaveAndLoad(float then = 0.1f) {
    ASSERT_TRUE(GAM_SAV_Save(SAVE, nullptr));
    ASSERT_TRUE(GAM_SAV_Load(SAVE));
    ASSERT_TRUE(Until([] { return !GAM_IsLevelLoading(); }));
    Seconds(then);
  }

  // Asked anew each time, since the character may change. It must not be used after his death,
  // when the pointer is null.
  static c_GM_player& Me() { return *GNT_players->local_character; }
  static c_GM_player& Enemy() { return *SC_P_GetByEntityName("enemy")->character; }
  static s_NOD* Part(const char* entity, const char* name) { return BES_GetNod(Entity(entity), name); }
  // Row 3 of the world matrix is the translation, so the movement of parent nodes counts as well.
  static c_Vector3 PlaceOf(s_NOD* nod) { return nod->pos->GetWorldMatrixPtr()->Row(3); }
  static bool IsDrawn(const char* room) {
    return COM_SPO_SectorInteriorIsVisible(static_cast<s_BES_Sector*>(Part("bunker", room)->data)->spo);
  }
  // Puts the player there at once and waits a little, so that sight and sound can catch up with
  // the new place.
  void Stand(const c_Vector3& place, float heading = 0) {
    SC_P_SetPos(Me().gnt_player, &place, nullptr, &heading);
    Seconds(0.3f);
  }
  // Both states last two frames, so that the game sees the press and the release apart.
  void Press(u32 key) {
    INP_HostKey(key, 1);
    Frames(2);
    INP_HostKey(key, 0);
    Frames(2);
  }
  void Command(const char* key) {
    Press(GAM_controls.ctl[CTL_COMMAND_MENU].code);
    ASSERT_TRUE(GM_hud.IsCommandMenuOpen());
    Do(std::string("key ") + key);
    Seconds(0.2f);
  }

  // Gives a copy of the first entry that is really playing, so a later change of the sound needs
  // another call.
  static std::optional<s_PLT_Sound> Playing(u32 sound) {
    for (const s_PLT_Sound& playing : PLT_SND_Playing())
      if (playing.sound == sound && playing.state == PLT_SOUND_PLAYING) return playing;
    return {};
  }
  static float Gain(u32 sound) {  // of the sound's own loudness
    return Playing(sound) ? Playing(sound)->gain / TAB_Find(sound)->volume : 0;
  }
  // Gives the share of the sound that gets through, from 0 to 1. No answer from the sectors counts
  // as nothing.
  static float Passes(const c_Vector3& from, const c_Vector3& to) {
    float share = 0;
    return GAM_SNDSEC_Occlusion(&GM_level, from, nullptr, to, nullptr, 1000, &share) ? share : 0;
  }
};

TEST_F(Bunker, EveryPlaceSoundsLikeItsRoom) {
  c_SNDEXT_SectorScene* scene = GM_level.sound_sector_scene;
  std::string map;
  // Samples lie half a unit off the whole numbers, so none falls on a wall at 0 or 6. Each right
  // answer adds a dot and each wrong one the first letter of the room found, so a failure prints a
  // plan of the level with y growing upwards.
  for (float y = 8.5f; y > -3; y -= 1, map += '\n') {
    for (float x = -8.5f; x < 9; x += 1) {
      const char* expected = y < 0 || y > 6 || std::fabs(x) > 6 ? "outside" : x < 0 ? "hall" : "store";
      const char* found = scene->GetSector(scene->FindSector({x, y, 1.5f}))->name;
      map += strcmp(found, expected) ? found[0] : '.';
    }
  }
  EXPECT_EQ(map.find_first_not_of(".\n"), std::string::npos) << map;

  EXPECT_TRUE(Gain(WIND) > 0.9f && !Playing(VENTILATION));
  Stand({-3, 4.5f, 0.05f});
  EXPECT_TRUE(Gain(VENTILATION) > 0.9f && !Playing(WIND));
  GAM_sector_sounds.BeginAnew();  // the birds' pause would be long
  EXPECT_TRUE(Until([] { return Gain(DRIP) > 0; }, 2));
  Door().SetOpenState(1);
  // At 4.5 from the doorway the hall's own sound was alone; here, at 1.5, the wind from outside
  // comes in at half its strength.
  Stand({-3, 1.5f, 0.05f});
  EXPECT_NEAR(Gain(WIND), 0.5f, 0.1f);  // half way to the open door
  SaveAndLoad(SOUND_IS_BACK);
  EXPECT_NEAR(Gain(WIND), 0.5f, 0.1f);
}

TEST_F(Bunker, DoorAndPaneKeepSoundAndSightOutUntilTheyOpen) {
  const c_Vector3 yard{-3, -4, 1.5f}, hall{-3, 3, 1.5f}, store{3, 1, 1.5f}, behind_crates{5.5f, 3, 1.1f};
  // Measures from the hall to the yard and from the store to the ground before its window, always
  // with the player at the same spot, so that only door and pane make the difference.
  const auto expect = [&](const char* when, float through_door, float through_window, bool hall_drawn) {
    SCOPED_TRACE(when);
    Stand({-3, -3, 0}, -1);  // the window is out of sight
    EXPECT_NEAR(Passes(hall, yard), through_door, 0.02f);
    EXPECT_NEAR(Passes(store, {3, -2, 1.5f}), through_window, 0.02f);
    EXPECT_EQ(IsDrawn("hall"), hall_drawn);
  };
  EXPECT_NEAR(Passes(behind_crates, hall), 0.5f, 0.01f);
  expect("at the start", 0.1f, 0.1f, false);
  EXPECT_LT(Gain(GENERATOR), 0.15f);
  SaveAndLoad(1);
  expect("loaded", 0.1f, 0.1f, false);

  Door().Impulse(4);
  Seconds(SOUND_IS_BACK);
  ASSERT_GT(Door().open, 0.9f);  // its script must not have cost it its events
  // A shut door lets a tenth through and an open one nine tenths: at 0.95 open that is 0.1 + 0.76
  // = 0.86. The same share is expected for the store, though its pane is still whole.
  expect("open", 0.1f + 0.8f * Door().open, 0.1f + 0.8f * Door().open, true);
  EXPECT_GT(Gain(GENERATOR), 0.25f);
  Door().Impulse(-4);
  // The crate flies from inside the store through the pane. After that the broken window lets the
  // sound out, although the door is shut again.
  Throw(Body("crate"), {3, 1, 1.6f}, {0, -6, 1});
  Seconds(1.5f);
  expect("shut and broken", 0.9f, 0.9f, false);
  SaveAndLoad(1);
  expect("loaded again", 0.9f, 0.9f, false);
}

TEST_F(Bunker, ADoorThatIsGoneIsInNobodysWayAndComesBackOnItsHinge) {
  const c_Vector3 shut = PlaceOf(Door().nod);
  for (const u32 state : {DOOR_LOCKED, DOOR_NO_LATCH}) {
    SCOPED_TRACE(state);
    // The locked door is removed shut and the one without a latch open, so both states are tried.
    Door().SetOpenState(state == DOOR_NO_LATCH);
    Door().SetState(state);
    SC_NOD_SetDSTR(Door().nod->parent, Door().nod->dev_name, nullptr);
    // The checks run twice, so the missing door must also be missing after loading.
    for (const bool loaded : {false, true}) {
      if (loaded) SaveAndLoad();
      Stand({-3, -3, 0});
      Door().SetState(state);  // as a script that does not know
      Frames(2);
      EXPECT_TRUE(IsDrawn("hall") && !Door().obstacle);
      EXPECT_FALSE(GNT_doors.FindDoorOnSegment({-3, -1, 0}, {-3, 1, 0}));
    }
    SC_NOD_Restore(Door().nod);
    Seconds(0.3f);
    EXPECT_EQ(IsDrawn("hall"), false);
    // Only the locked door stands in the way of walkers again; the one without a latch can be
    // pushed open.
    EXPECT_EQ(Door().obstacle != nullptr, state == DOOR_LOCKED);
    EXPECT_LT(PlaceOf(Door().nod).Dist(shut), 0.01f);
    Door().SetState(DOOR_FREE);
    EXPECT_TRUE(GNT_doors.FindDoorOnSegment({-3, -1, 0}, {-3, 1, 0}));
    Door().Impulse(4);
    Seconds(1);
    EXPECT_GT(Door().open, 0.9f);
  }
}

TEST_F(Bunker, ALockedLeafHidesNothingWhileTheOneBesideItStandsOpen) {
  // Both leaves share one portal. The new one gets no node, so it serves only to say how far its
  // half is open.
  c_GNT_Door& other = GNT_doors.doors.emplace_back();  // only its share of the doorway
  other.portal = Door().portal;
  other.open = 1;
  Door().SetOpenState(1);
  Stand({-3, -3, 0});
  Door().SetState(DOOR_LOCKED);
  Seconds(0.3f);
  EXPECT_TRUE(IsDrawn("hall"));
  other.open = 0;
  // The line above writes the field directly, and the portal learns of it only through this call.
  Door().UpdatePortal();
  Seconds(0.3f);
  EXPECT_FALSE(IsDrawn("hall"));
}

TEST_F(Bunker, ManInsideHearsStepsOnlyThroughTheOpenDoor) {
  // The shut door is tried first, since an enemy who had heard the player once might still
  // remember him.
  for (const bool open : {false, true}) {
    Door().SetOpenState(open);
    // He runs along the outer wall past the doorway, so the steps come close enough to be heard if
    // the door lets them through.
    Stand({-1, -1.8f, 0}, -PI / 2);
    const c_Vector3 in_the_hall{-3, 3, 0.05f};
    SC_P_SetPos(Enemy().gnt_player, &in_the_hall, nullptr, nullptr);
    Do("run -5,-1.8,0");
    EXPECT_EQ(Until([] { return Enemy().ai->situation.CountEnemies() > 0; }, 1.5f), open);
  }
}

TEST_F(Bunker, DistanceChoosesTheMastAndTheShieldCoversPeople) {
  const auto* levels = static_cast<s_BES_LodNod*>(Part("mast", "levels")->data);
  EXPECT_EQ(levels->current, Part("mast", "near"));
  Stand({10, -20, 0}, -0.6f);
  EXPECT_EQ(levels->current, Part("mast", "far"));
  Stand({10, -5, 0});
  // Both points are in front of him, but the shield stands before the first one only.
  EXPECT_FALSE(Me().walkers.IsPointSeenByWalker({10, 5, 1.7f}));
  EXPECT_TRUE(Me().walkers.IsPointSeenByWalker({20, -3, 1.7f}));
  // The hall is not on the screen, and still one sees another in it.
  const c_Vector3 in_the_hall{-3, 3, 0.05f};
  SC_P_SetPos(Enemy().gnt_player, &in_the_hall, nullptr, nullptr);
  Stand({10, -5, 0}, PI);
  ASSERT_FALSE(IsDrawn("hall"));
  EXPECT_TRUE(Enemy().walkers.IsPointSeenByWalker({-5, 1, 1.7f}));
}

TEST_F(Bunker, DrumsBurstInTurnAndComeBackWhereTheyStood) {
  s_NOD *drum = Part("drum1", "drum"), *lid = Part("drum1", "lid");
  const c_Vector3 stood = PlaceOf(drum), lid_on_top = PlaceOf(lid);
  Command("2");
  Seconds(0.3f);
  // The stage of a burst drum is its lid, while a whole drum is its own stage.
  EXPECT_EQ(drum->dstr, lid);
  EXPECT_EQ(Part("drum2", "drum")->dstr, Part("drum2", "lid"));
  EXPECT_NE(Fragments(), "whole");
  ASSERT_TRUE(Until([lid] { return COM_Tesmor_IsSleeping(lid); }));
  const c_Vector3 lies = PlaceOf(lid);
  EXPECT_GT(lies.Dist(lid_on_top), 0.7f);
  EXPECT_NEAR(PlaceOf(drum).Dist(lies), 0.4f, 0.01f);  // scripts ask the object where it is, not its stage
  SaveAndLoad();
  EXPECT_LT(PlaceOf(lid).Dist(lies), 0.01f);
  // Hands the object's script ten seconds at once instead of waiting for them; after that the drum
  // stands whole again.
  GM_level.ObjScr_Tick(Entity("drum1"), 10);
  Seconds(0.2f);
  ASSERT_EQ(drum->dstr, drum);
  EXPECT_LT(PlaceOf(drum).Dist(stood), 0.02f);
  EXPECT_LT(PlaceOf(lid).Dist(lid_on_top), 0.02f);

  // A slow fall must leave the drum whole, and only the hard one below bursts it.
  Throw(drum, {20, -20, 1}, {0, 0, -3});
  Seconds(0.4f);
  EXPECT_EQ(drum->dstr, drum);
  Throw(drum, {20, -20, 2}, {0, 0, -15});
  Seconds(0.4f);
  EXPECT_EQ(drum->dstr, lid);
}

TEST_F(Bunker, LidKnocksShardsOutOfTheFrameAndIsLostBeyondTheLevel) {
  s_NOD* lid = Part("drum1", "lid");
  s_GAM_DSTR_Event crack;
  // The pane is cracked by an event of its own first, so that shards are left in the frame for the
  // lid to hit.
  crack.fragment = Body("window");
  crack.state = State(crack.fragment);
  GM_level.destructibles->AddEvent(crack);
  SC_NOD_SetDSTR(Entity("drum1"), "drum", "lid");
  Throw(lid, {2.85f, -1, 1.4f}, {0, 12, 0});
  Seconds(0.5f);
  EXPECT_EQ(Fragments(), "HHHHHlHH");
  // Starts deep below the ground and falls further. A body that is lost there has to be put to
  // sleep, or it would fall for ever.
  Throw(lid, {40, 0, -290}, {0, 0, -30});
  EXPECT_TRUE(Until([lid] { return COM_Tesmor_IsSleeping(lid); }, 1));
}

TEST_F(Bunker, BlockHangsUntilTheLeverIsPulledAndCrushesWhoIsBelow) {
  s_NOD *block = Part("hoist", "block"), *rope = Part("hoist", "rope");
  // The first use of the lever lets the block down, the next one hoists it up again.
  const auto pull = [this] {
    Stand({-8.5f, -7.2f, 0});
    Do("face -8.5,-6.2,1.3");
    Seconds(0.6f);
    Press(GAM_controls.ctl[CTL_USE].code);
  };
  pull();
  ASSERT_TRUE(Until([] { return Gain(STONE) > 0.5f; }, 2));
  Seconds(0.5f);
  SaveAndLoad();
  EXPECT_NEAR(PlaceOf(block).z, 0.3f, 0.02f);
  // Asks whether the crate leaves the block's own place free. It does until it is thrown to where
  // the block hangs, so it is moved far away before the lever is pulled again.
  EXPECT_TRUE(SC_Tesmor_CanBeRestored(Entity("crate"), block));
  Throw(Body("crate"), {-10, -6, 4});
  EXPECT_FALSE(SC_Tesmor_CanBeRestored(Entity("crate"), block));
  Throw(Body("crate"), {-20, -6, 1});
  pull();
  Seconds(0.3f);
  ASSERT_NEAR(PlaceOf(block).z, 4, 0.02f);

  Stand({-10, -6, 0});
  // Without this joint nothing holds the block, and the player below must be dead within a second.
  SC_Tesmor_IkJoint_Remove(rope);
  EXPECT_TRUE(Until([] { return !GNT_players->local_character; }, 1));
}

TEST_F(Bunker, BoardCreaksOnItsHingeAndFrictionStopsWhatSwings) {
  s_NOD* board = Part("sign", "board");
  // The hinge is 0.35 above the middle of the board. That distance must not change while it
  // swings, or the joint has given way.
  const c_Vector3 middle = PlaceOf(board), hinge = middle + c_Vector3(0, 0, 0.35f), push{0, 4, 0};
  SC_Tesmor_Impuls(board, &push, &middle);
  Seconds(0.2f);
  ASSERT_TRUE(Playing(CREAK));
  EXPECT_LT(Playing(CREAK)->pos.Dist(PlaceOf(board)), 0.05f);
  EXPECT_GT(PlaceOf(board).y, middle.y + 0.1f);
  EXPECT_NEAR(PlaceOf(board).Dist(hinge), 0.35f, 0.01f);
  s_NOD* lamp = Body("lamp");
  Throw(lamp, PlaceOf(lamp), {0.5f, 0, 0});
  EXPECT_TRUE(Until([&] { return COM_Tesmor_IsSleeping(board) && COM_Tesmor_IsSleeping(lamp); }, 6));
}

TEST_F(Bunker, CommandCallsAnAircraftThatIsStillHeardAfterLoading) {
  Command("1");
  EXPECT_GT(Gain(BELL), 0.9f);
  SaveAndLoad(SOUND_IS_BACK);
  ASSERT_TRUE(Playing(AIRCRAFT));
  // A pitch above 1 comes from the approach, so the loaded sound must have got its movement back
  // and not just its place.
  EXPECT_GT(Playing(AIRCRAFT)->freq, 1.02f);  // it comes nearer
  const float outside = Gain(AIRCRAFT);
  Stand({-3, 3, 0.05f});
  EXPECT_LT(Gain(AIRCRAFT), outside * 0.2f);
  Command("1");
  EXPECT_FALSE(Playing(AIRCRAFT));
}

TEST_F(Bunker, ScriptsAreHeardFromWhereTheyPutTheirSounds) {
  const c_Vector3 near = Me().pos + c_Vector3(1, 0, 1), in_the_hall{-3, 3, 1};
  // Each row names the loudness at which the bell should arrive. Behind the shut door about a
  // tenth gets through, and distance takes a little more.
  const struct {
    const char* name;
    std::function<void()> play;
    float gain;
  } cases[] = {
      {"flat", [] { SC_SND_PlaySound2D(BELL); }, 1},
      {"flat on a player of its own", [] { SC_SND_PlaySound2DSpec(BELL, 1); }, 1},
      {"ambient", [] { SC_SND_Ambient_Play(BELL); }, 1},
      {"from nowhere", [] { SC_SND_PlaySound3D(BELL, nullptr); }, 1},
      {"softly", [&] { SC_SND_PlaySound3DVolume(BELL, &near, 0.5f); }, 0.5f},
      {"behind the door", [&] { SC_SND_PlaySound3DSpec(BELL, &in_the_hall, 0); }, 0.08f},
      {"from the player", [] { SC_SND_PlaySound3Dpl(BELL, Me().gnt_player, 0); }, 1},
      {"from the man inside", [] { SC_SND_PlaySound3Dpl(BELL, Enemy().gnt_player, 0); }, 0.07f},
  };
  for (const auto& c : cases) {
    // Otherwise the bell of the row before could still be playing and be measured instead.
    SNDS_StopAllSounds();
    c.play();
    Frames(2);
    EXPECT_NEAR(Gain(BELL), c.gain, 0.02f) << c.name;
  }

  SC_SND_Ambient_Play(AIRCRAFT);
  Frames(2);
  EXPECT_GT(Gain(AIRCRAFT), 0.9f);
  SC_SND_Ambient_Stop();
  EXPECT_FALSE(Playing(AIRCRAFT));
}

TEST_F(Bunker, ALoopEndsWithWhoIsTakenOutOfPlay) {
  constexpr u32 RIVER = 8001;
  SC_SND_PlaySound3Dpl(RIVER, Enemy().gnt_player, 0);
  Seconds(0.2f);
  EXPECT_TRUE(Playing(RIVER));
  // The loop would go on without end if nothing tied it to the character.
  Enemy().gnt_player->Derespawn();
  Frames(2);
  EXPECT_FALSE(Playing(RIVER));
}

TEST_F(Bunker, MusicOfAnObjectIsHeardFromThereAndEndsWithIt) {
  s_NOD* const radio = Entity("crate");
  const u32 music = SC_Music_Play("ini/sp/failedmusic.ini", radio);
  // Finds the music by its file name in what is really mixed. If there is none, an empty record
  // comes back, whose file is null.
  const auto heard = [] {
    std::vector<s_SND_Heard> all;
    PLT_SND_Hear(&all);
    const auto found =
        std::ranges::find_if(all, [](const s_SND_Heard& h) { return h.file->find("music") != h.file->npos; });
    return found == all.end() ? s_SND_Heard{} : *found;
  };
  const auto expect_from_there = [&] {
    EXPECT_TRUE(heard().is_placed);
    EXPECT_LT(heard().pos.Dist(PlaceOf(radio)), 0.1f);
  };
  expect_from_there();
  SaveAndLoad(SOUND_IS_BACK);
  expect_from_there();
  const float before = heard().gain;
  Stand(PlaceOf(radio) + c_Vector3(0, -30, 0));
  EXPECT_LT(heard().gain, before);
  EXPECT_NEAR(heard().passed, 0.1f, 0.02f) << "the pane keeps it in";
  // The handle dates from before the load and must still stop the same music.
  SC_Music_Stop(music, 0);
  Seconds(0.1f);
  EXPECT_FALSE(heard().file);
}

TEST_F(Bunker, AScriptsRoomIsHeardEverywhereUntilItGivesTheLevelsBack) {
  constexpr u32 CAVE = 8;
  const auto room = [] {
    s_SNDS_Environment now;
    SNDS_GetEnvironment(&now);
    return now.a;
  };
  Stand({-3, 3, 0.05f});
  // Kept to compare with at the end, when the script has given up its own room.
  const u32 own = room();
  SC_SND_SetEnvironment(CAVE, CAVE, 1);
  Seconds(0.5f);
  EXPECT_EQ(room(), CAVE);
  SaveAndLoad(SOUND_IS_BACK);
  EXPECT_EQ(room(), CAVE);
  SC_SND_SetEnvironment(0, 0, 1);
  Seconds(0.5f);
  EXPECT_EQ(room(), own);
}

TEST_F(Bunker, WhatAScriptMovesTakesItsBodiesAlong) {
  s_NOD* const lamp = Body("lamp");
  // Asks the physics body and not the node, as the node alone could move and leave the body
  // behind.
  const auto place = [&] {
    s_Tesmor_obj_state state;
    EXPECT_TRUE(COM_Tesmor_GetState(lamp, &state));
    return state.pos;
  };
  const c_Vector3 before = place();
  s_SC_NOD_transform at;
  SC_NOD_GetTransform(Entity("lamp"), &at);
  at.pos.x += 3;
  SC_NOD_SetTransform(Entity("lamp"), &at);
  EXPECT_NEAR(place().x, before.x + 3, 0.01f);
}

TEST_F(Bunker, ScriptMovesAnObjectAlongARecordedPath) {
  c_CAM_Anim path;
  // Two keys make a straight line from the start to y = -10, so half of its length has to give
  // about -5.
  s_CAM_PosKey key{0, {}, {0, 1, 0}, {0, 0, 1}, 1};
  path.Init("path", key, CAM_MODE_KEYS);
  path.AddPosKey(path.Relative(key), nullptr);
  key.frame = path.end_frame;
  key.pos = {0, -10, 0};
  path.AddPosKey(path.Relative(key), nullptr);
  Write("levels\\bunker\\path.anm", CAM_ANM_Write(path));
  s_NOD* mast = Entity("mast");
  c_Vector3 expected;
  ASSERT_TRUE(SC_NOD_GetPosFromANM("levels/bunker/path.anm", path.GetLength() / 2, &expected));
  EXPECT_NEAR(expected.y, -5, 0.2f);
  SC_NOD_SetFromANM("levels/bunker/path.anm", path.GetLength() / 2, mast);
  Frames(2);
  EXPECT_LT(PlaceOf(Part("mast", "near")).Dist(expected), 0.01f);

  // A sound runs along it, too. The door keeps it out.
  Write("levels\\bunker\\data\\bunker\\path.anm", CAM_ANM_Write(path));
  s_BES_Event* const sound = COM_EVLIST_Find("generator");
  // The sound is switched off while its path changes, and the tree is built anew so that it is
  // found along the whole way.
  COM_EVENT_Enable(sound, false);
  sound->path = "path.anm";
  COM_EVENTS_Tree_Build();
  Stand({-3, 3, 0.05f});
  EXPECT_NEAR(Gain(GENERATOR), 0.1f, 0.03f);
}

TEST_F(Bunker, WhoFallsBehindACrateInACornerJumpsOutAgain) {
  constexpr float TOP = 0.82f;  // of the crate
  Throw(Body("crate"), {5.05f, 4.85f, 0.42f});
  // He is placed above the gap between crate and corner, level with the top. Ending up lower than
  // that shows that he has slipped in behind it.
  Stand({5.5f, 5.5f, TOP}, -135 * DEGREE);
  Seconds(1);
  ASSERT_LT(Me().pos.z, TOP - 0.1f);
  Do("key W 2");
  Do("key Space");
  Seconds(2);
  EXPECT_LT(Me().pos.x, 5);
}

TEST_F(Bunker, KeypadGivesAWeaponWhileScrollLockIsHeld) {
  constexpr u32 PAD_1 = 79, PAD_5 = 76, PAD_9 = 73;
  // The digits are collected while the lock key is down and count as one number on its release: 5
  // and 9 give weapon 59, while 1, 9 and 9 give 199, which does not exist.
  const auto type = [this](std::initializer_list<u32> keys) {
    INP_HostKey(KEY_SCROLL_LOCK, 1);
    Frames(1);
    for (const u32 key : keys) Press(key);
    INP_HostKey(KEY_SCROLL_LOCK, 0);
    Frames(3);
  };
  type({PAD_5, PAD_9});
  EXPECT_TRUE(Screen().HasText("[nr: 59] added"));
  type({PAD_1, PAD_9, PAD_9});
  EXPECT_TRUE(Screen().HasText("invalid weapon type: 199"));
}
