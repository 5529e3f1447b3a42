// A mind in a saved game.
#include "engine/core/log.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/level/mind_fields.h"
#include "game/characters/player.h"
#include "game/core/script/saved_records.h"
#include "game/level/save_format.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {
// Writes and reads a mind with one description for both directions. The Layout functions hand
// their fields to io, a writer or a reader, so both run through the same sequence, and a field
// that decides about others has to come before them. Pointers are stored as ids, names or indexes
// and looked up again. Load starts from a fresh Init, reads, tests values with IsSound and lets
// DropOrphans clear what points to nobody; a damaged record ends in a fresh mind.
constexpr size_t MARKER = 4;  // bytes between the parts of records without names

// Fail is named inside if constexpr, so a writer needs no such method and saving is never refused
// here.
void Require(const auto& io, bool sound) {
  if constexpr (std::decay_t<decltype(io)>::reading)
    if (!sound) io.Fail();
}

// False: it named somebody who is no longer there.
template <class IO>
bool Character(const IO& io, c_SAV_Names name, c_GM_player*& character) {
  u32 id = character ? character->GetNetID() : 0;
  io(name, id);
  // Id 0 stands for nobody and counts as success. An id that finds no one leaves null and answers
  // false, while a writer always gets true.
  if (IO::reading) character = id ? GM_CharacterById(id) : nullptr;
  return character || !id;
}

void Part(const s_GM_AiWriter& out, const auto& part) { part.Save(out); }
void Part(const s_GM_AiReader& in, s_GM_pl_ai_door& door) { door.Load(in); }
void Part(const s_GM_AiReader& in, c_GM_pl_ai_move& move) { Require(in, move.Load(in)); }

void Layout(const auto& io, s_GM_pl_ai_firepose& pose) {
  io(NAMED(pose.valid, pose.stance, pose.aim, pose.lean, pose.yaw));
}

void Pose(const auto& io, c_SAV_Names name, s_GM_pl_ai_firepose& pose) {
  io.Record(name, [&] { Layout(io, pose); });
}

void Vehicle(const s_GM_AiWriter& out, s_GM_pl_ai_errand& errand) {
  // One nod serves both cases, and the task, stored earlier, tells the reader in which list to
  // look for it.
  GAM_SAV_ExtendNod(out, errand.vehicle ? errand.vehicle->script_nod : errand.gun ? errand.gun->nod : nullptr);
}
void Vehicle(const s_GM_AiReader& in, s_GM_pl_ai_errand& errand) {
  const s_NOD* const nod = GAM_SAV_GetNod(in);
  if (nod && errand.task == AI_TASK_ENTER_VEHICLE) errand.vehicle = GM_vehicles.FindById(nod);
  if (nod && errand.task == AI_TASK_ENTER_GUN) errand.gun = GM_mwps.FindByNod(nod);
}

template <class IO>
void Layout(const IO& io, s_GM_pl_ai_errand& errand) {
  io(NAMED(errand.task));
  // The task decides which fields follow, so a number outside the range fails the record.
  Require(io, errand.task < AI_TASKS);
  if (errand.task == AI_TASK_ENTER_VEHICLE || errand.task == AI_TASK_ENTER_GUN) {
    io(NAMED(errand.stage, errand.timer, errand.goal, errand.seat));
    io.Field("vehicle", [&] { Vehicle(io, errand); });
  } else if (errand.task != AI_TASK_NONE) {
    io(NAMED(errand.stage, errand.timer, errand.goal, errand.tries));
    Character(io, NAMED(errand.target));
    if (errand.task == AI_TASK_SEARCH_BODY) io(NAMED(errand.side, errand.look_dist2, errand.action));
  }
  io(NAMED(errand.delay));
}

