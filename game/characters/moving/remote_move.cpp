// Characters of other machines move between the last two states that have arrived.
#include "engine/physics/bodies.h"
#include "engine/scene/barriers.h"
#include "engine/scene/ladders.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/level/ladders.h"
#include "game/players/player.h"
#include "game/players/remote_state.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

struct s_Between {
  float a = 0, b = 1;  // weights of the earlier and the later state
  float operator()(float from, float to) const { return a * from + b * to; }
  // The short way round; the result may leave the circle.
  float Angle(float from, float to) const {
    if (std::fabs(from - to) >= PI) (from < to ? from : to) += TWO_PI;
    return (*this)(from, to);
  }
};

void EndMode(c_GM_player* player, u32 mode, const s_GNT_PlayerSnapshot& later) {
  switch (mode) {
    case PL_MODE_BARRIER:
    case PL_MODE_LADDER:
      player->pos = later.position;
      return player->Settle();
    case PL_MODE_PRONE:
      player->lying.remote = false;
      return;
  }
}

// An animation may end here before its end is told: the body then waits where it is, and does not begin again.
bool IsAheadOf(c_GM_player* player, const s_GNT_PlayerSnapshot& later) {
  s_GM_pl_barmove& crossing = player->bar_move;
  s_GM_pl_specmove& move = player->spec_move;
  if (!crossing.active && later.mode != PL_MODE_BARRIER) crossing.time = 0;
  if (!move.active && later.mode != PL_MODE_SPECIAL) move.time = 0;
  if (later.mode == PL_MODE_BARRIER)
    return !crossing.active && crossing.time > 0 && crossing.target.Dist2(later.barrier.target) == 0;
  return later.mode == PL_MODE_SPECIAL && !move.active && move.time > 0 && move.target.Dist2(later.special.target) == 0;
}

// His places come later than those of the lift that he rides on: without this he would stand in its floor, or above it.
void StayOnLift(c_GM_player* player, const s_GNT_RemoteState& state) {
  constexpr float FARTHEST = 0.9f, JUMPS = 2.5f;  // metres, m/s
  float height;
  if (GNT_game.IsServer() || std::fabs(state.later.position.z - state.earlier.position.z) > JUMPS * state.length)
    return;
  if (COL_GetMovingFloor(&player->pos, FARTHEST, &height)) player->pos.z = height;
}

void FollowBarrier(c_GM_player* player, const s_GNT_PlayerSnapshot& b) {
  if (player->bar_move.active) return;
  const s_sphere near{b.barrier.target, 2};
  if (c_BARANIM* const barrier = COM_BARANIM_Get(&near, b.barrier.barrier))
    player->StartBarMove(barrier, b.barrier.point, b.barrier.target, &b.barrier);
}

void FollowGun(c_GM_mwp* gun, const s_GNT_Angles& a, const s_GNT_Angles& b, const s_Between& between) {
  gun->yaw = between.Angle(a.yaw, b.yaw);
  gun->pitch = between(a.pitch, b.pitch);
  gun->ApplyAngles();
}

void FollowSeat(s_GM_pl_link* link, const s_GNT_Angles& a, const s_GNT_Angles& b, const s_Between& between) {
  const s_GM_veh_seat* const seat = link->GetSeat();
  if (!seat) return;
  if (seat->gun) return FollowGun(seat->gun, a, b, between);
  link->pitch = between(a.pitch, b.pitch);
  link->yaw = between.Angle(a.yaw, b.yaw);
}

void FollowLadder(c_GM_player* player, const s_GNT_LadderState& a, const s_GNT_LadderState& b,
                  const s_Between& between) {
  c_BES_Ladder* const on = GNT_ladders.Find(b.ladder);
  if (!on) return;
  if (!player->ladder.ladder) player->Settle();
  player->collision.EndCollisions();
  s_GM_pl_ladder& ladder = player->ladder;
  ladder.ladder = on;
  ladder.pitch = between(a.pitch, b.pitch);
  ladder.heading = between(a.yaw, b.yaw);
  if (ladder.phase == b.phase && ladder.rung == b.rung) return;
  ladder.phase = b.phase;
  ladder.rung = b.rung;
  ladder.time = 0;
  player->ladder.SetLadderPhaseDuration(player->anims);
}

