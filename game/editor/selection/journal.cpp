/*
 * Gathers what the designer does into steps that can be undone, and tells whether the scene
 * differs from its saved state. Add collects records in `under_way`; RecordSettings then compares
 * the scene with `memory`, the state remembered before, and stores the difference with these
 * records as one step. `cursor` counts the steps that stand, and a new step drops those behind it.
 * Changes reported through MarkChanged set `has_changed`, without which no comparison is made once
 * there is a `memory`.
 */
#include "game/editor/selection/journal.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/desktop/controls.h"
#include "game/editor/selection/selection.h"
#include "game/editor/test_game.h"
#include "game/editor/view/modes.h"
#include "game/scene/lighting.h"

c_ED_scene ED_scene;
u32 ED_ReplayDepth;

bool ED_IsJournalledType(u32 type) {
  // Both ends count, so the order of the record types matters: a new one is journalled only inside
  // one of these ranges or those of ED_IsSelectionWideType.
  const auto within = [type](u32 first, u32 last) { return type >= first && type <= last; };
  return within(JT_SELECT, JT_DESELECT_SUB) || within(JT_SET_POS, JT_MULT_SCALE_SUB) ||
         within(JT_SET_ROT, JT_ROTATE_AROUND_LOCAL_SUB) || within(JT_MADE, JT_SETTINGS) || ED_IsSelectionWideType(type);
}

bool ED_IsSelectionWideType(u32 type) {
  return (type >= JT_SEL_ROTATE_AROUND && type <= JT_SEL_MULT_SCALE) || type == JT_SEL_WORLD_ROT ||
         type == JT_SEL_LOCAL_ROT || type == JT_SEL_ROTATE_AROUND_LOCAL;
}

static bool OnlySelects(const s_ED_JournalRecord& record) {
  return record.type >= JT_SELECT && record.type <= JT_DESELECT_SUB;
}

u32 c_ED_scene::Add(const s_ED_JournalRecord& record) {
  if (ED_ReplayDepth) return 0;
  if (OnlySelects(record))
    flags |= JF_UI_CHANGED;  // no scene file holds what is selected
  else
    MarkChanged();
  // By now the scene is marked as changed, so a type that isn't journalled still leads to a
  // comparison.
  if (!ED_IsJournalledType(record.type)) return 0;
  under_way.records.push_back(record);
  return flags;
}

void c_ED_scene::Clear() {
  ED_MOUSE_EndDrag();
  flags |= JF_UI_CHANGED;
  MarkSaved();
  steps.clear();
  light_states.clear();
  light_state = saved_light = 0;
  left_data.clear();
  former_data.clear();
  cursor = 0;
  under_way = {};
}

void c_ED_scene::Reset() {
  Clear();
  ForgetSettings();
}

void c_ED_scene::ClearUiChanged() { flags &= ~JF_UI_CHANGED; }

void c_ED_scene::MarkSaved() {
  flags &= ~JF_MODIFIED;
  saved_light = light_state;
  clean_hash = ED_SCN_GetCleanStateHash();
}

void c_ED_scene::MarkChanged() {
  const s_WND* const field = EDIT_IsDragged() ? GetFocus() : nullptr;
  // Has to read the flag before the next line sets it. During one drag of a field only its first
  // change gets here, so `was_modified` tells how things stood before the drag.
  if (field && field != pulls && field != pulled) was_modified = flags & JF_MODIFIED;
  flags |= JF_UI_CHANGED | JF_MODIFIED;
  changes++;
  has_changed = true;
  pulls = field;
}

// ---- steps ----

void c_ED_scene::ForgetSettings() {
  flags |= JF_UI_CHANGED;
  memory.reset();
  has_changed = false;
}

void c_ED_scene::TakeBack() {
  if (!memory) return;
  const s_ED_Unrecorded unrecorded;
  const std::vector<s_ED_StateChange> since = ED_MEMORY_Compare(*memory, ED_MEMORY_Take());
  if (!since.empty()) ED_MEMORY_Restore(since, &s_ED_StateChange::after, &s_ED_StateChange::before, &*memory);
  under_way = {};
  has_changed = false;
}

void c_ED_scene::RememberScene() {
  memory = ED_MEMORY_Take();
  has_changed = false;
}

