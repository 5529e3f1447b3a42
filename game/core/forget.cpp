/*
 * Passes the news that an object goes away first to each registered keeper and then to the
 * scripts; released scene nodes are reported through a listener.
 */
#include "game/core/forget.h"
#include "game/core/retire.h"

#include <algorithm>
#include <vector>

#include "engine/scene/node.h"
#include "engine/script/gone_objects.h"
#include "engine/script/handles.h"

static std::vector<void (*)(e_GM_Gone, const void*)> keepers;

void GM_Forget(e_GM_Gone kind, const void* object) {
  if (!object) return;
  // Goes by index because a keeper that registers another one here may move the vector.
  for (size_t i = 0; i < keepers.size(); i++) keepers[i](kind, object);
  kind == e_GM_Gone::node || GM_IsRetired(object) ? SCR_Refuse(object) : SCR_Drop(object);
}

void GM_OnForget(void (*forget)(e_GM_Gone, const void*)) {
  if (keepers.empty()) BES_AddReleaseListener([](s_NOD* node) { GM_Forget(e_GM_Gone::node, node); });
  if (std::find(keepers.begin(), keepers.end(), forget) == keepers.end()) keepers.push_back(forget);
}
