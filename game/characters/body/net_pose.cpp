// What others need to know of a character's pose, on this machine and on others, and how a received one is shown.
#include <algorithm>

#include "base/numbers.h"
#include "engine/core/packed_values.h"
#include "engine/physics/prone_body.h"
#include "game/characters/player.h"
#include "game/players/remote_state.h"

// Projects the direction on the heading and on its left, where heading 0 looks along +y, and
// answers with key bits. The limits are cosines, so dir must have length 1, as FillAnimInput sees
// to.
u32 s_GM_pl_gait::GetDirectionCode(const c_Vector3& dir, float heading, bool strict) {
  const float sine = std::sin(heading), cosine = std::cos(heading);
  const float ahead = dir.x * sine + dir.y * cosine;
  const float left = dir.y * sine - dir.x * cosine;
  const u32 side = left >= 0 ? PL_KEY_LEFT : PL_KEY_RIGHT;
  // Strict leaves room for diagonals: one key within about 14 degrees of straight, a side key
  // alone below 0.2, two keys between. Otherwise all that passes the 0.74 tests lies below 0.75,
  // so a single key comes out.
  const float straight = strict ? 0.97f : 0.74f;
  if (ahead > straight) return PL_KEY_FORWARD;
  if (ahead < -straight) return PL_KEY_BACK;
  if (std::fabs(ahead) < (strict ? 0.2f : 0.75f)) return side;
  return (ahead > 0 ? PL_KEY_FORWARD : PL_KEY_BACK) | side;
}

void c_GM_player::UpdateMoveInfo(const s_GNT_RemoteState& state, u32 direction) {
  net_state = {};
  net_state.aiming = state.later.aim > 0.5f;
  net_state.prone = state.later.stance == PL_PRONE;
  if (state.running) {
    net_state.moving = net_state.sprinting = true;
  } else if (direction) {
    net_state.moving = true;
    // Forward and back win over the sides, so a diagonal such as forward with left becomes 0.
    net_state.direction = direction & PL_KEY_FORWARD ? 0
                          : direction & PL_KEY_BACK  ? 1
                          : direction & PL_KEY_LEFT  ? 2
                                                     : 3;
  }
  // Whoever is linked to something neither walks nor lies for others: of the fields set above,
  // aiming alone is kept.
  if (link.type != PL_LINK_NONE) net_state = {.aiming = net_state.aiming};
  if (net_state.aiming) net_state.sprinting = false;
}

// Fills the input for a character whose states are received: sprint and air come from the state,
// stance, aim and lean from this machine's own values.
void c_GM_player::FillAnimInput(s_GM_pl_animinput* out, const s_GNT_RemoteState& state, float dt) {
  *out = {};
  out->stance = stance.now;
  if (stance.change) {
    out->stance_change = stance.change;
    out->stance_progress = Ratio(stance.time, stance.length, 0);
  }
  out->aim = aim.weight;
  out->aiming = aim.weight > 0.5f;
  out->lean = aim.lean;
  out->sprint = state.running;
  out->airborne = state.later.in_air;

  // The last direction holds for a moment: states arrive in steps.
  c_Vector3 way = state.later.position - pos;
  way.z = 0;
  // Below 2 cm there is no movement, which also keeps a zero vector away from Normalize. Height
  // was dropped before, so falling is not walking.
  if (way.Length2() > 0.02f * 0.02f) {
    way.Normalize();
    gait.remote_keys = s_GM_pl_gait::GetDirectionCode(way, view.yaw, state.later.diagonal);
    // Movement fills the clock up to 0.1 s and standing still empties it, so the last direction
    // outlives longer movement by about that time.
    gait.remote_keys_time = std::min(gait.remote_keys_time + dt, 0.1f);
  } else if (gait.remote_keys_time > 0) {
    gait.remote_keys_time -= dt;
  } else {
    gait.remote_keys = 0;
  }
  out->move_keys = gait.remote_keys;
}

