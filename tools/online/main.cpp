// Runs the online services for one's own games. Players name its address in cfg\online.ini, and with it the key if
// ONLINE_KEY in the environment sets one.
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "engine/online/local_service.h"
#include "engine/online/services_file.h"

namespace {

constexpr const char* HELP = R"(online [--accounts FILE] [--open] [ADDRESS]
Lists game servers and keeps players' accounts and points, at that address of this machine (127.0.0.1).

  --accounts FILE  keeps accounts and points there; without it they end with the service
  --open           takes new accounts from other machines too, not only from this one

Players and servers name the address as "host" under [Online] in cfg/online.ini. With ONLINE_KEY in the environment only
they find it who have that word as "key" there; set one before you take accounts from other machines: it also covers
their passwords on the way. UDP port 27900 and the TCP ports 28910, 27951 and 27952 have to be open.
)";

int Fail(const std::string& text) {
  std::fprintf(stderr, "online: %s\n", text.c_str());
  return 1;
}

}  // namespace

int main(int count, char** words) {
  sigset_t ends;
  sigemptyset(&ends);
  for (const int signal : {SIGINT, SIGTERM}) sigaddset(&ends, signal);
  sigprocmask(SIG_BLOCK, &ends, nullptr);

  std::string address = "127.0.0.1", accounts;
  c_GSL_Service service;
  for (int i = 1; i < count; i++) {
    const std::string word = words[i];
    if (word == "--help") {
      std::fputs(HELP, stdout);
      return 0;
    }
    if (word == "--open")
      service.TakeAccountsOfAll();
    else if (word == "--accounts" && i + 1 < count)
      accounts = words[++i];
    else if (word[0] == '-')
      return Fail(word + " is no option, or lacks its file; --help lists them");
    else
      address = word;
  }
  const char* const key = std::getenv("ONLINE_KEY");
  if (key && !GSU_FitsServiceFile(key))
    return Fail("ONLINE_KEY can't stand in cfg/online.ini: it has one line and at most 255 characters");
  GSU_SetServiceKey(key);
  std::error_code unknown;  // then the file can't be used, which is told below
  const bool is_new = !accounts.empty() && !std::filesystem::exists(accounts, unknown);
  std::string error;
  if (!accounts.empty() && !service.KeepAccounts(accounts, &error, Fail)) return Fail(error);
  if (!service.Start(address.c_str()))
    return Fail("can't listen at " + address + " (UDP " + std::to_string(GS_MASTER_PORT) + ", TCP " +
                std::to_string(GS_LIST_PORT) + ", " + std::to_string(GS_STATS_PORT) + ", " +
                std::to_string(GS_PRESENCE_PORT) + ")");
  // Whoever has misspelt the name of his file, or stands in another folder, wonders where all players are.
  if (is_new) std::printf("no accounts yet: %s is new\n", std::filesystem::absolute(accounts).c_str());
  std::printf("online services at %s, Ctrl+C ends them\n", address.c_str());
  std::fflush(stdout);
  int signal = 0;
  sigwait(&ends, &signal);
  return service.Stop() ? 0 : Fail(accounts + " can't be written: the last points are lost");
}
