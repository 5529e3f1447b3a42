/*
 * Edits one line of text, or a number, by keys, characters and mouse. In the text box `caret` and
 * `anchor` enclose what is marked, and are equal when nothing is; edits go through DropMarked, so
 * typing and erasing treat marked text alike. `first_shown` is the window onto a long text, set
 * anew on each Paint. The number box keeps `value` in range and holds half-typed digits apart in
 * `typed`; its input passes through Change, which clamps and reports.
 */
#include "game/gui/edit.h"

#include "base/codepage.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/desktop/clipboard.h"
#include "game/gui/root.h"
#include "game/gui/text.h"
#include "game/gui/texts.h"

// ---- text ----

void c_GUI_EditBox::SetMaxLength(u32 characters) {
  max_length = characters;
  // Sets the text again to cut it to the new length; this also puts the caret at the end and ends
  // a suggestion.
  SetText(text.c_str());
}

void c_GUI_EditBox::SetText(const char16_t* new_text) {
  // Builds a copy first, as `new_text` may point into `text` itself: SetMaxLength passes it so.
  text = std::u16string(new_text ? new_text : u"").substr(0, max_length);
  caret = anchor = text.size();
  suggested = gives_way = refused = false;
  DropBackBuffer();
}

void c_GUI_EditBox::SetTextA(const char* new_text) { SetText(GUI_Wide(new_text ? new_text : "").c_str()); }

void c_GUI_EditBox::Suggest(const char* new_text) {
  SetTextA(new_text);
  Mark();
  // Has to come last, since SetTextA clears both flags. `suggested` shields the marking from the
  // mouse; `gives_way` lets Refuse empty the text.
  suggested = gives_way = true;
}

void c_GUI_EditBox::Mark() {
  anchor = 0;
  caret = text.size();
  DropBackBuffer();
}

std::string c_GUI_EditBox::GetTextA() const { return GUI_Narrow(text); }
u32 c_GUI_EditBox::GetTextA(char* out, u32 size) const { return static_cast<u32>(FMT_8(out, size, "%s", GetTextA())); }
u32 c_GUI_EditBox::GetTextW(char16_t* out, u32 size) const { return static_cast<u32>(FMT_16(out, size, u"%s", text)); }

size_t c_GUI_EditBox::CountCells() const {
  return static_cast<size_t>(std::max((rect.w - 2 * style.Margin()) / style.Get(GUI_ST_FONTW), 1));
}

// A long text moves so that the caret stays in sight.
void c_GUI_EditBox::FollowCaret() {
  const auto showing_up_to = [&](size_t end) { return end - std::min(end, CountCells()); };
  // With 10 cells, 30 letters and the caret at 15, the first shown letter may be 5 to 15, and
  // moves only when outside that. With the caret at 30 both limits are 20, so no cells stay empty
  // behind the text.
  const size_t last = std::min(caret, showing_up_to(text.size()));
  first_shown = HasFocus() ? std::clamp(first_shown, showing_up_to(caret), last) : 0;
}

void c_GUI_EditBox::Paint(const c_GUI_Painter& painter) {
  const s_GUI_Rect inside = GetArea().Inset(style.Margin(), 0);
  const std::u16string shown = password_char ? std::u16string(text.size(), password_char) : text;
  // Comes before any use of `first_shown`, which an edit may have left out of date.
  FollowCaret();
  PaintField(painter);
  if (refused) {  // told behind the end of what is there, so that one sees what is taken
    // The end of the text takes at most half the cells, then one cell stays free: of 30 letters in
    // 20 cells the last 10 are shown, and the message starts 11 cells in.
    const size_t length = std::min(shown.size(), CountCells() / 2), cells = length + (length > 0);
    painter.Text(inside, shown.substr(shown.size() - length), style, TextColour());
    const i32 taken = static_cast<i32>(cells) * style.Get(GUI_ST_FONTW);
    return painter.Text({inside.x + taken, inside.y, inside.w - taken, inside.h}, WTXT_Get(TXT_NO_SUCH_LETTERS), style,
                        style.Colour(GUI_ST_SELECT));
  }
  if (IsMarked()) {
    const auto column = [&](size_t place) {
      // Cuts the marked part to the window: with 10 cells from letter 5 on, marked letters 2 to 8
      // cover columns 0 to 3.
      return static_cast<i32>(std::clamp(place, first_shown, first_shown + CountCells()) - first_shown);
    };
    const i32 cell = style.Get(GUI_ST_FONTW), begin = column(MarkedBegin()), end = column(MarkedEnd());
    painter.Fill({inside.x + begin * cell, rect.h / 6, (end - begin) * cell, rect.h * 2 / 3},
                 style.Colour(GUI_ST_FRAME));
  }
  painter.Text(inside, HasFocus() ? shown.substr(first_shown, CountCells()) : shown, style, TextColour());
  if (!HasFocus() || !root->IsCaretShown()) return;
  const i32 x = inside.x + static_cast<i32>(caret - first_shown) * style.Get(GUI_ST_FONTW) - style.Stroke();
  painter.Fill({x, rect.h / 5, style.Stroke(), rect.h * 3 / 5}, style.Colour(GUI_ST_SELECT));
}

