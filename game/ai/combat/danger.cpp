// Checking a suspicious place: finding a spot from which it can be seen, and watching it for a while.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/level/dangers.h"
#include "game/characters/player.h"

namespace {
// Checks a suspicious place with a state machine kept in danger.kind. DoTick runs the timers and
// calls FakeDanger_Step, which takes up an assigned place and has JudgeSpot sort the present spot
// into hidden or open, with a view or blind. A blind spot leads to a search and a move, whose
// callback sets the kind back to AI_DANGER_NEW, so that the new spot is judged in turn. With a
// view, FakeDanger_WatchStep takes over and runs down the check of the watched place.
enum : u32 { FROM_COVER = 0, FROM_ANYWHERE = 1 };  // variants of the search for a view

void TakeView(s_GM_pl_ai_danger* danger, const s_GM_pl_ai_spottest& spot, u32 kind) {
  danger->watch_pose = spot.fire_pose;
  danger->point = danger->watched->pos;
  // Compared before the kind is overwritten: judging the same kind again must not interrupt the
  // turn of hiding or watching that is under way.
  if (danger->kind != kind) {
    danger->sub_kind = AI_DANGER_HIDING;
    danger->sub_timer = kind == AI_DANGER_HIDDEN_VIEW ? AI_About(1, 0.5f) : 0.1f;
  }
  danger->kind = kind;
}

void JudgeSpot(c_GM_pl_ai* ai) {
  s_GM_pl_ai_danger& danger = ai->danger;
  if (!danger.watched) return;
  c_SPO_Sector* sector = nullptr;
  s_GM_pl_ai_spottest spot;
  spot.pos = ai->player->pos;
  // The one place is both what he hides from and what he wants to see.
  spot.threats = spot.targets = {&danger.watched->pos, 1};
  spot.target_sectors = &sector;
  spot.stances = ai->peril.GetForcedStance() ? AI_MAY_CROUCH : AI_MAY_BOTH;

  const bool done = danger.watched->IsDone();
  // Once the place is checked hiding no longer matters, and the judging goes straight to the open
  // view.
  if (!done && ai->spots.IsInHideout(&spot, ai->hide_pose.Place())) {
    danger.hiding_pose = spot.hiding_pose;
    if (spot.can_shoot) return TakeView(&danger, spot, AI_DANGER_HIDDEN_VIEW);
    danger.kind = AI_DANGER_HIDDEN_BLIND;
    return;
  }
  // The same test is run again without the demand to hide. For a checked place leaning and the
  // corner are left out too, so only a plain view counts.
  spot.flags = AI_COVER_NO_HIDING | (done ? AI_COVER_NO_LEAN : 0u);
  ai->spots.IsInHideout(&spot, done ? nullptr : ai->hide_pose.Place());
  if (spot.can_shoot) return TakeView(&danger, spot, AI_DANGER_OPEN_VIEW);
  danger.kind = AI_DANGER_OPEN_BLIND;
}

bool FakeDanger_MoveToWatchPos(c_GM_pl_ai* ai, const s_GM_AiFakeDanger* watched, u32 variant, float radius) {
  if (ai->peril.GetForcedStance()) return false;
  s_GM_pl_ai_coverreq request = ai->spots.NewCoverRequest(radius, ai->props.dangerHeightLimit);
  request.targets = {&watched->pos, 1};
  // From cover the place is a threat as well as a target. Otherwise the request names no threat
  // and asks neither for hiding nor for leaning.
  if (variant == FROM_COVER)
    request.threats = request.targets;
  else
    request.flags = AI_COVER_NO_HIDING | AI_COVER_NO_LEAN;
  if (ai->props.dangerWayLimit > 0) request.AddWayCheck(ai->player->pos, ai->props.dangerWayLimit);
  // The order matters: the refusal reads the spot that FindHideout has written, and it also
  // rejects that hideout for later searches.
  if (!ai->spots.FindHideout(&request, 0, false) || ai->spots.RefuseWayThroughPeril(request)) return false;
  ai->spots.GoTo("FakeDanger_MoveToWatchPos", request, PL_STAND, s_GM_pl_ai_danger::OnDangerMoveEvent, false);
  return true;
}

void SearchCoveredView(c_GM_pl_ai* ai) {
  s_GM_pl_ai_danger& danger = ai->danger;
  const bool moves = FakeDanger_MoveToWatchPos(ai, danger.watched, FROM_COVER, ai->props.dangerSearchMax);
  danger.move_timer = moves ? 4 : 8;
  if (moves) {
    danger.kind = AI_DANGER_MOVING;
    // After arrival the spot is judged once as new and then twice more, 0.3 apart, before another
    // search may begin.
    danger.settle_steps = 2;
  }
}

// The character needs no cover once the place is checked; the longer it finds no view, the farther it goes for one.
void SearchAnyView(c_GM_pl_ai* ai) {
  s_GM_pl_ai_danger& danger = ai->danger;
  const s_SC_P_AI_props& props = ai->props;
  // The time belongs to one place, so a new one starts again with the smallest radius.
  if (danger.searched != danger.watched) {
    danger.search_time = 0;
    danger.searched = danger.watched;
  }
  // With a growth of 0.5, a base of 3 and a maximum of 10, the radius is 7 after 8 seconds and
  // stays at 10 from 14 seconds on.
  const float radius =
      std::min(danger.search_time * props.dangerSearchGrowth + props.dangerSearchBase, props.dangerSearchMax);
  if (!FakeDanger_MoveToWatchPos(ai, danger.watched, FROM_ANYWHERE, radius)) {
    danger.move_timer = radius < 4.9f ? 2.3f : 7;
    return;
  }
  danger.kind = AI_DANGER_MOVING;
  danger.move_timer = 6;
  danger.hold_timer = AI_About(6, 1);
  // Keeps the main task waiting until shortly before the hold ends, without shortening a longer
  // wait.
  ai->main_task.wait = std::max(ai->main_task.wait, danger.hold_timer - 0.5f);
}
}  // namespace

