// A few threads that share the work of a picture. Who does which part never changes the result.
#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "base/types.h"

class c_Workers {
 public:
  using t_Part = std::function<void(u32 part)>;
  ~c_Workers();

  // The threads go on with the parts of one job while the caller does something else; Finish lends a hand and waits.
  void Start(u32 parts, t_Part);
  void Finish();
  // Does all parts now. While another job is under way the caller does them alone.
  void ForEach(u32 parts, const t_Part&);
  u32 Count();  // with the caller

 private:
  void Open();
  void Serve();
  void DoParts();

  std::vector<std::thread> threads;
  std::mutex mutex;
  std::condition_variable wake, idle;
  t_Part job;
  u32 job_parts = 0;
  std::atomic<u32> next_part{0};
  u32 job_number = 0, inside = 0;
  bool job_open = false, stopping = false, opened = false;
};
