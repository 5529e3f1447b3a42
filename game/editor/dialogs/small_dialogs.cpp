/*
 * Puts short questions to the designer in modal dialogs, and turns colours and image files into
 * things that windows can show. A typical question is a pair: a dialog procedure that fills and
 * reads the controls, and a function that runs it through ED_RunDialog and interprets the number
 * given to EndDialog. Cancelling ends these dialogs with 0, so a confirmed answer has to be
 * another number. Names, values and sector marks travel through a pointer to a local of the asking
 * function, and reach the caller only when confirmed.
 */
#include "game/editor/dialogs/small_dialogs.h"

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/pictures.h"
#include "engine/files/images.h"
#include "engine/input/input.h"
#include "engine/scene/node.h"
#include "game/core/dialog.h"
#include "game/core/host_menu.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/scene/node_kinds.h"

iptr ED_RunDialog(const char* templ, DLGPROC proc, void* param, s_WND* owner) {
  const iptr result =
      DialogBoxParam(nullptr, templ, owner ? owner : ED_MainWindow(), proc, reinterpret_cast<iptr>(param));
  // A dialog opened from another one leaves the focus to its owner.
  if (!owner) ED_FocusView();
  return result;
}

std::string ED_GetItemText(s_WND* dlg, int id) {
  s_WND* item = GetDlgItem(dlg, id);
  for (std::string text(256, 0);; text.resize(text.size() * 4)) {
    const int length = GetWindowText(item, text.data(), static_cast<int>(text.size()));
    // A result that fills the buffer may have been cut, so it is read again into a buffer four
    // times as large. With 256 bytes, 254 characters are accepted at once, while 255 lead to a
    // second try with 1024.
    if (length + 1 < std::ssize(text)) return text.substr(0, static_cast<size_t>(length));
  }
}

namespace {

bool IsCommand(u32 msg, uptr w, u32 id) { return msg == WM_COMMAND && LoWord(w) == id; }

// The procedures end with this call, so a cancel is treated alike in them and their answer to
// Windows is 0.
iptr CloseOnCancel(s_WND* dlg, u32 msg, uptr w) {
  if (IsCommand(msg, w, IDCANCEL)) EndDialog(dlg, 0);
  return 0;
}

iptr ED_NAME_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  constexpr int NAME = 1052;
  // A longer name is cut, not refused: of 70 typed characters the first 62 stay.
  constexpr size_t LONGEST = 62;
  auto* const text = GAM_DialogState<std::string>(dlg, msg, l);  // in: the caption; out: the name
  if (msg == WM_INITDIALOG) {
    SetWindowText(dlg, text->c_str());
    SetFocus(GetDlgItem(dlg, NAME));
  } else if (IsCommand(msg, w, IDOK) && !ED_GetItemText(dlg, NAME).empty()) {
    *text = ED_GetItemText(dlg, NAME).substr(0, LONGEST);
    // ED_AskName takes 1 as the sign of success. With an empty field this branch isn't reached, so
    // OK does nothing and the dialog stays open.
    EndDialog(dlg, 1);
  }
  return CloseOnCancel(dlg, msg, w);
}

iptr ED_VALUE_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  constexpr int VALUE = 1363;
  auto* const value = GAM_DialogState<float>(dlg, msg, l);
  if (msg == WM_INITDIALOG) {
    *value = 0;
    SetWindowText(dlg, "Parent of what stands within so many metres");
    SetFocus(GetDlgItem(dlg, VALUE));
  } else if (IsCommand(msg, w, IDOK)) {
    FMT_ReadFloat(ED_GetItemText(dlg, VALUE).c_str(), value);
    EndDialog(dlg, IDOK);
  }
  return CloseOnCancel(dlg, msg, w);
}

iptr ED_FAUNA_TypesDlgProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  constexpr int TYPES = 1201;
  s_WND* list = GetDlgItem(dlg, TYPES);
  if (msg == WM_INITDIALOG) {
    for (const char* name : GAM_FAUNA_NAMES) LST_Add(list, name);
  } else if (IsCommand(msg, w, IDOK)) {
    iptr mask = 0;
    // Row i sets bit i, so rows 0 and 2 give 5. The rows must therefore keep the order of
    // GAM_FAUNA_NAMES.
    for (int i = 0; i < LST_Count(list); i++) mask |= LST_IsMarked(list, i) << i;
    // An empty mask would look like a cancel, so OK waits until at least one row is marked.
    if (mask) EndDialog(dlg, mask);
  }
  return CloseOnCancel(dlg, msg, w);
}

iptr ED_CREATELIGHT_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  constexpr int SWITCH = 1049, OMNI = 1053, SPOT = 1054;
  // Keeps the tick from one opening to the next while the program runs. Cancel leaves it alone.
  static int remembered;
  if (msg == WM_INITDIALOG) {
    CheckRadioButton(dlg, OMNI, SPOT, OMNI);
    CheckDlgButton(dlg, SWITCH, remembered);
  } else if (IsCommand(msg, w, IDOK)) {
    remembered = IsDlgButtonChecked(dlg, SWITCH);
    EndDialog(dlg, IsDlgButtonChecked(dlg, SPOT) ? LIGHT_SPOT : LIGHT_OMNI);
  }
  return CloseOnCancel(dlg, msg, w);
}

