// Console commands of a server: from its own console, from an administrator, and from a plain player.
#include "base/clock.h"
#include "game/characters/hud/notices.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/server_settings.h"
#include "game/net/rules/voting.h"
#include "tests/game/net/network_game.h"

namespace {

// Types console commands on the server or on a guest's machine and compares the printed answers,
// then waits for the effects to show. Ask notes where the console history ends, types the line,
// lets the server answer and has PrintedSince gather what was added, up to the first index that
// yields no line. Several tests run as one long story, in which a command relies on the map, the
// votes and the bans that earlier ones left behind.
std::string PrintedSince(u32 index) {
  std::string printed;
  for (char line[CNS_LINE_SIZE]; CNS_GetHistoryline(index, line, sizeof line) == 1; index++)
    printed += std::string(line) + "\n";
  return printed;
}

class Commands : public NetworkGame {
 protected:
  // What that machine's console has printed by the time that the server has answered.
  std::string Ask(s_Player& machine, const std::string& line) {
    // Read before typing, as the typed line itself lands in the history too. If the end is 40, the
    // line becomes 40 and the answer starts at 41.
    const u32 before = machine.Do([] { return CNS_GetHistoryEnd(); });
    Type(machine, line);
    Play(3);
    return machine.Do([before] { return PrintedSince(before + 1); });  // without the line itself
  }
};

}  // namespace

TEST_F(Commands, AnswerWhoeverMayUseThem) {
  constexpr const char* REFUSED = "That is for administrators only\n";
  // The table is run in order, and twice with full rights, so it has to leave things as it found
  // them. Side 1 is locked and a second try refused, then side.lock 2 unlocks it and a second try
  // finds nothing to unlock.
  const struct {
    const char *line, *answer;
    bool for_administrators = false;
  } commands[] = {
      {"mrot.list", "0) ford - flag\n1) ford - dm\nNow: ford - flag\n"},
      {"mrot.changemap hill dm", "No map hill\n"},
      {"mrot.changemap Lakeside flag", "No mode flag on lakeside: it has dm (Free for all), rounds (Elimination)\n"},
      {"mrot.changemap lakeside.ini flag",
       "No mode flag on lakeside: it has dm (Free for all), rounds (Elimination)\n"},
      {"mut.list", "0) airstriketime\nairstriketime.mult = 50\n"},
      {"srv.friendlyfire 500", "srv.friendlyfire takes 0 to 100; it is 100 now\n", true},
      {"pl.kick 9", "No player 9\n"},
      {"pl.changeside 9 1", "No player 9\n", true},
      {"pl.changeside 1 2", "Incorrect side ID\n", true},
      {"side.lock 1", "", true},
      {"side.lock 1", "Side 1 is already locked\n", true},
      {"side.lock 2", "", true},
      {"side.lock 2", "No side is locked - nothing to unlock\n", true},
      {"ban.list", "Ban List, items: 0\n", true},
      {"ban.clear 0", "No ban 0\n", true},
      {"ban.clearall", "Ban list cleared\n", true},
      {"mrot.restartround", "", true},
      {"srv.adminpassword", "srv.adminpassword = key\n", true},
  };
  Serve("flag", "srv.adminpassword = key\n[Mutator 0]\ndeffile = airstriketime\nairstriketime.mult = 50");
  Join(ann);
  for (const auto& c : commands) EXPECT_EQ(Ask(server, c.line), c.answer) << c.line;
  // Ann has no rights yet. The marked commands are refused and so change nothing, while the others
  // answer her as they do the server.
  for (const auto& c : commands) EXPECT_EQ(Ask(ann, c.line), c.for_administrators ? REFUSED : c.answer) << c.line;
  // Only the beginning is compared, because the ping differs from run to run. The address after it
  // is shown on the server's console but not to a player.
  const std::string players = "Players: 1\n*Ann, id: 1, rank: 0, Spectators, score: 0, ping: ";
  EXPECT_TRUE(Ask(server, "pl.list").starts_with(players) && Ask(server, "pl.list").find(", 127.") != players.npos);
  EXPECT_TRUE(Ask(ann, "pl.list").starts_with(players) && Ask(ann, "pl.list").find(", 127.") == players.npos);
  EXPECT_NE(Ask(ann, "mrot.listavailable").find("\nford - dm, flag"), std::string::npos);
  EXPECT_EQ(Ask(ann, "admin.start kez"), "Wrong password, 2 attempts left\n");
  EXPECT_EQ(Ask(ann, "admin.start key"), "Accepted\n");
  for (const auto& c : commands) EXPECT_EQ(Ask(ann, c.line), c.answer) << c.line;
  // Ann is an administrator by now, and even the server's console can't kick her.
  EXPECT_EQ(Ask(server, "pl.kick 1"), "Not possible for Ann (1)\n");

  EXPECT_EQ(Ask(server, "rep.play any"), "Play replay error\n");
  // A replay that fails to open must leave the running game and its server as they were.
  EXPECT_TRUE(server.Do([] { return program.session->Frame() && GNT_main.server; }));
}

