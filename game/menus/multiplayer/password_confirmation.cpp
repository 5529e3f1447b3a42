/*
 * Builds a dialog from a message, a masked edit box and two buttons. Enter, Escape and both
 * buttons all end in Close, which reports the answer and gives the dialog up.
 */
#include "game/menus/multiplayer/password_confirmation.h"

#include "game/gui/texts.h"
#include "game/menus/window.h"

c_GUIM_PasswordConfirmation::c_GUIM_PasswordConfirmation(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics)
    : c_GUI_Dialog(info) {
  const s_GUI_Rect inside = GetInside();
  const i32 line = static_cast<i32>(metrics.LinesHeight(1));
  // The message gets all the height but one line, which is left for the edit box below it.
  message = new c_GUI_StaticText({.parent = this, .rect = {inside.x, inside.y, inside.w, inside.h - line}});
  password = new c_GUI_EditBox(
      {.parent = this, .rect = {inside.x, inside.Bottom() - line, inside.w, line}, .name = "password"});
  password->SetPasswordChar(u'*');
  password->SetFocus();
  ok_button = AddButton(0, 2, TXT_OK, "password_ok");
  cancel_button = AddButton(1, 2, TXT_CANCEL, "password_cancel");
  GUI_OnKey(password, GUI_KEY_ENTER, [this] { Close(true); });
  GUI_OnKey(this, GUI_KEY_ESCAPE, [this] { Close(false); });
}

c_GUIM_PasswordConfirmation* c_GUIM_PasswordConfirmation::OpenOver(c_GUI_BasicObject* page, c_GMENU_Window& metrics) {
  // Sizes before scaling: the window's metrics turn them into pixels.
  constexpr i32 WIDTH = 380, HEIGHT = 140;
  const s_GUI_Rect place = page->GetArea().Centred(metrics.Scale(WIDTH), metrics.Scale(HEIGHT));
  return new c_GUIM_PasswordConfirmation({.parent = page, .rect = place, .name = "password_box"}, metrics);
}

bool c_GUIM_PasswordConfirmation::OnChildMessage(c_GUI_BasicObject* child, u32 msg, GUI_PARAM, GUI_PARAM) {
  if (msg == GUI_APP_BUTTON && (child == ok_button || child == cancel_button)) Close(child == ok_button);
  return true;
}

void c_GUIM_PasswordConfirmation::Close(bool confirmed) {
  // Reported before the release, so that the listener can still fetch the text with GetPassword.
  // After Close the dialog must not be used.
  NotifyApp(confirmed ? GMENU_APP_PWDOK : GMENU_APP_PWDCANCEL, confirmed, 0);
  Release();
}
