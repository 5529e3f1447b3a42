#include "engine/script/handles.h"

#include <deque>
#include <random>
#include <unordered_map>
#include <vector>

#include "engine/script/gone_objects.h"

namespace {

// 0x80000000 | uses (11 bits) << 20 | slot (20 bits)
constexpr u32 SLOTS = 0xfffff;  // the last number stays free: SCR_NOBODY must name nothing
constexpr u32 USES = 0x7ff;
constexpr u32 REFUSED = ~0u;  // stands for a slot

struct s_Slot {
  const void* p = nullptr;
  u32 kind = 0;
  u32 uses = 0;
};

struct s_Table {
  std::vector<s_Slot> slots;
  std::deque<u32> free;  // the longest unused first
  std::unordered_multimap<const void*, u32> places;
  // A handle from a saved game should name nothing rather than another object.
  const u32 first_use = std::random_device{}();
};

s_Table& Table() {
  static s_Table* table = new s_Table;  // objects still drop their handles while the program ends
  return *table;
}

u32 Number(const s_Slot& slot, u32 index) { return 0x80000000u | (slot.uses & USES) << 20 | index; }

}  // namespace

u32 SCR_HandleOf(const void* p, u32 kind) {
  if (!p) return 0;
  if (reinterpret_cast<iptr>(p) == -1) return SCR_NOBODY;
  s_Table& t = Table();
  const auto [first, last] = t.places.equal_range(p);
  for (auto i = first; i != last; i++) {
    if (i->second == REFUSED) return 0;
    if (t.slots[i->second].kind == kind) return Number(t.slots[i->second], i->second);
  }
  u32 index = static_cast<u32>(t.slots.size());
  if (!t.free.empty()) {
    index = t.free.front();
    t.free.pop_front();
  } else if (index < SLOTS) {
    t.slots.push_back({nullptr, 0, t.first_use});
  } else {
    return 0;
  }
  s_Slot& slot = t.slots[index];
  slot = {p, kind, slot.uses + 1};
  t.places.emplace(p, index);
  return Number(slot, index);
}

void* SCR_ObjectOf(u32 h, u32 kind) {
  const s_Table& t = Table();
  const u32 index = h & 0xfffff;
  if (!(h & 0x80000000u) || index >= t.slots.size()) return nullptr;
  const s_Slot& slot = t.slots[index];
  return slot.p && slot.kind == kind && Number(slot, index) == h ? const_cast<void*>(slot.p) : nullptr;
}

void SCR_Drop(const void* p) {
  s_Table& t = Table();
  const auto [first, last] = t.places.equal_range(p);
  for (auto i = first; i != last; i++) {
    if (i->second == REFUSED) continue;
    t.slots[i->second].p = nullptr;
    t.free.push_back(i->second);
  }
  t.places.erase(first, last);
}

void SCR_Refuse(const void* p) {
  SCR_Drop(p);
  Table().places.emplace(p, REFUSED);
}
