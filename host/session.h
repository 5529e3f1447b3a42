// One run of the game: start, frames, orderly end.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "engine/desktop/steps.h"
#include "engine/render/soft_driver.h"
#include "host/album.h"
#include "host/loudspeaker.h"
#include "host/options.h"
#include "host/pilot.h"
#include "host/screen.h"
#include "host/story.h"

// What the program ends with.
enum e_EXIT {
  EXIT_GOOD = 0,
  EXIT_START = 1,       // options or start-up
  EXIT_LEVEL = 2,       // level, saved game, server or join
  EXIT_ACTION = 3,      // something else that was asked for did not happen
  EXIT_UNANSWERED = 4,  // with --strict
  EXIT_RELEASE = 5,
};

// Scenes and saved games are named by their place in the game's folders.
std::string GamePath(const std::string& typed);
std::string WindowLibrary();

class c_Session {
 public:
  explicit c_Session(const s_OPTIONS& options);
  int Run();  // one of e_EXIT

  // The same in pieces, for whoever looks at the game between its frames.
  bool Start();  // false: what was asked for does not run
  bool Frame();  // false: the end
  int Stop();    // one of e_EXIT
  bool AddStep(const std::string& text) { return AddLine(&AddTrack("step"), text); }
  bool Shows() const { return shown_at != 0; }
  c_SoftDriver* Driver() const { return driver.get(); }

  std::string StepsHelp() const;

 private:
  // start.cpp
  bool FindFolders();
  bool ChooseWriteFolder(const std::filesystem::path& program);
  bool ReadSteps();
  void PrepareAnswers();
  bool AskGameForOptions();
  bool HasFolderForItself();  // a server shares neither logs nor bans
  bool StartModule();
  bool StartServerFromWindow();
  void ShowEditorWindows();
  bool StartTask();
  bool HasFile(const std::string& path);
  bool StartScene(bool as_game);
  void StartLogos();
  void OfferUnsavedScenes();
  bool OpenScreen();
  void KeepWindowSize() const;
  bool OpenSound();
  void Present();

  // session.cpp
  void CloseWindow();
  bool DrawFrame();
  bool DrawForAlbum();
  void DrawLogos();
  bool HasLostServer();
  bool WaitsForPlayer() const;
  bool IsInBackground() const;
  void EndWithoutDisplay();
  void Watch();
  bool IsOver() const;
  void RunSteps();
  bool IdleStep();
  void PrintNews();
  void SleepRest(u64 frame_began);
  void CheckOutcome();
  void KeepScene();
  bool MayEnd();
  void LeaveTestGame();
  void End();
  void Fail(int code, const std::string& text);

  // actions.cpp
  std::vector<desk::s_VERB> Verbs();
  desk::e_STEP At(const desk::s_STEP& step, std::string* error);
  desk::e_STEP Tap(const desk::s_STEP& step, std::string* error);
  desk::e_STEP Key(const desk::s_STEP& step, std::string* error);
  desk::e_STEP Button(const desk::s_STEP& step, std::string* error);
  desk::e_STEP Call(const desk::s_STEP& step, std::string* error);
  desk::e_STEP Wait(const desk::s_STEP& step, std::string* error);
  void Hold(std::function<void(int)> press, const std::string& how_long);
  void ReleaseHeld(bool all);
  bool SavePicture(const std::string& file);
  void SavePictures(bool last);
  double Seconds() const;  // since it shows, below 0 before

  struct s_HELD {
    u64 until;
    std::function<void(int)> press;
  };
  // One list of steps: an option, a file or standard input. Each waits for its own times.
  struct s_TRACK {
    std::string name;
    std::unique_ptr<desk::c_Steps> steps;
    bool live = false;  // more may come from standard input
    std::string partial;
    int line = 0;
  };
  s_TRACK& AddTrack(const std::string& name);
  bool AddLine(s_TRACK* track, const std::string& text);
  bool ReadInput(s_TRACK* track, int wait_ms);
  bool HasSteps() const;

  s_OPTIONS options;
  std::unique_ptr<c_SoftDriver> driver;
  std::unique_ptr<c_Screen> screen;      // null: nobody looks
  std::unique_ptr<c_Loudspeaker> sound;  // null: nobody listens
  std::vector<std::unique_ptr<s_TRACK>> tracks;
  std::vector<s_HELD> held;
  c_Pilot pilot;
  c_Story story;
  c_Album album;
  std::map<std::string, double> waiting_since;  // by the text of the step
  size_t console_next = 0, calls_next = 0, shots_done = 0;
  u32 frame = 0, drawn_frames = 0;
  u64 shown_at = 0;  // game clock; 0: does not show yet
  u64 logos_at = 0;  // when they were last drawn; 0: they do not run
  u32 printed = 0;   // console lines
  int code = EXIT_GOOD;
  std::string failure;  // the first one, in words
  float server_pause = 0;
  bool module_runs = false, stopping = false;
  bool in_module = false;  // the module is at work and can't be ended
};

void CatchSignals();
int SignalsCaught();
