// What the packer gives away of a designer's folder.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "tests/temporary_game.h"

using Packer = c_TemporaryGame;

TEST_F(Packer, LeavesOutWhatTheEditorKeepsForItsDesigner) {
  for (const char* file : {"hill.sco", "hill_unsaved.sco", "hill_unsaved2.sco", "backup/hill/ks2_save_backup1.sco"})
    Put(root + "/game/levels/hill/" + file, "scene");
  const auto tool = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "pack";
  const std::string command = tool.string() + " " + root + "/a.cbf " + root + "/game > " + root + "/said";
  ASSERT_EQ(std::system(command.c_str()), 0);
  EXPECT_TRUE(Get(root + "/said").starts_with("1 files,"));
}
