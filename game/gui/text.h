// The toolkit's texts: wide, measured in cells of the font, cut and wrapped to fit.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/format.h"

std::u16string GUI_Wide(std::string_view text);
std::string GUI_Narrow(std::u16string_view text);  // "?" for what the code page lacks

template <class... A>
std::u16string GUI_Format(const char16_t* format, const A&... args) {
  char16_t text[1024];
  FMT_16(text, std::size(text), format, args...);
  return text;
}

i32 GUI_CountCells(std::u16string_view text);                               // a picture takes two
std::u16string GUI_Cut(std::u16string_view text, i32 cells);                // ends in "..." when something is lost
std::vector<std::u16string> GUI_Wrap(std::u16string_view text, i32 cells);  // at blanks and line ends

// A wide text that can also be "not there".
class c_GUI_String {
 public:
  void SetA(const char* text) {
    is_set = text;
    value = GUI_Wide(text ? text : "");
  }
  void Clear() {
    is_set = false;
    value.clear();
  }
  const char16_t* GetW() const { return is_set ? value.c_str() : nullptr; }
  bool IsEmpty() const { return value.empty(); }

 private:
  bool is_set = false;
  std::u16string value;
};
