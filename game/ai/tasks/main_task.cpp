// The standing order to get somewhere: step by step, from cover to cover, as the enemy and the group allow.
#include "base/numbers.h"
#include "engine/physics/geometry.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_ends.h"
#include "game/ai/navigation/way_queries.h"
#include "game/ai/script_area.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/level/level.h"
#include "game/level/level_script.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

// Brings a character to a place or keeps him with a player, in steps that end in cover where it
// can be found. SetMainTask takes over the script's record, DoTick waits for the right moment, and
// Step shortens the way, asks leash and enemies, chooses a destination and starts the walk.
// MainTaskMoveCallback sets `state` back to waiting when the walk ends, and CheckDone then
// finishes the task, keeps it as done or lets the next step come. `hideout` and `approach`
// remember the last step for the choice of the next.
static constexpr float NO_APPROACH = FLT_MAX;
static constexpr float STEP_END = 0.25f;  // metres from its point at which a step has arrived
static constexpr float FALLS_BEHIND = 8;  // metres from whom he follows

// ---- beginning and end ----

void s_GM_pl_ai_maintask::Drop() {
  // An id of 0 stands for no task; DoTick and the move callback stop at it.
  id = 0;
  hideout = nullptr;
  player = nullptr;
  area.reset();
}

// Scripts also name a head, or a thing on a table.
static c_Vector3 GroundBelow(const c_Vector3& point) {
  c_Vector3 ground;
  // The segment runs from 0.1 above the point to 2.8 below it, so a point at head height, 1.7
  // above the floor, comes down to the floor. Where nothing is hit the point itself is kept.
  const bool found =
      AIGA_StaticArray && AIGA_StaticArray->IntersectSegment(AI_Raised(point, 0.1f), AI_Raised(point, -2.8f), &ground);
  return found ? ground : point;
}

// The old task goes even when the new record is refused for an id of 0, a player without a
// character or a position that isn't finite. Nobody is told that the old one ended, since this
// calls Drop and not End.
void s_GM_pl_ai_maintask::SetMainTask(const s_SC_P_Ai_MainTask* r) {
  Drop();
  state = AI_MAIN_WAITING;
  step_timer = r->firstDelay != 0 ? r->firstDelay : AI_About(1, 0.5f);
  if (!r->id || (r->player && !r->player->character) || !IsFinite(r->pos)) return;
  id = r->id;
  // AI_MAIN_FRESH makes DoTick ask whether he is there already before he takes a first step.
  flags = r->flags | AI_MAIN_FRESH;
  player = GM_CharacterOf(r->player);
  pos = GroundBelow(r->pos);
  if (r->area) area = std::make_unique<s_GM_area>(SC_CopyArea(r->area));
  stepDist = r->stepDist;
  radius = r->radius;
  height = r->height;
  keepNear = r->keepNear;
  arriveDist = r->arriveDist;
  arriveHeight = r->arriveHeight;
  battleMoveDist = r->battleMoveDist;
  battleHoldDist = r->battleHoldDist;
  alertMoveDist = r->alertMoveDist;
  alertHoldDist = r->alertHoldDist;
  percent = r->percent;
  // Kept squared for the comparisons with Dist2 in IsWithinLeash: a leash of 10 m becomes 100.
  leash2 = AI_Square(r->leashDist);
  waitMin = r->waitMin;
  waitRand = r->waitRand;
}

bool s_GM_pl_ai_maintask::IsDone() const {
  // When he follows somebody, the place of that player counts and not his own. Without an area
  // such a task doesn't end by itself.
  if (player) return area && area->IsInside(player->pos);
  // A walk ends a little short of its point: a goal with a smaller radius could never be reached.
  constexpr float SHORTFALL = STEP_END + 0.05f;
  const c_GM_pl_ai_move& move = owner->move;
  const c_Vector3& own = owner->player->pos;
  // With a radius of 0.1 a walk may stop 0.25 m short and would never count. So once he is idle
  // within 0.3 m of the walk's end, that end is judged in his place, with 0.3 as the radius.
  const bool has_arrived = radius < SHORTFALL && move.IsIdle() && own.Dist(move.way_target) < SHORTFALL;
  const c_Vector3& at = has_arrived ? move.way_target : own;
  // A height below 0.1 means that height doesn't matter.
  return at.Dist(pos) < (has_arrived ? SHORTFALL : radius) && (height < 0.1f || std::fabs(at.z - pos.z) < height) &&
         (!area || area->IsInside(at));
}

