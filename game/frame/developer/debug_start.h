// Lets developers start a server or join one from a small dialog.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

struct s_WND;

constexpr u32 DBG_JOIN_TARGETS = 6;

struct s_GM_MP_DbgJoinList {
  struct s_Target {
    std::string name;
    u32 ip = 0, port = 0;  // host order, 0 = none
  };
  bool joining = false;  // allowed
  s_Target targets[DBG_JOIN_TARGETS];
  std::string preset;

  void Read(const char* path, bool may_join);
  void SetButton(s_WND* dialog, int button, u32 index) const;
};
