/*
 * Tests the core helpers, most of them through state that outlives a single call: the log and its
 * files, message boxes, crash reports, the profiler, the loading bar, the event queue and the
 * calling off of long work. Where a test installs a callback, it clears it again at its end,
 * because the callback stays in force for whatever runs next. The tests on c_TemporaryGame read
 * back the files that the code wrote; angles and packed values are checked by plain calls.
 */
#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <numbers>
#include <thread>

#include "engine/core/angles.h"
#include "engine/core/breadcrumbs.h"
#include "engine/core/calling_off.h"
#include "engine/core/game_link.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/packed_values.h"
#include "engine/core/profiler.h"
#include "engine/render/soft_driver.h"
#include "tests/temporary_game.h"

namespace {

class Log : public c_TemporaryGame {};
class Messages : public c_TemporaryGame {};
class Breadcrumbs : public c_TemporaryGame {};
class Profiler : public c_TemporaryGame {};

// The class word stands right behind the first colon: the log page of the editor looks for it there.
TEST_F(Log, OneLineForEachEntryWithItsClass) {
  LOG_F_GetLogText(false);
  const struct {
    u32 level;
    const char* word;
  } cases[] = {{0, "ERROR"}, {1, "ERROR"}, {10, "ERROR"}, {2, "WARNING"}, {3, "Info"}, {13, "Info"}};
  for (const auto& c : cases) {
    // The argument holds a line end, a false class word and conversions. The line end must come
    // out as a space and the rest unchanged, so received text can neither start an entry nor be
    // formatted again.
    LG(c.level, "got %s", "a\n1: ERROR : forged %s%n");
    std::string text = LOG_F_GetLogText(true);
    // Without its last line end the text's last '\n' is the one before the newest entry. With a
    // single entry rfind gives npos, and npos + 1 is 0, the start.
    text.pop_back();
    const std::string line = text.substr(text.rfind('\n') + 1);
    EXPECT_EQ(line.substr(line.find(':')), std::string(": ") + c.word + " : got a 1: ERROR : forged %s%n");
  }
  // Nothing was logged since the last call, and that is told by null, not by an empty text.
  EXPECT_EQ(LOG_F_GetLogText(true), nullptr);
  const std::string file = Get(Written("kren_log.txt"));
  EXPECT_EQ(std::count(file.begin(), file.end(), '\n'), 6);
  COM_AddToLogFile("dev\\logs\\chat.txt", "%s", "one");
  COM_AddToLogFile("dev\\logs\\chat.txt", "%s", "two");
  EXPECT_EQ(Read("dev\\logs\\chat.txt"), "one\ntwo\n");
}

TEST_F(Log, AFullFileIsPutAsideAndOthersCannotFillIt) {
  const std::string megabyte(1 << 20, 'x');
  // Four lines of 1048576 characters and their line ends fill the file; the next call moves it to
  // chat.1.txt and starts anew.
  for (int i = 0; i < 4; i++) COM_AddToLogFile("dev\\logs\\chat.txt", "%s", megabyte);
  COM_AddToLogFile("dev\\logs\\chat.txt", "next");
  EXPECT_TRUE(Read("dev\\logs\\chat.txt") == "next\n");
  EXPECT_GT(Read("dev\\logs\\chat.1.txt").size(), 4 * megabyte.size());

  LG(LOG_INFO, "ours");
  {
    // While this object lives, the flood of 10000 different messages must leave fewer than 500
    // lines in the file. The entry after its scope must still get in.
    const c_LOG_Brevity brevity(true);
    for (int i = 0; i < 10000; i++) COM_message("unknown message %d", i);
  }
  LG(LOG_INFO, "ours again");
  const std::string log = Get(Written("kren_log.txt"));
  EXPECT_LT(std::count(log.begin(), log.end(), '\n'), 500);
  EXPECT_NE(log.find("ours again"), log.npos);
}

TEST_F(Log, ItsReadersGoOnOnceItHasBecomeLong) {
  size_t gone = 0, read = 0;
  const std::string line(1 << 20, 'x');
  for (int i = 0; i < 20; i++) {
    LG(LOG_INFO, "%d %s", i, line);
    // The log drops old text from its front and gone tells how much so far. Positions in read
    // count from the very beginning, so read - gone is where the new part starts: with 12 read and
    // 5 gone, at index 7.
    const std::string text = LOG_F_GetLogText(true, &gone);
    ASSERT_LE(gone, read) << "nothing is missed";
    EXPECT_TRUE(text.substr(read - gone).find(FMT_Text(" : %d x", i)) != text.npos) << i;
    read = gone + text.size();
  }
  EXPECT_GT(gone, 0u);
}

TEST_F(Log, TakesLinesFromManyThreads) {
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; t++)
    threads.emplace_back([] {
      for (int i = 0; i < 200; i++) LG(3, "marked line");
    });
  for (std::thread& thread : threads) thread.join();
  const std::string text = Get(Written("kren_log.txt"));
  // The pattern reaches from the class to the line end, so an entry torn by another thread would
  // not count. 4 threads with 200 entries make 800.
  constexpr const char* LINE = ": Info : marked line\n";
  size_t lines = 0;
  for (size_t at = text.find(LINE); at != text.npos; at = text.find(LINE, at + 1)) lines++;
  EXPECT_EQ(lines, 800u);
}

