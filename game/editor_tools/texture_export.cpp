// Takes chosen textures out of the archives, into the folder "ddsfromcbf".
#include <algorithm>
#include <bit>

#include "base/format.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/pictures.h"
#include "engine/files/images.h"
#include "game/core/dialog.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/database.h"
#include "game/editor_tools/tool_files.h"

namespace {

enum : int { PREVIEW = 1036, TREE = 1276, CHOSEN = 1340, TITLE = 1341 };
constexpr u32 DARK_GREY = 0x404040, BEHIND_TEXTURE = 0x80FF80;

struct s_Dialog {
  s_IMGLIST* images = nullptr;
  std::string previewed;  // empty = nothing
  // Kept in the order of the rows in the CHOSEN list, as a row's number is the index here.
  std::vector<std::string> chosen;
};

// Only notes the file and asks for a repaint; the picture itself is loaded in Paint, when
// WM_DRAWITEM comes.
void Preview(s_WND* dlg, s_Dialog* state, const std::string& file) {
  constexpr u32 COMPRESSED = 0x1F;
  state->previewed = file;
  std::string title = "Preview";
  // The lowest set bit gives the DXT number: a format of 4 has bit 2 set and shows DXT3. With none
  // of the five low bits set it shows DXT0.
  if (s_IMG_Info info; !file.empty() && IMG_GetImageInfo(file.c_str(), &info))
    title += FMT_Text(" - %dx%d DXT%d mips:%d", info.w, info.h,
                      info.format & COMPRESSED ? std::countr_zero(info.format) + 1 : 0, info.mips);
  SetDlgItemText(dlg, TITLE, title.c_str());
  InvalidateRect(GetDlgItem(dlg, PREVIEW), nullptr, 0);
}

// Keeps the picture's own proportions and paints it over a colour that shows where it is transparent.
void Paint(const s_DRAWITEM& item, const std::string& file) {
  // This colour stays visible when there is no file or it cannot be loaded.
  FillRect(item.dc, &item.rc, DARK_GREY);
  std::vector<u32> pixels;
  u32 width = 0, height = 0;
  if (file.empty() || !IMG_LoadARGB(file.c_str(), &pixels, &width, &height)) return;
  s_BMP* picture = CreateBitmap(static_cast<int>(width), static_cast<int>(height), 32);
  if (!picture) return;
  // Each colour part is mixed by alpha: a red of 255 at alpha 128 over the background's 128 gives
  // (255 * 128 + 128 * 127) / 255 = 191.
  for (size_t i = 0; i < pixels.size(); i++) {
    const u32 alpha = pixels[i] >> 24;
    for (u32 part = 0; part < 3; part++)
      picture->bits[i * 4 + part] = static_cast<u8>(
          ((pixels[i] >> part * 8 & 255) * alpha + (BEHIND_TEXTURE >> part * 8 & 255) * (255 - alpha)) / 255);
  }
  // The shorter side leaves equal margins: a picture of 256x128 in an area of 200x200 gives
  // spare_y = 200 * 128 / 256 / 2 = 50, so it fills the rows from 50 to 150. The area is taken to
  // begin at 0, 0.
  const i32 longer = std::max(picture->w, picture->h);
  const i32 spare_x = item.rc.right * (longer - picture->w) / longer / 2,
            spare_y = item.rc.bottom * (longer - picture->h) / longer / 2;
  const RECT inside{spare_x, spare_y, item.rc.right - spare_x, item.rc.bottom - spare_y};
  FillRect(item.dc, &item.rc, BEHIND_TEXTURE);
  StretchBlt(item.dc, &inside, picture);
  DeleteObject(picture);
}

void Open(s_WND* dlg, s_Dialog* state) {
  constexpr int FILE_IMAGE = 1;
  s_WND* tree = GetDlgItem(dlg, TREE);
  state->images = ED_DB_CreateImages({"ed_db_folder1.bmp", "ed_tex_dds.tga"});
  SetImages(tree, state->images);
  ED_DB_InsertTreeItems(ED_DB_BuildFileTree("", "*.dds"), tree, nullptr, FILE_IMAGE);
  LST_SetExtent(GetDlgItem(dlg, CHOSEN), 500);
  Preview(dlg, state, "");
  SetFocus(tree);
}

void TreeNotice(s_WND* dlg, s_Dialog* state, i32 code) {
  if (code != TVN_SELCHANGED && code != NM_DBLCLK) return;
  s_WND *tree = GetDlgItem(dlg, TREE), *list = GetDlgItem(dlg, CHOSEN);
  // An item with children is a folder and clears the preview.
  const std::string file = TV_Child(tree, TV_Sel(tree)) ? "" : ED_DB_ItemPath(tree, TV_Sel(tree));
  Preview(dlg, state, file);
  if (code != NM_DBLCLK || file.empty() || LST_Find(list, file.c_str()) >= 0) return;
  LST_Add(list, file.c_str());
  state->chosen.push_back(file);
}

void ListNotice(s_WND* dlg, s_Dialog* state, u32 code) {
  s_WND* list = GetDlgItem(dlg, CHOSEN);
  const size_t row = LST_Sel(list);
  // A negative row, for no selection, becomes a huge size_t and ends here.
  if (row >= state->chosen.size()) return;
  Preview(dlg, state, code == LBN_DBLCLK ? "" : state->chosen[row]);
  if (code != LBN_DBLCLK) return;
  LST_Delete(list, static_cast<int>(row));
  // The row must go from both lists, or the later rows would name the wrong files.
  state->chosen.erase(state->chosen.begin() + row);
}

iptr ED_DDS_PreviewDlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  auto* const state = GAM_DialogState<s_Dialog>(dlg, msg, l);
  if (msg == WM_INITDIALOG) Open(dlg, state);
  if (msg == WM_DESTROY) ImageList_Destroy(state->images);
  if (msg == WM_DRAWITEM) Paint(*reinterpret_cast<const s_DRAWITEM*>(l), state->previewed);
  if (msg == WM_NOTIFY) TreeNotice(dlg, state, reinterpret_cast<const s_NOTIFY*>(l)->code);
  if (msg != WM_COMMAND) return 0;
  if (LoWord(w) == CHOSEN) ListNotice(dlg, state, HiWord(w));
  // Gives 1 for OK, the value of IDOK that GAM_ED_CBFDDS_Export tests for, and 0 for cancel.
  if (LoWord(w) == IDOK || LoWord(w) == IDCANCEL) EndDialog(dlg, LoWord(w) == IDOK);
  return 0;
}

}  // namespace

void GAM_ED_CBFDDS_Export() {
  // Lives here because the choice is needed after the dialog has closed: copying starts only after
  // OK, and each file keeps its own path under the folder.
  s_Dialog state;
  if (ED_RunDialog("#209", ED_DDS_PreviewDlgProc, &state) != IDOK) return;
  for (const std::string& file : state.chosen) ED_CopyFile(file, "ddsfromcbf\\" + file);
}
