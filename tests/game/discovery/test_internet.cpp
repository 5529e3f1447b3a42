// Servers are listed, asked and reported, and players sign in, against our own online service on the loopback.
#include "engine/console/console.h"
#include "game/discovery/internet_listener.h"
#include "game/discovery/lan_enumerator.h"
#include "game/discovery/lan_listener.h"
#include "game/discovery/online/account.h"
#include "game/discovery/online/statistics.h"
#include "game/discovery/server_info.h"
#include "game/frame/manager.h"
#include "game/net/rules/maps.h"
#include "tests/game/discovery/internet.h"

using namespace ServerEnumeration;

namespace {

void Publish(Listener* listener, const std::map<std::string, std::string>& keys) {
  // The lock is held until all keys are in, so that a question arriving meanwhile is not answered
  // from half of them.
  const Listener::Locked locked(listener);
  for (const auto& [key, value] : keys) listener->dictionary.SetString(key, value);
}

TEST_F(Internet, ASearchAsksEveryListedServerAndKeepsItsSpelling) {
  // Ports 1000 to 1024 alternate between two spellings of one word, even ones in capitals. If
  // equal words were shared regardless of case, one spelling would appear for both.
  for (int i = 0; i < 25; i++)
    service.AddFakeServer({{"hostname", i % 2 ? "Delta" : "DELTA"}, {"hostport", std::to_string(1000 + i)}});
  // Can't be asked without a port, so it must be missing from the 25 that are counted.
  service.AddFakeServer({{"hostname", "no port"}});
  ServerList found;
  Search(&found);
  int count = 0;
  for (ServerList::Iterator at(found); at.Current(); at.Next(), count++) {
    EXPECT_EQ(at.Current()->GetString("hostname"), at.Current()->port % 2 ? "Delta" : "DELTA");
    EXPECT_TRUE(at.Current()->keys.HasKey("ping"));
  }
  EXPECT_EQ(count, 25);
}

TEST_F(Internet, ARestartedServerOutlivesItsSilentFormerSelf) {
  const auto list = [this](u16 query_port, const char* game_port) {  // a server that dies without a word
    c_GSU_Socket dead;
    Bind(&dead, ws::DATAGRAM, query_port);
    // The literals end in "s" because they contain zero bytes, at which a plain C string would
    // stop.
    dead.SendTo(Bytes("\3KKKKgamename\0juntrava2\0hostport\0"s + game_port + "\0\0"s), At(GS_MASTER_PORT));
    // The challenge starts after the first seven bytes of the answer and ends at the zero byte.
    // The service lists the server only after the matching response. The socket closes when the
    // lambda returns, and from then on the query port is silent.
    const std::string challenge = Receive(dead).c_str() + 7;
    dead.SendTo(Bytes("\1KKKK" + GSU_ChallengeResponse(challenge, GS_SECRET_KEY) + '\0'), At(GS_MASTER_PORT));
  };
  list(20100, "1000");
  list(20101, "2000");
  // The restarted server: the same game port as the first dead one but another query port, so the
  // service lists both, three servers in all.
  service.AddFakeServer({{"hostport", "1000"}});
  ASSERT_TRUE(Until([this] { return service.CountServers() == 3; }));
  ServerList found;
  GridseekInetEnumerator search(&found);
  search.AddRequestedKey("hostport");
  search.Enumerate(nullptr);
  ASSERT_TRUE(Until([&] {
    search.HeartBeat();
    // The live server has answered while the questions to the dead ones are still open, so port
    // 2000 is still in the list.
    return found.Find(ip, 1000) && found.Find(ip, 1000)->keys.HasKey("ping");
  }));
  EXPECT_TRUE(found.Find(ip, 2000));
  // Three seconds let the open questions time out. The entry for port 1000 must survive the
  // failure of its former self, while port 2000, where nobody answered, goes.
  clk::Advance(3000000000);
  ASSERT_TRUE(Until([&] {
    search.HeartBeat();
    return search.IsDone();
  }));
  EXPECT_TRUE(found.Find(ip, 1000));
  EXPECT_FALSE(found.Find(ip, 2000));
}

TEST_F(Internet, ASearchEndsWhenTheListNeverComes) {
  service.Mute(GS_SVC_LIST, 1);
  std::vector<e_GSBR_Reason> told;
  s_GSBR_Browser* const browser =
      GSBR_New({"game", "game", "key"}, [&](e_GSBR_Reason reason, const s_GSBR_Server*) { told.push_back(reason); });
  ASSERT_EQ(GSBR_Update(browser, {.keys = {1}}), GSBR_OK);
  // Eight steps of one second are enough for the list request to time out. The error and the end
  // must each be told once, in this order, and not again in the remaining steps.
  for (int second = 0; second < 8; second++) {
    GSBR_Think(browser);
    clk::Advance(1000000000);
  }
  GSBR_Free(browser);
  EXPECT_EQ(told, (std::vector{GSBR_ERROR, GSBR_UPDATE_COMPLETE}));
}

TEST_F(Internet, AClosedServiceStaysClosed) {
  service.SetAvailability(GSL_TEMPORARILY_UNAVAILABLE);
  GAM_GS_SetUp();
  ASSERT_TRUE(Until([] { return GSAV_Think() != GSAV_WAITING; }));
  // Asks again after each three seconds, so a later retry or timeout can't turn the refusal into
  // another state.
  for (int i = 0; i < 3; i++, clk::Advance(3000000000)) EXPECT_EQ(GSAV_Think(), GSAV_TEMPORARILY_UNAVAILABLE);
}

TEST_F(Internet, ListenersAnswerQuestionsButNoAnswers) {
  GridseekListener internet(20100, own.c_str());
  // An even port from 21000 to 26998, chosen by the process id so that tests running side by side
  // rarely meet. The odd port above it is left for the second listener, which finds the first one
  // taken.
  const u16 lan_port = static_cast<u16>(21000 + getpid() % 3000 * 2);
  KrenListener lan(0x1234, lan_port, ip), second(0x5678, lan_port, ip);
  for (Listener* listener : std::initializer_list<Listener*>{&internet, &lan})
    Publish(listener, {{"hostname", "a\\b"}, {"maxclients", "8"}});
  // The text form uses the backslash as its separator, so the host name "a\b" is answered there as
  // "a/b"; the binary form returns it unchanged.
  const std::string head = "\xFE\xFD", key = "KKKK", text_answer = "\\hostname\\a/b\\final\\\\queryid\\1.1";
  const struct {
    u16 port;
    std::string ignored, question, answer;
  } cases[] = {
      {20100, head + "\0KKKK\5\1"s, head + "\0KKKK\2\5\1\0\0"s, "\0KKKK\0a\\b\0"s},
      {20100, head, head + "\0KKKK\xFF\0\0"s, "\0KKKKhostname\0a\\b\0\0"s},
      {20100, head + "\6KKKK1234", head + "\2KKKK" + std::string(40, 'x'), "\5KKKK" + std::string(32, 'x')},
      {20100, "", head + "\1KKKK0123456789\0"s, "\1KKKKEMebq1YyPKBtNgAA\0"s},
      {20100, "", head + "\1KKKKno end", "\1KKKK"},
      {20100, text_answer, "\\status\\", text_answer},
      {lan_port, "\xEF\xBE\xAD\xDE", "?", "\xEF\xBE\xAD\xDE\x34\x12\0\0hostname\0a\\b\0maxclients\0"s + "8\0"s},
      {static_cast<u16>(lan_port + 1), "\xEF\xBE\xAD\xDE", "?", "\xEF\xBE\xAD\xDE\x78\x56\0\0"s},
  };
  SOCK_SetBroadcast(asker.handle, true);
  for (const auto& c : cases) {  // an answer to the ignored one would come as that to a later question
    // LAN listeners are asked by broadcast and the internet listener at its own address. The
    // comparison works because each LAN port lies above 20100.
    const ws::s_Address to{ws::INET, ws::htons(c.port), c.port >= lan_port ? ws::BAD_ADDRESS : ip};
    asker.SendTo(Bytes(c.ignored), to);
    asker.SendTo(Bytes(c.question), to);
    EXPECT_EQ(Receive(asker), c.answer) << &c - cases;
  }
}

TEST_F(Internet, LongAnswersComeInSeveralPackets) {
  GridseekListener listener(20100, own.c_str());
  std::map<std::string, std::string> keys;
  // 60 values of 70 letters are 4200 bytes without their names, too much for one packet. Each key
  // must be there once the parts are joined, whatever their order of arrival.
  for (int i = 0; i < 60; i++) keys[FMT_Text("pid%d", i)] = std::string(70, static_cast<char>('A' + i % 26));
  Publish(&listener, keys);
  s_GSBR_QueryEngine engine;
  engine.socket.Open(ws::DATAGRAM);
  engine.most_pending = 1;
  engine.on_end = [](const t_GSBR_Server&, bool answered) { EXPECT_TRUE(answered); };
  const auto server = std::make_shared<s_GSBR_Server>();
  server->address = {ws::INET, ws::htons(20100), ip};
  GSBR_AddQuery(&engine, server, false, GSBR_FULL_QUERY);
  // The engine sends and receives only while it is being driven, and it is idle once the one
  // question has ended.
  ASSERT_TRUE(Until([&] {
    GSBR_EngineThink(&engine);
    return engine.IsIdle();
  }));
  std::map<std::string, std::string> told;
  GSBR_ServerEnumKeys(*server, [&](const std::string& key, const std::string& value) { told[key] = value; });
  EXPECT_EQ(told, keys);
}

TEST_F(Internet, SigningInTellsWhatIsWrong) {
  const i32 id = service.AddProfile("a@b.c", "secret", "nick", 0);
  // Each failing case has one wrong part, so the cause can be told exactly. The same account
  // object is used throughout: a failure must neither block the next attempt nor leave a profile
  // id behind.
  const struct {
    const char *email, *password, *nick;
    i32 cause;
  } cases[] = {{"x@b.c", "secret", "nick", GS_CAUSE_EMAIL},
               {"a@b.c", "guess", "nick", GS_CAUSE_PASSWORD},
               {"a@b.c", "secret", "other", GS_CAUSE_NICK},
               {"a@b.c", "secret", "nick", GS_CAUSE_DONE}};
  c_OnLineAccount account;
  for (const auto& c : cases) {
    account.Connect(c.email, c.password, c.nick);
    ASSERT_TRUE(Until([&] {
      account.HeartBeat();
      return account.GetState() != c_OnLineAccount::CONNECTING;
    }));
    EXPECT_EQ(account.GetCause(), c.cause);
    EXPECT_EQ(account.GetProfileId(), c.cause == GS_CAUSE_DONE ? id : 0);
  }

  constexpr int MOST_GUESSES = 20;
  c_OnLineAccount guesser;
  // Guesses until the service refuses to listen. The exact limit is not tested, just that it comes
  // within 20 attempts and that the reason is told to the player.
  for (int i = 0; i < MOST_GUESSES && guesser.GetCause() != GS_CAUSE_NO_SERVICE; i++) {
    guesser.Connect("a@b.c", "guess", "nick");
    ASSERT_TRUE(Until([&] {
      guesser.HeartBeat();
      return guesser.GetState() != c_OnLineAccount::CONNECTING;
    }));
  }
  EXPECT_TRUE(guesser.GetReason().starts_with("Too many wrong passwords")) << guesser.GetReason();
}

TEST_F(Internet, ARunningServerIsListedAndReportsItsGame) {
  c_TST_Program program;
  ASSERT_TRUE(program.Serve(TST_OwnAddress(), "dm", "srv.name = Delta", 1000));
  // The server does its part in its own frames, so the wait must run them; waiting alone would
  // never get it listed.
  ASSERT_TRUE(Until([&] {
    program.session->Frame();
    return service.CountServers() == 1;
  }));
  ServerList found;
  Search(&found);
  const ServerEntry* const entry = found.Find(ip, TST_GAME_PORT);
  ASSERT_NE(entry, nullptr);
  EXPECT_EQ(entry->GetString("hostname"), "Delta");
  EXPECT_EQ(entry->GetString("mapname"), "ford");

  CNS_AddCmdTxt("srv.password key", 0, nullptr);
  // The command is only queued, and it takes some frames until it has run and the listeners tell
  // of the password.
  for (int i = 0; i < 3; i++) program.session->Frame();
  ServerList near;
  KrenLanEnumerator search(&near);
  search.Enumerate(nullptr);
  ASSERT_TRUE(Until([&] {
    search.HeartBeat();
    return near.Find(ip, TST_GAME_PORT);
  })) << "at the game's own address";
  EXPECT_EQ(near.Find(ip, TST_GAME_PORT)->GetString("gametype"), "dm");
  EXPECT_TRUE(near.Find(ip, TST_GAME_PORT)->keys.HasKey("password"));
  // The next map has the game type "flag". The change also ends the first game, whose report is
  // counted at the end.
  GM_manager.MpSrv_NextMap(0);
  s_GM_MP_Map& map = *GM_MP_running.GetMap();
  // Turns the running map into a user's map with a description of its own. FillAll then publishes
  // this at once, without waiting for the server to do it.
  map.user_map_id = 5;
  map.description_id = 0;
  map.description = u"Điện Biên Phủ";
  GNT_main.server->listeners->FillAll();
  ServerList later;  // by a search: another program's server may have the usual port
  KrenLanEnumerator second(&later);
  second.Enumerate(nullptr);
  ASSERT_TRUE(Until([&] {
    second.HeartBeat();
    return later.Find(ip, TST_GAME_PORT);
  }));
  EXPECT_EQ(later.Find(ip, TST_GAME_PORT)->GetString("gametype"), "flag");
  EXPECT_EQ(later.Find(ip, TST_GAME_PORT)->GetString("usermapdesc"), "Điện Biên Phủ");
  found.Clear();
  Search(&found);
  // The new type must come from the server's own answer, which replaces what the list said about
  // it.
  EXPECT_EQ(found.Find(ip, TST_GAME_PORT)->GetString("gametype"), "flag") << "the list does not know it yet";
  EXPECT_EQ(found.Find(ip, TST_GAME_PORT)->GetString("usermapdesc"), "Điện Biên Phủ");
  for (int i = 0; i < 5; i++) program.session->Frame();

  EXPECT_TRUE(program.Stop());
  // One final report is from the map change and the other from the stop. The server must also have
  // signed off, as the clock stands and the service would not drop it for its age.
  EXPECT_TRUE(Until([this] { return service.CountServers() == 0 && service.CountFinalGames() == 2; }));
  EXPECT_EQ(service.StatInt("Delta", "hostport"), TST_GAME_PORT);
}

}  // namespace
