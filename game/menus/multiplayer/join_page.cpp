/*
 * Finds servers on the local network or the internet, lists those that pass the filter and joins
 * one that was picked or typed as an address. The timer drives the search, and FillList rebuilds
 * the rows when hosts change or the filter does. Both ways of joining meet in Join, which hands a
 * record and a progress object to the game flow. The outcome comes back through that object: the
 * page then asks for a password, shows the refusal or finishes the screen. While `progress` is
 * set, no second join can be started here.
 */
#include "game/menus/multiplayer/join_page.h"

#include <string>
#include <utility>

#include "engine/core/utf8.h"
#include "engine/files/paths.h"
#include "engine/net/connections.h"
#include "engine/online/service_hosts.h"
#include "engine/online/socket_calls.h"
#include "game/core/game_flow.h"
#include "game/menus/multiplayer/filters.h"
#include "game/menus/multiplayer/password_confirmation.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/server_settings.h"

// The progress may outlive the page.
class c_GUIM_JoinMain::c_Progress final : public c_GM_JoinProgress {
 public:
  explicit c_Progress(c_GUIM_JoinMain* owner) : page(owner) {}
  void SetText(const char16_t* refusal) override {
    if (page) page->OnJoinEnded(refusal);
  }
  // `progress` is cleared before the buttons are updated, because UpdateButtons enables joining
  // only when it is null. The object deletes itself at the end, so it must come from `new` and
  // nobody may use it after this call.
  void Release() override {
    if (page) {
      page->progress = nullptr;
      page->UpdateButtons();
    }
    delete this;
  }

  // Becomes null when the page is destroyed first; later calls then leave the page alone.
  c_GUIM_JoinMain* page;
};

namespace {

// What a server says of itself must not reach into other columns.
std::u16string Cell(const c_GMENU_Host& host, const char* key) {
  constexpr size_t LONGEST = 128;
  std::u16string cell = GUI_Wide(host.GetText(key).substr(0, LONGEST));
  // A tab separates the columns of a row, so a tab inside a server's name would push its map into
  // the next column. Everything below the blank becomes a blank.
  std::replace_if(
      cell.begin(), cell.end(), [](char16_t c) { return c < u' '; }, u' ');
  return cell;
}

// A user map is called the same before it has been downloaded and after.
std::u16string GetMapTitle(const c_GMENU_Host& host) {
  const std::u16string title = TXT_FromUtf8(GUI_Narrow(Cell(host, "usermapdesc")));
  return title.empty() ? GM_MP_maps.GetMapTitle(GUI_Narrow(Cell(host, "mapname"))) : title;
}

enum : u32 { TEXT_ADDRESS = 1194, TEXT_ADDRESS_HINT = 1195, TEXT_NO_ADDRESS = 1196 };
constexpr const char* LAST_JOINED = "join";

// inet_ntoa takes network order and returns a shared buffer that its next call overwrites, so the
// text is copied at once. FillList also compares servers by this text.
std::string PlaceText(u32 address, u16 port) { return FMT_Text("%s:%u", ws::inet_ntoa(address), u32{port}); }

class c_RulesPage : public c_GMENU_Page {
 public:
  c_RulesPage(c_GMENU_Screen& owner, const std::u16string& server, const std::string& sent)
      : c_GMENU_Page(owner, "rules_page", server) {
    s_OPT_Table rules;
    rules.LoadDefinitions(MP_SETTINGS_FILE);
    c_GM_MP_ServerSettings::DecodeFromQuery(sent.c_str(), &rules);
    std::u16string lines;
    // Only settings that the decoding marked as changed and that have a menu text get a line.
    for (const s_OPT_Setting& rule : rules.settings)
      if (std::u16string line; rule.changed && rule.FormatMenuText(&line)) lines += line + u"\n";
    auto* const view = Add<GMenuGui::c_TextView>("rules_text", GMENU_CONTENT);
    view->SetText(lines.empty() ? WTXT_Get(TXT_NO_SERVER_RULES) : lines.c_str());
    AddBack()->SetFocus();
    view->SetFocus();  // when there is something to scroll
  }
};

class c_GMENU_Join : public c_GMENU_Screen {
 public:
  explicit c_GMENU_Join(c_GMENU_MasterMenu* master) : c_GMENU_Screen(master, GMENU_MAIN_INI, GMENU_CLOSE) {}
  bool Open(u32 first_list) { return Push<c_GUIM_JoinMain>(first_list) != nullptr; }
};

}  // namespace

