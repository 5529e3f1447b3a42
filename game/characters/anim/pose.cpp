// Turns states, overlays and weapon actions into the list of animations that the skeleton blends.
#include <algorithm>

#include "engine/core/messages.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/players/player.h"

// Advances overlays and weapon actions and writes everything into the skeleton's list of blends.
// ComposeBlend puts the states first, from the oldest to the current one, then the overlays, then
// the actions; each entry's factor says how much it covers of those before it. The tick methods
// move times and weights on and drop what is over, while ComposeBlend only reads them. Overlays
// and actions copy the entry before them, so the list must not be empty when they are added.
constexpr float GROUP_SPEED = 5;  // per second

namespace {

// Blends follow each other, so what comes later covers a part of what came before.
void TurnWeightsIntoFactors(s_ISKE_Phase* phase, u32 count) {
  float uncovered = 1;
  for (u32 i = count; i-- > 0;) {
    const float weight = phase[i].factor;
    // The first and last keep their weights. For 0.5, 0.3 and 0.2 the middle one becomes 0.3 / 0.8
    // = 0.375, since the last leaves 0.8 uncovered.
    if (i > 0 && i + 1 < count && uncovered > 0) phase[i].factor = weight / uncovered;
    uncovered *= 1 - weight;
  }
}

float GetOverlayFactor(const s_GM_pl_overlay& o) {
  if (o.loop) return 1;
  // The hold counts as time left, so fading out can happen while the last pose stands still. At
  // the end with 0.1 of hold left and a fade of 0.2 the factor is 0.5. In its last tick the hold
  // can fall below zero, hence the maximum below.
  const float left = o.end + o.hold - o.time;
  if (o.time < o.fade_in) return o.time / o.fade_in;
  return left < o.fade_out ? std::max(left, 0.0f) / o.fade_out : 1;
}

// Animations that share a record are added into one pair. The array needs room for every different
// record among the blends, as nothing checks its size here.
void AddUpDown(c_GM_pl_anims::s_UpDownWeight* pairs, u32* count, const s_GAM_AnimUpDown* record, float weight) {
  for (u32 i = 0; i < *count; i++)
    if (pairs[i].record == record) {
      pairs[i].weight += weight;
      return;
    }
  pairs[(*count)++] = {record, weight};
}

}  // namespace

void c_GM_pl_anims::ComposeBlend(c_ISKE* skeleton, s_UpDownWeight* pairs, u32* pair_count) {
  s_ISKE_Phase* const phase = skeleton->phase;
  const s_GAM_AnimUpDown* up_down[SKE_MAX_PHASES];
  u32 count = 0;
  for (u32 s = stack_count + 1; s-- > 0;) {  // oldest first; the current state is the last
    const s_GM_pl_animstate& state = s ? blend_stack[s - 1] : cur_state;
    // The oldest state has nothing beneath it, so it is not scaled by its blend. With an empty
    // stack that is the current state.
    const bool first = s == stack_count;
    const float share = first ? 1 : state.blend;
    const u32 begin = count;
    for (u32 i = 0; i < state.count; i++) {
      const s_GM_pl_animitem& item = state.items[i];
      if (!(item.weight > 0)) continue;
      phase[count] = {item.flags & (PL_ITEM_POS | PL_ITEM_ROT),      item.stream,    item.phase,
                      first && i == 0 ? share : share * item.weight, item.place_pos, item.place_rot};
      const s_GAM_AnimDBEntry* const entry =
          item.ref.kind == PL_ANIM_DATABASE ? FindEntry(item.ref.a, item.ref.b) : nullptr;
      up_down[count++] = entry ? entry->up_down : nullptr;
    }
    TurnWeightsIntoFactors(phase + begin, count - begin);
  }
  for (u32 i = 0; i < count; i++)
    if (phase[i].factor > 1.0001f) COM_message("wrong phase %d calc: %2.5f", i, phase[i].factor);
  // Something has to be there for the code below to copy, so standing is put in at full factor.
  if (!count) {
    phase[0] = {0, GetAnim(0, ANIM_STAND), 0, 1, {}, {}};
    up_down[0] = nullptr;
    count = 1;
  }

  if (pairs && pair_count) {
    *pair_count = 0;
    // Turns factors back into shares of the final pose, from the last to the first. Factors 1,
    // 0.25 and 0.5 give 0.375, 0.125 and 0.5. This comes before the overlays are added, so they do
    // not lower the shares.
    float uncovered = 1;
    float weight[SKE_MAX_PHASES];
    for (u32 i = count; i-- > 0;) {
      weight[i] = phase[i].factor * uncovered;
      uncovered *= 1 - phase[i].factor;
    }
    for (u32 i = 0; i < count; i++)
      if (up_down[i]) AddUpDown(pairs, pair_count, up_down[i], weight[i]);
  }

  // A whole-body item in the current state shuts out overlays and actions alike.
  if (!(cur_state.items[0].flags & PL_ITEM_WHOLE)) {
    for (u32 i = 0; i < overlay_count && count < SKE_MAX_PHASES; i++, count++) {
      // Flags and places carry on from the entry before; only stream, time and factor are the
      // overlay's own.
      phase[count] = phase[count - 1];
      phase[count].stream = overlays[i].stream;
      phase[count].time = overlays[i].time;
      phase[count].factor = GetOverlayFactor(overlays[i]);
    }
    // Has to be set before the actions, which append at this count and raise it.
    skeleton->phase_count = count;
    for (u32 i = 0; i < action_count; i++) AddVariationStreams(actions[i], skeleton);
    return;
  }
  skeleton->phase_count = count;
}

