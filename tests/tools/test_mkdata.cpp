// What the builder of the game's data tells those who make levels.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "engine/core/texts.h"
#include "tests/temporary_game.h"

namespace {

// Writes small projects into a fresh folder, runs mkdata on them as its own process and judges its
// exit status, its messages and the files it makes. Write fills the sources, Make runs the tool,
// sets failed and returns what was said, and the results are read from the folder made. Many tests
// call Make several times on the same folders, and what an earlier run left there decides what the
// next one does, so the order of writes and runs matters.
class DataBuilder : public c_TemporaryGame {
 protected:
  void Write(const std::string& file, const std::string& text) { Put(root + "/sources/" + file, text); }
  // Builds the data; gives what was said.
  std::string Make(const std::string& before = "") {
    const std::string said = root + "/said.txt";
    const auto tool = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "mkdata";
    const std::string folders = root + "/sources " + root + "/made " + root + "/write";
    // What is given in before runs in the same shell ahead of the tool, so limits and traps set
    // there hold for it.
    const std::string command = before + "'" + tool.string() + "' " + folders + " > " + said + " 2>&1";
    failed = std::system(command.c_str()) != 0;
    return Get(said);
  }
  bool failed = false;
};

TEST_F(DataBuilder, NamesFileLineAndTheWordThatWasMeant) {
  const std::string scene = "levels/hill/hill.scene", model = "levels/hill/crate.bes";
  const std::string right_scene =
      "scene hill\nmodel a levels\\hill\\crate script guard\nplayer b script guard\narea c 1 1 1 script "
      "guard\n";
  const std::string right_model = "bes 1\nmaterial 1 g\\planks C-\nnode object crate\n  use 1\n  box 1 1 1\nend\n";
  // Empty files will do: what is told about textures below goes by their names and endings.
  Write("g/planks.tga", "");
  Write("g/photo.png", "");
  Write("levels/hill/data/hill/scripts/guard.c", "int OnEvent(s_GAM_PlScriptEvent *e) { return 1; }\n");
  Write("levels/hill/data/hill/scripts/guard.scr", "compiled by hand, long ago");
  Write(scene, right_scene);
  Write(model, right_model);
  EXPECT_EQ(Make(), "game data: 5 of 5 files made\n");
  EXPECT_FALSE(failed);
  Write("scripts/sentry.c", "int OnEvent(s_GAM_PlScriptEvent *e) { return 1; }\n");
  Write(scene, "scene hill\nmodel a levels\\hill\\crate script sentry\narea c 1 1 1 script sentry\n");
  Make();
  EXPECT_FALSE(failed) << "a script for all levels";
  // A script for all levels is stored by its path; CurLev: stands before one from the level's own
  // folder.
  const std::string made = Get(root + "/made/levels/hill/hill.sco");
  EXPECT_TRUE(made.find("scripts\\sentry.c") != made.npos && made.find("CurLev:") == made.npos);
  Write(scene, right_scene);

  const struct {
    std::string file, right, wrong, told;
  } cases[] = {
      {scene, "hill\\crate", "hill\\crtae", "(2): there is no model levels\\hill\\crtae; did you mean 'crate.bes'?"},
      {scene, "a levels\\hill\\crate script guard", "a levels\\hill\\crate script gard",
       "(2): there is no script levels/hill/data/hill/scripts/gard; did you mean 'guard.scr'?"},
      {scene, "b script guard", "b script gaurd",
       "(3): there is no script levels/hill/data/hill/scripts/gaurd; did you mean 'guard.scr'?"},
      {scene, "c 1 1 1 script guard", "c 1 1 1 script guards",
       "(4): there is no script levels/hill/data/hill/scripts/guards; did you mean"},
      {scene, "player b", "playr b", "(3): unknown word \"playr\"; did you mean 'player'?"},
      {model, "g\\planks", "g\\plank", "(2): there is no texture g\\plank; did you mean 'planks"},
      {model, "g\\planks", "g\\photo", "(2): g/photo.png is no texture: the game reads tga, bmp and dds"},
      {model, "  box", "  bos", "(5): unknown word \"bos\"; did you mean 'box'?"},
      {model, "node object", "node objekt", "(3): there is no kind of node \"objekt\"; did you mean 'object'?"},
      {model, "node object crate", "node object crate rto 0 0 9",
       "(3): \"rto\" has no place here; did you mean 'rot'?"},
  };
  for (const auto& c : cases) {
    const std::string right = c.file == scene ? right_scene : right_model;
    std::string text = right;
    // Changes the first place only. The right words have to occur in the text, since replace
    // throws on npos.
    Write(c.file, text.replace(text.find(c.right), c.right.size(), c.wrong));
    const std::string said = Make();
    EXPECT_TRUE(failed) << c.wrong;
    EXPECT_NE(said.find(c.file + c.told), std::string::npos) << said;
    // Without this the next case could have two mistakes at once.
    Write(c.file, right);
  }
}

// The game gets along without: a project that was built yesterday is built today.
TEST_F(DataBuilder, TellsOfNumbersThatNameNothing) {
  Write("levels/hill/crate.bes", "bes 1\nnode object crate\n  box 1 1 1\nend\n");
  Write("snd2/core.txt", "; shots\n4001 -\n");
  // The mark has a literal of its own, since the digits of 12001 would be read as part of its last
  // escape.
  Write("ini/txt/texts.txt",
        "\xEF\xBB\xBF"
        "12001 Sling\n12002@1,0,0 Throw it\n");
  // The first line is a comment, so its missile 9 mustn't be told of. The rest declares ammunition
  // 2, missile 4, written as 04, and weapon 3.
  const std::string weapons =
      "// `w_b_shot 0 9 0 was tried\n`a_ammotype 2 0 10 1 1\n`m_new 04\n`w_new 3\n 12001 0 `w_model sling\n";
  const std::string mode = "`w_magazine 0 2 8 1 `w_b_new 0 12002 `w_b_shot 0\n4 0 `w_b_shot_snd 4001 0 0\n";
  // Of the three numbers of ammo the first is looked up as ammunition and the last as a weapon. A
  // name is either plain words or the number of a text.
  const std::string items = "[1]\nweap = 3 ; the sling\nname = Sling of old\n[2]\nammo = 2, 5, 3\nname = 12001\n";
  const std::string scene = "scene hill\nmodel a levels\\hill\\crate item 2\n";
  // Numbers that name nothing are told of but don't make the build fail, so each call expects
  // success.
  const auto make = [&](const std::string& more_weapons, const std::string& more_items, const std::string& more_scene) {
    Write("ini/weapons.txt", weapons + mode + more_weapons);
    Write("ini/items.txt", items + more_items);
    Write("levels/hill/hill.scene", scene + more_scene);
    const std::string said = Make();
    EXPECT_FALSE(failed) << said;
    return said;
  };
  EXPECT_EQ(make("", "", ""), "game data: 6 of 6 files made\n");
  // No build comes between this and the next check: the made file has to follow its source by
  // itself.
  Write("ini/txt/texts.txt", "12001 Sling\n12002 Swing it\n");
  EXPECT_NE(Get(root + "/made/ini/txt/texts.txt").find("Swing"), std::string::npos) << "F8 takes it without a build";
  // With the sources away only what the last build kept can answer, hence the old words. The
  // @1,0,0 behind the number is no part of them.
  std::filesystem::rename(root + "/sources", root + "/away");
  ASSERT_TRUE(FS_Init((root + "/made").c_str(), Written("").c_str()));
  EXPECT_EQ(std::u16string(WTXT_Get(12002)), u"Throw it") << "a copy of the game has its texts, too";
  std::filesystem::rename(root + "/away", root + "/sources");
  const std::string said = make("`w_b_shot 0 9 0\n`w_new 4 12003 0 `w_magazine 0 7 8 1 `w_b_snd 0 0 4002\n",
                                "[3]\nweap = 5\nammo = 6, 1, 8\n", "model b levels\\hill\\crate item 4\n");
  for (const char* told : {"ini/weapons.txt(8): there is no missile 9", "ini/weapons.txt(9): there is no text 12003",
                           "ini/weapons.txt(9): there is no ammunition 7", "ini/weapons.txt(9): there is no sound 4002",
                           "ini/items.txt(8): there is no weapon 5", "ini/items.txt(9): there is no ammunition 6",
                           "ini/items.txt(9): there is no weapon 8", "levels/hill/hill.scene(3): there is no item 4"})
    EXPECT_NE(said.find(told), said.npos) << told << " in\n" << said;
  // Eight mistakes with a line each and the closing count; one more line would be a false alarm.
  EXPECT_EQ(std::ranges::count(said, '\n'), 9) << said;
}

TEST_F(DataBuilder, NamesInOnesOwnLettersLeadToTheirFiles) {
  const std::string level = "levels/übung/", scripts = level + "data/übung/scripts/";
  Write(level + "übung.scene",
        "scene übung\nmodel a levels\\übung\\hütte script tür\nplayer b script wächter\narea c 1 1 1 script zone\n");
  Write(level + "hütte.bes",
        "bes 1\nmaterial 1 levels\\übung\\grün C-\nnode object hütte\n  use 1\n  box 1 1 1\nend\n");
  Write(level + "pictures.txt", "picture grün 8 8\n");
  // An a with a separate accent, as some systems write file names, while the scene has the single
  // letter ä. Both have to lead to the same file.
  Write(scripts + "wa\u0308chter.c", "#include \"größe.h\"\nint OnEvent(s_GAM_PlScriptEvent *e) { return SIZE; }\n");
  Write(scripts + "größe.h", "#define SIZE 1\n");
  for (const char* name : {"tür", "zone"}) Write(scripts + name + ".c", "int OnEvent(void *e) { return 1; }\n");
  EXPECT_EQ(Make(), "game data: 7 of 7 files made\n");
  const std::string made = Get(root + "/made/" + level + "übung.sco");
  // The made scene has one byte for each letter, FC for ü and E4 for ä. A literal is split where
  // the next letter, b or c, would count as a hexadecimal digit of the escape. The model's script
  // stands behind CurLev:, the area's under its whole path.
  for (const char* file : {"levels\\\xFC"
                           "bung\\h\xFCtte.bes",
                           "CurLev:t\xFCr",
                           "w\xE4"
                           "chter",
                           "\xFC"
                           "bung\\scripts\\zone.c"})
    EXPECT_NE(made.find(file), made.npos) << file;

  // Cyrillic letters have no place among those of the game. While no scene asks for such a file it
  // is passed over with a message, and the build succeeds.
  Write(scripts + "мост.c", "int OnEvent(void *e) { return 1; }\n");
  Write(scripts + "later.c", "int OnEvent(void *e) { return 1; }\n");
  Write(level + "hütte (копия).bes", "bes 1\nmaterial 1 levels\\übung\\зелёный C-\n");
  Write(level + "заметки.txt", "for the author alone");
  Write("levels/камп/pictures.txt", "picture grün 8 8\n");
  std::string said = Make();
  for (const std::string& file :
       {scripts + "мост.c", level + "hütte (копия).bes", std::string("levels/камп/pictures.txt")})
    EXPECT_NE(said.find("mkdata: passed over: " + file + ": the game has no such letters\n"), said.npos) << said;
  EXPECT_FALSE(Get(root + "/made/" + scripts + "later.scr").empty()) << "all else is made";
  EXPECT_FALSE(failed);
  Write(level + "übung.scene", "scene übung\nmodel a levels\\übung\\hütte script мост\n");
  said = Make();
  EXPECT_NE(said.find("übung.scene(2): " + scripts + "мост: the game has no such letters\n"), said.npos) << said;
  EXPECT_TRUE(failed) << "the level wants it";
}

TEST_F(DataBuilder, TakesTheUsualSpellingOfTwoFilesWithTheSameName) {
  Write("ini/größe.txt", "usual");
  // Looks the same but has other bytes, an o and an accent of its own, so both files can lie in
  // one folder though they stand for one made file.
  Write("ini/gro\u0308ße.txt", "copied by another system");
  EXPECT_EQ(Make(),
            "mkdata: passed over: ini/gro\u0308ße.txt: another file of that name has its accents in the usual form\n"
            "game data: 1 of 1 files made\n");
  EXPECT_FALSE(failed);
  EXPECT_EQ(Get(root + "/made/ini/größe.txt"), "usual");
}

TEST_F(DataBuilder, TakesModelsWithTheirEndingAndCutscenesWithoutTheirLength) {
  constexpr size_t LAST_TICK = 24;  // of the cutscene, in its file
  Write("levels/hill/crate.bes", "bes 1\nnode object crate\n  box 1 1 1\nend\n");
  Write("levels/hill/lawn.bes", "bes 1\nnode object lawn\n  tile 4\n  plane 80 40\nend\n");
  Write("levels/hill/hill.scene",
        "scene hill\ncover a levels\\hill\\crate.bes 1 1\nscatter b levels\\hill\\crate.bes 1 0 0 9 9\n"
        "border c levels\\hill\\crate.bes 12 0 0 9 0 9 9\n");
  Write("levels/hill/end.keys", "node wide\n  view 0  0 0 1 to 1 0 1\n  view 100  0 0 1 to 1 0 1\n");
  Make();
  EXPECT_FALSE(failed);
  EXPECT_EQ(Get(root + "/made/levels/hill/hill.sco").find(".bes.bes"), std::string::npos);
  // The plane of 80 by 40 lies around its middle, so a corner is at 40 20. The tile of 4 gives its
  // place in the picture: 40 / 4 is 10 and -20 / 4 is -5.
  EXPECT_NE(Get(root + "/made/levels/hill/lawn.bes").find("v 40 20 0 10 -5"), std::string::npos) << "its picture";
  u32 last = 0;
  // The temporary string lives until the end of the statement, long enough for the copy. substr
  // throws if the file ends before the offset.
  memcpy(&last, Get(root + "/made/levels/hill/end.ced").substr(LAST_TICK).data(), sizeof last);
  // The last view at 100 gives 100 * 160 ticks; counted from zero, the last one is 15999.
  EXPECT_EQ(last, 100 * 160 - 1u);
}

// Some editors put it in front of each text.
TEST_F(DataBuilder, PassesOverAByteOrderMark) {
  const std::string mark = "\xEF\xBB\xBF";
  Write("levels/hill/hill.scene", mark + "scene hill\n");
  Write("levels/hill/crate.bes", mark + "bes 1\nnode object crate\n  box 1 1 1\nend\n");
  Write("levels/hill/end.keys", mark + "node wide\n  at 0  0 0 1\n");
  Write("levels/hill/pictures.txt", mark + "picture planks 8 8\n");
  Write("g/a.moves", mark + "pose stand\nmove walk 1\nat 0 stand\n");
  Write("snd2/recordings.txt", mark + "sound steps 1\ntone 440\n");
  Write("g/people.faces", mark + "smile 1\n");
  EXPECT_EQ(Make(), "game data: 7 of 7 files made\n");
  EXPECT_EQ(Get(root + "/made/g/people.dat").find(mark), std::string::npos);
}

TEST_F(DataBuilder, LipsDrawnByHandComeBeforeThoseOfTheVoice) {
  Write("snd2/recordings.txt", "sound a 1\nsaw 140 110 for 0.4 says Hello.\nsaw 140 110 at 0.5 says Go.\n");
  ASSERT_EQ(Make(), "game data: 1 of 1 files made\n");
  const std::string made = Get(root + "/made/snd2/a.xtl"), first = made.substr(made.find("fps 25\n") + 7, 50);
  // Any digit but 0 is a movement. The first voice speaks from the start until 0.4; if the lips of
  // the second replaced its own, the start would be still.
  EXPECT_NE(first.find_first_not_of("0. "), first.npos) << "who speaks twice moves them twice";
  Write("snd2/a.xtl", "xtl 1\n0.5\n");
  // Both sources lead to snd2/a.xtl, and the drawn one has to win.
  EXPECT_EQ(Make(), "game data: 2 of 2 files made\n");
  EXPECT_EQ(Get(root + "/made/snd2/a.xtl"), "xtl 1\n0.5\n");

  Write("snd2/b.xtl", "xtl 1\n0.6\n");
  Make();
  std::filesystem::remove(root + "/sources/snd2/a.xtl");
  // The drawn copy mustn't stay once its source is gone, although recordings.txt hasn't changed.
  Make();
  EXPECT_EQ(Get(root + "/made/snd2/a.xtl"), made) << "the voice's again";
}

TEST_F(DataBuilder, NamesThePartOfAModelThatHoldsTheMistake) {
  Write("levels/hill/wheel.inc", "\nbox 1 1 1\n\nhoop 1 o.2\n");
  Write("levels/hill/cart.bes", "bes 1\nnode object cart\n  part wheel.inc\nend\n");
  const std::string said = Make();
  EXPECT_NE(said.find("levels/hill/wheel.inc(4): \"o.2\" is no number"), said.npos) << said;
}

TEST_F(DataBuilder, TellsAllMistakesOfALevelAtOnce) {
  Write("levels/hill/hill.scene",
        "scene hill\nlight lamp 1 1 1\nplayr me\ndummy a at 0 0 zero\nmodel b levels\\hill\\hut\ndummy \"c\n");
  const std::string said = Make();
  for (const char* mistake :
       {"(2): something is missing; the form is: light NAME R G B RADIUS", "(3): unknown word \"playr\"",
        "(4): \"zero\" is no number", "(5): there is no model", "(6): a text has no closing quotation mark"})
    EXPECT_NE(said.find(mistake), std::string::npos) << mistake << "\n" << said;
}

TEST_F(DataBuilder, LeavesWhatScriptsShareToThem) {
  Write("scripts/sentry.c", "#include \"steps.c\"\nint OnEvent(s_GAM_PlScriptEvent *e) { return Steps(); }\n");
  Write("scripts/steps.c", "int Steps() { return 2; }\n");
  EXPECT_EQ(Make(), "game data: 2 of 2 files made\n");
  EXPECT_EQ(Get(root + "/made/scripts/steps.c"), "int Steps() { return 2; }\n") << "the editor compiles them, too";
  // steps.c stays as it is, but without the include it is a script of its own and lacks OnEvent.
  // What becomes of a file thus depends on the text of others.
  Write("scripts/sentry.c", "int OnEvent(s_GAM_PlScriptEvent *e) { return 2; }\n");
  EXPECT_NE(Make().find("OnEvent"), std::string::npos) << "nobody else needs it";
}

// Those of an earlier version may call what the game has no more, or know its records otherwise.
TEST_F(DataBuilder, CompilesScriptsAnewThatDontFitTheGame) {
  Write("scripts/sentry.c", "int OnEvent(s_GAM_PlScriptEvent *e) { return 1; }\n");
  Make();
  const std::string made = root + "/made/scripts/sentry.scr", program = Get(made);
  // This is newer than its source, so a comparison of times alone would keep it.
  Put(made, "another version's");
  EXPECT_EQ(Make(), "game data: 1 of 1 files made\n");
  EXPECT_EQ(Get(made), program);
  EXPECT_EQ(Make(), "");
}

TEST_F(DataBuilder, MakesAgainWhatFoundNoRoomOnTheDisk) {
  const std::string text(4000, 'x');
  Write("ini/long.txt", text);
  // With XFSZ ignored a write past the limit fails with an error, where the signal would otherwise
  // kill the tool. Programs started by the shell inherit both settings. The 4000 letters exceed
  // the limit whether a block is 512 or 1024 bytes.
  Make("trap '' XFSZ; ulimit -f 2; ");  // longer files end there, as on a full disk
  EXPECT_TRUE(failed);
  // What the failed run left behind mustn't count as made, though the source is unchanged.
  EXPECT_EQ(Make(), "game data: 1 of 1 files made\n");
  EXPECT_EQ(Get(root + "/made/ini/long.txt"), text);
}

TEST_F(DataBuilder, WritesLetterByLetterInPictures) {
  // Both letters take several bytes in UTF-8. Each is 8 wide at size 14, so the second starts at
  // 8, and one word has to give the same picture as two letters drawn apart.
  Write("g/pictures.txt",
        "picture word 16 14\n  text FFFFFF 0 0 14 \"Жế\"\n"
        "picture letters 16 14\n  text FFFFFF 0 0 14 \"Ж\"\n  text FFFFFF 8 0 14 \"ế\"\n");
  EXPECT_EQ(Make(), "game data: 1 of 1 files made\n");
  EXPECT_EQ(Get(root + "/made/g/word.tga"), Get(root + "/made/g/letters.tga"));
}

// Whoever edits the text of a level that he has also saved in the editor would wonder why nothing changes.
TEST_F(DataBuilder, TellsWhichScenesTheEditorHasSaved) {
  Write("levels/hill/hill.scene", "scene hill\n");
  Write("levels/hill/end.keys", "node eye\n  view 0  0 0 2 to 0 9 2\n");
  Make();
  Put(Written("levels/hill/end.ced"), "copied by \"Save scene as\"");
  EXPECT_NE(Make().find("To go back to that, delete " + Written("levels/hill/end.ced")), std::string::npos);
  std::filesystem::remove_all(Written("levels"));
  for (const std::string folder : {"levels", "Levels"}) {  // as it is spelled now, and in older folders
    // Hill is the folder hill of the sources. The path that is told has to be spelled as on the
    // disk, or it would be of no use for deleting where case counts.
    Put(Written(folder + "/Hill/hill.sco"), "saved by hand");
    EXPECT_NE(Make().find("To go back to that, delete " + Written(folder + "/Hill/hill.sco")), std::string::npos);
    std::filesystem::remove_all(Written(folder));
  }
  // No saved scene is left and no source has changed, so there is nothing to say.
  EXPECT_EQ(Make(), "");
}

}  // namespace
