// What carries a character past walls, and where one gets on and off: a ladder leads from one end to the other, a
// barrier is crossed from side to side.
#pragma once

#include <array>

#include "base/math.h"
#include "base/types.h"

struct s_GNT_PlayerSnapshot;

class c_GNT_Passage {
 public:
  explicit c_GNT_Passage(const s_GNT_PlayerSnapshot& state);  // nothing, if that tells of none that is there
  bool Exists() const { return count != 0; }
  bool IsSame(const c_GNT_Passage& other) const { return count && count == other.count && number == other.number; }
  c_Vector3 GetNearestEnd(const c_Vector3& to) const;

 private:
  void AddLadder(const s_GNT_PlayerSnapshot& state);
  void AddBarrier(const s_GNT_PlayerSnapshot& state);

  std::array<c_Vector3, 3> ends;
  u32 count = 0, number = 0;
};
