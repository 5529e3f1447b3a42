/*
 * Checks how the game's paths, written with backslashes and without regard to case, reach files on
 * disk. There are two folders: one that ships with the game and is left alone, and one for what is
 * written, which normally hides shipped files of the same name. Tests on Paths cover the form of
 * names, lookup and changes to folders; those on SafeFile cover saving, where new contents take
 * the old file's place only after a complete write. Two tests lower limits of the whole process
 * and must put them back.
 */
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/placing.h"
#include "engine/files/safe_file.h"
#include "tests/temporary_game.h"

namespace {

class Paths : public c_TemporaryGame {};
class SafeFile : public c_TemporaryGame {};

std::string Normalized(const char* path, u32 how) {
  std::string out;
  // A refusal needs a word of its own, since an empty result is valid: it is the game folder
  // itself, as for c:/game.
  return FS_Normalize(path, how, &out) ? out : "(refused)";
}

TEST_F(Paths, OneFormOfEveryPath) {
  const std::string long_name(256, 'a');
  // A .. may cancel a folder before it but not climb out of the game, save with FS_HOST;
  // FS_FOREIGN refuses even one that stays inside. c:\gamex only begins like the game folder. The
  // accented letters here become one byte each, while Cyrillic stays UTF-8. The literals with \xFC
  // are split because the b of bung would be read as another hex digit.
  const struct {
    const char* path;
    u32 how;
    const char* result;
  } cases[] = {
      {"Levels\\\\A.sco", FS_READ, "Levels\\A.sco"},
      {".\\g//x/./y\\", FS_READ, "g\\x\\y"},
      {"C:\\GAME\\ini\\a", FS_READ, "ini\\a"},
      {"c:/game", FS_READ, ""},
      {"a\\b\\..\\..\\c", FS_READ, "c"},
      {"a\\..\\..\\c", FS_READ, "(refused)"},
      {"c:\\game\\..\\x", FS_READ, "(refused)"},
      {"c:\\gamex\\y", FS_READ, "(refused)"},
      {"d:\\game\\x", FS_READ, "(refused)"},
      {"\\etc\\passwd", FS_READ, "(refused)"},
      {"/etc/passwd", FS_READ, "(refused)"},
      {"a\nb", FS_READ, "(refused)"},
      {long_name.c_str(), FS_READ, "(refused)"},
      {"a\\b\\..\\c", FS_FOREIGN, "(refused)"},
      {"..\\new version\\a", FS_HOST, "..\\new version\\a"},
      {"levels/übung/a\u0308.c", FS_READ,
       "levels\\\xFC"
       "bung\\\xE4.c"},  // as people write them, and some systems
      {"levels\\\xFC"
       "bung",
       FS_READ,
       "levels\\\xFC"
       "bung"},
      {"levels\\мост", FS_READ, "levels\\мост"},
  };
  for (const auto& c : cases) EXPECT_EQ(Normalized(c.path, c.how), c.result) << c.path;
}

TEST_F(Paths, ForeignPathsStayInTheirFolder) {
  // The path must name something below the folder, not the folder itself, and the folder must
  // match as a whole, so mapsx isn't maps. ..x merely begins with dots and is an ordinary name.
  const struct {
    const char* path;
    const char* folder;
    int safe;
  } cases[] = {
      {"maps\\a.jt2m", "maps", 1},
      {"MAPS/sub/a.jt2m", "maps\\", 1},
      {"g\\x.bes", "", 1},
      {"maps", "maps", 0},
      {"maps\\", "maps", 0},
      {"mapsx\\a", "maps", 0},
      {"maps\\..\\cfg\\a", "maps", 0},
      {"\\maps\\a", "maps", 0},
      {"c:\\game\\maps\\a", "maps", 0},
      {"maps\\a:b", "maps", 0},
      {"maps\\a ", "maps", 0},
      {"maps\\.\\a", "maps", 0},
      {"ini\\players\\..x", "ini\\players", 1},
      {"", "", 0},
      {"maps\\a?", "maps", 0},
  };
  for (const auto& c : cases) EXPECT_EQ(FS_CheckForeign(c.path, c.folder), c.safe) << c.path;
  for (const char* name : {"", ".", "..", "a\\b", "a/b", "a.", "a ", "a*", "a\x01"}) EXPECT_FALSE(FS_IsSafeName(name));
  EXPECT_TRUE(FS_IsSafeName("Tom, Jr"));
}

TEST_F(Paths, FindsFilesWhateverTheirSpelling) {
  Put(Data("Levels/Test/Level.INI"), "shipped");
  Put(Data("g/a.txt"), "small");
  Put(Data("g/A.txt"), "capital");
  Put(Data("g/\xC3\xA9t\xC3\xA9.txt"), "accents");
  EXPECT_EQ(Read("LEVELS\\test\\level.ini"), "shipped");
  EXPECT_EQ(Read("g\\a.txt"), "small");
  EXPECT_EQ(Read("g\\A.TXT"), "capital");  // none spelled so: the first of the alphabet
  Put(Data("g/e\u0301te\u0301.txt"), "another system's copy");
  EXPECT_EQ(Read("g\\\xE9t\xE9.txt"), "accents");
  EXPECT_FALSE(BF_FileExist("levels\\test"));
  // Some programs unpack names so.
  Put(Data("g/forÃªt/a.txt"), "unpacked");
  std::vector<s_FS_Entry> entries;
  FS_List("g", &entries);
  // a.txt and A.txt count as one, and so do the two accented spellings. The folder is the third,
  // and its listed name must lead back to it.
  ASSERT_EQ(entries.size(), 3u);
  EXPECT_EQ(Read(("g\\" + entries[1].name + "\\a.txt").c_str()), "unpacked");
  FS_SetCurrent("levels\\test");
  EXPECT_STREQ(FS_GetCurrent(), "c:\\game\\levels\\test");
  EXPECT_EQ(Read("level.ini"), "shipped");
  EXPECT_EQ(Read("c:\\game\\g\\a.txt"), "small");
}

TEST_F(Paths, WritesLeaveTheShippedFilesAlone) {
  Put(Data("Ini/a.ini"), "shipped");
  // Appending needs the shipped text first, so it is copied to the written folder, and only that
  // copy grows. Deleting removes the copy and the shipped file shows again; a second delete has
  // nothing it may remove.
  FILE* file = FS_fopen("ini\\A.INI", "at");
  ASSERT_TRUE(file);
  fputs("+more", file);
  fclose(file);
  EXPECT_EQ(Read("ini\\a.ini"), "shipped+more");
  EXPECT_EQ(Get(Data("Ini/a.ini")), "shipped");
  EXPECT_TRUE(FS_Delete("ini\\a.ini"));
  EXPECT_EQ(Read("ini\\a.ini"), "shipped");
  EXPECT_FALSE(FS_Delete("ini\\a.ini"));
  EXPECT_FALSE(FS_fopen("nowhere\\a.ini", "wb"));
  COM_CreateDirectory("INI\\New\\b");
  EXPECT_TRUE(std::filesystem::exists(Written("Ini/New/b"))) << "spelled as the shipped folder";
}

TEST_F(Paths, WhatShipsIsReadInOneFolderInSpiteOfOnesOwnChanges) {
  for (const char* file : {"levels/hill/hill.sco", "levels/hill2/hill.sco"}) {
    Put(Data(file), "shipped");
    Put(Written(file), "own");
  }
  for (const char* file : {"levels/hill/new.txt", "levels/hill/level.scr"}) Put(Written(file), "own");
  FS_ReadShippedFirst("Levels/hill");
  EXPECT_EQ(Read("levels\\hill\\hill.sco"), "shipped");
  EXPECT_EQ(Read("levels\\hill\\new.txt"), "own");
  // The player's level.scr is hidden although none ships, unlike new.txt. hill2 is not affected,
  // since the folder is matched as a whole.
  EXPECT_FALSE(FS_FileExists("levels\\hill\\Level.scr"));
  EXPECT_EQ(Read("levels\\hill2\\hill.sco"), "own");
  FS_ReadShippedFirst(nullptr);
  EXPECT_EQ(Read("levels\\hill\\hill.sco"), "own");
}

TEST_F(Paths, ReadOnlyFilesAreNotTouched) {
  Put(Written("a"), "old");
  chmod(Written("a").c_str(), 0444);
  // The system would let a read-only file be deleted or replaced by a rename, as that depends on
  // the folder's rights, so the refusal has to come from these calls.
  EXPECT_FALSE(FS_fopen("a", "wb"));
  EXPECT_FALSE(fopen_safe("a", "wb"));
  EXPECT_FALSE(FS_Delete("a"));
  EXPECT_EQ(Read("a"), "old");
  EXPECT_TRUE(FS_SetWritable("a"));
  EXPECT_TRUE(FS_Delete("a"));
}

// Whoever changes the folders: other programs, and ourselves by host paths.
void ExpectChangesAreSeen(const std::string& folder) {
  namespace fs = std::filesystem;
  fs::create_directories(folder + "/g");
  for (int round = 0; round < 3; round++) {
    // Asking before the folder exists matters: a remembered no must not outlive its creation. The
    // rounds repeat the same names, so a remembered yes would show too.
    EXPECT_FALSE(FS_FileExists("g\\sub\\a"));
    fs::create_directories(folder + "/g/sub");
    EXPECT_FALSE(FS_FileExists("g\\sub\\a"));
    std::ofstream(folder + "/g/sub/a") << "x";
    EXPECT_TRUE(FS_FileExists("g\\sub\\a"));
    fs::rename(folder + "/g/sub", folder + "/g/other");
    EXPECT_FALSE(FS_FileExists("g\\sub\\a"));
    EXPECT_TRUE(FS_FileExists("g\\other\\a"));
    fs::remove_all(folder + "/g/other");
    EXPECT_FALSE(FS_FileExists("g\\other\\a"));
  }
}

TEST_F(Paths, ChangesFromOutsideAreSeenAtOnce) { ExpectChangesAreSeen(root + "/data"); }

TEST_F(Paths, ChangesAreSeenWhenTheSystemWatchesNoFolders) {
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  // dup gives the lowest free descriptor. With the limit set to that number, say 7 when 0 to 6 are
  // in use, nothing more can be opened, so FS_Init gets no descriptor for a watch. The limit is
  // lifted again before the checks, which need files.
  const int next = dup(0);
  close(next);
  const rlimit none = {static_cast<rlim_t>(next), before.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  FS_Init(Data("").c_str(), Written("").c_str());
  setrlimit(RLIMIT_NOFILE, &before);
  ExpectChangesAreSeen(root + "/data");
}

TEST_F(Paths, FoldersAreCopiedAndRemovedWithoutLeavingThem) {
  namespace fs = std::filesystem;
  Put(Data("a/b/c.txt"), "c");
  Put(root + "/outside/kept.txt", "kept");
  EXPECT_TRUE(COM_CopyFolder("a", "a\\copy", true));  // into itself: once, not for ever
  EXPECT_EQ(Read("a\\copy\\b\\c.txt"), "c");
  Put(Written("a/copy/b/straż/ghi chú.txt"), "also what the game can't name");
  EXPECT_TRUE(COM_CopyFolder("a\\copy", "kept", true));
  EXPECT_EQ(Get(Written("kept/b/straż/ghi chú.txt")), "also what the game can't name");
  // One link leads out of the game and one back to a, which lies above it. Searching must follow
  // neither, and removing must delete the links, not what they lead to.
  fs::create_directory_symlink(root + "/outside", Written("a/link"));
  fs::create_directory_symlink(Written("a"), Written("a/copy/ring"));
  s_BF_FindFile find;
  EXPECT_STREQ(BF_FindFirstFile("a\\*.txt", true, &find), "a\\b\\c.txt");
  EXPECT_STREQ(BF_FindNextFile(&find), "a\\copy\\b\\c.txt");
  EXPECT_FALSE(BF_FindNextFile(&find));
  EXPECT_TRUE(COM_RemoveDirectory("a"));
  EXPECT_TRUE(COM_RemoveDirectory("a"));
  EXPECT_FALSE(fs::exists(Written("a")));
  EXPECT_EQ(Get(root + "/outside/kept.txt"), "kept");
  for (const char* self : {"", ".", "c:\\game", "x\\..", ".."}) EXPECT_FALSE(COM_RemoveDirectory(self)) << self;
  EXPECT_TRUE(fs::exists(Written("")));
}

TEST_F(SafeFile, AKilledWriterLeavesTheOldFile) {
  Put(Written("saves/a.sav"), "old save");
  int ready[2];
  ASSERT_EQ(pipe(ready), 0);
  const pid_t writer = fork();
  if (writer == 0) {
    FILE* const file = fopen_safe("saves\\a.sav", "wb");
    const std::string part(100'000, 'x');
    fwrite_safe(part.data(), static_cast<u32>(part.size()), file);
    // Gets the part into the file before the parent is told. The parent waits for that byte, so
    // the kill falls in the middle of a save.
    fflush(file);
    if (write(ready[1], "!", 1) == 1) pause();
    _exit(0);
  }
  char signal = 0;
  ASSERT_EQ(read(ready[0], &signal, 1), 1);
  EXPECT_FALSE(fopen_safe("saves\\a.sav", "wb"));  // somebody else is writing it
  kill(writer, SIGKILL);
  waitpid(writer, nullptr, 0);
  close(ready[0]);
  close(ready[1]);

  EXPECT_EQ(Read("saves\\a.sav"), "old save");
  s_BF_FindFile find;
  EXPECT_STREQ(BF_FindFirstFile("saves\\*.*", false, &find), "saves\\a.sav");
  EXPECT_FALSE(BF_FindNextFile(&find));
  FILE* const file = fopen_safe("saves\\a.sav", "wb");
  ASSERT_TRUE(file);
  EXPECT_TRUE(fwrite_safe("new", 3, file));
  EXPECT_TRUE(fclose_safe(file));
  EXPECT_EQ(Read("saves\\a.sav"), "new");
}

TEST_F(SafeFile, AFullDiskIsToldAndLeavesTheOldFile) {
  Put(Written("a.sav"), "old save");
  const std::string data(100'000, 'x');
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit full = {5000, before.rlim_max};
  // Writing past the limit raises SIGXFSZ, which would end the test program. When it is ignored,
  // the write fails with an error instead, much as on a full disk.
  const auto old_handler = signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  FILE* const file = fopen_safe("a.sav", "wb");
  const bool written = fwrite_safe(data.data(), static_cast<u32>(data.size()), file);
  const bool placed = fclose_safe(file);
  setrlimit(RLIMIT_FSIZE, &before);
  signal(SIGXFSZ, old_handler);
  EXPECT_EQ(written, 0);
  EXPECT_EQ(placed, 0);
  EXPECT_EQ(Read("a.sav"), "old save");
}

TEST_F(SafeFile, WrittenInTheBackgroundIsThereForWhoeverLooksForIt) {
  Put(Written("saves/a.sav"), "old");
  FS_PlaceInBackground(true);
  for (const char* const text : {"one", "another", "the last"}) {
    EXPECT_TRUE(fwriteall_safe("saves\\a.sav", text, strlen(text)));
    // There is no wait in between: the new text has to be read even if it isn't in place yet.
    EXPECT_EQ(Read("saves\\A.SAV"), text);
  }
  for (const char* const name : {"saves\\b.sav", "saves\\c.sav"}) EXPECT_TRUE(fwriteall_safe(name, "new", 3));
  std::vector<s_FS_Entry> found;
  EXPECT_TRUE(FS_List("saves", &found));
  EXPECT_EQ(found.size(), 3u);

  Put(Written("gone/d.sav"), "old");
  FILE* const file = fopen_safe("gone\\d.sav", "wb");
  std::filesystem::remove_all(Written("gone"));
  fclose_safe(file);
  FS_PlaceInBackground(false);
  // The folder vanished while the file was open, so the file can't be placed. Its path is given
  // out once and then forgotten.
  EXPECT_EQ(FS_TakeLost(), std::vector<std::string>{"gone\\d.sav"});
  EXPECT_TRUE(FS_TakeLost().empty());
}

}  // namespace
