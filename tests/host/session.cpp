// Whole runs of the program around a module that only counts: the host's own sources with functions of our own in place
// of the game's.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <semaphore>
#include <thread>

#include "game/net/core/network_game.h"
#include "host/actions.cpp"
#include "host/main_window.cpp"
#include "host/options.cpp"
#include "host/session.cpp"
#include "host/start.cpp"

namespace {

// Drives c_Session from command line to exit code while the engine functions defined here write
// down what reaches them. A test sets fields of game, Run turns arguments into options and runs
// one session, and the functions answer from game and add lines to game.calls, which Did searches.
// The hook each_frame lets a test step in during a run, to raise a signal or report a lost server.
// Since game is global, a test with several runs clears what the next must not inherit. The last
// two tests call MoveFromOldPlace and ReadOptions directly, without a session.
struct s_GAME {
  bool starts = true, opens = true, changed = false;
  // GAM_DoTick raises frames and returns true once it is above loading_frames: with 3, frames 1 to
  // 3 give false and frame 4 is the first to give true.
  int loading_frames = 3, frames = 0;
  std::vector<std::string> calls;
  std::string net_failure;
  std::function<void(int frame)> each_frame;
};
s_GAME game;

// Starts at 0, so the typing thread blocks until the dialog's WM_INITDIALOG releases it.
std::counting_semaphore<> dialog_waits(0);
std::vector<u64> heard_at;

void Note(const std::string& call) { game.calls.push_back(call); }
// Exactly once: a call made twice gives false, as a missing one does. Where two are expected, a
// test counts for itself.
bool Did(const std::string& call) { return std::count(game.calls.begin(), game.calls.end(), call) == 1; }

bool RunConsole(const s_CNS_exec* c, uptr) {
  Note(std::string("console ") + c->text);
  return true;
}

}  // namespace

c_Loudspeaker::~c_Loudspeaker() {}
bool c_Loudspeaker::Open(const std::string&, const std::string&, std::string*) { return true; }
void c_Loudspeaker::Follow() { heard_at.push_back(clk::Now()); }

// What the program calls besides, and these tests do not look at.
void GAM_set_I3D_Properties(s_GAM_Properties*) {}
void GAM_PROFILES_Init() {}
void GAM_PROFILES_Exit() {}
void GAM_Manager_InitProfileFolder() {}
void GAM_SetReleasing() {}
bool GAM_HasLocalPlayer() { return true; }
void GAM_KeyDown(int) {}
void GAM_WM_Char(int) {}
void GAM_Tell(const char*) {}
void ED_STBAR_SetWindow(s_WND*) {}
void ED_EnterMenu() {}
void ED_MOUSE_Event(int, int, int, u32) {}
void GAM_ED_ReadProps() {}
void GAM_ED_TB_ReadProps() {}
void GAM_ED_InitEditorMenuItemStates(s_MENU*) {}
int GAM_ED_SnapManager(u32, void*) { return 0; }
bool GAM_ED_MAP_ContourLinesManager(bool) { return false; }

