// A character's animations in a saved game. Actions of weapons and overlays without a file of their own end there.
#include <algorithm>
#include <ranges>
#include <span>

#include "engine/files/block_fields.h"
#include "game/characters/anim/database.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/player.h"

namespace {

// Writes a character's animations to a saved game and reads them back. Each layout template names
// its fields once and serves both writer and reader, so the two cannot drift apart; LoadAnimBlock
// has to read the groups in the order SaveAnimBlock writes them. Streams are not stored: they are
// found again through an item's reference or a file name. Loading starts from a cleared state, and
// counts from the file are checked against the fixed arrays.
template <class IO, class T>
void LayoutItem(const IO& io, T& item) {
  io(NAMED(item.flags, item.phase, item.weight, item.place_pos, item.place_rot));
  io(NAMED(item.ref.kind, item.ref.a, item.ref.b, item.ref.id, item.ref.name));
}

// The stream and the previous time are left out, since the loader makes them from the name and the
// time.
template <class IO, class T>
void LayoutOverlay(const IO& io, T& o) {
  io(NAMED(o.time, o.speed, o.fade_in, o.fade_out, o.end, o.hold, o.loop, o.name, o.flags, o.event_value, o.lead_time));
}

template <class IO, class T>
void LayoutVariations(const IO& io, T& anims) {
  io.Record(NAMED(anims.walk_variant), [&](auto& walk) {
    io(NAMED(walk.variant, walk.time, walk.word, walk.special_time, walk.special, walk.base));
  });
  io.Former(sizeof(u32));
  io.Record(NAMED(anims.idle), [&](auto& idle) {
    io(NAMED(idle.variant, idle.word, idle.variant_time, idle.gesture, idle.gesture_timer, idle.gesture_time));
    io(NAMED(idle.pause));
  });
  io(NAMED(anims.overlay_weight, anims.anim_flags, anims.death_anim, anims.coma_state, anims.coma_time));
  io(NAMED(anims.coma_anim, anims.death_at_end));
}

void SaveState(const s_SAV_Writer& out, const s_GM_pl_animstate& state) {
  // Only the items in use are written, so the reader gets the count back by counting them.
  out.Each("items", std::span(state.items, state.count), [&](auto& item) { LayoutItem(out, item); });
  out(NAMED(state.blend, state.blend_speed));
}

}  // namespace

void c_GM_pl_anims::SaveAnimBlock(const s_SAV_Writer& out) const {
  const auto save_state = [&](const s_GM_pl_animstate& state) { SaveState(out, state); };
  // The name is all that can bring a stream back after loading, so overlays without one are not
  // written.
  const auto has_file = [](const s_GM_pl_overlay& o) { return !o.name.empty(); };
  out.Each("sys_anims", std::span(sys_anims, sys_anim_count),
           [&](const s_SystemAnim& anim) { out(NAMED(anim.anim_class, anim.number, anim.file)); });
  out.Record(NAMED(cur_state), save_state);
  out.Each("blend_stack", std::span(blend_stack, stack_count), save_state);
  out.Each("overlays", std::span(overlays, overlay_count) | std::views::filter(has_file),
           [&](const s_GM_pl_overlay& overlay) { LayoutOverlay(out, overlay); });
  LayoutVariations(out, *this);
}

void c_GM_pl_anims::LoadStateItem(s_GM_pl_animitem* out, const s_SAV_Reader& in) {
  LayoutItem(in, *out);
  // Equal phases mean that no time has passed yet, so nothing between them counts as just played.
  out->prev_phase = out->phase;
  // Values from the file are forced into the range that the blending expects.
  out->weight = std::clamp(out->weight, 0.0f, 1.0f);
  out->stream = GetLinkAnim(out->ref);
}

bool c_GM_pl_anims::LoadAnimState(s_GM_pl_animstate* out, const s_SAV_Reader& in) {
  *out = {};
  in.Each("items", [&] {
    // More items than the array holds make the whole reading fail instead of writing past its end.
    if (out->count == PL_STATE_ITEMS) return in.Fail();
    LoadStateItem(&out->items[out->count++], in);
  });
  in(NAMED(out->blend, out->blend_speed));
  out->blend = std::clamp(out->blend, 0.0f, 1.0f);
  return !in.Failed();
}

// Animations whose files have gone are left out.
bool c_GM_pl_anims::LoadAnimBlock(const s_SAV_Reader& in) {
  // Brings the counts back to zero, as everything below appends.
  ReleaseAlive();
  in.Each("sys_anims", [&] {
    s_SystemAnim anim;
    in(NAMED(anim.anim_class, anim.number, anim.file));
    // A bad entry is passed over without failing the load. ANIM_ANY_CLASS itself is a valid class
    // here.
    if (anim.anim_class > ANIM_ANY_CLASS || anim.number >= ANIM_NUMBERS || anim.file.empty()) return;
    // Tested before loading, so no stream is loaded without a slot to keep it.
    if (sys_anim_count == SYSTEM_ANIMS) return in.Fail();
    anim.stream = GAM_ANIM_LoadStream(anim.file.c_str());
    if (anim.stream) sys_anims[sys_anim_count++] = std::move(anim);
  });
  // Comes after the system animations, because items look up their streams while they are read.
  in.Record(NAMED(cur_state), [&](auto& state) { LoadAnimState(&state, in); });
  in.Each("blend_stack",
          [&] { stack_count < STACK ? void(LoadAnimState(&blend_stack[stack_count++], in)) : in.Fail(); });
  in.Each("overlays", [&] {
    s_GM_pl_overlay overlay;
    LayoutOverlay(in, overlay);
    overlay.prev_time = overlay.time;
    overlay.stream = overlay.name.empty() ? nullptr : GAM_ANIM_LoadStream(overlay.name.c_str());
    if (overlay_count == OVERLAYS) return in.Fail();
    if (overlay.stream) overlays[overlay_count++] = std::move(overlay);
  });
  LayoutVariations(in, *this);
  // A missing animation file does not count as a failure. After a real one, what was read so far
  // stays in place.
  return !in.Failed();
}
