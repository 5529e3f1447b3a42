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

bool c_GM_pl_ai::FindSpotBeside(const c_GM_player* other, c_Vector3* out, u32* side, const c_Vector3* from) {
  c_Vector3 hips, chest;
  if (!AIGA_DynamicArray || !other->GetWorldBonePos(1, &hips) || !other->GetWorldBonePos(3, &chest)) return false;
  const c_Vector3 left = AI_Unit({hips.y - chest.y, chest.x - hips.x, 0});
  const auto beside = [&](u32 which, float distance) { return hips + left * (which ? -distance : distance); };
  const auto take = [&](const c_Vector3& spot) {
    if (player->blocker) player->blocker->ReleaseIfNear(spot);  // it may stand there already
    return AIGA_DynamicArray->SetEnd(*out = spot);
  };
  if (!from) return take(beside(*side, 0.5f));

  const c_Vector3 spots[] = {beside(0, 0.57f), beside(1, 0.57f)};
  const u32 nearer = spots[1].Dist2(*from) <= spots[0].Dist2(*from);
  for (const u32 which : {nearer, 1 - nearer}) {
    if (!GM_AIGA_GetWayLength(*from, spots[which], props.besideWayLimit, nullptr, player, false)) continue;
    *side = which;
    return take(spots[which]);
  }
  return false;
}

void c_GM_pl_ai::SpecTask_SearchKilled(float factor) {
  if (GNT_game.IsMultiplayer() || IsScriptMode() || !player->IsFreeToMove() || HasSpecialTask()) return;
  if (props.bodySearchRange <= 0.1f) return;
  const s_sphere around{player->pos, factor * props.bodySearchRange};
  const u32 filter = GNT_FilterSide(player->GetSide()) | GNT_F_ENEMIES | GNT_F_DEAD | GNT_F_NOT_ALIVE | GNT_F_IN_PLAY;
  c_GM_player* bodies[64];
  for (c_GM_player* const body :
       std::span(bodies, GNT_players->GetPlayersInSphere(bodies, std::size(bodies), filter, &around))) {
    if (body->pl_flags & PL_SEARCHED || !body->model.skel || SKE_SIK_IsMoving(body->model.skel->skelet)) continue;
    body->pl_flags |= PL_SEARCHED;
    if (!FindSpotBeside(body, &errand.goal, &errand.side, &player->pos)) continue;
    StartSpecTask(AI_TASK_SEARCH_BODY);
    errand.target = body;
    const bool wary = !AI_OneIn(3);
    errand.look_dist2 = wary ? AI_Square(AI_About(6, 2)) : 0;
    errand.action = wary && AI_OneIn(4) ? AI_BODY_SEARCH_AND_SHOOT + AI_Pick(2) : u32{AI_BODY_SEARCH};
    return;
  }
}

namespace {
void WalkToBody(c_GM_pl_ai* ai, const c_Vector3& spot) {
  if (ai->errand.tries-- <= 1) return ai->SpecTask_Abort("SpecTask_SearchKilled B");
  const s_GM_pl_ai_moveparams params{PL_STAND, AI_PACE_NORMAL, 0.16f, 0.04f};
  ai->SpecTask_Walk("SearchKilled", spot, &params);
  ai->errand.timer = AI_About(4, 0.3f);
}

void Approach(c_GM_pl_ai* ai) {
  if (ai->player->pos.Dist2(ai->errand.goal) >= ai->errand.look_dist2) return;
  ai->move.watch = {.on = 1,
                    .timer = 0.2f,
                    .status = AI_WATCH_PLAYER,
                    .player = ai->errand.target,
                    .pos = ai->errand.target->pos,
                    .aim = 1};
}

void BeginSearch(c_GM_pl_ai* ai) {
  ai->move.watch = {};
  c_Vector3 spot, hips;
  if (!ai->FindSpotBeside(ai->errand.target, &spot, &ai->errand.side, nullptr) ||
      !ai->errand.target->GetWorldHipsPos(&hips)) {
    ai->errand.task = AI_TASK_NONE;
    return;
  }
  if (spot.Dist(ai->errand.goal) > 0.3f) return WalkToBody(ai, spot);
  ai->errand.timer = 0;
  if (ai->errand.action != AI_BODY_SHOOT) {
    if (std::fabs(COM_hlp_GetAnglesDiff(ai->player->view.yaw, AI_Heading(hips - ai->player->pos))) > 0.1f) return;
    const std::string file = FMT_Text("g\\anims\\specials\\s0%d.stg", 40 + AI_Pick(2));
    ai->errand.timer =
        ai->player->anims.PlayUserAnim(GAM_ANIM_LoadStream(file.c_str()), 0.1f, 0.1f, 1, 0, file.c_str(), 0, 0, 0);
  }
  ai->errand.stage = AI_STAGE_PREPARING;
}

void AimAtBody(c_GM_pl_ai* ai, u32 flags, float seconds, u32 next_stage, float stage_time) {
  const s_SC_P_AI_WatchShoot order{.flags = flags | AI_ORDER_KEEP_STANCE,
                                   .player = ai->errand.target->gnt_player,
                                   .point = ai->errand.target->pos,
                                   .time = seconds,
                                   .aim = 1};
  ai->SetWatchShoot(&order);
  ai->errand.stage = next_stage;
  ai->errand.timer = stage_time;
}
}  // namespace

void c_GM_pl_ai::_DoTick_SpecTask_SearchKilled(float dt) {
  // The mode is not updated during an errand, so the tables are asked as well.
  if (IsFighting() || situation.known.count || situation.CountAlarms())
    return SpecTask_Abort("_DoTick_SpecTask_SearchKilled, danger");
  if (IsScriptMode()) return SpecTask_Abort("_DoTick_SpecTask_SearchKilled, script mode");
  if (errand.stage == AI_STAGE_START) {
    c_Vector3 spot;
    const bool lies_there =
        FindSpotBeside(errand.target, &spot, &errand.side, nullptr) && spot.Dist(errand.goal) <= 1.5f;
    return lies_there ? WalkToBody(this, spot) : SpecTask_Abort("SpecTask_SearchKilled A");
  }
  if (errand.stage == AI_STAGE_WALKING) return Approach(this);
  if (errand.stage == AI_STAGE_ARRIVED) return BeginSearch(this);
  if ((errand.timer -= dt) >= 0) return;

  const bool shoots = errand.action != AI_BODY_SEARCH;
  if (errand.stage == AI_STAGE_PREPARING && shoots) return AimAtBody(this, 0, 1.3f, AI_STAGE_ACTING, 1.2f);
  if (errand.stage == AI_STAGE_ACTING)
    return AimAtBody(this, AI_ORDER_SHOOT | AI_ORDER_CHECK_LINE, AI_About(0.4f, 0.15f), AI_STAGE_FINISHING, 0.9f);
  errand.task = AI_TASK_NONE;
  wish.pitch = 0;
  wish.aim = 0;
  Say(shoots ? AI_SAY_BODY_SHOT : AI_SAY_BODY_SEARCHED);
}
