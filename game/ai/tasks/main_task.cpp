// The standing order to get somewhere: step by step, from cover to cover, as the enemy and the group allow.
#include "base/numbers.h"
#include "engine/physics/geometry.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_queries.h"
#include "game/ai/script_area.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/level_script.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

static constexpr float NO_APPROACH = FLT_MAX;
static constexpr float STEP_END = 0.25f;  // metres from its point at which a step has arrived

// ---- beginning and end ----

void c_GM_pl_ai::DropMainTask() {
  mainTask.id = 0;
  mainTask.hideout = nullptr;
  mainTask.player = nullptr;
  mainTask.area.reset();
}

void c_GM_pl_ai::SetMainTask(const s_SC_P_Ai_MainTask* r) {
  DropMainTask();
  mainTask.state = AI_MAIN_WAITING;
  mainTask.stepTimer = r->firstDelay != 0 ? r->firstDelay : AI_About(1, 0.5f);
  if (!r->id || (r->player && !r->player->character) || !IsFinite(r->pos)) return;
  mainTask.id = r->id;
  mainTask.flags = r->flags | AI_MAIN_FRESH;
  mainTask.player = GM_CharacterOf(r->player);
  mainTask.pos = r->pos;
  if (r->area) mainTask.area = std::make_unique<s_GM_area>(SC_CopyArea(r->area));
  mainTask.stepDist = r->stepDist, mainTask.radius = r->radius, mainTask.height = r->height,
  mainTask.keepNear = r->keepNear;
  mainTask.arriveDist = r->arriveDist, mainTask.arriveHeight = r->arriveHeight;
  mainTask.battleMoveDist = r->battleMoveDist, mainTask.battleHoldDist = r->battleHoldDist;
  mainTask.alertMoveDist = r->alertMoveDist, mainTask.alertHoldDist = r->alertHoldDist;
  mainTask.percent = r->percent, mainTask.leash2 = AI_Square(r->leashDist);
  mainTask.waitMin = r->waitMin, mainTask.waitRand = r->waitRand;
}

int c_GM_pl_ai::IsMainTaskDone() const {
  if (mainTask.player) return mainTask.area && mainTask.area->IsInside(mainTask.player->pos);
  // A walk ends a little short of its point: a goal with a smaller radius could never be reached.
  constexpr float SHORTFALL = STEP_END + 0.05f;
  const bool has_arrived = mainTask.radius < SHORTFALL && IsMoveIdle() && player->pos.Dist(move.wayTarget) < SHORTFALL;
  const c_Vector3& pos = has_arrived ? move.wayTarget : player->pos;
  return pos.Dist(mainTask.pos) < mainTask.radius &&
         (mainTask.height < 0.1f || std::fabs(pos.z - mainTask.pos.z) < mainTask.height) &&
         (!mainTask.area || mainTask.area->IsInside(pos));
}

int c_GM_pl_ai::CheckMainTaskDone(u32 silent) {
  const u32 flags = mainTask.flags;  // scripts that hear of the end may set the next task
  if (!IsMainTaskDone()) {
    if (!silent && !(flags & AI_MAIN_QUIET_STEP)) Say(AI_SAY_STEP_DONE);
    return 0;
  }
  mainTask.stepTimer = 25;
  if (!(flags & AI_MAIN_KEEP))
    EndMainTask(0);
  else if (flags & AI_MAIN_DONE)
    return 1;
  else
    mainTask.flags |= AI_MAIN_DONE;
  if (!(flags & AI_MAIN_QUIET_DONE) && player->gntPlayer) Say(AI_SAY_TASK_DONE);
  return 1;
}

void c_GM_pl_ai::EndMainTask(u32 silent) {
  const u32 id = mainTask.id;
  DropMainTask();
  if (!id || !player->gntPlayer || GNT_players->releasing) return;
  const u32 side = player->GetSide(), number = player->GetGroup();
  c_GM_PL_script* const script = player->gntPlayer->info.script;
  if (!silent && script) script->_Call_AI_MainTask_Finished(id);
  const c_GM_AiGroup* const group = GM_level.GetAIGroup(side, number);
  if (!group || !group->HasMainTask(id)) GM_level_script.OnMainTaskFinished(side, number, id);
}