// A password is never seen, nor can it be copied.
void c_GUI_EditBox::Copy() const {
  if (IsMarked() && !password_char) CLP_Copy(GUI_Narrow(text.substr(MarkedBegin(), MarkedEnd() - MarkedBegin())));
}

// What is typed next takes the place of what is marked.
void c_GUI_EditBox::DropMarked() {
  const size_t begin = MarkedBegin();
  // With nothing marked the length is 0 and no letter goes, so callers need not ask first.
  text.erase(begin, MarkedEnd() - begin);
  caret = anchor = begin;
  gives_way = false;
}

void c_GUI_EditBox::Erase(size_t place) {
  // Backspace at the start passes 0 - 1, which wraps to the largest size_t and fails this test, so
  // nothing is erased or reported.
  const bool erases = IsMarked() || place < text.size();
  if (erases && !IsMarked()) {
    // Marks the one letter, so that DropMarked can take it: Backspace with the caret at 3 marks
    // letter 2 and leaves the caret there.
    caret = place;
    anchor = place + 1;
  }
  DropMarked();
  if (text.empty()) refused = false;
  if (erases) Report(GUI_APP_EDIT);
}

// Nobody wants what was only suggested in place of what he has typed.
void c_GUI_EditBox::Refuse() {
  if (gives_way) {
    SetText(u"");
    Report(GUI_APP_EDIT);
  }
  // Set after SetText, which clears it.
  refused = true;
}

void c_GUI_EditBox::MoveCaret(size_t place, bool marks) {
  // Moving the caret accepts a suggestion: a refused letter no longer empties the text.
  gives_way = false;
  // Callers may pass one beyond the end, as the right arrow does there.
  caret = std::min(place, text.size());
  if (!marks) anchor = caret;
}

bool c_GUI_EditBox::OnKey(const s_GUI_Key& key) {
  suggested = false;
  DropBackBuffer();
  // An arrow without Shift goes to the edge of what is marked, not one letter on from the caret.
  const bool marks = key.mods & GUI_MOD_SHIFT, leaves_marked = IsMarked() && !marks;
  if (key.mods & GUI_MOD_CONTROL) switch (key.key) {
      case 'A':
        Mark();
        return true;
      case 'C':
        Copy();
        return true;
      case 'X':
        // Without this test Erase would take the letter behind the caret when nothing is marked,
        // and a password would be cut without being copied.
        if (password_char || !IsMarked()) return true;
        Copy();
        Erase(caret);
        return true;
      case 'V':  // whole or not at all
        // Inserts nothing itself: false passes the key on. One letter that is not kept refuses the
        // whole line.
        if (!tells_letters_apart || std::ranges::all_of(CLP_GetLine(), TXT_IsKept)) return false;
        Refuse();
        return true;
    }
  switch (key.key) {
    case GUI_KEY_LEFT:
      MoveCaret(leaves_marked ? MarkedBegin() : caret - (caret > 0), marks);
      return true;
    case GUI_KEY_RIGHT:
      MoveCaret(leaves_marked ? MarkedEnd() : caret + 1, marks);
      return true;
    case GUI_KEY_HOME:
      MoveCaret(0, marks);
      return true;
    case GUI_KEY_END:
      MoveCaret(text.size(), marks);
      return true;
    case GUI_KEY_BACKSPACE:
      Erase(caret - 1);
      return true;
    case GUI_KEY_DELETE:
      Erase(caret);
      return true;
    default:
      return false;
  }
}

bool c_GUI_EditBox::OnChar(char16_t character) {
  // TXT_Narrow answers '?' for a letter it lacks, so a typed question mark has to be told apart
  // first.
  const bool is_kept = character == u'?' || TXT_Narrow(character) != '?';
  DropBackBuffer();
  if (!is_kept && tells_letters_apart) {
    Refuse();
    return true;
  }
  suggested = false;
  // Comes before the length test, so that a full box still takes a letter in place of marked ones.
  DropMarked();
  if (text.size() >= max_length) return true;
  text.insert(caret++, 1, is_kept ? character : u'?');
  anchor = caret;
  Report(GUI_APP_EDIT);
  return true;
}

