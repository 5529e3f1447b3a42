/*
 * Draws the controls of dialogs with Dear ImGui, frame by frame from what each s_WND holds, and
 * turns clicks, drags and typing into calls such as UserClick or UserEnter. Draw arranges a
 * dialog's children in rows, DrawRow shares out the width, and DrawControl picks the method for
 * the control's kind. What the user does mostly goes to Do as a lambda that copies what it needs.
 * Unfinished input waits in `typing` until EndEdit or FinishTyping hands it on. Lists must be
 * drawn between BeginWindow and EndWindow, which work out their heights for the next frame;
 * DropUnseen comes after the drawing and forgets what was not shown.
 */
#include "host/window/controls_view.h"

#include <imgui.h>
#include <imgui_stdlib.h>
#include <strings.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <optional>
#include <span>
#include <utility>

#include "base/format.h"
#include "engine/core/utf8.h"
#include "engine/desktop/driver.h"
#include "host/window/versions.h"

namespace {

// ShareWidth gives no less than this, even if the row then has no room for it; DrawRow puts what
// doesn't fit on a new line.
constexpr float LEAST_SHARE = 40;     // of a control in a row
constexpr float LEAST_FIELD = 50;     // beside a long name
// The tests are ">=", so a list of exactly 16 rows already gets the search field.
constexpr size_t SEARCHED_ROWS = 16;  // longer lists can be searched
// Heights in lines: the least for whatever scrolls, the most for lists other than logs, and the
// most for trees and texts of several lines.
constexpr float LEAST_ROWS = 3, MOST_ROWS = 20, TREE_ROWS = 24;

// When the answer is false, *value may still have been overwritten, with an infinity for example,
// so it counts only after true.
bool IsNumberText(const std::string& text, float* value) {
  return !text.empty() && FMT_ReadFloat(text.c_str(), value) && std::isfinite(*value);
}

int Decimals(const std::string& text) {
  // "12.50" gives 5 - 2 - 1 = 2; "7" and "7." give 0. More than 6 count as 6.
  const size_t dot = text.find('.');
  return dot == std::string::npos ? 0 : static_cast<int>(std::min<size_t>(text.size() - dot - 1, 6));
}

// Leaves out decimals that say nothing.
int ShownDecimals(std::string text) {
  while (Decimals(text) > 2 && text.back() == '0') text.pop_back();
  // "0.5000" loses two zeros and is shown with 2 decimals, "1.23456" with 3. This is for display
  // alone: what Number hands on keeps the decimals of the control's text.
  return std::min(Decimals(text), 3);
}

// The unit that a control's hint begins with, as it stands behind the name.
std::string UnitOf(const s_WND* c) {
  // The first match wins, so "metres a second" must stand before "metres", which would match the
  // same hint.
  static constexpr std::pair<std::string_view, const char*> UNITS[] = {
      {"metres a second", "m/s"}, {"metres", "m"},        {"degrees", "\u00B0"}, {"percent", "%"},
      {"seconds", "s"},           {"milliseconds", "ms"}, {"pixels", "px"},      {"pictures a second", "fps"},
  };
  const std::string_view hint = c->def.Hint();
  // The word must end where the unit ends: a hint that begins with "percentage" does not get "%".
  for (const auto& [word, sign] : UNITS)
    if (hint.starts_with(word) && (hint.size() == word.size() || !isalpha(hint[word.size()]))) return sign;
  return "";
}

// `cut`: what the control holds, where it has no room for it.
void HintOn(const s_WND* c, const std::string& cut = "") {
  // Disabled controls explain themselves too, but nothing pops up while some item is held or typed
  // into.
  const bool rests = ImGui::IsItemHovered(ImGuiHoveredFlags_AllowWhenDisabled) && !ImGui::IsAnyItemActive();
  // One clock serves all controls, as the mouse rests on one at a time. The pointer is only
  // compared, so it does no harm if its control is gone by now.
  static const s_WND* resting_on = nullptr;
  static double since = 0;
  if (!rests || (cut.empty() && c->def.Hint().empty())) {
    // Each control drawn passes here every frame, so only the one that the clock runs for may stop
    // it. Otherwise its neighbours would reset it and no hint would ever appear.
    if (resting_on == c) resting_on = nullptr;
    return;
  }
  // The time is taken once, on arrival; staying on the same control leaves it as it is.
  if (std::exchange(resting_on, c) != c) since = ImGui::GetTime();
  constexpr double PAUSE = 0.6;
  if (ImGui::GetTime() - since < PAUSE) return;
  ImGui::BeginTooltip();
  ImGui::PushTextWrapPos(ImGui::GetFontSize() * 25);
  if (!cut.empty()) ImGui::TextUnformatted(cut.c_str());
  if (!c->def.Hint().empty()) ImGui::TextUnformatted(Caption(c->def.Hint()).c_str());
  ImGui::PopTextWrapPos();
  ImGui::EndTooltip();
}

// ImGui edits UTF-8, while a control without `utf8` holds narrow text. Typed text must pass
// through here before it is compared with c->text or handed to the control.
std::string AsKept(const s_WND* edit, const std::string& typed) {
  return edit->def.utf8 ? typed : TXT_NarrowUtf8(typed);
}

// Upper and lower case count as the same. An empty `wanted` is found in every text, which is how
// Combo and TreeItems show everything while nothing is searched.
bool Holds(const std::string& text, const std::string& wanted) {
  return strcasestr(ToShow(text).c_str(), wanted.c_str()) != nullptr;
}

// Stands where something is missing, and says so.
void SayNothing(std::string_view words) {
  ImGui::PushStyleColor(ImGuiCol_Text, ImGui::GetStyleColorVec4(ImGuiCol_TextDisabled));
  ImGui::PushTextWrapPos(0);
  ImGui::TextUnformatted(ToShow(words).c_str());
  ImGui::PopTextWrapPos();
  ImGui::PopStyleColor();
}

// Nobody has said what these are for, or there is nothing to read.
bool SaysNothing(const s_WND* c) {
  // A purpose keeps other kinds in sight even when they are empty, but not a text, which would
  // come out as a blank line.
  const bool has_words = !c->def.purpose.empty() && c->def.kind != e_CTL::text;
  return !has_words && c->def.nothing.empty() && c->text.empty() && c->rows.empty() && c->def.kind != e_CTL::group;
}

// DrawRowName leaves these on the line below their name, so that they get the full width.
bool StandsAlone(const s_CTL_DEF& def) {
  const e_CTL kind = def.kind;
  return def.lines || kind == e_CTL::list || kind == e_CTL::tree || kind == e_CTL::tab || kind == e_CTL::frame_bar ||
         kind == e_CTL::colour;
}

// ImGui draws the words of these itself, so NameOf doesn't put them to the left as well.
bool HasOwnCaption(e_CTL kind) { return kind == e_CTL::button || kind == e_CTL::check || kind == e_CTL::radio; }

// A button whose picture the game's files don't have says in words what it is.
bool IsUnpainted(const s_WND* c) { return c->def.is_button && c->picture && !c->picture->bits[3]; }

// Leaves what a line of the log says and answers in which colour: "<milliseconds>: <class> : text".
u32 TakeLogClass(std::string* line) {
  // In "120: ERROR : disk full" `begin` is 3 and `end` is 10. The class is the 5 letters from 5
  // on, and erasing 13 leaves "disk full".
  const size_t begin = line->find(": "), end = line->find(" : ", std::min(begin, line->size()));
  // A line without both separators stays whole and in the usual colour; "not found" is the largest
  // size_t and so passes this test too.
  if (end >= line->size()) return ImGui::GetColorU32(ImGuiCol_Text);
  const std::string kind = line->substr(begin + 2, end - begin - 2);
  line->erase(0, end + 3);
  return kind == "ERROR"     ? IM_COL32(255, 120, 100, 255)
         : kind == "WARNING" ? IM_COL32(240, 200, 90, 255)
                             : ImGui::GetColorU32(ImGuiCol_Text);
}

}  // namespace

