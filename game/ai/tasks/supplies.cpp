// Errands to comrades: healing them, bringing them ammunition.
#include "base/numbers.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/running_game.h"
#include "game/players/who_plays.h"

namespace {
struct s_Supply {
  bool (*is_needed)(const c_GM_player& by);
  u32 item;
  float item_time;  // seconds until it takes a weapon again
  u32 coming, done;
  const char *walk, *near, *not_needed, *gave_up;
};

float GetHealthShare(const c_GM_player& character) {
  return Ratio(character.health.Now(), character.health.Healable(), 1);
}

constexpr s_Supply HEALING{
    [](const c_GM_player& by) { return GetHealthShare(by) < 0.99f && by.GetPhase() != e_GM_pl_phase::dead; },
    60,
    2.5f,
    AI_SAY_MEDIC_COMING,
    AI_SAY_HEALED,
    "GotoHeal",
    "heal near",
    "SpecTask_GotoHeal A",
    "SpecTask_GotoHeal B"};
constexpr s_Supply AMMUNITION{
    [](const c_GM_player& by) { return by.inventory.CouldAmmoBeRefilled() && by.GetPhase() == e_GM_pl_phase::alive; },
    61,
    2,
    AI_SAY_AMMO_COMING,
    AI_SAY_AMMO_GIVEN,
    "GiveAmmo",
    "ammo near",
    "SpecTask_GiveAmmo A",
    "SpecTask_GiveAmmo B"};

void WalkToTarget(c_GM_pl_ai* ai, const s_Supply& supply) {
  s_GM_pl_ai_moveparams params{-1, AI_PACE_KEEP, 0.16f, 0.64f};
  if (!ai->IsScriptMode()) {
    params.stance = ai->IsFighting() ? PL_CROUCH : PL_STAND;
    params.pace = ai->IsFighting() || (ai->mode == AI_DANGER && AI_OneIn(2)) ? AI_PACE_SPRINT : AI_PACE_NORMAL;
  }
  ai->SpecTask_Walk(supply.walk, ai->errand.target->pos, &params);
  ai->errand.timer = AI_About(1.5f, 0.3f);
}

void BeginHandOver(c_GM_pl_ai* ai, const s_Supply& supply) {
  ai->weapon_choice.now_timer = supply.item_time;
  const u32 taken = ai->TakeItemInHand(supply.item);
  if (taken == AI_ITEM_MISSING) {
    ai->errand.task = AI_TASK_NONE;
    return;
  }
  if (ai->errand.task == AI_TASK_HEAL)
    for (c_GM_player* const one : {ai->player, ai->errand.target}) one->busy.Start(PL_BUSY_MOVE, 1.5f);
  ai->errand.stage = AI_STAGE_PREPARING;
  ai->errand.timer = taken == AI_ITEM_TAKEN ? 0.5f : 0.01f;
}
}  // namespace

void c_GM_pl_ai::SpecTask_GiveAmmo(c_GM_player* receiver) {
  if (!receiver) return;
  StartSpecTask(AI_TASK_GIVE_AMMO);
  errand.target = receiver;
  errand.delay = AI_About(1.3f, 0.3f);
}

void c_GM_pl_ai::SpecTask_GotoHeal(c_GM_player* patient) {
  if (!patient || GNT_game.IsMpClient()) return;
  StartSpecTask(AI_TASK_HEAL);
  errand.target = patient;
  if (patient == player) return;

  // The patient calls for it, or whoever stands by one who no longer can; then it answers.
  c_GM_player* caller = patient;
  if (patient->GetPhase() != e_GM_pl_phase::alive) {
    const c_GM_AiGroup* const group = patient->GetAIGroup();
    s_sphere around{{}, 8};
    if (!group || !patient->GetWorldHipsPos(&around.center)) return;
    if (!(caller = group->FindNearestMember(around, &patient, 1, nullptr, 0))) return;
  }
  GM_GenSpeech.Play(caller == patient ? AI_SAY_NEED_MEDIC : AI_SAY_MAN_DOWN, caller);
  errand.delay = AI_About(1.3f, 0.2f);
}

