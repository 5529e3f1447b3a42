// Characters who don't stop somebody in one move.
#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <span>

#include "engine/physics/character_move.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

inline auto GM_PL_IsComradeOf(const c_GM_player& player) {
  return [&player](const c_GM_player* other) { return other != &player && !player.IsEnemy(other); };
}

// As long as this lives, those around there for whom `lets` is true are in nobody's way.
class c_GM_pl_aside {
 public:
  template <class Lets>
  c_GM_pl_aside(const s_sphere& around, Lets lets) {
    const u32 found = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY, &around);
    aside = {near, std::remove_if(near, near + found, std::not_fn(lets))};
    for (const c_GM_player* const other : aside) COM_COL_SphDO_Remove(other->collision.shape);
  }
  ~c_GM_pl_aside() {
    for (const c_GM_player* const other : aside) COM_COL_SphDO_Add(other->collision.shape);
  }
  c_GM_pl_aside(const c_GM_pl_aside&) = delete;
  c_GM_pl_aside& operator=(const c_GM_pl_aside&) = delete;

 private:
  c_GM_player* near[64];
  std::span<c_GM_player*> aside;
};