// Players' lines and what they are told travel without accents.
TEST_F(Commands, NameMapsAndModesInTheirOwnLettersAndAdministratorsChooseThem) {
  // The map is put in place before Serve, with one mode in accented letters and one in Cyrillic.
  server.Do([] {
    program.Put("ini/mp/maps/höhe.ini",
                "[MpMap]\nsco = levels\\ford\\ford.sco\nname = höhe\n"
                "[fähnchen]\nscript = ini\\mp\\modes\\flag\nlimitpl = 8, 8\ndesc = Fähnchen\n"
                "[гонка]\nscript = ini\\mp\\modes\\dm\nlimitpl = 8, 0\ndesc = Гонка\n");
  });
  Serve("flag", "srv.adminpassword = key");
  Join(ann);
  EXPECT_EQ(Ask(ann, "admin.start key"), "Accepted\n");
  // The server's own console keeps the accents and the Cyrillic letters, and finds the map
  // whatever the case of its first letter.
  EXPECT_EQ(Ask(server, "mrot.changemap H\xF6he race"),
            "No mode race on h\xF6he: it has f\xE4hnchen (F\xE4hnchen), гонка (Гонка)\n");
  // What Ann is told has lost its accents, and the five Cyrillic letters have become five question
  // marks. The literal is split because two question marks and a bracket in a row would form a
  // trigraph.
  EXPECT_EQ(Ask(ann, "mrot.changemap H\xF6he.ini race"),
            "No mode race on hohe: it has fahnchen (Fahnchen), ????? (????"
            "?)\n");
  // As an administrator she changes the map at once, without a vote. Her accented line must still
  // find the right map and mode.
  Type(ann, "mrot.changemap H\xF6he F\xE4hnchen");
  Await(server, "the other map",
        [] { return GM_MP_running.GetMap()->name == "h\xF6he" && GM_MP_running.GetMode()->name == "fähnchen"; });
}

