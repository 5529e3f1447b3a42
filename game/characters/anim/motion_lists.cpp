// Moves by the way they make.
#include <cstring>

#include "base/random.h"
#include "engine/core/log.h"
#include "engine/skeleton/animation_file.h"
#include "game/characters/anim/state_machine.h"

// Sorts animations into two lists by how far their root moves, and picks one at random for a
// wanted distance. Build fills the lists from the database and Choose draws from them.
// GetClassTable finds the class whose lists are to be used when a class has none of its own.
constexpr float NEAR_ENOUGH = 0.15f, ALIKE = 0.4f;
constexpr size_t CHOICES = 5;

void s_GAM_AnimMotionList::Build(u32 anim_class, const s_GAM_AnimMotionDesc* entries, u32 count) {
  for (std::vector<s_Motion>& l : list) l.clear();
  for (u32 i = 0; i < count; i++) {
    const s_GAM_AnimMotionDesc& e = entries[i];
    const s_GAM_AnimDBEntry* const entry = GAM_AnimDB.Get(anim_class, e.number);
    if (!entry || !entry->stream || !entry->stream->data || !entry->stream->data->root) continue;
    const c_Vector3 way = PLT_SKE_RootKey(entry->stream, true) - PLT_SKE_RootKey(entry->stream, false);
    s_Motion motion{e.number, way.Length(), e.reference, {}};
    std::copy(std::begin(e.values), std::end(e.values), motion.values);
    list[e.list ? 1 : 0].push_back(motion);
    LG(LOG_INFO, "FJ[%c%d] ( %2.2f,%2.2f,%2.2f ) dist: %2.2f", 'A' + static_cast<int>(anim_class), i, way.x, -way.z,
       way.y, motion.distance);
  }
}

// Takes the first motion within 0.15 of the distance, then draws among up to five within 0.4 of
// that motion. Asked for 2.0 with 2.1 found first, it draws between 1.7 and 2.5. Without a match
// it returns 0 and leaves the outputs alone.
u32 s_GAM_AnimMotionList::Choose(float distance, int first, u32* reference, float values[3], u32 number) const {
  const auto find = [&](float about, float tolerance, size_t most) {
    std::vector<const s_Motion*> found;
    for (const s_Motion& m : list[first ? 0 : 1])
      if (found.size() < most && (!number || m.number == number) && std::fabs(m.distance - about) < tolerance)
        found.push_back(&m);
    return found;
  };
  const auto nearest = find(distance, NEAR_ENOUGH, 1);
  if (nearest.empty()) return 0;
  // The motion found above matches itself, so this is not empty and the remainder below has a
  // divisor.
  const auto alike = find(nearest[0]->distance, ALIKE, CHOICES);
  const s_Motion& chosen = *alike[static_cast<size_t>(crt_rand()) % alike.size()];
  *reference = chosen.reference;
  std::copy(std::begin(chosen.values), std::end(chosen.values), values);
  return chosen.number;
}

// One step towards a more general class: 11 goes to 1, others to 0, and 0 has nowhere to go, which
// ends the search in GetClassTable.
bool c_GM_pl_anims::NormaliseLinkState(u32* anim_class) {
  if (*anim_class == 0) return false;
  *anim_class = *anim_class == 11 ? 1 : 0;
  return true;
}

const s_GAM_AnimMotionList* c_GM_pl_anims::GetClassTable(const s_GAM_AnimMotionList* lists, u32 anim_class, u32* used) {
  const auto empty = [&](u32 c) { return lists[c].list[0].empty() && lists[c].list[1].empty(); };
  u32 found = anim_class;
  while (empty(found) && NormaliseLinkState(&found)) continue;
  if (empty(found)) found = anim_class;
  if (used) *used = found;
  return &lists[found];
}
