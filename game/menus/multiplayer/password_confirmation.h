// A box that asks for a password.
#pragma once
#include "game/gui/dialog.h"
#include "game/gui/edit.h"

class c_GMENU_Window;

// Tells its own callback GMENU_APP_PWDOK or GMENU_APP_PWDCANCEL, then closes.
class c_GUIM_PasswordConfirmation : public c_GUI_Dialog {
 public:
  c_GUIM_PasswordConfirmation(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics);
  static c_GUIM_PasswordConfirmation* OpenOver(c_GUI_BasicObject* page, c_GMENU_Window& metrics);  // in its middle

  void SetMessage(const char16_t* new_message) { message->SetText(new_message); }
  u32 GetPassword(char* out, u32 size) const { return password->GetTextA(out, size); }
  bool OnChildMessage(c_GUI_BasicObject* child, u32 msg, GUI_PARAM, GUI_PARAM) override;

 private:
  void Close(bool confirmed);

  c_GUI_StaticText* message;
  c_GUI_EditBox* password;
  c_GUI_Button *ok_button, *cancel_button;
};
