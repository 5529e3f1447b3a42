// The developers' start dialog.
#include <algorithm>

#include "engine/desktop/controls.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/loop.h"
#include "engine/net/winsock.h"
#include "game/core/running_game.h"
#include "game/frame/developer/debug_servers.h"
#include "game/net/rules/maps.h"
#include "tests/game/net/network_game.h"
#include "tests/wait_for.h"

// The dialog runs inside GM_MP_DebugStart, so the handler that plays the user has to be handed to
// OnDialog before that call.
TEST_F(NetworkGame, TheStartDialogListsTheServersOfTheLocalNetwork) {
  Serve("dm", "srv.name = Delta");
  Play(60);
  Start(ann);
  EXPECT_EQ(ann.Do([ip = address] {
    constexpr int SERVERS = 1244;
    // The address is held in host byte order, hence htonl both for the text of the row and for the
    // place that is counted.
    const std::string ours = FMT_Text("v1000 %s:19900  Delta ford-dm 0/16/16", ws::inet_ntoa(ws::htonl(ip)));
    const c_GM_MP_EnumServers::s_Place place{ws::htonl(ip), 19900};
    i64 lines = 0;
    desk::OnDialog("IDD_GM_MP2", [&](s_WND* dialog) {
      const auto row = [&] { return LST_Find(GetDlgItem(dialog, SERVERS), ours.c_str()); };
      TST_WaitFor([&] {
        // Each try sends the timer message by hand before it looks for the row again.
        SendMessage(dialog, WM_TIMER, 213, 0);
        return row() >= 0;
      });
      // One server may stand in the list once, however many answers came in, so the count must be
      // 1.
      lines = std::ranges::count(GM_MP_enum_servers.places, place);
      desk::DblClick(dialog, SERVERS, row());
    });
    // A failed start gives 0, so the one expected 1 covers both the list and the start.
    return GM_MP_DebugStart(1) ? lines : 0;
  }),
            1)
      << "it has answered twice";
  AwaitOwnPlayer(ann);
}

TEST_F(NetworkGame, TheStartDialogJoinsAFixedTargetAndRemembersTheLastMap) {
  Serve("dm");
  Start(ann);
  const auto choose = [](std::initializer_list<const char*> steps) {
    for (const char* step : steps) program.session->AddStep(step);
    return GM_MP_DebugStart(1);
  };
  EXPECT_EQ(ann.Do([=, ip = address] {
    const std::string target = ws::inet_ntoa(ws::htonl(ip));
    Write("ini\\dbg\\mpstart.ini", "[Join]\n2 = ours, " + target + ", 19900\n");
    // The port here is 19950 and that of the target 19900, so the two can be told apart.
    Write("ini\\mp\\settings\\mp_server.ini",
          "[srv.ip]\nparam0 = str, " + target + "\n[srv.port]\nparam0 = int, 0, 65535, 19950\n");
    return choose({"click 1", "click 1038"});
  }),
            1)
      << "no map is selected yet";
  AwaitOwnPlayer(ann);

  EXPECT_EQ(ann.Do([=] { return choose({"choose 1379 \"ford - flag\"", "click 1"}); }), 1);
  AwaitOwnPlayer(ann);
  Enter(ann, 1);
  // Nothing is chosen this time, so the mode flag can come from the start before alone.
  EXPECT_EQ(ann.Do([=] { return choose({"click 1"}); }), 1);
  EXPECT_TRUE(ann.Do([] { return GNT_game.IsMpServer() && GM_MP_running.GetMode()->name == "flag"; }));
}
