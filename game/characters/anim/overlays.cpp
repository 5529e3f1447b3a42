// Animations played on top of what the body does.
#include <algorithm>

#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/anim/state_machine.h"
#include "game/core/script/sc_records.h"

// Keeps the overlays packed at the front of one array, in the order they were started. Starting
// one appends it, and removing one closes the gap. A name marks an overlay whose stream is
// released with it; a stream without a name is left to others.
constexpr float NOTHING_PLAYS = 0.1f;

static void ReleaseOverlay(c_GM_pl_anims* anims, u32 index) {
  s_GM_pl_overlay* const slots = anims->overlays;
  if (!slots[index].name.empty()) GAM_ANM_Release(slots[index].stream);
  // Shifting keeps the order, and clearing the last slot lets PlayUserAnim rely on defaults for
  // what it does not set, such as the time.
  std::move(slots + index + 1, slots + anims->overlay_count, slots + index);
  slots[--anims->overlay_count] = {};
}

float c_GM_pl_anims::PlayUserAnim(c_ske_stream* stream, float fade_in, float fade_out, float speed, float hold,
                                  const char* name, u32 loop, u32 flags, float end) {
  if (!stream) return NOTHING_PLAYS;
  const float length = GAM_ANIM_PlayLength(stream);
  // When full, an unnamed overlay is not started though its length is still returned; a named one
  // replaces the newest.
  if (overlay_count == OVERLAYS) {
    if (!name) return length;
    ReleaseOverlay(this, OVERLAYS - 1);
  }
  s_GM_pl_overlay& o = overlays[overlay_count++];
  o.stream = stream;
  // With a length of 3, an end of 2 is kept, while 0 or 5 gives 3.
  o.end = end > 0 && end < length ? end : length;
  o.speed = speed;
  o.hold = hold;
  o.fade_in = fade_in;
  o.fade_out = fade_out;
  o.name = name ? name : "";
  o.loop = loop;
  o.flags = flags;
  return length;
}

float c_GM_pl_anims::PlayUserAnimExt(const s_SC_P_Play3pvAnim* record) {
  std::string file = record->file ? record->file : "";
  COM_ReplaceShahes(file.data());
  c_ske_stream* const stream = BF_FileExist(file.c_str()) ? GAM_ANIM_LoadStream(file.c_str()) : nullptr;
  if (!stream) return NOTHING_PLAYS;
  const float length = PlayUserAnim(stream, record->fade_in, record->fade_out, record->speed > 0 ? record->speed : 1, 0,
                                    file.c_str(), 0, record->flag ? u32{PL_OVERLAY_BODY} : 0, record->end);
  // A call with a name is sure to take a slot, so the last one is the overlay just started.
  s_GM_pl_overlay& o = overlays[overlay_count - 1];
  o.time = o.prev_time = record->start;
  o.event_value = record->id;
  o.lead_time = record->lead;
  return length;
}

void c_GM_pl_anims::StopOverlayLoop(const c_ske_stream* stream) {
  // Goes backwards, because a release pulls the later overlays down and a forward walk would skip
  // one.
  for (u32 i = overlay_count; i-- > 0;)
    if (overlays[i].stream == stream) ReleaseOverlay(this, i);
}

void c_GM_pl_anims::RemoveOverlay(u32 loop) {
  // Only the first match goes; a loop of 0 matches overlays that do not repeat.
  for (u32 i = 0; i < overlay_count; i++)
    if (overlays[i].loop == loop) return ReleaseOverlay(this, i);
}

void c_GM_pl_anims::RemoveOverlayExt(u32 event_value) {
  for (u32 i = 0; i < overlay_count; i++)
    if (overlays[i].event_value == event_value) return ReleaseOverlay(this, i);
}

void c_GM_pl_anims::RemoveAllOverlays() {
  while (overlay_count) ReleaseOverlay(this, overlay_count - 1);
}

bool c_GM_pl_anims::HasBlockingOverlay() const {
  return std::any_of(overlays, overlays + overlay_count, [](const auto& o) { return o.flags & PL_OVERLAY_BODY; });
}
