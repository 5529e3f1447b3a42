/*
 * Draws the dialog of a running server over the whole display: console and command line on the
 * left, its texts and the suggested commands on the right. Drawing reads the dialog's controls
 * directly, but changes to them go as closures into the shared list `actions`. The typed text
 * exists twice, in `line` and in the dialog's edit control; comparing each with `known` tells
 * which side has changed. Draw needs a dialog that is not null, as Find returns it while one is
 * shown, and Line sets `edit` before OnLine uses it.
 */
#include "host/window/server_view.h"

#include <imgui.h>
#include <imgui_stdlib.h>

#include <algorithm>

#include "engine/console/console.h"
#include "engine/core/utf8.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/keys.h"
#include "host/window/versions.h"

namespace {

constexpr char DIALOG[] = "IDD_GAM_DEDICATED";
constexpr float SIDE_WIDTH = 250;
constexpr u32 MOST_LINES = 4096;

// Null when the dialog has no child of that name; the callers then leave that part out.
s_WND* Control(const s_WND* dialog, std::string_view name) {
  const auto found = std::ranges::find(dialog->children, name, [](const s_WND* c) { return c->def.Name(); });
  return found == dialog->children.end() ? nullptr : *found;
}

void Text(const s_WND* dialog, std::string_view name) {
  const s_WND* const text = Control(dialog, name);
  if (!text || text->text.empty()) return;
  ImGui::TextWrapped("%s", ToShow(text->text).c_str());
  ImGui::Separator();
}

}  // namespace

s_WND* c_ServerView::Find() {
  s_WND* const dialog = desk::Find(DIALOG);
  return dialog && dialog->shown ? dialog : nullptr;
}

void c_ServerView::Draw(s_WND* dialog, bool usable) {
  const ImVec2 all = ImGui::GetIO().DisplaySize;
  ImGui::SetNextWindowPos({});
  ImGui::SetNextWindowSize(all);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
  // The window covers everything, so it must not come to the front when clicked, or it would hide
  // the others. When not usable it is still drawn, but lets the mouse and the keys pass.
  ImGui::Begin("##server", nullptr,
               ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoSavedSettings |
                   ImGuiWindowFlags_NoBringToFrontOnFocus | (usable ? 0 : ImGuiWindowFlags_NoInputs));
  // The right side gives way on a narrow display: 1000 units leave it 250, but 600 leave it 210.
  const float side = std::min(SIDE_WIDTH, all.x * 0.35f), spacing = ImGui::GetStyle().ItemSpacing.x;
  ImGui::BeginChild("##left", ImVec2(ImGui::GetContentRegionAvail().x - side - spacing, 0));
  // Keeps one row free below the console for the command line.
  Console(ImGui::GetContentRegionAvail().y - ImGui::GetFrameHeightWithSpacing());
  Line(dialog, usable);
  ImGui::EndChild();
  ImGui::SameLine();
  ImGui::BeginChild("##right");
  for (const char* const name : {"map", "counts", "rates"}) Text(dialog, name);
  Commands(dialog);
  ImGui::EndChild();
  ImGui::End();
  ImGui::PopStyleVar();
}

// The console stays at its end, unless somebody reads further up.
void c_ServerView::Console(float height) {
  ImGui::PushStyleColor(ImGuiCol_ChildBg, ImGui::GetStyleColorVec4(ImGuiCol_PopupBg));
  ImGui::BeginChild("##console", ImVec2(0, height), true, ImGuiWindowFlags_HorizontalScrollbar);
  PushLetters(true);
  // The smaller of the two is subtracted, so the unsigned result can't wrap: 100 lines start at 0,
  // 5000 start at 904.
  const u32 end = CNS_GetHistoryEnd(), first = end - std::min(end, MOST_LINES);
  // Asked before the rows are added, while the furthest scroll place is still that of the last
  // frame. New lines would otherwise make a console at its end look as if it were scrolled up.
  const bool at_end = ImGui::GetScrollY() >= ImGui::GetScrollMaxY();
  ImGuiListClipper clipper;
  clipper.Begin(static_cast<int>(end - first), ImGui::GetTextLineHeightWithSpacing());
  while (clipper.Step())
    for (int row = clipper.DisplayStart; row < clipper.DisplayEnd; row++) {
      char text[CNS_LINE_SIZE] = "";
      CNS_GetHistoryline(first + static_cast<u32>(row), text, sizeof text);
      ImGui::TextUnformatted(ToShow(text).c_str());
    }
  // The exchange comes first in the condition, so the count is kept up to date even while somebody
  // reads further up. Scrolling happens only when the count has changed, which leaves the user
  // free to move away from the end.
  if (std::exchange(seen_lines, end) != end && at_end) ImGui::SetScrollHereY(1);
  const float page = ImGui::GetWindowHeight() * 0.8f;
  if (WasPressed(ImGuiKey_PageUp)) ImGui::SetScrollY(ImGui::GetScrollY() - page);
  if (WasPressed(ImGuiKey_PageDown)) ImGui::SetScrollY(ImGui::GetScrollY() + page);
  ImGui::PopFont();
  ImGui::EndChild();
  ImGui::PopStyleColor();
}