// Keeps the first `before` and the latest `after` of an entity: 1 to 2, then 2 to 5, leaves 1 to
// 5, so the step goes back to 1.
static void Append(std::vector<s_ED_StateChange>* step, std::vector<s_ED_StateChange> changes) {
  for (s_ED_StateChange& change : changes) {
    const auto found = std::ranges::find(*step, change.entity, &s_ED_StateChange::entity);
    if (found == step->end())
      step->push_back(std::move(change));
    else
      found->after = std::move(change.after);
  }
}

void c_ED_scene::RecordSettings() {
  if (ED_TESTGAME_PlaysScene()) return;  // what it does to the scene is taken back
  if (GetFocus() != pulled) pulled = nullptr;
  s_ED_Step step = std::exchange(under_way, {});
  const s_WND* const field = std::exchange(pulls, nullptr);
  if (!memory || has_changed) {
    const std::optional<t_ED_SceneMemory> before = std::move(memory);
    RememberScene();
    if (before) step.changes = ED_MEMORY_Compare(*before, *memory);
  }
  // What was refused, or came to nothing, is no step.
  if (step.changes.empty()) std::erase_if(step.records, [](const auto& record) { return !OnlySelects(record); });
  // True of an empty list as well, so changes that came without a record count as unnamed and get
  // a JT_SETTINGS below, which names the first changed entity.
  const bool is_named = !std::ranges::all_of(step.records, OnlySelects);
  if (!step.changes.empty() && !is_named)
    step.records.push_back({.type = JT_SETTINGS, .node = {step.changes.front().entity, 0}});
  step.selected_before = std::exchange(selected, ED_SEL_Names());
  step.selected_after = selected;
  if (step.records.empty()) return;
  if (step.changes.empty() && cursor < steps.size()) return;  // who only selects can still redo
  // A field that is still being dragged adds to its last step, but only when no steps are undone
  // at the moment and no named command came with the change.
  const bool goes_on = field && field == pulled && cursor && cursor == steps.size() && !is_named;
  pulled = field;
  if (goes_on) return Append(&steps.back().changes, std::move(step.changes));
  // Drops what was undone: of 5 steps with the cursor at 3 two go, and the new one is the fourth.
  steps.resize(cursor);
  steps.push_back(std::move(step));
  cursor = steps.size();
}

bool c_ED_scene::ChangedFromSave() const { return ED_SCN_GetCleanStateHash() != clean_hash || (flags & JF_MODIFIED); }

bool ED_SCN_ChangedFromSave() { return ED_TESTGAME_IsAside() ? ED_TESTGAME_HasUnsaved() : ED_scene.ChangedFromSave(); }

// ---- the lighting's share ----

static u64 Weighed(float value, float weight) {
  constexpr float LIMIT = 9e18f;  // still a 64-bit number
  const float product = value * weight;
  // Converting a float outside the range of i64 is undefined, hence the clamp, and NaN passes
  // through a clamp, hence the test. Negative numbers wrap into u64.
  return std::isnan(product) ? 0 : static_cast<u64>(static_cast<i64>(std::clamp(product, -LIMIT, LIMIT)));
}

static u64 Weighed(c_Vector3 v, c_Vector3 weight) {
  return Weighed(v.x, weight.x) + Weighed(v.y, weight.y) + Weighed(v.z, weight.z);
}

u64 ED_SCN_GetCleanStateHash() {
  const s_ED_SceneLight& set = ED_scene_light;
  const auto with_sign = [](u32 product) { return static_cast<u64>(static_cast<i32>(product)); };
  return Weighed(set.light.colour1, {255, 21343, 544545}) + Weighed(set.light.colour2, {34254, 1234555, 39478344.0f}) +
         Weighed(set.light.dir, {47656544.0f, 378555552.0f, 30494344.0f}) + with_sign(set.fog.on * 2349755) +
         set.fog.colour * 2333 + Weighed(set.fog.start, 23232) + Weighed(set.fog.end, 288584) +
         with_sign(set.fog.switch2 * 97348755) + set.aux_colour * 955 + Weighed(set.aux1, 435894848.0f) +
         Weighed(set.aux2, 38444) + Weighed(set.far_clip, 12345);
}
