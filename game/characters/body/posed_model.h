// Models outside the scene that key frames move: marks in the world, props of the menus.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_MANM_Animation;
struct s_NOD;

struct s_GM_PreviewRec {
  u32 kind = 0;    // which of two animations runs, 1 or 2; 0: the model stays as it is
  float time = 0;  // seconds in it
};
inline void GAM_PL_ClearPreview(s_GM_PreviewRec* record) { *record = {}; }

// The model faces the camera and stays large enough to be seen from afar. The model and the animations may be null.
void GAM_PL_RenderPreview(const s_GM_PreviewRec& record, s_NOD* model, c_MANM_Animation* const animations[2],
                          const c_Vector3& place);
