// What one hears while others fight 110 m away. Steps and near shots are pure tones here, so that they are found in the
// noise.
#include "bench/play/measure.h"

#include <cmath>
#include <cstring>
#include <fstream>
#include <iterator>

#include "base/bytes.h"
#include "engine/sound/sounds.h"
#include "engine/sound/wave_file.h"
#include "game/script/functions/ai.h"

// Plays one's own steps and shots as pure tones while a crowd fights far off, and writes all that
// is heard into a file. FarFight notes when each such sound begins, and HasTone then looks for its
// tone at that moment. Moments are counted back from the end of the file, so it is read after the
// block that holds the game has ended. SHORT, 8820 samples, is both the length of a recording and
// of the stretch that is searched.
constexpr u32 RATE = 44100, SHORT = RATE / 5;

// In SHORT samples 5000 Hz makes 1000 whole turns and 3000 Hz makes 600, so a step's tone adds
// nothing to the sums for a shot, nor the other way round.
static double Turn(float hertz, size_t i) { return 6.283185307 * hertz * double(i) / RATE; }

// The game takes a recording from here before its own.
static void Record(const std::string& folder, const std::string& name, float hertz) {
  s_ByteWriter wave;
  SND_WriteWaveHead(&wave, RATE, 1, 16, SHORT * 2);
  // A peak of 20000 fits into 16 bits. The way through i16 matters: a negative double has no
  // defined value as u16.
  for (u32 i = 0; i < SHORT; i++) wave.U16(static_cast<u16>(static_cast<i16>(20000 * std::sin(Turn(hertz, i)))));
  std::filesystem::create_directories(folder + "/snd2");
  std::ofstream(folder + "/snd2/" + name + ".wav") << std::string(wave.bytes.begin(), wave.bytes.end());
}

// Of what was heard, the part that begins so many seconds before its end.
static bool HasTone(const std::string& heard, double before_end, float hertz) {
  const size_t from = heard.size() / 4 - size_t(before_end * RATE);
  double a = 0, b = 0;
  for (size_t i = 0; i < SHORT; i++) {
    i16 sides[2];
    memcpy(sides, &heard[(from + i) * 4], sizeof sides);
    a += (sides[0] + sides[1]) * std::sin(Turn(hertz, i));
    b += (sides[0] + sides[1]) * std::cos(Turn(hertz, i));
  }
  // The sine and cosine sums together give the tone's strength wherever in its turn it starts. If
  // both sides added swing by A, the result is A / 2, so A must exceed 600.
  return std::hypot(a, b) / SHORT > 300;
}

static void FarFight(u32 seed) {
  constexpr float STEP = 5000, SHOT = 3000;
  const std::string file = std::filesystem::temp_directory_path() / ("heard_" + std::to_string(getpid()) + ".wav");
  std::vector<std::pair<double, float>> made;  // when, and its tone
  double now = 0;
  {
    c_Game game("far_fights", seed, {"--sound", file});
    for (const char* take : {"", "2", "3"}) Record(game.folder, std::string("step_ground") + take, STEP);
    Record(game.folder, "rifle", SHOT);
    c_GM_player* const walker = Soldier(game, 0, {-20, -88, 0});
    walker->ai->SetScriptMode(true);
    for (u32 i = 0; i < 20 + 10 * (seed % 3); i++) {
      c_GM_player* const man = Soldier(game, 1 + i % 2, {i % 2 ? -50.f : 10.f, 20 + 2 * float(i / 2), 0});
      Toughen(*man);
    }
    BefriendPlayer();
    game.Seconds(10);
    for (int frame = 0; frame < 16 * 25; frame++) {
      const c_Vector3 to(frame / 75 % 2 ? -24 : -16, -88, 0);
      if (frame % 75 == 0) SC_P_Ai_MoveAt(walker->gnt_player, &to, nullptr, 0);
      if (frame % 50 == 0) game.Do("button 1 0.2");
      game.Seconds(0.04f);
      now += 0.04;
      for (const s_PLT_Sound& sound : PLT_SND_Playing()) {
        // A frame lasts 40 ms, so a younger sound began in this one and is noted once.
        if (sound.elapsed_ms >= 40) continue;
        if (sound.name.find("step_") != std::string::npos) made.emplace_back(now, STEP);
        if (sound.name.find("\\rifle") != std::string::npos) made.emplace_back(now, SHOT);
      }
    }
  }
  std::ifstream in(file, std::ios::binary);
  const std::string heard(std::istreambuf_iterator<char>(in), {});
  std::filesystem::remove(file);
  for (const auto& [when, tone] : made)
    Count(tone == STEP ? "steps behind one that a far fight silences" : "one's own shots that a far fight silences",
          !HasTone(heard, now - when + 0.04, tone));
}

int main(int count, char** words) { return Measure(count, words, {{"far_fight", 3, FarFight}}); }
