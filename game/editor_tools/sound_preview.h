// Plays one sound at a time while a dialog is open.
#pragma once

#include "engine/desktop/windows.h"
#include "engine/sound/sounds.h"

class c_ED_SoundPreview {
 public:
  // The dialog then calls Tick for WM_TIMER; false = it stays silent. The callback's source is this preview.
  bool Open(s_WND* dialog, t_SNDS_Callback);
  void Close();
  void Tick();

  bool Play(u32 sound, u32 flags);
  void Stop() { playing = 0; }
  bool IsPlaying() const { return playing != 0; }

  // The sounds' callbacks ask this. It notes the end of a sound, and ends one that was stopped or followed by another.
  static bool MayGoOn(u32 query, void* preview, uintptr_t turn);

 private:
  s_WND* window = nullptr;
  c_SNDS_Player* player = nullptr;
  uintptr_t turns = 0;    // sounds that were started
  uintptr_t playing = 0;  // the one among them that may go on
};