bool s_GM_pl_ai_maintask::CheckDone(bool silent) {
  const u32 before = flags;  // scripts that hear of the end may set the next task
  if (!IsDone()) {
    // `silent` mutes just this message; the one for a finished task goes by its own flag.
    if (!silent && !(before & AI_MAIN_QUIET_STEP)) owner->Say(AI_SAY_STEP_DONE);
    return false;
  }
  // Set before End, whose script calls may set a new task with a timer of its own.
  step_timer = 25;
  // A task with AI_MAIN_KEEP isn't dropped but marked as done, and he says so the first time only.
  if (!(before & AI_MAIN_KEEP))
    End(false);
  else if (before & AI_MAIN_DONE)
    return true;
  else
    flags |= AI_MAIN_DONE;
  if (!(before & AI_MAIN_QUIET_DONE) && owner->player->gnt_player) owner->Say(AI_SAY_TASK_DONE);
  return true;
}

void s_GM_pl_ai_maintask::Interrupt() {
  // Just for a task that is done and kept, with him still at its place. The away mark then makes
  // DoTick compare his position again when the interruption is over.
  if (!(flags & AI_MAIN_DONE) || player || !IsDone()) return;       // a script may have put him elsewhere since
  flags |= AI_MAIN_AWAY | AI_MAIN_QUIET_DONE | AI_MAIN_QUIET_STEP;  // he has said that he is there
}

void s_GM_pl_ai_maintask::StayHere() {
  // Trades the wish to go back for a done task, so he remains wherever he is now.
  if (flags & AI_MAIN_AWAY) flags = (flags & ~AI_MAIN_AWAY) | AI_MAIN_DONE;
}

void s_GM_pl_ai_maintask::End(bool silent) {
  const c_GM_player& character = *owner->player;
  const u32 ended = id;
  // Dropped before any script hears of it: a task that the script sets in answer must not be wiped
  // out here. The id is saved above for the calls.
  Drop();
  if (!ended || !character.gnt_player || GNT_players->releasing) return;
  const u32 side = character.GetSide(), number = character.GetGroup();
  c_GM_PL_script* const script = character.gnt_player->info.script;
  if (!silent && script) script->_Call_AI_MainTask_Finished(ended);
  const c_GM_AiGroup* const group = GM_level.GetAIGroup(side, number);
  // The level script hears of it when nobody in the group has this task any more. His own is
  // already dropped and doesn't count; without a group it is told at once.
  if (!group || !group->HasMainTask(ended)) GM_level_script.OnMainTaskFinished(side, number, ended);
}

static bool LagsBehind(const c_GM_pl_ai& ai) {
  const c_GM_player* const leader = ai.main_task.player;
  return leader && ai.mode == AI_PEACE && leader->pos.Dist(ai.player->pos) > FALLS_BEHIND;
}

bool s_GM_pl_ai_maintask::MainTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  if (event == AI_MOVE_PARAMS) return true;
  s_GM_pl_ai_maintask& task = ai->main_task;
  task.state = AI_MAIN_WAITING;
  if (!task.id) return true;
  // Asked before CheckDone, which may end the task and with it forget whom he follows.
  const bool lags = LagsBehind(*ai);
  // A walk that broke off is tried again after about 1.5 s. After one that arrived, who lags
  // behind goes on at once, and others pause for waitMin and a random part of waitRand, or about 5
  // s if there is no waitMin.
  if (event != AI_MOVE_FINISHED)
    task.step_timer = AI_About(1.5f, 0.5f);
  else if (!task.CheckDone(lags))
    task.step_timer = lags ? 0 : task.waitMin > 0 ? task.waitMin + GAM_FRand() * task.waitRand : AI_About(5, 2);
  return true;
}

// ---- whether to step ----