// Filled by a callback that captures nothing, hence global; a test clears it before use.
std::vector<std::string> g_boxes;

TEST_F(Messages, NeverBlockNeverFormatReceivedTextAndNeverFloodTheLog) {
  g_boxes.clear();
  COM_SetMessageBox([](const char* text, bool question) {
    g_boxes.push_back(text);
    // Questions are answered with yes as long as this callback is set. Without one the answer is
    // no, as checked further down.
    return question;
  });
  COM_message("%s", "%s%s%n%d");
  ASSERT_EQ(g_boxes.size(), 1u);
  EXPECT_EQ(g_boxes[0], "%s%s%n%d");
  for (int i = 0; i < 500; i++) COM_message("every frame");
  EXPECT_LT(g_boxes.size(), 50u);
  size_t shown = 0;
  // The texts differ, so a limit on repeats alone would not do. 100 times 100000 characters would
  // be 10 million, and less than half may be shown.
  for (int i = 0; i < 100; i++) COM_message("%d%s", i, std::string(100'000, 'x'));
  for (const std::string& text : g_boxes) shown += text.size();
  EXPECT_LT(shown, 5'000'000u);
  // Ends once a new message gets through, which shows that the limit lifts again.
  for (int i = 0; !g_boxes.back().starts_with("later"); i++) COM_message("later %d", i);
  EXPECT_TRUE(COM_question("sure?"));
  COM_SetMessageBox(nullptr);
  EXPECT_FALSE(COM_question("sure?"));
  OSI_Set("%d\nsaved", 3);
  // The text outlives a tick of 1 and is gone after a further tick of 100; its line end is shown
  // as a space.
  OSI_DoTick(1);
  EXPECT_STREQ(OSI_Get(), "3 saved");
  OSI_DoTick(100);
  EXPECT_STREQ(OSI_Get(), "");
}

TEST_F(Breadcrumbs, ACrashLeavesAReport) {
  // The crash happens in a child process, so the test itself lives on to read the report. The
  // child's error output goes to /dev/null.
  const pid_t child = fork();
  if (child == 0) {
    const int quiet = open("/dev/null", O_WRONLY);
    dup2(quiet, STDERR_FILENO);
    COM_EXPC_SetGnetVersion(1000);
    COM_EXCP_SetTxtProc(CRUMB_LEVEL, std::string(1000, 'x').c_str());
    COM_EXCP_SetProc(CRUMB_MESSAGE, 75);
    // Raising the signal inside the box callback leaves COM_messageV on the call stack, which is
    // the name looked for in the report.
    COM_SetMessageBox([](const char*, bool) { return raise(SIGSEGV) == 0; });
    COM_message("the program goes down inside this call");
    // Reached only if the signal did not end the child. Status 0 then tells the parent that there
    // was no crash, and _exit skips the exit handlers inherited from it.
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_FALSE(WIFEXITED(status) && WEXITSTATUS(status) == 0);
  const std::string report = Get(Written("crash.txt"));
  // Position 0 means the report begins with these lines. The level of 1000 characters is cut to
  // 255.
  EXPECT_EQ(report.find("signal 11\nversion 1000\nlevel: " + std::string(255, 'x') + "\nmessage: 75\n"), 0u) << report;
  EXPECT_NE(report.find("\n  COM_messageV  (libengine.so 0x"), report.npos) << report;
}

TEST_F(Profiler, SectionsAndCounters) {
  PROF3_InitDialog(true);
  s_PROF3_Item* const group = PROF3_AddChild(PROF3_GetRootItem(), "Players", 0, true);
  PROF3_AddChild(group, "Part1", 4251, false);
  // An item without a fixed number takes a free id from 8192 up, clear of fixed ones such as 4251.
  // Its title is a format for its counters.
  s_PROF3_Item* const messages = PROF3_AddChild(group, "Sent %d/%d", PROF3_GetNextFreeItemID(), false);
  const u32 id = messages->id;
  EXPECT_GE(id, 8192u);
  EXPECT_EQ(PROF3_GetItem(id), messages);
  PROF3_Begin(4251);
  // The same section is begun inside itself. That must count as one call, and the surplus End must
  // not spoil the time.
  PROF3_Begin(4251);
  PROF3_End(4251);
  PROF3_End(4251);
  PROF3_End(4251);       // one too many
  PROF3_Begin(1 << 20);  // no such id
  // The first counter belongs to the frame and starts again at 0 with each tick, the second runs
  // on. The report still shows the 3 of the finished frame, as "Sent 3/40".
  messages->frame_counters = 1;
  messages->counter[0] = 3;
  messages->counter[1] = 40;
  PROF3_DoTick(0.02f);
  EXPECT_EQ(messages->counter[0], 0u);
  EXPECT_EQ(messages->counter[1], 40u);
  EXPECT_GT(PROF3_GetItem(4251)->sec_frame, 0);
  EXPECT_LT(PROF3_GetItem(4251)->sec_frame, 1);
  ASSERT_TRUE(PROF3_AppendToFile("p.txt"));
  const std::string text = Read("p.txt");
  EXPECT_NE(text.find("\n  Sent 3/40\n"), text.npos) << text;
  EXPECT_NE(text.find(" 1 calls"), text.npos) << text;
  PROF3_RemoveItem(id);
  EXPECT_EQ(PROF3_GetItem(id), nullptr);
  // Removing an id that is already gone must do no harm.
  PROF3_RemoveItem(id);
  PROF3_InitDialog(false);
}

TEST(Loader, StaysBetweenItsEnds) {
  COM_LDR_Update();
  EXPECT_FALSE(COM_LDR_IsActive());
  COM_LDR_Begin(0.1f);
  // The part runs from 0.1 to 0.3 in two steps, so one update gives 0.2 and further ones stop at
  // 0.3.
  COM_LDR_StartPart(0.2f, 2);
  COM_LDR_Update();
  EXPECT_NEAR(COM_LDR_GetState().fraction, 0.2f, 1e-5f);
  for (int i = 0; i < 5; i++) COM_LDR_Update();  // more steps than announced
  EXPECT_NEAR(COM_LDR_GetState().fraction, 0.3f, 1e-5f);
  // A share beyond the whole and a part of no steps: neither may push the bar past 1 or divide by
  // zero.
  COM_LDR_StartPart(5, 0);
  COM_LDR_Update();
  COM_LDR_StartPart(0.5f, 1);
  COM_LDR_Update();
  EXPECT_EQ(COM_LDR_GetState().fraction, 1);
  COM_LDR_End();
  EXPECT_FALSE(COM_LDR_IsActive());
}

TEST(Loader, FillsItsBarBeforeTheLevelShows) {
  c_SoftDriver driver(800, 600);
  I3D_driver = &driver;
  // The right edge of the last thing drawn is taken as the end of the bar, so it must be asked
  // right after COM_LDR_Render.
  const auto bar_ends_at = [&] { return driver.Log().back().right; };
  COM_LDR_Begin(0.1f);
  COM_LDR_StartPart(0.1f, 1);
  COM_LDR_Render();
  float before = bar_ends_at();
  for (const float share : {0.5f, 1.0f}) {
    COM_LDR_Complete(share);
    COM_LDR_Render();
    EXPECT_GT(bar_ends_at(), before);
    before = bar_ends_at();
  }
  // A full bar ends at 720 of the 800 pixels.
  EXPECT_NEAR(before, 720, 1);
  COM_LDR_End();
}

TEST(Angles, TakeTheShortWay) {
  constexpr float pi = std::numbers::pi_v<float>;
  EXPECT_NEAR(COM_hlp_SetZero2Pi(-0.5f), 2 * pi - 0.5f, 1e-5f);
  // Near 3142 neighbouring floats lie about 0.00024 apart, hence the wider tolerance.
  EXPECT_NEAR(COM_hlp_SetZero2Pi(1000 * pi + 1), 1, 1e-3f);
  // Adding 2 pi to so small a number rounds to 2 pi itself, which is outside the range; the result
  // must be 0.
  EXPECT_EQ(COM_hlp_SetZero2Pi(-1e-9f), 0);
  EXPECT_EQ(COM_hlp_SetZero2Pi(NAN), 0);
  EXPECT_EQ(COM_hlp_SetZero2Pi(INFINITY), 0);
  // From 6 to 0.2 the straight difference is -5.8, the short way across zero about +0.48. Swapping
  // the angles swaps the sign, and an exact half turn counts as positive.
  EXPECT_NEAR(COM_hlp_GetAnglesDiff(6, 0.2f), 2 * pi - 5.8f, 1e-5f);
  EXPECT_NEAR(COM_hlp_GetAnglesDiff(0.2f, 6), 5.8f - 2 * pi, 1e-5f);
  EXPECT_GT(COM_hlp_GetAnglesDiff(0, pi), 0);
  // 0.5 is taken as 6.78, the middle with 6 is 6.39, and that wraps to about 0.11. A plain mean
  // would give 3.25, the opposite side.
  EXPECT_NEAR(COM_InterpolateAngles(6, 0.5f, 0.5f), COM_hlp_SetZero2Pi((6 + 0.5f + 2 * pi) / 2), 1e-5f);
}

TEST(PackedValues, AreClamped) {
  i8 packed[3];
  const c_Vector3 normal(1.5f, -1, 0.5f);
  // 1.5 is cut to 1 and gives 127; -1 gives -127, not -128; 0.5 * 127 = 63.5 is rounded to 64.
  COM_NormalcVec3toChar3(&normal, packed);
  EXPECT_EQ(packed[0], 127);
  EXPECT_EQ(packed[1], -127);
  EXPECT_EQ(packed[2], 64);
  // Each channel is weighted on its own: green is 0x40 / 2 + 0x80 / 2 = 0x60. With weights of 1
  // and 1 a channel would reach 510 and must stop at 255, without carrying into its neighbour.
  EXPECT_EQ(COM_InterpolateARGB(0xFF804000, 0xFF008040, 0.5f, 0.5f), 0xFF406020);
  EXPECT_EQ(COM_InterpolateARGB(0xFFFFFFFF, 0xFFFFFFFF, 1, 1), 0xFFFFFFFF);
}

TEST(GameLink, EventsComeInTheirOrder) {
  using enum e_COM_GM_Event;
  COM_GM_Event_Add({engine_sound_ended, nullptr, 10});
  COM_GM_Event_Add({door_sound_ended, nullptr, 20});
  COM_GM_Event_Add({engine_sound_ended, nullptr, 11});
  s_COM_GM_Event event;
  for (const u32 index : {10u, 11u}) {
    // Asking for one kind passes over the others, so the door event stays queued between the two
    // engine events.
    ASSERT_TRUE(COM_GM_Event_GetAndRemove(engine_sound_ended, &event));
    EXPECT_EQ(event.index, index);
  }
  EXPECT_FALSE(COM_GM_Event_GetAndRemove(engine_sound_ended, &event));
  EXPECT_TRUE(COM_GM_Event_GetAndRemove(door_sound_ended, &event));
}

TEST(Leaving, CountsWhileThereIsSomethingToLeave) {
  static int escapes;
  escapes = 0;
  // Escapes are counted only when Escape is asked about; for another way out the && stops before
  // the count and the answer is no.
  COM_OnLongWork([](e_COM_WayOut way_out) { return way_out == COM_BY_ESCAPE && ++escapes; });
  EXPECT_FALSE(COM_IsCalledOff());
  {
    const c_COM_Leavable level(COM_BY_ESCAPE);
    EXPECT_TRUE(COM_IsCalledOff());
  }
  EXPECT_FALSE(COM_IsCalledOff()) << "what he goes back to is loaded too";
  {
    // Escape may not leave the inner level while the outer one can be left by closing only.
    const c_COM_Leavable map_with_others(COM_BY_CLOSING), level(COM_BY_ESCAPE);
    EXPECT_FALSE(COM_IsCalledOff());
    // The count is set to 0 just before both objects go, so the check behind the scope covers
    // their destructors: they may not ask about Escape.
    escapes = 0;
  }
  EXPECT_EQ(escapes, 0) << "who closes his console meanwhile finds it closed";
  {
    const c_COM_Leavable level(COM_BY_ESCAPE);
    COM_StayFromNowOn();  // its scripts begin
    EXPECT_FALSE(COM_IsCalledOff());
  }
  // An empty callback takes the counting one away, so later tests are not called off.
  COM_OnLongWork({});
}

}  // namespace
