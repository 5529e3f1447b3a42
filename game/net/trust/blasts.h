// What blows up with how much power: the server's own scripts show it, and clients' scripts do the same.
#pragma once

#include <vector>

#include "game/weapons/explosion.h"

class c_GNT_Blasts {
 public:
  void OnBlast(const s_GM_explosion& explosion);        // by a script of the server
  bool IsUsual(const s_GM_explosion& explosion) const;  // for its weapon

 private:
  std::vector<s_GM_explosion> strongest;  // one for each weapon
};