// Answers by how much the whole body turns: it follows when the neck can turn no further.
float FollowCrawl(c_GM_player* player, const s_GNT_RemoteState& state, const s_Between& between) {
  const s_GNT_PlayerSnapshot &a = state.earlier, &b = state.later;
  player->lying.UnpackProneNormals(player->pos, a, b, between.a, between.b);
  float turn = 0;
  if (a.position.Dist2(b.position) <= 0.02f * 0.02f && std::fabs(b.prone_yaw) >= 0.7846128f) {
    turn = player->gait.leg_yaw - player->view.yaw;
    if (b.prone_yaw > 0 ? turn > 0 : turn < 0) turn = 0;
  }
  player->gait.body_yaw = player->gait.leg_yaw = player->view.yaw;
  player->collision.UpdateColObject();
  return turn;
}

void BeginSpecialMove(c_GM_player* player, const s_GNT_SpecialMove& b) {
  s_GM_pl_specmove& move = player->spec_move;
  player->Settle();
  move.active = 1;
  move.anim = b.animation;
  move.heading = b.heading;
  move.time = b.time;
  move.target = b.target;
  move.way = b.travel;
  move.start = b.start;
  const c_ske_stream* const stream = player->anims.GetAnim(0, b.animation);
  move.length = stream ? stream->GetDuration() : 0;
}

}  // namespace

void c_GM_player::DoTick_RemoteMove(s_GNT_RemoteState* state, float dt) {
  if (GNT_game.IsServer() && GetPhase() == e_GM_pl_phase::alive) {
    if (stance.now < PL_PRONE) phys_body.SyncRemotePush();
    phys_body.DoTick_SendPush(dt);  // also while he lies: none waits until he gets up
  }
  if (!(state->length > 0) || !state->later.IsPossible(this) || IsAheadOf(this, state->later)) return;
  const s_GNT_PlayerSnapshot &a = state->earlier, &b = state->later;
  if (const u32 mode = GetBodyStateCode(); mode != b.mode) {
    state->elapsed = state->length = 1;
    EndMode(this, mode, b);
  }

  s_Between between;
  between.b = state->elapsed / state->length;
  between.a = 1 - between.b;
  pos = a.position * between.a + b.position * between.b;
  view.pitch = between(a.pitch, b.pitch);
  view.yaw = between(a.yaw, b.yaw);
  lying.yaw = between(a.prone_yaw, b.prone_yaw);
  aim.weight = between(a.aim, b.aim);
  aim.posture = between(a.aim2, b.aim2);
  aim.lean = between(a.lean, b.lean);

  const s_Between in_mode = a.mode == b.mode ? between : s_Between{};
  switch (b.mode) {
    case PL_MODE_FOOT:
      StayOnLift(this, *state);
      if (stance.now < PL_PRONE) collision.UpdateColObject();
      return;
    case PL_MODE_BARRIER:
      return FollowBarrier(this, b);
    case PL_MODE_GUN:
      phys_body.Update(nullptr);  // the last thing told of him on foot may have come after he took it
      if (link.type == PL_LINK_GUN) FollowGun(link.gun, a.gun, b.gun, in_mode);
      return;
    case PL_MODE_SEAT:
      return FollowSeat(&link, a.seat, b.seat, in_mode);
    case PL_MODE_LADDER:
      return FollowLadder(this, a.ladder, b.ladder, in_mode);
    case PL_MODE_PRONE:
      return TurnOnTheSpot(dt, FollowCrawl(this, *state, between));
    case PL_MODE_SPECIAL:
      if (spec_move.active) return;
      BeginSpecialMove(this, b.special);
      return SetSpecialMovePos();
  }
}

// Little is told of one who is far away or behind the player's back: he falls where he is, not where he was.
void c_GM_player::CatchUpWithOwner() {
  constexpr float HIDDEN_BY_FALL = 1.5f;  // metres
  s_GNT_RemoteState* const told = gnt_player ? gnt_player->remote.get() : nullptr;
  if (!told || !told->received || told->later.position.Dist2(GetPos()) < HIDDEN_BY_FALL * HIDDEN_BY_FALL) return;
  told->elapsed = told->length;
  DoTick_RemoteMove(told, 0);
  UpdateSkeleton();
}
