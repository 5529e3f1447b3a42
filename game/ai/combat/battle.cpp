// Where a character stands in a fight: it keeps judging its spot, and moves when there is a better one.
#include "base/format.h"
#include "base/numbers.h"
#include "engine/core/profiler.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/level_services.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"

namespace {
constexpr float GLANCE_SOON = 0.2f;

void CallOut(c_GM_pl_ai* ai, float dt) {
  float& timer = ai->battle.speech_timer;
  if (timer == AI_NOT_STARTED) {
    timer = AI_Between(2, 17);
  } else if ((timer -= dt) < 0) {
    ai->Say(AI_SAY_BATTLE_CALL);
    timer = 5;
  }
}

void Glance(c_GM_pl_ai* ai, float dt) {
  s_GM_pl_ai_battle& battle = ai->battle;
  if (battle.glance_cooldown > 0)
    battle.glance_cooldown -= dt;
  else if (battle.glance_delay > 0 && (battle.glance_delay -= dt) <= 0 && ai->Battle_LookAtEnemy())
    battle.glance_cooldown = 3;
}

// The search for a better spot is the costliest thing a mind does: all of the level queue for it.
void Reconsider(c_GM_pl_ai* ai, float dt) {
  s_GM_pl_ai_battle& battle = ai->battle;
  if (!battle.ticket) {
    if ((battle.ticket_timer -= dt) < 0 && battle.cover_hold <= 0) battle.ticket = GM_ai_tickets.battle.Take();
    return;
  }
  if (!GM_ai_tickets.battle.IsServed(battle.ticket)) return;
  battle.ticket = 0;
  COM_TIMING_Begin(0);
  ai->BattleMove(true);
  const float seconds = COM_TIMING_End(0);
  if (seconds > 0.01f) ai->debug_log.Add(AI_LOG_WARNING, FMT_Text("try BattleMove, %2.2fms", seconds * 1000));
  battle.ticket_timer = AI_About(3.9f, 0.5f);
  battle.move_timer = AI_About(1, 0.2f);
}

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
  u32 at = known.count;
  for (const s_GM_pl_ai_suspect& suspect : ai->situation.suspects)
    if (suspect.IsAlarm() && at++ == index) {
      battle.target = suspect.player;
      battle.target_pos = suspect.pos;
    }
}

// Tries the best cover first; one who is exposed takes any other place in the end. True: it is on its way.
bool MoveToBetterSpot(c_GM_pl_ai* ai, bool exposed) {
  const c_GM_pl_ai_situation& situation = ai->situation;
  const s_SC_P_AI_props& props = ai->props;
  s_sphere around{ai->player->pos, props.coverSearchMax};
  if (situation.known.count) {
    const float distance = around.center.Dist(situation.known[0].player->pos);
    around.radius = std::min(around.radius, distance * props.coverSearchPerMetre + props.coverSearchBase);
  }
  const u32 flags = exposed ? AI_COVER_ELSE_HIDE : 0u;
  bool moves = ai->BattleMoveToCover(around, flags, true, false) ||
               (situation.CountAlarms() && situation.known.count && ai->BattleMoveToCover(around, flags, false, false));
  if (!moves && exposed) {
    if (ai->battle.IsInPlace()) ai->hide_pose.hideout = nullptr;
    moves = ai->BattleMoveToCover({around.center, around.radius * 0.7f}, flags, !situation.known.count, true);
  }
  if (!moves) return false;
  s_GM_pl_ai_battle& battle = ai->battle;
  battle.target = nullptr;
  battle.move_timer = battle.ticket_timer = AI_NEVER;
  battle.glance_delay = 0;
  battle.state = AI_BATTLE_MOVING;
  return true;
}
}  // namespace

void c_GM_pl_ai::_DoTick_Battle(float dt) {
  if (main_task.state == AI_MAIN_STEPPING) return;
  CallOut(this, dt);
  Glance(this, dt);
  Reconsider(this, dt);
  if ((battle.move_timer -= dt) < 0) BattleMove(false);
  if (battle.state == AI_BATTLE_OPEN && hide_pose.hideout) hide_pose.CountUncovered(dt);
  if (battle.IsInPlace()) Battle_Shoot(dt, battle.state == AI_BATTLE_COVERED);
}