std::string ToShow(std::string_view text) {
  // Plain ASCII is the same in UTF-8 and is copied as it is. A byte with its top bit set is
  // negative as a signed char, and only then is the text converted.
  return std::ranges::none_of(text, [](char c) { return c < 0; }) ? std::string(text) : TXT_AsUtf8(text);
}

std::string Caption(std::string_view words) {
  std::string text = ToShow(words);
  // "width" becomes "Width", but a single letter such as "x" stays small. Bytes of letters beyond
  // ASCII lie outside a to z and are not touched.
  if (!text.empty() && text[0] >= 'a' && text[0] <= 'z' && !(text.size() == 1)) text[0] -= 'a' - 'A';
  return text;
}

// Pages take what was typed into them when the keys go elsewhere; there they belong to the view again.
void c_ControlsView::DoInView(s_WND* c, std::function<void()> action) {
  Do([c, action = std::move(action)] {
    action();
    // The action may have destroyed the control, so it is looked up again before use. A modal
    // dialog keeps the keys, and so does another control that the action gave them to.
    if (IsWindow(c) && !DialogOf(c)->modal && desktop.focus == c) SetFocus(desktop.main);
  });
}

// ---- a window ----

void c_ControlsView::BeginWindow(const s_WND* owner, float most) {
  window = &windows[owner];
  // The lowest point that the window's content may reach, from which EndWindow works out the room
  // for lists.
  window->most = most;
  window->seen = true;
  // Lists are known by their order within the window, so counting starts anew with each frame.
  next_list = 0;
}

// What lists get was measured in the frame before.
float c_ControlsView::ShareHeight(float least, float wanted) {
  const size_t i = next_list++;
  // A list that is new here has no measured height yet and gets its least for one frame.
  if (i >= window->lists.size()) window->lists.push_back({.given = least});
  s_Height& list = window->lists[i];
  list.least = least;
  // EndWindow clamps between 0 and wanted - least, which must not be negative.
  list.wanted = std::max(wanted, least);
  return list.given;
}

// True for as long as a second click would still make a double click.
bool MayClickAgain() {
  const ImGuiIO& io = ImGui::GetIO();
  return ImGui::GetTime() - io.MouseClickedTime[ImGuiMouseButton_Left] < io.MouseDoubleClickTime;
}

void c_ControlsView::EndWindow() {
  std::vector<s_Height>& lists = window->lists;
  // Drops the entries of lists that were not asked for in this frame, so that they take no part in
  // the sharing.
  lists.resize(next_list);
  // The cursor stands below everything drawn, so this is the room still free at the bottom, or
  // less than 0 if the content is already too high.
  float left = window->most - ImGui::GetCursorPosY() - ImGui::GetStyle().WindowPadding.y;
  std::vector<s_Height*> modest;  // who want least first
  for (s_Height& list : lists) {
    // Gives back what each list got beyond its least. After the loop `left` is the room there
    // would be if all lists had just their least.
    left += list.given - list.least;
    modest.push_back(&list);
  }
  // The modest go first, so that what they leave of their share falls to those who want more.
  std::ranges::sort(modest, {}, [](const s_Height* list) { return list->wanted - list->least; });
  size_t sharing = modest.size();
  for (s_Height* list : modest) {
    // With 100 left and two lists that want 20 and 200 more, the first could have 50 but takes 20;
    // the second then gets all of the remaining 80.
    const float more = std::clamp(left / static_cast<float>(sharing--), 0.0f, list->wanted - list->least);
    const float height = std::floor(list->least + more);
    // A list grows at once but shrinks only when no double click can follow any more, else the
    // rows could move away from under the mouse between two clicks.
    if (height > list->given || !MayClickAgain()) list->given = height;
    left -= more;
  }
  // ShareHeight goes through this pointer, so no list may ask for its height after this.
  window = nullptr;
}

// ---- a dialog ----

// What stands beside each other in a dialog, row by row.
static std::vector<c_ControlsView::t_Row> ArrangeRows(const s_WND& dialog) {
  std::vector<c_ControlsView::t_Row> rows;
  bool row_begun = false;
  for (s_WND* c : dialog.children) {
    if (c->is_dialog) continue;
    // A dialog that lies beside the view shows none of its buttons.
    const bool closes_panel = dialog.beside_view && c->def.kind == e_CTL::button;
    // This comes before the test for hidden controls on purpose: a hidden control that begins a
    // row still ends the one before, and what stands beside it opens a row of its own.
    row_begun = row_begun && (c->def.beside || c->def.kind == e_CTL::updown);
    if (!c->shown || SaysNothing(c) || closes_panel || c->def.kind == e_CTL::status) continue;
    // A group heading leaves row_begun false, so the next control starts a new row even if it is
    // marked as beside.
    if (!std::exchange(row_begun, c->def.kind != e_CTL::group)) rows.emplace_back();
    rows.back().push_back(c);
  }
  return rows;
}

void c_ControlsView::DrawPages(const std::vector<s_WND*>& pages) {
  for (s_WND* page : pages) {
    if (!page->shown || !IsWindow(page)) continue;
    // Two pages may have controls with the same labels; the page's address keeps their ImGui
    // identities apart.
    ImGui::PushID(page);
    ImGui::BeginDisabled(!page->enabled);
    Draw(page);
    ImGui::EndDisabled();
    ImGui::PopID();
  }
}

void c_ControlsView::Draw(s_WND* dialog) {
  bool open = true;  // the group
  // The heading that rows stand under; NameOf leaves out a name that would only repeat it.
  group.clear();
  has_search = false;
  std::vector<s_WND*> pages;
  for (s_WND* c : dialog->children)
    if (c->is_dialog && c->is_child) pages.push_back(c);
  std::vector<t_Row> rows = ArrangeRows(*dialog);
  const auto is_idle = [](const t_Row& row) { return row.front()->def.Hint().ends_with("without effect here"); };
  // Moves the idle rows to the end without changing the order within either part. `idle` covers
  // them, and the rows before idle.begin() are drawn as usual.
  const auto idle = std::ranges::stable_partition(rows, std::not_fn(is_idle));
  for (const t_Row& row : std::span(rows.begin(), idle.begin())) {
    s_WND* const first = row.front();
    // The exchange empties `pages`, so that they are not drawn a second time after the loop.
    if (first->def.id == IDOK && first->def.kind == e_CTL::button)  // what ends the dialog comes last
      DrawPages(std::exchange(pages, {}));
    ImGui::PushID(first);
    if (first->def.kind == e_CTL::group) {
      const std::string name = Caption(first->text.empty() ? first->def.Name() : std::string_view(first->text));
      // Here the hint is a switch and not a text to show: the group starts folded and gets no
      // tooltip.
      const bool closed = first->def.Hint() == "closed";
      group = name;
      // A group without a name draws no heading and can't be folded, but it ends a folded group
      // above it, as `open` becomes true again.
      open = name.empty() || ImGui::CollapsingHeader(name.c_str(), closed ? 0 : ImGuiTreeNodeFlags_DefaultOpen);
      if (!name.empty() && !closed) HintOn(first);
    } else if (open) {
      DrawRow(row);
    }
    ImGui::PopID();
  }
  // Draws the pages of a dialog without an OK button; otherwise the list is empty by now.
  DrawPages(pages);
  // This heading starts folded, so idle rows are out of the way until somebody opens it.
  if (idle.empty() || !ImGui::CollapsingHeader("Without effect here")) return;
  for (const t_Row& row : idle) DrawRow(row);
}

