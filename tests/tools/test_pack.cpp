// What the packer gives away of a designer's folder.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "engine/files/archive.h"
#include "tests/temporary_game.h"

// Runs the pack tool as its own process on small folders and judges its exit status, its messages
// and, in one test, the archive itself. Run takes the tool's name, so scrc and mkdata can prepare
// or compare what is packed. Maps are described by a usermap.ini and packed into the folder for
// writing, from where the game's own file functions can load them. A thing that players merely
// lack is told of, while a broken script or scene makes the tool fail.
class Packer : public c_TemporaryGame {
 protected:
  // Answers what the tool has said.
  std::string Run(const std::string& tool, const std::string& arguments) {
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / tool;
    failed = std::system(("'" + program.string() + "' " + arguments + " > " + root + "/said 2>&1").c_str()) != 0;
    return Get(root + "/said");
  }
  bool failed = false;
};

TEST_F(Packer, LeavesOutWhatTheEditorKeepsForItsDesigner) {
  // One of these four is the scene itself; unsaved states, numbered or not, and backups mustn't be
  // counted.
  for (const char* file : {"hill.sco", "hill_unsaved.sco", "hill_unsaved2.sco", "backup/hill/ks2_save_backup1.sco"})
    Put(root + "/game/levels/hill/" + file, "scene");
  EXPECT_TRUE(Run("pack", root + "/a.cbf " + root + "/game").starts_with("1 files,"));
}

