// Aiming at what was asked for, how badly, and when the trigger is pulled.
#include "engine/core/angles.h"
#include "engine/skeleton/hit_volumes.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"

void c_GM_pl_ai::SetShootReq(const s_GM_pl_ai_shootreq& request) {
  shoot_req = request;
  if (request.kind == AI_REQ_PLAYER && !(request.flags & AI_REQ_LOOK_ONLY)) Say(AI_SAY_FIRING);
}

// Tells whether the shot would pass the friends near its first 15 units; with a target 40 away,
// the rest of the line isn't tested. The shooter and the excluded player, who is the target, don't
// count as obstacles.
bool s_GM_pl_ai_aimpoint::IsFireLineFree(const c_Vector3& start, const c_Vector3& direction,
                                         const c_GM_player* excluded) const {
  // NEAR2 is a squared distance, like the 8 * 8 that AlertNearShotLine passes to the same query,
  // so friends within 3 units of the line are gathered.
  constexpr float REACH = 15, NEAR2 = 9;
  const c_GM_player* const player = owner->player;
  const c_Vector3 along = AI_Unit(direction), line = along * std::min(direction.Length(), REACH);
  c_GM_player* friends[128];
  const u32 filter = GNT_FilterSide(player->GetSide()) | GNT_F_NOT_ENEMIES | GNT_F_IN_PLAY;
  u32 count = GNT_players->GetPlayersNearLine(friends, std::size(friends), filter, &start, &line, NEAR2);
  c_GM_player* const human = GM_CharacterInPlay(GM_LocalPlayer());
  // The local player is added if the query didn't return him and the array has room, so that he is
  // tested even when he stands farther from the line.
  if (human && !player->IsEnemy(human) && count < std::size(friends) && !std::count(friends, friends + count, human))
    friends[count++] = human;

  for (c_GM_player* const other : std::span(friends, count)) {
    if (other == player || other == excluded) continue;
    c_Vector3 chest;
    other->GetSightPos(&chest);
    // Skips those whose chest lies about 84 degrees or more off the line, which means beside or
    // behind the shooter.
    if (AI_Unit(chest - start).Dot(along) <= 0.1f) continue;
    // The margin grows with the aim error and the distance: an error of 0.07 at 10 units gives 0.1
    // * (1 + 0.1 * 10) = 0.2, and 0.8 for the local player.
    const float width = 0.1f * (1 + (owner->props.aimErrorXY + 0.03f) * player->pos.Dist(other->pos));
    s_ISKE_LineQuery query{&start, &line, other == human ? 4 * width : width};
    if (other->LineCollide(&query)) return false;
  }
  return true;
}

// ---- the shooting stage ----

