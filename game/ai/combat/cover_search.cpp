// Turns hideouts into spots: where on a point, a line, a circle or a corner to stand, and which hideout to take.
#include "engine/physics/geometry.h"
#include "engine/scene/waypoints.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/ai/level_services.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

namespace {
// Answers where a character should stand by turning a request into a spot. ListHideouts gathers
// and orders the candidates, the searches walk that list, and CanUseHideout runs a c_Survey over a
// hideout's shape. The survey tries spots through Try and writes what it keeps back into the
// request, which is therefore both input and output: a search over several hideouts must copy a
// result out before it tries the next one. GoTo finally turns finished cover into a move.
bool IsFreeGround(c_GM_player* player, const c_Vector3& spot) {
  // This comes before the query, so that SetStart is asked after the blocker has been told to let
  // go near the spot.
  if (player->blocker) player->blocker->ReleaseIfNear(spot);
  return AIGA_DynamicArray && AIGA_DynamicArray->SetStart(spot);
}

// Comrades who lie there, dead or unconscious.
using t_Fallen = t_GM_AiTable<c_GM_player*, 16>;
constexpr float HEAP = 2;  // so near to one of them nobody takes cover if he need not

t_Fallen ListFallen(const c_GM_player& comrade, const s_sphere& around) {
  constexpr u32 FALLEN = GNT_F_IN_PLAY | GNT_F_DEAD | GNT_F_COMA;
  t_Fallen list;
  list.count =
      GNT_players->GetPlayersInSphere(list.items, list.capacity, GNT_FilterSide(comrade.GetSide()) | FALLEN, &around);
  // The query also takes in those in play, so the living have to be dropped here.
  list.RemoveIf([](const c_GM_player* one) { return one->GetPhase() == e_GM_pl_phase::alive; });
  return list;
}

// The order counts: Keep takes every value from `hides` upwards as a usable spot.
enum class e_Spot { off_ground, exposed, hides, shoots };

// Tries spots on one hideout and leaves the best in the request.
class c_Survey {
 public:
  c_Survey(c_GM_pl_ai* mind, s_GM_pl_ai_coverreq* wanted, c_GM_Hideout* place, u32 masks)
      : ai(mind), request(wanted), hideout(place) {
    static_cast<s_GM_pl_ai_exposure&>(test) = *request;
    static_cast<s_GM_pl_ai_targets&>(test) = *request;
    // The lists are cut because `counted` in Try and the two skip tables have room for
    // AI_MAX_THREATS entries and no more.
    test.threats = test.threats.first(std::min<size_t>(test.threats.size(), AI_MAX_THREATS));
    test.targets = test.targets.first(std::min<size_t>(test.targets.size(), AI_MAX_THREATS));
    test.flags = request->flags;
    test.stances = hideout->flags & WPF_CROUCH_ONLY ? AI_MAY_CROUCH : AI_MAY_BOTH;
    // Directions are compared once per hideout, from its reference position, and not again for
    // each spot that is tried.
    c_Vector3 reference;
    hideout->GetRefPos(&reference);
    if (masks & AI_MASK_THREATS && MarkSameDirections(test.threats, reference, threat_skip))
      test.threat_skip = threat_skip;
    if (masks & AI_MASK_TARGETS && MarkSameDirections(test.targets, reference, target_skip))
      test.target_skip = target_skip;
  }

  bool operator()(const s_GM_HidePoint& point) { return Keep(Try(point.pos, point.mask)); }