// Answers 0 for what has no width of its own; ShareWidth counts those and divides among them what
// the others leave.
float c_ControlsView::NaturalWidth(const s_WND* c) const {
  const ImGuiStyle& style = ImGui::GetStyle();
  const float text =
      ImGui::CalcTextSize(Caption(c->text.empty() ? c->def.Name() : std::string_view(c->text)).c_str()).x;
  switch (c->def.kind) {
    case e_CTL::button:
      // Names of up to two letters, such as "+", may have a narrower button than words.
      return std::max(text + style.FramePadding.x * 2, c->text.size() > 2 || c->def.Name().size() > 2 ? 50.0f : 32.0f);
    case e_CTL::check:
    case e_CTL::radio:
      return text + ImGui::GetFrameHeight() + style.ItemInnerSpacing.x;
    case e_CTL::picture:
      if (IsUnpainted(c)) return text + style.FramePadding.x * 2;
      return c->def.is_button ? ImGui::GetFrameHeight() * 2 : 0;
    case e_CTL::updown:
      // Two square buttons and the one pixel between them, just as Steps draws them.
      return ImGui::GetFrameHeight() * 2 + 1;
    case e_CTL::text:
      return text;
    default:
      return 0;
  }
}

// What stands to the left of a row; empty: its first control says it itself.
std::string c_ControlsView::NameOf(const s_WND* first) const {
  const e_CTL kind = first->def.kind;
  const bool shares_name = !first->def.RowName().empty();
  // A row name comes first: with one, even a check box or a button gets words to its left, as they
  // stand for the whole row.
  if (!shares_name && (HasOwnCaption(kind) || kind == e_CTL::tab || (kind == e_CTL::text && !first->def.number)))
    return "";
  if (kind == e_CTL::picture && !first->def.is_button) return "";  // the picture can be seen
  const std::string name = Caption(shares_name ? first->def.RowName() : first->def.Name());
  // A name that says the same as the heading above it is left out.
  if (name.empty() || name == group) return "";
  // A control named "speed" whose hint begins with "metres a second" is shown as "Speed (m/s)".
  const std::string unit = UnitOf(first);
  return unit.empty() ? name : name + " (" + unit + ")";
}

// Leaves the cursor where the row's controls begin, beside the name if they have room there.
void c_ControlsView::DrawRowName(const t_Row& row, const std::string& name) {
  const float all = ImGui::GetContentRegionAvail().x, begin = ImGui::GetCursorPosX();
  // Names in a dialog share one column, so that the fields line up: 114 wide where there is room
  // for 300, and 200 where there is room for 600, as 228 is over the limit.
  const float column = std::min(std::max(all * 0.38f, 90.0f), 200.0f);
  ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(name.c_str());
  HintOn(row.front());
  // A name longer than the column pushes its own row's controls to the right instead of being
  // overlapped.
  const float end = std::max(ImGui::CalcTextSize(name.c_str()).x + ImGui::GetStyle().ItemSpacing.x, column);
  // Room for two fields is asked for even if there is one, so a lone field goes below the name
  // unless it can be at least 100 wide.
  const float needed = LEAST_FIELD * static_cast<float>(std::max<size_t>(row.size(), 2));
  // Without SameLine the cursor stays on the next line, and the controls begin there with the
  // whole width.
  if (end + needed <= all && !StandsAlone(row.front()->def)) ImGui::SameLine(begin + end);
}

// What each of those gets that take whatever the others leave.
float c_ControlsView::ShareWidth(const t_Row& row, float left) const {
  int sharing = 0;
  // A row has at least one control, so the number of gaps can't fall below 0. With 300 left, gaps
  // of 8, a button of 50 and two fields, each field gets (300 - 16 - 50) / 2 = 117.
  left -= ImGui::GetStyle().ItemSpacing.x * static_cast<float>(row.size() - 1);
  for (const s_WND* c : row) {
    const float width = NaturalWidth(c);
    left -= width;
    if (width <= 0) sharing++;
  }
  // With nobody to share, dividing by 1 avoids a division by zero; the result is then not used for
  // any control.
  return std::max(left / static_cast<float>(std::max(sharing, 1)), LEAST_SHARE);
}

// A name on the left, then the row's controls, which share what is left.
void c_ControlsView::DrawRow(const t_Row& row) {
  s_WND* const first = row.front();
  const bool shares_name = !first->def.RowName().empty();
  const float spacing = ImGui::GetStyle().ItemSpacing.x;
  // The one pixel more absorbs rounding: shares that fill the row exactly would otherwise push its
  // last control onto a new line.
  const float to = ImGui::GetCursorPosX() + ImGui::GetContentRegionAvail().x + 1;
  if (const std::string name = NameOf(first); !name.empty()) DrawRowName(row, name);
  // Measured after the name is drawn, since DrawRowName decides whether the controls begin beside
  // or below it.
  const float from = ImGui::GetCursorPosX(), share = ShareWidth(row, to - 1 - from);
  float x = from;
  for (s_WND* c : row) {
    const float width = NaturalWidth(c) > 0 ? NaturalWidth(c) : share;
    if (c != first && x + width <= to) ImGui::SameLine();
    // A control that doesn't fit starts a line below the first control, not below the name.
    if (c != first && x + width > to) {
      x = from;
      ImGui::SetCursorPosX(from);
    }
    x += width + spacing;
    ImGui::PushID(c);
    ImGui::BeginDisabled(!c->enabled);
    // `named` is true where the words on the left don't speak for this control, which then shows
    // its name within its field if it can.
    DrawControl(c, width, shares_name || c != first);
    // ImGui answers for the last item drawn, so DrawControl has to leave at least one; that is why
    // an absent picture still draws an empty Dummy.
    const ImVec2 corner = ImGui::GetItemRectMin(), end = ImGui::GetItemRectMax();
    c->seen = {static_cast<i32>(corner.x), static_cast<i32>(corner.y), static_cast<i32>(end.x),
               static_cast<i32>(end.y)};
    ImGui::EndDisabled();
    ImGui::PopID();
  }
}

void c_ControlsView::DrawControl(s_WND* c, float width, bool named) {
  switch (c->def.kind) {
    case e_CTL::text:
      return Text(c);
    case e_CTL::edit:
      return c->def.number ? Number(c, width, named) : Edit(c, width, named);
    case e_CTL::button:
      return Button(c, width);
    case e_CTL::check:
    case e_CTL::radio:
      return Check(c);
    case e_CTL::list:
      return List(c, width);
    case e_CTL::combo:
      return Combo(c, width);
    case e_CTL::picture:
      return Picture(c, width);
    case e_CTL::track:
      return Track(c, width);
    case e_CTL::updown:
      return Steps(c);
    case e_CTL::tree:
      return Tree(c, width);
    case e_CTL::tab:
      return Tabs(c);
    case e_CTL::frame_bar:
      return FrameBar(c, width);
    case e_CTL::colour:
      return Colour(c);
    case e_CTL::toolbar:
      return DrawTools(c, false);
    // Other kinds draw nothing here: Draw handles headings itself, and ArrangeRows leaves out
    // status controls.
    default:
      return;
  }
}