void s_GM_pl_ai_danger::DoTick(float dt) {
  // All timers stand still during this state.
  if (owner->main_task.state == AI_MAIN_STEPPING) return;
  if (searched) search_time += dt;
  hold_timer -= dt;
  move_timer -= dt;
  if ((step_timer -= dt) < 0) FakeDanger_Step();
  // A new spot is judged on the next tick instead of after the usual interval.
  if (kind == AI_DANGER_NEW) step_timer = 0;
  if (HasView()) FakeDanger_WatchStep(dt, kind == AI_DANGER_HIDDEN_VIEW);
  if (owner->move.way_state == AI_WAY_NONE) owner->peace.LookForBodies(dt, 0.7f);
}

void s_GM_pl_ai_danger::FakeDanger_Step() {
  s_GM_AiFakeDanger* const assigned = owner->player->fake_danger;
  // A place whose check is running is not given up for another, unless he cannot see it from here.
  const bool busy = watched && watched->IsChecking() && !IsBlind();
  if (assigned && assigned != watched && hold_timer <= 0 && !busy) {
    watched = assigned;
    kind = AI_DANGER_NEW;
    move_timer = 0.5f;
    step_timer = AI_About(3, 1);
    hold_timer = AI_About(3, 0.5f);
    return;
  }
  step_timer = 0.3f;
  if (kind == AI_DANGER_NEW) return JudgeSpot(owner);
  // While he moves, or has nothing to check, there is no spot to judge.
  if (!HasView() && !IsBlind()) return;
  if (settle_steps) {
    settle_steps--;
    return JudgeSpot(owner);
  }
  if (!watched || move_timer >= 0) return;
  if (watched->IsDone()) {
    // A checked place sends him on only if he sees nothing or has to lean for it.
    if (IsBlind() || watch_pose.lean != 0) SearchAnyView(owner);
  } else if (IsBlind()) {
    SearchCoveredView(owner);
  }
}

bool s_GM_pl_ai_danger::OnDangerMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  // Whatever else the move reports, the spot has to be judged afresh.
  if (event != AI_MOVE_PARAMS) ai->danger.kind = AI_DANGER_NEW;
  return true;
}

// The character hides and watches in turns when it has cover, and watches longer the less is left to fear.
void s_GM_pl_ai_danger::FakeDanger_WatchStep(float dt, bool has_cover) {
  s_GM_pl_ai_hidepose& corner = owner->hide_pose;
  if ((sub_timer -= dt) < 0) {
    if (sub_kind == AI_DANGER_HIDING) {
      sub_kind = AI_DANGER_WATCHING;
      // The fifth root rises fast at first: progress 0 gives about 0.5 in all, 1/32 about 2, and 1
      // about 3.5.
      sub_timer = std::pow(watched ? watched->GetProgress() : 1, 0.2f) * AI_About(3, 1.8f);
      sub_timer += AI_About(0.5f, 0.2f);
    } else if (has_cover) {
      sub_kind = AI_DANGER_HIDING;
      sub_timer = AI_About(2.5f, 0.8f);
      // Away from a corner, the idle animation decides how long he stays hidden.
      if (!corner.hideout) sub_timer = PlayHiddenIdle(owner->player, sub_timer);
    } else {
      sub_timer = AI_About(1.5f, 0.8f);
    }
  }
  if (sub_kind != AI_DANGER_WATCHING) return;
  // The look-out takes 0.8 of the time left, so it can end before the turn to watch does.
  if (corner.hideout && corner.phase != AI_CORNER_LOOK_OUT) corner.StartLookOut(0.8f * sub_timer);
  if (!watched) return;
  // The first look only activates a waiting place; its time is counted down from later ticks on.
  if (watched->state == FAKE_DANGER_PENDING)
    watched->Activate();
  else if (watched->IsChecking() && watched->CountDown(dt))
    hold_timer = AI_About(6, 1.5f);
}
