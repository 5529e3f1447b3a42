// Both ends of lists, queries and reports, each against a peer that the test plays itself.
// A long run with damaged packets: ONLINE_ROUNDS=100000 ONLINE_SEED=2.
#include <random>

#include "engine/online/channel.h"
#include "engine/online/service_accounts.h"
#include "engine/online/service_master.h"
#include "game/discovery/internet/reporting.h"
#include "game/discovery/online/account.h"
#include "game/discovery/online/statistics.h"
#include "game/discovery/online/statistics_connection.h"
#include "tests/game/discovery/internet.h"

namespace {

// Exchanges raw bytes over sockets with the server browser, the query engine, the reporting server
// and the login and statistics clients, and feeds the service's own request handlers directly.
// Protocols takes the ports of the master and the list server and compares exact bytes and the
// events that callbacks append to text. Both sides advance only when their think functions are
// called, so waiting means calling these in a loop, and time limits are passed by moving the
// clock. Damaged sends altered forms of good packets and asks that searches and requests end and
// that a server still answers afterwards.
constexpr u64 SECOND = 1000000000;
// The raw queries below name these keys by number: 21 is \x15, 22 is \x16 and 28 is \x1C.
constexpr u8 HOSTNAME = 1, PLAYER = 21, SCORE = 22, TEAM = 28;
const std::string MARK = "\xFE\xFD";

// Makes each value from its index, so a test can work out what must arrive: player 7 has the score
// 14. Errors are noted in the order they come.
struct s_Game final : c_GSQR_Source {
  void ServerKeyCallback(u8 key, s_GSQR_Buffer* out) override {
    if (key == HOSTNAME) GSQR_BufferAdd(out, "Delta");
  }
  void PlayerKeyCallback(u8 key, u32 player, s_GSQR_Buffer* out) override {
    // A name has at least 28 characters, so 200 players need more than 5600 bytes for names alone
    // and their answer cannot fit one packet of 1400.
    GSQR_BufferAdd(out, key == PLAYER ? FMT_Text("soldier with the long name %d", player) : std::to_string(player * 2));
  }
  void TeamKeyCallback(u8, u32 team, s_GSQR_Buffer* out) override { GSQR_BufferAdd(out, team ? "red" : "blue"); }
  void KeylistCallback(e_GSQR_KeyKind kind, s_GSQR_KeyBuffer* out) override {
    // The kind is used as an index, so these lists must stand in the order of the enumeration:
    // server, player, team.
    out->keys = std::vector<std::vector<u8>>{{HOSTNAME}, {PLAYER, SCORE}, {TEAM}}[kind];
  }
  u16 CountCallback(e_GSQR_KeyKind kind) override { return kind == GSQR_TEAM_KEY ? 2 : players; }
  void AddErrorCallback(i32 code, const std::string&) override { told += FMT_Text("error %d;", code); }

