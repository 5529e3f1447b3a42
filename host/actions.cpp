// Steps that only a running game knows: times, held keys, looks, console, functions and pictures.
#include <algorithm>
#include <cmath>
#include <filesystem>

#include "base/clock.h"
#include "base/format.h"
#include "engine/console/console.h"
#include "engine/core/utf8.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/keys.h"
#include "engine/files/paths.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "game/core/running_game.h"
#include "game/export_table.h"
#include "host/session.h"

using desk::e_STEP;
using desk::s_STEP;

namespace {

// Also reads frame numbers for At. The output is written even when the word is refused, so a
// caller's default survives only if this is not called.
bool ReadSeconds(const std::string& word, double* out) {
  float value = 0;
  const bool read = FMT_ReadFloat(word.c_str(), &value) && value >= 0 && value < 1e7f;
  *out = value;
  return read;
}

// A word that cannot be read is not reported here; callers that need a range check it themselves.
i32 Number(const std::string& word) {
  i32 value = 0;
  FMT_ReadInt(word.c_str(), &value);
  return value;
}

// Lets a step give its reason and fail in a single return.
e_STEP Say(std::string* error, const std::string& text) {
  *error = text;
  return e_STEP::failed;
}

// A server's console explains itself, and a slip does not make its run a failure.
e_STEP ConsoleLine(const s_STEP& step, std::string* error) {
  const std::string line = CNS_TakeUtf8(step.Rest(1));
  if (!GNT_game.dedicated && !CNS_CanRun(line.c_str())) return Say(error, "no console command takes that");
  // The line is only added to the console's text here, so done does not mean that the command
  // succeeded.
  CNS_AddCmdTxt(line.c_str(), 0, nullptr);
  return e_STEP::done;
}

// Letters reach an open console, chat line or menu.
e_STEP Write(const s_STEP& step, std::string*) {
  for (const char16_t letter : TXT_FromUtf8(step.Rest(1)))
    if (!desk::Strike(letter)) desk::Char(letter);
  return e_STEP::done;
}

}  // namespace

// Builds the table of steps with their help lines. The functions keep a pointer to this session,
// so it must outlive the table.
std::vector<desk::s_VERB> c_Session::Verbs() {
  const auto mine = [this](e_STEP (c_Session::*run)(const s_STEP&, std::string*)) {
    return [this, run](const s_STEP& step, std::string* error) { return (this->*run)(step, error); };
  };
  std::vector<desk::s_VERB> verbs = {
      {"at", 2, "at SECONDS STEP         since it shows; \"at f120 STEP\": in that frame", mine(&c_Session::At), true,
       2},
      {"key", 1, "key KEY [SECONDS]       holds it, 0.1 s; W, Space, Left Ctrl, F5", mine(&c_Session::Key)},
      {"button", 1, "button 1|2|3 [SECONDS]  of the mouse", mine(&c_Session::Button)},
      {"look", 2, "look RIGHT DOWN         moves the mouse, 5000 for a full turn; \"wheel 1\": one step up",
       [](const s_STEP& s, std::string*) {
         INP_HostMouse(Number(s.Word(1)), Number(s.Word(2)));
         return e_STEP::done;
       }},
      {"wheel", 1, nullptr,
       [](const s_STEP& s, std::string*) {
         // Windows counts 120 for one notch of the wheel. The limit of 100 notches gives at most
         // 12000 either way, which still fits into 16 bits.
         desk::Wheel(std::clamp(Number(s.Word(1)), -100, 100) * 120);
         return e_STEP::done;
       }},
      {"mouse", 2, "mouse X Y [BUTTONS]     on the desktop; held until the next: 1 left, 2 right",
       [](const s_STEP& s, std::string*) {
         desk::Mouse(Number(s.Word(1)), Number(s.Word(2)), Number(s.Word(3)));
         return e_STEP::done;
       }},
      {"tap", 2, "tap X Y                 a whole click on that place of the picture", mine(&c_Session::Tap)},
      {"write", 1, "write TEXT              letter by letter, into an open chat line or menu", Write},
      {"console", 1, "console TEXT            runs a console line", ConsoleLine},
      {"call", 1, "call NAME ARG...        a function of the game; \"call list\" names them", mine(&c_Session::Call)},
      {"shot", 1, "shot FILE.png           saves the picture",
       [this](const s_STEP& s, std::string* error) {
         return SavePicture(s.Rest(1)) ? e_STEP::done : Say(error, "cannot save the picture");
       }},
      {"quit", 0, "quit                    ends the run",
       [this](const s_STEP&, std::string*) {
         // This only raises a flag; the step itself returns normally.
         stopping = true;
         return e_STEP::done;
       }},
      {"pause", 1, "pause SECONDS           before the next step", mine(&c_Session::Wait)},
      {"until", 2, "until TEXT SECONDS      waits at most so long for a line of the story", mine(&c_Session::Wait)},
      {"picture", 1, c_Album::USAGE, [this](const s_STEP& s, std::string* error) { return album.Order(s, error); }},
  };
  std::ranges::copy(pilot.Verbs(), std::back_inserter(verbs));
  return verbs;
}

