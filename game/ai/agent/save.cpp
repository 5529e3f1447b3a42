// A mind in a saved game. The record has no lengths: whoever reads it must read all of it.
#include "engine/core/log.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/level/mind_fields.h"
#include "game/characters/player.h"
#include "game/level/save_format.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {
void Require(const auto& io, bool sound) {
  if constexpr (std::decay_t<decltype(io)>::reading)
    if (!sound) io.Fail();
}

void Marker(const auto& io, u32 value) { io(value); }

// False: it named somebody who is no longer there.
template <class IO>
bool Character(const IO& io, c_GM_player*& character) {
  u32 id = character ? character->GetNetID() : 0;
  io(id);
  if (IO::reading) character = id ? GM_CharacterById(id) : nullptr;
  return character || !id;
}

s_NOD* Node(const s_GM_AiWriter& out, s_NOD* nod) {
  GAM_SAV_ExtendNod(out, nod);
  return nod;
}
s_NOD* Node(const s_GM_AiReader& io, s_NOD*) { return GAM_SAV_GetNod(io); }

bool Part(const s_GM_AiWriter& out, auto& part) {
  part.Save(out);
  return true;
}
bool Part(const s_GM_AiReader& io, s_GM_pl_ai_door& door) {
  door.Load(io);
  return true;
}
bool Part(const s_GM_AiReader& io, c_GM_pl_ai_move& move) { return move.Load(io); }

void Layout(const auto& io, s_GM_pl_ai_firepose& pose) { io(pose.valid, pose.stance, pose.aim, pose.lean, pose.yaw); }

template <class IO>
void Layout(const IO& io, s_GM_pl_ai_errand& errand) {
  io(errand.task);
  Require(io, errand.task <= AI_TASK_SEARCH_BODY);
  if (errand.task == AI_TASK_ENTER_VEHICLE || errand.task == AI_TASK_ENTER_GUN) {
    io(errand.stage, errand.timer, errand.goal, errand.seat);
    const s_NOD* const nod = Node(io, errand.vehicle ? errand.vehicle->script_nod
                                      : errand.gun   ? errand.gun->nod
                                                     : nullptr);
    if (IO::reading && nod && errand.task == AI_TASK_ENTER_VEHICLE) errand.vehicle = GM_vehicles.FindById(nod);
    if (IO::reading && nod && errand.task == AI_TASK_ENTER_GUN) errand.gun = GM_mwps.FindByNod(nod);
  } else if (errand.task != AI_TASK_NONE) {
    io(errand.stage, errand.timer, errand.goal, errand.tries);
    Character(io, errand.target);
    if (errand.task == AI_TASK_SEARCH_BODY) io(errand.side, errand.look_dist2, errand.action);
  }
  io(errand.delay);
}

void Layout(const auto& io, c_GM_pl_ai_situation& s) {
  io(s.pass_count, s.flags, s.pass_elapsed, s.pass_need, s.pass_ticket, s.pass_index, s.class_time, s.suppression,
     s.resort_timer);
  io.Size(s.known);
  for (auto& e : s.known) {
    Character(io, e.player);
    io(e.pos, e.memory, e.stamp, e.dist2, e.seen, e.dead_confirm);
  }
  io.Size(s.glimpses);
  for (auto& e : s.glimpses) {
    Character(io, e.player);
    io(e.pos, e.level, e.stamp);
  }
  io.Size(s.suspects);
  for (auto& e : s.suspects) {
    io(e.kind);
    Character(io, e.player);
    io(e.pos, e.lifetime, e.promotion, e.age, e.alarm, e.stamp, e.dist2, e.lifetime_full);
  }
  io.Size(s.reports);
  for (auto& e : s.reports) {
    Character(io, e.player);
    io(e.pos, e.delay, e.kind);
  }
}

template <class IO>
void LayoutProps(const IO& io, c_GM_pl_ai& ai) {
  s_SC_P_AI_props props = ai.props;
  io(props);
  if (IO::reading) ai.SetProps(&props);
}

void Layout(const auto& io, s_GM_pl_ai_shootreq& r) {
  io(r.kind, r.flags);
  if (r.kind == AI_REQ_PLAYER) Character(io, r.player);
  io(r.point, r.aim, r.lean, r.stance, r.recheck, r.visible);
}

void Layout(const auto& io, s_GM_pl_ai_watchplaces& watched) {
  io.Size(watched.places);
  for (s_GM_pl_ai_watchplace& place : watched.places) {
    io(place.kind, place.flags);
    if (!Character(io, place.player)) place.kind = 0;
    io(place.point, place.delay, place.look_time, place.check_delay);
    Layout(io, place.pose);
    io(place.recheck_timer, place.blocked_count);
  }
}

template <class IO>
void LayoutFireEntry(const IO& io, const s_GM_AiUse*& entry, const c_weap* weapon) {
  u32 batch = 0, index = 0;
  if (!io.Flag(entry && weapon && weapon->type->FindBatchEntry(entry, &batch, &index))) return;
  io(batch, index);
  if (IO::reading && weapon) entry = weapon->type->GetBatchEntry(batch, index);
}

