// Decides at whom a character shoots, in which rhythm, and with what.
#include "base/numbers.h"
#include "engine/core/messages.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/ai/navigation/way_ends.h"
#include "game/characters/player.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {
// Runs the fight of one character. Shoot drives a cycle on shoot_timer: ChooseTarget fills
// battle.shooting, Fire takes an enemy through posture, aiming, firing and pauses, and Rest leads
// back to choosing. Fire ends a round by setting shoot_timer to 0, which the next call of Shoot
// turns into a rest. If a blade finds no target, AI_Charge may send him to the enemy instead. The
// weapon choice runs on its own timers, and ChooseTarget hurries it when the weapon in hand is
// spent.
constexpr float AT_ONCE = 0.1f, GLANCE_DELAY = 0.3f;

enum : u32 { BY_DISTANCE = 1, COVER_FIRE = 2, ANY_DISTANCE = 3 };  // kinds of s_GM_AiUse

// How far a knife reaches; 0: the weapon shoots.
float GetReach(const c_tweap& type) {
  constexpr float ARM = 4;
  // An ai_far of 0 also gives 0, so a weapon without a far limit counts as one that shoots.
  return type.ai_far < ARM ? type.ai_far : 0;
}

// Empty, and there is nothing to load it with.
bool IsSpent(const c_weap& weapon) {
  const s_GM_WeapBatch* const batch = weapon.GetCurBatch();
  // A weapon that is being reloaded, or for which the inventory has ammunition, is not spent.
  return !batch || (weapon.CanShoot() == WEAP_CANNOT && weapon.reload_left <= 0 &&
                    !weapon.owner->inventory.GetAmmo(weapon.type->magazines[batch->magazine].ammo));
}

bool HasLoadedGun(const c_GM_pl_ai& ai) {
  u32 ids[64];
  const s_GM_pl_inventory& inventory = ai.player->inventory;
  return std::ranges::any_of(std::span(ids, inventory.ListSelectableWeaponIds(ids, std::size(ids))), [&](u32 id) {
    const c_weap* const weapon = inventory.GetWeapon(id);
    // Ammunition in the inventory is enough, so the gun itself may be empty. Weapons without
    // weight are ones he would not choose anyway.
    return weapon && weapon->type->ai_weight > 0 && !GetReach(*weapon->type) && !IsSpent(*weapon);
  });
}

s_GM_pl_ai_targetreq MakeTargetRequest(const c_GM_pl_ai& ai, const c_tweap& type, bool covered) {
  const s_GM_pl_ai_battle& battle = ai.battle;
  s_GM_pl_ai_targetreq request;
  // These are the settings under fire: quick shots from the hip, crouched, with more targets
  // considered. They are relaxed below only when he is calm and no stance is forced on him.
  request.flags = AI_TARGET_FROM_HIP;
  request.stances = AI_MAY_CROUCH;
  request.max_targets = 8;
  request.pref_player = battle.target;
  request.pref_pos = battle.target_pos;
  request.pref_is_suspect = battle.target_is_suspect;
  u32 forced = 0;
  if (ai.peril.GetForcedStance(&forced)) {
    // Turns the number of the stance into its bit: stance 1 becomes 2, stance 2 becomes 4.
    request.stances = 1u << forced;
  } else if (ai.situation.GetSuppression() < ai.props.suppressionCalm) {
    request.flags = 0;
    request.max_targets = 3;
    if (covered) request.stances = AI_MAY_BOTH;
  }
  if (GetReach(type)) {
    // Asks for the entry at distance 0, because a blade's thrust starts at the body; the type's
    // own reach stands in if there is none.
    const s_GM_AiUse* const thrust = type.PickFireEntry(BY_DISTANCE, 0);
    request.max_dist = thrust ? thrust->far : GetReach(type);
  }
  if (request.max_dist && !forced) request.flags |= AI_TARGET_UPRIGHT;
  if (battle.target && !request.max_dist) request.flags |= AI_TARGET_PREFERRED;
  // Alarms are considered half of the time, but whenever no enemy is known.
  if (AI_OneIn(2) || !ai.situation.known.count) request.flags |= AI_TARGET_ALARMS;
  return request;
}

