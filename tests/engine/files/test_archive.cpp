/*
 * Checks how packed archives and loose files act as one set of files. Tests pack entries into an
 * archive in the game's data folder, mount it, and ask through the ordinary reading and searching
 * calls which copy wins. Loose files come before archives and a later archive before an earlier
 * one, while a user map may add files but, apart from a level of its own, replaces none. The last
 * tests cover files that stay open, reading without a mount and the refusal of damaged archives.
 */
#include "base/bytes.h"
#include "engine/files/archive.h"
#include "engine/files/held_file.h"
#include "engine/render/textures.h"
#include "engine/sound/file_lengths.h"
#include "engine/sound/sound_tables.h"
#include "tests/temporary_game.h"

namespace {

class Archive : public c_TemporaryGame {
 protected:
  static s_BF_PackEntry Entry(const char* name, const std::string& text) { return {name, {text.begin(), text.end()}}; }

  // ASSERT_TRUE leaves only this helper, not the calling test, so after a failed pack no file is
  // written and the test goes on.
  void PutArchive(const char* name, const std::vector<s_BF_PackEntry>& entries) const {
    std::vector<u8> bytes;
    std::string error;
    ASSERT_TRUE(BF_Pack(entries, &bytes, &error)) << error;
    Put(Data(name), {bytes.begin(), bytes.end()});
  }

