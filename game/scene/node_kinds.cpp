#include "game/scene/node_kinds.h"

#include "base/format.h"
#include "engine/render/effects.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node_geometry.h"
#include "game/characters/player_script.h"
#include "game/core/breadcrumb.h"
#include "game/core/level_folder.h"
#include "game/core/running_game.h"
#include "game/editor/modes.h"
#include "game/editor/nodes.h"
#include "game/editor/scene_queries.h"
#include "game/editor/settings.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/level/ground_effects.h"
#include "game/level/level.h"
#include "game/level/physics/glass.h"
#include "game/level/save_game.h"
#include "game/net/core/network_game.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/camera_paths/camera_paths.h"
#include "game/scene/entity_list.h"
#include "game/scene/level_info.h"
#include "game/scene/sector_sounds.h"
#include "game/scene/special_objects.h"
#include "game/scene/vegetation/vegetation.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"

namespace {

template <class T>
T* Data(const s_NOD* nod) {
  return static_cast<T*>(nod->data);
}

uptr Answer(const void* p) { return reinterpret_cast<uptr>(p); }

// ---- kind data ----

void CreateData(s_NOD* nod) {
  switch (nod->kind) {
    case UDK_PLAYER:
      nod->data = new s_GAM_PlayerNod;
      break;
    case UDK_FAUNA:
      nod->data = new s_GAM_FaunaNod;
      break;
    case UDK_MP_HELPER:
      nod->data = new s_GAM_MpHelperNod;
      break;
    case UDK_RESPAWN_POINT:
      nod->value = 0xFFFFFFFF;
      break;
    case UDK_SPECTATOR_CAMERA:
      nod->data = new s_GAM_CameraNod;
      break;
    default:
      break;
  }
}

void ReleaseData(s_NOD* nod) {
  switch (nod->kind) {
    case UDK_PLAYER:
      delete Data<s_GAM_PlayerNod>(nod);
      break;
    case UDK_FAUNA:
      delete Data<s_GAM_FaunaNod>(nod);
      break;
    case UDK_MP_HELPER:
      delete Data<s_GAM_MpHelperNod>(nod);
      break;
    case UDK_SPECTATOR_CAMERA:
      delete Data<s_GAM_CameraNod>(nod);
      break;
    case UDK_AIA_VERTEX:
      GAM_ED_AIARRAY_Manager(AIA_COMMAND_VERTEX_DELETED, nod, nullptr);
      break;
    case UDK_AIA_POLY:
      GAM_ED_AIARRAY_Manager(AIA_COMMAND_POLY_DELETED, nod, nullptr);
      break;
    default:
      break;
  }
  nod->data = nullptr;
}

uptr CopyData(s_NOD* copy, const s_NOD* source) {
  copy->dup_src = nullptr;
  switch (copy->kind) {
    case UDK_PLAYER:
      copy->data = new s_GAM_PlayerNod(*Data<s_GAM_PlayerNod>(source));
      break;
    case UDK_FAUNA:
      copy->data = new s_GAM_FaunaNod(*Data<s_GAM_FaunaNod>(source));
      break;
    case UDK_MP_HELPER:
      copy->data = new s_GAM_MpHelperNod(*Data<s_GAM_MpHelperNod>(source));
      break;
    case UDK_RESPAWN_POINT:
      copy->value = source->value;
      break;
    case UDK_SPECTATOR_CAMERA:
      copy->data = new s_GAM_CameraNod(*Data<s_GAM_CameraNod>(source));
      break;
    case UDK_AIA_POLY:
      GAM_ED_AIARRAY_Manager(AIA_COMMAND_POLY_DUPLICATED, const_cast<s_NOD*>(source), copy);
      return 1;
    default:
      break;
  }
  return 0;
}

void FillFaces(s_NOD* nod) {
  switch (nod->kind) {
    case UDK_PLAYER:
      return BES_NOD_DUM_Fill_nod_cface(nod, 0.25f);
    case UDK_FAUNA:
    case UDK_MP_HELPER:
    case UDK_RESPAWN_POINT:
      return BES_NOD_DUM_Fill_nod_cface(nod, 0.4f);
    case UDK_SPECTATOR_CAMERA:
      return BES_NOD_LvlCamera_Fill_nod_cface(nod, 0.8f);
    case UDK_NORTHSTAR:
      return BES_NOD_Northstar_Fill_nod_cface(nod, 1);
    case UDK_AIA_VERTEX:
      return BES_NOD_DUM_Fill_nod_cface(nod, 0.1f);
    default:
      break;
  }
}

// ---- entities ----

const c_ED_entity* EntityOf(const s_NOD* nod) {
  i32 index = ED_ent_list.FindEntityOfNod(nod);
  if (index < 0) index = ED_GetEntityIndexOfNod(nod);
  return index > 0 ? ED_ent_list.Get(static_cast<u32>(index)) : nullptr;
}

uptr GetEntityBox(s_NOD* nod, c_Vector3* corners) {
  const i32 index = ED_GetEntityIndexOfNod(nod);
  c_ED_entity* entity = index > 0 ? ED_ent_list.Get(static_cast<u32>(index)) : nullptr;
  if (!entity || !entity->nod) return 0;
  entity->UpdateBounds();
  if (!entity->bounds) return 0;
  ED_ENT_GetBoxCorners(entity->bounds.get(), entity->nod, corners);
  return Answer(corners);
}

uptr IsSelected(const s_NOD* nod) {
  const i32 index = ED_GetEntityIndexOfNod(nod);
  return index > 0 && ED_ent_list.IsSelected({static_cast<u32>(index), nullptr});
}

// ---- panes that something ran into ----

c_Vector3 CentreOfMass(s_NOD* nod, s_NOD* place) {
  c_Vector3 at;
  place->pos->LocalToWorld(&at, nod->phs->com);
  return at;
}

void HitPane(s_NOD* pane) {
  s_GAM_DSTR_Event event;
  if (!GM_level.destructibles || !pane || !pane->phs || !COM_Tesmor_GetState(pane, &event.state, 1)) return;
  event.kind = DSTR_BREAK_PANE;
  event.fragment = pane;
  event.point = CentreOfMass(pane, pane);
  GM_level.destructibles->AddEvent(event);
}

void HitFragment(s_NOD* pane, s_NOD* other) {
  s_GAM_DSTR_Event event;
  if (!GM_level.destructibles || !other) return;
  if (pane) {
    if (!pane->phs || !other->pos || !COM_Tesmor_GetState(other, &event.state, 1)) return;
    event.kind = DSTR_HIT;
    event.pane = pane;
    event.point = CentreOfMass(pane, other);
    event.push = event.state.linVel;
  } else {
    if (!other->parent) return;
    event.kind = DSTR_RELEASE;
    event.fragment = other;
  }
  GM_level.destructibles->AddEvent(event);
}

// ---- what is drawn after the scene, each kind a little nearer than what lies under it ----

void DrawLate() {
  I3D_CameraProp camera = *REN_Get_REN_camera();
  const I3D_CameraProp own = camera;
  const auto pass = [&](u32 section, float far_factor, auto draw) {
    if (far_factor > 0) {
      camera.far_ = own.far_ * far_factor;
      REN_SetCamera(&camera);
    }
    GAM_Measured(section, draw);
  };
  pass(4107, 1.5f, [] { GM_weapons.RenderScorches(); });
  pass(4105, 1.6f, [] { COM_BLOODMNG_Render(); });
  pass(4106, 0, [] { GM_weapons.RenderMarks(); });
  if (GNT_main.client) pass(4110, 1.7f, [] { GNT_main.client->RenderPlayerEffects(); });
  pass(4128, 1.75f, [] { GM_vehicles.RenderShadows(); });
  REN_SetCamera(&own);
}

void LoadPath(s_BES_Event* event) {
  if (event->anim || event->path.empty()) return;
  event->anim = CAM_ANM_Load(FMT_Text("%s\\%s", GAM_GetLevelSubDir(), event->path).c_str());
}

void FreePath(s_BES_Event* event) {
  CAM_ANM_Free(event->anim);
  event->anim = nullptr;
}

}  // namespace

