// Where a character stands in a fight: it keeps judging its spot, and moves when there is a better one.
#include "base/format.h"
#include "base/numbers.h"
#include "engine/core/profiler.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/level_services.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_ends.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"

namespace {
constexpr float GLANCE_SOON = 0.2f;

// The first call only draws a delay. Later ones count it down, speak when it falls below zero, and
// then wait 5 seconds between calls.
void CallOut(c_GM_pl_ai* ai, float dt) {
  float& timer = ai->battle.speech_timer;
  if (timer == AI_NOT_STARTED) {
    timer = AI_Between(2, 17);
  } else if ((timer -= dt) < 0) {
    ai->Say(AI_SAY_BATTLE_CALL);
    timer = 5;
  }
}

// ---- while it has no shot ----

// Where somebody at that point would appear on his way here.
c_Vector3 Battle_LookPointOnWay(const c_GM_pl_ai& ai, const c_Vector3& point) {
  c_GM_player* const player = ai.player;
  c_Vector3 ground, way[64];
  if (!AIGA_StaticArray || !AIGA_StaticArray->IntersectSegment(point, AI_Raised(point, -2.8f), &ground))
    ground = AI_Raised(point, -1);
  u32 count = 0;
  c_Vector3 end = ground;
  if (!GM_AIGA_PlaceEnd(AIGA_StaticArray, &end)) return point;  // he is on a roof or a tower
  if (!GM_AIGA_FindWayPoints(player->pos, ground, way, &count, std::size(way), player, true, 40)) return point;
  const c_Vector3 eye = ai.GetEye();
  // The longest stretch of the way is tried first. One visible point of the three on the body is
  // enough; if no stretch shows any, the look goes to the point itself.
  for (const float length : {10.0f, 4.0f, 1.0f}) {
    c_Vector3 at;
    if (!GM_AIGA_PointAlongWay(way, count, length, &at)) continue;
    const c_Vector3 body[] = {AI_Raised(at, 1.9f), AI_Raised(at, 0.11f), AI_Raised(at, 0.2f)};
    if (COM_COL_IsAnyVisible(&eye, body, std::size(body))) return AI_Raised(at, 1.3f);
  }
  return point;
}

// The lowest squared distance times weight wins, and FARTHEST serves both as the limit and as the
// mark for "nobody". A human's 0.09 is 0.3 squared: at 100 metres he scores 900, like another
// known enemy at 30. An alarming suspect's 4 makes him count as twice as far away. NEAR is
// compared with the weighted score too, so a known human gets the look along the way up to 100
// metres.
bool Battle_LookAtEnemy(c_GM_pl_ai* ai) {
  constexpr float FARTHEST = 100 * 100, NEAR = 30 * 30;
  float best = FARTHEST;
  c_Vector3 point;
  const auto offer = [&](const auto& entry, float weight) {
    const float score = ai->player->pos.Dist2(entry.pos) * weight * (entry.player->IsHuman() ? 0.09f : 1);
    if (score < best) {
      best = score;
      point = entry.pos;
    }
  };
  for (const s_GM_pl_ai_knownenemy& enemy : ai->situation.known) offer(enemy, 1);
  for (const s_GM_pl_ai_suspect& suspect : ai->situation.suspects)
    if (suspect.IsAlarm()) offer(suspect, 4);
  if (best == FARTHEST) return false;
  const s_SC_P_AI_WatchShoot order{.flags = AI_ORDER_KEEP_STANCE | AI_ORDER_KEEP_AIM,
                                   .point = best < NEAR ? Battle_LookPointOnWay(*ai, point) : point,
                                   .time = AI_About(1, 0.2f)};
  ai->SetWatchShoot(&order);
  return true;
}

// The delay fires once, in the tick that takes it to zero or below, and then rests until
// BattleMove sets it again. While the cooldown runs the delay stands still. A glance that finds
// nobody starts no cooldown.
void Glance(c_GM_pl_ai* ai, float dt) {
  s_GM_pl_ai_battle& battle = ai->battle;
  if (battle.glance_cooldown > 0)
    battle.glance_cooldown -= dt;
  else if (battle.glance_delay > 0 && (battle.glance_delay -= dt) <= 0 && Battle_LookAtEnemy(ai))
    battle.glance_cooldown = 3;
}

// ---- its spot ----

bool BattleMoveToCover(c_GM_pl_ai* ai, const s_sphere& sphere, u32 flags, bool with_alarms, bool any_cover) {
  const s_SC_P_AI_props& props = ai->props;
  if (!ai->battle.MayMove()) return false;
  const t_GM_AiPoints enemies = ai->situation.GetDangerPoints(with_alarms);
  c_SPO_Sector* sectors[t_GM_AiPoints::capacity] = {};
  s_GM_pl_ai_coverreq request = ai->spots.NewCoverRequest(sphere.radius, props.coverHeightLimit);
  request.centre = sphere.center;
  request.flags = flags;
  // The same points serve as both, so a good spot hides from these enemies and still has a shot at
  // one of them.
  request.threats = request.targets = enemies;
  request.target_sectors = sectors;
  // Limits the way on foot as well as the straight distance: a radius of 20 and a factor of 1.5
  // allow 30. A factor of 1 or less sets no limit.
  if (props.coverWayFactor > 1) request.AddWayCheck(sphere.center, sphere.radius * props.coverWayFactor);

  const bool found = any_cover ? ai->spots.FindHideoutBestCover(&request, false)
                               : ai->spots.FindHideout(&request, AI_MASK_THREATS | AI_MASK_TARGETS, false);
  if (!GM_ai_stats.Count(AI_STAT_MOVE_TO_COVER, found && !ai->spots.RefuseWayThroughPeril(request))) return false;
  ai->spots.GoTo("_attle_MoveToCover", request, PL_CROUCH, s_GM_pl_ai_battle::OnBattleMoveEvent, true);
  return true;
}

// Tries the best cover first; one who is exposed takes any other place in the end. True: it is on its way.
bool MoveToBetterSpot(c_GM_pl_ai* ai, bool exposed) {
  const c_GM_pl_ai_situation& situation = ai->situation;
  const s_SC_P_AI_props& props = ai->props;
  s_sphere around{ai->player->pos, props.coverSearchMax};
  if (situation.known.count && ai->battle.charge_pause <= 0) {
    const float distance = around.center.Dist(situation.known[0].player->pos);
    around.radius = std::min(around.radius, distance * props.coverSearchPerMetre + props.coverSearchBase);
  }
  const u32 flags = exposed ? AI_COVER_ELSE_HIDE : 0u;
  // When no spot copes with enemies and alarming suspects together, the second search leaves the
  // suspects out. It runs only if that changes the list and still leaves a known enemy in it.
  bool moves = BattleMoveToCover(ai, around, flags, true, false) ||
               (situation.CountAlarms() && situation.known.count && BattleMoveToCover(ai, around, flags, false, false));
  if (!moves && exposed) {
    if (ai->battle.IsInPlace()) ai->hide_pose.hideout = nullptr;
    moves = BattleMoveToCover(ai, {around.center, around.radius * 0.7f}, flags, !situation.known.count, true);
  }
  if (!moves) return false;
  s_GM_pl_ai_battle& battle = ai->battle;
  battle.target = nullptr;
  battle.move_timer = battle.ticket_timer = AI_NEVER;
  battle.glance_delay = 0;
  battle.state = AI_BATTLE_MOVING;
  return true;
}

// The spot is tested again about every second, so an unchanged state must leave the shooting
// alone, or each test would break off the bursts. A new state makes it choose a target afresh,
// after about a second in cover but after 0.1 in the open.
void Stay(s_GM_pl_ai_battle* battle, u32 state) {
  battle->target = nullptr;
  battle->move_timer = AI_About(1, 0.2f);
  if (battle->state != state) {
    battle->shooting.shoot_state = AI_SHOOT_CHOOSING;
    battle->shooting.shoot_timer = state == AI_BATTLE_COVERED ? AI_About(1, 0.5f) : 0.1f;
  }
  battle->state = state;
}

// `index` counts the known enemies, then the alarming suspects.
void PreferTarget(c_GM_pl_ai* ai, u32 index) {
  s_GM_pl_ai_battle& battle = ai->battle;
  const auto& known = ai->situation.known;
  battle.target_is_suspect = index >= known.count;
  if (index < known.count) {
    battle.target = known[index].player;
    battle.target_pos = known[index].pos;
    return;
  }
  // Numbers go on from the known enemies, and only alarming suspects use one up: with 3 known,
  // index 4 is the second alarming suspect.
  u32 at = known.count;
  for (const s_GM_pl_ai_suspect& suspect : ai->situation.suspects)
    if (suspect.IsAlarm() && at++ == index) {
      battle.target = suspect.player;
      battle.target_pos = suspect.pos;
    }
}

// One step of the state machine. A move under way is left to its callback, an undecided character
// searches at once, and one that stands in place tests its spot. Only a full call may leave a spot
// that has been held, and then only if it offers no shot; a character that has just arrived is not
// sent on.
void BattleMove(c_GM_pl_ai* ai, bool full) {
  s_GM_pl_ai_battle& battle = ai->battle;
  // A charge is renewed with each call. Once it fails, the state falls to undecided and the search
  // for cover follows in this same call.
  if (battle.state == AI_BATTLE_CHARGING && !AI_Charge(ai)) {
    ai->move.Stop(0, "Charge");
    battle.state = AI_BATTLE_UNDECIDED;
  }
  if (battle.state == AI_BATTLE_MOVING || battle.state == AI_BATTLE_CHARGING) return;
  if (battle.state == AI_BATTLE_UNDECIDED) {
    if (!MoveToBetterSpot(ai, true)) Stay(&battle, AI_BATTLE_OPEN);
    return;
  }
  const bool arrives = battle.state == AI_BATTLE_ARRIVED;
  s_GM_pl_ai_spottest spot;
  spot.stances = AI_MAY_BOTH;
  const bool hides = ai->spots.IsInHideout_FillActual(&spot, (full && !arrives) || !ai->situation.known.count);
  const bool searches = full && !arrives && !spot.can_shoot;
  if (searches && MoveToBetterSpot(ai, !hides)) return;

  Stay(&battle, hides ? AI_BATTLE_COVERED : AI_BATTLE_OPEN);
  if (hides && !searches) battle.pose = spot.hiding_pose;
  if (arrives) {
    // While this is above 0, Reconsider takes no ticket; DecayCoverHold wears it down.
    battle.cover_hold = 1;
    return;
  }
  battle.glance_delay = spot.can_shoot ? 0 : GLANCE_SOON;
  // This must come after Stay, which clears the target.
  if (spot.can_shoot) PreferTarget(ai, spot.target_index);
}

// The search for a better spot is the costliest thing a mind does: all of the level queue for it.
void Reconsider(c_GM_pl_ai* ai, float dt) {
  s_GM_pl_ai_battle& battle = ai->battle;
  if (!battle.ticket) {
    if ((battle.ticket_timer -= dt) < 0 && battle.cover_hold <= 0) battle.ticket = GM_ai_tickets.battle.Take();
    return;
  }
  if (!GM_ai_tickets.battle.IsServed(battle.ticket)) return;
  // Given back before the search, so that the next tick starts counting towards a new ticket.
  battle.ticket = 0;
  COM_TIMING_Begin(0);
  BattleMove(ai, true);
  const float seconds = COM_TIMING_End(0);
  if (seconds > 0.01f) ai->debug_log.Add(AI_LOG_WARNING, FMT_Text("try BattleMove, %2.2fms", seconds * 1000));
  battle.ticket_timer = AI_About(3.9f, 0.5f);
  battle.move_timer = AI_About(1, 0.2f);
}
}  // namespace

