#include "engine/files/block_fields.h"

#include "engine/scene/node.h"
#include "engine/scene/search.h"

void GAM_SAV_ExtendNod(const s_SAV_Writer& out, s_NOD* nod) {
  const s_NOD* const entity = nod ? BES_GetParentEntity(nod) : nullptr;
  const u32 index = entity ? entity->entity : 0;
  out(index);
  if (index) out(nod->id);
}
