/*
 * Checks scripts that are compiled from files: when a program counts as out of date, how includes
 * are followed, and which source or program is played. Each test makes new folders, writes small
 * sources, points the file system at the folders and removes them at its end. The answer of a
 * script tells which text it was made from. The steps within a test build on each other, because a
 * compiled program stays in the folder for the steps that follow.
 */
#include <filesystem>
#include <fstream>

#include "engine/files/paths.h"
#include "tests/engine/script/helpers.h"
#include "tests/new_folder.h"

TEST(ScriptFiles, AChangedIncludeMakesItsScriptOutOfDate) {
  const std::string made = TST_NewFolder();
  const std::filesystem::path root = made;
  std::filesystem::create_directory(root / "common");
  // Rewrites the header alone. The script's own text stays as it is, so only the include can make
  // the program out of date.
  const auto put_header = [&](const char* value) {
    std::ofstream(root / "common/n.h") << "#ifndef N\n#define N " << value << "\ntypedef double real;\n#endif\n";
  };
  put_header("4");
  // With `real` as a floating type 4 / 8 * 10 gives 5, whereas whole numbers would give 0. The
  // answer thus shows that both the macro and the typedef came from the header.
  std::ofstream(root / "a.c") << "#include \"n.h\"\nint OnEvent(int *e) { real x = N; return x / 8 * 10; }\n";
  ASSERT_TRUE(FS_Init(made.c_str(), made.c_str()));

  EXPECT_FALSE(SCR_IsScriptCompiled("a.scr"));
  ASSERT_EQ(SCR_CompileScript("common", "a.c", "a.scr"), nullptr);
  EXPECT_TRUE(SCR_IsScriptCompiled("a.scr"));
  // This value cannot be compiled, so the next attempt fails and must not touch the program made
  // from the 4.
  put_header("@");
  EXPECT_FALSE(SCR_IsScriptCompiled("a.scr"));
  EXPECT_NE(SCR_CompileScript("common", "a.c", "a.scr"), nullptr);

  const u32 h = SCR_LoadScript("a.scr");
  s_TestEvent event;
  EXPECT_EQ(SCR_ExecScript(h, &event), 5) << "a failed compilation leaves the old program";
  SCR_DeleteScript(h);
  std::filesystem::remove_all(root);
}

TEST(ScriptFiles, HeadersMayHaveEachOtherInThem) {
  const std::string made = TST_NewFolder();
  const std::filesystem::path root = made;
  std::filesystem::create_directory(root / "common");
  // Each of the three headers includes all three, itself too, and none has a guard. The compiler
  // has to end this circle by itself.
  const std::string others = "#include \"two.h\"\n#include \"three.h\"\n#include \"one.h\"\n";
  std::ofstream(root / "common/one.h") << others + "#ifdef LOUD\n#endif\nint g_one = 1;\n";
  std::ofstream(root / "common/two.h") << others + "enum { TWO = 2 };\n";
  std::ofstream(root / "common/three.h") << others;
  // Holds only values and is included in two arrays, so it must be brought in both times.
  std::ofstream(root / "list.h") << "4, 8\n";
  std::ofstream(root / "most.h") << "#ifndef MOST\n#define MOST 3\n#else\n#endif\nint g_most = MOST;\n";
  // Without MORE it declares NOUGHT, with it FOUR. The second include in a row must not declare
  // the same name again, but after the #define the header has to be read anew.
  std::ofstream(root / "more.h") << "#ifdef MORE\nenum { FOUR = 4 };\n#else\nenum { NOUGHT };\n#endif\n";
  std::ofstream(root / "a.c") << "#include \"one.h\"\n#include \"Common/two.h\"\n"
                                 "int a[] = {\n#include \"list.h\"\n}, b[] = {\n#include \"list.h\"\n};\n"
                                 "#include \"most.h\"\n#include \"most.h\"\n#include \"more.h\"\n#include \"more.h\"\n"
                                 "#define MORE\n#include \"more.h\"\n#include \"more.h\"\n"
                                 "int OnEvent(int *e) { return g_one + TWO + a[0] + b[1] + FOUR + NOUGHT; }\n";
  ASSERT_TRUE(FS_Init(made.c_str(), made.c_str()));
  const char* const wrong = SCR_CompileScript("common", "a.c", "a.scr");
  ASSERT_EQ(wrong, nullptr) << wrong;
  const u32 h = SCR_LoadScript("a.scr");
  s_TestEvent event;
  // 1 + 2 + 4 + 8 + 4 + 0, one part from each name in the sum.
  EXPECT_EQ(SCR_ExecScript(h, &event), 19);
  SCR_DeleteScript(h);

  // Here the circle begins inside of a block that is never closed. The compilation still has to
  // end, and with an error.
  std::ofstream(root / "a.c") << "int F() {\n#include \"one.h\"\nint OnEvent(int *e) { return 0; }\n";
  EXPECT_NE(SCR_CompileScript("common", "a.c", "a.scr"), nullptr) << "a forgotten } brings none of them without end";
  std::filesystem::remove_all(root);
}

