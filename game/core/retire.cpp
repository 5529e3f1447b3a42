#include "game/core/retire.h"

#include <algorithm>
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

bool GM_IsRetired(const void* object) {
  return std::any_of(retired.begin(), retired.end(), [=](const s_Retired& r) { return r.object == object; });
}

bool GM_Retire(void* object, void (*free)(void*)) {
  if (GM_IsRetired(object)) return false;
  retired.push_back({object, free});
  return true;
}

void GM_FreeRetired() {
  if (SCR_Current()) return;
  while (!retired.empty()) {  // what ends here may end others
    for (const s_Retired& gone : std::exchange(retired, {})) {
      SCR_Drop(gone.object);
      gone.free(gone.object);
    }
  }
  BES_FreeReleasedNodes();
}
