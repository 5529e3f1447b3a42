// Whether one spot hides the character, and whom it can hit from there.
#include "engine/render/sectors.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/level/dangers.h"
#include "game/ai/level_services.h"
#include "game/characters/player.h"

// Tests one spot at a time for two things: whether the given threats and perils leave the
// character hidden there, and whether a target can be hit from it. IsInHideout joins the two,
// settling a hiding stance first and then looking for a fire pose, or for a peek if a corner is
// given; results go back through the s_GM_pl_ai_spottest. FindShootTarget runs the same test where
// the character stands, with hiding switched off, on one drawn candidate after another. A threat
// counts unless its skip byte is set or it has an area that the spot lies outside.
bool s_GM_pl_ai_exposure::Counts(u32 threat, const c_Vector3& spot) const {
  if (threat_skip && threat_skip[threat]) return false;
  return !threat_areas || !threat_areas[threat] || threat_areas[threat]->IsInside(spot);
}

// Thins out points that lie in almost the same direction from `reference`: the first of a bundle
// keeps 0, later ones get 1. `mask` needs room for one byte per point. For unit vectors 0.999 is
// the cosine of about 2.6 degrees, so points at headings 0, 2 and 4 degrees give 0, 1, 0.
bool MarkSameDirections(std::span<const c_Vector3> points, const c_Vector3& reference, u8* mask) {
  std::fill_n(mask, points.size(), 0);
  bool any = false;
  for (size_t i = 0; i < points.size(); i++) {
    // A marked point marks no others, so a bundle is measured from its first point and cannot
    // creep on from neighbour to neighbour.
    if (mask[i]) continue;
    const c_Vector3 direction = AI_Unit(points[i] - reference);
    for (size_t j = i + 1; j < points.size(); j++)
      if (direction.Dot(AI_Unit(points[j] - reference)) > 0.999f) {
        mask[j] = 1;
        any = true;
      }
  }
  return any;
}

// ---- hiding ----

bool c_GM_pl_ai_spots::IsHiddenAt(const c_Vector3& pos, u32 stance, const s_GM_pl_ai_exposure& to,
                                  const s_GM_pl_ai_cornerref* corner) {
  c_GM_player* const player = owner->player;
  c_Vector3 spot = pos;
  // At a corner the place along the arm replaces `pos`, and the test is made standing whatever
  // stance was asked for.
  if (corner) {
    corner->hideout->Extended()->GetEndPos(corner->end, corner->param, &spot);
    stance = PL_STAND;
  }
  bool seen = false;
  if (!to.threats.empty()) {
    // The walker is moved only for the tests and has to be put back afterwards, so the loop ends
    // through `seen` and not by a return. With no threats it isn't moved at all.
    player->walkers.TeleportWalker(spot, stance);
    for (u32 i = 0; i < to.threats.size() && !seen; i++)
      seen = to.Counts(i, spot) && (corner ? player->IsVisibleFromPoint(to.threats[i], corner, true)
                                           : player->IsVisibleFromPointEx(to.threats[i], spot, stance, true));
    player->walkers.RestoreWalker();
  }
  // The perils are asked only when no threat sees the spot, and they get the position and stance
  // as replaced for a corner.
  return !seen && std::ranges::none_of(
                      to.perils, [&](const s_GM_AiPeril& one) { return one.Threatens(player, spot, stance, corner); });
}

// ---- shooting ----

static bool IsSkipped(const s_GM_pl_ai_targets& at, u32 target) { return at.target_skip && at.target_skip[target]; }

