// A wide text that can also be "not there".
#pragma once
#include <string>

class c_GUI_String {
 public:
  void SetW(const char16_t* text);  // null clears
  void SetA(const char* text);
  void Clear() { is_set = false, value.clear(); }
  const char16_t* GetW() const { return is_set ? value.c_str() : nullptr; }
  bool IsEmpty() const { return value.empty(); }

 private:
  bool is_set = false;
  std::u16string value;
};
