#include "host/session.h"

#include <poll.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "base/clock.h"
#include "base/format.h"
#include "engine/console/console.h"
#include "engine/console/words.h"
#include "engine/core/calling_off.h"
#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/profiler_view.h"
#include "engine/core/utf8.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/loop.h"
#include "engine/files/archive.h"
#include "engine/files/placing.h"
#include "engine/input/input.h"
#include "game/core/frame_time.h"
#include "game/core/running_game.h"
#include "game/editor/save_as.h"
#include "game/editor/unsaved.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/editor_tools/face_editor.h"
#include "game/exports.h"
#include "game/frame/developer/tools.h"
#include "game/frame/frame.h"
#include "game/frame/menu_slots.h"
#include "game/frame/net_failure.h"
#include "host/main_window.h"

namespace {

using clk::SECOND;
constexpr u32 DEFAULT_FRAMES = 60, CHECK_FRAMES = 5;
constexpr u32 MAX_LOADING_FRAMES = 3600;  // of a level that never shows

constexpr float LOGOS_FADE_SECONDS = 0.5f;

volatile sig_atomic_t signals = 0, continued = 0;

// A third signal ends a program that hangs.
void OnSignal(int) {
  signals = signals + 1;
  if (signals <= 2) return;
  FS_AwaitInCrash();
  _exit(130);
}

// What a window would only show in passing; the log has the steps of loading.
bool IsPassing(const std::string& text) { return text.starts_with("status: ") || text.starts_with("progress: "); }

// Processor time of this process in percent, measured once a second.
float CpuLoad() {
  static u64 last = clk::Real(), last_used = 0;
  static float load = 0;
  const u64 now = clk::Real();
  if (now - last < SECOND) return load;
  rusage use = {};
  getrusage(RUSAGE_SELF, &use);
  const u64 used =
      u64(use.ru_utime.tv_sec + use.ru_stime.tv_sec) * SECOND + u64(use.ru_utime.tv_usec + use.ru_stime.tv_usec) * 1000;
  load = static_cast<float>(used - last_used) / static_cast<float>(now - last) * 100;
  last = now;
  last_used = used;
  return load;
}

}  // namespace

void CatchSignals() {
  struct sigaction action = {};
  action.sa_handler = OnSignal;
  for (const int number : {SIGINT, SIGTERM, SIGHUP}) {
    struct sigaction old = {};
    sigaction(number, nullptr, &old);
    if (old.sa_handler != SIG_IGN) sigaction(number, &action, nullptr);
  }
  signal(SIGPIPE, SIG_IGN);
  signal(SIGCONT, [](int) { continued = 1; });
}

int SignalsCaught() { return signals; }

c_Session::c_Session(const s_OPTIONS& given) : options(given), printed(CNS_GetHistoryEnd()) {
  AddTrack("");  // for steps that stand in others
}

c_Session::s_TRACK& c_Session::AddTrack(const std::string& name) {
  tracks.push_back(std::make_unique<s_TRACK>());
  s_TRACK& track = *tracks.back();
  track.name = name;
  track.steps =
      std::make_unique<desk::c_Steps>(Verbs(), [this, &track](const desk::s_STEP& step, const std::string& why) {
        Fail(EXIT_ACTION, track.name + ", line " + std::to_string(step.line) + ": " + step.text + ": " + why);
      });
  return track;
}

bool c_Session::AddLine(s_TRACK* track, const std::string& text) {
  std::string error;
  if (track->steps->Add(text, ++track->line, &error)) return true;
  if (track->live && options.task == e_TASK::server) {  // whoever runs one types console lines
    CNS_AddCmdTxt(CNS_TakeUtf8(text).c_str(), 0, nullptr);
    return true;
  }
  Fail(track->live ? EXIT_ACTION : EXIT_START, track->name + ", line " + std::to_string(track->line) + ": " + error);
  return false;
}

std::string c_Session::StepsHelp() const { return tracks.front()->steps->Help(); }

void c_Session::Fail(int why, const std::string& text) {
  fprintf(stderr, "game: %s\n", text.c_str());
  if (code != EXIT_GOOD) return;
  code = why;
  failure = text;
}

