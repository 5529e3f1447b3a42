// Ground that scripts close and open again.
#include <memory>

#include "engine/files/block_fields.h"
#include "engine/script/script.h"
#include "game/ai/level_services.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/core/script/failures.h"

namespace {
struct s_GM_AiBlocker {
  u32 id = 0;
  s_GM_AiObstaclePoly obstacle;
  s_SCR_Maker maker{};
};
struct s_ClosedGround {
  u32 next_id = 1;
  std::vector<std::unique_ptr<s_GM_AiBlocker>> blockers;
};
GM_OfLevel<s_ClosedGround, GM_SavedIn<SAV_AI_BLOCKERS>> ground;

template <class IO>
void Layout(const IO& io) {
  io(NAMED(ground.next_id));
  io.Each(NAMED(ground.blockers), [&](std::unique_ptr<s_GM_AiBlocker>& blocker) {
    if (IO::reading) blocker = std::make_unique<s_GM_AiBlocker>();
    io(NAMED(blocker->id, blocker->obstacle.points));
  });
}
}  // namespace

u32 c_GM_AiBlockers::Add(s_NOD* polygon, const c_Vector3* offset) {
  constexpr size_t MOST = 1000;
  if (ground.blockers.size() >= MOST) {
    GAM_SCR_TellFull("blockers", MOST);
    return 0;
  }
  auto blocker = std::make_unique<s_GM_AiBlocker>();
  if ((offset && !IsFinite(*offset)) || !GM_AIGA_GetPolygonPoints(polygon, &blocker->obstacle.points)) return 0;
  for (c_Vector3& point : blocker->obstacle.points) point += offset ? *offset : c_Vector3{};
  blocker->id = ground.next_id++;
  blocker->obstacle.AddToBoth();
  return ground.blockers.emplace_back(std::move(blocker))->id;
}

bool c_GM_AiBlockers::Remove(u32 id) {
  return std::erase_if(ground.blockers, [id](const auto& blocker) { return blocker->id == id; }) != 0;
}

void c_GM_AiBlockers::ReleaseAll() { ground.blockers.clear(); }
void c_GM_AiBlockers::ForgetEndedScripts() {
  std::erase_if(ground.blockers, [](const auto& blocker) { return blocker->maker.HasEnded(); });
}

void c_GM_AiBlockers::Save(const s_SAV_Writer& out) { Layout(out); }

void c_GM_AiBlockers::Load(const s_SAV_Reader& in) {
  ReleaseAll();
  Layout(in);
  if (in.Failed()) return ground.BeginAnew();
  for (const auto& blocker : ground.blockers) blocker->obstacle.AddToBoth();
}
