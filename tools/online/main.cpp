// Runs the online services for one's own games: online [address]. Players name the address in cfg\online.ini,
// and with it the key if ONLINE_KEY in the environment sets one.
#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "engine/online/local_service.h"

int main(int count, char** words) {
  sigset_t ends;
  sigemptyset(&ends);
  for (const int signal : {SIGINT, SIGTERM}) sigaddset(&ends, signal);
  sigprocmask(SIG_BLOCK, &ends, nullptr);

  const char* address = count > 1 ? words[1] : "127.0.0.1";
  GSU_SetServiceKey(std::getenv("ONLINE_KEY"));
  c_GSL_Service service;
  if (service.Start(address) != 0) {
    std::fprintf(stderr, "online: can't listen at %s (UDP %u, TCP %u, %u, %u)\n", address, k_GS_master_port,
                 k_GS_list_port, k_GS_stats_port, k_GS_presence_port);
    return 1;
  }
  std::printf("online services at %s, Ctrl+C ends them\n", address);
  std::fflush(stdout);
  int signal = 0;
  sigwait(&ends, &signal);
  return 0;
}
