// Numbered texts from ini files, and those of the console.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

// Texts by number from an ini group, in UTF-8.
class GAM_TXT_Table {
 public:
  u32 Load(const char* path, const char* group, u32 limit);  // how many were read
  const char* Get(u32 number) const;                         // null when there is none
  void Release() { texts.clear(); }

 private:
  struct s_Text {
    bool exists = false;
    std::string text;
  };
  std::vector<s_Text> texts;
};

extern GAM_TXT_Table GAM_console_texts;  // of commands, settings and the network game
const char* GAM_CNS_GetText(u32 number);
