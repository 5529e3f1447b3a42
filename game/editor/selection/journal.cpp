#include "game/editor/selection/journal.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/desktop/controls.h"
#include "game/core/level_folder.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/modes.h"
#include "game/scene/entity_list.h"
#include "game/scene/lighting.h"

c_ED_scene ED_scene;
u32 ED_CommandGroup;
u32 ED_ReplayDepth;

int ED_IsJournalledType(u32 type) {
  const auto within = [type](u32 first, u32 last) { return type >= first && type <= last; };
  return within(JT_SELECT, JT_DESELECT_SUB) || within(JT_SET_POS, JT_MULT_SCALE_SUB) ||
         within(JT_SET_ROT, JT_ROTATE_AROUND_LOCAL_SUB) || within(JT_MADE, JT_SETTINGS) || ED_IsSelectionWideType(type);
}

int ED_IsSelectionWideType(u32 type) {
  return (type >= JT_SEL_ROTATE_AROUND && type <= JT_SEL_MULT_SCALE) || type == JT_SEL_WORLD_ROT ||
         type == JT_SEL_LOCAL_ROT || type == JT_SEL_ROTATE_AROUND_LOCAL;
}

// Those that stand as before were refused or passed over, and must not be taken back.
static void NoteResults(std::vector<s_ED_Change>* changes) {
  for (s_ED_Change& change : *changes) {
    const s_NOD* nod = ED_SEL_Find(change.name).Node();
    change.after = nod ? ED_NOD_GetStand(nod) : change.before;
  }
  std::erase_if(*changes, [](const s_ED_Change& change) { return change.after == change.before; });
}

u32 c_ED_scene::Add(s_ED_JournalRecord record) {
  const bool only_selects = record.type >= JT_SELECT && record.type <= JT_DESELECT_SUB;
  only_selects ? void(flags |= JF_UI_CHANGED) : MarkChanged();  // no scene file holds what is selected
  if (!ED_IsJournalledType(record.type)) return 0;
  if (!only_selects && record.type != JT_SETTINGS) has_placed = true;
  if (record.changes) NoteResults(&*record.changes);
  record.group = ED_CommandGroup;
  FreeRecords(cursor);
  records.push_back(std::move(record));
  cursor = records.size();
  return flags;
}

void c_ED_scene::Clear() {
  ED_MOUSE_EndDrag();
  flags |= JF_UI_CHANGED;
  MarkSaved();
  FreeRecords(0);
}

void c_ED_scene::FreeRecords(size_t first) {
  records.resize(first);
  cursor = first;
}

void c_ED_scene::Reset() {
  Clear();
  ForgetSettings();
  ED_CommandGroup = 0;
}

void c_ED_scene::ClearUiChanged() { flags &= ~JF_UI_CHANGED; }

void c_ED_scene::MarkSaved() {
  flags &= ~JF_MODIFIED;
  clean_hash = ED_SCN_GetCleanStateHash();
}

void c_ED_scene::MarkChanged() {
  flags |= JF_UI_CHANGED | JF_MODIFIED;
  has_changed = true;
  pulls = EDIT_IsDragged() ? GetFocus() : nullptr;
}

void c_ED_scene::NextGroup() {
  if (!records.empty() && records.back().group == ED_CommandGroup) ED_CommandGroup++;
}

// ---- settings ----

void c_ED_scene::ForgetSettings() {
  memory.reset();
  has_changed = has_placed = false;
}

void c_ED_scene::RememberSettings() {
  memory = ED_MEMORY_Take();
  has_changed = has_placed = false;
}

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
  if (GetFocus() != pulled) pulled = nullptr;
  if ((memory && !has_changed) || ED_MOUSE_IsHeldInView()) return;
  const std::optional<t_ED_SceneMemory> before = std::move(memory);
  const bool placed = has_placed;
  const s_WND* const field = std::exchange(pulls, nullptr);
  RememberSettings();
  if (!before) return;
  std::vector<s_ED_StateChange> changes = ED_MEMORY_Compare(*before, *memory, placed);
  const bool goes_on =
      field && field == pulled && cursor && cursor == records.size() && records.back().type == JT_SETTINGS;
  if (goes_on)
    Append(&records.back().settings, std::move(changes));
  else if (!changes.empty())
    Add({.type = JT_SETTINGS, .node = {changes.front().entity, 0}, .settings = std::move(changes)});
  pulled = field;
  has_changed = false;
}

// Undone as far as that, the number means the deleted entity again.
static bool BringsBack(const s_ED_JournalRecord& record, u32 index) {
  return std::ranges::count(record.parcel.entities, index, &s_ED_Parcel::s_Entity::index) ||
         std::ranges::any_of(record.settings, [index](const s_ED_StateChange& change) {
           return change.entity == index && change.after.is_ground && change.after.settings.empty();
         });
}

void c_ED_scene::ForgetEntity(u32 index) {
  if (memory) memory->erase(index), memory->at(0) = ED_MEMORY_OfScene();  // whose groups have forgotten it
  if (std::ranges::any_of(records, [index](const auto& record) { return BringsBack(record, index); })) return;
  for (s_ED_JournalRecord& record : records) {
    std::erase_if(record.settings, [index](const s_ED_StateChange& change) { return change.entity == index; });
    if (record.node.entity == index) record.node.entity = 0;
    if (record.changes)
      std::erase_if(*record.changes, [index](const s_ED_Change& change) { return change.name.entity == index; });
  }
}

int c_ED_scene::ChangedFromSave() const {
  return ED_SCN_GetCleanStateHash() != clean_hash ? 1 : static_cast<int>(flags & JF_MODIFIED);
}

int ED_SCN_ChangedFromSave() { return ED_scene.ChangedFromSave(); }

// ---- the lighting's share ----

static u64 Weighed(float value, float weight) {
  constexpr float LIMIT = 9e18f;  // still a 64-bit number
  const float product = value * weight;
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
