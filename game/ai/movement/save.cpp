// The controller as a record: in saved games, and set aside while a door is opened. Ways are planned anew from it.
#include <utility>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/files/block_fields.h"
#include "game/ai/agent.h"
#include "game/ai/hideout.h"
#include "game/ai/level_services.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

namespace {

constexpr u32 BLOCK_HEAD = 8;  // the record that is set aside has the form of a save block

template <class IO>
constexpr bool READS = !std::is_same_v<IO, s_ByteWriter>;

void Words(auto& io, auto&... values) { (io.Block(&values, sizeof values), ...); }

template <class IO>
void Callback(IO& io, t_GM_MoveCallback& callback) {
  u32 id = READS<IO> ? 0 : c_GM_CallbackDB::GetId(callback);
  Words(io, id);
  if (READS<IO>) callback = c_GM_CallbackDB::Get(id);
}

template <class IO>
void Hideout(IO& io, c_GM_Hideout*& hideout) {
  u32 kind = hideout ? u32{hideout->GetKind()} : 0;
  c_Vector3 centre = hideout ? hideout->sphere.center : c_Vector3();
  Words(io, kind);
  if (kind) Words(io, centre);
  if (READS<IO>) hideout = kind ? GM_entities.FindHideout(kind, centre) : nullptr;
}

template <class IO>
void Character(IO& io, c_GM_player*& character) {
  u32 id = character ? character->GetNetID() : 0;
  Words(io, id);
  if (READS<IO>) character = GNT_players->FindGMPlayer(id);
}

template <class IO>
void Bytes(IO& io, std::vector<u8>& bytes) {
  if constexpr (READS<IO>)
    bytes.resize(io.Count(1));
  else
    io.U32(static_cast<u32>(bytes.size()));
  if (!bytes.empty()) io.Block(bytes.data(), bytes.size());
}

// Somebody else may have gone there since.
void TakeAgain(c_GM_Hideout** hideout, c_GM_player* player) {
  if (*hideout && (*hideout)->occupant != player) *hideout = player ? (*hideout)->TryOccupy(player) : nullptr;
}

bool IsSound(const c_GM_pl_ai_move& move) {
  const s_GM_pl_ai_moveparams& params = move.way_params;
  const c_Vector3 places = move.way_target + move.watch.pos + move.blend_target + move.blend_start;
  return move.way_state <= AI_WAY_FOLLOW && move.way_callback != c_GM_pl_ai_move::DirectEventCallback &&
         params.stance >= -1 && params.stance <= i32{PL_PRONE} && IsFinite(places) &&
         IsFinite(params.arrive_radius2 + params.end_radius2 + move.user_value + move.blend_left + move.blend_time);
}

}  // namespace

template <class IO>
void c_GM_pl_ai_move::Layout(IO& io) {
  u32 marker = 0x929;
  Words(io, direct_state, direct_target, no_progress_time, best_dist2, have_direct_params, direct_params);
  Callback(io, direct_callback);
  Words(io, way_state, way_target, careful, stuck_count, user_value, way_flags, start_pos, have_way_params, way_params);
  Callback(io, way_callback);
  Words(io, marker, check_timer);
  Hideout(io, hideout);
  Words(io, hideout_pos);
  Hideout(io, prev_hideout);
  Words(io, prev_hideout_pos);
  Words(io, watch.on, watch.alert, watch.timer, watch.status);
  Character(io, watch.player);
  Words(io, watch.pos, watch.reserved, watch.aim, watch.mode, blend_left, blend_time, blend_target, blend_start);
  Bytes(io, pushed);
}

std::vector<u8> c_GM_pl_ai_move::GetRecord() const {
  s_ByteWriter writer;
  const_cast<c_GM_pl_ai_move*>(this)->Layout(writer);  // a writer changes nothing
  return std::move(writer.bytes);
}

// The next tick plans the way, when all that its callback may touch has been read.
bool c_GM_pl_ai_move::Read(s_ByteReader& io) {
  if (owner->player) OccHO_Release();
  Init(owner);
  Layout(io);
  if (io.failed || !IsSound(*this)) {
    Init(owner);
    return false;
  }

  TakeAgain(&hideout, owner->player);
  TakeAgain(&prev_hideout, owner->player);
  if (watch.status == AI_WATCH_PLAYER && !watch.player) watch.status = AI_WATCH_NOTHING;
  direct_state = 0;
  if (way_state == AI_WAY_FOLLOW && owner->player) PlanAgain();
  return true;
}

void c_GM_pl_ai_move::Save(const s_SAV_Writer& out) const {
  const_cast<c_GM_pl_ai_move*>(this)->Layout(*out.bytes);  // a writer changes nothing
}

bool c_GM_pl_ai_move::Load(const s_SAV_Reader& in) { return Read(*in.bytes); }

void c_GM_pl_ai_move::PushState() {
  pushed.clear();
  const std::vector<u8> record = GetRecord();
  s_ByteWriter block;
  block.U32(0);
  block.U32(BLOCK_HEAD + static_cast<u32>(record.size()));
  block.Block(record.data(), record.size());
  pushed = std::move(block.bytes);
}

void c_GM_pl_ai_move::PopState() {
  if (pushed.empty()) return;
  const std::vector<u8> block = std::exchange(pushed, {});
  s_ByteReader reader(block);
  reader.Skip(BLOCK_HEAD);
  Read(reader);
}
