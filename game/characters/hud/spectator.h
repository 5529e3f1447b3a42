// Whom a spectator of a multiplayer game watches, and how.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/core/spans.h"

class c_GM_player;

enum e_GM_hud_watch : u32 { WATCH_FREE = 0, WATCH_FROM_BEHIND = 1, WATCH_THROUGH_EYES = 2 };

class c_GM_hud_spectator {
 public:
  u32 mode = WATCH_FREE;
  u32 watched = 0;  // player id
  bool hide_hud = false;
  bool switched = false;  // to another player: the camera jumps to him
  c_Vector3 last_pos;
  u32 jump_frames = 0;

  void Tick();
  void Reset();
  void Render();
  bool Flies(u32 direction) const;  // forward, back, left, right

 private:
  u32 GetPlayers(c_GM_player** out, u32 max) const;
  void Validate();
  void TickKeys();
  void Switch(int step);
  void ApplyCamera();
  void DrawNames() const;
};
extern GM_OfLevel<c_GM_hud_spectator, GM_NotSaved<"of many players">> GM_hud_spectator;
