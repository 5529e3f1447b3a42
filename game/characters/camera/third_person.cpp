/*
 * Places a camera behind a character or its vehicle, picks whom a spectator watches and changes
 * the sound under water. For each frame the wanted place is found by seat or by a ball swept
 * backwards, drawn in before walls and then approached by a share that depends on the frame time.
 * The smoothed place lives on between frames and travels with whatever carries the character.
 * Lifting the camera over vehicles comes last and stays out of the smoothed state. The water sound
 * keeps its own state, saved on entering and given back on leaving.
 */
#include "game/characters/camera/third_person.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "engine/physics/character_move.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/prone_body.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/spans.h"
#include "game/core/view_modes.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/vehicles/vehicle.h"

bool GAM_camera_snap;

namespace {
// In the vehicle's own axes: 5 back along y and 2 up, about 5.4 from the point looked at.
constexpr c_Vector3 BEHIND_VEHICLE{0, -5, 2};

struct s_Smooth {
  c_Vector3 camera, look;
  s_COL_Carrier on;  // of the one that it watched
  bool begun = false;
};
GM_OfLevel<s_Smooth, GM_NotSaved<"the view settles within a moment">> g_smooth;

// `ratio` and `environment` hold what was set above water, to be restored on leaving. `fade` runs
// on after that until it reaches 0.
struct s_WaterSound {
  bool in_water = false;
  float ratio = 1, fade = 0;
  s_SNDS_Environment environment{};
};
GM_OfLevel<s_WaterSound, GM_NotSaved<"the camera finds the water again">> g_water_sound;

// Takes the first source that exists: the place of the seat kept for the fallen, the seat's own
// camera, the vehicle's root. If none does, `out` keeps the camera and look that the caller put
// in.
void PlaceByVehicle(const c_GM_player& player, const s_GM_veh_seat& seat, s_GAM_3pvPlace* out) {
  out->vehicle = player.link.vehicle ? player.link.vehicle->root : nullptr;
  out->by_vehicle = true;
  if (player.fallen.seat_place) {
    out->look = player.fallen.seat_place->Row(3);
    GAM_MAT_TransformPoint(&out->camera, BEHIND_VEHICLE, *player.fallen.seat_place);
  } else if (seat.camera && seat.camera->pos) {
    seat.camera->pos->GetWorldPos(&out->look);
    seat.camera->pos->LocalToWorld(&out->camera, seat.camera_eye);
  } else if (out->vehicle && out->vehicle->pos) {
    out->vehicle->pos->GetWorldPos(&out->look);
    out->vehicle->pos->LocalToWorld(&out->camera, BEHIND_VEHICLE);
  }
}

// Also before crates, other vehicles and whatever else stands there.
void PullBeforeWalls(s_GAM_3pvPlace* place) {
  const s_sphere ball{place->look, 0.15f};
  const c_Vector3 way = place->camera - place->look;
  float free;
  if (!COL_MoveSphere(&ball, &way, &free, place->vehicle)) return;
  // `free` is the share of the way that the ball can go: 0.4 of 5 metres leaves the camera 2
  // metres from the look point. With no room at all, a camera by a vehicle falls back to the look
  // point, while one on foot stays where its own sweep ended.
  if (free > 0 || place->by_vehicle) place->camera = place->look + way * std::max(free, 0.0f);
}

// Between seats, steering wheel and windscreen nothing stops the camera: it goes over a vehicle like over a hill.
void RiseOverVehicles(c_Vector3* camera) {
  constexpr float FOOT = 0.8f, CREW = 1.4f;  // metres beside the vehicle where the hill begins, and above its body
  for (u32 i = 0; i < GM_vehicles.Count(); i++) {
    const s_NOD* const root = GM_vehicles.Get(i)->root;
    if (!root || !root->pos || !root->phs || !root->phs->design) continue;
    c_Vector3 size;
    COM_Tesmor_GetBboxSize(root->phs->design, &size);
    const c_Matrix& place = *root->pos->GetWorldMatrixPtr();
    const c_Vector3 from = *camera - place.Row(3);
    // How far the camera is outside the box on the farther of the two sides, negative above or
    // within it. Halving the size takes the root's origin as the middle of the box.
    const float beside = std::max(std::fabs(from.Dot(place.Row(0))) - size.x / 2,  //
                                  std::fabs(from.Dot(place.Row(1))) - size.y / 2);
    const float top = size.z / 2 + CREW;
    // Flat up to 0.4 metres beside the box, then falling: a vehicle 2 metres high has a top of
    // 2.4, and 0.6 metres beside it the hill is 1.2. From 1.2 metres on the hill lies at or below
    // -top, so the next test drops distant vehicles without measuring distance.
    const float hill = top * std::min(2 - 2 * beside / FOOT, 1.0f);
    if (from.z < -top || from.z >= hill) continue;
    const s_sphere ball{*camera, 0.15f};
    const c_Vector3 up(0, 0, hill - from.z);
    float free = 1;
    // Nothing in the way means the full rise. Otherwise a roof above stops the camera, which then
    // stays lower than the hill.
    if (!COL_MoveSphere(&ball, &up, &free, root)) free = 1;
    *camera += up * std::max(free, 0.0f);
  }
}
}  // namespace

