// What a person would hear, written into a file and measured as an ear would.
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <map>
#include <memory>

#include "base/bytes.h"
#include "engine/sound/controls.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "engine/sound/wave_file.h"
#include "host/sound/mixer.h"
#include "host/sound/recordings.h"
#include "tests/temporary_game.h"

namespace {

// Plays made-up recordings through the players and the mixer into a wave file and measures its
// samples. The fixture writes the recordings and their list, then opens the mixer; a test starts
// sounds with Play, moves or ends them through g_places, and lets time run with Pass, which
// returns the stretch of samples it made. Finish closes the file and fills sides, so Loudness,
// Tone, Brightness and Corner have something to measure only after it. The two tests at the end
// decode recordings without a mixer.
constexpr u32 RATE = 44100;
// Half of what 16 bits can hold, so that a doubled sine, as in blast.wav, just reaches the full
// 32767.
constexpr float HALF = 0.5f * 32767;

std::map<uintptr_t, c_Vector3> g_places;  // by the kind that the test gives; what has none any more ends

bool Callback(u32 query, void*, uintptr_t kind, s_SNDS_CBOut* out) {
  // The check comes before the brackets below, because they would insert a place for an unknown
  // kind, and a sound whose place was erased would find one again.
  if (query & SNDS_ASK_STOP || !g_places.contains(kind)) return false;
  const c_Vector3& p = g_places[kind];
  out->pos[0] = p.x;
  out->pos[1] = p.y;
  out->pos[2] = p.z;
  return true;
}

// At 300 hertz a turn takes 147 samples, so a recording of one second holds whole turns and its
// end meets its beginning when it loops.
float Sine(float hertz, u32 i) { return HALF * std::sin(6.2831853f * hertz * static_cast<float>(i) / RATE); }
// Mixes the index by multiplications that wrap at 32 bits, so each run gets the same noise. The
// last shift leaves 0 to 65535, and the subtraction makes that -32768 to 32767, just what an i16
// holds.
float Noise(u32 i) { return static_cast<float>((i * 2654435761u >> 13) * 2246822519u >> 16) - 32768; }

// One channel of 16 bits, hence two bytes a sample in the head. The values must lie within an i16,
// as the cast does not limit them.
std::string Wav(u32 samples, const std::function<float(u32)>& value) {
  s_ByteWriter out;
  SND_WriteWaveHead(&out, RATE, 1, 16, samples * 2);
  for (u32 i = 0; i < samples; i++) out.U16(static_cast<u16>(static_cast<i16>(value(i))));
  return {out.bytes.begin(), out.bytes.end()};
}

struct s_Part {  // of the file, in samples
  // The sample at "to" is no longer part of it, so the parts of two Pass calls in a row adjoin
  // without overlap.
  size_t from = 0, to = 0;
};

class Hearing : public c_TemporaryGame {
 protected:
  Hearing() {
    // The number that begins each line is the one that Play and SNDS_PlaySound are given.
    Put(Data("snd2/sounds.txt"),
        "1 noise.wav dist=100 loop\n2 low.wav dist=100 loop\n3 high.wav dist=100 loop\n4 short.wav dist=100\n"
        "5 cut.wav loop\n6 blast.wav dist=100\n7 shot.wav\n");
    Put(Data("snd2/noise.wav"), Wav(RATE, [](u32 i) { return Noise(i) / 2; }));
    Put(Data("snd2/low.wav"), Wav(RATE, [](u32 i) { return Sine(300, i); }));
    Put(Data("snd2/high.wav"), Wav(RATE, [](u32 i) { return Sine(3000, i); }));
    Put(Data("snd2/short.wav"), Wav(RATE / 2, [](u32 i) { return Sine(300, i); }));
    // Starts 110 samples into a turn of 441, close to the peak, and ends at about 0.86 of it, so
    // each wrap is a step of some 2,400 unless it is smoothed.
    Put(Data("snd2/cut.wav"), Wav(RATE / 4 - 37, [](u32 i) { return Sine(100, i + 110); }));  // its ends don't meet
    Put(Data("snd2/blast.wav"), Wav(RATE / 2, [](u32 i) { return 2 * Sine(200, i); }));
    Put(Data("snd2/shot.wav"), Wav(RATE / 10, Noise));
    PLT_SND_Release();
    COM_SndExt_CreatePlayers(Callback);
    // Kind 9 has a place from the start, so sounds that a test plays without Play can use it and
    // are not ended for lack of one.
    g_places = {{9, {}}};
    Face({});
    char why[256] = "";
    mixer.reset(OpenMixer(File().c_str(), why, sizeof why));
    EXPECT_TRUE(mixer) << why;
  }
  ~Hearing() override {
    mixer.reset();
    SNDEXT_SC_UnloadScene();
    PLT_SND_Release();
  }
  std::string File() const { return root + "/heard.wav"; }

