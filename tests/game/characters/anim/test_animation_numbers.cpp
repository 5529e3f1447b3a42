/*
 * Reads the list of a soldier's movements and the header of animation numbers as plain text, and
 * checks that a number with a file in the list belongs to a constant of the same name.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <regex>

#include "base/codepage.h"
#include "base/format.h"

static std::string Read(const char* path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// A wrong number would play another movement without a word.
TEST(AnimationNumbers, BearTheNamesOfTheirFiles) {
  const std::string moves = Read("data/g/anims/system/soldier.moves");
  const std::string numbers = Read("game/characters/anim/animation_numbers.h");
  ASSERT_FALSE(moves.empty() || numbers.empty()) << "run it in the folder of the sources";
  // A closing count is no part of the name: ANIM_WALK_2 = 30, would be looked for as a030_walk. A
  // number without a file passes.
  const std::regex row("ANIM_([A-Z_]*[A-Z])(_[0-9]+)? = ([0-9]+),");
  for (std::sregex_iterator at(numbers.begin(), numbers.end(), row), end; at != end; at++) {
    const std::string number = FMT_Text("a%03d_", std::stoi((*at)[3])), name = number + TXT_Lower((*at)[1]);
    const bool has_file = moves.find(number) != moves.npos;
    EXPECT_TRUE(!has_file || std::regex_search(moves, std::regex(name + "\\b"))) << name;
  }
}
