// Lines of a source file: words separated by blanks, names with blanks in double quotes, ';' starts a comment.
#pragma once

#include "engine/scene/model_text.h"
#include "tools/mkdata/make.h"

// Reads the whole source with `statement`, which takes the words of one line; false and an error after a fault. Where
// no line needs the one before, all faults are told at once.
template <class F>
bool ReadLines(c_Making* making, F statement, bool tells_all = false) {
  c_ModelText text(making->text);
  for (bool more = true; more;) {
    more = text.NextStatement();
    if (more) statement(&text);
    if (more && text.More()) text.Fail("\"%s\" is one word too many", std::string(text.Word()));
    if (!text.Failed()) continue;
    making->AddFault(text.Error(), text.Line());
    more = tells_all;
    text.Forgive();
  }
  return making->error.empty();
}
