#include "game/editor/entity_commands.h"

#include "engine/core/messages.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "game/editor/journal.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"

static bool HasNorthstar() {
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* nod = ED_ent_list.GetNod(i); nod && nod->kind == UDK_NORTHSTAR) return true;
  return false;
}

// The new root takes the selected entities in and stands in their middle.
static void GatherSelection(u32 index) {
  c_Vector3 sum;
  u32 n = 0;
  for (const s_ED_SelItem& item : ED_ent_list.selection) {
    const s_NOD* nod = item.nod ? nullptr : ED_ent_list.GetNod(item.entity);
    if (!nod || !nod->pos) continue;
    c_Vector3 at;
    nod->pos->GetWorldPos(&at);
    sum += at, n++;
  }
  if (!n) return;
  ED_ent_list.GetNod(index)->pos->SetPos(sum * (1.0f / static_cast<float>(n)));
  ED_ent_list.SetParentOfSelected(static_cast<i32>(index));
}

u32 ED_CreateEntity(u32 kind, u32 index, u32 extra) {
  if (kind == ENT_NORTHSTAR && HasNorthstar()) return COM_message("ERROR: Northstar already in scene."), 0;
  index = ED_ent_list.AllocEntity(index);
  if (!index) return 0;
  if (!ED_ent_list.ent[index]->Create(index, kind, nullptr, extra)) {
    ED_ent_list.DeleteEntity(index);
    return 0;
  }
  if (ED_ReplayDepth || kind == ENT_WORLD_SECTOR) return index;
  if (kind == ENT_HIERARCHY_DUMMY)
    GatherSelection(index);
  else
    ED_ENT_PlaceAheadOfCamera(index);
  ED_ent_list.DeselectAll();
  ED_ent_list.Select({index, nullptr});
  ED_ent_list.MakeUniqueName(index);
  return index;
}

void c_ED_ent_list::UnparentChildrenOf(s_NOD* nod) {
  for (size_t i = 0; i < nod->children.size();) {
    s_NOD* child = nod->children[i];
    if (!(child->flags & NF_ENTITY)) {
      i++;
      continue;
    }
    if (child->pos) {
      const c_Matrix world = *child->pos->GetWorldMatrixPtr();
      child->pos->SetParent(nullptr);
      BES_POS_FillMoveFromMatrix(child->pos, &world);
    }
    BES_NOD_SetParent(child, root_nod);
  }
}