  // Starts at the place nearest to the request's centre, shifted away from fallen comrades, and
  // walks towards the ends only if that start is exposed.
  bool operator()(const s_GM_HideLine& line) {
    const c_Vector3 along = line.b - line.a;
    const auto at = [&](float t) {
      c_Vector3 spot = line.a + along * t;
      // The height comes from the line's own profile and replaces the one interpolated between a
      // and b.
      spot.z = line.GetHeight(t);
      return Try(spot, line.mask);
    };
    c_Vector3 nearest;
    float start = CALC_NearestPointLineSegment(&request->centre, &line.a, &along, &nearest);
    for (const c_GM_player* const one : ListFallen(*ai->player, {nearest, HEAP})) {
      const float lies = CALC_NearestPointLineSegment(&one->pos, &line.a, &along, &nearest);
      const float aside = HEAP / std::max(line.length, HEAP);
      start = lies > 0.5f ? lies - std::min(aside, lies) : lies + std::min(aside, 1 - lies);
    }
    // A spot that only hides is kept, unless one towards either side also has a shot.
    const auto improve = [&](e_Spot first, float t, float one, float other) {
      // This must come before the refining, because the next Try overwrites the pose and position
      // that Keep copies.
      Keep(first);
      for (const float towards : {one, other})
        if (!request->can_shoot && std::fabs(towards - t) > 0.01f) Refine(at, t, towards - t);
      return true;
    };
    const e_Spot here = at(start);
    // Ground that is not free gives up the whole line; only an exposed start leads on to the walk
    // below.
    if (here != e_Spot::exposed) return here != e_Spot::off_ground && improve(here, start, 0, 1);

    const float first_end = static_cast<float>(AI_Pick(2));
    for (const float end : {first_end, 1 - first_end}) {
      if (std::fabs(end - start) < 0.01f) continue;
      const float steps = std::clamp(std::floor(std::fabs(end - start) * line.length / 0.3f), 1.0f, 6.0f);
      const float step = (end - start) / steps;
      for (float i = 1; i <= steps; i++) {
        // Rounding in the summed steps could otherwise lead slightly past an end of the line.
        const float t = std::clamp(start + step * i, 0.0f, 1.0f);
        const e_Spot there = at(t);
        // The spot before this one was exposed or was the start, so the edge of the cover lies
        // between the two. That side, t - step, is refined first, and the rest towards the end
        // after it.
        if (there != e_Spot::exposed) return there != e_Spot::off_ground && improve(there, t, t - step, end);
      }
    }
    return false;
  }

  bool operator()(const s_GM_HideCircle& circle) {
    const auto at = [&](float angle) {
      c_Vector3 spot = circle.centre + c_Vector3{std::cos(angle), std::sin(angle), 0} * circle.radius;
      spot.z = circle.GetHeight(angle);
      return Try(spot);
    };
    float behind = 0, leeway = 0;
    const auto get_behind = [&](std::span<const c_Vector3> threats) {
      float low = 0, high = 0;
      hideout->GetFacingRange(threats.data(), static_cast<u32>(threats.size()), &low, &high);
      // Turns the middle of the facing range into the angle used by `at`. With low 0.2 and high
      // 0.6, behind is -0.4 - PI / 2 and leeway is 0.2, which is how far the refining may go to
      // either side.
      behind = -(low + high) / 2 - PI / 2;
      leeway = (high - low) / 2;
      return at(behind);
    };
    e_Spot found = e_Spot::exposed;
    // The index is checked against the shortened list, so a main threat beyond the cut falls back
    // to the range of all threats. Even a spot turned towards the main threat is tested by Try
    // against the others too.
    if (request->flags & AI_COVER_FACE_MAIN && test.threats.size() > 1 && request->main_threat < test.threats.size())
      found = get_behind(test.threats.subspan(request->main_threat, 1));
    if (found == e_Spot::exposed) found = get_behind(test.threats);
    if (!Keep(found)) return false;
    // Chance decides which side is tried first; the other side follows only if the first gave no
    // shot.
    const float first = AI_OneIn(2) ? leeway : -leeway;
    for (const float span : {first, -first})
      if (!request->can_shoot && Refine(at, behind, span) == e_Spot::off_ground) return false;
    return true;
  }

  // Finds the place nearest to the corner that still hides, unless a place on the way there has a shot.
  bool operator()(const s_GM_HideExtended& corner) {
    // The second arm is tried even when the first has a place that hides, since only a shot ends
    // the search. Its place replaces the first only if it has a shot or a smaller param.
    for (const u32 end : {0, 1})
      if (FacesThreats(corner, end) && TryArm(corner, end)) return true;
    // CanUseHideout has set this to -1, and TryArm writes a value from 0 to 1 only along with a
    // kept spot, so 0 or more means that there is a place to hide.
    return request->corner_param >= 0;
  }