// ---- texts and numbers ----

// A line with "^" alone names a letter of the line before it, so all letters must be of one width.
static bool PointsAtLetter(const std::string& text) {
  // The sign counts only at the end of a line or of the text: "a ^ b" is no pointer, "     ^"
  // below a formula is one.
  for (size_t at = text.find(" ^"); at != text.npos; at = text.find(" ^", at + 1))
    if (at + 2 == text.size() || text[at + 2] == '\n') return true;
  return false;
}

void c_ControlsView::Text(s_WND* c) {
  const std::string text = ToShow(c->text);
  ImGui::AlignTextToFramePadding();
  if (text.empty() && !c->def.nothing.empty()) return SayNothing(c->def.nothing);
  // A font is pushed whatever the answer, since PopFont below is called in both cases.
  PushLetters(PointsAtLetter(text));
  ImGui::PushTextWrapPos(0);
  ImGui::TextUnformatted(text.c_str());
  ImGui::PopTextWrapPos();
  ImGui::PopFont();
  HintOn(c);
}

// A dialog that asks, and a window that comes up, say where one types.
void c_ControlsView::TakeFocus(const s_WND* c) {
  // `focus` is what had the keys at the end of the last frame, so this acts only when they have
  // just come to this control and nothing is being typed in it.
  if (desktop.focus != c || focus == c || typing.edit == c) return;
  const s_WND* const dialog = DialogOf(desktop.focus);
  // ImGui gives the keys to the next item drawn, so TakeFocus has to be called right before the
  // field.
  if (dialog->modal || (dialog->framed && ImGui::IsWindowAppearing())) ImGui::SetKeyboardFocusHere();
}

void c_ControlsView::Edit(s_WND* c, float width, bool named) {
  // Until the input is handed on, the control's own text can be behind what is on the screen, so
  // the field is fed from `typing`.
  const bool typed_here = typing.edit == c;
  std::string text = typed_here ? typing.text : ToShow(c->text);
  TakeFocus(c);
  ImGui::SetNextItemWidth(width);
  // A field that searches by itself spares the lists drawn after it their own search field.
  has_search = has_search || c->def.finds;
  if (c->def.lines) {
    const float line = ImGui::GetTextLineHeight();
    // One for the last line, which has no line break to count, and one to spare.
    const auto lines = static_cast<float>(std::ranges::count(text, '\n') + 2);
    const ImVec2 size(width, ShareHeight(line * LEAST_ROWS, line * std::min(lines, TREE_ROWS)));
    ImGui::InputTextMultiline("##text", &text, size, ImGuiInputTextFlags_ReadOnly);
    return;
  }
  // An empty field shows its own name if the row doesn't, and else what it means to be empty.
  const std::string hint = named ? Caption(c->def.Name()) : ToShow(c->def.nothing);
  const ImGuiInputTextFlags letters = c->def.number ? ImGuiInputTextFlags_CharsScientific : 0;
  if (c->def.number) TakeCommaAsPoint("##text");
  if (ImGui::InputTextWithHint("##text", hint.c_str(), &text, letters | ImGuiInputTextFlags_AutoSelectAll)) {
    typing = {.edit = c, .text = text, .changed = true};
    // A search follows each letter; a number would be half a number.
    if (!c->def.number) Do([c, typed = AsKept(c, text)] { UserType(c, typed.c_str()); });
  }
  // Text wider than the field is shown in full in the tooltip.
  const bool is_cut = ImGui::CalcTextSize(text.c_str()).x > width - ImGui::GetStyle().FramePadding.x * 2;
  HintOn(c, is_cut ? text : "");
  // EndEdit asks ImGui about the last item, so no other item may come between the field and this
  // call.
  EndEdit(c);
}

// A number is dragged to the side, or clicked and typed.
void c_ControlsView::Number(s_WND* c, float width, bool named) {
  float value = 0;
  if (!IsNumberText(c->text, &value)) return Edit(c, width, named);  // empty, or a text where there is no number
  // A drag goes on from its own number, as the control's text may not have followed yet.
  if (typing.edit == c) value = typing.number;
  const int decimals = Decimals(c->text);
  const std::string name = named ? ToShow(c->def.Name()) : "";
  const std::string format =
      (name.empty() || name.size() > 5 ? "%." : name + "  %.") + std::to_string(ShownDecimals(c->text)) + "f";
  const bool has_range = c->def.lo < c->def.hi;
  const float lo = static_cast<float>(c->def.lo), hi = static_cast<float>(c->def.hi);
  // The change for each pixel: 400 pixels cross a whole range. Without one, 50.0 moves by 0.1 and
  // small values by no less than 0.01, while whole numbers need 5 pixels for a step.
  const float speed = has_range ? (hi - lo) / 400 : decimals ? std::max(std::fabs(value) * 0.002f, 0.01f) : 0.2f;
  TakeFocus(c);
  ImGui::SetNextItemWidth(width);
  TakeCommaAsPoint("##number");
  // Two equal bounds tell ImGui that there is no limit.
  if (ImGui::DragFloat("##number", &value, speed, lo, has_range ? hi : lo, format.c_str())) {
    // Written with as many decimals as the control had: "1.2500" is shown as 1.25 but goes back
    // with four.
    const std::string text = FMT_Text(("%1." + std::to_string(decimals) + "f").c_str(), value);
    // The field is also active while one types into it; ImGui then wants text input, which tells
    // typing from dragging.
    const bool drags = ImGui::IsItemActive() && !ImGui::GetIO().WantTextInput;
    typing = {.edit = c, .text = text, .number = value, .changed = true, .pulls = drags};
    // On a page each step of a drag takes effect at once; elsewhere the number waits for EndEdit.
    if (const s_WND* const page = DialogOf(c); drags && page && page->is_child)
      Do([c, text] { UserEnter(c, text.c_str(), true); });
  }
  ChooseWholeNumber();
  if (has_range) {  // how much of it that is
    const ImVec2 corner = ImGui::GetItemRectMin(), end = ImGui::GetItemRectMax();
    // The control may hold a value outside its range, and the bar must not leave the field.
    const float share = std::clamp((value - lo) / (hi - lo), 0.0f, 1.0f);
    ImGui::GetWindowDrawList()->AddRectFilled(ImVec2(corner.x, end.y - 3),
                                              ImVec2(corner.x + (end.x - corner.x) * share, end.y),
                                              ImGui::GetColorU32(ImGuiCol_SliderGrab), 2);
  }
  HintOn(c);
  EndEdit(c);
}

void c_ControlsView::EndEdit(s_WND* c) {
  // Tab is gone to the next field before anybody hears that it has left this one.
  const bool was_left = typing.edit == c && typing.changed && !ImGui::IsItemActive();
  if (!ImGui::IsItemDeactivated() && !was_left) return;
  const bool entered = WasPressed(ImGuiKey_Enter, false);
  const bool changed = typing.edit == c && typing.changed;
  // Taken before `typing` is emptied on the next line.
  const std::string text = changed ? AsKept(c, typing.text) : c->text;
  typing = {};
  // Leaving a field untouched sends nothing, but Enter counts even without a change, as it may
  // answer the dialog.
  if (!changed && !entered) return;
  Do([=] {
    s_WND* const dialog = DialogOf(c);
    // By the time this runs, the control may be gone or no longer belong to a dialog.
    if (!IsWindow(c) || !dialog) return;
    // Enter sets the value on a page, and so does going on elsewhere. A dialog is answered by Enter alone.
    if (entered || dialog->is_child)
      UserEnter(c, text.c_str(), false);
    else if (c->text != text)
      UserType(c, text.c_str());
    // UserEnter may have closed the dialog, so the control is checked a second time.
    if (IsWindow(c) && !DialogOf(c)->modal && desktop.focus == c) SetFocus(desktop.main);
  });
}

