// At whom a character shoots, in which rhythm, and with what.
#include "base/numbers.h"
#include "engine/core/messages.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/characters/player.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {
constexpr float AT_ONCE = 0.1f, GLANCE_DELAY = 0.3f;

s_GM_pl_ai_targetreq MakeTargetRequest(const c_GM_pl_ai& ai, bool covered) {
  const s_GM_pl_ai_battle& battle = ai.battle;
  s_GM_pl_ai_targetreq request;
  request.flags = AI_TARGET_FROM_HIP, request.stances = AI_MAY_CROUCH, request.maxTargets = 8;
  request.prefPlayer = battle.target, request.prefPos = battle.targetPos,
  request.prefIsSuspect = battle.targetIsSuspect;
  u32 forced = 0;
  if (ai.peril.GetForcedStance(&forced)) {
    request.stances = 1u << forced;
  } else if (ai.situation.GetSuppression() < ai.props.suppressionCalm) {
    request.flags = 0;
    request.maxTargets = 3;
    if (covered) request.stances = AI_MAY_BOTH;
  }
  if (battle.target) request.flags |= AI_TARGET_PREFERRED;
  if (AI_OneIn(2) || !ai.situation.known.count) request.flags |= AI_TARGET_ALARMS;
  return request;
}

const s_GM_AiUse* PickFireEntry(const c_tweap& type, float distance, bool cover_fire) {
  enum : u32 { BY_DISTANCE = 1, COVER_FIRE = 2, ANY_DISTANCE = 3 };
  const s_GM_AiUse* entry = cover_fire ? type.PickFireEntry(COVER_FIRE, distance) : nullptr;
  if (cover_fire && !entry) entry = type.PickFireEntry(ANY_DISTANCE, distance);
  return entry ? entry : type.PickFireEntry(BY_DISTANCE, distance);
}

void ChooseTarget(c_GM_pl_ai* ai, bool covered) {
  s_GM_pl_ai_shooting& shot = ai->battle.shooting;
  const c_weap* const weapon = ai->player->GetCurWeapon();
  if (!weapon || weapon->CanShoot() != WEAP_READY) {
    shot.shootTimer = 0.2f;
    return;
  }
  s_GM_pl_ai_targetreq found = MakeTargetRequest(*ai, covered);
  if (!ai->FindShootTarget(&found)) {
    shot.shootTimer = covered ? AI_About(2.5f, 1) : AT_ONCE;
    if (covered) ai->Battle_Glance(shot.shootTimer - GLANCE_DELAY);
    return;
  }
  shot = {.shootState = found.isSuspect ? AI_SHOOT_SUSPECT : AI_SHOOT_ENEMY,
          .quickShot = (found.flags & AI_TARGET_FROM_HIP) != 0,
          .shootTimer = found.isSuspect ? AI_About(1.5f, 0.8f) : 10,
          .firePose = found.firePose,
          .shootPlayer = found.player,
          .shootPos = found.pos,
          .firePhase = AI_FIRE_POSTURE,
          .burstsLeft = 1};
  if (found.isSuspect) {
    if (ai->hidePose.hideout) ai->hidePose.StartLookOut(AI_About(0.4f, 0.2f));
    return;
  }
  shot.fireEntry = PickFireEntry(*weapon->type, ai->player->pos.Dist(found.pos), ai->coverFireMark.active);
  if (shot.fireEntry) shot.burstsLeft = static_cast<u32>(std::max(shot.fireEntry->bursts, 1));
}

void Rest(c_GM_pl_ai* ai, bool covered) {
  s_GM_pl_ai_shooting& shot = ai->battle.shooting;
  shot.shootState = AI_SHOOT_CHOOSING;
  if (ai->hidePose.hideout) {
    ai->hidePose.EndPeek();
    shot.shootTimer = AI_About(covered ? 4 : 3, 1);
  } else if (covered) {
    shot.shootTimer = AI_About(3, 1);
    if (!ai->Battle_Glance(shot.shootTimer - GLANCE_DELAY)) shot.shootTimer = ai->PlayHiddenIdle(shot.shootTimer);
  } else {
    shot.shootTimer = AT_ONCE;
  }
}

bool TakePosture(c_GM_pl_ai* ai) {
  const s_GM_pl_ai_firepose& pose = ai->battle.shooting.firePose;
  if (!pose.valid || !ai->hidePose.hideout) return ai->HasPosture(AI_REQ_POSTURE, pose.stance, pose.aim, pose.lean);
  ai->hidePose.StartPeek(7);
  return ai->hidePose.IsPeeking();
}

