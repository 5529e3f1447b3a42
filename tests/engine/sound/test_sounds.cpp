/*
 * Follows sounds from the request to their end, and checks lengths, gain, the state of the players
 * and the release of controls. A test asks for a sound under a number of its own, its kind, and
 * the players report back through Callback, which counts starts, asks and stops in g_seen under
 * that number. What the callback answers is set by the test in g_answer. Time passes as frames are
 * rendered, so a sound's length can be counted in frames. Most of the recordings are lengths given
 * in the sound table or in .len files; the helpers MakeWav and MakeOgg build headers for the rest.
 */
#include <gtest/gtest.h>

#include <functional>
#include <map>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/placement.h"
#include "engine/core/game_link.h"
#include "engine/sound/controls.h"
#include "engine/sound/file_lengths.h"
#include "engine/sound/players.h"
#include "tests/temporary_game.h"

namespace {

// Each query raises exactly one of the three counters. `last_query` keeps the bits of the latest
// ask that was neither a start nor a stop.
struct s_Seen {
  int started = 0, asked = 0, stopped = 0;
  u32 last_query = 0;
};
std::map<uintptr_t, s_Seen> g_seen;  // by the kind that the test gives
// When empty, everything is accepted. It is called for stop queries too, after they have been
// counted.
std::function<bool(u32, uintptr_t, s_SNDS_CBOut*)> g_answer;

bool Callback(u32 query, void*, uintptr_t kind, s_SNDS_CBOut* out) {
  // The reference stays valid even if g_answer stops or plays sounds and so comes back into this
  // function, because a std::map does not move its elements.
  s_Seen& seen = g_seen[kind];
  if (query & SNDS_ASK_STOP) {
    seen.stopped++;
  } else if (query & SNDS_ASK_START) {
    seen.started++;
  } else {
    seen.asked++;
    seen.last_query = query;
  }
  return g_answer ? g_answer(query, kind, out) : 1;
}

class Sounds : public c_TemporaryGame {
 protected:
  Sounds() {
    // Sound 20 names an unknown member and itself, sound 21 nothing but an unknown one, and 14 and
    // 15 name recordings that are not there. The line without a number has to be passed over
    // without harming the one after it.
    Put(Data("snd2/sounds.txt"),
        "; the sounds of this test\n10 - len=1000\n11 - len=500 loop\n12 - len=300\n13 - len=1000 dist=100 vol=50\n"
        "14 missing.ogg\n15 missing.wav loop\n20 = 12 10 99 20\n21 = 99\n30 - len=100 react=3\n31 - len=100 "
        "react=4\nnonsense\n1 - len=900 "
        "loop\n");
    Put(Data("snd2/speech/2400.len"), "2500");
    Put(Data("snd2/genspeech/va/010ax.ogg"), "");
    Put(Data("snd2/genspeech/va/010ax.len"), "700");
    // These globals outlive a test, so they are emptied before the players can call back.
    g_seen.clear();
    g_answer = nullptr;
    PLT_SND_Release();
    COM_SndExt_CreatePlayers(Callback);
  }
  ~Sounds() override { PLT_SND_Release(); }