void c_ControlsView::FinishTyping() {
  // Emptied first, so that whatever UserEnter sets off finds no unfinished input. The text is
  // handed on directly here and not through Do.
  const s_Typing last = std::exchange(typing, {});
  if (!last.changed || !IsWindow(last.edit)) return;
  const s_WND* const dialog = DialogOf(last.edit);
  const std::string text = AsKept(last.edit, last.text);
  if (dialog && dialog->is_child)
    UserEnter(last.edit, text.c_str(), false);
  else
    UserType(last.edit, text.c_str());
}

bool c_ControlsView::LetGoOfNumber() {
  // Ends a drag only and leaves typed text alone. On a page the last number has already been
  // handed on while dragging.
  if (!typing.pulls) return false;
  typing = {};
  ImGui::SetWindowFocus(nullptr);  // else the toolkit's hand would hold on to it
  return true;
}

// A search counts only in the frame in which its field was drawn active and with something in it,
// so this must be asked after the drawing and before the next frame.
bool c_ControlsView::HasTyped() const { return typing.changed || searched_in == ImGui::GetFrameCount(); }

// ---- buttons ----

void c_ControlsView::Button(s_WND* c, float width) {
  const std::string name = Caption(c->text.empty() ? c->def.Name() : std::string_view(c->text));
  const float room = ImGui::GetContentRegionAvail().x;
  // The button shrinks to the room that is left, but not below LEAST_SHARE.
  if (ImGui::Button(name.c_str(), ImVec2(std::min(width, std::max(room, LEAST_SHARE)), 0)))
    DoInView(c, [c] { UserClick(c); });
  HintOn(c);
}

void c_ControlsView::Check(s_WND* c) {
  const std::string name = Caption(c->text.empty() ? c->def.Name() : std::string_view(c->text));
  bool clicked;
  if (c->def.kind == e_CTL::radio) {
    clicked = ImGui::RadioButton(name.c_str(), c->check != 0);
  } else {
    // ImGui changes only this copy; the control's own state is left to UserClick.
    int flags = c->check == 2 ? 1 : c->check ? 3 : 0;  // some of two bits: the mark of "partly"
    clicked = ImGui::CheckboxFlags(name.c_str(), &flags, 3);
  }
  if (clicked) DoInView(c, [c] { UserClick(c); });
  HintOn(c);
}

// ---- lists ----

void c_ControlsView::List(s_WND* c, float width) {
  s_ListState& state = lists[c];
  // The field stays while it holds something, even if the list has become short; otherwise nobody
  // could clear the filter.
  if (c->rows.size() >= SEARCHED_ROWS || !state.wanted.empty()) Search(&state, width);
  const float line = c->def.multiple ? ImGui::GetFrameHeightWithSpacing() : ImGui::GetTextLineHeightWithSpacing();
  // Half a row more than there are. A log asks for all its lines and leaves it to EndWindow to
  // limit them.
  const float rows = static_cast<float>(c->rows.size()) + 0.5f, most = c->def.log ? rows : MOST_ROWS;
  const float height = ShareHeight(line * LEAST_ROWS, line * std::min(rows, most));
  if (!ImGui::BeginListBox("##rows", ImVec2(width, height))) return;
  if (c->rows.empty()) SayNothing(c->def.nothing);
  ListRows(c, &state);
  ImGui::EndListBox();
}

void c_ControlsView::Search(s_ListState* state, float width) {
  // The dialog has a search field of its own above.
  if (has_search) return;
  ImGui::SetNextItemWidth(width);
  ImGui::InputTextWithHint("##search", "Search", &state->wanted);
  if (ImGui::IsItemActive() && !state->wanted.empty()) searched_in = ImGui::GetFrameCount();
}

void c_ControlsView::ListRows(s_WND* c, s_ListState* state) {
  // Holds positions in c->rows, so that clicks on a filtered list still name the right row.
  std::vector<int> found;
  const bool searched = !state->wanted.empty();
  for (int row = 0; searched && row < static_cast<int>(c->rows.size()); row++)
    if (Holds(c->rows[row].text, state->wanted)) found.push_back(row);
  // True when the selection changed other than by a click in this list, as ListRow notes clicked
  // rows in `seen`. Only then does the list scroll to it.
  const bool follows = !c->def.multiple && std::exchange(state->seen, c->sel) != c->sel && c->sel >= 0;
  if (follows && !searched) {
    const float line = ImGui::GetTextLineHeightWithSpacing();
    // Puts the chosen row in the middle, or the list at its top if the row is near the beginning.
    ImGui::SetScrollY(std::max(line * static_cast<float>(c->sel) - ImGui::GetWindowHeight() / 2, 0.0f));
  }
  if (searched && found.empty()) SayNothing("Nothing found");
  ImGui::PushStyleColor(ImGuiCol_Header, ImGui::GetStyleColorVec4(ImGuiCol_TitleBgActive));
  ImGui::PushStyleColor(ImGuiCol_FrameBg, ImGui::GetStyleColorVec4(ImGuiCol_FrameBgActive));
  // Only the rows in sight are drawn, which keeps long logs quick. It counts on all rows being of
  // the same height.
  ImGuiListClipper clipper;
  clipper.Begin(static_cast<int>(searched ? found.size() : c->rows.size()));
  while (clipper.Step())
    for (int at = clipper.DisplayStart; at < clipper.DisplayEnd; at++) ListRow(c, state, searched ? found[at] : at);
  ImGui::PopStyleColor(2);
}

void c_ControlsView::ListRow(s_WND* c, s_ListState* state, int row) {
  std::string text = ToShow(c->rows[row].text);
  const u32 colour = c->def.log ? TakeLogClass(&text) : ImGui::GetColorU32(ImGuiCol_Text);
  ImGui::PushStyleColor(ImGuiCol_Text, colour);
  // Rows may have equal texts; the row number tells them apart for ImGui.
  ImGui::PushID(row);
  if (c->def.multiple) {
    RowWithMark(c, row, text);
  } else if (ImGui::Selectable(text.c_str(), row == c->sel, ImGuiSelectableFlags_AllowDoubleClick)) {
    // Without this the list would take the click for a change from elsewhere and scroll the row
    // away from the mouse.
    state->seen = row;
    ChooseRow(c, row, true);
  }
  ImGui::PopID();
  ImGui::PopStyleColor();
  if (c->def.log && ImGui::IsItemHovered() && ImGui::CalcTextSize(text.c_str()).x > ImGui::GetWindowWidth())
    ImGui::SetTooltip("%s", text.c_str());
}

void c_ControlsView::RowWithMark(s_WND* c, int row, const std::string& text) {
  const s_LISTROW& shown = c->rows[row];
  bool marked = shown.marked;
  // A row without a mark draws no box, as the test before it ends the expression.
  const bool changed = !shown.unmarked && ImGui::Checkbox("##mark", &marked);
  if (!shown.unmarked) ImGui::SameLine();
  ImGui::AlignTextToFramePadding();
  // A click on the text turns the mark over, just as one on the box does.
  if (ImGui::Selectable(text.c_str(), shown.marked && row == c->caret, ImGuiSelectableFlags_AllowDoubleClick))
    ChooseRow(c, row, !marked);
  if (changed) DoInView(c, [=] { UserChoose(c, row, marked); });
}

