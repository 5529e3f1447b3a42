/*
 * Paints the simple controls and turns keys and mouse actions into new states and reports. Setters
 * store a value and drop the back buffer; Paint works from the stored fields and the style. Keys
 * and mouse meet in one method per control, Activate for buttons and check boxes and Slide for
 * sliders, so both report alike.
 */
#include "game/gui/controls.h"

#include <bit>
#include <cmath>

#include "base/numbers.h"
#include "engine/sound/players.h"
#include "game/gui/text.h"

void c_GUI_StaticText::Paint(const c_GUI_Painter& painter) {
  const i32 cells = rect.w / style.Get(GUI_ST_FONTW), step = style.TextLine();
  const size_t room = static_cast<size_t>(std::max(rect.h / step, 1));
  if (room == 1) return painter.Text(GetArea(), text, style, TextColour(), align);
  std::vector<std::u16string> lines = GUI_Wrap(text, cells);
  if (lines.size() > room) lines[room - 1] += u" " + lines[room] + u"...";
  for (size_t i = 0; i < std::min(lines.size(), room); i++)
    painter.Text({0, static_cast<i32>(i) * step, rect.w, step}, lines[i], style, TextColour(), align);
}

// ---- surfaces ----

void c_GUI_Background::SetBitmap(c_GUIB_Bitmap* bitmap) {
  // Comes before the reset: when the same picture is set again, reset gives up the old reference,
  // which could be the last.
  if (bitmap) bitmap->AddRef();
  picture.reset(bitmap);
  DropBackBuffer();
}

void c_GUI_Background::LoadBitmap(const char* file) {
  // Holds the reference a bitmap is born with and drops it on return; SetBitmap has taken its own
  // by then. An unreadable file clears the picture.
  const t_GUIB_BitmapRef loaded(new c_GUIB_Bitmap(file));
  SetBitmap(loaded->GetWidth() ? loaded.get() : nullptr);
}

void c_GUI_Background::Paint(const c_GUI_Painter& painter) {
  painter.Fill(GetArea(), style.Colour(GUI_ST_BACK));
  if (picture) painter.Stretch(GetArea(), *picture);
  painter.Frame(GetArea(), style.Colour(GUI_ST_FRAME), style.Stroke());
}

// ---- buttons ----

// The game's own players stand still while a menu pauses it.
void c_GUI_Control::Click() const {
  const u32 sound = static_cast<u32>(style.Get(GUI_ST_SOUND));
  if (!sound) return;
  constexpr s_SNDS_PlayerInit ALWAYS{4, 0, [](u32, void*, uintptr_t, s_SNDS_CBOut*) { return true; }, 0};
  // Made on the first click that has a sound, then shared by all controls.
  static c_SNDS_Player* const player = SNDS_Player_Create(&ALWAYS);
  SNDS_Player_RenderFrame(player);  // forgets the last click
  SNDS_PlaySound(player, sound, nullptr, 0, nullptr, 0, nullptr, 0);
  SNDS_Player_RenderFrame(player);  // begins at once: the button may close the menu
}

void c_GUI_Button::Paint(const c_GUI_Painter& painter) {
  const u32 select = style.Colour(GUI_ST_SELECT);
  PaintField(painter, GUI_ST_BUTTON);
  u32 colour = marked && IsEnabled() ? select : TextColour();
  if (marked) painter.Fill({0, 0, 3 * style.Stroke(), rect.h}, select);
  if (HasFocus() && IsEnabled()) {
    painter.Fill(GetArea(), select);
    colour = GUI_WithAlpha(style.Colour(GUI_ST_FIELD), 255);
  }
  painter.Text(GetArea().Inset(style.Margin() * (align == GUI_LEFT ? 2 : 1), 0), text, style, colour, align);
}

bool c_GUI_Button::OnKey(const s_GUI_Key& key) {
  if (key.key != GUI_KEY_ENTER && key.key != GUI_KEY_SPACE) return false;
  Activate();
  return true;
}

void c_GUI_Button::OnMouse(const s_GUI_Mouse& mouse) {
  // Counts on release, and only inside: moving off the button first cancels the press.
  if (mouse.action == s_GUI_Mouse::UP && GetArea().Contains(mouse.x, mouse.y)) Activate();
}

void c_GUI_Button::Activate() {
  Click();
  Report(GUI_APP_BUTTON);
}

