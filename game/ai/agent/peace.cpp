// What a character does while nothing threatens it: it stands up, looks about, talks.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/player.h"

void c_GM_pl_ai::LookForBodies(float dt, float factor) {
  if ((peace.searchTimer -= dt) > 0) return;
  SpecTask_SearchKilled(factor);
  peace.searchTimer = AI_About(5, 2);
}

void c_GM_pl_ai::_DoTick_Peace(float dt) {
  if (peace.peaceTime < 1 && peace.peaceTime + dt >= 1 && peace.standUpTimer <= 0) peace.standUpTimer = AI_About(2, 1);
  peace.peaceTime += dt;

  const bool moves = move.wayState != AI_WAY_NONE;
  if (!moves && peace.wasMoving) peace.glanceTimer = 0.3f, peace.standUpTimer = AI_About(2, 1);
  peace.wasMoving = moves;
  if (!moves) LookForBodies(dt, 1);

  if (peace.standUpTimer > 0 && (peace.standUpTimer -= dt) <= 0) wish.stance = PL_STAND;
  if ((peace.glanceTimer -= dt) <= 0) {
    wish.aim = 0, wish.lean = 0;
    peace.glanceTimer = IdleGlance();
  }

  if (moves) {
    peace.chatTimer = AI_NOT_STARTED;
  } else if (peace.chatTimer == AI_NOT_STARTED) {
    peace.chatTimer = AI_About(25, 10);
  } else if ((peace.chatTimer -= dt) <= 0) {
    Say(AI_SAY_CHATTER);
    peace.chatTimer = 15;
  }
}

namespace {
struct s_Sight {  // something that may be worth a glance
  c_Vector3 point;
  float weight = 0;
  c_GM_player* glimpsed = nullptr;
};
using t_Sights = t_GM_AiTable<s_Sight, 16>;

void AddScenery(const c_Vector3& eye, t_Sights* sights) {
  const s_sphere* interests[t_Sights::capacity];
  u32 count = t_Sights::capacity - sights->count;
  if (count) GM_entities.GetInterestPoints({eye, 1}, interests, &count);
  for (u32 i = 0; i < count; i++) sights->Add({interests[i]->center, 0.1f / (20 + GAM_FRand())});
  for (int i = 0; i < 4; i++)
    sights->Add({eye + c_Vector3{GAM_FRandSym(10), GAM_FRandSym(10), 0}, 0.1f / (20.7f + GAM_FRand())});
}

// The point itself may lie on a wall.
bool IsInClearSight(const c_Vector3& eye, const c_Vector3& point) {
  const float distance = eye.Dist(point);
  return AI_IsLineFree(eye, distance > 0.5f ? point - (point - eye) * (0.3f / distance) : point);
}
}  // namespace

float c_GM_pl_ai::IdleGlance() {
  const c_Vector3 eye = GetEye();
  const bool walks = IsFollowingWay();
  t_Sights sights;
  for (const s_GM_pl_ai_glimpse& glimpse : situation.glimpses)
    if (glimpse.level > props.glanceLevel)
      sights.Add({glimpse.pos, glimpse.level / std::sqrt(std::max(eye.Dist(glimpse.pos), 0.01f)), glimpse.player});
  if (!walks) AddScenery(eye, &sights);
  if (!sights.count) return 5;

  sights.SortBy([](const s_Sight& sight) { return -sight.weight; });
  const s_Sight* const best = std::find_if(sights.begin(), sights.end(),
                                           [&](const s_Sight& sight) { return IsInClearSight(eye, sight.point); });
  if (best == sights.end()) return 4;

  if (best->glimpsed) {
    const float look = walks ? AI_About(1.4f, 0.4f) : AI_About(3, 0.8f);
    watchPlaces.Add(best->glimpsed, best->point, 0, look, AI_PLACE_AT_ONCE);
    return walks ? AI_About(4, 1) : look;
  }
  if (!AI_OneIn(4)) return 6;
  watchPlaces.Add(nullptr, best->point, 0, AI_About(1, 0.4f), AI_PLACE_AT_ONCE | AI_PLACE_STANDING);
  return AI_About(10, 2);
}
