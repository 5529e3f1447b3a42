#include "game/editor/test_game.h"

#include <unordered_map>
#include <utility>

#include "game/editor/selection/journal.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"

namespace {

struct s_Kept {
  const s_NOD* parent;  // only compared
  s_ED_Stand stand;
  u32 not_rendered;
};
std::unordered_map<s_NOD*, s_Kept> kept;

}  // namespace

void ED_TESTGAME_KeepScene() {
  ED_scene.RecordSettings();
  kept.clear();
  ED_NOD_ForTree(ED_ent_list.root_nod, [](s_NOD* nod) {
    kept[nod] = {nod->parent, ED_NOD_GetStand(nod), nod->flags & NF_NOT_RENDERED};
  });
}

void ED_TESTGAME_RestoreScene() {
  if (kept.empty()) return;
  for (const auto& [nod, was] : std::exchange(kept, {})) {
    nod->flags = (nod->flags & ~NF_NOT_RENDERED) | was.not_rendered;
    if (nod->parent == was.parent) ED_NOD_SetStand(nod, was.stand);
  }
  ED_scene.ForgetSettings();
}

void ED_TESTGAME_Forget(s_NOD* nod) { kept.erase(nod); }