void Layout(const auto& io, s_GM_pl_ai_battle& b, const c_weap* weapon) {
  io(b.state, b.move_timer, b.ticket_timer, b.ticket);
  Layout(io, b.pose);
  s_GM_pl_ai_shooting& s = b.shooting;
  io(s.shoot_state, s.quick_shot, s.shoot_timer);
  Layout(io, s.fire_pose);
  Character(io, s.shoot_player);
  io(s.shoot_pos);
  LayoutFireEntry(io, s.fire_entry, weapon);
  io(s.fire_phase, s.phase_timer, s.bursts_left);
  Character(io, b.target);
  io(b.target_pos, b.target_is_suspect, b.speech_timer, b.cover_hold, b.glance_delay, b.glance_cooldown);
}

template <class IO>
void Layout(const IO& io, s_GM_pl_ai_danger& d, const c_GM_AiGroup* group) {
  io(d.kind, d.step_timer, d.settle_steps, d.hold_timer, d.move_timer, d.search_time);
  for (s_GM_AiFakeDanger** const kept : {&d.searched, &d.watched}) {
    std::string name = *kept ? (*kept)->name : "";
    io(name);
    if (IO::reading && group && !name.empty()) *kept = group->FindFakeDanger(name);
  }
  Layout(io, d.hiding_pose);
  Layout(io, d.watch_pose);
  io(d.point, d.sub_kind, d.reserved, d.sub_timer);
}

template <class IO>
void LayoutMainTask(const IO& io, c_GM_pl_ai& ai) {
  s_GM_pl_ai_maintask& task = ai.main_task;
  io(task.state, task.step_timer);
  io.Hideout(task.hideout);
  io(task.approach, task.wait, task.id);
  if (!task.id) return;
  io(task.flags);
  const bool has_goal = Character(io, task.player);
  io(task.pos);
  if (io.Flag(task.area != nullptr)) {
    if (IO::reading) task.area = std::make_unique<s_GM_area>();
    io.Area(*task.area);
  }
  io(task.stepDist, task.radius, task.height, task.keepNear, task.arriveDist, task.arriveHeight, task.battleMoveDist,
     task.battleHoldDist, task.alertMoveDist, task.alertHoldDist, task.percent, task.leash2);
  if (!has_goal) ai.main_task.Drop();
}

template <class IO>
void Layout(const IO& io, s_SC_P_AI_WatchShoot& order) {
  io(order.time);
  if (order.time <= 0) return;
  u32 id = order.player ? order.player->GetPlayerId() : 0;
  io(order.flags, order.point, order.stance, order.aim, order.lean, id);
  if (IO::reading && id && !(order.player = GM_PlayerById(id))) order = {};
}

void Layout(const auto& io, s_GM_pl_ai_peril& p) {
  io(p.state, p.stance, p.check_timer, p.version, p.check_pos, p.reject_version, p.reject_pos);
  io.Size(p.rejected);
  for (c_GM_Hideout*& hideout : p.rejected) io.Hideout(hideout);
}

template <class IO>
void Layout(const IO& io, s_GM_pl_ai_moveperil& p) {
  io(p.check_timer);
  io.Size(p.known);
  for (u32& id : p.known) io(id);
  io.Size(p.areas);
  for (s_GM_pl_ai_perilarea& area : p.areas) {
    io.Size(area.spheres);
    for (s_sphere& sphere : area.spheres) io(sphere.center, sphere.radius);
    const bool has_boxes = io.Flag(false);
    Require(io, area.spheres.count && !has_boxes);
  }
}

void Layout(const auto& io, s_GM_pl_ai_hidepose& place) {
  io.Hideout(place.hideout);
  io(place.end, place.param, place.phase, place.progress, place.tilt, place.hold_timer);
}

void Layout(const auto& io, c_GM_pl_ai_teamcmd& command) {
  io(command.mode, command.type, command.serial);
  Character(io, command.target);
  io(command.pos);
  io.Hideout(command.hideout);
  io(command.timer, command.state);
}

void LayoutBody(const auto& io, c_GM_pl_ai& ai) {
  s_GM_pl_ai_barrier& barrier = ai.barrier;
  io(ai.burst_sound_timer, barrier.duck_timer, barrier.climb_timer, barrier.climb_dir, barrier.climb, barrier.duck);
  io(ai.gunner.repick_timer, ai.gunner.aim_timer, ai.gunner.aim_pos);
  Character(io, ai.gunner.target);
  io(ai.ladder_dir, ai.errand.medic_timer, ai.errand.medic, ai.weapon_choice.period_timer, ai.weapon_choice.now_timer);
  s_GM_pl_ai_turnanim& turn = ai.turn_anim;
  io(turn.id, turn.start_yaw, turn.end_yaw, turn.rest, turn.elapsed, turn.length, ai.steadiness.value,
     ai.steadiness.last_yaw);
}

