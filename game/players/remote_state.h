// How one machine follows the characters of another: their owner tells their states, the others move between them.
#pragma once

#include "game/players/snapshot.h"

class c_GNT_player;

// An owner's clock begins anew each day: as a float, more seconds would soon no longer tell his states apart.
constexpr float GNT_OWNERS_DAY = 24 * 3600;

// Tells a state that a later one has overtaken on its way. The last one of a day and the first of the next don't do so.
inline bool GNT_IsOvertaken(float time, float last) { return time < last && last - time < GNT_OWNERS_DAY / 2; }

// Tells a state that belongs to a life that has ended. Times start at 0 with each life, and for a while states of the
// last one still arrive.
struct s_GNT_LifeTimes {
  float last_of_old_life = -1;  // below 0: there was none
  float since_respawn = 0;

  void Respawn(float last_time) {
    last_of_old_life = last_time;
    since_respawn = 0;
  }
  void Tick(float dt) { since_respawn += dt; }
  // The clock begins anew with each life, and on a bad line its owner hears of that many seconds later.
  bool IsOfOldLife(float time) const {
    const bool too_soon = since_respawn < 1 || (since_respawn < 30 && time > 1.2f * since_respawn + 2);
    return last_of_old_life >= 0 && time >= last_of_old_life && too_soon;
  }
};

// The owner's machine has this while the player is in play.
struct s_GNT_LocalStatusSender {
  c_GNT_player* player = nullptr;
  double time = 0;      // in play, of this day
  float countdown = 0;  // to the next look at the character
  s_GNT_ToldState told;

  explicit s_GNT_LocalStatusSender(c_GNT_player* owner);
  void Tick(float dt);
  void Tell();
  void TellBeforeShot();  // the server compares the shot with where he stands and looks
};

// Every other machine has this while the player is in play: the character moves from `earlier` to `later`.
struct s_GNT_RemoteState {
  float elapsed = 0, length = 0;  // seconds
  s_GNT_PlayerSnapshot earlier, later;
  float speed = 1;  // of the walking animation
  u32 running = 0;
  u32 received = 0;  // something has arrived
  s_GNT_LifeTimes life;
};
