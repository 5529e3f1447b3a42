/*
 * Runs servers and clients against each other on a simulated network with its own clock, in
 * milliseconds. Time passes only through NET_SimStep or the Run of c_World, which also gathers
 * what each end receives into at_server and the got list of each client. Most tests join, clear
 * the events of the joining, and then count exactly what comes next. Where a real client would be
 * too well-behaved, c_Stranger sends bare packets, and c_Forger goes through the joining by hand
 * to get a valid token for malformed data.
 */
#include "engine/net/connections.h"

#include <algorithm>
#include <deque>
#include <map>
#include <random>
#include <set>

#include "engine/net/wire.h"
#include "world.h"

namespace {

TEST(Connections, JoinIsAcceptedRefusedOrUnanswered) {
  c_World w;
  w.Join("me");
  w.Join("bad");
  const s_NET_Address nobody{NET_ADR_IPV4, 0x0A020202, 5};
  w.Connect("me", &nobody);
  // Six seconds are enough for the third client to give up on an address where nobody answers.
  w.Run(6000);

  ASSERT_EQ(w.at_server.size(), 1u);
  EXPECT_EQ(w.at_server[0].server.code, NET_SRV_NEW_CLIENT);
  EXPECT_EQ(w.at_server[0].server.client, 3u);
  EXPECT_EQ(w.at_server[0].data, Text("me"));
  // The answers in the order of the joins: accepted, refused, and none at all. Only the accepted
  // client learns its number, 3, which is the same that the server was told.
  const struct {
    u32 refused, length, client;
  } answers[] = {{NET_ACCEPTED, 4, 3}, {NET_REFUSED, 1, 0}, {NET_NO_ANSWER, 0, 0}};
  for (int i = 0; i < 3; ++i) {
    ASSERT_EQ(w.clients[i].got.size(), 1u) << i;
    const s_NET_ClnEvent& e = w.clients[i].got[0].client;
    EXPECT_EQ(e.code, NET_CLN_JOIN_ANSWER);
    EXPECT_EQ(e.refused, answers[i].refused) << i;
    EXPECT_EQ(e.length, answers[i].length) << i;
    EXPECT_EQ(e.client, answers[i].client) << i;
  }
  // The party is the address, so that failed log-ins can be counted, and the identity lasts.
  ASSERT_EQ(w.gate.parties.size(), 2u);
  EXPECT_EQ(w.gate.parties[0] >> 24, 10u);
  // Both joins show the same identity, although one was refused.
  EXPECT_EQ(w.gate.identities[0], w.gate.identities[1]);
  s_NET_Address adr;
  t_Bytes identity(NET_IDENTITY_SIZE);
  EXPECT_EQ(w.server->GetClientAddress(3, &adr, identity.data()), 0);
  EXPECT_EQ(adr.ip, w.gate.parties[0]);
  EXPECT_EQ(identity, w.gate.identities[0]);
}

// Else the owner of one could have him banned on the other.
TEST(Connections, ServersOnOneMachineKnowHimByDifferentIdentities) {
  c_World w;
  const s_NET_Address beside{NET_ADR_IPV4, w.IP, w.PORT + 1};
  c_NET_Server* const other = NET_NewServer();
  const s_NET_SrvInit init{s_Gate::Check, &w.gate, &beside, 1};
  ASSERT_EQ(other->Init(&init), 0);
  w.Join("me");
  w.Connect("me", &beside);
  // The second server is not part of c_World, so it has to be ticked and emptied here. The wait
  // ends as soon as both servers have passed an identity to the gate.
  w.Run(3000, [&] {
    other->DoTick();
    ReadAll(other);
    return w.gate.identities.size() == 2;
  });
  ASSERT_EQ(w.gate.identities.size(), 2u);
  EXPECT_NE(w.gate.identities[0], w.gate.identities[1]);
}

TEST(Connections, JoinInsideTheProcessNeedsNoStepOfTheServer) {
  c_World w;
  s_NET_Address local;
  w.server->GetLocalAddress(&local);
  c_NET_Client* c = w.Connect("me", &local);
  // No time has passed and the server was not ticked since Connect, yet the answer is already
  // there.
  const auto answer = ReadAll(c);
  ASSERT_EQ(answer.size(), 1u);
  EXPECT_EQ(answer[0].client.refused, NET_ACCEPTED);
  // A party inside the process has no network address and is known as 1.
  EXPECT_EQ(w.gate.parties[0], 1u);

  const t_Bytes hello = Text("hello");
  const s_NET_Msg msg = Message(hello, NET_ORDERED | NET_COPY);
  EXPECT_EQ(c->Send(&msg), 0);
  const auto got = ReadAll(w.server);
  // The first entry is the event of the joining. The kind of a message is the number of the client
  // that sent it.
  ASSERT_EQ(got.size(), 2u);
  EXPECT_EQ(got[1].kind, answer[0].client.client);
  EXPECT_EQ(got[1].data, hello);
  EXPECT_EQ(w.server->Send(&msg, NET_TARGET_ALL), 0);
  w.server->Disconnect(got[1].kind);
  const auto end = ReadAll(c);
  // What was sent before the Disconnect still arrives, and ahead of the news that the server has
  // closed.
  ASSERT_EQ(end.size(), 2u);
  EXPECT_EQ(end[0].data, hello);
  EXPECT_EQ(end[1].client.code, NET_CLN_SERVER_CLOSED);
  EXPECT_EQ(ReadAll(w.server)[0].server.code, NET_SRV_CLIENT_LEFT);
  EXPECT_EQ(c->Send(&msg), NET_NOT_CONNECTED);
}

TEST(Connections, ReceiveKeepsAMessageThatDoesNotFit) {
  c_World w;
  c_NET_Client* c = w.Join();
  const t_Bytes data(100, 7);
  const s_NET_Msg msg = Message(data, NET_GUARANTEED);
  c->Send(&msg);
  c->DoTick();
  NET_SimStep(20);
  alignas(8) u8 buf[180];
  memset(buf, 0xEE, sizeof(buf));
  u32 kind = 1, size = 99;
  // With room for 99 bytes, the call only tells that 100 are needed. The message stays in the
  // queue for the next call.
  EXPECT_EQ(w.server->Receive(&kind, buf, &size), NET_TOO_SMALL);
  EXPECT_EQ(size, 100u);
  size = sizeof(buf);
  EXPECT_EQ(w.server->Receive(&kind, buf, &size), NET_OK);
  EXPECT_EQ(kind, 3u);
  EXPECT_EQ(buf[99], 7);
  // The 64 bytes behind the message, 100 to 163, are set to zero, and the buffer is left alone
  // from there on. A caller's buffer therefore needs that much room beyond the message.
  EXPECT_EQ(buf[163], 0);  // what a bit reader may touch behind the end
  EXPECT_EQ(buf[164], 0xEE);
  EXPECT_EQ(w.server->Receive(&kind, buf, &size), NET_EMPTY);
}

// Nothing is lost, doubled or out of order on a line that loses, doubles and reorders a fifth of all packets.
TEST(Connections, MessagesSurviveABadLine) {
  c_World w(false, 20, 20, 40, 20);
  c_NET_Client* c = w.Join();
  constexpr u32 COUNT = 10000;
  std::mt19937 random(3);
  // Both directions carry the same numbers in the same classes, so the first half of sent is
  // compared with both halves of got.
  std::map<u32, std::vector<u32>> sent[2], got[2];  // numbers by class, of either direction

  // A message begins with its number and class, four bytes each, and the rest repeats the low byte
  // of the number, so that mixed-up parts would show. About one in 500 is up to 100000 bytes long
  // and needs many packets.
  const auto make = [&](u32 number, u32 delivery) {
    const u32 length = random() % 500 == 0 ? 1 + random() % 100000 : random() % 200;
    t_Bytes data(8 + length, (u8)number);
    memcpy(data.data(), &number, 4);
    memcpy(data.data() + 4, &delivery, 4);
    return data;
  };
  const auto take = [&](std::vector<s_Got>& all, auto& into) {
    for (const s_Got& g : all) {
      if (g.kind == NET_KIND_EVENT) continue;
      u32 number, delivery;
      memcpy(&number, g.data.data(), 4);
      memcpy(&delivery, g.data.data() + 4, 4);
      ASSERT_TRUE(std::all_of(g.data.begin() + 8, g.data.end(), [&](u8 b) { return b == (u8)number; }));
      into[delivery].push_back(number);
    }
    all.clear();
  };
  for (u32 i = 0; i < COUNT; ++i) {
    const u32 delivery = (u32[]){NET_ORDERED, NET_GUARANTEED, NET_UNRELIABLE}[random() % 3];
    const t_Bytes up = make(i, delivery), down = make(i, delivery);
    const s_NET_Msg a = Message(up, delivery), b = Message(down, delivery | NET_COPY);
    ASSERT_EQ(c->Send(&a), 0);
    ASSERT_EQ(w.server->Send(&b, 3), 0);
    sent[0][delivery].push_back(i);
    // Ten messages are sent in each direction for every 30 milliseconds, so many are under way at
    // once.
    if (i % 10 == 0) w.Run(30);
  }
  // Only the ordered and guaranteed messages can be waited for, since unreliable ones may never
  // come. More than were sent would also end the wait; the comparisons below would find the
  // doubles.
  const auto complete = [&] {
    take(w.at_server, got[0]);
    take(w.clients[0].got, got[1]);
    return std::all_of(got, got + 2, [&](auto& g) {
      return g[NET_ORDERED].size() + g[NET_GUARANTEED].size() >=
             sent[0][NET_ORDERED].size() + sent[0][NET_GUARANTEED].size();
    });
  };
  w.Run(600000, complete);
  // Three more seconds let late doubles arrive, and the last call of complete is made only to
  // collect them.
  w.Run(3000);
  complete();
  for (auto& g : got) {
    // Ordered messages must match as they came. Guaranteed ones may overtake each other and are
    // sorted first. Of the unreliable ones more than half must arrive, and none twice.
    EXPECT_EQ(g[NET_ORDERED], sent[0][NET_ORDERED]);
    std::sort(g[NET_GUARANTEED].begin(), g[NET_GUARANTEED].end());
    EXPECT_EQ(g[NET_GUARANTEED], sent[0][NET_GUARANTEED]);
    const std::set<u32> once(g[NET_UNRELIABLE].begin(), g[NET_UNRELIABLE].end());
    EXPECT_EQ(once.size(), g[NET_UNRELIABLE].size());
    EXPECT_GT(once.size(), sent[0][NET_UNRELIABLE].size() / 2);
  }
}

TEST(Connections, BothSidesHearOfTheEnd) {
  c_World w;
  c_NET_Client* kicked = w.Join();
  c_NET_Client* leaver = w.Join();
  w.Join();
  w.at_server.clear();
  const t_Bytes data = Text("last words");
  const s_NET_Msg msg = Message(data, NET_ORDERED);

  // Sent just before the Disconnect, this must still reach the client, ahead of the news of the
  // end.
  w.server->Send(&msg, 3);
  w.server->Disconnect(3);
  EXPECT_EQ(w.server->Send(&msg, 3), 0);  // its end waits to be read: no fault
  leaver->Disconnect();
  w.Run(100);
  ASSERT_EQ(w.clients[0].got.size(), 3u);
  EXPECT_EQ(w.clients[0].got[1].data, data);
  EXPECT_EQ(w.clients[0].got[2].client.code, NET_CLN_SERVER_CLOSED);
  EXPECT_EQ(kicked->Send(&msg), NET_NOT_CONNECTED);
  ASSERT_EQ(w.at_server.size(), 2u);
  EXPECT_EQ(w.at_server[0].server.code, NET_SRV_CLIENT_LEFT);
  // The clients are numbered from 3 in the order of their joining, so the one that left by itself
  // is 4.
  EXPECT_EQ(w.at_server[1].server.client, 4u);
  EXPECT_NE(w.server->GetClientAddress(4, nullptr), 0);

  // The line breaks: both sides notice after their time-outs.
  NET_SimStart(7, 100, 10, 0, 0);
  // The third client is still in. Eleven seconds of silence are longer than the time-outs of both
  // sides.
  w.Run(11000);
  ASSERT_EQ(w.at_server.size(), 3u);
  EXPECT_EQ(w.at_server[2].server.code, NET_SRV_CLIENT_LOST);
  ASSERT_EQ(w.clients[2].got.size(), 2u);
  EXPECT_EQ(w.clients[2].got[1].client.code, NET_CLN_SERVER_LOST);
}

// The game builds a level for 30 seconds: who is in stays, who knocks waits.
TEST(Connections, LinksOutliveABusyGameThread) {
  c_World w(true);
  c_NET_Client* c = w.Join();
  w.Connect("late");
  // 3000 steps of 10 milliseconds make the 30 seconds. The client ticks and sends one message a
  // second, while nobody reads from the server.
  for (int i = 0; i < 3000; ++i) {
    NET_SimStep(10);
    if (i % 100 == 0) {
      const t_Bytes data{(u8)(i / 100)};
      const s_NET_Msg msg = Message(data, NET_ORDERED);
      ASSERT_EQ(c->Send(&msg), 0);
    }
    c->DoTick();
    // Nobody may hear anything yet: the client that is in must not lose the server, and the late
    // one must not be told that there is no answer.
    for (auto& client : w.clients) ASSERT_TRUE(ReadAll(client.end).empty());
  }
  w.at_server.clear();
  w.Run(100);
  // The 30 messages and then the late join. It stands last although its Connect came first, for it
  // is decided only once the server is attended again.
  ASSERT_EQ(w.at_server.size(), 31u);
  EXPECT_EQ(w.at_server[29].data, t_Bytes{29});
  EXPECT_EQ(w.at_server[30].data, Text("late"));
  ASSERT_EQ(w.clients[1].got.size(), 1u);
  EXPECT_EQ(w.clients[1].got[0].client.refused, NET_ACCEPTED);

  // A server that nobody looks at any more is as good as gone.
  for (int i = 0; i < 14000; ++i) {
    // For 140 seconds only the clients are read. Run would attend to the server as well and keep
    // it alive.
    NET_SimStep(10);
    for (auto& client : w.clients) {
      for (auto& g : ReadAll(client.end)) client.got.push_back(g);
    }
  }
  EXPECT_EQ(w.clients[0].got.back().client.code, NET_CLN_SERVER_LOST);
}

// Owns a bare UDP socket on an address of the simulated network and sends whatever bytes it is
// given, with none of the behaviour of a client.
class c_Stranger {
 public:
  explicit c_Stranger(u32 ip) : socket(NET_UdpOpen(ip, 0)) {}
  ~c_Stranger() { NET_UdpClose(socket); }
  void Send(const s_NET_Address& to, const t_Bytes& data) {
    NET_UdpSend(socket, {to.ip, (u16)to.port}, data.data(), (u32)data.size());
  }
  t_Bytes Read() {
    // One call takes in all that has arrived, but Read gives out a single packet, so the rest
    // waits in came. An empty result means that nothing is there.
    NET_UdpReceive(socket, [&](const s_NET_Peer&, const u8* data, u32 size) { came.emplace_back(data, data + size); });
    if (came.empty()) return {};
    const t_Bytes first = came.front();
    came.pop_front();
    return first;
  }
  int socket;
  std::deque<t_Bytes> came;
};

TEST(Connections, ForgedAndRepeatedPacketsChangeNothing) {
  c_World w;
  c_NET_Client* c = w.Join();
  const t_Bytes hello = Text("hello");
  const s_NET_Msg msg = Message(hello, NET_GUARANTEED);
  s_NET_Address client;
  w.server->GetClientAddress(3, &client);
  w.at_server.clear();

  // A request with an invented cookie, data and close with an invented token.
  c_Stranger stranger(0x0A030303);
  stranger.Send(w.address, NET_WritePacket(s_NET_Request{.join = hello}));
  const t_Bytes close = NET_WritePacket(s_NET_Close{.reason = 0, .token = 5});
  const t_Bytes data = NET_WritePacket(s_NET_Data{.token = 5});
  for (const t_Bytes& packet : {close, data}) {
    stranger.Send(w.address, packet);
    stranger.Send(client, packet);
  }
  w.Run(50);
  // The server was sent the request, the close and the data, the client only the last two. Each of
  // them is counted as dropped, and none is answered.
  EXPECT_EQ(w.server->GetDroppedPackets(), 3u);
  EXPECT_EQ(c->GetDroppedPackets(), 2u);
  EXPECT_TRUE(stranger.Read().empty());

  // Every packet arrives three times or more: each message still arrives once.
  NET_SimStart(7, 0, 10, 0, 100);
  for (int i = 0; i < 50; ++i) {
    c->Send(&msg);
    w.Run(20);
  }
  w.Run(100);
  EXPECT_EQ(w.at_server.size(), 50u);
  s_NET_Stats stats;
  ASSERT_EQ(w.server->GetClientStats(3, &stats), 0);
  // The copies are counted apart: 50 messages received, and at least as many again dropped.
  EXPECT_EQ(stats.recv_msgs, 50u);
  EXPECT_GE(stats.drop_msgs, 50u);
}

TEST(Connections, StrangersGetNoMoreThanTheirShare) {
  c_World w;
  c_Stranger stranger(0x0A030303);
  const t_Bytes hello = NET_WritePacket(s_NET_Hello{.nonce = 9});
  for (int i = 0; i < 100; ++i) stranger.Send(w.address, hello);
  w.Run(50);
  u32 answers = 0;
  s_NET_Cookie cookie;
  for (t_Bytes a = stranger.Read(); !a.empty(); a = stranger.Read(), ++answers) {
    // An answer has to be smaller than the hello that asked for it. The cookie of the last one
    // read is kept for the request below.
    EXPECT_LT(a.size(), hello.size());
    ASSERT_TRUE(NET_ReadPacket(a.data(), (u32)a.size(), &cookie));
  }
  EXPECT_EQ(answers, 20u);

  // The same request with a true cookie is one join, however often it comes.
  const t_Bytes request = NET_WritePacket(
      s_NET_Request{.slot = cookie.slot, .nonce = 9, .cookie = cookie.cookie, .identity = {}, .join = Text("me")});
  for (int i = 0; i < 20; ++i) {
    stranger.Send(w.address, request);
    w.Run(20);
  }
  EXPECT_EQ(w.at_server.size(), 1u);
  // The cookie is worth nothing from another address.
  c_Stranger thief(0x0A030304);
  // The very bytes that worked for the stranger come from another address here, and no join
  // follows.
  thief.Send(w.address, request);
  w.Run(50);
  EXPECT_EQ(w.at_server.size(), 1u);
  // It is worth nothing at any later time either.
  for (int second = 0; second < 40; ++second) {
    stranger.Send(w.address, request);
    w.Run(1000);
  }
  // In all those 40 seconds the gate was not asked again: the repeated requests were turned away
  // before it.
  EXPECT_EQ(w.gate.parties.size(), 1u);
}

TEST(Connections, AClientThatFoundNobodyCanJoinInsideTheProcess) {
  c_World w;
  s_NET_Address address{NET_ADR_IPV4, 0x0A090909, 5};
  c_NET_Client* c = w.Connect("me", &address);
  w.Run(6000);
  w.server->GetLocalAddress(&address);
  const s_NET_Msg request;
  u32 handle = 0;
  // The same client object is used again after its first attempt ended without an answer. The
  // answers to both attempts are in its list, so the new one is at index 1.
  ASSERT_EQ(c->Connect(&address, &request, &handle), 0);
  w.Run(50);
  ASSERT_EQ(w.clients[0].got.size(), 2u);
  EXPECT_EQ(w.clients[0].got[1].client.refused, NET_ACCEPTED);
}

// A client made of bare packets.
class c_Forger : public c_Stranger {
 public:
  // Joins by hand: the hello brings a cookie, and the request returns it with the same nonce and
  // brings the answer with the token. Each Run leaves time for the way there and back. The event
  // of the joining is cleared, so that SendFrames shows only what its own frames cause.
  c_Forger(c_World* w, u32 ip) : c_Stranger(ip), w(w) {
    Send(w->address, NET_WritePacket(s_NET_Hello{.nonce = 9}));
    w->Run(30);
    s_NET_Cookie cookie;
    t_Bytes got = Read();
    EXPECT_TRUE(NET_ReadPacket(got.data(), (u32)got.size(), &cookie));
    Send(w->address, NET_WritePacket(s_NET_Request{.slot = cookie.slot, .nonce = 9, .cookie = cookie.cookie}));
    w->Run(30);
    got = Read();
    EXPECT_TRUE(NET_ReadPacket(got.data(), (u32)got.size(), &answer));
    w->at_server.clear();
  }
  t_Bytes Packet(std::vector<s_NET_Frame> frames) {
    // Every packet gets a new number, so that none is dropped as a repeat of an earlier one.
    return NET_WritePacket(s_NET_Data{.number = number++, .token = answer.token, .frames = std::move(frames)});
  }
  // What the server's game sees of it.
  std::vector<s_Got> SendFrames(std::vector<s_NET_Frame> frames) {
    Send(w->address, Packet(std::move(frames)));
    w->Run(20);
    // The list is emptied as it is handed over, so each call returns only its own results.
    return std::exchange(w->at_server, {});
  }

