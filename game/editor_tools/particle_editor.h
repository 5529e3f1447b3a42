// Program states for those who make effects and sounds.
#pragma once

#include "base/types.h"

struct s_WND;

enum e_GAM_ParticleMode : u32 { PTCED_ALL = 0, PTCED_SUB_EFFECT = 1, PTCED_NONE = 2, PTCED_VALUE = 3 };

struct s_GAM_ParticleEditor {
  u32 mode = PTCED_ALL;
  u32 effect = 1;  // entry of `teff`
  u32 sub_effect = 0;
  u32 value = 0;
  float speed = 0;  // 0: never entered
  bool repeats = false;
  float timer = 0;
};
extern s_GAM_ParticleEditor GAM_particle_editor;

// Serves "IDD_CHOOSETEFF", which sets `effect` and `sub_effect` at once; ends with 1 for OK, 0 for Cancel.
iptr ED_TEFF_ChooserDlgProc(s_WND* dialog, u32 message, uptr w, iptr l);

void GAM_ParticleEditor_DoTick(float dt);
void GAM_SoundTest_DoTick();