void c_ControlsView::ChooseRow(s_WND* c, int row, bool on) {
  // Asked now and not within the lambda, because it holds only for the frame of the click.
  const bool twice = ImGui::IsMouseDoubleClicked(ImGuiMouseButton_Left);
  Do([=] { twice ? UserDouble(c, row) : UserChoose(c, row, on); });
}

void c_ControlsView::Combo(s_WND* c, float width) {
  ImGui::SetNextItemWidth(width);
  const std::string chosen = ToShow(ListText(c, c->sel));
  const bool says_nothing = chosen.empty() && !c->def.nothing.empty();
  // Undone right after BeginCombo, so that the rows in the open list are not pale as well.
  ImGui::PushStyleColor(ImGuiCol_Text, ImGui::GetStyleColorVec4(says_nothing ? ImGuiCol_TextDisabled : ImGuiCol_Text));
  const bool is_open = ImGui::BeginCombo("##rows", says_nothing ? ToShow(c->def.nothing).c_str() : chosen.c_str(),
                                         ImGuiComboFlags_HeightLarge);
  ImGui::PopStyleColor();
  if (!is_open) return HintOn(c);
  if (WasPressed(ImGuiKey_Escape, false)) ImGui::CloseCurrentPopup();
  s_ListState& state = lists[c];
  // Each opening starts without the filter of the last one.
  if (ImGui::IsWindowAppearing()) state = {};
  if (c->rows.size() >= SEARCHED_ROWS) ImGui::InputTextWithHint("##search", "Search", &state.wanted);
  for (int row = 0; row < static_cast<int>(c->rows.size()); row++) {
    if (!Holds(c->rows[row].text, state.wanted)) continue;
    ImGui::PushID(row);
    if (ImGui::Selectable(ToShow(c->rows[row].text).c_str(), row == c->sel))
      DoInView(c, [=] { UserChoose(c, row, true); });
    // Once, as the list opens; doing it in each frame would keep the user from scrolling.
    if (row == c->sel && ImGui::IsWindowAppearing()) ImGui::SetScrollHereY();
    ImGui::PopID();
  }
  ImGui::EndCombo();
}

// ---- trees ----

void c_ControlsView::Tree(s_WND* c, float width) {
  s_ListState& state = lists[c];
  Search(&state, width);
  const float line = ImGui::GetTextLineHeightWithSpacing();
  // An empty tree has no use for more than the least height.
  const float most = c->root.children.empty() ? LEAST_ROWS : TREE_ROWS;
  const float height = ShareHeight(line * LEAST_ROWS, line * most);
  // True in the frame in which the tree got lower than before; TreeItems then brings the chosen
  // item back into sight if need be.
  state.shrinks = height < std::exchange(state.height, height);
  if (!ImGui::BeginListBox("##items", ImVec2(width, height))) return;
  if (c->root.children.empty()) SayNothing(c->def.nothing);
  ImGui::PushStyleColor(ImGuiCol_Header, ImGui::GetStyleColorVec4(ImGuiCol_TitleBgActive));
  TreeItems(c, c->root, "", state.wanted);
  ImGui::PopStyleColor();
  ImGui::EndListBox();
}

static bool IsFound(const s_TVITEM& item, const std::string& wanted) {
  // A folder is found through anything below it, however deep, since the way to a match must stay
  // visible.
  return Holds(item.text, wanted) ||
         std::ranges::any_of(item.children, [&](const auto& child) { return IsFound(*child, wanted); });
}

// Whoever finds a folder wants what is in it.
void c_ControlsView::TreeItems(s_WND* c, const s_TVITEM& parent, const std::string& path, const std::string& wanted) {
  for (const auto& child : parent.children) {
    s_TVITEM* const item = child.get();
    // Items are named by their path: "one" within "levels" is "levels\one".
    const std::string here = path + item->text;
    const bool is_leaf = item->children.empty();
    if (!IsFound(*item, wanted)) continue;
    const bool is_wanted = Holds(item->text, wanted);
    // This captures by reference and serves only within this pass of the loop; what goes to Do has
    // its own copy of the path.
    const auto act = [&](int how) {
      Do([c, here, how] { desk::Tree(GetParent(c), GetDlgCtrlID(c), here.c_str(), how); });
    };
    ImGui::PushID(item);
    // The item, not ImGui, remembers whether it is open. A search opens everything on the way to a
    // match.
    ImGui::SetNextItemOpen(!wanted.empty() || item->expanded);
    const bool open = ImGui::TreeNodeEx(
        "##item",
        ImGuiTreeNodeFlags_OpenOnArrow | ImGuiTreeNodeFlags_OpenOnDoubleClick | ImGuiTreeNodeFlags_SpanAvailWidth |
            (is_leaf ? ImGuiTreeNodeFlags_Leaf : 0) | (item == c->item ? ImGuiTreeNodeFlags_Selected : 0),
        "%s", ToShow(item->text).c_str());
    // Not noted during a search, so that the tree folds back as it was when the search ends.
    if (wanted.empty()) item->expanded = open;
    // The preview of what was found or clicked opens below, and must not hide it.
    const bool is_hidden = item == c->item && lists[c].shrinks && !ImGui::IsItemVisible();
    // The wish to scroll is used up only on reaching the item it is for, so it outlasts the items
    // before it.
    if ((item == c->first_item && std::exchange(c->scrolls_to_first, false)) || is_hidden) ImGui::SetScrollHereY(0.2f);
    if (ImGui::IsItemClicked(ImGuiMouseButton_Right)) act(desk::TREE_RIGHT);
    // A click on the arrow only folds and chooses nothing. A double click on a folder is left to
    // ImGui, which opens it.
    if (ImGui::IsItemClicked(ImGuiMouseButton_Left) && !ImGui::IsItemToggledOpen())
      act(is_leaf && ImGui::IsMouseDoubleClicked(ImGuiMouseButton_Left) ? desk::TREE_DOUBLE : desk::TREE_SELECT);
    if (open) {
      // Below a folder that matches by its own name the filter is empty, so all its content is
      // shown.
      TreeItems(c, *item, here + "\\", is_wanted ? "" : wanted);
      ImGui::TreePop();
    }
    ImGui::PopID();
  }
}

// ---- ranges ----

void c_ControlsView::Track(s_WND* c, float width) {
  int pos = c->pos;
  ImGui::SetNextItemWidth(width);
  if (ImGui::SliderInt("##pos", &pos, c->lo, c->hi)) Do([=] { UserSlide(c, pos); });
  HintOn(c);
}

void c_ControlsView::Steps(s_WND* c) {
  const ImVec2 size(ImGui::GetFrameHeight(), 0);
  // Holding a button down goes on stepping. It must be switched off again below, or other buttons
  // would repeat too.
  RepeatButtons(true);
  if (ImGui::Button("-", size)) Do([c] { UserStep(c, -1); });
  ImGui::SameLine(0, 1);
  if (ImGui::Button("+", size)) Do([c] { UserStep(c, 1); });
  RepeatButtons(false);
}

// Where the frames of a frame bar lie on the screen.
struct s_FrameScale {
  int first, last;
  ImVec2 at, size;

