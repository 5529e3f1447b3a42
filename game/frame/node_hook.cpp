// What the engine asks the game about scene nodes, and lets it draw among them.
#include "game/frame/node_hook.h"

#include "engine/render/effects.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "game/core/measured.h"
#include "game/editor/view/node_drawing.h"
#include "game/level/ground_effects.h"
#include "game/level/level.h"
#include "game/level/physics/glass.h"
#include "game/net/core/network_game.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/special_objects.h"
#include "game/scene/vegetation/vegetation.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"

namespace {

// Lets pointers pass through the callback's one integer result; UD_DRAW_GROUND_EFFECT uses it the
// other way round, to get numbers out of pointer arguments.
uptr Answer(const void* p) { return reinterpret_cast<uptr>(p); }

// ---- panes that something ran into ----

c_Vector3 CentreOfMass(s_NOD* nod, s_NOD* place) {
  // The centre is kept in the node's own space, so the result depends on whose position places it:
  // HitFragment pairs the pane's centre with the other node's position.
  c_Vector3 at;
  place->pos->LocalToWorld(&at, nod->phs->com);
  return at;
}

// Breaks nothing itself but hands an event to the level's destructibles. The last check also fills
// the event's state, and a pane that has none is passed over.
void HitPane(s_NOD* pane) {
  s_GAM_DSTR_Event event;
  if (!GM_level.destructibles || !pane || !pane->phs || !COM_Tesmor_GetState(pane, &event.state)) return;
  event.kind = DSTR_BREAK_PANE;
  event.fragment = pane;
  event.point = CentreOfMass(pane, pane);
  GM_level.destructibles->AddEvent(event);
}

// A null pane chooses the case. With a pane, the other node's velocity becomes the push; without
// one, the other node itself is released and the event's state isn't filled in.
void HitFragment(s_NOD* pane, s_NOD* other) {
  s_GAM_DSTR_Event event;
  if (!GM_level.destructibles || !other) return;
  if (pane) {
    if (!pane->phs || !other->pos || !COM_Tesmor_GetState(other, &event.state)) return;
    event.kind = DSTR_HIT;
    event.pane = pane;
    event.point = CentreOfMass(pane, other);
    event.push = event.state.lin_vel;
  } else {
    if (!other->parent) return;
    event.kind = DSTR_RELEASE;
    event.fragment = other;
    event.point = CentreOfMass(other, other);
    event.knock_out_radius = 0;
  }
  GM_level.destructibles->AddEvent(event);
}

// ---- what is drawn after the scene, each kind a little nearer than what lies under it ----

void DrawLate() {
  // Each factor applies to the untouched copy, so they don't multiply up: a far plane of 1000
  // becomes 1500, 1600, 1700 and 1750. In an ordinary perspective projection a larger far value
  // makes the depth of the same point slightly smaller, which lifts a pass above its surface.
  I3D_CameraProp camera = *REN_Get_REN_camera();
  const I3D_CameraProp own = camera;
  const auto pass = [&](u32 section, float far_factor, auto draw) {
    if (far_factor > 0) {
      camera.far_ = own.far_ * far_factor;
      REN_SetCamera(&camera);
    }
    GAM_Measured(section, draw);
  };
  pass(PROF_SCORCHES_DRAWN, 1.5f, [] { GM_weapons.RenderScorches(); });
  pass(PROF_BLOOD_DRAWN, 1.6f, [] { COM_BLOODMNG_Render(); });
  // Zero keeps the camera of the blood pass, at 1.6, so moving this line would change its depth.
  pass(PROF_SHOT_MARKS_DRAWN, 0, [] { GM_weapons.RenderMarks(); });
  if (GNT_main.client) pass(PROF_CHARACTERS_SHADOWS, 1.7f, [] { GNT_main.client->RenderPlayerEffects(); });
  pass(PROF_VEHICLES_SHADOWS, 1.75f, [] { GM_vehicles.RenderShadows(); });
  // Otherwise whatever is drawn next would keep the far plane of the last pass.
  REN_SetCamera(&own);
}

}  // namespace

uptr GAM_UDNOD_Callback(s_NOD* nod, u32 operation, void* data) {
  // Runs before the switch, so on UD_RELEASE it comes ahead of the release of the node's data.
  // What nod and data hold depends on the operation: nod may be null or a mere number.
  ED_UDNOD_Follow(nod, operation, data);
  switch (operation) {
    case UD_CREATE:
      GAM_UDNOD_CreateData(nod);
      break;
    case UD_NAME:
      return Answer(GAM_UDNOD_GetName(nod));
    case UD_FILL_CFACES:
      GAM_UDNOD_FillFaces(nod);
      break;
    case UD_RELEASE:
      GAM_UDNOD_ReleaseData(nod);
      break;
    case UD_COPY:
      return GAM_UDNOD_CopyData(nod, static_cast<const s_NOD*>(data));
    case UD_RESOLVE: {
      const auto* ref = static_cast<const s_NodRef*>(data);
      return Answer(ref->entity < ED_ent_list.count ? ED_ent_list.GetSubEntity(ref->entity, ref->id) : nullptr);
    }
    case UD_IS_SPECIAL_HIDDEN:
      return static_cast<uptr>(ED_SpecialObj_IsKindHidden(nod));
    case UD_DRAW:
      if (!nod) GAM_GROW_DrawInstance(static_cast<const s_REN_Special*>(data));
      break;
    case UD_GET_GRASS:
      return Answer(GAM_level_grass);
    case UD_LATE_PASSES:
      DrawLate();
      break;
    case UD_DRAW_GROUND_EFFECT: {
      const uptr type = Answer(nod);  // a number in place of a node
      if (type < GEFF_TYPES) GAM_geff[type].DrawInstance(static_cast<u32>(Answer(data)));
      break;
    }
    case UD_HIT_PANE:
      HitPane(nod);
      break;
    case UD_HIT_FRAGMENT:
      HitFragment(nod, static_cast<s_NOD*>(data));
      break;
    case UD_LOAD_PATH:
      GAM_EVENT_LoadPath(static_cast<s_BES_Event*>(data));
      break;
    case UD_FREE_PATH:
      GAM_EVENT_FreePath(static_cast<s_BES_Event*>(data));
      break;
    default:
      break;
  }
  // Work done, an unknown operation and a null answer all look the same to the caller.
  return 0;
}
