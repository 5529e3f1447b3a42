// Keeping out of the places that scripts call dangerous and out of a comrade's aim, and running from what comes flying.
#include "engine/physics/geometry.h"
#include "engine/skeleton/hit_volumes.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/level/level.h"
#include "game/level/physics/doors.h"
#include "game/players/player.h"
#include "game/weapons/vehicles/vehicle.h"

// Two guards run side by side for each character. The first watches the group's marked perils:
// twice a second it compares version and place, and makes him crouch, run to a hideout or leave
// for open ground. The second follows moving perils: Notice collects the ids he has seen,
// BuildAreas turns them into spheres afresh at each check, and Flee picks a threat and a way out.
// Besides, two methods clear a line of fire between comrades. Flight and stepping aside both go
// through MoveTo, but stepping aside is refused while he is busy.
static constexpr float CHECK_PERIOD = 0.5f;

// A shut door on the way would hold him up for longer than a fuse burns. The spot moves onto the ground.
static bool IsSoonThere(c_GM_player* who, c_Vector3* spot, float most) {
  c_Vector3 way[32];
  u32 count = 0;
  if (!GM_AIGA_FindWayPoints(who->pos, *spot, way, &count, std::size(way), who, true, most) || !count ||
      GM_AIGA_RemainingWayLength(way[0], way, count) > most)
    return false;
  for (u32 i = 1; i < count; i++)
    if (GNT_doors.FindDoorOnSegment(way[i - 1], way[i])) return false;
  // With all 32 slots filled the way may go on beyond them, so its last point isn't taken for the
  // end and the spot stays as it was.
  if (count < std::size(way)) *spot = way[count - 1];
  return true;
}

// Runs to the nearest hideout outside all perils. False: there is none, or none to which he gets at once.
static bool RunForShelter(c_GM_pl_ai* ai, const char* name, s_GM_pl_ai_coverreq* request, i32 stance,
                          t_GM_MoveCallback callback, bool at_once = false) {
  constexpr float LONGEST_WAY = 40;
  request->flags = AI_COVER_HIDE_ONLY;
  if (!ai->spots.FindHideout(request, 0, false)) return false;
  c_Vector3 spot = request->spot;
  if (at_once && !IsSoonThere(ai->player, &spot, LONGEST_WAY)) return false;
  ai->main_task.hideout = nullptr;
  const s_GM_pl_ai_moveparams params{stance, AI_PACE_SPRINT};
  ai->MoveTo(name, request->spot,
             {.params = &params, .callback = callback, .hideout = request->hideout, .careful = true});
  return true;
}

static bool IsBusy(const c_GM_pl_ai& ai) {
  return !ai.move.IsIdle() || ai.door.active || ai.errand.task != AI_TASK_NONE;
}

// ---- comrades before one's muzzle ----

static bool MayStepAside(const c_GM_pl_ai& ai) {
  // In peace a hideout is no reason to stay; in other modes he would give up his cover for a
  // comrade's shot.
  const bool keeps_cover = ai.mode != AI_PEACE && ai.move.hideout;
  return ai.team_cmd.mode == AI_TEAM_JOINED && !keeps_cover && !ai.IsScriptMode() && !IsBusy(ai) &&
         ai.player->IsFreeToMove();
}

static void StepAside(c_GM_pl_ai* ai, const c_Vector3& spot) {
  ai->main_task.hideout = nullptr;
  const s_GM_pl_ai_moveparams params{.pace = AI_PACE_NORMAL};
  ai->MoveTo("aside", spot, {.params = &params});
}

void c_GM_pl_ai::OnAimedPast(const c_Vector3& eye, const c_Vector3& line) {
  constexpr float BESIDE = 0.4f, ROOM = 1, DETOUR = 3;
  s_ISKE_LineQuery query{&eye, &line, BESIDE};
  if (!MayStepAside(*this) || !player->LineCollide(&query)) return;
  c_Vector3 side = AI_Unit({line.y, -line.x, 0});
  const float off = side.Dot(player->pos - eye);
  if (off < 0) side *= -1;
  for (const float to : {ROOM, -ROOM}) {
    // Here side points from the line to him, and off tells how far he stands from it. At 0.3
    // metres he first tries 0.7 farther out, then 1.3 across the line; either way he ends 1 metre
    // beside it.
    c_Vector3 spot = player->pos + side * (to - std::fabs(off));
    if (IsSoonThere(player, &spot, DETOUR)) return StepAside(this, spot);
  }
}