// Covering fire tries its own entries first, then those for any distance, and at last the ordinary
// ones. The result can be null, and callers must allow for it.
const s_GM_AiUse* PickFireEntry(const c_tweap& type, float distance, bool cover_fire) {
  const s_GM_AiUse* entry = cover_fire ? type.PickFireEntry(COVER_FIRE, distance) : nullptr;
  if (cover_fire && !entry) entry = type.PickFireEntry(ANY_DISTANCE, distance);
  return entry ? entry : type.PickFireEntry(BY_DISTANCE, distance);
}

// Looks for a moment at what has been noticed of others. False: there is nothing, or he stands at a corner.
bool Battle_Glance(c_GM_pl_ai* ai, float time) {
  // At a corner the hide pose controls when he looks out, so no glance is added.
  if (ai->hide_pose.hideout) return false;
  struct s_Hint {
    c_GM_player* player;
    c_Vector3 pos;
    float weight;
  };
  t_GM_AiTable<s_Hint, 6> hints;
  const auto add = [&](const auto& entry, float weight) {
    // Nearer hints weigh more, by the root of the distance: an alarm at 4 gets 2 / 2 = 1 and loses
    // to a glimpse of level 1.5 at 1. The lower limit avoids a division by zero.
    hints.Add({entry.player, entry.pos, weight / std::sqrt(std::max(ai->player->pos.Dist(entry.pos), 0.01f))});
  };
  for (const s_GM_pl_ai_suspect& suspect : ai->situation.suspects)
    if (suspect.IsAlarm()) add(suspect, 2);
  for (const s_GM_pl_ai_glimpse& glimpse : ai->situation.glimpses)
    if (glimpse.level > ai->props.glanceLevel) add(glimpse, glimpse.level);
  // The sign is turned round so that the heaviest hint comes first.
  hints.SortBy([](const s_Hint& hint) { return -hint.weight; });

  const c_Vector3 eye = ai->GetEye();
  for (const s_Hint& hint : hints) {
    if (!AI_IsLineFree(eye, hint.pos)) continue;
    // The callers pass shoot_timer less one delay. With a timer of 2.5, time is 2.2, which is
    // split here into 0.3 and 1.9, so 0.3 remains before the next choice.
    ai->watch_places.Add(hint.player, hint.pos, GLANCE_DELAY, time - GLANCE_DELAY, AI_PLACE_AT_ONCE);
    return true;
  }
  return false;
}

void ChooseTarget(c_GM_pl_ai* ai, bool covered) {
  s_GM_pl_ai_shooting& shot = ai->battle.shooting;
  const c_weap* const weapon = ai->player->GetCurWeapon();
  if (!weapon || weapon->CanShoot() != WEAP_READY) {
    // Brings the next weapon choice forward, but does not delay one that is due sooner.
    if (weapon && IsSpent(*weapon)) ai->weapon_choice.period_timer = std::min(ai->weapon_choice.period_timer, AT_ONCE);
    shot.shoot_timer = 0.2f;
    return;
  }
  s_GM_pl_ai_targetreq found = MakeTargetRequest(*ai, *weapon->type, covered);
  if (!ai->spots.FindShootTarget(&found)) {
    if (GetReach(*weapon->type) && AI_Charge(ai)) return;
    // In cover he waits before he looks for targets again; in the open he tries again almost at
    // once.
    shot.shoot_timer = covered ? AI_About(2.5f, 1) : AT_ONCE;
    if (covered) Battle_Glance(ai, shot.shoot_timer - GLANCE_DELAY);
    return;
  }
  // Replaces the whole state, so nothing of the last target survives, such as its fire entry. For
  // an enemy the 10 is only an upper limit, as Fire usually ends the round earlier.
  shot = {.shoot_state = found.is_suspect ? AI_SHOOT_SUSPECT : AI_SHOOT_ENEMY,
          .quick_shot = (found.flags & AI_TARGET_FROM_HIP) != 0,
          .shoot_timer = found.is_suspect ? AI_About(1.5f, 0.8f) : 10,
          .fire_pose = found.fire_pose,
          .shoot_player = found.player,
          .shoot_pos = found.pos,
          .fire_phase = AI_FIRE_POSTURE,
          .bursts_left = 1};
  // Nobody shoots at a mere suspect: Shoot calls Fire for AI_SHOOT_ENEMY alone, and here he at
  // most looks out from his corner.
  if (found.is_suspect) {
    if (ai->hide_pose.hideout) ai->hide_pose.StartLookOut(AI_About(0.4f, 0.2f));
    return;
  }
  shot.fire_entry = PickFireEntry(*weapon->type, ai->GetEye().Dist(found.pos), ai->team_cmd.cover_fire_mark.active);
  // A count of 0 or less would wrap round as u32, so at least one burst is fired. Without an entry
  // the 1 from above stays.
  if (shot.fire_entry) shot.bursts_left = static_cast<u32>(std::max(shot.fire_entry->bursts, 1));
}

