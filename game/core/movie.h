// The full-screen movie player.
#pragma once

#include "base/types.h"

struct s_VIDEO;
struct s_BST;

class c_GM_BinkMovie {
 public:
  bool Play(const char* file);  // false: it does not open, nothing plays
  bool Tick(float real_dt);     // true while it plays
  bool Render();                // true when it drew
  void Stop();
  bool IsPlaying() const { return video != nullptr; }
  bool WasJustSkipped() const;  // a second tap on its key is not meant for the game

 private:
  s_VIDEO* video = nullptr;
  s_BST* subtitles = nullptr;
  u64 skipped_at = 0;  // clock
};
extern c_GM_BinkMovie GM_movie;