void c_GM_pl_ai::AimPastComrades(const c_Vector3& point, const c_GM_player* target) {
  constexpr float BESIDE = 2.5f, AHEAD = 0.5f, BEHIND = 1, WITH_HIM = 5, DETOUR = 2;
  const c_Vector3 eye = GetEye(), line = point - eye;
  if (!MayStepAside(*this) || aim_point.IsFireLineFree(eye, line, target)) return;
  const c_GM_player* const leader = team_cmd.type == TEAMCMD_FOLLOW ? team_cmd.target : nullptr;
  const c_Vector3 ahead = AI_Unit(AI_Flat(line)), from_him = leader ? player->pos - leader->pos : c_Vector3();
  c_Vector3 side{ahead.y, -ahead.x, 0};
  // Now side points away from the leader, so the first spot tried widens the gap between them.
  // Without a leader the product is 0 and the right-hand side stays first.
  if (side.Dot(from_him) < 0) side *= -1;
  t_GM_AiPoints spots;
  for (const float step : {1.5f, -1.5f, 4.0f, -4.0f}) spots.Add(player->pos + side * step);
  // Level with his leader that one isn't in the way; to the other side he gets only behind his back.
  if (leader) spots.Add(leader->pos + ahead * AHEAD + side * BESIDE);
  if (leader && ahead.Dot(from_him) < -BEHIND) spots.Add(leader->pos + ahead * AHEAD - side * BESIDE);
  for (c_Vector3& spot : spots) {
    if (leader && spot.Dist(leader->pos) > WITH_HIM) continue;
    // The permitted way is twice the straight distance: 3 metres for a spot 1.5 aside. That bound
    // is taken before IsSoonThere moves the spot to the ground.
    if (!battle.MayGoTo(spot) || !IsSoonThere(player, &spot, DETOUR * spot.Dist(player->pos))) continue;
    // His eye as it would be there, at the same height above his feet. Both the level and the
    // comrades must leave the line open from the new place, or the step would gain nothing.
    const c_Vector3 there = eye + spot - player->pos;
    if (AI_IsLineFree(there, point) && aim_point.IsFireLineFree(there, point - there, target))
      return StepAside(this, spot);
  }
}

// ---- the perils of its group ----

u32 s_GM_pl_ai_peril::GroupVersion() const {
  const c_GM_AiGroup* const group = owner->player->GetAIGroup();
  return group ? group->GetPerilVersion() : 0;
}

void s_GM_pl_ai_peril::DoTick(float dt) {
  if ((check_timer -= dt) >= 0) return;
  check_timer = CHECK_PERIOD;
  c_GM_player* const player = owner->player;
  const bool changed = version != GroupVersion();
  version = GroupVersion();
  // On the run a new shelter is sought just when the group's perils have changed, since the old
  // goal may now lie inside one; otherwise he runs on.
  if (state == AI_PERIL_FLEEING) {
    if (changed) Flee();
    return;
  }
  // Unchanged perils and a move of no more than 5 centimetres since the stored place give the same
  // answer, so the tests below are spared.
  if (!changed && player->pos.Dist2(check_pos) <= AI_Square(0.05f)) return;
  if (!IsBusy(*owner)) check_pos = player->pos;  // else he looks again where he stops

  const c_GM_AiGroup* const group = player->GetAIGroup();
  // Tested standing first, then crouched: a peril that reaches him in both postures makes him
  // flee, one that passes over a crouching man merely keeps him down.
  if (!group || !group->IsPointInPeril(player, player->pos, PL_STAND)) {
    state = AI_PERIL_IDLE;
  } else if (group->IsPointInPeril(player, player->pos, PL_CROUCH)) {
    Flee();
  } else {
    state = AI_PERIL_HOLDING;
    stance = PL_CROUCH;
  }
}