// Where a script's source lies, and what is known of it when the script is loaded.
TEST(ScriptFiles, WhatIsPlayedIsWhatTheSourceSays) {
  // The function for faults is a lambda without captures, which can reach this text only because
  // it is static.
  static std::string told;
  static int (*const two)() = [] { return 2; };
  const s_SCR_Row rows[] = {SCR_MakeRow("Two(void)int", two)};
  const std::string data = TST_NewFolder(), own = TST_NewFolder();
  ASSERT_TRUE(FS_Init(data.c_str(), own.c_str()));
  SCR_SetApi({.rows = rows, .tell = [](const std::string& fault) { told += fault; }});
  const auto put = [](const std::string& root, const std::string& body) {
    std::ofstream(root + "/a.c") << "int OnEvent(int *e) { return " + body + "; }";
  };
  // Does what the game would do: looks whether the script exists, loads it, runs it once and gives
  // it back. The faults are cleared first, so `told` speaks of the last play only.
  const auto play = [&] {
    told.clear();
    const u32 h = SCR_ScriptExists("a.scr") ? SCR_LoadScript("a.scr") : 0;
    s_TestEvent event;
    const int answer = SCR_ExecScript(h, &event);
    SCR_DeleteScript(h);
    return answer;
  };
  // Tells whether a program was written to one's own folder. That happens for one's own source,
  // not for the source in the data folder.
  const auto is_kept = [&] { return std::filesystem::exists(own + "/a.scr"); };
  put(data, "10");
  EXPECT_EQ(play(), 10) << "never compiled";
  put(data, "11");
  EXPECT_EQ(play(), 11);
  put(data, "11 +");
  EXPECT_EQ(play(), 11) << "as it was before the mistake";
  EXPECT_NE(told.find("a.c(1"), told.npos) << told;
  EXPECT_FALSE(is_kept()) << "it would hide what the next version ships";

  // One's own source goes before the one in the data folder.
  put(own, "12");
  EXPECT_EQ(play(), 12);
  EXPECT_TRUE(is_kept());
  // The program made from 12 stays behind, but a source in the data folder still wins over it.
  std::filesystem::remove(own + "/a.c");
  put(data, "13");
  EXPECT_EQ(play(), 13) << "whatever is left of one's own";
  std::filesystem::remove(data + "/a.c");
  EXPECT_EQ(play(), 12) << "without any source a program stands for itself";
  EXPECT_EQ(told, "");

  put(own, "Two()");
  ASSERT_EQ(SCR_CompileScript("", "a.c", "a.scr"), nullptr);
  std::filesystem::remove(own + "/a.c");
  // The program calls Two, but from now on only Three is offered, so loading it must tell of the
  // missing function.
  const s_SCR_Row others[] = {SCR_MakeRow("Three(void)int", two)};
  SCR_SetApi({.rows = others, .tell = [](const std::string& fault) { told += fault; }});
  play();
  EXPECT_NE(told.find("Two"), told.npos) << "nobody offers it any more: " << told;
  // The rows are local to this test, so the API lets go of them before they end.
  SCR_SetApi({});
  std::filesystem::remove_all(data);
  std::filesystem::remove_all(own);
}
