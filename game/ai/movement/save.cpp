// The controller as a record: in saved games, and set aside while a door is opened. Ways are planned anew from it.
#include <utility>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/files/block_fields.h"
#include "game/ai/agent.h"
#include "game/ai/hideout.h"
#include "game/ai/level/mind_fields.h"
#include "game/ai/level_services.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

namespace {

// Turns the movement controller into bytes and back. Layout names the fields once for both
// directions, so its order is the order of the record. Load releases the old hideouts, reads,
// checks the values, claims the hideouts again and has the way planned anew. PushState and
// PopState use the same record to set a move aside in pushed and resume it.
constexpr u32 FORMER_HEAD = 8;  // bytes before a record that was set aside without names

template <class IO>
void Callback(const IO& io, c_SAV_Names name, t_GM_MoveCallback& callback) {
  // A callback is stored as its number in c_GM_CallbackDB, since an address means nothing in a
  // later run.
  u32 id = IO::reading ? 0 : c_GM_CallbackDB::GetId(callback);
  io(name, id);
  if (IO::reading) callback = c_GM_CallbackDB::Get(id);
}

template <class IO>
void Character(const IO& io, c_SAV_Names name, c_GM_player*& character) {
  u32 id = character ? character->GetNetID() : 0;
  io(name, id);
  if (IO::reading) character = GNT_players->FindGMPlayer(id);
}

// Somebody else may have gone there since.
void TakeAgain(c_GM_Hideout** hideout, c_GM_player* player) {
  // A hideout that is not held by this player is kept only if TryOccupy hands it back; without a
  // player the claim is dropped.
  if (*hideout && (*hideout)->occupant != player) *hideout = player ? (*hideout)->TryOccupy(player) : nullptr;
}

bool IsSound(const c_GM_pl_ai_move& move) {
  const s_GM_pl_ai_moveparams& params = move.way_params;
  // One NaN or infinity among the four makes the sum non-finite too, so a single test covers them.
  const c_Vector3 places = move.way_target + move.watch.pos + move.blend_target + move.blend_start;
  return move.way_state <= AI_WAY_FOLLOW && move.way_callback != c_GM_pl_ai_move::DirectEventCallback &&
         params.stance >= -1 && params.stance <= i32{PL_PRONE} && IsFinite(places) &&
         IsFinite(params.arrive_radius2 + params.end_radius2 + move.user_value + move.blend_left + move.blend_time);
}

}  // namespace

template <class IO>
void c_GM_pl_ai_move::Layout(const IO& io) {
  const auto params = [&](s_GM_pl_ai_moveparams& p) { io(NAMED(p.stance, p.pace, p.arrive_radius2, p.end_radius2)); };
  io(NAMED(direct_state, direct_target, no_progress_time, best_dist2, have_direct_params));
  io.Record(NAMED(direct_params), params);
  Callback(io, NAMED(direct_callback));
  io(NAMED(way_state, way_target, careful, stuck_count, user_value, way_flags, start_pos, have_way_params));
  io.Record(NAMED(way_params), params);
  Callback(io, NAMED(way_callback));
  io.Former(sizeof(u32));
  io(NAMED(check_timer));
  io.Hideout(NAMED(hideout));
  io(NAMED(hideout_pos));
  io.Hideout(NAMED(prev_hideout));
  io(NAMED(prev_hideout_pos));
  io.Record(NAMED(watch), [&](auto& w) {
    io(NAMED(w.on, w.alert, w.timer, w.status));
    Character(io, NAMED(w.player));
    io(NAMED(w.pos, w.reserved, w.aim, w.mode));
  });
  io(NAMED(blend_left, blend_time, blend_target, blend_start, pushed));
}

std::vector<u8> c_GM_pl_ai_move::GetRecord() const {
  s_ByteWriter writer;
  Save(s_SAV_Writer{writer});
  return std::move(writer.bytes);
}

// What was set aside in a save without names has none either.
void c_GM_pl_ai_move::GivePushedNames(const s_SAV_Reader& in) {
  if (pushed.empty()) return;
  s_ByteReader bytes(pushed);
  bytes.Skip(FORMER_HEAD);
  c_GM_pl_ai_move waiting;
  waiting.Layout(s_GM_AiReader{s_SAV_Reader{bytes, in.nameless}});
  // Written again with names, because PopState reads the record without passing on nameless.
  pushed = waiting.GetRecord();
}

// The next tick plans the way, when all that its callback may touch has been read.
bool c_GM_pl_ai_move::Load(const s_SAV_Reader& in) {
  // The claims must go while the old pointers are still there, as Layout reads others over them.
  if (owner->player) OccHO_Release();
  Init(owner);
  Layout(s_GM_AiReader{in});
  if (in.nameless) GivePushedNames(in);
  if (in.Failed() || !IsSound(*this)) {
    Init(owner);
    return false;
  }

  TakeAgain(&hideout, owner->player);
  TakeAgain(&prev_hideout, owner->player);
  // The saved id may find nobody, and Fill_Watch would then request a look at a null player.
  if (watch.status == AI_WATCH_PLAYER && !watch.player) watch.status = AI_WATCH_NOTHING;
  direct_state = 0;
  if (way_state == AI_WAY_FOLLOW && owner->player) PlanAgain();
  return true;
}

void c_GM_pl_ai_move::Save(const s_SAV_Writer& out) const {
  const_cast<c_GM_pl_ai_move*>(this)->Layout(s_GM_AiWriter{out});  // a writer changes nothing
}

void c_GM_pl_ai_move::PushState() {
  // Layout writes pushed as well, so an older record left here would be nested in the new one.
  pushed.clear();
  pushed = GetRecord();
}

void c_GM_pl_ai_move::PopState() {
  if (pushed.empty()) return;
  const std::vector<u8> record = std::exchange(pushed, {});
  s_ByteReader reader(record);
  // The record does not contain closed, so it is carried past Load, which calls Init.
  s_Closed still_closed = std::move(closed);
  Load(s_SAV_Reader{reader});
  closed = std::move(still_closed);
}
