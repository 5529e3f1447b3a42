// Fences to climb over and beams to duck under, on the way to the next point.
#include "engine/scene/barriers.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/barrier_types.h"
#include "game/characters/player.h"

// Outside a crossing `climb` is found anew each tick, while `duck` holds until the next test,
// about 0.15 seconds later.
void s_GM_pl_ai_barrier::DoTick(float dt) {
  if (owner->bar_move.active) return;
  climb = 0;
  climb_timer -= dt;
  c_Vector3 to_target;
  const bool walks = owner->ai->move.GetDirToTarget(&to_target);
  if (walks) LookForBarrier(to_target);
  if (climb || (duck_timer -= dt) > 0) return;
  duck_timer = AI_About(0.15f, 0.02f);
  duck = walks && MustDuck(to_target);
}

void s_GM_pl_ai_barrier::LookForBarrier(const c_Vector3& to_target) {
  const s_sphere around{owner->pos, 0.5f};
  const c_Vector3 ahead = AI_Unit(AI_Flat(to_target));
  int side = 0;
  c_Vector3 near;
  const c_BARANIM* const found = COM_BARANIM_Get(&around, &side, &near, &ahead, 0);
  if (!found) return;
  const s_GM_BarAnimType& type = GM_BarAnimTypes.Get(found->point[side].type);
  if (owner->ai->situation.CountEnemies() && !type.variants.empty() && type.variants[0].restriction) return;

  const c_Vector3 across = side ? found->dir : -found->dir;
  // For 4 seconds after a climb along (1, 0), a crossing along (-1, 0) gives a product of -1 and
  // is refused.
  if (climb_timer > 0 && across.Dot(climb_dir) <= 0) return;
  const c_Vector3 far = near + found->point[1 - side].pos - found->point[side].pos, target = owner->pos + to_target;
  // A crossing must gain ground: the far side has to lie nearer to the target than the near one.
  if (far.DistXY(target) >= near.DistXY(target)) return;
  climb_dir = across;
  climb = 1;
  duck = 0;
  climb_timer = 4;
}

bool s_GM_pl_ai_barrier::MustDuck(c_Vector3 to_target) const {
  constexpr float LOOK_AHEAD = 2, CROUCHED = 0.95f;
  if (to_target.Length() > LOOK_AHEAD) to_target = AI_Unit(to_target) * LOOK_AHEAD;
  const auto is_free = [&](float height) {
    const c_Vector3 from = AI_Raised(owner->pos, height);
    return AI_IsLineFree(from, from + to_target);
  };
  // A beam that blocks only the line at 1.5 gives true. A wall that blocks the crouched line too
  // gives false, as ducking wouldn't get him past it.
  return !(is_free(1.1f) && is_free(1.5f) && is_free(1.8f)) && is_free(CROUCHED);
}
