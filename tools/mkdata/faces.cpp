// Sets of face weights: one line a set, its name and up to ten weights.
#include <sstream>

#include "engine/core/utf8.h"
#include "engine/skeleton/face_sets.h"
#include "tools/mkdata/make.h"

bool MAKE_Faces(c_Making* making) {
  std::vector<s_FACE_Set> sets;
  u32 number = 0;
  std::istringstream lines{std::string(TXT_SkipMark(making->text))};
  for (std::string line; std::getline(lines, line);) {
    number++;
    std::istringstream words(line.substr(0, line.find(';')));
    s_FACE_Set set;
    if (!(words >> set.name)) continue;
    for (float& weight : set.weights) words >> weight;
    if (!words.eof()) return making->Fail("a name and at most ten numbers make a set", number);
    sets.push_back(set);
  }
  making->Add(making->WithExtension(".dat"), FACE_WriteSets(sets));
  return true;
}