c_GM_CommonMenu* GMENU_OpenJoin(u32 argument) { return GMENU_Start(&c_GMENU_Join::Open, argument); }

c_GUIM_JoinMain::c_GUIM_JoinMain(c_GMENU_Screen& owner, u32 first_list)
    : c_GMENU_Page(owner, "join_page", TXT_JOIN_GAME) {
  // The widths add up to 100 and stand in the order of FillList's cells: name, map, mode, players,
  // ping.
  constexpr u16 COLUMNS[] = {41, 15, 23, 13, 8};
  tabs[LAN] = AddButton("join_lan", {24, 62, 128, 24}, TXT_LAN, {}, [this] { OpenList(LAN); });
  tabs[INTERNET] = AddButton("join_internet", {156, 62, 128, 24}, TXT_INTERNET, {}, [this] { OpenList(INTERNET); });
  AddLabel({300, 62, 60, 24}, TEXT_ADDRESS);
  address = Add<c_GUI_EditBox>("join_address", {364, 62, 168, 24}, {}, TEXT_ADDRESS_HINT);
  address->SetTextA(GMENU_SaveDir_ReadText(LAST_JOINED, "address").c_str());
  // Read before Join can overwrite it with a newer server.
  last_joined = GMENU_SaveDir_ReadText(LAST_JOINED, "server");
  GUI_OnKey(address, GUI_KEY_ENTER, [this] { JoinAddress(); });
  AddButton("join_address_start", {536, 62, 80, 24}, TXT_JOIN, TEXT_ADDRESS_HINT, [this] { JoinAddress(); });
  list = Add<c_GUI_ListBox>("join_list", {24, 92, 412, 284}, TXT_SERVER_COLUMNS, TXT_SERVERS_HINT);
  list->SetColumns(COLUMNS, std::size(COLUMNS));
  list->On(GUI_APP_LISTSEL, [this] { UpdateButtons(); });
  list->On(GUI_APP_LISTPICK, [this] { AskToJoin(); });
  // Both status texts start at the same spot, and UpdateButtons fills one and empties the other.
  // The narrow one ends at 24 + 252 = 276, where the address of the chosen server begins.
  wide_status = Add<c_GUI_StaticText>("join_status", {24, 378, 592, GMENU_ROW});
  status = Add<c_GUI_StaticText>("join_status_beside_place", {24, 378, 252, GMENU_ROW});
  place = Add<c_GUI_StaticText>("join_place", {276, 378, 160, GMENU_ROW});
  place->SetAlign(GUI_RIGHT);
  filter_place = Add<c_GUI_BasicObject>(nullptr, {444, 92, 172, 284});
  AddBack();
  rules_button = AddAction(2, "join_rules", TXT_SERVER_RULES, [this] { ShowRules(); });
  AddAction(1, "join_refresh", TXT_REFRESH, [this] { hosts->EnumStart(); });
  join_button = AddAction(0, "join_start", TXT_JOIN, [this] { AskToJoin(); });
  // Any number but INTERNET opens the local list. This has to follow the building of the controls,
  // since OpenList ends in FillList and UpdateButtons, which use them.
  OpenList(first_list == INTERNET ? INTERNET : LAN);
  list->SetFocus();
}

c_GUIM_JoinMain::~c_GUIM_JoinMain() {
  if (progress) progress->page = nullptr;
}

// ---- the list ----

void c_GUIM_JoinMain::OpenList(u32 which) {
  const char* const list_name = which == LAN ? "lan" : "internet";
  std::vector<u8> bytes;
  FS_ReadAll(FMT_Text("menu\\ini\\join\\%s.def", list_name).c_str(), &bytes);
  delete filter;  // at once: the next one may read what it stores
  filter = new c_GUIM_EnumFilter({.parent = filter_place, .rect = filter_place->GetArea(), .name = "join_filter"},
                                 window, list_name, std::string(bytes.begin(), bytes.end()).c_str());
  filter->On(GMENU_APP_FILTER, [this] { FillList(); });
  for (const u32 tab : {LAN, INTERNET}) tabs[tab]->SetMarked(tab == which);
  // From here until StartSearch there is no enumerator, so nothing that reads `hosts`, such as
  // UpdateButtons, may run in between.
  hosts.reset();
  if (which == LAN) return StartSearch(std::make_unique<c_GMENU_HostListEnumeratorLAN>());
  StartSearch(std::make_unique<c_GMENU_HostListEnumeratorGridSeek>());
}