// Two stages: with a sector table the line must first pass the test between sectors, and only then
// is the line itself tried. Without a table the first stage is left out.
static bool CanHit(const c_Vector3& eye, const s_GM_pl_ai_targets& at, u32 target) {
  const c_Vector3& point = at.targets[target];
  if (at.target_sectors) {
    // A reference into the caller's table, so a sector found here is kept for later calls with the
    // same target. An entry must start as null and go back to null if its target moves.
    c_SPO_Sector*& sector = at.target_sectors[target];
    if (!sector) sector = COM_SPO_FindSectorFromPoint(&point);
    const bool open = COM_SPO_IsPointVisibleFromPoint(&eye, COM_SPO_FindSectorFromPoint(&eye), &point, sector);
    if (!GM_ai_stats.Count(AI_STAT_SECTORS, open)) return false;
  }
  return AI_IsLineFree(eye, point);
}

// Takes stance, aim and lean from `pose` and tries the targets in order; the first that can be hit
// sets `pose->yaw` and `*index`. When none can, both stay as they were.
bool c_GM_pl_ai_spots::CanShootFrom(const c_Vector3& pos, s_GM_pl_ai_firepose* pose, const s_GM_pl_ai_targets& at,
                                    u32* index) {
  c_GM_player* const player = owner->player;
  // Leaning or lying, the eye shifts with the heading, so it is worked out again for each target.
  // Otherwise the one position taken before the loop serves them all.
  const bool turns_eye = pose->lean != 0 || pose->stance == PL_PRONE;
  s_sphere head{{}, 0.2f};
  if (!turns_eye) player->GetEyePos(&head.center, pos, pose->stance, pose->aim, 0, 0, 0, 0, nullptr);
  for (u32 i = 0; i < at.targets.size(); i++) {
    if (IsSkipped(at, i)) continue;
    if (turns_eye)
      player->GetEyePos(&head.center, pos, pose->stance, pose->aim, pose->lean, AI_Heading(at.targets[i] - pos), 0, 0,
                        nullptr);
    // Only a leaning head is tested for room, since leaning moves it sideways out of the body's
    // place and perhaps into a wall.
    if ((pose->lean != 0 && COM_COL_SphereCollide(&head)) || !CanHit(head.center, at, i)) continue;
    // Measured from the eye and not from `pos`, because the two can lie apart and a near target
    // would then be missed.
    pose->yaw = AI_Heading(at.targets[i] - head.center);
    *index = i;
    return true;
  }
  return false;
}

// The counterpart of CanShootFrom for a corner. It reports only the target's index; how far to
// lean out is worked out here for each target and not handed back.
bool c_GM_pl_ai_spots::CanShootFromCorner(const s_GM_pl_ai_cornerref& corner, const s_GM_pl_ai_targets& at,
                                          u32* index) {
  s_GM_pl_ai_hidepose peek{corner, AI_CORNER_PEEK};
  for (u32 i = 0; i < at.targets.size(); i++) {
    if (IsSkipped(at, i) || !peek.IsAroundCorner(at.targets[i])) continue;
    // Each target needs its own amount of peeking, set before the eye position is taken from the
    // pose.
    peek.progress = peek.GetPeekAmount(at.targets[i]);
    c_Vector3 eye;
    peek.GetWorldViewPos(&eye, nullptr);
    if (CanHit(eye, at, i)) {
      *index = i;
      return true;
    }
  }
  return false;
}

// ---- both ----

static bool Allows(const s_GM_pl_ai_spottest& test, u32 stance) { return test.stances & 1u << stance; }

// Standing is tried before crouching, so it wins where both would hide the character. On failure
// the stance in `test` is left alone.
bool c_GM_pl_ai_spots::FindHidingStance(s_GM_pl_ai_spottest* test, const s_GM_pl_ai_cornerref* corner) {
  u32& stance = test->hiding_pose.stance;
  // Without a need to hide nothing is tested, neither threats nor perils nor the allowed stances,
  // and the answer is true.
  if (test->flags & AI_COVER_NO_HIDING) {
    stance = test->flags & AI_COVER_UPRIGHT ? PL_STAND : PL_CROUCH;
    return true;
  }
  for (const u32 tried : {PL_STAND, PL_CROUCH})
    if (Allows(*test, tried) && IsHiddenAt(test->pos, tried, *test, corner)) {
      stance = tried;
      return true;
    }
  return false;
}