  // At least 1, so that a bar with a single frame doesn't divide by zero.
  float Frames() const { return static_cast<float>(std::max(last - first, 1)); }
  // The last frame lies on the last pixel: in a bar 201 wide for frames 0 to 100, frame 50 is 100
  // pixels from the left.
  float XOf(int frame) const { return at.x + static_cast<float>(frame - first) / Frames() * (size.x - 1); }
  int FrameAt(float x) const {
    // The reverse of XOf, rounded to the nearest frame. A mouse beyond either end gets the first
    // or last one.
    return std::clamp(first + static_cast<int>(std::lround((x - at.x) / (size.x - 1) * Frames())), first, last);
  }
};

// The numbers stand as near to each other as they can be read.
static void DrawFrames(const s_FrameScale& scale) {
  constexpr float LEAST_ROOM = 50;
  ImDrawList& draw = *ImGui::GetWindowDrawList();
  const ImVec2 at = scale.at, end(at.x + scale.size.x, at.y + scale.size.y);
  const u32 pale = ImGui::GetColorU32(ImGuiCol_TextDisabled);
  draw.AddRectFilled(at, end, ImGui::GetColorU32(ImGuiCol_FrameBg), 3);
  int step = 1;
  // The step goes 1, 2, 10, 20, 40, 200 and so on. With 100 frames on 500 pixels it stops at 10,
  // where the numbers are 50 apart.
  for (int times = 0; static_cast<float>(step) * scale.size.x / scale.Frames() < LEAST_ROOM; times++)
    step *= times % 3 == 1 ? 5 : 2;
  for (int frame = scale.first; frame <= scale.last; frame += step) {
    const float x = scale.XOf(frame);
    draw.AddLine(ImVec2(x, at.y), ImVec2(x, at.y + 5), pale);
    const std::string number = std::to_string(frame);
    const float room = ImGui::CalcTextSize(number.c_str()).x + 2;
    // A number that would run over the right end stands to the left of its line.
    draw.AddText(ImVec2(x + 2 + room > end.x ? x - room - 2 : x + 2, at.y), pale, number.c_str());
  }
}

// Answers the frame of the mark that the mouse is on.
static std::optional<int> DrawMarks(const s_WND* c, const s_FrameScale& scale) {
  constexpr float HALF_MARK = 5;
  const ImVec2 mouse = ImGui::GetIO().MousePos;
  const float y = scale.at.y + scale.size.y - HALF_MARK - 2;
  // Where marks overlap, the last one wins, which is also the one painted on top.
  std::optional<int> hit;
  for (const s_FRAMEMARK& mark : c->marks) {
    const float x = scale.XOf(mark.frame);
    const u32 colour = ImGui::GetColorU32(mark.selected ? ImGuiCol_CheckMark : ImGuiCol_Text);
    ImGui::GetWindowDrawList()->AddNgonFilled(ImVec2(x, y), HALF_MARK, colour, 4);
    // Only the lower half of the bar catches marks; the upper half is left for moving the
    // position.
    if (std::fabs(mouse.x - x) <= HALF_MARK && mouse.y > scale.at.y + scale.size.y / 2) hit = mark.frame;
  }
  return hit;
}

// Those that were chosen before stay so with Ctrl, and when this one was among them.
void c_ControlsView::ChooseMark(s_WND* c, int frame) {
  // `frame` must be that of an existing mark, as the result is used without a test; FrameBar
  // passes what DrawMarks has found.
  const auto chosen = std::ranges::find(c->marks, frame, &s_FRAMEMARK::frame);
  const bool keeps_others = ImGui::GetIO().KeyCtrl || chosen->selected;
  // Collected before anything is changed, as frame numbers and not as pointers into the marks.
  std::vector<int> others;
  for (const s_FRAMEMARK& mark : c->marks)
    if (!keeps_others && mark.selected) others.push_back(mark.frame);
  Do([=] {
    for (const int other : others) UserChoose(c, other, false);
    UserChoose(c, frame, true);
  });
}

// Frames from left to right; marks are keys, which a click chooses and a drag moves.
void c_ControlsView::FrameBar(s_WND* c, float width) {
  const s_FrameScale scale = {c->lo, c->hi, ImGui::GetCursorScreenPos(), ImVec2(width, ImGui::GetFrameHeight() * 1.6f)};
  // This item takes the mouse for the whole bar. What is painted afterwards adds no items, so the
  // questions below are still about it.
  ImGui::InvisibleButton("##frames", scale.size);
  DrawFrames(scale);
  const std::optional<int> mark = DrawMarks(c, scale);
  const float x = scale.XOf(c->pos);
  ImGui::GetWindowDrawList()->AddLine(ImVec2(x, scale.at.y), ImVec2(x, scale.at.y + scale.size.y),
                                      ImGui::GetColorU32(ImGuiCol_PlotLinesHovered), 2);
  const int under = scale.FrameAt(ImGui::GetIO().MousePos.x);
  if (ImGui::IsItemActivated()) {
    // -1 means that the position is dragged, otherwise this is the frame the marks were last moved
    // to. It starts from the mouse and not from the mark, so a click near a mark's edge doesn't
    // move it.
    dragged_from = mark ? under : -1;
    if (mark) ChooseMark(c, *mark);
  }
  if (!ImGui::IsItemActive()) return;
  if (dragged_from < 0) {
    if (under != c->pos) Do([=] { UserSlide(c, under); });
  } else if (const int moved = under - dragged_from) {
    // Each step is sent as a difference: going from 10 to 13 sends 3, and the next one counts from
    // 13.
    dragged_from = under;
    Do([=] { UserStep(c, moved); });
  }
}

// ---- pages, pictures, colours ----

// All tabs are in sight: they take as many lines as they need.
void c_ControlsView::Tabs(s_WND* c) {
  const float end = ImGui::GetCursorPosX() + ImGui::GetContentRegionAvail().x;
  float x = ImGui::GetCursorPosX();
  const ImGuiStyle& style = ImGui::GetStyle();
  for (int i = 0; i < static_cast<int>(c->rows.size()); i++) {
    const std::string name = ToShow(c->rows[i].text);
    const float width = ImGui::CalcTextSize(name.c_str()).x + style.FramePadding.x * 2;
    if (i && x + width <= end) ImGui::SameLine(0, 2);
    // The cursor is at the start of a new line here, and the room measured from there leads back
    // to its left end.
    if (i && x + width > end) x = end - ImGui::GetContentRegionAvail().x;
    x += width + 2;
    ImGui::PushID(i);
    ImGui::PushStyleColor(ImGuiCol_Button, ImGui::GetStyleColorVec4(i == c->sel ? CHOSEN_TAB : ImGuiCol_Tab));
    if (ImGui::Button(name.c_str()) && i != c->sel) DoInView(c, [=] { UserTab(c, i); });
    ImGui::PopStyleColor();
    if (ImGui::IsItemClicked(ImGuiMouseButton_Right)) Do([=] { desk::Tab(GetParent(c), GetDlgCtrlID(c), i, true); });
    ImGui::PopID();
  }
  ImGui::Separator();
  // A copy, so that the loop stays valid if drawing a page changes the children.
  const std::vector<s_WND*> pages = c->children;
  for (s_WND* page : pages)
    if (page->is_dialog && page->shown) Draw(page);
}