namespace {
bool HeedsSuspects(const c_GM_pl_ai& ai) {
  // Suspects count during an alert; in battle they count only if the task asks for it.
  return ai.mode == AI_ALERT || (ai.mode == AI_BATTLE && ai.main_task.flags & AI_MAIN_ALERT_TESTS);
}

template <class Table>
bool IsAnyWithin(const Table& enemies, const c_Vector3& point, float distance) {
  return std::ranges::any_of(enemies, [&](const auto& enemy) { return enemy.pos.Dist(point) < distance; });
}

bool IsHeldByEnemies(const c_GM_pl_ai& ai) {
  constexpr float NEARBY = 50;
  if (!ai.IsFighting()) return false;
  if (ai.main_task.flags & AI_MAIN_ONLY_CALM) return true;
  // His place waits until he has fought, if he may.
  const bool is_away = ai.main_task.flags & AI_MAIN_AWAY;
  if (is_away && ai.MayFire() && IsAnyWithin(ai.situation.known, ai.player->pos, NEARBY)) return true;
  // Who follows a player isn't held back by the distances below.
  if (ai.main_task.player) return false;
  return (ai.mode == AI_BATTLE && IsAnyWithin(ai.situation.known, ai.player->pos, ai.main_task.battleHoldDist)) ||
         (HeedsSuspects(ai) && IsAnyWithin(ai.situation.suspects, ai.player->pos, ai.main_task.alertHoldDist));
}

bool DoEnemiesForbid(const c_GM_pl_ai& ai, const c_Vector3& target) {
  const auto forbid = [&](const auto& enemies, float distance, u32 no_retreat) {
    // True when the enemy is nearer to him than to the target, so that the step would lead away.
    // An enemy 5 m from him and 12 m from the target forbids it, as 25 is less than 144.
    const auto is_left_behind = [&](const auto& enemy) {
      return enemy.pos.Dist2(ai.player->pos) < enemy.pos.Dist2(target);
    };
    return IsAnyWithin(enemies, target, distance) ||
           (ai.main_task.flags & no_retreat && std::ranges::any_of(enemies, is_left_behind));
  };
  return (ai.mode == AI_BATTLE && forbid(ai.situation.known, ai.main_task.battleMoveDist, AI_MAIN_TOWARDS_ENEMIES)) ||
         (HeedsSuspects(ai) && forbid(ai.situation.suspects, ai.main_task.alertMoveDist, AI_MAIN_TOWARDS_SUSPECTS));
}

// What is known of one step while it is being planned. It starts with the target at the goal;
// ShortenStep may pull the target nearer, and ChooseDestination fills in the cover.
struct s_Step {
  c_Vector3 goal;    // of the task
  c_Vector3 target;  // of this step
  bool in_area = true;
  t_GM_AiTable<c_Vector3, 256> way_on;  // from the target to the goal, when the step ends short of it
  s_GM_pl_ai_cover cover;               // where it really goes
  float approach = NO_APPROACH;
  bool may_run = true;
};

// False: there is no way, or he is as near as one gets.
bool ShortenStep(c_GM_pl_ai* ai, s_Step* step) {
  auto& way = step->way_on;
  if (!GM_AIGA_FindWayPoints(ai->player->pos, step->goal, way.items, &way.count, way.capacity, ai->player, true, 0)) {
    ai->debug_log.Add(AI_LOG_WARNING, "_MainTask_Move() cannot find a way");
    return false;
  }
  c_Vector3 end = step->goal;
  if (!GM_AIGA_PointAlongWay(way.items, way.count, ai->main_task.stepDist, &end)) {
    // No move leads to who is on a tower or in a river: he goes to where the way ends.
    if (!GM_AIGA_PlaceEnd(AIGA_DynamicArray, &end)) {
      // The end of the way becomes the goal too, so ChooseDestination still sees a step that goes
      // all the way.
      step->goal = step->target = way[way.count - 1];
      if (ai->player->pos.Dist(step->goal) < ai->main_task.arriveDist) return false;
    }
    // The step reaches the goal, so no rest of the way is left for the leash to look at.
    way.count = 0;
    return true;
  }
  step->target = end;
  // The task's area belongs to the goal; a stop on the way there may lie outside it.
  step->in_area = false;
  // Drops the stretches that the step covers. With a step of 5 and stretches of 3 and 4, the first
  // goes (2 left), the second stays (-2), and its start is then replaced by the step's end. Two
  // points at least remain.
  for (float left = ai->main_task.stepDist; way.count > 2 && (left -= way[0].Dist(way[1])) > 0;)
    way.Remove(way.begin());
  way[0] = end;
  return true;
}

bool IsWithTargetPlayer(const c_GM_pl_ai& ai) {
  if (!ai.main_task.player) return false;
  const c_Vector3 apart = ai.main_task.player->pos - ai.player->pos;
  return apart.Length() < ai.main_task.arriveDist &&
         (ai.main_task.arriveHeight == 0 || std::fabs(apart.z) < ai.main_task.arriveHeight);
}

// A soldier doesn't run ahead of the human; he may catch up with one who is further along his way.
bool IsWithinLeash(const c_GM_pl_ai& ai, const s_Step& step) {
  const c_GM_player* const human = GM_CharacterOf(GM_LocalPlayer());
  // A leash of next to nothing, or no human in the game, sets no limit.
  if (ai.main_task.leash2 <= 0.1f || !human || human->pos.Dist2(step.target) < ai.main_task.leash2) return true;
  // With AI_MAIN_LEASH_WAY it is enough that the human is near some stretch of the rest of the
  // way. An empty rest skips the loop.
  for (u32 i = 1; ai.main_task.flags & AI_MAIN_LEASH_WAY && i < step.way_on.count; i++) {
    const c_Vector3 stretch = step.way_on[i] - step.way_on[i - 1];
    c_Vector3 nearest;
    CALC_NearestPointLineSegment(&human->pos, &step.way_on[i - 1], &stretch, &nearest);
    if (nearest.Dist2(human->pos) < ai.main_task.leash2) return true;
  }
  return false;
}

// ---- where to ----

// The other places nearby that nobody has checked yet.
t_GM_AiPoints ListOtherDangers(const c_GM_pl_ai& ai, const s_sphere& near) {
  t_GM_AiPoints points;
  s_GM_AiFakeDanger* found[8];
  const c_GM_AiGroup* const group = ai.player->GetAIGroup();
  for (const s_GM_AiFakeDanger* other : std::span(found, group ? group->GetFakeDangersInSphere(found, near, true) : 0))
    if (other != ai.player->fake_danger && !other->deactivated && !other->TouchesDeactivation(near))
      points.Add(other->pos);
  return points;
}

// Looks for cover that has a view of the character's own danger and, until that is checked, hides from it.
bool FindWatchCover(c_GM_pl_ai* ai, s_GM_pl_ai_coverreq* request) {
  s_GM_AiFakeDanger* const own = ai->player->fake_danger;
  t_GM_AiPoints threats = ListOtherDangers(*ai, {request->centre, request->radius / 2});
  // His own danger is added last, so the count before it is its index: after two others it is
  // entry 2.
  const u32 others = request->main_threat = threats.count;
  if (!own->IsDone()) threats.Add(own->pos);
  request->threats = threats;
  request->targets = {&own->pos, 1};
  request->flags = own->IsDone() ? u32{AI_COVER_NO_LEAN} : AI_COVER_ELSE_HIDE | AI_COVER_FACE_MAIN;
  bool found = ai->spots.FindHideout(request, 0, true);
  if (!found && !own->IsChecking()) {
    // The second try leaves his own danger out of the threats and so accepts a spot that is
    // exposed to it. If it is done, the view of it is given up as well.
    request->threats = request->threats.first(others);
    request->flags = AI_COVER_NO_LEAN;
    if (own->IsDone()) {
      request->flags |= AI_COVER_ELSE_HIDE;
      request->targets = {};
    }
    found = ai->spots.FindHideout(request, 0, true);
  }
  // Both refer to the list and the danger used here, and the list ends with this function while
  // the request is used further.
  request->threats = request->targets = {};
  if (found && own->state == FAKE_DANGER_PENDING) own->Activate();
  return found;
}

bool FindBattleCover(c_GM_pl_ai* ai, s_GM_pl_ai_coverreq* request) {
  const t_GM_AiPoints enemies = ai->situation.GetDangerPoints(ai->mode == AI_ALERT);
  request->threats = request->targets = enemies;
  request->flags = AI_COVER_ELSE_HIDE;
  const bool found = ai->spots.FindHideout(request, AI_MASK_THREATS | AI_MASK_TARGETS, true);
  request->threats = request->targets = {};
  return found;
}

bool FindCover(c_GM_pl_ai* ai, s_GM_pl_ai_coverreq* request, s_Step* step) {
  if (ai->main_task.keepNear > 0.1f) request->AddWayCheck(step->target, ai->main_task.keepNear);
  const bool approaches = ai->main_task.flags & AI_MAIN_APPROACH;
  if (approaches) {
    // `approach` belongs to the last hideout, so without one there is no limit. The smaller value
    // is taken because a step without an approach stores FLT_MAX.
    const float before = ai->main_task.hideout ? std::min(ai->main_task.approach, AIA_UNBOUNDED) : AIA_UNBOUNDED;
    // Each new cover has to be at least 1 m nearer to the goal: after 12 the limit is 11. Below
    // 1.2 it stays as it is, or it would shrink to nothing.
    request->AddWayCheck(step->goal, before >= 1.2f ? before - 1 : before);
  }
  if (ai->mode == AI_DANGER ? FindWatchCover(ai, request) : FindBattleCover(ai, request)) {
    // The check towards the goal was added last, so its length is the last one.
    if (approaches) step->approach = request->way_len[request->way_count - 1];
  } else {
    if (!(ai->main_task.flags & AI_MAIN_ANY_COVER) || !ai->spots.FindHideoutBestCover(request, true)) return false;
    s_GM_AiFakeDanger* const own = ai->player->fake_danger;
    if (ai->mode == AI_DANGER && own->state == FAKE_DANGER_PENDING) own->state = FAKE_DANGER_DONE;  // it can't be seen
  }
  step->cover = *request;
  step->may_run = request->stance == PL_STAND;
  return true;
}

// True when a comrade stands or goes there.
bool IsTaken(const c_GM_pl_ai& ai, const c_Vector3& spot) {
  constexpr float APART = 1.4f;
  const c_GM_AiGroup* const group = ai.player->GetAIGroup();
  return group && std::ranges::any_of(group->members, [&](const c_GNT_player* member) {
           const c_GM_pl_ai* const other = GM_AiOf(member);
           if (!other || other == &ai) return false;
           // Who is on his way counts with the place he goes to, so that two don't choose the same
           // spot.
           return (other->move.IsFollowingWay() ? other->move.way_target : other->player->pos).Dist(spot) < APART;
         });
}

// A step short of the one it follows: on the side from which it comes, or further round when comrades are there.
c_Vector3 ShortOfLeader(const c_GM_pl_ai& ai, const c_Vector3& leader) {
  constexpr float ROOM = 2, TURN = TWO_PI / 8, OTHER_FLOOR = 1.5f, UNEVEN = 0.5f;
  const c_Vector3 way = ai.player->pos - leader;
  const bool is_on_his_floor = std::fabs(way.z) < OTHER_FLOOR;
  // Near enough already: he stays where he is and doesn't shuffle about.
  if (is_on_his_floor && way.Length() <= ROOM) return ai.player->pos;
  const auto beside = [&](int turns) {
    const float heading = AI_Heading(way) + static_cast<float>(turns) * TURN;
    return leader + c_Vector3{std::sin(heading), std::cos(heading), 0} * ROOM;
  };
  const auto is_free = [&](const c_Vector3& spot) {
    c_Vector3 ground;  // beside a tower's platform the nearest may be that below
    // The short way from the leader rules out spots behind a wall. On another floor there must
    // also be ground within half a metre of the leader's height.
    return !IsTaken(ai, spot) && GM_AIGA_GetWayLength(leader, spot, 2 * ROOM, nullptr, nullptr, true) &&
           (is_on_his_floor ||
            AIGA_StaticArray->IntersectSegment(AI_Raised(spot, UNEVEN), AI_Raised(spot, -UNEVEN), &ground));
  };
  const c_Vector3 straight = is_on_his_floor ? leader + AI_Unit(way) * ROOM : beside(0);
  if (is_free(straight)) return straight;  // it may lie in a wall
  // Eighths of a circle, first to either side of where he comes from and last the far side: 45,
  // -45, 90, -90, 135, -135, 180 degrees.
  for (const int turns : {1, -1, 2, -2, 3, -3, 4})
    if (const c_Vector3 spot = beside(turns); is_free(spot)) return spot;
  // With nothing free he takes the straight spot anyway; from another floor he heads for the
  // leader himself.
  return is_on_his_floor ? straight : leader;
}

// There he would be in the leader's line of fire, now or when that one turns.
bool IsInHisWay(c_GM_player* leader, const c_Vector3& spot) {
  constexpr float ASIDE = 0.8f, CLOSE = 2.5f;  // the cosine of the angle; metres
  c_Vector3 view;
  leader->GetViewDir(&view);
  const c_Vector3 way = spot - leader->pos;
  // Multiplying by the length saves normalising `way`. A spot 5 m off is in the way when more than
  // 4 m of that lie along the view, within about 37 degrees of it.
  return way.Length() < CLOSE || way.Dot(view) > ASIDE * way.Length();
}

void ChooseDestination(c_GM_pl_ai* ai, s_Step* step) {
  s_GM_pl_ai_coverreq request = ai->spots.NewCoverRequest(ai->main_task.radius, ai->main_task.height);
  request.centre = step->target;
  request.area = step->in_area ? ai->main_task.area.get() : nullptr;
  const bool reaches_leader = ai->main_task.player && step->target == step->goal;
  if (ai->mode == AI_PEACE) {
    // Who has taken a place stays there: farther off, he would never be with his leader.
    if (reaches_leader && ai->main_task.arriveDist > 0)
      request.radius = std::min(request.radius, ai->main_task.arriveDist);
    step->cover.hideout = ai->spots.FindHideoutNear(request, ai->main_task.keepNear, &step->cover.spot);
    // Giving up the hideout leads to ShortOfLeader below, which finds a place beside him.
    if (reaches_leader && IsInHisWay(ai->main_task.player, step->cover.spot)) step->cover.hideout = nullptr;
  } else if (!FindCover(ai, &request, step)) {
    // Without cover he may still go, and chance decides whether he may run.
    step->may_run = AI_OneIn(2);
  }
  if (step->cover.hideout) return;
  step->cover.spot = reaches_leader ? ShortOfLeader(*ai, step->target) : step->target;
}

void WatchForDangers(c_GM_pl_ai* ai, const c_Vector3& destination) {
  c_GM_player* const player = ai->player;
  const c_GM_AiGroup* const group = player->GetAIGroup();
  s_GM_AiFakeDanger* const passed =
      ai->mode == AI_PEACE && group ? group->FindFakeDangerOnWay(player->pos, destination, player, true) : nullptr;
  // A danger on the way ends the peace before he sets out, so that he watches it as he walks.
  if (passed) {
    player->fake_danger = passed;
    ai->mode = AI_DANGER;
    ai->danger.hold_timer = AI_About(8, 1);
  }
  // Outside danger mode this clears what an earlier step was watching.
  ai->danger.watched = ai->mode == AI_DANGER ? player->fake_danger : nullptr;
}

bool IsWhereItStands(const c_GM_pl_ai& ai, const s_GM_pl_ai_cover& cover) {
  // The same hideout with him already in it would be a step to nowhere, so Step refuses it.
  return cover.hideout && cover.hideout == ai.main_task.hideout && ai.player->pos.Dist(cover.spot) < 0.05f;
}

// The spot to which the step leads is judged anew when it is over.
void ResetSubStates(c_GM_pl_ai* ai) {
  ai->battle.state = AI_BATTLE_ARRIVED;
  ai->battle.ticket_timer = 0;
  ai->danger.kind = AI_DANGER_NEW;
  ai->danger.step_timer = ai->danger.move_timer = 0;
  ai->danger.settle_steps = 2;
}
}  // namespace

