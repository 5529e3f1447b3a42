// Controls that take typing: a line of text, a whole number.
#pragma once
#include <algorithm>

#include "game/gui/controls.h"

// Enter and Esc are left to key handlers and to the panels above.
class c_GUI_EditBox : public c_GUI_Control {
 public:
  explicit c_GUI_EditBox(const s_GUI_CreateInfo& info) : c_GUI_Control(info), caret(text.size()), anchor(caret) {}
  void SetMaxLength(u32 characters);
  void SetPasswordChar(char16_t character) {
    password_char = character;
    tells_letters_apart = true;
    DropBackBuffer();
  }
  // Takes no letter that the game keeps as a "?", and says so: two different texts would be the same.
  void TellLettersApart() { tells_letters_apart = true; }
  void SetText(const char16_t* new_text) override;
  void SetTextA(const char* new_text);
  void Suggest(const char* new_text);  // gives way to what is typed, also after a click into it

  // Cut to size - 1 and ended; the length written.
  u32 GetTextA(char* out, u32 size) const;
  u32 GetTextW(char16_t* out, u32 size) const;
  std::string GetTextA() const;
  u32 GetTextLength() const { return static_cast<u32>(text.size()); }
  bool LacksPassword() const { return refused && password_char && text.empty(); }  // he has typed one, in vain

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  bool OnKey(const s_GUI_Key& key) override;
  bool OnChar(char16_t character) override;
  void OnMouse(const s_GUI_Mouse& mouse) override;
  void OnFocusLost() override {
    if (!suggested) anchor = caret;
    refused = LacksPassword();
  }

 private:
  void Mark();
  size_t CountCells() const;
  void FollowCaret();
  size_t MarkedBegin() const { return std::min(caret, anchor); }
  size_t MarkedEnd() const { return std::max(caret, anchor); }
  bool IsMarked() const { return caret != anchor; }
  void Copy() const;
  void DropMarked();
  void Erase(size_t place);
  void Refuse();
  void MoveCaret(size_t place, bool marks);

  size_t caret = 0;   // before this letter
  size_t anchor = 0;  // marked is what lies between the two
  size_t max_length = 255;
  size_t first_shown = 0;  // as it was last painted
  char16_t password_char = 0;
  bool suggested = false;  // until the first key or click
  bool gives_way = false;  // until he has changed it or moved in it
  bool tells_letters_apart = false;
  // A letter; the box says so until it is left or emptied. One for a password that has got none goes on: else everybody
  // gets in where only friends should.
  bool refused = false;
};

// Digits are typed; left and right take the small step, the page keys the large one.
class c_GUI_NumberEdit : public c_GUI_Control {
 public:
  enum : int { BAD_RANGE = 5 };
  using c_GUI_Control::c_GUI_Control;
  // Two words of layout, minimum, maximum, value, small step, large step. 0 = taken.
  int SetParams(const i32 params[7]);
  void SetValue(i32 new_value);  // held inside the range
  i32 GetValue() const { return value; }

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  bool OnKey(const s_GUI_Key& key) override;
  bool OnChar(char16_t character) override;
  void OnMouse(const s_GUI_Mouse& mouse) override;
  void OnFocusLost() override { SetValue(value); }

 private:
  void Change(i64 to, std::string digits = {});
  void Type(std::string digits);

  i32 minimum = 0, maximum = 100, value = 0, small_step = 1, large_step = 10;
  std::string typed;  // may be outside the range on its way to a longer number
};
