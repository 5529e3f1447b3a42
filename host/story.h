// What happens in a running level, as plain lines: time, who, what.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/types.h"

class c_GM_player;

class c_Story {
 public:
  // What is new since the last frame. Besides the characters' doings: lines that scripts log as "phase ...".
  std::vector<std::string> Follow(double seconds);
  bool HasTold(const std::string& part) const;
  bool IsSaving() const { return saving != 0; }  // a save takes a picture of the screen along

 private:
  struct s_Seen {
    bool in_play = false, alive = false, hurt = false, climbs = false;
    u32 link = 0, speech = 0, weapon = 0;
  };
  void Tell(const std::string& who, const std::string& what);
  void FollowCharacter(c_GM_player* character, s_Seen* before);
  void FollowLog();
  void FollowMission();

  double now = 0;
  std::vector<std::string> told;
  std::map<std::string, s_Seen> seen;  // by the character's name in the scene; in multiplayer also by its id
  size_t log_read = 0;
  u32 saving = 0, end_type = 0;
  bool begun = false;
};
