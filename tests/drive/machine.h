// Another computer: a process of its own that runs what it is told to, one thing after the other. To be made before
// this process has threads. What goes to it and comes back is copied as bytes: lambdas capture plain values only.
#pragma once

#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <string>
#include <type_traits>

#include "base/types.h"

// Ends what the machine is in the middle of, before its globals go.
inline void (*TST_end_machine)() = nullptr;

class c_TST_Machine {
 public:
  c_TST_Machine() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET, 0, ends)) throw std::runtime_error("no sockets");
    fflush(nullptr);
    process = fork();
    line = ends[process == 0];
    close(ends[process != 0]);
    if (process == 0) Serve();
  }
  ~c_TST_Machine() { End(); }
  c_TST_Machine(const c_TST_Machine&) = delete;
  c_TST_Machine& operator=(const c_TST_Machine&) = delete;

  // Answers what `work` answers there: nothing, a plain value or a string. Throws when the process has died.
  template <class F>
  auto Do(F work) {
    using R = std::invoke_result_t<F>;
    static_assert(std::is_trivially_copyable_v<F> && sizeof(F) <= sizeof(s_Order::captures));
    s_Order order{[](void* f) { return Run(*static_cast<F*>(f)); }};
    new (order.captures) F(work);
    char room[LONGEST];
    send(line, &order, sizeof order, MSG_NOSIGNAL);
    const ssize_t length = recv(line, room, sizeof room, 0);
    if (length <= 0) throw std::runtime_error("a machine has died");
    if constexpr (std::is_same_v<R, std::string>) {
      return std::string(room, static_cast<size_t>(length) - 1);
    } else if constexpr (!std::is_void_v<R>) {
      R answer;
      memcpy(&answer, room, sizeof answer);
      return answer;
    }
  }

  // True when it ended in order: without a crash, and with the checks on without lost memory.
  bool End() {
    if (process <= 0) return status == 0;
    shutdown(line, SHUT_RDWR);
    close(line);
    waitpid(process, &status, 0);
    process = 0;
    return status == 0;
  }

 private:
  static constexpr size_t LONGEST = 60000;
  struct s_Order {
    std::string (*run)(void*);
    alignas(16) u8 captures[256] = {};
  };

  template <class F>
  static std::string Run(F& work) {
    using R = std::invoke_result_t<F>;
    if constexpr (std::is_void_v<R>) {
      work();
      return "";
    } else if constexpr (std::is_same_v<R, std::string>) {
      return work().substr(0, LONGEST - 1);
    } else {
      const R answer = work();
      return {reinterpret_cast<const char*>(&answer), sizeof answer};
    }
  }

  [[noreturn]] void Serve() const noexcept {  // an exception ends it, or it would go on with the tests
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    for (s_Order order; recv(line, &order, sizeof order, 0) == sizeof order;) {
      const std::string answer = order.run(order.captures);
      send(line, answer.c_str(), answer.size() + 1, MSG_NOSIGNAL);
    }
    if (TST_end_machine) TST_end_machine();
    exit(0);
  }

  pid_t process = 0;
  int line = -1, status = 0;
};
