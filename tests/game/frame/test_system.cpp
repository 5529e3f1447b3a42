/*
 * Checks three support modules directly, without starting a game: the config tree, the list whose
 * items can be held, and the string helpers. Each test makes its own data and shares none with the
 * others.
 */
#include <gtest/gtest.h>

#include "game/frame/system/config_tree.h"
#include "game/frame/system/errors.h"
#include "game/frame/system/list.h"
#include "game/frame/system/strings.h"

TEST(ConfigTree, ReadsValueLists) {
  // Names match in either case, the first of two equal groups counts, a trailing comma gives one
  // more, empty value, and a bad line or an open quote leaves nothing to read.
  const std::pair<std::string, const char*> cases[] = {{"[G]\r\nk = a , b ; note\r\n", "a|b|"},
                                                       {"[g]\nK =", "|"},
                                                       {"[g]\nk = x,", "x||"},
                                                       {"[g]\nk = \" a,;\" ; z, c", " a,;|c|"},
                                                       {"[g]\nk = \"open", ""},
                                                       {"[g]\nk = 1\nbad", ""},
                                                       {"[ g]\nk = 1", ""},
                                                       {"k = 0\n[g]\nk = 1\n[g]\nk = 2", "1|"}};
  for (const auto& [text, expected] : cases) {
    s_W_CfgTree tree;
    W_CFG_Parse(&tree, text.data(), static_cast<u32>(text.size()));
    W_CFG_FindGroup(&tree, "g");
    std::string values;
    char value[16];
    // The size goes in by address, so each round sets it back to the whole buffer.
    for (u32 i = 0, size = sizeof value; !W_CFG_GetString(&tree, "k", value, &size, i); i++, size = sizeof value)
      values += std::string(value) + "|";
    EXPECT_EQ(values, expected) << text;
  }
}

TEST(List, AHeldItemOutlivesRemovalAndTheList) {
  static int released;
  released = 0;
  s_W_List* const list = W_LIST_Create([](uptr, uptr) { released++; }, 1);
  EXPECT_EQ(W_LIST_Add(list, 7, 70, 1), W_OUT_OF_RANGE);
  W_LIST_Add(list, 7, 70, W_LIST_TAIL);
  W_LIST_Add(list, 8, 80, W_LIST_HEAD);
  uptr user = 0;
  // Find holds item 7, so Remove only takes it off the list. Destroy then releases item 8 alone,
  // and the last Release brings the count to 2.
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
  for (const char* text : {"nan", "0x10", "abc", " "}) EXPECT_EQ(W_STR_ToFloat(&number, text), W_BAD_ARGUMENT) << text;
  for (const char* text : {"0.0", "2x"}) EXPECT_EQ(W_STR_ToFloat(&number, text), W_SUCCESS) << text;
  char size[32];
  // 5000000 / 1048576 is 4.768, rounded to two places.
  W_STR_FormatSize(size, 5000000);
  EXPECT_STREQ(size, "4.77 MB");
}