iptr ED_SECTOR_ChooseDlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  constexpr int ALSO_THESE = 3, LEAVE = 5, ONLY_THESE = 1218, SECTORS = 1219;
  auto* const sectors = GAM_DialogState<std::vector<s_ED_SectorMark>>(dlg, msg, l);
  s_WND* list = GetDlgItem(dlg, SECTORS);
  if (msg == WM_INITDIALOG) {
    for (const s_ED_SectorMark& sector : *sectors) LST_Add(list, sector.nod->dev_name);
  } else if (IsCommand(msg, w, ONLY_THESE) || IsCommand(msg, w, ALSO_THESE)) {
    int row = 0;  // two houses of one model have sectors of the same names
    // Rows and sectors are matched by position. The list was filled in the order of the vector,
    // and that order must not change while the dialog is open.
    for (s_ED_SectorMark& sector : *sectors) sector.marked = LST_IsMarked(list, row++);
    EndDialog(dlg, LoWord(w) == ONLY_THESE ? SECTORS_ONLY_THESE : SECTORS_ALSO_THESE);
  } else if (IsCommand(msg, w, LEAVE)) {
    EndDialog(dlg, SECTORS_CANCELLED);
  }
  return CloseOnCancel(dlg, msg, w);
}

}  // namespace

bool ED_AskName(const char* caption, std::string* name, s_WND* owner) {
  // One string carries the caption in and the name out. Being a local, it keeps the caption out of
  // the caller's name after a cancel.
  std::string text = caption;
  if (ED_RunDialog("IDD_ED_NEWLIB", ED_NAME_DlgProc, &text, owner) != 1) return false;
  *name = text;
  return true;
}

bool ED_AskValue(float* value) {
  float typed = 0;
  if (ED_RunDialog("#228", ED_VALUE_DlgProc, &typed) != IDOK) return false;
  *value = typed;
  return true;
}

bool ED_MayLeaveScene(const char* question, const char* title) {
  if (!ED_SCN_ChangedFromSave()) return true;
  const int answer = MessageBox(ED_MainWindow(), question, title, MB_YESNOCANCEL | MB_ICONQUESTION);
  // No means leave without saving, which is true. Cancel, or closing the box, means stay.
  if (answer != IDYES) return answer == IDNO;
  ED_AIARRAY_EndDrawing();
  SendMessage(ED_MainWindow(), WM_COMMAND, HOST_SAVE_SCENE, 0);
  // Whether the save worked is read from the scene itself: if it still counts as changed, saving
  // failed or was called off, and the designer stays.
  return !ED_SCN_ChangedFromSave();
}

u32 ED_AskFaunaTypes(s_WND* owner) {
  return static_cast<u32>(ED_RunDialog("#172", ED_FAUNA_TypesDlgProc, nullptr, owner));
}

e_ED_LightChoice ED_AskLightForm() {
  return static_cast<e_ED_LightChoice>(ED_RunDialog("IDD_ED_CREATELIGHT", ED_CREATELIGHT_DlgProc));
}

e_ED_SectorChoice ED_AskSectors(std::vector<s_ED_SectorMark>* sectors, s_WND* owner) {
  std::vector<s_ED_SectorMark> all = ED_NOD_CollectSectors(nullptr);
  const auto choice = static_cast<e_ED_SectorChoice>(ED_RunDialog("#175", ED_SECTOR_ChooseDlgProc, &all, owner));
  // The caller gets the full list with its marks, not just the marked sectors.
  if (choice != SECTORS_CANCELLED) *sectors = all;
  return choice;
}

// ---- pictures ----

void ED_FillColourSwatch(s_WND* swatch, u32 bgr) {
  RECT client;
  GetClientRect(swatch, &client);
  s_DC* dc = GetDC(swatch);
  FillRect(dc, &client, bgr);
  ReleaseDC(swatch, dc);
}

// The caller owns the bitmap. It is null if the image can't be loaded or the bitmap can't be made,
// and width and height are then left alone; either pointer may be null.
s_BMP* ED_CreateBitmapFromFile(const char* path, int* width, int* height, int bits) {
  constexpr int SCREEN_BITS = 32;
  s_IMG image;
  if (!IMG_LoadImage(path, &image)) return nullptr;
  s_BMP* bitmap = CreateBitmap(static_cast<int>(image.w), static_cast<int>(image.h), bits ? bits : SCREEN_BITS);
  if (bitmap) {
    if (width) *width = bitmap->w;
    if (height) *height = bitmap->h;
    // The bitmap wants rows whose length is a multiple of 4 bytes: 5 pixels take 15 bytes and are
    // padded to 16.
    const size_t packed = size_t{image.w} * 3, pitch = (packed + 3) & ~size_t{3};
    std::vector<u8> rows(pitch * image.h);  // the lowest first, blue first
    // Rows are turned upside down and red and blue change places. In an image 10 high, row 0 goes
    // to row 9, and the first byte of a pixel comes from its third.
    for (size_t y = 0; y < image.h; y++)
      for (size_t x = 0; x < packed; x += 3)
        for (size_t part = 0; part < 3; part++)
          rows[(image.h - 1 - y) * pitch + x + part] = image.pix[y * packed + x + 2 - part];
    // Too few copied rows bring a message, but the bitmap is still returned.
    if (SetDIBits(bitmap, 0, bitmap->h, rows.data()) < bitmap->h)
      COM_message("ED_CreateBitmapFromFile: SetDIBits() failed");
  }
  IMG_Free(&image);
  return bitmap;
}