  u16 players = 2;
  std::string told;
};

// A missing key gives "-", so a comparison fails with readable text where at() would throw.
std::string Value(const s_GSBR_Server& server, const char* key) {
  return server.keys.contains(key) ? *server.keys.at(key) : "-";
}

// The length comes first, high byte before low, and counts itself and the type: "alive" has 5
// bytes, so its message says 8.
std::string Push(char type, const std::string& data) {
  const size_t size = data.size() + 3;
  return std::string{static_cast<char>(size >> 8), static_cast<char>(size), type} + data;
}

// Three kinds of keys, a server with everything that an entry can hold and a bare one. Neither takes queries.
std::string List(u32 popular_values) {
  std::string list = "\x7F\0\0\1\x4E\x20\3\0mapname\0\1numplayers\0\2hostport\0"s + static_cast<char>(popular_values);
  for (u32 i = 0; i < popular_values; i++) list += FMT_Text("the popular map number %d", i) + '\0';
  return list +
         "\xFA\x7F\0\0\2\0\7"
         "PRIV"
         "pp"
         "ICMP"
         "\1\5\1\2"
         "rule\0on\0\0"s +
         "\x40\x7F\0\0\3\xFFown\0\0\0\0"s + "\0\xFF\xFF\xFF\xFF"s;
}

const std::string PUSHES = Push(1, "\1\0hostname\0"s) + Push(6, "xx") + Push(2, "\x50\x7F\0\0\2\0\7new\0"s) +
                           Push(2, "\0\x7F\0\0\4"s) + Push(9, "") + Push(4, "\x7F\0\0\3\x4E\x20"s) + Push(3, "alive");

class Protocols : public Internet {
 protected:
  Protocols() {
    // The fixture's own service has to let go of these ports before the test can take them.
    service.Stop();
    Bind(&master, ws::DATAGRAM, GS_MASTER_PORT);
    Bind(&list_port, ws::STREAM, GS_LIST_PORT);
    browser = GSBR_New({"game", "game", "key"}, [this](e_GSBR_Reason reason, const s_GSBR_Server* s) {
      told += FMT_Text("%s", std::array{"added", "updated", "failed", "deleted", "complete", "error"}[reason]);
      if (s) told += FMT_Text(" %d:%d", s->address.ip >> 24, ws::ntohs(s->address.port));
      if (s) GSBR_ServerEnumKeys(*s, [this](const std::string&, const std::string& value) { told += " " + value; });
      told += ";";
    });
    GSBR_OpenEngine(&engine, GSBR_BINARY_QUERIES, 1);
    engine.basic_keys = {HOSTNAME};
    engine.on_end = [](const t_GSBR_Server&, bool) {};
  }
  // The browser is owned through a plain pointer. A record exists only in tests that called
  // Report.
  ~Protocols() override {
    GSBR_Free(browser);
    if (record) GSQR_Shutdown(record);
  }

  // A test gives only its callbacks or whether the server is public, and the rest is filled in
  // here. The record keeps working with the game member, which has to outlive it.
  void Report(s_GSQR_Setup setup) {
    setup.address = own.c_str();
    setup.port = QUERY_PORT;
    setup.game = "game";
    setup.secret = GS_SECRET_KEY;
    ASSERT_EQ(GSQR_Init(&record, setup, &game), GSQR_OK);
  }
  t_GSBR_Server Query(u16 port, e_GSBR_QueryVersion version, e_GSBR_QueryKind kind) {
    const auto server = std::make_shared<s_GSBR_Server>();
    server->address = At(port);
    // The version belongs to the engine and not to the query, so it must be set before the query
    // is added.
    engine.version = version;
    GSBR_AddQuery(&engine, server, false, kind);
    return server;
  }
  // Has effects although it looks like a question: each call lets the server answer what has come
  // in and then lets the engine read. It has to be called repeatedly until the engine is idle.
  bool AllHaveAnswered() {
    GSQR_Think(record);
    GSBR_EngineThink(&engine);
    return engine.IsIdle();
  }

