// When all is quiet, somebody goes over to a fallen enemy and makes sure.
#include "base/format.h"
#include "engine/core/angles.h"
#include "engine/skeleton/ragdoll.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/players/who_plays.h"

// Sends a character to a fallen enemy nearby and has him search the body, shoot it, or do both.
// SpecTask_SearchKilled picks the body and starts the errand, and DoTick_SearchKilled then drives
// it by `stage`: a walk, the check on arrival in BeginSearch, then steps timed by `timer`, until
// `task` is cleared. FindSpotBeside has to choose `side` once with `from` before the later calls
// without it, which ask where that same side lies now.
bool s_GM_pl_ai_errand::FindSpotBeside(const c_GM_player* other, c_Vector3* out, const c_Vector3* from) {
  c_GM_player* const player = owner->player;
  c_Vector3 hips, chest;
  if (!AIGA_DynamicArray || !other->GetWorldBonePos(1, &hips) || !other->GetWorldBonePos(3, &chest)) return false;
  // The line from hips to chest turned by a quarter and kept level. With the chest 1 m along +y
  // from the hips this gives (-1, 0, 0).
  const c_Vector3 left = AI_Unit({hips.y - chest.y, chest.x - hips.x, 0});
  const auto beside = [&](u32 which, float distance) { return hips + left * (which ? -distance : distance); };
  const auto take = [&](const c_Vector3& spot) {
    if (player->blocker) player->blocker->ReleaseIfNear(spot);  // it may stand there already
    // `out` is written before SetEnd answers, so it has changed even when the result is false.
    return AIGA_DynamicArray->SetEnd(*out = spot);
  };
  if (!from) return take(beside(side, 0.5f));

  const c_Vector3 spots[] = {beside(0, 0.57f), beside(1, 0.57f)};
  // The comparison serves as an index: squared distances of 4 and 1 give `nearer` 1, and `1 -
  // nearer` then tries side 0.
  const u32 nearer = spots[1].Dist2(*from) <= spots[0].Dist2(*from);
  for (const u32 which : {nearer, 1 - nearer}) {
    if (!GM_AIGA_GetWayLength(*from, spots[which], owner->props.besideWayLimit, nullptr, player, false)) continue;
    side = which;
    return take(spots[which]);
  }
  return false;
}

void s_GM_pl_ai_errand::SpecTask_SearchKilled(float factor) {
  const c_GM_player* const player = owner->player;
  const s_SC_P_AI_props& props = owner->props;
  if (GNT_game.IsMultiplayer() || owner->IsScriptMode() || !player->IsFreeToMove() || task) return;
  if (props.bodySearchRange <= 0.1f) return;
  const s_sphere around{player->pos, factor * props.bodySearchRange};
  const u32 filter = GNT_FilterSide(player->GetSide()) | GNT_F_ENEMIES | GNT_F_DEAD | GNT_F_NOT_ALIVE | GNT_F_IN_PLAY;
  c_GM_player* bodies[64];
  for (c_GM_player* const body :
       std::span(bodies, GNT_players->GetPlayersInSphere(bodies, std::size(bodies), filter, &around))) {
    // The spot is worked out from the bones, so a body that still moves is left unmarked for a
    // later look.
    if (body->pl_flags & PL_SEARCHED || !body->model.skel || SKE_SIK_IsMoving(body->model.skel->skelet)) continue;
    // Marked before the spot is looked for: a body that nobody can get beside is not tried again
    // and again.
    body->pl_flags |= PL_SEARCHED;
    if (!FindSpotBeside(body, &goal, &player->pos)) continue;
    Start(AI_TASK_SEARCH_BODY);
    // This has to follow Start, which clears `target`. `goal` and `side` from FindSpotBeside
    // survive Start.
    target = body;
    if (owner->team_cmd.mode == AI_TEAM_JOINED) owner->main_task.Interrupt();
    const bool wary = !AI_OneIn(3);
    // Squared, because Approach compares it with Dist2: 6 m becomes 36. With 0 Approach returns at
    // once, so he walks up without watching the body.
    look_dist2 = wary ? AI_Square(AI_About(6, 2)) : 0;
    // Adding 0 or 1 to the first shooting action gives 1, search and shoot, or 2, shoot without a
    // search.
    action = wary && AI_OneIn(4) ? AI_BODY_SEARCH_AND_SHOOT + AI_Pick(2) : u32{AI_BODY_SEARCH};
    return;
  }
}

