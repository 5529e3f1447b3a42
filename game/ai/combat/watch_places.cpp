// Turning the head towards what has just been noticed.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/player.h"

// Keeps a small table of places that the character wants to look at and steps each of them every
// tick until it is dropped. A new place waits out its delay, then Begin makes it a look, or a
// check if the view that way is walled up and the character isn't walking. Check waits for quiet,
// finds a pose and turns the place into a look as well. Waiting places hold back while FindLooking
// reports a look in progress. Adding answers false when the table yields no slot.
bool s_GM_pl_ai_watchplaces::Add(c_GM_player* player, const c_Vector3& point, float delay, float look_time, u32 flags) {
  return places.Add({AI_PLACE_NEW, flags, player, point, delay, look_time, 0, {}}) != nullptr;
}

void s_GM_pl_ai_watchplaces::RemovePlayer(const c_GM_player* player) {
  places.RemoveIf([player](const s_GM_pl_ai_watchplace& place) { return place.player == player; });
}

int s_GM_pl_ai_watchplaces::FindLooking() const {
  // In these states no look is reported even if one is running, so waiting places are not held
  // back by it.
  if (owner->IsScriptMode() || owner->move_peril.IsRunning()) return -1;
  for (u32 i = 0; i < places.count; i++)
    if (places[i].kind == AI_PLACE_LOOK) return static_cast<int>(i);
  return -1;
}

void s_GM_pl_ai_watchplaces::DoTick(float dt) {
  if (rate == 0 && FindLooking() >= 0) places.count = 0;  // at a corner it doesn't look around
  // The index moves on only when the place stays, because a removal can put another place into the
  // same slot.
  for (u32 i = 0; i < places.count;) {
    if (Step(&places[i], dt))
      i++;
    else
      places.RemoveUnordered(&places[i]);
  }
}

bool s_GM_pl_ai_watchplaces::Step(s_GM_pl_ai_watchplace* place, float dt) {
  if (owner->situation.FindEntry(place->player)) {  // the battle looks after him from now on
    if (owner->move.IsFollowingWay() && !owner->IsScriptMode()) owner->move.Watch_Battle(owner->move.watch.mode, false);
    return false;
  }
  if (place->flags & AI_PLACE_STANDING && owner->move.IsFollowingWay()) return false;
  if (place->delay > 0) {
    place->delay -= dt;
    return true;
  }
  if (place->kind == AI_PLACE_LOOK) return Look(place, dt);
  if (FindLooking() >= 0) return true;  // one at a time
  if (place->kind == AI_PLACE_CHECK) return Check(place);
  Begin(place);
  return true;
}

void s_GM_pl_ai_watchplaces::Begin(s_GM_pl_ai_watchplace* place) {
  if (const s_GM_pl_ai_suspect* const suspect = owner->situation.FindSuspect(place->player))
    place->point = suspect->pos;
  place->kind = AI_PLACE_LOOK;
  if (place->flags & AI_PLACE_AT_ONCE) {
    place->recheck_timer = AI_About(0.3f, 0.1f);
    return;
  }
  // It is enough that the view in that direction is not walled up.
  const c_Vector3 eye = owner->GetEye(), way = place->point - eye;
  // Only half the way is tested, and at most 15: for a point 40 away the line is 15 long, for one
  // 20 away it is 10.
  if (AI_IsLineFree(eye, eye + AI_Unit(way) * std::min(way.Length() / 2, 15.0f))) return;
  if (owner->move.IsFollowingWay()) {
    place->look_time *= 0.25f;
    return;
  }
  place->kind = AI_PLACE_CHECK;
  place->check_delay = AI_Between(owner->props.checkDelayMin, owner->props.checkDelayMax);
}

bool s_GM_pl_ai_watchplaces::Look(s_GM_pl_ai_watchplace* place, float dt) {
  if (place->flags & AI_PLACE_AT_ONCE && (place->recheck_timer -= dt) < 0) {
    place->recheck_timer = AI_About(0.4f, 0.1f);
    if (!AI_IsLineFree(owner->GetEye(), place->point)) return false;
  }
  if (owner->situation.GetSuppression() > 2 * owner->props.suppressionCalm) return false;
  // More places make each look shorter: with three the time runs 1 + 0.6 * 2 = 2.2 times as fast.
  // The subtraction is safe from wrapping, as this place itself is counted.
  place->look_time -= dt * rate * (1 + 0.6f * static_cast<float>(places.count - 1));
  return place->look_time > 0;
}

// The character comes up from behind its cover once all is quiet, or leans out, to have a look.
bool s_GM_pl_ai_watchplaces::Check(s_GM_pl_ai_watchplace* place) {
  if (owner->situation.GetSuppression() >= owner->props.suppressionCalm) return true;
  if (const s_GM_pl_ai_suspect* const suspect = owner->situation.FindSuspect(place->player)) {
    // The check waits until the suspect has been quiet for long enough; somebody who is no suspect
    // is not waited for.
    if (suspect->age < place->check_delay) return true;
    place->point = suspect->pos;
  }
  s_GM_pl_ai_spottest spot;
  spot.flags = AI_COVER_NO_HIDING;
  spot.pos = owner->player->pos;
  spot.stances = AI_MAY_BOTH;
  spot.targets = {&place->point, 1};
  owner->spots.IsInHideout(&spot, nullptr);
  place->pose = spot.fire_pose;
  place->flags |= AI_PLACE_POSE;
  place->kind = AI_PLACE_LOOK;
  return spot.can_shoot;
}
