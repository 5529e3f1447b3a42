// The full-screen movie player.
#pragma once

struct s_VIDEO;
struct s_BST;

class c_GM_BinkMovie {
 public:
  int Play(const char* file);  // 0: it does not open, nothing plays
  int Tick(float real_dt);     // 1 while it plays
  int Render();                // 1 when it drew
  void Stop();
  int IsPlaying() const { return video != nullptr; }

 private:
  s_VIDEO* video = nullptr;
  s_BST* subtitles = nullptr;
};
extern c_GM_BinkMovie GM_movie;
