/*
 * Compares the records a script was compiled with to those the game has now, and works out which
 * bytes to copy for each that differs. ListValues flattens a record into single values with path,
 * kind, offset and size; SCR_FindChanged pairs both sides by path, and AddMove joins neighbouring
 * pairs into longer copies.
 */
#include "engine/script/exchange.h"

#include <algorithm>

namespace {

struct s_Value {
  std::string path;
  u32 kind = 0, at = 0, bytes = 0;

  bool operator==(const s_Value&) const = default;
};

// Whether a number has a sign doesn't move it.
u32 KindOf(u32 value) {
  // Stands in the order of the value numbers, so `value` must be below VALUES.
  constexpr u32 KINDS[VALUES] = {VALUE_U8,  VALUE_U8,  VALUE_U16,  VALUE_U16,
                                 VALUE_U32, VALUE_U32, VALUE_REAL, VALUE_ADDRESS};
  return KINDS[value];
}

void ListValues(const s_SCR_Types& types, u32 of, const std::string& path, u32 at, std::vector<s_Value>* out) {
  const s_SCR_Type& type = types.all[of];
  if (of < VALUES) return out->push_back({path, KindOf(of), at, type.size});
  // An array of plain values stays one entry, so that it can change its length: of 8 numbers with
  // 4 bytes each that became 12, the common 32 bytes are copied.
  if (type.count && type.of < VALUES) return out->push_back({path, KindOf(type.of), at, type.size});
  for (u32 i = 0; i < type.count; i++)
    ListValues(types, type.of, path + "." + std::to_string(i), at + i * types.all[type.of].size, out);
  for (const s_SCR_Part& part : type.parts) ListValues(types, part.type, path + "." + part.name, at + part.at, out);
}

void AddMove(std::vector<s_SCR_View::s_Move>* moves, const s_SCR_View::s_Move& move) {
  if (!moves->empty()) {
    s_SCR_View::s_Move& last = moves->back();
    // Must follow on both sides: {0, 0, 4} and {4, 4, 4} become {0, 0, 8}, but {4, 8, 4} starts a
    // new move.
    if (last.script + last.bytes == move.script && last.game + last.bytes == move.game) {
      last.bytes += move.bytes;
      return;
    }
  }
  moves->push_back(move);
}

}  // namespace

std::vector<s_SCR_View> SCR_FindChanged(const s_SCR_Types& types, const std::vector<s_SCR_Exchanged>& records,
                                        const s_SCR_Records& game) {
  std::vector<s_SCR_View> changed;
  for (const s_SCR_Exchanged& record : records) {
    const auto now = std::ranges::find(game.all, record.name, &s_SCR_Exchanged::name);
    if (now == game.all.end()) continue;
    std::vector<s_Value> then, present;
    ListValues(types, record.type, "", 0, &then);
    ListValues(game.types, now->type, "", 0, &present);
    s_SCR_View view{record.name, types.all[record.type].size, game.types.all[now->type].size, {}};
    // Equal values may still stand in records of different size.
    if (then == present && view.script_size == view.game_size) continue;
    for (const s_Value& value : then) {
      const auto same = std::ranges::find(present, value.path, &s_Value::path);
      // A value whose kind has changed counts as lost on both sides and gets no move.
      if (same != present.end() && same->kind == value.kind)
        AddMove(&view.moves, {value.at, same->at, std::min(value.bytes, same->bytes)});
    }
    changed.push_back(std::move(view));
  }
  return changed;
}