TEST_F(Commands, MovePlayersAndMapsAndSendPlayersAway) {
  Serve("flag");
  Join(ann);
  Enter(ann, 0);
  server.Do([] { const_cast<s_GM_MP_Side*>(GM_MP_classes.FindSide(1))->locked = 1; });  // for players alone
  // Sets the rank that all classes ask for. At 1 no class of the side is open to Ann, whose rank
  // is 0, and at 0 they are open again.
  const auto need_rank = [](u32 rank) {
    for (s_GM_MP_Class& c : GM_MP_classes.classes) c.required_rank = rank;
  };
  server.Do([=] { need_rank(1); });
  EXPECT_EQ(Ask(server, "pl.changeside 1 1"), "Side 1 has no room for player 1\n");
  server.Do([=] { need_rank(0); });
  Type(server, "pl.changeside 1 1");
  // Beyond x 30 she has begun a new life on the other side instead of staying where she was.
  Await(ann, "her new side", [] { return Own()->info.side == 1 && IsAlive(1) && Own()->character->pos.x > 30; });
  EXPECT_TRUE(ann.Do([] {
    // The lowest byte holds the first weapon: 0x0205 & 0xFF gives 5. Having it shows that she was
    // equipped for her new class.
    const u32 first_weapon = GM_MP_classes.classes[Own()->info.class_index].GetSlotWeapons() & 0xFF;
    return Own()->character->inventory.HasWeapon(first_weapon);
  }));

  // From a plain player the same command only starts a vote. Map and mode are found in capitals
  // too.
  Type(ann, "mrot.changemap FORD DM");
  Await(ann, "the vote", [] { return GM_MP_voting.kind == VOTE_CHANGE_MAP; });
  ann.Do([] { program.session->AddStep("key F1"); });
  Await(server, "her choice", [] { return GM_MP_voting.yes == 1; });
  // Ends the vote on the server with her one yes, so the test needn't wait for its time to run
  // out.
  server.Do([] { GM_MP_voting.End(); });
  Await(ann, "the other mode", [] { return GM_MP_running.GetMode()->name == "dm"; });
  AwaitOwnPlayer(ann);
  EXPECT_EQ(Ask(server, "mrot.list"), "0) ford - flag\n1) ford - dm\nNow: ford - dm\n")
      << "an entry of the rotation is gone to";

  Type(server, "pl.kick " + std::to_string(ann.id));
  Await(ann, "the end of her game", [] { return !GNT_main.client; });
  // A kick doesn't keep her out: she can join again, and is then banned under her new id. The 0
  // stands for a ban without end, as the list below shows.
  Join(ann);
  Type(server, "pl.ban " + std::to_string(ann.id) + " 0");
  // One client is still counted after the only guest has gone.
  Await(server, "her leaving", [] { return GNT_main.server->CountClients() == 1; });
  // Returns a reference, so that SetValue changes the table itself and not a copy.
  const auto time_limit = [](s_OPT_Table& of) -> s_OPT_Param& { return of.Find("mode.timelimit")->params[0]; };
  // Marks entry 1 of the rotation with a time limit of 7, to tell later whether its own settings
  // are in force.
  server.Do([=] { time_limit(*GM_manager.server_settings->GetRotationSettings(1)).SetValue({.i = 7}); });
  Type(server, "mrot.changemap lakeside dm");
  Await(server, "the other map", [] { return GM_MP_running.GetMap()->name == "lakeside"; });
  EXPECT_EQ(Ask(server, "mrot.list"), "0) ford - flag\n1) lakeside - dm\nNow: lakeside - dm\n")
      << "any other takes the running one's place";
  // Lakeside stands in for entry 1 but must not run with the limit that was set up for ford.
  EXPECT_NE(server.Do([=] { return time_limit(*g_OPT_MpSettings.Get(1)).value.i; }), 7);
  // From entry 1 the next one is entry 0 again. Going back to ford dm then finds entry 1 with its
  // own map, and its limit of 7 counts once more.
  for (const auto& [line, mode] : {std::pair("mrot.next", "flag"), {"mrot.changemap ford dm", "dm"}}) {
    Type(server, line);
    Await(server, line,
          [mode = mode] { return GM_MP_running.GetMap()->name == "ford" && GM_MP_running.GetMode()->name == mode; });
  }
  EXPECT_EQ(Ask(server, "mrot.list"), "0) ford - flag\n1) ford - dm\nNow: ford - dm\n");
  EXPECT_EQ(server.Do([=] { return time_limit(*g_OPT_MpSettings.Get(1)).value.i; }), 7) << "as the host has set it up";
  EXPECT_EQ(Ask(server, "ban.list"), "Ban List, items: 1\n0) Ann, permanently\n");

  // The next run of the server: Ann stays banned, a ban of an hour runs out.
  EXPECT_TRUE(server.Do([] {
    // A second list read from the file plays the part of a new start, so it holds only what the
    // server has stored.
    c_GNT_BanList stored;
    stored.Load(GNT_BAN_FILE);
    stored.entries.emplace_back().minutes_left = 60;
    // Sixty ticks of 60.01 seconds make 3600.6, just over the hour, so rounding can't leave a rest
    // of the ban.
    for (u32 minute = 0; minute < 60; minute++) stored.Tick(60.01f);
    return stored.entries.size() == 1 && stored.IsBanned(GNT_main.server->bans.entries.at(0).identity);
  }));
}