void GAM_Camera_3pv(c_GM_player* player, const c_Matrix& rotation, float distance, s_GAM_3pvPlace* out) {
  // In a seat neither `rotation` nor `distance` counts.
  if (const s_GM_veh_seat* seat = player->link.GetSeat()) return PlaceByVehicle(*player, *seat, out);
  if (player->GetPhase() == e_GM_pl_phase::alive) {
    player->GetSightPos(&out->look);
  } else {
    if (!player->GetWorldHipsPos(&out->look)) player->GetBodyPos(&out->look);
    // The hips of a fallen character lie near the ground; the lift keeps the look point and the
    // start of the sweep off it.
    out->look.z += 0.3f;
  }
  static s_COL_obj* const ball = COL_OBJ_Create(0.2f);
  const c_Vector3 way = -GAM_MAT_TransformVector({0, distance > 0 ? distance : 2, 0}, rotation);
  s_COL_past_info contacts;
  COL_OBJ_SetPos(ball, &out->look);
  COL_OBJ_SetDir(ball, &way);
  COL_OBJ_DoTick(ball, 1, player->collision.shape, &contacts, true);
  COL_OBJ_GetPos(ball, &out->camera);
}

// Tries eight yaws 45 degrees apart, relative to the character's own, and stores the roomiest as
// an offset from it. A later side must win by 0.1 metres: with rooms of 1.0, 1.05 and 1.2 the
// first is taken, the second passed over, the third taken. Among equal sides the view from behind
// therefore stays.
void GAM_Camera_SeeFallen(c_GM_player* player) {
  constexpr int SIDES = 8;
  float most = 0;
  GAM_options.spectator_pitch = 0.7f;
  for (int side = 0; side < SIDES; side++) {
    const float yaw = TWO_PI / SIDES * static_cast<float>(side);
    c_Matrix rotation;
    GAM_MAT_FromEuler(&rotation, GAM_options.spectator_pitch, 0, player->view.yaw + yaw);
    s_GAM_3pvPlace place;
    GAM_Camera_3pv(player, rotation, 0, &place);
    PullBeforeWalls(&place);
    const float room = place.camera.Dist(place.look);
    if (room < most + 0.1f) continue;
    most = room;
    GAM_options.spectator_yaw = yaw;
  }
}

void GAM_Camera_ThirdPerson(c_GM_player* player, float yaw, float pitch, float dt, I3D_CameraProp* camera) {
  c_Matrix rotation;
  GAM_MAT_FromEuler(&rotation, pitch, 0, yaw);
  // The smoothed points move with the carrier first, or the view would trail behind a character on
  // something that moves. The old carrier is needed for this, so `on` changes only afterwards.
  for (c_Vector3* const at : {&g_smooth.camera, &g_smooth.look})
    COL_TakeAlong(g_smooth.on, player->footing.carrier, at);
  g_smooth.on = player->footing.carrier;
  // Starts from the smoothed points, so that a vehicle which yields no place leaves the view where
  // it is.
  s_GAM_3pvPlace place{g_smooth.camera, g_smooth.look};
  GAM_Camera_3pv(player, rotation, 0, &place);
  PullBeforeWalls(&place);
  // A place that is no number must not enter the smoothed ones, which would keep it for good.
  if (!IsFinite(place.camera) || !IsFinite(place.look)) {
    place.camera = g_smooth.camera;
    place.look = g_smooth.look;
  }

  if (!std::exchange(g_smooth.begun, true)) GAM_camera_snap = true;  // it would come from the middle of the level
  // At 60 frames per second and a rate of 5 the camera goes a twelfth of the remaining way. The
  // limit of 1 keeps a frame longer than 0.2 seconds from overshooting.
  const float share = GAM_camera_snap ? 1 : std::min(dt * place.rate, 1.0f);
  GAM_camera_snap = false;
  g_smooth.camera += (place.camera - g_smooth.camera) * share;
  g_smooth.look += (place.look - g_smooth.look) * share;
  camera->pos = g_smooth.camera;
  // Only this frame's camera is raised. In g_smooth the lift would feed into the next frame's
  // gliding. The direction is computed after it, so the look point stays in the middle of the
  // picture.
  RiseOverVehicles(&camera->pos);
  const c_Vector3 view = g_smooth.look - camera->pos;
  camera->fov = 1.309f;
  camera->dist_scale = 1;
  camera->scale2 = 1;
  COM_I3DCamera_DirUp_From_RXYZ(-std::atan2(view.z, std::hypot(view.x, view.y)), 0, std::atan2(-view.x, view.y),
                                &camera->dir, &camera->up);
  REN_LookThroughLeaves(*camera, g_smooth.look);
}