void s_GM_pl_ai_peril::Flee() {
  s_GM_pl_ai_coverreq request = owner->spots.NewCoverRequest(20, 3);
  const bool hides = RunForShelter(owner, "Peril", &request, PL_STAND, OnMoveEvent);
  if (!hides && !RunIntoTheOpen(request.area)) return;
  state = AI_PERIL_FLEEING;
  stance = hides ? request.stance : u32{PL_STAND};
}

// Far from all hideouts he leaves a dangerous area, too, unless he has something to do or may not leave `bounds`.
bool s_GM_pl_ai_peril::RunIntoTheOpen(const s_GM_area* bounds) const {
  constexpr float ROOM = 1, STEP = 4, FARTHEST = 60, DETOUR = 1.5f, UNEVEN = 8;
  constexpr int HEADINGS = 8;
  c_GM_player* const player = owner->player;
  const auto is_free = [&](const c_Vector3& spot) {
    const auto touches = [&](const s_GM_AiPeril& peril) { return peril.TouchesSphere({spot, ROOM}); };
    return std::ranges::none_of(player->GetAIGroup()->perils, touches);
  };
  if (owner->IsScriptMode() || IsBusy(*owner) || !player->IsFreeToMove() || !AIGA_StaticArray || is_free(player->pos))
    return false;
  bool is_tried[HEADINGS] = {};  // the search for a way is what costs time
  // Rings 4 metres apart, up to 60, with 8 headings of 45 degrees. A heading is used up by its
  // first search for a way, so there are at most 8 searches for 120 points.
  for (float away = STEP; away <= FARTHEST; away += STEP)
    for (int i = 0; i < HEADINGS; i++) {
      const float heading = TWO_PI / HEADINGS * static_cast<float>(i);
      const c_Vector3 at = player->pos + c_Vector3{std::sin(heading), std::cos(heading), 0} * away;
      c_Vector3 spot;
      // The tests without a search for a way come first. The point is dropped onto navigation
      // ground within 8 metres above or below and tested again, as its new height may lie in a
      // peril.
      if (is_tried[i] || !is_free(at) || (bounds && !bounds->IsInside(at)) ||
          !AIGA_StaticArray->IntersectSegment(AI_Raised(at, UNEVEN), AI_Raised(at, -UNEVEN), &spot) || !is_free(spot))
        continue;
      is_tried[i] = true;
      if (!GM_AIGA_GetWayLength(player->pos, spot, DETOUR * away, nullptr, player, true)) continue;
      const s_GM_pl_ai_moveparams params{PL_STAND, AI_PACE_SPRINT};
      owner->MoveTo("Peril", spot, {.params = &params, .callback = OnMoveEvent, .careful = true});
      return true;
    }
  return false;
}

bool s_GM_pl_ai_peril::OnMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  // A change of parameters says nothing about the outcome. A run that ends otherwise than at its
  // goal returns to idle, so the regular check may judge his place afresh.
  if (event != AI_MOVE_PARAMS) ai->peril.state = event == AI_MOVE_FINISHED ? AI_PERIL_HOLDING : AI_PERIL_IDLE;
  return true;
}

bool s_GM_pl_ai_peril::GetForcedStance(u32* out) const {
  if (state != AI_PERIL_HOLDING || stance == PL_STAND) return false;
  if (out) *out = stance;
  return true;
}

bool s_GM_pl_ai_peril::IsRejectListValid() const {
  // The ways were judged from one place under one set of perils, so the list lapses as soon as he
  // is 0.3 metres away or the version differs.
  return rejected.count && reject_version == GroupVersion() && owner->player->pos.Dist2(reject_pos) < AI_Square(0.3f);
}

bool s_GM_pl_ai_peril::IsRejected(const c_GM_Hideout* hideout) const {
  return std::count(rejected.begin(), rejected.end(), hideout) && IsRejectListValid();
}

void s_GM_pl_ai_peril::Reject(c_GM_Hideout* hideout) {
  // Entries from another place or version must go before the new one is added, or they would seem
  // valid again.
  if (!IsRejectListValid()) {
    rejected.count = 0;
    reject_version = GroupVersion();
    reject_pos = owner->player->pos;
  }
  rejected.Add(hideout);
}

// ---- moving perils ----

