// Where a mounted gun points and what its user sees. A positive yaw turns it to the right, a positive pitch down.
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "engine/core/angles.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/player.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"

namespace {

// Turns world points into yaw and pitch for the gun's two pivots and reads the aim and the camera
// back from the turned nodes. The fields `yaw` and `pitch` hold the wanted pose, and ApplyAngles
// carries them to the nodes. A target goes through SolveAngles to TurnToTarget, while a player's
// input goes through TurnByInput and LimitAngles. SolveAngles, AimAt and GetCameraAndAim turn the
// nodes for a moment to measure something, so they must put them back before anybody else looks.
constexpr float ON_TARGET = 0.06981317f;  // four degrees
constexpr float CAMERA_PITCH = 0.7f;      // share of the gun's

c_Vector3 ToFrameOf(const s_NOD* nod, const c_Vector3& point) {
  c_Matrix inverse;
  c_Vector3 local;
  return *GAM_MAT_TransformPoint(&local, point, *GAM_MAT_Inverse(GM_PartMatrix(nod), &inverse));
}

// Finds the turn about the origin, from +y towards +x, after which the line from `muzzle` passes through the target,
// all in the plane z = 0. False: the target is nearer to the pivot than the line ever comes.
bool SolveTurn(const c_Vector3& target, const c_Vector3& muzzle, c_Vector3 direction, float* angle) {
  direction.Normalize();
  const float along = muzzle.Dot(direction);
  // Looks for the point of the line that is as far from the pivot as the target and takes the root
  // that lies ahead. With the muzzle at (3, 0), direction (0, 1) and target (0, 5), the square is
  // 0 - 9 + 25 = 16, the point is (3, 4), and the turn is about -0.64, to the left. The negated
  // test also refuses a NaN.
  const float square = along * along - muzzle.Length2() + target.Length2();
  if (!(square >= 0)) return false;
  const c_Vector3 now = muzzle + direction * (std::sqrt(square) - along);
  *angle = COM_hlp_GetAnglesDiff(std::atan2(now.x, now.y), std::atan2(target.x, target.y));
  return true;
}

float Signed(float angle) { return COM_hlp_GetAnglesDiff(0, angle); }

// What the gun can't follow in this frame is cut off; a little of it comes back in `rest`, as input.
float LimitTurn(float input, float sensitivity, float speed, float dt, float* rest) {
  constexpr float REST_TIME = 0.033333335f;
  const float wanted = input * sensitivity;
  *rest = 0;
  if (!(speed > 0) || !(dt > 0)) return wanted;
  // With input 0.05, sensitivity 2, speed 1 and dt 0.02, 0.1 is wanted and 0.02 is turned; the
  // other 0.08 is cut to 0.033 and handed back as input 0.017.
  const float change = std::clamp(wanted, -speed * dt, speed * dt);
  *rest = Ratio(std::clamp(wanted - change, -speed * REST_TIME, speed * REST_TIME), sensitivity, 0);
  return change;
}

}  // namespace

c_Vector3 c_GM_mwp::GetAimDir() const { return GM_PartAxis(direction_nod ? direction_nod : nod, AXIS_Y); }

c_Vector3 c_GM_mwp::GetMuzzlePos() const {
  return GM_PartPos(barrels[barrel].nod ? barrels[barrel].nod : nod) + GetAimDir() * barrel_length;
}

void c_GM_mwp::ApplyAngles() {
  GM_TurnPart(pitch_nod, AXIS_X, pitch);
  GM_TurnPart(yaw_nod, AXIS_Z, yaw);
}

bool c_GM_mwp::SolveAngles(const c_Vector3& target, float* wanted_yaw, float* wanted_pitch) {
  if (!yaw_nod || !pitch_nod || !barrels[0].nod) return false;
  const float yaw_before = GM_PartPlace(yaw_nod).rotation.z, pitch_before = GM_PartPlace(pitch_nod).rotation.x;
  // Both pivots go to zero first, so that the solved turns are the absolute angles of the nodes
  // and not additions to the present pose.
  GM_TurnPart(yaw_nod, AXIS_Z, 0);
  GM_TurnPart(pitch_nod, AXIS_X, 0);

  const auto from_above = [this](const c_Vector3& point) {
    const c_Vector3 local = ToFrameOf(yaw_nod, point);
    return c_Vector3(local.x, local.y, 0);
  };
  const auto from_the_side = [this](const c_Vector3& point) {
    const c_Vector3 local = ToFrameOf(pitch_nod, point);
    // Height is negated because SolveTurn counts towards +x and a positive pitch points down.
    return c_Vector3(-local.z, local.y, 0);
  };
  const c_Vector3 pivot = GM_PartPos(pitch_nod);
  // The difference of two points gives the barrel's direction as seen from above, without the
  // offset of the pitch pivot.
  const c_Vector3 line = from_above(pivot + GM_PartAxis(pitch_nod, AXIS_Y)) - from_above(pivot);
  bool solved = SolveTurn(from_above(target), from_above(GM_PartPos(barrels[0].nod)), line, wanted_yaw);
  if (solved) {
    // Pitch is solved with the yaw already in place, since the target lies in the pitch plane only
    // then.
    GM_TurnPart(yaw_nod, AXIS_Z, *wanted_yaw);
    solved = SolveTurn(from_the_side(target), from_the_side(GM_PartPos(barrels[0].nod)), {0, 1, 0}, wanted_pitch);
  }
  GM_TurnPart(yaw_nod, AXIS_Z, yaw_before);
  GM_TurnPart(pitch_nod, AXIS_X, pitch_before);
  return solved;
}

