// A few threads that share the work of a picture. Who does which part never changes the result.
#pragma once

#include <atomic>
#include <functional>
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
  void Rest();  // no job comes for a while
  u32 Count();  // with the caller

 private:
  void Open();
  void Serve();
  void DoParts();
  bool Enter();
  void Leave();
  void AwaitChange(const std::atomic<u32>& value, u32 from) const;

  std::vector<std::thread> threads;
  t_Part job;
  u32 job_parts = 0;
  std::atomic<u32> next_part{0};
  std::atomic<u32> jobs{0};         // so many were begun
  std::atomic<u32> inside{CLOSED};  // the threads that are at the present one, and whether others may join them
  static constexpr u32 CLOSED = 1u << 31;
  std::atomic<bool> stopping{false}, resting{false};
  bool opened = false;
};