 private:
  // `walls`: the directions in which something stands close by.
  e_Spot Try(const c_Vector3& spot, u32 walls = ~0u, const s_GM_pl_ai_cornerref* corner = nullptr) {
    if (!IsFreeGround(ai->player, spot)) return e_Spot::off_ground;
    const u32 count = static_cast<u32>(test.threats.size());
    u8 counted[AI_MAX_THREATS];
    for (u32 i = 0; i < count; i++) counted[i] = test.Counts(i, spot);
    // Exposed if a counted threat lies in a direction without a wall. With walls 0110, a threat at
    // 0010 passes and one at 0001 fails. The default of all bits set skips this test.
    if (~walls && c_GM_Hideout::GetDirectionMask(spot, test.threats.data(), count, counted) & ~walls)
      return e_Spot::exposed;
    // Set only after the earlier tests, so after off_ground it still holds an older spot. Keep
    // refuses such results and never copies it.
    test.pos = spot;
    return !ai->spots.IsInHideout(&test, corner) ? e_Spot::exposed : test.can_shoot ? e_Spot::shoots : e_Spot::hides;
  }

  // The spot last tried, when it is of any use.
  bool Keep(e_Spot found) {
    // `found` must come from the latest Try, since the values below are read from `test`. A
    // useless result leaves the request as it was.
    if (found < e_Spot::hides) return false;
    request->spot = test.pos;
    request->can_shoot = test.can_shoot;
    request->stance = test.hiding_pose.stance;
    return true;
  }

  // Halves its way from a spot that hides towards the edge of the cover, where a shot is likeliest.
  template <class At>
  e_Spot Refine(At at, float base, float step) {
    // From base 0.5 with step 0.4: if 0.9 is exposed, 0.7 is tried; if that hides, it becomes the
    // base and 0.8 is next. The eighth probe moves by 1/128 of the first step.
    for (int probe = 0; probe < 8; probe++, step /= 2) {
      const e_Spot found = at(base + step);
      // Only a shot is worth moving the kept spot for; places that merely hide just serve as the
      // new base.
      if (found == e_Spot::shoots) Keep(found);
      if (found == e_Spot::shoots || found == e_Spot::off_ground) return found;
      if (found != e_Spot::hides) continue;
      if (!probe) break;  // the cover hides all the way
      base += step;
    }
    return e_Spot::hides;
  }

  // All threats are behind the wall of this arm, and one is around the corner.
  bool FacesThreats(const s_GM_HideExtended& corner, u32 end) const {
    bool any = false;
    for (u32 i = 0; i < test.threats.size(); i++) {
      if (!test.Counts(i, corner.pos)) continue;
      const c_Vector3 direction = AI_Unit(test.threats[i] - AI_Raised(corner.pos, 1));
      const float behind = direction.Dot(corner.units[end]), beyond = -direction.Dot(corner.units[2 + end]);
      // A threat that is around the corner, or exactly level with it, must be clearly behind the
      // wall: with behind 0.3 and beyond 0.2 the arm is refused. With beyond -0.2 the same 0.3 is
      // enough, but such a threat does not set `any`.
      if (behind <= (beyond >= 0 ? 0.358f : 0)) return false;
      any |= beyond > 0;
    }
    // Without a threat that counts this is false, so a corner is not used when there is nobody to
    // hide from.
    return any;
  }

