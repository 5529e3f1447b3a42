// A dedicated server and its players, each a process of its own, with our own online service.
#include <chrono>
#include <filesystem>
#include <thread>

#include "engine/core/texts.h"
#include "engine/online/local_service.h"
#include "game/core/settings/profile_store.h"
#include "game/discovery/online/profile.h"
#include "game/discovery/online/statistics.h"
#include "game/discovery/online/statistics_connection.h"
#include "game/gui/text.h"
#include "game/net/rules/maps.h"
#include "game/players/who_plays.h"
#include "tests/game/net/network_game.h"
#include "tests/new_folder.h"
#include "tests/wait_for.h"

namespace {

// Follows logins, ranks and earned points from the service through the dedicated server to what
// each player's machine shows. The service lives in the test itself, while the game runs in
// machines that are reached through Do, whose lambdas carry copies of values and not the fixture.
// Nothing moves unless frames are played, so the helpers play until an awaited state is seen. A
// test adds accounts, starts the service, begins a map, earns points and ends the map, since only
// then does a higher rank show. Destroying and remaking the service stands for an outage.
class OnlineGame : public NetworkGame {
 protected:
  void StartService() {
    // A failed start returns here, before any machine is told of a host.
    ASSERT_TRUE(service->Start(ws::inet_ntoa(ws::htonl(address))));
    for (s_Player* machine : {&server, &ann, &ben})
      machine->Do([ip = address] { GSU_SetServiceHost(ws::inet_ntoa(ws::htonl(ip))); });
  }

  // The id must fit the order in which the test adds its accounts: the first has 1, so "eva",
  // added second, is stored with 2.
  void StoreProfile(s_Player& player, const char* password, const char* nick = "ann", i32 id = 1) {
    player.Do([=] {
      GMENU_SaveDir_WriteText(GAM_ONLINE_GetProfilePath(), GAM_ONLINE_EmailKey(), "a@b.cd");
      GMENU_SaveDir_WriteText(GAM_ONLINE_GetProfilePath(), GAM_ONLINE_PasswordKey(), password);
      GMENU_SaveDir_WriteText(GAM_ONLINE_GetProfilePath(), GAM_ONLINE_NickKey(), nick);
      GMENU_SaveDir_WriteInt(GAM_ONLINE_GetProfilePath(), GAM_ONLINE_ProfileIdKey(), id);
    });
  }
  // The profile is written between the start and the join, so it is there when the server first
  // asks who the player is.
  void JoinAs(s_Player& player, const char* password) {
    Start(player);
    StoreProfile(player, password);
    Join(player);
  }
  // The service works beside the frames, so each of them leaves it some time. It may have been too slow for the
  // server's first try, so there are frames enough for others.
  template <class F>
  void AwaitAnswer(s_Player& machine, const char* what, F holds) {
    // With a millisecond's sleep in each, 4000 frames give the service at least four seconds of
    // real time.
    constexpr u32 MOST_FRAMES = 4000;
    for (u32 i = 0; i < MOST_FRAMES && !machine.Do(holds); i++) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      Play(1);
    }
    // The loop above ends silently when its frames run out, so the verdict, with the name of what
    // was missing, is left to this call.
    Await(machine, what, holds, 0);
  }
  void AwaitLogin(s_Player& player, e_GNT_GsLoginState state) {
    AwaitAnswer(player, "the end of its login", [state] { return GNT_main.stats->login_state == state; });
  }
  // Changes the server's own record of Ann, who must have entered the map. Each call is worth one
  // rank point beside the score of 3: two calls are later told as "rankpoints" 2.
  void EarnPoints() {
    server.Do([id = ann.id] {
      s_GNT_SrvPlayer* const player = GNT_main.server->FindSrvPlayer(id);
      player->AddScore(3);
      player->stats.rank_timer = 299;
    });
    Play(2 * RATE);
  }
  // Any machine can be asked, as the id is the same on all. A player who is not there yet counts
  // as not yet ranked.
  void AwaitAnnsRank(s_Player& machine, u32 rank) {
    AwaitAnswer(machine, "Ann's rank", [rank, id = ann.id] {
      const c_GNT_player* const player = GNT_players->FindPlayer(id);
      return player && player->rank == rank;
    });
  }
  // Needs a started service with Ann's account. Rank 1 is awaited before she enters, so her login
  // is through when she begins to earn.
  void BeginAsAnn() {
    Serve("dm");
    JoinAs(ann, "secret");
    AwaitAnnsRank(ann, 1);
    Enter(ann, 0);
  }
  // Waits until the server has noticed, so that whatever follows happens during the outage. The
  // pointer stays null until the test makes a new service.
  void LoseService() {
    service.reset();
    AwaitAnswer(server, "the loss", [] { return !GNT_main.stats->connected; });
  }

