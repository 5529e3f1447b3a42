// Errands to comrades: healing them, bringing them ammunition.
#include "base/numbers.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_ends.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/running_game.h"
#include "game/players/who_plays.h"

namespace {
// What differs between healing and bringing ammunition; DoTick_Supply runs both through the same
// stages. The tables below are filled by position, so their values must keep the order of these
// fields.
struct s_Supply {
  bool (*is_needed)(const c_GM_player& by);
  u32 item;
  float item_time;  // seconds until it takes a weapon again
  u32 coming, done;
  const char *walk, *near, *not_needed, *gave_up;
};

// Measured against the health that healing can restore: 30 of 60 gives 0.5.
float GetHealthShare(const c_GM_player& character) {
  return Ratio(character.health.Now(), character.health.Healable(), 1);
}

constexpr s_Supply HEALING{[](const c_GM_player& by) { return by.CanBeHealed(); },
                           60,
                           2.5f,
                           AI_SAY_MEDIC_COMING,
                           AI_SAY_HEALED,
                           "GotoHeal",
                           "heal near",
                           "SpecTask_GotoHeal A",
                           "SpecTask_GotoHeal B"};
// Unlike a patient, a receiver has to be alive, or the errand ends.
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

// Any task but healing gives AMMUNITION, so ask while the errand still has its task.
const s_Supply& SupplyOf(u32 task) { return task == AI_TASK_HEAL ? HEALING : AMMUNITION; }

// Who lies on a vehicle is reached from the ground beside it.
c_Vector3 GetPlaceAt(const c_GM_player& target) {
  constexpr float STEP = 0.5f;
  c_Vector3 beside;
  // With the target at height 1.2 and the ground at 0.3 the difference is 0.9, so he goes to the
  // ground. Below 0.5, or with no place found, he goes to the target itself.
  return GM_AIGA_FindPlaceBeside(target.pos, &beside) && target.pos.z - beside.z >= STEP ? beside : target.pos;
}
}  // namespace

void s_GM_pl_ai_errand::SpecTask_GiveAmmo(c_GM_player* receiver) {
  if (!receiver) return;
  Start(AI_TASK_GIVE_AMMO);
  target = receiver;
  delay = AI_About(1.3f, 0.3f);
}

void s_GM_pl_ai_errand::SpecTask_GotoHeal(c_GM_player* patient) {
  // _DoTick_MedicCheck passes null when it has found nobody.
  if (!patient || GNT_game.IsMpClient()) return;
  Start(AI_TASK_HEAL);
  target = patient;
  // Healing himself needs neither a call nor an answer.
  if (patient == owner->player) return;

  // The patient calls for it, or whoever stands by one who no longer can; then it answers.
  c_GM_player* caller = patient;
  if (patient->GetPhase() != e_GM_pl_phase::alive) {
    const c_GM_AiGroup* const group = patient->GetAIGroup();
    s_sphere around{{}, 8};
    // From here on a return only skips the speech; the errand has already started.
    if (!group || !patient->GetWorldHipsPos(&around.center)) return;
    if (!(caller = group->FindNearestMember(around, &patient, 1, nullptr, 0))) return;
  }
  GM_GenSpeech.Play(caller == patient ? AI_SAY_NEED_MEDIC : AI_SAY_MAN_DOWN, caller);
  delay = AI_About(1.3f, 0.2f);
}

void s_GM_pl_ai_errand::WalkToTarget() {
  // In script mode these values stay; otherwise stance and pace follow the situation.
  s_GM_pl_ai_moveparams params{-1, AI_PACE_KEEP, 0.16f, 0.64f};
  if (!owner->IsScriptMode()) {
    params.stance = owner->IsFighting() ? PL_CROUCH : PL_STAND;
    params.pace = owner->IsFighting() || (owner->mode == AI_DANGER && AI_OneIn(2)) ? AI_PACE_SPRINT : AI_PACE_NORMAL;
  }
  Walk(SupplyOf(task).walk, GetPlaceAt(*target), &params);
  timer = AI_About(1.5f, 0.3f);
}

void s_GM_pl_ai_errand::BeginHandOver() {
  // Set before the item is taken, so that he does not go back to a weapon during the hand-over.
  owner->weapon_choice.now_timer = SupplyOf(task).item_time;
  const u32 taken = owner->weapon_choice.TakeItemInHand(SupplyOf(task).item);
  if (taken == AI_ITEM_MISSING) {
    task = AI_TASK_NONE;
    return;
  }
  if (task == AI_TASK_HEAL)
    for (c_GM_player* const one : {owner->player, target}) one->busy.Start(PL_BUSY_MOVE, 1.5f);
  stage = AI_STAGE_PREPARING;
  // A change of item gets half a second; one already in hand needs next to no wait.
  timer = taken == AI_ITEM_TAKEN ? 0.5f : 0.01f;
}

