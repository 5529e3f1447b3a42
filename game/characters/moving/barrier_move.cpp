// Crossing a fence, a sill or a wall: an animation carries the body from one side to the other.
#include <algorithm>

#include "base/numbers.h"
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

constexpr float APPROACH = 0.2f;                        // seconds to the barrier
constexpr float PITCH_LIMIT = 1, HEADING_LIMIT = 1.6f;  // how far the player looks around meanwhile

// Root positions of animations have y up and z back.
c_Vector3 ToWorldAxes(const c_Vector3& v) { return {v.x, -v.z, v.y}; }

c_Vector3 GetAnimationWay(const c_GM_player& player, const s_GM_BarAnimVariant& variant, float heading) {
  const c_Vector3 way = PLT_SKE_RootKey(variant.stream, 1) - PLT_SKE_RootKey(variant.stream, 0) +
                        GAM_AnimDB.roots[std::min(variant.refStance, 2u)] -
                        GAM_AnimDB.roots[std::min(variant.endStance, 2u)];
  const float scale = player.model.skel && player.model.skel->skelet ? player.model.skel->skelet->scale : 1;
  c_Matrix turned;
  GAM_MAT_RotationZ(&turned, heading);
  return GAM_MAT_TransformVector(ToWorldAxes(way) * scale, turned);
}

void LookAround(s_GM_pl_barmove* move, const s_GM_pl_input& input) {
  const float rate = 0.01f * input.lookRate;
  move->freePitch = std::clamp(move->freePitch + (input.lookDown - input.lookUp) * rate, move->savedPitch - PITCH_LIMIT,
                               move->savedPitch + PITCH_LIMIT);
  move->freeYaw = std::clamp(move->freeYaw + (input.turnRight - input.turnLeft) * rate, move->savedYaw - HEADING_LIMIT,
                             move->savedYaw + HEADING_LIMIT);
}

}  // namespace

int c_GM_player::StartBarMove(c_BARANIM* barrier, u32 point, const c_Vector3& target, const s_GM_pl_barcopy* copy) {
  if (barMove.active || point > 1) return 0;
  const s_BARANIM_Point &from = barrier->point[point], &to = barrier->point[1 - point];
  const std::vector<s_GM_BarAnimVariant>& variants = GM_BarAnimTypes.Get(from.type).variants;
  const float length = from.dir.Length();
  if (variants.empty() || !(length > 0)) return 0;

  s_GM_pl_barmove move;
  move.active = 1;
  move.savedYaw = move.freeYaw = view.yaw;
  move.savedPitch = move.freePitch = view.pitch;
  move.type = from.type;
  move.variant = copy ? copy->variant : u32(crt_rand());
  if (copy && move.variant >= variants.size()) move.variant = 0;
  move.variant %= variants.size();
  const s_GM_BarAnimVariant& variant = variants[move.variant];
  move.stream = variant.stream;
  move.length = GAM_ANIM_PlayLength(variant.stream);
  move.refStance = variant.refStance, move.endStance = variant.endStance;
  move.target = target;
  move.startHeading = copy ? copy->startHeading : view.yaw;
  move.startPos = copy ? copy->start : pos;
  move.endPos = copy ? copy->end : to.pos + to.dir * (target.Dist(from.pos) / length);

  MoveColBody(move.endPos, move.endStance);
  if (copy) {
    move.moveHeading = copy->heading, move.correction = copy->correction;
    move.copy = *copy;
  } else {
    if (collision.shape && COM_COL_SphDO_CollideStatic(collision.shape, COL_MASK_STATIC | COL_MASK_BODIES)) {
      UpdateColObject();
      return 0;
    }
    const c_Vector3 way = move.endPos - target;
    move.moveHeading = std::atan2(way.x, way.y);
    move.correction = way - GetAnimationWay(*this, variant, move.moveHeading);
    move.copy = {barrier->id,      point,         target,           move.endPos, move.correction, move.variant,
                 move.moveHeading, move.startPos, move.startHeading};
  }
  Settle();
  barMove = move;
  MoveColBody(barMove.endPos, barMove.endStance);
  physBody.Update(&barMove.endPos, barMove.endStance);
  return 1;
}

static void EndBarMove(c_GM_player* player, const s_GM_pl_input* input) {
  s_GM_pl_barmove done = player->barMove;
  player->pos = done.endPos;
  player->Settle();
  player->stance.now = done.endStance;
  done.active = 0;
  player->barMove = done;  // other machines may still tell of this crossing
  if (!input) return;
  COL_OBJ_SetPos(&player->collision.mover, &player->pos);
  player->vel = {0, 0, -1};
}

int c_GM_player::DoTick_BarMove(float dt, const s_GM_pl_input* input) {
  s_GM_pl_barmove& move = barMove;
  if (!move.active) return 0;
  if (input) LookAround(&move, *input);
  move.time += dt;
  if (move.time < APPROACH) {
    const float part = move.time / APPROACH;
    pos = move.startPos + (move.target - move.startPos) * part;
    if (ai) ai->CancelPosBlend();
    SetHeadings(this, COM_InterpolateAngles(move.startHeading, move.moveHeading, part));
    return 1;
  }
  if (move.time < move.length) {
    move.phase = 1;
    pos = move.target + move.correction * ((move.time - APPROACH) / (move.length - APPROACH));
    SetHeadings(this, move.moveHeading);
    return 1;
  }
  EndBarMove(this, input);
  return 0;
}
