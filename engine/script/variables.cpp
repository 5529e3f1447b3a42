/*
 * Builds the table of types that a script's variables are made of, writes and reads it, and copies
 * values from one table's layout into another's by the names of parts. Types name each other by
 * index into `all`, and Read accepts only an index lower than the entry's own, which is what makes
 * the recursions here end. Lookups and the carrier don't check indexes again, so they rely on
 * that. The carrier goes down from records through arrays to single values and gathers on its way
 * the names and numbers that found no place.
 */
#include "engine/script/variables.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "engine/script/byte_code.h"

namespace {

constexpr u32 DEEPEST = 64;  // whoever follows types into each other comes to an end

// Parts must rise without overlap, because FindPart searches them by `at`; gaps may stay. The size
// is compared with what is left behind `at`, since a sum could wrap: in a record of 8 bytes a part
// of 4 may lie at 4 but not at 5, as 4 > 8 - 5. Refusing arrays of empty entries also keeps Room
// from dividing by zero.
bool IsGood(const s_SCR_Types& types, const s_SCR_Type& type) {
  if (type.size > SCR_MAX_VARIABLES || type.depth > DEEPEST || (type.count && !type.size)) return false;
  u32 end = 0;
  return std::all_of(type.parts.begin(), type.parts.end(), [&](const s_SCR_Part& part) {
    const u32 size = types.all[part.type].size;
    if (!size || part.at < end || part.at > type.size || size > type.size - part.at) return false;
    end = part.at + size;
    return true;
  });
}

i64 ReadWhole(const u8* from, u32 type, u32 size) {
  // Cleared first, as one or two bytes fill only a part of it. The type then decides about the
  // sign: the byte 0xFF is -1 as VALUE_I8 and 255 as VALUE_U8.
  u32 word = 0;
  memcpy(&word, from, size);
  switch (type) {
    case VALUE_I8:
      return static_cast<i8>(word);
    case VALUE_I16:
      return static_cast<i16>(word);
    case VALUE_I32:
      return static_cast<i32>(word);
    default:
      return word;
  }
}

// Addresses don't count: they begin anew anyway.
void GatherNumbers(const s_SCR_Types& types, u32 type, const u8* value, std::set<i64>* numbers) {
  const s_SCR_Type& t = types.all[type];
  if (type < VALUE_ADDRESS) numbers->insert(ReadWhole(value, type, t.size));
  for (u32 i = 0; i < t.count; i++) GatherNumbers(types, t.of, value + i * types.all[t.of].size, numbers);
  for (const s_SCR_Part& part : t.parts) GatherNumbers(types, part.type, value + part.at, numbers);
}

// A text that was cut off ends nevertheless.
void EndText(const s_SCR_Type& array, u8* place) {
  const auto end = [&]<class C>(C) {
    C* const text = reinterpret_cast<C*>(place);
    // Six characters cut to an array of 4 keep three and a zero. The count must not be 0 here;
    // CarryArray comes only with real arrays.
    if (std::find(text, text + array.count, C{}) == text + array.count) text[array.count - 1] = 0;
  };
  if (array.of == VALUE_I8) end(u8{});
  if (array.of == VALUE_U16) end(u16{});
}

}  // namespace

s_SCR_Types::s_SCR_Types() {
  // In the order of e_SCR_Value, so that a single value's enumerator is also its index.
  for (const u32 size : {1, 1, 2, 2, 4, 4, 4, 4}) all.push_back({size, 0, 0, 0, {}});
}

u32 s_SCR_Types::Array(u32 of, u32 count) {
  const u64 size = u64{all[of].size} * count;
  // Multiplied in 64 bits, as 4 * 0x40000001 would wrap to 4. What is too large gets ~0, which
  // IsGood refuses after reading.
  all.push_back({size > SCR_MAX_VARIABLES ? ~0u : static_cast<u32>(size), all[of].depth + 1, of, count, {}});
  return static_cast<u32>(all.size() - 1);
}