// The control may be gone by the time the action runs, so it is looked at then and not here.
void c_ServerView::Press(s_WND* control, u32 key) {
  actions->push_back([=] {
    if (IsWindow(control)) SendMessage(control, WM_KEYDOWN, key, 0);
  });
}

// What the dialog does depends on where the keys are.
void c_ServerView::Enter(s_WND* control) {
  actions->push_back([=] {
    if (!IsWindow(control)) return;
    SetFocus(control);
    SendMessage(control->parent, WM_COMMAND, IDOK, 0);
  });
}

// The window puts earlier commands and chosen ones into its line.
int c_ServerView::OnLine(ImGuiInputTextCallbackData* data) {
  c_ServerView& view = *static_cast<c_ServerView*>(data->UserData);
  // The toolkit calls this once for each reason, and EventFlag says which. For a typed character,
  // a result other than 0 drops it.
  if (data->EventFlag == ImGuiInputTextFlags_CallbackCharFilter)
    return !CNS_TakesLetter(TXT_Typed(static_cast<char16_t>(data->EventChar))) || view.refuses_copied;
  // The arrow goes to the dialog's own edit control. The text that this puts there reaches the
  // field through the last part of this method, in a later frame.
  if (data->EventFlag == ImGuiInputTextFlags_CallbackHistory)
    view.Press(view.edit, data->EventKey == ImGuiKey_UpArrow ? VK_UP : VK_DOWN);
  if (data->EventFlag == ImGuiInputTextFlags_CallbackCompletion) {
    s_WND* const commands = Control(view.edit->parent, "suggested commands");
    const bool is_held = !WasPressed(ImGuiKey_Tab, false);  // by a long frame
    if (is_held || !commands || commands->rows.empty()) return 0;
    view.actions->push_back([=] { UserChoose(commands, 0, true); });
    view.Enter(commands);
  }
  if (data->EventFlag != ImGuiInputTextFlags_CallbackAlways) return 0;
  // While actions wait, the control may still have its old text, and taking that over would undo
  // what was just typed. Once none wait, a difference from `known` means that the dialog itself
  // has changed the text.
  if (!view.actions->empty() || view.edit->text == view.known) return 0;
  std::string typed = TXT_NarrowUtf8(std::string_view(data->Buf, static_cast<size_t>(data->BufTextLen)));
  // With "st" known, "status" in the control and "stx" in the field, "x" is kept and the field
  // becomes "statusx"; Line then passes that on as typed. A field that no longer begins with the
  // known text is replaced as a whole.
  typed.erase(0, typed.starts_with(view.known) ? view.known.size() : typed.size());  // a quick hand has gone on
  view.known = view.edit->text;
  data->DeleteChars(0, data->BufTextLen);
  data->InsertChars(0, ToShow(view.known + typed).c_str());
  return 0;
}

void c_ServerView::Line(s_WND* dialog, bool usable) {
  edit = Control(dialog, "command line");
  if (!edit) return;
  if (usable && !ImGui::IsAnyItemActive()) {
    ImGui::SetWindowFocus();  // else it looks for the field only where the keys were last
    ImGui::SetKeyboardFocusHere();
  }
  // It comes letter by letter, but is taken whole or not at all.
  const bool pastes = ImGui::GetIO().KeyCtrl && WasPressed(ImGuiKey_V);
  const char* const copied = pastes ? ImGui::GetClipboardText() : nullptr;
  // Must be set before the field is drawn, because OnLine reads it for each pasted character
  // within that call.
  refuses_copied = copied && !TXT_HasLetters(copied);
  ImGui::SetNextItemWidth(-1);
  const bool entered =
      ImGui::InputTextWithHint("##line", "A command; ? lists them all", &line,
                               ImGuiInputTextFlags_EnterReturnsTrue | ImGuiInputTextFlags_CallbackAlways |
                                   ImGuiInputTextFlags_CallbackCharFilter | ImGuiInputTextFlags_CallbackHistory |
                                   ImGuiInputTextFlags_CallbackCompletion,
                               OnLine, this);
  // `known` changes at once, not when the action runs, so the same text isn't queued again in the
  // next frame. The text also stands in the list before Enter, which needs it in the control.
  if (const std::string typed = TXT_NarrowUtf8(line); typed != known) {
    known = typed;
    actions->push_back([c = edit, typed] { UserType(c, typed.c_str()); });
  }
  if (entered) Enter(edit);
}

void c_ServerView::Commands(s_WND* dialog) {
  s_WND* const commands = Control(dialog, "suggested commands");
  // An empty line shows no suggestions, even if the dialog still has rows.
  if (line.empty() || !commands || commands->rows.empty()) return;
  ImGui::TextDisabled("Commands (Tab takes the first)");
  for (int row = 0; row < static_cast<int>(commands->rows.size()); row++) {
    if (!ImGui::Selectable(ToShow(commands->rows[row].text).c_str())) continue;
    actions->push_back([=] { UserChoose(commands, row, true); });
    Enter(commands);
  }
}