  // True: it has found a shot.
  bool TryArm(const s_GM_HideExtended& corner, u32 end) {
    const auto at = [&](float param) {
      const s_GM_pl_ai_cornerref place{hideout, end, std::clamp(param, 0.0f, 1.0f)};
      c_Vector3 spot;
      corner.GetEndPos(end, place.param, &spot);
      const e_Spot found = Try(spot, ~0u, &place);
      // Below 0 nothing has been kept yet, so the first place that hides is accepted wherever it
      // lies on the arm.
      const bool nearer = request->corner_param < 0 || place.param < request->corner_param;
      if ((found == e_Spot::shoots || nearer) && Keep(found)) {
        // Replaces the stance that Keep has just copied, so it has to come after it.
        request->stance = PL_STAND;
        request->corner_param = place.param;
      }
      return found;
    };
    // One unit of length as a fraction of the arm; the lower limit prevents a division by zero.
    const float metre = 1 / std::max(corner.lengths[end], 0.01f);
    // On an arm 4 long these begin at 0.3 with step -0.075, at 0.35 with step -0.15, and at the
    // far end with a step over the whole arm. Negative steps lead towards the corner.
    const struct {
      float param, step;
    } starts[] = {{1.2f * metre, -0.3f * metre}, {1.4f * metre, -0.6f * metre}, {1, -1}};
    for (auto [base, step] : starts) {
      base = std::min(base, 1.0f);
      e_Spot found = at(base);
      // Only an exposed start passes on to the next one. A start that hides, has a shot or is off
      // the ground decides the arm.
      if (found == e_Spot::exposed) continue;
      // The base moves only to places that hide, while the step is halved either way, so the
      // probes close in on the last place that hides before the corner.
      for (int probe = 0; probe < 7 && (found == e_Spot::hides || found == e_Spot::exposed); probe++, step /= 2)
        if ((found = at(base + step)) == e_Spot::hides) base += step;
      return found == e_Spot::shoots;
    }
    return false;
  }

  c_GM_pl_ai* ai;
  s_GM_pl_ai_coverreq* request;
  c_GM_Hideout* hideout;
  s_GM_pl_ai_spottest test;
  // `test` refers to these tables inside the same object, so a survey must be used in place and
  // not copied.
  u8 threat_skip[AI_MAX_THREATS], target_skip[AI_MAX_THREATS];
};

using t_Hideouts = t_GM_AiTable<c_GM_Hideout*, 64>;

// Places that are taken only when there is no other: in front of the sights of the person he fights beside, and where
// comrades have fallen.
class c_BadPlaces {
 public:
  c_BadPlaces(const c_GM_pl_ai& ai, const s_sphere& around) {
    c_GM_player* const person = GNT_players->local_character;
    // Only a living person on his own side counts, and not the character himself.
    if (person && person != ai.player && person->GetPhase() == e_GM_pl_phase::alive && !ai.player->IsEnemy(person)) {
      person->GetWorldViewPos(&eye);
      person->GetViewDir(&sight);
    }
    fallen = ListFallen(*ai.player, around);
  }
  bool operator()(const c_GM_Hideout* hideout) const {
    constexpr float FIRING_RANGE = 40, BESIDE_HIS_AIM = 1.5f;
    const c_Vector3& place = hideout->sphere.center;
    const float ahead = sight.Dot(place - eye);
    // The place is compared with the point on the line of sight that is as far ahead. Looking
    // along x from the origin, a place at (10, 1) is 1 beside the aim and counts; one at (10, 2)
    // does not. Height is ignored in this last comparison.
    const bool is_in_sights = ahead > 0 && ahead < FIRING_RANGE && place.DistXY(eye + sight * ahead) < BESIDE_HIS_AIM;
    return is_in_sights ||
           std::ranges::any_of(fallen, [&](const c_GM_player* one) { return one->pos.Dist(place) < HEAP; });
  }

