// Lines of a source file: words separated by blanks, names with blanks in double quotes, ';' starts a comment.
#pragma once

#include "engine/scene/model_text.h"
#include "tools/mkdata/make.h"

// Reads the whole source with `statement`, which takes the words of one line; false and an error after a fault.
template <class F>
bool ReadLines(c_Making* making, F statement) {
  c_ModelText text(making->text);
  while (text.NextStatement()) {
    statement(&text);
    if (text.More()) text.Fail("\"%s\" is one word too many", std::string(text.Word()));
  }
  return !text.Failed() || making->Fail(text.Error(), text.Line());
}
