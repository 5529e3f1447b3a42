// How a standing or crouching body moves through the world: walls, ground, comrades.
#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/physics/level_faces.h"
#include "engine/physics/sliding.h"
#include "game/ai/agent.h"
#include "game/characters/body/body_sounds.h"
#include "game/characters/moving/aside.h"
#include "game/characters/moving/panes.h"
#include "game/characters/player.h"
#include "game/level/level.h"
#include "game/level/physics/glass.h"
#include "game/players/who_plays.h"
#include "game/scene/scenes.h"

namespace {

// False when friction has stopped the character.
bool Slow(c_Vector3* vel, float by) {
  const float speed = vel->Length();
  if (speed <= by) return false;
  *vel *= (speed - by) / speed;
  return true;
}

// Without rails: two who run into each other would slide off it. A soldier who is about to stop would stay in the other
// one, and is let through only where he would be pressed over the edge.
bool IsOnBridge(const c_GM_player& player) {
  constexpr float HALF_WIDTH = 1.5f, FOOT = 0.4f, LAST_STEP = 0.8f;
  const auto& ai = player.ai;
  const bool stops = ai && !(ai->move.IsUnderWay() && ai->move.way_target.Dist(player.pos) > LAST_STEP);
  const float within = stops ? FOOT : HALF_WIDTH;
  const c_Vector3 aside{player.vel.y, -player.vel.x, 0};
  return GM_PL_IsAtEdge(player.pos, aside, within) || GM_PL_IsAtEdge(player.pos, aside * -1, within);
}

// Between steep sides nobody gets any deeper: he stands there, or he would never get out of a ditch, or from behind a
// crate in a corner. `above`: metres that he may still be above that place.
bool IsHeldBySides(const c_GM_player& player, float above) {
  constexpr u32 SIDES = COL_MASK_STATIC | COL_MASK_BODIES;
  const c_Vector3 down{0, 0, -10 * above};  // a tenth of it still counts as none
  const s_COL_obj& body = player.collision.mover;
  const s_Slide slide = SlideSpheres(body.sph, body.count, player.pos, down, 1, SIDES, nullptr, nullptr);
  return slide.touched && slide.pos.Dist(player.pos) < above;
}

}  // namespace

void GM_PL_BreakPanes(const c_GM_player& player, const c_Vector3& way) {
  if (!GM_level.pane_tree || !player.collision.shape || way.Length2() == 0) return;
  for (const auto& [center, radius] : player.collision.spheres)  // as they are now
    GM_level.pane_tree->BreakAlongSweep({center - way, radius}, radius + 0.1f, radius * 0.9f, way, 1);
}

void c_GM_player::MoveColObject(float dt, float* contact, bool swimming) {
  *contact = 0;
  state_flags &= ~PL_CONTACT;
  if (stance.now < PL_PRONE && static_cast<i32>(stance.now) != collision.stance) collision.LoadColSpheres(stance.now);
  if (spec_move.active) vel = {};
  if (!(dt > 0)) return;  // the speed after the move is its way divided by that

  const bool ground_slows = !swimming && state_flags & PL_ON_GROUND && vel.z < 4;
  const c_Vector3 before = pos;
  s_COL_past_info met;
  COL_OBJ_SetPos(&collision.mover, &pos);
  if (vel.Length2() <= 1e-6f ||
      ((swimming || ground_slows) && !(state_flags & PL_MOVING) && !Slow(&vel, PL_FRICTION * dt))) {
    vel = {};
    if ((ai || contacts.through_time == 0) && !COL_OBJ_IsStruck(&collision.mover)) {
      HandlePhysicsContacts(dt, {});
      return;
    }
  }

  const auto move = [&](c_GM_pl_contacts::e_LetsThrough who) {
    std::optional<c_GM_pl_aside> aside;
    if (who == contacts.COMRADES) aside.emplace(s_sphere{pos, 2}, GM_PL_IsComradeOf(*this));
    COL_OBJ_SetPos(&collision.mover, &pos);
    COL_OBJ_SetDir(&collision.mover, &vel);
    return COL_OBJ_DoTick(&collision.mover, dt, collision.shape, &met, who == contacts.ALL);
  };
  bool touched = move(contacts.WhoLetsThrough(*this));
  const bool walks = state_flags & PL_MOVING && state_flags & PL_ON_GROUND;
  if (met.touch_char && (ai || walks) && IsOnBridge(*this)) {
    touched = move(contacts.COMRADES);
    if (!ai) contacts.through_time = 1;  // so that he parts from one in whom he stops
  }
  HandlePhysicsContacts(dt, met);
  if (touched) *contact = 1;
  if (met.touch_char) state_flags |= PL_CONTACT;
  vel = collision.mover.dir * (1 / dt);
  pos = collision.mover.pos;
  collision.UpdateColObject();
  GM_PL_BreakPanes(*this, pos - before);
}

