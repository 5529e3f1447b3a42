/*
 * Runs the muzzle flash of a weapon: GAM_WEAP_BES_AddFlash gathers the flash nodes of a model into
 * a view, Start rolls the look of one flash, Tick wears it down and Show puts it on the nodes of
 * one view. A view has to be filled before Start, which picks one of its nodes by their count. The
 * other rolls are shared, so all views show the same turn and size.
 */
#include <algorithm>

#include "base/random.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/weapons/weapon.h"

void GAM_WEAP_BES_AddFlash(s_NOD* model, c_GM_WeapFlash::s_View* view) {
  if (COM_TXT_strings_same_len(model->dev_name, "flash", 5)) {
    if (view->count == c_GM_WeapFlash::OBJECTS) {
      LG(LOG_WARNING, "GAM_WEAP_BES_AddFlash: max flash count reached");
      return;
    }
    view->objects[view->count++] = model;
  }
  for (s_NOD* const child : model->children) GAM_WEAP_BES_AddFlash(child, view);
}

void c_GM_WeapFlash::Start(float seconds, float turn_step) {
  starts = 1;
  time = length = seconds;
  fade = 1 + GAM_FRandSym(0.1f);
  jitter = 1 + GAM_FRandSym(0.1f);
  size = 1 + GAM_FRandSym(0.2f);
  rotation = static_cast<float>(crt_rand()) * turn_step;
  for (s_View& view : views) view.chosen = view.count > 1 ? static_cast<u32>(crt_rand()) % view.count : 0;
}

// The first tick after Start takes no time off, so that even a flash shorter than a frame can show
// at full strength.
void c_GM_WeapFlash::Tick(float dt) {
  if (starts) {
    starts = 0;
  } else if (time > 0 && time <= length) {
    time -= dt * fade;
  }
}

void c_GM_WeapFlash::Show(u32 number) {
  const s_View& view = views[number];
  if (!view.on) return;
  for (u32 i = 0; i < view.count; i++) {
    s_NOD* const nod = view.objects[i];
    if (time <= 0 || i != view.chosen) {
      nod->flags |= NF_HIERARCHY_OFF;
      continue;
    }
    nod->flags &= ~NF_HIERARCHY_OFF;
    // With 0.05 of 0.1 seconds left this is 0.5: half the size, and an alpha of 127.
    const float left = starts || length <= 0 ? 1 : std::min(time / length, 1.0f);
    if (nod->pos && nod->pos->transform) {
      const float scale = left * jitter * size;
      const c_Vector3 turned = nod->pos->transform->rotation;
      nod->pos->SetScale(scale, scale, scale);
      nod->pos->SetRot(turned.x, rotation, turned.z);
    }
    if (!nod->obj) continue;
    if (number == THIRD_PERSON) nod->obj->flags |= I3D_OBJ_VERTEX_COLOURS;
    if (nod->kind == NK_OBJECT) nod->obj->alpha = static_cast<u32>(left * 255);
  }
}