void c_GUI_EditBox::OnMouse(const s_GUI_Mouse& mouse) {
  if (mouse.action == s_GUI_Mouse::UP) suggested = false;
  // The press and drag that first reach a suggestion leave it marked; after the release the next
  // press moves the caret.
  if (mouse.action == s_GUI_Mouse::UP || suggested) return;
  // Half a cell is added so that the nearer gap wins: with cells of 10 and a margin of 5, x 22 is
  // in the right half of letter 1 and gives column 2.
  const i32 cell = style.Get(GUI_ST_FONTW), column = std::max(mouse.x - style.Margin() + cell / 2, 0) / cell;
  MoveCaret(first_shown + static_cast<size_t>(column), mouse.action == s_GUI_Mouse::DRAG || mouse.mods & GUI_MOD_SHIFT);
  DropBackBuffer();
}

// ---- numbers ----

int c_GUI_NumberEdit::SetParams(const i32 params[7]) {
  if (params[2] > params[3]) return BAD_RANGE;
  // The range is set before the value, because SetValue clamps to it. A bad range has returned by
  // now with nothing changed.
  minimum = params[2];
  maximum = params[3];
  small_step = params[5];
  large_step = params[6];
  SetValue(params[4]);
  return 0;
}

void c_GUI_NumberEdit::SetValue(i32 new_value) {
  value = std::clamp(new_value, minimum, maximum);
  typed.clear();
  DropBackBuffer();
}

void c_GUI_NumberEdit::Change(i64 to, std::string digits) {
  const i32 before = value;
  SetValue(static_cast<i32>(std::clamp<i64>(to, minimum, maximum)));
  // SetValue has emptied `typed`, so the digits go back in here. Below the minimum they stay, as
  // more may follow: in 10 to 99, "5" gives 10 but still shows "5", and "50" then gives 50. "500"
  // gives 99 and drops them.
  if (to <= maximum) typed = std::move(digits);
  if (value == before) return;
  // Steps click; digits that are still being typed do not.
  if (typed.empty()) Click();
  Report(GUI_APP_NUMBER, value);
}

void c_GUI_NumberEdit::Type(std::string digits) {
  i32 number = 0;
  FMT_ReadInt(digits.c_str(), &number);
  Change(number, std::move(digits));
}

void c_GUI_NumberEdit::Paint(const c_GUI_Painter& painter) {
  const s_GUI_Rect inside = GetArea().Inset(style.Margin(), 0);
  const auto arrow = [&](bool leads_on) { return style.Colour(leads_on && IsEnabled() ? GUI_ST_NOTE : GUI_ST_FRAME); };
  PaintField(painter);
  painter.Text(inside, u"<", style, arrow(value > minimum));
  painter.Text(inside, u">", style, arrow(value < maximum), GUI_RIGHT);
  painter.Text(inside, typed.empty() ? GUI_Format(u"%d", value) : GUI_Wide(typed), style, TextColour(), GUI_CENTRE);
}

bool c_GUI_NumberEdit::OnKey(const s_GUI_Key& key) {
  if (key.key == GUI_KEY_BACKSPACE) {
    // With nothing typed it starts from the value's own digits: 120 becomes "12".
    const std::string shown = typed.empty() ? FMT_Text("%d", value) : typed;
    Type(shown.substr(0, shown.size() - 1));
    return true;
  }
  // In 64 bits, so that a step beyond the ends of i32 is clamped in Change and does not overflow.
  const i64 now = value;
  const struct {
    u32 key;
    i64 to;
  } moves[] = {
      {GUI_KEY_LEFT, now - small_step},    {GUI_KEY_RIGHT, now + small_step}, {GUI_KEY_PAGE_DOWN, now - large_step},
      {GUI_KEY_PAGE_UP, now + large_step}, {GUI_KEY_HOME, minimum},           {GUI_KEY_END, maximum}};
  for (const auto& move : moves)
    if (move.key == key.key) {
      Change(move.to);
      return true;
    }
  return false;
}

bool c_GUI_NumberEdit::OnChar(char16_t character) {
  // As long as "-2147483648". Further digits are swallowed, since the result is still true.
  constexpr size_t LONGEST = 11;
  const bool fits = (character >= u'0' && character <= u'9') || (character == u'-' && typed.empty() && minimum < 0);
  if (fits && typed.size() < LONGEST) Type(typed + static_cast<char>(character));
  return fits;
}

void c_GUI_NumberEdit::OnMouse(const s_GUI_Mouse& mouse) {
  if (mouse.action != s_GUI_Mouse::DOWN) return;
  // Each arrow's zone is as wide as the box is high: at 200 by 30, x below 30 steps down and x
  // from 170 on steps up.
  if (mouse.x < rect.h) Change(i64{value} - small_step);
  if (mouse.x >= rect.w - rect.h) Change(i64{value} + small_step);
}
