// The developers' start dialog.
#include "engine/net/winsock.h"
#include "game/net/rules/maps.h"
#include "tests/game/net/network_game.h"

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
    Write("ini\\mp\\settings\\mp_server.ini",
          "[srv.ip]\nparam0 = str, " + target + "\n[srv.port]\nparam0 = int, 0, 65535, 19950\n");
    return choose({"click 1", "click 1038"});
  }),
            1)
      << "no map is selected yet";
  AwaitOwnPlayer(ann);

  EXPECT_EQ(ann.Do([=] { return choose({"choose 1379 \"ford - flag\"", "click 1"}); }), 1);
  AwaitOwnPlayer(ann), Enter(ann, 1);
  EXPECT_EQ(ann.Do([=] { return choose({"click 1"}); }), 1);
  EXPECT_TRUE(ann.Do([] { return GNT_main.IsMpServer() && GM_manager.GetMode()->name == "flag"; }));
}