namespace {
// For a player as target, a line found free counts as free for this many seconds, which spares the
// line tests in the frames between.
constexpr float RECHECK_TIME = 0.3f;

struct s_Aim {
  c_Vector3 eye, point;
  bool confirmed = false;  // the line has been found free
};

// Aims at the player while he can be seen and hit, else at where he was.
void AimAtPlayer(c_GM_pl_ai* ai, s_Aim* aim) {
  s_GM_pl_ai_shootreq& request = ai->shoot_req;
  c_Vector3 chest;
  request.player->GetSightPos(&chest);
  if (ai->hide_pose.IsPeeking()) {
    // The direction from the eye, which is a little off the corner.
    ai->hide_pose.progress = ai->hide_pose.GetPeekAmount(ai->hide_pose.hideout->Extended()->pos + chest - aim->eye);
    ai->hide_pose.tilt = AI_Pitch(chest - aim->eye) / (PI / 2);
    aim->eye = ai->GetEye();
  }
  const bool only_looks = request.flags & AI_REQ_LOOK_ONLY;
  const c_Vector3 point = only_looks ? request.player->pos : chest;
  // Until recheck runs out, the last finding stands. With visible at 1 the aim follows the player
  // himself; with 0, as ConfirmLine leaves it, it stays on the point in the request.
  if (request.recheck > 0) {
    aim->point = request.visible ? point : request.point;
    aim->confirmed = true;
    return;
  }
  aim->confirmed = COM_COL_IsAnyVisible(&aim->eye, &point, 1) &&
                   (only_looks || ai->aim_point.IsFireLineFree(aim->eye, point - aim->eye, request.player));
  aim->point = aim->confirmed ? point : request.point;
  if (aim->confirmed) {
    request.visible = 1;
    request.recheck = RECHECK_TIME;
  }
}

bool AreFourLinesFree(const s_Aim& aim) {
  constexpr float OFF = 0.2f;
  // Swapping x and y and negating one gives a level vector at right angles to the way: (3, 4)
  // becomes (4, -3), and at length 0.2 it is (0.16, -0.12).
  const c_Vector3 way = aim.point - aim.eye, across = AI_Unit({way.y, -way.x, 0}) * OFF;
  const c_Vector3 starts[] = {aim.eye + across, aim.eye - across, AI_Raised(aim.eye, OFF), AI_Raised(aim.eye, -OFF)};
  c_Vector3 lines[std::size(starts)];
  for (u32 i = 0; i < std::size(starts); i++) lines[i] = aim.point - starts[i];
  return COL_GetLinesCollision(starts, lines, std::size(starts), false);
}

// Second chance for a line that AimAtPlayer didn't confirm, and the only test for a request
// without a player. AI_REQ_BLIND skips the checks for obstacles and friends, but not the one for
// four lines.
bool ConfirmLine(c_GM_pl_ai* ai, const s_Aim& aim) {
  s_GM_pl_ai_shootreq& request = ai->shoot_req;
  if (!(request.flags & AI_REQ_BLIND) && !(AI_IsLineFree(aim.eye, aim.point) &&
                                           ai->aim_point.IsFireLineFree(aim.eye, aim.point - aim.eye, request.player)))
    return false;
  if (request.flags & AI_REQ_FOUR_LINES && !AreFourLinesFree(aim)) return false;
  request.visible = 0;
  // The 0.001 is used up by the next frame's subtraction of dt, so with AI_REQ_RECHECK the line is
  // tested again each frame.
  request.recheck = request.flags & AI_REQ_RECHECK ? 0.001f : RECHECK_TIME;
  return true;
}
}  // namespace

bool c_GM_pl_ai::MayFire() const {
  const c_GM_AiGroup* const group = player->GetAIGroup();
  return !(props.flags & AI_PROP_NO_FIRE || (group && group->stealth_mode));
}

// Turns the request into wishes for view and posture, then pulls the trigger if each gate lets it
// through. False means that there is no request or no weapon; true means that the request was
// handled, even if no shot came of it.
bool c_GM_pl_ai::_Fill_Shoot(s_GM_pl_input* input, float dt) {
  // A tenth of PI: the view must be within 18 degrees of the wished yaw to either side.
  constexpr float ON_TARGET = 0.31415927f;
  s_GM_pl_ai_shootreq& request = shoot_req;
  if (request.kind == AI_REQ_NONE || !player->GetCurWeapon()) return false;
  request.recheck -= dt;
  s_Aim aim{GetEye(), request.point};
  if (request.player) AimAtPlayer(this, &aim);
  // Kept before the error is added, so that the point remembered is the one meant and not the
  // scattered one.
  last_target = {request.player ? 6.0f : 4.0f, aim.point, request.player};

  const bool only_looks = request.flags & AI_REQ_LOOK_ONLY, peeks = hide_pose.IsPeeking();
  if (!only_looks) aim.point += aim_point.GetOffset();
  if (!peeks) {
    watch_places.rate = 0.1f;
    wish.Face(aim.eye, aim.point);
    if (request.flags & AI_REQ_STANCE) wish.stance = request.stance;
    if (request.flags & AI_REQ_AIM) wish.aim = request.aim > 0;
    if (request.flags & AI_REQ_LEAN) wish.lean = request.lean;
  }
  if (only_looks || (!peeks && !HasPosture(*player, request.flags, request.stance, request.aim, request.lean)))
    return true;

  // Reached only in the right posture. Each call renews the hold time that keeps the error
  // wandering, and the offset added above still comes from the state before this call.
  aim_point.SetDistance(aim.eye.Dist(aim.point), request.player);
  if (!MayFire()) return true;
  if (!steadiness.CanFire(*this, aim.eye, aim.point)) return true;
  if (!peeks && std::fabs(COM_hlp_GetAnglesDiff(player->view.yaw, wish.yaw)) >= ON_TARGET) return true;
  // Comes last, so that the line tests run only when nothing else holds the shot back.
  if (!aim.confirmed && !ConfirmLine(this, aim)) return true;
  input->fire_pressed = true;
  situation.reaction_pending = situation.IsReactionPending(request.player);
  return true;
}