u32 s_SCR_Types::Record(u32 size, std::vector<s_SCR_Part> parts) {
  u32 depth = 0;
  for (const s_SCR_Part& part : parts) depth = std::max(depth, all[part.type].depth);
  all.push_back({size, depth + 1, 0, 0, std::move(parts)});
  return static_cast<u32>(all.size() - 1);
}

void s_SCR_Types::Write(s_ByteWriter* w, u32 end) const {
  w->U32(end - VALUES);
  for (u32 i = VALUES; i < end; i++) {
    const s_SCR_Type& type = all[i];
    w->U32(type.count);
    // The count alone tells an array from a record when reading. An array's size is not written,
    // since Array works it out again.
    if (type.count) {
      w->U32(type.of);
      continue;
    }
    w->U32(type.size);
    w->U32(static_cast<u32>(type.parts.size()));
    for (const s_SCR_Part& part : type.parts) {
      w->TextZ(part.name);
      w->U32(part.type);
      w->U32(part.at);
    }
  }
}

bool s_SCR_Types::Read(s_ByteReader* in) {
  // In bytes: an array is two numbers, a part at least the end of an empty name and two numbers.
  constexpr u32 SMALLEST = 8, SMALLEST_PART = 9;
  for (u32 left = in->Count(SMALLEST); left; left--) {
    const auto known = static_cast<u32>(all.size());
    if (const u32 count = in->U32()) {
      const u32 of = in->U32();
      // Must come before Array, which looks the entry up at once. It also rules out types that
      // contain themselves.
      if (of >= known) return false;
      Array(of, count);
    } else {
      const u32 size = in->U32();
      std::vector<s_SCR_Part> parts(in->Count(SMALLEST_PART));
      for (s_SCR_Part& part : parts) {
        // Braces evaluate from left to right, so the fields are read in the order in which Write
        // puts them.
        part = {in->TextZ(), in->U32(), in->U32()};
        if (part.type >= known) return false;
      }
      Record(size, std::move(parts));
    }
    if (in->failed || !IsGood(*this, all.back())) return false;
  }
  return !in->failed;
}

bool s_SCR_Types::FindPart(u32 record, u32 at, u32* type, u32* offset) const {
  const std::vector<s_SCR_Part>& parts = all[record].parts;
  // The first part that begins behind `at`; only the one before it can contain it. With parts of 4
  // bytes at 0 and 8, 9 gives the second and offset 1, while 5 lies in the gap and gives false.
  const auto next = std::ranges::upper_bound(parts, at, {}, &s_SCR_Part::at);
  if (next == parts.begin() || at - next[-1].at >= all[next[-1].type].size) return false;
  *type = next[-1].type;
  *offset = at - next[-1].at;
  return true;
}

u32 s_SCR_Types::Room(u32 type, u32 at, u32 char_size) const {
  // The answer unless the way down ends in an array of single values of the wanted size. In a
  // record of 24 bytes with 16 characters at 4, place 6 has 18 bytes left, but 14 for text. `at`
  // must lie within the value.
  const u32 room = all[type].size - at;
  while (char_size && type >= VALUES) {
    const s_SCR_Type& t = all[type];
    if (t.count && t.of < VALUES) return all[t.of].size == char_size ? t.size - at : room;
    if (t.count) {
      type = t.of;
      at %= all[type].size;
    } else if (!FindPart(type, at, &type, &at)) {
      return room;
    }
  }
  return room;
}

bool c_SCR_Carrier::Carry(u32 from_type, const u8* value, u32 to_type, u8* place) {
  const s_SCR_Type& a = from.all[from_type];
  const s_SCR_Type& b = to.all[to_type];
  if (!a.parts.empty() && !b.parts.empty()) return CarryRecord(from_type, value, to_type, place) != 0;
  if (a.count && b.count) return CarryArray(a, value, b, place);
  if (from_type < VALUES && to_type < VALUES && CarrySingle(from_type, value, to_type, place)) return true;
  GatherNumbers(from, from_type, value, &lost_numbers);
  GatherNumbers(to, to_type, place, &new_numbers);
  return false;
}

