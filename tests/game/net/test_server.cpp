// A server without a level and without a network: who may join, and what it believes of what clients send.
#include <cstring>
#include <random>

#include "base/bytes.h"
#include "engine/console/console.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "game/core/running_game.h"
#include "game/core/settings/settings.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"
#include "game/net/records/system.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/upload.h"
#include "tests/temporary_game.h"

namespace {

class Server : public c_TemporaryGame {
 protected:
  // Builds server and client by hand in one program, without opening a connection. The definitions
  // are written before they are loaded, and they set srv.maxclns to 2, on which the test for a
  // full server depends.
  Server() {
    const s_CNS_init_info console;
    CNS_Init(&console);
    Put(Data("ini/mp/settings/mp_server.ini"),
        "[srv.maxclns]\nparam0 = int, 1, 64, 2\n[srv.password]\nparam0 = str,\n[srv.name]\nparam0 = str, test\n");
    g_OPT_MpSettings.Get(0)->LoadDefinitions("ini\\mp\\settings\\mp_server.ini");
    GNT_game.kind = GNT_KIND_MULTI;
    GNT_game.roles = GNT_ROLE_SERVER | GNT_ROLE_CLIENT;
    GNT_main.server = std::make_unique<c_GNT_srvmain>();
    GNT_main.server->owner = &GNT_main;
    GNT_main.client = std::make_unique<c_GNT_clnmain>();
    GNT_main.client->owner = &GNT_main;
  }
  // The clients are removed while the server itself still exists, and with its owner already
  // unset.
  ~Server() override {
    GNT_main.server->owner = nullptr;
    GNT_main.server->clients.clear();
    GNT_main.client.reset();
    GNT_main.server.reset();
    GNT_main.Release();  // and the errors that bad messages have left
    CNS_Release();
  }

  c_GNT_srvmain& server() { return *GNT_main.server; }

  // Puts in a client as if it had joined already, with one player in play. The numbers are chosen
  // by the test, so that it can send messages under them.
  s_GNT_SrvClient* AddClient(u32 id, u32 player) {
    auto& clients = server().clients;
    clients.insert(clients.begin(), std::make_unique<s_GNT_SrvClient>());
    s_GNT_SrvClient* const client = clients.front().get();
    client->id = id;
    client->name = "client";
    s_GNT_SrvPlayer* const p = server().AddSrvPlayer(client, nullptr);
    p->id = player;
    p->state = GNT_PL_IN_PLAY;
    p->info.control = e_GM_pl_control::remote_human;
    p->replication = std::make_unique<s_GNT_Replication>(p);
    return client;
  }

  // The request goes through its bytes, as one from the network would. The result is the reason
  // for the refusal, or 0 if the player may join.
  u32 Join(const char* name, const char* password, u32 version = GNT_GAME_VERSION, u8 other_build = 0) {
    s_GNT_JoinRequest request;
    request.version = version;
    FMT_8(request.name, sizeof request.name, "%s", name);
    GNT_ScrambleText(password, request.password);
    u8 bytes[200];
    s_GNT_BitStream out(bytes, sizeof bytes);
    request.Write(&out);
    // Changes a bit near the end, so that the request seems to come from another build. With 0 it
    // stays as it was.
    bytes[out.GetByteLength() - 2] ^= other_build;
    static const u8 identity[NET_IDENTITY_SIZE] = {1, 2, 3};
    return server().CheckJoin({bytes, out.GetByteLength(), identity});
  }
};

}  // namespace

// The steps build on each other: the password, the list of names and the places taken stay in
// force for those that follow.
TEST_F(Server, TellsWhyItRefusesAPlayer) {
  EXPECT_EQ(Join("A", "", GNT_GAME_VERSION + 1), GNT_REFUSED_VERSION);
  EXPECT_EQ(Join("A", "", GNT_GAME_VERSION, 1), GNT_REFUSED_VERSION);
  g_OPT_MpSettings.Get(0)->Find("srv.password")->params[0].SetFromText("secret");
  EXPECT_EQ(Join("A", "Secret"), GNT_REFUSED_PASSWORD);
  Put(Data("ini/mp/vip.txt"), "Ann\r\nBenjamin\r\n");
  // A name has to match a whole line. Ben is only the start of Benjamin, and jamin only its end.
  EXPECT_EQ(Join("Ben", "secret"), GNT_REFUSED_NO_VIP);
  EXPECT_EQ(Join("jamin", "secret"), GNT_REFUSED_NO_VIP);
  EXPECT_EQ(Join("Ann", "secret"), 0u);
  EXPECT_EQ(Join("Benjamin", "secret"), 0u);
  EXPECT_EQ(Join("Ann", "secret"), GNT_REFUSED_FULL) << "two are on their way in";
  s_GNT_BanEntry banned;
  const u8 identity[NET_IDENTITY_SIZE] = {1, 2, 3};
  banned.identity.SetIdentity(identity);
  server().bans.entries.push_back(banned);
  // The server is still full at this point, so this also shows that a ban is told before the lack
  // of room.
  EXPECT_EQ(Join("Ann", "secret"), GNT_REFUSED_BANNED);
  const u8 nonsense[] = {0, 1};
  // The identity is banned, but a request that cannot be read is refused for its version first.
  EXPECT_EQ(server().CheckJoin({nonsense, sizeof nonsense, identity}), GNT_REFUSED_VERSION);
}