// Tries upright first and then both leans in random order; with `side` at -1 the leans are 0, -1,
// 1. `test->fire_pose` is written only on success.
bool c_GM_pl_ai_spots::FindFirePose(s_GM_pl_ai_spottest* test, u32 stance) {
  const float side = AI_OneIn(2) ? 1 : -1;
  for (const float lean : {0.0f, side, -side}) {
    // Ending the loop is enough, because the pose without a lean comes first.
    if (lean != 0 && test->flags & AI_COVER_NO_LEAN) break;
    s_GM_pl_ai_firepose pose{0, stance, test->flags & AI_COVER_FROM_HIP ? 0.0f : 1.0f, lean};
    if (CanShootFrom(test->pos, &pose, *test, &test->target_index)) {
      test->fire_pose = pose;
      return true;
    }
  }
  return false;
}

// The return value speaks of hiding alone; whether a shot is possible is in `can_shoot`. Both
// poses and `can_shoot` are reset first, so nothing from an earlier test of the same record
// survives.
bool c_GM_pl_ai_spots::IsInHideout(s_GM_pl_ai_spottest* test, const s_GM_pl_ai_cornerref* corner) {
  test->fire_pose = test->hiding_pose = {};
  test->can_shoot = false;
  if (!GM_ai_stats.Count(AI_STAT_SPOT, FindHidingStance(test, corner))) return false;
  const u32 stance = test->hiding_pose.stance, other = stance == PL_STAND ? PL_CROUCH : PL_STAND;
  // No line of fire is tested here: `can_shoot` is simply set and `target_index` keeps its old
  // value.
  if (test->flags & AI_COVER_HIDE_ONLY) {
    test->fire_pose.stance = stance;
    test->can_shoot = true;
  } else if (corner) {
    // Of the fire pose only `valid` is filled in at a corner; the rest keeps its defaults.
    test->can_shoot = CanShootFromCorner(*corner, *test, &test->target_index);
    test->fire_pose.valid = test->can_shoot;
  } else {
    // The hiding stance goes first, so the character changes between standing and crouching only
    // if it cannot shoot otherwise.
    test->can_shoot = FindFirePose(test, stance) || (Allows(*test, other) && FindFirePose(test, other));
  }
  return true;
}

bool c_GM_pl_ai_spots::IsInHideout_FillActual(s_GM_pl_ai_spottest* test, bool with_alarms) {
  const t_GM_AiPoints enemies = owner->situation.GetDangerPoints(with_alarms);
  test->pos = owner->player->pos;
  test->threats = test->targets = enemies;
  const bool hides = IsInHideout(test, owner->hide_pose.Place());
  // Both views point into the local `enemies`, so they must be emptied before it goes out of
  // scope.
  test->threats = test->targets = {};
  return GM_ai_stats.Count(AI_STAT_OWN_SPOT, hides);
}

// ---- choosing a target ----

