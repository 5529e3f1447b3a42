// Sets of face weights: one line a set, its name and up to ten weights.
#include <sstream>

#include "base/bytes.h"
#include "tools/mkdata/make.h"

bool MAKE_Faces(c_Making* making) {
  constexpr u32 MAGIC = 0x37563275, VERSION = 1, GROUPS[] = {5, 3, 1, 1}, WEIGHTS = 10;
  s_ByteWriter sets;
  u32 count = 0, number = 0;
  std::istringstream lines(making->text);
  for (std::string line; std::getline(lines, line);) {
    number++;
    std::istringstream words(line.substr(0, line.find(';')));
    std::string name;
    if (!(words >> name)) continue;
    float weight[WEIGHTS] = {};
    for (float& w : weight) words >> w;
    if (!words.eof()) return making->Fail("a name and at most ten numbers make a set", number);
    sets.U32(0);
    for (const float w : weight) sets.F32(w);
    sets.U32(static_cast<u32>(name.size()));
    sets.Block(name.data(), name.size());
    count++;
  }
  s_ByteWriter out;
  for (const u32 word : {MAGIC, VERSION, count, u32{std::size(GROUPS)}}) out.U32(word);
  for (const u32 size : GROUPS) out.U32(size);
  out.Block(sets.bytes.data(), sets.bytes.size());
  making->Add(making->WithExtension(".dat"), std::move(out.bytes));
  return true;
}
