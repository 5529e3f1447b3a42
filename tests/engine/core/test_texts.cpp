/*
 * Tests how texts are found, formatted and converted. Numbered texts come from a built-in table,
 * which the game's file, a translation and a mounted user map change or extend by different rules;
 * the tests write those files and ask for the numbers again. UTXT_Release makes the next request
 * read the files anew. The remaining tests feed tables of inputs to the helpers for file names,
 * encodings and bounded buffers.
 */
#include <cstring>

#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/core/text_table.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/files/of_files.h"
#include "tests/temporary_game.h"

namespace {

class Texts : public c_TemporaryGame {};

// Each format gets what the game hands it: "?" would show an argument of the wrong kind, "%" a conversion left over.
TEST_F(Texts, BuiltInFormatsFitTheirArguments) {
  u32 before = 0;
  for (const s_TXT_Row& row : TXT_BuiltIn()) {
    // Numbers must rise strictly, which also rules out duplicates.
    EXPECT_GT(row.number, before);
    before = row.number;
    s_FMT_Arg args[4];
    u32 count = 0;
    // The letters in args name the kinds: 's' a text, 'd' a whole number, any other a fraction. A
    // row may have at most the four that args can hold.
    for (const char* kind = row.args; *kind; kind++)
      args[count++] = *kind == 's' ? s_FMT_Arg(u"text") : *kind == 'd' ? s_FMT_Arg(12) : s_FMT_Arg(3.0);
    char16_t full[256], without_last[256];
    EXPECT_GT(FMT_16V(full, 256, row.text, args, count), 0);
    const std::u16string text = full;
    const size_t questions = static_cast<size_t>(std::count(text.begin(), text.end(), u'?'));
    EXPECT_EQ(text.find(u'%'), text.npos) << row.number;
    // Question marks of the format itself are allowed; one more would come from a misfit argument.
    EXPECT_EQ(questions, static_cast<size_t>(std::count(row.text, row.text + std::u16string(row.text).size(), u'?')));
    if (count == 0) continue;
    // With one argument fewer the result must differ, or the format leaves its last argument out.
    FMT_16V(without_last, 256, row.text, args, count - 1);
    EXPECT_NE(text, without_last) << row.number << " does not show all its arguments";
  }
}

TEST_F(Texts, TheFileOverridesAndExtends) {
  // Line by line: a comment, an override in UTF-8, an override with the wrong placeholders, a new
  // text with an addressee, a number out of range, an addressee with two parts instead of three,
  // and a number with a letter in it.
  Put(Data("ini/txt/texts.txt"),
      "; comment\r\n599 Befehl: \xC3\xA4\r\n3116 %d %s\n5000 @1,2,3 Follow me!\\nNow!\n20000 too high\n5001 @1,2 "
      "bad\n5002O typed with a letter\n");
  EXPECT_EQ(std::u16string(WTXT_Get(599)), u"Befehl: \xE4");
  EXPECT_EQ(std::u16string(WTXT_Get(3116)), u"Ban %s (%d) for %d hours?");  // other placeholders than the game's
  EXPECT_EQ(std::u16string(WTXT_Get(5000)), u"Follow me!\nNow!");
  u32 side = 0, group = 0, member = 0;
  EXPECT_TRUE(UTXT_GetSayTo(5000, &side, &group, &member));
  // Puts the three parts into one number: 1 * 100 + 2 * 10 + 3 = 123.
  EXPECT_EQ(side * 100 + group * 10 + member, 123u);
  EXPECT_FALSE(UTXT_GetSayTo(599, &side, &group, &member));
  // A missing text is an empty string, not null, so the result can be read without a check.
  for (const u32 missing : {0u, 5001u, 5002u, 20000u, 0xFFFFFFFFu}) EXPECT_EQ(*WTXT_Get(missing), 0) << missing;
  char16_t out[64];
  WTXT_Format(out, 64, 3128, "%s");
  EXPECT_EQ(std::u16string(out), u"Picked up: %s");
  // A caller may still hold this pointer when the texts are released and read again, so the old
  // text must stay readable.
  const char16_t* const kept = WTXT_Get(5000);
  UTXT_Release();
  Put(Data("ini/txt/texts.txt"), "5000 other\n");
  EXPECT_EQ(std::u16string(WTXT_Get(5000)), u"other");
  EXPECT_EQ(std::u16string(kept), u"Follow me!\nNow!");
}

TEST_F(Texts, ATranslationReplacesWhatItHasAndAUserMapOnlyAdds) {
  // Packs one text file into an archive and mounts it as a user map. A failed ASSERT leaves only
  // this lambda, not the test that calls it.
  const auto put_map = [&](const std::string& texts) {
    std::vector<u8> bytes;
    std::string error;
    ASSERT_TRUE(BF_Pack({{"ini/txt/texts.txt", {texts.begin(), texts.end()}}}, &bytes, &error)) << error;
    Put(Data("map.jt2m"), {bytes.begin(), bytes.end()});
    ASSERT_EQ(BF_LoadBF("map.jt2m", BF_MOUNT_USER_MAP), BF_DONE);
    FS_EndFiles();
  };
  const auto expect = [](const std::vector<std::pair<u32, const char16_t*>>& texts) {
    for (const auto& [number, text] : texts) EXPECT_EQ(std::u16string(WTXT_Get(number)), text) << number;
  };
  Put(Data("ini/txt/texts.txt"), "12000 The ford\n12001 Cross it.\n12002 Training\n");
  // 12000 is translated, 12001 is missing and 12002 has no text, so the last two keep the game's
  // words. In 1057 the escapes stand for quotes and a tab.
  Put(Written("ini/txt/texts.txt"), "12000 Брод\n12002\n1057 \\\"Сервер\\\"\\tКарта\n");
  const std::vector<std::pair<u32, const char16_t*>> translated = {
      {12000, u"Брод"}, {12001, u"Cross it."}, {12002, u"Training"}, {1057, u"\"Сервер\"\tКарта"}, {1002, u"Back"}};
  expect(translated);
  expect({{13000, u""}});
  // The map tries to replace a translated, an untranslated and a built-in text, all in vain; only
  // 13000, which nobody else has, is taken. It goes again with the map.
  put_map("12000 Mine\n12001 Mine\n1002 Mine\n13000 The hill\n");
  expect(translated);
  expect({{13000, u"The hill"}});
  ASSERT_EQ(BF_UnloadBF("map.jt2m"), BF_DONE);
  FS_EndFiles();
  expect(translated);
  expect({{13000, u""}});
  // A text of 70000 characters is not taken, not even cut.
  put_map("13000 " + std::string(70'000, 'x'));
  expect({{13000, u""}});
}

TEST(TextHelpers, FileNames) {
  const struct {
    void (*change)(char*);
    const char *in, *out;
  } cases[] = {
      {COM_TXT_CutFilename, "a\\b\\c.txt", "a\\b"},
      {COM_TXT_CutFilename, "c.txt", ""},
      {COM_TXT_leave_filename, "a/b\\c.txt", "c.txt"},
      {COM_TXT_leave_filename, "c.txt", "c.txt"},
      {COM_TXT_CutFilenameExtension, "a.b\\c.tar.gz", "a.b\\c.tar"},
      {COM_TXT_CutFilenameExtension, "a.b\\c", "a.b\\c"},
      {COM_TXT_CutSpacesAtEnd, " a b \t", " a b"},
      {COM_TXT_CutSpacesAtEnd, "  ", ""},
      {COM_TXT_CutSpacesOnBegining, " \t a b ", "a b "},
      {COM_TXT_ConvertToSmallCaseString, "ABZ\xC9", "abz\xC9"},
      {COM_ReplaceShahes, "a/b\\c", "a\\b\\c"},
      {COM_TXT_RemoveWrongCharsFromFilename, "a:b/..", "a_b_._"},
      {COM_TXT_RemoveWrongCharsFromFilename, "", "_"},
      {COM_TXT_RemoveWrongCharsFromFilename, "..", "._"},
  };
  for (const auto& c : cases) {
    char text[64];
    // The helpers change the text in place, and a result can be longer than its input ("" becomes
    // "_"), so the buffer has room to spare.
    strcpy(text, c.in);
    c.change(text);
    EXPECT_STREQ(text, c.out) << c.in;
  }
  char path[] = "C:\\Game\\levels\\a";
  // "c:\gam" matches the first letters of the path but ends inside a folder name, so it must not
  // count. Case and a backslash at the end make no difference.
  EXPECT_FALSE(COM_TXT_ReleativeToDir(path, "c:\\gam"));
  EXPECT_TRUE(COM_TXT_ReleativeToDir(path, "c:\\game\\"));
  EXPECT_STREQ(path, "levels\\a");
}

// A wrong guess shows other letters, and finds neither the file nor the thing of that name.
TEST(TextHelpers, TellUtf8From8BitTexts) {
  // In the first cases bytes such as CD 8E would also be valid UTF-8 for one rare sign, but are
  // meant as two 8-bit letters. C0 AF is not valid UTF-8 at all. The later cases are real UTF-8
  // from many scripts and must not be taken apart.
  const struct {
    const char* text;
    std::u16string read;
  } cases[] = {
      {"KR\xCD\x8E", u"KRÍŽ"},
      {"\x84V\xDD\x8AINA\x93 \xDA\x9Elabina \x8E\xCD\x8E\xC1", u"„VÝŠINA“ Úžlabina ŽÍŽÁ"},
      {"M\xD4\x8E K\xC9\x8A \xD3\x9A", u"MÔŽ KÉŠ Óš"},
      {"\xE9t\xE9 \xC0\xAF", u"\xE9t\xE9 \xC0\xAF"},
      {"Š Ž Świt Łódź ÍŽ", u"Š Ž Świt Łódź ÍŽ"},
      {"Z\u030Cofie Å\u030A", u"Z\u030Cofie Å\u030A"},
      {"ОК КОМ Пост ь", u"ОК КОМ Пост ь"},
      {"ΟΚ Ξ ό", u"ΟΚ Ξ ό"},
      {"Ӟеч سلام ښار Վահան", u"Ӟеч سلام ښار Վահան"},
      {"Điện Biên Phủ 難 😀", u"Điện Biên Phủ 難 😀"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(TXT_FromUtf8(c.text), c.read) << c.text;
    // Text turned into UTF-8 once must be recognised as such, so a second pass changes nothing.
    EXPECT_EQ(TXT_FromUtf8(TXT_AsUtf8(c.text)), c.read) << c.text;
  }
}

TEST(TextHelpers, Widths) {
  EXPECT_TRUE(COM_TXT_strings_same("Abc", "aBC"));
  EXPECT_FALSE(COM_TXT_strings_same("Abc", "abcd"));
  // Two nulls are equal, yet null differs from an empty text.
  EXPECT_TRUE(COM_TXT_strings_same(nullptr, nullptr));
  EXPECT_FALSE(COM_TXT_strings_same("", nullptr));
  EXPECT_TRUE(COM_TXT_strings_same_len("ABCx", "abcy", 3));
  EXPECT_FALSE(COM_TXT_strings_same_len("ab", "abc", 3));
  char16_t wide[4];
  // The size counts the end mark: 4 leaves room for three characters. Byte 80 is the euro sign in
  // both directions, and a letter without an 8-bit form becomes "?".
  EXPECT_EQ(std::u16string(UNI_AnsiToUni("\x80 is money", wide, 4)), u"\x20AC i");
  char narrow[4];
  EXPECT_STREQ(UNI_UniToAnsi(u"\x20AC\x4E2D", narrow, 4), "\x80?");
  // Letters with an 8-bit form keep it, other Latin ones lose their marks, and the four Cyrillic
  // letters become "?" before the real one.
  EXPECT_EQ(TXT_NarrowUtf8("größe żółw șȚ мост?"),
            "gr\xF6\xDF"
            "e z\xF3lw sT ?????");
}

}  // namespace