static bool IsFriendly(const s_GM_AiMovingPeril& peril, const c_GM_player& to) {
  return peril.side < GM_SIDES && !GM_level.AreHostile(to.GetSide(), peril.side);
}

void s_GM_pl_ai_moveperil::DoTick(float dt) {
  if ((check_timer += dt) < CHECK_PERIOD) return;
  check_timer = 0;
  known.RemoveIf([](u32 id) { return !GM_level.MovingPeril_Find(id); });
  Notice();
  BuildAreas();
  // In script mode the areas are still built and the script is told, but the flight is left to it.
  if (!owner->IsScriptMode()) Flee();
}

bool s_GM_pl_ai_moveperil::IsRunning() const { return areas.count && owner->wish.sprint && !owner->move.IsIdle(); }

// A vehicle that goes away, or passes far from him, harms nobody. Should it turn, it is looked at again.
static bool StaysAway(const s_GM_AiMovingPeril& peril, const c_Vector3& from) {
  constexpr float NEARBY = 10;
  if (!(peril.flags & MOVING_PERIL_PASSES)) return false;
  const c_Vector3 way = AI_Unit(peril.velocity), there = from - peril.start;
  const float ahead = way.Dot(there);
  // Behind it means a negative distance along its way. Otherwise its line must pass more than its
  // radius plus 10 metres from him: 12 metres for a radius of 2.
  return ahead < 0 || there.Dist(way * ahead) > peril.radius + NEARBY;
}

void s_GM_pl_ai_moveperil::Notice() {
  if (GM_level.moving_perils.empty()) return;
  c_GM_player* const player = owner->player;
  const c_Vector3 eye = owner->GetEye();
  c_Vector3 view;
  player->GetViewDir(&view);
  for (size_t i = 0; i < GM_level.moving_perils.size() && !known.IsFull(); i++) {
    const s_GM_AiMovingPeril& peril = GM_level.moving_perils[i];
    const float distance2 = eye.Dist2(peril.start);
    // Beyond the outer reach, reach2[0], it is ignored; a hidden one needs to be inside reach2[1]
    // too. Both are squares, hence the squared distance.
    if (distance2 >= peril.reach2[0] || StaysAway(peril, eye)) continue;
    if (std::count(known.begin(), known.end(), peril.id)) continue;
    const bool hidden = (peril.flags & MOVING_PERIL_ONLY_AHEAD && view.Dot(peril.start - eye) <= 0) ||
                        (peril.flags & MOVING_PERIL_ONLY_IN_SIGHT && !AI_IsLineFree(eye, peril.start, peril.nod));
    if (hidden) {
      if (distance2 >= peril.reach2[1]) continue;
      // Something unseen nearby makes him look there. It isn't added to the known ones, so the
      // next check judges it again.
      owner->situation.AddLookPoint(peril.start, AI_About(0.4f, 0.2f), 0.7f);
      // DoTick has just set the timer to 0, so a start at 0.2 brings the next check after 0.3
      // seconds instead of 0.5.
      check_timer = AI_About(0.2f, 0.05f);
    } else {
      known.Add(peril.id);
      if (!IsFriendly(peril, *player)) owner->Say(peril.speech_group);
    }
    constexpr u32 EVENT_MOVING_PERIL = 1;
    c_GM_PL_script* const script = player->gnt_player ? player->gnt_player->info.script : nullptr;
    if (script && owner->IsScriptMode()) script->_Call_AI_ScriptMode_Event(EVENT_MOVING_PERIL, hidden);
  }
}

// The vehicle that he is about to board, as long as it only rolls.
bool s_GM_pl_ai_moveperil::IsRide(const s_GM_AiMovingPeril& peril) const {
  constexpr float ROLLS = 4;  // m/s
  const c_GM_vehicle* const vehicle = owner->errand.task == AI_TASK_ENTER_VEHICLE ? owner->errand.vehicle : nullptr;
  return vehicle && vehicle->root == peril.nod && peril.velocity.Length2() < AI_Square(ROLLS);
}

