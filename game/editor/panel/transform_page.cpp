// The panel's page that shows the selection's placement as numbers and takes new ones.
#include <algorithm>
#include <utility>

#include "base/math.h"
#include "engine/desktop/controls.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/selection/transform_operation.h"
#include "game/editor/settings.h"
#include "game/scene/entity_list.h"
#include "game/scene/placements.h"

namespace {

// Shows the selection's placement in number fields and turns what is typed or dragged there into
// operations. ED_TRANSFORM_Refresh fills the fields and notes in tab what they stand for;
// ED_TRANSFORM_Apply reads them back, refuses them when the selection no longer matches that note,
// and adds a move, a rotation and a scaling as needed. A single node shows absolute values, from
// which ChangeTo works out the difference; several entries take offsets and factors. While a drag
// lasts, tab holds the totals applied so far, until the operation is recorded and
// ED_TRANSFORM_EndPull starts afresh.
constexpr int POSITION[3] = {1037, 1038, 1039}, ROTATION[3] = {1040, 1041, 1042}, SCALE[3] = {1043, 1045, 1046};
constexpr int LABEL = 1044, FIRST_RADIO = 1047, UNIFORM = 1049, FACTOR = 1050;
constexpr float PERCENT = 100;
// The fields show four decimals, so a value read back can be off by 0.00005 on an axis.
// NOT_RETYPED lies above that, which keeps an untouched field from counting as a change.
constexpr float SHOWN_ALREADY = 0.000001f, NOT_RETYPED = 0.0001f;
constexpr i32 STALE = -1;

struct s_ED_TransformTab {
  s_WND* page = nullptr;
  i32 mode = STALE;            // how many entries the fields stand for: 1 is shown as it is, more take offsets
  s_POS_Transform shown;       // what the fields were given last, in their units
  s_NOD* shown_nod = nullptr;  // only compared
  bool uniform = false;
  std::string hint;  // the label's own words, while there is nothing to place
  // What offsets and factors that the hand still drags have done so far.
  c_Vector3 moved, turned, scaled{1, 1, 1};
} tab;

void WriteField(int id, float value) {
  ED_SetItemNumber(tab.page, id, "%1.4f", value);
  if (GetFocus() == GetDlgItem(tab.page, id)) EDIT_Select(GetFocus(), 0, -1);
}

// Fields whose value stayed keep what the user has typed into them meanwhile.
void WriteFields(const int (&ids)[3], c_Vector3 value, c_Vector3* shown, bool anyway) {
  if (!anyway && GAM_VEC_IsNear(value, *shown, SHOWN_ALREADY)) return;
  *shown = value;
  for (int i = 0; i < 3; i++) WriteField(ids[i], value[i]);
  // Compares addresses, not contents, to tell the call for the scale from the other two; the
  // common factor then starts again at 100.
  if (&ids == &SCALE) WriteField(FACTOR, PERCENT);
}

void EnableFields(bool editable) {
  for (int i = 0; i < 3; i++) {
    ED_EnableItem(tab.page, POSITION[i], editable);
    ED_EnableItem(tab.page, ROTATION[i], editable);
    ED_EnableItem(tab.page, SCALE[i], editable && !tab.uniform);
  }
  ED_EnableItem(tab.page, FACTOR, editable && tab.uniform);
  ED_EnableItem(tab.page, UNIFORM, editable);
}

// False, with the focus on it, for a field that is empty, too large or, with `number_only`, holds text.
bool ReadField(int id, float unit, bool number_only, float* out) {
  const std::string text = ED_GetItemText(tab.page, id);
  const bool number = FMT_ReadFloat(text.c_str(), out);
  const size_t first = text.find_first_not_of(" +-.");
  // Told by the text: the result is 0 without being a number, yet past signs, spaces and points
  // the text begins with 1 to 9, as in 1e99.
  const bool too_large = !number && *out == 0 && first != std::string::npos && text[first] >= '1' && text[first] <= '9';
  *out *= unit;
  if (!text.empty() && !too_large && (*out != 0 || number || !number_only)) return true;
  SetFocus(GetDlgItem(tab.page, id));
  return false;
}

bool ReadFields(s_POS_Transform* typed) {
  for (int i = 0; i < 3; i++)
    if (!ReadField(POSITION[i], 1, false, &typed->position[i])) return false;
  for (int i = 0; i < 3; i++)
    if (!ReadField(ROTATION[i], DEGREE, false, &typed->rotation[i])) return false;
  for (int i = 0; i < 3; i++) {
    // With the uniform switch on, the one factor field is read three times and fills all three
    // axes; 150 becomes 1.5.
    if (!ReadField(tab.uniform ? FACTOR : SCALE[i], 1, true, &typed->scale[i])) return false;
    typed->scale[i] /= PERCENT;
  }
  return true;
}

// An axis without size can't be multiplied to another one.
void SetLostScale(const s_ED_SelItem& entry, c_Vector3 typed) {
  c_Vector3 scale = entry.Node()->pos->transform->scale;
  if (scale.x != 0 && scale.y != 0 && scale.z != 0) return;
  for (int i = 0; i < 3; i++)
    if (scale[i] == 0) scale[i] = typed[i];
  ED_ent_list.Get(entry.entity)->Command(EC_SET_SCALE, entry.nod, scale);
}

// The offset in world axes, angles and factors that take the one selected node to what was typed.
s_POS_Transform ChangeTo(const s_POS_Transform& typed, const s_ED_SelItem& entry) {
  const s_POS_Transform& now = *entry.Node()->pos->transform;
  s_POS_Transform change;
  if (!GAM_VEC_IsNear(typed.position, now.position, NOT_RETYPED))
    change.position = ED_NOD_OffsetInWorld(entry.Node(), typed.position - now.position);
  if (!GAM_VEC_IsNear(typed.rotation, now.rotation, NOT_RETYPED)) change.rotation = typed.rotation - now.rotation;
  if (tab.uniform) {
    change.scale = typed.scale;
  } else if (!GAM_VEC_IsNear(typed.scale, now.scale, NOT_RETYPED)) {
    SetLostScale(entry, typed.scale);
    // `now` refers to the node's own transform, so it already has what SetLostScale filled in: at
    // scale (2, 0, 1) with (4, 3, 1) typed, the scale first becomes (2, 3, 1) and the factors (2,
    // 1, 1). An axis still at 0 takes 1 instead of a division by 0.
    for (int i = 0; i < 3; i++) change.scale[i] = now.scale[i] == 0 ? 1 : typed.scale[i] / now.scale[i];
  }
  return change;
}

void ED_TRANSFORM_Apply() {
  // The fields may stand for an earlier selection; they are then filled anew, and what they held
  // is not applied to the wrong nodes.
  if (tab.mode <= 0 || static_cast<size_t>(tab.mode) != ED_selection.entries.size() ||
      (tab.mode == 1 && tab.shown_nod != ED_selection.GetFirstNode()))
    return ED_TRANSFORM_Refresh();
  s_POS_Transform change;
  if (!ReadFields(&change)) return;
  const c_Vector3 factors = change.scale;
  // This also keeps 0 out of tab.scaled during a drag, where the next factors are divided by it.
  if (EDIT_IsDragged() && factors.x * factors.y * factors.z == 0) return;  // there would be no way back
  const bool adds = tab.mode > 1, multiplies = adds || tab.uniform;
  if (!adds) change = ChangeTo(change, ED_selection.entries[0]);
  // The fields hold the total of a drag, so only the part not yet done goes on: offsets of 5 and
  // then 8 move by 5 and then by 3. The exchange stores the new total and hands back the old one.
  if (adds) change.position -= std::exchange(tab.moved, change.position);
  if (adds) change.rotation -= std::exchange(tab.turned, change.rotation);
  // The same with quotients: factors of 2 and then 3 multiply by 2 and then by 1.5.
  if (multiplies)
    for (int i = 0; i < 3; i++) change.scale[i] = factors[i] / std::exchange(tab.scaled[i], factors[i]);
  if (change.position != c_Vector3()) ED_TRANSFORM_AddOperation(JT_SEL_MOVE, change.position);
  if (change.rotation != c_Vector3()) ED_TRANSFORM_AddOperation(JT_SEL_ROTATE, change.rotation);
  // All zeros count as no scaling too, so a factor of 0 on all three axes adds no operation.
  if (change.scale != c_Vector3() && change.scale != c_Vector3(1, 1, 1))
    ED_TRANSFORM_AddOperation(JT_SEL_MULT_SCALE, change.scale);
  if (EDIT_IsDragged()) {
    if (!adds && !multiplies) ED_TRANSFORM_Refresh();
    return;
  }
  ED_TRANSFORM_RecordOperation();
  ED_TRANSFORM_EndPull();
}

void Open(s_WND* page) {
  tab.page = page;
  tab.mode = STALE;
  // Has to be read before the refresh below, which may overwrite the label.
  tab.hint = ED_GetItemText(page, LABEL);
  ED_WIN_PlaceWindow(page);
  CheckRadioButton(page, FIRST_RADIO, FIRST_RADIO + 1, FIRST_RADIO);
  CheckDlgButton(page, UNIFORM, tab.uniform);
  ED_TRANSFORM_Refresh();
  SetFocus(GetDlgItem(page, ED_selection.entries.empty() ? FIRST_RADIO : POSITION[0]));
}

bool FieldHasFocus() {
  const int id = GetDlgCtrlID(GetFocus());
  return (id >= POSITION[0] && id <= SCALE[2]) || id == FACTOR;
}

void Command(u32 id) {
  // Cancel applies the fields as well, then gives the focus back to the view; OK counts only while
  // a field has the focus.
  if (id == IDCANCEL || (id == IDOK && FieldHasFocus())) ED_TRANSFORM_Apply();
  if (id == IDCANCEL) ED_FocusView();
  if (id != UNIFORM) return;
  tab.uniform = !tab.uniform;
  // Forced, so that scales typed but not applied are dropped when the switch changes.
  WriteFields(SCALE, tab.shown.scale, &tab.shown.scale, true);
  ED_TRANSFORM_Refresh();
}

}  // namespace

