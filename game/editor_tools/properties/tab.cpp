// The properties page: one dialog with the controls of every kind of node, of which the selection's are in sight.
#include <algorithm>
#include <utility>

#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor_tools/properties/controls.h"
#include "game/editor_tools/properties/layout.h"

c_ED_PropertyPage prop::page;

namespace {

using prop::page;

struct s_Placed {
  prop::s_Control control;
  std::string value{};  // as it was shown last
};

std::vector<s_Placed> placed;
std::vector<int> in_sight;
u32 laid_out_kinds;
bool may_edit;
bool busy;  // the page is filling itself, or a handler runs: what the controls report is no news

// A node can be replaced by one of another kind under the same name.
bool IsCurrent() { return page.window && page.HasItsSelection() && ED_SEL_GetKindMask() == laid_out_kinds; }

s_Placed* Find(int id) {
  const auto found = std::ranges::find(placed, id, [](const s_Placed& p) { return p.control.id; });
  return found == placed.end() ? nullptr : &*found;
}

void ED_PROPTAB_FillItem(s_Placed& item, bool always) {
  const prop::s_Control& control = item.control;
  EnableWindow(page.Control(control.id), may_edit && (!control.enabled || control.enabled()));
  if (!control.value) return InvalidateRect(page.Control(control.id), nullptr, 0);  // swatches follow their edits
  const std::string before = std::exchange(item.value, control.value());
  if (always || item.value != before) control.show(item.value);
}

void Refill(bool with_edits) {
  for (s_Placed& item : placed)
    if (with_edits || !item.control.apply) ED_PROPTAB_FillItem(item, false);
}

bool ED_PROPTAB_ApplyItem(s_Placed& item) {
  const std::optional<std::string> text = item.control.apply ? page.TakeChange(item.control.id) : std::nullopt;
  if (text) item.control.apply(*text);
  return text.has_value();
}

// What was refused or corrected shows as it is now.
void ED_PROPTAB_ApplyAll() {
  std::vector<s_Placed*> applied;
  for (s_Placed& item : placed)
    if (ED_PROPTAB_ApplyItem(item)) applied.push_back(&item);
  for (s_Placed* item : applied) ED_PROPTAB_FillItem(*item, true);
  if (!applied.empty()) Refill(true);
}

void OnTyping(s_Placed& item) {
  if (!item.control.live || !ED_PROPTAB_ApplyItem(item)) return;
  item.value = item.control.value();
  Refill(false);
}

// Enter, Esc and a drag of the arrows end up here, too: they only apply what was typed.
void OnCommand(uptr w) {
  const int id = static_cast<int>(LoWord(w));
  s_Placed* const item = Find(id);
  if (item && item->control.apply) return OnTyping(*item);
  if (id == IDCANCEL) ED_FocusView();
  ED_PROPTAB_ApplyAll();
  const s_WND* const window = page.window;
  if (!ED_SpecialObj_PropsHandler(w)) {
    const auto handler = item ? item->control.command : nullptr;  // a copy: the page may be gone when it returns
    if (!handler) return;
    handler(HiWord(w));
  }
  if (page.window != window || !IsCurrent()) return;
  ED_PROPTAB_ApplyAll();
  if (s_Placed* handled = Find(id)) ED_PROPTAB_FillItem(*handled, true);
  Refill(true);
}

void OnMessage(u32 message, uptr w) {
  if (page.TakeFocusChange() && IsCurrent()) ED_PROPTAB_ApplyAll();
  if (message == WM_COMMAND && IsCurrent()) OnCommand(w);
}

void Start(s_WND* window) {
  using namespace prop;
  constexpr int FIRST_FOCUS = 1036;
  page.Open(window);
  placed.clear();
  laid_out_kinds = ED_SEL_GetKindMask();
  may_edit = std::ranges::all_of(ED_selection.entries, [](const s_ED_SelItem& i) { return ED_NOD_MayEdit(i.Root()); });
  ED_WIN_PlaceWindow(window);
  in_sight = ED_PROPTAB_LayoutPage(window, laid_out_kinds);
  for (int id : in_sight) EnableWindow(page.Control(id), may_edit);
  StartLodPreview();
  StartValueDrag();
  for (auto make : {EntityControls, ObjectControls, LightControls, MarkerControls, SectorControls, PortalControls,
                    VolumeControls, MultiplayerControls})
    Place(make());
  ED_SNDSEC_PropsHandler();
  if (!placed.empty() && GetFocus() != ED_MainWindow()) SetFocus(page.Control(FIRST_FOCUS));
}

void End() {
  prop::EndValueDrag();
  prop::EndLodPreview();
  placed.clear();
  page.Close();
}

}  // namespace

void prop::Place(t_Controls controls) {
  for (s_Control& control : controls)
    if (std::ranges::count(in_sight, control.id))
      ED_PROPTAB_FillItem(placed.emplace_back(s_Placed{std::move(control)}), true);
}

iptr ED_PROPTAB_DlgProc(s_WND* window, u32 message, uptr w, iptr l) {
  if (message != WM_INITDIALOG && window != page.window) return 0;
  if (message == WM_DRAWITEM) ED_PaintColourSwatch(window, static_cast<int>(reinterpret_cast<s_DRAWITEM*>(l)->id));
  if (message == WM_NOTIFY && reinterpret_cast<s_NOTIFY*>(l)->id == prop::SPIN_RADIUS)
    return ED_PROPTAB_ValueDragProc(window, message, w, l);
  const bool was_busy = std::exchange(busy, true);
  if (message == WM_INITDIALOG)
    Start(window);
  else if (message == WM_DESTROY)
    End();
  else if (!was_busy)
    OnMessage(message, w);
  busy = was_busy;
  return 0;
}

void ED_PROPTAB_FillFromSelection() {
  if (!page.window || busy || ED_mode.mode == MODE_PIPETA) return;
  const auto is_stale = [](const s_Placed& item) { return item.control.value && item.control.value() != item.value; };
  if (!IsCurrent() || std::ranges::any_of(placed, is_stale)) ED_WIN_OnSelChanged(TAB_PROPERTIES);
}