  // Starts a search and answers it with these bytes, `piece` of them for each frame.
  void ServeList(std::string plain, size_t piece) {
    // Events and servers of an earlier search would mix with the new ones, since tests call this
    // several times.
    told.clear();
    GSBR_ClearServers(browser);
    ASSERT_EQ(GSBR_Update(browser, {.keys = {5, 8}, .ends_with_list = false}), GSBR_OK);
    // The accepted handle overwrites the old one, so the earlier connection is closed first.
    line.Close();
    ASSERT_TRUE(Until([this] { return (line.handle = accept(list_port.handle, nullptr, nullptr)) >= 0; }));
    ASSERT_TRUE(Until([this] {
      GSBR_Think(browser);
      return line.CanRead();
    }));
    std::string request = Heard();
    std::array<u8, 8> challenge;
    // Bytes 19 to 26 are the challenge, which differs between searches. It is kept for the cipher
    // and cut out before the comparison. The length \0\x34 still counts it: 44 expected bytes and
    // 8 of challenge make 52.
    request.copy(reinterpret_cast<char*>(challenge.data()), challenge.size(), 19);
    EXPECT_EQ(request.erase(19, 8), "\0\x34\0\1\3\0\0\0\0game\0game\0\0\\mapname\\numplayers\0\0\0\0\0"s);
    c_GSU_ListCipher cipher;
    cipher.Init(challenge, Bytes("salt").data(), 0, "key");
    // Enciphered as a whole before it is cut up, with the key that the browser was made with. The
    // header is put in front afterwards and so stays plain.
    cipher.Encipher(reinterpret_cast<u8*>(plain.data()), static_cast<u32>(plain.size()));
    plain.insert(0, "\xEE..\xEA");
    // The browser thinks after each piece, so with a piece of 1 it meets the data broken off at
    // every possible byte. The last piece may be shorter.
    for (size_t at = 0; at < plain.size(); at += piece, GSBR_Think(browser))
      ws::send(line.handle, &plain[at], static_cast<int>(std::min(piece, plain.size() - at)), 0);
  }
  // A failed read gives -1, which is raised to 0 and so becomes an empty string.
  std::string Heard() const {
    char room[600];
    return {room, static_cast<size_t>(std::max(ws::recv(line.handle, room, sizeof room, 0), 0))};
  }
  // Looks through everything told since the search began, so an event that has already passed
  // counts too.
  bool Tells(const char* what) {
    return Until([&] {
      GSBR_Think(browser);
      return told.find(what) != told.npos;
    });
  }