void ED_TRANSFORM_Refresh() {
  if (!tab.page) return;
  const std::vector<s_ED_SelItem>& selection = ED_selection.entries;
  // True for an empty selection as well, whose size then gives mode 0.
  const bool placed =
      std::ranges::all_of(selection, [](const s_ED_SelItem& e) { return ED_NOD_HasTransform(e.Node()); });
  const i32 mode = placed ? static_cast<i32>(selection.size()) : 0;
  s_NOD* nod = mode == 1 ? selection[0].Node() : nullptr;
  s_POS_Transform place;
  if (nod) {
    ED_selection.GetFirstPosition(&place.position);
    ED_selection.GetFirstRotation(&place.rotation);
    ED_selection.GetFirstScale(&place.scale);
  }
  const bool other = mode != tab.mode || nod != tab.shown_nod;
  tab.mode = mode;
  tab.shown_nod = nod;
  WriteFields(POSITION, place.position, &tab.shown.position, other);
  WriteFields(ROTATION, place.rotation * (1 / DEGREE), &tab.shown.rotation, other);
  WriteFields(SCALE, place.scale * PERCENT, &tab.shown.scale, other);
  SetDlgItemText(tab.page, LABEL, !mode ? tab.hint.c_str() : nod ? "Absolute" : "Relative");
  EnableFields(mode && std::ranges::all_of(selection, [](const s_ED_SelItem& e) { return ED_NOD_MayEdit(e.Root()); }));
}

void ED_TRANSFORM_EndPull() {
  tab.moved = tab.turned = {};
  tab.scaled = {1, 1, 1};
  // STALE equals no count, so the refresh rewrites all fields even where their values stayed.
  tab.mode = STALE;
  ED_TRANSFORM_Refresh();
}

iptr ED_TRANSFORM_DlgProc(s_WND* page, u32 msg, uptr w, iptr) {
  if (msg == WM_INITDIALOG) Open(page);
  if (msg == WM_COMMAND) Command(LoWord(w));
  if (msg == WM_DESTROY) tab.page = nullptr;
  // For WM_INITDIALOG, 0 tells Windows to leave the focus where Open has put it.
  return 0;
}