void s_GM_pl_ai_errand::WalkToBody(const c_Vector3& spot) {
  // The 3 tries from Start allow two walks: 3 and 2 pass, 1 aborts. After a walk that was stopped
  // the callback leaves 1, so there is no other.
  if (tries-- <= 1) return Abort("SpecTask_SearchKilled B");
  const s_GM_pl_ai_moveparams params{PL_STAND, AI_PACE_NORMAL, 0.16f, 0.04f};
  Walk("SearchKilled", spot, &params);
  timer = AI_About(4, 0.3f);
}

void s_GM_pl_ai_errand::Approach() {
  // Asked on each tick of the walk, so the short watch below is renewed for as long as he is near
  // enough.
  if (owner->player->pos.Dist2(goal) >= look_dist2) return;
  owner->move.watch = {
      .on = 1, .timer = 0.2f, .status = AI_WATCH_PLAYER, .player = target, .pos = target->pos, .aim = 1};
}

void s_GM_pl_ai_errand::BeginSearch() {
  owner->move.watch = {};
  c_Vector3 spot, hips;
  if (!FindSpotBeside(target, &spot, nullptr) || !target->GetWorldHipsPos(&hips)) {
    task = AI_TASK_NONE;
    return;
  }
  // The body may have been moved during the walk. More than 0.3 m from the last goal costs another
  // try.
  if (spot.Dist(goal) > 0.3f) return WalkToBody(spot);
  timer = 0;
  if (action != AI_BODY_SHOOT) {
    // The stage stays at arrived, so this is asked again on the next tick until he faces the hips
    // to within 0.1 radians, about 6 degrees.
    if (std::fabs(COM_hlp_GetAnglesDiff(owner->player->view.yaw, AI_Heading(hips - owner->player->pos))) > 0.1f) return;
    const std::string file = FMT_Text("g\\anims\\specials\\s0%d.stg", 40 + AI_Pick(2));
    timer =
        owner->player->anims.PlayUserAnim(GAM_ANIM_LoadStream(file.c_str()), 0.1f, 0.1f, 1, 0, file.c_str(), 0, 0, 0);
  }
  stage = AI_STAGE_PREPARING;
}

void s_GM_pl_ai_errand::AimAtBody(u32 flags, float seconds, u32 next_stage, float stage_time) {
  // `seconds` limits the order and `stage_time` the stage. The first order runs 1.3 s against a
  // stage of 1.2 s, so he still aims when the order to shoot replaces it.
  const s_SC_P_AI_WatchShoot order{.flags = flags | AI_ORDER_KEEP_STANCE,
                                   .player = target->gnt_player,
                                   .point = target->pos,
                                   .time = seconds,
                                   .aim = 1};
  owner->SetWatchShoot(&order);
  stage = next_stage;
  timer = stage_time;
}

void s_GM_pl_ai_errand::DoTick_SearchKilled(float dt) {
  // The mode is not updated during an errand, so the tables are asked as well.
  if (owner->IsFighting() || owner->situation.known.count || owner->situation.CountAlarms())
    return Abort("_DoTick_SpecTask_SearchKilled, danger");
  if (owner->IsScriptMode()) return Abort("_DoTick_SpecTask_SearchKilled, script mode");
  if (stage == AI_STAGE_START) {
    c_Vector3 spot;
    // A walk that failed also comes back to this stage, so the body is looked up again before each
    // new walk.
    const bool lies_there = FindSpotBeside(target, &spot, nullptr) && spot.Dist(goal) <= 1.5f;
    return lies_there ? WalkToBody(spot) : Abort("SpecTask_SearchKilled A");
  }
  if (stage == AI_STAGE_WALKING) return Approach();
  if (stage == AI_STAGE_ARRIVED) return BeginSearch();
  if ((timer -= dt) >= 0) return;

  const bool shoots = action != AI_BODY_SEARCH;
  // A mere search skips both aiming steps and ends below as soon as its animation time is over.
  if (stage == AI_STAGE_PREPARING && shoots) return AimAtBody(0, 1.3f, AI_STAGE_ACTING, 1.2f);
  if (stage == AI_STAGE_ACTING)
    return AimAtBody(AI_ORDER_SHOOT | AI_ORDER_CHECK_LINE, AI_About(0.4f, 0.15f), AI_STAGE_FINISHING, 0.9f);
  task = AI_TASK_NONE;
  owner->wish.pitch = 0;
  owner->wish.aim = 0;
  owner->Say(shoots ? AI_SAY_BODY_SHOT : AI_SAY_BODY_SEARCHED);
}
