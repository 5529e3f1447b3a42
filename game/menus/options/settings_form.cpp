/*
 * Lays out labelled rows in a scrolling panel and fills them with controls made from a table of
 * settings. The plain form hands out the place for one control at a time, and its caller creates
 * the control there. The settings form walks its table, picks a control by the kind of each
 * parameter, and gives it a handler that writes the new value into the table, marks it changed and
 * calls on_change. Handlers keep the indices of setting and parameter and look the parameter up at
 * each event, so the table has to live as long as the form shows it.
 */
#include "game/menus/options/settings_form.h"

#include "game/core/settings/settings.h"

// ---- rows ----

c_GMENU_Form::c_GMENU_Form(const s_GUI_CreateInfo& info) : c_GUI_Background(info) { Clear(); }

// Replaces the whole scroll panel, so pointers to controls of the old rows must not be used
// afterwards. In the constructor there is no old panel yet.
void c_GMENU_Form::Clear() {
  if (rows) rows->Release();
  rows = new c_GUI_ScrollPanel({.parent = this, .rect = GetArea().Inset(style.Stroke(), style.Margin())});
  next_y = 0;
}

// With a line height of 20, the margin is 10 and the gap 3, so lines start at 0, 23 and 46. The
// content height ends at the last line, without the gap.
s_GUI_Rect c_GMENU_Form::NextLine() {
  const i32 margin = style.Line() / 2;
  const s_GUI_Rect line{margin, next_y, rows->GetArea().w - 2 * margin - style.Stroke(), style.Line()};
  rows->SetContentHeight(line.Bottom());
  next_y = line.Bottom() + style.Line() * 3 / 20;
  return line;
}

// The label gets 11/20 of the line: of 379 units it takes 208 and leaves 171 for the control. The
// name is passed on as a pointer, so its string must last until the caller has created the
// control.
s_GUI_CreateInfo c_GMENU_Form::AddRow(const char* control_name, s_GMENU_Text label, s_GMENU_Text help) {
  const s_GUI_Rect line = NextLine();
  const i32 split = line.w * 11 / 20;
  last_label = new c_GUI_StaticText({.parent = rows, .rect = {line.x, line.y, split, line.h}, .text = label.text});
  return {.parent = rows,
          .rect = {line.x + split, line.y, line.w - split, line.h},
          .hint = help.text,
          .name = control_name};
}

void c_GMENU_Form::AddHeading(s_GMENU_Text label) {
  auto* const heading = new c_GUI_StaticText({.parent = rows, .rect = NextLine(), .text = label.text});
  heading->SetTextColor(style.Colour(GUI_ST_SELECT));
}

// ---- settings ----

s_OPT_Param& c_GMENU_SettingsForm::Param(s_Place at) { return table->GetAt(at.setting)->params[at.param]; }

// Null leaves the form empty. The two lists point to controls of the old rows and are emptied
// together with them.
void c_GMENU_SettingsForm::SetTable(s_OPT_Table* shown) {
  Clear();
  parts.clear();
  passwords.clear();
  table = shown;
  for (u32 i = 0; table && i < table->GetCount(); i++) {
    const s_OPT_Setting& setting = *table->GetAt(i);
    // A setting with several parameters gets a row for each, but only the first shows its name.
    // Static settings get no row.
    for (u32 p = 0; p < setting.params.size() && !(setting.flags & OPT_STATIC); p++) {
      s_GUI_CreateInfo info = AddRow(setting.name.c_str(), p ? u"" : setting.GetMenuName(), setting.GetMenuHint());
      // The holder takes the control's place in the row and becomes its parent, so EnableSetting
      // can switch a whole row without knowing which controls are in it.
      auto* const holder = new c_GUI_BasicObject({.parent = info.parent, .rect = info.rect});
      parts.insert(parts.end(), {{i, last_label}, {i, holder}});
      info.parent = holder;
      info.rect = holder->GetArea();
      AddControls({i, p}, info);
    }
  }
  // This also covers a table in which every setting is static.
  if (table && parts.empty()) {
    AddRow(nullptr, TXT_NO_SETTINGS);
    last_label->Enable(false);
  }
}

// Goes by the setting, so all rows of one with several parameters switch together. An index
// without rows, such as that of a static setting, does nothing.
void c_GMENU_SettingsForm::EnableSetting(u32 index, bool on) {
  for (const auto& [setting, part] : parts)
    if (setting == index) part->Enable(on);
}

c_GUI_EditBox* c_GMENU_SettingsForm::FindLackingPassword() const {
  const auto found = std::ranges::find_if(passwords, &c_GUI_EditBox::LacksPassword);
  return found == passwords.end() ? nullptr : *found;
}

// Both marks are set before on_change runs, so the callback already sees the table as changed.
void c_GMENU_SettingsForm::Changed(s_Place at) {
  table->changed = table->GetAt(at.setting)->changed = true;
  if (on_change) on_change(at.setting);
}

void c_GMENU_SettingsForm::SetNumber(s_Place at, i32 value) {
  Param(at).SetValue({.i = value});
  Changed(at);
}

