// Headings, and boxes that wait for an answer above everything else.
#pragma once
#include "game/gui/controls.h"

namespace GMenuGui {

class c_Header : public c_GUI_BasicObject {  // large, above a rule
 public:
  explicit c_Header(const s_GUI_CreateInfo& info);

 protected:
  void Paint(const c_GUI_Painter& painter) override;
};

class c_Caption : public c_GUI_BasicObject {  // a bar on top of a box
 public:
  using c_GUI_BasicObject::c_GUI_BasicObject;

 protected:
  void Paint(const c_GUI_Painter& painter) override;
};

}  // namespace GMenuGui

// Only the dialog gets input while it is up.
class c_GUI_Dialog : public c_GUI_AppObject {
 public:
  explicit c_GUI_Dialog(const s_GUI_CreateInfo& info);  // the text is its caption
  void SetCaption(const char16_t* title) { caption->SetText(title); }

 protected:
  s_GUI_Rect GetInside() const;  // between the caption and the buttons
  c_GUI_Button* AddButton(i32 place, i32 places, u32 text_number, const char* button_name);

 private:
  GMenuGui::c_Caption* caption;
};

enum e_GUI_MsgBoxButton : u32 { GUI_MB_OK = 1, GUI_MB_YES = 2, GUI_MB_NO = 4 };
using GUI_MSGBOX_FN = int (*)(c_GUI_BasicObject* box, u32 msg, GUI_PARAM answer, GUI_PARAM);

// The last button has the focus. Esc answers with the only one, of several with none: 0.
class c_GUI_MessageBox : public c_GUI_Dialog {
 public:
  c_GUI_MessageBox(const s_GUI_CreateInfo& info, const char16_t* message, u32 buttons, GUI_MSGBOX_FN fn);
  u32 GetAnswer() const { return answer; }

 private:
  void Answer(u32 button);
  GUI_MSGBOX_FN fn;
  u32 answer = 0;
};

// Returns at once. The answer goes to `fn`, which may be null, and to the box's own callback; then the box closes.
c_GUI_MessageBox* GUI_MessageBoxW(c_GUI_BasicObject* parent, const char16_t* title, const char16_t* text, u32 buttons,
                                  GUI_MSGBOX_FN fn);