// The driver is kept because a test's frame hook presents through I3D_driver, as a loading screen
// would.
bool GAM_InitI3D(I3D_Driver* d, u32, u32) {
  I3D_driver = d;
  return true;
}
bool GAM_ReleaseI3D() {
  I3D_driver = nullptr;
  return true;
}
// The console is ready and knows "hello" before the result is given. No other command is added
// here, which is why "helo" can stand for an unknown one.
bool GAM_Init(const s_GAM_Init*) {
  const s_CNS_init_info info;
  CNS_Init(&info);
  const s_CNS_command hello = {1, RunConsole, 0, "hello", 0, nullptr, nullptr, 0};
  CNS_AddCommand(&hello);
  return game.starts;
}
bool GAM_Release() {
  CNS_Release();
  Note("release");
  return true;
}
// The hook runs first, then the console, then the keys, so what a hook does in a frame is there
// for the rest of that frame. It gets the number already raised: the first frame is 1.
bool GAM_DoTick(bool, int*) {
  game.frames++;
  if (game.each_frame) game.each_frame(game.frames);
  CNS_GetCommand();
  INP_Check(0.02f, 0);
  // Noted at the press and not while the key is held: a hold of 0.2 seconds is 10 frames at rate
  // 50, yet the test demands a single note.
  if (INP_GetKeyJustPressed(17)) Note("W down");
  return game.frames > game.loading_frames;
}
bool GAM_DoTickMP(float*, float) {
  GAM_DoTick(false, nullptr);
  return true;
}
// True from the moment the level or the join has been noted. The editor notes neither, so it stays
// out of game mode.
bool GAM_IsGameMode() { return Did("play levels\\a.sco") || Did("join"); }
u32 GAM_ED_GetNumEntities() { return 5; }
// The path is noted before the result is given, so a refused opening leaves its line too. It comes
// as the program hands it over: levels/a.sco on the command line arrives as levels\a.sco.
bool ED_SCN_Open(const char* path) {
  Note(std::string("open ") + path);
  return game.opens;
}
bool GM_MPDED_ReleaseStart(const char* path) {
  Note(std::string("serve ") + path);
  return game.opens;
}
bool GAM_PlayLevel(const char* path) {
  Note(std::string("play ") + path);
  return game.opens;
}
bool GAM_PlaysScene() { return true; }
bool GAM_IsLevelLoading() { return false; }
void GAM_Manager_F8pressed() {}
void GAM_CmdLineJoin(u32, u32, const char*) { Note("join"); }
// Handing the text over empties it, so one failure is reported once.
std::string GAM_TakeNetFailure() { return std::exchange(game.net_failure, {}); }
std::string GAM_WhyNoLevel() { return {}; }
bool GAM_CommandEnabled(u32) { return true; }
void ED_Undo() { Note("undo"); }
void ED_RunCollector() {
  // The note shows which answer came back: a step "answer yes" leads to "collected", and under
  // --strict a box without an answer ends the run with EXIT_UNANSWERED.
  MessageBox(nullptr, "Collect?", "Editor", MB_YESNO) == IDYES ? Note("collected") : Note("not collected");
}
void ED_EditorProperties() {
  const auto proc = [](s_WND* dlg, u32 msg, uptr w, iptr) -> iptr {
    if (msg == WM_COMMAND && w == IDOK) {
      // The text must be read before EndDialog, while the control still belongs to an open dialog.
      Note("number " + desk::Text(dlg, 1363));
      EndDialog(dlg, 1);
    }
    if (msg == WM_INITDIALOG) dialog_waits.release();
    return 0;
  };
  DialogBoxParam(nullptr, 228, nullptr, proc, 0);
}
bool ED_SCN_ChangedFromSave() { return game.changed; }
void GAM_Get_LoadedFilename(char* out) { strcpy(out, "levels\\a.sco"); }
// An empty file is really made, so a test can look for it on the disk. A folder that does not
// exist makes this fail, and then the scene still counts as changed.
bool ED_SCN_SaveAs(const std::string& path) {
  Note("save " + path);
  auto* const file = FS_fopen(path.c_str(), "wb");
  if (file) {
    fclose(file);
    game.changed = false;
  }
  return file != nullptr;
}
void ED_UNSAVED_Keep() { Note("keep"); }
std::string ED_UNSAVED_GetNews() { return ""; }
bool ED_UNSAVED_Open(const std::string&) { return true; }
bool ED_MOUSE_CallOff() { return false; }

