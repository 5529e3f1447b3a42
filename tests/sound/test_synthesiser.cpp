// The recordings that are made from a text.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>

#include "tests/temporary_game.h"

namespace {

// Runs mkdata as its own process on a single recordings.txt and judges the wave and lip files that
// come out by their numbers. Make writes the text, starts the tool, keeps its exit status in
// failed and returns its messages; Samples then reads what that run left under the same root, so
// it is of use only after a Make. One test reads the messages, the others measure loudness, jumps,
// pauses and lip movement.
class Synthesiser : public c_TemporaryGame {
 protected:
  // Builds the data of a game that has these recordings alone; gives what was said of them.
  std::string Make(const std::string& text) {
    const std::string sources = root + "/sources", said = root + "/said.txt";
    const auto tool = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "mkdata";
    Put(sources + "/snd2/recordings.txt", text);
    // Standard error is redirected after standard output, so both land in said.txt; in the other
    // order Make would miss the messages of errors.
    const std::string command = "'" + tool.string() + "' " + sources + " " + root + "/made > " + said + " 2>&1";
    failed = std::system(command.c_str()) != 0;
    return Get(said);
  }
  std::vector<i16> Samples(const std::string& name) const {
    const std::string file = Get(root + "/made/snd2/" + name + ".wav");
    // A plain wave file has 44 bytes of header, then two bytes a sample. A file that isn't there
    // reads as empty and gives no samples.
    std::vector<i16> samples(file.size() > 44 ? (file.size() - 44) / 2 : 0);
    if (!samples.empty()) memcpy(samples.data(), file.data() + 44, samples.size() * 2);
    return samples;
  }
  bool failed = false;
};

TEST_F(Synthesiser, NamesTheLineThatIsWrong) {
  const std::pair<const char*, const char*> cases[] = {
      {"sound a 1\n noise lwo 300\n", "recordings.txt(2): unknown word \"lwo\""},
      {"\n noise low 300\n", "recordings.txt(2): a recording starts with \"sound\""},
      {"sound a 1\n tone 300\n tone decay 1\n", "recordings.txt(3): a number is missing"},
      {"sound a 1\n noise low 99999\n", "recordings.txt(2): a number lies outside"},
      {"sound a 1\n saw decay 1 tune 0.2 A2 H3\n", "recordings.txt(2): \"H3\" is no note"},
      {"sound a 1\n saw decay 1 tune 0.2 A2+\n", "recordings.txt(2): \"A2+\" is no note"},
      {"sound a 1000\n noise\n", "recordings.txt(1): a number lies outside"},
  };
  for (const auto& [text, expected] : cases) {
    const std::string said = Make(text);
    EXPECT_TRUE(failed) << text;
    EXPECT_NE(said.find(expected), std::string::npos) << said;
  }
}

// What is louder would be cut off, and a step at the seam of a loop is a click.
TEST_F(Synthesiser, KeepsBelowTheLimitAndClosesLoops) {
  const std::string said = Make(
      "sound hum 0.5 loop\n tone 101.3 wobble 0.9 3.3\n noise low 60 gain 4\n"
      "sound bursts 0.5 loop\n tone 90 rise 0.05 decay 0.4 at 0.3 times 3 0.1\n echo 0.13 0.5\n"
      "sound wide 0.5 loop stereo\n noise low 80 side -1\n tone 70 side 1\n"
      "sound blast 0.5 loop\n noise low 5000 100 decay 0.5 gain 50\n tone 50 gain 80\n press 20\n");
  ASSERT_FALSE(failed) << said;
  for (const auto& [name, channels] : {std::pair("hum", 1u), {"bursts", 1}, {"wide", 2}, {"blast", 1}}) {
    const std::vector<i16> s = Samples(name);
    // Half a second at 44100 a second is 22050 values, twice that in stereo. The seam below is
    // read from the end of s, which an empty one doesn't have.
    ASSERT_EQ(s.size(), 22050 * channels) << name;
    int loudest = 0, step = 0, seam = 0;
    for (size_t i = 0; i < s.size(); i++) {
      loudest = std::max(loudest, std::abs(s[i]));
      // Left and right alternate, so the neighbour in stereo is two values back; one back would
      // compare the sides with each other.
      if (i >= channels) step = std::max(step, std::abs(s[i] - s[i - channels]));
    }
    for (size_t c = 0; c < channels; c++) seam = std::max(seam, std::abs(s[c] - s[s.size() - channels + c]));
    EXPECT_NEAR(loudest, 0.7 * 32767, 2) << name;
    EXPECT_LE(seam, step) << name;
  }
}

TEST_F(Synthesiser, SpeaksForTheWholeTimeAndRestsBetweenSentences) {
  const std::string said = Make("sound a 3\n saw 140 110 at 0.1 for 2.8 says They come! Take the jeep.\n");
  ASSERT_FALSE(failed) << said;
  const std::vector<i16> s = Samples("a");
  std::string heard;  // in steps of a tenth of a second
  for (size_t from = 0; from + 4410 <= s.size(); from += 4410) {
    const auto loud = [](i16 value) { return std::abs(value) > 1500; };
    heard += std::any_of(&s[from], &s[from] + 4410, loud) ? 's' : ' ';
  }
  // Three quiet tenths are the pause. The next check allows at most two ahead of the first sound,
  // so the start can't be taken for it.
  const size_t rest = heard.find("   ");
  EXPECT_LT(heard.find('s'), 3u) << heard;
  EXPECT_GT(heard.rfind('s'), 26u) << heard;
  ASSERT_LT(rest, heard.rfind('s')) << heard;
  EXPECT_EQ(heard.find("   ", heard.find('s', rest)), std::string::npos) << heard;

  std::istringstream file(Get(root + "/made/snd2/a.xtl"));  // what moves his lips
  std::string head, version, rate;
  size_t steps = 0;
  file >> head >> version >> rate >> steps;
  EXPECT_EQ(head + version + rate, "xtl1fps");
  const std::vector<float> lips(std::istream_iterator<float>(file), {});
  ASSERT_GT(lips.size(), 26 * steps / 10);
  EXPECT_GT(*std::max_element(lips.begin(), lips.end()), 0.7f);
  // The middle of the pause: with 25 values a second and a rest at 12 it is 13 * 25 / 10, value
  // 32.
  EXPECT_EQ(lips[(rest + 1) * steps / 10], 0);
  EXPECT_TRUE(file.eof()) << "numbers alone";
}

}  // namespace
