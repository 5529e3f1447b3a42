// Finding a server and joining it.
#pragma once
#include "game/gui/edit.h"
#include "game/menus/multiplayer/host_list.h"
#include "game/menus/page.h"

class c_GUIM_EnumFilter;

class c_GUIM_JoinMain : public c_GMENU_Page {
 public:
  enum e_List : u32 { LAN, INTERNET };
  explicit c_GUIM_JoinMain(c_GMENU_Screen& screen, u32 first_list = LAN);
  ~c_GUIM_JoinMain() override;
  void OnGuiMessage(u32 msg, GUI_PARAM, GUI_PARAM) override;
  void StartSearch(std::unique_ptr<c_GMENU_HostListEnumerator> search);

 protected:
  void OnBack() override;

 private:
  class c_Progress;
  struct s_Server {
    u32 address = 0;  // network order
    u16 port = 0;
    bool locked = false;
    std::u16string name;
    std::string rules;  // its settings as it sends them
  };
  void OpenList(u32 which);
  void FillList();
  void UpdateButtons();
  std::u16string DescribeStatus() const;
  void ShowRules();
  void AskToJoin();
  void JoinAddress();
  void JoinNamed();
  void AskPassword(const s_Server& server, const std::u16string& reason);
  void Join(const s_Server& server, const char* password);
  void OnJoinEnded(const char16_t* refusal);

  std::unique_ptr<c_GMENU_HostListEnumerator> hosts;
  std::vector<s_Server> listed;    // a row each
  s_Server joined;                 // the last one that was tried here
  std::string named;               // the typed address, until it is known where that is
  std::string last_joined;         // before this page was opened: address and port
  c_Progress* progress = nullptr;  // while joining; the game manager releases it
  c_GUI_Button *tabs[2], *join_button, *rules_button;
  c_GUI_ListBox* list;
  c_GUI_EditBox* address;
  c_GUI_BasicObject* filter_place;
  c_GUIM_EnumFilter* filter = nullptr;
  c_GUI_StaticText *status, *wide_status, *place;  // place: the chosen server's address
};
