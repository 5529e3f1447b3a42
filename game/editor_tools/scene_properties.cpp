// What holds for the whole scene: far clip, name of the sub-level, description, scale of the map, detail.
#include <utility>

#include "engine/core/utf8.h"
#include "engine/desktop/controls.h"
#include "engine/files/paths.h"
#include "engine/render/scene_draw.h"
#include "game/characters/camera/camera.h"
#include "game/core/dialog.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/menu_entry.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/save_as.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/property_page.h"
#include "game/editor_tools/tool_windows.h"
#include "game/scene/lighting.h"
#include "game/scene/scenes.h"
#include "game/scene/vegetation/vegetation.h"

namespace {

enum : int {
  EDIT_FAR_CLIP = 1052,
  EDIT_SUB_LEVEL = 1053,
  EDIT_TEXT = 1054,
  EDIT_MAP_SCALE = 1055,
  EDIT_MENU_NAME = 1056,
  COMBO_DETAIL = 1373,
  CHECK_GROW_SHADOWS = 1049,
  EDIT_IML_RED = 1129,  // green and blue follow
  EDIT_IML_VALUE = 1132
};
constexpr int EDIT_NAME = 1052;  // of the dialog

c_ED_PropertyPage page;
// Never reset, so the warning comes once per run of the program, not once per page.
bool warned_of_scale;

// The name becomes a folder in which files are written and deleted.
bool SetSubLevel(const std::string& name) {
  constexpr size_t LONGEST = 63;
  // The length is in bytes. Refused names leave everything as it was.
  if (name.size() > LONGEST || !FS_IsSafeName(name.c_str())) return false;
  // The present name is a success that moves no data and doesn't mark the scene.
  if (name == GAM_sub_level) return true;
  if (!ED_SCN_MoveData(name)) return false;
  ED_scene.MarkChanged();
  return true;
}

// Every text goes through Show, which makes it the reference for later changes and keeps OnCommand
// from taking it for typing.
void Fill() {
  page.Show(EDIT_FAR_CLIP, FMT_Text("%.2f", ED_scene_light.far_clip));
  page.Show(EDIT_SUB_LEVEL, GAM_sub_level);
  page.Show(EDIT_TEXT, ED_scene_state.description);
  page.Show(EDIT_MENU_NAME, ED_menu_name);
  page.Show(EDIT_MAP_SCALE, FMT_Text("%f", ED_scene_state.bitmap_scale));
  LST_SetSel(page.Control(COMBO_DETAIL), static_cast<int>(ED_scene_state.detail_level));
  CheckDlgButton(page.window, CHECK_GROW_SHADOWS, GAM_grow_shadows);
  // Red is in the highest of the three bytes: 0xFF8040 shows as 255, 128 and 64.
  for (int i = 0; i < 3; i++) page.Show(EDIT_IML_RED + i, std::to_string(ED_scene_iml.colour >> (16 - 8 * i) & 0xFF));
  page.Show(EDIT_IML_VALUE, FMT_Text("%.2f", ED_scene_iml.value));
}

// Takes the values that belong to the editor, not to the scene.
void TakeEditorValues() {
  GAM_grow_shadows = IsDlgButtonChecked(page.window, CHECK_GROW_SHADOWS) != 0;
  u32 colour = 0;
  for (int i = 0; i < 3; i++)
    colour = colour << 8 | (static_cast<u32>(ED_GetItemInt(page.window, EDIT_IML_RED + i)) & 0xFF);
  ED_scene_iml = {colour, ED_GetItemFloat(page.window, EDIT_IML_VALUE)};
}

void Start(s_WND* window) {
  // Comes first, because Control looks in the window that Open sets. The levels must be listed
  // before Fill can select one.
  page.Open(window);
  ED_WIN_PlaceWindow(window);
  for (const char* level : {"LOW", "MEDIUM", "HIGH"}) LST_Add(page.Control(COMBO_DETAIL), level);
  Fill();
  SetFocus(page.Control(EDIT_FAR_CLIP));
}

// The sub-level and the far clip are applied only here, since a half-typed name or number would do
// harm: each would move the data folder or cut off the view. The other edits are applied while
// typing.
void OnEnter() {
  const int id = GetDlgCtrlID(GetFocus());
  const std::optional<std::string> text = page.TakeChange(id);
  if (!text) return;
  if (id == EDIT_SUB_LEVEL) SetSubLevel(*text);
  // A far clip that isn't beyond the near plane is ignored.
  if (id == EDIT_FAR_CLIP && ED_TextToFloat(*text) > REN_Get_REN_camera()->near_) {
    ED_scene_light.far_clip = ED_TextToFloat(*text);
    ED_scene.MarkChanged();
  }
  // Runs after a refusal too, so the edit goes back to the value in force.
  Fill();
}

void SetMapScale(float scale) {
  // The flag is set before the box opens, so a further change can't bring up a second one. The
  // scale is applied whatever happens.
  if (!std::exchange(warned_of_scale, true))
    MessageBox(page.window, "WARNING: Uncorrect change of this value can cause visibility issues in this scene!", "",
               MB_OK);
  ED_scene_state.bitmap_scale = scale;
}

void SetDescription(const std::string& text) {
  constexpr size_t LONGEST = 1023;  // bytes
  // TXT_FitUtf8 gives a cut within the limit that doesn't split a character.
  ED_scene_state.description = text.substr(0, TXT_FitUtf8(text, LONGEST));
}

void OnCommand(int id) {
  // Counted on the decoded text, not in bytes, so the cut can't leave part of a UTF-8 sequence.
  constexpr size_t LONGEST_NAME = 40;
  if (id == IDOK) return OnEnter();
  if (id == IDCANCEL) return ED_FocusView();
  // These return before the scene is marked, as they belong to the editor. The change isn't taken,
  // so each further notification reads the values again until Fill shows them anew.
  if (id == CHECK_GROW_SHADOWS || (id >= EDIT_IML_RED && id <= EDIT_IML_VALUE && page.IsChanged(id)))
    return TakeEditorValues();
  const int detail = LST_Sel(page.Control(COMBO_DETAIL));
  if (id == COMBO_DETAIL && detail >= 0)
    ED_scene_state.detail_level = static_cast<u32>(detail);
  else if (id == EDIT_TEXT && page.IsChanged(id))
    SetDescription(*page.TakeChange(id));
  else if (id == EDIT_MENU_NAME && page.IsChanged(id))
    ED_menu_name = TXT_ToUtf8(TXT_FromUtf8(*page.TakeChange(id)).substr(0, LONGEST_NAME));
  else if (id == EDIT_MAP_SCALE && page.IsChanged(id))
    SetMapScale(ED_TextToFloat(*page.TakeChange(id)));
  else
    return;
  // Reached only when a value of the scene was set; all other commands have returned.
  ED_scene.MarkChanged();
}

iptr SubLevelDlgProc(s_WND* dialog, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) {
    SetDlgItemText(dialog, EDIT_NAME, GAM_sub_level.c_str());
    SetFocus(GetDlgItem(dialog, EDIT_NAME));
  }
  // A refused name leaves the dialog open for another try.
  if (GAM_Clicked(message, w) == IDOK && SetSubLevel(ED_GetItemText(dialog, EDIT_NAME))) EndDialog(dialog, 1);
  if (GAM_Clicked(message, w) == IDCANCEL) EndDialog(dialog, 0);
  return 0;
}

