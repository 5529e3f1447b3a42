// Driver steps as lines of text, from the command line, a file or standard input.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "engine/desktop/windows.h"

namespace desk {

struct s_STEP {
  int line = 0;  // where it stands, for reports
  std::string text;
  std::vector<std::string> words;

  const std::string& Word(size_t i) const;  // "" behind the last
  std::string Rest(size_t i) const;         // the line from word i on, without quotes around it
  s_STEP From(size_t i) const;              // the step that begins with word i
};

enum class e_STEP { done, failed, later };  // later: its time has not come

struct s_VERB {
  const char* name;
  size_t words;  // that must follow it
  const char* usage;
  std::function<e_STEP(const s_STEP&, std::string* error)> run;
  bool early = false;  // prepares something: good before there is anything to act on
  size_t inner = 0;    // the word where another step begins; 0: none
};

// Takes one line after the other. The lines between "on DIALOG" and "end" wait until that dialog opens; all others act
// on the dialog on top.
class c_Steps {
 public:
  // `more`: verbs besides those of the desktop. `failed` hears of each step that could not be done.
  c_Steps(std::vector<s_VERB> more, std::function<void(const s_STEP&, const std::string&)> failed);

  bool Add(const std::string& text, int line, std::string* error);  // false: no step
  bool CheckEnd(std::string* error) const;                          // false: an "on" without its "end"
  bool IsEmpty() const { return steps.empty(); }
  const std::vector<std::string>& Awaited() const { return awaited; }  // dialogs whose lines still wait for them
  bool NextIsEarly() const;
  bool RunNext();  // false: nothing to do now
  e_STEP Run(const s_STEP& step, std::string* error) const;
  std::string Help() const;

 private:
  struct s_Block {
    s_STEP step;  // "on DIALOG" or a step of its own
    std::vector<s_STEP> inside;
  };
  const s_VERB* FindVerb(const std::string& name) const;
  bool Check(const s_STEP& step, std::string* error) const;
  void RunInside(s_WND* dlg, const std::vector<s_STEP>& inside) const;

  std::vector<s_VERB> verbs;
  std::function<void(const s_STEP&, const std::string&)> failed;
  std::deque<s_Block> steps;
  std::vector<std::string> awaited;
  bool in_block = false;
};

bool PressKeys(const std::string& names);  // "F5", "Ctrl+Z"; false: no such key
std::string Describe(s_WND* dlg);          // its controls, a line each: id, kind, state, [purpose], text
}  // namespace desk
