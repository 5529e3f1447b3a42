// What differs from the system's own socket calls, and the connections over real sockets.
#include <gtest/gtest.h>

#include "engine/net/connections.h"
#include "engine/net/winsock.h"
#include "tests/wait_for.h"

namespace {

// Every test runs between WSAStartup and WSACleanup, and its sockets stay on the loopback address.
class Sockets : public testing::Test {
 protected:
  void SetUp() override { ws::WSAStartup(0x0101); }
  void TearDown() override { ws::WSACleanup(); }
  // The second call overwrites *own with the address that the socket really got, so the caller can
  // send to it, connect to it or try to take the same port again.
  static int Open(int type, ws::s_Address* own) {
    const int s = ws::socket(ws::INET, type, 0);
    own->ip = ws::inet_addr("127.0.0.1");
    EXPECT_EQ(ws::bind(s, own, sizeof(*own)), 0);
    int size = sizeof(*own);
    EXPECT_EQ(ws::getsockname(s, own, &size), 0);
    return s;
  }
};

TEST_F(Sockets, ADatagramThatDoesNotFitIsLost) {
  ws::s_Address a;
  const int s = Open(ws::DATAGRAM, &a);
  char buf[8] = {};
  // Nine bytes go to a buffer of eight, then exactly eight. The failed receive uses up the long
  // datagram, so the next one returns 8 and doesn't find the rest of the first.
  ws::sendto(s, "123456789", 9, 0, &a, sizeof(a));
  ws::sendto(s, "12345678", 8, 0, &a, sizeof(a));
  EXPECT_EQ(ws::recvfrom(s, buf, 8, 0, nullptr, nullptr), -1);
  EXPECT_EQ(ws::WSAGetLastError(), ws::WSAEMSGSIZE);
  EXPECT_EQ(ws::recvfrom(s, buf, 8, 0, nullptr, nullptr), 8);

  // Both datagrams are read by now. A receive on a blocking socket would wait here for ever.
  u32 on = 1;
  ws::ioctlsocket(s, ws::NON_BLOCKING, &on);
  EXPECT_EQ(ws::recvfrom(s, buf, 8, 0, nullptr, nullptr), -1);
  EXPECT_EQ(ws::WSAGetLastError(), ws::WSAEWOULDBLOCK);

  // A taken port stays taken, so that searches for a free one work.
  const int other = ws::socket(ws::INET, ws::DATAGRAM, 0);
  EXPECT_EQ(ws::bind(other, &a, sizeof(a)), -1);
  EXPECT_EQ(ws::WSAGetLastError(), ws::WSAEADDRINUSE);

  ws::KeepBroadcastsHere(true);
  // One byte is enough for this option, where Linux's own setsockopt wants an int and refuses
  // anything shorter.
  const u8 flag = 1;
  EXPECT_EQ(ws::setsockopt(other, ws::SOCKET_LEVEL, ws::BROADCAST, &flag, 1), 0);
  ws::s_Address everywhere;
  // All bits are set, so this broadcast address reads the same in either byte order. The port is
  // copied as it stands, already in network order.
  everywhere.ip = 0xFFFFFFFF;
  everywhere.port = a.port;
  EXPECT_EQ(ws::sendto(other, "x", 1, 0, &everywhere, sizeof(everywhere)), 1);
  ws::closesocket(s);
  ws::closesocket(other);
}

TEST_F(Sockets, AConnectGoesOnByItself) {
  ws::s_Address nobody;
  // Holding the port without listening keeps others from listening there, so the connect below is
  // sure to be refused.
  const int taken = Open(ws::STREAM, &nobody);  // bound, not listening
  const int s = ws::socket(ws::INET, ws::STREAM, ws::TCP);
  u32 on = 1;
  ws::ioctlsocket(s, ws::NON_BLOCKING, &on);
  // POSIX calls this state EINPROGRESS, while callers written for Winsock look for WSAEWOULDBLOCK.
  EXPECT_EQ(ws::connect(s, &nobody, sizeof(nobody)), -1);
  EXPECT_EQ(ws::WSAGetLastError(), ws::WSAEWOULDBLOCK);
  int writable = 0, failed = 0, error = 0, size = sizeof(error);
  // A refused connect shows up as writable and failed together, so a caller that looks at writable
  // alone would take it for a success. The reason has to be fetched with getsockopt.
  EXPECT_TRUE(TST_WaitFor([&] { return ws::select(s, nullptr, &writable, &failed) != 0; }));
  EXPECT_TRUE(writable && failed);
  EXPECT_EQ(ws::getsockopt(s, ws::SOCKET_LEVEL, ws::ERROR, &error, &size), 0);
  EXPECT_EQ(error, ws::WSAECONNREFUSED);
  ws::closesocket(s);
  ws::closesocket(taken);
}

TEST_F(Sockets, NamesAreNotLookedUpUnasked) {
  EXPECT_EQ(ws::gethostbyname(""), nullptr);
  EXPECT_EQ(ws::gethostbyname("master.example.com"), nullptr);
  EXPECT_EQ(ws::WSAGetLastError(), ws::WSAHOST_NOT_FOUND);
  char own[256];
  ASSERT_EQ(ws::gethostname(own, sizeof(own)), 0);
  const ws::s_Host* host = ws::gethostbyname(own);
  ASSERT_NE(host, nullptr);
  EXPECT_STREQ(ws::inet_ntoa(host->ip[host->count - 1]), "127.0.0.1");
  // The system's inet_addr would take three parts and read this as 1.2.0.3.
  EXPECT_EQ(ws::inet_addr("1.2.3"), ws::BAD_ADDRESS);
}

TEST_F(Sockets, ANameIsNotFoundWhileNoThreadCanAskForIt) {
  pthread_attr_t usual, vast;
  // The default attributes hold for the whole process. They are saved here and put back at the
  // end, or later tests could start no threads.
  pthread_getattr_default_np(&usual);
  pthread_attr_init(&vast);
  pthread_attr_setstacksize(&vast, size_t{1} << 50);  // more than there are addresses
  ASSERT_EQ(pthread_setattr_default_np(&vast), 0);
  ws::AllowLookups(true);
  EXPECT_EQ(ws::gethostbyname("master.example.com"), nullptr);
  EXPECT_EQ(ws::WSAGetLastError(), ws::WSAHOST_NOT_FOUND);
  ws::AllowLookups(false);
  pthread_setattr_default_np(&usual);
}

// The worker thread and the system's sockets run here, too.
TEST(Connections, ExchangeOverTheSystemsSockets) {
  // Two ends are allowed. The server and the client use them up, and the client's Release makes
  // room for the second server.
  const s_NET_InitData init{2, true};
  ASSERT_EQ(NET_Init(&init), 0);
  c_NET_Server* server = NET_NewServer();
  // Port 0 lets the system choose, and GetPort then tells the clients where to go.
  s_NET_Address address{NET_ADR_IPV4, 0x7F000001, 0};
  const s_NET_SrvInit srv{nullptr, nullptr, &address, 1};
  ASSERT_EQ(server->Init(&srv), 0);
  address.port = server->GetPort();
  c_NET_Client* client = NET_NewClient();
  EXPECT_EQ(NET_NewClient(), nullptr);  // no more than asked for

  const std::vector<u8> data(200000, 9);
  // The message points into data. Its first 4 bytes serve as the connect request, and later the
  // length is raised to all 200000.
  s_NET_Msg msg{data.data(), 4, NET_ORDERED, 0, 0};
  u32 handle = 0;
  ASSERT_EQ(client->Connect(&address, &msg, &handle), 0);
  alignas(8) static u8 buf[NET_MAX_MESSAGE];
  // Both sides tick on each try, as neither gets on without the other. The size goes in as the
  // room in buf and comes out as the length, so it is set anew each time. Returns 0 if nothing
  // came.
  const auto next = [&](auto* end, u32* size) {
    u32 kind = 1;
    const bool came = TST_WaitFor([&] {
      server->DoTick();
      client->DoTick();
      *size = sizeof(buf);
      return end->Receive(&kind, buf, size) == NET_OK;
    });
    return came ? kind : 0;
  };
  u32 size;
  ASSERT_EQ(next(server, &size), NET_KIND_EVENT);
  ASSERT_EQ(next(client, &size), NET_KIND_EVENT);
  msg.length = (u32)data.size();
  client->Send(&msg);
  // What the client sends arrives as kind 3, and the same 3 names that client in the server's Send
  // below.
  ASSERT_EQ(next(server, &size), 3u);
  EXPECT_TRUE(std::equal(data.begin(), data.end(), buf, buf + size));
  server->Send(&msg, 3);
  ASSERT_EQ(next(client, &size), 1u);
  EXPECT_EQ(size, data.size());

  // A second server at the same port can't start and leaves nothing open.
  client->Release();
  c_NET_Server* second = NET_NewServer();
  // The first address is free and the second is taken, so Init fails halfway and has to give back
  // what it has opened already.
  const s_NET_Address both[] = {{NET_ADR_IPV4, 0x7F000002, address.port}, address};
  const s_NET_SrvInit two{nullptr, nullptr, both, 2};
  EXPECT_NE(second->Init(&two), 0);
  EXPECT_EQ(second->GetPort(), 0);
  NET_Exit();
}

}  // namespace
