// Services that are given by their names.
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netdb.h>

#include <atomic>
#include <chrono>
#include <string>
#include <thread>

#include "engine/net/winsock.h"
#include "engine/online/local_service.h"
#include "engine/online/service_hosts.h"
#include "engine/online/socket_calls.h"
#include "engine/online/statistics.h"
#include "tests/wait_for.h"

namespace {

constexpr char SERVICE[] = "127.0.1.78";

// Names are asked of this in place of the system's resolver. It says nothing until it is told to.
std::atomic<bool> name_server_answers{false}, has_kept_a_frame_waiting{false};
// Set before main, on the thread that later runs the tests and stands for the game's frames.
const std::thread::id frames = std::this_thread::get_id();

}  // namespace

// Defined in the program itself, this is linked in place of the C library's function. A call from
// the frames' thread is noted and ends the wait, so that a mistake fails the test and doesn't hang
// it.
int getaddrinfo(const char* name, const char*, const addrinfo*, addrinfo** out) {
  has_kept_a_frame_waiting = has_kept_a_frame_waiting || std::this_thread::get_id() == frames;
  while (!name_server_answers && !has_kept_a_frame_waiting) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  if (std::string(name) != "service.example") return EAI_NONAME;
  // The result outlives the call, so it is static, and freeaddrinfo is replaced as well because
  // there is nothing to free.
  static sockaddr_in place{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {}, .sin_zero = {}};
  static addrinfo found{};
  inet_pton(AF_INET, SERVICE, &place.sin_addr);
  found.ai_addr = reinterpret_cast<sockaddr*>(&place);
  *out = &found;
  return 0;
}
void freeaddrinfo(addrinfo*) noexcept {}

namespace {

TEST(Names, NobodyWaitsForASilentNameServer) {
  c_GSL_Service service;
  ASSERT_TRUE(service.Start(SERVICE));
  ws::AllowLookups(true);
  s_GSST_Conn* const known = GSST_New("service.example", GS_GAME_NAME, GS_SECRET_KEY);
  s_GSST_Conn* const unknown = GSST_New("misspelt.example", GS_GAME_NAME, GS_SECRET_KEY);
  // The name server is still silent here, so both connects must return at once with nothing
  // decided.
  for (s_GSST_Conn* conn : {known, unknown}) EXPECT_EQ(GSST_Connect(conn, 1, 60000), GSST_PENDING);
  name_server_answers = true;
  EXPECT_TRUE(TST_WaitFor([&] { return GSST_ConnectResult(known) == GSST_OK; }));
  EXPECT_TRUE(TST_WaitFor([&] { return GSST_ConnectResult(unknown) == GSST_FAILED; }));
  // Silent again, so the next lookup can only be served by what was learnt before.
  name_server_answers = false;
  EXPECT_TRUE(GSU_Resolve("service.example", 1)) << "the last address serves";
  EXPECT_FALSE(has_kept_a_frame_waiting);
  // Lets any lookup that is still in the waiting loop come to its end.
  name_server_answers = true;
  for (s_GSST_Conn* conn : {known, unknown}) GSST_Close(conn);
  ws::AllowLookups(false);
}

}  // namespace
