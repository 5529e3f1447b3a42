// The windows of a dedicated server: the one that sets it up, and the one that it runs in.
#include "engine/desktop/controls.h"
#include "engine/desktop/driver.h"
#include "tests/game/net/network_game.h"

namespace {

constexpr int SUGGESTIONS = 1004, COMMAND_LINE = 1052, OUTPUT = 1244, COUNTS = 1382, MAP = 1384;

std::string Text(int control) { return desk::Text(GAM_DEDSRV_GetWindowHandle(), control); }
std::vector<std::string> Rows(int control) { return desk::Rows(GAM_DEDSRV_GetWindowHandle(), control); }

// Queues one step and runs five frames, so that the windows have dealt with it before the caller
// reads them or sends the next one.
void Keys(const char* keys) {
  program.session->AddStep(keys);
  for (int i = 0; i < 5; i++) program.session->Frame();
}

}  // namespace

TEST_F(NetworkGame, AServerIsStartedAndRunFromItsWindows) {
  server.started = server.Do([ip = address] {
    const std::string own = ws::inet_ntoa(ws::htonl(ip));
    program.Put("ini/mp/settings/mp_server.ini",
                "[srv.ip]\nparam0 = str, " + own +
                    "\n[srv.maxclns]\nparam0 = int, 1, 9, 9\n[srv.port]\nparam0 = int, 0, 65535, 19900\n");
    program.Put("profiles/hidden/cfg/host.srv", "[Map 1]\nmap = ford.ini, dm\n");  // else the first map that there is
    return program.Start({"--dedicated", "--do", "press Shift+Tab", "--do", "press Enter"}, RATE);
  });
  ASSERT_TRUE(server.started);
  Join(ann);
  Play(10);
  EXPECT_TRUE(server.Do([] { return Text(COUNTS); }).starts_with("Clients: 1\nPlayers: 1  In play: 0"));
  EXPECT_TRUE(server.Do([] { return Text(MAP); }).starts_with("ford dm\n"));

  // The two halves "ban.cl" and "earall" make up "ban.clearall". The suggestions are read after
  // the first half, Enter must leave the command line empty (the "[]"), and Up must bring the
  // command back.
  EXPECT_EQ(server.Do([] {
    Keys("write ban.cl");
    std::string offered;
    for (const std::string& row : Rows(SUGGESTIONS)) offered += row + " ";
    Keys("write earall");
    Keys("press Enter");
    offered += "[" + Text(COMMAND_LINE) + "]";
    Keys("press Up");
    return offered + Text(COMMAND_LINE);
  }),
            "ban.clear ban.clearall []ban.clearall");
  // Down first leaves the recalled command, so that the new text doesn't continue it. With a
  // suggestion chosen, the first Enter takes it into the line and the second one runs it.
  EXPECT_EQ(server.Do([] {
    Keys("press Down");
    Keys("write mrot.li");
    Keys("choose 1004 1");
    Keys("press Enter");
    const std::string taken = Text(COMMAND_LINE);
    Keys("press Enter");
    return HasPrinted("Maps on the server") ? taken : "it did not run";
  }),
            "mrot.listavailable");
  EXPECT_EQ(server.Do([] {
    for (int i = 0; i < 150; i++) CNS_AddTxt("line %d", i);
    Keys("press Down");
    Keys("press Page Up");
    return Rows(OUTPUT).front() + ", " + Rows(OUTPUT).at(desk::State(GAM_DEDSRV_GetWindowHandle(), OUTPUT));
  }),
            "line 51, line 139");
  // Closing the window ends the program, which shows in Frame() returning false.
  EXPECT_FALSE(server.Do([] {
    desk::Click(GAM_DEDSRV_GetWindowHandle(), IDCANCEL);
    return program.session->Frame();
  }));
}
