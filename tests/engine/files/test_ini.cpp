/*
 * Checks the reader of ini text: how groups, keys and comma-separated values are split, where an
 * error is said to be, and how values become packed records. Text is loaded into an s_COM_IFB and
 * asked for values by group, key and position, while records are read straight from a file by a
 * format string.
 */
#include <cstring>

#include "engine/core/log.h"
#include "engine/files/ini.h"
#include "tests/temporary_game.h"

namespace {

class Ini : public c_TemporaryGame {};

std::string Param(const s_COM_IFB& ifb, const char* group, const char* key, int n) {
  // The preset text stays when no value is written, which tells a missing value from an empty one.
  char text[64] = "(none)";
  COM_IFB_GetGroupKeyNthParam(&ifb, group, key, n, text, sizeof text);
  return text;
}

TEST_F(Ini, ReadsWhatTheGameWrites) {
  Put(Data("a.ini"),
      "\xEF\xBB\xBF; comment = 1\r\n[Save]\r\n\r\n  name =  one\\, two , C:\\dir\\x ,\r\n// no\r\n"
      "list = a;b // c\r\nempty =\r\nNAME = second\r\n[other]\nx=1\n[save]\nname=third");
  s_COM_IFB ifb;
  ASSERT_TRUE(COM_IFB_Init(&ifb, "a.ini"));
  LOG_F_GetLogText(0);
  EXPECT_EQ(COM_IFB_GetNumGroups(&ifb), 3);
  EXPECT_TRUE(COM_IFB_GroupExists(&ifb, "SAVE"));
  // The escaped comma doesn't split and the closing one adds an empty value, so there are three.
  // Of repeated groups and keys the first counts, though the group total above includes the
  // repeat.
  EXPECT_EQ(COM_IFB_GetGroupKeyNumParams(&ifb, "save", "name"), 3);
  EXPECT_EQ(Param(ifb, "save", "Name", 0), "one, two");
  EXPECT_EQ(Param(ifb, "save", "name", 1), "C:\\dir\\x");
  EXPECT_EQ(Param(ifb, "save", "name", 2), "");
  EXPECT_EQ(Param(ifb, "save", "name", 3), "(none)");
  EXPECT_EQ(Param(ifb, "save", "list", 0), "a;b // c");
  EXPECT_EQ(COM_IFB_GetGroupKeyNumParams(&ifb, "save", "empty"), 1);
  EXPECT_EQ(COM_IFB_GetGroupKeyNumParams(&ifb, "save", "missing"), 0);
  char cut[4];
  EXPECT_TRUE(COM_IFB_GetNthGroup(&ifb, 1, cut, sizeof cut));
  EXPECT_STREQ(cut, "oth");
  EXPECT_FALSE(COM_IFB_GetNthGroup(&ifb, 3, cut, sizeof cut));
  const char* const text = LOG_F_GetLogText(1);
  const std::string log = text ? text : "";
  EXPECT_TRUE(log.find("a.ini, line 11: [Save] stands in line 2 already") != log.npos) << log;
  EXPECT_TRUE(log.find("a.ini, line 8: name stands in line 4 already") != log.npos) << log;
}

TEST_F(Ini, WritesAnyTextSoThatItIsReadAgain) {
  std::string line = "[a]\nx = ";
  const std::string texts[] = {"", " ", " secret ", "\\ ", "a, b,", " \\", "\\ x \\", "C:\\dir\\", "a\\,"};
  for (const std::string& text : texts) line += COM_IFB_Escape(text) + ", ";
  s_COM_IFB ifb;
  ASSERT_TRUE(COM_IFB_InitText(&ifb, line.data(), line.size()));
  for (int i = 0; const std::string& text : texts) EXPECT_EQ(Param(ifb, "a", "x", i++), text);
}

TEST_F(Ini, TellsWhereAnErrorIs) {
  // Lines and columns count from 1. An unclosed [b or a word without = is marked one past its end,
  // so the 4 characters of the line with [b give column 5. A key before any group is marked at its
  // start.
  const struct {
    const char* text;
    int line, column;
  } cases[] = {{"[a]\nx = 1\n  [b\ny=2", 3, 5}, {"[a]\n\nvalue\n", 3, 6}, {" x = 1\n[a]", 1, 2}};
  for (const auto& c : cases) {
    s_COM_IFB ifb;
    int line = 0, column = 0;
    EXPECT_FALSE(COM_IFB_InitText(&ifb, c.text, strlen(c.text)));
    EXPECT_TRUE(COM_IFB_GetError(&ifb, &line, &column, nullptr, 0));
    EXPECT_EQ(line, c.line) << c.text;
    EXPECT_EQ(column, c.column) << c.text;
    EXPECT_EQ(COM_IFB_GetNumGroups(&ifb), 0);
  }
  s_COM_IFB missing;
  EXPECT_FALSE(COM_IFB_Init(&missing, "missing.ini"));
  EXPECT_FALSE(COM_IFB_GetError(&missing, nullptr, nullptr, nullptr, 0));
}

TEST_F(Ini, PacksRecords) {
  Put(Data("r.ini"), "[any]\nSOUND = 7, -1.5, " + std::string(100, 'n') + "\nOTHER = 1\nsound = nan, 0x10\n");
  struct s_Sound {
    i32 id;
    float volume;
    char name[64];
  };
  void* records = nullptr;
  u32 count = 0;
  // i, f and s fill the fields of s_Sound in turn. Text is cut to 63 characters and a zero; nan
  // and 0x10 aren't taken as numbers here and give 0.
  ASSERT_TRUE(INI_read_file("r.ini", "SOUND", "ifs", &records, &count));
  ASSERT_EQ(count, 2u);
  const auto* sounds = static_cast<const s_Sound*>(records);
  EXPECT_EQ(sounds[0].id, 7);
  EXPECT_EQ(sounds[0].volume, -1.5f);
  EXPECT_EQ(std::string(sounds[0].name), std::string(63, 'n'));
  EXPECT_EQ(sounds[1].id, 0);
  EXPECT_EQ(sounds[1].volume, 0);
  INI_release(records);
  EXPECT_FALSE(INI_read_file("r.ini", "NONE", "i", &records, &count));
  // records still held the released pointer, so the failed call must have set it to null.
  EXPECT_FALSE(records);
}

}  // namespace
