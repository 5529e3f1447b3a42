/*
 * Decides for each frame where the picture is seen from and hands that camera to the renderer.
 * GAM_Camera_Update first settles the view mode, then lets a script or a path take the frame or
 * else fills the camera by the mode, and at last applies visibility, water, sound and the
 * listener. The mode, the watched player and the frames of a jump live in GAM_options and carry
 * over between frames. GAM_Camera_TurnAhead may then turn the finished camera by fresh input, and
 * GAM_Camera_TurnBack must follow it to restore the character's view.
 */
#include "game/characters/camera/camera.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/input/input.h"
#include "engine/physics/geometry.h"
#include "engine/physics/water.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/frame_time.h"
#include "game/core/game_flow.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/core/view_modes.h"
#include "game/level/script_camera.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/level_info.h"
#include "game/scene/lighting.h"
#include "game/weapons/vehicles/seat.h"

I3D_CameraProp GAM_last_camera;
GM_OfLevel<s_GAM_SceneVisibility, GM_SavedIn<SAV_VISIBILITY>> GAM_scene_visibility;
bool GAM_script_camera_used;
s_GAM_EditorView GAM_editor_view;

namespace {
constexpr float FOV = 1.309f;
constexpr float MOUSE_TURN = 0.01f;
constexpr float SURFACE_DISTANCE = 0.12f;  // the camera never sits nearer to a water surface

// The level, its light and the scripts each have a factor, so any of them at 0 would leave nothing
// to see.
float GetFarClip() { return GAM_level_info.GetVisibility() * ED_scene_light.far_clip * GAM_scene_visibility.far_clip; }

// ---- which mode holds, and whom it watches ----

void WatchAfterDeath() {
  GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
  // The own player is copied before he is cleared. Clearing him makes this happen once per death,
  // since KeepOwnMode comes here only while one is set.
  GAM_options.spectator_target = GAM_options.own_player;
  GAM_options.own_player = 0;
  GAM_options.spectator_hold = 4;
  // Show counts these frames down and reports a jump of the camera in each.
  GAM_options.teleport_frames = 4;
  GAM_camera_snap = true;
}

// Who waits for his next life watches his side, also when he has come in the middle of a round or has changed sides,
// and when whom he watched has left. Among blind spectators nobody takes a side to look at it.
bool WatchComrade() {
  const bool has_comrades = GNT_game.IsMultiplayer() && GNT_game.mp_props.team_game && !GNT_IsReplaying();
  const c_GNT_player* const own = has_comrades ? GNT_players->GetLocalNetPlayer() : nullptr;
  // A side above 1 is no team. Whoever has a living character, or sees the end of the round, is
  // not moved to another.
  if (!own || own->info.side > 1 || GNT_players->local_character || GM_hud.IsRoundEndShown()) return false;
  // The setting for blind spectators binds only those who are not in play themselves, the mutator
  // binds all.
  if (GNT_HasMutator("blackdead") || (!own->IsInPlay() && OPT_IsOn("srv.blindspectator"))) return false;
  c_GM_player* comrade;
  // Room for one is enough: the first comrade found will do.
  if (!GNT_players->GetPlayers(&comrade, 1, GNT_FilterSide(own->info.side) | GNT_F_IN_PLAY | GNT_F_NOT_ENEMIES))
    return false;
  GAM_options.spectator_target = comrade->GetNetID();
  GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
  GAM_camera_snap = true;
  return true;
}

void KeepOwnMode() {
  const c_GM_player* character = GNT_players->local_character;
  if (!character) {
    // A player was remembered but his character is gone, so he has just died.
    if (GAM_options.own_player) return WatchAfterDeath();
    if (!WatchComrade()) GAM_options.SetViewMode(GAM_VIEW_FREE);
    return;
  }
  if (const s_GM_veh_seat* seat = character->link.GetSeat()) {
    int mode = GAM_options.GetViewMode();
    // A seat that answers no has put a mode it allows into the variable. The view then jumps there
    // instead of gliding.
    if (!seat->AdjustViewMode(&mode)) {
      GAM_options.SetViewMode(mode);
      GAM_camera_snap = true;
    }
  }
  // Remembered while he lives, for WatchAfterDeath has nobody else to ask.
  if (const c_GNT_player* player = GNT_players->GetLocalNetPlayer()) GAM_options.own_player = player->id;
}

void TurnSpectator() {
  const auto amount = [](u32 control) { return INP_UC_GetStatus(&GAM_controls.ctl[control]); };
  // In a replay the mouse does not turn the view.
  if (!GAM_controls.mouse_look || GNT_IsReplaying()) return;
  GAM_options.spectator_yaw += (amount(CTL_YAW_MINUS) - amount(CTL_YAW_PLUS)) * MOUSE_TURN;
  GAM_options.spectator_pitch += (amount(CTL_PITCH_PLUS) - amount(CTL_PITCH_MINUS)) * MOUSE_TURN;
  // The upper end stays just short of a right angle, which is about 1.57.
  GAM_options.spectator_pitch = std::clamp(GAM_options.spectator_pitch, 0.1f, 1.5f);
}

void ChooseSpectatorTarget() {
  // Left wins when both are pressed.
  int step = INP_UC_GetStatusJustPressed(&GAM_controls.ctl[CTL_LEFT])    ? 1
             : INP_UC_GetStatusJustPressed(&GAM_controls.ctl[CTL_RIGHT]) ? -1
                                                                         : 0;
  if (GNT_HasMutator("blackdead")) step = 0;
  const c_GNT_player* own = GNT_players->GetLocalNetPlayer();
  // Asked even with step 0, so the answer may name another player without a key being pressed.
  const u32 target =
      GAM_Spectator_NextTarget(GAM_options.spectator_target, step, own != nullptr, own ? own->info.side : 0);
  if (target == GAM_options.spectator_target) return;
  GAM_options.spectator_target = target;
  GAM_camera_snap = true;
}

void KeepSpectatorMode(float dt) {
  const c_GNT_player* watched = GNT_players->FindPlayer(GAM_options.spectator_target);
  // Whom one watched has left or died: first a comrade is tried, then the free camera.
  if (!watched || !watched->character || !watched->IsInPlay()) {
    if (!WatchComrade()) GAM_options.SetViewMode(GAM_VIEW_FREE);
    return;
  }
  TurnSpectator();
  GAM_options.spectator_hold -= dt;
  if (GM_flow->CanSwitchSpectatorTarget()) ChooseSpectatorTarget();
  // Looked up again, because the choice above may have changed the target and the old pointer
  // would show the wrong name.
  watched = GNT_players->FindPlayer(GAM_options.spectator_target);
  if (watched && watched->character && !watched->character->IsLocalHuman())
    GM_hud.SetWatchedPlayer(watched->character, false);
}

void KeepMode(float dt) {
  switch (GAM_options.GetViewMode()) {
    case GAM_VIEW_FREE:
    case GAM_VIEW_FIXED:
      // Heights above 90000 come down by 100000, so 100012 becomes 12.
      if (GAM_free_camera.position.z > 90000) GAM_free_camera.position.z -= 100000;
      [[fallthrough]];
    case GAM_VIEW_THIRD_PERSON:
    case GAM_VIEW_FIRST_PERSON:
      // The free modes come here too: a player who has no character may be moved on to a comrade,
      // and one who has a character keeps his mode.
      return KeepOwnMode();
    case GAM_VIEW_SPECTATOR:
      return KeepSpectatorMode(dt);
  }
}

// ---- the camera of this frame ----

bool Orbit() {
  I3D_CameraProp camera;
  // The camera of the editor goes straight to the renderer. Only its far distance is set here, and
  // the rest of the update is skipped.
  if (!GAM_editor_view.orbit || !GAM_editor_view.orbit(&camera)) return false;
  camera.far_ = GetFarClip();
  GAM_Camera_Teleported();
  REN_SetCamera(&camera);
  return true;
}

bool TakeForeignCamera(I3D_CameraProp* camera) {
  // A script goes before a path. Either one replaces the view of the mode for this frame, though
  // the mode itself was settled before.
  if (GAM_TakeScriptCamera(camera)) {
    GAM_script_camera.active = false;  // the script sets it anew for every frame
    REN_GetVideoOpt()->cam_factor = 9;
    // Keeps GAM_Camera_TurnAhead from turning a picture that the player does not steer.
    GAM_script_camera_used = true;
  } else if (!GAM_editor_view.follow_path || !GAM_editor_view.follow_path(camera)) {
    return false;
  }
  GAM_Camera_Teleported();
  return true;
}

void SetFreeView(I3D_CameraProp* camera) {
  camera->pos = GAM_free_camera.position;
  camera->fov = FOV;
  camera->dist_scale = 1;
  camera->scale2 = 1;
  COM_I3DCamera_DirUp_From_RXYZ(GAM_free_camera.pitch, 0, GAM_free_camera.yaw, &camera->dir, &camera->up);
}

void FlyFreeCamera() {
  GAM_Camera_Teleported();
  // While the lock runs the camera stays where it was put. GAM_Camera_Update counts the lock down
  // in every mode.
  if (GAM_free_camera.lock_time <= 0) GAM_FreeCam_DoTick();
}

void SetNoView(I3D_CameraProp* camera) {
  // The mode changes too, so the next frame does not look for the missing character again.
  GAM_options.SetViewMode(GAM_VIEW_FREE);
  FlyFreeCamera();
  SetFreeView(camera);
}

void SetThirdPersonView(I3D_CameraProp* camera, float dt) {
  GAM_Camera_Teleported();
  c_GM_player* character = GNT_players->local_character;
  if (!character) return SetNoView(camera);
  GAM_Camera_ThirdPerson(character, character->view.yaw, 0.3f, dt, camera);
}

void SetSpectatorView(I3D_CameraProp* camera, float dt) {
  GAM_Camera_Teleported();
  const c_GNT_player* watched = GNT_players->FindPlayer(GAM_options.spectator_target);
  if (!watched) return SetNoView(camera);
  // The spectator's yaw is added to that of the watched character, so the camera swings along when
  // he turns.
  if (c_GM_player* character = watched->character)
    return GAM_Camera_ThirdPerson(character, character->view.yaw + GAM_options.spectator_yaw,
                                  GAM_options.spectator_pitch, dt, camera);
  // A watched player without a character gives way to the local one, and without that to the free
  // view.
  SetThirdPersonView(camera, dt);
}

// True: the map view, which has its own distances.
bool SetViewOfMode(I3D_CameraProp* camera, float dt) {
  c_GM_player* character = GNT_players->local_character;
  switch (GAM_options.GetViewMode()) {
    case GAM_VIEW_FREE:
      // With the map open the same keys must not move the free camera behind it.
      if (!GAM_level_bitmap.shown) FlyFreeCamera();
      [[fallthrough]];
    case GAM_VIEW_FIXED:
      if (GAM_level_bitmap.shown) {
        // The free view is only the starting point, from which the map makes its own camera.
        SetFreeView(&GAM_level_bitmap.view);
        GAM_LevelBitmapCam_Update(camera, GAM_time.real_dt);  // the game's stands still in the editor
        return true;
      }
      SetFreeView(camera);
      return false;
    case GAM_VIEW_THIRD_PERSON:
      SetThirdPersonView(camera, dt);
      return false;
    case GAM_VIEW_FIRST_PERSON:
      if (!GAM_options.GetValue() || !character) {
        SetFreeView(camera);
        return false;
      }
      camera->fov = FOV;
      // Cleared at the start of each update, so it holds only when the frame really shows this
      // view.
      GAM_options.first_person = true;
      character->GetViewCamera(camera, true);
      return false;
    case GAM_VIEW_SPECTATOR:
      SetSpectatorView(camera, dt);
      return false;
    default:  // also modes that no build of the game has
      SetNoView(camera);
      return false;
  }
}

// How far one sees in this light, at this place.
void SetVisibility(I3D_CameraProp* camera) {
  // Has to come first: the distances below are read from what it finds for this place.
  GAM_level_info.LookupVisibility(camera->pos.x, camera->pos.y, camera->pos.z);
  camera->near_ = 0.1f;
  camera->far_ = GetFarClip();
  // A copy, so that the factors do not multiply into the scene's own fog frame after frame.
  s_COM_SceneLightFog fog = ED_scene_light.fog;
  fog.start *= GAM_level_info.GetVisibility() * GAM_scene_visibility.fog_start;
  fog.end *= GAM_level_info.GetVisibilityIfEnabled() * GAM_scene_visibility.fog_end;
  COM_REN_SetSceneLightFog(&fog);
}

// Finds the water that the camera is in and keeps it away from the surface.
void SetWater(I3D_CameraProp* camera) {
  camera->water = nullptr;
  GAM_options.hands_offset = 0;
  // Starts 12 cm under the camera, so that a surface just below it is found as well, and reaches
  // up as far as the deepest water of the level.
  const c_Vector3 start = camera->pos - c_Vector3(0, 0, SURFACE_DISTANCE), up{0.001f, 0, GAM_LevelWaterDepth};
  const c_cface* faces[100];
  const u32 count = GAM_LevelWaterDepth > 0 ? WAT_OCT_GetFacesLine(&start, &up, faces, std::size(faces)) : 0;
  for (u32 i = 0; i < count; i++) {
    if (!faces[i]->mat) continue;
    // Each water has its own depth, which may be less than the level's. A surface farther above
    // than that does not cover the camera.
    const c_Vector3 depth{0.001f, 0, faces[i]->mat->water[WAT_DEPTH]};
    float t;
    if (!CALC_InterLineCface(&start, &depth, faces[i], &t)) continue;
    const float below = CALC_DistPointPlane(&camera->pos, faces[i]);
    // Zero or more means that the camera is under the surface.
    if (below >= 0) camera->water = faces[i]->mat;
    if (below >= SURFACE_DISTANCE) return;
    // 5 cm under water the camera is pushed 7 cm down, 5 cm above it 7 cm up: both end 12 cm away.
    // The sign keeps it on its side of the surface, and the hands learn of the same shift.
    GAM_options.hands_offset = below < 0 ? below + SURFACE_DISTANCE : below - SURFACE_DISTANCE;
    camera->pos.z += GAM_options.hands_offset;
    return;
  }
}

void Show(const I3D_CameraProp& camera) {
  GAM_last_camera = camera;
  REN_SetCamera(&camera);
  if (GAM_options.teleport_frames > 0) {
    COM_SPO_CameraTeleported();
    GAM_options.teleport_frames--;
  }
  // Reads the camera back from the renderer, so it has to follow REN_SetCamera.
  GAM_options.UpdateListener(*REN_Get_REN_camera());
  I3D_driver->SetUnderWater(camera.water != nullptr);
}
}  // namespace

