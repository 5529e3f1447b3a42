// Text files: most are copied as they are.
#include "base/bytes.h"
#include "engine/files/paths.h"
#include "tools/mkdata/lines.h"
#include "tools/mkdata/make.h"

bool MAKE_Copy(c_Making* making) {
  making->Add(making->path, making->text);
  return true;
}

bool MAKE_Link(c_Making* making) {
  making->AddLink();
  return true;
}

bool MAKE_Texts(c_Making* making) {
  making->Add(making->path + FS_SPARE_END, making->text);
  return MAKE_Link(making);
}

bool MAKE_WindowsText(c_Making* making) {
  std::string out;
  for (const char c : making->text) {
    // Where char is signed, bytes above 127 are negative and would pass without the cast.
    if (static_cast<u8>(c) > 127) return making->Fail("this file takes plain letters only");
    // Old returns are dropped and each line end gets a new one, so a text with either kind of line
    // ends comes out the same.
    if (c == '\r') continue;
    if (c == '\n') out += '\r';
    out += c;
  }
  making->Add(making->path, out);
  return true;
}

bool MAKE_Calibration(c_Making* making) {
  constexpr size_t NUMBERS = 11;
  s_ByteWriter out;
  const auto line = [&](c_ModelText* text) {
    while (text->NumberFollows()) out.F32(text->Number());
  };
  if (!ReadLines(making, line)) return false;
  // The numbers are counted over all lines, four bytes each, so they may be spread in any way as
  // long as 44 bytes come out.
  if (out.bytes.size() != NUMBERS * 4) return making->Fail("a calibration has eleven numbers");
  making->Add(making->WithExtension(".cal"), out.bytes);
  return true;
}
