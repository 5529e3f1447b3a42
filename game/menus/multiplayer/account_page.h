// The page on which the player creates an online account, signs in and chooses among the account's profiles.
#pragma once
#include <map>

#include "game/discovery/online/account.h"
#include "game/gui/edit.h"
#include "game/menus/multiplayer/account_processes.h"
#include "game/menus/page.h"

struct s_OnLineTexts {
  std::string email, password, nick;
};

class c_OPT_OnLineAccount : public c_GMENU_Page {
 public:
  explicit c_OPT_OnLineAccount(c_GMENU_Screen& screen);
  ~c_OPT_OnLineAccount() override;
  bool OnChildMessage(c_GUI_BasicObject* child, u32 msg, GUI_PARAM p1, GUI_PARAM) override;
  void OnGuiMessage(u32 msg, GUI_PARAM, GUI_PARAM) override;

  // ---- for the jobs ----
  c_OnLineAccount& GetAccount() { return *account; }
  const s_OnLineTexts& GetEntered() const { return entered; }  // when the running process started
  void SetStatus(s_GMENU_Text message) { status->SetText(message.text); }
  bool AddProfile(const s_OnLineProfile& profile);
  const std::map<u32, s_OnLineProfile>& GetProfiles() const { return profiles; }  // by item id, in the list's order
  bool SelectProfile(u32 item);  // in the list too; it is the one that will be stored

  bool IsEmailValid() const;
  bool IsPasswordValid() const;
  bool IsNickValid() const;
  bool IsNickListed() const;
  void StartProcess(std::unique_ptr<c_Process> started, bool ends_with_box);

 private:
  void Layout();
  void CreateLogo();
  void LoadStoredProfile();
  bool UpdateControls();
  void OnEdited(const c_GUI_BasicObject* box);
  void ReadFields();
  void ForgetProfiles();
  void SignIn();
  void ConfirmNewAccount();
  void StartChangeProfile(u32 item);
  void EndProcess();
  void SaveProfile(const s_OnLineTexts& texts);
  void ShowSignedIn();

  c_GUI_EditBox *email, *password, *nick;
  c_GUI_ListBox* list;
  c_GUI_Background* logo = nullptr;
  c_GUI_StaticText* status;
  c_GUI_Button *new_button, *sign_in_button;

  std::unique_ptr<c_OnLineAccount> account;
  std::unique_ptr<c_Process> process;
  bool shows_signed_in = false;
  s_OnLineTexts entered, chosen;
  i32 chosen_id = 0;  // 0 = none
  std::map<u32, s_OnLineProfile> profiles;
  u32 last_item = 0;
};