// The farther the enemy, the longer it stays where it has just arrived.
void c_GM_pl_ai::DecayCoverHold(float dt) {
  if (battle.cover_hold <= 0) return;
  float known = FLT_MAX, suspected = FLT_MAX;
  situation.NearestKnown(&known);
  situation.NearestSuspect(&suspected);
  const float beyond = std::min(known, suspected) - props.holdBreakRange;
  const float seconds = std::min(Ratio(beyond, props.holdRangeScale, props.holdTimeMax), props.holdTimeMax);
  battle.cover_hold = beyond > 0 && seconds > 0 ? battle.cover_hold - dt / seconds : 0;
}

void c_GM_pl_ai::BattleMove(bool full) {
  if (battle.state == AI_BATTLE_CHARGING) AI_Charge(this);
  if (battle.state == AI_BATTLE_MOVING || battle.state == AI_BATTLE_CHARGING) return;
  if (battle.state == AI_BATTLE_UNDECIDED) {
    if (!MoveToBetterSpot(this, true)) Stay(&battle, AI_BATTLE_OPEN);
    return;
  }
  const bool arrives = battle.state == AI_BATTLE_ARRIVED;
  s_GM_pl_ai_spottest spot;
  spot.stances = AI_MAY_BOTH;
  const bool hides = IsInHideout_FillActual(&spot, (full && !arrives) || !situation.known.count);
  const bool searches = full && !arrives && !spot.can_shoot;
  if (searches && MoveToBetterSpot(this, !hides)) return;

  Stay(&battle, hides ? AI_BATTLE_COVERED : AI_BATTLE_OPEN);
  if (hides && !searches) SetBattlePose(spot.hiding_pose);
  if (arrives) {
    battle.cover_hold = 1;
    return;
  }
  battle.glance_delay = spot.can_shoot ? 0 : GLANCE_SOON;
  if (spot.can_shoot) PreferTarget(this, spot.target_index);
}

// The character runs to cover that is far, and reaches what is near in the stance that hides there.
s_GM_pl_ai_moveparams c_GM_pl_ai::GetCoverMoveParams(const s_GM_pl_ai_cover& cover, i32 near_stance) {
  const float distance2 = player->pos.Dist2(cover.spot);
  s_GM_pl_ai_moveparams params{PL_STAND, AI_PACE_SPRINT, 0.16f, 0.04f};
  if (distance2 <= 6) {
    params.stance = distance2 < 3 ? static_cast<i32>(cover.stance) : near_stance;
    params.pace = AI_PACE_NORMAL;
  }
  MoveStyle_Apply(&params.pace, &params.stance, -1);
  return params;
}

bool c_GM_pl_ai::BattleMoveToCover(const s_sphere& sphere, u32 flags, bool with_alarms, bool any_cover) {
  if ((main_task.id && main_task.flags & AI_MAIN_NO_COVER_MOVES) || peril.GetForcedStance()) return false;
  const t_GM_AiPoints enemies = situation.GetDangerPoints(with_alarms);
  c_SPO_Sector* sectors[t_GM_AiPoints::capacity] = {};
  s_GM_pl_ai_coverreq request = NewCoverRequest(sphere.radius, props.coverHeightLimit);
  request.centre = sphere.center;
  request.flags = flags;
  request.threats = request.targets = enemies;
  request.target_sectors = sectors;
  if (props.coverWayFactor > 1) request.AddWayCheck(sphere.center, sphere.radius * props.coverWayFactor);

  const bool found = any_cover ? FindHideoutBestCover(&request, false)
                               : FindHideout(&request, AI_MASK_THREATS | AI_MASK_TARGETS, false);
  if (!GM_ai_stats.Count(AI_STAT_MOVE_TO_COVER, found && !RefuseWayThroughPeril(request.spot, request.hideout)))
    return false;

  const s_GM_pl_ai_moveparams params = GetCoverMoveParams(request, PL_CROUCH);
  main_task.hideout = nullptr;
  MoveTo("_attle_MoveToCover", request.spot, AI_MOVE_EXACT, &params, OnBattleMoveEvent, request.hideout, true,
         request.corner_param, 0);
  move.Watch_Repick(static_cast<u32>(params.stance), true);
  return true;
}

bool c_GM_pl_ai::OnBattleMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  if (event == AI_MOVE_PARAMS) return true;
  s_GM_pl_ai_battle& battle = ai->battle;
  const bool arrived = event == AI_MOVE_FINISHED;
  battle.state = arrived ? AI_BATTLE_ARRIVED : AI_BATTLE_UNDECIDED;
  battle.move_timer = arrived ? 0.1f : 1;
  battle.ticket_timer = arrived ? AI_About(3.9f, 0.5f) : 0.1f;
  battle.target = nullptr;
  return true;
}

