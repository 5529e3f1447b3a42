/*
 * Holds the program's state, frame clock and frame rate, beginning in the editor.
 */
#include "game/core/frame_time.h"

e_GAM_State GAM_state = GAM_STATE_EDITOR;
s_GAM_FrameTime GAM_time;
s_GAM_FpsStat GAM_fps;

bool GAM_IsGameMode() { return GAM_state == GAM_STATE_GAME; }