// A lift takes along whoever stands on it.
void c_GM_player::FollowGround() {
  if (i32(stance.now) != collision.stance) collision.LoadColSpheres(stance.now);
  COL_OBJ_SetPos(&collision.mover, &pos);
  if (COL_OBJ_Follow(&collision.mover, &footing.carrier, collision.shape)) {
    pos = collision.mover.pos;
    collision.UpdateColObject();
    if (ai) ai->move.CancelPosBlend();
  }
  s_sphere feet;
  if (!collision.GetBodySphere(0, &feet)) return;
  feet.center.z -= 0.05f;
  feet.radius -= 0.02f;
  COL_FindCarrier(&feet, &footing.carrier);
}

void c_GM_player::CheckGround(float dt) {
  if (ai) {
    // Who stands still is looked at now and then: a vehicle may drive away below him. Not all in one frame.
    constexpr float PAUSE = 0.25f;
    const double turn = GAM_SceneClock + 0.01 * (GetNetID() % 25);
    if (pos.Dist2(footing.checked_pos) <= 0.001f * 0.001f && std::fmod(turn, PAUSE) >= dt) return;
    footing.checked_pos = pos;
  }
  constexpr u32 GROUND_FLAGS = PL_ON_GROUND | PL_ON_SLOPE | PL_GROUND_NEAR;
  if (pl_flags & PL_HELD) {
    state_flags = (state_flags & ~GROUND_FLAGS) | PL_ON_GROUND;
    footing.air_time = 0;
    vel = {};
    return;
  }

  s_sphere feet;
  if (!collision.GetBodySphere(0, &feet)) return;
  feet.center.z -= 0.05f;
  feet.radius -= 0.02f;
  const float steepest = ai ? 0.4f : 0.64f;
  const c_cface* face = nullptr;
  int below = COM_COL_GetSphereCollisionsMinZNormal(&feet, steepest, &face);
  if (below != 1 && IsHeldBySides(*this, 0.005f)) below = 1;
  state_flags &= ~GROUND_FLAGS;
  if (below == 1) state_flags |= PL_ON_GROUND;
  if (below == 2) state_flags |= PL_ON_SLOPE;
  // Whoever runs against such a side is a little above the bottom every other moment: he can jump all the same.
  if (below != 1 && IsLocalHuman() && IsHeldBySides(*this, 0.03f)) state_flags |= PL_GROUND_NEAR;
  if (!below && IsLocalHuman()) {
    feet.radius += 0.03f;
    if (COM_COL_GetSphereCollisionsMinZNormal(&feet, steepest, nullptr) == 1) state_flags |= PL_GROUND_NEAR;
  }

  if (below == 1) {
    // The contact has taken the speed already; what the character wanted to do still shows the fall.
    if (footing.air_time > 0.2f && move_dir.z < -1 && face && face->mat) {
      const float volume = GM_PL_StepVolume(*this);
      GM_PL_PlaySound(*this, face->mat->land_sound, pos, PL_SOUND_PLACED, &volume);
    }
    footing.air_time = 0;
  } else {
    footing.air_time += dt;
  }
  if (footing.landing_time > 0) {
    footing.landing_time -= dt;
    footing.air_time = std::max(footing.air_time, 0.2f);
  }
}

bool c_GM_player::CanMoveTo(const c_Vector3& from, const c_Vector3& to, float tolerance, c_Vector3* out) {
  *out = to;
  const float way = from.Dist(to);
  if (stance.now == PL_PRONE || way < tolerance) return true;
  const s_sphere around{(from + to) * 0.5f, way + 1.5f};
  c_GM_player* near[2] = {};
  const u32 count = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY, &around);
  const bool others = std::any_of(near, near + count, [&](const c_GM_player* player) { return player != this; });
  if (!others && !COM_Tesmor_IsSynchroObjectColliding(&around)) return true;

  // The body moves the whole way in one step: the time that the sender claims could be anything. Whether comrades have
  // let him through is known on his machine alone.
  const c_GM_pl_aside aside(around, GM_PL_IsComradeOf(*this));
  collision.LoadColSpheres(stance.now);
  COL_OBJ_SetPos(&collision.mover, &from);
  for (u32 corners = 2; corners-- && !GAM_VEC_IsNear(collision.mover.pos, to, tolerance);) {
    const c_Vector3 sweep = to - collision.mover.pos;
    COL_OBJ_SetDir(&collision.mover, &sweep);
    s_COL_past_info contacts;
    COL_OBJ_DoTick(&collision.mover, 1, collision.shape, &contacts, false);
  }
  *out = collision.mover.pos;
  COL_OBJ_SetPos(&collision.mover, &pos);
  return GAM_VEC_IsNear(*out, to, tolerance);
}