void GAM_Camera_Update(float dt) {
  if (GAM_state == GAM_STATE_EDITOR && Orbit()) return;
  GAM_options.first_person = false;
  // Before any camera is taken, since a death or a lost target changes the mode of this very
  // frame.
  KeepMode(dt);
  GAM_free_camera.lock_time -= dt;
  REN_GetVideoOpt()->cam_factor = 1;
  GAM_script_camera_used = false;

  // Starts from the last camera, so whatever a mode does not set keeps its value.
  I3D_CameraProp camera = GAM_last_camera;
  bool map_view = false;
  if (!TakeForeignCamera(&camera)) {
    map_view = SetViewOfMode(&camera, dt);
    if (GAM_TakeScriptCameraFrame()) GAM_Camera_Teleported();
  }
  if (!map_view) SetVisibility(&camera);
  // A screen without height gets a square picture instead of a division by zero.
  camera.aspect = GAM_screen_height > 0 ? GAM_screen_width / GAM_screen_height : 1;
  // May still move the camera, so it comes after the view is complete, and it finds the water that
  // the sound asks for next.
  SetWater(&camera);
  GAM_Camera_UnderwaterSound(camera.water, dt);
  Show(camera);
}

static struct {  // for the picture alone
  c_GM_player* who = nullptr;
  s_GM_pl_view before;
} turned_ahead;

