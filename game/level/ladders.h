// The ladders of the level in play, by the numbers that server and clients share.
#pragma once

#include <vector>

#include "base/types.h"

struct c_BES_Ladder;
struct s_MSG_Ladder;
struct s_MSG_Ladders;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

class c_GNT_Ladders {
 public:
  void Build();  // on the server
  void Release();
  c_BES_Ladder* Find(u32 number) const { return number < list.size() ? list[number] : nullptr; }
  c_BES_Ladder* FindLadder(const s_NOD* node) const;
  void EnableLadder(c_BES_Ladder* ladder, bool enabled, bool announce);
  void Save(const s_SAV_Writer& out) const;  // those that are shut
  void Load(const s_SAV_Reader& in);
  void ReceiveLadders(const s_MSG_Ladders& m);
  void ReceiveLadder(const s_MSG_Ladder& m);

  std::vector<c_BES_Ladder*> list;  // null: this machine lacks it
};
extern c_GNT_Ladders GNT_ladders;
