// Who may not join this server, and for how long.
#pragma once

#include <string>
#include <vector>

#include "game/net/core/player_hash.h"

struct s_GNT_SrvClient;

constexpr const char* GNT_BAN_FILE = "cfg\\banlist.dat";

struct s_GNT_BanEntry {
  s_GNT_PlayerHash identity;
  u32 address = 0;
  std::string name;
  u32 minutes_left = 0;  // 0: for ever

  void Init(const s_GNT_SrvClient* client, u32 hours);
};

class c_GNT_BanList {
 public:
  bool Add(const s_GNT_SrvClient* client, u32 hours);  // false: the client has no identity
  void Add(const s_GNT_BanEntry& ban);                 // in place of one that he has already
  bool IsBanned(const s_GNT_PlayerHash& identity) const;
  void Tick(float dt);
  bool Save(const char* path) const;
  void Keep();  // in its file; when that can't be written the owner reads it, and it is tried again each minute
  void Load(const char* path);
  void Clear() { entries.clear(); }

  // Console commands; the answers go to the client, 0 = this machine.
  void Print(u32 client) const;
  void ClearAll(u32 client);
  void RemoveAt(u32 index, u32 client);

  std::vector<s_GNT_BanEntry> entries;

 private:
  float seconds = 0;  // of the running minute
  bool unsaved = false;
};