  // Exists from the start so that accounts can be added, but listens only after StartService.
  std::unique_ptr<c_GSL_Service> service = std::make_unique<c_GSL_Service>();
};

TEST_F(OnlineGame, PointsEarnedOnOneMapRaiseTheRankOnTheNext) {
  StartService();
  service->AddProfile("a@b.cd", "secret", "ann", 23);  // one short of the second rank
  Serve("dm");
  JoinAs(ann, "secret");
  AwaitLogin(ann, GS_LOGIN_SENT);
  AwaitAnnsRank(ann, 1);
  JoinAs(ben, "guess");
  AwaitLogin(ben, GS_LOGIN_FAILED);
  AwaitAnnsRank(ben, 1);
  Await(
      ben, "the reason", [] { return program.session->Driver()->HasText(GUI_Narrow(WTXT_Get(3285)).c_str()); }, 100);
  Enter(ann, 0);
  EarnPoints();

  // Ending the map sends its points: 23 and the one just earned make 24, the second rank. Ben sees
  // it although his own login failed.
  Type(server, "mrot.restartmap");
  AwaitAnnsRank(ben, 2);
  EXPECT_EQ(service->CountFinalGames(), 1u);
  EXPECT_EQ(service->StatInt("Ann", "score"), 3);
  EXPECT_EQ(service->StatInt("Ann", "dmtime"), 2);

  Type(server, "mrot.next");
  Await(ann, "the next map", [] { return GM_MP_running.GetMode() && GM_MP_running.GetMode()->name == "flag"; });
  AwaitOwnPlayer(ann);
  AwaitAnnsRank(ann, 2);
}

TEST_F(OnlineGame, AServiceThatComesLateIsFoundAndAsksThePlayersWhoAreThere) {
  Serve("dm");
  Join(ann);
  JoinAs(ben, "secret");
  AwaitLogin(ann, GS_LOGIN_NO_STATISTICS);
  service->AddProfile("a@b.cd", "secret", "ann", 23);
  StartService();
  // One large tick replaces a long wait before the server tries the service again.
  server.Do([] { GNT_main.stats->DoTick(31); });
  AwaitLogin(ann, GS_LOGIN_FAILED);
  AwaitLogin(ben, GS_LOGIN_SENT);
  EXPECT_TRUE(server.Do([] { return HasPrinted("Srv GsStats - Initialized (v2)"); }));

  StoreProfile(ann, "secret");
  ann.Do([] { GNT_main.stats->OnProfileStored(); });
  AwaitLogin(ann, GS_LOGIN_SENT);
  AwaitAnnsRank(ann, 1);
}

// Ann's point is earned offline and told while "eva" is signed in. Only if it still goes to "ann"
// does that account get from 23 to 24 and to rank 2.
TEST_F(OnlineGame, WhatIsEarnedWhileTheServiceIsAwayBelongsToTheAccountThatEarnedIt) {
  const auto start = [this] {
    service = std::make_unique<c_GSL_Service>();
    service->AddProfile("a@b.cd", "secret", "ann", 23);
    service->AddProfile("a@b.cd", "secret", "eva", 0);
    StartService();
  };
  // The server must know the new account before the map is restarted, hence the wait on its side.
  const auto sign_in = [this](const char* nick, i32 id) {
    StoreProfile(ann, "secret", nick, id);
    ann.Do([] { GNT_main.stats->OnProfileStored(); });
    AwaitAnswer(server, "the account",
                [id, a = ann.id] { return GNT_main.server->FindClientOfPlayer(a)->profile_id == id; });
  };
  start();
  BeginAsAnn();
  LoseService();
  EarnPoints();
  start();
  server.Do([] { GNT_main.stats->DoTick(31); });
  AwaitAnswer(server, "the service", [] { return GNT_main.stats->connected; });
  Play(RATE);
  sign_in("eva", 2);
  Type(server, "mrot.restartmap");
  Play(RATE);
  sign_in("ann", 1);
  AwaitAnnsRank(ann, 2);
}

