#include "game/ai/groups.h"

#include "engine/files/save_blocks.h"

void s_GM_AiSide::Release() { groups.clear(); }

void s_GM_AiSide::Load(const u8* data, u32* position) {
  groups.clear();
  GAM_SAV_Get(&id, data, position, sizeof id);
  u32 count = 0;
  GAM_SAV_Get(&count, data, position, sizeof count);
  GAM_SAV_Get(ally, data, position, sizeof ally);
  for (u32 i = 0; i < count && !GAM_SAV_ReadFailed(); i++) {
    groups.push_back(std::make_unique<c_GM_AiGroup>());
    groups.back()->side = id, groups.back()->index = i;
    groups.back()->Load(data, position);
  }
}
