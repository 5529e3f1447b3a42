// Properties of the objects inside models: how they are lit, and their levels of detail.
#include <algorithm>
#include <cfloat>
#include <utility>

#include "base/format.h"
#include "engine/desktop/controls.h"
#include "engine/render/i3d_driver.h"
#include "game/core/dialog.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/view_rendering.h"
#include "game/editor_tools/properties/controls.h"

namespace prop {

namespace {

using S = c_ED_SelectionProperties;

// ---- lighting ----

constexpr u32 MODES[] = {OS_NO_LIGHTING, OS_VERTEX_COLOURS, OS_LIGHTMAPS};  // in the order of their rows

// Translates the flags of the renderer's object into the switches that ComSel_ChangeObjProp takes.
// A node without an object has none.
u32 SwitchesOf(const s_NOD* nod) {
  static constexpr struct {
    u32 flag, its_switch;
  } PAIRS[] = {{I3D_OBJ_LIGHTMAPS, OS_LIGHTMAPS},
               {I3D_OBJ_SHADOW, OS_SHADOW},
               {I3D_OBJ_DYNAMIC, OS_DYNAMIC},
               {I3D_OBJ_MAP_SHADOW, OS_MAP_SHADOW},
               {I3D_OBJ_ONLY_LIGHTMAPS, OS_ONLY_LIGHTMAPS},
               {I3D_OBJ_APPLY_SHADOW_MAP, OS_APPLY_SHADOW_MAP},
               {I3D_OBJ_NO_LIGHTING, OS_NO_LIGHTING},
               {I3D_OBJ_VERTEX_COLOURS, OS_VERTEX_COLOURS},
               {I3D_OBJ_NO_SMOOTHING, OS_SWITCH}};
  u32 switches = 0;
  for (const auto& pair : PAIRS)
    if (nod->obj && nod->obj->flags & pair.flag) switches |= pair.its_switch;
  return switches;
}

// Each object keeps its other switches, so each is changed as a selection of its own.
void ED_PROPTAB_SetObjLightingFlags(u32 clear, u32 set) {
  c_ED_SelectionProperties alone;
  for (const s_ED_SelItem& item : ED_selection.entries) {
    // ComSel_ChangeObjProp takes one complete set of switches for its whole selection. Choosing
    // lightmaps for a shadowed and an unshadowed object must give two different sets, hence the
    // selection of one.
    alone.entries = {item};
    alone.ComSel_ChangeObjProp((SwitchesOf(item.Node()) & ~clear) | set);
  }
}

std::optional<i32> ModeOf(const s_NOD* nod) {
  // Searched from the last row up, so lightmaps win over vertex colours, and these over no
  // lighting, when an object has several of the flags.
  for (i32 row = 2; row >= 0; row--)
    if (SwitchesOf(nod) & MODES[row]) return row;
  return std::nullopt;
}

std::optional<i32> CommonMode() {
  // Objects without any mode agree with each other too; the answer is then the first one's empty
  // mode.
  const bool same = std::ranges::all_of(Nodes(), [](const s_NOD* nod) { return ModeOf(nod) == ModeOf(First()); });
  return same ? ModeOf(First()) : std::nullopt;
}

// The three modes exclude each other, so all are cleared before the chosen one is set. The row is
// an index into MODES, which must match the rows of the combo.
void SetMode(i32 row) { ED_PROPTAB_SetObjLightingFlags(MODES[0] | MODES[1] | MODES[2], MODES[row]); }

// Shows the state of the first object, but a click gives that state to every selected one.
s_Control LightingSwitch(int id, u32 bit) {
  return Check(
      id, [bit] { return (SwitchesOf(First()) & bit) != 0; },
      [bit](bool on) { ED_PROPTAB_SetObjLightingFlags(bit, on ? bit : 0); });
}

// Each is at least the one before it.
s_Control Density(int id, u32 component) {
  const auto get = [component] {
    const float density = ED_selection.ComSel_GetLMDensity(component);
    // A density of 0 means there is no single value to show.
    return Unless(density == 0, density);
  };
  return Real(id, "%2.3f", get, [component](float density) {
    // With the first density at 2, typing 0.5 into the second stores 2. Component 0 has nothing
    // before it and is taken as typed.
    if (component) density = std::max(density, ED_selection.ComSel_GetLMDensity(component - 1));
    // The property numbers of the three densities must follow one another, since the component is
    // added to the first. Zero and negative densities are ignored.
    if (density > 0) ED_selection.ComSel_SetObjProp(I3D_PROP_SET_DENSITY_0 + component, &density);
  });
}

s_Control CastIntensity(int id) {
  const auto get = [] {
    const i32 percent = static_cast<i32>(ED_selection.ComSel_GetObjLM_CastIntensity());
    // As with the densities, 0 is not shown as a number.
    return Unless(percent == 0, percent);
  };
  return Whole(id, get, [](i32 percent) {
    ED_selection.ComSel_SetObjLM_CastIntensity(std::min(static_cast<u32>(percent), 100u));
  });
}

// Shown to the nearest whole number; a fraction may be typed all the same.
s_Control LightFactor(int id, float (S::*get)() const, void (S::*set)(float)) {
  const auto rounded = [get] {
    const float factor = (ED_selection.*get)();
    // A negative factor marks one that can't be shown. Otherwise 99.6 reads as 100 and 99.4 as 99,
    // while the stored factor keeps its fraction.
    return Unless(factor < 0, std::floor(factor + 0.5f));
  };
  return Real(id, "%.0f", rounded, [set](float factor) { (ED_selection.*set)(std::max(factor, 0.0f)); });
}

void ED_PROPTAB_SetReflType(i32 row) {
  // Picking the row that is already set changes nothing. A negative reading differs from all rows,
  // so a pick then goes to the whole selection.
  if (row != ED_selection.ComSel_GetObj_ReflType()) ED_selection.ComSel_SetObj_ReflType(row);
}

void ED_PROPTAB_SetDBType(i32 row) {
  if (row != ED_selection.ComSel_GetObj_DBType()) ED_selection.ComSel_SetObj_DBType(row);
}

// ---- levels of detail ----

enum : int { LIST_LODS = 1090, BOX_FORCE_LOD = 1049, EDIT_DISTANCE = 1091, BUTTON_FROM_CAMERA = 3 };
// The mark in a LOD node's own list of distances. Records of objects hold FLT_MAX for the same
// thing, and LodDistances and ED_PROPTAB_EditLodDistance convert between the two.
constexpr float UNLIMITED = -1;

// The node's data has this type only for NK_LOD, so the kind is tested before the cast. A null
// node is allowed.
s_BES_LodNod* LodNodeOf(const s_NOD* nod) {
  return nod && nod->kind == NK_LOD ? static_cast<s_BES_LodNod*>(nod->data) : nullptr;
}
s_I3D_LodRec* LodRecordOf(const s_NOD* nod) { return nod && nod->obj ? nod->obj->lod : nullptr; }

// There are two sources of levels, a LOD node and the record of an object. The node's word is
// preferred, and null means that there is neither.
u32* LodSwitchOf(const s_NOD* nod) {
  return LodNodeOf(nod) ? &LodNodeOf(nod)->sw : LodRecordOf(nod) ? &LodRecordOf(nod)->sw : nullptr;
}

// A level of -1 lifts the forcing. Null nodes and nodes without levels are passed over.
void ForceLod(const s_NOD* nod, i32 level) {
  if (LodNodeOf(nod)) LodNodeOf(nod)->forced = level;
  if (LodRecordOf(nod)) LodRecordOf(nod)->forced = level;
}

void ShowChosenLod() { ForceLod(First(), ED_lod_preview.on ? ED_lod_preview.stage : -1); }

std::vector<float> LodDistances() {
  if (LodNodeOf(First())) return LodNodeOf(First())->dist;
  std::vector<float> distances;
  const s_I3D_LodRec* const lod = LodRecordOf(First());
  // Records hold squared distances: 2500 comes out as 50. Without a record the loop doesn't run
  // and the list is empty.
  for (u32 i = 0; lod && i < lod->count; i++)
    distances.push_back(lod->dist2[i] < FLT_MAX ? std::sqrt(lod->dist2[i]) : UNLIMITED);
  return distances;
}

std::vector<std::string> LodRows() {
  std::vector<std::string> rows;
  for (float distance : LodDistances())
    rows.push_back(FMT_Text(distance > 0 ? "%d: %2.2f" : "%d: infinity", rows.size(), distance));
  return rows;
}

iptr ED_LODEDIT_DlgProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  // Points at the caller's variable in ED_PROPTAB_EditLodDistance, which changes only when OK is
  // accepted.
  float* const distance = GAM_DialogState<float>(dialog, message, l);
  const int button = GAM_Clicked(message, w);
  // Opening the dialog and taking the camera's distance fill the field in the same way; on opening
  // there is no clicked button, so the current distance is used.
  if (message == WM_INITDIALOG || button == BUTTON_FROM_CAMERA) {
    SetDlgItemText(dialog, EDIT_DISTANCE, FMT_Text("%2.2f", button ? DistanceFromCamera(First()) : *distance).c_str());
    SetFocus(GetDlgItem(dialog, EDIT_DISTANCE));
    EDIT_Select(GetDlgItem(dialog, EDIT_DISTANCE), 0, -1);
  }
  if (button == IDCANCEL) EndDialog(dialog, 0);
  // OK with an empty field does nothing and the dialog stays open.
  if (button == IDOK && !ED_GetItemText(dialog, EDIT_DISTANCE).empty()) {
    *distance = ED_TextToFloat(ED_GetItemText(dialog, EDIT_DISTANCE));
    EndDialog(dialog, 1);
  }
  // Also right for WM_INITDIALOG, where 0 tells Windows to leave the focus on the field it was
  // given above.
  return 0;
}

void ED_PROPTAB_EditLodDistance(size_t level) {
  // A caret of -1, when no row is chosen, becomes a huge number in the cast to size_t and is
  // turned away here as well.
  if (level >= LodDistances().size()) return;
  float distance = LodDistances()[level];
  if (ED_RunDialog("IDD_ED_LODEDIT", ED_LODEDIT_DlgProc, &distance) != 1) return;
  // A node keeps the distance as it is, a record its square: 50 is stored as 50 or as 2500. Zero
  // and below mean no limit, and a square too large for a float is cut to FLT_MAX.
  if (LodNodeOf(First()))
    LodNodeOf(First())->dist[level] = distance > 0 ? distance : UNLIMITED;
  else
    ED_selection.ComSel_SetLodDist(static_cast<u32>(level),
                                   distance > 0 ? std::min(distance * distance, FLT_MAX) : FLT_MAX);
  ED_scene.MarkChanged();
}

s_Control LodList() {
  s_Control list = List(LIST_LODS, LodRows);
  // The list's own way of showing rows is copied into the new one before it is replaced. Filling
  // would lose the chosen row, so selection and caret are put back afterwards.
  list.show = [fill = list.show](const std::string& rows) {
    fill(rows);
    LST_SetSel(page.Control(LIST_LODS), ED_lod_preview.stage);
    LST_SetCaret(page.Control(LIST_LODS), ED_lod_preview.stage);
  };
  list.command = [](u32 code) {
    // The stage is stored first, because both the preview and the edit after a double click work
    // from it.
    ED_lod_preview.stage = LST_Caret(page.Control(LIST_LODS));
    ShowChosenLod();
    if (code == LBN_DBLCLK) ED_PROPTAB_EditLodDistance(static_cast<size_t>(ED_lod_preview.stage));
  };
  return list;
}

s_Control ForceLodBox() {
  // The box has no setter; its command is replaced below.
  s_Control box = Check(
      BOX_FORCE_LOD, [] { return ED_lod_preview.on; }, nullptr);
  box.command = [](u32) {  // changes the view, not the scene
    ED_lod_preview.on = IsDlgButtonChecked(page.window, BOX_FORCE_LOD);
    ShowChosenLod();
  };
  return box;
}

bool GetLodSwitch() { return LodSwitchOf(First()) && *LodSwitchOf(First()) & 1; }

void SetLodSwitch(bool on) {
  // The preview's copy is kept in step even when the node has no word to change.
  ED_lod_preview.second_switch = on;
  if (u32* word = LodSwitchOf(First())) *word = WithBits(*word, 1, on);
}

}  // namespace

