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
  void Await(u8 type) { awaited[type]++; }  // an answer, which is heard whatever else he has said
  bool IsAwaited(u8 type) const { return awaited[type] > 0; }
  bool MaySay(u8 type);  // a message of that type, which has come now
  void OnTaken(u8 type);
  void OnRefused();

 private:
  std::array<s_GNT_Budget, TYPES> said;
  std::array<u32, TYPES> awaited{};
  s_GNT_Budget refused;
};
