// Messages of a real game, damaged at random, against a server and a client in the middle of that game.
// A long run: NETWORK_ROUNDS=500 NETWORK_SEED=2.
#include <map>
#include <random>

#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"
#include "game/players/who_plays.h"
#include "tests/drive/network_client.h"
#include "tests/game/net/message_samples.h"

namespace {

// The list of messages is expanded twice, each time with one of the two macros left empty, which
// parts the numbers by who sends them.
constexpr u8 server_types[] = {
#define SRV_MSG(number, ...) number,
#define CLN_MSG(...)
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
};
constexpr u8 client_types[] = {
#define SRV_MSG(...)
#define CLN_MSG(number, ...) number,
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
};

// Whatever a handler takes becomes the stuff of later messages, so the lengths of all types are soon known.
class c_Mutator {
 public:
  // The message must have at least its type byte. Up to 24 messages are kept for each type. After
  // that a new one replaces one of the last twelve, so the first twelve, which include the early
  // samples, stay for the whole run.
  void Keep(const u8* message, u32 length) {
    constexpr size_t most = 24;
    std::vector<t_Bytes>& kept = kinds[message[0]];
    (kept.size() < most ? kept.emplace_back() : kept[most / 2 + Below(most / 2)]).assign(message, message + length);
  }

  // Many requests look like the server's messages with a number next to theirs.
  t_Bytes Make(u8 type, const std::vector<u32>& players) {
    // Three times in four the pattern is of the type itself, otherwise of the number below, the
    // same or the one above. The cast lets the number wrap around at both ends of a byte.
    const std::vector<t_Bytes>& like = kinds[static_cast<u8>(Below(4) ? type : type + Below(3) - 1)];
    // With nothing to imitate, it starts from zeros: 1 to 12 bytes, or in one case of four up to
    // 40.
    t_Bytes m = like.empty() ? t_Bytes(1 + Below(Below(4) ? 12 : 40)) : like[Below(like.size())];
    // The pattern may be of a neighbouring type, so the type is set again.
    m[0] = type;
    for (u32 changes = 1 + Below(3); changes--;) Damage(&m, players);
    return m;
  }

  // The limit must not be 0, as it divides.
  u32 Below(size_t limit) { return static_cast<u32>(random() % limit); }
  std::mt19937 random;

 private:
  // Makes one change behind the type byte, which stays as it is: the message gets longer or
  // shorter, or some of its bits are overwritten.
  void Damage(t_Bytes* m, const std::vector<u32>& players) {
    constexpr u32 numbers[] = {0,  1,  2,   3,    4,          22,         41,         59,        60,
                               15, 38, 255, 4095, 0x7F7FFFFF, 0x7FC00000, 0x80000000, 0xFFFFFFFF};
    // A message of nothing but its type has no bits to overwrite. It gets kind 0 and grows, which
    // also keeps Below from being called with 0.
    const u32 bits = static_cast<u32>(m->size() - 1) * 8, kind = bits ? Below(12) : 0;
    s_GNT_BitStream at(m->data() + 1, bits / 8);
    if (kind == 0) return m->resize(m->size() + 1 + Below(4));
    if (kind == 1) return m->resize(1 + Below(m->size()));
    // Kinds 2 to 4 start at one of the first five bytes, where a player's number is likely, 5 to 7
    // at any byte, and the rest at any bit.
    at.position = kind < 5 ? Below(std::min(bits / 8, 5u)) * 8 : kind < 8 ? Below(bits / 8) * 8 : Below(bits);
    if (kind < 5 && !players.empty())
      at.WriteBits(players[Below(players.size())], 12);
    else if (kind == 5)  // the numbers of vehicles, objects, doors and seats are small
      at.WriteBits(Below(20), std::min(Below(2) ? 8u : 32u, at.BitsLeft()));
    else if (kind < 9)
      at.WriteBits(numbers[Below(std::size(numbers))], std::min(Below(2) ? 8u : 32u, at.BitsLeft()));
    else
      at.WriteBits(static_cast<u32>(random()), std::min(1 + Below(16), at.BitsLeft()));
  }

