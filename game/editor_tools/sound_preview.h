// Plays one sound at a time while a dialog is open.
#pragma once

#include "engine/desktop/windows.h"
#include "engine/sound/sounds.h"

class c_ED_SoundPreview {
 public:
  bool Open(s_WND* dialog);  // which then calls Tick for WM_TIMER; false = the dialog stays silent
  void Close();
  void Tick();

  bool Play(u32 sound);
  void Stop() { playing = 0; }
  bool IsPlaying() const { return playing != 0; }

 private:
  static int ED_SND_PlayerCallback(u32 query, void* preview, uintptr_t turn, s_SNDS_CBOut*);

  s_WND* window = nullptr;
  c_SNDS_Player* player = nullptr;
  uintptr_t turns = 0;    // sounds that were started
  uintptr_t playing = 0;  // the one among them that may go on
};