void c_GUI_CheckBox::Paint(const c_GUI_Painter& painter) {
  const i32 side = style.Line() * 7 / 10, stroke = style.Stroke();
  const s_GUI_Rect box{0, (rect.h - side) / 2, side, side}, mark = box.Inset(3 * stroke, 3 * stroke);
  const u32 select = style.Colour(IsEnabled() ? GUI_ST_SELECT : GUI_ST_DISABLED);
  const bool lit = GetFlags() & (GUI_FLAG_FOCUSED | GUI_FLAG_HOVERED);
  painter.Fill(box, style.Colour(GUI_ST_FIELD));
  painter.Frame(box, lit ? select : style.Colour(GUI_ST_DISABLED), HasFocus() ? 2 * stroke : stroke);
  // UNDECIDED shows a flat bar, as wide as the mark and two strokes high.
  if (state != OFF) painter.Fill(state == ON ? mark : mark.Centred(mark.w, 2 * stroke), select);
  const i32 left = side + style.Margin();
  painter.Text({left, 0, rect.w - left, rect.h}, text, style, HasFocus() ? select : TextColour());
}

void c_GUI_CheckBox::Activate() {
  Click();
  // UNDECIDED turns ON as well. The state is set before the report, so that a listener reads the
  // new one.
  SetState(state == ON ? OFF : ON);
  Report(GUI_APP_CHECKBOX, state);
}

// ---- sliders ----

void c_GUI_Slider::SetRange(float lowest, float highest, bool whole_numbers) {
  minimum = lowest;
  // A `highest` below `lowest` shrinks the range to `lowest`. SetValue then brings the old value
  // inside the new range.
  maximum = std::max(lowest, highest);
  whole = whole_numbers;
  SetValue(value);
}

void c_GUI_Slider::SetValue(float new_value) {
  // Rounds before clamping, so the bounds win: in whole numbers from 0 to 5, 7.6 becomes 8, then
  // 5. NaN and infinities give the minimum.
  value = IsFinite(new_value) ? std::clamp(whole ? std::round(new_value) : new_value, minimum, maximum) : minimum;
  if (value == 0) value = 0;  // one reads no "-0"
  DropBackBuffer();
}

void c_GUI_Slider::Slide(float to) {
  const float before = value;
  SetValue(to);
  // The float travels as its bits, so a listener has to cast it back. A drag that leaves the value
  // as it was reports nothing.
  if (value != before) Report(GUI_APP_SLIDER, std::bit_cast<u32>(value));
}

// The number stands at its right.
s_GUI_Rect c_GUI_Slider::GetTrack() const {
  const i32 margin = style.Margin(), thickness = 2 * style.Stroke();
  // Two margins stay free on each side, and five letters at the right: width 300, margin 10 and
  // letters of 8 leave 300 - 40 - 40 = 220.
  return {2 * margin, (rect.h - thickness) / 2, rect.w - 4 * margin - 5 * style.Get(GUI_ST_FONTW), thickness};
}

void c_GUI_Slider::Paint(const c_GUI_Painter& painter) {
  const s_GUI_Rect track = GetTrack();
  const i32 done = static_cast<i32>(Ratio(value - minimum, maximum - minimum, 0) * static_cast<float>(track.w));
  const u32 colour = style.Colour(IsEnabled() ? GUI_ST_SELECT : GUI_ST_DISABLED);
  PaintField(painter);
  painter.Fill(track, style.Colour(GUI_ST_FRAME));
  painter.Fill({track.x, track.y, done, track.h}, colour);
  // A strip of no width where the done part ends, widened around that point into the knob.
  painter.Fill(s_GUI_Rect{track.x + done, 0, 0, rect.h}.Centred(style.Margin(), rect.h * 3 / 5), colour);
  painter.Text(GetArea().Inset(style.Margin(), 0), GUI_Format(whole ? u"%.0f" : u"%.2f", value), style, TextColour(),
               GUI_RIGHT);
}

bool c_GUI_Slider::OnKey(const s_GUI_Key& key) {
  const float range = maximum - minimum;
  // In whole numbers a range of 100 steps by 2, the floor of 2.5, and a range of 10 by 1, since
  // its floor of 0 would not move. Otherwise a range of 1 steps by 0.05.
  const float step = whole ? std::max(std::floor(range / 40), 1.0f) : range / 20;
  const struct {
    u32 key;
    float way;
  } moves[] = {{GUI_KEY_LEFT, -step},       {GUI_KEY_RIGHT, step},  {GUI_KEY_PAGE_DOWN, -5 * step},
               {GUI_KEY_PAGE_UP, 5 * step}, {GUI_KEY_HOME, -range}, {GUI_KEY_END, range}};
  for (const auto& move : moves)
    if (move.key == key.key) {
      Click();
      // HOME and END go a full range from where the value is; SetValue stops them at the bound.
      Slide(value + move.way);
      return true;
    }
  return false;
}

void c_GUI_Slider::OnMouse(const s_GUI_Mouse& mouse) {
  const s_GUI_Rect track = GetTrack();
  if (mouse.action == s_GUI_Mouse::DOWN) Click();
  // From place to value: 55 along a track of 220 is a quarter, so 25 in a range of 0 to 100.
  // SetValue holds places beside the track at the bounds.
  Slide(minimum + (maximum - minimum) * Ratio(static_cast<float>(mouse.x - track.x), static_cast<float>(track.w), 0));
}
