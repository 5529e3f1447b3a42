// A human stands in the way of the AI's plans for his place.
#include <algorithm>
#include <span>
#include <utility>

#include "base/random.h"
#include "engine/files/block_fields.h"
#include "engine/physics/level_faces.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/hideout.h"
#include "game/ai/level/dangers.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/level/physics/tesmor.h"
#include "game/players/player.h"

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

void c_GM_player::LoadHideout(const s_SAV_Reader& in) {
  in(hideout.timer, hideout.checked_pos);
  c_GM_Hideout* const found = c_GM_Hideout::LoadRef(in);
  hideout.place = found ? found->TryOccupy(this) : nullptr;
}
