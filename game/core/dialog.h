// What the developers' dialogs have in common.
#pragma once

#include <string>

#include "engine/desktop/windows.h"
#include "engine/render/i3d_driver.h"
#include "game/core/module.h"

// Modal, over the main window; `state` comes back from GAM_DialogState in every message.
template <class Template>
iptr GAM_RunDialog(Template name, DLGPROC procedure, void* state = nullptr) {
  return DialogBoxParam(GAM_instance, name, I3D_driver->MainWindow(), procedure, reinterpret_cast<iptr>(state));
}

template <class T>
T* GAM_DialogState(s_WND* dialog, u32 message, iptr l) {
  if (message == WM_INITDIALOG) SetUserData(dialog, l);
  return reinterpret_cast<T*>(GetUserData(dialog));
}

// The control that was clicked, 0 for every other message.
inline int GAM_Clicked(u32 message, uptr w) {
  return message == WM_COMMAND && HiWord(w) == BN_CLICKED ? static_cast<int>(LoWord(w)) : 0;
}

inline bool GAM_SelectionChanged(u32 message, uptr w, u32 list) {
  return message == WM_COMMAND && LoWord(w) == list && HiWord(w) == LBN_SELCHANGE;
}

inline std::string GAM_DialogText(s_WND* dialog, int id) {
  char text[256] = "";
  GetWindowText(GetDlgItem(dialog, id), text, sizeof text);
  return text;
}