int c_Session::Run() {
  const bool started = Start();
  if (started) {
    do {
      while (Frame()) {}
    } while (!MayEnd());
    CheckOutcome();
    if (options.task == e_TASK::editor) KeepScene();
  }
  Stop();
  // Whoever has started it with a click sees no terminal.
  const bool is_for_person = options.window && !HasSteps() && !options.frames && options.seconds <= 0;
  if (!started && is_for_person && !failure.empty() && !SignalsCaught()) {
    failure[0] = static_cast<char>(toupper(failure[0]));
    TellInOwnWindow(WindowLibrary(), failure);
  }
  return code;
}

bool c_Session::Start() {
  if (!ReadSteps() || !FindFolders() || !AskGameForOptions() || !HasFolderForItself()) return false;
  if (options.rate > 0) {
    clk::Manual(true);
    clk::Advance(SECOND - clk::Now() % SECOND);  // whole milliseconds then end in the same frames in every run
  }
  desk::Strict(options.strict);
  desk::OnUnanswered([this](const std::string& text) { Fail(EXIT_UNANSWERED, "nobody answered: " + text); });
  desk::OnIdle([this] { return IdleStep(); });
  CatchSignals();
  COM_OnLongWork([this](e_COM_WayOut way_out) {
    return SignalsCaught() || (way_out && screen && screen->WasLeft(way_out == COM_BY_ESCAPE));
  });

  if (!StartModule()) {
    Fail(EXIT_START, "the game does not start; kren_log.txt in " + options.write + " says more");
    PrintNews();
    return false;
  }
  module_runs = true;
  if (!(options.rate > 0)) FS_PlaceInBackground(true);  // in real time nobody waits for the disk
  driver->OnPresent([this] { Present(); });
  return (!options.window || OpenScreen()) && OpenSound() && StartTask();
}

int c_Session::Stop() {
  if (std::exchange(module_runs, false)) End();  // nothing of a failed start can be released
  return code;
}

bool c_Session::Frame() {
  const u64 began = clk::Real();
  if (options.rate > 0) {  // also when the frame before has looked at the clock more often than in another run
    const u64 length = static_cast<u64>(static_cast<double>(SECOND) / options.rate);
    clk::Advance(length - clk::Now() % length);
    if (sound) sound->Follow();
  }
  if (SignalsCaught()) PostQuitMessage();
  if (screen) {
    if (!screen->TakeEvents()) CloseWindow();
    if (options.task == e_TASK::server)
      screen->ShowServer(GAM_DEDSRV_GetWindowHandle());
    else
      screen->FitPicture(options.task == e_TASK::editor && WantsMenus());
  }
  if (!PumpMessages() || stopping) return false;
  if (std::exchange(continued, 0)) GAM_ReturnedFromPause();  // the terminal had stopped the program
  frame++;
  ReleaseHeld(false);
  RunSteps();
  // A key's letter arrives with the key: a frame later it would land in the line that this key has opened.
  if (GAM_state == GAM_STATE_GAME && !PumpMessages()) return false;
  if (!(options.pictures.empty() ? DrawFrame() : DrawForAlbum()) || HasLostServer()) return false;
  pilot.EndFrame();
  Watch();
  SavePictures(false);
  PrintNews();
  if (IsOver()) return false;
  SleepRest(began);
  return true;
}

// What the player would lose is asked about, as in the game's menu.
void c_Session::CloseWindow() {
  if (options.task == e_TASK::editor)
    SendMessage(driver->MainWindow(), WM_CLOSE, 0, 0);
  else if (HasSteps() || !GM_menus.AskToQuit())
    stopping = true;
}

bool c_Session::DrawFrame() {
  if (options.task == e_TASK::server) return GAM_DoTickMP(&server_pause, CpuLoad());
  if (logos_at) {
    DrawLogos();
    return true;
  }
  const bool waits = WaitsForPlayer();
  if (waits) GM_menus.Pause();  // the sounds too; the next frame that is played sets them going again
  KeepEscapeForEditor();
  in_module = true;
  const bool drawn = GAM_DoTick(!waits, nullptr);
  in_module = false;
  if (!drawn) {
    if (waits) Present();  // so that its silence is heard
    return true;
  }
  drawn_frames++;
  RunEditorTools();
  SaveWantedScreenshot();
  PROF3_Render();
  OSI_Render();
  driver->Present();
  return true;
}