// The flag of the main task counts only while the task has an id. A stance forced by peril forbids
// moves as well.
bool s_GM_pl_ai_battle::MayMove() const {
  const s_GM_pl_ai_maintask& task = owner->main_task;
  return !(task.id && task.flags & AI_MAIN_NO_COVER_MOVES) && !owner->peril.GetForcedStance();
}

// The order matters. The charge pause runs down even while the rest is suspended for a stepping
// task or a hurrying team. Reconsider comes before the plain test because a full BattleMove sets
// move_timer anew, which spares a second test in the same tick. Shooting comes last, so that it
// works with the state and target just decided.
void s_GM_pl_ai_battle::DoTick(float dt) {
  charge_pause = std::max(charge_pause - dt, 0.0f);
  if (owner->main_task.state == AI_MAIN_STEPPING || owner->team_cmd.IsHurrying()) return;
  CallOut(owner, dt);
  Glance(owner, dt);
  Reconsider(owner, dt);
  if ((move_timer -= dt) < 0) BattleMove(owner, false);
  if (state == AI_BATTLE_OPEN && owner->hide_pose.hideout) owner->hide_pose.CountUncovered(dt);
  if (IsInPlace()) Shoot(dt, state == AI_BATTLE_COVERED);
}

// The farther the enemy, the longer it stays where it has just arrived.
void s_GM_pl_ai_battle::DecayCoverHold(float dt) {
  const s_SC_P_AI_props& props = owner->props;
  if (cover_hold <= 0) return;
  float known = FLT_MAX, suspected = FLT_MAX;
  owner->situation.NearestKnown(&known);
  owner->situation.NearestSuspect(&suspected);
  const float beyond = std::min(known, suspected) - props.holdBreakRange;
  const float seconds = std::min(Ratio(beyond, props.holdRangeScale, props.holdTimeMax), props.holdTimeMax);
  // A full hold of 1 lasts `seconds`: at 4 seconds, a tick of 0.1 takes off 0.025. An enemy or
  // suspect within holdBreakRange ends it at once.
  cover_hold = beyond > 0 && seconds > 0 ? cover_hold - dt / seconds : 0;
}

