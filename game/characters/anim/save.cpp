// A character's animations in a saved game. Actions of weapons and overlays without a file of their own end there.
#include <algorithm>

#include "engine/files/save_io.h"
#include "game/characters/anim/database.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/player.h"

namespace {

template <class IO, class T>
void LayoutItem(const IO& io, T& item) {
  io(item.flags, item.phase, item.weight, item.placePos, item.placeRot);
  io(item.ref.kind, item.ref.a, item.ref.b, item.ref.id, item.ref.name);
}

template <class IO, class T>
void LayoutOverlay(const IO& io, T& o) {
  io(o.time, o.weight, o.fadeIn, o.fadeOut, o.end, o.hold, o.loop, o.name, o.flags, o.eventValue, o.leadTime);
}

template <class IO, class T>
void LayoutVariations(const IO& io, T& anims) {
  auto& walk = anims.walkVariant;
  auto& idle = anims.idle;
  u32 owner = 0;
  io(walk.variant, walk.time, walk.word, walk.specialTime, walk.special, walk.base);
  io(owner, idle.variant, idle.word, idle.variantTime, idle.gesture, idle.gestureTimer, idle.gestureTime, idle.pause);
  io(anims.overlayWeight, anims.animFlags, anims.deathAnim, anims.comaState, anims.comaTime, anims.comaAnim);
  io(anims.deathAtEnd);
}

void SaveState(const s_GM_pl_animstate& state) {
  const s_SAV_Writer out;
  out(state.count);
  for (u32 i = 0; i < state.count; i++) LayoutItem(out, state.items[i]);
  out(state.blend, state.blendSpeed);
}

}  // namespace

void c_GM_pl_anims::SaveAnimBlock() const {
  const s_SAV_Writer out;
  out(sysAnimCount);
  for (u32 i = 0; i < sysAnimCount; i++) out(sysAnims[i].animClass, sysAnims[i].number, sysAnims[i].file);
  SaveState(curState);
  out(stackCount);
  std::for_each(blendStack, blendStack + stackCount, SaveState);
  const auto has_file = [](const s_GM_pl_overlay& o) { return !o.name.empty(); };
  out(u32(std::count_if(overlays, overlays + overlayCount, has_file)));
  for (u32 i = 0; i < overlayCount; i++)
    if (has_file(overlays[i])) LayoutOverlay(out, overlays[i]);
  LayoutVariations(out, *this);
}

void c_GM_pl_anims::LoadStateItem(s_GM_pl_animitem* out, const s_SAV_Reader& in) {
  LayoutItem(in, *out);
  out->prevPhase = out->phase;
  out->weight = std::clamp(out->weight, 0.0f, 1.0f);
  out->stream = owner->GetLinkAnim(out->ref);
}

int c_GM_pl_anims::LoadAnimState(s_GM_pl_animstate* out, const s_SAV_Reader& in) {
  *out = {};
  out->count = in.Count(PL_STATE_ITEMS);
  for (u32 i = 0; i < out->count; i++) LoadStateItem(&out->items[i], in);
  in(out->blend, out->blendSpeed);
  out->blend = std::clamp(out->blend, 0.0f, 1.0f);
  return !in.Failed();
}

// Animations whose files have gone are left out.
int c_GM_pl_anims::LoadAnimBlock(const s_SAV_Reader& in) {
  ReleaseAlive();
  for (u32 left = in.Count(SYSTEM_ANIMS); left; left--) {
    s_SystemAnim anim;
    in(anim.animClass, anim.number, anim.file);
    if (anim.animClass > ANIM_ANY_CLASS || anim.number >= ANIM_NUMBERS || anim.file.empty()) continue;
    anim.stream = GAM_ANIM_LoadStream(anim.file.c_str());
    if (anim.stream) sysAnims[sysAnimCount++] = std::move(anim);
  }
  LoadAnimState(&curState, in);
  stackCount = in.Count(STACK);
  for (u32 i = 0; i < stackCount; i++) LoadAnimState(&blendStack[i], in);
  for (u32 left = in.Count(OVERLAYS); left; left--) {
    s_GM_pl_overlay overlay;
    LayoutOverlay(in, overlay);
    overlay.prevTime = overlay.time;
    overlay.stream = overlay.name.empty() ? nullptr : GAM_ANIM_LoadStream(overlay.name.c_str());
    if (overlay.stream) overlays[overlayCount++] = std::move(overlay);
  }
  LayoutVariations(in, *this);
  return !in.Failed();
}