TEST_F(Server, PasswordsCannotBeTriedOut) {
  g_OPT_MpSettings.Get(0)->Find("srv.password")->params[0].SetFromText("secret");
  // An empty password is not counted as a guess, so asking 30 times does no harm.
  for (u32 i = 0; i < 30; i++) EXPECT_EQ(Join("A", ""), GNT_REFUSED_PASSWORD) << "who only looks guesses nothing";
  u32 taken = 0;
  while (Join("A", "guess") == GNT_REFUSED_PASSWORD) ASSERT_LT(++taken, 100u);
  // After too many wrong guesses even the right password is refused, so the answer no longer tells
  // whether a guess was right.
  EXPECT_EQ(Join("A", "secret"), GNT_REFUSED_GUESSES);
}

TEST_F(Server, DropsWhatIsCutOffOrNotForTheSenderToSay) {
  AddClient(10, 1);
  AddClient(11, 2);
  u8 message[64];
  // Writes a message into the shared buffer and returns its length. Each call overwrites the
  // message before it.
  const auto make = [&](e_GNT_MsgType type, const auto& record) {
    s_GNT_BitStream out(message, sizeof message);
    out.WriteBits(type, 8);
    GNT_Write(&out, record);
    return out.GetByteLength();
  };
  // Also checks that the return value and the counter of dropped messages agree.
  const auto dropped = [&](u32 client, u32 length) {
    const u32 before = server().dropped_messages;
    const int handled = server()._ProcessMsg(client, message, length);
    EXPECT_EQ(handled, server().dropped_messages == before);
    return !handled;
  };
  EXPECT_TRUE(dropped(10, make(CLN_VEHICLEHORN, s_MSG_Number{7}))) << "there is no such vehicle";
  const u32 length = make(CLN_CURCAMERA, s_GNT_Camera{GNT_CAM_FOLLOW, 2, {}, {}});
  EXPECT_FALSE(dropped(10, length));
  // A message must have exactly the length of its record: a byte less, a byte more and nothing at
  // all are each dropped.
  EXPECT_TRUE(dropped(10, length - 1));
  EXPECT_TRUE(dropped(10, length + 1));
  EXPECT_TRUE(dropped(10, 0));
  EXPECT_TRUE(dropped(12, length)) << "nobody has that number";

  // The player's owner, and nobody else, not even for players that don't exist.
  const u32 choice = make(CLN_RESPGROUP_CHANGE, s_MSG_RespGroup{1, 0});
  EXPECT_FALSE(dropped(10, choice));
  EXPECT_TRUE(dropped(11, choice));
  // Has the same kind of record as before, so the length in choice still holds.
  make(CLN_RESPGROUP_CHANGE, s_MSG_RespGroup{99, 0});
  EXPECT_TRUE(dropped(10, choice));
  make(CLN_RELEASEPLAYER, s_MSG_Player{2});
  EXPECT_TRUE(dropped(10, 3));
  // The player of the other client must still be there, and not only the message dropped.
  EXPECT_TRUE(server().FindSrvPlayer(2));
}

// The message itself is accepted, but while a replay is playing it must not start a transfer of
// files.
TEST_F(Server, AStrangersReplayBringsNoFiles) {
  const s_MSG_Transfer list{.kind = s_MSG_Transfer::LIST, .files = {{5, "maps\\a.jt2m", "maps\\a.jt2m"}}};
  const s_GNT_BitStream message = GNT_Pack(SRV_UPLOAD, list);
  GNT_main.client->replay->state = REPLAY_PLAYING;
  EXPECT_TRUE(GNT_main.client->_ProcessMsg(message.buffer, message.GetByteLength()));
  EXPECT_FALSE(GNT_uploads[0].receiving);
}