void Layout(const auto& io, c_GM_pl_ai_situation& s) {
  io(NAMED(s.pass_count, s.flags, s.pass_elapsed, s.pass_need, s.pass_ticket, s.pass_index, s.class_time, s.suppression,
           s.resort_timer));
  // A character that is gone leaves null in its entry; the entry itself is read to the end and
  // left for DropOrphans.
  io.Each(NAMED(s.known), [&](auto& e) {
    Character(io, NAMED(e.player));
    io(NAMED(e.pos, e.memory, e.stamp, e.dist2, e.seen, e.dead_confirm));
  });
  io.Each(NAMED(s.glimpses), [&](auto& e) {
    Character(io, NAMED(e.player));
    io(NAMED(e.pos, e.level, e.stamp));
  });
  io.Each(NAMED(s.suspects), [&](auto& e) {
    io(NAMED(e.kind));
    Character(io, NAMED(e.player));
    io(NAMED(e.pos, e.lifetime, e.promotion, e.age, e.alarm, e.stamp, e.dist2, e.lifetime_full));
  });
  io.Each(NAMED(s.reports), [&](auto& e) {
    Character(io, NAMED(e.player));
    io(NAMED(e.pos, e.delay, e.kind));
  });
}

template <class IO>
void LayoutProps(const IO& io, c_GM_pl_ai& ai) {
  // A copy goes through SetProps on reading, which derives the dependent fields and keeps the
  // values already in place if a number isn't finite.
  s_SC_P_AI_props props = ai.props;
  GAM_SAV_ScriptRecord(io, SCRIPT_RECORD(props));
  if (IO::reading) ai.SetProps(&props);
}

void Layout(const auto& io, s_GM_pl_ai_shootreq& r) {
  io(NAMED(r.kind, r.flags));
  if (r.kind == AI_REQ_PLAYER) Character(io, NAMED(r.player));
  io(NAMED(r.point, r.aim, r.lean, r.stance, r.recheck, r.visible));
}

void Layout(const auto& io, s_GM_pl_ai_watchplaces& watched) {
  io.Each(NAMED(watched.places), [&](s_GM_pl_ai_watchplace& place) {
    io(NAMED(place.kind, place.flags));
    // Kind 0 marks the place for removal by DropOrphans once everything is read.
    if (!Character(io, NAMED(place.player))) place.kind = 0;
    io(NAMED(place.point, place.delay, place.look_time, place.check_delay));
    Pose(io, NAMED(place.pose));
    io(NAMED(place.recheck_timer, place.blocked_count));
  });
}

template <class IO>
void LayoutFireEntry(const IO& io, const s_GM_AiUse*& entry, const c_weap* weapon) {
  u32 batch = 0, index = 0;
  // The entry is a pointer into the weapon type's table, so its batch and index are stored
  // instead. A reader overwrites chosen in the next line.
  bool chosen = entry && weapon && weapon->type->FindBatchEntry(entry, &batch, &index);
  io(NAMED(chosen));
  if (!chosen) return;
  io(NAMED(batch, index));
  // Without a weapon the two numbers are still read, to stay in step, and no entry is set.
  if (IO::reading && weapon) entry = weapon->type->GetBatchEntry(batch, index);
}

void Layout(const auto& io, s_GM_pl_ai_battle& b, const c_weap* weapon) {
  io(NAMED(b.state, b.move_timer, b.ticket_timer, b.ticket));
  Pose(io, NAMED(b.pose));
  s_GM_pl_ai_shooting& s = b.shooting;
  io(NAMED(s.shoot_state, s.quick_shot, s.shoot_timer));
  Pose(io, NAMED(s.fire_pose));
  Character(io, NAMED(s.shoot_player));
  io(NAMED(s.shoot_pos));
  io.Record("fire_entry", [&] { LayoutFireEntry(io, s.fire_entry, weapon); });
  io(NAMED(s.fire_phase, s.phase_timer, s.bursts_left));
  Character(io, NAMED(b.target));
  io(NAMED(b.target_pos, b.target_is_suspect, b.speech_timer, b.cover_hold, b.glance_delay, b.glance_cooldown));
}

