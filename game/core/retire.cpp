/*
 * Collects objects that are to go and frees them together later. A list keeps each with its free
 * function, in the order of arrival, and a set of the same addresses answers quickly whether one
 * is going already. GM_FreeRetired empties both, round after round, until freeing brings in
 * nothing new.
 */
#include "game/core/retire.h"

#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/scene/released_nodes.h"
#include "engine/script/handles.h"
#include "engine/script/script.h"

struct s_Retired {
  void* object;
  void (*free)(void*);
};
static std::vector<s_Retired> retired;
static std::unordered_set<const void*> known;  // the same objects

bool GM_IsRetired(const void* object) { return known.contains(object); }

bool GM_Retire(void* object, void (*free)(void*)) {
  // The set decides: an address that is in it already is refused, so it is not listed, and freed,
  // a second time.
  if (!known.insert(object).second) return false;
  retired.push_back({object, free});
  return true;
}

void GM_FreeRetired() {
  // The list stays as it is and waits for the next call.
  if (SCR_Current()) return;
  while (!retired.empty()) {  // what ends here may end others
    // A new object may get the address of a freed one. If the old address stayed in the set,
    // GM_Retire would refuse the new object.
    known = {};
    // The batch is taken out of the list before the loop, because a free function may retire more
    // and so add to the list. If freeing A retires B, B lands in the empty list and goes in the
    // next round.
    for (const s_Retired& gone : std::exchange(retired, {})) {
      // The script side gets the address while the object is still whole; after the next line it
      // points to nothing.
      SCR_Drop(gone.object);
      gone.free(gone.object);
    }
  }
  BES_FreeReleasedNodes();
}
