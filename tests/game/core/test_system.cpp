/*
 * Tests the base layer that the game stands on: configuration text, lists that several threads
 * share, strings, memory pages and files. The list tests rely on one idea: an entry that somebody
 * holds is taken out of the list at once but released only when the last hold ends. Most calls
 * report a result code, and the tests check refusals as well as successes. The file tests work in
 * a temporary game folder and use paths with backslashes.
 */
#include <gtest/gtest.h>

#include "game/core/system/config_tree.h"
#include "game/core/system/errors.h"
#include "game/core/system/memory.h"
#include "game/core/system/offered/files.h"
#include "game/core/system/offered/list.h"
#include "game/core/system/strings.h"
#include "game/core/system/threads.h"
#include "tests/temporary_game.h"

TEST(ConfigTree, ReadsValueLists) {
  // Each value is followed by "|", so "x||" means "x" and an empty second value. Quotes keep
  // blanks, commas and semicolons. An open quote or a bad line makes the whole text yield nothing,
  // even the good "k = 1" before it. Of two groups with one name the first counts.
  const std::pair<std::string, const char*> cases[] = {
      {"[G]\r\nk = a , b ; note\r\n", "a|b|"},
      {"[g]\nK =", "|"},
      {"[g]\nk = x,", "x||"},
      {"[g]\nk = \" a,;\" ; z, c", " a,;|c|"},
      {"[g]\nk = \"open", ""},
      {"[g]\nk = 1\nbad", ""},
      {"[ g]\nk = 1", ""},
      {"k = 0\n[g]\nk = 1\n[g]\nk = 2", "1|"},
  };
  for (const auto& [text, expected] : cases) {
    s_W_CfgTree tree;
    W_CFG_Parse(&tree, text.data(), static_cast<u32>(text.size()));
    W_CFG_FindGroup(&tree, "g");
    std::string values;
    char value[16];
    // The size goes in as the room and comes back changed, so it is set again for each value. The
    // loop ends at the first index that has no value.
    for (u32 i = 0, size = sizeof value; !W_CFG_GetString(&tree, "k", value, &size, i); i++, size = sizeof value)
      values += std::string(value) + "|";
    EXPECT_EQ(values, expected) << text;
  }
}

TEST(List, AHeldItemOutlivesRemovalAndTheList) {
  static int released;
  released = 0;
  s_W_List* const list = W_LIST_Create([](uptr, uptr) { released++; }, 1);
  // Position 1 does not exist in an empty list, so this item is refused and never counted as
  // released.
  EXPECT_EQ(W_LIST_Add(list, 7, 70, 1), W_OUT_OF_RANGE);
  W_LIST_Add(list, 7, 70, W_LIST_TAIL);
  W_LIST_Add(list, 8, 80, W_LIST_HEAD);
  uptr user = 0;
  // Finding the item also holds it. Removal therefore does not release it, and Destroy releases
  // only item 8, which gives 1. The hold is given back after the list was destroyed, and that
  // makes 2.
  ASSERT_EQ(W_LIST_Find(list, 7, &user), W_SUCCESS);
  EXPECT_EQ(W_LIST_Remove(list, 7, 0), W_SUCCESS);
  EXPECT_EQ(W_LIST_Remove(list, 7, 0), W_FAILED);
  W_LIST_Destroy(list, 1, 0);
  EXPECT_EQ(released, 1);
  W_LIST_Release(list, 7, 1);
  EXPECT_EQ(released, 2);
}

TEST(Strings, TellNumbersFromWords) {
  float number = 0;
  // Forms that the C library would read, "nan" and hexadecimal, are refused here, while a number
  // followed by letters is accepted.
  for (const char* text : {"nan", "0x10", "abc", " "}) EXPECT_EQ(W_STR_ToFloat(&number, text), W_BAD_ARGUMENT) << text;
  for (const char* text : {"0.0", "2x"}) EXPECT_EQ(W_STR_ToFloat(&number, text), W_SUCCESS) << text;
  char size[32];
  W_STR_FormatSize(size, 5000000);
  // A megabyte counts 1024 * 1024 bytes: 5000000 / 1048576 = 4.768, rounded to 4.77.
  EXPECT_STREQ(size, "4.77 MB");
}