template <class IO>
void FakeDanger(const IO& io, c_SAV_Names called, s_GM_AiFakeDanger*& danger, const c_GM_AiGroup* group) {
  // Fake dangers are found by name within the group. An empty name means none.
  std::string name = danger ? danger->name : "";
  io(called, name);
  if (IO::reading && group && !name.empty()) danger = group->FindFakeDanger(name);
}

void Layout(const auto& io, s_GM_pl_ai_danger& d, const c_GM_AiGroup* group) {
  io(NAMED(d.kind, d.step_timer, d.settle_steps, d.hold_timer, d.move_timer, d.search_time));
  FakeDanger(io, NAMED(d.searched), group);
  FakeDanger(io, NAMED(d.watched), group);
  Pose(io, NAMED(d.hiding_pose));
  Pose(io, NAMED(d.watch_pose));
  io(NAMED(d.point, d.sub_kind, d.reserved, d.sub_timer));
}

template <class IO>
void LayoutMainTask(const IO& io, c_GM_pl_ai& ai) {
  s_GM_pl_ai_maintask& task = ai.main_task;
  io(NAMED(task.state, task.step_timer));
  io.Hideout(NAMED(task.hideout));
  io(NAMED(task.approach, task.wait, task.id));
  // Id 0 is no task, and the fields below are then neither written nor read.
  if (!task.id) return;
  io(NAMED(task.flags));
  const bool has_goal = Character(io, NAMED(task.player));
  io(NAMED(task.pos));
  bool has_area = task.area != nullptr;
  io(NAMED(has_area));
  if (has_area) {
    // The reader needs an area to fill; has_area now holds the stored value, not the one from
    // before.
    if (IO::reading) task.area = std::make_unique<s_GM_area>();
    io.Area(NAMED(*task.area));
  }
  io(NAMED(task.stepDist, task.radius, task.height, task.keepNear, task.arriveDist, task.arriveHeight,
           task.battleMoveDist, task.battleHoldDist, task.alertMoveDist, task.alertHoldDist, task.percent,
           task.leash2));
  // The drop waits until the last field has been read, so that what follows is read from its
  // proper place.
  if (!has_goal) ai.main_task.Drop();
}

template <class IO>
void Layout(const IO& io, s_SC_P_AI_WatchShoot& order) {
  io(NAMED(order.time));
  // An order without time left is stored as its time alone.
  if (order.time <= 0) return;
  u32 id = order.player ? order.player->GetPlayerId() : 0;
  io(NAMED(order.flags, order.point, order.stance, order.aim, order.lean, id));
  // An order that names a player who is gone is emptied altogether, not turned into one without a
  // player.
  if (IO::reading && id && !(order.player = GM_PlayerById(id))) order = {};
}

void Layout(const auto& io, s_GM_pl_ai_peril& p) {
  io(NAMED(p.state, p.stance, p.check_timer, p.version, p.check_pos, p.reject_version, p.reject_pos));
  io.Each(NAMED(p.rejected), [&](c_GM_Hideout*& hideout) { io.Hideout(NAMED(hideout)); });
}

void Layout(const auto& io, s_GM_pl_ai_moveperil& p) {
  io(NAMED(p.check_timer));
  io.Each(NAMED(p.known), [&](u32& id) { io(NAMED(id)); });
  io.Each(NAMED(p.areas), [&](s_GM_pl_ai_perilarea& area) {
    io.Each(NAMED(area.spheres), [&](s_sphere& sphere) { io(NAMED(sphere.center, sphere.radius)); });
    io.Former(sizeof(u32));
    // GetNearest and Touches use the first sphere, so an area without one is refused.
    Require(io, area.spheres.count);
  });
}

void Layout(const auto& io, s_GM_pl_ai_hidepose& place) {
  io.Hideout(NAMED(place.hideout));
  io(NAMED(place.end, place.param, place.phase, place.progress, place.tilt, place.hold_timer));
}