  std::map<u8, std::vector<t_Bytes>> kinds;
};

c_Mutator mutator;  // each machine has its own
std::unique_ptr<c_TestClient> listener;

std::vector<u32> KnownPlayers() {
  std::vector<u32> ids;
  for (const c_GNT_player* p : GNT_players->players) ids.push_back(p->id);
  return ids;
}

// Real messages of the running game become patterns for the damaged ones.
void Listen() {
  listener->Receive([](const u8* message, u32 length) { mutator.Keep(message, length); });
}

// The names are looked up in the running level first, as the samples are made from them.
void KeepSamples(std::span<const s_Sample> samples, u32 attacker, u32 other) {
  FindNames(attacker, other);
  for (const s_Sample& sample : samples) {
    const t_Bytes m = Make(sample, known);
    mutator.Keep(m.data(), static_cast<u32>(m.size()));
  }
}

void AttackServer(u32 as_player) {
  const s_GNT_SrvClient* const sender = GNT_main.server->FindClientOfPlayer(as_player);
  if (!sender) return;
  // The number is copied because a message in the loop may remove the client. That is also why the
  // client is looked up again for each message.
  const u32 id = sender->id;
  for (u32 i = 0; i < 100; i++) {
    const u8 type = client_types[mutator.Below(std::size(client_types))];
    // These end the attacker's game, and with it the attack.
    if ((type == CLN_RELEASEPLAYER || type == CLN_SYSTEM || type == CLN_PLAYER_DERESPAWNREQUEST) && mutator.Below(30))
      continue;
    // Mostly the sender's own player is named, which gets past the check of who owns it. One time
    // in four it may be any player.
    const t_Bytes m = mutator.Make(type, mutator.Below(4) ? std::vector{as_player} : KnownPlayers());
    // Reset before each message, so that what earlier ones have used up does not hold this one
    // back.
    if (s_GNT_SrvClient* const client = GNT_main.server->FindClient(id)) client->allowance = {};
    if (GNT_main.server->_ProcessMsg(id, m.data(), static_cast<u32>(m.size())))
      mutator.Keep(m.data(), static_cast<u32>(m.size()));
  }
}

void AttackClient() {
  // A message may end the client's game, so this is asked before each one.
  for (u32 i = 0; i < 100 && GNT_main.client && !GNT_main.GetNetError(); i++) {
    const u8 type = server_types[mutator.Below(std::size(server_types))];
    const bool ends_it = type == SRV_LOADMAP || type == SRV_RELEASEFORNEXTMAP || type == SRV_RELEASEPLAYER ||
                         type == SRV_RESTART_PRE || type == SRV_RESTART || type == SRV_LOADFINISHED ||
                         type == SRV_RESULTSMODE || type == SRV_TESMORLIST;
    // Types that end the level or the game pass only about once in 60 times. Otherwise there would
    // soon be no game left to test.
    if (ends_it && mutator.Below(60)) continue;
    const t_Bytes m = mutator.Make(type, KnownPlayers());
    if (GNT_main.client->_ProcessMsg(m.data(), static_cast<u32>(m.size())))
      mutator.Keep(m.data(), static_cast<u32>(m.size()));
  }
}

// A text that is no number counts as 0.
u32 Wanted(const char* name, u32 otherwise) { return getenv(name) ? static_cast<u32>(atoi(getenv(name))) : otherwise; }

}  // namespace

// Ben sends the damaged messages and receives them too, while Ann only plays. She must stay
// connected through each round, and at the end Ben must be able to join as usual.
TEST_F(NetworkGame, DamagedMessagesHarmNobodyElse) {
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0\nsrv.kickteamkill = 20\nsrv.devmessages = 1");
  Join(ann);
  Enter(ann, 0);
  Start(ben);
  // The server and Ben's machine each get their own seed and a further client that only listens.
  // Both must be set up on the machine that uses them.
  for (s_Player* machine : {&server, &ben})
    machine->Do([ip = address] {
      mutator.random.seed(Wanted("NETWORK_SEED", 1));
      listener = std::make_unique<c_TestClient>("listener");
      listener->Join(ip, TST_GAME_PORT);
    });

  for (u32 round = Wanted("NETWORK_ROUNDS", 2); round--;) {
    Join(ben);
    Enter(ben, 1);
    Put(ann, {-30, 0, 0}, PI / 2);
    Put(ben, {-27, 0, 0}, -PI / 2);
    // The rounds count down, so of the usual two the first, with round at 1, has Ben seated and
    // the second has him on foot.
    if (round % 2) Seat(ben);
    server.Do([a = ann.id, b = ben.id] { KeepSamples(requests, b, a); });
    ben.Do([a = ann.id, b = ben.id] { KeepSamples(notices, a, b); });
    // The first 21 frames only collect messages. From frame 21 on the server is attacked, and from
    // frame 51 on Ben's client as well.
    for (u32 frame = 0; frame < 100; frame++) {
      // One frame with the trigger pulled in every 20, so that shots are among the messages.
      ann.Do([frame] { Trigger(frame % 20 == 10); });
      server.Do(+Listen);
      ben.Do(+Listen);
      if (frame > 20) server.Do([b = ben.id] { AttackServer(b); });
      if (frame > 50) ben.Do(+AttackClient);
      Play(1);
    }
    // Ben leaves in any case, so the next round starts with a fresh join even if his game was
    // damaged.
    ben.Do([] { GAM_LeaveGame(); });
    ASSERT_TRUE(ann.Do([] { return GNT_main.client && !GNT_main.GetNetError(); }));
  }

  // Shows that the damaged messages did arrive and were refused in large numbers; otherwise the
  // test could pass without testing anything.
  EXPECT_GT(server.Do([] { return GNT_main.server->dropped_messages; }), 1000u);
  Join(ben);
  Enter(ben, 1);
  Await(ann, "the next player", [b = ben.id] { return IsAlive(b); });
  for (s_Player* machine : {&server, &ben}) machine->Do([] { listener.reset(); });
}
