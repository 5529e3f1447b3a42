// The life of a mind: how it starts, what it does in a frame and in which order, what it forgets.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/measured.h"

// The assignment puts the whole mind back to its defaults, so whatever was set on it earlier is
// lost. Owners, properties and timers therefore have to be set after it.
void c_GM_pl_ai::Init(c_GM_player* owner) {
  *this = c_GM_pl_ai();
  player = barrier.owner = owner;
  watch_places.owner = move_peril.owner = peril.owner = spots.owner = this;
  peace.owner = danger.owner = battle.owner = this;
  main_task.owner = errand.owner = team_cmd.owner = script_move.owner = this;
  aim_point.owner = weapon_choice.owner = gunner.owner = this;
  SetDefaultProps();
  situation.Init(this);
  move.Init(this);
  // Spread, so that characters made together don't think in the same frames.
  peace.search_timer = AI_About(5, 2);
  peace.glance_timer = AI_About(1.5f, 0.7f);
  peril.check_timer = GAM_FRand();
  weapon_choice.period_timer = AI_About(5, 2);
  errand.medic = {30, 30, 0.8f, 20, 0, 0.3f};
}

// Starts the wishes from the present stance and view, so that a character whom nothing steers
// keeps its posture and doesn't turn. The rate of 1 ends the slower watching that _Fill_Shoot sets
// with 0.1, which has to be asked for again after each reset.
void c_GM_pl_ai::ResetInput() {
  wish.sprint = wish.aim = 0;
  wish.lean = 0;
  watch_places.rate = 1;
  note.clear();
  wish.stance = player->stance.now;
  wish.yaw = player->view.yaw;
  wish.pitch = player->view.pitch;
  // With the present yaw as the last one, the next tick doesn't count an old turn as unsteadiness.
  steadiness = {0, player->view.yaw};
}

void c_GM_pl_ai::Say(u32 speech_group) const { GM_GenSpeech.Play(speech_group, player); }

c_Vector3 c_GM_pl_ai::GetEye() const {
  c_Vector3 eye;
  player->GetWorldViewPos(&eye);
  return eye;
}

// ---- the frame ----

// Scripts that hear of a finished task may kill the character or take it out of play.
static bool IsActive(const c_GM_player& player) {
  return player.gnt_player && player.GetPhase() == e_GM_pl_phase::alive;
}

// An active door, or an errand whose DoTick returns true, takes the place of the main task, the
// team command and the mode for this frame. Moving, watching and barriers run in either case,
// since a door or an errand may need them too.
void c_GM_pl_ai::DoTick_OnFoot(float dt) {
  errand._DoTick_MedicCheck(dt);
  if (door.active) {
    door.DoTick(this, dt);
  } else if (!errand.DoTick(dt)) {
    gunner._DoTick_MwpSearch(dt);
    team_cmd.DoTick(dt);
    GAM_Measured(PROF_AI_MAIN_TASK, [&] { main_task.DoTick(dt); });
    if (!IsActive(*player)) return;
    UpdateMode(dt);
  }
  GAM_Measured(PROF_AI_MOVING, [&] { move.DoTick(dt); });
  GAM_Measured(PROF_AI_WATCHING, [&] { watch_places.DoTick(dt); });
  GAM_Measured(PROF_AI_BARRIERS, [&] { barrier.DoTick(dt); });
}

static void LookWhereItShoots(s_GM_pl_face* face, const s_GM_pl_ai_shootreq& request) {
  if (request.kind == AI_REQ_NONE) return;
  const bool at_player = request.kind == AI_REQ_PLAYER;
  face->SetLookRequest(at_player ? request.player : nullptr, at_player ? nullptr : &request.point,
                       at_player ? 0.5f : 0.3f, 0);
}

