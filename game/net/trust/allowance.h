// How much a client may say: each message has its measure, far above what honest players need. Who is refused again and
// again is not listened to for a while.
#pragma once

#include <array>

#include "base/types.h"
#include "game/net/trust/budget.h"

class c_GNT_Allowance {
 public:
  static constexpr u32 TYPES = 256;

  void Tick(float dt);
  bool MaySay(u8 type) const;  // a message of that type, now
  void OnTaken(u8 type);
  void OnRefused();

 private:
  std::array<s_GNT_Budget, TYPES> said;
  s_GNT_Budget refused;
};