// Otherwise the next fight would begin with the rest of the bursts at somebody long dead or forgotten.
void s_GM_pl_ai_battle::DropTargets() {
  target = nullptr;
  if (shooting.HasTarget()) {
    shooting.shoot_state = AI_SHOOT_CHOOSING;
    shooting.shoot_timer = 0;
  }
}

// Two bare pointers to players are kept here, and they may name different ones, so each is checked
// and cleared on its own.
void s_GM_pl_ai_battle::ForgetPlayer(const c_GM_player* gone) {
  if (shooting.shoot_player == gone) {
    shooting = {};
    // Only a change of place would wake the idle block again: with other enemies about it would never fire.
    if (IsInPlace()) shooting.shoot_state = AI_SHOOT_CHOOSING;
  }
  if (target == gone) {
    target = nullptr;
    target_pos = {};
    target_is_suspect = false;
  }
}

// Any end but a finished move counts as failure: the state becomes undecided, and the next
// BattleMove searches again. After an arrival the spot is tested in 0.1 seconds, while the next
// full search waits about 3.9.
bool s_GM_pl_ai_battle::OnBattleMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  if (event == AI_MOVE_PARAMS) return true;
  s_GM_pl_ai_battle& battle = ai->battle;
  const bool arrived = event == AI_MOVE_FINISHED;
  battle.state = arrived ? AI_BATTLE_ARRIVED : AI_BATTLE_UNDECIDED;
  battle.move_timer = arrived ? 0.1f : 1;
  battle.ticket_timer = arrived ? AI_About(3.9f, 0.5f) : 0.1f;
  battle.target = nullptr;
  return true;
}

