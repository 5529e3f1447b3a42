// Reads chosen kinds of game data again while the program runs.
#include <array>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/materials.h"
#include "engine/sound/sounds.h"
#include "game/characters/anim/state_machine.h"
#include "game/core/dialog.h"
#include "game/weapons/weapon_system.h"

namespace {

// Asks which kinds of game data to read again, remembers the answer in a file and reloads the
// chosen kinds. The choices are an array with one number per kind, filled from the file, toggled
// in place by the dialog and saved before the reloading starts. After a cancelled dialog nothing
// is saved or reloaded.
constexpr const char* CHOICES_FILE = "cfg\\dev_reload.cfg";
constexpr int FIRST_BOX = 1033;
// The saved file and the box ids both follow this order: MATERIALS is the third number and box
// 1035. A new kind belongs just before KINDS, or the later ones shift.
enum : int { SOUNDS, WEAPONS, MATERIALS, ANIMATIONS, KINDS };
using t_Choices = std::array<u32, KINDS>;

t_Choices ReadChoices() {
  std::vector<u8> bytes;
  FS_ReadAll(CHOICES_FILE, &bytes);
  s_ByteReader in(bytes);
  t_Choices choices;
  for (u32& choice : choices) choice = in.U32();
  return choices;
}

iptr WizardProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  t_Choices* const choices = GAM_DialogState<t_Choices>(dialog, message, l);
  if (message == WM_INITDIALOG)
    for (int i = 0; i < KINDS; i++) CheckDlgButton(dialog, FIRST_BOX + i, (*choices)[i] != 0);
  const int button = GAM_Clicked(message, w);
  if (button >= FIRST_BOX && button < FIRST_BOX + KINDS) {
    u32& choice = (*choices)[button - FIRST_BOX];
    choice = !choice;
    CheckDlgButton(dialog, button, static_cast<int>(choice));
  }
  if (button == IDOK || button == IDCANCEL) EndDialog(dialog, button == IDOK);
  return 0;
}

// The old materials are released before the ini is read, and the fill comes last so that it finds
// the new ones.
void ReloadMaterials() {
  COM_ColMat_Release();
  COM_ColMat_InitFromIni();
  COL_OCT_Fill_ColMats();
}

}  // namespace

void GAM_ReloadFiles() {
  I3D_driver->PrepareReload();
  t_Choices choices = ReadChoices();
  choices[WEAPONS] = choices[MATERIALS] = 0;  // these upset a running level: only when asked for anew
  if (GAM_RunDialog("IDD_RELOAD_WIZARD", WizardProc, &choices) != 1) return;
  COM_CreateDirForFile(CHOICES_FILE);
  // A failed save is only logged; the reload goes on.
  if (!fwriteall_safe(CHOICES_FILE, choices.data(), sizeof choices)) LG(LOG_ERROR, "GAM_Save_GAM_ReloadProps");

  if (choices[SOUNDS]) SNDS_ReloadSoundDatabase();
  if (choices[WEAPONS]) GM_weapons.ReloadDefinitions();
  if (choices[MATERIALS]) ReloadMaterials();
  if (choices[ANIMATIONS]) {
    c_GM_pl_anims::ReloadAnimParams();
    COM_message("SysAnim.ini reloaded");
  }
}