// Shows the picture also while a level loads, when no frames are made. How often it does depends on the machine, so
// exact frames are heard one by one.
void c_Session::Present() {
  if (options.rate <= 0) driver->Rest();
  if (screen) screen->Show();
  if (sound && options.rate <= 0) sound->Follow();
}

// The single game stands still while its player is elsewhere, unless steps play it.
bool c_Session::WaitsForPlayer() const {
  return screen && !screen->HasFocus() && !HasSteps() && GAM_IsGameMode() && GNT_game.kind == GNT_KIND_SINGLE &&
         !GM_menus.IsAnyOpen();
}

// Nobody looks at each picture then, and other programs want the processor. Other players' time goes on.
bool c_Session::IsInBackground() const {
  return screen && !screen->HasFocus() && !HasSteps() && !GNT_game.IsMultiplayer();
}

// Painting takes most of a frame's time, so only the frames that somebody will see are painted.
bool c_Session::DrawForAlbum() {
  const std::optional<std::string> name = album.Prepare(pilot.PulledTrigger());
  driver->SetRaster(name || story.IsSaving() || !options.shots.empty());
  if (!DrawFrame()) return false;
  const std::string file = options.pictures + "/" + name.value_or("") + ".png";
  if (name && !SavePicture(file)) Fail(EXIT_ACTION, "cannot save the picture " + file);
  return true;
}

void c_Session::DrawLogos() {
  const u64 before = std::exchange(logos_at, clk::Now());
  GAM_LGS_DoTick(static_cast<float>(logos_at - before) / SECOND);
  s_INP_UniControl pressed;
  if (INP_UC_SetAsync(&pressed)) GAM_LGS_SetBreak(LOGOS_FADE_SECONDS);
  driver->ClearToBlack();
  GAM_LGS_Render();
  driver->EndScene();
  driver->Present();
  drawn_frames++;
  if (!GAM_LGS_WholeDone()) return;
  logos_at = 0;
  GAM_LGS_Release();
  GAM_ReturnedFromPause();  // the game has had no frame meanwhile
  GAM_MainMenu_Init(0);
}

// Refused, not answered or sent away: the game goes on in its menu, which tells a person why. Without a window the run
// was about that server.
bool c_Session::HasLostServer() {
  const std::string why = GAM_TakeNetFailure();
  if (why.empty() || options.task != e_TASK::join || screen) return false;
  PrintNews();
  Fail(EXIT_LEVEL, options.target + ": " + why);
  stopping = true;
  return true;
}

// Notes when that which was asked for shows.
void c_Session::Watch() {
  if (shown_at) return;
  bool shows = drawn_frames > 0;
  if (options.task == e_TASK::server) shows = true;
  if (options.task == e_TASK::level || options.task == e_TASK::load || options.task == e_TASK::join)
    shows = shows && GAM_IsGameMode() && !COM_LDR_IsActive() && GAM_ED_GetNumEntities() > 0;
  if (options.task == e_TASK::join) shows = shows && GAM_HasLocalPlayer();  // the map may still be on its way
  if (!shows) return;
  shown_at = clk::Now();
}

bool c_Session::HasSteps() const {
  return std::any_of(tracks.begin(), tracks.end(), [](const auto& t) { return !t->steps->IsEmpty(); });
}

// Without a given end the session goes on until all steps are done, with a window until it is closed.
bool c_Session::IsOver() const {
  if (options.frames) return frame >= options.frames;
  if (options.seconds > 0) return shown_at ? Seconds() >= options.seconds : frame >= MAX_LOADING_FRAMES;
  if (options.task == e_TASK::server || logos_at || screen) return false;
  const bool more = std::any_of(tracks.begin(), tracks.end(), [](const auto& t) { return t->live; });
  if (more || HasSteps() || console_next < options.console.size() || !held.empty())
    return !shown_at && frame >= MAX_LOADING_FRAMES;
  if (options.task == e_TASK::check) return frame >= CHECK_FRAMES;
  return frame >= (shown_at ? DEFAULT_FRAMES : MAX_LOADING_FRAMES);
}

