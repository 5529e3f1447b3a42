// Words that say what a character is and how it is.
#pragma once

#include "base/types.h"

enum class e_GM_pl_control : u32 {  // who steers it; the remote ones are steered on another machine
  none = 0,
  local_human = 1,
  local_ai = 2,
  remote_human = 3,
  remote_ai = 4,
};
enum class e_GM_pl_phase : u32 { alive = 1, coma = 2, dead = 3 };
enum class e_GM_pl_stance : u32 { standing = 0, crouching = 1, lying = 2 };

constexpr bool GM_IsHuman(e_GM_pl_control c) {
  return c == e_GM_pl_control::local_human || c == e_GM_pl_control::remote_human;
}
constexpr bool GM_IsLocal(e_GM_pl_control c) {
  return c == e_GM_pl_control::local_human || c == e_GM_pl_control::local_ai;
}
