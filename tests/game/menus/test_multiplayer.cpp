/*
 * Works the multiplayer pages as a player would, from the list of servers through the account page
 * to hosting, choosing a side and voting, and checks what the pages show, what they keep in the
 * profile and which mode the game enters. Controls are reached by name, and frames have to pass
 * after an input before its effect can be read. Servers to be listed and the outcome of a sign-in
 * are supplied by the tests themselves, while one test runs a real server and its own player in
 * the same process.
 */
#include <filesystem>

#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/net/winsock.h"
#include "game/core/script/globals.h"
#include "game/discovery/online/profile.h"
#include "game/frame/manager.h"
#include "game/menus/multiplayer/account_page.h"
#include "game/menus/multiplayer/filters.h"
#include "game/menus/multiplayer/join_page.h"
#include "game/menus/score_window.h"
#include "game/net/core/join.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/server_settings.h"
#include "game/net/rules/voting.h"
#include "game/players/classes.h"
#include "game/players/who_plays.h"
#include "tests/drive/user_map.h"
#include "tests/game/menus/menus.h"

namespace {

using namespace ServerEnumeration;
using t_Keys = std::map<std::string, std::string>;

ServerEntry* AddServer(ServerList* list, u16 port, const t_Keys& keys) {
  ServerEntry* const entry = list->Add(std::make_unique<ServerEntry>(ws::htonl(0x7F000001), port));
  for (const auto& [key, value] : keys) entry->keys.SetString(key, value);
  return entry;
}

// Never ends; the test says what it finds.
struct c_Search : Enumerator {
  void Enumerate(const char*) override {}
  void Stop() override {}
  bool IsDone() const override { return false; }
  void HeartBeat() override {}
  // The entry has to be in the list already; this only tells the listener about it. The page must
  // have started the search before the first call.
  void Announce(ServerEntry* entry) { added->Execute(entry); }
};

// The parent is the root of the screen, yet the caller takes the pointer and has to delete the
// filter before the screen goes.
c_GUIM_EnumFilter* MakeFilter(c_GMENU_Screen& screen, const char* list, const char* definition) {
  return new c_GUIM_EnumFilter({.parent = screen.GetRoot(), .rect = {0, 0, 200, 300}}, screen.GetWindow(), list,
                               definition);
}

TEST_F(Menus, FiltersTestTheKeysOfServers) {
  const std::string own_version = std::to_string(GNT_shared_number);
  // Each line of a definition is one filter, and a server passes only if it passes them all. A
  // limit may be hexadecimal: 0x10 is 16, so a ping of 17 fails. A missing ping passes, but a
  // missing number of players fails even where the least is 0.
  const struct {
    const char* definition;
    t_Keys keys;
    int passes;
  } cases[] = {
      {"", {}, 1},
      {"unknown 1\r\n \r\n", {}, 1},
      {"ping 0 900", {}, 1},
      {"ping x 900", {{"ping", "500"}}, 1},
      {"ping 0 900", {{"ping", "501"}}, 0},
      {"ping\t0 900 0x10", {{"ping", "17"}}, 0},
      {"ping 0 900 10", {{"ping", "slow"}}, 1},
      {"number_of_players 0 64 0", {}, 0},
      {"number_of_players 0 64 2", {{"numplayers", "2"}}, 1},
      {"number_of_players 0 64 3", {{"numplayers", "2"}}, 0},
      {"game_type", {}, 1},
      {"server_not_full 1", {}, 0},
      {"server_not_full 1", {{"numplayers", "3"}, {"maxplayers", "4"}}, 1},
      {"server_not_full", {}, 1},
      {"compatible_server 1", {{"uver", "101"}}, 0},
      {"compatible_server 1", {{"uver", own_version}}, 1},
      {"compatible_server 1\nvietnam_mode 1", {{"uver", own_version}}, 0},
      {"dedicated_server 1\nvietnam_mode 1", {{"dedic", "2"}, {"vietnam", "1"}}, 1},
      {"opened_server 1", {}, 1},
      {"opened_server 1", {{"password", "1"}}, 0},
  };
  int number = 0;
  for (const auto& c : cases) {
    ServerList list;
    // The host is found again in the list by address and port, so the port must be the one given
    // to AddServer.
    const c_GMENU_Host host(&list, AddServer(&list, 1, c.keys)->address, 1);
    // Filters are kept under the name of their list. A new name for each case stops one case from
    // starting with the settings of another.
    const std::unique_ptr<c_GUIM_EnumFilter> filter(
        MakeFilter(MainScreen(), std::to_string(number++).c_str(), c.definition));
    EXPECT_EQ(filter->TestAll(&host), c.passes) << c.definition;
  }
}

TEST_F(Menus, FiltersAreKeptForEachListAndReset) {
  // A kept value that no longer fits must not harm the page: an unknown game type falls back to
  // the first choice, and a ping of the wrong length is ignored.
  GMENU_SaveDir_WriteText("join\\lan\\filters", "game-type", "gone");
  GMENU_SaveDir_WriteText("join\\lan\\filters", "ping", "123");  // not four bytes
  Use({"mp_join"});
  EXPECT_EQ(Find<c_GUI_ComboBox>("game_type")->GetSelected(), 0u);
  GoTo("ping");
  // One step takes the ping of the local list from 1000 to 990. The internet list still shows
  // 1000, and 990 is back when the page is opened again.
  Press(GUI_KEY_LEFT);
  Use({"join_internet"});
  EXPECT_EQ(Find<c_GUI_NumberEdit>("ping")->GetValue(), 1000);
  Press(GUI_KEY_ESCAPE);
  Use({"mp_join"});
  EXPECT_EQ(Find<c_GUI_NumberEdit>("ping")->GetValue(), 990);
  Use({"filter_reset"});
  Press(GUI_KEY_ESCAPE);
  // The reset reaches the profile as well as the page, once the page has been left.
  EXPECT_EQ(GMENU_SaveDir_ReadInt("join\\lan\\filters", "ping"), 1000);
}

TEST_F(Menus, TheServerListFollowsSearchAndFilterAndJoinsWithAPassword) {
  Use({"mp_join"});
  auto* const list = new ServerList;
  auto* const search = new c_Search;
  // Nothing here deletes the list or the search: both are handed on with the enumerator, which the
  // page takes over. The test keeps the bare pointers to add and remove servers while the page
  // shows them.
  Find<c_GUIM_JoinMain>("join_page")->StartSearch(std::make_unique<c_GMENU_HostListEnumerator>(list, search));
  c_GM_MP_ServerSettings theirs;
  theirs.LoadDefaults(nullptr);
  theirs.settings.Find("srv.kickhighping")->params[0].SetFromText("510");
  char rules[200];
  // The length goes in as the room in the buffer, so it has to be set before the call.
  u32 length = sizeof rules;
  ASSERT_TRUE(c_GM_MP_ServerSettings::EncodeForQuery(&theirs.settings, rules, &length));
  // Empties the log, so that the count further down covers only what these servers cause.
  desk::TakeLog();
  // Odd ports play one mode and even ports the other, ten each. Server 3 has a format sign and a
  // tab in its name, a map name in UTF-8 and a password; server 5 has a map name that is not UTF-8
  // and a ping that is no number.
  for (u16 port = 1; port <= 20; port++)
    search->Announce(
        AddServer(list, port,
                  {{"hostname", port == 3 ? "100%s\tof a name that is much too long" : FMT_Text("Server %d", port)},
                   {"mapname", "ford"},
                   {"usermapdesc", port == 3   ? "Мост"
                                   : port == 5 ? "H\xFCgel"
                                               : ""},
                   {"gametype", port % 2 ? "dm" : "flag"},
                   {"numplayers", "12"},
                   {"maxplayers", "16"},
                   {"ping", port == 5 ? "?" : "40"},
                   {"password", port == 3 ? "1" : "0"},
                   {"extinfo", rules},
                   {"uver", std::to_string(GNT_shared_number)}}));
  Frames(1);
  Press(GUI_KEY_DOWN, 2);
  Picture("servers");
  auto* const rows = Find<c_GUI_ListBox>("join_list");
  EXPECT_EQ(rows->GetCount(), 20u);
  GoTo("game_type");
  Press(GUI_KEY_RIGHT);
  // The filter leaves the ten odd ports, and without server 1 there are nine. The selection has to
  // stay with server 3 although its row number changes twice.
  list->Remove(ws::htonl(0x7F000001), 1);
  Frames(1);
  EXPECT_EQ(rows->GetCount(), 9u);
  // The star marks the password. The tab in the name has become a blank, since tabs part the
  // columns, and %s is shown as it came.
  EXPECT_EQ(std::u16string(rows->GetItemText(rows->GetSelectedRow())),
            u"* 100%s of a name that is much too long\tМост\tFree for all\t12/16\t40");
  // Server 4 is filtered out, so 5 comes next. Its single byte FC is read as one Latin letter, and
  // its bad ping is shown as sent.
  EXPECT_EQ(std::u16string(rows->GetItemText(rows->GetSelectedRow() + 1)),
            u"Server 5\tH\xFCgel\tFree for all\t12/16\t?");
  EXPECT_EQ(GUI_Narrow(std::u16string(Find("join_place")->GetText())), "127.0.0.1:3");
  EXPECT_LE(desk::TakeLog().size(), 1u) << "a bad value is reported once";

  Use({"join_rules"});
  const std::string told = GUI_Narrow(Find("rules_text")->GetText());
  EXPECT_TRUE(told.starts_with("Most players: 16\n") && told.ends_with("Spectators see nothing: No\n")) << told;
  // 510 was set in the encoded rules above, so it has made the whole way through the server's key
  // and back into text.
  EXPECT_NE(told.find("Kick above a ping of: 510\n"), told.npos);
  Picture("rules");
  Press(GUI_KEY_ESCAPE);

  // Enter on the list would join server 3 at once, but it has a password, so a box asks for that
  // first.
  Use({"join_list"});
  Write("password", "secret");
  Picture("password");
  Press(GUI_KEY_ENTER);
  EXPECT_EQ(GM_manager.mode, GM_MODE_CLIENT);
  Press(GUI_KEY_ESCAPE);
  EXPECT_TRUE(Until([] { return Find("main") && GM_manager.mode == GM_MODE_IDLE; }));

  Use({"mp_join"});
  Write("join_address", "friday");
  Press(GUI_KEY_ENTER);
  EXPECT_EQ(GM_manager.mode, GM_MODE_IDLE);
  Press(GUI_KEY_ENTER);  // the box that says so
  // Blanks around an address are dropped, and the number after the colon becomes the port.
  Write("join_address", " 127.0.0.1:5 ");
  Press(GUI_KEY_ENTER);
  EXPECT_EQ(GM_manager.mode, GM_MODE_CLIENT);
  EXPECT_EQ(GM_manager.join->address.port, 5u);
  Press(GUI_KEY_ESCAPE);
}

TEST_F(Menus, TheAccountPageKnowsGoodTexts) {
  // Signing in needs a good email and password, and a new account also a good nick. An empty nick
  // rules out only the new account, a malformed one both. A password of 31 letters and a nick of
  // 21 are too long, and the nick of a profile already listed cannot be created again.
  const struct {
    const char *email, *password, *nick;
    bool signs_in, creates;
  } cases[] = {
      {"a@b.cd", "p", "~~~", true, true},     {"a@b.cd", "p", "", true, false},
      {"a@b.cd", "", "abc", false, false},    {"a@b.cd", "1234567890123456789012345678901", "abc", false, false},
      {"a@b.c", "p", "abc", false, false},    {"a.b@cd", "p", "abc", false, false},
      {"@b.cd", "p", "abc", false, false},    {"a@b@c.de", "p", "abc", false, false},
      {"a@.cd", "p", "abc", false, false},    {"a b@c.de", "p", "abc", false, false},
      {"a@b.cd", "p", "ab", false, false},    {"a@b.cd", "p", "1abc", false, false},
      {"a@b.cd", "p", "ab!", false, false},   {"a@b.cd", "p", "ab\\", false, false},
      {"a@b.cd", "p", "listed", true, false}, {"a@b.cd", "p", "a23456789012345678901", false, false},
  };
  Use({"options", "opt_account"});
  Find<c_OPT_OnLineAccount>("account_page")->AddProfile({7, "", "listed"});
  for (const auto& c : cases) {
    SCOPED_TRACE(FMT_Text("%s %s %s", c.email, c.password, c.nick));
    Find<c_GUI_EditBox>("account_password")->SetTextA(c.password);
    Find<c_GUI_EditBox>("account_nick")->SetTextA(c.nick);
    // This one is typed with keys after the other two have been set from code, so that the page
    // judges the three texts together.
    Write("account_email", c.email);
    EXPECT_EQ(Find("account_sign_in")->IsEnabled(), c.signs_in);
    EXPECT_EQ(Find("account_new")->IsEnabled(), c.creates);
  }
  // The last case has left a nick of 21 letters in the box, and the page marks it with this
  // colour.
  EXPECT_EQ(Find("account_nick")->GetTextColor(), 0xFFB03030);
  Picture("account");

  Write("account_nick", "fresh");
  Use({"account_new"});
  // The new account asks for the password once more. The box above still holds "p", so "other"
  // does not match and a message comes instead of an account.
  Write("password", "other");
  Press(GUI_KEY_ENTER);
  EXPECT_EQ(Find("box_text")->GetText(), std::u16string(WTXT_Get(1362)));
}

// Finds one profile and signs in with it, when the test lets it.
struct c_SignIn : c_Process {
  struct c_Wait : c_Job {
    c_Wait(c_OPT_OnLineAccount* owner, const int* answer) : c_Job(owner), outcome(answer) {}
    // True means that the job goes on: it waits as long as the test leaves the outcome at -1.
    bool Tick() override { return *outcome < 0; }
    const int* outcome;
  };
  c_SignIn(c_OPT_OnLineAccount* owner, const int* answer) : c_Process(owner), outcome(answer) {
    job = std::make_unique<c_Wait>(owner, answer);
  }
  void OnJobEnded(u32) override {
    // The profile is added and selected before the process ends, so a failed outcome has something
    // to take back.
    page->AddProfile({77, "", "nick"});
    page->SelectProfile(page->GetProfiles().rbegin()->first);
    End(*outcome, 1328);
  }
  const int* outcome;
};

TEST_F(Menus, OnlyAFinishedSignInIsStoredAndNothingStartsMeanwhile) {
  Use({"options", "opt_account"});
  auto* const page = Find<c_OPT_OnLineAccount>("account_page");
  Write("account_email", "a@b.cd");
  for (const int success : {0, 1}) {
    // The process reads this variable through a pointer, so it has to end within the same round,
    // before the variable goes.
    int outcome = -1;
    page->StartProcess(std::make_unique<c_SignIn>(page, &outcome), true);
    Write("account_password", "p");
    // Email and password are both good by now; only the running process keeps the button off.
    EXPECT_FALSE(Find("account_sign_in")->IsEnabled());
    outcome = success;
    Frames(1);
    // After the failure neither the id nor the added profile may be left. After the success the
    // profile is the only one, with id 77.
    EXPECT_EQ(GAM_ONLINE_ReadProfileId(), success ? 77 : -1);
    EXPECT_EQ(page->GetProfiles().size(), static_cast<size_t>(success));
  }
  Use({"box_ok"});
  EXPECT_TRUE(Find("options_page"));
}

TEST_F(Menus, TheDedicatedHostMenuKeepsItsSettingsInTheProfile) {
  GM_menus.CloseMain();
  ASSERT_TRUE(GMENU_CreateMasterMenu_Dedicated());
  // Opens the menu anew for each run, so whatever one run finds from an earlier one has come
  // through the profile. The text is made while the menu is still open, because host only points
  // to the settings.
  const auto run = [](std::initializer_list<const char*> clicks) {
    const std::unique_ptr<c_GM_CommonMenu> menu(GMENU_OpenDedicatedHost());
    for (const char* const name : clicks) {
      EXPECT_TRUE(Master().Click(name)) << name;
      menu->DoTick(0.5f);
      menu->DoPoll();
    }
    s_GMENU_ResHost host;
    if (!menu->GetData(2, &host, sizeof host)) return FMT_Text("result %d", menu->GetResult());
    return FMT_Text("%u maps, %u mutators", host.settings->rotation.size(), host.settings->mutators.size());
  };
  // Without a map the start is answered with a box, and going back ends the menu with a result and
  // no data. The removal is not kept: the next run adds one map and has two.
  EXPECT_EQ(run({"host_maps", "host_map_remove", "host_start", "box_ok", "back"}), "result 3");
  // The second click on the same button adds nothing: one mutator is counted.
  EXPECT_EQ(run({"host_maps", "host_map_add", "host_mutators", "host_mutator_add", "host_mutator_add", "host_start"}),
            "2 maps, 1 mutators");
  EXPECT_EQ(run({"host_start"}), "2 maps, 1 mutators");
  EXPECT_FALSE(std::filesystem::exists(written + "/ini"));
}

// What he has set up stays his, whatever has become of his maps or the file.
TEST_F(Menus, AHostReadsWhatIsGoneBeforeHisSettingsAreWrittenAnew) {
  const std::string path = GM_flow->GetProfileFolder() + "cfg\\host.srv";
  std::u16string news;
  // Writes the settings file, opens the page and tells whether a box came up and which password is
  // shown. The text of the box is left in news, which keeps the last one seen.
  const auto host = [&](const std::string& file) {
    COM_CreateDirForFile(path.c_str());
    fwriteall_safe(path.c_str(), file.data(), file.size());
    Use({"mp_host"});
    const bool told = Find("box_ok");
    if (told) news = Find("box_text")->GetText();
    if (told) Use({"box_ok"});
    const std::u16string password = Find("srv.password")->GetText();
    Press(GUI_KEY_ESCAPE);
    return std::pair(told, password);
  };
  const std::string own = "[ServerSettings]\nsrv.password = river\n[Map 1]\nmap = ";
  EXPECT_EQ(host(own + "ford.ini, dm\n"), std::pair(false, std::u16string(u"river")));
  // Both maps are missing. The box names them one to a line in their own letters, and the password
  // is read all the same.
  EXPECT_EQ(host(own + "мост.ini, dm\n[Map 2]\nmap = höhe.ini, dm\n"), std::pair(true, std::u16string(u"river")));
  EXPECT_TRUE(news.ends_with(u"\nмост.ini\nhöhe.ini"));
  EXPECT_EQ(host("[ServerSettings]\nsrv.adminpassword = ??????\nsrv.password = river\n[Map 1]\nmap = ford.ini, dm\n"),
            std::pair(true, std::u16string(u"river")));
  // The heading is not closed, so nothing can be read and the password is empty. The file as it
  // was has to survive under the other name.
  EXPECT_EQ(host("[ServerSettings\nsrv.password = river\n"), std::pair(true, std::u16string()));
  EXPECT_TRUE(FS_FileExists((GM_flow->GetProfileFolder() + "cfg\\host.old.srv").c_str()));
}

TEST_F(Menus, AHostKeepsHisSettingsWhereTheirDefinitionsHaveASlip) {
  const std::string path = GM_flow->GetProfileFolder() + "cfg\\host.srv", definitions = MP_SETTINGS_FILE;
  const std::string own = "[ServerSettings]\nsrv.password = river\n[Map 1]\nmap = ford.ini, dm\n";
  // The first slip makes the whole file of definitions unreadable; the second only hides the
  // heading of one setting, so that the password has no definition.
  for (const char* const slip : {"[srv.password", "[srv.port]\nparam0 = int, 0, 65535, 0\n;[srv.password]\n"}) {
    for (const auto& [file, text] : {std::pair(path, own), std::pair(definitions, std::string(slip))}) {
      COM_CreateDirForFile(file.c_str());
      fwriteall_safe(file.c_str(), text.data(), text.size());
    }
    // Even after a map has been added and a start tried, the game must stay idle and the file must
    // be the same to the last byte, since saving now would lose the password.
    Use({"mp_host", "box_ok", "host_maps", "host_map_add", "host_start", "box_ok"});
    EXPECT_EQ(GM_manager.mode, GM_MODE_IDLE) << slip;
    std::vector<u8> kept;
    FS_ReadAll(path.c_str(), &kept);
    EXPECT_EQ(std::string(kept.begin(), kept.end()), own) << slip;
    Press(GUI_KEY_ESCAPE);
  }

  // Those of a map, too.
  const auto put = [](const char* file, const std::string& text) { fwriteall_safe(file, text.data(), text.size()); };
  // The broken definitions go first, so that from here on only the file of the mode is at fault.
  FS_Delete(definitions.c_str());
  COM_CreateDirForFile("ini\\mp\\modes\\dm.ini");
  put("ini\\mp\\modes\\dm.ini", "[mode.timelimit");
  put(path.c_str(), own + "mode.timelimit = 7\n");
  c_GM_MP_ServerSettings settings;
  // The time limit cannot be understood while its definition is broken, yet saving has to carry it
  // along. Once the broken file is gone, the same 7 is read back.
  EXPECT_TRUE(settings.Load(path.c_str()) && settings.Save(path.c_str()));
  FS_Delete("ini\\mp\\modes\\dm.ini");
  EXPECT_TRUE(settings.Load(path.c_str()));
  t_OPT_Value limit;
  EXPECT_TRUE(settings.rotation.at(0).settings.GetValues("mode.timelimit", &limit));
  EXPECT_EQ(limit.i, 7);
}

TEST_F(Menus, AHostIsLedBackToAPasswordThatWasRefused) {
  Use({"mp_host"});
  GoTo("srv.password");
  // A Cyrillic letter, which the password box refuses. The start has to bring the focus back there
  // instead of going on without the password the host meant.
  desk::Char(u'с');
  Frames(1);
  Use({"host_maps", "host_map_remove", "host_start"});  // without a map no server starts in any case
  EXPECT_EQ(Focus(), "srv.password");
  Picture("refused");
  // Backspace clears the refusal, so the next start gets as far as the box about the missing map.
  Press(GUI_KEY_BACKSPACE);
  Use({"host_start", "box_ok"});
}

TEST_F(Menus, AHostAddsAMapOfHisOwn) {
  // The editor has told of the level from which it is packed, by the same name.
  const std::string unpacked =
      "[MpMap]\nsco = levels\\hill\\hill.sco\nname = hill\n[dm]\nscript = ini\\mp\\modes\\dm\nlimitpl = 8, 0\n";
  COM_CreateDirForFile("ini\\mp\\maps\\hill.ini");
  fwriteall_safe("ini\\mp\\maps\\hill.ini", unpacked.data(), unpacked.size());
  TST_InstallUserMap();
  EXPECT_EQ(GM_MP_maps.FindByName("hill")->user_map_id, TST_USER_MAP_ID) << "his friends can get that one";
  Use({"mp_host", "host_maps"});
  GoTo("host_map_offered");
  // End goes to the last map offered. One map was taken from the beginning, so with this one there
  // are two.
  Press(GUI_KEY_END);
  Use({"host_map_add"});
  EXPECT_EQ(Find<c_GUI_ListBox>("host_map_taken")->GetCount(), 2u);
}

TEST_F(Menus, ANewServersNameIsReadByAllInATranslationToo) {
  const std::string host = GNT_GetPlayerName();
  const auto put = [](const char* file, const std::string& text) {
    COM_CreateDirForFile(file);
    ASSERT_TRUE(fwriteall_safe(file, text.data(), text.size()));
  };
  const struct {
    std::string text, kept, shown;  // what an earlier version has kept of a Russian one
  } cases[] = {{"Spiel von %s", "", "Spiel von " + host},
               {"Игра игрока %s", "", host + "'s game"},
               {"Игра игрока %s", "???? ?????? " + host, host + "'s game"},
               {"Игра игрока %s", "????", "????"}};
  for (const auto& c : cases) {
    put(TXT_FILE, "1197 " + c.text + "\n");
    // Drops the texts already loaded, so that the file just written is the one read next.
    UTXT_Release();
    if (!c.kept.empty())
      put("profiles\\hidden\\cfg\\host.srv",
          "[ServerSettings]\nsrv.name = " + c.kept + "\n[Map 1]\nmap = ford.ini, dm\n");
    Use({"mp_host"});
    EXPECT_EQ(GUI_Narrow(Find("srv.name")->GetText()), c.shown) << c.text;
    Press(GUI_KEY_ESCAPE);
  }
}

TEST_F(Menus, TheDedicatedHostMenuEndsItsOwnLoop) {
  GM_menus.CloseMain();
  // The call below runs a loop of its own and returns only when the menu ends, so the key has to
  // come from inside it.
  GMENU_SetPollHook([] { desk::Press(GUI_KEY_ESCAPE); });
  EXPECT_FALSE(GM_MPDED_StartWindow());
  // The hook would otherwise go on pressing Escape in whatever menu is polled next.
  GMENU_SetPollHook({});
  EXPECT_FALSE(GMENU_GetMasterMenu());
  EXPECT_FALSE(GMENU_OpenMain({}));
}

// The page of sides says how a vote is typed: neither it nor the game may take those letters for keys.
void TypeOverPage() {
  for (const u32 key : {KEY_F12, KEY_GRAVE}) {
    TST_Press(key);
    TST_Frames(2);
    EXPECT_TRUE(CNS_IsOpen()) << key;
    // M is the key that closes the page of sides, and Escape here may close only the console. The
    // page still being open at the end shows that neither went through.
    TST_Press(INP_ScanFromName("M"));
    TST_Press(KEY_ESCAPE);
    TST_Frames(3);
    EXPECT_FALSE(CNS_IsOpen()) << key;
    EXPECT_TRUE(GM_menus.IsLimboOpen()) << key;
  }
}

TEST_F(Menus, AHostChoosesSideAndClassAndStandsInTheScores) {
  // A value left in the script globals must not reach the new game; it is checked as soon as the
  // page of sides is up.
  GAM_script_globals[900] = 7;  // of a campaign that is over
  Use({"mp_host"});
  Write("srv.ip", "127.0.0.1");
  GoTo("srv.name");
  Do("write Zo\xC3\xAB");
  Frames(2);
  EXPECT_TRUE(std::u16string_view(Find("srv.name")->GetText()).ends_with(u"Zo\xEB"));
  for (const char* const port : {"srv.port", "srv.remconport"}) {  // any that is free
    GoTo(port);
    Press(GUI_KEY_HOME);
  }
  Use({"srv.rpg"});
  // The map is taken out and added again after the mode has been changed, because a map is listed
  // with the mode chosen when it is added.
  Use({"host_maps", "host_map_remove"});
  GoTo("host_mode");
  Press(GUI_KEY_RIGHT);
  Use({"host_map_add", "host_start"});
  ASSERT_TRUE(Until([] { return Find("limbo_page"); }));
  EXPECT_EQ(GAM_script_globals[900], 0u);
  Frames(60);
  TypeOverPage();
  u32& places = GM_MP_running.GetMode()->limit[0];
  // No places on the first side make it full, so confirming brings the text about that instead of
  // a choice. The number is put back before the real choice is made.
  const u32 before = std::exchange(places, 0);
  Use({"limbo_confirm"});
  EXPECT_TRUE(Until([] {
    const c_GUI_BasicObject* const about = Find("limbo_about");
    return about && std::u16string_view(about->GetText()).starts_with(WTXT_Get(TXT_SIDE_FULL));
  }));
  places = before;
  GoTo("limbo_sides");
  Press(GUI_KEY_DOWN);
  GoTo("limbo_classes");
  Press(GUI_KEY_DOWN);
  for (u32* const word : {&GM_MP_classes.sides[1].locked, &GM_MP_classes.classes[4].limit}) {
    // Zero becomes 1 and any other value 0, which locks the side or changes the limit of the
    // class. Each word is put back before the next is tried, so that each has to block the button
    // by itself.
    const u32 open = std::exchange(*word, !*word);
    GMENU_UpdateLimboLocks(GM_menus.Get(GM_SLOT_LIMBO));
    EXPECT_FALSE(Find("limbo_confirm")->IsEnabled()) << "neither a locked side nor a full class can be chosen";
    *word = open;
  }
  Seconds(1);
  Picture("limbo_class");
  Use({"limbo_map"});
  Picture("limbo_map");
  Use({"limbo_confirm"});
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  // The choice goes to the server and comes back, so it has to be waited for. One step down in
  // each list led to side 1 and class 4.
  ASSERT_TRUE(Until([&] { return own->info.side == 1; }));
  EXPECT_EQ(own->info.class_index, 4u);
  ASSERT_TRUE(Until([&] { return own->character && !Find("limbo_page"); }));
  Do("key M");
  ASSERT_TRUE(Until([] { return Find("limbo_page"); }));
  // The vote is started directly, so that F2 can be pressed while the page of sides is open.
  GM_MP_voting.Start(GNT_game.client_id, own->id, VOTE_NEXT_MAP, nullptr, 0);
  Seconds(0.5f);
  Picture("limbo_vote");
  Do("key F2");
  Frames(2);
  EXPECT_EQ(GM_MP_voting.own_choice, VOTE_NO) << "one can vote there";
  TypeOverPage();
  Do("key M");
  ASSERT_TRUE(Until([] { return !Find("limbo_page"); }));

  c_GMENU_ScoreWindow scores(620, 511);
  EXPECT_TRUE(scores.Render());
  Seconds(0.3f);
  // The window is not rendered afresh at each call: 0.3 seconds after the first the answer is
  // false.
  EXPECT_FALSE(scores.Render());
  ASSERT_EQ(scores.GetContent().tables.size(), 2u);
  // There is a table for each side. The player is on side 1 and alone, so his row is the first of
  // the second table.
  EXPECT_EQ(scores.GetContent().tables[1].own_row, 0u);
  Do("key Tab 0.5");
  Frames(2);
  Picture("scores");
  Seconds(0.5f);

  GNT_main.server->FindSrvPlayer(own->id)->AddScore(3);
  GM_manager.MpSrv_NextMap(0);
  // The points are given on the server and read on the client. The player is looked up anew in
  // each try, since own was fetched before the change of map.
  EXPECT_TRUE(Until([] { return GNT_players->GetLocalNetPlayer()->score.rank_points == 3; })) << "his rank stays";

  ASSERT_TRUE(Until([] { return Find("limbo_page"); }));
  Frames(60);
  Use({"limbo_main"});
  Picture("netgame");
  Use({"leave", "box_yes"});
  // Leaving is finished only when the main menu is back and the client is gone, so both are waited
  // for.
  EXPECT_TRUE(Until([] { return Find("mp_host") && !GNT_main.client; }));
}

}  // namespace
