// Crossing a fence, a sill or a wall: an animation carries the body from one side to the other.
#include <algorithm>

#include "base/random.h"
#include "engine/core/angles.h"
#include "engine/physics/character_move.h"
#include "engine/scene/barriers.h"
#include "engine/skeleton/animation_file.h"
#include "game/ai/agent.h"
#include "game/characters/barrier_types.h"
#include "game/characters/moving/headings.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"

namespace {

// Takes the body across in two steps: for the first 0.2 seconds it slides to the target before the
// barrier, then the animation carries it over while pos makes up only what the animation falls
// short of. StartBarMove works out the whole crossing beforehand, or takes it from a copy, and
// puts the collision shape at the far end at once. DoTick_BarMove advances bar_move, the state
// they share, and EndBarMove sets the body down.
constexpr float APPROACH = 0.2f;                        // seconds to the barrier
constexpr float PITCH_LIMIT = 1, HEADING_LIMIT = 1.6f;  // how far the player looks around meanwhile

// Root positions of animations have y up and z back.
c_Vector3 ToWorldAxes(const c_Vector3& v) { return {v.x, -v.z, v.y}; }

// The roots of both stances correct the difference between the stream's root keys, so that getting
// lower doesn't count as travel: with roots 1.0 and 0.6 high, a drop of 0.4 in the keys cancels
// out.
c_Vector3 GetAnimationWay(const c_GM_player& player, const s_GM_BarAnimVariant& variant, float heading) {
  const c_Vector3 way = PLT_SKE_RootKey(variant.stream.get(), true) - PLT_SKE_RootKey(variant.stream.get(), false) +
                        GAM_AnimDB.roots[std::min(variant.ref_stance, 2u)] -
                        GAM_AnimDB.roots[std::min(variant.end_stance, 2u)];
  const float scale = player.model.skel && player.model.skel->skelet ? player.model.skel->skelet->scale : 1;
  c_Matrix turned;
  GAM_MAT_RotationZ(&turned, heading);
  return GAM_MAT_TransformVector(ToWorldAxes(way) * scale, turned);
}

void LookAround(s_GM_pl_barmove* move, const s_GM_pl_input& input) {
  const float rate = 0.01f * input.look_rate;
  move->free_pitch = std::clamp(move->free_pitch + (input.look_down - input.look_up) * rate,
                                move->saved_pitch - PITCH_LIMIT, move->saved_pitch + PITCH_LIMIT);
  move->free_yaw = std::clamp(move->free_yaw + (input.turn_right - input.turn_left) * rate,
                              move->saved_yaw - HEADING_LIMIT, move->saved_yaw + HEADING_LIMIT);
}

}  // namespace

bool c_GM_player::StartBarMove(c_BARANIM* barrier, u32 point, const c_Vector3& target, const s_GM_pl_barcopy* copy) {
  if (bar_move.active || point > 1) return false;
  const s_BARANIM_Point &from = barrier->point[point], &to = barrier->point[1 - point];
  const std::vector<s_GM_BarAnimVariant>& variants = GM_BarAnimTypes.Get(from.type).variants;
  const float length = from.dir.Length();
  if (variants.empty() || !(length > 0)) return false;

  s_GM_pl_barmove move;
  move.active = 1;
  move.saved_yaw = move.free_yaw = view.yaw;
  move.saved_pitch = move.free_pitch = view.pitch;
  move.type = from.type;
  move.variant = copy ? copy->variant : u32(crt_rand());
  // A copied index that this table lacks becomes variant 0, while a random number is wrapped into
  // range below.
  if (copy && move.variant >= variants.size()) move.variant = 0;
  move.variant %= variants.size();
  const s_GM_BarAnimVariant& variant = variants[move.variant];
  move.stream = variant.stream.get();
  move.length = GAM_ANIM_PlayLength(variant.stream.get());
  move.ref_stance = variant.ref_stance;
  move.end_stance = variant.end_stance;
  move.target = target;
  move.start_heading = copy ? copy->start_heading : view.yaw;
  move.start_pos = copy ? copy->start : pos;
  // The far point lies at the same share of its own side: a target 0.5 from from.pos, with a
  // length of 2, gives a quarter of to.dir.
  move.end_pos = copy ? copy->end : to.pos + to.dir * (target.Dist(from.pos) / length);

  collision.MoveColBody(move.end_pos, move.end_stance);
  if (copy) {
    move.move_heading = copy->heading;
    move.correction = copy->correction;
    move.copy = *copy;
  } else {
    // The shape already stands at the far end, so this asks whether the body has room there. If
    // not, the shape goes back and bar_move stays untouched. A copied crossing isn't tested.
    if (collision.shape && COM_COL_SphDO_CollideStatic(collision.shape, COL_MASK_STATIC | COL_MASK_BODIES)) {
      collision.UpdateColObject();
      return false;
    }
    const c_Vector3 way = move.end_pos - target;
    move.move_heading = std::atan2(way.x, way.y);
    // For a way of 2.0 and an animation of 1.7, the remaining 0.3 is spread over the second step.
    move.correction = way - GetAnimationWay(*this, variant, move.move_heading);
    move.copy = {barrier->id,       point,           target,
                 move.end_pos,      move.correction, move.variant,
                 move.move_heading, move.start_pos,  move.start_heading};
  }
  Settle();
  bar_move = move;
  collision.MoveColBody(bar_move.end_pos, bar_move.end_stance);
  phys_body.Update(&bar_move.end_pos, bar_move.end_stance);
  return true;
}

static void EndBarMove(c_GM_player* player, const s_GM_pl_input* input) {
  s_GM_pl_barmove done = player->bar_move;
  player->pos = done.end_pos;
  player->Settle();
  player->stance.now = done.end_stance;
  done.active = 0;
  player->bar_move = done;  // other machines may still tell of this crossing
  if (!input) return;
  COL_OBJ_SetPos(&player->collision.mover, &player->pos);
  player->vel = {0, 0, -1};
}

bool c_GM_player::DoTick_BarMove(float dt, const s_GM_pl_input* input) {
  s_GM_pl_barmove& move = bar_move;
  if (!move.active) return false;
  if (input) LookAround(&move, *input);
  move.time += dt;
  if (move.time < APPROACH) {
    const float part = move.time / APPROACH;
    pos = move.start_pos + (move.target - move.start_pos) * part;
    if (ai) ai->move.CancelPosBlend();
    SetHeadings(this, COM_InterpolateAngles(move.start_heading, move.move_heading, part));
    return true;
  }
  if (move.time < move.length) {
    move.phase = 1;
    // The divisor is above zero, since time has reached APPROACH but not length. With a length of
    // 1.2, half of the correction is applied at 0.7.
    pos = move.target + move.correction * ((move.time - APPROACH) / (move.length - APPROACH));
    SetHeadings(this, move.move_heading);
    return true;
  }
  EndBarMove(this, input);
  return false;
}
