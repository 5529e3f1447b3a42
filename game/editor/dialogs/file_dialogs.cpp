/*
 * Opens the editor's choosers for models, scenes and animation stages, and draws what the first
 * two show beside the file list. The hook procedures get the chooser's messages: a changed
 * selection only invalidates the picture control, and the drawing follows when WM_DRAWITEM
 * arrives. Each time they ask the chooser for the current name and read that file afresh, so no
 * state is kept between messages. The choosers themselves run through the helpers of
 * dialog_fields.
 */
#include "game/editor/dialogs/file_dialogs.h"

#include <algorithm>
#include <array>

#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/pictures.h"
#include "engine/desktop/system.h"
#include "engine/files/archive.h"
#include "engine/scene/model_file.h"
#include "game/core/host_settings.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/model_picture.h"
#include "game/editor/settings.h"
#include "game/scene/scenes.h"

// Tries three sources in turn. ED_PaintModel renders the model when the file's own picture is of
// one colour; it declines when there is a real picture, which BES_LoadPreview then supplies. If
// that fails as well, the whole square becomes grey.
void ED_BESPREVIEW_Draw(s_DC* dc, const char* file, u8 grey) {
  constexpr int SIZE = 64;
  if (s_BES_Info info; BF_FileExist(file) && BES_ReadInfo(file, &info) && ED_PaintModel(file, &info)) {
    const int side = static_cast<int>(info.w);
    return StretchDIBits(dc, 0, 0, side, side, info.bgr.data(), side, side, 1);
  }
  std::array<u8, SIZE * SIZE * 3> picture;
  if (!BF_FileExist(file) || !BES_LoadPreview(file, picture.data())) picture.fill(grey);
  StretchDIBits(dc, 0, 0, SIZE, SIZE, picture.data(), SIZE, SIZE, 1);
}

static iptr ED_BESPREVIEW_HookProc(s_WND* dlg, u32 msg, uptr, iptr l) {
  constexpr int PREVIEW = 1036;
  constexpr u8 GREY = 200;
  if (msg == WM_NOTIFY && reinterpret_cast<const s_NOTIFY*>(l)->code == CDN_SELCHANGE) {
    InvalidateRect(GetDlgItem(dlg, PREVIEW), nullptr, 0);
    return 1;
  }
  // Only a cast so far: l is a draw item just for WM_DRAWITEM, and the test below checks the
  // message before it reads the id.
  const auto* draw = reinterpret_cast<const s_DRAWITEM*>(l);
  if (msg != WM_DRAWITEM || draw->id != PREVIEW) return 0;
  char name[256] = "";  // in the current folder, which follows the chooser
  // The dialog made from the template is a child of the chooser, so the question goes to its
  // parent.
  SendMessage(GetParent(dlg), CDM_GETSPEC, sizeof name, reinterpret_cast<iptr>(name));
  ED_BESPREVIEW_Draw(draw->dc, name, GREY);
  return 1;
}

static std::string Describe(const s_GAM_SCO_OPEN_info& info) {
  constexpr u16 NO_DATE = 1601;
  const SYSTEMTIME& saved = info.modified;
  std::string text = info.author;
  // File times count from the year 1601, so a zero time falls into that year and is left out
  // instead of being shown as a date.
  if (saved.year > NO_DATE)
    text += FMT_Text("\n%d-%02d-%02d %d:%02d", saved.year, saved.month, saved.day, saved.hour, saved.minute);
  return text + "\n" + info.description;
}

static void Paint(const s_DRAWITEM& draw, s_BMP* picture) {
  if (!picture) return;
  RECT place = draw.rc;
  // Fits the width and derives the height from the picture's proportions: a 128 x 96 picture in a
  // place 200 wide becomes 150 high. Multiplying before dividing keeps the integer result from
  // collapsing.
  place.bottom = place.top + (place.right - place.left) * picture->h / picture->w;
  StretchBlt(draw.dc, &place, picture);
}