  static constexpr u16 QUERY_PORT = 20100;
  c_GSU_Socket master, list_port, line;
  s_GSBR_Browser* browser;
  s_GSBR_QueryEngine engine;
  s_GSQR_Record* record = nullptr;
  s_Game game;
  // Events of the browser. Those of the reporting server are in game.told.
  std::string told;
};

TEST_F(Protocols, AListAndWhatIsPushedAfterItAreReadInPiecesOfAnySize) {
  for (const size_t piece : {1, 100000}) {
    ServeList(List(255) + PUSHES, piece);  // more popular values than the buffer holds
    ASSERT_TRUE(Until([this] {
      GSBR_Think(browser);
      return line.CanRead();
    })) << told;
    EXPECT_EQ(Heard(), Push(3, "alive"));
    ASSERT_TRUE(Tells("complete;"));
    // The moment of this event depends on how the bytes were cut, so it is taken out before the
    // order of the others is compared.
    told.erase(told.find("complete;"), 9);  // whenever the list's end came
    // A server that is pushed in the same frame shows its new value at once.
    if (piece > 1) continue;
    // The values come sorted by key: hostname, hostport, mapname, numplayers, rule. The popular
    // map and the port 258 are thus still there after the push that brought only "new". The server
    // at 4 is added first and then fails, as nobody answers there.
    EXPECT_TRUE(
        told.ends_with("added 3:20000 0 own 0;updated 2:7 new 258 the popular map number 1 5 on;"
                       "added 4:20000;failed 4:20000;deleted 3:20000 0 own 0;"))
        << told;
  }
}

TEST_F(Protocols, ABrokenListEndsItsSearch) {
  // A correct list with no keys, popular values or servers, so what is wrong in most cases is only
  // the message behind it.
  const std::string none = "\x7F\0\0\1\x4E\x20\0\0\0\xFF\xFF\xFF\xFF"s;
  // Among the cases are a refusal in words in place of a list, a length of 2 where the header
  // alone takes 3, a length of \x10\1, which is 4097, and a removal with 5 bytes where address and
  // port take 6. Each must bring both the error and the end of the search.
  for (const std::string& broken :
       {"\x7F\0\0\1\xFF\xFFno such game\0"s, none + "\0\2"s, none + "\x10\1", none + Push(2, "\x10\x7F"),
        none + Push(4, "12345"), none + Push(5, "short"), none + Push(6, "x")}) {
    ServeList(broken, broken.size());
    EXPECT_TRUE(Tells("error;") && Tells("complete;")) << told;
  }
}

// With 200 players the answer has to be split and put together again, and every single value is
// checked, so a lost or doubled piece shows.
TEST_F(Protocols, PlayersAndTeamsArriveInEveryFormOfAnswer) {
  Report({.is_public = false});
  const struct {
    e_GSBR_QueryVersion version;
    u16 players;
  } cases[] = {{GSBR_BINARY_QUERIES, 2}, {GSBR_BINARY_QUERIES, 200}, {GSBR_TEXT_QUERIES, 2}};
  for (const auto& c : cases) {
    game.players = c.players;
    const t_GSBR_Server server = Query(QUERY_PORT, c.version, GSBR_FULL_QUERY);
    ASSERT_TRUE(Until([this] { return AllHaveAnswered(); }));
    // The three are hostname, team_t0 and team_t1, and each player adds a name and a score: 200
    // players make 403 keys.
    EXPECT_EQ(server->keys.size(), 3u + 2 * c.players);
    EXPECT_EQ(Value(*server, "hostname") + Value(*server, "team_t1"), "Deltared");
    for (u32 i = 0; i < c.players; i++) {
      EXPECT_EQ(Value(*server, FMT_Text("player_%d", i).c_str()), FMT_Text("soldier with the long name %d", i));
      EXPECT_EQ(Value(*server, FMT_Text("score_%d", i).c_str()), std::to_string(2 * i));
    }
  }
  // Asks for no server keys, for one player key, the score, and with \xFF for all team keys. The
  // last case above left two players.
  Send(QUERY_PORT, MARK + "\0KKKK\0\1\x16\xFF"s);
  ASSERT_TRUE(Until([this] {
    GSQR_Think(record);
    return asker.CanRead();
  }));
  // The literals are split on purpose: joined, \2 and the digit 0 would be read as the single
  // character \20. The scores are 0 and 2 for the two players, and the teams come with the name of
  // their key.
  EXPECT_EQ(Receive(asker),
            "\0KKKK\0\2"
            "0\0"
            "2\0"
            "\0\2team_t\0\0blue\0red\0"s);
}

TEST_F(Protocols, AServerCallsASilentMasterThreeTimesAndThenOnceAMinute) {
  Report({});
  std::string sent;
  // Each step is a millisecond longer than a second, so a limit of ten seconds has surely passed
  // at step 10, which is really 10.01 seconds in.
  for (int second = 0; second < 90; second++, clk::Advance(SECOND + 1000000)) {
    GSQR_Think(record);
    if (!master.CanRead()) continue;
    const std::string packet = Receive(master);
    sent += FMT_Text("%d:%s ", second,
                     packet[0] == 8                                     ? "alive"
                     : packet.find("statechanged\0003"s) != packet.npos ? "retry"
                                                                        : "beat");
  }
  // Three calls stand ten steps apart, signs of life follow at 40 and 60, and the next full report
  // comes at 80, sixty after the last call. The silence is told to the game as one error.
  EXPECT_EQ(sent, "0:retry 10:retry 20:retry 40:alive 60:alive 80:beat ");
  EXPECT_EQ(game.told, "error 5;");
}

TEST_F(Protocols, WhatTheMasterSaysIsHeardOnceAndOnlyWithTheServersKey) {
  game.players = 200;
  Report({.on_negotiation = [this](u32 cookie) { game.told += FMT_Text("cookie %d;", cookie); },
          .on_message = [this](std::span<const u8> message) { game.told += FMT_Text("%d bytes;", message.size()); },
          .on_public_address = [this](u32 ip_seen,
                                      u16 port) { game.told += FMT_Text("%s:%d;", ws::inet_ntoa(ip_seen), port); }});
  GSQR_Think(record);
  // The four bytes behind the type are the server's own key, which the packets below must carry to
  // be believed.
  const std::string heartbeat = Receive(master), key = heartbeat.substr(1, 4);
  EXPECT_TRUE(heartbeat.ends_with("hostname\0Delta\0\0"s)) << "the players do not fit";
  for (const std::string& packet :
       {"\6" + key + "AAAAabc", "\6" + key + "AAAAabc", "\6KKKKBBBBabc"s,
        "\6" + key + "CCCC\xFD\xFC\x1E\x66\x6A\xB2\0\0\1\0"s, "\1KKKKxy7F0000090050\0"s, "\1KKKKxy7F0000090050\0"s,
        "\4KKKK\1no\0"s, "\4" + key + "\2no\0"s, "\4" + key + "\3no\0"s})
    Send(QUERY_PORT, MARK + packet);
  // Its answer, of type 5, is the last to come, so the loop knows that everything sent before has
  // been dealt with.
  Send(QUERY_PORT, MARK + "\2LAST");
  std::string answers;
  ASSERT_TRUE(Until([&] {
    for (GSQR_Think(record); asker.CanRead();) answers += static_cast<char>('0' + Receive(asker)[0]);
    return answers.ends_with('5');
  }));
  // Three 7 for the messages with the right key, two 1 for the address that came twice and the 5
  // for the echo.
  EXPECT_EQ(answers, "777115");
  EXPECT_EQ(game.told, "3 bytes;cookie 256;127.0.0.9:80;error 2;");
}

// ---- damage ----

class Damaged : public Protocols {
 protected:
  static u32 Setting(const char* name, u32 otherwise) {
    return getenv(name) ? static_cast<u32>(atoi(getenv(name))) : otherwise;
  }
  // The limit must not be 0, as it is a divisor. The result is below it.
  size_t Below(size_t limit) { return random() % limit; }

