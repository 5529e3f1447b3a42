// The conditions that a server must meet to be listed, and the panel in which the player sets them.
#pragma once
#include "game/core/settings/profile_store.h"
#include "game/menus/page.h"

class c_GMENU_Host;

namespace EnumFilter {

// One value in the menus' store.
class DataAccess : public c_GMENU_OPT_FileAccess {
 public:
  DataAccess(std::string folder, const char* file) : c_GMENU_OPT_FileAccess(std::move(folder)), name(file) {}
  bool StoreText(const std::string& text) const;
  bool StoreInt(i32 value) const;
  bool LoadText(std::string* out) const;  // false and unchanged when there is none
  bool LoadInt(i32* out) const;

 private:
  std::string name;
};

class Condition {
 public:
  virtual ~Condition() = default;
  virtual bool Test(const c_GMENU_Host& host) const = 0;
  virtual void Store() const = 0;
  virtual void Load() = 0;
};

// A control that edits a condition.
class ConditionObject {
 public:
  virtual ~ConditionObject() = default;
  virtual void ResetToDefault() = 0;
  virtual const Condition& GetCondition() const = 0;
  void Store() const { GetCondition().Store(); }
};

}  // namespace EnumFilter

// Tells its own callback GMENU_APP_FILTER after every change; stores its values when it goes.
class c_GUIM_EnumFilter : public c_GUI_AppObject {
 public:
  // definition: a line for each row, its kind and its numbers.
  c_GUIM_EnumFilter(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics, const char* list, const char* definition);
  ~c_GUIM_EnumFilter() override;

  bool TestAll(const c_GMENU_Host* host) const;
  void ResetAll();
  bool OnChildMessage(c_GUI_BasicObject* child, u32 msg, GUI_PARAM, GUI_PARAM) override;

 private:
  using t_Tokens = std::vector<std::string>;
  void BuildRows(const char* definition);
  bool AddValueRow(const t_Tokens& line, const s_GUI_Rect& row);
  bool AddCheckBoxRow(const t_Tokens& line, c_GUI_BasicObject* frame, const s_GUI_Rect& row);
  s_GUI_CreateInfo AddLabel(const s_GUI_Rect& row, u32 label, const char* control_name);  // place of its control

  c_GMENU_Window& window;
  std::string directory;
  std::vector<std::unique_ptr<EnumFilter::ConditionObject>> objects;
  c_GUI_Button* reset_button = nullptr;
};
