// Rows of labelled controls that scroll, and such a form made from a table of settings.
#pragma once
#include "game/gui/edit.h"
#include "game/menus/page.h"

struct s_OPT_Param;
struct s_OPT_Table;

class c_GMENU_Form : public c_GUI_Background {
 public:
  explicit c_GMENU_Form(const s_GUI_CreateInfo& info);
  s_GUI_CreateInfo AddRow(const char* control_name, s_GMENU_Text label,
                          s_GMENU_Text help = {});  // place of its control
  void AddHeading(s_GMENU_Text label);
  void Clear();

 protected:
  void OnFitted(i32 from, i32 to) override { next_y = next_y * to / from; }
  c_GUI_StaticText* last_label = nullptr;

 private:
  s_GUI_Rect NextLine();
  c_GUI_ScrollPanel* rows = nullptr;
  i32 next_y = 0;
};

// Each control is named after its setting and writes into the table at once.
class c_GMENU_SettingsForm : public c_GMENU_Form {
 public:
  using c_GMENU_Form::c_GMENU_Form;
  void SetTable(s_OPT_Table* shown);  // null: none; again whenever the table moves
  void EnableSetting(u32 index, bool on);
  c_GUI_EditBox* FindLackingPassword() const;
  std::function<void(u32 index)> on_change;

 private:
  struct s_Place {
    u32 setting, param;
  };
  s_OPT_Param& Param(s_Place at);
  void AddControls(s_Place at, const s_GUI_CreateInfo& info);
  void AddText(s_Place at, const s_GUI_CreateInfo& info);
  void AddChoice(s_Place at, const s_GUI_CreateInfo& info);
  void AddCheckBox(s_Place at, const s_GUI_CreateInfo& info);
  void AddSlider(s_Place at, const s_GUI_CreateInfo& info);
  c_GUI_NumberEdit* AddNumber(s_Place at, const s_GUI_CreateInfo& info);
  void AddOptionalNumber(s_Place at, s_GUI_CreateInfo info);
  void SetNumber(s_Place at, i32 value);
  void Changed(s_Place at);

  s_OPT_Table* table = nullptr;
  std::vector<std::pair<u32, c_GUI_BasicObject*>> parts;  // of each setting: labels, and what holds its controls
  std::vector<c_GUI_EditBox*> passwords;
};