// Returns `current` if no game runs or nobody fits. Step 0 turns into step 1 when the watched
// player is gone or, with `same_side`, has changed sides.
u32 GAM_Spectator_NextTarget(u32 current, i32 step, bool same_side, u32 side) {
  if (!GNT_game.IsRunning()) return current;
  if (step == 0) {
    const c_GNT_player* watched = GNT_players->FindPlayer(current);
    if (watched && (!same_side || watched->info.side == side)) return current;
    step = 1;
  }
  constexpr u32 ANY_STATE = GNT_F_IN_PLAY | GNT_F_DEAD | GNT_F_COMA;
  c_GM_player* players[128];
  const u32 filter = same_side ? GNT_FilterSide(side) | ANY_STATE | GNT_F_NOT_ENEMIES : ANY_STATE;
  const i32 count = static_cast<i32>(GNT_players->GetPlayers(players, std::size(players), filter));
  if (!count) return current;
  i32 next = step;
  for (i32 i = 0; i < count; i++)
    if (players[i]->GetNetID() == current) next = i + step;
  // Beyond either end the choice goes to the other: of five players, 4 is followed by 0, and 0
  // stepping back leads to 4.
  if (next >= count) next = 0;
  if (next < 0) next = count - 1;
  return players[next]->GetNetID();
}

void GAM_Camera_UnderwaterSound(const void* water, float dt) {
  constexpr u32 UNDER_WATER = 22;
  auto& sound = g_water_sound;
  if ((water != nullptr) == sound.in_water) {
    // Three per second: the fade runs from end to end in a third of a second.
    sound.fade = std::clamp(sound.fade + (water ? 3 : -3) * dt, 0.0f, 1.0f);
    s_SNDS_Environment now;
    SNDS_GetEnvironment(&now);
    if (water && now.a != UNDER_WATER) {  // the room above is told on and on
      sound.environment = now;
      SNDS_SetEnvironment(UNDER_WATER, 0, 1);
    }
    return;
  }
  sound.in_water = water != nullptr;
  if (!water) {
    SNDS_SetHearableRatio(sound.ratio);
    SNDS_SetEnvironment(sound.environment.a, sound.environment.b, sound.environment.blend);
    COM_SndExt_PlayerFade_SetInWater(1, 0.4f);
    return;
  }
  sound.ratio = SNDS_GetHearableRatio();
  // The present values must be read before the underwater ones are set below, or leaving the water
  // would restore those.
  SNDS_GetEnvironment(&sound.environment);
  sound.fade = std::max(sound.fade, 0.1f);  // the sound may still fade out from the last time
  SNDS_SetHearableRatio(0.3f * sound.ratio);
  SNDS_SetEnvironment(UNDER_WATER, 0, 1);
  COM_SndExt_PlayerFade_SetInWater(0.5f, 0.4f);
  // The address of the state marks the sound's owner. A loop that still fades out from the last
  // dive is found by it and not started a second time.
  if (const i32 loop = static_cast<const c_COM_ColMat*>(water)->water_sound; loop && !PLT_SND_IsOwnerPlaying(&sound))
    SNDS_PlaySound(COM_SndExt_GetPlayer(SND_BODY), static_cast<u32>(loop),
                   COM_SndCtrl_Create(nullptr, SND_CTRL_GLOBAL_VOLUME, 0), SND_CTRL_GLOBAL_VOLUME, &sound,
                   SNDS_OWN_VOLUME | SNDS_PRIO_OWN_HEAD, nullptr, 0);
}

float GAM_GetUnderwaterFade() { return g_water_sound.fade; }
