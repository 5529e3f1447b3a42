// The list of a script's variables: in its compiled file, and in saved games.
#include <cstring>
#include <string_view>

#include "engine/files/block_fields.h"
#include "engine/script/byte_code.h"
#include "tests/engine/script/helpers.h"

namespace {

// Makes the header fit the bytes after a test has changed them. The size goes in first, because
// the checksum is taken with that word already in the buffer.
void Seal(std::vector<u8>* file) {
  const auto put = [&](size_t at, u32 word) { memcpy(file->data() + at, &word, 4); };
  put(8, static_cast<u32>(file->size()));
  put(12, SCR_FileChecksum(file->data(), file->size()));
}

std::string Script(const std::string& variables, const std::string& body) {
  return EVENT + variables + " int OnEvent(event *e) { " + body + " }";
}

// Each hands the script's pointer to SCR_Room as its own type, since the answer depends on it: a
// char pointer into an array in a struct stops at the end of that array, a void pointer at the end
// of the whole variable.
u32 RoomFor(char* to) { return SCR_Room(to); }
u32 RoomForWide(char16_t* to) { return SCR_Room(to); }
u32 RoomForAny(void* to) { return SCR_Room(to); }
int Again(u32 script) {
  s_TestEvent inner{1};
  return SCR_ExecScript(script, &inner);
}

const s_SCR_Row ROOM_ROWS[] = {
    SCR_ROW("Room(*char)unsignedlong", RoomFor), SCR_ROW("WideRoom(*unsignedshort)unsignedlong", RoomForWide),
    SCR_ROW("AnyRoom(*void)unsignedlong", RoomForAny), SCR_ROW("Again(unsignedlong)int", Again)};

}  // namespace

TEST(ScriptVariables, FilesOfAnEarlierAndOfALaterVersionAreRead) {
  const std::vector<u8> file = Compiled(std::string(EVENT) + "int g[3]; int OnEvent(event *e) { return 1; }");
  s_SCR_Program program;

  std::vector<u8> later = file;
  // A section is a name of four letters, a length in four bytes and the contents: 4 + 4 + 3 = 11.
  // The string_view is told the length because the zeros would end the text otherwise.
  for (const char c : std::string_view("NEWS\3\0\0\0abc", 11)) later.push_back(static_cast<u8>(c));
  Seal(&later);
  EXPECT_EQ(SCR_ReadProgram(later.data(), later.size(), &program), nullptr);
  EXPECT_NE(program.list, 0u);
  // The section still claims 3 bytes but has 2. It is sealed again, so that size and checksum are
  // right and the refusal comes from the section itself.
  later.pop_back();
  Seal(&later);
  EXPECT_NE(SCR_ReadProgram(later.data(), later.size(), &program), nullptr) << "a section without its end";

  std::vector<u8> earlier = file;
  earlier.resize(std::string_view(reinterpret_cast<const char*>(file.data()), file.size()).rfind("VARS"));
  earlier[4] = 1;
  Seal(&earlier);
  EXPECT_EQ(SCR_ReadProgram(earlier.data(), earlier.size(), &program), nullptr);
  EXPECT_EQ(program.list, 0u);
}

TEST(ScriptVariables, ValuesFindTheirVariablesInAScriptThatHasChanged) {
  const u32 before =
      Load(Script("struct post { short x; char name[6]; }; int state; char *text; short small = -3;"
                  "int guards[3]; post posts[2]; char title[8]; float old; int big;",
                  "state = 7; text = \"a\"; guards[0] = 11; guards[2] = 13; posts[1].x = 5;"
                  "posts[1].name[0] = 'b'; for (int i = 0; i < 7; i++) title[i] = 'a' + i; old = 2; big = 70000;"));
  ASSERT_NE(before, 0u);
  s_TestEvent event;
  ASSERT_EQ(SCR_ExecScript(before, &event), 1) << SCR_GetExecError(before);
  u8 saved[200];
  u32 size = sizeof saved;
  ASSERT_TRUE(SCR_SaveScriptGlobals(before, saved, &size));
  s_ByteWriter lists;
  SCR_SaveLists(s_SAV_Writer{lists});
  SCR_DeleteScript(before);
  s_ByteReader in(lists.bytes);
  SCR_LoadLists(s_SAV_Reader{in});
  ASSERT_FALSE(in.failed);

  // Arrays and structs are matched piece by piece: guards[4] and rank are new and stay 0, small
  // grows from short to int, and title is cut from "abcdefg" to "abc" with room for its end. text
  // keeps the new script's string.
  const u32 now =
      Load(Script("struct post { int rank; short x; char name[6]; }; int more = 9; int guards[5]; int small;"
                  "post posts[3]; char *text = \"new\"; int state = 1; char title[4]; int old = 4; short big;",
                  "return more == 9 && guards[0] == 11 && guards[2] == 13 && !guards[4] && small == -3 &&"
                  "posts[1].x == 5 && posts[1].name[0] == 'b' && !posts[1].rank && text[0] == 'n' &&"
                  "state == 7 && title[2] == 'c' && !title[3] && old == 4 && !big;"));
  s_SCR_Found found;
  EXPECT_EQ(SCR_LoadScriptGlobals(now, saved, size, &found), static_cast<int>(size));
  // 8 variables were saved. old was a float and is now an int, and big holds 70000, which no short
  // can, so 8 - 2 = 6 are found. Both keep what the new script starts with.
  EXPECT_EQ(found.saved, 8u);
  EXPECT_EQ(found.found, 6u) << "one has another type, one is too large";
  EXPECT_EQ(SCR_ExecScript(now, &event), 1) << SCR_GetExecError(now);
  SCR_DeleteScript(now);
}