TEST_F(Server, AStrangersMapIsSmallUntilSomebodyPlaysIt) {
  // Packs a map with the given number of modes, adds it to an emptied list and returns how many
  // maps that list then has: 0 if the map was refused.
  const auto add = [this](u32 modes) {
    std::string ini = "[MpMap]\nsco = levels\\hill.sco\nname = hill\nusermapid = 17\npic = hill.tga\n";
    for (u32 i = 0; i < modes; i++) ini += FMT_Text("[mode%d]\nscript = ini\\mode\nlimitpl = 8, 0\n", i);
    // The script and the picture are large on purpose. Both would be unpacked along with the small
    // file if the map were not read sparingly.
    const std::vector<u8> large(100000);
    std::vector<u8> archive;
    std::string error;
    BF_Pack({{"gev.dat", {1, 0, 0, 0}},
             {"ver.dat", {1, 0, 0, 0}},
             {"usermap.ini", {ini.begin(), ini.end()}},
             {"ini\\mode.scr", large},
             {"hill.tga", large}},
            &archive, &error);
    Put(Data("maps/hill.jt2m"), std::string(archive.begin(), archive.end()));
    GM_MP_maps.Release();
    GM_MP_maps.AddUserMap("maps\\hill.jt2m");
    return GM_MP_maps.GetCount();
  };
  // 60 modes are too many and the map is refused, while the same map with 10 is taken.
  EXPECT_EQ(add(60), 0u);
  ASSERT_EQ(add(10), 1u);
  EXPECT_TRUE(GM_MP_maps.Get(0)->GetIniPath());
  std::vector<s_FS_Entry> unpacked;
  FS_List(MP_TEMP_FOLDER, &unpacked);
  EXPECT_EQ(unpacked.size(), 1u) << "the names of its modes are enough for the list";
  GM_MP_maps.Release();
}

// It would stand still for ever at a message that is too long, or never comes.
TEST_F(Server, ADamagedReplayIsRefused) {
  // One message that is fine, one whose length is beyond the limit, and one whose time would never
  // come.
  const struct {
    float time;
    u32 length;
    bool good;
  } cases[] = {{1, 20, true}, {1, 1 << 20, false}, {1e30f, 20, false}};  // as the first versions wrote them
  for (const auto& c : cases) {
    c_GNET_Messages messages;
    messages.Add(c.time, std::string(c.length, 'm').data(), c.length);
    s_ByteWriter file;
    // The file is a version followed by five blocks, each with its length in front. Only the
    // fourth has content, the messages.
    file.U32(2);
    for (u32 block = 0; block < 5; block++) {
      const bool holds_messages = block == 3;
      file.U32(holds_messages ? static_cast<u32>(messages.bytes.size()) : 0);
      if (holds_messages) file.Block(messages.bytes.data(), messages.bytes.size());
    }
    Put(Data("replay/film.jt2r"), std::string(file.bytes.begin(), file.bytes.end()));
    s_GNET_Film film;
    EXPECT_EQ(c_GNET_replay::Read("film", &film), c.good) << c.time << " s, " << c.length << " bytes";
    EXPECT_EQ(film.origin.shared_number, 0u);

    constexpr size_t MESSAGES = 4 * 5;  // behind the version, three blocks and their own length
    // Only the good film is cut. With 19 bytes the length of the messages is incomplete and the
    // film is refused; from 20 on it is read, even if messages are missing at its end.
    for (size_t length = 0; c.good && length < file.bytes.size(); length++) {
      Put(Data("replay/film.jt2r"), std::string(file.bytes.begin(), file.bytes.begin() + length));
      EXPECT_EQ(c_GNET_replay::Read("film", &film), length >= MESSAGES) << "cut off after " << length << " bytes";
    }
  }
}

// Arbitrary bytes behind every type. More rounds for a long run: NETWORK_ROUNDS.
TEST_F(Server, SurvivesArbitraryMessages) {
  const char* const wanted = getenv("NETWORK_ROUNDS");
  const u32 rounds = wanted ? static_cast<u32>(atoi(wanted)) : 20000;
  std::mt19937 random(7);
  // Messages can remove clients, so their number is filled up to three before each round. The
  // numbers are drawn at random and may be the same for two clients, or belong to none when a
  // message is sent.
  for (u32 round = 0; round < rounds; round++) {
    while (server().clients.size() < 3) AddClient(10 + random() % 4, 1 + random() % 8);
    u8 bytes[300];
    // Mostly up to 24 bytes, and in one round of eight up to 300.
    const u32 length = 1 + random() % (round % 8 ? 24 : sizeof bytes);
    // The rounds take turns between any bytes, values up to 3 and only zeros, since small numbers
    // are more likely to name something that exists.
    const u32 mask = round % 3 == 0 ? 0xFF : round % 3 == 1 ? 3 : 0;
    for (u32 i = 0; i < length; i++) bytes[i] = static_cast<u8>(random() & mask);
    // The type is drawn without the mask, so all 256 values come up in each kind of round.
    bytes[0] = static_cast<u8>(random());
    server()._ProcessMsg(10 + random() % 4, bytes, length);
    bytes[0] = static_cast<u8>(random());
    GNT_main.client->_ProcessMsg(bytes, length);
  }
  // Both sides must have refused something, or the bytes did not get as far as the checks.
  EXPECT_GT(server().dropped_messages, 0u);
  EXPECT_GT(GNT_main.client->dropped_messages, 0u);
}
