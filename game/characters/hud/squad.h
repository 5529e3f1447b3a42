// Cards of the soldiers that the player commands: head, health, present order.
#pragma once

#include <vector>

#include "base/types.h"
#include "game/characters/hud/fade.h"

class c_GM_player;

class c_GM_hud_squad {
 public:
  static constexpr u32 CARDS = 8;
  struct s_Hit {
    u32 player = 0;  // id
    float time = 0;  // since he was hit
  };

  s_HUD_Fade fade;
  std::vector<s_Hit> hits;

  void SetFade(bool on, float seconds);  // 0 seconds: at once
  void AddHit(c_GM_player* player);      // a member was hit: his card shows up
  void Tick(float dt);
  bool Render(const c_GM_player* viewed, float opacity, bool reduced);  // true = cards were drawn

 private:
  static u32 GetMembers(const c_GM_player* viewed, c_GM_player* out[CARDS]);
  static void DrawPortraits(c_GM_player* const* members, u32 count, float opacity);
  void DrawCard(c_GM_player* player, float x, float y, float alpha) const;
};