// Two maps bring one point each, so 22 becomes 24 only if both are kept and told.
TEST_F(OnlineGame, PointsOfMapsThatEndWhileTheServiceIsAwayAreToldOnce) {
  const auto start = [this] {
    service = std::make_unique<c_GSL_Service>();
    service->AddProfile("a@b.cd", "secret", "ann", 22);  // two short of the second rank
    StartService();
  };
  start();
  BeginAsAnn();
  LoseService();
  for (int map = 0; map < 2; map++) {
    EarnPoints();
    Type(server, "mrot.restartmap");
    Play(RATE);
    // A restart takes her out of play, so she enters again before she can earn more.
    Enter(ann, 0);
  }
  start();
  server.Do([] { GNT_main.stats->DoTick(61); });
  AwaitAnswer(server, "the service", [] { return GNT_main.stats->connected; });
  AwaitAnswer(server, "her points", [] { return GNT_main.stats->untold.empty(); });
  Type(server, "mrot.restartmap");
  AwaitAnnsRank(ann, 2);
  EXPECT_EQ(service->StatInt("Ann", "rankpoints"), 2);
  Type(server, "mrot.restartmap");
  Play(RATE);
  // The second game must have arrived before its zero is read, or the 2 of the game before would
  // still stand.
  ASSERT_TRUE(TST_WaitFor([this] { return service->CountFinalGames() == 2; }));
  EXPECT_EQ(service->StatInt("Ann", "rankpoints"), 0) << "told twice";
}

TEST_F(OnlineGame, HoweverOftenAMapIsStartedAnewItsPlayersStaySignedIn) {
  StartService();
  service->AddProfile("a@b.cd", "secret", "ann", 23);
  BeginAsAnn();
  for (int restart = 1; restart <= 6; restart++) {
    SCOPED_TRACE(restart);
    Type(server, "mrot.restartmap");
    Play(RATE);
    AwaitAnswer(server, "her account", [id = ann.id] {
      const auto& connection = GNT_main.stats->connection;
      return connection && connection->GetProfile(id) == 1;
    });
  }
}

// As when the service comes back just before a map ends.
TEST_F(OnlineGame, PointsOfWhoHasNotAnsweredTheServiceAreToldWithTheNextMap) {
  StartService();
  service->AddProfile("a@b.cd", "secret", "ann", 23);  // one short of the second rank
  BeginAsAnn();
  EarnPoints();
  // Renewing the game just before the map ends leaves no time for Ann's answer, so her point has
  // to wait among the untold ones.
  server.Do([] { GNT_main.stats->connection->RenewGame(); });
  Type(server, "mrot.restartmap");
  Play(RATE);
  AwaitAnswer(server, "her answer", [] { return GNT_main.stats->untold.empty(); });
  Type(server, "mrot.restartmap");
  AwaitAnnsRank(ann, 2);
}

TEST_F(OnlineGame, PointsOutlastTheServiceAndTheServer) {
  const std::string folder = TST_NewFolder(), file = folder + "/accounts.txt";
  std::string error;
  ASSERT_TRUE(service->KeepAccounts(file, &error)) << error;
  service->AddProfile("a@b.cd", "secret", "ann", 23);
  StartService();
  BeginAsAnn();
  EarnPoints();
  Type(server, "mrot.restartmap");
  AwaitAnnsRank(ann, 2);
  ann.Do([] { GAM_LeaveGame(); });
  server.Do([] { program.session->Stop(); });

  // Assignment alone would build the new service while the old one still exists. No account is
  // added this time, so rank 2 can come only from the file.
  service.reset();
  service = std::make_unique<c_GSL_Service>();
  ASSERT_TRUE(service->KeepAccounts(file, &error)) << error;
  StartService();
  Serve("dm");
  Join(ann);
  AwaitAnnsRank(ann, 2);
  std::filesystem::remove_all(folder);
}

}  // namespace
