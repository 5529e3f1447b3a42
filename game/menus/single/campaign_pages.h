// The ways into a single-player game: a new campaign, one mission, a saved game.
#pragma once
#include "game/menus/page.h"
#include "game/menus/single/campaigns.h"

// Choices at the left; a picture and a text about the choice at the right. There must be a campaign.
class c_CampaignMenu : public c_GMENU_Page {
 protected:
  // Shows `first`, else the one that was played last.
  c_CampaignMenu(c_GMENU_Screen& screen, const char* page_name, u32 title, s_GMENU_Campaigns& campaigns,
                 const c_GM_Campaign* first = nullptr);
  c_GM_Campaign& GetCampaign() const { return campaigns.all[campaign_choice->GetSelected()]; }
  c_GUI_ComboBox* AddDifficulty(i32 y);
  void ShowMission(u32 visible_index);
  virtual void ShowCampaign() = 0;

  s_GMENU_Campaigns& campaigns;
  c_GUI_ComboBox* campaign_choice;
  c_GUI_Background* picture;
  GMenuGui::c_TextView* description;
};

class c_NewCampaignMenu final : public c_CampaignMenu {
 public:
  c_NewCampaignMenu(c_GMENU_Screen& screen, s_GMENU_Campaigns& campaigns, const c_GM_Campaign* first = nullptr);

 private:
  void ShowCampaign() override;
  void Start();
  c_GUI_ComboBox* difficulty;
  GMenuGui::c_TextView* missions;
};

class c_SingleMenu final : public c_CampaignMenu {
 public:
  c_SingleMenu(c_GMENU_Screen& screen, s_GMENU_Campaigns& campaigns);

 private:
  void ShowCampaign() override;
  c_GUI_ComboBox* AddWeapons(bool second, i32 y);
  void Start();
  c_GUI_ListBox* missions;  // item data: place among all levels
  c_GUI_ComboBox *difficulty, *weapons[2];
  c_GUI_Button* start_button;
};

class c_LoadMenu final : public c_CampaignMenu {
 public:
  c_LoadMenu(c_GMENU_Screen& screen, s_GMENU_Campaigns& campaigns);

 private:
  void ShowCampaign() override;
  void ShowSave();
  void Load();
  void AskToDelete();
  c_GUI_ListBox* saves;
  c_GUI_Button *delete_button, *load_button;
};

// Weapons of the single-player menu. count: room in `out`, then the number there are; true = the room was enough.
struct s_GM_WeaponChoice {
  u32 weapon = 0;  // 255 and 0 are the two fixed entries
  const char16_t* text = nullptr;
};
bool GM_SP_FillWeaponChoices(bool second, s_GM_WeaponChoice* out, u32* count);