// One step a frame: the editor takes all that happens between two frames as one change.
void c_Session::RunSteps() {
  if (shown_at && console_next < options.console.size()) {
    const std::string &typed = options.console[console_next++], line = CNS_TakeUtf8(typed);
    if (!GNT_game.dedicated && !CNS_CanRun(line.c_str())) Fail(EXIT_ACTION, "no console command takes that: " + typed);
    CNS_AddCmdTxt(line.c_str(), 0, nullptr);
    return;
  }
  for (const auto& track : tracks) {
    if (track->live) ReadInput(track.get(), 0);
    if ((shown_at || track->steps->NextIsEarly()) && track->steps->RunNext()) return;
  }
}

// A dialog stands open and nobody has prepared its answer: the next steps are for it.
bool c_Session::IdleStep() {
  constexpr int WAIT_MS = 50;
  fflush(stdout);  // who sends the next one may first want to read what the last one has printed
  for (const auto& track : tracks) {
    if (track->steps->RunNext()) return true;
    if (!track->live) continue;
    ReadInput(track.get(), screen ? 0 : WAIT_MS);
    if (track->steps->RunNext()) return true;
    if (!screen && track->live && !SignalsCaught()) return true;  // meanwhile the dialog's timers go on
  }
  const bool waits = options.task == e_TASK::editor || options.task == e_TASK::server;
  if (!screen || !waits || SignalsCaught()) return false;
  if (sound && options.rate <= 0) sound->Follow();  // dialogs let sounds be tried
  if (screen->WaitForUser()) return true;
  stopping = options.task != e_TASK::editor;  // there only the dialog is closed: it may ask whether to save
  return false;
}

// Takes whole lines from standard input; false when none came.
bool c_Session::ReadInput(s_TRACK* track, int wait_ms) {
  pollfd input = {STDIN_FILENO, POLLIN, 0};
  if (poll(&input, 1, wait_ms) <= 0) return false;
  char room[4096];
  const ssize_t got = read(STDIN_FILENO, room, sizeof room);
  if (got < 0) return false;
  if (got == 0) {
    track->live = false;
    if (!track->partial.empty()) AddLine(track, track->partial);
    std::string error;
    if (!track->steps->CheckEnd(&error)) Fail(EXIT_ACTION, track->name + ": " + error);
    return false;
  }
  track->partial.append(room, static_cast<size_t>(got));
  size_t begin = 0;
  for (size_t end = track->partial.find('\n'); end != std::string::npos; end = track->partial.find('\n', begin)) {
    AddLine(track, track->partial.substr(begin, end - begin));
    begin = end + 1;
  }
  track->partial.erase(0, begin);
  return true;
}

// Console lines and boxes as they come, or else the story.
void c_Session::PrintNews() {
  const bool follows = options.story || options.task != e_TASK::server;  // a server runs for months, and a story grows
  if (follows && shown_at && module_runs)
    for (const std::string& line : story.Follow(Seconds()))
      if (options.story) printf("%s\n", TXT_AsUtf8(line).c_str());
  char line[CNS_LINE_SIZE];
  for (; printed < CNS_GetHistoryEnd(); printed++)
    if (CNS_GetHistoryline(printed, line, sizeof line) == 1 && !options.story) printf("%s\n", TXT_AsUtf8(line).c_str());
  for (const std::string& text : desk::TakeLog())
    if (!options.story && !IsPassing(text)) printf("[%s]\n", TXT_AsUtf8(text).c_str());
  fflush(stdout);
}

void c_Session::SleepRest(u64 frame_began) {
  if (options.rate > 0) return;
  // A server that shall spare the processor makes 100 frames a second, any other as many as it can with short rests.
  const u64 server_frame = SECOND / (server_pause > 0 ? 100 : 1000);
  // Showing a picture waits for the display; a little less than its own time only holds back one that does not.
  const u64 shown_frame = screen ? SECOND * 9 / 10 / screen->GetRefreshRate() : SECOND / 60;
  const u64 game_frame = IsInBackground() ? SECOND / 10 : shown_frame;
  const u64 length = options.task == e_TASK::server ? server_frame : game_frame;
  const u64 passed = clk::Real() - frame_began;
  if (passed < length) std::this_thread::sleep_for(std::chrono::nanoseconds(length - passed));
}