namespace {
constexpr u32 MOST_TARGETS = 9;
// `distance` decides who stays in the list, `weight` how likely he is to be drawn from it.
struct s_Candidate {
  c_GM_player* player = nullptr;
  c_Vector3 pos;
  bool is_suspect = false;
  float distance = 0, weight = 0;
};
using t_Candidates = t_GM_AiTable<s_Candidate, 2 * AI_TABLE_SIZE>;

// Known enemies must be within range of the eye; suspects come in only on request, when they are
// an alarm, and at any distance.
t_Candidates ListCandidates(const c_GM_pl_ai& ai, const s_GM_pl_ai_targetreq& request) {
  t_Candidates list;
  const auto add = [&](c_GM_player* who, const c_Vector3& pos, bool is_suspect) {
    const s_GM_pl_ai_firemark& mark = ai.team_cmd.cover_fire_mark;
    const float distance = ai.player->pos.Dist(pos);
    const float interest = mark.active && mark.point.Dist(pos) < mark.radius ? 3 : 1;
    // Weight falls with distance and is tripled inside the cover fire mark: at distance 10 it is
    // 0.1, or 0.3 in the mark. The floor of 2 prevents a division by zero and keeps very near ones
    // from taking every draw.
    list.Add({who, pos, is_suspect, distance, interest / std::max(distance, 2.0f)});
  };
  const float range = std::min(request.max_dist, ai.situation.GetSightRange());
  const c_Vector3 eye = ai.GetEye();  // a thrust goes from there, also up to the driver of a jeep
  for (const s_GM_pl_ai_knownenemy& enemy : ai.situation.known)
    if (eye.Dist(enemy.pos) < range) add(enemy.player, enemy.pos, false);
  for (const s_GM_pl_ai_suspect& suspect : ai.situation.suspects)
    if (request.flags & AI_TARGET_ALARMS && suspect.IsAlarm()) add(suspect.player, suspect.pos, true);
  list.SortBy([](const s_Candidate& candidate) { return candidate.distance; });
  // Cuts off the farthest, which relies on the sorting above. The preferred target is added after
  // the cut so that it cannot fall victim to it, and the list may then hold one more than
  // `max_targets`.
  list.count = std::min(list.count, request.max_targets);
  if (request.flags & AI_TARGET_PREFERRED && !std::ranges::count(list, request.pref_player, &s_Candidate::player))
    add(request.pref_player, request.pref_pos, request.pref_is_suspect);
  return list;
}

// Needs a list that is not empty. Weights 0.3, 0.1, 0.1 and a random factor of 0.7 leave 0.35:
// less 0.3 it is still positive, less 0.1 it is not, so the second is drawn. The last one takes
// whatever remains, so rounding cannot run past the end.
s_Candidate DrawByWeight(t_Candidates* list) {
  float left = 0;
  for (const s_Candidate& candidate : *list) left += candidate.weight;
  left *= GAM_FRand();
  const s_Candidate* drawn = list->begin();
  while (drawn + 1 != list->end() && (left -= drawn->weight) >= 0) drawn++;
  // Copied before Remove, which gives up the slot that `drawn` points to.
  const s_Candidate result = *drawn;
  list->Remove(drawn);
  return result;
}
}  // namespace

// Draws candidates without putting them back until one can be shot at, so the loop ends when the
// list is empty. The result fields of `request` are written only on success, but its two limits
// are adjusted in any case.
bool c_GM_pl_ai_spots::FindShootTarget(s_GM_pl_ai_targetreq* request) {
  request->max_targets = std::min(request->max_targets, MOST_TARGETS);
  // A distance of almost 0 means no limit; the sight range still applies in ListCandidates.
  if (request->max_dist < 0.1f) request->max_dist = FLT_MAX;
  for (t_Candidates list = ListCandidates(*owner, *request); list.count;) {
    const s_Candidate candidate = DrawByWeight(&list);
    u32 aims = !(request->flags & AI_TARGET_FROM_HIP);
    if (request->filter) request->filter(owner, candidate.pos, &aims);

    // Starts as null for each candidate and is then shared by all the poses tried on him.
    c_SPO_Sector* sector = nullptr;
    s_GM_pl_ai_spottest test;
    test.flags = AI_COVER_NO_HIDING | (aims ? 0u : AI_COVER_FROM_HIP) | (request->filter ? AI_COVER_NO_LEAN : 0u) |
                 (request->flags & AI_TARGET_UPRIGHT ? AI_COVER_UPRIGHT : 0u);
    test.pos = owner->player->pos;
    test.stances = request->stances;
    test.targets = {&candidate.pos, 1};
    test.target_sectors = &sector;
    // The return value can be ignored, since AI_COVER_NO_HIDING makes it true.
    IsInHideout(&test, owner->hide_pose.Place());
    if (!test.can_shoot) continue;
    request->fire_pose = test.fire_pose;
    request->player = candidate.player;
    request->pos = candidate.pos;
    request->is_suspect = candidate.is_suspect;
    return true;
  }
  return false;
}
