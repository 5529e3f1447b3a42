// Our own online service at an address of the loopback that no other running test has.
#pragma once

#include <gtest/gtest.h>
#include <sys/socket.h>

#include "base/clock.h"
#include "base/format.h"
#include "engine/online/local_service.h"
#include "game/discovery/internet_enumerator.h"
#include "game/discovery/online/availability.h"
#include "tests/drive/multiplayer.h"
#include "tests/wait_for.h"

using namespace std::string_literals;

// Gives each test a running service, a finished availability check and a bound datagram socket.
// Time is manual, so timeouts happen only when a test advances the clock.
class Internet : public testing::Test {
 protected:
  Internet() {
    clk::Manual(1);
    ws::KeepBroadcastsHere(true);
    EXPECT_TRUE(service.Start(own.c_str()));
    // The host must be set before GAM_GS_SetUp, whose check would otherwise not go to the local
    // service. It is global, so the destructor takes it back.
    GSU_SetServiceHost(own.c_str());
    GAM_GS_SetUp();
    EXPECT_TRUE(Until(GSAV_Poll));
    Bind(&asker, ws::DATAGRAM, 0);
  }
  ~Internet() override { GSU_SetServiceHost(nullptr); }

  // Other threads answer; the game's clock all but stands, so nothing times out meanwhile.
  static bool Until(const std::function<bool()>& done) { return TST_WaitFor(done); }

  // Runs a whole search to its end. The enumerator works only inside HeartBeat, so the wait has to
  // keep calling it; the results stay in the caller's list.
  void Search(ServerEnumeration::ServerList* found) {
    ServerEnumeration::GridseekInetEnumerator search(found);
    for (const char* key : {"hostname", "hostport", "mapname", "gametype", "usermapdesc"}) search.AddRequestedKey(key);
    search.Enumerate(nullptr);
    ASSERT_TRUE(Until([&] {
      search.HeartBeat();
      return search.IsDone();
    }));
  }

  ws::s_Address At(u16 port) const { return {ws::INET, ws::htons(port), ip}; }
  void Bind(c_GSU_Socket* socket, ws::e_Type type, u16 port) const {
    const ws::s_Address place = At(port);
    constexpr int on = 1;  // else the next test finds the port taken by connections that have ended
    EXPECT_TRUE(socket->Open(type));
    if (type == ws::STREAM) setsockopt(socket->handle, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    EXPECT_EQ(ws::bind(socket->handle, &place, sizeof place), 0);
    if (type == ws::STREAM) listen(socket->handle, 1);
  }

  // Only a view: the text must live until the bytes are sent.
  static std::span<const u8> Bytes(const std::string& text) {
    return {reinterpret_cast<const u8*>(text.data()), text.size()};
  }
  static std::string Receive(const c_GSU_Socket& socket, ws::s_Address* from = nullptr) {
    // Gives a readable word in place of an answer, so a missing packet shows up as a failed
    // comparison.
    if (!Until([&] { return socket.CanRead(); })) return "(silence)";
    u8 room[2000];
    ws::s_Address sender;
    const auto answer = socket.ReceiveFrom(room, from ? from : &sender);
    return {answer.begin(), answer.end()};
  }
  void Send(u16 port, const std::string& bytes) { asker.SendTo(Bytes(bytes), At(port)); }
  // All questions share one socket, so an unread answer to an earlier one would be received here
  // first.
  std::string Ask(u16 port, const std::string& bytes) {
    Send(port, bytes);
    return Receive(asker);
  }

  // Must stay ahead of "own", which is made from it: members are initialised in the order of their
  // declaration.
  const u32 ip = ws::htonl(TST_OwnAddress());
  const std::string own = ws::inet_ntoa(ip);
  c_GSL_Service service;
  c_GSU_Socket asker;
};