void s_GM_pl_ai_maintask::DoTick(float dt) {
  // Both marks together mean that he was interrupted at his place. If he is still there, the
  // matter is closed; if not, the task is open again and leads him back.
  if (flags & AI_MAIN_AWAY && flags & AI_MAIN_DONE) {
    if (IsDone()) {
      flags &= ~AI_MAIN_AWAY;
    } else {
      flags &= ~AI_MAIN_DONE;
      step_timer = AI_About(1, 0.5f);
    }
  }
  if (!id || flags & AI_MAIN_DONE) return;
  if (flags & AI_MAIN_FRESH) {
    flags &= ~AI_MAIN_FRESH;
    // Silent, because no step has been made yet that he could report.
    if (CheckDone(true)) return;
  }
  // The order matters: the step timer runs only once `wait` is over and no step is under way.
  if ((wait -= dt) > 0 || state != AI_MAIN_WAITING || (step_timer -= dt) >= 0) return;
  // Set before the tests, so a refused step is tried again after about 0.8 s and not on each tick.
  step_timer = AI_About(0.8f, 0.2f);
  if (owner->move.IsUnderWay() || owner->IsScriptMode() || IsHeldByEnemies(*owner)) return;
  // Who follows a player doesn't need the group's leave to start.
  if (!player && !GM_level.AIGroup_CanStartMove(owner->player)) return;
  if (!Step()) return;
  state = AI_MAIN_STEPPING;
  ResetSubStates(owner);
}