// Serves both pause and until. It never blocks: it answers later and expects to be called again
// with the same step until the time is over or the story line has come.
e_STEP c_Session::Wait(const s_STEP& step, std::string* error) {
  const bool for_story = step.Word(0) == "until";
  double most = 0;
  if (!ReadSeconds(step.Word(for_story ? 2 : 1), &most)) return Say(error, "a time is 2.5");
  // The first call stores the start and later calls find it again, since try_emplace leaves an
  // existing entry alone. If "pause 2.5" starts at 10 s, it is done at 12.5 s. The key is the
  // step's text, so equal steps waiting together share one start.
  const auto since = waiting_since.try_emplace(step.text, Seconds()).first;
  const bool happened = for_story && story.HasTold(step.Word(1));
  if (!happened && Seconds() - since->second < most) return e_STEP::later;
  // Without this, the same step used again later would find the old start and end at once.
  waiting_since.erase(since);
  // Running out of time is the purpose of a pause but a failure for until.
  return happened || !for_story ? e_STEP::done : Say(error, "it did not happen");
}

// Gives -1 until the game shows, so even "at 0" waits for that moment.
double c_Session::Seconds() const { return shown_at ? static_cast<double>(clk::Now() - shown_at) / clk::SECOND : -1; }

e_STEP c_Session::At(const s_STEP& step, std::string* error) {
  const std::string& when = step.Word(1);
  double time = 0;
  const bool by_frame = when[0] == 'f';
  if (!ReadSeconds(by_frame ? when.substr(1) : when, &time)) return Say(error, "a time is 2.5 or f120");
  // Tests for reached rather than equal, so a step whose moment has passed still runs.
  if (by_frame ? frame < time : Seconds() < time) return e_STEP::later;
  const s_STEP then = step.From(2);
  // The inner step's answer is passed on. If it says later, the whole line is tried again, and its
  // time has then already come.
  return tracks.front()->steps->Run(then, error);
}

// Presses at once and leaves the release to ReleaseHeld, so the run goes on while a key or button
// is down.
void c_Session::Hold(std::function<void(int)> press, const std::string& how_long) {
  double seconds = 0.1;
  if (!how_long.empty()) ReadSeconds(how_long, &seconds);
  press(1);
  held.push_back({clk::Now() + static_cast<u64>(seconds * clk::SECOND), std::move(press)});
}

// Releases what is due, or everything if all is set, so that nothing stays pressed.
void c_Session::ReleaseHeld(bool all) {
  if (held.empty()) return;
  const u64 now = clk::Now();
  std::vector<s_HELD> still;
  for (s_HELD& h : held) {
    if (all || h.until <= now)
      h.press(0);
    else
      still.push_back(std::move(h));
  }
  // What is not yet due was moved to the new list in its old order, and it replaces the old one
  // only after the loop.
  held = std::move(still);
}

e_STEP c_Session::Key(const s_STEP& step, std::string* error) {
  double seconds = 0;
  // The last word counts as a time only if a name remains before it: "key 5" presses the 5, while
  // "key F5 2" holds F5 for two seconds.
  const bool timed = step.words.size() > 2 && ReadSeconds(step.words.back(), &seconds);
  std::string name = step.Word(1);
  // The flag counts as 1 and leaves out the time: "key Left Ctrl 2" has four words, so only "Ctrl"
  // is joined to "Left".
  for (size_t i = 2; i + timed < step.words.size(); i++) name += " " + step.words[i];
  const int vk = static_cast<int>(INP_VkFromScan(INP_ScanFromName(name.c_str())));
  if (!vk) return Say(error, "no such key: " + name);
  Hold([vk](int down) { desk::Key(vk, down); }, timed ? step.words.back() : "");
  return e_STEP::done;
}