iptr LightingDlgProc(s_WND* dialog, u32 message, uptr w, iptr) {
  if (const int button = GAM_Clicked(message, w); button == IDOK || button == IDCANCEL)
    EndDialog(dialog, button == IDOK);
  return 0;
}

}  // namespace

iptr ED_SCNPROPS_DlgProc(s_WND* window, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) Start(window);
  if (message == ED_WM_REFRESHPAGE) Fill();
  // Show makes the edits send commands as if typed; without this test, filling the page would
  // write its values back.
  if (message == WM_COMMAND && !page.IsFilling()) OnCommand(static_cast<int>(LoWord(w)));
  if (message == WM_DESTROY) page.Close();
  return 0;
}

void ED_SceneProperties() {
  // Only OK with an accepted name gives a nonzero result, and then a page that is open must show
  // the new name.
  if (ED_RunDialog("IDD_ED_SCENEPROPS", SubLevelDlgProc)) ED_WIN_RefreshSceneProps();
}

void ED_SceneLighting() { ED_RunDialog("IDD_ED_SCENELIGHT", LightingDlgProc); }

void ED_LookAtSun() {
  s_lig_scene_lighting light;
  COM_REN_GetSceneLighting(&light);
  // The view goes against the light: a direction of (0, 0, -1) makes the camera look along (0, 0,
  // 1).
  GAM_FreeCam_LookAlong(-light.dir);
}

// Sets what TakeEditorValues otherwise reads from the page; an open page shows it at its next
// Fill.
void ED_SceneProps_SetIML(u32 colour, float value) { ED_scene_iml = {colour, value}; }

void ED_SceneProps_SetShmOnGrow(bool on) { GAM_grow_shadows = on; }
