#include "engine/script/handles.h"

#include <algorithm>
#include <deque>
#include <random>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/format.h"
#include "engine/core/log.h"
#include "engine/script/gone_objects.h"
#include "engine/script/place.h"
#include "engine/script/saved_numbers.h"

namespace {

// 0x80000000 | uses (11 bits) << 20 | slot (20 bits)
constexpr u32 SLOTS = 0xfffff;  // the last number stays free: SCR_NOBODY must name nothing
constexpr u32 USES = 0x7ff;
constexpr u32 REFUSED = ~0u;  // stands for a slot

struct s_Slot {
  const void* p = nullptr;
  u32 kind = 0;
  u32 uses = 0;
  u32 given = 0;  // the number that a saved game knows the object by, 0 = none
};

struct s_Table {
  std::vector<s_Slot> slots;
  std::deque<u32> free;  // the longest unused first
  std::unordered_multimap<const void*, u32> places;
  std::unordered_map<u32, u32> given;  // places of these numbers
  // A handle from a saved game should name nothing rather than another object.
  const u32 first_use = std::random_device{}();
};

s_Table& Table() {
  static s_Table* table = new s_Table;  // objects still drop their handles while the program ends
  return *table;
}

u32 Number(const s_Slot& slot, u32 index) { return 0x80000000u | (slot.uses & USES) << 20 | index; }

// A number that is given to another object is left out.
void Use(s_Table& t, u32 index, const void* p, u32 kind) {
  s_Slot& slot = t.slots[index];
  slot = {p, kind, slot.uses + 1};
  if (t.given.contains(Number(slot, index))) slot.uses++;
}

}  // namespace

u32 SCR_HandleOf(const void* p, u32 kind) {
  if (!p) return 0;
  if (reinterpret_cast<iptr>(p) == -1) return SCR_NOBODY;
  s_Table& t = Table();
  const auto [first, last] = t.places.equal_range(p);
  for (auto i = first; i != last; i++) {
    if (i->second == REFUSED) return 0;
    const s_Slot& slot = t.slots[i->second];
    if (slot.kind == kind) return slot.given ? slot.given : Number(slot, i->second);
  }
  u32 index = static_cast<u32>(t.slots.size());
  if (!t.free.empty()) {
    index = t.free.front();
    t.free.pop_front();
  } else if (index < SLOTS) {
    t.slots.push_back({nullptr, 0, t.first_use, 0});
  } else {
    return 0;
  }
  Use(t, index, p, kind);
  t.places.emplace(p, index);
  return Number(t.slots[index], index);
}

void* SCR_ObjectOf(u32 h, u32 kind) {
  const s_Table& t = Table();
  if (const auto given = t.given.find(h); given != t.given.end()) {
    const s_Slot& slot = t.slots[given->second];
    return slot.kind == kind ? const_cast<void*>(slot.p) : nullptr;
  }
  const u32 index = h & 0xfffff;
  if (!(h & 0x80000000u) || index >= t.slots.size()) return nullptr;
  const s_Slot& slot = t.slots[index];
  return slot.p && slot.kind == kind && Number(slot, index) == h ? const_cast<void*>(slot.p) : nullptr;
}

void SCR_TellOtherKind(u32 h, u32 argument) {
  constexpr size_t MOST = 1000;
  static std::set<std::string> told;
  const s_Table& t = Table();
  const auto given = t.given.find(h);
  const u32 index = given != t.given.end() ? given->second : h & 0xfffff;
  if (!(h & 0x80000000u) || index >= t.slots.size() || !t.slots[index].p) return;
  if (given == t.given.end() && Number(t.slots[index], index) != h) return;  // gone
  const std::string text = FMT_Text("%s: argument %d names another kind of object", SCR_Place(), argument);
  if (told.size() < MOST && told.insert(text).second) LG(LOG_WARNING, "%s", text);
}

void SCR_Drop(const void* p) {
  s_Table& t = Table();
  const auto [first, last] = t.places.equal_range(p);
  for (auto i = first; i != last; i++) {
    if (i->second == REFUSED) continue;
    s_Slot& slot = t.slots[i->second];
    slot.p = nullptr;
    t.given.erase(std::exchange(slot.given, 0));
    t.free.push_back(i->second);
  }
  t.places.erase(first, last);
}

std::vector<std::pair<const void*, u32>> SCR_GetNumbers(u32 kind) {
  std::vector<std::pair<const void*, u32>> numbers;
  for (const s_Slot& slot : Table().slots)
    if (slot.p && slot.kind == kind) numbers.emplace_back(slot.p, SCR_HandleOf(slot.p, kind));
  return numbers;
}

void SCR_GiveNumber(const void* p, u32 kind, u32 number) {
  s_Table& t = Table();
  if (!(number & 0x80000000u) || number == SCR_NOBODY || t.given.contains(number)) return;
  const u32 now = SCR_HandleOf(p, kind);
  if (!now || now == number) return;
  const auto [first, last] = t.places.equal_range(p);
  const auto place = std::find_if(first, last, [&](const auto& at) { return t.slots[at.second].kind == kind; });
  t.given.erase(std::exchange(t.slots[place->second].given, number));
  // Whoever has it by chance gets another one: no script of the saved game can mean him.
  const u32 index = number & 0xfffff;
  if (index < t.slots.size() && Number(t.slots[index], index) == number) t.slots[index].uses++;
  t.given.emplace(number, place->second);
}

void SCR_Refuse(const void* p) {
  SCR_Drop(p);
  Table().places.emplace(p, REFUSED);
}
