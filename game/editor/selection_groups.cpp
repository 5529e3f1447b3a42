#include "game/editor/selection_groups.h"

#include "engine/scene/node.h"
#include "game/scene/entity_list.h"

c_ED_SelGroupList ED_sel_groups;

void c_ED_SelGroupList::ClearMemberFlag() {
  for (const s_ED_SelGroup& group : groups)
    for (s_NOD* nod : group.Nodes()) nod->flags &= ~NF_HIERARCHY_OFF;
}
