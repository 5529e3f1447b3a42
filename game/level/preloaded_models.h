// Models that a script loads ahead and names by slot, 1 to 64.
#pragma once

#include <string>

#include "base/types.h"

struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

class c_GAM_plb_db {
 public:
  static constexpr u32 SLOTS = 65;  // slot 0 is never used

  void Add(u32 slot, const char* path);  // nothing for a slot in use or a missing file
  s_NOD* GetNod(u32 slot) const { return slot < SLOTS ? slots[slot].nod : nullptr; }
  void Release();
  void Save(const s_SAV_Writer& out);  // save block 20
  void Load(const s_SAV_Reader& in);

 private:
  struct s_Slot {
    std::string name;
    s_NOD* nod = nullptr;
  } slots[SLOTS];
};
extern c_GAM_plb_db GAM_plb_db;
