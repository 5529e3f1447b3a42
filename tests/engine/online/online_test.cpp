/*
 * Checks the game's side of the online services against a service that runs in the same process.
 * The Online fixture starts that service on a loopback address and points the library there. Its
 * tests then poll connections inside TST_WaitFor, because the answers come over real sockets. The
 * tests named Service mostly call the accounts, the book and the master directly, with sessions,
 * peers and times made by hand, and so need no network. The service's host and key belong to the
 * whole process, so whoever changes them has to put them back.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>

#include "base/clock.h"
#include "engine/files/paths.h"
#include "engine/net/winsock.h"
#include "engine/online/accounts_book.h"
#include "engine/online/channel.h"
#include "engine/online/ciphers.h"
#include "engine/online/local_service.h"
#include "engine/online/presence.h"
#include "engine/online/service_accounts.h"
#include "engine/online/service_master.h"
#include "engine/online/services_file.h"
#include "engine/online/statistics.h"
#include "tests/new_folder.h"
#include "tests/wait_for.h"

namespace {

// 32 hex digits and the ending zero make the 33.
std::string MD5(const std::string& text) {
  char hex[33];
  GSU_MD5Hex(text.data(), (u32)text.size(), hex);
  return hex;
}

class Online : public testing::Test {
 protected:
  static constexpr char HOST[] = "127.0.1.77";
  void SetUp() override {
    // TakeAllRoom opens 600 connections, and both ends of each belong to this process. With 1024
    // files the service can't keep them all, so it has to choose whom it drops.
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = std::min<rlim_t>(1024, files.rlim_max);  // as most machines begin
    setrlimit(RLIMIT_NOFILE, &files);
    ASSERT_TRUE(service.Start(HOST));
    GSU_SetServiceHost(HOST);
    ws::WSAStartup(0x0101);
  }
  void TearDown() override {
    GSU_SetServiceHost("");
    ws::WSACleanup();
  }
  // Both parts are in network order, so the result can be compared with the sender that recvfrom
  // reports.
  static ws::s_Address Address(u16 port) {
    ws::s_Address adr;
    adr.ip = ws::inet_addr(HOST);
    adr.port = ws::htons(port);
    return adr;
  }
  // Connections that say nothing.
  void TakeAllRoom(u32 addresses) {
    std::vector<int> greedy;
    for (u32 i = 0; i < 600; i++) {
      ws::s_Address own = Address(0), presence = Address(GS_PRESENCE_PORT);
      own.ip = ws::inet_addr(("127.0.2." + std::to_string(1 + i % addresses)).c_str());
      greedy.push_back(ws::socket(ws::INET, ws::STREAM, ws::TCP));
      ASSERT_EQ(ws::bind(greedy.back(), &own, sizeof own), 0);
      ASSERT_EQ(ws::connect(greedy.back(), &presence, sizeof presence), 0);
    }
    // This one isn't bound, so it comes from an address other than the greedy ones. A greeting
    // shows that it was let in, while a connection that is closed for want of room would give 0.
    const int other = ws::socket(ws::INET, ws::STREAM, ws::TCP);
    const ws::s_Address presence = Address(GS_PRESENCE_PORT);
    ASSERT_EQ(ws::connect(other, &presence, sizeof presence), 0);
    char greeting[100];
    EXPECT_GT(ws::recv(other, greeting, sizeof greeting, 0), 0) << "no room";
    for (const int socket : greedy) ws::closesocket(socket);
    ws::closesocket(other);
  }
  c_GSL_Service service;
};

TEST(Ciphers, MatchTheServices) {
  // Fixed results, as both sides must agree on them to the letter. Ten bytes become sixteen
  // characters and one becomes four: the input is filled up to a multiple of three.
  EXPECT_EQ(GSU_ChallengeResponse("0123456789", GS_SECRET_KEY), "EMntx1OvRTRxWnGD");
  EXPECT_EQ(GSU_ChallengeResponse("A", GS_SECRET_KEY), "0wAA");

  const std::array<u8, 8> challenge{'a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'};
  const u8 salt[14] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14};
  const std::vector<u8> plain{0x7F, 0, 0, 1, 0x4E, 0x20, 0}, covered{0x90, 0x22, 0x0F, 0x62, 0x92, 0x35, 0xDF};
  // The cipher moves on with each byte, so each direction needs its own. Deciphering 3 bytes and
  // then 4 must give the same as all 7 at once.
  c_GSU_ListCipher out, in;
  std::vector<u8> data = plain;
  ASSERT_TRUE(out.Init(challenge, salt, sizeof(salt), GS_SECRET_KEY));
  out.Encipher(data.data(), (u32)data.size());
  EXPECT_EQ(data, covered);
  in.Init(challenge, salt, sizeof(salt), GS_SECRET_KEY);
  in.Decipher(data.data(), 3);  // as it arrives
  in.Decipher(data.data() + 3, (u32)data.size() - 3);
  EXPECT_EQ(data, plain);
  EXPECT_FALSE(in.Init(challenge, salt, sizeof(salt), ""));
}

// --- statistics

s_GSST_Conn* Connect(const char* host) {
  s_GSST_Conn* conn = GSST_New(host, GS_GAME_NAME, GS_SECRET_KEY);
  constexpr u32 PATIENCE = 60000;  // real time, which a busy machine needs more of
  GSST_Connect(conn, 19900, PATIENCE);
  TST_WaitFor([&] { return GSST_ConnectResult(conn) != GSST_PENDING; });
  return conn;
}

// Counting the answers tells an empty answer from none at all. The object's address is also what
// GSST_CancelData goes by, so it must live until its request is answered or cancelled.
struct s_Data {
  int answers = 0;
  std::string text;
  static void Take(const std::string& data, void* user) {
    ++static_cast<s_Data*>(user)->answers;
    static_cast<s_Data*>(user)->text = data;
  }
};

// Hero proves who he is and starts with 40 points. Player 2 claims the victim's profile with a
// wrong password, so he may neither read its points nor add to them.
TEST_F(Online, GamesAreCountedAndPointsGoToProvenProfiles) {
  const i32 hero = service.AddProfile("a@b.c", "secret", "Hero", 40);
  const i32 victim = service.AddProfile("v@b.c", "other", "Victim", 7);
  s_GSST_Conn* conn = Connect(HOST);
  ASSERT_EQ(GSST_ConnectResult(conn), GSST_OK);
  s_GSST_Game* game = GSST_NewGame(conn);
  const std::string challenge = GSST_GetChallenge(game);
  EXPECT_EQ(challenge.size(), 32u);

  GSST_GameText(game, "hostname", GSST_SET, "Hill");
  GSST_GameInt(game, "gamedur", GSST_SET, 600);
  GSST_AddPlayer(game, 1, "Hero");
  GSST_AddPlayer(game, 2, "Cheat");
  GSST_PlayerInt(game, "pid", GSST_SET, hero, 1);
  // The proof is the MD5 of the password followed by the game's challenge, so the password itself
  // isn't sent and the proof fits no other game.
  GSST_PlayerText(game, "auth", GSST_SET, MD5("secret" + challenge).c_str(), 1);
  GSST_PlayerInt(game, "pid", GSST_SET, victim, 2);  // says he is somebody else
  GSST_PlayerText(game, "auth", GSST_SET, MD5("guess" + challenge).c_str(), 2);
  // Three times 5 make the 15 that is expected below. Neither the division by zero nor the player
  // 99, whom nobody added, may change that.
  for (int i = 0; i < 3; ++i) GSST_PlayerInt(game, "shots", GSST_ADD, 5, 1);
  GSST_PlayerInt(game, "shots", GSST_DIV, 0, 1);
  GSST_PlayerInt(game, "shots", GSST_ADD, 1, 99);
  GSST_PlayerInt(game, "rankpoints", GSST_ADD, 2, 1);
  GSST_PlayerInt(game, "rankpoints", GSST_ADD, 100, 2);
  // More than one frame holds.
  for (int i = 0; i < 60; ++i)
    GSST_GameText(game, ("k" + std::to_string(i)).c_str(), GSST_SET, std::string(1000, 'x').c_str());
  // The id comes back with another player, whose row is his own.
  GSST_PlayerLeft(game, 1);
  // Id 1 now means Next. His one shot must go to his own row and leave Hero's 15 alone.
  GSST_AddPlayer(game, 1, "Next");
  GSST_PlayerInt(game, "shots", GSST_ADD, 1, 1);

  s_Data mine, other, dropped;
  ASSERT_TRUE(GSST_DataUp());
  GSST_GetPublicData(hero, "rankpoints", s_Data::Take, &mine);
  GSST_GetPublicData(hero, "rankpoints", s_Data::Take, &dropped);
  GSST_GetPublicData(victim, "rankpoints", s_Data::Take, &other);
  GSST_CancelData(&dropped);
  // Waits for the request that was made last. If the dropped one were still to be answered, it
  // would have been by then.
  ASSERT_TRUE(TST_WaitFor([&] { return GSST_DataThink() != 0 || other.answers; }));
  // Still 40, since the 2 points of this game only go out with the snapshot below.
  EXPECT_EQ(mine.text, "\\rankpoints\\40");
  EXPECT_EQ(other.text, "");
  EXPECT_EQ(dropped.answers, 0);

  EXPECT_EQ(GSST_SendSnapshot(game, true), 0);
  // Game and connection are let go straight after the snapshot, which must reach the service all
  // the same.
  GSST_FreeGame(game);
  GSST_Close(conn);
  EXPECT_FALSE(GSST_DataUp());
  ASSERT_TRUE(TST_WaitFor([&] { return service.CountFinalGames() == 1; }));
  EXPECT_EQ(service.StatInt("Hero", "shots"), 15);
  EXPECT_EQ(service.StatInt("Next", "shots"), 1);
  EXPECT_EQ(service.StatInt("Hill", "gamedur"), 600);

  // An answer given to one server proves nothing to the next.
  conn = Connect(HOST);
  // A new connection brings a new challenge. The proof made for the old one gives an empty answer,
  // and only the one made from this game's challenge opens the profile.
  game = GSST_NewGame(conn);
  GSST_AddPlayer(game, 1, "Hero");
  GSST_PlayerInt(game, "pid", GSST_SET, hero, 1);
  GSST_PlayerText(game, "auth", GSST_SET, MD5("secret" + challenge).c_str(), 1);
  mine = {};
  GSST_GetPublicData(hero, "rankpoints", s_Data::Take, &mine);
  TST_WaitFor([&] { return GSST_DataThink() != 0 || mine.answers; });
  EXPECT_EQ(mine.text, "");
  GSST_PlayerText(game, "auth", GSST_SET, MD5("secret" + std::string(GSST_GetChallenge(game))).c_str(), 1);
  GSST_GetPublicData(hero, "rankpoints", s_Data::Take, &mine);
  // The refused request has counted as the first answer, so the second is awaited here. 42 is the
  // 40 from the start and the 2 from the first game.
  TST_WaitFor([&] { return GSST_DataThink() != 0 || mine.answers == 2; });
  EXPECT_EQ(mine.text, "\\rankpoints\\42");
  GSST_Close(conn);
}

// Also while it still works on what came before, for which each server here leaves it another time.
TEST_F(Online, WhatAServerTellsLastCountsToo) {
  constexpr u32 SERVERS = 60;
  for (u32 i = 0; i < SERVERS; i++) {
    s_GSST_Conn* const conn = Connect(HOST);
    s_GSST_Game* game = nullptr;
    // Sixty games are begun but only the last is sent as final, so each server adds exactly one to
    // the count.
    for (u32 map = 0; map < 60; map++) game = GSST_NewGame(conn);
    for (i32 player = 1; player <= 5; player++) {
      GSST_AddPlayer(game, player, "Ann");
      GSST_PlayerText(game, "auth", GSST_SET, "", player);
    }
    // Spins for i times 2 microseconds, from 0 to 118, to close at another moment of the service's
    // work each time. A sleep would be too coarse for that.
    for (const u64 start = clk::Real(); clk::Real() < start + i * 2 * clk::MILLISECOND / 1000;) {}
    GSST_SendSnapshot(game, true);
    GSST_Close(conn);
  }
  EXPECT_TRUE(TST_WaitFor([&] { return service.CountFinalGames() == SERVERS; })) << service.CountFinalGames();
}

TEST(Patience, RestsWhileNobodyLooksForTheAnswer) {
  constexpr u64 ANSWER_TIME = 5 * clk::SECOND, LEVEL_LOADS = 60 * clk::SECOND;
  c_GSU_Patience patience(ANSWER_TIME);
  u64 now = clk::SECOND;
  EXPECT_FALSE(patience.IsOver(now));
  // A whole minute passes between two looks, as when a level loads. It must not count as time
  // spent waiting.
  EXPECT_FALSE(patience.IsOver(now += LEVEL_LOADS));
  u32 frames = 0;
  // Five seconds are 125 steps of 40 ms. An end after 101 to 124 frames means that less than one
  // second of the long pause was counted.
  for (; frames < 1000 && !patience.IsOver(now += 40 * clk::MILLISECOND); frames++) {}
  EXPECT_GT(frames, 100u);
  EXPECT_LT(frames, 125u);
}

TEST_F(Online, StatisticsFailWithoutAnAnswer) {
  // The muted service doesn't answer, so the connect stays pending until its 50 ms are over.
  service.Mute(GS_SVC_STATS, true);
  s_GSST_Conn* silent = GSST_New(HOST, GS_GAME_NAME, GS_SECRET_KEY);
  EXPECT_EQ(GSST_Connect(silent, 1, 50), GSST_PENDING);
  EXPECT_TRUE(TST_WaitFor([&] { return GSST_ConnectResult(silent) == GSST_FAILED; }));
  GSST_Close(silent);
  service.Mute(GS_SVC_STATS, false);

  s_GSST_Conn* none = GSST_New("", GS_GAME_NAME, GS_SECRET_KEY);
  EXPECT_EQ(GSST_Connect(none, 1, 5000), GSST_FAILED);
  GSST_Close(none);
  s_GSST_Conn* wrong_key = GSST_New(HOST, GS_GAME_NAME, "guess");
  GSST_Connect(wrong_key, 1, 5000);
  EXPECT_TRUE(TST_WaitFor([&] { return GSST_ConnectResult(wrong_key) == GSST_FAILED; }));
  GSST_Close(wrong_key);
}

// --- presence

struct s_Player {
  // The callbacks get `this` as their user pointer, so a player must stay where it is while its
  // connection lives. An error that isn't fatal is noted as -1, a fatal one with its code.
  s_Player() {
    EXPECT_EQ(GSPR_Initialize(&conn), 0);
    GSPR_SetErrorCallback(
        &conn, [](GSPR_CONN*, const s_GSPR_Error* e, void* u) { Of(u).error = e->fatal ? e->code : -1; }, this);
  }
  ~s_Player() { GSPR_Destroy(&conn); }
  static s_Player& Of(void* user) { return *static_cast<s_Player*>(user); }

  // Returns the error, or 0 if none was reported. Profile tells whether the sign-in was answered,
  // which works because a profile's id isn't 0.
  i32 Login(const char* email, const char* nick, const char* password) {
    error = profile = 0;
    GSPR_Connect(
        &conn, nick, email, password,
        [](GSPR_CONN*, const s_GSPR_ConnectAnswer* a, void* u) { Of(u).profile = a->profile_id; }, this);
    TST_WaitFor([&] { return GSPR_Process(&conn) != 0 || error || profile; });
    return error;
  }
  i32 NewUser(const char* email, const char* nick, const char* password) {
    // Zero means success, so -1 has to stand for "no answer yet".
    result = -1;
    GSPR_NewUser(
        &conn, nick, email, password,
        [](GSPR_CONN*, const s_GSPR_NewUserAnswer* a, void* u) { Of(u).result = a->result; }, this);
    TST_WaitFor([&] { return GSPR_Process(&conn) != 0 || result >= 0; });
    return result;
  }
  // Matches may come in several answers. Each adds its nicks, and only the one marked
  // GSPR_SEARCH_DONE sets the result and so ends the wait.
  std::string Search(const char* email) {
    found.clear();
    result = -1;
    GSPR_Search(
        &conn, email,
        [](GSPR_CONN*, const s_GSPR_SearchAnswer* a, void* u) {
          for (int i = 0; i < a->count; ++i) Of(u).found += std::string(a->matches[i].nick) + " ";
          if (a->more == GSPR_SEARCH_DONE) Of(u).result = a->result;
        },
        this);
    TST_WaitFor([&] { return GSPR_Process(&conn) != 0 || result >= 0; });
    return found;
  }
  GSPR_CONN conn = nullptr;
  i32 error = 0, profile = 0, result = 0;
  std::string found;
};

TEST_F(Online, AccountsAreMadeFoundAndSignedInTo) {
  s_Player p;
  // The rows build on each other: the third fails because the first has taken its nick, the fourth
  // because the address already has another password.
  const struct {
    const char *email, *nick, *password;
    i32 result;
  } users[] = {{"a@b.c", "One", "pw", 0},
               {"a@b.c", "Two", "pw", 0},
               {"a@b.c", "One", "pw", 513},
               {"a@b.c", "Three", "no", 514},
               {"no address", "One", "pw", 259}};
  for (const auto& u : users) EXPECT_EQ(p.NewUser(u.email, u.nick, u.password), u.result) << u.email << u.nick;
  EXPECT_EQ(p.Search("a@b.c"), "One Two ");
  EXPECT_EQ(p.Search("x@b.c"), "");
  EXPECT_EQ(p.result, 0);

  EXPECT_EQ(p.Login("a@b.c", "None", "pw"), 258);
  EXPECT_EQ(p.Login("x@b.c", "One", "pw"), 259);
  EXPECT_EQ(p.Login("a@b.c", "One", "no"), 260);
  service.Stop();  // as it ends a connection that says nothing
  ASSERT_TRUE(service.Start(HOST));
  EXPECT_EQ(p.Login("a@b.c", "Two", "pw"), 0);
  // Second in the order of making. The refused attempts have used up no ids, and the restart has
  // lost none.
  EXPECT_EQ(p.profile, 2);

  // The service goes away: one fatal error, and later requests fail at once.
  p.error = 0;
  service.Stop();
  EXPECT_TRUE(TST_WaitFor([&] { return GSPR_Process(&p.conn) != 0 || p.error; }));
  EXPECT_EQ(p.error, GSPR_NO_SERVICE);
  GSU_SetServiceHost("");
  EXPECT_EQ(p.NewUser("a@b.c", "Four", "pw"), GSPR_NO_SERVICE);
  p.Search("a@b.c");
  EXPECT_EQ(p.result, GSPR_SEARCH_FAILED);
}

TEST_F(Online, ACallbackMayReleaseItsConnection) {
  GSPR_CONN conn;
  GSPR_Initialize(&conn);
  // The callback releases the connection while GSPR_Process is still at work on it. Process must
  // then touch nothing of it and report failure, and the caller's pointer must be null.
  GSPR_SetErrorCallback(
      &conn, [](GSPR_CONN* c, const s_GSPR_Error*, void*) { GSPR_Destroy(c); }, nullptr);
  GSPR_Connect(
      &conn, "n", "e", "p", [](GSPR_CONN*, const s_GSPR_ConnectAnswer*, void*) { FAIL(); }, nullptr);
  EXPECT_TRUE(TST_WaitFor([&] { return GSPR_Process(&conn) != 0; }));
  EXPECT_EQ(conn, nullptr);
}

// `work` runs before each look at the channel, for tests that must also keep the other side going.
t_GSU_Frame Receive(
    c_GSU_Channel* channel, const std::function<void()>& work = [] {}) {
  t_GSU_Frame frame;
  EXPECT_TRUE(TST_WaitFor([&] {
    work();
    channel->Think();
    return channel->Next(&frame);
  }));
  return frame;
}

// From other machines, where passwords come covered.
TEST_F(Online, AWrongKeyCostsNobodyHisAddress) {
  std::string password;
  for (const char* const key : {"guess", GS_SECRET_KEY}) {
    c_GSU_Channel game;
    ASSERT_TRUE(game.Connect(HOST, GS_PRESENCE_PORT));
    const std::string nonce = Receive(&game)[1];
    // Covering zeros shows what the cover adds to each byte. A password made of just that is
    // covered to zeros, the worst case for code that stops at a zero.
    password = GSU_Cover(std::string(5, '\0'), nonce);  // which makes every byte of the covered one zero
    // The password is used as a C string below, so a zero within it would cut it short.
    std::replace(password.begin(), password.end(), '\0', 'x');
    game.Send({"hello", GS_GAME_NAME, "0", MD5(key + nonce)});
    game.Send({"newcovered", "1", "a@b.c", "Ann", GSU_Cover(password, nonce)});
    // The first try has the wrong key and must leave the e-mail address free, or the second, with
    // the right key, would fail.
    EXPECT_EQ(Receive(&game)[0], key == std::string("guess") ? "err" : "ok");
  }
  // Holds the password of the second round, which is the one that made the account.
  EXPECT_EQ(s_Player().Login("a@b.c", "Ann", password.c_str()), 0);
}

TEST_F(Online, EarlierGamesMakeAccountsToo) {
  for (const std::string key : {"guess", GS_SECRET_KEY}) {
    c_GSU_Channel game;
    ASSERT_TRUE(game.Connect(HOST, GS_PRESENCE_PORT));
    const std::string nonce = Receive(&game)[1];
    // The key is changed only while the password is covered. The service runs in this process and
    // goes by the same setting, so it must be back before the frame is sent. No hello is sent
    // here: the covering alone shows the key.
    GSU_SetServiceKey(key.c_str());
    const std::string covered = GSU_Cover("a long password", nonce);
    GSU_SetServiceKey(nullptr);
    game.Send({"newcovered", "1", "a@b.c", "Ann", covered});
    EXPECT_EQ(Receive(&game)[0], key == "guess" ? "err" : "ok");
  }
  EXPECT_EQ(s_Player().Login("a@b.c", "Ann", "a long password"), 0);
}

TEST_F(Online, WhoMakesAnAccountProvesTheKey) {
  ws::s_Address place = Address(GS_PRESENCE_PORT);
  place.ip = ws::inet_addr("127.0.1.78");
  // The test itself plays the service here, to see what the player sends first.
  const int door = ws::socket(ws::INET, ws::STREAM, ws::TCP);
  constexpr int ON = 1;
  setsockopt(door, SOL_SOCKET, SO_REUSEADDR, &ON, sizeof ON);
  ASSERT_EQ(ws::bind(door, &place, sizeof place), 0);
  ASSERT_EQ(listen(door, 1), 0);
  GSU_SetServiceHost("127.0.1.78");
  s_Player player;
  GSPR_NewUser(
      &player.conn, "Ann", "a@b.c", "pw", [](GSPR_CONN*, const s_GSPR_NewUserAnswer*, void*) {}, nullptr);
  // Gets the player's connect under way. Without it the accept below would wait for ever.
  GSPR_Process(&player.conn);
  c_GSU_Channel game;
  game.Adopt(accept(door, nullptr, nullptr));
  game.Send({"nonce", "n"});
  // Player and channel share this thread, so the player is processed between looks. The proof must
  // come before anything about the account.
  EXPECT_EQ(Receive(&game, [&] { GSPR_Process(&player.conn); }),
            (t_GSU_Frame{"hello", GS_GAME_NAME, "0", MD5(GS_SECRET_KEY + std::string("n"))}));
  ws::closesocket(door);
}

TEST_F(Online, WhatItCannotWriteItDoesNotConfirm) {
  const std::string folder = TST_NewFolder(), file = folder + "/accounts.txt";
  std::string error;
  // Atomic, because the service may call back from a thread of its own.
  std::atomic<int> told = 0;
  service.Stop();
  ASSERT_TRUE(service.KeepAccounts(file, &error, [&](const std::string&) { told++; })) << error;
  ASSERT_TRUE(service.Start(HOST));
  s_Player player;
  const auto is_written = [&](const char* email) {
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str().find(email) != std::string::npos;
  };
  EXPECT_EQ(player.NewUser("a@b.c", "Ann", "pw"), 0);
  EXPECT_TRUE(is_written("a@b.c")) << "at once: the service may be killed";

  std::filesystem::create_directory(file + ".new");  // as good as a full disk
  // Failing three times is told once. The second message comes below, when writing works again.
  for (int i = 0; i < 3; i++) EXPECT_EQ(player.NewUser("b@b.c", "Ben", "pw"), GSPR_NO_SERVICE);
  EXPECT_EQ(told, 1);
  // An account that wasn't confirmed must not be found either.
  EXPECT_EQ(player.Search("b@b.c"), "");
  s_GSST_Conn* server = Connect(HOST);
  EXPECT_EQ(GSST_ConnectResult(server), GSST_FAILED) << "points would be lost";
  GSST_Close(server);

  std::filesystem::remove(file + ".new");
  EXPECT_EQ(player.NewUser("b@b.c", "Ben", "pw"), 0);
  EXPECT_TRUE(is_written("b@b.c"));
  EXPECT_EQ(told, 2);
  service.Stop();
  std::filesystem::remove_all(folder);
}

// --- master

class c_Datagrams {
 public:
  // All questions of one object leave from the same port, which lets the master know a server
  // again by its address.
  c_Datagrams() : socket(ws::socket(ws::INET, ws::DATAGRAM, ws::UDP)) {}
  ~c_Datagrams() { ws::closesocket(socket); }
  // With `answered` false it sends and returns at once. An empty string also stands for an answer
  // that didn't come in time.
  std::string Ask(const ws::s_Address& to, const std::string& data, bool answered = true) {
    ws::sendto(socket, data.data(), (int)data.size(), 0, &to, sizeof(to));
    int ready = 0;
    if (!answered || !TST_WaitFor([&] { return ws::select(socket, &ready, nullptr, nullptr) == 1; })) return "";
    char buf[2048];
    ws::s_Address from;
    const int size = ws::recvfrom(socket, buf, sizeof(buf), 0, &from, nullptr);
    EXPECT_EQ(from.ip, to.ip);  // askers check who answers
    EXPECT_EQ(from.port, to.port);
    return {buf, (size_t)std::max(size, 0)};
  }
  int socket;
};

// These messages contain zeros, at which the usual conversion to a string would stop. N counts the
// ending zero, which is left out.
template <size_t N>
std::string Raw(const char (&text)[N]) {
  return {text, N - 1};
}

TEST_F(Online, ServersAreListedOnceTheyProveTheKey) {
  const ws::s_Address master = Address(GS_MASTER_PORT);
  c_Datagrams server;
  const std::string query = Raw("\x09\0\0\0\0juntrava2\0");
  EXPECT_EQ(server.Ask(master, query), Raw("\xFE\xFD\x09\0\0\0\0"));
  service.SetAvailability(GSL_TEMPORARILY_UNAVAILABLE);
  EXPECT_EQ(server.Ask(master, query), Raw("\xFE\xFD\x09\0\0\0\2"));

  // Type 3, four bytes that name the instance, then keys and values that each end in a zero. The
  // zeros before digits are written as \000, since a shorter escape would swallow the digit after
  // it.
  const std::string heartbeat =
      Raw("\3KEY!localport\00019967\0gamename\0juntrava2\0hostname\0Hill\0hostport\00019900\0\0");
  const std::string challenge = server.Ask(master, heartbeat);
  ASSERT_EQ(challenge.substr(0, 7), Raw("\xFE\xFD\1KEY!"));
  // 7 bytes of head come before the text and one zero after it, hence the 8.
  const std::string text = challenge.substr(7, challenge.size() - 8);
  server.Ask(master, Raw("\1KEY!") + "wrong" + '\0', false);
  EXPECT_FALSE(server.Ask(master, heartbeat).empty());  // still asked
  EXPECT_EQ(service.CountServers(), 0u);
  // Answers the text of the first challenge, though the heartbeat has been repeated since. A
  // repeat must not make the earlier challenge worthless.
  server.Ask(master, Raw("\1KEY!") + GSU_ChallengeResponse(text, GS_SECRET_KEY) + '\0', false);
  ASSERT_TRUE(TST_WaitFor([&] { return service.CountServers() == 1; }));
  EXPECT_EQ(service.ServerKey(0, "hostname"), "Hill");

  // A list with it and with one that pretends.
  const u16 port = service.AddFakeServer({{"hostname", "Fake"}, {"mapname", "river"}, {"hostport", "5"}});
  const std::string keys = Raw("\\hostname\\hostport");
  std::string request = Raw("\0\0\0\1\3\0\0\0\0juntrava2\0juntrava2\0abcdefgh\0") + keys + Raw("\0\0\0\0\0");
  // The length goes into the first two bytes, the higher one first. It is 61 here, so the higher
  // one stays zero.
  request[1] = (char)request.size();
  const int tcp = ws::socket(ws::INET, ws::STREAM, ws::TCP);
  const ws::s_Address list = Address(GS_LIST_PORT);
  ASSERT_EQ(ws::connect(tcp, &list, sizeof(list)), 0);
  // Sent in two pieces, so the service has to gather 61 bytes before it reads the request.
  ws::send(tcp, request.data(), 20, 0);
  ws::send(tcp, request.data() + 20, (int)request.size() - 20, 0);
  std::string got;
  // The answer starts with 2 bytes and 14 of salt. The rest is deciphered from its beginning with
  // a new cipher on each try, and `got` stays covered until the end mark shows. Only then does the
  // plain text replace it.
  const auto complete = [&] {
    if (got.size() < 16) return false;
    std::string plain = got.substr(16);
    c_GSU_ListCipher cipher;
    cipher.Init({'a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'}, reinterpret_cast<const u8*>(got.data()) + 2, 14,
                GS_SECRET_KEY);
    cipher.Decipher(reinterpret_cast<u8*>(plain.data()), (u32)plain.size());
    if (!plain.ends_with(Raw("\0\xFF\xFF\xFF\xFF"))) return false;
    got = plain;
    return true;
  };
  do {
    char buf[4096];
    const int size = ws::recv(tcp, buf, sizeof(buf), 0);
    ASSERT_GT(size, 0);
    got.append(buf, size);
  } while (!complete());
  ws::closesocket(tcp);
  // Two keys, each followed by two zeros, and the first byte of the first server: 2 + 8 + 2 + 8 +
  // 2 + 1 = 23 bytes.
  EXPECT_EQ(got.substr(6, 23), Raw("\2\0hostname\0\0hostport\0\0\x51"));
  EXPECT_NE(got.find(Raw("\xFFHill\0\xFF") + "19900"), std::string::npos);
  const std::string fake = Raw("\x51\x7F\0\1\x4D") + (char)(port >> 8) + (char)port +
                           Raw("\xFF"
                               "Fake\0\xFF"
                               "5\0");
  EXPECT_NE(got.find(fake), std::string::npos);

  c_Datagrams browser;
  // Three keys are asked for by number, and their values come in the order asked. The fake server
  // has nothing for the third, which must still take its place as an empty value.
  EXPECT_EQ(browser.Ask(Address(port), Raw("\xFE\xFD\0time\3\5\1\6\0\0")), Raw("\0timeriver\0Fake\0\0"));
  // Asks for everything, so the names come too. They are in alphabetical order, not in the order
  // in which they were given to AddFakeServer.
  EXPECT_EQ(browser.Ask(Address(port), Raw("\xFE\xFD\0time\xFF\xFF\xFF\1")),
            Raw("\0timehostname\0Fake\0hostport\0005\0mapname\0river\0\0"));

  // The server signs off, which leaves only the fake one.
  server.Ask(master, Raw("\3KEY!statechanged\0002\0gamename\0juntrava2\0\0"), false);
  EXPECT_TRUE(TST_WaitFor([&] { return service.CountServers() == 1; }));
}

}  // namespace

// What strangers send costs honest servers and players nothing.
TEST_F(Online, OneAddressLeavesRoomForOthers) { TakeAllRoom(1); }
TEST_F(Online, SilentConnectionsOfManyLeaveRoomForOthers) { TakeAllRoom(15); }

TEST(Service, PasswordsCannotBeTriedOut) {
  c_GSL_Accounts accounts;
  accounts.AddProfile("a@b", "key", "Ann", 0);
  // The nonce is fixed, so the right answer is simply the MD5 of the password and "n".
  const auto signs_in = [&](u32 ip, const std::string& password) {
    s_GSL_Session session{.nonce = "n", .ip = ip};
    accounts.TakePresence(&session, {"login", "1", "a@b", "Ann", MD5(password + "n")});
    return session.greeted;
  };
  EXPECT_TRUE(signs_in(1, "key"));
  // A hundred addresses, 2 to 101, make 200 guesses each. After that even the right password is
  // refused from address 2, while address 1, which has signed in before, still gets in.
  for (u32 i = 0; i < 20000; i++) signs_in(2 + i % 100, std::to_string(i));
  EXPECT_FALSE(signs_in(2, "key"));
  EXPECT_TRUE(signs_in(1, "key")) << "nobody locks out who has signed in from there before";
  // The accounts go by this clock, so moving it on ends the refusal without any waiting.
  accounts.now += 300'000'000;
  EXPECT_TRUE(signs_in(2, "key"));

  s_GSL_Session stranger{.nonce = "n", .ip = 500};
  // The name tried is "3", which is also how address 3 would be written. Failures by name and by
  // address must not be counted together.
  for (u32 i = 0; i < 10; i++) accounts.TakePresence(&stranger, {"login", "1", "3", "Ann", "guess"});
  EXPECT_TRUE(signs_in(3, "key")) << "an address that is named as an e-mail has guessed nothing";

  s_GSL_Session elsewhere{.nonce = "n", .ip = 501, .of_this_machine = false};
  for (const char* const what : {"new", "login"})
    accounts.TakePresence(&elsewhere, {what, "1", "e@f", "Eve", what == std::string("new") ? "key" : MD5("keyn")});
  EXPECT_FALSE(elsewhere.greeted) << "only an open service takes new accounts from elsewhere";
}

// All players answer through the address of the server on which they play.
TEST(Service, APlayerWhoAnswersWronglyCostsTheOthersNothing) {
  c_GSL_Accounts accounts;
  const i32 ann = accounts.AddProfile("a@b", "key", "Ann", 7), ben = accounts.AddProfile("c@d", "key", "Ben", 0);
  // Both sessions come from address 1: the game server, and a player who signs in from there.
  s_GSL_Session server{.nonce = "n", .ip = 1, .greeted = true}, home{.nonce = "n", .ip = 1};
  const std::string game = MD5("n1");
  const auto answer = [&](i32 profile, const std::string& password) {
    accounts.TakeStatistics(&server, {"auth", game, "1", std::to_string(profile), MD5(password + game)});
  };
  for (u32 i = 0; i < 30; i++) answer(ben, "guess");
  answer(ann, "key");
  EXPECT_TRUE(server.proven.contains(ann));
  // The game's name was made from the nonce "n". This session has the nonce "m", so the very same
  // answer must prove nothing here.
  s_GSL_Session other{.nonce = "m", .ip = 2, .greeted = true};
  accounts.TakeStatistics(&other, {"auth", game, "1", std::to_string(ann), MD5("key" + game)});
  EXPECT_FALSE(other.proven.contains(ann)) << "what she has answered to one server is worth nothing to another";
  // Thirty wrong answers in Ben's name came from this address, and he can still sign in from it.
  accounts.TakePresence(&home, {"login", "1", "c@d", "Ben",
                                MD5("key"
                                    "n")});
  EXPECT_TRUE(home.greeted);
}

TEST(Service, GamesOfStrangersMakeNoOtherForgotten) {
  c_GSL_Accounts accounts;
  const auto tell = [&](s_GSL_Session* server, u32 number, const std::string& points) {
    const std::string game = MD5(server->nonce + std::to_string(number));
    accounts.TakeStatistics(server, {"snap", game, "0", "p", "1", "name", "Ann", "p", "1", "rankpoints", points});
  };
  s_GSL_Session honest{.nonce = "n", .ip = 1, .greeted = true};
  tell(&honest, 1, "5");
  // Four sessions report 64 games each, 256 in all, from the honest server's own address. What is
  // forgotten to make room must be theirs, not the honest game.
  for (u32 stranger = 0; stranger < 4; stranger++) {
    s_GSL_Session server{.nonce = std::to_string(stranger), .ip = 1, .greeted = true};
    for (u32 i = 1; i <= 64; i++)
      accounts.TakeStatistics(&server, {"snap", MD5(server.nonce + std::to_string(i)), "0", "g", "hostname", "Hill"});
  }
  EXPECT_EQ(accounts.StatInt("Ann", "rankpoints"), 5);
}

TEST(Service, AccountsOutlastIt) {
  const std::string folder = TST_NewFolder(), file = folder + "/accounts.txt";
  std::string error;
  const auto sign_in = [](c_GSL_Accounts* accounts) {
    s_GSL_Session session{.nonce = "n"};
    // The e-mail starts with the mark of a comment, and the nick has blanks, a line break and a
    // percent sign. All of them must come back from the file as they were.
    accounts->TakePresence(&session, {"login", "1", "#a@b", "Ann of\nthe % Hill", MD5("my key" + session.nonce)});
    return session.greeted;
  };
  {
    // The block ends this object's life, which frees the file for the next one to keep.
    c_GSL_Accounts accounts;
    ASSERT_TRUE(accounts.Keep(file, &error)) << error;
    accounts.AddProfile("#a@b", "my key", "Ann of\nthe % Hill", 12);
    ASSERT_TRUE(accounts.Save());
  }
  c_GSL_Accounts again;
  std::filesystem::create_symlink(file, folder + "/link");
  // The accounts are reached through a link, yet the file behind it is the one that is kept, and
  // only its owner may read it.
  ASSERT_TRUE(again.Keep(folder + "/link", &error)) << error;
  EXPECT_TRUE(sign_in(&again));
  EXPECT_EQ(again.AddProfile("c@d", "key", "Ben", 0), 2);
  EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));

  c_GSL_Accounts other;
  // `again` still holds the file, and two services writing to it would undo each other's changes.
  // A refused Keep leaves `other` free to try the copy.
  EXPECT_FALSE(other.Keep(file, &error));
  EXPECT_EQ(error, file + " belongs to another service that is running");
  const std::string copy = folder + "/copy.txt";
  std::filesystem::copy_file(file, copy);
  std::ofstream(copy, std::ios::app) << "half a li";
  EXPECT_FALSE(other.Keep(copy, &error));
  EXPECT_EQ(error, copy + "(4): this is no account");
  std::filesystem::remove_all(folder);
  // The folder is gone, so there is nowhere to write.
  EXPECT_FALSE(again.Save()) << "its owner hears of it";
}

TEST(Service, ItsOwnerMayEditTheAccountsWhileItRuns) {
  c_GSL_Book book;
  const std::string head = "\xEF\xBB\xBF# e-mail, nick, password, points\n";  // his editor puts a byte order mark there
  // The blank line and the line's end with \r are skipped. Those who have no id get one in the
  // order of the lines: Ann 1, Ben 2, Eva 3.
  ASSERT_EQ(book.TakeOver(head + "a@b Ann key 5\n \t\r\nb@b Ben key 6\nc@b Eva key 7\n"), 0);
  // This is the text as the owner opens it. Joe and Ann's 10 points come afterwards, so his edited
  // text doesn't know of them.
  std::string text = book.Write();
  EXPECT_EQ(book.Add("d@b", "key", "Joe", 0), 4);
  book.Earn(1, 10);
  const auto replace = [&](const std::string& old, const std::string& by) {
    text.replace(text.find(old), old.size(), by);
  };
  // Ben stood in the text that was written, so a missing line means that he is to go. Joe never
  // stood there, and is kept.
  replace("b@b Ben key 6 2\n", "");
  replace("c@b Eva key 7", "c@b Eva other 3");
  // Zoe's line comes first and carries Ann's id 1. Ann must keep it all the same, and Zoe gets the
  // next free one, 5.
  replace("a@b Ann key 5 1", "g@b Zoe 100%sure 0 1\na@b Ann key 5 1");  // a copied line
  // Kim names no id and gets 6. Max asks for 4, which Joe has been given meanwhile, and gets 7.
  text += "e@b Kim key 0\nf@b Max key 0 4\n";
  ASSERT_EQ(book.TakeOver(text), 0);
  EXPECT_EQ(book.Find(2), nullptr);
  EXPECT_EQ(book.Find(3)->rank_points, 3);
  EXPECT_EQ(book.FindAccount("c@b")->password, "other");
  EXPECT_EQ(book.Find("g@b", "Zoe")->id, 5);
  EXPECT_EQ(book.FindAccount("g@b")->password, "100%sure");
  EXPECT_EQ(book.Find("e@b", "Kim")->id, 6);
  EXPECT_EQ(book.Find("f@b", "Max")->id, 7);
  // What he has not seen.
  EXPECT_EQ(book.Find(1)->rank_points, 15);
  EXPECT_EQ(book.Find(4)->nick, "Joe");

  // A line that can't be read is reported by its number, and an account that is there twice by the
  // negative number of the second line.
  EXPECT_EQ(book.TakeOver(text + "half a li"), 8);
  EXPECT_EQ(book.TakeOver(text + "e@b Kim other 7\n"), -8) << "Kim stands there already";
  EXPECT_EQ(book.TakeOver(""), 0);  // an editor on a full disk
  EXPECT_NE(book.Find(1), nullptr);
}

TEST(Service, EveryKeyThatItTakesReachesThePlayers) {
  const std::string folder = TST_NewFolder();
  ASSERT_TRUE(FS_Init(folder.c_str(), folder.c_str()));
  const struct {
    std::string key;
    const char* written;
  } cases[] = {{"river", "river"},
               {"0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d",
                "0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d0b7e8c9d"},
               {"red,green", "red,green"},
               {"red,green", "red\\,green"}};
  for (const auto& c : cases) {
    EXPECT_TRUE(GSU_FitsServiceFile(c.key.c_str()));
    // The stream is a temporary, so the file is closed and complete before it is read. A comma may
    // stand with or without a backslash and gives the same key.
    std::ofstream(folder + "/online.ini") << "[Online]\nhost = 127.0.0.1\nkey = " << c.written << "\n";
    EXPECT_TRUE(GSU_ReadServiceFile("online.ini"));
    EXPECT_EQ(GSU_ServiceKey(), c.key);
  }
  for (const std::string& key : {std::string(300, 'a'), std::string("two\nlines")})
    EXPECT_FALSE(GSU_FitsServiceFile(key.c_str()));
  // Null brings back the built-in key and host for the tests that follow.
  GSU_SetServiceKey(nullptr);
  GSU_SetServiceHost(nullptr);
  std::filesystem::remove_all(folder);
}

// A server answers challenges whoever has caused them, but messages only to its own instance.
TEST(Service, NobodyTakesAServersPlaceInTheList) {
  c_GSL_Master master;
  constexpr s_NET_Peer SERVER{1, 1};
  // Plays the server at the other end and answers until the master is silent. `instance` is what
  // the heartbeat claims, `runs` is what the server at that address really is.
  const auto announce = [&](const std::string& instance, const std::string& name, const std::string& runs) {
    std::string asked =
        master.TakeDatagram(SERVER, "\3" + instance + Raw("gamename\0juntrava2\0hostname\0") + name + Raw("\0\0"), 0);
    while (!asked.empty()) {
      const std::string head = asked.substr(2, 5), rest = asked.substr(7);
      // A message of type 6 for another instance stays unanswered, so a claim with a forged sender
      // gets through the challenge but not through this.
      if (head[0] == 6 && head.substr(1) != runs) return;
      asked = master.TakeDatagram(
          SERVER,
          head[0] == 6 ? "\7" + runs + rest
                       : head + GSU_ChallengeResponse(rest.substr(0, rest.size() - 1), GSU_ServiceKey()) + '\0',
          0);
    }
  };
  const auto listed = [&] {
    std::string names;
    for (const t_GSL_Keys* const keys : master.Listed(0)) names += keys->at("hostname") + ";";
    return names;
  };
  announce("KEY1", "Hill", "KEY1");
  announce("FAKE", "Trap", "KEY1");
  EXPECT_EQ(listed(), "Hill;") << "a datagram with a forged sender";
  announce("KEY2", "River", "KEY2");
  EXPECT_EQ(listed(), "River;") << "the server has started anew";
}

TEST(Service, StrangersNeitherFillItNorMakeAccounts) {
  c_GSL_Master master;
  u64 now = 0;
  const auto announce = [&](u32 ip, u16 port) {
    return master.TakeDatagram({ip, port}, Raw("\3KEY!gamename\0juntrava2\0hostname\0Hill\0\0"), now);
  };
  const auto prove = [&](u32 ip, u16 port, const std::string& challenge) {
    const std::string text = challenge.substr(7, challenge.size() - 8);
    master.TakeDatagram({ip, port}, Raw("\1KEY!") + GSU_ChallengeResponse(text, GSU_ServiceKey()) + '\0', now);
  };
  // One server is listed before the flood, to see that it isn't pushed out.
  prove(1, 1, announce(1, 1));
  // None of these answers its challenge. They come from one address with many ports and from many
  // addresses with one port, and neither way may use up the room for others.
  for (u32 i = 0; i < 5000; i++) {
    announce(2, (u16)i);
    announce(100 + i, 1);
  }
  prove(2, 1, announce(2, 1));
  prove(3, 1, announce(3, 1));
  EXPECT_EQ(master.Listed(now).size(), 3u);

  std::string keys;
  for (u32 i = 0; i < 200; i++) keys += "\\hostname";
  std::string request = Raw("\0\0\0\1\3\0\0\0\0juntrava2\0juntrava2\0abcdefgh\0") + keys + Raw("\0\0\0\0\0");
  // This request has 1843 bytes, more than one byte can tell: 7 and 51, as 7 * 256 + 51 = 1843.
  request[0] = (char)(request.size() >> 8);
  request[1] = (char)request.size();
  size_t used = 0;
  // The names alone would take 1600 bytes if each were repeated in the answer. Asking for the same
  // key again must not make it longer.
  EXPECT_LT(master.TakeListRequest({1, 1}, request, &used, now).size(), 200u);

  c_GSL_Accounts accounts;
  s_GSL_Session far{.of_this_machine = false}, near;
  for (s_GSL_Session* session : {&far, &near}) accounts.TakePresence(session, {"new", "1", "a@b", "Ann", "key"});
  accounts.TakePresence(&near, {"new", "2", "e@f", std::string(60000, 'x'), "key"});
  // Id 2 shows that just one account was made: Ann's from this machine, but neither the one from
  // elsewhere nor the one with the endless nick.
  EXPECT_EQ(accounts.AddProfile("c@d", "key", "Ben", 0), 2);
}
