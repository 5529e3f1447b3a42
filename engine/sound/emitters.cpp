/*
 * Holds the script emitters in a map ordered by id and lets sounds follow them. Scripts move an
 * emitter, the tick turns the change of position into a speed, and the frequency factor is worked
 * out from that speed. A playing sound's control knows its emitter by id and not by pointer, so it
 * can be released after the emitter is gone. Each emitter owns a sector pointer, which has to be
 * released before its entry is erased.
 */
#include "engine/sound/emitters.h"

#include <algorithm>
#include <map>
#include <memory>

#include "base/clock.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/files/block_fields.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"

namespace {

constexpr float SPEED_OF_SOUND = 340;
constexpr u32 MAX_EMITTERS = 65536;

std::map<u32, std::unique_ptr<c_ScrEmitor>> g_emitters;
u32 g_next_emitter = 1;
u64 g_ticked = 0;

c_ScrEmitor* Make(u32 id, const c_Vector3& pos, i32 value, u32 flags) {
  auto emitter = std::make_unique<c_ScrEmitor>();
  emitter->id = id;
  emitter->pos = pos;
  // Starting both positions alike makes the first measured speed zero instead of a jump from the
  // origin.
  emitter->last_pos = pos;
  emitter->value = value;
  emitter->flags = flags;
  emitter->sector = SNDEXT_CreateSectorPtrWalker(&pos);
  // An entry already under this id would be replaced without releasing its sector, so callers pass
  // only unused ids.
  std::unique_ptr<c_ScrEmitor>& place = g_emitters[id];
  place = std::move(emitter);
  return place.get();
}

void Free(c_ScrEmitor* emitter) { emitter->sector->Release(); }

void FreeAll() {
  for (auto& [id, emitter] : g_emitters) Free(emitter.get());
  g_emitters.clear();
}

// No script repeats a loop that played when the game was saved.
void RestartLoop(c_ScrEmitor* emitter, u32 sound) {
  if (!sound) return;
  emitter->sound = sound;
  const u32 flags =
      SNDS_PLACED | SNDS_PRIO_MOVING_PART | (emitter->flags & SCR_EMITTER_DOPPLER ? u32{SNDS_OWN_FREQ} : 0);
  SNDS_PlaySound(COM_SndExt_GetPlayer(SND_WORLD), sound, COM_SndCtrl_Create(emitter->id, SND_CTRL_EMITTER, 0),
                 SND_CTRL_EMITTER, emitter, flags, emitter->sector, 0);
}

}  // namespace

u32 COM_ScrEmitor_Add(const c_Vector3* pos, i32 value, u32 flags) {
  if (!pos || !IsFinite(*pos) || g_emitters.size() >= MAX_EMITTERS) return 0;
  return Make(g_next_emitter++, *pos, value, flags)->id;
}

c_ScrEmitor* COM_ScrEmitor_Get(u32 id) {
  const auto found = g_emitters.find(id);
  return found == g_emitters.end() ? nullptr : found->second.get();
}

void COM_ScrEmitor_SetPos(c_ScrEmitor* emitter, const c_Vector3* pos) {
  if (!emitter || !pos || !IsFinite(*pos)) return;
  emitter->pos = *pos;
  emitter->sector->Move(*pos);
}

void COM_ScrEmitor_Remove(u32 id) {
  c_ScrEmitor* emitter = COM_ScrEmitor_Get(id);
  if (!emitter) return;
  Free(emitter);
  g_emitters.erase(id);
}

void COM_ScrEmitor_ForgetEndedScripts() {
  std::erase_if(g_emitters, [](const auto& entry) {
    const bool ends = entry.second->maker.HasEnded();
    if (ends) Free(entry.second.get());
    return ends;
  });
}

float COM_ScrEmitor_GetFreqMult(c_ScrEmitor* emitter, const c_Vector3* camera) {
  if (!emitter || !camera) return 1;
  c_Vector3 way = *camera - emitter->pos;
  way.Normalize();
  // Positive while the emitter nears the camera. The cap keeps the divisor below at 34 or more:
  // nearing at 34 m/s gives 340 / 306 = 1.11, leaving at 34 m/s gives 340 / 374 = 0.91.
  const float approach = std::min(emitter->speed.Dot(way), SPEED_OF_SOUND * 0.9f);
  return std::clamp(SPEED_OF_SOUND / (SPEED_OF_SOUND - approach), 0.5f, 2.0f);
}

void COM_ScrEmitors_DoTick() {
  const u64 now = clk::Now();
  const float dt = (now - g_ticked) * 1e-9f;
  // Calls closer than a millisecond change nothing, and the clock mark stays, so their time counts
  // towards the next measurement.
  if (dt < 0.001f) return;
  g_ticked = now;
  for (auto& [id, emitter] : g_emitters) {
    // After a gap of a second or more the distance says little about the present speed, so it
    // counts as standing still.
    emitter->speed = dt < 1 ? (emitter->pos - emitter->last_pos) * (1 / dt) : c_Vector3();
    emitter->last_pos = emitter->pos;
  }
}

void COM_ScrEmitor_ReleaseCheck() {
  if (!g_emitters.empty()) LG(LOG_WARNING, "%d sound emitters were left by the level's scripts", g_emitters.size());
  FreeAll();
  g_next_emitter = 1;
}

void COM_ScrEmitor_Save(const s_SAV_Writer& out) {
  out(NAMED(g_next_emitter));
  out.Each("emitters", g_emitters, [&](const auto& entry) {
    const c_ScrEmitor& e = *entry.second;
    out(NAMED(e.id, e.pos, e.value, e.flags, e.sound));
  });
}

void COM_ScrEmitor_Load(const s_SAV_Reader& in) {
  FreeAll();
  in(NAMED(g_next_emitter));
  in.Each("emitters", [&] {
    u32 id = 0, flags = 0, sound = 0;
    i32 value = 0;
    c_Vector3 pos;
    in(NAMED(id, pos, value, flags, sound));
    if (in.Failed() || !id || COM_ScrEmitor_Get(id) || g_emitters.size() >= MAX_EMITTERS) return;
    RestartLoop(Make(id, pos, value, flags), sound);
  });
  // The map is ordered, so its last key is the largest id: with 9 loaded, the next is at least 10.
  // It must not be 0 either, which means failure to callers.
  if (!g_emitters.empty()) g_next_emitter = std::max(g_next_emitter, g_emitters.rbegin()->first + 1);
  g_next_emitter = std::max(g_next_emitter, 1u);
}