void c_GUIM_JoinMain::StartSearch(std::unique_ptr<c_GMENU_HostListEnumerator> search) {
  hosts = std::move(search);
  hosts->EnumStart();
  FillList();
}

void c_GUIM_JoinMain::OnGuiMessage(u32 msg, GUI_PARAM, GUI_PARAM) {
  if (msg != GUI_MSG_TIMER) return;
  // An address whose name is still being looked up is tried again with each timer message, until
  // JoinNamed clears `named`.
  if (!named.empty()) JoinNamed();
  hosts->HeartBeat();
  if (hosts->TakeChanges()) FillList();
}

// Rows are written over, so that the list stays where the player has scrolled it; the chosen server stays chosen. Until
// he chooses, that is the one where he was last, not a stranger's that answers sooner.
void c_GUIM_JoinMain::FillList() {
  const u32 old_row = list->GetSelectedRow();
  const bool has_chosen = old_row < listed.size();
  // The choice is kept as address and port, since new hosts or another filter may move a server to
  // another row.
  const std::string chosen = has_chosen ? PlaceText(listed[old_row].address, listed[old_row].port) : last_joined;
  // If the server he chose is now filtered out, row 0 takes its place. If only the last joined
  // server is known and it has not answered yet, no row is selected.
  u32 chosen_row = has_chosen || last_joined.empty() ? 0 : GUI_NO_ROW;
  listed.clear();
  for (const c_GMENU_Host& host : hosts->GetHosts()) {
    if (!filter->TestAll(&host)) continue;
    const u32 row = static_cast<u32>(listed.size());
    const s_Server server{host.address, host.port, host.GetValue("password", 0) == 1, Cell(host, "hostname"),
                          host.GetText("extinfo")};
    if (PlaceText(server.address, server.port) == chosen) chosen_row = row;
    // With 5 old rows and 7 hosts that pass, rows 0 to 4 are rewritten and two are added; with 3
    // hosts, the loop below deletes the last two. Row n therefore belongs to listed[n].
    if (row == list->GetCount()) list->AddItemW(u"");
    list->SetItemText(row, GUI_Format(u"%s%s\t%s\t%s\t%s/%s\t%s", server.locked ? "* " : "", server.name,
                                      GetMapTitle(host), GM_MP_maps.GetModeTitle(GUI_Narrow(Cell(host, "gametype"))),
                                      Cell(host, "numplayers"), Cell(host, "maxplayers"), Cell(host, "ping"))
                               .c_str());
    listed.push_back(server);
  }
  while (list->GetCount() > listed.size()) list->DeleteItem(list->GetCount() - 1);
  list->SetSelected(chosen_row, true);
  UpdateButtons();
}

// Depends on the selection, `progress` and `named`, so whoever changes one of them has to call
// this afterwards.
void c_GUIM_JoinMain::UpdateButtons() {
  join_button->Enable(!progress && list->GetSelectedRow() != GUI_NO_ROW);
  rules_button->Enable(join_button->IsEnabled());
  const u32 row = list->GetSelectedRow();
  place->SetText(row < listed.size() ? GUI_Wide(PlaceText(listed[row].address, listed[row].port)).c_str() : u"");
  // While no server is chosen, there is room for whole sentences.
  const std::u16string text = DescribeStatus();
  status->SetText(row < listed.size() ? text.c_str() : u"");
  wide_status->SetText(row < listed.size() ? u"" : text.c_str());
}

std::u16string c_GUIM_JoinMain::DescribeStatus() const {
  if (progress) return GMENU_Format(TXT_JOINING, joined.name);
  if (!named.empty()) return GMENU_Format(TXT_JOINING, GUI_Wide(named));
  const size_t found = hosts->GetHosts().size();
  if (hosts->IsSearching()) return GMENU_Format(TXT_SEARCHING, found);
  // Hosts that were found are counted even after a failure; only a failed search without any goes
  // on to name the service.
  if (found || !hosts->HasFailed()) return GMENU_Format(TXT_SERVERS_SHOWN, listed.size(), found);
  constexpr u32 TEXT_NO_ANSWER = 1173;
  const char* const service = GSU_ServiceHost(GS_SVC_LIST, 0);
  return *service ? GMENU_Format(TEXT_NO_ANSWER, GUI_Wide(service)) : WTXT_Get(TXT_NO_ONLINE_SERVICE);
}

