// Creating, deleting and choosing profiles.
#pragma once
#include <map>

#include "game/gui/edit.h"
#include "game/menus/page.h"

class c_OPT_CurrentProfile;
struct s_OPT_Profile;

// Tells its own callback GMENU_APP_DONE when a profile was chosen, GMENU_APP_BACK when it is left. Needs a current
// profile.
class c_OPT_Profiles : public c_GMENU_Page {
 public:
  explicit c_OPT_Profiles(c_GMENU_Screen& screen);
  bool OnChildMessage(c_GUI_BasicObject* child, u32 msg, GUI_PARAM, GUI_PARAM) override { return OnEvent(child, msg); }

 protected:
  void OnBack() override { NotifyApp(GMENU_APP_BACK, 0, 0); }

 private:
  bool OnEvent(const c_GUI_BasicObject* child, u32 msg);
  void FillList();
  u32 AddRow(s_OPT_Profile* profile);
  s_OPT_Profile* GetSelected() const;
  std::string GetTypedName() const;
  void UpdateCreateButton();
  void ShowProfile();
  void AskToCreate();
  void CreateProfile(bool from_hidden);
  void DeleteProfile();
  void UseProfile();

  c_OPT_CurrentProfile& current;
  std::map<u32, s_OPT_Profile*> by_number;  // the rows' item data
  u32 last_number = 0;
  c_GUI_ListBox* list;
  c_GUI_EditBox* new_name;
  c_GUI_Button *create_button, *delete_button, *use_button;
  c_GUI_Background* picture;
  GMenuGui::c_TextView* info;
};
