// Stand-ins for recordings (lengths.txt): each line "NAME MILLISECONDS" makes an empty recording and its length.
#include "tools/mkdata/lines.h"

bool MAKE_Lengths(c_Making* making) {
  constexpr u64 LONGEST = 3600000;
  return ReadLines(making, [making](c_ModelText* text) {
    const std::string name = making->Folder() + std::string(text->Word());
    making->Add(name + ".len", std::to_string(text->Whole(LONGEST)) + "\n");
    making->Add(name + ".ogg", std::string_view());
  });
}