void c_GM_pl_ai::DoTick(float dt) {
  // Noted before anything else runs, to tell a body that was taken out during this tick from one
  // that was already out. Only the former is put back below, and only once no way is being sought.
  const bool blocked_ways = player->blocker && player->blocker->in_array;
  move.TickClosed(dt);
  GAM_Measured(PROF_AI_SENSES, [&] { situation.DoTick(dt); });

  const u32 link = player->link.type;
  // On foot the whole body of tasks runs. In a vehicle the gunner runs directly, while with
  // another link it runs only if _DoTick_OnMwp returns true. Script mode holds back the gunner but
  // not the tick on foot.
  if (link == PL_LINK_NONE)
    DoTick_OnFoot(dt);
  else if (!IsScriptMode() && (link == PL_LINK_VEHICLE || gunner._DoTick_OnMwp(dt)))
    gunner.DoTick(dt);
  if (link == PL_LINK_VEHICLE && !IsScriptMode()) team_cmd.DoTick_InVehicle(dt);
  if (!IsActive(*player)) return;

  aim_point.DoTick(dt);
  steadiness.DoTick(*this, dt);
  // Reads the link anew instead of using the copy, so that a change made by the ticks above
  // counts.
  if (player->link.type != PL_LINK_VEHICLE)
    GAM_Measured(PROF_AI_PERILS, [&] {
      peril.DoTick(dt);
      move_peril.DoTick(dt);
    });
  if (!IsActive(*player)) return;
  if (!IsScriptMode()) weapon_choice.DoTick(dt);
  if (watch_shoot.time > 0) watch_shoot.time -= dt;

  // Searches for cover take its own body off the ground.
  if (blocked_ways && player->blocker && !player->blocker->in_array && move.way_state == AI_WAY_NONE)
    player->blocker->Add();
  turn_anim.DoTick(player, dt);
  hide_pose.DoTick(*player, dt);
  LookWhereItShoots(&player->face, shoot_req);
  burst_sound_timer -= dt;
}

void c_GM_pl_ai::UpdateMode(float dt) {
  battle.DecayCoverHold(dt);
  if (!IsScriptMode()) {
    // The first match wins: one known enemy and two alarms give AI_BATTLE, two alarms alone give
    // AI_ALERT, whatever danger is watched. In script mode the old mode stays, but the resets
    // below still apply to it.
    mode = situation.known.count     ? AI_BATTLE
           : situation.CountAlarms() ? AI_ALERT
           : danger.watched          ? AI_DANGER
                                     : AI_PEACE;
    if (IsFighting())
      GAM_Measured(mode == AI_BATTLE ? PROF_AI_BATTLE_MODE : PROF_AI_DANGER_MODE, [&] { battle.DoTick(dt); });
    else if (mode == AI_DANGER)
      GAM_Measured(PROF_AI_FAKE_DANGER_MODE, [&] { danger.DoTick(dt); });
    else
      GAM_Measured(PROF_AI_PEACE_MODE, [&] { peace.DoTick(dt); });
  }
  if (!IsFighting()) battle.DropTargets();
  if (mode != AI_BATTLE) battle.speech_timer = AI_NOT_STARTED;
  if (mode != AI_PEACE) peace.chat_timer = AI_NOT_STARTED;
  // Watching a danger doesn't break the peace: peace_time goes on through AI_DANGER and starts
  // over only after an alert or a battle.
  if (mode != AI_PEACE && mode != AI_DANGER) peace.peace_time = 0;
}

// ---- what happens to it ----

void c_GM_pl_ai::OnDamaged(const s_GM_pl_hit* hit) {
  situation.OnDamaged(*hit);
  battle.cover_hold = 0;
  // Can only shorten the wait: 2 becomes 0.3, while 0.1 stays 0.1.
  battle.ticket_timer = std::min(battle.ticket_timer, 0.3f);
  gunner.gun_timer = 0;  // is a mounted gun of use against him?
}

void c_GM_pl_ai::ForgetPlayer(const c_GM_player* gone) {
  // Null has to stop here, because the comparisons below would match fields that are simply empty:
  // an errand without a target would be cancelled, and a shot request without a player wiped.
  if (!gone) return;
  situation.ForgetPlayer(gone);
  watch_places.RemovePlayer(gone);
  if (last_target.player == gone) {
    last_target.valid = 0;
    last_target.player = nullptr;
  }
  if (shoot_req.player == gone) shoot_req = {};
  battle.ForgetPlayer(gone);
  if (main_task.player == gone) main_task.Drop();
  if (gunner.target == gone) gunner.target = nullptr;
  if (move.watch.player == gone) {
    move.watch.status = AI_WATCH_NOTHING;
    move.watch.player = nullptr;
  }
  if (errand.target == gone) {
    errand.task = AI_TASK_NONE;
    errand.target = nullptr;
  }
  if (team_cmd.target == gone) team_cmd.LoseTarget();
}

void c_GM_pl_ai::ForgetFakeDanger(const s_GM_AiFakeDanger* gone) {
  // Both pointers can hold the same danger, so the loop goes on after a match. Losing either one
  // resets the kind.
  for (s_GM_AiFakeDanger** kept : {&danger.searched, &danger.watched})
    if (*kept == gone) {
      *kept = nullptr;
      danger.kind = AI_DANGER_NONE;
    }
}