// ---- the error of the aim ----

c_Vector3 s_GM_pl_ai_aimpoint::GetOffset() const {
  // Goes evenly from one offset to the next: 0.1 into a blend of 0.4 is a quarter of the way. A
  // length of 0 means a fixed offset and must not reach the division.
  return blend_len > 0 ? from + (to - from) * (blend_time / blend_len) : from;
}

c_Vector3 s_GM_pl_ai_aimpoint::NewOffset(const c_GM_player* target) const {
  constexpr float NEAR = 12;  // from there on he aims ever better
  const s_SC_P_AI_props& props = owner->props;
  // Below 12 units the error shrinks with the square of the distance, beyond that in proportion to
  // it: 6 gives 0.3, 12 gives 1.2 and 24 gives 2.4.
  float scale = 0.1f * distance * std::min(distance / NEAR, 1.0f);
  if (owner->situation.reaction_pending || owner->situation.IsReactionPending(target)) scale *= props.earlyShotScatter;
  return c_Vector3{GAM_FRandSym(props.aimErrorXY), GAM_FRandSym(props.aimErrorXY), GAM_FRandSym(props.aimErrorZ)} *
         scale;
}

void s_GM_pl_ai_aimpoint::DoTick(float dt) {
  // The order of the conditions matters: hold_time always runs down, but the blend advances only
  // while it lasts and only if there is a blend.
  if ((hold_time -= dt) >= 0 && blend_len != 0 && (blend_time += dt) >= blend_len) Wander(nullptr);
}

void s_GM_pl_ai_aimpoint::Wander(const c_GM_player* target) {
  // The new blend starts where the last one ended, so the aim doesn't jump.
  from = to;
  to = NewOffset(target);
  blend_time = 0;
  blend_len = AI_Between(owner->props.aimBlendMin, owner->props.aimBlendMax);
}

void s_GM_pl_ai_aimpoint::Restart(float new_distance, const c_GM_player* target) {
  distance = new_distance;
  from = to = NewOffset(target);
  blend_len = 0;
  // With aimBlendMin at 0 the length stays 0, and the same error holds until the next restart.
  if (owner->props.aimBlendMin != 0) Wander(target);
}

void s_GM_pl_ai_aimpoint::SetDistance(float new_distance, const c_GM_player* target) {
  // A change from 20 to 25 keeps the present error, one from 20 to 26 draws a new one. As distance
  // is updated on each call, a slow drift never adds up to a restart.
  if (hold_time > 0 && std::fabs(new_distance - distance) < 6)
    distance = new_distance;
  else
    Restart(new_distance, target);
  hold_time = 1;
}

void s_GM_pl_ai_steadiness::DoTick(const c_GM_pl_ai& ai, float dt) {
  // Turning adds and time takes away: with turnUnsteady at 2, a turn of 0.5 adds 1, which one
  // second of stillness removes. The upper limit bounds how long he needs to settle.
  value += std::fabs(COM_hlp_GetAnglesDiff(last_yaw, ai.player->view.yaw)) * ai.props.turnUnsteady;
  last_yaw = ai.player->view.yaw;
  value = std::max(std::min(value - dt, ai.props.unsteadyMax), 0.0f);
}

bool s_GM_pl_ai_steadiness::CanFire(const c_GM_pl_ai& ai, const c_Vector3& eye, const c_Vector3& target) const {
  // Up close he fires however unsteady he is. closeRange2 is compared with a squared distance, so
  // 9 stands for 3 units.
  return value < ai.props.unsteadyFire || eye.Dist2(target) < ai.props.closeRange2;
}
