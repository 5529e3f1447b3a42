// The dialogs for the players' damage and for the texture scaler, with the scaler's file.
#include <algorithm>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "game/core/dialog.h"
#include "game/core/host_settings.h"
#include "game/core/movie.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/tool_windows.h"

namespace {

constexpr int DAMAGE_BARS[] = {7888, 1093, 1094}, DAMAGE_STEPS = 1000;
// Stands in the order of the scaler's steps, which the dialog indexes with the same i; sorting the
// ids would swap settings.
constexpr int SCALER_BARS[] = {1092, 1093, 1097, 1096, 1094, 1098, 1095}, SCALER_STEPS = 2;
constexpr const char* SCALER_FILE = ".\\ini\\tex_sysmem_scaler.dat";

void SetUpBar(s_WND* dlg, int id, int steps, int position) {
  RNG_SetRange(GetDlgItem(dlg, id), 0, steps);
  RNG_SetPos(GetDlgItem(dlg, id), position);
}

// A thousandth that was set here comes back as the same one, although it is not exact.
int DamagePosition(float value) {
  // The cap comes before the multiplication, so 1.5 gives 1000; 1/3 gives 333. Zero, negative
  // numbers and NaN fail the comparison and give 0.
  return value > 0 ? static_cast<int>(std::min(value, 1.0f) * DAMAGE_STEPS + 0.001f) : 0;
}

iptr ED_DAMAGE_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  constexpr int SWITCH = 1050, UNUSED_BAR = 1096, FIRST_PRESET = 6, LAST_PRESET = 9, PRESET_STEP = 333;
  auto* const data = GAM_DialogState<s_ED_DamageDialogData>(dlg, msg, l);
  if (msg == WM_INITDIALOG) {
    for (int i = 0; i < 3; i++) SetUpBar(dlg, DAMAGE_BARS[i], DAMAGE_STEPS, DamagePosition(data->value[i]));
    RNG_SetRange(GetDlgItem(dlg, UNUSED_BAR), 1, 4);
    CheckDlgButton(dlg, SWITCH, data->on != 0);
    return 1;
  }
  const int id = msg == WM_COMMAND ? LoWord(w) : 0;
  // The four buttons put all three bars at 0, 333, 666 or 999. Only the bars move; the caller's
  // data changes on OK alone.
  if (id >= FIRST_PRESET && id <= LAST_PRESET)
    for (const int bar : DAMAGE_BARS) RNG_SetPos(GetDlgItem(dlg, bar), (id - FIRST_PRESET) * PRESET_STEP);
  if (id == IDOK) {
    for (int i = 0; i < 3; i++) data->value[i] = RNG_Pos(GetDlgItem(dlg, DAMAGE_BARS[i])) * 0.001f;
    data->on = IsDlgButtonChecked(dlg, SWITCH);
  }
  // True becomes 1, the value of IDOK, which is what the caller compares with.
  if (id == IDOK || id == IDCANCEL) EndDialog(dlg, id == IDOK);
  return 0;
}

iptr ED_TEXSCALER_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  auto* const scaler = GAM_DialogState<s_I3D_TexScaler>(dlg, msg, l);
  const u32 id = msg == WM_COMMAND ? LoWord(w) : 0;
  for (size_t i = 0; i < std::size(SCALER_BARS); i++) {
    if (msg == WM_INITDIALOG) SetUpBar(dlg, SCALER_BARS[i], SCALER_STEPS, static_cast<int>(scaler->steps[i]));
    if (id == IDOK) scaler->steps[i] = RNG_Pos(GetDlgItem(dlg, SCALER_BARS[i]));
  }
  if (id == IDOK || id == IDCANCEL) EndDialog(dlg, id == IDOK);
  return msg == WM_INITDIALOG;
}

bool ScalerFileFailed(const char* format) {
  COM_message(format, SCALER_FILE);
  LG(LOG_ERROR, format, SCALER_FILE);
  return false;
}

}  // namespace

bool GAM_ED_DamageDialog(s_ED_DamageDialogData* data) {
  // Stands in when the caller has no data: the dialog still runs, but what is set in it is
  // dropped.
  s_ED_DamageDialogData usual{0, {1 / 3.0f, 1 / 3.0f, 1 / 3.0f}};
  return ED_RunDialog("#233", ED_DAMAGE_DlgProc, data ? data : &usual) == IDOK;
}

bool GAM_ED_SaveSysmemTexScaler() {
  s_I3D_TexScaler scaler;
  I3D_driver->GetTexScaler(&scaler);
  s_ByteWriter out;
  // The size goes first and serves as the version that loading checks.
  out.U32(sizeof scaler);
  for (const u32 value : scaler.steps) out.U32(value);
  return fwriteall_safe(SCALER_FILE, out.bytes.data(), out.bytes.size()) ||
         ScalerFileFailed("Cannot write to file: '%s'");
}

void GAM_ED_SysmemTexScaler() {
  s_I3D_TexScaler scaler;
  I3D_driver->GetTexScaler(&scaler);
  if (ED_RunDialog("#245", ED_TEXSCALER_DlgProc, &scaler) != IDOK) return;
  // Must precede the save, which asks the driver for the values rather than taking them from here.
  I3D_driver->SetTexScaler(&scaler);
  GAM_ED_SaveSysmemTexScaler();
}

bool GAM_ED_LoadSysmemTexScaler() {
  std::vector<u8> bytes;
  if (!FS_ReadAll(SCALER_FILE, &bytes)) {
    // Without a readable file the driver's present values are written as a new one; false tells
    // that nothing was loaded.
    GAM_ED_SaveSysmemTexScaler();
    return false;
  }
  s_ByteReader in(bytes);
  s_I3D_TexScaler scaler;
  // A file too short to hold the size isn't an unknown version: it is kept and reported as
  // unreadable below. One with another size is deleted, so that the next load, finding none,
  // writes a new one.
  if (in.U32() != sizeof scaler && !in.failed) {
    FS_Delete(SCALER_FILE);
    return ScalerFileFailed("Unknown scaler version in file: '%s'");
  }
  // Larger values are cut to the highest bar position, 7 to 2. A failed read is caught after the
  // loop, before the driver gets anything.
  for (u32& value : scaler.steps) value = std::min<u32>(in.U32(), SCALER_STEPS);
  if (in.failed) return ScalerFileFailed("Cannot read from file: '%s'");
  I3D_driver->SetTexScaler(&scaler);
  return true;
}

void GAM_ED_PlayTestBink() { GM_movie.Play("fmv\\test.bik"); }
