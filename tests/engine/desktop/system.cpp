/*
 * Checks how the desktop layer answers the Win32 calls a game makes: file searches, file choosers,
 * dialogs, threads and waits. Tests on the Folder fixture work on a real folder on disk that the
 * game sees as c:\game. Choosers and dialogs need no person: a test first leaves a pick, a handler
 * or lines of steps and then makes the call that meets them, so that order matters. The tests of
 * steps and threads touch no files.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "base/format.h"
#include "engine/desktop/answers.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/steps.h"
#include "engine/desktop/system.h"
#include "engine/files/paths.h"

namespace {

class Folder : public testing::Test {
 protected:
  void SetUp() override {
    root = std::filesystem::temp_directory_path() / ("desktop_" + std::to_string(getpid()));
    std::filesystem::create_directories(root / "Levels/sub");
    for (const char* name : {"b.sco", "A.sco", "c.txt", "long name.sco"})
      std::ofstream(root / "Levels" / name) << "12345";
    // A link's target counts from the folder that holds it, so up leads to root. The search has to
    // report it as a link, not as a folder.
    std::filesystem::create_directory_symlink("..", root / "Levels/up");
    ASSERT_TRUE(FS_Init(root.c_str(), root.c_str()));
  }
  void TearDown() override {
    desk::Reset();
    std::filesystem::remove_all(root);
  }
  std::filesystem::path root;
};

TEST_F(Folder, FilesAreFoundInOrderWithTheirKinds) {
  // A.sco gets a known time, 1000000000 seconds after the start of 1970, which is 2001-9-9 1:46:40
  // in UTC. The search has to hand it on without a shift for the local zone.
  const timespec times[] = {{1000000000, 0}, {1000000000, 0}};
  ASSERT_EQ(utimensat(AT_FDCWD, (root / "Levels/A.sco").c_str(), times, 0), 0);
  chmod((root / "Levels/c.txt").c_str(), 0444);
  std::string all;
  for (const s_FINDDATA& f : FindFiles("levels\\*.*"))
    all += std::string(f.name) + ":" + std::to_string(f.attributes) + " ";
  // The write-protected c.txt has one more than the 32 of the other files, and the link has 1024
  // where the real folder has 16.
  EXPECT_EQ(all, ".:16 ..:16 A.sco:32 b.sco:32 c.txt:33 long name.sco:32 sub:16 up:1024 ");
  const auto one = FindFiles("levels\\?.SCO");
  ASSERT_EQ(one.size(), 2u);
  EXPECT_EQ(one[0].size, 5u);
  SYSTEMTIME written;
  ASSERT_TRUE(FileTimeToSystemTime(one[0].written, &written));
  EXPECT_EQ(FMT_Text("%d-%d-%d %d:%d:%d", written.year, written.month, written.day, written.hour, written.minute,
                     written.second),
            "2001-9-9 1:46:40");
  // The codes tell a folder without a match (2) from a folder that isn't there (3).
  EXPECT_TRUE(FindFiles("levels\\*.bes").empty());
  EXPECT_EQ(GetLastError(), 2u);
  EXPECT_TRUE(FindFiles("nowhere\\*").empty());
  EXPECT_EQ(GetLastError(), 3u);
}

TEST_F(Folder, ChoosersGiveWholeGamePaths) {
  char file[64] = "";
  s_OPENFILE what;
  what.file = file;
  what.file_size = sizeof file;
  what.def_ext = "sco";
  EXPECT_FALSE(GetOpenFileName(&what)) << "nobody chose";

  desk::PickFile({"levels/new"});
  EXPECT_TRUE(GetSaveFileName(&what));
  EXPECT_STREQ(file, "c:\\game\\levels\\new.sco");
  EXPECT_STREQ(file + what.file_offset, "new.sco");

  what.flags = OFN_ALLOWMULTISELECT | OFN_FILEMUSTEXIST;
  desk::PickFile({"levels\\a.sco", "levels\\long name.sco"});
  EXPECT_TRUE(GetOpenFileName(&what));
  // Several picks come as the folder, then the bare names, each ended by a zero, with one more
  // zero behind the last: 15 + 6 + 14 + 1 = 36 bytes. The 37th is the literal's own end. The
  // length must be given, as a string made from file alone would stop after the folder.
  EXPECT_EQ(std::string(file, 37), std::string("c:\\game\\levels\0a.sco\0long name.sco\0\0", 37).substr(0, 37));

  desk::PickFile({"levels\\missing.sco"});
  EXPECT_FALSE(GetOpenFileName(&what));
  desk::PickFile({"..\\..\\outside"});
  EXPECT_FALSE(GetSaveFileName(&what));
  what.file_size = 8;
  desk::PickFile({"levels\\a.sco"});
  EXPECT_FALSE(GetOpenFileName(&what)) << "too long for the caller's buffer";
}

TEST_F(Folder, APlaceThatIsTypedCountsFromTheTopUnlessItIsBelowTheShownFolder) {
  std::filesystem::create_directories(root / "Levels/sub/deep");
  s_OPENFILE what;
  what.dir = "levels\\sub";
  what.filter = "Scenes\0*.sco\0";
  what.def_ext = "sco";
  what.flags = OFN_FILEMUSTEXIST;  // which is meant for files to be read
  std::ofstream(root / "Levels/sub/old.v2.sco") << "scene";
  // Each row holds what is typed, the path expected below c:\game and whether the chooser opens or
  // saves. deep exists in the shown folder, so deep\new counts from there; levels doesn't, so
  // levels/new counts from the top and keeps its slash. The .v2 doesn't count as the extension, so
  // .sco is still added.
  for (const auto& [typed, meant, open] : {std::tuple{"levels/new", "levels/new.sco", false},
                                           {"deep\\new", "levels\\sub\\deep\\new.sco", false},
                                           {"new", "levels\\sub\\new.sco", false},
                                           {"new.v2", "levels\\sub\\new.v2.sco", false},
                                           {"old.v2", "levels\\sub\\old.v2.sco", true}}) {
    desk::OnDialog("file chooser", [typed](s_WND* dlg) {
      desk::Type(dlg, 1002, typed);
      desk::Click(dlg, IDOK);
    });
    const std::vector<std::string> chosen = ChooseFilesByHand(what, "", open);
    ASSERT_EQ(chosen.size(), 1u) << typed;
    EXPECT_EQ(chosen[0], std::string("c:\\game\\") + meant);
  }
  // levels\sub has no a.sco, so the name is looked up in other_dir. The answer keeps the typed
  // spelling although the file is A.sco.
  what.other_dir = "levels";
  desk::OnDialog("file chooser", [](s_WND* dlg) {
    desk::Type(dlg, 1002, "a");
    desk::Click(dlg, IDOK);
  });
  EXPECT_EQ(ChooseFilesByHand(what, "", true), std::vector<std::string>{"c:\\game\\levels\\a.sco"});

  std::ofstream(root / "Levels/sub/deep/far.sco") << "scene";
  desk::OnDialog("file chooser", [](s_WND* dlg) {
    for (const char* typed : {"deep", "far"}) {  // into the folder first
      desk::Type(dlg, 1002, typed);
      desk::Click(dlg, IDOK);
    }
  });
  EXPECT_EQ(ChooseFilesByHand(what, "", true), std::vector<std::string>{"c:\\game\\levels\\sub\\deep\\far.sco"});
}

TEST_F(Folder, AChooserTellsOfAFewNamesInOtherLettersThatItWouldShow) {
  for (const char* name : {"Ảnh 1.sco", "Ảnh 2.sco", "Ảnh 3.sco", "Ảnh 4.sco", "Ảnh.txt"})
    std::ofstream(root / "Levels/sub" / name) << "scene";
  std::filesystem::create_directories(root / "Levels/sub/Ảnh");
  s_OPENFILE what;
  what.dir = "levels\\sub";
  what.filter = "Scenes\0*.sco\0";
  std::string told;
  desk::OnDialog("file chooser", [&told](s_WND* dlg) {
    told = desk::Text(dlg, 1000);
    desk::Click(dlg, IDCANCEL);
  });
  ChooseFilesByHand(what, "", true);
  // Four .sco files and the folder make five; the filter drops Ảnh.txt. Three are named and two
  // only counted, so a line break stands before each of the three names and before the closing
  // line.
  EXPECT_EQ(std::ranges::count(told, '\n'), 4) << told;
  EXPECT_TRUE(told.ends_with("\nand 2 more")) << told;
}

TEST_F(Folder, ChooserRunsItsOwnControlsInTheChosenFolder) {
  static std::string seen;
  seen.clear();
  s_OPENFILE what;
  char file[64] = "";
  what.file = file;
  what.file_size = sizeof file;
  what.templ = "#238";
  what.hook = [](s_WND* dlg, u32 msg, uptr w, iptr l) -> iptr {
    if (msg == WM_COMMAND && w == 1049) seen += IsDlgButtonChecked(dlg, 1049) ? "on " : "off ";
    if (msg != WM_NOTIFY || reinterpret_cast<s_NOTIFY*>(l)->code != CDN_SELCHANGE) return 0;
    char name[64];
    SendMessage(GetParent(dlg), CDM_GETSPEC, sizeof name, reinterpret_cast<iptr>(name));
    seen += std::string(name) + " in " + FS_GetCurrent();
    return 1;
  };
  desk::OnDialog("#238", [](s_WND* dlg) { desk::Click(dlg, 1049); });
  desk::PickFile({"levels\\a.sco"});
  EXPECT_TRUE(GetOpenFileName(&what));
  // The handler's click comes before the pick is announced. While the hook runs, the current
  // folder is that of the chosen file; afterwards it is the game's again.
  EXPECT_EQ(seen, "on a.sco in c:\\game\\levels");
  EXPECT_STREQ(FS_GetCurrent(), "c:\\game");
}

TEST(Steps, LinesDriveDialogs) {
  std::vector<std::string> failures;
  desk::c_Steps steps({}, [&](const desk::s_STEP& s, const std::string& e) { failures.push_back(s.text + ": " + e); });
  std::string error;
  EXPECT_FALSE(steps.Add("clik 1", 1, &error));
  EXPECT_NE(error.find("no such step: clik"), std::string::npos);
  EXPECT_FALSE(steps.Add("type", 1, &error));
  for (const char* line :
       {"# a comment", "on #228", "  type 1363  two words ", "  click 99", "  click 1", "end", "answer yes"})
    EXPECT_TRUE(steps.Add(line, 1, &error)) << line;
  EXPECT_TRUE(steps.CheckEnd(&error));
  while (steps.RunNext()) {}
  static std::string typed;
  const iptr result = DialogBoxParam(
      nullptr, 228, nullptr,
      [](s_WND* dlg, u32 msg, uptr w, iptr) -> iptr {
        if (msg == WM_COMMAND && w == IDOK) {
          typed = desk::Text(dlg, 1363);
          EndDialog(dlg, 5);
        }
        return 0;
      },
      0);
  EXPECT_EQ(result, 5);
  EXPECT_EQ(typed, "two words");
  // The click on 99 failed and was reported, yet the click on 1, which is IDOK, still ran.
  EXPECT_EQ(failures.size(), 1u);
  EXPECT_EQ(desk::TakeAnswer("", "", {IDYES, IDNO}), IDYES);
  desk::Reset();
}

TEST(Threads, WaitsEndAsTheyShould) {
  s_SYNC* go = CreateEventA(true, false);
  EXPECT_EQ(WaitForSingleObject(go, 1), WAIT_TIMEOUT);
  static s_SYNC* mutex;
  mutex = CreateMutexA(false);
  s_SYNC* thread = CreateThread(
      [](void* event) -> u32 {
        WaitForSingleObject(mutex, INFINITE);
        SetEvent(static_cast<s_SYNC*>(event));
        return 0;  // still owns the mutex
      },
      go);
  EXPECT_EQ(WaitForSingleObject(go, INFINITE), WAIT_OBJECT_0);
  EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
  // The thread ended while it owned the mutex. The wait tells so but still gives the mutex to this
  // thread, so the next wait makes two locks, and the third release fails.
  EXPECT_EQ(WaitForSingleObject(mutex, INFINITE), WAIT_ABANDONED);
  EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0) << "the owner may lock it again";
  EXPECT_TRUE(ReleaseMutex(mutex));
  EXPECT_TRUE(ReleaseMutex(mutex));
  EXPECT_FALSE(ReleaseMutex(mutex));
  for (s_SYNC* object : {go, thread, mutex}) CloseHandle(object);
}

}  // namespace
