/*
 * Reads, writes and fires the events tied to moments of an animation. Loading and saving run each
 * event through the same Layout(), so the two can't disagree on the order of fields. During play
 * FireEvents() finds the events passed since the last step, plays their sounds at the bone and
 * sends those with a surface on to TouchSurface(), which looks for the ground and may add its
 * sound, a particle and a noise that alerts enemies. The table keeps no progress of its own: what
 * fires depends on the times the caller hands in.
 */
#include "game/characters/anim/events.h"
#include "game/ai/alerts.h"

#include <limits>

#include "base/bytes.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/physics/materials.h"
#include "engine/render/particles.h"
#include "engine/skeleton/pose.h"
#include "engine/sound/sectors.h"
#include "game/characters/body/body_sounds.h"
#include "game/characters/player.h"
#include "game/core/view_modes.h"
#include "game/players/who_plays.h"

namespace {
constexpr u32 VERSION = 1;
// Four values of four bytes each; it has to change together with Layout().
constexpr size_t EVENT_SIZE = 16;

// The fields stand in the order of the file.
template <class IO, class T>
void Layout(IO& io, T& event) {
  // The bone goes before the time, unlike in the struct, so records can't be copied whole between
  // file and memory.
  io.Value(event.bone);
  io.Value(event.time);
  io.Value(event.surface);
  io.Value(event.sound);
}

void TouchSurface(c_GM_player& player, u32 event, c_Vector3 at, u32 flags, const void* owner) {
  // Starting a little above the bone finds ground it has sunk into: for a bone at height 1.0 the
  // search runs from 1.2 down to 0.5.
  at.z += 0.2f;
  const c_Vector3 down{0, 0, -0.7f};
  c_Vector3 to_surface;
  const s_COM_ColMat_CharEvent* const touch = COM_ColMat_GetCharEvent(event, &at, &down, &to_surface);
  if (!touch) return;
  at += to_surface;
  const float volume = GM_PL_StepVolume(player);
  GM_PL_PlaySound(player, touch->sound, at, flags, &volume, owner);
  if (touch->particle && flags != PL_SOUND_OWN) PTC_Create_Static(touch->particle, at, 1, 1);
  if (touch->noise == 0) return;
  s_sphere heard{player.pos, touch->noise};
  player.GetWorldBonePos(SKE_NECK, &heard.center);
  c_SNDEXT_SectorPtr* const sector = SNDEXT_CreateSectorPtrStatic(&heard.center);
  AlertEnemiesInSphere(GNT_NOISE_MOTION, &heard, &player, sector);
  sector->Release();
}
}  // namespace

u32 c_ED_ANM_stg::LoadEvents(const char* file) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(file, &bytes)) return 0;
  s_ByteReader in(bytes);
  if (in.U32() != VERSION) {
    COM_message("c_ED_ANM_stg::LoadEvents: unsopported version: %s", file);
    return 0;
  }
  std::vector<s_ED_AnmEvent> loaded(in.Count(EVENT_SIZE));
  for (s_ED_AnmEvent& event : loaded) Layout(in, event);
  const u32 trailing = in.U32();
  if (in.failed) {
    COM_message("c_ED_ANM_stg::LoadEvents: broken file: %s", file);
    return 0;
  }
  // Replaced only after the whole file was read well, which is what keeps the old events when it
  // breaks off half way.
  events = std::move(loaded);
  return trailing;
}

bool c_ED_ANM_stg::SaveEvents(const char* file, u32 trailing) const {
  s_ByteWriter out;
  out.U32(VERSION);
  out.U32(static_cast<u32>(events.size()));
  for (const s_ED_AnmEvent& event : events) Layout(out, event);
  out.U32(trailing);
  FILE* const f = fopen_safe(file, "wb");
  if (f) fwrite_safe(out.bytes.data(), static_cast<u32>(out.bytes.size()), f);
  if (f && fclose_safe(f)) return true;
  COM_message("Cannot save %s", file);
  return false;
}

void c_ED_ANM_stg::Release(c_ED_ANM_stg* table, bool free_table) {
  table->events.clear();
  if (free_table) delete table;
}

void c_ED_ANM_stg::FireEvents(c_GM_player* player, float previous, float current, float length, bool no_wrap) const {
  // Also keeps an animation that stands at 0 from firing its first events on every call, through
  // the shift of `previous` below.
  if (current == previous) return;  // nothing moves
  const bool wraps = !no_wrap && current >= length;
  // The range leaves out its lower end, so an event at exactly 0 would be missed at the start. A
  // wrapping step needs no such help, as its second range reaches below 0.
  if (!wraps && previous == 0) previous = -std::numeric_limits<float>::min();
  // `current` comes in unwrapped. With a length of 2 and a step from 1.9 to 2.1, the plain test
  // takes the end of the loop, and the one shifted by 2 takes events from the begin up to 0.1.
  const auto passed = [&](float time, float shift) { return previous - shift < time && time <= current - shift; };
  const bool own_eyes = player->IsLocalHuman() && GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON;
  const u32 flags = own_eyes ? PL_SOUND_OWN : PL_SOUND_PLACED;
  for (const s_ED_AnmEvent& event : events) {
    // One condition for both ranges, so an event that lies in both still fires once.
    if (!passed(event.time, 0) && !(wraps && passed(event.time, length))) continue;
    c_Vector3 at;
    if (!player->model.skel || !SKE_GetBoneEndLoc(player->model.skel->skelet, event.bone, &at)) continue;
    GM_PL_PlaySound(*player, event.sound, at, flags, nullptr, this);
    if (event.surface) TouchSurface(*player, event.surface, at, flags, this);
  }
}
