// Places that the local player checks by looking at them.
#include <cmath>
#include <span>
#include <utility>

#include "engine/physics/level_faces.h"
#include "game/ai/groups.h"
#include "game/ai/level/dangers.h"
#include "game/characters/player.h"
#include "game/core/script/sc_records.h"

void s_GM_pl_pcmaintask::SetMainTask(const s_SC_P_PC_MainTask* record) {
  rate = record->rate;
  // The cosine is kept in place of the angle, so that the tick can compare it with a dot product.
  // A radius of 0 means that no other member of the group has to be near.
  radius = record->radius;
  cosine = std::cos(record->half_angle);
}

void s_GM_pl_pcmaintask::DoTick_PcMainTask(float dt) {
  if (rate == 0) return;
  time += dt;
  if (time < 0.5f) return;
  // The time is used up even if a test below fails, so looking done without a companion is not
  // credited later. With a rate of 2 and 0.52 seconds gathered, looked is 1.04.
  const float looked = rate * std::exchange(time, 0);
  c_GM_AiGroup* const group = owner->GetAIGroup();
  s_GM_AiFakeDanger* dangers[32];
  constexpr bool ONLY_OPEN = true;
  const u32 count = group ? group->GetFakeDangersInSphere(dangers, {owner->pos, 0.5f}, ONLY_OPEN) : 0;
  if (!count || (radius > 0 && !group->FindNearestMemberInSphere({owner->pos, radius}, owner))) return;
  c_Vector3 eye, view;
  owner->GetWorldViewPos(&eye);
  owner->GetViewDir(&view);
  for (s_GM_AiFakeDanger* danger : std::span(dangers, count)) {
    const c_Vector3 way = danger->pos - eye;
    // Multiplying by the length saves normalizing way; the view direction has to be a unit vector
    // for this.
    if (way.Dot(view) > cosine * way.Length() && !COL_GetLineCollision(&eye, &way, nullptr, nullptr, nullptr))
      danger->CountDown(looked);
  }
}
