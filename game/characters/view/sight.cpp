// Where a character looks from, and what it sees.
#include <algorithm>

#include "base/numbers.h"
#include "engine/core/angles.h"
#include "engine/physics/level_faces.h"
#include "game/ai/agent.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/level/physics/line_collide.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {
constexpr float NECK_HEIGHT = 0.8f;
constexpr float HALF_CONE = 0.65449846f;  // of characters without AI
constexpr float WATCH_RANGE = 10, STRANGER_RANGE = 3;

// A heading of 0 looks along +y and +x is a quarter turn; the pitch is positive when looking down.
// The direction need not have unit length.
void TakeAngles(const c_Vector3& dir, c_Vector3* angles) {
  *angles = {-std::atan2(dir.z, std::hypot(dir.x, dir.y)), 0, std::atan2(dir.x, dir.y)};
}
}  // namespace

// In a vehicle, on a bar or on a ladder the hips stand for the position, since the body is not
// simply above pos there.
c_Vector3 c_GM_player::GetPos() const {
  c_Vector3 at = pos;
  if (link.type == PL_LINK_VEHICLE || bar_move.active || ladder.ladder) GetWorldHipsPos(&at);
  return at;
}

void c_GM_player::GetSightPos(c_Vector3* out) const {
  if (!GetWorldNeckPos(out)) *out = pos + c_Vector3{0, 0, NECK_HEIGHT};
}

// A hideout decides first, then a seat or gun, and only then the character's own stance. The
// angles may be null.
void c_GM_player::GetWorldViewPos(c_Vector3* eye, c_Vector3* angles, bool blend) {
  if (ai && ai->hide_pose.hideout) return ai->hide_pose.GetWorldViewPos(eye, angles);
  if (link.type != PL_LINK_NONE) {
    c_Vector3 forward{0, 1, 0}, up;
    const s_GM_veh_seat* const seat = link.GetSeat();
    // With neither a gun nor a seat the eye falls back to the sight position, and forward keeps
    // its start value, a heading of 0.
    c_GM_mwp* const gun = seat ? seat->gun : link.gun;
    if (gun)
      gun->GetCameraAndAim(this, eye, &forward, &up, false);
    else if (seat)
      seat->GetCameraVectors(this, eye, &forward, &up, false, 0, 0);
    else
      GetSightPos(eye);
    if (angles) TakeAngles(forward, angles);
    return;
  }

  const auto get = [&](u32 in_stance, float posture, c_Vector3* look) {
    c_Vector3 at;
    GetEyePos(&at, pos, in_stance, posture, aim.lean, view.yaw, gait.moving, gait.sprinting, look);
    return at;
  };
  if (stance.change) {
    c_Vector3 from_view, to_view;
    // The change packs both stances: the low 16 bits hold the one he leaves, the high bits the one
    // he goes to. For instance 0x20001 leads from 1 to 2.
    const c_Vector3 from = get(stance.change & 0xffff, aim.posture, &from_view);
    const c_Vector3 to = get(stance.change >> 16, aim.posture, &to_view);
    const float done = Ratio(stance.time, stance.length, 1);
    *eye = from + (to - from) * done;
    if (angles) {
      if (lying.body) from_view.x = to_view.x;  // the pitch of who lies down is already the one above the ground
      *angles = from_view + (to_view - from_view) * done;
      // Replaces the heading blended above, which would swing through 0 on the way from 3.1 to
      // -3.1.
      angles->z = COM_InterpolateAngles(from_view.z, to_view.z, done);  // a lying body's heading knows no whole turns
    }
  } else {
    *eye = get(stance.now, aim.posture, angles);
  }
  if (!blend || !(gait.way_blend > 0)) return;
  const bool crouches = stance.now == PL_CROUCH;
  *eye += (get(crouches ? PL_CROUCH : PL_STAND, crouches ? 0.7f : 0, nullptr) - *eye) * gait.way_blend;
}

// The distance and the heading are tested before the line through the level, which is needed only
// for points that pass both. The cone compares headings alone, so a point far above or below can
// still be inside it.
bool c_GM_player::CanSeePoint(const c_Vector3& point, float range, u32 flags) {
  enum : u32 { ALL_ROUND = 1, THROUGH_WALLS = 2 };
  c_Vector3 eye, angles;
  GetWorldViewPos(&eye, &angles);
  const c_Vector3 way = point - eye;
  const float distance = way.Length();
  if (distance > range) return false;
  if (!(flags & ALL_ROUND)) {
    // The agent gives the whole cone and has to be halved; HALF_CONE is half already, 37.5
    // degrees.
    const float half = ai ? ai->situation.GetViewCone(distance) / 2 : HALF_CONE;
    if (std::fabs(COM_hlp_GetAnglesDiff(angles.z, std::atan2(way.x, way.y))) > half) return false;
  }
  return flags & THROUGH_WALLS || !COL_GetLineCollision(&eye, &way, nullptr, nullptr, nullptr);
}

// ---- who is under the cross-hair ----

void c_GM_player::UpdateWatchedTarget() {
  c_Vector3 eye, way;
  GetWorldViewPos(&eye);
  GetViewDir(&way);
  way *= WATCH_RANGE;
  s_COM_COL_info_col hits[16];
  s_GAM_COL_LineCollide line;
  line.start = &eye;
  line.segment = &way;
  line.ignore = this;
  line.flags = GNT_game.IsMultiplayer() ? COLF_PLAYERS | COLF_REMOTE_HUMANS : u32{COLF_PLAYERS};
  line.capacity = std::size(hits);
  line.results = hits;
  line.player_tolerance = 0.1f;
  const c_GM_player* seen =
      GAM_COL_GetLineCollide(&line) && line.count ? static_cast<const c_GM_player*>(hits[0].player) : nullptr;
  if (seen) {
    // The factor is a share of WATCH_RANGE: 0.25 means a distance of 2.5, near enough for a
    // stranger. It has to be copied now because the second test writes into the same hits.
    const float part = hits[0].factor;
    const c_Vector3 reach = way * part;
    s_GAM_COL_LineCollide between;
    between.start = &eye;
    between.segment = &reach;
    between.flags = COLF_GEOMETRY | COLF_PHYSICS | COLF_PHYSICS_SYNC;
    between.capacity = std::size(hits);
    between.results = hits;
    // Only a free line to the character ends the search here, even if a stranger is too far away
    // to be shown. If something stands between, a vehicle may still be found below.
    if (!GAM_COL_GetLineCollide(&between)) {
      const bool is_friend = !IsEnemy(seen);
      if (is_friend || part * WATCH_RANGE < STRANGER_RANGE) GM_hud.SetWatchedPlayer(seen, is_friend);
      return;
    }
  }
  float value;
  c_GM_vehicle* const vehicle = GM_vehicles.FindHitByLine(eye, way, link.vehicle, &value);
  if (vehicle) GM_hud.SetWatchedVehicle(vehicle, value);
}