// Places of "mouse" count from the corner of the desktop, these from that of the picture.
e_STEP c_Session::Tap(const s_STEP& step, std::string*) {
  // Scales from the picture's size to the size on the screen: 400 of a width of 800 becomes 800 on
  // a width of 1600. Multiplying first keeps the integer division from losing the fraction too
  // early.
  POINT at{Number(step.Word(1)) * static_cast<i32>(driver->ScreenWidth()) / static_cast<i32>(driver->Width()),
           Number(step.Word(2)) * static_cast<i32>(driver->ScreenHeight()) / static_cast<i32>(driver->Height())};
  ClientToScreen(driver->MainWindow(), &at);
  // The pointer arrives with no button down, then presses and lets go, all at the same place.
  for (const int buttons : {0, 1, 0}) desk::Mouse(at.x, at.y, buttons);
  return e_STEP::done;
}

e_STEP c_Session::Button(const s_STEP& step, std::string* error) {
  const i32 n = Number(step.Word(1));
  if (n < 1 || n > 5) return Say(error, "buttons are 1 to 5");
  // Steps count buttons from 1, the input code from 0.
  Hold([n](int down) { INP_HostButton(static_cast<u32>(n - 1), down); }, step.Word(2));
  return e_STEP::done;
}

e_STEP c_Session::Call(const s_STEP& step, std::string* error) {
  const std::string& name = step.Word(1);
  if (name == "list") {
    for (const s_EXPORT& e : GAM_Exports())
      if (e.call) printf("%s%s\n", e.name, e.args ? FMT_Text("  (%d arguments)", e.args).c_str() : "");
    return e_STEP::done;
  }
  const s_EXPORT* found = GAM_FindExport(name.c_str());
  // Exports without a call function are refused like unknown names; the list leaves them out too.
  if (!found || !found->call) return Say(error, "no such function: " + name + "; \"call list\" names them");
  // This function deletes work files everywhere below the write folder.
  if (name == "GAM_DeleteAll_SCC_MAX_PSD_C_SDB" && !options.write_given) return Say(error, "it needs --write DIR");
  s_EXPORT_CALL call;
  // The first two words are the verb and the function's name.
  call.args.assign(step.words.begin() + 2, step.words.end());
  found->call(&call);
  if (!call.error.empty()) return Say(error, call.error);
  if (!call.answer.empty()) printf("%s: %s\n", found->name, call.answer.c_str());
  return e_STEP::done;
}

// The renderer writes below the game's folder; the picture then goes where the user wants it.
bool c_Session::SavePicture(const std::string& file) {
  const std::filesystem::path wanted = file;
  // The working copy takes the extension of the wanted file, since it is copied byte for byte and
  // not converted.
  const std::string name = "screens\\shot" + wanted.extension().string();
  char host[4096];
  // The order matters: there must be a drawn frame before one can be saved, and a saved file
  // before its real path can be found.
  if (!drawn_frames || !driver->SaveScreenshot(name.c_str()) || !FS_Resolve(name.c_str(), FS_READ, host, sizeof host))
    return false;
  std::error_code error;
  if (wanted.has_parent_path()) std::filesystem::create_directories(wanted.parent_path(), error);
  // This overwrites any error from creating the folder; a folder that is still missing makes the
  // copy fail itself.
  std::filesystem::copy_file(host, wanted, std::filesystem::copy_options::overwrite_existing, error);
  // The working copy goes even if copying failed.
  FS_Delete(name.c_str());
  return !error;
}

// Frame 0 in the options stands for a picture at the end of the run, taken when last is set.
void c_Session::SavePictures(bool last) {
  for (const s_SHOT& shot : options.shots) {
    if (last ? shot.frame != 0 : shot.frame != frame) continue;
    // Counts attempts, so a picture that could not be saved is included.
    shots_done++;
    if (!SavePicture(shot.file)) Fail(EXIT_ACTION, "cannot save the picture " + shot.file);
  }
}