  static void Face(const c_Vector3& pos, c_SNDEXT_SectorPtr* sector = nullptr) {
    // With north along y and up along z, a positive x is to the right: {-8, 1, 0} is heard on the
    // left.
    const c_Vector3 north(0, 1, 0), up(0, 0, 1);
    COM_SndExt_SetPlayersListener(&pos, &north, &up, sector);
  }
  static void Play(u32 sound, uintptr_t kind, const c_Vector3& pos, u32 priority = 0, u32 repeat = 0) {
    // The place is set before the sound starts, since Callback refuses a kind without one. Using a
    // kind again also moves whatever still sounds under it.
    g_places[kind] = pos;
    SNDS_PlaySound(nullptr, sound, nullptr, kind, nullptr, SNDS_PLACED | priority, nullptr, repeat);
  }
  // Time goes in whole frames of 1/60 second, rounded to the nearest: 0.2 seconds are 12 frames or
  // 8,820 samples, and 0.04 seconds come to 2 frames. The players are advanced first, then the
  // mixer follows by the same step.
  s_Part Pass(double seconds) {
    constexpr float FRAME = 1 / 60.0f;
    const size_t from = passed;
    for (int i = 0; i < static_cast<int>(std::lround(seconds / FRAME)); i++) {
      COM_SndExt_RenderFramePlayers(FRAME);
      mixer->Follow(FRAME);
      // 44100 / 60 is 735 without a remainder, so the count does not drift from the file however
      // long a test runs.
      passed += RATE / 60;
    }
    return {from, passed};
  }
  void Finish() {
    // The mixer must go first, so that the file is complete when it is read.
    mixer.reset();
    const std::string bytes = Get(File());
    // Counted from the file's end, so the length of its head need not be known. One sample is four
    // bytes: two for the left and two for the right, which the loop below deals out by turns.
    const auto* const values = reinterpret_cast<const i16*>(bytes.data() + bytes.size() - passed * 4);
    ASSERT_GE(bytes.size(), passed * 4 + 32);
    ASSERT_LT(bytes.size(), passed * 4 + 256) << "as long as the time that has passed";
    for (size_t i = 0; i < passed * 2; i++) sides[i % 2].push_back(values[i]);
  }
  // The root of the mean square. A sine with a peak of 16,383 gives about 11,585. The part must
  // not be empty, since its length is the divisor.
  float Loudness(const s_Part& part, int side) const {
    double sum = 0;
    for (size_t i = part.from; i < part.to; i++) sum += std::pow(sides[side][i], 2.0);
    return static_cast<float>(std::sqrt(sum / static_cast<double>(part.to - part.from)));
  }
  float Loudness(const s_Part& part) const { return Loudness(part, 0) + Loudness(part, 1); }
  // Compares the sound with a sine and a cosine of the given pitch and joins both results, so it
  // does not matter where in its turn the tone began. A tone with the peak 1000 on both sides
  // gives 1000; other pitches nearly cancel out over many turns.
  float Tone(const s_Part& part, float hertz) const {
    double a = 0, b = 0;
    for (size_t i = part.from; i < part.to; i++) {
      const double turn = 6.283185307 * hertz * static_cast<double>(i) / RATE, value = sides[0][i] + sides[1][i];
      a += value * std::sin(turn);
      b += value * std::cos(turn);
    }
    return static_cast<float>(std::hypot(a, b) / static_cast<double>(part.to - part.from));
  }
  // How fast it moves for its loudness: more when it is brighter.
  float Brightness(const s_Part& part) const {
    // The mean step between neighbours, divided by the loudness so that volume drops out: a sine
    // of 300 hertz gives about 0.04, one of 3000 about 0.42. The left side must not be silent.
    double sum = 0;
    for (size_t i = part.from + 1; i < part.to; i++) sum += std::pow(sides[0][i] - sides[0][i - 1], 2.0);
    return static_cast<float>(std::sqrt(sum / static_cast<double>(part.to - part.from)) / Loudness(part, 0));
  }
  // The sharpest corner in it: a click is one.
  float Corner(const s_Part& part) const {
    // Measures how far each sample lies off the line through its neighbours: nothing on a straight
    // slope, the full height at a sudden step. The loop leaves out both ends of the file, where a
    // neighbour is missing.
    int most = 0;
    for (const auto& side : sides)
      for (size_t i = std::max<size_t>(part.from, 1); i + 1 < part.to; i++)
        most = std::max(most, std::abs(side[i + 1] - 2 * side[i] + side[i - 1]));
    return static_cast<float>(most);
  }

