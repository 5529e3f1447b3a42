// Ranks and rank points of players, kept over games and restarts. They belong to one file of classes.
#pragma once

#include <string>
#include <vector>

#include "game/net/core/player_hash.h"

struct s_GNT_RankRecord {
  s_GNT_PlayerHash identity;
  u32 rank = 0;  // 0 to 255
  i32 points = 0;
};

class c_GNT_RankDb {
 public:
  bool Load(const char* path);  // null: the file that srv.rpg.filename names; false: there was nothing to read
  bool Save(const char* path) const;
  void SaveToSetting();               // to that file, if ranks are on
  void SetClasses(const char* path);  // another file of classes empties it
  s_GNT_RankRecord* Find(const s_GNT_PlayerHash& identity);
  s_GNT_RankRecord* Add(const s_GNT_PlayerHash& identity);
  void Release() { *this = {}; }

  std::string file, classes;  // to which they belong
  std::vector<s_GNT_RankRecord> records;
  bool unsaved = false;  // players have changed some since they were written
};