  std::string Damage(std::string bytes) {
    // Makes one to four changes and stops early if nothing is left, because Below cannot take a
    // size of 0.
    for (size_t changes = 1 + Below(4); changes-- && !bytes.empty();) {
      const size_t at = Below(bytes.size()), kind = Below(8);
      if (kind == 0) bytes.resize(at);
      if (kind == 1) bytes.erase(at, 1 + Below(4));
      if (kind == 2) bytes.insert(at, bytes.substr(Below(bytes.size()), Below(40)));
      // Repeats one byte up to 299 times, and in one case of eight up to 4999 times, to go beyond
      // the size of a packet.
      if (kind == 3) bytes.insert(at, Below(Below(8) ? 300 : 5000), bytes[at]);
      // Half of all changes replace one byte, and half of these use zeros, separators and limits
      // of a signed byte, which chance alone would seldom hit.
      if (kind > 3) bytes[at] = kind < 6 ? "\0\1\2\7\\\x7F\x80\xFF"[Below(8)] : static_cast<char>(random());
    }
    return bytes;
  }
  std::string OneOf(const std::vector<std::string>& good) { return Damage(good[Below(good.size())]); }

  const u32 rounds = Setting("ONLINE_ROUNDS", 1000);
  // Seeded with a fixed number unless told otherwise, so a failing run can be repeated exactly.
  std::mt19937 random{Setting("ONLINE_SEED", 1)};
};

TEST_F(Damaged, QueriesLeaveAServerAnswering) {
  Report(
      {.on_negotiation = [](u32) {}, .on_message = [](std::span<const u8>) {}, .on_public_address = [](u32, u16) {}});
  GSQR_Think(record);
  // With the real key in them, packets get past the key check and their damage reaches the code
  // behind it.
  const std::string key = Receive(master).substr(1, 4);
  for (u32 round = 0; round < rounds; round++, clk::Advance(SECOND)) {
    // Three rounds in four have fewer than 50 players, the others up to 599, so that answers of
    // one packet and of many both occur.
    game.players = static_cast<u16>(Below(4) ? Below(50) : Below(600));
    Send(QUERY_PORT, OneOf({MARK + "\0KKKK\xFF\xFF\xFF\1"s, MARK + "\0KKKK\2\1\5\2\x15\x16\1\x1C\0"s, "\\status\\",
                            MARK + "\1KKKKxy7F0000090050\0"s, MARK + "\2KKKKecho", MARK + "\4" + key + "\2no\0"s,
                            MARK + "\6" + key + "CCCC\xFD\xFC\x1E\x66\x6A\xB2\0\0\1\0"s}));
    for (GSQR_Think(record); asker.CanRead();) ASSERT_LE(Receive(asker).size(), 1400u);
  }
  // After all the damage an ordinary query must still get its ordinary answer.
  const t_GSBR_Server server = Query(QUERY_PORT, GSBR_BINARY_QUERIES, GSBR_BASIC_QUERY);
  ASSERT_TRUE(Until([this] { return AllHaveAnswered(); }));
  EXPECT_EQ(Value(*server, "hostname"), "Delta");
}

TEST_F(Damaged, AnswersAndListsEndTheirSearch) {
  for (u32 round = 0; round < rounds; round++) {
    // The query goes to the test's own master socket, which plays the game server here and answers
    // whoever asked.
    Query(GS_MASTER_PORT, Below(3) ? GSBR_BINARY_QUERIES : GSBR_TEXT_QUERIES,
          Below(3) ? GSBR_FULL_QUERY : GSBR_BASIC_QUERY);
    ws::s_Address from;
    Receive(master, &from);
    master.SendTo(Bytes(OneOf({"\0KKKKhostname\0a\0\0\0\2player_\0score_\0\0a\0b\0c\0d\0\0\1team_t\0\0e\0"s,
                               "\0KKKKsplitnum\0\x80\0hostname\0a\0\0\1player_\0\3a\0b\0\0\0"s,
                               "\\a\\b\\final\\\\queryid\\1.1"})),
                  from);
    // Whether the damaged answer was understood or not, the time for the query is over after this,
    // so the engine has to be idle.
    clk::Advance(3 * SECOND);
    GSBR_EngineThink(&engine);
    ASSERT_TRUE(engine.IsIdle());

    ServeList(Damage(List(2) + PUSHES), 1 + Below(200));
    ASSERT_TRUE(Until([this] {
      // Time leaps on each pass, so a list that breaks off in the middle also comes to its end.
      clk::Advance(6 * SECOND);
      GSBR_Think(browser);
      return told.find("complete;") != told.npos;
    }));
  }
}

TEST_F(Damaged, FramesOfTheServicesEndEveryRequest) {
  const auto frames = [](std::initializer_list<std::string> all) {
    s_ByteWriter out;
    for (const std::string& frame : all) {
      // The length counts the zero that closes the text: "ok" is sent as 3.
      out.U32(static_cast<u32>(frame.size()) + 1);
      out.TextZ(frame);
    }
    return std::string(out.bytes.begin(), out.bytes.end());
  };
  c_GSU_Socket presence, statistics;
  Bind(&presence, ws::STREAM, GS_PRESENCE_PORT);
  Bind(&statistics, ws::STREAM, GS_STATS_PORT);
  // Accepts one connection, feeds it 12 bytes at a time with the client thinking in between, and
  // closes it. Whatever the damage left unanswered must then end by the loss of the line.
  const auto answer = [this](const c_GSU_Socket& port, const std::string& bytes, const std::function<void()>& think) {
    ASSERT_TRUE(Until([&] {
      think();
      return (line.handle = accept(port.handle, nullptr, nullptr)) >= 0;
    }));
    for (size_t at = 0; at < bytes.size(); at += 12, think())
      ws::send(line.handle, &bytes[at], static_cast<int>(std::min<size_t>(12, bytes.size() - at)), 0);
    line.Close();
  };
  for (u32 round = 0; round < rounds / 4; round++) {
    c_OnLineAccount account;
    account.Connect("a@b.c", "secret", "nick");
    const s_OnLineAccountStatus* const search = account.StartProfileSearch("a@b.c");
    const s_OnLineAccountStatus* const made = account.StartNewUser("a@b.c", "secret", "other");
    answer(presence,
           Damage(frames({"nonce\0abc"s, "match\0002\0007\0nick\0a@b.c"s, "done\0002"s, "err\0003\000513\0no"s,
                          "ok\0001\0007"s})),
           [&] { account.HeartBeat(); });
    ASSERT_TRUE(Until([&] {
      account.HeartBeat();
      return !search->state && !made->state && account.GetState() != c_OnLineAccount::CONNECTING;
    }));

    c_GNT_GsStatsConnection connection(1, 5000);
    c_GNT_GsRankRequest request;
    bool asked = false;
    answer(statistics, Damage(frames({"nonce\0abc"s, "ok", "padding padding", "data\0001\0\\rankpoints\\250"s})), [&] {
      // The request starts once, when the connection first stands, and is not asked for its state
      // before that. Damage may keep this from ever happening.
      if (connection.Think() == c_GNT_GsStatsConnection::CONNECTED && !std::exchange(asked, true))
        request.Start(1, "rankpoints");
      if (asked) request.GetState();
    });
    ASSERT_TRUE(Until([&] { return connection.Think() != c_GNT_GsStatsConnection::CONNECTING; }));
  }
}

TEST_F(Damaged, RequestsHarmNoService) {
  c_GSL_Master servers;
  c_GSL_Accounts accounts;
  s_GSL_Session session;
  // Skips the greeting, so that the frames reach the handling of requests from the first round on.
  session.greeted = true;
  accounts.AddProfile("a@b.c", "secret", "nick", 5);
  servers.AddFake({1, 1}, {{"hostname", "a"}});
  for (u32 round = 0; round < rounds; round++) {
    size_t used;
    // The ports are only 0 to 8, so later datagrams meet what earlier ones from the same address
    // left behind.
    servers.TakeDatagram({2, static_cast<u16>(Below(9))},
                         OneOf({"\3KKKKstatechanged\0002\0gamename\0juntrava2\0a\0b\0\0"s, "\1KKKKabc\0"s, "\10KKKK",
                                "\11\0\0\0\0juntrava2\0"s}),
                         round);
    servers.TakeListRequest({}, Damage("\0\x29\0\1\3\0\0\0\0juntrava2\0g\0abcdefgh\0\\a\\bc\\\0\0\0\0\0"s), &used,
                            round);
    servers.TakeFakeQuery(1, Damage(MARK + "\0KKKK\2\1\5\0\0"s));

    // Stays the same for four rounds, so one challenge can serve several requests of the session.
    session.nonce = std::to_string(round / 4);
    // The digest for "auth" is worked out from this challenge and the right password, so an
    // undamaged one can succeed and let later frames get further. The huge number is the largest
    // signed 64-bit value, which leaves no room for adding the 5 points of the account.
    const std::string challenge = GSU_MD5Text(session.nonce + "1"), huge = "9223372036854775807";
    t_GSU_Frame frame = std::vector<t_GSU_Frame>{{"auth", challenge, "0", "1", GSU_MD5Text("secret" + challenge)},
                                                 {"snap", challenge, "1", "g", "a", "b", "p", "0", "rankpoints", huge},
                                                 {"get", "1", "1", "rankpoints"},
                                                 {"login", "1", "a@b.c", "nick", "digest"},
                                                 {"new", "1", "a@b.c", "other", "secret"},
                                                 {"find", "1", "a@b.c"}}[Below(6)];
    // Keeps at least one word, as the next line picks one and Below cannot take 0.
    if (!Below(4)) frame.resize(1 + Below(frame.size()));
    if (std::string& word = frame[Below(frame.size())]; Below(2)) word = Damage(word);
    // Both handlers get every frame, so each also meets the requests that are meant for the other.
    accounts.TakeStatistics(&session, frame);
    accounts.TakePresence(&session, frame);
  }
  // The one that is listed is the server added by hand.
  EXPECT_EQ(servers.Listed(rounds).size(), 1u) << "nobody has proven the key";
}

}  // namespace
