/*
 * Records parent, stand and sight flags of the tree's nodes when a game starts, and writes them
 * back at its end to those nodes that still have an entry.
 */
#include "game/scene/kept_scene.h"

#include <unordered_map>
#include <utility>

#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"

static std::unordered_map<const s_NOD*, s_GAM_KeptNode> kept;

// Entries go by address, so a released node must lose its own before a new node can take that
// address.
static void Forget(s_NOD* nod) { kept.erase(nod); }

void GAM_KeepScene() {
  BES_AddReleaseListener(Forget);
  kept.clear();
  ED_NOD_ForTree(ED_ent_list.root_nod, [](const s_NOD* nod) {
    kept[nod] = {nod->parent, ED_NOD_GetStand(nod), nod->flags & s_GAM_KeptNode::SIGHT};
  });
}

void GAM_RestoreScene() {
  const auto nodes = std::exchange(kept, {});
  ED_NOD_ForTree(ED_ent_list.root_nod, [&nodes](s_NOD* nod) {
    const auto found = nodes.find(nod);
    if (found == nodes.end()) return;
    const s_GAM_KeptNode& was = found->second;
    nod->flags = (nod->flags & ~s_GAM_KeptNode::SIGHT) | was.sight;
    // A node under another parent now gets its flags back but keeps its present stand.
    if (nod->parent == was.parent) ED_NOD_SetStand(nod, was.stand);
  });
}

const s_GAM_KeptNode* GAM_GetKeptNode(const s_NOD* nod) {
  const auto found = kept.find(nod);
  return found == kept.end() ? nullptr : &found->second;
}