const char* GAM_UDNOD_GetName(const s_NOD* nod) {
  static constexpr const char* names[] = {"Player",           "Fauna",     "MP helper",  "Respawn point",
                                          "Spectator camera", "Northstar", "AIA vertex", "AIA poly"};
  const u32 i = nod->kind - UDK_PLAYER;
  return i < std::size(names) ? names[i] : "UD unknown";
}

uptr GAM_UDNOD_Callback(s_NOD* nod, u32 operation, void* data) {
  switch (operation) {
    case UD_CREATE:
      CreateData(nod);
      break;
    case UD_NAME:
      return Answer(GAM_UDNOD_GetName(nod));
    case UD_FILL_CFACES:
      FillFaces(nod);
      break;
    case UD_RELEASE:
      ReleaseData(nod);
      break;
    case UD_DRAW:
      if (nod)
        GAM_UDNOD_Draw(nod);
      else
        GAM_GROW_DrawInstance(static_cast<const s_REN_Special*>(data));
      break;
    case UD_COPY:
      return CopyData(nod, static_cast<const s_NOD*>(data));
    case UD_DRAW_CARTRIDGES:
      GM_weapons.RenderCartridges();
      break;
    case UD_RESOLVE: {
      const auto* ref = static_cast<const s_NodRef*>(data);
      return Answer(ref->entity < ED_ent_list.count ? ED_ent_list.GetSubEntity(ref->entity, ref->id) : nullptr);
    }
    case UD_MARK_PASS:
      GAM_Mark(1803);
      GAM_Measured(4119, [] {});
      GAM_Mark(1804);
      break;
    case UD_LATE_PASSES:
      DrawLate();
      break;
    case UD_DRAW_GROUND_EFFECT: {
      const uptr type = Answer(nod);  // a number in place of a node
      if (type < GEFF_TYPES) GAM_geff[type].DrawInstance(static_cast<u32>(Answer(data)));
      break;
    }
    case UD_DRAW_SELECTED:
      GAM_UDNOD_DrawSelected(nod);
      break;
    case UD_PROGRESS_TEXT:
      ED_STBAR_SetProgressText(static_cast<const char*>(data));
      break;
    case UD_ENTITY_CREATED:
      *static_cast<u32*>(data) = ED_selection_changed;
      break;
    case UD_ENTITY_NAME: {
      const c_ED_entity* entity = EntityOf(nod);
      *static_cast<const char**>(data) = entity && entity->nod ? entity->nod->dev_name : nullptr;
      break;
    }
    case UD_IS_SPECIAL_HIDDEN:
      return static_cast<uptr>(ED_SpecialObj_IsKindHidden(nod));
    case UD_DRAW_HELPER_RING:
      GAM_UDNOD_DrawHelperRing(reinterpret_cast<c_POS*>(nod), *static_cast<const float*>(data));
      break;
    case UD_DRAW_SPECIAL:
      ED_SpecialObj_DrawHelpers(nod);
      break;
    case UD_GET_GRASS:
      return Answer(GAM_level_grass);
    case UD_BUILD_SOUND_SECTORS:
      return static_cast<uptr>(GAM_SNDSEC_BuildScene(static_cast<s_ISNDSEC_scene*>(data)));
    case UD_IS_HIDDEN:
      return static_cast<uptr>(ED_IsNodeKindHidden(nod));
    case UD_GET_WATER_FOG:
      *static_cast<float*>(data) = GAM_LevelWaterDepth;
      break;
    case UD_HIT_PANE:
      HitPane(nod);
      break;
    case UD_HIT_FRAGMENT:
      HitFragment(nod, static_cast<s_NOD*>(data));
      break;
    case UD_LOAD_PATH:
      LoadPath(static_cast<s_BES_Event*>(data));
      break;
    case UD_DRAW_PATH:
      if (IsSelected(nod)) LoadPath(static_cast<s_BES_Event*>(data));  // in the editor nobody has yet
      GAM_UDNOD_DrawPath(*static_cast<const s_BES_Event*>(data));
      break;
    case UD_FREE_PATH:
      FreePath(static_cast<s_BES_Event*>(data));
      break;
    case UD_GET_ENTITY_BOX:
      return GetEntityBox(nod, static_cast<c_Vector3*>(data));
    case UD_IS_SELECTED:
      return IsSelected(nod);
    case UD_READ_SAVED_REF: {
      auto* ref = static_cast<s_GAM_SavedRef*>(data);
      ref->nod = GAM_SAV_GetNod(ref->data, ref->position);
      return Answer(ref->nod);
    }
    default:
      break;
  }
  return 0;
}

