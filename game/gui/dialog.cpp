/*
 * Builds headings, dialogs and message boxes out of the simple controls and lays them out from the
 * style's measures. A dialog makes its surface and caption, then goes modal; a message box adds
 * its text and a row of buttons. Buttons and Esc end in Answer, which tells the listeners and
 * releases the box.
 */
#include "game/gui/dialog.h"

#include <bit>

#include "engine/core/texts.h"
#include "game/gui/text.h"
#include "game/gui/texts.h"

GMenuGui::c_Header::c_Header(const s_GUI_CreateInfo& info) : c_GUI_BasicObject(info) { style.ScaleFont(160); }

void GMenuGui::c_Header::Paint(const c_GUI_Painter& painter) {
  const i32 stroke = style.Stroke();
  painter.Text(GetArea(), text, style, style.Colour(GUI_ST_SELECT));
  painter.Fill({0, rect.h - stroke, rect.w, stroke}, GUI_WithAlpha(style.Colour(GUI_ST_SELECT), 0x90));
}

void GMenuGui::c_Caption::Paint(const c_GUI_Painter& painter) {
  painter.Fill(GetArea(), style.Colour(GUI_ST_BUTTON));
  painter.Frame(GetArea(), style.Colour(GUI_ST_FRAME), style.Stroke());
  painter.Text(GetArea().Inset(style.Line() / 2, 0), text, style, style.Colour(GUI_ST_SELECT));
}

c_GUI_Dialog::c_GUI_Dialog(const s_GUI_CreateInfo& info) : c_GUI_AppObject(info) {
  auto* const frame = new c_GUI_Background({.parent = this, .rect = GetArea()});
  // Opaque whatever alpha the style has, so that nothing behind shows through the box.
  frame->SetColor(GUI_WithAlpha(style.Colour(GUI_ST_BACK), 255));
  caption =
      new GMenuGui::c_Caption({.parent = this, .rect = {0, 0, rect.w, style.Get(GUI_ST_BUTTONH)}, .text = info.text});
  BeginModal(GUI_FLAG_DIMS);
}

s_GUI_Rect c_GUI_Dialog::GetInside() const {
  const i32 gap = style.Line() / 2, bar = style.Get(GUI_ST_BUTTONH);
  // Two bars go off the height, caption and buttons, and three gaps: under the caption, above the
  // buttons and below them. Height 300, bar 30 and gap 10 leave 210, from 40 to 250; the buttons
  // begin at 260.
  return {gap, bar + gap, rect.w - 2 * gap, rect.h - 2 * bar - 3 * gap};
}

// The buttons stand in a row in the bottom right corner.
c_GUI_Button* c_GUI_Dialog::AddButton(i32 place, i32 places, u32 text_number, const char* button_name) {
  const i32 gap = style.Line() / 2, w = style.Get(GUI_ST_BUTTONW), h = style.Get(GUI_ST_BUTTONH);
  // `place` counts from 0 at the left. In a width of 400 with buttons of 100 and gaps of 10, two
  // places start at 180 and 290, and the last ends one gap before the edge.
  return new c_GUI_Button({.parent = this,
                           .rect = {rect.w - (places - place) * (w + gap), rect.h - gap - h, w, h},
                           .text = WTXT_Get(text_number),
                           .name = button_name});
}

c_GUI_MessageBox::c_GUI_MessageBox(const s_GUI_CreateInfo& info, const char16_t* message, u32 buttons, GUI_MSGBOX_FN f)
    : c_GUI_Dialog(info), fn(f) {
  constexpr struct {
    u32 bit, text;
    const char* name;
  } BUTTONS[] = {{GUI_MB_OK, TXT_OK, "box_ok"}, {GUI_MB_YES, TXT_YES, "box_yes"}, {GUI_MB_NO, TXT_NO, "box_no"}};
  // Unknown bits would be counted as places below and leave holes in the row.
  buttons &= GUI_MB_OK | GUI_MB_YES | GUI_MB_NO;
  if (!buttons) buttons = GUI_MB_OK;
  new c_GUI_StaticText({.parent = this, .rect = GetInside(), .text = message, .name = "box_text"});
  i32 place = 0;
  for (const auto& row : BUTTONS) {
    if (!(buttons & row.bit)) continue;
    c_GUI_Button* const button = AddButton(place++, std::popcount(buttons), row.text, row.name);
    button->On(GUI_APP_BUTTON, [this, bit = row.bit] { Answer(bit); });
    // Each button takes the focus from the one before, so the last one made keeps it.
    button->SetFocus();
  }
  GUI_OnKey(this, GUI_KEY_ESCAPE, [this, buttons] { Answer(std::has_single_bit(buttons) ? buttons : 0); });
}

void c_GUI_MessageBox::Answer(u32 button) {
  // Stored before the calls, so that GetAnswer is right inside them. Release comes last, as the
  // box may be gone after it.
  answer = button;
  if (fn) fn(this, GUI_APP_MSGBOX, button, 0);
  NotifyApp(GUI_APP_MSGBOX, button, 0);
  Release();
}

c_GUI_MessageBox* GUI_MessageBoxW(c_GUI_BasicObject* parent, const char16_t* title, const char16_t* text, u32 buttons,
                                  GUI_MSGBOX_FN fn) {
  constexpr i32 WIDTH_IN_LINES = 19, FEWEST_LINES = 2, MOST_LINES = 16;
  if (!parent) return nullptr;
  const c_GUI_Style& style = parent->GetStyle();
  const i32 width = WIDTH_IN_LINES * style.Line();
  // Wraps at the width that GetInside leaves, two gaps of half a line less than the box, so the
  // count fits what the text control will show.
  const size_t lines = GUI_Wrap(text ? text : u"", (width - style.Line()) / style.Get(GUI_ST_FONTW)).size();
  // Two bars and two lines are added, where GetInside takes two bars and three half lines: about
  // half a line is left over.
  const i32 height = std::clamp(static_cast<i32>(lines), FEWEST_LINES, MOST_LINES) * style.TextLine() +
                     2 * (style.Get(GUI_ST_BUTTONH) + style.Line());
  return new c_GUI_MessageBox(
      {.parent = parent, .rect = parent->GetArea().Centred(width, height), .text = title, .name = "box"}, text, buttons,
      fn);
}