void Layout(const auto& io, c_GM_pl_ai_teamcmd& command) {
  io(NAMED(command.mode, command.type, command.serial));
  Character(io, NAMED(command.target));
  io(NAMED(command.pos));
  io.Hideout(NAMED(command.hideout));
  io(NAMED(command.timer, command.state));
}

void LayoutBody(const auto& io, c_GM_pl_ai& ai) {
  io(NAMED(ai.burst_sound_timer));
  s_GM_pl_ai_barrier& barrier = ai.barrier;
  io(NAMED(barrier.duck_timer, barrier.climb_timer, barrier.climb_dir, barrier.climb, barrier.duck));
  io(NAMED(ai.gunner.repick_timer, ai.gunner.aim_timer, ai.gunner.aim_pos));
  Character(io, NAMED(ai.gunner.target));
  io(NAMED(ai.ladder_dir, ai.errand.medic_timer));
  GAM_SAV_ScriptRecord(io, SCRIPT_RECORD(ai.errand.medic));
  io(NAMED(ai.weapon_choice.period_timer, ai.weapon_choice.now_timer));
  s_GM_pl_ai_turnanim& turn = ai.turn_anim;
  io(NAMED(turn.id, turn.start_yaw, turn.end_yaw, turn.rest, turn.elapsed, turn.length));
  io(NAMED(ai.steadiness.value, ai.steadiness.last_yaw));
}

void Layout(const auto& io, s_GM_pl_ai_log& log) {
  io(NAMED(log.next, log.lines, log.text_start, log.repeats, log.last_time));
}

void Layout(const auto& io, c_GM_pl_ai& ai) {
  const auto part = [&](auto& record) { Layout(io, record); };
  io.Former(MARKER);
  io.Record(NAMED(ai.door), [&](auto& door) { Part(io, door); });
  io.Record(NAMED(ai.errand), part);
  io.Record(NAMED(ai.move), [&](auto& move) { Part(io, move); });
  io.Former(MARKER);
  io(NAMED(ai.wish.stance, ai.wish.sprint, ai.wish.yaw, ai.wish.pitch, ai.wish.aim, ai.wish.lean, ai.note));
  io.Former(MARKER);
  io.Record(NAMED(ai.situation), part);
  io.Former(MARKER);
  LayoutProps(io, ai);
  io(NAMED(ai.mode, ai.last_target.valid, ai.last_target.pos));
  Character(io, NAMED(ai.last_target.player));
  io(NAMED(ai.script_move.callback));
  io.Former(MARKER);
  io.Record(NAMED(ai.shoot_req), part);
  io.Record(NAMED(ai.aim_point), [&](s_GM_pl_ai_aimpoint& aim) {
    io(NAMED(aim.hold_time, aim.distance, aim.blend_time, aim.blend_len, aim.from, aim.to));
  });
  io.Former(MARKER);
  io.Record(NAMED(ai.watch_places), part);
  io.Former(MARKER);
  // The weapon turns the stored fire entry back into a pointer, so he must have it in hand before
  // his mind is read. The same holds for his group and the fake dangers below.
  io.Record(NAMED(ai.battle), [&](auto& battle) { Layout(io, battle, ai.player->GetCurWeapon()); });
  io.Former(MARKER);
  io.Record(NAMED(ai.danger), [&](auto& danger) { Layout(io, danger, ai.player->GetAIGroup()); });
  io.Record(NAMED(ai.peace), [&](s_GM_pl_ai_peace& peace) {
    io(NAMED(peace.glance_timer, peace.chat_timer, peace.peace_time, peace.was_moving, peace.stand_up_timer,
             peace.search_timer));
  });
  io.Former(MARKER);
  io.Record("main_task", [&] { LayoutMainTask(io, ai); });
  io.Record(NAMED(ai.debug_log), part);
  GAM_SAV_ScriptRecord(io, SCRIPT_RECORD(ai.script_mode_props));
  io.Record(NAMED(ai.watch_shoot), part);
  GAM_SAV_ScriptRecord(io, SCRIPT_RECORD(ai.move_style));
  io.Record(NAMED(ai.peril), part);
  io.Record(NAMED(ai.move_peril), part);
  LayoutBody(io, ai);
  io.Record(NAMED(ai.hide_pose), part);
  io(NAMED(ai.gunner.gun_timer));
  io.Record(NAMED(ai.team_cmd), part);
  io(NAMED(ai.team_cmd.cover_fire_mark.active, ai.team_cmd.cover_fire_mark.point, ai.team_cmd.cover_fire_mark.radius,
           ai.gunner.leave_timer, ai.gunner.move_away));
  io.Former(MARKER);
}

