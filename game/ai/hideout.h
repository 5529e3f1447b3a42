// A place behind cover that one character can hold.
#pragma once

class c_GM_player;

class c_GM_Hideout {
 public:
  void Leave(const c_GM_player* character);  // free again, unless somebody else holds it by now
};
