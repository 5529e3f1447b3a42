// A human stands in the way of the AI's plans for his place.
#include "base/random.h"
#include "game/ai/hideout.h"
#include "game/characters/player.h"
#include "game/level/level.h"

void c_GM_player::UpdateHideoutOccupation(float dt) {
  hideout.timer -= dt;
  if (hideout.timer > 0) return;
  hideout.timer = 0.5f + GAM_FRandSym(0.1f);
  if (pos.Dist2(hideout.checked_pos) <= 0.04f) return;
  hideout.checked_pos = pos;
  c_GM_Hideout* const found = GM_entities.FindNearestHideout(pos, 0.7f);
  if (found == hideout.place) return;
  if (hideout.place) hideout.place->Leave(this);
  hideout.place = found ? found->TryOccupy(this) : nullptr;
}