 private:
  c_Vector3 eye, sight;
  t_Fallen fallen;
};

// Lists the hideouts that the character may take, the nearest first.
t_Hideouts ListHideouts(const c_GM_pl_ai& ai, const s_GM_pl_ai_coverreq& request) {
  // The count starts as the room in the table, since GetHideouts is handed its address and leaves
  // the number found there.
  t_Hideouts list{t_Hideouts::capacity};
  GM_entities.GetHideouts({request.centre, request.radius}, list.items, &list.count, ai.player, request.area,
                          request.max_height_diff);
  list.RemoveIf([&](const c_GM_Hideout* hideout) {
    const auto touches = [&](const s_GM_AiPeril& peril) { return peril.TouchesSphere(hideout->sphere); };
    return hideout == request.excluded || ai.peril.IsRejected(hideout) || std::ranges::any_of(request.perils, touches);
  });
  // The key is stored in the hideout itself, so it must be written anew for this centre before the
  // sort reads it.
  for (c_GM_Hideout* const hideout : list) hideout->SetSortDist2(request.centre);
  list.SortBy([](const c_GM_Hideout* hideout) { return hideout->sort_dist2; });
  const c_BadPlaces is_bad(ai, {request.centre, request.radius});
  // The stable partition keeps the nearest first within both groups; bad places go to the end
  // instead of being dropped.
  std::stable_partition(list.begin(), list.end(), [&](const c_GM_Hideout* hideout) { return !is_bad(hideout); });
  return list;
}

bool PassesWayChecks(c_GM_player* player, s_GM_pl_ai_coverreq* request, const c_Vector3& spot, bool allow_static) {
  // One way that fails rejects the spot, and a request without way checks passes. The lengths are
  // written into the request as a side effect.
  for (u32 i = 0; i < request->way_count; i++)
    if (!GM_AIGA_GetWayLength(request->way_from[i], spot, request->way_max[i], &request->way_len[i], player,
                              allow_static))
      return false;
  return true;
}

c_Vector3 NearestSpot(const c_GM_Hideout& hideout, const c_Vector3& to) {
  c_Vector3 spot;
  hideout.GetNearestPos(to, &spot);
  return spot;
}
}  // namespace

s_GM_pl_ai_coverreq c_GM_pl_ai_spots::NewCoverRequest(float radius, float height) const {
  const c_GM_AiGroup* const group = owner->player->GetAIGroup();
  const s_GM_pl_ai_maintask& task = owner->main_task;
  s_GM_pl_ai_coverreq request;
  request.centre = owner->player->pos;
  request.radius = radius;
  request.max_height_diff = height;
  if (group) request.perils = group->perils;
  // The search is bound to the task's area only when the task carries AI_MAIN_DONE.
  if (task.id && task.flags & AI_MAIN_DONE) request.area = task.area.get();
  return request;
}

bool c_GM_pl_ai_spots::CanUseHideout(s_GM_pl_ai_coverreq* request, c_GM_Hideout* hideout, u32 masks) {
  // The corner search compares with this value and reads it as its result, so one left from an
  // earlier hideout would mislead it.
  request->corner_param = -1;
  c_Survey survey(owner, request, hideout, masks);
  // The shape picks the matching operator(). After false the request may still hold a spot from
  // the attempt, so callers must go by the return value.
  return GM_ai_stats.Count(AI_STAT_CAN_USE_HIDEOUT, std::visit(survey, hideout->shape));
}

bool c_GM_pl_ai_spots::FindHideout(s_GM_pl_ai_coverreq* request, u32 masks, bool allow_static) {
  constexpr u32 MOST_RATED = 20;
  t_Hideouts list = ListHideouts(*owner, *request);
  // This comes before the cut to MOST_RATED, so hideouts in peril do not use up the places of
  // others.
  list.RemoveIf([&](const c_GM_Hideout* hideout) { return owner->move_peril.IsInArea(hideout->sphere) != nullptr; });
  list.count = std::min(list.count, MOST_RATED);

  // Refers to the cover part of the request, which the next CanUseHideout overwrites; that is why
  // the best one is copied out.
  s_GM_pl_ai_cover& result = *request;
  s_GM_pl_ai_cover best;
  for (c_GM_Hideout* const hideout : list) {
    if (!PassesWayChecks(owner->player, request, NearestSpot(*hideout, request->centre), allow_static)) continue;
    if (!CanUseHideout(request, hideout, masks)) continue;
    result.hideout = hideout;
    // Cover without a shot is remembered only if the request allows it, and then the first in the
    // list stays. A later one with a shot still replaces it and ends the search.
    if (result.can_shoot || (request->flags & AI_COVER_ELSE_HIDE && !best.hideout)) best = result;
    if (result.can_shoot) break;
  }
  // Also needed on failure: it clears what rejected hideouts have left in the request.
  result = best;
  return GM_ai_stats.Count(AI_STAT_FIND_HIDEOUT, best.hideout);
}