  std::unique_ptr<c_Mixer> mixer;
  std::vector<i16> sides[2];
  size_t passed = 0;
};

TEST_F(Hearing, WhereItIsAndHowFar) {
  Play(1, 1, {-8, 1, 0});
  // A stretch that is not measured, here and after each move, so that the change has settled
  // before the next part begins.
  Pass(0.2);
  const s_Part left = Pass(0.4);
  g_places[1] = {8, 1, 0};
  Pass(0.2);
  const s_Part right = Pass(0.4);
  g_places[1] = {0, 60, 0};
  Pass(0.2);
  const s_Part far = Pass(0.4);
  g_places.erase(1);
  Pass(3);  // the wood's echo
  const s_Part after = Pass(0.4);
  Finish();
  EXPECT_GT(Loudness(left, 0), 2 * Loudness(left, 1));
  EXPECT_GT(Loudness(right, 1), 2 * Loudness(right, 0));
  EXPECT_GT(Loudness(left), 1.5f * Loudness(far));
  EXPECT_GT(Brightness(left), 1.2f * Brightness(far));
  EXPECT_GT(Loudness(far), 100);
  EXPECT_LT(Loudness(after), 3);
}

TEST_F(Hearing, EachKindHasItsOwnVolume) {
  // All four kinds play the same tone, so one pair of limits fits them all.
  Put(Data("snd2/speech/7.wav"), Get(Data("snd2/low.wav")));
  Put(Data("snd2/genspeech/va/010a1.wav"), Get(Data("snd2/low.wav")));
  Put(Data("snd2/music/tune.wav"), Get(Data("snd2/low.wav")));
  Put(Data("ini/menu.ini"), "[first]\nfile = tune.wav\nloop = 1\n");
  constexpr s_SNDS_OptionsParams FULL = {100, 100, 100, 0, 0};
  const struct {
    // Points at the field of the options that belongs to the kind, so that the loop can silence
    // that one and leave the others at 100.
    const char* what;
    std::function<int()> play;
    u32 s_SNDS_OptionsParams::*volume;
  } cases[] = {
      {"sound", [] { return SNDS_PlaySound(nullptr, 2, nullptr, 9, nullptr, 0, nullptr, 0); },
       &s_SNDS_OptionsParams::sfx},
      {"voice-over", [] { return SNDS_PlayVoiceOver(nullptr, 7, nullptr, 9, 0, 0, nullptr); },
       &s_SNDS_OptionsParams::speech},
      {"speech", [] { return SNDS_PlayGenSpeech(nullptr, "va\\010a", nullptr, 9, nullptr, 0, nullptr); },
       &s_SNDS_OptionsParams::speech},
      {"music", [] { return static_cast<int>(COM_MusicMng_Play("ini\\menu.ini", nullptr)); },
       &s_SNDS_OptionsParams::music},
  };
  std::vector<std::pair<s_Part, s_Part>> heard;
  for (const auto& c : cases) {
    SNDS_SetOptionsParams(&FULL);
    EXPECT_TRUE(c.play()) << c.what;
    Pass(0.1);
    const s_Part loud = Pass(0.2);
    s_SNDS_OptionsParams options = FULL;
    options.*c.volume = 0;
    SNDS_SetOptionsParams(&options);
    Pass(0.1);
    // Only the stretches are kept here, because the samples cannot be read before Finish; the loop
    // after it measures them.
    heard.push_back({loud, Pass(0.2)});
    // Everything is stopped before the next kind, or the last one would be heard in its
    // measurement once the volumes are full again.
    SNDS_StopAllSounds();
    SNDS_Music_StopAll();
  }
  SNDS_SetOptionsParams(&FULL);
  Finish();
  for (size_t i = 0; i < heard.size(); i++) {
    EXPECT_GT(Loudness(heard[i].first), 5000) << cases[i].what;
    EXPECT_LT(Loudness(heard[i].second), 10) << cases[i].what;
  }
}

TEST_F(Hearing, NothingClicks) {
  Play(2, 1, {0, 2, 0});
  Pass(1.2);  // over its wrap
  g_places.erase(1);
  Pass(0.2);
  Play(4, 2, {0, 2, 0});  // ends by itself
  Pass(0.8);
  // A loop of about a quarter of a second, so it passes its uneven seam twice before the pause.
  SNDS_PlaySound(nullptr, 5, nullptr, 9, nullptr, 0, nullptr, 0);
  Pass(0.6);
  COM_SndExt_PausePlayers();
  Pass(0.2);
  const s_Part pause = Pass(0.2);
  COM_SndExt_PlayPlayers();
  Pass(0.2);
  const s_Part again = Pass(0.2);
  SNDS_StopAllSounds();
  // The whole file from its first sample, with each start, wrap, pause and stop in it.
  const s_Part all = {0, Pass(0.2).to};
  Finish();
  EXPECT_LT(Loudness(pause), 200);
  EXPECT_GT(Loudness(again), 2000);
  EXPECT_LT(Corner(all), 600);  // the tones themselves have 30, a step in them some 10,000
}

TEST_F(Hearing, RoomsEcho) {
  constexpr u32 PADDED_CELL = 1, CAVE = 8;
  std::vector<s_Part> echoes;
  for (const float share : {0.0f, 0.5f, 1.0f}) {  // from the cell into the cave
    SNDS_SetEnvironment(CAVE, PADDED_CELL, share);
    Pass(2);
    Play(4, 1, {0, 3, 0});
    // The recording lasts 0.5 seconds, so after 0.6 what is left is the echo. The three seconds
    // later on let that die away before the next room.
    Pass(0.6);
    echoes.push_back(Pass(0.4));
    Pass(3);
  }
  SNDS_SetEnvironment(0, 0, 0);
  Finish();
  EXPECT_GT(Loudness(echoes[1]), 2 * Loudness(echoes[0]));
  EXPECT_GT(Loudness(echoes[2]), 1.2f * Loudness(echoes[1]));
  EXPECT_GT(Loudness(echoes[2]), 100);
}

// One's own shots and steps ring in a hall, a menu does not.
TEST_F(Hearing, TheRoomAnswersWhatOneDoes) {
  constexpr u32 JUNGLE = 0, STONE_ROOM = 5, OWN = SNDS_PLACED | SNDS_AT_LISTENER;
  const std::pair<u32, u32> cases[] = {{JUNGLE, OWN}, {STONE_ROOM, OWN}, {STONE_ROOM, 0}};
  std::vector<s_Part> echoes;
  s_Part shot;
  for (const auto& [room, flags] : cases) {
    SNDS_SetEnvironment(room, room, 1);
    Pass(2);
    SNDS_PlaySound(nullptr, 7, nullptr, 9, nullptr, flags, nullptr, 0);
    // Overwritten in each turn, so the limits below use the last one: the shot without flags,
    // which has no echo mixed in.
    shot = Pass(0.1);
    Pass(0.2);
    echoes.push_back(Pass(0.2));
    Pass(3);
  }
  SNDS_SetEnvironment(0, 0, 0);
  Finish();
  EXPECT_GT(Loudness(echoes[1]), Loudness(shot) / 15) << "louder than what else sounds there";
  EXPECT_GT(Loudness(echoes[1]), 2.5f * Loudness(echoes[0]));
  EXPECT_LT(Loudness(echoes[2]), 10);
}

TEST_F(Hearing, WaterMufflesWhatIsAround) {
  constexpr u32 UNDER_WATER = 22;
  g_places[SND_CTRL_LEVEL_LOOP] = {};
  // The tone of 3000 hertz is the one to use here, since muffling takes the high tones first.
  SNDS_PlaySound(nullptr, 3, nullptr, SND_CTRL_LEVEL_LOOP, nullptr, 0, nullptr, 0);
  Pass(0.4);
  const s_Part above = Pass(0.4);
  SNDS_SetEnvironment(UNDER_WATER, 0, 1);
  Pass(2);
  const s_Part below = Pass(0.4);
  SNDS_SetEnvironment(0, 0, 0);
  Finish();
  EXPECT_GT(Loudness(above), 4 * Loudness(below));
  EXPECT_GT(Loudness(above), 1000);
}

// A hall and a yard with a door between them.
TEST_F(Hearing, WallsAndDoors) {
  s_ISNDSEC_scene* const scene = COM_ISNDSEC_create();
  for (const c_Vector3& pos : {c_Vector3(-10, 0, 1), c_Vector3(10, 0, 1)}) {
    s_ISNDSEC_Sector sector;
    const u32 number = COM_ISNDSEC_insert_sector(scene, &sector, 0);
    // Each room gets a collider of a single point, ten metres to its side of the door, and a
    // portal of its own at the same opening.
    const s_ISNDSEC_Collider point = {0, number, 1, {pos}};
    COM_ISNDSEC_insert_collider(scene, &point);
    s_ISNDSEC_Portal door;
    door.sector = number;
    door.close_pass = 0.3f;
    // The centre and the two half sides span y from -1 to 1 and z from 0 to 2, the same square
    // that the two triangles of the face below cover. Both must be changed together.
    door.centre = {0, 0, 1};
    door.half[0] = {0, 1, 0};
    door.half[1] = {0, 0, 1};
    const s_ISNDSEC_Collider face = {1,
                                     COM_ISNDSEC_insert_portal(scene, &door),
                                     6,
                                     {{0, -1, 0}, {0, 1, 0}, {0, 1, 2}, {0, -1, 0}, {0, 1, 2}, {0, -1, 2}}};
    COM_ISNDSEC_insert_collider(scene, &face);
  }
  c_SNDEXT_SectorScene* const rooms = SNDEXT_SC_LoadScene(scene);
  const c_Vector3 here(-5, 0, 1), there(5, 0, 1);
  c_SNDEXT_SectorPtr* const ear = SNDEXT_CreateSectorPtrWalker(&here);
  c_SNDEXT_SectorPtr* const source = SNDEXT_CreateSectorPtrStatic(&there);
  Face(here, ear);
  g_places[1] = there;
  SNDS_PlaySound(nullptr, 1, nullptr, 1, nullptr, SNDS_PLACED, source, 0);
  Pass(0.4);
  const s_Part open = Pass(0.4);
  // The door was open until now. The 2 frames right after this must still be loud, as the wall
  // closes in gradually, and one second later the change is complete.
  rooms->FindPortal({{0, 0, 1}, 0.2f})->SetDefault();
  const s_Part closing = Pass(0.04);
  Pass(1);
  const s_Part closed = Pass(0.4);
  Finish();
  EXPECT_GT(Loudness(open), 2 * Loudness(closed));
  EXPECT_GT(Brightness(open), 1.5f * Brightness(closed));
  EXPECT_GT(Loudness(closing), 1.5f * Loudness(closed)) << "it takes its time";
  ear->Release();
  source->Release();
  SNDEXT_SC_UnloadScene();
  COM_ISNDSEC_release(scene);
}

TEST_F(Hearing, WhatMattersWinsTheChannels) {
  const s_SNDS_InitData one_channel = {0, 0, 0, 1};
  SNDS_Restart(&one_channel);
  Play(2, 1, {0, 5, 0}, 0x300);
  Pass(0.2);
  const s_Part before = Pass(0.4);
  // Farther away but of higher priority, so it must take the one channel. The pitches differ,
  // which lets Tone tell the two apart.
  Play(3, 2, {0, 40, 0}, 0xD00);
  Pass(0.2);
  const s_Part during = Pass(0.4);
  // The loop that had lost its channel is still wanted, so it must come back without being played
  // again.
  g_places.erase(2);
  Pass(0.4);
  const s_Part after = Pass(0.4);
  Finish();
  EXPECT_GT(Tone(before, 300), 1000);
  EXPECT_LT(Tone(during, 300), Tone(before, 300) / 10) << "its echo alone";
  EXPECT_GT(Tone(during, 3000), 200);
  EXPECT_GT(Tone(after, 300), 1000);
}

TEST_F(Hearing, AShotIsHeardWhileAllChannelsRingOut) {
  const s_SNDS_InitData one_channel = {0, 0, 0, 1};
  SNDS_Restart(&one_channel);
  Play(4, 1, {0, 5, 0}, 0xD00);
  Pass(0.1);
  Play(6, 2, {0, 5, 0}, 0xD00);
  Pass(0.1);
  // Runs from 0.2 to 0.4 seconds, while the first sound, 0.5 long, would still be ringing. The
  // priorities are equal, so the newer one must win.
  const s_Part second = Pass(0.2);
  Finish();
  EXPECT_GT(Tone(second, 200), 1000);
}

TEST_F(Hearing, AStepIsHeardOverAShotThatRingsOutButNotOverABurst) {
  const s_SNDS_InitData one_channel = {0, 0, 0, 1};
  SNDS_Restart(&one_channel);
  s_Part steps[2];
  for (const bool is_burst : {false, true}) {
    // The single sound has 0.1 of its 0.5 seconds left when the step comes; the burst repeats a
    // shot of 0.1 seconds and is still firing then.
    is_burst ? Play(7, 1, {0, 5, 0}, SNDS_PRIO_SHOT, 10) : Play(4, 1, {0, 5, 0}, SNDS_PRIO_SHOT);
    Pass(0.4);
    Play(6, 2, {0, 5, 0}, SNDS_PRIO_BODY);
    Pass(0.1);
    // The flag serves as the index: 0 is the step after the single shot, 1 the step during the
    // burst.
    steps[is_burst] = Pass(0.3);
    Pass(1);
  }
  Finish();
  EXPECT_GT(Tone(steps[false], 200), 1000);
  EXPECT_LT(Tone(steps[true], 200), Tone(steps[false], 200) / 3);
}

TEST_F(Hearing, WhatStrikesTogetherIsHeardOnce) {
  Play(4, 1, {0, 5, 0});
  const s_Part one = Pass(0.4);
  Pass(1);
  // Nine kinds within 0.8 metres, all started in the same frame. Added up, they would be about
  // nine times as loud as one; the limit is 1.2 times.
  for (u32 pellet = 0; pellet < 9; pellet++) Play(4, 10 + pellet, {static_cast<float>(pellet) * 0.1f, 5, 0});
  const s_Part nine = Pass(0.4);
  Finish();
  EXPECT_LT(Loudness(nine), 1.2f * Loudness(one));
}

TEST_F(Hearing, ABarrageStaysWithinTheLimits) {
  // Twenty blasts, each recorded at full scale, in a row from x = -20 to 19.9. Their plain sum
  // would be far beyond 16 bits.
  for (u32 i = 0; i < 20; i++) Play(6, 100 + i, {static_cast<float>(i) * 2.1f - 20, 2, 0});
  const s_Part all = Pass(0.6);
  Finish();
  int cut = 0;
  for (size_t i = all.from; i < all.to; i++) cut += std::abs(sides[0][i]) >= 32767;
  EXPECT_GT(Loudness(all), 10000);
  EXPECT_LT(cut, 300) << "of 26,000 samples";
}

}  // namespace