TEST(List, RemovalWaitsForWhoHoldsItsEntries) {
  static std::vector<uptr> released;
  released.clear();
  s_W_List* const list = W_LIST_Create([](uptr key, uptr) { released.push_back(key); }, 1);
  W_LIST_Add(list, 1, 10, W_LIST_TAIL);
  // Key 3 goes after 1, and 2 before 3, so the order is 1, 2, 3 and entries[1] is the one with
  // user value 20.
  W_LIST_Insert(list, 3, 30, W_LIST_AFTER, 1);
  W_LIST_Insert(list, 2, 20, W_LIST_BEFORE, 3);
  s_W_ListEntry* entries = nullptr;
  u32 count = 0;
  W_LIST_GetEntries(list, &entries, &count);
  ASSERT_EQ(count, 3u);
  EXPECT_EQ(entries[1].user, 20u);
  s_SYNC* const remover = W_THREAD_Start(
      nullptr, [](void* shared) { W_LIST_Remove(static_cast<s_W_List*>(shared), 2, 1); }, list);
  // Must come before the join: the remover waits for these entries to be given back, and joining
  // it first would never end.
  W_LIST_ReleaseEntries(list, entries);
  W_THREAD_Join(remover);
  uptr key = 0;
  EXPECT_EQ(W_LIST_GetAt(list, 1, &key, nullptr), W_SUCCESS);
  EXPECT_EQ(key, 3u);
  W_LIST_Destroy(list, 1, 0);
  // Key 2 is released by its removal, and the other two by Destroy from head to tail.
  EXPECT_EQ(released, (std::vector<uptr>{2, 1, 3}));
}

TEST(Strings, BlockCommentsSpanLines) {
  u32 in_comment = 0;
  std::string kept;
  for (const char* line : {"a/b /* c", "// d", "e */f// g /*", "h"}) {
    char room[16];
    W_STR_StripComments(room, line, &in_comment);
    kept += room;
  }
  EXPECT_EQ(kept, "a/b fh");
}

TEST(Memory, PagesOfAReservationComeAndGo) {
  // The place is deliberately not at the start of a page: 524288 + 5. Asking for one byte there
  // must give the page around it.
  constexpr size_t SIZE = 1 << 20, PLACE = SIZE / 2 + 5;
  constexpr u32 PAGES = 2;
  u8* const block = static_cast<u8*>(W_VMEM_Alloc(nullptr, SIZE, W_VMEM_RESERVE));
  for (int round = 0; round < 2; round++) {
    ASSERT_TRUE(W_VMEM_Alloc(block + PLACE, 1, PAGES));
    // Raises the byte to 1, so the second round finds 0 only if freeing really gave the page up.
    EXPECT_EQ(block[PLACE]++, 0);
    EXPECT_EQ(W_VMEM_Free(block + PLACE, 1, PAGES), 0);
  }
  EXPECT_EQ(W_VMEM_Free(block, 0, W_VMEM_RESERVE), 0);
}

using Files = c_TemporaryGame;

TEST_F(Files, AreWrittenFoundAndRemovedWithTheirFolders) {
  ASSERT_EQ(W_DIR_Create("a\\b"), W_SUCCESS);
  EXPECT_EQ(W_DIR_Create("a\\b"), W_SUCCESS);
  // Opening for writing does not create a file; that takes W_FILE_Create.
  EXPECT_FALSE(W_FILE_Open("a\\b\\c.txt", W_FILE_WRITE));
  s_W_FILE* const file = W_FILE_Create("a\\b\\c.txt");
  char text[8] = {};
  u32 size = 0, done = 0;
  EXPECT_EQ(W_FILE_Write(file, "12345", 5), W_SUCCESS);
  // Five bytes minus nine lies before the start of the file and is refused. The read from offset 2
  // then gets 3 bytes out of the 8 asked for, and that counts as success.
  EXPECT_EQ(W_FILE_Seek(file, -9, W_SEEK_END), W_OUT_OF_RANGE);
  W_FILE_Seek(file, 2, W_SEEK_START);
  W_FILE_GetSize(file, &size);
  EXPECT_EQ(W_FILE_Read(file, text, sizeof text, &done), W_SUCCESS);
  EXPECT_EQ(FMT_Text("%d %d %s", size, done, text), "5 3 345");
  W_FILE_Close(file);

  const auto find = [](const char* pattern) {
    s_W_FindFile* search = nullptr;
    std::string names = std::to_string(W_FIND_First(pattern, &search));
    while (const s_W_Found* found = W_FIND_Next(search)) names += FMT_Text(" %s:%d", found->name, found->size);
    W_FIND_Close(search);
    return names;
  };
  // Names match in any case of letters. A folder without a match gives success and no names, while
  // a missing folder gives an error code.
  EXPECT_EQ(find("A\\B\\*.txt"), "0 c.txt:5");
  EXPECT_EQ(find("a\\b\\*.ini"), "0");
  EXPECT_EQ(find("a\\x\\*.txt"), "14");

  std::filesystem::permissions(Written("a/b/c.txt"), std::filesystem::perms::owner_read);
  // The last argument decides about a write-protected file: 0 respects the protection, 1 deletes
  // in spite of it.
  EXPECT_EQ(W_FILE_Delete("a\\b\\c.txt", 0), W_DENIED);
  EXPECT_NE(W_DIR_Remove("a\\b", 1), W_SUCCESS);
  EXPECT_EQ(W_FILE_Delete("a\\b\\c.txt", 1), W_SUCCESS);
  EXPECT_EQ(W_FILE_Delete("a\\b\\c.txt", 1), W_NOT_FOUND);
  EXPECT_EQ(W_DIR_Remove("a\\b", 0), W_SUCCESS);
}