bool IsSound(const c_GM_pl_ai& ai) {
  const s_GM_pl_ai_log& log = ai.debug_log;
  for (u32 i = 0; i < log.LINES; i++)
    if (log.text_start[i] >= log.LINE_SIZE || log.lines[i][log.LINE_SIZE - 1]) return false;
  const s_GM_pl_ai_hidepose& place = ai.hide_pose;
  // A pose with a hideout needs an end of 0 or 1 and a phase above 0 and below AI_CORNER_PHASES.
  // Without a hideout the other fields don't count.
  if (place.hideout &&
      (!place.hideout->Extended() || place.end > 1 || !place.phase || place.phase >= AI_CORNER_PHASES))
    return false;
  // The value of next is an index into the 16 lines, so 16 itself is out of range.
  return log.next < log.LINES && ai.note.size() < 128 && (ai.mode < AI_OWN_MODES || ai.IsScriptMode()) &&
         ai.peril.stance <= PL_PRONE;
}

// Drops whatever concerned somebody or something that is no longer there.
void DropOrphans(c_GM_pl_ai* ai) {
  ai->situation.ForgetPlayer(nullptr);
  ai->watch_places.places.RemoveIf([](const s_GM_pl_ai_watchplace& place) { return !place.kind; });
  if (!ai->errand.vehicle && !ai->errand.gun && !ai->errand.target) ai->errand.task = AI_TASK_NONE;
  if (!ai->team_cmd.target) ai->team_cmd.LoseTarget();
  s_GM_pl_ai_shooting& shot = ai->battle.shooting;
  // A shot at somebody who is gone can't go on, so he goes back to choosing.
  if (shot.HasTarget() && !shot.shoot_player) shot.shoot_state = AI_SHOOT_CHOOSING;
  if (ai->shoot_req.kind == AI_REQ_PLAYER && !ai->shoot_req.player) ai->shoot_req = {};
}
}  // namespace

// The cast lets the shared Layout take the mind. A writer doesn't alter it: the assignments depend
// on reading or on Character answering false, which it doesn't do for a writer.
void c_GM_pl_ai::Save(const s_SAV_Writer& out) const { Layout(s_GM_AiWriter{out}, const_cast<c_GM_pl_ai&>(*this)); }

bool c_GM_pl_ai::Load(const s_SAV_Reader& in) {
  // Comes before Init, which starts the mind afresh, so that move still knows what it has to
  // release.
  move.OccHO_Release();
  // Fields that a record leaves out keep the values set here.
  Init(player);
  Layout(s_GM_AiReader{in}, *this);
  if (!in.Failed() && IsSound(*this)) {
    DropOrphans(this);
    return true;
  }
  LG(LOG_WARNING, "c_GM_pl_ai::Load() damaged record of player %d", player->GetNetID());
  // A half-read move may have taken a hideout, so it is released again before the second Init.
  move.OccHO_Release();
  Init(player);
  ResetInput();
  return false;
}

bool c_GM_pl_ai::Skip(const s_SAV_Reader& in) {
  c_GM_player nobody;
  c_GM_pl_ai scratch;
  // The record is passed over by reading it into a scratch mind. Its empty character is declared
  // first and so outlives it.
  scratch.Init(&nobody);
  const bool read = scratch.Load(in);
  // The scratch mind ends with this method, so a hideout it took while loading must be released
  // now.
  scratch.move.OccHO_Release();
  return read;
}