// Starts at the first level and takes the second switch from the node. Whether a level is forced
// still depends on the box, whose state is kept.
void StartLodPreview() {
  ED_lod_preview.stage = 0;
  ED_lod_preview.second_switch = GetLodSwitch();
  ShowChosenLod();
}

// Lifts whatever ShowChosenLod forced, so the node goes back to choosing its own level.
void EndLodPreview() { ForceLod(page.FirstNode(), -1); }

t_Controls ObjectControls() {
  return {
      Combo(1060, Names({"-Nothing-", "Vertex colors", "Lightmaps"}), CommonMode, SetMode),
      LightingSwitch(1061, OS_SHADOW),
      LightingSwitch(1064, OS_DYNAMIC),
      LightingSwitch(1126, OS_MAP_SHADOW),
      LightingSwitch(1115, OS_SWITCH),
      LightingSwitch(1127, OS_ONLY_LIGHTMAPS),
      LightingSwitch(1136, OS_APPLY_SHADOW_MAP),
      Density(1070, 0),
      Density(1073, 1),
      Density(1074, 2),
      CastIntensity(1072),
      LightFactor(1076, &S::ComSel_GetObj_DirMult, &S::ComSel_SetObj_DirMult),
      LightFactor(1123, &S::ComSel_GetObj_AmbMult, &S::ComSel_SetObj_AmbMult),
      Combo(1118, Names({"Disabled", "Level", "Bottom", "Reflection"}), NotNegative(&S::ComSel_GetObj_ReflType),
            ED_PROPTAB_SetReflType),
      Whole(1119, NotNegative(&S::ComSel_GetObj_ReflID), Setter(&S::ComSel_SetObj_ReflID)),
      Combo(1121, Names({"None", "Particled", "Boxed", "Entity Boxed"}), NotNegative(&S::ComSel_GetObj_DBType),
            ED_PROPTAB_SetDBType),
      LodList(),
      ForceLodBox(),
      Check(5678, GetLodSwitch, SetLodSwitch),
  };
}

}  // namespace prop
