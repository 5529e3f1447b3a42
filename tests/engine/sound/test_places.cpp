/*
 * Checks how sound finds its way between rooms, and how emitters, player settings and music behave
 * as time passes and after a save is loaded. Rooms builds one small scene in its constructor, and
 * the traces run on the loaded form of that same scene, so an occluder added later still counts in
 * the next trace. Saved writes its own sound table, track lengths and play list, then moves time
 * by hand through frames, music ticks and the manual clock. Its round trips reset the players
 * between saving and loading, so that an emitter's sound found afterwards was started by the load.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "base/clock.h"
#include "engine/files/block_fields.h"
#include "engine/sound/controls.h"
#include "engine/sound/emitters.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "tests/temporary_game.h"

namespace {

// A hall (x below 0) and a yard (the world, x above 0) with a door of 2 x 2 m between them, and a cellar below the hall
// that nothing joins.
class Rooms : public testing::Test {
 protected:
  Rooms() {
    clk::Manual(1);
    AddSector("hall", 0, {-10, 0, 1});
    AddSector("yard", 1, {10, 0, 1});
    AddSector("cellar", 0, {-10, 0, -5});
    AddPortal(0);
    AddPortal(1);
    scene->sectors[0].inside = 1;
    tester = SNDEXT_SC_LoadScene(scene);
  }
  // The loaded scene works on the data behind `scene`, so it has to be unloaded before that data
  // is released.
  ~Rooms() override {
    SNDEXT_SC_UnloadScene();
    COM_ISNDSEC_release(scene);
    clk::Manual(0);
  }
  void AddSector(const char* name, int world, c_Vector3 pos) {
    s_ISNDSEC_Sector sector;
    strcpy(sector.name, name);
    const u32 number = COM_ISNDSEC_insert_sector(scene, &sector, world);
    const s_ISNDSEC_Collider point = {0, number, 1, {pos}};
    COM_ISNDSEC_insert_collider(scene, &point);
  }
  // Called once for each of the two joined sectors, as a portal names a single sector. The half
  // vectors of 1 m around the centre and the two triangles of the collider describe the same
  // square, y from -1 to 1 and z from 0 to 2, so they have to be changed together.
  void AddPortal(u32 sector) {
    s_ISNDSEC_Portal portal;
    portal.sector = sector;
    portal.open_pass = 0.5f;
    portal.close_pass = 0.1f;
    portal.damp_radius = 4;
    portal.centre = {0, 0, 1};
    portal.half[0] = {0, 1, 0};
    portal.half[1] = {0, 0, 1};
    const u32 number = COM_ISNDSEC_insert_portal(scene, &portal);
    const s_ISNDSEC_Collider face = {
        1, number, 6, {{0, -1, 0}, {0, 1, 0}, {0, 1, 2}, {0, -1, 0}, {0, 1, 2}, {0, -1, 2}}};
    COM_ISNDSEC_insert_collider(scene, &face);
  }
  // The source has to be set before the trace. The result says whether the sound arrives within
  // `limit`; the attenuation of this trace stays in `tester`, where the tests read it afterwards.
  int Trace(c_Vector3 from, c_Vector3 to, float limit) {
    c_SNDEXT_SectorPtr* a = SNDEXT_CreateSectorPtrStatic(&from);
    c_SNDEXT_SectorPtr* b = SNDEXT_CreateSectorPtrStatic(&to);
    tester->SetSource(from, a);
    const int heard = tester->TraceTo(to, b, limit);
    a->Release();
    b->Release();
    return heard;
  }

  // Created by the member initializer, so it exists before the constructor's body adds the first
  // sector.
  s_ISNDSEC_scene* scene = COM_ISNDSEC_create();
  c_SNDEXT_SectorScene* tester;
};

TEST_F(Rooms, WalkersKnowTheirRoom) {
  const c_Vector3 start(-1, 0.5f, 1), outside(1, 0.5f, 1), back(0.3f, 5, 1);
  c_SNDEXT_SectorPtr* walker = SNDEXT_CreateSectorPtrWalker(&start);
  ASSERT_TRUE(walker->GetSector());
  EXPECT_STREQ(walker->GetSector()->name, "hall");
  EXPECT_TRUE(walker->IsInside());
  float weight = 0;
  ASSERT_TRUE(walker->GetLoopNeighbour(&weight));
  // The weight falls over damp_radius, measured to the nearest point of the opening: 1 - 1 / 4 =
  // 0.75. The centre of the door is 1.118 m away and would give about 0.72.
  EXPECT_NEAR(weight, 0.75f, 0.001f);  // 1 m from the open door
  walker->Move(outside);
  EXPECT_STREQ(walker->GetSector()->name, "yard");
  walker->Move(back);
  // This step crosses x = 0 at y = 5, while the door ends at y = 1. The walker therefore keeps the
  // yard although its position is now on the hall's side.
  walker->Move({-0.3f, 5, 1});  // beside the door
  EXPECT_STREQ(walker->GetSector()->name, "yard");
  walker->Move({-10, 0, -5});  // nothing leads there
  EXPECT_STREQ(walker->GetSector()->name, "cellar");
  SNDEXT_SC_UnloadScene();
  EXPECT_TRUE(!walker->GetSector() && !walker->GetEnvNeighbour(&weight) && !walker->IsInside());
  SNDEXT_SC_LoadScene(scene);
  EXPECT_FALSE(walker->GetSector()) << "of the new scene it knows nothing until it moves";
  walker->Move(outside);
  EXPECT_STREQ(walker->GetSector()->name, "yard");
  walker->Release();
}

TEST_F(Rooms, SoundGoesThroughDoors) {
  EXPECT_EQ(Trace({-9, 0, 1}, {-1, 0, 1}, 8.1f), 1);
  EXPECT_EQ(tester->GetAttenuation(), 1);
  EXPECT_EQ(Trace({-9, 0, 1}, {-1, 0, 1}, 7.9f), 0);
  // Passing the door divides the reach by its open_pass: 10 m / 0.5 = 20 m, just inside the limit
  // of 20.5.
  EXPECT_EQ(Trace({-5, 0, 1}, {5, 0, 1}, 20.5f), 1);  // 10 m at half the volume
  EXPECT_EQ(tester->GetAttenuation(), 0.5f);
  c_SNDEXT_Portal* door = tester->FindPortal({{0, 0.1f, 1}, 0.2f});
  ASSERT_TRUE(door);
  EXPECT_FALSE(tester->FindPortal({{1, 0, 1}, 0.2f}));
  door->SetDefault();  // closed on both sides
  EXPECT_EQ(Trace({-5, 0, 1}, {5, 0, 1}, 20.5f), 0);
  // With close_pass the same 10 m count as 10 / 0.1 = 100 m, so 20.5 is too short and 101 is
  // enough.
  EXPECT_EQ(Trace({5, 0, 1}, {-5, 0, 1}, 101), 1);
  EXPECT_NEAR(tester->GetAttenuation(), 0.1f, 0.001f);
  EXPECT_EQ(Trace({5, 0, 1}, {-10, 0, -5}, 1000), 0) << "no way leads to the cellar";
  const s_ISNDSEC_Occluder wall = {{-3, 0, 1}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {0.1f, 5, 5}, 0, 0.5f};
  COM_ISNDSEC_insert_sector_occluder(scene, 0, &wall);
  door->SetOpenness(1);
  // The door is open again, and the wall at x = -3 stands across the way in the hall. Both factors
  // multiply: 0.5 * 0.5 = 0.25.
  Trace({-5, 0, 1}, {5, 0, 1}, 1000);
  EXPECT_NEAR(tester->GetAttenuation(), 0.25f, 0.001f);
}

// Accepts whatever is asked, so sounds end by their length or by being stopped; the stop query is
// where the control is given back.
bool CountingCallback(u32 query, void* source, uintptr_t, s_SNDS_CBOut*) {
  if (query & SNDS_ASK_STOP) COM_SndCtrl_Release(source);
  return true;
}

class Saved : public c_TemporaryGame {
 protected:
  Saved() {
    clk::Manual(1);
    Put(Data("snd2/s.txt"), "11 - len=500 loop\n12 - len=500\n");
    Put(Data("snd2/music/a.len"), "4000");
    Put(Data("snd2/music/b.len"), "9000");
    Put(Data("ini/list.ini"), "[one]\nfile = a.ogg\nvolume = 0.5\nuser = 1, 2\n[two]\nfile = b.ogg\nuser = 3\n");
    PLT_SND_Release();
    COM_SndExt_CreatePlayers(CountingCallback);
  }
  ~Saved() override {
    COM_ScrEmitor_ReleaseCheck();
    COM_MusicMng_Release();
    PLT_SND_Release();
    clk::Manual(0);
  }
  // `cut` bytes are withheld from the end of the save. The reader has to come to the end of its
  // bytes in either case, and to report a failure exactly when something was withheld.
  void SaveAndLoad(void (*save)(const s_SAV_Writer&), void (*load)(const s_SAV_Reader&), u32 cut = 0) {
    s_ByteWriter saved;
    save(s_SAV_Writer{saved});
    COM_SndExt_ResetPlayers();
    COM_SndExt_PlayPlayers();
    s_ByteReader in(saved.bytes.data(), saved.bytes.size() - cut);
    load(s_SAV_Reader{in});
    EXPECT_EQ(in.Left(), 0u);
    EXPECT_EQ(in.failed, cut != 0);
  }
};

TEST_F(Saved, EmittersGoOnSounding) {
  c_Vector3 at(1, 2, 3);
  const u32 id = COM_ScrEmitor_Add(&at, 5, SCR_EMITTER_DOPPLER);
  c_ScrEmitor* emitter = COM_ScrEmitor_Get(id);
  emitter->sound = 11;
  SNDS_PlaySound(nullptr, 11, COM_SndCtrl_Create(id, SND_CTRL_EMITTER, 0), SND_CTRL_EMITTER, emitter, SNDS_PLACED,
                 nullptr, 0);
  SNDS_PlaySound(nullptr, 12, COM_SndCtrl_Create(id, SND_CTRL_EMITTER, 0), SND_CTRL_EMITTER, emitter, SNDS_PLACED,
                 nullptr, 0);
  // One second is longer than the 500 ms of sound 12, which ends here, while sound 11 loops.
  // Releasing the control of 12 must leave the emitter's note of 11 alone.
  COM_SndExt_RenderFramePlayers(1);
  EXPECT_EQ(emitter->sound, 11u) << "the end of another sound does not free it";
  SaveAndLoad(COM_ScrEmitor_Save, COM_ScrEmitor_Load);
  // Looked up again by its number, because the load may have put another object in place of the
  // old one.
  emitter = COM_ScrEmitor_Get(id);
  ASSERT_TRUE(emitter);
  EXPECT_TRUE(emitter->pos == at && emitter->value == 5 && emitter->sound == 11);
  ASSERT_EQ(PLT_SND_Playing().size(), 1u);
  // The test started the sound with SNDS_PLACED alone. The further flags show that the load
  // started it anew for an emitter with SCR_EMITTER_DOPPLER.
  EXPECT_EQ(PLT_SND_Playing()[0].flags, SNDS_PLACED | SNDS_OWN_FREQ | 0x1000);
  EXPECT_GT(COM_ScrEmitor_Add(&at, 0, 0), id);
  COM_SndExt_ResetPlayers();
  EXPECT_EQ(emitter->sound, 0u);
  SaveAndLoad(COM_ScrEmitor_Save, COM_ScrEmitor_Load, 10);  // a block that ends early
  EXPECT_FALSE(COM_ScrEmitor_Get(id + 1));
}

TEST_F(Saved, MovingEmittersChangeTheirPitch) {
  c_Vector3 at(0, 0, 0), ear(1000, 0, 0);
  c_ScrEmitor* emitter = COM_ScrEmitor_Get(COM_ScrEmitor_Add(&at, 0, SCR_EMITTER_DOPPLER));
  COM_ScrEmitors_DoTick();
  // A tenth of a second passes between the two ticks, and 3.4 m in that time make 34 m/s. Towards
  // the ear the pitch is 340 / (340 - 34), away from it 340 / (340 + 34).
  clk::Advance(100'000'000);
  at.x = 3.4f;  // 34 m/s towards the ear
  COM_ScrEmitor_SetPos(emitter, &at);
  COM_ScrEmitors_DoTick();
  EXPECT_NEAR(COM_ScrEmitor_GetFreqMult(emitter, &ear), 340 / 306.0f, 0.01f);
  ear.x = -1000;
  EXPECT_NEAR(COM_ScrEmitor_GetFreqMult(emitter, &ear), 340 / 374.0f, 0.01f);
}

TEST_F(Saved, PlayerFadesComeBack) {
  COM_SndExt_PlayerFade_Set(SND_AMBIENT, 0, 0.25f, 0);
  SNDS_SetEnvironment(3, 4, 0.5f);
  SaveAndLoad(COM_SndExt_Save, COM_SndExt_Load);
  s_SNDS_Environment environment;
  SNDS_GetEnvironment(&environment);
  EXPECT_EQ(environment.b, 4u);
  EXPECT_EQ(PLT_SND_PlayerGain(SND_AMBIENT), 0.25f);
}

TEST_F(Saved, WhatTheWaterMuffledInEarlierSavesIsWholeAgain) {
  constexpr u32 UNDER_WATER = 22;
  // The save holds a ratio of 0.09 together with environment 22; loading that pair has to give a
  // ratio of 1 instead of bringing 0.09 back.
  SNDS_SetHearableRatio(0.09f);
  SNDS_SetEnvironment(UNDER_WATER, 0, 1);
  SaveAndLoad(COM_SndExt_Save, COM_SndExt_Load);
  EXPECT_EQ(SNDS_GetHearableRatio(), 1);
}

TEST_F(Saved, MusicPlaysItsListAndFades) {
  EXPECT_EQ(COM_MusicMng_Play(nullptr, nullptr), 0u);
  EXPECT_EQ(COM_MusicMng_Play("ini\\none.ini", nullptr), 0u);
  const u32 id = COM_MusicMng_Play("ini\\list.ini", nullptr);
  // Track a lasts 4 s. The 5 s that pass during the pause do not count, so it is still playing at
  // 3.9 s, and the next 0.2 s lead to track b with its user value 3.
  COM_MusicMng_DoTick(3.9f);
  EXPECT_EQ(COM_MusicMng_GetUserParam(id, 1), 2);
  SNDS_Music_PauseAll();
  COM_MusicMng_DoTick(5);
  SNDS_Music_UnPauseAll();
  EXPECT_EQ(COM_MusicMng_GetUserParam(id, 0), 1);
  COM_MusicMng_DoTick(0.2f);
  EXPECT_EQ(COM_MusicMng_GetUserParam(id, 0), 3);
  SaveAndLoad(COM_MusicMng_Save, [](const s_SAV_Reader& in) { COM_MusicMng_Load(in, {}); });
  EXPECT_EQ(COM_MusicMng_GetUserParam(id, 0), 3);
  // The fade takes hold of the music that plays now. After 0.5 s of its 1 s the first track stands
  // at 0.5, while the one started afterwards has 0.5 from its list; after 1.1 s the first is gone.
  COM_MusicMng_SetVolumeFadeAll(0, 1, 1);
  const u32 later = COM_MusicMng_Play("ini\\list.ini", nullptr);
  COM_MusicMng_DoTick(0.5f);
  ASSERT_EQ(PLT_SND_Playing().size(), 2u);
  EXPECT_NEAR(PLT_SND_Playing()[0].gain, 0.5f, 0.001f);
  EXPECT_NEAR(PLT_SND_Playing()[1].gain, 0.5f, 0.001f);  // the track's own volume
  COM_MusicMng_DoTick(0.6f);
  EXPECT_EQ(PLT_SND_Playing().size(), 1u);
  SNDS_Music_StopFade(71, 100);  // of the host, not ours
  COM_MusicMng_Stop(later, 0.5f);
  COM_MusicMng_DoTick(1);
  EXPECT_TRUE(PLT_SND_Playing().empty());

  COM_MusicMng_Stop(COM_MusicMng_Play("ini\\list.ini", nullptr), 3);
  SaveAndLoad(COM_MusicMng_Save, [](const s_SAV_Reader& in) { COM_MusicMng_Load(in, {}); });
  EXPECT_TRUE(PLT_SND_Playing().empty()) << "what was fading out stays away";
}

}  // namespace