u32 c_GM_mwp::TurnToTarget(const c_Vector3* target, float speed, const c_Vector3* angles, bool ignore_limits) {
  float to_yaw = 0, to_pitch = 0;
  if (target ? !SolveAngles(*target, &to_yaw, &to_pitch) : !angles) return MWP_TURN_REFUSED;
  if (!target) {
    to_yaw = Signed(angles->z);
    to_pitch = Signed(angles->x);
  }
  // An angle outside the limits is refused, not clamped, and the gun stays as it was.
  if (!ignore_limits && (to_yaw < yaw_min || to_yaw > yaw_max || to_pitch < pitch_min || to_pitch > pitch_max))
    return MWP_TURN_REFUSED;
  const float step = std::max(0.0f, speed), way = COM_hlp_GetAnglesDiff(yaw, to_yaw);
  // Yaw may go twice as far as pitch and takes the shorter way round: with a step of 0.1, a yaw
  // 0.5 away moves by 0.2 and a pitch by 0.1. Within reach it lands exactly, so it can't swing
  // past.
  yaw = std::fabs(way) <= 2 * step ? to_yaw : Signed(yaw + std::copysign(2 * step, way));
  pitch += std::clamp(to_pitch - pitch, -step, step);
  ApplyAngles();
  const bool far = std::fabs(COM_hlp_GetAnglesDiff(yaw, to_yaw)) > ON_TARGET || std::fabs(to_pitch - pitch) > ON_TARGET;
  return far ? MWP_TURNS : MWP_TURN_DONE;
}

bool c_GM_mwp::AimAt(const c_Vector3& point, c_Vector3* muzzle) {
  constexpr float AT_ONCE = 999;
  const float yaw_before = yaw, pitch_before = pitch;
  // The nodes' angles are kept apart from the fields, as the two may differ until ApplyAngles
  // runs.
  const float yaw_shown = GM_PartPlace(yaw_nod).rotation.z, pitch_shown = GM_PartPlace(pitch_nod).rotation.x;
  const bool reached = TurnToTarget(&point, AT_ONCE, nullptr, false) != MWP_TURN_REFUSED;
  if (reached && muzzle) *muzzle = GetMuzzlePos();
  yaw = yaw_before;
  pitch = pitch_before;
  GM_TurnPart(yaw_nod, AXIS_Z, yaw_shown);  // nobody may have turned it yet
  GM_TurnPart(pitch_nod, AXIS_X, pitch_shown);
  return reached;
}

void c_GM_mwp::TurnByInput(float dt, float yaw_input, float pitch_input, float* yaw_rest, float* pitch_rest) {
  // Positive input lowers the angles, which means left and up.
  yaw -= LimitTurn(yaw_input, sensitivity, yaw_speed, dt, yaw_rest);
  pitch -= LimitTurn(pitch_input, sensitivity, pitch_speed, dt, pitch_rest);
  LimitAngles();
  ApplyAngles();
}

void c_GM_mwp::LimitAngles() {
  // A gun that wraps goes on from the other side: with limits of -3.14 and 3.14, a yaw of 3.2
  // becomes about -3.08. One full turn is taken off per call.
  if (yaw > yaw_max)
    yaw = flags & MWP_YAW_WRAPS ? yaw - TWO_PI : yaw_max;
  else if (yaw < yaw_min)
    yaw = flags & MWP_YAW_WRAPS ? yaw + TWO_PI : yaw_min;
  pitch = std::max(pitch_min, std::min(pitch, pitch_max));
}

void c_GM_mwp::GetCameraAndAim(const c_GM_player* character, c_Vector3* eye, c_Vector3* forward, c_Vector3* up,
                               bool shake) {
  // The eye is measured at 70% of the pitch, so a camera node below the pitch pivot swings less
  // than the barrel. The directions further down need the full pitch, hence the turn back before
  // them.
  GM_TurnPart(pitch_nod, AXIS_X, pitch * CAMERA_PITCH);
  *eye = GM_PartPos(camera_nod ? camera_nod : nod);
  GM_TurnPart(pitch_nod, AXIS_X, pitch);
  c_Vector3 offset;
  if (shake && character) character->view.shake.GetOffset(&offset);
  c_Matrix view;
  GAM_MAT_FromEuler(&view, offset.x, offset.y, offset.z);
  view.MulAssign(GM_PartMatrix(direction_nod ? direction_nod : nod));
  *forward = view.Row(AXIS_Y);
  *up = view.Row(AXIS_Z);
  forward->Normalize();
  up->Normalize();
}

void c_GM_mwp::GetCamera(I3D_CameraProp* camera, const c_GM_player* character) {
  GetCameraAndAim(character, &camera->pos, &camera->dir, &camera->up, true);
}