  int Play(u32 sound, uintptr_t kind, u32 flags = 0, u32 repeat = 0, u32 player = 0) {
    return SNDS_PlaySound(COM_SndExt_GetPlayer(player), sound, nullptr, kind, nullptr, flags, nullptr, repeat);
  }
  // Frames of a tenth of a second until the sound has ended, at most `most`.
  int FramesToEnd(uintptr_t kind, int most = 100) {
    int frames = 0;
    while (!g_seen[kind].stopped && frames < most) {
      // Slightly more than a tenth, so that rounding does not cost an extra frame: five frames
      // make 0.5005 s and surely pass 500 ms.
      COM_SndExt_RenderFramePlayers(0.1001f);
      frames++;
    }
    return frames;
  }
};

// Whoever hands over a control relies on the stop query to get it back, so exactly one has to come
// for each request, also for one that is refused or that never started. `accepted` tells whether
// the sound got as far as being asked while it played.
TEST_F(Sounds, EverySoundEndsWithOneStop) {
  const struct {
    const char* what;
    std::function<void(uintptr_t)> play;
    int accepted;  // one that plays is asked at least once
  } cases[] = {
      {"plays to its end",
       [&](uintptr_t k) {
         Play(10, k);
         FramesToEnd(k);
       },
       1},
      {"unknown", [&](uintptr_t k) { EXPECT_FALSE(Play(777, k)); }, 0},
      {"only missing members", [&](uintptr_t k) { EXPECT_FALSE(Play(21, k)); }, 0},
      {"recording is missing",
       [&](uintptr_t k) {
         Play(14, k);
         EXPECT_EQ(FramesToEnd(k), 1);
       },
       1},
      {"recording of a loop is missing",
       [&](uintptr_t k) {
         Play(15, k);
         EXPECT_EQ(FramesToEnd(k), 1);
       },
       1},
      {"not wanted at its start",
       [&](uintptr_t k) {
         g_answer = [](u32 q, uintptr_t, s_SNDS_CBOut*) { return q != SNDS_ASK_START; };
         Play(11, k);
         FramesToEnd(k);
       },
       0},
      {"its source goes",
       [&](uintptr_t k) {
         // Callback counts before it asks here, so the third ask sees 3 and is refused; with one
         // ask a frame the sound ends in the third frame.
         g_answer = [](u32 q, uintptr_t kind, s_SNDS_CBOut*) { return q == SNDS_ASK_START || g_seen[kind].asked < 3; };
         Play(11, k);
         EXPECT_EQ(FramesToEnd(k), 3);
       },
       1},
      {"stopped by its own callback",
       [&](uintptr_t k) {
         g_answer = [](u32 q, uintptr_t, s_SNDS_CBOut*) {
           // Sound 11 was played without flags, so its ordinary query is 0. The stop arrives while
           // this ask is still running, and the ask returning true afterwards must neither revive
           // the sound nor stop it twice.
           if (q == 0) SNDS_StopAllSounds();
           return true;
         };
         Play(11, k);
         FramesToEnd(k);
       },
       1},
      {"all stopped while it waits",
       [&](uintptr_t k) {
         Play(11, k);
         SNDS_StopAllSounds();
       },
       0},
      {"reset",
       [&](uintptr_t k) {
         Play(11, k);
         COM_SndExt_RenderFramePlayers(1);
         COM_SndExt_ResetPlayers();
         COM_SndExt_PlayPlayers();
       },
       1},
      {"voice without recording",
       [&](uintptr_t k) { EXPECT_FALSE(SNDS_PlayVoiceOver(nullptr, 9, nullptr, k, 0, 0, nullptr)); }, 0},
      {"speech without recording",
       [&](uintptr_t k) { EXPECT_FALSE(SNDS_PlayGenSpeech(nullptr, "va\\011a", nullptr, k, nullptr, 0, nullptr)); }, 0},
      {"players released",
       [&](uintptr_t k) {
         // Making new players does away with the old ones, and a sound still waiting there has to
         // get its stop.
         Play(11, k);
         COM_SndExt_CreatePlayers(Callback);
       },
       0},
  };
  uintptr_t kind = 100;
  for (const auto& c : cases) {
    g_answer = nullptr;
    c.play(++kind);
    // These 4 s outlast the longest sound without a loop, 1 s, so that only loops are left for
    // SNDS_StopAllSounds.
    for (int i = 0; i < 20; i++) COM_SndExt_RenderFramePlayers(0.2f);
    SNDS_StopAllSounds();
    EXPECT_EQ(g_seen[kind].stopped, 1) << c.what;
    EXPECT_EQ(g_seen[kind].asked > 0, c.accepted) << c.what;
    EXPECT_TRUE(PLT_SND_Playing().empty()) << c.what;
  }
}

TEST_F(Sounds, LastAsLongAsTheyShould) {
  Play(10, 101);
  Play(10, 102, 0, 3);
  Play(10, 103, SNDS_OWN_FREQ | SNDS_PLACED);
  EXPECT_EQ(g_seen[101].started, 0) << "never asked inside the call";
  g_answer = [](u32, uintptr_t kind, s_SNDS_CBOut* out) {
    if (kind == 103) out->freq = 2;
    return true;
  };
  // At twice the speed 1000 ms are over in 500 ms, which is 5 frames. Sound 101 needs 5 more, and
  // 102, played three times, another 20: 30 frames in all for 3 s.
  EXPECT_EQ(FramesToEnd(103), 5);
  EXPECT_EQ(g_seen[103].last_query, SNDS_ASK_POS | SNDS_ASK_FREQ);
  EXPECT_EQ(FramesToEnd(101), 5);
  EXPECT_EQ(FramesToEnd(102), 20);
  Play(11, 104);
  EXPECT_EQ(FramesToEnd(104, 50), 50) << "a loop goes on";
  Play(10, 105, SNDS_OWN_FREQ);
  g_answer = [](u32, uintptr_t, s_SNDS_CBOut* out) {
    out->freq = 0;
    return true;
  };
  // A speed of 0 has to be raised to something that still moves: 1000 ms must be over before 1000
  // frames, about 100 s, have passed.
  EXPECT_LT(FramesToEnd(105, 1000), 1000) << "it would stand still for ever";
}

TEST_F(Sounds, LengthsAreKnownBeforeTheyPlay) {
  s_SNDS_SoundInfo info;
  EXPECT_EQ(SNDS_GetSoundLength(20), 1000u);  // the longest member
  EXPECT_EQ(SNDS_GetSoundLength(14), 0u);
  EXPECT_FALSE(SNDS_GetSoundInfo(99, &info));
  EXPECT_TRUE(SNDS_GetSoundInfo(11, &info));
  EXPECT_EQ(info.loop, 1u);
  EXPECT_FALSE(SNDS_GetVoiceOverInfo(2401, &info));
  EXPECT_TRUE(SNDS_GetVoiceOverInfo(2400, &info));
  EXPECT_EQ(info.length_ms, 2500u);
  EXPECT_TRUE(SNDS_GetGenSpeechInfo("va\\010a", &info));
  EXPECT_EQ(info.length_ms, 700u);
}

// Writes a mono file of 16 bits, two bytes a sample, so 22050 bytes at 22050 Hz last 500 ms.
// `claimed_data` is the size that the header states and `data` what really follows. The LIST piece
// has the odd size 3 and a filling byte, which the reader has to skip to find "data".
std::string MakeWav(u32 rate, u32 claimed_data, u32 data) {
  s_ByteWriter w;
  w.Block("RIFF\0\0\0\0WAVEfmt ", 16);
  w.U32(16);
  w.U16(1);
  w.U16(1);
  w.U32(rate);
  w.U32(rate * 2);
  w.U16(2);
  w.U16(16);
  w.Block("LIST\3\0\0\0abc\0data", 16);
  w.U32(claimed_data);
  w.bytes.resize(w.bytes.size() + data);
  return {w.bytes.begin(), w.bytes.end()};
}
// The pieces go in at byte 12, right behind "WAVE", so a reader has to step over all of them
// before it comes to the format.
std::string WithEmptyPieces(std::string wav, u32 count) {
  // The length is given because the literal contains zero bytes, at which it would otherwise end.
  constexpr std::string_view PIECE("junk\0\0\0\0", 8);
  while (count--) wav.insert(12, PIECE);
  return wav;
}
// The last page carries the number of samples, from which the length follows: 132300 / 44100 Hz =
// 3 s. The 12 bytes left at zero are the stream's number, the page's number and the checksum.
std::string MakeOgg(u8 channels, u32 rate, u64 samples) {
  s_ByteWriter w;
  const auto page = [&](u64 granule, const std::string& packet) {
    w.Block("OggS\0\0", 6);
    w.U64(granule);
    w.bytes.resize(w.bytes.size() + 12);
    w.U8(1);
    // A packet is written as a single segment, so it has to be shorter than 255 bytes; 255 would
    // say that it goes on in the next segment.
    w.U8(static_cast<u8>(packet.size()));
    w.Block(packet.data(), packet.size());
  };
  s_ByteWriter head;
  head.Block("\1vorbis\0\0\0\0", 11);
  head.U8(channels);
  head.U32(rate);
  head.bytes.resize(30);
  page(0, {head.bytes.begin(), head.bytes.end()});
  page(samples, std::string(200, 'x'));
  return {w.bytes.begin(), w.bytes.end()};
}

// A length of 0 stands for a recording that cannot be measured: more data claimed than present, a
// rate of 0, a cut or empty file, or a last page whose sample count is all ones. Twenty empty
// pieces are stepped over, ten thousand are too many.
TEST_F(Sounds, RecordingsTellTheirLength) {
  const struct {
    const char* name;
    std::string content;
    u32 length;
  } cases[] = {{"a.wav", MakeWav(22050, 22050, 22050), 500},
               {"b.wav", MakeWav(22050, 999999, 100), 0},
               {"c.wav", MakeWav(0, 100, 100), 0},
               {"d.ogg", MakeOgg(1, 44100, 44100 * 3), 3000},
               {"e.ogg", MakeOgg(1, 0, 44100), 0},
               {"f.ogg", "OggS", 0},
               {"g.wav", "", 0},
               {"h.ogg", MakeOgg(2, 8000, ~0ull), 0},
               {"i.wav", WithEmptyPieces(MakeWav(22050, 22050, 22050), 20), 500},
               {"j.wav", WithEmptyPieces(MakeWav(22050, 22050, 22050), 10000), 0}};
  for (const auto& c : cases) {
    Put(Data(c.name), c.content);
    EXPECT_EQ(PLT_SND_FileLength(c.name), c.length) << c.name;
  }
  c_AD_File file;
  s_AD_SampleHeader header;
  EXPECT_EQ(file.Open("d.ogg"), 1);
  EXPECT_TRUE(file.GetHeader(&header));
  EXPECT_EQ(header.sample_rate, 44100u);
  file.Close();
  EXPECT_FALSE(file.GetHeader(&header));
  EXPECT_EQ(file.Open("g.wav"), 0);
}

TEST_F(Sounds, LevelDatabaseHidesTheGlobalOneUntilItGoes) {
  // 4000 bytes at 1000 Hz and 2 bytes a sample last 2000 ms, which tells this sound 10 from the
  // global one of 1000 ms. The file lies in a deeper folder and is written with a capital letter,
  // yet "bird.wav" finds it.
  Put(Data("levels/a/snd/deep/Bird.wav"), MakeWav(1000, 4000, 4000));
  const u32 members[] = {9001, 9003};
  const s_SNDS_ImportSingle singles[] = {{10, 0, 30, 1000, 100, "bird.wav", 2, 2, 10, 1},
                                         {9001, SNDS_LOOPED, 30, 1000, 100, "bird.wav", 2, 2, 10, 1},
                                         {9002, 0, 30, 1000, 100, "..\\bird.wav", 2, 2, 10, 1}};
  const s_SNDS_ImportMulti multi = {13000, 2, members, 1};
  EXPECT_TRUE(SNDS_ImportSoundDatabase(singles, 3, &multi, 1, "levels\\a\\snd", 5));
  EXPECT_EQ(SNDS_GetSoundLength(10), 2000u);
  EXPECT_EQ(SNDS_GetSoundLength(9002), 0u);
  // Of the two members only 9001 was imported, so that one is chosen. It loops, hence its stop can
  // only come from the unloading, which has to leave the global sound 12 alone.
  Play(13000, 101);
  Play(12, 102);
  SNDS_UnloadSoundDatabase(5);
  EXPECT_EQ(g_seen[101].stopped, 1);
  EXPECT_EQ(g_seen[102].stopped, 0);
  EXPECT_EQ(SNDS_GetSoundLength(10), 1000u);
  EXPECT_TRUE(SNDS_UnloadSoundDatabase(5));
}

TEST_F(Sounds, PausedAndStoppedPlayersKeepWhatStillMakesSense) {
  Play(10, 101);
  COM_SndExt_RenderFramePlayers(0.5f);
  COM_SndExt_PausePlayers();
  Play(10, 102);
  // Fifty frames pass without moving a paused sound. Sound 101 then needs the 0.5 s it had left,
  // and 102, requested during the pause, its full second from the resumption on.
  EXPECT_EQ(FramesToEnd(101, 50), 50);
  COM_SndExt_PlayPlayers();
  EXPECT_EQ(FramesToEnd(101), 5);
  EXPECT_EQ(FramesToEnd(102), 5);
  COM_SndExt_StopPlayers();
  Play(10, 103);
  Play(11, 104);
  SNDS_PlayVoiceOver(COM_SndExt_GetPlayer(1), 2400, nullptr, 105, 0, SNDS_SPEECH, nullptr);
  COM_SndExt_RenderFramePlayers(9);
  EXPECT_EQ(g_seen[103].stopped, 0);
  COM_SndExt_PlayPlayers();
  COM_SndExt_RenderFramePlayers(0.1f);
  // Two of the three requests made while the players were stopped start now. Sound 103, neither a
  // loop nor speech, is dropped with its stop and without a start.
  EXPECT_EQ(g_seen[103].started + g_seen[104].started + g_seen[105].started, 2);
  EXPECT_EQ(g_seen[103].stopped, 1) << "no burst after a load";
}

TEST_F(Sounds, FightsChangeWhatIsHeard) {
  s_SNDS_DbgPlayer info;
  // Gives 10 when only the first sound started and 1 when only the second did. The kinds have to
  // be new in each call, since the counters add up.
  const auto play_both = [&](uintptr_t peace, uintptr_t fight) {
    Play(30, peace);
    Play(31, fight);
    COM_SndExt_RenderFramePlayers(0.01f);
    EXPECT_TRUE(SNDS_Debug_GetPlayerInfo(nullptr, &info));
    return g_seen[peace].started * 10 + g_seen[fight].started;
  };
  EXPECT_EQ(play_both(101, 102), 10);
  EXPECT_TRUE(!info.alarm && info.calm);
  Play(12, 103, 0xD00);  // a shot
  EXPECT_EQ(play_both(104, 105), 1);
  EXPECT_TRUE(info.alarm && !info.calm);
  COM_SndExt_RenderFramePlayers(30);
  EXPECT_EQ(play_both(106, 107), 10);
  // Thirty seconds after the shot the alarm is over but calm has not come back; in between, the
  // sound for peace is heard again.
  EXPECT_TRUE(!info.alarm && !info.calm);
}

TEST_F(Sounds, GainFollowsDistanceFadesAndOptions) {
  const c_Vector3 ear(0, 0, 0);
  COM_SndExt_SetPlayersListener(&ear, nullptr, nullptr, nullptr);
  Play(13, 101, SNDS_PLACED | SNDS_OWN_VOLUME);  // heard up to 100 m, at half volume
  g_answer = [](u32, uintptr_t, s_SNDS_CBOut* out) {
    out->pos[1] = 55;
    out->volume = 100;
    return true;
  };
  COM_SndExt_RenderFramePlayers(0.01f);
  // At 55 m the distance leaves half of the table's 50 percent: 0.5 * 0.5 = 0.25. A ratio of 0.5
  // shortens the reach to 50 m and silences it, and 10 stretches it until 55 m counts as near.
  // Both act without another frame.
  EXPECT_NEAR(PLT_SND_Playing()[0].gain, 0.25f, 0.001f);
  SNDS_SetHearableRatio(0.5f);
  EXPECT_EQ(PLT_SND_Playing()[0].gain, 0);
  SNDS_SetHearableRatio(10);
  EXPECT_NEAR(PLT_SND_Playing()[0].gain, 0.5f, 0.001f);
  COM_SndExt_PlayerFade_All(0.2f, 0);
  // Set after the fade of all players, so that music is taken out of it.
  COM_SndExt_PlayerFade_Set(SND_MUSIC, 1, 1, 0);
  COM_SndExt_RenderFramePlayers(0.1f);
  EXPECT_NEAR(PLT_SND_Playing()[0].gain, 0.25f, 0.001f);
  COM_SndExt_RenderFramePlayers(0.2f);
  EXPECT_EQ(PLT_SND_PlayerGain(SND_WORLD), 0);
  EXPECT_EQ(PLT_SND_PlayerGain(SND_MUSIC), 1);
}

// What the engine's own callback does with controls.
bool ReleasingCallback(u32 query, void* source, uintptr_t, s_SNDS_CBOut* out) {
  if (query & SNDS_ASK_STOP) COM_SndCtrl_Release(source);
  auto* ctrl = static_cast<s_SndCtrl*>(source);
  if (query & SNDS_ASK_VOLUME && ctrl) out->volume = ctrl->volume;
  // A volume that has come down to 0 ends the sound.
  return !(query & SNDS_ASK_VOLUME) || out->volume > 0;
}
int g_references = 0;

// Each kind of control holds something else: a reference to a character, a shared source, a
// placement or an event to be sent. All of it has to be given back when the sound ends, and also
// when the request is refused.
TEST_F(Sounds, ControlsGiveBackWhatTheyHold) {
  COM_SndExt_CreatePlayers(ReleasingCallback);
  COM_Register_GAM_PlayerAddRefRelease([](c_GM_player*, bool take) { g_references += take ? 1 : -1; });
  // Made-up addresses, which may be counted and compared but must not be read through.
  auto* player = reinterpret_cast<c_GM_player*>(0x1000);
  auto* node = reinterpret_cast<s_NOD*>(0x2000);
  s_SND_SpeechSrc speech = {player, strdup("lips.xtl"), 0, 0};
  auto* shared = static_cast<s_SND_SharedSrc*>(calloc(1, sizeof(s_SND_SharedSrc)));
  // One reference is the control's and one is the test's, so 1 has to remain and the test frees
  // the source itself.
  shared->refs = 2;
  auto* pos = new c_POS;
  pos->Init(nullptr, 0);
  g_references = 1;  // of the speech
  const auto play = [](u32 sound, s_SndCtrl* ctrl) {
    return SNDS_PlaySound(nullptr, sound, ctrl, ctrl->kind, nullptr, 0, nullptr, 0);
  };
  play(12, COM_SndCtrl_Create(&speech, SND_CTRL_GEN_SPEECH, 0));
  play(777, COM_SndCtrl_Create(player, SND_CTRL_CHARACTER_REF, 0));  // refused, released all the same
  play(12, COM_SndCtrl_Create(shared, SND_CTRL_SHARED, 0));
  play(12, COM_SndCtrl_Create(pos, SND_CTRL_PLACEMENT, 0));
  play(12, COM_SndCtrl_Create(7, SND_CTRL_DOOR, 0));
  play(12, COM_SndCtrl_Create(node, SND_CTRL_VEHICLE, 2));
  play(12, COM_SndCtrl_Create(node, SND_CTRL_VEHICLE, 254));  // the horn tells nobody
  EXPECT_EQ(pos->references, 2);
  for (int i = 0; i < 9; i++) COM_SndExt_RenderFramePlayers(0.1f);
  EXPECT_EQ(g_references, 0);
  EXPECT_EQ(shared->refs, 1);
  EXPECT_EQ(pos->references, 1);
  using enum e_COM_GM_Event;
  s_COM_GM_Event event;
  EXPECT_TRUE(COM_GM_Event_GetAndRemove(door_sound_ended, &event));
  EXPECT_EQ(event.index, 7u);
  EXPECT_TRUE(COM_GM_Event_GetAndRemove(engine_sound_ended, &event));
  EXPECT_TRUE(event.nod == node && event.index == 2);
  // Two vehicle sounds have ended but only the one with index 2 sent an event.
  EXPECT_FALSE(COM_GM_Event_GetAndRemove(engine_sound_ended, &event));
  free(shared);
  pos->ReleaseChild(nullptr);
  // The registered function is global and would go on counting in later tests.
  COM_Register_GAM_PlayerAddRefRelease(nullptr);
}

TEST_F(Sounds, EarWhistleFadesByItself) {
  COM_SndExt_CreatePlayers(ReleasingCallback);
  COM_SndExt_MakeEarWheeze(6, 1, 0);
  EXPECT_TRUE(PLT_SND_Playing().empty());
  COM_SndExt_MakeEarWheeze(6, 1, 1);
  COM_SndExt_MakeEarWheeze(6, 1, 1);
  ASSERT_EQ(PLT_SND_Playing().size(), 1u);
  COM_SndExt_RenderFramePlayers(5);
  // After 5 of 6 s the whistle is still at half its gain; a straight fall from the start would
  // have left about 0.17. The second request while it sounds adds no second whistle.
  EXPECT_NEAR(PLT_SND_Playing()[0].gain, 0.5f, 0.01f);
  COM_SndExt_RenderFramePlayers(1.1f);
  EXPECT_TRUE(PLT_SND_Playing().empty());
}

TEST_F(Sounds, EditorPlayersRunOnTheClock) {
  clk::Manual(1);
  const s_SNDS_PlayerInit init = {4, 0x80000000, Callback, 0};
  c_SNDS_Player* player = SNDS_Player_Create(&init);
  SNDS_PlaySound(player, 10, nullptr, 101, nullptr, 0, nullptr, 0);
  // Nine seconds of ordinary frames do not touch a player made with SNDS_Player_Create. It takes
  // its time from the clock between its own frames, so 1 s on the clock ends sound 10.
  COM_SndExt_RenderFramePlayers(9);
  SNDS_Player_RenderFrame(player);
  EXPECT_EQ(g_seen[101].stopped, 0);
  clk::Advance(1'000'000'000);
  SNDS_Player_RenderFrame(player);
  EXPECT_EQ(g_seen[101].stopped, 1);
  SNDS_PlaySound(player, 11, nullptr, 102, nullptr, 0, nullptr, 0);
  SNDS_Player_Destroy(player);
  EXPECT_EQ(g_seen[102].stopped, 1);
  clk::Manual(0);
}

}  // namespace