bool s_GM_pl_ai_maintask::Step() {
  c_GM_pl_ai& ai = *owner;
  if (ai.peril.GetForcedStance() || ai.IsScriptMode() || IsWithTargetPlayer(ai)) return false;
  s_Step step;
  step.goal = step.target = player ? player->pos : pos;
  // If the leader has left the area, the area no longer limits where the follower looks for a
  // spot.
  if (player && area) step.in_area = area->IsInside(step.goal);
  // This comes before the leash and the enemies, since both are judged by the shortened target. A
  // stepDist of up to 0.1 means one step to the goal.
  if (stepDist > 0.1f && !ShortenStep(&ai, &step)) return false;
  if (!IsWithinLeash(ai, step) || DoEnemiesForbid(ai, step.target)) return false;
  // Out of a fight, the dangers assigned for this target decide the mode, and ChooseDestination
  // picks its kind of cover by that mode.
  if (!ai.IsFighting()) {
    if (!GM_level.AIGroup_AssignFakeDangers(ai.player, step.target)) return false;
    ai.mode = ai.player->fake_danger ? AI_DANGER : AI_PEACE;
  }

  ChooseDestination(&ai, &step);
  const s_GM_pl_ai_cover& cover = step.cover;
  if (IsWhereItStands(ai, cover) || ai.spots.RefuseWayThroughPeril(cover)) return false;
  // Stored only after the last refusal. A rejected step must not change what FindCover and
  // IsWhereItStands compare with next time.
  hideout = cover.hideout;
  approach = step.approach;
  WatchForDangers(&ai, cover.spot);

  // Who runs is heard and seen, and gives a leader away who creeps.
  const bool keeps_quiet = player && ai.mode == AI_PEACE && player->stance.now != PL_STAND;
  // Who lags behind runs at once; otherwise the step has to allow it and chance decides. Keeping
  // quiet overrules both.
  const bool runs = !keeps_quiet && (LagsBehind(ai) || (step.may_run && AI_OneIn(2)));
  s_GM_pl_ai_moveparams params{
      .stance = PL_CROUCH, .pace = runs ? AI_PACE_SPRINT : AI_PACE_NORMAL, .end_radius2 = AI_Square(STEP_END)};
  // May still change pace and stance, so the walk and the watch below use `params` and not `runs`.
  ai.MoveStyle_Apply(&params.pace, &params.stance);
  ai.MoveTo("_MainTask_Move", cover.spot,
            {.flags = cover.hideout ? AI_MOVE_EXACT : 0,
             .params = &params,
             .callback = MainTaskMoveCallback,
             .hideout = cover.hideout,
             .on_arm = cover.corner_param,
             .careful = true});
  ai.move.Watch_Repick(static_cast<u32>(params.pace), true);
  return true;
}
