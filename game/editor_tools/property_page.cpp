/*
 * Tells the user's edits from the page's own by remembering, for each control, the text last put
 * there: a differing text is a change, and TakeChange makes it the new reference. Open comes
 * first, since it resets this memory and notes what is selected. HasItsSelection and FirstNode
 * then work from those noted names instead of node pointers.
 */
#include "game/editor_tools/property_page.h"

#include <algorithm>
#include <utility>

#include "base/format.h"
#include "base/numbers.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/selection.h"

void c_ED_PropertyPage::Open(s_WND* page) {
  Close();
  window = page;
  selection = ED_SEL_Names();
}

void c_ED_PropertyPage::Show(int id, const std::string& text) {
  // Restoring the former value, not false, keeps IsFilling true when one Show runs inside another.
  const bool was_filling = std::exchange(filling, true);
  shown[id] = text;
  SetDlgItemText(window, id, text.c_str());
  filling = was_filling;
}

bool c_ED_PropertyPage::IsChanged(int id) const {
  const auto last = shown.find(id);
  // A control that was never shown has no reference text and so never counts as changed.
  return last != shown.end() && last->second != ED_GetItemText(window, id);
}

std::optional<std::string> c_ED_PropertyPage::TakeChange(int id) {
  if (!IsChanged(id)) return std::nullopt;
  shown[id] = ED_GetItemText(window, id);
  return shown[id];
}

bool c_ED_PropertyPage::TakeFocusChange() {
  const s_WND* const before = std::exchange(last_focus, GetFocus());
  // The first call has no earlier window to compare and reports false.
  return before && before != last_focus;
}

bool c_ED_PropertyPage::HasItsSelection() const {
  const auto same = [](const s_NodRef& a, const s_NodRef& b) { return a.entity == b.entity && a.id == b.id; };
  return std::ranges::equal(selection, ED_SEL_Names(), same);
}

s_NOD* c_ED_PropertyPage::FirstNode() const {
  const s_ED_SelItem first = selection.empty() ? s_ED_SelItem() : ED_SEL_Find(selection.front());
  return first.entity ? first.Node() : nullptr;
}

float ED_TextToFloat(const std::string& text) {
  float value = 0;
  FMT_ReadFloat(text.c_str(), &value);
  // An infinity or NaN is turned into 0 before it can reach the scene.
  return IsFinite(value) ? value : 0;
}

i32 ED_TextToInt(const std::string& text) {
  i32 value = 0;
  FMT_ReadInt(text.c_str(), &value);
  return value;
}