void c_GM_player::FillNetAnimState(s_GM_pl_animinput* out) const {
  out->stance = stance.now;
  out->stance_change = stance.change;
  // Without a stance change length may be 0, which must not divide.
  out->stance_progress = stance.length > 0 ? stance.time / stance.length : 0;
  out->aim = aim.weight;
  out->aiming = state_flags & PL_AIM_RISING;
  out->lean = aim.lean;
  out->move_keys = gait.keys;
  out->sprint = state_flags & PL_SPRINTING;
  // A loss of the ground for up to 0.1 s does not count as a fall.
  out->airborne = footing.air_time > 0.1f;
}

// The order is the priority. Links other than gun and seat count as on foot, and they return
// before the prone test.
u32 c_GM_player::GetBodyStateCode() const {
  if (spec_move.active) return PL_MODE_SPECIAL;
  if (bar_move.active) return PL_MODE_BARRIER;
  if (ladder.ladder) return PL_MODE_LADDER;
  if (link.type == PL_LINK_GUN) return PL_MODE_GUN;
  if (link.type == PL_LINK_VEHICLE) return PL_MODE_SEAT;
  if (link.type != PL_LINK_NONE) return PL_MODE_FOOT;
  return lying.body || lying.remote ? PL_MODE_PRONE : PL_MODE_FOOT;
}

namespace {
// Three directions of three bytes each: middle to head, middle to feet, ground normal.
// UnpackProneNormals reads them by these same places.
void Pack(const c_Vector3& middle, const c_Vector3& head, const c_Vector3& feet, const c_Vector3& normal,
          s_GNT_CrawlState* out) {
  const c_Vector3 directions[3] = {head - middle, feet - middle, normal};
  for (u32 i = 0; i < 3; i++) COM_NormalcVec3toChar3(&directions[i], reinterpret_cast<i8*>(&out->direction[i * 3]));
}
}  // namespace

bool s_GM_pl_lying::PackProneNormals(s_GNT_CrawlState* out) const {
  if (!body) return false;
  s_sphere parts[3];
  for (u32 i = 0; i < 3; i++) COM_SNEAK2_GetSphere(body, i, &parts[i]);
  // The body counts its spheres from the head, 0 head, 1 middle, 2 feet, while remote_pos begins
  // with the middle.
  Pack(parts[1].center, parts[0].center, parts[2].center, normal, out);
  return true;
}

bool s_GM_pl_lying::PackReplicatedNormals(s_GNT_CrawlState* out) const {
  if (!remote) return false;
  Pack(remote_pos[0], remote_pos[1], remote_pos[2], normal, out);
  return true;
}

void s_GM_pl_lying::UnpackProneNormals(const c_Vector3& at, const s_GNT_PlayerSnapshot& a,
                                       const s_GNT_PlayerSnapshot& b, float weight_a, float weight_b) {
  // A snapshot that is not prone has no use here: the other one then counts in full instead of
  // being mixed with it.
  if (b.mode != PL_MODE_PRONE) {
    weight_a = 1;
    weight_b = 0;
  }
  if (a.mode != PL_MODE_PRONE) {
    weight_a = 0;
    weight_b = 1;
  }
  c_Vector3 blended[3];
  for (u32 i = 0; i < 3; i++) {
    c_Vector3 from, to;
    COM_NormalChar3tocVec3(reinterpret_cast<const i8*>(&a.crawl.direction[i * 3]), &from);
    COM_NormalChar3tocVec3(reinterpret_cast<const i8*>(&b.crawl.direction[i * 3]), &to);
    blended[i] = from * weight_a + to * weight_b;
  }
  const c_Vector3 middle = at + c_Vector3{0, 0, COL_BODY_RADIUS};
  remote_pos[0] = middle;
  remote_pos[1] = middle + blended[0];
  remote_pos[2] = middle + blended[1];
  normal = blended[2];
  // A mix of two different unit normals is shorter than 1.
  normal.Normalize();
  // From now on GetBodyStateCode, PackReplicatedNormals and the skeleton take this pose as valid.
  remote = true;
}