void s_GM_pl_ai_moveperil::BuildAreas() {
  areas.count = 0;
  for (const u32 id : known) {
    const s_GM_AiMovingPeril* const peril = GM_level.MovingPeril_Find(id);
    if (!peril || IsRide(*peril)) continue;
    const u32 speech = peril->friendly && IsFriendly(*peril, *owner->player) ? peril->speech_friendly : 0;
    s_GM_pl_ai_perilarea area;
    if (BuildArea(&area, owner->player->pos, *peril, speech)) areas.Add(area);
  }
}

bool s_GM_pl_ai_moveperil::BuildArea(s_GM_pl_ai_perilarea* out, const c_Vector3& pos, const s_GM_AiMovingPeril& peril,
                                     u32 speech) {
  out->spheres.count = 0;
  out->speech = speech;
  out->speed = peril.flags & MOVING_PERIL_PASSES ? peril.velocity.Length() : 0;
  if (out->speed > 0) {
    constexpr float MAY_GET_THERE = 6;  // metres, before the next check
    out->spheres.Add({peril.start, peril.radius});
    out->spheres.Add({peril.start + peril.velocity * peril.path[2], peril.radius});
    return out->Touches({pos, MAY_GET_THERE});
  }

  c_Vector3 points[128];
  u32 count = std::size(points);
  peril.GetTrajectory(points, &count);
  if (!count) return false;
  const auto distance2 = [&](const c_Vector3& point) { return point.Dist2(pos); };
  const u32 nearest = static_cast<u32>(std::ranges::min_element(points, points + count, {}, distance2) - points);
  if (distance2(points[nearest]) > AI_Square(peril.radius)) return false;

  // Danger lies ahead in the flight, so the point after the nearest is taken and the one two
  // farther on: index 4 of 10 points gives 5 and 7. Index 9 gives 9 alone, so an area built here
  // has one sphere at least.
  const u32 first = std::min(nearest + 1, count - 1);
  for (const u32 index : {first, first + 2})
    if (index < count) out->spheres.Add({points[index], peril.radius});
  return true;
}

c_Vector3 s_GM_pl_ai_perilarea::GetNearest(const c_Vector3& point) const {
  if (speed > 0) {
    const c_Vector3 way = spheres[1].center - spheres[0].center;
    c_Vector3 nearest;
    CALC_NearestPointLineSegment(&point, &spheres[0].center, &way, &nearest);
    return nearest;
  }
  const auto gap = [&](const s_sphere& sphere) { return point.Dist(sphere.center) - sphere.radius; };
  return std::ranges::min_element(spheres, {}, gap)->center;
}

bool s_GM_pl_ai_perilarea::Touches(const s_sphere& sphere) const {
  // BuildArea gives the spheres of one area the same radius, so the first stands for them all.
  return GetNearest(sphere.center).Dist2(sphere.center) < AI_Square(spheres[0].radius + sphere.radius);
}

const s_GM_pl_ai_perilarea* s_GM_pl_ai_moveperil::IsInArea(const s_sphere& sphere) const {
  const auto touches = [&](const s_GM_pl_ai_perilarea& area) { return area.Touches(sphere); };
  const auto found = std::ranges::find_if(areas, touches);
  return found == areas.end() ? nullptr : &*found;
}

// Whether what passes reaches him where he stands or goes now.
bool s_GM_pl_ai_moveperil::WillMeet(const s_GM_pl_ai_perilarea& area) const {
  constexpr float SOON = 3, STEP = 0.1f, WALKS = 2.5f, RUNS = 5, CLOSE = 1;  // seconds, m/s, metres
  const c_Vector3 pos = owner->player->pos, way = area.spheres[1].center - area.spheres[0].center;
  c_Vector3 target = pos;
  owner->move.GetTarget(&target);
  const float length = pos.Dist(target), pace = owner->wish.sprint ? RUNS : WALKS;
  // Both are moved on in steps of 0.1 seconds, he no farther than his goal. A vehicle of radius 2
  // that comes at 10 m/s from 20 metres is within 3 metres of a standing man after about 1.8
  // seconds: true. From 40 metres it gets no nearer than about 10: false.
  for (float time = 0; time < SOON; time += STEP) {
    const c_Vector3 then = pos + AI_Unit(target - pos) * std::min(pace * time, length);
    const c_Vector3 there = area.spheres[0].center + AI_Unit(way) * (area.speed * time);
    if (then.Dist2(there) < AI_Square(area.spheres[0].radius + CLOSE)) return true;
  }
  return false;
}