void Rest(c_GM_pl_ai* ai, bool covered) {
  s_GM_pl_ai_shooting& shot = ai->battle.shooting;
  // Needed for the cycle to go on: Shoot picks a new target only in this state.
  shot.shoot_state = AI_SHOOT_CHOOSING;
  if (ai->hide_pose.hideout) {
    ai->hide_pose.EndPeek();
    shot.shoot_timer = AI_About(covered ? 4 : 3, 1);
  } else if (covered) {
    shot.shoot_timer = AI_About(3, 1);
    // If there is nothing to glance at, an idle animation fills the pause and sets its length.
    if (!Battle_Glance(ai, shot.shoot_timer - GLANCE_DELAY))
      shot.shoot_timer = PlayHiddenIdle(ai->player, shot.shoot_timer);
  } else {
    shot.shoot_timer = AT_ONCE;
  }
}

bool TakePosture(c_GM_pl_ai* ai) {
  const s_GM_pl_ai_firepose& pose = ai->battle.shooting.fire_pose;
  // Away from a corner the pose is requested directly. At one, the peek brings him into position,
  // and Fire asks again each tick until he is out.
  if (!pose.valid || !ai->hide_pose.hideout)
    return HasPosture(*ai->player, AI_REQ_POSTURE, pose.stance, pose.aim, pose.lean);
  ai->hide_pose.StartPeek(7);
  return ai->hide_pose.IsPeeking();
}

void Fire(c_GM_pl_ai* ai, float dt) {
  s_GM_pl_ai_shooting& shot = ai->battle.shooting;
  const s_GM_AiUse* const entry = shot.fire_entry;
  // Heavy suppression breaks off aimed fire, while quick shots from the hip go on.
  if (!shot.quick_shot && ai->situation.GetSuppression() > ai->props.suppressionNoFire) {
    shot.shoot_timer = 0;
    return;
  }
  const c_weap* const weapon = ai->player->GetCurWeapon();
  if (!weapon || weapon->CanShoot() == WEAP_CANNOT) shot.shoot_timer = 0;

  if (shot.fire_phase == AI_FIRE_POSTURE) {
    if (TakePosture(ai)) {
      shot.fire_phase = AI_FIRE_AIMING;
      shot.phase_timer = entry ? entry->aim_time : 0;
    }
    return;
  }
  if ((shot.phase_timer -= dt) > 0) return;
  // Both aiming and a pause lead here, so he aims for the full time only before the first burst.
  // The aim is set anew for each burst and not during it.
  if (shot.fire_phase != AI_FIRE_FIRING) {
    shot.fire_phase = AI_FIRE_FIRING;
    shot.phase_timer = entry ? entry->fire_time : AI_About(1, 0.5f);
    ai->AimPastComrades(shot.shoot_pos, shot.shoot_player);
  } else if (shot.bursts_left <= 1) {
    // With 3 bursts the count goes 3, 2, 1 with a pause after each of the first two; the end of
    // the third sets the timer to 0 and so brings the rest.
    shot.bursts_left = 0;
    shot.shoot_timer = 0;
  } else {
    shot.bursts_left--;
    shot.fire_phase = AI_FIRE_PAUSE;
    if (entry)
      shot.phase_timer = entry->pause;
    else
      COM_message("cs_shoot err1");
  }
}
}  // namespace