// A step of the main task leads elsewhere: the spot is judged anew when it is over.
void c_GM_pl_ai::ResetSubStates() {
  battle.state = AI_BATTLE_ARRIVED;
  battle.ticket_timer = 0;
  danger.kind = AI_DANGER_NEW;
  danger.step_timer = danger.move_timer = 0;
  danger.settle_steps = 2;
}

// ---- while it has no shot ----

bool c_GM_pl_ai::Battle_LookAtEnemy() {
  constexpr float FARTHEST = 100 * 100, NEAR = 30 * 30;
  float best = FARTHEST;
  c_Vector3 point;
  const auto offer = [&](const auto& entry, float weight) {
    const float score = player->pos.Dist2(entry.pos) * weight * (entry.player->IsHuman() ? 0.09f : 1);
    if (score < best) {
      best = score;
      point = entry.pos;
    }
  };
  for (const s_GM_pl_ai_knownenemy& enemy : situation.known) offer(enemy, 1);
  for (const s_GM_pl_ai_suspect& suspect : situation.suspects)
    if (suspect.IsAlarm()) offer(suspect, 4);
  if (best == FARTHEST) return false;
  const s_SC_P_AI_WatchShoot order{.flags = AI_ORDER_KEEP_STANCE | AI_ORDER_KEEP_AIM,
                                   .point = best < NEAR ? Battle_LookPointOnWay(point) : point,
                                   .time = AI_About(1, 0.2f)};
  SetWatchShoot(&order);
  return true;
}

// Where somebody at that point would appear on his way here.
c_Vector3 c_GM_pl_ai::Battle_LookPointOnWay(const c_Vector3& point) {
  c_Vector3 ground, way[64];
  if (!AIGA_StaticArray || !AIGA_StaticArray->IntersectSegment(point, AI_Raised(point, -2.8f), &ground))
    ground = AI_Raised(point, -1);
  u32 count = 0;
  if (!GM_AIGA_FindWayPoints(player->pos, ground, way, &count, std::size(way), player, true, 40)) return point;
  const c_Vector3 eye = GetEye();
  for (const float length : {10.0f, 4.0f, 1.0f}) {
    c_Vector3 at;
    if (!GM_AIGA_PointAlongWay(way, count, length, &at)) continue;
    const c_Vector3 body[] = {AI_Raised(at, 1.9f), AI_Raised(at, 0.11f), AI_Raised(at, 0.2f)};
    if (COM_COL_IsAnyVisible(&eye, body, std::size(body))) return AI_Raised(at, 1.3f);
  }
  return point;
}

float c_GM_pl_ai::PlayHiddenIdle(float time) {
  constexpr u32 CLASSES_WITH_IDLES = 1 << 0 | 1 << 3 | 1 << 5 | 1 << 6 | 1 << 7;
  if (player->stance.now != PL_CROUCH || AI_OneIn(2) || !(CLASSES_WITH_IDLES >> GetAnimClass() & 1)) return time;
  t_GM_AiTable<c_ske_stream*, 8> fitting;
  for (const u32 number : {201, 202, 203, 210, 211, 212, 213, 214}) {
    c_ske_stream* const stream = FindAnim(number);
    if (stream && GAM_ANIM_CycleLength(stream) < 2 * time) fitting.Add(stream);
  }
  if (!fitting.count) return time;
  c_ske_stream* const chosen = fitting[AI_Pick(fitting.count)];
  player->anims.PlayUserAnim(chosen, 0.1f, 0.1f, 1, 0, nullptr, 0, PL_OVERLAY_MOVE_ENDS, 0);
  return GAM_ANIM_CycleLength(chosen);
}

void s_GM_pl_ai_log::Add(u32 level, std::string_view message) {
  const u32 last = (next + LINES - 1) % LINES;
  if (lines[last][0] && message.substr(0, LINE_SIZE - 1 - text_start[last]) == lines[last] + text_start[last]) {
    repeats[last]++;
    last_time[last] = GNT_game.time;
    return;
  }
  const char* const kind = level == AI_LOG_ERROR ? "error" : level == AI_LOG_WARNING ? "warning" : "info";
  const std::string head = FMT_Text("%s-%2.2f-", kind, GNT_game.time);
  const std::string line = head + std::string(message);
  lines[next][line.copy(lines[next], LINE_SIZE - 1)] = 0;
  text_start[next] = static_cast<u32>(head.size());
  repeats[next] = 1;
  next = (next + 1) % LINES;
}