// --- overlays ---

namespace {
// False = it is over.
bool AdvanceOverlay(s_GM_pl_overlay* o, float dt, bool moves) {
  const bool stopped = moves && o->flags & PL_OVERLAY_MOVE_ENDS;
  if (o->time < o->end && !stopped) return true;
  if (o->loop && !stopped) {
    // A time of 2.3 with an end of 2 goes on at 0.3. An end of 0 is kept away from fmod, which
    // would give no number.
    o->time = o->end > 0 ? std::fmod(o->time, o->end) : 0;
    return true;
  }
  o->time = o->end;
  // Without this GetOverlayFactor would go on answering 1, and an overlay stopped by moving would
  // start to repeat again.
  o->loop = 0;
  if (!(o->hold > 0)) return false;
  o->hold -= dt;
  return true;
}
}  // namespace

void c_GM_pl_anims::DoTick_Overlays(float dt, const s_GM_pl_animinput* input) {
  // An overlay is visited once in a tick, so one place for each is enough.
  u32 events[OVERLAYS], event_count = 0;
  u32 flags = 0;
  for (u32 i = 0; i < overlay_count;) {
    s_GM_pl_overlay& o = overlays[i];
    o.prev_time = o.time;
    o.time += dt * o.speed;
    flags |= o.flags;
    const float moment = o.end - o.lead_time;
    // True only in the tick that crosses the moment. With an end of 2 and a lead of 0.5, going
    // from 1.4 to 1.52 sends the event; a loop sends it again on each pass.
    if (o.event_value && o.prev_time < moment && moment <= o.time) events[event_count++] = o.event_value;
    // The index moves on only when the overlay stays, since a removal brings the next one into the
    // same slot.
    if (AdvanceOverlay(&o, dt, input && input->move_keys)) {
      i++;
      continue;
    }
    if (!o.name.empty()) GAM_ANM_Release(o.stream);
    std::move(overlays + i + 1, overlays + overlay_count, overlays + i);
    overlays[--overlay_count] = {};
  }
  // Takes a second from 0 to 1 or back. Overlays that ended in this tick still count.
  overlay_weight = std::clamp(overlay_weight + (flags & PL_OVERLAY_BODY || action_count ? dt : -dt), 0.0f, 1.0f);
  // Scripts are called after the loop, so one that starts or removes overlays does not disturb the
  // walk.
  for (u32 i = 0; i < event_count; i++)
    if (owner->gnt_player && owner->gnt_player->info.script)
      owner->gnt_player->info.script->_Call_Interaction(events[i]);
}