float PlayHiddenIdle(c_GM_player* player, float time) {
  // One bit for each weapon class, 233 in all. Class 5 gives 233 >> 5 = 7, an odd number, so it
  // has idles; class 4 gives 14 and has none.
  constexpr u32 CLASSES_WITH_IDLES = 1 << 0 | 1 << 3 | 1 << 5 | 1 << 6 | 1 << 7;
  if (player->stance.now != PL_CROUCH || AI_OneIn(2) || !(CLASSES_WITH_IDLES >> player->anims.GetWeaponAnimClass() & 1))
    return time;
  constexpr u32 IDLES[] = {ANIM_CROUCH_LOOK_ROUND, 202, 203, ANIM_CROUCH_DUCK, 211, 212, 213, 214};
  // Its capacity equals the length of IDLES; a longer list needs a larger table.
  t_GM_AiTable<c_ske_stream*, 8> fitting;
  for (const u32 number : IDLES) {
    c_ske_stream* const stream = player->anims.FindAnim(number);
    // An idle may overrun the time asked for, but must stay under twice that: for 3 seconds,
    // anything below 6 fits. The caller gets the real length back.
    if (stream && GAM_ANIM_CycleLength(stream) < 2 * time) fitting.Add(stream);
  }
  if (!fitting.count) return time;
  c_ske_stream* const chosen = fitting[AI_Pick(fitting.count)];
  player->anims.PlayUserAnim(chosen, 0.1f, 0.1f, 1, 0, nullptr, 0, PL_OVERLAY_MOVE_ENDS, 0);
  return GAM_ANIM_CycleLength(chosen);
}
