// How many rounds and grenades a character can have left: what a life begins with, what he has taken up or been given,
// less what he has fired, thrown and left lying. Never fewer than he really has.
#pragma once

#include <array>
#include <cstddef>

#include "base/types.h"

class c_GM_player;
class c_tweap;
struct s_GM_WeapBatch;

struct s_GNT_Cost {
  u32 ammo = 0;  // 0: it costs nothing
  float rounds = 0;
};
// What one missile costs when `missiles` leave in each cycle.
s_GNT_Cost GNT_GetCost(const c_tweap& weapon, const s_GM_WeapBatch& batch, size_t missiles,
                       const c_GM_player& character);

class c_GNT_Rounds {
 public:
  enum e_Use : u32 { FIRED = 0, THROWN = 1, BLOWN_UP = 2, USES = 3 };  // each tells of the same grenade

  void Give(u32 ammo, float count);
  void GiveMagazines(const c_tweap& weapon);  // full
  void Refill(const c_GM_player& character);
  float GetLeft(u32 ammo, e_Use use, const c_GM_player& character) const;
  bool Has(const s_GNT_Cost& cost, e_Use use, const c_GM_player& character) const;
  void Spend(const s_GNT_Cost& cost, e_Use use);
  u32 Leave(u32 ammo, u32 count, const c_GM_player& character);  // lying about; answers how many of them he had

 private:
  static constexpr u32 TYPES = 64;
  std::array<std::array<float, TYPES>, USES> spent{};  // below 0: he has got more
};
