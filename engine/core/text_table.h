// The built-in English wording of the text table. `args` names what a text is filled with, in order: s text, d whole
// number, f real number.
#pragma once
#include <span>

#include "base/types.h"

struct s_TXT_Row {
  u32 number;
  const char* args;
  const char16_t* text;
};
std::span<const s_TXT_Row> TXT_BuiltIn();
