// A game plays with the scene's own nodes: it steers wheels, aims guns, and its scripts move and hide things. At its
// end the scene is as it was, for the editor, the same mission once more, and a saved game, which holds what had
// changed.
#pragma once

#include "base/types.h"
#include "engine/scene/node.h"
#include "game/scene/entity_commands.h"

struct s_GAM_KeptNode {
  static constexpr u32 SIGHT = NF_NOT_RENDERED | NF_HIERARCHY_OFF;  // flags that scripts set

  const s_NOD* parent;  // only compared
  s_ED_Stand stand;
  u32 sight;
};

void GAM_KeepScene();                                 // before a game starts
void GAM_RestoreScene();                              // nothing without a game before
const s_GAM_KeptNode* GAM_GetKeptNode(const s_NOD*);  // as the running game has found it; null: it has come since