TEST_F(Packer, CompilesTheScriptsOfAMapAndNamesWhatNobodyReads) {
  const std::string map = root + "/map", mode = map + "/ini/mp/modes/hill";
  const std::string pack = "--map " + Written("hill.jt2m") + " " + map;
  Put(map + "/usermap.ini",
      "[MpMap]\nsco = levels\\range\\range.sco\nname = hill\nusermapid = 17\n"
      "[hill]\nscript = ini\\mp\\modes\\hill\nlimitpl = 16, 0\n");
  // horn.c has no OnEvent, so it is only a part of jeep.c and gets no program. vehicle.h is not
  // put into the map and has to be found elsewhere.
  Put(map + "/g/vehicles/jeep.c",
      "#include \"../cars/vehicle.h\"\n#include \"horn.c\"\n"
      "int OnEvent(s_GAM_ObjScriptEvent *e) { return Blow(1); }\n");
  Put(map + "/g/vehicles/horn.c", "int Blow(int times) { return times; }\n");
  // The flag tells whether the packer has to name the file. The same name with another ending, as
  // bark.bes has, is no reason to.
  constexpr std::pair<const char*, bool> NEVER_READ[] = {{"g/textures/bark.dds", true},
                                                         {"g/textures/bark.bes", false},
                                                         {"g/textures/new.dds", false},
                                                         {"snd2/genspeech/vb/001aa.ogg", true}};
  for (const auto& [file, lost] : NEVER_READ) Put(map + "/" + file, "the map's");
  Put(mode + ".c", "#include \"mode.h\"\nint OnEvent(s_GM_MP_ModeEvent *e) { return 1 }\n");
  EXPECT_NE(Run("pack", pack).find("hill.c(2,"), std::string::npos);
  EXPECT_TRUE(failed);
  Put(mode + ".c", "#include \"mode.h\"\nint OnEvent(s_GM_MP_ModeEvent *e) { return 1; }\n");
  std::filesystem::create_directory_symlink(map, root + "/link");
  EXPECT_EQ(Run("scrc", root + "/link"), "g\\vehicles\\jeep.scr\nini\\mp\\modes\\hill.scr\n")
      << "only those of the folder";
  const std::string program = Get(mode + ".scr");
  // The source is right by now, so pack has to replace this by a fresh program; the size at the
  // end is compared with the one scrc made.
  Put(mode + ".scr", "compiled long ago");
  std::string said = Run("pack", pack);
  // Some messages have backslashes in their paths; with one kind of stroke the checks below fit
  // them all.
  std::ranges::replace(said, '\\', '/');
  EXPECT_FALSE(failed);
  EXPECT_TRUE(said.starts_with("not packed, each player's game has to have it: levels/range/range.sco\n")) << said;
  const std::string why = "\nnever read, since the game has its own: ";
  EXPECT_NE(said.find(why + "g/vehicles/jeep.c\n"), said.npos) << said;
  for (const auto& [file, lost] : NEVER_READ) EXPECT_EQ(said.find(why + file + "\n") != said.npos, lost) << file;
  EXPECT_NE(said.find("\nnobody can enter, it has no respawn points: levels/range/range.sco\n"), said.npos) << said;
  EXPECT_NE(said.find("\n12 files,"), said.npos) << said;
  // The scene that isn't packed, three files never read, the lack of respawn points and the
  // closing count.
  EXPECT_EQ(std::ranges::count(said, '\n'), 6) << said;
  ASSERT_EQ(BF_LoadBF("hill.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  EXPECT_EQ(Read("ini\\mp\\modes\\hill.scr").size(), program.size());
}

TEST_F(Packer, RefusesAMapWhoseModeHasNoProgram) {
  const std::string map = root + "/map";
  for (const auto& [program, why] : {std::pair("", "hill, the script of its game mode, is missing"),
                                     std::pair("no program", "hill, the script of its game mode, can't be used")}) {
    Put(map + "/usermap.ini",
        "[MpMap]\nsco = levels\\ford\\ford.sco\nname = hill\nusermapid = 17\n"
        "[hill]\nscript = ini\\mp\\modes\\hill.c\nlimitpl = 16, 0\n");
    // Empty stands for no file at all. That case has to come first, since nothing is removed
    // between the two.
    if (*program) Put(map + "/ini/mp/modes/hill.scr", program);
    const std::string said = Run("pack", "--map " + Written("hill.jt2m") + " " + map);
    EXPECT_TRUE(failed);
    EXPECT_NE(said.find(why), said.npos) << said;
  }
}

TEST_F(Packer, NamesTheModelsAndFilmsThatOnlyTheDesignerHas) {
  const auto game = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../run";
  std::string scene = Get((game / "levels/range/range.sco").string());
  const size_t model = scene.find("crate.bes");
  ASSERT_NE(model, scene.npos);
  // Both words have five letters, so lengths and places stored in the scene stay right. The new
  // name leads to a model that is neither in the map nor in the game.
  Put(root + "/map/levels/hügel/hügel.sco", scene.replace(model, 5, "shrub"));
  Put(root + "/map/usermap.ini",
      "[MpMap]\nsco = levels\\hügel\\hügel.sco\nname = hügel\nusermapid = 17\n"
      "[dm]\nscript = ini\\mp\\modes\\dm\nlimitpl = 16, 0\n");
  Put(root + "/map/levels/hügel/end.ced", "film");
  // The script names two files of the film. Only end.ced is in the map, so end.manm alone may be
  // told of.
  Put(root + "/map/levels/hügel/end.c",
      "int OnEvent(void *e) {\n"
      "  return SC_CedMovie_Play(\"levels\\\\hügel\\\\end.ced\", \"levels\\\\hügel\\\\end.manm\");\n}\n");
  const std::string said = Run("pack", "--map " + Written("hill.jt2m") + " " + root + "/map");
  EXPECT_FALSE(failed);
  EXPECT_NE(said.find("missing, players don't see this film: levels\\hügel\\end.manm\n"), said.npos) << said;
  EXPECT_EQ(said.find("end.ced"), said.npos) << "it is packed: " << said;
  EXPECT_NE(said.find("\nmissing, players see a marked box in its place: g\\objects\\shrub.bes\n"), said.npos) << said;
}

TEST_F(Packer, RefusesAMapWhoseWalkableAreaCrossesItself) {
  const std::string level = root + "/map/levels/hill/hill.sco";
  Put(root + "/sources/levels/hill/hill.scene", "scene hill\nwalk shore 0  0 0  9 0  9 9  0 9\n");
  Put(root + "/sources/usermap.ini",
      "[MpMap]\nsco = levels\\hill\\hill.sco\nname = hill\nusermapid = 17\n"
      "[dm]\nscript = ini\\mp\\modes\\dm\nlimitpl = 16, 0\n");
  // The map folder takes the place of the made one, so the built scene lies where pack looks for
  // it.
  Run("mkdata", root + "/sources " + root + "/map");
  std::string scene = Get(level);
  // The corners are listed as the numbers 3 to 6, four bytes each with the lowest first. The
  // length is given because the text would otherwise end at its first zero byte.
  const size_t corners = scene.find({"\3\0\0\0\4\0\0\0\5\0\0\0\6", 13});
  ASSERT_NE(corners, scene.npos);
  // The order 3 4 5 6 becomes 4 3 5 6: from 9 0 to 0 0, 9 9 and 0 9. The sides from 0 0 to 9 9 and
  // from 0 9 back to 9 0 now cross.
  std::swap(scene[corners], scene[corners + 4]);
  // The second scene breaks off just before the list of corners, so it has to be refused as
  // damaged and not read past its end.
  for (const auto& [text, why] : {std::pair(scene, "AI polygon \"shore\" (9.0 0.0 0.0) crosses itself"),
                                  std::pair(scene.substr(0, corners), "hill.sco is damaged")}) {
    Put(level, text);
    const std::string said = Run("pack", "--map " + Written("hill.jt2m") + " " + root + "/map");
    EXPECT_TRUE(failed);
    EXPECT_NE(said.find(why), said.npos) << said;
  }
}
