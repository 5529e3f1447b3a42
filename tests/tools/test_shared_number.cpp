// What the number counts by which builds that understand each other know it.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "tests/temporary_game.h"

namespace {

constexpr const char* TABLE = "game/core/messages/messages.def";
// s_Shot holds an s_Point by value but only points to an s_World, so a change in the first has to
// count and one in the second must not.
constexpr const char* HEADER = R"(
constexpr u32 PLAYER_BITS = 12;
enum : u32 { SHOT_HIT = 1 };
struct s_Point {
  float x = 0;
  float Length() const { return x; }
};
struct s_Shot {
  u32 shooter = 0;  // who
  s_Point to;
  const s_World* world = nullptr;
};
struct s_World {
  int size = 0;
};
template <class IO>
void Layout(IO& io, s_Shot& shot);
)";
// Little of this stands in the message's own Layout: that calls the Layout of s_Point, which calls
// Pack, which uses STEPS, and it hands the rest to Tail. Greet writes bits with no Layout at all,
// and Count touches no stream.
constexpr const char* SOURCE = R"(
namespace {
constexpr float STEPS = 8;
u32 Pack(float x) { return x * STEPS; }
void Tail(auto& out, s_Shot& shot) {
  if (shot.shooter == SHOT_HIT) out.Value(shot.shooter);
}
}  // namespace
template <class IO>
static void Layout(IO& io, s_Point& point) {
  io.Bits(Pack(point.x), 16);
}
template <class IO>
void Layout(IO& io, s_Shot& shot) {
  io.Bits(shot.shooter, PLAYER_BITS);
  Layout(io, shot.to);
  Tail(io, shot);
}
void c_Server::Msg_Shot(const s_Shot& shot) {
  Play(shot);
}
void Greet() {
  s_GNT_Message<8> hello(SRV_HELLO);
  hello.WriteBits(5, 3);
}
int Count(const s_World& world) { return world.size; }
)";

}  // namespace

class SharedNumber : public c_TemporaryGame {
 protected:
  // The list of files goes to the shell as it is, so a caller may pass a command in $( ) that
  // finds them.
  std::string GetText(const std::string& files) {
    const std::string command = "awk -f cmake/shared_text.awk " + files + " > " + root + "/text";
    EXPECT_EQ(std::system(command.c_str()), 0);
    return Get(root + "/text");
  }
  std::string GetTextOf(const std::string& header, const std::string& source) {
    Put(root + "/a.def", "SRV_MSG(1, SHOT, ORDERED, c_Server::Msg_Shot)\n");
    Put(root + "/a.h", header);
    Put(root + "/a.cpp", source);
    return GetText(root + "/a.def " + root + "/a.h " + root + "/a.cpp");
  }
};

TEST_F(SharedNumber, CountsWhateverAMessageCarriesAndNothingElse) {
  const std::string before = GetTextOf(HEADER, SOURCE);
  const struct {
    const char *from, *to;
    bool counts;
  } changes[] = {
      {"PLAYER_BITS = 12", "PLAYER_BITS = 11", true},
      {"SHOT_HIT = 1", "SHOT_HIT = 2", true},
      {"u32 shooter = 0;", "u16 shooter = 0;", true},
      {"float x = 0;", "float x = 0, y = 0;", true},
      {"STEPS = 8", "STEPS = 9", true},
      {"return x * STEPS", "return 1 + x * STEPS", true},
      {"out.Value(", "out.Packed(", true},
      {"(Pack(point.x), 16)", "(Pack(point.x), 17)", true},
      {"hello.WriteBits(5, 3)", "hello.WriteBits(5, 4)", true},
      {"// who", "// who fired", false},
      {"int size = 0;", "i64 size = 0;", false},
      {"return world.size;", "return 2 * world.size;", false},
  };
  for (const auto& change : changes) {
    std::string header = HEADER, source = SOURCE;
    // The text to change is looked for in the header first and otherwise taken to be in the
    // source. A text found in neither would make replace throw, so an outdated row cannot pass
    // unnoticed.
    std::string& text = header.find(change.from) == header.npos ? source : header;
    text.replace(text.find(change.from), strlen(change.from), change.to);
    EXPECT_EQ(GetTextOf(header, source) != before, change.counts) << change.to;
  }
}

TEST_F(SharedNumber, CountsEachLineOfTheGameThatWritesToAStream) {
  constexpr std::string_view OPERATIONS[] = {"io.Bits(",    "io.Packed(",   "WriteBits(",   "ReadBits(",
                                             "ReadString(", "PackedFloat(", "PackedVector("};
  // A statement may be broken over lines in one text and not in the other. Without spaces and line
  // ends both read the same, and a search can run across what were several lines.
  const auto without_blanks = [](std::string text) {
    std::erase_if(text, [](char c) { return c == ' ' || c == '\n'; });
    return text;
  };
  const std::string counted =
      without_blanks(GetText(std::string(TABLE) + " $(find game -name '*.h' -o -name '*.cpp')"));
  for (const auto& file : std::filesystem::recursive_directory_iterator("game")) {
    if (file.path().extension() != ".h" && file.path().extension() != ".cpp") continue;
    std::ifstream lines(file.path());
    for (std::string line; std::getline(lines, line);) {
      const auto is_there = [&](std::string_view operation) { return line.find(operation) != line.npos; };
      if (std::ranges::none_of(OPERATIONS, is_there)) continue;
      // The comment is cut off first; a line without one stays whole, because find then gives
      // npos. A line that was nothing but a comment becomes empty, which is found in any text.
      line = without_blanks(line.substr(0, line.find("//")));
      EXPECT_NE(counted.find(line), counted.npos) << file.path() << ": " << line;
    }
  }
}