int c_GM_pl_ai::MainTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  if (event == AI_MOVE_PARAMS) return 1;
  ai->mainTask.state = AI_MAIN_WAITING;
  if (!ai->mainTask.id) return 1;
  if (event != AI_MOVE_FINISHED)
    ai->mainTask.stepTimer = AI_About(1.5f, 0.5f);
  else if (!ai->CheckMainTaskDone(0))
    ai->mainTask.stepTimer =
        ai->mainTask.waitMin > 0 ? ai->mainTask.waitMin + GAM_FRand() * ai->mainTask.waitRand : AI_About(5, 2);
  return 1;
}

// ---- whether to step ----

namespace {
bool HeedsSuspects(const c_GM_pl_ai& ai) {
  return ai.mode == AI_ALERT || (ai.mode == AI_BATTLE && ai.mainTask.flags & AI_MAIN_ALERT_TESTS);
}

template <class Table>
bool IsAnyWithin(const Table& enemies, const c_Vector3& point, float distance) {
  return std::ranges::any_of(enemies, [&](const auto& enemy) { return enemy.pos.Dist(point) < distance; });
}

bool IsHeldByEnemies(const c_GM_pl_ai& ai) {
  if (!ai.IsFighting()) return false;
  if (ai.mainTask.flags & AI_MAIN_ONLY_CALM) return true;
  if (ai.mainTask.player) return false;
  return (ai.mode == AI_BATTLE && IsAnyWithin(ai.situation.known, ai.player->pos, ai.mainTask.battleHoldDist)) ||
         (HeedsSuspects(ai) && IsAnyWithin(ai.situation.suspects, ai.player->pos, ai.mainTask.alertHoldDist));
}

bool DoEnemiesForbid(const c_GM_pl_ai& ai, const c_Vector3& target) {
  const auto forbid = [&](const auto& enemies, float distance, u32 no_retreat) {
    const auto is_left_behind = [&](const auto& enemy) {
      return enemy.pos.Dist2(ai.player->pos) < enemy.pos.Dist2(target);
    };
    return IsAnyWithin(enemies, target, distance) ||
           (ai.mainTask.flags & no_retreat && std::ranges::any_of(enemies, is_left_behind));
  };
  return (ai.mode == AI_BATTLE && forbid(ai.situation.known, ai.mainTask.battleMoveDist, AI_MAIN_TOWARDS_ENEMIES)) ||
         (HeedsSuspects(ai) && forbid(ai.situation.suspects, ai.mainTask.alertMoveDist, AI_MAIN_TOWARDS_SUSPECTS));
}

struct s_Step {
  c_Vector3 goal;    // of the task
  c_Vector3 target;  // of this step
  bool inArea = true;
  t_GM_AiTable<c_Vector3, 256> wayOn;  // from the target to the goal, when the step ends short of it
  s_GM_pl_ai_cover cover;              // where it really goes
  float approach = NO_APPROACH;
  bool mayRun = true;
};

// False: there is no way.
bool ShortenStep(c_GM_pl_ai* ai, s_Step* step) {
  auto& way = step->wayOn;
  if (!GM_AIGA_FindWayPoints(ai->player->pos, step->goal, way.items, &way.count, way.capacity, ai->player, 1, 0)) {
    ai->debugLog.Add(AI_LOG_WARNING, "_MainTask_Move() cannot find a way");
    return false;
  }
  c_Vector3 end;
  if (!GM_AIGA_PointAlongWay(way.items, way.count, ai->mainTask.stepDist, &end)) return way.count = 0, true;
  step->target = end;
  step->inArea = false;
  for (float left = ai->mainTask.stepDist; way.count > 2 && (left -= way[0].Dist(way[1])) > 0;) way.Remove(way.begin());
  way[0] = end;
  return true;
}

bool IsWithTargetPlayer(const c_GM_pl_ai& ai) {
  if (!ai.mainTask.player) return false;
  const c_Vector3 apart = ai.mainTask.player->pos - ai.player->pos;
  return apart.Length() < ai.mainTask.arriveDist &&
         (ai.mainTask.arriveHeight == 0 || std::fabs(apart.z) < ai.mainTask.arriveHeight);
}

// It doesn't run ahead of the human; it may catch up with one who is further along its way.
bool IsWithinLeash(const c_GM_pl_ai& ai, const s_Step& step) {
  const c_GM_player* const human = GM_CharacterOf(GM_LocalPlayer());
  if (ai.mainTask.leash2 <= 0.1f || !human || human->pos.Dist2(step.target) < ai.mainTask.leash2) return true;
  for (u32 i = 1; ai.mainTask.flags & AI_MAIN_LEASH_WAY && i < step.wayOn.count; i++) {
    const c_Vector3 stretch = step.wayOn[i] - step.wayOn[i - 1];
    c_Vector3 nearest;
    CALC_NearestPointLineSegment(&human->pos, &step.wayOn[i - 1], &stretch, &nearest);
    if (nearest.Dist2(human->pos) < ai.mainTask.leash2) return true;
  }
  return false;
}

// ---- where to ----

// The other places nearby that nobody has checked yet.
t_GM_AiPoints ListOtherDangers(const c_GM_pl_ai& ai, const s_sphere& near) {
  t_GM_AiPoints points;
  s_GM_AiFakeDanger* found[8];
  const c_GM_AiGroup* const group = ai.player->GetAIGroup();
  for (const s_GM_AiFakeDanger* other : std::span(found, group ? group->GetFakeDangersInSphere(found, near, 1) : 0))
    if (other != ai.player->fakeDanger && !other->deactivated && !other->TouchesDeactivation(near))
      points.Add(other->pos);
  return points;
}

// With a view of its own danger, and hidden from it until it is checked.
bool FindWatchCover(c_GM_pl_ai* ai, s_GM_pl_ai_coverreq* request) {
  s_GM_AiFakeDanger* const own = ai->player->fakeDanger;
  t_GM_AiPoints threats = ListOtherDangers(*ai, {request->centre, request->radius / 2});
  const u32 others = request->mainThreat = threats.count;
  if (!own->IsDone()) threats.Add(own->pos);
  request->threats = threats;
  request->targets = {&own->pos, 1};
  request->flags = own->IsDone() ? u32{AI_COVER_NO_LEAN} : AI_COVER_ELSE_HIDE | AI_COVER_FACE_MAIN;
  bool found = ai->FindHideout(request, 0, 1);
  if (!found && !own->IsChecking()) {
    request->threats = request->threats.first(others);
    request->flags = AI_COVER_NO_LEAN;
    if (own->IsDone()) request->flags |= AI_COVER_ELSE_HIDE, request->targets = {};
    found = ai->FindHideout(request, 0, 1);
  }
  request->threats = request->targets = {};
  if (found && own->state == FAKE_DANGER_PENDING) own->Activate();
  return found;
}

bool FindBattleCover(c_GM_pl_ai* ai, s_GM_pl_ai_coverreq* request) {
  const t_GM_AiPoints enemies = ai->situation.GetDangerPoints(ai->mode == AI_ALERT);
  request->threats = request->targets = enemies;
  request->flags = AI_COVER_ELSE_HIDE;
  const bool found = ai->FindHideout(request, AI_MASK_THREATS | AI_MASK_TARGETS, 1);
  request->threats = request->targets = {};
  return found;
}

bool FindCover(c_GM_pl_ai* ai, s_GM_pl_ai_coverreq* request, s_Step* step) {
  if (ai->mainTask.keepNear > 0.1f) request->AddWayCheck(step->target, ai->mainTask.keepNear);
  const bool approaches = ai->mainTask.flags & AI_MAIN_APPROACH;
  if (approaches) {
    const float before = ai->mainTask.hideout ? std::min(ai->mainTask.approach, AIA_UNBOUNDED) : AIA_UNBOUNDED;
    request->AddWayCheck(step->goal, before >= 1.2f ? before - 1 : before);
  }
  if (ai->mode == AI_DANGER ? FindWatchCover(ai, request) : FindBattleCover(ai, request)) {
    if (approaches) step->approach = request->wayLen[request->wayCount - 1];
  } else {
    if (!(ai->mainTask.flags & AI_MAIN_ANY_COVER) || !ai->FindHideoutBestCover(request, 1)) return false;
    s_GM_AiFakeDanger* const own = ai->player->fakeDanger;
    if (ai->mode == AI_DANGER && own->state == FAKE_DANGER_PENDING) own->state = FAKE_DANGER_DONE;  // not to be seen
  }
  step->cover = *request;
  step->mayRun = request->stance == PL_STAND;
  return true;
}

// A step short of the one it follows, on the side from which it comes.
c_Vector3 ShortOfLeader(const c_GM_pl_ai& ai, const c_Vector3& leader) {
  constexpr float ROOM = 2;
  const c_Vector3 way = ai.player->pos - leader;
  return way.Length() > ROOM ? leader + AI_Unit(way) * ROOM : ai.player->pos;
}

void ChooseDestination(c_GM_pl_ai* ai, s_Step* step) {
  s_GM_pl_ai_coverreq request = ai->NewCoverRequest(ai->mainTask.radius, ai->mainTask.height);
  request.centre = step->target;
  request.area = step->inArea ? ai->mainTask.area.get() : nullptr;
  if (ai->mode == AI_PEACE)
    step->cover.hideout = ai->FindHideoutNear(request, ai->mainTask.keepNear, &step->cover.spot);
  else if (!FindCover(ai, &request, step))
    step->mayRun = AI_OneIn(2);
  if (step->cover.hideout) return;
  const bool reaches_leader = ai->mainTask.player && step->target == step->goal;
  step->cover.spot = reaches_leader ? ShortOfLeader(*ai, step->target) : step->target;
}

void WatchForDangers(c_GM_pl_ai* ai, const c_Vector3& destination) {
  c_GM_player* const player = ai->player;
  const c_GM_AiGroup* const group = player->GetAIGroup();
  s_GM_AiFakeDanger* const passed =
      ai->mode == AI_PEACE && group ? group->FindFakeDangerOnWay(player->pos, destination, player, 1) : nullptr;
  if (passed) {
    player->fakeDanger = passed;
    ai->mode = AI_DANGER;
    ai->danger.holdTimer = AI_About(8, 1);
  }
  ai->danger.danger = ai->mode == AI_DANGER ? player->fakeDanger : nullptr;
}
}  // namespace

