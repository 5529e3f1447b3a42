// Asks servers on the internet for their keys, a few at a time, and measures how long they take.
#pragma once

#include <deque>
#include <functional>

#include "game/discovery/internet/server.h"
#include "game/discovery/internet/socket.h"

struct s_GSBR_QueryEngine {
  c_GSU_Socket socket;
  u32 most_pending = 0;
  std::deque<t_GSBR_Server> pending, waiting;                       // the oldest first
  u32 public_address = 0;                                           // ours, as the list server sees it
  std::vector<u8> basic_keys;                                       // without any, servers are asked for all they have
  std::function<void(const t_GSBR_Server&, bool answered)> on_end;  // may clear both lists

  bool IsIdle() const { return pending.empty() && waiting.empty(); }
};

void GSBR_AddQuery(s_GSBR_QueryEngine* engine, const t_GSBR_Server& server);
void GSBR_RemoveQuery(s_GSBR_QueryEngine* engine, const t_GSBR_Server& server);
void GSBR_EngineThink(s_GSBR_QueryEngine* engine);