void Fire(c_GM_pl_ai* ai, float dt) {
  s_GM_pl_ai_shooting& shot = ai->battle.shooting;
  const s_GM_AiUse* const entry = shot.fireEntry;
  if (!shot.quickShot && ai->situation.GetSuppression() > ai->props.suppressionNoFire) {
    shot.shootTimer = 0;
    return;
  }
  const c_weap* const weapon = ai->player->GetCurWeapon();
  if (!weapon || weapon->CanShoot() == WEAP_CANNOT) shot.shootTimer = 0;

  if (shot.firePhase == AI_FIRE_POSTURE) {
    if (TakePosture(ai)) shot.firePhase = AI_FIRE_AIMING, shot.phaseTimer = entry ? entry->aim_time : 0;
    return;
  }
  if ((shot.phaseTimer -= dt) > 0) return;
  if (shot.firePhase != AI_FIRE_FIRING) {
    shot.firePhase = AI_FIRE_FIRING;
    shot.phaseTimer = entry ? entry->fire_time : AI_About(1, 0.5f);
  } else if (shot.burstsLeft <= 1) {
    shot.burstsLeft = 0, shot.shootTimer = 0;
  } else {
    shot.burstsLeft--;
    shot.firePhase = AI_FIRE_PAUSE;
    if (entry)
      shot.phaseTimer = entry->pause;
    else
      COM_message("cs_shoot err1");
  }
}
}  // namespace

void c_GM_pl_ai::Battle_Shoot(float dt, u32 covered) {
  s_GM_pl_ai_shooting& shot = battle.shooting;
  if ((shot.shootTimer -= dt) < 0) {
    if (shot.HasTarget())
      Rest(this, covered);
    else if (shot.shootState == AI_SHOOT_CHOOSING)
      ChooseTarget(this, covered);
  }
  if (shot.shootState == AI_SHOOT_ENEMY) Fire(this, dt);
}

int c_GM_pl_ai::Battle_Glance(float time) {
  if (hidePose.hideout) return 0;
  struct s_Hint {
    c_GM_player* player;
    c_Vector3 pos;
    float weight;
  };
  t_GM_AiTable<s_Hint, 6> hints;
  const auto add = [&](const auto& entry, float weight) {
    hints.Add({entry.player, entry.pos, weight / std::sqrt(std::max(player->pos.Dist(entry.pos), 0.01f))});
  };
  for (const s_GM_pl_ai_suspect& suspect : situation.suspects)
    if (suspect.IsAlarm()) add(suspect, 2);
  for (const s_GM_pl_ai_glimpse& glimpse : situation.glimpses)
    if (glimpse.level > props.glanceLevel) add(glimpse, glimpse.level);
  hints.SortBy([](const s_Hint& hint) { return -hint.weight; });

  const c_Vector3 eye = GetEye();
  for (const s_Hint& hint : hints) {
    if (!AI_IsLineFree(eye, hint.pos)) continue;
    watchPlaces.Add(hint.player, hint.pos, GLANCE_DELAY, time - GLANCE_DELAY, AI_PLACE_AT_ONCE);
    return 1;
  }
  return 0;
}

float c_GM_pl_ai::GetFireTime(const c_weap* weapon) const {
  const s_GM_pl_ai_shooting& shot = battle.shooting;
  if (battle.IsInPlace() && shot.shootState == AI_SHOOT_ENEMY && shot.firePhase == AI_FIRE_FIRING)
    return shot.phaseTimer;
  if (hidePose.IsPeeking()) return hidePose.holdTimer;
  if (!weapon) weapon = player->GetCurWeapon();
  const s_GM_WeapBatch* const batch = weapon ? weapon->GetCurBatch() : nullptr;
  return batch ? Ratio(3, batch->rate, 0) : 0;
}

// ---- the weapon in hand ----

static float RateWeapon(const c_tweap& type, float distance, bool stealth) {
  const bool quiet = !(type.flags & WTF_LOUD) && type.GetBatch(0) && !(type.GetBatch(0)->flags & WBF_LOUD);
  const bool in_range = distance >= type.ai_near && (type.ai_far <= 0 || distance <= type.ai_far);
  return type.ai_weight * ((stealth && quiet ? 1000.0f : 1.0f) + (in_range ? 10.0f : 0.0f));
}

void s_GM_pl_ai_weaponchoice::DoTick(float dt) {
  if (((nowTimer > 0 ? nowTimer : periodTimer) -= dt) > 0) return;
  periodTimer = AI_About(5, 2);

  float distance = 30;
  if (!owner->situation.NearestKnown(&distance)) owner->situation.NearestSuspect(&distance);
  const c_GM_AiGroup* const group = owner->player->GetAIGroup();
  u32 ids[64], best = 0;
  float best_score = 0;
  for (const u32 id : std::span(ids, owner->player->ListSelectableWeaponIds(ids, std::size(ids)))) {
    const c_tweap* const type = GM_weapons.GetTweap(id);
    const float score = type ? RateWeapon(*type, distance, group && group->stealthMode) : 0;
    if (score > best_score) best_score = score, best = id;
  }
  if (best_score > 0) owner->TakeItemInHand(best);
}
