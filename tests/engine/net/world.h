// A server and clients on the simulated wire, and what they received.
#pragma once
#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "engine/net/connections.h"

using t_Bytes = std::vector<u8>;

// For an event, data holds a copy of the join data or of the answer, so tests needn't follow the
// pointers inside server and client. For other kinds it is the message itself.
struct s_Got {
  u32 kind = 0;
  s_NET_SrvEvent server;  // of events, by side
  s_NET_ClnEvent client;
  t_Bytes data;
};

// Empties the end's queue. The buffer is static and shared by all calls for the same type of end,
// so two threads must not read at once.
template <class End>
std::vector<s_Got> ReadAll(End* end) {
  alignas(8) static u8 buf[NET_MAX_MESSAGE + 64];
  std::vector<s_Got> all;
  u32 kind = 1, size = sizeof(buf);
  while (end->Receive(&kind, buf, &size) == NET_OK) {
    s_Got g{kind, {}, {}, {}};
    if (kind != NET_KIND_EVENT) {
      g.data.assign(buf, buf + size);
    } else if constexpr (std::is_same_v<End, c_NET_Server>) {
      memcpy(&g.server, buf, sizeof(g.server));
      const u8* join = static_cast<const u8*>(g.server.join);
      g.data.assign(join, join + g.server.length);
    } else {
      memcpy(&g.client, buf, sizeof(g.client));
      const u8* answer = static_cast<const u8*>(g.client.answer);
      g.data.assign(answer, answer + g.client.length);
    }
    all.push_back(g);
    // Receive has overwritten both. Without this, a message of 4 bytes would leave room for only 4
    // in the next call.
    kind = 1;
    size = sizeof(buf);
  }
  return all;
}

// Only points at the bytes, so data must live as long as the message is used.
inline s_NET_Msg Message(const t_Bytes& data, u32 flags) { return {data.data(), (u32)data.size(), flags, 0, 0}; }
// Leaves out the ending zero: "bad" becomes the 3 bytes that s_Gate compares.
inline t_Bytes Text(const char* text) { return {text, text + strlen(text)}; }

// Accepts everybody but "bad", answers with the party's number.
struct s_Gate {
  std::vector<u32> parties;
  std::vector<t_Bytes> identities;
  u32 answer = 0;

  static bool Check(u32 event, u32 party, s_NET_JoinData* io, void* user) {
    s_Gate& gate = *static_cast<s_Gate*>(user);
    EXPECT_EQ(event, 1u);
    gate.parties.push_back(party);
    // A missing identity is kept as an empty one, so that identities and parties stay in step.
    gate.identities.push_back(io->identity ? t_Bytes(io->identity, io->identity + NET_IDENTITY_SIZE) : t_Bytes());
    // Has to be worked out before io is turned into the answer, which overwrites both data and
    // length.
    const bool bad = io->length == 3 && !memcmp(io->data, "bad", 3);
    // The answer is read after Check has returned, so it lives in the gate and not on the stack.
    gate.answer = party;
    io->data = &gate.answer;
    io->length = bad ? 1 : 4;
    return !bad;
  }
};

class c_World {
 public:
  static constexpr u32 IP = 0x0A010101, PORT = 19900;

  explicit c_World(bool threaded = false, u32 loss = 0, u32 delay = 10, u32 jitter = 0, u32 twice = 0) {
    const s_NET_InitData init{80, threaded};
    EXPECT_EQ(NET_Init(&init), 0);
    NET_SimStart(7, loss, delay, jitter, twice);
    server = NET_NewServer();
    const s_NET_SrvInit srv{s_Gate::Check, &gate, &address, 1};
    EXPECT_EQ(server->Init(&srv), 0);
  }
  ~c_World() { NET_Exit(); }

  // Adds the client to clients, which is how Poll comes to serve it. The request's bytes end with
  // this function, hence NET_COPY.
  c_NET_Client* Connect(const char* request, const s_NET_Address* to = nullptr) {
    c_NET_Client* c = NET_NewClient();
    const s_NET_ClnInit init;
    c->Init(&init);
    const t_Bytes data = Text(request);
    const s_NET_Msg msg = Message(data, NET_ORDERED | NET_COPY);
    u32 handle = 0;
    EXPECT_EQ(c->Connect(to ? to : &address, &msg, &handle), 0);
    EXPECT_NE(handle, 0u);
    clients.push_back({c, {}});
    return c;
  }

  // Runs both sides until `done` or for `ms`.
  void Run(
      u32 ms, const std::function<bool()>& done = [] { return false; }) {
    // Time goes in steps of 10 ms and is rounded up: 25 makes three steps, 30 ms. `done` is asked
    // before each step, so nothing runs if it holds already.
    for (u32 t = 0; t < ms && !done(); t += 10) {
      NET_SimStep(10);
      Poll();
    }
  }
  void Poll() {
    server->DoTick();
    for (auto& g : ReadAll(server)) at_server.push_back(std::move(g));
    for (auto& c : clients) {
      c.end->DoTick();
      for (auto& g : ReadAll(c.end)) c.got.push_back(std::move(g));
    }
  }
  // Returns once the client has received anything, be it a welcome or a refusal, or after 10
  // simulated seconds. The other clients are served meanwhile.
  c_NET_Client* Join(const char* request = "me") {
    c_NET_Client* c = Connect(request);
    const size_t i = clients.size() - 1;
    Run(10000, [&] { return !clients[i].got.empty(); });
    return c;
  }

  struct s_Client {
    c_NET_Client* end;
    std::vector<s_Got> got;
  };
  s_NET_Address address{NET_ADR_IPV4, IP, PORT};
  s_Gate gate;
  c_NET_Server* server;
  std::vector<s_Client> clients;
  std::vector<s_Got> at_server;
};
