// A character's animations in a saved game. Actions of weapons and overlays without a file of their own end there.
#include <algorithm>

#include "engine/files/block_fields.h"
#include "game/characters/anim/database.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/player.h"

namespace {

template <class IO, class T>
void LayoutItem(const IO& io, T& item) {
  io(item.flags, item.phase, item.weight, item.place_pos, item.place_rot);
  io(item.ref.kind, item.ref.a, item.ref.b, item.ref.id, item.ref.name);
}

template <class IO, class T>
void LayoutOverlay(const IO& io, T& o) {
  io(o.time, o.speed, o.fade_in, o.fade_out, o.end, o.hold, o.loop, o.name, o.flags, o.event_value, o.lead_time);
}

template <class IO, class T>
void LayoutVariations(const IO& io, T& anims) {
  auto& walk = anims.walk_variant;
  auto& idle = anims.idle;
  u32 owner = 0;
  io(walk.variant, walk.time, walk.word, walk.special_time, walk.special, walk.base);
  io(owner, idle.variant, idle.word, idle.variant_time, idle.gesture, idle.gesture_timer, idle.gesture_time,
     idle.pause);
  io(anims.overlay_weight, anims.anim_flags, anims.death_anim, anims.coma_state, anims.coma_time, anims.coma_anim);
  io(anims.death_at_end);
}

void SaveState(const s_SAV_Writer& out, const s_GM_pl_animstate& state) {
  out(state.count);
  for (u32 i = 0; i < state.count; i++) LayoutItem(out, state.items[i]);
  out(state.blend, state.blend_speed);
}

}  // namespace

void c_GM_pl_anims::SaveAnimBlock(const s_SAV_Writer& out) const {
  out(sys_anim_count);
  for (u32 i = 0; i < sys_anim_count; i++) out(sys_anims[i].anim_class, sys_anims[i].number, sys_anims[i].file);
  SaveState(out, cur_state);
  out(stack_count);
  for (u32 i = 0; i < stack_count; i++) SaveState(out, blend_stack[i]);
  const auto has_file = [](const s_GM_pl_overlay& o) { return !o.name.empty(); };
  out(u32(std::count_if(overlays, overlays + overlay_count, has_file)));
  for (u32 i = 0; i < overlay_count; i++)
    if (has_file(overlays[i])) LayoutOverlay(out, overlays[i]);
  LayoutVariations(out, *this);
}

void c_GM_pl_anims::LoadStateItem(s_GM_pl_animitem* out, const s_SAV_Reader& in) {
  LayoutItem(in, *out);
  out->prev_phase = out->phase;
  out->weight = std::clamp(out->weight, 0.0f, 1.0f);
  out->stream = GetLinkAnim(out->ref);
}

bool c_GM_pl_anims::LoadAnimState(s_GM_pl_animstate* out, const s_SAV_Reader& in) {
  *out = {};
  out->count = in.Count(PL_STATE_ITEMS);
  for (u32 i = 0; i < out->count; i++) LoadStateItem(&out->items[i], in);
  in(out->blend, out->blend_speed);
  out->blend = std::clamp(out->blend, 0.0f, 1.0f);
  return !in.Failed();
}

// Animations whose files have gone are left out.
bool c_GM_pl_anims::LoadAnimBlock(const s_SAV_Reader& in) {
  ReleaseAlive();
  for (u32 left = in.Count(SYSTEM_ANIMS); left; left--) {
    s_SystemAnim anim;
    in(anim.anim_class, anim.number, anim.file);
    if (anim.anim_class > ANIM_ANY_CLASS || anim.number >= ANIM_NUMBERS || anim.file.empty()) continue;
    anim.stream = GAM_ANIM_LoadStream(anim.file.c_str());
    if (anim.stream) sys_anims[sys_anim_count++] = std::move(anim);
  }
  LoadAnimState(&cur_state, in);
  stack_count = in.Count(STACK);
  for (u32 i = 0; i < stack_count; i++) LoadAnimState(&blend_stack[i], in);
  for (u32 left = in.Count(OVERLAYS); left; left--) {
    s_GM_pl_overlay overlay;
    LayoutOverlay(in, overlay);
    overlay.prev_time = overlay.time;
    overlay.stream = overlay.name.empty() ? nullptr : GAM_ANIM_LoadStream(overlay.name.c_str());
    if (overlay.stream) overlays[overlay_count++] = std::move(overlay);
  }
  LayoutVariations(in, *this);
  return !in.Failed();
}
