// Driver steps as lines of text, from a file or standard input.
#pragma once

#include <string>
#include <vector>

namespace desk {

struct s_STEP_ERROR {
  int line = 0;
  std::string text;
};

// Takes one line after the other. Lines behind "on DIALOG" up to "end" wait for that dialog.
class c_Steps {
 public:
  int Load(const std::string& text, s_STEP_ERROR* error);  // 0: a line that no step understands
  int Done() const;
  int RunNext(s_STEP_ERROR* error);  // 0: the step could not be done

 private:
  struct s_Line {
    int number;
    std::vector<std::string> words;
    std::string rest;
  };
  std::vector<s_Line> lines;
  size_t next = 0;
};

extern const char* const STEPS_HELP;
}  // namespace desk
