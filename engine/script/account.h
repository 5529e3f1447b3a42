// How much all scripts together work. Each frame gives them new steps, a level that loads many more. When these are
// used up, the program that has used most of them is stopped, whoever runs just then.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/types.h"

struct s_SCR_Loaded;

struct s_SCR_Share {  // of one program
  i64 steps = 0;
  u32 account = 0;     // the one that they belong to
  u32 stopped_in = 0;  // the level in which it was stopped
  std::string stopped_at;
  u32 busy_at = 0;  // the instruction where it was seen last while it ran long; 0: never
};

class c_SCR_Account {
 public:
  void BeginLevel();
  void BeginFrame();
  void Charge(const std::shared_ptr<s_SCR_Loaded>& program, i64 steps);
  void Stop(s_SCR_Loaded* program);
  bool IsStopped(const s_SCR_Share& share) const { return !all_stopped_at.empty() || share.stopped_in == level; }
  const std::string& StoppedAt(const s_SCR_Share& share) const {
    return share.stopped_in == level ? share.stopped_at : all_stopped_at;
  }
  const std::string& AllStoppedAt() const { return all_stopped_at; }
  std::string TakeStopped();

 private:
  void StopGreediest();

  i64 used = 0, most = INT64_MAX;  // without frames there is no limit
  i64 let_off = 0;                 // what those that were stopped had used of it
  u32 number = 1;                  // of the account; a share of another one is void
  u32 level = 1;
  std::string all_stopped_at;                           // empty: they run
  std::vector<std::shared_ptr<s_SCR_Loaded>> programs;  // that have a share
  std::vector<std::string> stopped;                     // since somebody asked
};