// The share of its width and height that is painted; none where all is of one colour.
static ImVec2 PaintedPart(const s_WindowPicture& picture) {
  u32 right = 0, bottom = 0;
  bool varied = false;
  for (u32 y = 0; y < picture.height; y++)
    for (u32 x = 0; x < picture.width; x++) {
      const u32 pixel = picture.pixels[size_t{y} * picture.width + x];
      // Pixels with an alpha of 0 are not painted.
      if (pixel >> 24 == 0) continue;
      varied = varied || pixel != picture.pixels[0];
      right = std::max(right, x + 1);
      bottom = std::max(bottom, y + 1);
    }
  // A picture that is all clear or all of one colour answers 0, which Picture takes for "nothing
  // to see".
  if (!varied) return {};
  // If the last painted pixel of a 100 by 50 picture is at 49, 24, this is half of each side.
  return {static_cast<float>(right) / static_cast<float>(picture.width),
          static_cast<float>(bottom) / static_cast<float>(picture.height)};
}

c_ControlsView::s_Picture& c_ControlsView::Shown(const void* key, const s_WindowPicture& picture) {
  s_Picture& kept = pictures[key];
  kept.shown.Take(picture);
  // Keeps the entry through the next DropUnseen, which takes the flag back.
  kept.seen = true;
  return kept;
}

void c_ControlsView::Picture(s_WND* c, float width) {
  // Previews are small squares; they get room to be recognised.
  const float side = std::min(width, 192.0f);
  const ImVec2 size = c->def.is_button ? ImVec2(width, ImGui::GetFrameHeight()) : ImVec2(side, side);
  RECT client;
  GetClientRect(c, &client);
  // The control has to paint in the size in which it is shown. It is resized only on a difference,
  // and before UpdateWindow, so that the picture read below has the new size.
  if (client.right != static_cast<int>(size.x) || client.bottom != static_cast<int>(size.y))
    MoveWindow(c, c->rc.left, c->rc.top, static_cast<int>(size.x), static_cast<int>(size.y));
  UpdateWindow(c);
  if (!c->picture) return ImGui::Dummy({});
  const s_WindowPicture painted = {reinterpret_cast<const u32*>(c->picture->bits), static_cast<u32>(c->picture->w),
                                   static_cast<u32>(c->picture->h)};
  s_Picture& kept = Shown(c, painted);
  const u32 texture = kept.shown.Texture();
  if (!c->def.is_button) {
    // Some controls paint only a corner. What has shown something keeps its room.
    const ImVec2 corner = PaintedPart(painted);
    // Keeps the last height while the picture is blank, so that what stands below doesn't jump.
    if (corner.x == 0) return ImGui::Dummy(ImVec2(0, kept.height));
    const ImVec2 part(corner.x * size.x, corner.y * size.y);
    // Enlarges the painted part up to the whole square, but at most twice: a quarter of 192
    // becomes 96 wide, three quarters become the full 192.
    const float larger = std::min({size.x / part.x, size.y / part.y, 2.0f});
    kept.height = part.y * larger;
    return ShowPicture(texture, ImVec2(part.x * larger, kept.height), {}, corner);
  }
  // Only a button drawn in words needs the colour to show that it is on.
  const bool is_on = IsUnpainted(c) && c->check;
  ImGui::PushStyleColor(ImGuiCol_Button, ImGui::GetStyleColorVec4(is_on ? CHOSEN_TAB : ImGuiCol_Button));
  if (IsUnpainted(c) ? ImGui::Button(Caption(c->def.Name()).c_str()) : PictureButton(texture, size, {}, {1, 1}, 0))
    DoInView(c, [c] { UserClick(c); });
  ImGui::PopStyleColor();
  HintOn(c);
}

void c_ControlsView::Colour(s_WND* c) {
  const u32 bgr = static_cast<u32>(c->pos);
  float part[3];
  // The lowest byte is red, which ImGui wants first: 0x0000FF gives 1, 0, 0.
  for (int i = 0; i < 3; i++) part[i] = static_cast<float>(bgr >> (8 * i) & 0xFF) / 255;
  ImGui::SetNextItemWidth(280);
  if (!ImGui::ColorPicker3("##colour", part)) return;
  u32 chosen = 0;
  // Rounding instead of cutting off keeps an untouched part at its old value on the way through
  // float and back.
  for (int i = 0; i < 3; i++) chosen |= static_cast<u32>(std::lround(part[i] * 255)) << (8 * i);
  // Set directly and without Do, unlike the values of most other kinds.
  c->pos = static_cast<int>(chosen);
}

void c_ControlsView::DrawTools(s_WND* c, bool is_column) {
  if (!c->images || c->images->pixels.empty()) return;
  const s_IMGLIST& images = *c->images;
  // The images lie below each other in one picture, so its height is that of one times their
  // number.
  const u32 lines = static_cast<u32>(images.h * images.count);
  const u32 texture = Shown(c, {images.pixels.data(), static_cast<u32>(images.w), lines}).shown.Texture();
  ImVec2 size(static_cast<float>(images.w), static_cast<float>(images.h));
  ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, ImVec2(2, 2));
  if (is_column) {  // smaller ones, where the window is too low for them
    const float room = ImGui::GetContentRegionAvail().y / static_cast<float>(c->buttons.size()) - 6;
    // 10 buttons in a height of 300 get 30 - 6 = 24 each, if the images are that high. They don't
    // grow beyond their own size or shrink below 8.
    size.y = std::clamp(room, 8.0f, size.y);
    size.x = size.y;
  }
  for (const s_TOOLBUTTON& b : c->buttons) {
    if (&b != &c->buttons.front() && !is_column) ImGui::SameLine(0, b.def.style == TB_SEPARATOR ? 8 : 2);
    if (b.def.style == TB_SEPARATOR) {
      ImGui::Dummy(is_column ? ImVec2(size.x, 1) : ImVec2(1, size.y));
      continue;
    }
    const int command = b.def.command;
    // Image 2 of 4 covers the texture from 0.5 to 0.75 of its height.
    const float part = 1 / static_cast<float>(images.count), at = static_cast<float>(b.def.image) * part;
    ImGui::PushID(command);
    ImGui::BeginDisabled(!b.enabled);
    ImGui::PushStyleColor(ImGuiCol_Button,
                          ImGui::GetStyleColorVec4(b.checked ? ImGuiCol_ButtonActive : ImGuiCol_Button));
    if (PictureButton(texture, size, {0, at}, {1, at + part}, 2)) Do([=] { UserTool(c, command); });
    ImGui::PopStyleColor();
    ImGui::EndDisabled();
    // Tools have no words on them, so even disabled ones tell what they are.
    if (ImGui::IsItemHovered(ImGuiHoveredFlags_AllowWhenDisabled))
      ImGui::SetTooltip("%s", ToShow(desk::Text(c->parent, command)).c_str());
    ImGui::PopID();
  }
  ImGui::PopStyleVar();
}

// To be called once everything is drawn: each call clears the `seen` flags, and what has not been
// drawn again by the next call is erased.
void c_ControlsView::DropUnseen() {
  const auto drop_from = [](auto& all) {
    for (auto kept = all.begin(); kept != all.end();)
      kept = std::exchange(kept->second.seen, false) ? std::next(kept) : all.erase(kept);
  };
  drop_from(pictures);
  drop_from(windows);
  // What was searched in a list stays for as long as its control exists, even while it is hidden.
  std::erase_if(lists, [](const auto& state) { return !IsWindow(const_cast<s_WND*>(state.first)); });
  if (!IsWindow(typing.edit)) typing = {};
  // TakeFocus compares with this in the next frame, so it must not be set before the controls are
  // drawn.
  focus = desktop.focus;
}