void c_GM_pl_ai::_DoTick_SpecTask_Supply(float dt) {
  const s_Supply& supply = errand.task == AI_TASK_HEAL ? HEALING : AMMUNITION;
  const c_GM_player* const target = errand.target;
  if (target->link.type != PL_LINK_NONE || !supply.is_needed(*target)) {
    const bool was_there = errand.stage >= AI_STAGE_ARRIVED;
    SpecTask_Abort(supply.not_needed);
    if (was_there) MoveAwayAfterUse(target);
    return;
  }
  if (errand.delay > 0 && (errand.delay -= dt) <= 0) Say(supply.coming);

  const float distance = player->pos.Dist(target->pos);
  const bool has_moved = target->pos.Dist(errand.goal) > 0.3f;
  if (errand.stage == AI_STAGE_ARRIVED)
    return has_moved || distance > 2 ? WalkToTarget(this, supply) : BeginHandOver(this, supply);
  if (errand.stage == AI_STAGE_WALKING && distance < 0.85f) {
    move.Stop(AI_MOVE_QUIET, supply.near);
    errand.stage = AI_STAGE_ARRIVED;
    errand.goal = target->pos;
    return;
  }
  if ((errand.timer -= dt) > 0) return;
  switch (errand.stage) {
    case AI_STAGE_START:
      return errand.tries-- <= 1 ? SpecTask_Abort(supply.gave_up) : WalkToTarget(this, supply);
    case AI_STAGE_WALKING:
      if (!IsFollowingWay() || has_moved) WalkToTarget(this, supply);
      return;
    case AI_STAGE_PREPARING:
      errand.stage = AI_STAGE_ACTING;
      errand.timer = 0.3f;
      if (errand.task != AI_TASK_HEAL || target != player) Say(supply.done);
      return;
    case AI_STAGE_ACTING:
      errand.stage = AI_STAGE_FINISHING;
      errand.timer = 2;
      return;
    default:
      errand.task = AI_TASK_NONE;
      MoveAwayAfterUse(target);
  }
}

void c_GM_pl_ai::MoveAwayAfterUse(const c_GM_player* target) {
  c_Vector3 aside;
  if (target->IsLocalHuman() || !AIGA_DynamicArray) return;
  if (AIGA_DynamicArray->GetNearestPoint(player->pos + AI_Unit(player->pos - target->pos), nullptr, &aside))
    MoveTo("after healing", aside, 0, nullptr, nullptr, nullptr, false, -1, 0);
}

void c_GM_pl_ai::_DoTick_MedicCheck(float dt) {
  if (GNT_game.IsMpClient() || IsScriptMode() || (medic_timer -= dt) > 0) return;
  medic_timer = AI_About(8, 2);
  if (HasSpecialTask() || !player->HasMedicSupplies(false)) return;
  if (GetHealthShare(*player) < 0.5f) return SpecTask_GotoHeal(player);

  const s_sphere around{player->pos, IsFighting() ? medic.combatRadius : medic.peaceRadius};
  const float way_limit = IsFighting() ? medic.combatWayLimit : medic.peaceWayLimit;
  float worst = std::min(IsFighting() ? medic.combatRatio : medic.peaceRatio, 1.0f);
  const u32 filter =
      GNT_FilterSide(player->GetSide()) | GNT_F_NOT_ENEMIES | GNT_F_COMA | GNT_F_LOCAL_AI | GNT_F_IN_PLAY;
  c_GM_player *near[64], *patient = nullptr;
  for (c_GM_player* const other :
       std::span(near, GNT_players->GetPlayersInSphere(near, std::size(near), filter, &around))) {
    if (other == player || other->link.type != PL_LINK_NONE || other->GetSide() != player->GetSide()) continue;
    if (GetHealthShare(*other) >= worst) continue;
    if (way_limit > 0 && !GM_AIGA_GetWayLength(player->pos, other->pos, way_limit, nullptr, player, false)) continue;
    patient = other;
    worst = GetHealthShare(*other);
  }
  SpecTask_GotoHeal(patient);
}