  static std::vector<std::string> Found(const char* mask, u32 subfolders) {
    s_BF_FindFile find;
    std::vector<std::string> names;
    for (const char* name = BF_FindFirstFile(mask, subfolders, &find); name; name = BF_FindNextFile(&find))
      names.push_back(name);
    return names;
  }
};

TEST_F(Archive, LooseFilesWinThenTheLastMountedAndUserMapsOnlyAdd) {
  PutArchive("a.pak", {Entry("G/One.txt", "a1"), Entry("g/two.txt", "a2"), Entry("g/deep/three.txt", "a3")});
  PutArchive("b.pak", {Entry("g/two.txt", "b2")});
  PutArchive("map.jt2m", {Entry("g/two.txt", "user"), Entry("maps/new.txt", "added")});
  EXPECT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  EXPECT_EQ(BF_LoadBF("a.pak", 0), BF_DONE);
  EXPECT_EQ(BF_LoadBF("B.pak", 0), BF_DONE);
  Put(Data("g/One.txt"), "loose");

  EXPECT_EQ(Read("g\\one.txt"), "loose");
  EXPECT_EQ(Read("g\\TWO.txt"), "b2");
  EXPECT_EQ(Read("maps\\new.txt"), "added");
  // two.txt is packed three times and listed once. One.txt has the spelling of the loose file,
  // while the search in archives alone gives it in lower case.
  EXPECT_EQ(Found("g\\*.txt", 0), (std::vector<std::string>{"g\\One.txt", "g\\two.txt"}));
  EXPECT_EQ(Found("g\\t*.*", 1), (std::vector<std::string>{"g\\deep\\three.txt", "g\\two.txt"}));
  s_BF_FindFile find;
  EXPECT_STREQ(BF_FindFirstFileBF("g\\o?e.txt", 0, &find), "g\\one.txt");

  EXPECT_EQ(BF_UnloadBF("b.pak"), BF_DONE);
  EXPECT_EQ(BF_UnloadBF("b.pak"), BF_NOT_MOUNTED);
  EXPECT_EQ(Read("g\\two.txt"), "a2");
  // A cache written into a folder that only exists packed replaces the packed one.
  s_BF_File* const file = BF_FileCreate("g\\deep\\three.txt");
  EXPECT_EQ(BF_FileWrite(file, "fresh", 5), 5u);
  BF_FileClose(file);
  EXPECT_EQ(Read("g\\deep\\three.txt"), "fresh");
}

// Who goes on working on his level plays the packed one with the others.
TEST_F(Archive, AUserMapsLevelWinsOverOnesOwnChangesToIt) {
  PutArchive("map.jt2m", {Entry("levels/hill/hill.sco", "packed"), Entry("levels/ford/ford.sco", "packed"),
                          Entry("levels/hill/data/hill/col.oct", "packed"), Entry("cfg/keys.ini", "packed")});
  Put(Data("levels/ford/ford.sco"), "game");
  for (const char* own : {"levels/hill/hill.sco", "levels/hill/data/hill/col.oct", "cfg/keys.ini"})
    Put(Written(own), "own");
  ASSERT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  // hill isn't among the game's files, so the map's level beats the player's own; ford is, so the
  // game's stays. col.oct and keys.ini aren't the level file itself, and there the player's copies
  // win.
  EXPECT_EQ(Read("Levels\\hill\\hill.sco"), "packed");
  EXPECT_EQ(Read("levels\\ford\\ford.sco"), "game");
  EXPECT_EQ(Read("levels\\hill\\data\\hill\\col.oct"), "own");
  EXPECT_EQ(Read("cfg\\keys.ini"), "own");
  const char* const held = "levels\\hill\\hill.sco";
  EXPECT_TRUE(c_FS_HeldFile(held).IsThere(held)) << "who works on it";
  EXPECT_EQ(BF_UnloadBF("map.jt2m"), BF_DONE);
  EXPECT_EQ(Read("levels\\hill\\hill.sco"), "own");
}

TEST_F(Archive, AUserMapReplacesNothingUnderAnotherExtension) {
  Put(Data("g/wood/wall.tga"), "game");
  Put(Data("snd2/genspeech/va/001aa.wav"), "game");
  PutArchive("map.jt2m", {Entry("g/wood/wall.dds", "map"), Entry("g/a/wall.dds", "map"), Entry("g/wood/new.dds", "map"),
                          Entry("snd2/genspeech/va/001a.ogg", "map"), Entry("snd2/genspeech/va/001aa.ogg", "map"),
                          Entry("snd2/genspeech/va/001aa.len", "700"), Entry("snd2/genspeech/va/002a.len", "700")});
  ASSERT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  c_TextureTable pictures;
  // The game has wall.tga, so neither the map's wall.dds beside it nor the one in g/a is found,
  // with or without a folder in the name. new has no rival and is found.
  EXPECT_EQ(pictures.FindFile("g\\wood\\wall"), "g\\wood\\wall.tga");
  EXPECT_EQ(pictures.FindFile("wall"), "g\\wood\\wall.tga");
  EXPECT_EQ(pictures.FindFile("new"), "g\\wood\\new.dds");
  // Both of the map's recordings lose to the game's 001aa.wav, and so does the length it brings: 0
  // instead of 700. The game has nothing for 002a, so that length is read.
  EXPECT_EQ(TAB_FindGenSpeech("va\\001a"), "snd2\\genspeech\\va\\001aa.wav");
  EXPECT_EQ(PLT_SND_FileLength("snd2\\genspeech\\va\\001aa.wav"), 0u);
  EXPECT_EQ(PLT_SND_FileLength("snd2\\genspeech\\va\\002a.len"), 700u);
}

// Who may join, which services are asked, what is bound to the keys: all that belongs to who plays the map.
TEST_F(Archive, AUserMapDecidesNothingForTheOwnerOfTheMachine) {
  const char* const files[] = {"ini/mp/vip.txt", "cfg/online.ini", "profiles/Ann/cfg/host.srv", "ini/mp/maps/a.ini"};
  std::vector<s_BF_PackEntry> entries;
  for (const char* const file : files) entries.push_back(Entry(file, "a stranger's"));
  PutArchive("map.jt2m", entries);
  // The mount itself succeeds; the files are just not there afterwards. The search finds only the
  // archive, which lies loose in the data folder.
  ASSERT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  for (const char* const file : files) EXPECT_FALSE(FS_FileExists(file)) << file;
  EXPECT_EQ(Found("*.*", 1), std::vector<std::string>{"map.jt2m"});
}

TEST_F(Archive, SearchesEndWhereAFoldersNameLeadsToAnother) {
  // An empty folder name leads back into maps, where a search through subfolders would go round
  // for ever. The bytes C3 A9 are the UTF-8 form of the letter that is E9 in the game's paths, so
  // that name leads to the other folder. Both are passed over.
  PutArchive("map.jt2m", {Entry("maps//a.txt", "its own folder"), Entry("\xE9/b.txt", "found"),
                          Entry("\xC3\xA9/c.txt", "e with an accent, too")});
  ASSERT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  EXPECT_EQ(Found("*.txt", 1), std::vector<std::string>{"\xE9\\b.txt"});
}

// A server goes on with the map that it has begun, and others get that one.
TEST_F(Archive, AMountedArchiveStaysAsItWasWhenItsFileIsReplaced) {
  PutArchive("map.jt2m", {Entry("levels/a.txt", "old")});
  const std::string old = Get(Data("map.jt2m"));
  ASSERT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  EXPECT_FALSE(BF_IsReplaced("map.jt2m"));
  // Each new version is written beside the old one and renamed over it, which leaves the bytes of
  // the mounted file untouched; writing into map.jt2m itself would change them.
  Put(Data("new.jt2m"), old.substr(0, old.size() / 2));
  std::filesystem::rename(Data("new.jt2m"), Data("map.jt2m"));
  EXPECT_FALSE(BF_IsReplaced("map.jt2m")) << "half a file is none to go on with";
  PutArchive("new.jt2m", {Entry("levels/a.txt", "newer")});
  std::filesystem::rename(Data("new.jt2m"), Data("map.jt2m"));
  EXPECT_TRUE(BF_IsReplaced("map.jt2m"));
  EXPECT_EQ(Read("levels\\a.txt"), "old");
  // Reading the archive as a file also gives the mounted bytes, not those now under its name.
  EXPECT_EQ(Read("Map.jt2m"), old);
  ASSERT_EQ(BF_UnloadBF("map.jt2m"), BF_DONE);
  ASSERT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
  EXPECT_EQ(Read("levels\\a.txt"), "newer");
}

TEST_F(Archive, PackedFilesReadLikeLooseOnes) {
  std::string text;
  for (int i = 0; i < 30000; i++) text += static_cast<char>(i * 7);
  PutArchive("a.pak", {Entry("x", text), Entry("y", "behind"), Entry("empty", "")});
  ASSERT_EQ(BF_LoadBF("a.pak", 0), BF_DONE);
  s_BF_File* const file = BF_FileOpen("x");
  ASSERT_TRUE(file);
  EXPECT_EQ(BF_UnloadBF("a.pak"), BF_DONE);  // an open file lives on
  EXPECT_EQ(BF_FileSize(file), 30000);
  EXPECT_EQ(BF_FileSeek(file, 29990, 0), 29990);
  char rest[100];
  // Only 10 of the 30000 bytes are left after 29990. y lies behind them in the archive, and the
  // read mustn't run on into it.
  EXPECT_EQ(BF_FileRead(file, rest, sizeof rest), 10u);
  EXPECT_EQ(std::string(rest, 10), text.substr(29990));
  BF_FileClose(file);

  u32 got = 0;
  // Works although the archive was unmounted above. x doesn't fit into 100 bytes and is refused,
  // not cut, and a missing entry leaves out.bin as it was.
  EXPECT_TRUE(COM_LgToF("a.pak", "Y", rest, sizeof rest, &got));
  EXPECT_EQ(std::string(rest, got), "behind");
  EXPECT_FALSE(COM_LgToF("a.pak", "x", rest, sizeof rest, &got));
  EXPECT_TRUE(COM_LgToF("a.pak", "x", "out.bin"));
  EXPECT_EQ(Read("out.bin"), text);
  EXPECT_FALSE(COM_LgToF("a.pak", "missing", "out.bin"));
  EXPECT_EQ(Read("out.bin"), text);
}

TEST_F(Archive, DamagedOnesAreRefusedWhole) {
  PutArchive("good.pak", {Entry("g/one.txt", "1"), Entry("g/two.txt", "2")});
  const std::string good = Get(Data("good.pak"));
  for (size_t size = 0; size < good.size(); size++) {
    Put(Data("cut.pak"), good.substr(0, size));
    EXPECT_NE(BF_LoadBF("cut.pak", 0), BF_DONE) << size;
  }
  // Overwrites bytes in a copy. Numbers are little-endian: the bytes 00 02 at 24 make a name
  // length of 512. The short names put in at 26 have 9 bytes like g/one.txt, so what follows stays
  // in its place.
  const auto with = [&](size_t at, std::string bytes) { return std::string(good).replace(at, bytes.size(), bytes); };
  const struct {
    std::string bytes;
    int result;
  } cases[] = {
      {with(4, "\xFF\xFF\xFF\x7F"), BF_BAD_FORMAT},                                    // count of entries
      {with(8, std::string(8, '\xFF')), BF_BAD_FORMAT},                                // offset
      {with(16, std::string(8, '\xFF')), BF_BAD_FORMAT},                               // size
      {with(26, "..\\aa.txt"), BF_UNSAFE_NAME},                                        // leads outside
      {with(26, std::string("g\\o\0e.txt", 9)), BF_UNSAFE_NAME},                       // two names in one
      {with(24, std::string("\x00\x02", 2) + std::string(512, 'a')), BF_UNSAFE_NAME},  // too long
  };
  for (const auto& c : cases) {
    Put(Data("bad.pak"), c.bytes);
    EXPECT_EQ(BF_LoadBF("bad.pak", 0), c.result);
  }
  // The entry g/two.txt was intact where only the first one was damaged, but nothing of a refused
  // archive is mounted.
  EXPECT_FALSE(FS_FileExists("g\\two.txt"));
  EXPECT_EQ(BF_LoadBF("none.pak", 0), BF_NO_FILE);
}

}  // namespace