  c_World* w;
  s_NET_Answer answer;
  u16 number = 0;
};

// Malformed packets with the right token are dropped whole, and random damage breaks nothing.
TEST(Connections, DamagedPacketsAreDropped) {
  c_World w;
  c_Forger peer(&w, 0x0A030303);
  constexpr u8 whole = NET_FRM_FIRST | NET_FRM_LAST;
  const u8 byte = 1;
  const s_NET_Frame good{NET_UNRELIABLE | whole, 0, &byte, 1};
  const s_NET_Frame bad[] = {{2 | whole, 0, &byte, 1},                           // no such class
                             {(u8)NET_GUARANTEED | NET_FRM_FIRST, 0, &byte, 1},  // parts of a class without parts
                             {NET_UNRELIABLE | whole | 16, 0, &byte, 1},         // reserved bit
                             {NET_ORDERED | whole, 256, &byte, 1},               // beyond the window
                             {NET_GUARANTEED | whole, 300, &byte, 1}};
  // A sound frame goes ahead of each bad one. That not even this one arrives shows that the packet
  // is dropped as a whole, and not just from the bad frame on.
  for (const s_NET_Frame& f : bad) EXPECT_EQ(peer.SendFrames({good, f}).size(), 0u) << (int)f.head << " " << f.number;
  // The link has survived all those packets, and two frames in one packet are two messages.
  EXPECT_EQ(peer.SendFrames({good, good}).size(), 2u);

  // The middle of a message that never began: that link can't go on, and nothing waits for more of it.
  const auto end = peer.SendFrames({{(u8)NET_ORDERED | NET_FRM_LAST, 0, &byte, 1}});
  ASSERT_EQ(end.size(), 1u);
  EXPECT_EQ(end[0].server.code, NET_SRV_CLIENT_LOST);

  // The first link has ended, so the rest needs a new one from another address.
  c_Forger other(&w, 0x0A030304);
  std::mt19937 random(5);
  const t_Bytes real = other.Packet({good, good});
  for (int i = 0; i < 20000; ++i) {
    // Odd rounds send random bytes of random length, with the first byte between 0x10 and 0x18.
    // Even rounds change one byte of a real packet, and every other one of those is also cut
    // short.
    t_Bytes packet = real;
    if (i % 2) {
      packet.resize(random() % 1300);
      for (u8& b : packet) b = (u8)random();
      if (!packet.empty()) packet[0] = (u8)(0x10 + random() % 9);
    } else {
      packet[random() % packet.size()] = (u8)random();
      if (i % 4) packet.resize(random() % packet.size());
    }
    other.Send(w.address, packet);
    if (i % 100 == 0) w.Run(20);
  }
  // A real client can still join afterwards, so the server has come through 20000 damaged packets.
  w.Join();
  EXPECT_EQ(w.clients[0].got[0].client.refused, NET_ACCEPTED);
}

}  // namespace
