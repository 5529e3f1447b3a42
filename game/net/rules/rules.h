// Multiplayer rules that belong neither to the server nor to a client.
#pragma once

#include <bitset>
#include <map>
#include <string>
#include <vector>

#include "game/core/script/globals.h"
#include "game/core/spans.h"
#include "game/net/rules/airstrike.h"
#include "game/net/rules/mode_script.h"
#include "game/net/rules/server_settings.h"

struct s_MSG_SynchroRequest;

// What the mode's script has made.
struct s_GM_MP_RulesOfLevel {
  std::vector<s_GM_MP_SynchBlock> synchs;
  std::vector<s_GM_MP_PendingSynch> pending_synchs;
  u32 most_synchs = 0, most_pending = 0;
  std::bitset<SC_GLOBALS> synchronised_globals;          // those that have their block
  std::bitset<SC_GLOBALS> unasked_globals;               // of them, on a client that has not asked for their values
  float ask_pause = 0;                                   // seconds until it may
  std::map<u32, std::bitset<SC_GLOBALS>> asked_globals;  // on the server, by client: each is answered once
  std::string mode_settings_file;                        // that it named last
};

class c_GM_MP_main : public GM_OfLevel<s_GM_MP_RulesOfLevel, GM_NotSaved<"of many players">> {
 public:
  void Init();              // each network start
  void Release(bool full);  // the script, while its level still stands; full: all, at the end of the program
  void Tick(float dt);
  void GetUserPlayerName(char* out, u32 size);
  bool CleanPlayerName(char* name) const;  // true: nothing was replaced
  void CreatePlayerProps();
  void ReleasePlayerProps();

  u32 AddSynch(u32 id, u32 script, u32 address, u32 length);  // the script's memory; how many there are now
  bool RemoveSynch(u32 id);
  s_GM_MP_SynchBlock* FindSynch(u32 id);
  void SendSynchs(bool whole);  // or only what has changed; a restart has emptied those of the clients
  void OnSynchRequest(const s_MSG_SynchroRequest& wanted, u32 client);
  void AnswerPendingSynch(s_GM_MP_SynchBlock* block);

  c_GM_MP_Airstrike airstrike;
  s_GM_MP_MutatorCatalogue mutators;
  char nick[256] = {};  // handed in by the host
  char second_nick[24] = {};
  c_GM_MP_ModeScript mode_script;

 private:
  void ShowCounters();
  void AddPendingSynch(u32 id, u32 client);
  void SynchronizeGlobals(float dt);
  void AskForGlobals(float dt);
  void CountSynchs();
  u32 profiler[3] = {};  // root, blocks, answers
};
extern c_GM_MP_main GM_MP_main;
