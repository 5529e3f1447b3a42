// Areas in which the level script listens for shots.
#include "engine/script/script.h"
#include "game/ai/level/mind_fields.h"
#include "game/ai/level_services.h"
#include "game/characters/player.h"
#include "game/core/script/failures.h"
#include "game/level/level_script.h"

namespace {
struct s_GM_LoudShot {
  s_GM_area area;
  u32 value = 0;
  u32 flags = 0;
  u32 serial = 0;  // values need not be unique
  s_SCR_Maker maker{};
};
GM_OfLevel<std::vector<s_GM_LoudShot>, GM_SavedIn<SAV_LOUD_SHOTS>> records;
u32 last_serial = 0;  // only told apart, never counted

void ShotLayout(const auto& io) {
  io.Each("shots", records, [&](s_GM_LoudShot& record) {
    io(NAMED(record.value));
    io.Area(NAMED(record.area));
  });
}
}  // namespace

void c_GM_LoudShots::Add(const s_GM_area* area, u32 value, u32 flags) {
  constexpr size_t MOST = 1000;
  if (records.size() >= MOST) return GAM_SCR_TellFull("areas where shots are heard", MOST);
  records.push_back({*area, value, flags, ++last_serial});
}

bool c_GM_LoudShots::Remove(u32 value) {
  const auto found = std::ranges::find(records, value, &s_GM_LoudShot::value);
  if (found == records.end()) return false;
  records.erase(found);
  return true;
}

void c_GM_LoudShots::ReleaseAll() { records.clear(); }
void c_GM_LoudShots::ForgetEndedScripts() {
  std::erase_if(records, [](const s_GM_LoudShot& record) { return record.maker.HasEnded(); });
}

// The script may add and remove records whenever it is told: each is looked up anew.
void c_GM_LoudShots::OnShot(const c_Vector3& at, c_GM_player* shooter, u32 kind) {
  const bool by_human = shooter && shooter->IsLocalHuman();
  std::vector<u32> hit;
  for (const s_GM_LoudShot& record : records)
    if ((by_human || !(record.flags & LOUD_SHOT_LOCAL_HUMAN)) && record.area.IsInside(at)) hit.push_back(record.serial);
  for (const u32 serial : hit) {
    const auto record = std::ranges::find(records, serial, &s_GM_LoudShot::serial);
    if (record == records.end()) continue;
    const u32 value = record->value;
    if (!(record->flags & LOUD_SHOT_STAYS)) records.erase(record);
    GM_level_script.OnLoudShot(value, shooter, at, kind);
  }
}

void c_GM_LoudShots::Save(const s_SAV_Writer& out) { ShotLayout(s_GM_AiWriter{out}); }

void c_GM_LoudShots::Load(const s_SAV_Reader& in) {
  ReleaseAll();
  ShotLayout(s_GM_AiReader{in});
  for (s_GM_LoudShot& record : records) record.serial = ++last_serial;
}

void c_GM_LoudShots::SaveFlags(const s_SAV_Writer& out) {
  out.Along("shots", records, [&](const s_GM_LoudShot& record) { out(NAMED(record.flags)); });
}

void c_GM_LoudShots::LoadFlags(const s_SAV_Reader& in) {
  in.Along("shots", records, [&](s_GM_LoudShot& record) { in(NAMED(record.flags)); });
}
