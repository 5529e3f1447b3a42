/*
 * Draws a model on its own, outside the scene: a chosen animation first moves its parts, then the
 * whole is placed, turned to the camera and scaled by distance, and only after that its sectors
 * are updated and it is rendered.
 */
#include "game/characters/body/posed_model.h"

#include <algorithm>
#include <cmath>

#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/characters/anim/manm.h"

static void Pose(s_NOD* model, c_MANM_Animation* animation, float time) {
  for (u32 track = 0; track < animation->GetCount(); track++) {
    s_NOD* part = BES_GetNod(model, animation->GetTrackName(track));
    c_Matrix place;
    float fov;
    // Tracks without a matching part are passed over.
    if (part && part->pos && animation->SetMatrixAtTime(track, time, &place, &fov, MANM_MATRIX_ALL))
      BES_POS_FillMoveFromMatrix(part->pos, &place);
  }
}

void GAM_PL_RenderPreview(const s_GM_PreviewRec& record, s_NOD* model, c_MANM_Animation* const animations[2],
                          const c_Vector3& place) {
  if (!model || !model->pos) return;
  if (record.kind && animations[record.kind - 1]) Pose(model, animations[record.kind - 1], record.time);
  const c_Vector3 to_camera = REN_Get_REN_camera()->pos - place;
  model->pos->SetPos(place);
  model->pos->SetRot(0, 0, std::atan2(to_camera.x, to_camera.y));
  constexpr float NEAR = 6, FAR = 15;  // metres: nearer and farther it looks as large as there
  // From 6 to 15 m the scale is 1. At 3 m it is 0.5 and at 30 m it is 2, which keeps the size on
  // the screen constant there.
  const float distance = to_camera.Length(), scale = std::max(distance / FAR, std::min(distance / NEAR, 1.0f));
  model->pos->SetScale(scale, scale, scale);
  BES_UpdateSecList(model);
  BES_RenderNOD(model, HIDE_HELPERS);
}