TEST_F(Commands, WrongPasswordsLockOutThePlayerForAWhile) {
  static constexpr const char* password = "t\xFCr";
  // The settings hold these passwords in UTF-8, with two bytes for an accented letter, while
  // players type one byte. The two forms have to match.
  Serve("dm", "srv.adminpassword = cl\xC3\xA9\nsrv.password = t\xC3\xBCr");
  Start(ben);
  // Ben takes Ann's name before he joins, so the server has to tell two players of one name apart.
  ben.Do([] { GAM_MpPublic_SetNickName("Ann", ""); });
  Join(ann, password);
  Join(ben, password);
  for (const char* const left : {"2", "1", "0"})
    EXPECT_EQ(Ask(ann, "admin.start kez"), std::string("Wrong password, ") + left + " attempts left\n");
  ann.Do([] { GAM_LeaveGame(); });
  // Leaving and joining again gives her a new id, 3, but no new attempts: even the right password
  // is refused below.
  Join(ann, password);
  EXPECT_NE(Ask(ben, "pl.list").find("*Ann (3), id: 3,"), std::string::npos);
  const std::string login = "admin.start cl\xE9";
  EXPECT_EQ(Ask(ann, login), "No attempts left, wait ten minutes\n");
  EXPECT_EQ(Ask(ben, login), "Accepted\n") << "from the same address";
  // This is 601 seconds in nanoseconds, one more than the ten minutes she has to wait. The
  // server's clock is the one that counts.
  server.Do([] { clk::Advance(601'000'000'000); });
  EXPECT_EQ(Ask(ann, login), "Accepted\n");

  const std::string log = server.Do([] {
    std::vector<u8> bytes;
    FS_ReadAll("server_log.txt", &bytes);
    return std::string(bytes.begin(), bytes.end());
  });
  // The first such entry is Ben's login and the last is Ann's. The text searched for has 22
  // characters, so 25 take in three more after the # sign, and these must differ. With a single
  // entry both searches would meet at one place and the test would fail.
  const size_t first = log.find("  administrator: Ann #"), second = log.rfind("  administrator: Ann #");
  EXPECT_NE(log.substr(first, 25), log.substr(second, 25)) << "one name, two players";

  ann.Do([] { GAM_LeaveGame(); });
  Await(ben, "the news of the one who left", [] {
    const auto& lines = GM_notices.lists[HUD_LIST_MESSAGES].lines;
    return std::ranges::any_of(lines, [](const auto& line) { return line.text == u"Ann (3) left the game"; });
  });
}

TEST_F(Commands, SettingsOfTheStartAndVotesAgainstAdministratorsComeToNothing) {
  Serve("flag", "srv.adminpassword = key");
  Join(ann);
  Join(ben);
  EXPECT_EQ(Ask(server, "srv.port 20000"), "srv.port counts at the next start: change it where the server is set up\n");
  // Asked again, it still names the port in use, so the refused value wasn't kept.
  EXPECT_EQ(Ask(server, "srv.port"), FMT_Text("srv.port = %d\n", TST_GAME_PORT));

  Type(ann, "pl.kick " + std::to_string(ben.id));
  Await(ben, "the vote", [] { return GM_MP_voting.kind == VOTE_KICK; });
  // Ben gains his rights while the vote against him is running, which has to end it on all
  // machines.
  Type(ben, "admin.start key");
  for (s_Player* machine : {&server, &ann, &ben})
    Await(
        *machine, "its end", [] { return GM_MP_voting.kind == VOTE_NONE; }, 10);
  // Time goes on after the vote has ended, so that a kick which came late would still show.
  Play(16 * RATE);
  EXPECT_TRUE(ben.Do([] { return GNT_main.client != nullptr; }));
}

TEST_F(Commands, AServerThatIsSentOnAtItsVeryStartHasAMap) {
  Serve("flag");
  // Typed with no Play after Serve, so the change comes while the server is still starting. From
  // ford - flag, the first entry, it leads to ford - dm.
  Type(server, "mrot.next");
  Play(8 * RATE);
  EXPECT_NE(Ask(server, "mrot.list").find("Now: ford - dm"), std::string::npos);
}
