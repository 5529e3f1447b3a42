// The menus against our own online service and a real server, all on the loopback.
#include <thread>

#include "engine/online/local_service.h"
#include "game/discovery/online/profile.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "tests/drive/machine.h"
#include "tests/drive/multiplayer.h"
#include "tests/game/menus/menus.h"

namespace {

c_TST_Program served;  // on the other machine

// SetUp goes from the service to the server to the menus: the service has to listen before a
// program looks for it, and both programs are given its host before the menus open.
class OnlineMenus : public Menus {
 protected:
  void SetUp() override {
    ASSERT_TRUE(service.Start(own.c_str()));
    GSU_SetServiceHost(own.c_str());
    ASSERT_TRUE(server.Do([ip = TST_OwnAddress()] {
      GSU_SetServiceHost(ws::inet_ntoa(ws::htonl(ip)));
      return served.Serve(ip, "flag", "srv.name = Delta", 50);
    }));
    Menus::SetUp();
  }
  void TearDown() override {
    EXPECT_TRUE(server.Do([] { return served.Stop(); }));
    GSU_SetServiceHost(nullptr);
  }

  // Other threads answer. Only the screen ticks, and the game's clock all but stands: nothing times out meanwhile.
  static bool Answered(const std::function<bool()>& done) {
    // Up to 20000 turns with a pause of 1 ms give the other threads at least 20 seconds. The tick
    // of 0 lets the screen take an answer without time passing for it.
    for (int i = 0; i < 20000 && !done(); i++, std::this_thread::sleep_for(std::chrono::milliseconds(1)))
      MainScreen().DoTick(0);
    return done();
  }
  // The served session moves on only by the Frame that runs here before done is asked, so server
  // and menus advance together.
  bool PlayedUntil(const std::function<bool()>& done) {
    const auto is_done = [&] {
      server.Do([] { served.session->Frame(); });
      return done();
    };
    return Until(is_done, 30);
  }
  void Tap(const char* name) {
    // Centred(0, 0) shrinks the rectangle to its middle point, so x and y are where to tap.
    const s_GUI_Rect middle = Find(name)->GetCanvasRect().Centred(0, 0);
    Do(FMT_Text("tap %d %d", middle.x, middle.y));
    Frames(2);
  }

  // Members are built in this order and destroyed in reverse, so the service goes before the
  // machine does.
  c_TST_Machine server;  // before the service has its thread
  c_GSL_Service service;
  const std::string own = ws::inet_ntoa(ws::htonl(TST_OwnAddress()));
};

TEST_F(OnlineMenus, APlayerSignsInFindsAServerAndEntersItsGameByMouse) {
  service.AddProfile("a@b.cd", "secret", "first", 0);
  // Both profiles share the address and the password, so the id kept here tells whether the second
  // was really chosen.
  const i32 id = service.AddProfile("a@b.cd", "secret", "second", 0);
  const auto work = [](const char* name) {
    Find(name)->SetFocus();
    Master().Press(GUI_KEY_ENTER);
    // One poll lets the key start its request. Without it the button could still be enabled from
    // before, and the wait would end at once.
    MainScreen().DoPoll();
    return Answered([] { return Find("account_sign_in")->IsEnabled(); });
  };
  Use({"options", "opt_account"});
  Write("account_email", "a@b.cd");
  Write("account_password", "guess");
  Write("account_nick", "first");
  ASSERT_TRUE(work("account_sign_in"));
  EXPECT_EQ(Find("account_status")->GetText(), std::u16string(WTXT_Get(1311)));
  EXPECT_EQ(GAM_ONLINE_ReadNick(), "");

  // With no nick given, signing in leads to the list of profiles instead of straight to one.
  Write("account_nick", "");
  Write("account_password", "secret");
  ASSERT_TRUE(work("account_sign_in"));
  GoTo("account_profiles");
  Press(GUI_KEY_DOWN, 2);
  ASSERT_TRUE(work("account_profiles"));
  Picture("signed_in");
  EXPECT_EQ(GAM_ONLINE_ReadNick(), "second");
  EXPECT_EQ(GAM_ONLINE_ReadProfileId(), id);
  Use({"box_ok"});
  Press(GUI_KEY_ESCAPE);

  // The server has to be listed at the service before the join page asks for the list.
  ASSERT_TRUE(PlayedUntil([this] { return service.CountServers() == 1; }));
  Use({"mp_join", "join_internet"});
  auto* const rows = Find<c_GUI_ListBox>("join_list");
  ASSERT_TRUE(Answered([&] { return GUI_Narrow(rows->GetItemText(0)).starts_with("Delta\tFord\tHold the flag\t0/"); }))
      << GUI_Narrow(rows->GetItemText(0));
  Picture("internet");
  Tap("join_start");
  ASSERT_TRUE(PlayedUntil([] { return Find("limbo_page") && Find("limbo_confirm")->IsEnabled(); }));
  Tap("limbo_map");
  ASSERT_TRUE(PlayedUntil([] { return Find("limbo_groups"); }));
  Tap("limbo_confirm");
  EXPECT_TRUE(PlayedUntil([] { return GNT_players->GetLocalNetPlayer()->IsInPlay(); }));
}

}  // namespace