// Did all happen that was asked for?
void c_Session::CheckOutcome() {
  PrintNews();  // of the last frame, which may say why it was the last
  const bool stopped = SignalsCaught() || stopping;
  // Where no length was given, the user may end the run, also from the menu after he has left what was loading.
  const bool has_length = options.frames || options.seconds > 0;
  if (!shown_at && !stopped && (has_length || !screen))
    Fail(EXIT_LEVEL, options.target.empty() ? "nothing was drawn" : options.target + " did not show");
  if (options.task == e_TASK::server && !stopped && !IsOver()) Fail(EXIT_LEVEL, "the server ended by itself");
  if (!stopping && !IsOver() && has_length) Fail(EXIT_ACTION, "ended before its time");
  SavePictures(true);
  if (shots_done < options.shots.size()) Fail(EXIT_ACTION, "the run ended before the frame of a picture");
  if (!stopping && (HasSteps() || console_next < options.console.size()))
    Fail(EXIT_ACTION, "the run ended before the last step");
  for (const auto& track : tracks)
    for (const std::string& dialog : track->steps->Awaited())
      Fail(EXIT_ACTION, track->name + ": dialog " + dialog + " never opened");
  ReleaseHeld(true);
}

// What a test game shows and moves is not the scene: its file has the editor's view, and a picture of that.
void c_Session::LeaveTestGame() {
  constexpr int SETTLED = 5;  // the first frames still have the player's weapon and lens
  if (!GAM_IsGameMode()) return;
  GAM_Manager_F8pressed();
  for (int i = 0; i < SETTLED || GAM_IsLevelLoading(); i++) DrawFrame();
}

// Whoever closes the editor is asked, and may stay; he also stays when his scene can't be saved.
bool c_Session::MayEnd() {
  const bool asks = options.task == e_TASK::editor && screen && options.save.empty() && !SignalsCaught() && !IsOver();
  if (!asks || GivesUpScene() || (!ED_SCN_ChangedFromSave() && !ED_XICHT_HasUnsaved())) return true;
  TakeBackQuitMessage();
  LeaveTestGame();
  screen->FitPicture(true);
  return MayGiveUpScene();
}

void c_Session::KeepScene() {
  if (!options.save.empty()) {
    const std::string path = GamePath(options.save);
    LeaveTestGame();
    ED_AIARRAY_EndDrawing();
    if (!ED_SCN_SaveAs(path) || !BF_FileExist(path.c_str()))
      Fail(EXIT_ACTION, "the scene was not saved: " + TXT_AsUtf8(path));
    return;
  }
  if (GivesUpScene() || !ED_SCN_ChangedFromSave()) return;
  // A signal cannot be asked back, and what it ends may have been an experiment.
  if (SignalsCaught()) return ED_UNSAVED_Keep();
  TakeBackQuitMessage();
  LeaveTestGame();
  if (screen) screen->FitPicture(true);  // with its dialogs
  if (MessageBox(driver->MainWindow(), "The scene was changed. Save it?", "Editor", MB_YESNO) != IDYES) return;
  ED_AIARRAY_EndDrawing();
  SaveScene();
  if (!ED_SCN_ChangedFromSave()) return;
  Fail(EXIT_ACTION, "the scene was not saved");
  ED_UNSAVED_Keep();
}

// Whatever notices that the display is gone calls this, at the last moment of the program.
void c_Session::EndWithoutDisplay() {
  Fail(EXIT_ACTION, "the display is gone");
  driver->OnPresent({});
  if (options.task == e_TASK::editor && !GivesUpScene()) ED_UNSAVED_Keep();
  static_cast<void>(screen.release());  // the window can't be closed any more
  if (!in_module) Stop();
  FS_PlaceInBackground(false);
  fflush(nullptr);
  _exit(code);
}

void c_Session::End() {
  COM_OnLongWork({});
  if (screen) COM_SetMessageBox(nullptr);
  driver->OnPresent({});
  KeepWindowSize();
  screen.reset();
  sound.reset();
  if (std::exchange(logos_at, 0)) GAM_LGS_Release();
  GAM_SetReleasing();
  const bool released = GAM_Release();
  FS_PlaceInBackground(false);
  if (!released) Fail(EXIT_RELEASE, "the game did not end in order; settings may not be saved");
  GAM_PROFILES_Exit();
  GAM_ReleaseI3D();
  PrintNews();
  desk::Reset();
  driver.reset();
}
