// Carrying out what the local human orders his squad to do.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_ends.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/characters/record/creation.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/vehicles/vehicle.h"

static constexpr float ARRIVED = 2;  // metres from the spot

void c_GM_pl_ai_teamcmd::ClearOrders() {
  const s_SC_P_Ai_MainTask none;
  owner->main_task.SetMainTask(&none);
  if (type > TEAMCMD_FOLLOW) owner->move.Stop(0, "c_GM_pl_ai_teamcmd::ClearOrders");  // or he would run on to there
  cover_fire_mark.active = 0;
}

void c_GM_pl_ai_teamcmd::SetMode(u32 to) {
  if (mode == AI_TEAM_JOINED && to != AI_TEAM_JOINED) ClearOrders();
  mode = to;
  type = TEAMCMD_HOLD;
}

bool c_GM_pl_ai_teamcmd::Join(c_GNT_player* member) {
  c_GM_pl_ai* const ai = GM_AiOf(member);
  if (!ai || ai->team_cmd.mode != AI_TEAM_ASKS) return ai && ai->team_cmd.mode != AI_TEAM_NONE;
  c_GM_PL_script* const script = member->info.script;
  if (!script || !script->_Call_AI_TeamCmd_Validate() || GM_AiOf(member) != ai) return false;
  ai->team_cmd.SetMode(AI_TEAM_JOINED);
  return true;
}

void c_GM_pl_ai_teamcmd::SetTask(u32 task, const c_Vector3* to, c_GM_player* at, u32 command, c_GM_Hideout* cover) {
  ClearOrders();
  type = task;
  target = at;
  serial = command;
  hideout = cover;
  state = 0;
  timer = 0;
  if (to) pos = *to;
  if (!target) LoseTarget();
  if (cover) owner->move.Stop(0, "c_GM_pl_ai_teamcmd::SetTask");
  s_GM_pl_link& link = owner->player->link;
  if (LeadsAway()) {
    const c_GM_vehicle* const to_him = type == TEAMCMD_FOLLOW ? target->link.vehicle : nullptr;
    if (!to_him || to_him != owner->errand.vehicle) owner->errand.CallOffEntering();
    if (link.type == PL_LINK_GUN) link.UnlinkMwp(true);
  }
  if (link.type != PL_LINK_VEHICLE) DoTick(0.01f);
}

// From the seat or gun where he is; who follows stays in the vehicle of his commander.
bool c_GM_pl_ai_teamcmd::LeadsAway() const {
  const c_GM_vehicle* const vehicle = owner->player->link.vehicle;
  if (type == TEAMCMD_FOLLOW) return !vehicle || target->link.vehicle != vehicle;
  return type == TEAMCMD_MOVE || type == TEAMCMD_SPRINT || type == TEAMCMD_CHARGE;
}

// No soldier swims: on a lake he would sink, or no way begins down there.
static bool CanWalkFrom(const s_GM_veh_seat& seat) {
  constexpr float WADES = 1.5f;  // as deep
  c_Vector3 door;
  seat.GetExitNodePos(&door);
  const c_Vector3 ground = GM_PL_FindGround(door, 0.1f);
  return door.z - ground.z < WADES && GM_AIGA_PlaceStart(AIGA_StaticArray, ground);
}

// An order that he was given in there: he gets out for it as soon as the vehicle stands.
void c_GM_pl_ai_teamcmd::DoTick_InVehicle(float dt) {
  constexpr float ROLLS = 1, ASKS_AGAIN = 0.5f;
  s_GM_pl_link& link = owner->player->link;
  if (type == TEAMCMD_FOLLOW && !LeadsAway()) state = 0;  // he follows him out again, too
  if (mode != AI_TEAM_JOINED || state || link.state != PL_SEAT_SEATED || !LeadsAway()) return;
  if ((timer -= dt) > 0 || link.vehicle->GetVelocity().Length() > ROLLS) return;
  timer = ASKS_AGAIN;
  if (CanWalkFrom(*link.GetSeat())) link.LeaveVehicle(nullptr, 0);
}

bool c_GM_pl_ai_teamcmd::GivesCoverFire() const { return mode == AI_TEAM_JOINED && type == TEAMCMD_COVER_FIRE; }

bool c_GM_pl_ai_teamcmd::IsHurrying() const {
  // Who only looks for a way may find none, again and again.
  return mode == AI_TEAM_JOINED && type == TEAMCMD_SPRINT && state && owner->move.IsFollowingWay();
}

void c_GM_pl_ai_teamcmd::LoseTarget() {
  target = nullptr;
  if (type != TEAMCMD_FOLLOW && type != TEAMCMD_COVER_FIRE && type != TEAMCMD_CHARGE) return;
  if (type == TEAMCMD_CHARGE) owner->move.Stop(0, "c_GM_pl_ai_teamcmd::LoseTarget");  // or he would run on to there
  type = TEAMCMD_HOLD;
  state = 0;
  cover_fire_mark.active = 0;
}

void c_GM_pl_ai_teamcmd::DoTick(float dt) {
  if (mode != AI_TEAM_JOINED) return;
  switch (type) {
    case TEAMCMD_HOLD:
      if (!state) StartHold();
      return;
    case TEAMCMD_FOLLOW:
      return _DoTick_Follow();
    case TEAMCMD_MOVE:
      return _DoTick_Move();
    case TEAMCMD_SPRINT:
      return _DoTick_MoveFast();
    case TEAMCMD_COVER_FIRE:
      return _DoTick_CoverFire(dt);
    case TEAMCMD_CHARGE:
      return _DoTick_Attack(dt);
  }
}