// ---- for the game's start ----

static void AddPlayers(s_NOD* nod) {
  if (nod->kind == UDK_PLAYER && nod->data && Data<s_GAM_PlayerNod>(nod)->script[0])
    GM_PL_scripts.Add(Data<s_GAM_PlayerNod>(nod)->script, nod);
  for (s_NOD* child : nod->children) AddPlayers(child);
}

void GAM_InitScenePlayers(int force) {
  if (!(force || ED_settings.create_players) || !(GNT_game.roles & GNT_ROLE_SERVER)) return;
  AddPlayers(ED_ent_list.root_nod);
}

u32 GAM_UDNOD_GetPolyVertexPositions(const s_NOD* poly, c_Vector3* out) {
  u32 n = 0;
  if (poly->kind != UDK_AIA_POLY || !poly->data) return 0;
  for (u32 vertex : Data<s_AIA_PolyData>(poly)->vertices)
    if (const s_NOD* nod = ED_ent_list.GetNod(vertex); nod && nod->pos) nod->pos->GetWorldPos(&out[n++]);
  return n;
}

c_Vector3 s_GAM_HelperPoint::GetWorld() {
  if (flags & 4 || (pos && pos->IsDirtyUp())) {
    world = local;
    if (pos) pos->LocalToWorld(&world, local);
    flags &= ~4u;
  }
  return world;
}
