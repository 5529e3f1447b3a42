/*
 * Drives the console from a typed or sent line to the command that it runs and the lines that it
 * prints. Commands are registered with Note as their handler, which writes each call into `ran`;
 * entered lines wait until CNS_GetCommand. Printed collects the output since `begin`, which SetUp
 * places at the end of the history, so that a test sees only its own lines.
 */
#include "engine/console/console.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "base/clock.h"
#include "engine/core/utf8.h"
#include "engine/desktop/clipboard.h"
#include "engine/desktop/keys.h"
#include "engine/input/input.h"

namespace {

std::vector<std::string> ran;

class Console : public testing::Test {
 protected:
  void SetUp() override {
    const s_CNS_init_info info = {800, 18, 1200, 160};
    CNS_Init(&info);
    begin = CNS_GetHistoryEnd();
    ran.clear();
  }
  void TearDown() override { CNS_Release(); }

  void Add(u32 id, const char* name, std::vector<s_CNS_param> params, u32 flags = 0, const char* help = nullptr) {
    // Points into `params`, which is gone once Add returns.
    const s_CNS_command c = {id, Note, 0, name, static_cast<u32>(params.size()), params.data(), help, flags};
    ASSERT_TRUE(CNS_AddCommand(&c));
  }
  // Ids from 100 up have their arguments read as text, lower ones as numbers, so an id must suit
  // its parameters. Id 50 reports itself as not handled.
  static bool Note(const s_CNS_exec* c, uptr) {
    std::string text = std::to_string(c->id);
    for (u32 i = 0; i < c->count; i++)
      text += c->id >= 100 ? std::string("|") + c->arg[i].s : "|" + std::to_string(c->arg[i].i);
    if (c->client) text += " from " + std::to_string(c->client);
    ran.push_back(text);
    return c->id != 50;
  }
  std::vector<std::string> Printed() {
    std::vector<std::string> lines;
    char line[CNS_LINE_SIZE];
    // Moves `begin` along, so each line is returned once; a call whose result is dropped clears
    // what was printed so far.
    for (; CNS_GetHistoryline(begin, line, sizeof line) == 1; begin++) lines.push_back(line);
    return lines;
  }
  u32 begin = 0;
};
using t_Lines = std::vector<std::string>;

TEST_F(Console, LinesFindTheCommandThatFits) {
  Add(1, "srv.limit", {{CNS_NUMBER, 0}}, 0, "minutes");
  Add(2, "srv.limit", {});
  Add(100, "user.chat", {{CNS_TEXT, 0}});
  Add(101, "map", {{CNS_TEXT, 0}, {CNS_TEXT, 0}});
  // A single text parameter takes the rest of the line with its double space, while two need
  // quotes around a value with spaces. "5x" fits neither form of srv.limit, so both are listed as
  // help. The empty line leaves no trace.
  for (const char* line :
       {"SRV.LIMIT -5", " srv.limit ", "user.chat a  b", "map \"hill one\" ctf", "srv.limit 5x", "srv.limt", ""})
    CNS_AddCmdTxt(line, 3, "[x]=> ");
  EXPECT_TRUE(ran.empty()) << "nothing runs before its frame";
  // One call runs all the waiting lines, and gives null because Note handled each.
  EXPECT_EQ(CNS_GetCommand(), nullptr);
  EXPECT_EQ(ran, (t_Lines{"1|-5 from 3", "2 from 3", "100|a  b from 3", "101|hill one|ctf from 3"}));
  const t_Lines printed = Printed();
  EXPECT_EQ(printed[0], "[x]=> SRV.LIMIT -5");
  EXPECT_EQ(
      t_Lines(printed.begin() + 4, printed.end()),
      (t_Lines{"[x]=> srv.limit 5x", "srv.limit minutes", "srv.limit", "[x]=> srv.limt", "Unknown command: srv.limt"}));
}

TEST_F(Console, AClientCanNeitherFloodItNorForgeLines) {
  Add(1, "go", {});
  // With the clock by hand, the limit does not depend on how long the loop takes: 11 of 301 lines
  // run, and client 3 is heard again a second later.
  clk::Manual(true);
  for (int i = 0; i < 300; i++) CNS_AddCmdTxt("go", 3, "");
  CNS_AddCmdTxt("go", 4, "");
  CNS_GetCommand();
  EXPECT_EQ(ran.size(), 11u);
  Printed();
  clk::Advance(1'000'000'000);
  CNS_AddCmdTxt("x\nsrv: lost", 3, "[a\n]=> ");
  CNS_GetCommand();
  // Line breaks became spaces, so the sender can't start a line that looks like the server's.
  EXPECT_EQ(Printed(), (std::vector<std::string>{"[a ]=> x srv: lost", "Unknown command: x"}));
  clk::Manual(false);
}

TEST_F(Console, UnhandledCommandsComeBackOneByOne) {
  Add(50, "odd", {});
  CNS_AddCmdTxt("odd", 0, nullptr);
  CNS_AddCmdTxt("odd", 0, nullptr);
  for (int i = 0; i < 2; i++) {
    const s_CNS_exec* c = CNS_GetCommand();
    // Has to stop the test here, since the next lines read through the pointer.
    ASSERT_TRUE(c);
    EXPECT_EQ(c->id, 50u);
    EXPECT_STREQ(c->text, "odd");
    CNS_RelCommand(c);
  }
  EXPECT_EQ(CNS_GetCommand(), nullptr);
}

TEST_F(Console, SecretsAreNeitherShownNorKept) {
  Add(100, "admin.start", {{CNS_TEXT, 0}}, CNS_SECRET);
  CNS_AddCmdTxt("admin.start pass word", 0, nullptr);
  CNS_GetCommand();
  // The handler gets the whole secret; only the echo and the recalled line are masked.
  EXPECT_EQ(ran, t_Lines{"100|pass word"});
  EXPECT_EQ(Printed(), t_Lines{"> admin.start ***"});
  char line[64];
  EXPECT_TRUE(CNS_HistoryCmdCrsBack());
  CNS_GetCmdCrsHistoryLine(line, sizeof line);
  EXPECT_STREQ(line, "admin.start ***");
}

TEST_F(Console, TypingCompletesRunsAndRemembers) {
  Add(1, "pl.kick", {});
  Add(2, "pl.list", {});
  Add(3, "pl.god", {}, CNS_HIDDEN);
  const auto type = [](const char* text) {
    for (; *text; text++) CNS_KeyPressed(static_cast<u8>(*text));
  };
  // The first tab completes "p" to "pl.", which the commands have in common, the second "pl.k" to
  // "pl.kick".
  type("`p\tk\t\r");
  CNS_GetCommand();
  EXPECT_EQ(ran, t_Lines{"1"});
  type("pl.lixt");
  // Virtual keys: 37 is left, 46 delete, 38 up. Two steps left put the cursor before the x of
  // "pl.lixt"; deleting it and typing s gives "pl.list".
  CNS_KeyDown(37);
  CNS_KeyDown(37);
  CNS_KeyDown(46);
  type("s\r");
  CNS_GetCommand();
  EXPECT_EQ(ran.back(), "2");
  CNS_KeyDown(38);
  CNS_KeyDown(38);
  type("\r");
  CNS_GetCommand();
  EXPECT_EQ(ran.back(), "1");
  // The search keeps its place between calls, so the first must come before the next. The hidden
  // pl.god is passed over.
  EXPECT_STREQ(CNS_GetFirstCommandByString("pl."), "pl.kick");
  EXPECT_STREQ(CNS_GetNextCommandByString("pl."), "pl.list");
  EXPECT_EQ(CNS_GetNextCommandByString("pl."), nullptr);
}

// Else whoever types as many question marks would know a password.
TEST_F(Console, TakesNoLettersThatItCantKeep) {
  const t_Lines told = {"The game has no such letters"};
  Add(100, "admin.start", {{CNS_TEXT, 0}});
  for (const char16_t letter : u"admin.start Łódź секрет") CNS_KeyPressed(TXT_Typed(letter));
  // Six letters were refused, but the notice comes once.
  EXPECT_EQ(Printed(), told);
  CNS_KeyPressed('\r');
  CNS_GetCommand();
  // The literal is split because d would otherwise count as a further digit of the \x escape.
  EXPECT_EQ(ran, t_Lines{"100|L\xF3"
                         "dz"});
  Printed();
  EXPECT_EQ(CNS_TakeUtf8("admin.start секрет"), "");
  EXPECT_EQ(Printed(), told);
  for (const char16_t letter : std::u16string_view(u"admin.start ol")) CNS_KeyPressed(letter);
  // Pasting looks at the held control key, which must be let go below or it would stay down for
  // later tests.
  INP_HostKey(KEY_LCTRL, true);
  for (const char* const copied : {"секрет1945", "der"}) {
    CLP_Copy(copied);
    CNS_KeyDown('V');
  }
  INP_HostKey(KEY_LCTRL, false);
  CNS_KeyPressed('\r');
  CNS_GetCommand();
  EXPECT_EQ(ran.back(), "100|older") << "a line is pasted whole or not at all";
  EXPECT_EQ(CNS_TakeUtf8("admin.start größe?"),
            "admin.start gr\xF6\xDF"
            "e?");
}

TEST_F(Console, HistoryCountsLinesForGood) {
  CNS_AddTxt("%s", std::string(200, 'x') + "\nend\n");
  const t_Lines lines = Printed();
  ASSERT_EQ(lines.size(), 4u);
  // 200 letters break into 91, 91 and 18. With "end" that makes four lines, as the last line break
  // adds no empty one.
  EXPECT_EQ(lines[0].size(), 91u);
  EXPECT_EQ(lines[3], "end");
  CNS_AddTxt("%s", std::string(90, 'x') + "ễ");
  // The letter has three bytes and only one more would fit, so it moves down whole.
  EXPECT_EQ(Printed(), (t_Lines{std::string(90, 'x'), "ễ"})) << "no letter is parted";
  CNS_AddTxt(nullptr);
  char line[92];
  EXPECT_EQ(CNS_GetHistoryline(begin, line, sizeof line), 0);
  for (int i = 0; i < 5000; i++) CNS_AddTxt("line %d", i);
  // -1 means that the line has been dropped, 0 above that it is not written yet. Numbers are not
  // reused, so `begin` + 4999 is still the last line.
  EXPECT_EQ(CNS_GetHistoryline(begin, line, sizeof line), -1);
  EXPECT_EQ(CNS_GetHistoryline(begin + 4999, line, sizeof line), 1);
  EXPECT_STREQ(line, "line 4999");
}

TEST_F(Console, CommandsMayGoAfterItsEnd) {
  const s_CNS_command c = {1, Note, 0, "x", 0, nullptr, nullptr, 0};
  const s_CNS_command other = {1, Note, 7, "x", 0, nullptr, nullptr, 0};
  EXPECT_TRUE(CNS_AddCommand(&c));
  // Only the third value differs, and that is enough for it not to count as the same command.
  EXPECT_FALSE(CNS_DelCommand(&other));
  CNS_Release();
  // After the release, removing and entering commands must do nothing; TearDown then releases a
  // second time.
  EXPECT_FALSE(CNS_DelCommand(&c));
  CNS_AddCmdTxt("x", 0, nullptr);
  EXPECT_EQ(CNS_GetCommand(), nullptr);
  EXPECT_TRUE(ran.empty());
}

}  // namespace