// An order to hold his fire or his place holds for a knife too, and no enemy is worth a way through a minefield.
bool s_GM_pl_ai_battle::MayGoTo(const c_Vector3& place) const {
  const c_GM_player& player = *owner->player;
  const c_GM_AiGroup* const group = player.GetAIGroup();
  const s_GM_pl_ai_maintask& task = owner->main_task;
  if (!MayMove() || !owner->MayFire()) return false;
  // Only a task that is to be kept, or is done, ties him to its area; other tasks let him leave
  // it.
  if (task.id && task.flags & (AI_MAIN_KEEP | AI_MAIN_DONE) && task.area && !task.area->IsInside(place)) return false;
  return !group || !group->IsWayInPeril(player.pos, place, owner->player, true);
}

bool AI_Charge(c_GM_pl_ai* ai) {
  constexpr float ARM = 1, KNEE = 0.6f, STEPS_AWAY = 0.7f, LOOKS_AGAIN = 0.3f, GIVES_UP = 8;
  const s_GM_pl_ai_knownenemy* const enemy = ai->situation.NearestKnown();
  if (!enemy || ai->battle.charge_pause > 0) return false;
  // The remembered position is treated as lying 1 above the ground.
  const c_Vector3 feet = AI_Raised(enemy->pos, -1), way = AI_Flat(feet - ai->player->pos);
  // Stops an arm's length short, on his own side. With the enemy 5 away he goes 4; at 0.6 the
  // target is where he already stands.
  c_Vector3 before = feet - AI_Unit(way) * std::min(ARM, way.Length());
  if (!AI_IsLineFree(AI_Raised(feet, KNEE), AI_Raised(before, KNEE))) before = feet;  // not behind a wall
  // From before a vehicle's bonnet no arm reaches its driver.
  if (enemy->player->link.type == PL_LINK_VEHICLE) GM_AIGA_FindPlaceBeside(enemy->pos, &before);
  // A charge is the last resort: any gun that can still be fired rules it out.
  if (HasLoadedGun(*ai) || !ai->battle.MayGoTo(before)) return false;
  // He has arrived and is within 1.7, yet no target was found, or this would not have been called.
  // The pause keeps the next choice from sending him straight back.
  if (ai->battle.IsInPlace() && way.Length() < ARM + STEPS_AWAY) {
    // Behind a vehicle's door or on a roof nobody can be stabbed: cover is better than to stand there.
    ai->battle.charge_pause = GIVES_UP;
    ai->battle.state = AI_BATTLE_UNDECIDED;
    ai->battle.move_timer = 0;
    return false;
  }
  c_Vector3 target;
  // A running charge gets a new order only when the enemy's place has shifted by more than 0.7, so
  // the move is not restarted for small changes.
  if (ai->battle.state != AI_BATTLE_CHARGING || (ai->move.GetTarget(&target) && target.DistXY(before) > STEPS_AWAY)) {
    const s_GM_pl_ai_moveparams params{PL_STAND, AI_PACE_SPRINT};
    ai->MoveTo("Charge", before,
               {.params = &params, .callback = s_GM_pl_ai_battle::OnBattleMoveEvent, .careful = true});
  }
  ai->battle.state = AI_BATTLE_CHARGING;
  ai->battle.ticket_timer = AI_NEVER;
  ai->battle.move_timer = LOOKS_AGAIN;
  return true;
}