void c_GUIM_JoinMain::ShowRules() {
  if (list->GetSelectedRow() >= listed.size()) return;
  const s_Server& server = listed[list->GetSelectedRow()];
  screen.Push<c_RulesPage>(server.name, server.rules);
}

// ---- joining ----

void c_GUIM_JoinMain::AskToJoin() {
  if (progress || list->GetSelectedRow() >= listed.size()) return;
  // A copy, because FillList empties `listed` and a reference into it would not survive that.
  const s_Server server = listed[list->GetSelectedRow()];
  // Drops an address that is still being looked up, or the timer would go on to join that one too.
  named.clear();
  UpdateButtons();
  if (server.locked)
    AskPassword(server, u"");
  else
    Join(server, "");
}

void c_GUIM_JoinMain::JoinAddress() {
  if (progress) return;
  named = address->GetTextA();
  std::erase(named, ' ');  // who copies an address out of a message often takes a blank along
  UpdateButtons();
  JoinNamed();
}

// ADDRESS or ADDRESS:PORT. A name may have to be looked up first.
void c_GUIM_JoinMain::JoinNamed() {
  constexpr i32 LAST_PORT = 65535;
  const std::string typed = named;
  // Without a colon, npos becomes the length, so the whole text is the name and the usual port
  // stays. "host:2000" gives colon 4, the name "host" and port 2000.
  const size_t colon = std::min(typed.find(':'), typed.size());
  i32 port = NET_USUAL_PORT;
  const bool has_port = colon == typed.size() || FMT_ReadInt(typed.substr(colon + 1).c_str(), &port);
  bool asking = false;
  const auto place = GSU_Resolve(typed.substr(0, colon).c_str(), 0, &asking);
  // `named` stays set, which makes the timer come back here.
  if (asking) return;
  named.clear();
  UpdateButtons();
  // The port is checked while it is still an i32: cast to 16 bits, 70000 would pass as 4464.
  if (!place || !has_port || port < 1 || port > LAST_PORT) return Tell(TXT_JOIN_GAME, TEXT_NO_ADDRESS);
  GMENU_SaveDir_WriteText(LAST_JOINED, "address", typed.c_str());
  // Whether a typed server wants a password is not known yet, so it counts as open; OnJoinEnded
  // asks if it refuses.
  Join({place->ip, static_cast<u16>(port), false, GUI_Wide(typed), ""}, "");
}

void c_GUIM_JoinMain::AskPassword(const s_Server& server, const std::u16string& reason) {
  c_GUIM_PasswordConfirmation* const box = c_GUIM_PasswordConfirmation::OpenOver(this, window);
  box->SetCaption(WTXT_Get(TXT_PASSWORD));
  box->SetMessage((reason + GMENU_Format(TXT_ASK_PASSWORD, server.name)).c_str());
  // The server is captured by value, since the answer comes later, when the row it came from may
  // be gone.
  box->On(GMENU_APP_PWDOK, [this, box, server] {
    char password[GNT_PASSWORD_SIZE];
    box->GetPassword(password, sizeof password);
    Join(server, password);
  });
}

void c_GUIM_JoinMain::Join(const s_Server& server, const char* password) {
  s_GNT_JoinRecord record;
  // Servers are listed in network order, while the record takes the address in host order.
  record.address = {NET_ADR_IPV4, ws::ntohl(server.address), server.port};
  FMT_8(record.password, sizeof record.password, "%s", password);
  GMENU_SaveDir_WriteText(LAST_JOINED, "server", PlaceText(server.address, server.port).c_str());
  progress = new c_Progress(this);
  joined = server;
  UpdateButtons();
  // Comes last, so that an answer during the call already finds `progress` and `joined` set.
  GM_flow->StartJoin(&record, progress);
}

void c_GUIM_JoinMain::OnJoinEnded(const char16_t* refusal) {
  if (refusal && GNT_main.GetNetError() == GNT_ERR_JOIN_PASSWORD) {
    // The old value of `locked` tells whether a password was already asked for. A typed server's
    // first refusal finds false and brings the plain question; the next finds true and puts the
    // refusal before it.
    const bool has_typed_one = std::exchange(joined.locked, true);
    return AskPassword(joined, has_typed_one ? refusal + std::u16string(u" ") : u"");
  }
  if (refusal) return Tell(TXT_JOIN_GAME, refusal);
  screen.Finish(GMENU_CLOSE);
}

// Going back gives up a join that is under way.
void c_GUIM_JoinMain::OnBack() {
  if (progress) return screen.Finish(GMENU_DISCONNECT);
  screen.Pop();
}