bool c_GM_pl_ai_spots::FindHideoutBestCover(s_GM_pl_ai_coverreq* request, bool allow_static) {
  for (t_Hideouts list = ListHideouts(*owner, *request); list.count;) {
    // Draws among the first four at most. A pick that fails is removed below, so the loop ends
    // when the list is empty. Threats are not tested here, hence the fixed crouch and the missing
    // shot.
    c_GM_Hideout** const pick = &list[AI_Pick(std::min(list.count, 4u))];
    const c_Vector3 spot = NearestSpot(**pick, request->centre);
    if (IsFreeGround(owner->player, spot) && PassesWayChecks(owner->player, request, spot, allow_static)) {
      request->hideout = *pick;
      request->spot = spot;
      request->can_shoot = false;
      request->stance = PL_CROUCH;
      request->corner_param = -1;
      return GM_ai_stats.Count(AI_STAT_FIND_ANY_HIDEOUT, true);
    }
    list.Remove(pick);
  }
  return GM_ai_stats.Count(AI_STAT_FIND_ANY_HIDEOUT, false);
}

c_GM_Hideout* c_GM_pl_ai_spots::FindHideoutNear(const s_GM_pl_ai_coverreq& request, float way_limit, c_Vector3* spot) {
  for (c_GM_Hideout* const hideout : ListHideouts(*owner, request)) {
    *spot = NearestSpot(*hideout, request.centre);
    if (spot->Dist(request.centre) >= request.radius || !IsFreeGround(owner->player, *spot)) continue;
    // A limit of 0 means that the way is not measured at all.
    if (way_limit == 0 || GM_AIGA_GetWayLength(request.centre, *spot, way_limit, nullptr, owner->player, true))
      return hideout;
  }
  return nullptr;
}

// ---- going there ----

bool c_GM_pl_ai_spots::RefuseWayThroughPeril(const s_GM_pl_ai_cover& cover) {
  const c_GM_AiGroup* const group = owner->player->GetAIGroup();
  if (!group || !group->IsWayInPeril(owner->player->pos, cover.spot, owner->player, true)) return false;
  // ListHideouts leaves out rejected hideouts, so the next search does not come back to this one.
  if (cover.hideout) owner->peril.Reject(cover.hideout);
  return true;
}

// The character runs to cover that is far, and reaches what is near in the stance that hides there.
void c_GM_pl_ai_spots::GoTo(const char* name, const s_GM_pl_ai_cover& cover, i32 near_stance,
                            t_GM_MoveCallback callback, bool careful) {
  const float distance2 = owner->player->pos.Dist2(cover.spot);
  s_GM_pl_ai_moveparams params{PL_STAND, AI_PACE_SPRINT, 0.16f, 0.04f};
  // These are squared distances: the near stance applies up to about 2.45 away and the cover's own
  // stance below about 1.73. At a distance of 2 the square is 4, which gives near_stance at normal
  // pace.
  if (distance2 <= 6) {
    params.stance = distance2 < 3 ? static_cast<i32>(cover.stance) : near_stance;
    params.pace = AI_PACE_NORMAL;
  }
  // Works on the parameters through pointers, so it must come before MoveTo and Watch_Repick,
  // which both use the outcome.
  owner->MoveStyle_Apply(&params.pace, &params.stance);
  owner->main_task.hideout = nullptr;
  owner->MoveTo(name, cover.spot,
                {.flags = AI_MOVE_EXACT,
                 .params = &params,
                 .callback = callback,
                 .hideout = cover.hideout,
                 .on_arm = cover.corner_param,
                 .careful = careful});
  owner->move.Watch_Repick(static_cast<u32>(params.stance), true);
}