void s_GM_pl_ai_battle::Shoot(float dt, bool covered) {
  // Only one of the two happens per call: a target that has run its time leads to a rest, and the
  // next target is chosen when the rest is over.
  if ((shooting.shoot_timer -= dt) < 0) {
    if (shooting.HasTarget())
      Rest(owner, covered);
    else if (shooting.shoot_state == AI_SHOOT_CHOOSING)
      ChooseTarget(owner, covered);
  }
  if (shooting.shoot_state != AI_SHOOT_ENEMY) return;
  // His aim goes along with what he learns of the enemy meanwhile.
  if (const s_GM_pl_ai_knownenemy* const enemy = owner->situation.FindEntry(shooting.shoot_player))
    shooting.shoot_pos = enemy->pos;
  Fire(owner, dt);
}

float s_GM_pl_ai_battle::GetFireTime(const c_weap* weapon) const {
  // The surest answer comes first: what is left of the present burst, then of the peek, and only
  // then an estimate from the weapon's rate of fire.
  if (IsInPlace() && shooting.shoot_state == AI_SHOOT_ENEMY && shooting.fire_phase == AI_FIRE_FIRING)
    return shooting.phase_timer;
  if (owner->hide_pose.IsPeeking()) return owner->hide_pose.hold_timer;
  if (!weapon) weapon = owner->player->GetCurWeapon();
  const s_GM_WeapBatch* const batch = weapon ? weapon->GetCurBatch() : nullptr;
  return batch ? Ratio(3, batch->rate, 0) : 0;
}

// ---- the weapon in hand ----

static float RateWeapon(const c_tweap& type, float distance, bool stealth) {
  // Both the type and its first batch must be quiet; a weapon without that batch does not count as
  // quiet.
  const bool quiet = !(type.flags & WTF_LOUD) && type.GetBatch(0) && !(type.GetBatch(0)->flags & WBF_LOUD);
  const bool in_range = distance >= type.ai_near && (type.ai_far <= 0 || distance <= type.ai_far);
  // In stealth a quiet weapon beats nearly any loud one. Within range, a quiet one of weight 2
  // scores 2 * 1010 = 2020 and a loud one of weight 5 only 55. A weight of 0 gives 0 and is never
  // chosen.
  return type.ai_weight * ((stealth && quiet ? 1000.0f : 1.0f) + (in_range ? 10.0f : 0.0f));
}

void s_GM_pl_ai_weaponchoice::DoTick(float dt) {
  // While now_timer is above 0 it runs alone and period_timer stands still; the choice is made
  // when the running one is used up.
  if (((now_timer > 0 ? now_timer : period_timer) -= dt) > 0) return;
  period_timer = AI_About(5, 2);

  // The distance assumed when neither an enemy nor a suspect gives a real one.
  float distance = 30;
  if (!owner->situation.NearestKnown(&distance)) owner->situation.NearestSuspect(&distance);
  const c_GM_AiGroup* const group = owner->player->GetAIGroup();
  u32 ids[64], best = 0;
  float best_score = 0;
  for (const u32 id : std::span(ids, owner->player->inventory.ListSelectableWeaponIds(ids, std::size(ids)))) {
    const c_weap* const weapon = owner->player->inventory.GetWeapon(id);
    if (!weapon || IsSpent(*weapon)) continue;
    const float score = RateWeapon(*weapon->type, distance, group && group->stealth_mode);
    // On a tie the weapon listed first stays.
    if (score > best_score) {
      best_score = score;
      best = id;
    }
  }
  // If nothing usable is found, he keeps what he holds.
  if (best_score > 0) TakeItemInHand(best);
}

u32 s_GM_pl_ai_weaponchoice::TakeItemInHand(u32 type) {
  c_GM_player* const player = owner->player;
  s_GM_pl_weapsel place;
  if (!player->inventory.FindWeaponSlot(type, &place.slot, &place.index)) return AI_ITEM_MISSING;
  // Avoids starting a change to the weapon that is already in hand, which the regular choice often
  // picks again.
  if (place.Equals(player->inventory.held)) return AI_ITEM_HELD;
  player->inventory.ChangeWeapon(&place, true, true, 0);
  return AI_ITEM_TAKEN;
}