void c_GM_pl_ai_teamcmd::Start(const s_SC_P_Ai_MainTask& task) {
  owner->main_task.SetMainTask(&task);
  state = 1;
}

// The soldier stays around here, in whatever cover there is.
void c_GM_pl_ai_teamcmd::StartHold() {
  const s_sphere around{owner->player->pos, 6};
  const s_SC_Area area{.nSpheres = 1, .spheres = &around};
  Start({.id = 0xFFFF,
         .flags = AI_MAIN_KEEP | AI_MAIN_QUIET_DONE | AI_MAIN_QUIET_STEP,
         .pos = around.center,
         .area = &area,
         .radius = around.radius,
         .height = 1.5f,
         .keepNear = 8,
         .percent = 100});
}

void c_GM_pl_ai_teamcmd::Finish() {
  type = TEAMCMD_HOLD;
  StartHold();
}

bool c_GM_pl_ai_teamcmd::HasArrived() const { return owner->player->pos.Dist(pos) < ARRIVED; }

void c_GM_pl_ai_teamcmd::_DoTick_Follow() {
  if (state || !target->gnt_player) return;
  Start({.id = serial,
         .flags = AI_MAIN_ANY_COVER | AI_MAIN_KEEP | AI_MAIN_APPROACH | AI_MAIN_QUIET_STEP,
         .player = target->gnt_player,
         .pos = {},
         .stepDist = 20,
         .radius = 15,
         .height = 2,
         .keepNear = 20,
         .arriveDist = 5,
         .arriveHeight = 2,
         .percent = 100,
         .waitMin = 0.5f,  // or a commander who walks on is out of sight soon
         .waitRand = 1});
}

// Finds the nearest hideout that the character may take and that is within the radius on foot. Null: there is none.
static const c_GM_Hideout* FindNearestHideout(c_GM_player* character, const s_sphere& around) {
  t_GM_AiTable<c_GM_Hideout*, 64> near{64};
  GM_entities.GetHideouts(around, near.items, &near.count, character, nullptr, 0);
  const c_GM_Hideout* nearest = nullptr;
  float best = FLT_MAX;
  for (const c_GM_Hideout* const hideout : near) {
    c_Vector3 spot;
    hideout->GetNearestPos(around.center, &spot);
    const float distance2 = spot.Dist2(around.center);
    if (distance2 <= best && GM_AIGA_GetWayLength(around.center, spot, around.radius, nullptr, character, true)) {
      nearest = hideout;
      best = distance2;
    }
  }
  return nearest;
}

void c_GM_pl_ai_teamcmd::_DoTick_Move() {
  if (owner->main_task.id) return;
  if (HasArrived()) return Finish();
  const float distance = owner->player->pos.Dist(pos);
  float radius = 7;
  const c_GM_Hideout* const nearest = distance < 10 ? FindNearestHideout(owner->player, {pos, radius}) : nullptr;
  if (nearest && nearest->occupant) return Finish();  // he has the best place already
  if (nearest)
    radius = 0.2f;
  else if (distance < radius)
    radius = ARRIVED;  // or the task would be done before it began, and be given again in every frame
  Start({.id = serial,
         .flags = AI_MAIN_ANY_COVER | AI_MAIN_APPROACH | AI_MAIN_QUIET_STEP,
         .pos = pos,
         .stepDist = 20,
         .radius = radius,
         .height = 2,
         .keepNear = 10,
         .percent = 80});
}

void c_GM_pl_ai_teamcmd::_DoTick_MoveFast() {
  if (!state) owner->move.Stop(0, "teamcmd::_DoTick_MoveFast");
  if (owner->move.IsUnderWay()) return;
  if (state && HasArrived()) return Finish();
  state = 1;
  const s_GM_pl_ai_moveparams params{PL_STAND, AI_PACE_NORMAL};
  owner->MoveTo("TeamCmd MoveFast", pos,
                {.flags = hideout ? AI_MOVE_EXACT : 0, .params = &params, .hideout = hideout, .careful = true});
}

void c_GM_pl_ai_teamcmd::_DoTick_CoverFire(float dt) {
  if (!state) StartHold();
  if ((timer -= dt) > 0) return;
  timer = 2;
  cover_fire_mark = {1, {}, 5};
  target->GetBodyPos(&cover_fire_mark.point);
  // Whom he hasn't seen yet he looks for there.
  if (!owner->situation.known.count && owner->watch_places.FindLooking() < 0 &&
      target->GetPhase() == e_GM_pl_phase::alive)
    owner->watch_places.Add(target, cover_fire_mark.point, 0, timer, AI_PLACE_AT_ONCE);
}

void c_GM_pl_ai_teamcmd::_DoTick_Attack(float dt) {
  if ((timer -= dt) > 0) return;
  timer = AI_About(2, 1);
  if (target->GetPhase() != e_GM_pl_phase::alive) return LoseTarget();
  if (owner->move.IsUnderWay()) return;
  const s_GM_pl_ai_battle& battle = owner->battle;
  if (state && battle.IsInPlace() && battle.shooting.HasTarget() && owner->MayFire()) {
    timer = 0.2f;  // he fires first
    return;
  }
  target->GetBodyPos(&pos);
  GM_AIGA_FindNearestReachable(owner->player->pos, pos, owner->player, &pos);
  if (state && HasArrived()) return Finish();
  state = 1;
  const s_GM_pl_ai_moveparams params{static_cast<i32>(AI_Pick(2)), AI_PACE_NORMAL};
  owner->MoveTo("TeamCmd Attack", pos, {.params = &params, .careful = true});
}