// The row with its label exists by now, so a parameter of kind OPT_NONE still shows its name, with
// no control beside it.
void c_GMENU_SettingsForm::AddControls(s_Place at, const s_GUI_CreateInfo& info) {
  switch (Param(at).kind) {
    case OPT_INT:
      AddNumber(at, info);
      return;
    case OPT_TEXT:
      return AddText(at, info);
    case OPT_COMBO:
      return AddChoice(at, info);
    case OPT_CHECKBOX:
      return AddCheckBox(at, info);
    case OPT_CHECK_INT:
      return AddOptionalNumber(at, info);
    case OPT_FLOAT:
    case OPT_SLIDER_INT:
    case OPT_SLIDER_FLOAT:
      return AddSlider(at, info);
    case OPT_NONE:
      return;
  }
}

void c_GMENU_SettingsForm::AddText(s_Place at, const s_GUI_CreateInfo& info) {
  auto* const edit = new c_GUI_EditBox(info);
  edit->SetTextA(Param(at).text.c_str());
  if (table->GetAt(at.setting)->flags & OPT_SECRET) {
    edit->SetPasswordChar(u'*');
    passwords.push_back(edit);
  }
  edit->On(GUI_APP_EDIT, [=, this] {
    // The text that GetTextA returns lasts only until the end of this statement.
    Param(at).SetValue({.s = edit->GetTextA().c_str()});
    Changed(at);
  });
}

void c_GMENU_SettingsForm::AddChoice(s_Place at, const s_GUI_CreateInfo& info) {
  auto* const combo = new c_GUI_ComboBox(info);
  for (const std::u16string& choice : Param(at).choices) combo->AddItemW(choice.c_str());
  // The value of a choice is its position in the list, and the handler stores it as such.
  combo->Select(Param(at).value.u);
  combo->On(GUI_APP_COMBOSEL, [=, this] { SetNumber(at, static_cast<i32>(combo->GetSelected())); });
}

void c_GMENU_SettingsForm::AddCheckBox(s_Place at, const s_GUI_CreateInfo& info) {
  auto* const box = new c_GUI_CheckBox(info);
  box->SetState(Param(at).value.i != 0);
  box->On(GUI_APP_CHECKBOX, [=, this] { SetNumber(at, static_cast<i32>(box->GetState())); });
}

void c_GMENU_SettingsForm::AddSlider(s_Place at, const s_GUI_CreateInfo& info) {
  const s_OPT_Param& param = Param(at);
  const bool whole = !param.IsFloat();
  // The value is a union, so it must be read through the member that fits the kind of the
  // parameter.
  const auto number = [whole](t_OPT_Value v) { return whole ? static_cast<float>(v.i) : v.f; };
  auto* const slider = new c_GUI_Slider(info);
  slider->SetRange(number(param.minimum), number(param.maximum), whole);
  slider->SetValue(number(param.value));
  slider->On(GUI_APP_SLIDER, [=, this] {
    // A float cannot hold INT32_MAX and rounds it up to 2147483648, which would overflow the cast.
    // Comparing as double brings it down to 2147483647.
    if (whole) return SetNumber(at, static_cast<i32>(std::min<double>(slider->GetValue(), INT32_MAX)));
    Param(at).SetValue({.f = slider->GetValue()});
    Changed(at);
  });
}

c_GUI_NumberEdit* c_GMENU_SettingsForm::AddNumber(s_Place at, const s_GUI_CreateInfo& info) {
  const s_OPT_Param& param = Param(at);
  const i32 params[] = {1, 2, param.minimum.i, param.maximum.i, param.value.i, 1, 10};
  auto* const number = new c_GUI_NumberEdit(info);
  number->SetParams(params);
  number->On(GUI_APP_NUMBER, [=, this] { SetNumber(at, number->GetValue()); });
  return number;
}

// The number keeps its value while the box is off.
void c_GMENU_SettingsForm::AddOptionalNumber(s_Place at, s_GUI_CreateInfo info) {
  // The suffix leaves the setting's own name to the number, so a search by that name does not find
  // the box.
  const std::string box_name = std::string(info.name) + ".on";
  const i32 side = style.Line();
  auto* const box = new c_GUI_CheckBox(
      {.parent = info.parent, .rect = {0, 0, side, side}, .hint = info.hint, .name = box_name.c_str()});
  info.rect = {side, 0, info.rect.w - side, info.rect.h};
  c_GUI_NumberEdit* const number = AddNumber(at, info);
  // One particular value stands for "off", so the box needs no field of its own in the table.
  box->SetState(Param(at).value.i != Param(at).disabled.i);
  number->Enable(box->GetState() != c_GUI_CheckBox::OFF);
  // With 30 in the number and -1 as the disabled value, clearing the box stores -1, and ticking it
  // again stores 30.
  box->On(GUI_APP_CHECKBOX, [=, this] {
    number->Enable(box->GetState() != c_GUI_CheckBox::OFF);
    SetNumber(at, box->GetState() ? number->GetValue() : Param(at).disabled.i);
  });
}