void GAM_Camera_TurnAhead() {
  c_GM_player* const me = GNT_players->local_character;
  s_GM_pl_input input;
  // Only a first person view that runs is turned. With the game halted or a script's camera shown
  // the picture stays as it is.
  if (!GAM_options.first_person || GAM_script_camera_used || !(GAM_time.dt > 0) || !me) return;
  if (me->GetPhase() != e_GM_pl_phase::alive || !me->ReadLook(&input)) return;
  // Stored before Turn changes the view, for this is all that GAM_Camera_TurnBack has to restore
  // it from.
  turned_ahead = {me, me->view};
  me->Turn(input);
  I3D_CameraProp camera = *REN_Get_REN_camera(), turned = camera;
  me->GetViewCamera(&turned, true);
  // Only the direction is taken over. The position stays that of the update, with its shift away
  // from the water, and GAM_last_camera does not learn of the turn.
  camera.dir = turned.dir;
  camera.up = turned.up;
  REN_SetCamera(&camera);
}

// Taking the pointer out empties it, so a second call, or one after a TurnAhead that did nothing,
// changes nothing.
void GAM_Camera_TurnBack() {
  // A script that draws may have taken him out of the game.
  if (c_GM_player* const who = std::exchange(turned_ahead.who, nullptr)) who->view = turned_ahead.before;
}