TEST(Recordings, TakeNoMoreMemoryThanTheyMay) {
  constexpr u32 CHANNELS = 250, FRAMES = 200;
  // Made with a head for one channel, which is then patched to say 250: the count at byte 22, the
  // bytes per second at 28 and the bytes per frame at 32. These must agree with each other, here
  // 500 bytes a frame.
  std::string wav = Wav(CHANNELS * FRAMES, Noise);
  const auto patch = [&](size_t at, u32 value, size_t bytes) { memcpy(&wav[at], &value, bytes); };
  patch(22, CHANNELS, 2);
  patch(28, RATE * CHANNELS * 2, 4);
  patch(32, CHANNELS * 2, 2);
  const auto decode = [&](size_t most) { return DecodeRecording({wav.begin(), wav.end()}, false, false, most); };
  // The limit counts the values that are kept: 50,000 in the file become 200, which just fits. One
  // less, and nothing is returned except too_long.
  EXPECT_EQ(decode(FRAMES).values.size(), FRAMES) << "so many channels are heard as one";
  EXPECT_TRUE(decode(FRAMES - 1).too_long);
  EXPECT_TRUE(decode(FRAMES - 1).values.empty());
}

TEST(Recordings, MayHoldFractions) {
  constexpr u8 FRACTIONS = 3;
  s_ByteWriter wav;
  SND_WriteWaveHead(&wav, RATE, 1, 32, 3 * sizeof(float));
  wav.bytes[20] = FRACTIONS;
  for (const float value : {0.5f, -0.25f, 2.0f}) wav.F32(value);
  // 1.0 is full scale, so 2.0 lies beyond it and must stop at 32767 instead of wrapping round to a
  // negative value.
  EXPECT_EQ(DecodeRecording(wav.bytes, false, false, 3).values, (std::vector<i16>{16384, -8192, 32767}));
}
