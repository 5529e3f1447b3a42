// The camera behind the character's eyes.
#include "engine/render/scene_draw.h"
#include "engine/scene/ladders.h"
#include "game/characters/player.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float DEAD_FOV = 1.308997f, HEAD_FOV = 1.3089969f, MOVE_FOV = 1.309f;

// Leaves the field of view alone, so the caller must hand in a camera whose fov is set afresh:
// GetViewCamera multiplies it by the zoom, and a reused one would be scaled again with each call.
void SetLivingCamera(c_GM_player* p, I3D_CameraProp* camera) {
  c_Vector3 angles, shake, sway;
  p->GetWorldViewPos(&camera->pos, &angles);
  p->view.shake.GetOffset(&shake);
  p->GetAimSwayOffset(&sway);
  COM_I3DCamera_DirUp_From_RXYZ(angles.x + shake.x + sway.x + p->view.pain_kick.now[0], angles.y + shake.y,
                                p->view.pain_kick.now[1] - angles.z - sway.z + shake.z, &camera->dir, &camera->up);
}

// The copied render camera supplies what is not set below, and also the position if either bone is
// missing. The pitch is fixed, only the yaw follows the view.
void SetDeadCamera(const c_GM_player& p, I3D_CameraProp* camera) {
  *camera = *REN_Get_REN_camera();
  camera->fov = DEAD_FOV;
  c_Vector3 neck, head;
  if (p.GetWorldBonePos(SKE_NECK, &neck) && p.GetWorldBonePos(SKE_HEAD, &head)) camera->pos = (neck + head) * 0.5f;
  COM_I3DCamera_DirUp_From_RXYZ(-0.6f, 0, -p.view.yaw, &camera->dir, &camera->up);
}

// False leaves the camera untouched, so that GetViewCamera can try its next choice. A seat's own
// gun goes before the vehicle's camera.
bool SetLinkCamera(c_GM_player* p, I3D_CameraProp* camera) {
  if (p->link.type == PL_LINK_GUN) {
    p->link.gun->GetCamera(camera, p);
    return true;
  }
  const s_GM_veh_seat* const seat = p->link.GetSeat();
  if (!seat) return false;
  if (seat->gun)
    seat->gun->GetCamera(camera, p);
  else
    p->link.vehicle->GetSeatCamera(camera, p);
  return true;
}

void GetHeadCamera(const c_GM_player& p, I3D_CameraProp* camera) {
  *camera = *REN_Get_REN_camera();
  camera->fov = HEAD_FOV;
  c_Vector3 head, nub;
  // Without both bones the render camera's position and direction stay, and the bone matrix is not
  // read.
  if (!p.GetWorldBonePos(SKE_HEAD, &head) || !p.GetWorldBonePos(SKE_HEAD_NUB, &nub)) return;
  camera->pos = (head + nub) * 0.5f;
  const c_Matrix& bone = p.model.skel->skelet->world[SKE_HEAD];
  camera->dir = GAM_MAT_TransformVector({0, -1, 0}, bone);
  camera->up = GAM_MAT_TransformVector({0, 0, 1}, bone);
  camera->dir.Normalize();
  camera->up.Normalize();
}

// Both points start at the player's position, the fallback for a bone that gives none.
c_Vector3 GetBetween(const c_GM_player& player, u32 a, u32 b) {
  c_Vector3 first = player.pos, second = player.pos;
  player.GetWorldBonePos(a, &first);
  player.GetWorldBonePos(b, &second);
  return (first + second) * 0.5f;
}

bool GetBarrierCamera(const c_GM_player& p, I3D_CameraProp* camera) {
  if (!p.bar_move.active) return false;
  *camera = *REN_Get_REN_camera();
  camera->fov = MOVE_FOV;
  camera->pos = GetBetween(p, SKE_NECK, SKE_HEAD);
  COM_I3DCamera_DirUp_From_RXYZ(p.bar_move.free_pitch, 0, -p.bar_move.free_yaw, &camera->dir, &camera->up);
  return true;
}

bool GetLadderCamera(const c_GM_player& p, I3D_CameraProp* camera) {
  if (!p.ladder.ladder) return false;
  *camera = *REN_Get_REN_camera();
  camera->fov = MOVE_FOV;
  camera->pos = GetBetween(p, SKE_NECK, SKE_HEAD);
  // The player's heading counts relative to the ladder's, so the two are added up, and PI turns
  // the view half round: with both at 0 the yaw is PI.
  COM_I3DCamera_DirUp_From_RXYZ(p.ladder.pitch, 0, PI - p.ladder.ladder->heading - p.ladder.heading, &camera->dir,
                                &camera->up);
  return true;
}

bool GetSpecialMoveCamera(const c_GM_player& p, I3D_CameraProp* camera) {
  if (!p.spec_move.active) return false;
  GetHeadCamera(p, camera);
  camera->fov = MOVE_FOV;
  return true;
}

}  // namespace

// The first state that applies decides. The phase is asked last, so a dead player who is still
// linked to a gun or a seat gets the camera of that link.
void c_GM_player::GetViewCamera(I3D_CameraProp* camera, bool weapon_sight) {
  if (fallen.stand_up_time > 0 || state_flags & PL_HEAD_CAMERA) {
    GetHeadCamera(*this, camera);
  } else if (!SetLinkCamera(this, camera) && !GetBarrierCamera(*this, camera) && !GetLadderCamera(*this, camera) &&
             !GetSpecialMoveCamera(*this, camera)) {
    if (GetPhase() == e_GM_pl_phase::alive)
      SetLivingCamera(this, camera);
    else
      SetDeadCamera(*this, camera);
  }
  // Must follow the choice above, since the shock is measured along the chosen camera's own axes:
  // x sideways, y forwards, z upwards.
  if (const c_weap* const weapon = weapon_sight ? GetCurWeapon() : nullptr) {
    c_Vector3 shock;
    weapon->GetCamShock(&shock);
    camera->pos += camera->dir.Cross(camera->up) * shock.x + camera->dir * shock.y + camera->up * shock.z;
  }
  // A zoom of 0.5 halves the fov and gives a scale2 of 0.25.
  const float zoom = GetViewZoom();
  camera->dist_scale = zoom;
  camera->scale2 = zoom * zoom;
  camera->fov *= zoom;
}

// Adds none of the shake, pain kick and aim sway that SetLivingCamera puts on top of the same
// angles.
void c_GM_player::GetViewDir(c_Vector3* out) {
  c_Vector3 eye, angles;
  GetWorldViewPos(&eye, &angles);
  GetDirFromAngles(angles, out);
}
