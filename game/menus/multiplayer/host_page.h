// Setting up a server: its settings, the maps in their order, mutators.
#pragma once
#include "game/menus/options/settings_form.h"
#include "game/net/rules/server_settings.h"

struct s_GM_MapMode;

class c_GUIM_HostMain : public c_GMENU_Page {
 public:
  c_GUIM_HostMain(c_GMENU_Screen& screen, int result_of_start);

 private:
  // What can be had, what was taken of it, and the settings of the one that is selected there.
  struct s_Chooser {
    c_GUI_ListBox *offered, *taken;
    c_GMENU_SettingsForm* form;
  };
  s_Chooser AddChooser(c_GMENU_Panel* panel, const std::string& prefix, i32 top, u32 taken_label,
                       std::function<void()> add, std::function<void()> remove);
  void BuildMapsTab(c_GMENU_Panel* panel);
  void BuildMutatorsTab(c_GMENU_Panel* panel);

  std::u16string LoadSettings();
  void NameServer();
  bool AppendMap(const std::string& map, const std::string& mode);
  const s_GM_MapMode* GetMode() const;  // the chosen one
  void ShowMapsOfMode();
  void ShowRotation(u32 selected);
  void ShowModeSettings();
  void AddMap();
  void RemoveMap();
  void ShowMutators(u32 selected);
  void ShowMutatorSettings();
  bool CanAddMutator(u32 index);
  void AddMutator();
  void RemoveMutator();
  void Start();

  c_GM_MP_ServerSettings settings;
  int result_of_start;
  c_GMENU_Tabs tabs;
  c_GMENU_SettingsForm* server;
  c_GUI_ComboBox* modes;
  s_Chooser maps, mutators;
};
