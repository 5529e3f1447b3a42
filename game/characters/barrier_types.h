// Ways over and through barriers: animations by type, from "ini\baranim.txt".
#pragma once

#include <memory>
#include <vector>

#include "base/types.h"
#include "game/characters/anim/animation_events.h"

struct s_GM_BarAnimVariant {
  std::unique_ptr<c_ske_stream, void (*)(c_ske_stream*)> stream{nullptr, GAM_ANM_Release};
  u32 restriction = 0;  // not 0 in the first variant: nobody crosses who knows of an enemy
  u32 ref_stance = 0, end_stance = 0;
};
struct s_GM_BarAnimType {
  std::vector<s_GM_BarAnimVariant> variants;
};

class c_GM_BarAnimTypes {
 public:
  static constexpr u32 TYPES = 64;

  void Init();
  const s_GM_BarAnimType& Get(u32 type) const;  // one without variants for unknown numbers
  void Release();

 private:
  s_GM_BarAnimType types[TYPES];
};
extern c_GM_BarAnimTypes GM_BarAnimTypes;