int c_GM_pl_ai::IsNewSpot(const c_GM_Hideout* hideout, const c_Vector3& pos) const {
  return !hideout || hideout != mainTask.hideout || player->pos.Dist(pos) >= 0.05f;
}

void c_GM_pl_ai::_DoTick_MainTask(float dt) {
  if (!mainTask.id || mainTask.flags & AI_MAIN_DONE) return;
  if (mainTask.flags & AI_MAIN_FRESH) {
    mainTask.flags &= ~AI_MAIN_FRESH;
    if (CheckMainTaskDone(1)) return;
  }
  if ((mainTask.wait -= dt) > 0 || mainTask.state != AI_MAIN_WAITING || (mainTask.stepTimer -= dt) >= 0) return;
  mainTask.stepTimer = AI_About(0.8f, 0.2f);
  if (IsFollowingWay() || IsScriptMode() || IsHeldByEnemies(*this)) return;
  if (!mainTask.player && !GM_level.AIGroup_CanStartMove(player)) return;
  if (!_MainTask_Move()) return;
  mainTask.state = AI_MAIN_STEPPING;
  ResetSubStates();
}

int c_GM_pl_ai::_MainTask_Move() {
  if (peril.GetForcedStance() || IsScriptMode() || IsWithTargetPlayer(*this)) return 0;
  s_Step step;
  step.goal = step.target = mainTask.player ? mainTask.player->pos : mainTask.pos;
  if (mainTask.player && mainTask.area) step.inArea = mainTask.area->IsInside(step.goal);
  if (mainTask.stepDist > 0.1f && !ShortenStep(this, &step)) return 0;
  if (!IsWithinLeash(*this, step) || DoEnemiesForbid(*this, step.target)) return 0;
  if (!IsFighting()) {
    if (!GM_level.AIGroup_AssignFakeDangers(player, step.target)) return 0;
    mode = player->fakeDanger ? AI_DANGER : AI_PEACE;
  }

  ChooseDestination(this, &step);
  const s_GM_pl_ai_cover& cover = step.cover;
  if (!IsNewSpot(cover.hideout, cover.spot) || RefuseWayThroughPeril(cover.spot, cover.hideout)) return 0;
  mainTask.hideout = cover.hideout;
  mainTask.approach = step.approach;
  WatchForDangers(this, cover.spot);

  s_GM_pl_ai_moveparams params{.stance = PL_CROUCH,
                               .pace = step.mayRun && AI_OneIn(2) ? AI_PACE_SPRINT : AI_PACE_NORMAL,
                               .endRadius2 = AI_Square(STEP_END)};
  MoveStyle_Apply(&params.pace, &params.stance, -1);
  MoveTo("_MainTask_Move", cover.spot, cover.hideout ? AI_MOVE_EXACT : 0, &params, MainTaskMoveCallback, cover.hideout,
         1, cover.cornerParam, 0);
  move.Watch_Repick(static_cast<u32>(params.pace), 1);
  return 1;
}