namespace {

class Session : public testing::Test {
 protected:
  void SetUp() override {
    game = {};
    signals = 0;
    // The process number in the name keeps test programs that run side by side out of each other's
    // folders.
    root = std::filesystem::temp_directory_path() / ("host_" + std::to_string(getpid()));
    std::filesystem::create_directories(root / "levels");
    // Written with a capital A while the tests ask for a.sco, so each run that opens it also needs
    // the search to ignore case.
    std::ofstream(root / "levels/A.sco") << "scene";
  }
  void TearDown() override {
    clk::Manual(0);
    std::filesystem::remove_all(root);
  }
  // Adds what the runs have in common: the test's folder for reading and writing, a small picture,
  // and 50 frames a second, which makes a frame 0.02 seconds. Returns -1 if the options are
  // refused and no session was made.
  int Run(std::vector<std::string> args) {
    args.insert(args.end(), {"--data", root, "--write", root, "--size", "64x64", "--rate", "50"});
    s_OPTIONS options;
    std::string error;
    if (!ReadOptions(args, &options, &error)) return -1;
    c_Session session(options);
    return session.Run();
  }
  std::filesystem::path root;
};

TEST_F(Session, ALevelIsPlayedForItsTime) {
  const std::string picture = root / "out/a.bmp";
  EXPECT_EQ(Run({"--level", "levels/a.sco", "--seconds", "2", "--console", "hello", "--do", "at 1 key W 0.2", "--shot",
                 picture}),
            EXIT_GOOD);
  // Two seconds at 50 frames are 100, and the 3 loading frames come on top; the tolerance leaves
  // room for a frame more or less at either end.
  EXPECT_NEAR(game.frames, 103, 3);
  for (const char* call : {"play levels\\a.sco", "console hello", "W down", "release"}) EXPECT_TRUE(Did(call)) << call;
  // 64 by 64 pixels of three bytes are 12,288 bytes, and the file's head must make it larger than
  // that.
  EXPECT_GT(std::filesystem::file_size(picture), 64u * 64 * 3);
  struct stat key = {};
  ASSERT_EQ(stat((root / "cfg/install.key").c_str(), &key), 0);
  // The mask drops the bits for the file type; what is left must let the owner alone read and
  // write.
  EXPECT_EQ(key.st_mode & 0777, 0600u);
  EXPECT_EQ(key.st_size, 32);
}

TEST_F(Session, AccentedNamesAreFoundAsTheyAreTyped) {
  std::ofstream(root / "levels/é.sco") << "scene";
  EXPECT_EQ(Run({"--editor", "levels/é.sco", "--save", "levels/ü.sco"}), EXIT_GOOD);
  // The argument is UTF-8, where this letter takes two bytes; the game gets it as the single byte
  // E9. Saving goes the other way, and the file's name on the disk is UTF-8 again.
  EXPECT_TRUE(Did("open levels\\\xE9.sco"));
  EXPECT_TRUE(std::filesystem::exists(root / "levels/ü.sco"));
}

TEST_F(Session, ExactFramesAreHeardOneByOne) {
  game.each_frame = [](int frame) {  // a loading level shows its bar as often as the machine finds time for it
    // Adds 0, 1 or 2 presents by turns. These must neither move the clock nor count as heard
    // frames, or the even steps of SECOND / 50 below would break.
    for (int i = 0; i < frame % 3; i++) I3D_driver->Present();
  };
  EXPECT_EQ(Run({"--level", "levels\\a.sco", "--frames", "9", "--sound", "heard.wav"}), EXIT_GOOD);
  ASSERT_EQ(heard_at.size(), 9u);
  for (size_t i = 1; i < heard_at.size(); i++) EXPECT_EQ(heard_at[i] - heard_at[i - 1], SECOND / 50);
}

TEST_F(Session, WhatDidNotHappenIsAFailure) {
  const std::string level = "levels\\a.sco";
  // No function here opens such a dialog, so the block is still waiting when the run ends, and
  // that has to count as a failure.
  std::ofstream(root / "waits.txt") << "on IDD_WEAPONS\nclick 1\nend\n";
  // Each row is one run: its arguments, the exit code it must give, and what to spoil in game
  // beforehand. In "at 9 console hello" the 9 is in seconds, while 20 frames last 0.4, so the step
  // never comes due.
  const struct {
    std::vector<std::string> args;
    int code;
    std::function<void()> fault;
  } cases[] = {
      {{"--check"}, EXIT_START, [] { game.starts = false; }},
      {{"--level", "levels\\b.sco"}, EXIT_LEVEL, nullptr},
      {{"--level", level}, EXIT_LEVEL, [] { game.opens = false; }},
      {{"--level", level, "--seconds", "1"}, EXIT_LEVEL, [] { game.loading_frames = 1 << 30; }},
      {{"--join", "localhost", "--seconds", "9"},
       EXIT_LEVEL,
       [] { game.each_frame = [](int frame) { game.net_failure = frame == 50 ? "Server lost" : ""; }; }},
      {{"--level", level, "--console", "helo"}, EXIT_ACTION, nullptr},
      {{"--level", level, "--shot", (root / "a.bmp@500").string()}, EXIT_ACTION, nullptr},
      {{"--level", level, "--do", "click 5"}, EXIT_ACTION, nullptr},
      {{"--level", level, "--frames", "20", "--do", "at 9 console hello"}, EXIT_ACTION, nullptr},
      {{"--level", level, "--seconds", "9"},
       EXIT_ACTION,
       [] {
         // Frame 50 is about one second into the nine that were asked for, so the run ends too
         // early.
         game.each_frame = [](int frame) {
           if (frame == 50) PostQuitMessage();
         };
       }},
      {{"--editor", level, "--strict", "--call", "ED_RunCollector"}, EXIT_UNANSWERED, nullptr},
      {{"--editor", level, "--call", "ED_Undo,5"}, EXIT_ACTION, nullptr},
      {{"--editor", level, "--save", "nowhere\\b.sco"}, EXIT_ACTION, nullptr},
      {{"--level", level, "--desk", root / "waits.txt"}, EXIT_ACTION, nullptr},
      {{"--level", level, "--frames", "5", "--console", "hello", "--console", "hello"}, EXIT_ACTION, nullptr},
  };
  for (const auto& c : cases) {
    // Cleared before the fault is set, since the reset would wipe the fault out again and old
    // calls would spoil Did.
    game = {};
    if (c.fault) c.fault();
    EXPECT_EQ(Run(c.args), c.code) << testing::PrintToString(c.args);
    // However a run fails, the game is released exactly once, except when GAM_Init itself said no.
    EXPECT_EQ(Did("release"), c.code != EXIT_START);
  }
}

TEST_F(Session, ASignalEndsAServerInOrder) {
  std::ofstream(root / "a.srv") << "x";
  bool heard_at_work = false;
  game.each_frame = [&](int frame) {
    if (frame != 200) return;
    // The handler has run by the time raise returns, so the next line can already see its effect.
    raise(SIGTERM);
    heard_at_work = COM_IsCalledOff();
  };
  // A flock belongs to the opened file and not to the process, so this second opening shuts out
  // the server in the same program. Closing it frees the lock.
  const int other = open((root / "server.lock").c_str(), O_RDWR | O_CREAT, 0600);
  ASSERT_EQ(flock(other, LOCK_EX), 0);
  EXPECT_EQ(Run({"--server", "a.srv"}), EXIT_START) << "another server runs there";
  close(other);
  // The calls are not cleared: with "release" expected once over both runs, the refused one must
  // not have added any.
  game.frames = 0;
  EXPECT_EQ(Run({"--server", "a.srv"}), EXIT_GOOD);
  // No time limit was given, so the signal alone ends the run, and no frame may follow the one in
  // which it came.
  EXPECT_EQ(game.frames, 200);
  EXPECT_TRUE(heard_at_work) << "a level that loads, or a script, would go on";
  EXPECT_FALSE(COM_IsCalledOff()) << "the game's last scripts still run";
  EXPECT_TRUE(Did("serve a.srv"));
  EXPECT_TRUE(Did("release"));
}

TEST_F(Session, TheEditorTakesStepsAndKeepsChanges) {
  std::ofstream(root / "steps.txt") << "answer yes\n"
                                       "call ED_RunCollector\n"
                                       "press Ctrl+Z\n"
                                       "menu 50000\n";
  EXPECT_EQ(Run({"--editor", "levels\\a.sco", "--desk", root / "steps.txt", "--save", "levels/b.sco"}), EXIT_GOOD);
  EXPECT_TRUE(Did("collected"));
  // Once for the pressed keys and once for the menu's number: both ways must reach ED_Undo.
  EXPECT_EQ(std::count(game.calls.begin(), game.calls.end(), "undo"), 2);
  EXPECT_TRUE(Did("save levels\\b.sco"));

  game = {};
  game.each_frame = [](int frame) {
    game.changed = true;
    if (frame == 30) raise(SIGINT);
  };
  EXPECT_EQ(Run({"--editor", "levels\\a.sco"}), EXIT_GOOD);
  EXPECT_TRUE(Did("keep")) << "a signal cannot be asked whether to save, and what it ends may be an experiment";
  EXPECT_FALSE(Did("save levels\\a.sco"));
}

TEST_F(Session, StandardInputDrivesDialogsLineByLine) {
  // Keeps the real standard input, which is put back once the run is over.
  const int old = dup(0);
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  dup2(ends[0], 0);
  // The last lines come late, while the dialog is open and waits.
  std::thread typist([&] {
    const auto type = [&](const std::string& text) {
      EXPECT_EQ(write(ends[1], text.data(), text.size()), ssize_t(text.size()));
    };
    // Cut in the middle of a line: "type 13" and the later "63 42" must be joined into "type 1363
    // 42", the control whose text the dialog notes.
    type("call ED_EditorProperties\ntype 13");
    // If the dialog never opens, this fails after a minute but does not leave the thread, so the
    // pipe is still closed and the run finds its end.
    EXPECT_TRUE(dialog_waits.try_acquire_for(std::chrono::minutes(1)));
    // The last line has no line break; the closing of the pipe ends it, and it must be carried out
    // all the same.
    type("63 42\nclick 1\ncall ED_Undo");
    close(ends[1]);
  });
  EXPECT_EQ(Run({"--editor", "levels\\a.sco", "--desk", "-"}), EXIT_GOOD);
  typist.join();
  dup2(old, 0);
  close(old);
  close(ends[0]);
  EXPECT_TRUE(Did("number 42"));
  EXPECT_TRUE(Did("undo"));
}

// A start without --write: what people make lies in their own folder, and what lay beside the program has moved there.
TEST_F(Session, WhatLayBesideTheProgramMovesToTheUser) {
  const auto put = [&](const std::string& file, const std::string& text) {
    std::filesystem::create_directories((root / file).parent_path());
    std::ofstream(root / file) << text;
  };
  // A file that is missing reads as an empty text.
  const auto get = [&](const std::string& file) {
    std::ifstream in(root / file);
    return std::string(std::istreambuf_iterator<char>(in), {});
  };
  put("old/profiles/tom/saves/1.k3g", "evening");
  // The hill is in both places, spelt Levels/hill here and levels/Hill there. It must be taken for
  // the same level, so it stays behind whole while the dale moves.
  put("old/Levels/hill/hill.sco", "old hill");
  put("old/Levels/hill/data/hill/a.c", "old script");
  put("old/Levels/dale/dale.sco", "dale");
  put("old/x.txt", "x");
  put("new/levels/Hill/hill.sco", "new hill");
  // Nine hours back, so that a copy which got the present time would be noticed.
  const auto time = std::filesystem::last_write_time(root / "old/profiles/tom/saves/1.k3g") - std::chrono::hours(9);
  std::filesystem::last_write_time(root / "old/profiles/tom/saves/1.k3g", time);

  const std::string told = MoveFromOldPlace(root / "old", root / "new");
  EXPECT_NE(told.find("old/Levels/hill stays where it is"), std::string::npos) << told;
  EXPECT_EQ(get("new/profiles/tom/saves/1.k3g"), "evening");
  EXPECT_EQ(std::filesystem::last_write_time(root / "new/profiles/tom/saves/1.k3g"), time);
  EXPECT_EQ(get("new/levels/dale/dale.sco") + get("new/x.txt"), "dalex");
  EXPECT_EQ(get("new/levels/Hill/hill.sco"), "new hill");
  EXPECT_FALSE(std::filesystem::exists(root / "new/levels/Hill/data")) << "two levels must not mix";
  EXPECT_EQ(get("old/Levels/hill/hill.sco") + get("old/Levels/hill/data/hill/a.c"), "old hillold script");
  EXPECT_FALSE(std::filesystem::exists(root / "old/profiles"));

  std::filesystem::remove_all(root / "new/levels/Hill");
  EXPECT_EQ(MoveFromOldPlace(root / "old", root / "new"), "") << "once: what was deleted since does not come back";
  EXPECT_FALSE(std::filesystem::exists(root / "new/levels/Hill"));

  put("third/cfg/a", "a");
  // A plain file where the new folder should be: nothing can be made beneath it, so the move fails
  // and the source must survive.
  put("file", "in the way");
  EXPECT_NE(MoveFromOldPlace(root / "third", root / "file").find("the rest stays there"), std::string::npos);
  EXPECT_EQ(get("third/cfg/a"), "a");
}

TEST(Options, WrongOnesSayWhatIsRight) {
  // Each row must be refused with a message that contains the given words. The port 99999 is above
  // 65535, the highest there is.
  const struct {
    std::vector<std::string> args;
    const char* says;
  } cases[] = {
      {{"--levle", "a"}, "did you mean --level?"},
      {{"--level"}, "--level FILE.sco"},
      {{"--size", "big"}, "--size WxH"},
      {{"--seconds", "-1"}, "--seconds N"},
      {{"--seconds", "nan"}, "--seconds N"},
      {{"--join", "1.2.3:5"}, "--join IP"},
      {{"--join", "1.2.3.4:99999"}, "--join IP"},
      {{"--shot", "a.gif"}, "FILE.png"},
      {{"--check", "--level", "a"}, "at a time"},
      {{"--level", "a", "--save", "b"}, "--editor"},
      {{"--join", "1.2.3.4:5:секрет"}, "no such letters"},
      {{"--level", "levels/hill (копия)/a.sco"}, "no such letters"},
      {{"a.sco"}, "belongs to no option"},
      {{"--strict=1"}, "--strict"},
  };
  for (const auto& c : cases) {
    s_OPTIONS options;
    std::string error;
    EXPECT_FALSE(ReadOptions(c.args, &options, &error)) << c.says;
    EXPECT_NE(error.find(c.says), std::string::npos) << error;
  }
  s_OPTIONS options;
  std::string error;
  // Covers the other spellings: a value after an equals sign and a name with one dash. Only the
  // first two colons divide the address, so the password keeps its own.
  ASSERT_TRUE(ReadOptions({"--join=127.0.0.1:5000:a:b", "-rate", "25"}, &options, &error)) << error;
  EXPECT_EQ(options.address, 0x7F000001u);
  EXPECT_EQ(options.port, 5000u);
  EXPECT_EQ(options.password, "a:b");
  EXPECT_EQ(options.rate, 25);
  EXPECT_TRUE(ReadOptions({"--join=127.0.0.1:5000:секрет1"}, &options, &error)) << "a server's file may have it so";
}

}  // namespace