u32 c_SCR_Carrier::CarryRecord(u32 from_type, const u8* value, u32 to_type, u8* place) {
  const std::vector<s_SCR_Part>& parts = to.all[to_type].parts;
  // Stays valid although Carry may add further matches below: a std::map doesn't move its entries.
  const s_Match& match = Match(from_type, to_type);
  u32 found = 0;
  for (size_t i = 0; i < parts.size(); i++) {
    const s_SCR_Part* const before = match.before[i];
    if (!before)
      GatherNumbers(to, parts[i].type, place + parts[i].at, &new_numbers);
    else if (Carry(before->type, value + before->at, parts[i].type, place + parts[i].at))
      found++;
    else
      lost.insert(before->name);
  }
  for (const s_SCR_Part* const part : match.lost) {
    GatherNumbers(from, part->type, value + part->at, &lost_numbers);
    lost.insert(part->name);
  }
  return found;
}

const c_SCR_Carrier::s_Match& c_SCR_Carrier::Match(u32 from_type, u32 to_type) {
  // Worked out once for each pair of records, however many array entries use it. It keeps pointers
  // into the parts of `from`, so that table must not change while the carrier is used.
  const auto [found, is_new] = matches.try_emplace({from_type, to_type});
  s_Match& match = found->second;
  if (!is_new) return match;
  std::unordered_map<std::string_view, const s_SCR_Part*> before;
  for (const s_SCR_Part& part : from.all[from_type].parts) before.emplace(part.name, &part);
  std::unordered_set<const s_SCR_Part*> kept = {nullptr};
  for (const s_SCR_Part& part : to.all[to_type].parts) {
    const auto same = before.find(part.name);
    match.before.push_back(same == before.end() ? nullptr : same->second);
    kept.insert(match.before.back());
  }
  for (const auto& [name, part] : before)
    if (!kept.contains(part)) match.lost.push_back(part);
  return match;
}

bool c_SCR_Carrier::CarryArray(const s_SCR_Type& a, const u8* value, const s_SCR_Type& b, u8* place) {
  const u32 size = from.all[a.of].size, new_size = to.all[b.of].size;
  const u32 count = std::min(a.count, b.count);
  bool any = false;
  // Not ||, which would skip the remaining entries after the first success.
  for (u32 i = 0; i < count; i++) any |= Carry(a.of, value + i * size, b.of, place + i * new_size);
  for (u32 i = count; i < a.count; i++) GatherNumbers(from, a.of, value + i * size, &lost_numbers);
  if (b.count < a.count && a.of == b.of) EndText(b, place);
  return any;
}

// Whole numbers of another type are converted, unless a smaller one cannot hold it.
bool c_SCR_Carrier::CarrySingle(u32 from_type, const u8* value, u32 to_type, u8* place) const {
  if (from_type == VALUE_ADDRESS && to_type == VALUE_ADDRESS) {
    u32 address = 0;
    memcpy(&address, value, 4);
    if (with_addresses && address < SCR_ADR_TEXTS) memcpy(place, value, 4);  // texts of the game are not saved
    return true;
  }
  if (from_type == to_type) {
    memcpy(place, value, from.all[from_type].size);
    return true;
  }
  if (from_type > VALUE_U32 || to_type > VALUE_U32) return false;
  const u32 old_size = from.all[from_type].size, size = to.all[to_type].size;
  const i64 number = ReadWhole(value, from_type, old_size);
  // Reads the low bytes as the new type and compares: 200 fits VALUE_U8, 300 would become 44 and
  // is refused. Types of equal size skip this, so -1 as VALUE_I32 becomes 4294967295 as VALUE_U32.
  if (size < old_size && ReadWhole(value, to_type, size) != number) return false;
  memcpy(place, &number, size);
  return true;
}
