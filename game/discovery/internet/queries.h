// Asks servers on the internet for their keys, a few at a time, and measures how long they take.
#pragma once

#include <deque>
#include <functional>

#include "game/discovery/internet/server.h"
#include "game/discovery/internet/socket.h"

enum e_GSBR_QueryVersion : u32 { GSBR_TEXT_QUERIES, GSBR_BINARY_QUERIES };
enum e_GSBR_QueryKind { GSBR_BASIC_QUERY, GSBR_FULL_QUERY };

struct s_GSBR_QueryEngine {
  c_GSU_Socket socket;
  e_GSBR_QueryVersion version = GSBR_BINARY_QUERIES;
  u32 most_pending = 0;
  std::deque<t_GSBR_Server> pending, waiting;                       // the oldest first
  u32 public_address = 0;                                           // ours, as the list server sees it
  std::vector<u8> basic_keys;                                       // what a basic query asks for
  std::function<void(const t_GSBR_Server&, bool answered)> on_end;  // may clear both lists

  bool IsIdle() const { return pending.empty() && waiting.empty(); }
};

bool GSBR_OpenEngine(s_GSBR_QueryEngine* engine, e_GSBR_QueryVersion version, u32 most_pending);
void GSBR_AddQuery(s_GSBR_QueryEngine* engine, const t_GSBR_Server& server, bool at_front, e_GSBR_QueryKind kind);
void GSBR_RemoveQuery(s_GSBR_QueryEngine* engine, const t_GSBR_Server& server);
void GSBR_EngineThink(s_GSBR_QueryEngine* engine);