// --- weapon actions ---

u32 s_GM_pl_animaction::FindGroup(i32 number) const {
  // Groups are filled from the front: one without a stream ends the search, and a number out of
  // range ends a group's list.
  for (u32 g = 0; g < GROUPS && groups[g].stream; g++)
    for (u32 listed : groups[g].numbers) {
      if (listed >= ANIM_NUMBERS) break;
      if (i32(listed) == number) return g;
    }
  return NONE;
}

bool s_GM_pl_animaction::Start(i32 number) {
  const u32 found = FindGroup(number);
  if (found == NONE) return false;
  group = found;
  prev_group = NONE;
  time = 0;
  progress = 0.01f;
  // All groups run on one clock, so the first group's length stands for the whole action.
  length = GAM_ANIM_PlayLength(groups[0].stream);
  weight = 1;
  prev_weight = 0;
  return true;
}

void c_GM_pl_anims::AddAction(const s_GM_pl_animaction& action) {
  if (action_count == ACTIONS) return;
  actions[action_count] = action;
  // The slot counts only if some group lists the current animation; otherwise the next action
  // overwrites it.
  if (actions[action_count].Start(GetCurrentAnimId())) action_count++;
}

// False: it is over.
bool c_GM_pl_anims::TickVariation(s_GM_pl_animaction* action, float dt, i32 number) {
  s_GM_pl_animaction& a = *action;
  a.time += dt;
  // An action also ends early, as soon as the body plays an animation that no group lists.
  const u32 found = a.time < a.length ? a.FindGroup(number) : s_GM_pl_animaction::NONE;
  if (found == s_GM_pl_animaction::NONE) return false;
  a.progress = a.fade_in > 0 ? std::min(a.progress + dt / a.fade_in, 1.0f) : 1;
  // A change of group fades over 0.2 seconds: after a tick of 0.05 the new group has 0.25 and the
  // old one, if it was full, 0.75. A group still fading out from an earlier change is dropped.
  if (found != a.group) {
    a.prev_group = a.group;
    a.prev_weight = a.weight;
    a.group = found;
    a.weight = 0;
  }
  a.weight = std::min(a.weight + GROUP_SPEED * dt, 1.0f);
  a.prev_weight = std::max(a.prev_weight - GROUP_SPEED * dt, 0.0f);
  return true;
}

void c_GM_pl_anims::TickVariations(float dt, i32 number) {
  // The test also does the ticking, which works because remove_if calls it exactly once for each
  // action.
  s_GM_pl_animaction* const end = std::remove_if(actions, actions + action_count,
                                                 [&](s_GM_pl_animaction& a) { return !TickVariation(&a, dt, number); });
  action_count = static_cast<u32>(end - actions);
}

void c_GM_pl_anims::AddVariationStreams(const s_GM_pl_animaction& action, c_ISKE* skeleton) {
  const float left = action.length - action.time;
  // With a length of 2 and a fade of 0.2, the time 1.9 gives 0.5.
  const float fade = left < action.fade_out ? left / action.fade_out : 1;
  const auto add = [&](u32 group, float weight) {
    if (!(fade > 0) || !(weight > 0) || group >= s_GM_pl_animaction::GROUPS) return;
    const u32 count = skeleton->phase_count;
    if (!count || count == SKE_MAX_PHASES) return;
    s_ISKE_Phase& phase = skeleton->phase[count] = skeleton->phase[count - 1];
    phase.stream = action.groups[group].stream;
    phase.time = action.time;
    phase.factor = fade * action.progress * weight;
    skeleton->phase_count++;
  };
  // The old group goes first so that the new one covers it.
  add(action.prev_group, action.prev_weight);
  add(action.group, action.weight);
}

// --- life ---

void c_GM_pl_anims::ReleaseAlive() {
  // The states are cleared along with the streams, so no item keeps pointing at an animation
  // released here.
  ReleaseSystemAnims();
  RemoveAllOverlays();
  for (u32 i = 0; i < stack_count; i++) blend_stack[i] = {};
  stack_count = 0;
  cur_state = {};
  anim_input = {};
}