TEST(ScriptVariables, AValueIsMissedWhereItsVariableMayHaveAnotherName) {
  // The warning needs a value that was lost and a variable in the new script that got none and
  // starts with something else. In the second row the lost state was 0, as phase is; in the third
  // the lost 0 differs from the 3 in rest.
  const struct {
    const char *before, *body, *now;
    bool may_miss;
  } rows[] = {
      {"int state, dead;", "state = 7;", "int phase, dead;", true},
      {"int state, dead;", "dead = 7;", "int phase, dead;", false},  // both are 0
      {"int left = 3;", "left = 0;", "int rest = 3;", true},
      {"int state, dead;", "state = dead = 7;", "int dead;", false},  // nobody asks for it
      {"int state;", "state = 7;", "int state, dead = 1;", false},
      {"struct man { int mood; }; man men[2];", "men[1].mood = 7;", "struct man { int anger; }; man men[2];", true},
      {"int men[4];", "men[3] = 7;", "int men[3], dead;", true},
      {"int state;", "state = 7;", "char state[4];", true},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(std::string(row.before) + " -> " + row.now);
    const u32 before = Load(Script(row.before, row.body)), now = Load(Script(row.now, ""));
    s_TestEvent event;
    SCR_ExecScript(before, &event);
    u8 saved[100];
    u32 size = sizeof saved;
    ASSERT_TRUE(SCR_SaveScriptGlobals(before, saved, &size));
    s_ByteWriter lists;
    SCR_SaveLists(s_SAV_Writer{lists});
    s_ByteReader in(lists.bytes);
    SCR_LoadLists(s_SAV_Reader{in});
    s_SCR_Found found;
    EXPECT_EQ(SCR_LoadScriptGlobals(now, saved, size, &found), static_cast<int>(size));
    EXPECT_EQ(found.may_miss, row.may_miss);
    SCR_DeleteScript(before);
    SCR_DeleteScript(now);
  }
}

TEST(ScriptVariables, RoomEndsWithTheVariable) {
  SCR_SetApi({.rows = ROOM_ROWS});
  // A man takes 8 + 12 + 4 = 24 bytes. Room is counted in bytes for wide characters too: wide + 1
  // leaves 12 - 2 = 10. From men[1] to the end of men are 2 * 24 = 48. Passed gives 4 * 10 + 3 =
  // 43 and Copied 8 * 100 + 24 = 824. The block of gone has ended before local is asked for, so
  // its 64 bytes must not count.
  const std::string script = Script(
      "struct man { char name[8]; unsigned short wide[6]; int money; }; char name[8]; int money; man men[3]; int kept;"
      "char *outer;"
      "int Passed(char *to) { char own[3]; return Room(to) * 10 + Room(own); }"
      "int Copied(man one) { return Room(one.name) * 100 + AnyRoom(&one); }",
      "if (e->code) return Room(outer);"
      "if (e->a) { char far[9]; outer = far + 2; return Again(e->a); }"
      "{ char gone[64]; Room(gone); }"
      "char local[5]; int after; man one; unsigned short w[4];"
      "if (Room(name) != 8 || Room(name + 3) != 5 || Room((char *)&money) != 4) return 2;"
      "if (Room(men[1].name + 1) != 7 || WideRoom(men[2].wide + 1) != 10 || AnyRoom(men[1].name) != 48) return 3;"
      "if (Room(local) != 5 || Room(local + 4) != 1 || AnyRoom(&after) != 4 || WideRoom(w + 1) != 6) return 4;"
      "if (Room(one.name) != 8 || AnyRoom(&one.money) != 4 || Passed(local + 1) != 43) return 5;"
      "if (Copied(one) != 824 || AnyRoom(&e->a) != 12) return 6;"
      "return 1;");
  const u32 h = Load(script);
  ASSERT_NE(h, 0u);
  SCR_EnableRows(h, ROOM_ROWS, std::size(ROOM_ROWS));
  s_TestEvent event;
  EXPECT_EQ(SCR_ExecScript(h, &event), 1) << SCR_GetExecError(h);
  // The script gets its own handle in e->a and starts itself through Again, whose event has a
  // code, so the inner run leaves at its first line. There outer points 2 into the 9 bytes of far
  // in the outer run: 9 - 2 = 7.
  event.a = h;
  EXPECT_EQ(SCR_ExecScript(h, &event), 7) << "of a run around this one";
  SCR_DeleteScript(h);
  SCR_SetApi({});
}
