// What a character does while nothing threatens it: it stands up, looks about, talks.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/player.h"

namespace {
// Fills the quiet time of a character from DoTick, which runs down its timers and puts the results
// into the shared wish, the places to watch and speech. For a glance, IdleGlance gathers weighted
// sights, takes the heaviest with a clear line and answers with the seconds until the next one,
// which DoTick loads into the timer. Glimpsed characters count even on a walk, scenery does not.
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
  // Scenery weighs about 0.005, whereas a glimpse of level 0.4 at 4 metres weighs 0.4 / 2 = 0.2
  // and wins. The random part varies the order among scenery.
  for (u32 i = 0; i < count; i++) sights->Add({interests[i]->center, 0.1f / (20 + GAM_FRand())});
  for (int i = 0; i < 4; i++)
    sights->Add({eye + c_Vector3{GAM_FRandSym(10), GAM_FRandSym(10), 0}, 0.1f / (20.7f + GAM_FRand())});
}

// The point itself may lie on a wall.
bool IsInClearSight(const c_Vector3& eye, const c_Vector3& point) {
  const float distance = eye.Dist(point);
  // For a point 10 metres off, the line ends at 9.7.
  return AI_IsLineFree(eye, distance > 0.5f ? point - (point - eye) * (0.3f / distance) : point);
}
}  // namespace

float s_GM_pl_ai_peace::IdleGlance() {
  const c_Vector3 eye = owner->GetEye();
  const bool walks = owner->move.IsFollowingWay();
  t_Sights sights;
  for (const s_GM_pl_ai_glimpse& glimpse : owner->situation.glimpses)
    if (glimpse.level > owner->props.glanceLevel)
      sights.Add({glimpse.pos, glimpse.level / std::sqrt(std::max(eye.Dist(glimpse.pos), 0.01f)), glimpse.player});
  if (!walks) AddScenery(eye, &sights);
  if (!sights.count) return 5;

  sights.SortBy([](const s_Sight& sight) { return -sight.weight; });
  const s_Sight* const best = std::find_if(sights.begin(), sights.end(),
                                           [&](const s_Sight& sight) { return IsInClearSight(eye, sight.point); });
  if (best == sights.end()) return 4;

  if (best->glimpsed) {
    const float look = walks ? AI_About(1.4f, 0.4f) : AI_About(3, 0.8f);
    owner->watch_places.Add(best->glimpsed, best->point, 0, look, AI_PLACE_AT_ONCE);
    return walks ? AI_About(4, 1) : look;
  }
  // Three times out of four nothing happens, so idle eyes don't wander without pause.
  if (!AI_OneIn(4)) return 6;
  owner->watch_places.Add(nullptr, best->point, 0, AI_About(1, 0.4f), AI_PLACE_AT_ONCE | AI_PLACE_STANDING);
  return AI_About(10, 2);
}

void s_GM_pl_ai_peace::LookForBodies(float dt, float factor) {
  if ((search_timer -= dt) > 0) return;
  owner->errand.SpecTask_SearchKilled(factor);
  search_timer = AI_About(5, 2);
}

void s_GM_pl_ai_peace::DoTick(float dt) {
  // True on the one tick in which the peace reaches its first second; a timer already running
  // keeps its time.
  if (peace_time < 1 && peace_time + dt >= 1 && stand_up_timer <= 0) stand_up_timer = AI_About(2, 1);
  peace_time += dt;

  const bool moves = owner->move.way_state != AI_WAY_NONE;
  if (!moves && was_moving) {
    glance_timer = 0.3f;
    stand_up_timer = AI_About(2, 1);
  }
  was_moving = moves;
  if (!moves) LookForBodies(dt, 1);

  s_GM_pl_ai_wish& wish = owner->wish;
  // Zero means not armed, so the wish to stand is set once, on the tick in which the timer runs
  // out.
  if (stand_up_timer > 0 && (stand_up_timer -= dt) <= 0) wish.stance = PL_STAND;
  if ((glance_timer -= dt) <= 0) {
    wish.aim = 0;
    wish.lean = 0;
    glance_timer = IdleGlance();
  }

  if (moves) {
    chat_timer = AI_NOT_STARTED;
  } else if (chat_timer == AI_NOT_STARTED) {
    chat_timer = AI_About(25, 10);
  } else if ((chat_timer -= dt) <= 0) {
    owner->Say(AI_SAY_CHATTER);
    chat_timer = 15;
  }
}
