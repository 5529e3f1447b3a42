// Servers are listed, asked and reported, and players sign in, against our own online service on the loopback.
#include <gtest/gtest.h>

#include <thread>

#include "base/clock.h"
#include "base/format.h"
#include "engine/online/local_service.h"
#include "game/discovery/internet/queries.h"
#include "game/discovery/internet_enumerator.h"
#include "game/discovery/internet_listener.h"
#include "game/discovery/lan_listener.h"
#include "game/discovery/online/account.h"
#include "game/discovery/online/availability.h"
#include "game/discovery/online/statistics.h"
#include "tests/drive/multiplayer.h"

using namespace ServerEnumeration;
using namespace std::string_literals;

namespace {

class Internet : public testing::Test {
 protected:
  Internet() {
    clk::Manual(1);
    EXPECT_EQ(service.Start(own.c_str()), 0);
    GSU_SetServiceHost(own.c_str());
    asker.Open(ws::k_datagram);
  }
  ~Internet() override { GSU_SetServiceHost(nullptr); }

  // Other threads answer; the game's clock all but stands, so nothing times out meanwhile.
  static bool Until(const std::function<bool()>& done) {
    for (int i = 0; i < 20000; i++, std::this_thread::sleep_for(std::chrono::milliseconds(1)))
      if (done()) return true;
    return false;
  }

  void Search(ServerList* found) {
    GAM_GS_SetUp();
    ASSERT_TRUE(Until([] { return GSAV_Think() != GSAV_WAITING; }));
    GridseekInetEnumerator search(found);
    for (const char* key : {"hostname", "hostport", "mapname"}) search.AddRequestedKey(key);
    search.Enumerate(nullptr);
    ASSERT_TRUE(Until([&] { return search.HeartBeat(), search.IsDone(); }));
  }

  void Send(u16 port, const std::string& bytes) {
    asker.SendTo({reinterpret_cast<const u8*>(bytes.data()), bytes.size()}, {ws::k_inet, ws::htons(port), ip});
  }
  std::string Ask(u16 port, const std::string& bytes) {
    Send(port, bytes);
    if (!Until([this] { return asker.CanRead(); })) return "(silence)";
    u8 room[2000];
    ws::s_Address from;
    const auto answer = asker.ReceiveFrom(room, &from);
    return {answer.begin(), answer.end()};
  }

  const u32 ip = ws::htonl(TST_OwnAddress());
  const std::string own = ws::inet_ntoa(ip);
  c_GSL_Service service;
  c_GSU_Socket asker;
};

void Publish(Listener* listener, const std::map<std::string, std::string>& keys) {
  const Listener::Locked locked(listener);
  for (const auto& [key, value] : keys) listener->dictionary.SetString(key, value);
}

TEST_F(Internet, ASearchAsksEveryListedServerAndKeepsItsSpelling) {
  for (int i = 0; i < 25; i++)
    service.AddFakeServer({{"hostname", i % 2 ? "Delta" : "DELTA"}, {"hostport", std::to_string(1000 + i)}});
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

TEST_F(Internet, ASearchEndsWhenTheListNeverComes) {
  service.Mute(GS_SVC_LIST, 1);
  std::vector<e_GSBR_Reason> told;
  s_GSBR_Browser* const browser =
      GSBR_New("game", "key", 20, [&](e_GSBR_Reason reason, const s_GSBR_Server*) { told.push_back(reason); });
  ASSERT_EQ(GSBR_Update(browser, true, {1}, ""), GSBR_OK);
  for (int second = 0; second < 8; second++) GSBR_Think(browser), clk::Advance(1000000000);
  GSBR_Free(browser);
  EXPECT_EQ(told, (std::vector{GSBR_ERROR, GSBR_UPDATE_COMPLETE}));
}

TEST_F(Internet, AClosedServiceStaysClosed) {
  service.SetAvailability(GSL_TEMPORARILY_UNAVAILABLE);
  GAM_GS_SetUp();
  ASSERT_TRUE(Until([] { return GSAV_Think() != GSAV_WAITING; }));
  for (int i = 0; i < 3; i++, clk::Advance(3000000000)) EXPECT_EQ(GSAV_Think(), GSAV_TEMPORARILY_UNAVAILABLE);
}

TEST_F(Internet, ListenersAnswerQuestionsButNoAnswers) {
  GridseekListener internet(20100, own.c_str());
  KrenListener lan(0x1234, 20200, ip), second(0x5678, 20200, ip);
  for (Listener* listener : std::initializer_list<Listener*>{&internet, &lan})
    Publish(listener, {{"hostname", "a\\b"}, {"maxclients", "8"}});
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
      {20200, "\xEF\xBE\xAD\xDE", "?", "\xEF\xBE\xAD\xDE\x34\x12\0\0hostname\0a\\b\0maxclients\0"s + "8\0"s},
      {20201, "\xEF\xBE\xAD\xDE", "?", "\xEF\xBE\xAD\xDE\x78\x56\0\0"s},
  };
  for (const auto& c : cases) {  // an answer to the ignored one would come as that to a later question
    Send(c.port, c.ignored);
    EXPECT_EQ(Ask(c.port, c.question), c.answer) << &c - cases;
  }
}

TEST_F(Internet, LongAnswersComeInSeveralPackets) {
  GridseekListener listener(20100, own.c_str());
  std::map<std::string, std::string> keys;
  for (int i = 0; i < 60; i++) keys[FMT_Text("pid%d", i)] = std::string(70, static_cast<char>('A' + i % 26));
  Publish(&listener, keys);
  s_GSBR_QueryEngine engine;
  engine.socket.Open(ws::k_datagram);
  engine.most_pending = 1;
  engine.on_end = [](const t_GSBR_Server&, bool answered) { EXPECT_TRUE(answered); };
  const auto server = std::make_shared<s_GSBR_Server>();
  server->address = {ws::k_inet, ws::htons(20100), ip};
  GSBR_AddQuery(&engine, server);
  ASSERT_TRUE(Until([&] { return GSBR_EngineThink(&engine), engine.IsIdle(); }));
  EXPECT_EQ(server->keys, keys);
}

TEST_F(Internet, SigningInTellsWhatIsWrong) {
  const i32 id = service.AddProfile("a@b.c", "secret", "nick", 0);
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
    ASSERT_TRUE(Until([&] { return account.HeartBeat(), account.GetState() != c_OnLineAccount::CONNECTING; }));
    EXPECT_EQ(account.GetCause(), c.cause);
    EXPECT_EQ(account.GetProfileId(), c.cause == GS_CAUSE_DONE ? id : 0);
  }
}

TEST_F(Internet, ARunningServerIsListedAndReportsItsGame) {
  c_TST_Program program;
  ASSERT_TRUE(program.Serve(TST_OwnAddress(), "dm", "srv.name = Delta", 1000));
  ASSERT_TRUE(Until([&] { return program.session->Frame(), service.CountServers() == 1; }));
  ServerList found;
  Search(&found);
  const ServerEntry* const entry = found.Find(ip, TST_GAME_PORT);
  ASSERT_NE(entry, nullptr);
  EXPECT_EQ(entry->GetString("hostname"), "Delta");
  EXPECT_EQ(entry->GetString("mapname"), "ford");
  EXPECT_TRUE(program.Stop());
  EXPECT_TRUE(Until([this] { return service.CountServers() == 0 && service.CountFinalGames() == 1; }));
  EXPECT_EQ(service.StatInt("Delta", "hostport"), TST_GAME_PORT);
}

}  // namespace
