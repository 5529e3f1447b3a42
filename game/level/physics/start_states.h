// Where the movable objects of a level rest at its start: found once, then kept in "tesmor.mss".
#pragma once

class TesmorStartState {
 public:
  static void Init(bool of_new_level);  // else of a new round, whose scripts may have taken bodies away
  static bool IsSettling();             // objects fall to their places now; nobody else should react
};