const s_GM_pl_ai_perilarea* s_GM_pl_ai_moveperil::FindThreat() const {
  const s_sphere around{owner->player->pos, 1.5f};
  for (const s_GM_pl_ai_perilarea& area : areas)
    if (area.speed > 0 ? WillMeet(area) : area.Touches(around)) return &area;
  return nullptr;
}

void s_GM_pl_ai_moveperil::Flee() {
  const s_GM_pl_ai_perilarea* const area = FindThreat();
  if (!area) return;
  if (area->speech) owner->Say(area->speech);
  if (area->speed > 0) return RunAside(*area);
  c_Vector3 destination;
  // He already runs to a place outside the areas; a new order at each check would replace that
  // run.
  if (owner->move.GetTarget(&destination) && !IsInArea({destination, 0})) return;
  const float radius = area->spheres[0].radius;
  s_GM_pl_ai_coverreq request = owner->spots.NewCoverRequest(radius + 15, radius + 3);
  if (!RunForShelter(owner, "moveperil", &request, static_cast<i32>(AI_Pick(2)), nullptr, true)) RunAside(*area);
}

// To the nearest place that it does not reach, away from it if there is a choice. In a room there may be none: then to
// where he is farthest from it.
void s_GM_pl_ai_moveperil::RunAside(const s_GM_pl_ai_perilarea& area) const {
  constexpr float ROOM = 1.5f, TURN = TWO_PI / 8, BESIDE = 0.2f, DETOUR = 1.5f;
  constexpr int TURNS[] = {0, 1, -1, 2, -2, 3, -3, 4};
  const c_Vector3 pos = owner->player->pos, from = AI_Flat(pos - area.GetNearest(pos));
  // On the middle line of its way there is no direction away from it, so he leaves at a right
  // angle instead.
  const bool is_beside = area.speed == 0 || from.Length() > BESIDE;
  const float away =
      is_beside ? AI_Heading(from) : AI_Heading(area.spheres[1].center - area.spheres[0].center) + PI / 2;
  // A radius of 5 gives steps of 3 metres, so the rings lie at 3, 6, 9 and 12.
  const float step = area.spheres[0].radius / 2 + 0.5f;
  const auto get_spot = [&](float distance, int turns) {
    const float heading = away + static_cast<float>(turns) * TURN;
    return pos + c_Vector3{std::sin(heading), std::cos(heading), 0} * distance;
  };
  const auto run = [&](const c_Vector3& spot) {
    owner->main_task.hideout = nullptr;
    const s_GM_pl_ai_moveparams params{PL_STAND, AI_PACE_SPRINT};
    owner->MoveTo("moveperil", spot, {.params = &params, .careful = true});
  };
  for (const float ring : {1.0f, 2.0f, 3.0f, 4.0f})
    for (const int turns : TURNS) {
      c_Vector3 spot = get_spot(ring * step, turns);
      if (!IsInArea({spot, ROOM}) && IsSoonThere(owner->player, &spot, DETOUR * ring * step)) return run(spot);
    }
  if (area.speed > 0) return;

  const auto get_gap = [&](const c_Vector3& spot) { return AI_Flat(spot - area.GetNearest(spot)).Length(); };
  c_Vector3 farthest = pos;
  owner->move.GetTarget(&farthest);  // he may be on his way there
  const c_Vector3 before = farthest;
  // A new spot has to win a whole metre over his present goal, or small differences would send him
  // to and fro.
  float most = get_gap(farthest) + 1;
  for (const float distance : {4.0f, 3.0f, 2.0f, 1.0f})
    for (const int turns : TURNS) {
      c_Vector3 spot = get_spot(distance, turns);
      // The gap is tested before the search for a way and again after it, since IsSoonThere may
      // have moved the spot.
      if (get_gap(spot) < most || !IsSoonThere(owner->player, &spot, DETOUR * distance) || get_gap(spot) < most)
        continue;
      farthest = spot;
      most = get_gap(spot);
    }
  if (farthest != before) run(farthest);
}