// Needs a target that is not null. Need, speech and distance are checked every tick; the timer
// holds back only the steps in the switch.
void s_GM_pl_ai_errand::DoTick_Supply(float dt) {
  const s_Supply& supply = SupplyOf(task);
  if (target->link.type != PL_LINK_NONE || !supply.is_needed(*target)) {
    // Relies on the stages being numbered in order, and is read before Abort ends the errand.
    const bool was_there = stage >= AI_STAGE_ARRIVED;
    Abort(supply.not_needed);
    if (was_there) MoveAwayAfterUse();
    return;
  }
  // Once the delay has run out the first test fails, so this is said once.
  if (delay > 0 && (delay -= dt) <= 0) owner->Say(supply.coming);

  const c_Vector3 place = GetPlaceAt(*target);
  const float distance = owner->player->pos.Dist(place);
  const bool has_moved = place.Dist(goal) > 0.3f;
  // Who lies off the ground that he can walk on is reached from its edge.
  if (stage == AI_STAGE_ARRIVED) return has_moved ? WalkToTarget() : BeginHandOver();
  if (stage == AI_STAGE_WALKING && distance < 0.85f) {
    owner->move.Stop(AI_MOVE_QUIET, supply.near);
    stage = AI_STAGE_ARRIVED;
    // Without this, a target that had moved 0.4 since the walk began would count as moved on the
    // next tick, and he would set off again instead of handing over.
    goal = place;
    return;
  }
  if ((timer -= dt) > 0) return;
  switch (stage) {
    case AI_STAGE_START:
      // With 3 tries left he walks, with 2 he walks again, and with 1 he gives up. The new walks
      // started below while he is walking use up none.
      return tries-- <= 1 ? Abort(supply.gave_up) : WalkToTarget();
    case AI_STAGE_WALKING:
      if (!owner->move.IsFollowingWay() || has_moved) WalkToTarget();
      return;
    case AI_STAGE_PREPARING:
      stage = AI_STAGE_ACTING;
      timer = 0.3f;
      if (task != AI_TASK_HEAL || target != owner->player) owner->Say(supply.done);
      return;
    case AI_STAGE_ACTING:
      stage = AI_STAGE_FINISHING;
      timer = 2;
      return;
    default:
      task = AI_TASK_NONE;
      // The stage after acting ends here, unless the need has ended earlier; then the check at the
      // top has already sent him away.
      MoveAwayAfterUse();
  }
}

void s_GM_pl_ai_errand::MoveAwayAfterUse() {
  const c_Vector3& pos = owner->player->pos;
  c_Vector3 aside;
  if (target->IsLocalHuman() || !AIGA_DynamicArray) return;
  // Aims one unit further from the target along the line between them: standing at x = 2 with the
  // target at 1.2, he heads for the point nearest to 3.
  if (AIGA_DynamicArray->GetNearestPoint(pos + AI_Unit(pos - target->pos), nullptr, &aside))
    owner->MoveTo("after healing", aside);
}

// ---- who needs it ----

void s_GM_pl_ai_errand::_DoTick_MedicCheck(float dt) {
  c_GM_player* const player = owner->player;
  if (GNT_game.IsMpClient() || owner->IsScriptMode() || (medic_timer -= dt) > 0) return;
  // Set before the tests below, so a medic who is busy or has no supplies also waits about 8
  // seconds for the next check.
  medic_timer = AI_About(8, 2);
  if (task || !player->HasMedicSupplies(false)) return;
  // He comes first himself when below half.
  if (GetHealthShare(*player) < 0.5f) return SpecTask_GotoHeal(player);

  const bool fights = owner->IsFighting();
  const s_sphere around{player->pos, fights ? medic.combatRadius : medic.peaceRadius};
  const float way_limit = fights ? medic.combatWayLimit : medic.peaceWayLimit;
  // Capped at 1, so nobody with full health is picked. It then falls with each patient found: from
  // 0.7, shares of 0.6, 0.65 and 0.3 leave the one with 0.3.
  float worst = std::min(fights ? medic.combatRatio : medic.peaceRatio, 1.0f);
  const u32 filter =
      GNT_FilterSide(player->GetSide()) | GNT_F_NOT_ENEMIES | GNT_F_COMA | GNT_F_LOCAL_AI | GNT_F_IN_PLAY;
  c_GM_player *near[64], *patient = nullptr;
  for (c_GM_player* const other :
       std::span(near, GNT_players->GetPlayersInSphere(near, std::size(near), filter, &around))) {
    // DoTick_Supply would drop anyone in a seat or at a gun at once.
    if (other == player || other->link.type != PL_LINK_NONE || other->GetSide() != player->GetSide()) continue;
    if (GetHealthShare(*other) >= worst) continue;
    // Comes after the share test, so a way is looked up only for those worse off than the best
    // choice so far. A limit of 0 turns the test off.
    if (way_limit > 0 && !GM_AIGA_GetWayLength(player->pos, GetPlaceAt(*other), way_limit, nullptr, player, false))
      continue;
    patient = other;
    worst = GetHealthShare(*other);
  }
  SpecTask_GotoHeal(patient);
}
