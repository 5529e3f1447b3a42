// The rules of a game mode are a script. Its events, and stretches of its memory that the server shares with clients.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

struct s_GNT_SrvClient;
struct s_OPT_Table;

enum e_GM_MP_ModeEvent : u32 {
  MP_EV_INIT = 1,
  MP_EV_RELEASE = 2,
  MP_EV_TICK_SRV = 3,
  MP_EV_TICK_CLN = 4,
  MP_EV_MSG_TO_SRV = 5,
  MP_EV_MSG_TO_CLN = 6,
  MP_EV_SYNCH_CHANGE = 7,
  MP_EV_READY_TO_RESPAWN = 8,
  MP_EV_KILLED = 9,
  MP_EV_KILLED_FROM_COMA = 10,
  MP_EV_RELEASED = 11,
  MP_EV_RENDER = 12,
  MP_EV_FILL_SETTINGS = 13,
  MP_EV_MAP_INFO = 14,
  MP_EV_PRESS_FIRE_TEXT = 15,
  MP_EV_PRESS_FIRE = 16,
  MP_EV_RESTART_MAP = 17,
  MP_EV_RESTART_ROUND = 18,
  MP_EV_LOCAL_MSG = 19,
  MP_EV_PLAYER_CREATED = 20,
  MP_EV_PLAYER_REMOVED = 21,
  MP_EV_SIDE_STATS = 22,
  MP_EV_RESPAWNED = 23,
  MP_EV_STATS_CHANGED = 24,
  MP_EV_HEAL = 30,
  MP_EV_COMA_HEAL = 31,
  MP_EV_ADD_AMMO = 32,
};

struct s_GM_MP_EventRecord {  // word 0 is the event, the others are arguments and results
  u32 w[12] = {};
};

constexpr u32 MP_TEXT_LENGTH = 1024;  // of the buffers that the script fills, with the terminating zero

class c_GM_MP_ModeScript {
 public:
  static std::string FindFlaw(const std::string& path);  // without extension; empty: it can be played
  void Open(const char* path);
  void Release(bool raise);  // raise: the script is told
  void DoTick(float dt);
  // A script that is loaded only to ask which settings it has; without a table, which file names them.
  static void FillModeSettings(const char* path, s_OPT_Table* table);

  void _Call_Init();
  void _Call_Release();
  void _Call_ScriptMsgToSRV(u32 player, const void* data, u32 length);
  void _Call_ScriptMsgToCLN(u32 player, const void* data, u32 length);
  void _Call_SynchChange(u32 block);
  void _Call_PlReadyToRespawn(u32 player, u32 value);
  // Points for both; `excused`: not counted as the kill of a friend.
  void _Call_PlKilled(u32 victim, u32 killer, u32 damage_kind, bool in_coma, bool excused, i32* victim_points,
                      i32* killer_points);
  void _Call_PlKilledFromComa(u32 player);
  void _Call_PlReleased(u32 player);
  void _Call_Render();
  void _Call_FillModeSettings(s_OPT_Table* table);
  // Both buffers hold MP_TEXT_LENGTH characters.
  void _Call_GetMap_ShortInfo(u32 line, char16_t* first, char16_t* second);
  u32 _Call_GetPressFire_Text(u32 player, char16_t* text);  // its colour; an empty buffer: no text of its own
  void _Call_PressFire_Pressed(u32 player);
  void _Call_RestartMap();
  bool _Call_RestartRound();  // false: the script refuses
  void _Call_LocalMsg(u32 a, u32 b, u32 c, u32 d);
  void _Call_PlayerCreated(u32 player);
  void _Call_PlayerRemoved(u32 player);
  void _Call_GetSide_Stats(u32 side, char16_t* text);
  void _Call_PlRespawned(u32 player);
  void _Call_PlsStatsChanged();
  void _Call_Heal(u32 healer, u32 healed, u32 missing_percent);
  void _Call_ComaHeal(u32 healer, u32 healed);
  void _Call_AddAmmo(u32 giver, u32 receiver, u32 percent);

  u32 script = 0;

 private:
  s_GM_MP_EventRecord Raise(u32 event, const char* label, u32 w1 = 0, u32 w2 = 0, u32 w3 = 0, u32 w4 = 0);
  void Run(s_GM_MP_EventRecord* record, const char* label);
  void RaiseMessage(u32 event, const char* label, u32 player, const void* data, u32 length);
};

constexpr u32 MP_SYNCH_LENGTH = 256;

struct s_GM_MP_SynchBlock {
  u32 id = 0;
  u32 script = 0, address = 0;  // the script's memory, looked up anew for each use
  u32 length = 0;
  u8 sent[MP_SYNCH_LENGTH] = {};  // what the clients have, on the server

  u8* GetMemory() const;                                // null: the script has gone
  void Send(const s_GNT_SrvClient* client, bool full);  // null: to all, only what changed unless `full`
  void Apply(u32 first, u32 last, const u8* bytes);
};

struct s_GM_MP_PendingSynch {  // a client asked before the server's script had made the block
  u32 block = 0, client = 0;
};