void Layout(const auto& io, c_GM_pl_ai& ai) {
  Marker(io, 1233);
  Part(io, ai.door);
  Layout(io, ai.errand);
  if (!Part(io, ai.move)) return Require(io, false);
  Marker(io, 1234);
  io(ai.wish.stance, ai.wish.sprint, ai.wish.yaw, ai.wish.pitch, ai.wish.aim, ai.wish.lean, ai.note);
  Marker(io, 1235);
  Layout(io, ai.situation);
  Marker(io, 1236);
  LayoutProps(io, ai);
  io(ai.mode, ai.last_target.valid, ai.last_target.pos);
  Character(io, ai.last_target.player);
  io(ai.script_move.callback);
  Marker(io, 8980);
  Layout(io, ai.shoot_req);
  s_GM_pl_ai_aimpoint& aim = ai.aim_point;
  io(aim.hold_time, aim.distance, aim.blend_time, aim.blend_len, aim.from, aim.to);
  Marker(io, 8990);
  Layout(io, ai.watch_places);
  Marker(io, 8991);
  Layout(io, ai.battle, ai.player->GetCurWeapon());
  Marker(io, 8995);
  Layout(io, ai.danger, ai.player->GetAIGroup());
  s_GM_pl_ai_peace& peace = ai.peace;
  io(peace.glance_timer, peace.chat_timer, peace.peace_time, peace.was_moving, peace.stand_up_timer,
     peace.search_timer);
  Marker(io, 9990);
  LayoutMainTask(io, ai);
  io(ai.debug_log, ai.script_mode_props);
  Layout(io, ai.watch_shoot);
  io(ai.move_style);
  Layout(io, ai.peril);
  Layout(io, ai.move_peril);
  LayoutBody(io, ai);
  Layout(io, ai.hide_pose);
  io(ai.gunner.gun_timer);
  Layout(io, ai.team_cmd);
  io(ai.team_cmd.cover_fire_mark.active, ai.team_cmd.cover_fire_mark.point, ai.team_cmd.cover_fire_mark.radius,
     ai.gunner.leave_timer, ai.gunner.move_away);
  Marker(io, 9999);
}
static_assert(sizeof(s_GM_pl_ai_log) == 2756 && sizeof(s_SC_P_AI_props) == 344);

bool IsSound(const c_GM_pl_ai& ai) {
  const s_GM_pl_ai_log& log = ai.debug_log;
  for (u32 i = 0; i < log.LINES; i++)
    if (log.text_start[i] >= log.LINE_SIZE || log.lines[i][log.LINE_SIZE - 1]) return false;
  const s_GM_pl_ai_hidepose& place = ai.hide_pose;
  if (place.hideout &&
      (!place.hideout->Extended() || place.end > 1 || !place.phase || place.phase > AI_CORNER_STEP_OUT))
    return false;
  return log.next < log.LINES && ai.note.size() < 128 && (ai.mode <= AI_BATTLE || ai.IsScriptMode()) &&
         ai.peril.stance <= PL_PRONE;
}

// Drops whatever concerned somebody or something that is no longer there.
void DropOrphans(c_GM_pl_ai* ai) {
  ai->situation.ForgetPlayer(nullptr);
  ai->watch_places.places.RemoveIf([](const s_GM_pl_ai_watchplace& place) { return !place.kind; });
  if (!ai->errand.vehicle && !ai->errand.gun && !ai->errand.target) ai->errand.task = AI_TASK_NONE;
  if (!ai->team_cmd.target) ai->team_cmd.LoseTarget();
  s_GM_pl_ai_shooting& shot = ai->battle.shooting;
  if (shot.HasTarget() && !shot.shoot_player) shot.shoot_state = AI_SHOOT_CHOOSING;
  if (ai->shoot_req.kind == AI_REQ_PLAYER && !ai->shoot_req.player) ai->shoot_req = {};
}
}  // namespace

void c_GM_pl_ai::Save(const s_SAV_Writer& out) const { Layout(s_GM_AiWriter{out}, const_cast<c_GM_pl_ai&>(*this)); }

bool c_GM_pl_ai::Load(const s_SAV_Reader& in) {
  move.OccHO_Release();
  Init(player);
  Layout(s_GM_AiReader{in}, *this);
  if (!in.Failed() && IsSound(*this)) {
    DropOrphans(this);
    return true;
  }
  LG(LOG_WARNING, "c_GM_pl_ai::Load() damaged record of player %d", player->GetNetID());
  move.OccHO_Release();
  Init(player);
  ResetInput();
  return false;
}

bool c_GM_pl_ai::Skip(const s_SAV_Reader& in) {
  c_GM_player nobody;
  c_GM_pl_ai scratch;
  scratch.Init(&nobody);
  const bool read = scratch.Load(in);
  scratch.move.OccHO_Release();
  return read;
}