// The picture, author and date that a scene's file holds.
static iptr SceneInfoProc(s_WND* dlg, u32 msg, uptr, iptr l) {
  constexpr int PICTURE = 1036, ABOUT = 1044;
  const bool chosen = msg == WM_NOTIFY && reinterpret_cast<const s_NOTIFY*>(l)->code == CDN_SELCHANGE;
  const auto* draw = msg == WM_DRAWITEM ? reinterpret_cast<const s_DRAWITEM*>(l) : nullptr;
  if (!chosen && !(draw && draw->id == PICTURE)) return 0;
  char name[256] = "";  // in the current folder, which follows the chooser
  SendMessage(GetParent(dlg), CDM_GETSPEC, sizeof name, reinterpret_cast<iptr>(name));
  s_GAM_SCO_OPEN_info info;
  // Runs for a new selection and for every redraw, since both need the file's content.
  const bool known = GAM_SCO_OPEN_ReadInfo(name, &info);
  if (chosen) {
    SetDlgItemText(dlg, ABOUT, known ? Describe(info).c_str() : "");
    InvalidateRect(GetDlgItem(dlg, PICTURE), nullptr, 0);
  } else {
    Paint(*draw, info.thumbnail);
  }
  // Both branches come through here; a return before this line would leak the bitmap of that read.
  if (info.thumbnail) DeleteObject(info.thumbnail);
  return 1;
}

std::string ED_ChooseScene() {
  // The hook and the template belong together: SceneInfoProc addresses the controls 1036 and 1044
  // of IDD_ED_OPENSCENE. The literal's own ending zero supplies the second zero that closes the
  // filter list.
  return ED_ChooseOpenFile({.title = "Open scene",
                            .filter = "Scenes\0*.sco;*.scn\0",
                            .dir = "levels",
                            .def_ext = "sco",
                            .flags = OFN_FILEMUSTEXIST,
                            .hook = SceneInfoProc,
                            .templ = "IDD_ED_OPENSCENE"});
}

std::string ED_SelectBESFileDialog(const char* current) {
  // A named local, because the descriptor keeps only a pointer to its text while the chooser is
  // open.
  const std::string title = current ? FMT_Text("Select BES instead of '%s'", current) : "";
  // A remembered folder that is gone or yields no entries is replaced by "g".
  const bool has_folder = !FindFiles((ED_BESDIR_Get() + "\\*.*").c_str()).empty();
  const std::string folder = has_folder ? ED_BESDIR_Get() : "g";
  std::string preset = current ? current : "";
  // Edits the chars in place, which leaves the string's stored length as it was. Handing on
  // c_str() below makes a new string that ends at the first zero.
  COM_TXT_leave_filename(preset.data());
  const std::string chosen = ED_ChooseOpenFile({.title = current ? title.c_str() : nullptr,
                                                .filter = "Kestr-Engine-II BES (*.bes)\0*.bes\0",
                                                .dir = folder.c_str(),
                                                .def_ext = "bes",
                                                .flags = OFN_FILEMUSTEXIST,
                                                .hook = ED_BESPREVIEW_HookProc,
                                                .templ = "IDD_ED_OPENBES"},
                                               preset.c_str());
  // Cancelling leaves the remembered folder alone.
  if (!chosen.empty()) ED_BESDIR_Set(chosen.c_str());
  return chosen;
}

// Has no hook or template, so the chooser shows no preview; ED_ChooseOpenFiles adds the flag for
// choosing several.
std::vector<std::string> ED_ANIM_ChooseStgFile() {
  return ED_ChooseOpenFiles({.title = "Add Stage",
                             .filter = "Kestr-Engine-II Animation data (*.stg)\0*.stg\0",
                             .dir = "g\\anims",
                             .def_ext = "stg",
                             .flags = OFN_FILEMUSTEXIST});
}
