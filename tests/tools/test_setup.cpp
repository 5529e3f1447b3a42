// What ./play and ./check do before they build, and the number that friends have to share.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "tests/temporary_game.h"

namespace fs = std::filesystem;

using BuildFolder = c_TemporaryGame;

TEST_F(BuildFolder, IsConfiguredAnewWhenItWasMovedOrCopied) {
  const std::string setup = fs::absolute("cmake/setup.sh"), place = root + "/the game";
  // The false cmake adds one x for each call that begins with --preset and answers all other calls
  // with success and nothing done. It notes the folder it ran in, so that a later setup has
  // something to compare its own folder with.
  Put(root + "/cmake",
      "#!/bin/sh\n[ \"$1\" = --preset ] || exit 0\necho x >> " + root +
          "/configured\n: > build/play/build.ninja\n"
          "printf 'GAME_STRICT:BOOL=OFF\\nCMAKE_HOME_DIRECTORY:INTERNAL=%s\\n' \"$PWD\" > build/play/CMakeCache.txt\n");
  fs::permissions(root + "/cmake", fs::perms::owner_all);
  // This lies inside the build folder, so the last check can tell whether configuring anew emptied
  // it.
  Put(place + "/build/play/saved/profile", "his own");
  const auto count_after_build = [&](const std::string& folder) {
    // The folder with the false cmake comes first in PATH, so the shell finds that one before a
    // real one. With set -eu a failing step ends the shell with a status other than 0.
    const std::string command = "cd '" + folder + "' && PATH=" + root +
                                ":$PATH GAME_STRICT= bash -c 'set -eu; source \"" + setup +
                                "\"; build_preset play game'";
    EXPECT_EQ(std::system(command.c_str()), 0);
    return std::ranges::count(Get(root + "/configured"), 'x');
  };
  EXPECT_EQ(count_after_build(place), 1);
  EXPECT_EQ(count_after_build(place), 1);
  fs::create_directory_symlink(place, root + "/link");
  EXPECT_EQ(count_after_build(root + "/link"), 1) << "the same folder";
  // The count is not reset, so each new place adds one: 1 until here, 2 after the copy, 3 after
  // the move. The copy brings along a cache that still names the old folder.
  fs::copy(place, root + "/copy", fs::copy_options::recursive);
  EXPECT_EQ(count_after_build(root + "/copy"), 2);
  fs::rename(place, root + "/moved");
  EXPECT_EQ(count_after_build(root + "/moved"), 3);
  EXPECT_EQ(Get(root + "/moved/build/play/saved/profile"), "his own");
}

TEST_F(BuildFolder, IsBuiltByAsManyCompilersAsTheFreeMemoryHolds) {
  const auto pretend = [&](const char* program, const std::string& script) {
    Put(root + "/" + program, "#!/bin/sh\n" + script + "\n");
    fs::permissions(root + "/" + program, fs::perms::owner_all);
  };
  pretend("nproc", "echo 16");
  pretend("cmake", "echo $CMAKE_BUILD_PARALLEL_LEVEL > " + root + "/compilers");
  // With 8000000 the play preset is held by the 16 processors and check by the memory, at 10. With
  // 300000 one compiler is left, not none, and an empty answer sets no limit.
  const struct {
    const char *kilobytes_free, *preset, *compilers;
  } cases[] = {
      {"8000000", "play", "16\n"}, {"8000000", "check", "10\n"}, {"300000", "play", "1\n"}, {"", "play", "16\n"}};
  for (const auto& c : cases) {
    // Whatever awk is asked, it prints this, so the machine's own memory plays no part.
    pretend("awk", std::string("echo ") + c.kilobytes_free);
    const std::string command = "unset CMAKE_BUILD_PARALLEL_LEVEL; PATH=" + root +
                                ":$PATH bash -c 'set -eu; source cmake/setup.sh; cd " + root + "; build_preset " +
                                c.preset + " game'";
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(Get(root + "/compilers"), c.compilers) << c.preset << c.kilobytes_free;
  }
}

TEST_F(BuildFolder, WhoHasAddedAModeStillPlaysWithTheOthers) {
  for (const std::string folder : {"/cmake", "/data/ini/mp", "/data/dev/compiler"}) {
    fs::create_directories(root + folder);
    fs::copy("." + folder, root + folder, fs::copy_options::recursive);
  }
  const std::string modes = Data("ini/mp/modes/");
  const auto get_number = [&] {
    EXPECT_EQ(std::system(("'" + root + "/cmake/rules_number.sh' '" + root + "/number'").c_str()), 0);
    return Get(root + "/number");
  };
  const std::string ours = get_number();
  Put(modes + "race.c", "int g_own;");
  Put(modes + "race.ini", "[mode.laps]\nparam0 = int, 1, 9, 3\n");
  EXPECT_EQ(get_number(), ours);
  Put(modes + "dm.c", Get(modes + "dm.c") + "int g_own;");
  EXPECT_NE(get_number(), ours) << "other rules of a mode that all have";
}
