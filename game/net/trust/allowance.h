// How much a client may say: what goes on to everybody, makes something or earns points has its measure, far above what
// honest players need. Who is refused again and again is not listened to for a while.
#pragma once

#include <array>

#include "base/types.h"
#include "game/net/trust/budget.h"

class c_GNT_Allowance {
 public:
  void Tick(float dt);
  bool MaySay(u8 type) const;  // a message of that type, now
  void OnTaken(u8 type);
  void OnRefused();

 private:
  static constexpr u32 MOST_MEASURES = 48;  // room for the table
  std::array<s_GNT_Budget, MOST_MEASURES> said;
  s_GNT_Budget refused;
};
