/*
 * Takes a snapshot of the scene as bytes and lists for each entity, finds the differences between
 * two snapshots, and carries the live scene from one side of such differences to the other.
 * ED_MEMORY_Take fills the map, with the scene's own data under 0, ED_MEMORY_Compare makes the
 * changes, and ED_MEMORY_Restore applies them in either direction. The work is done by c_Restoring
 * in fixed phases: work out places, remove, make, hang, then load contents. Rooms come last, when
 * the memory already holds the new side.
 */
#include "game/editor/selection/scene_memory.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <set>
#include <unordered_map>

#include "base/numbers.h"
#include "engine/core/text_helpers.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/waypoints.h"
#include "game/core/level_folder.h"
#include "game/editor/menu_entry.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/editor_tools/camera_editor/editor.h"
#include "game/editor_tools/lightmaps_page.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/lighting.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/scene/scenes.h"

namespace {

// Runs a writer that expects a FILE against a buffer in memory and returns what it wrote. If the
// stream can't be opened the result is empty, which for the nodes of an entity would read as "does
// not exist".
template <class WRITE>
std::vector<u8> Written(const WRITE& write) {
  char* text = nullptr;
  size_t size = 0;
  FILE* const file = open_memstream(&text, &size);
  if (!file) return {};
  write(file);
  // Text and size are only valid once the stream is flushed or closed, so closing comes before the
  // copy. The buffer then belongs to the caller and has to be freed.
  fclose(file);
  std::vector<u8> bytes(text, text + size);
  free(text);
  return bytes;
}

// ---- the scene's own ----

template <class IO, class T>
void LayoutScene(IO& io, T& state) {
  // Reader and writer both go through this template, so the order of the fields can't differ
  // between them.
  io.Value(state.bitmap_scale);
  io.Value(state.detail_level);
}

// ReadScene takes these blocks back in exactly this order and without any tags between them; a
// block added here has to be added there at the same place.
void WriteScene(FILE* file) {
  ED_SCS_Write(file);
  ED_SCN2_Save_SelGroups(file, false);
  ED_SCN2_Save_MpGameTypes(ED_mp_game_types.get(), file);
  ED_SCN2_Save_RespawnGroups(file);
  ED_SCN2_Save_Water(file);
  s_ByteWriter out;
  out.U32(ED_scene.light_state);
  out.TextZ(GAM_loaded_file);  // whose data folder that is
  out.TextZ(GAM_sub_level);
  out.TextZ(ED_scene_state.description);
  out.TextZ(ED_menu_name);
  LayoutScene(out, ED_scene_state);
  CAM_WriteLines(&out);
  SCO_Write(out, file);
}

void ReadScene(const std::vector<u8>& bytes) {
  s_ByteReader in(bytes);
  const u32 behind = COM_REN_GetBackgroudFogColor();  // belongs to the background's node
  // The loader works on the raw bytes and returns how many it used, so the reader is moved on by
  // that number before the next block.
  in.Skip(ED_SCS_Load(nullptr, bytes.data(), static_cast<u32>(bytes.size()), nullptr));
  COM_REN_SetBackgroudFogColor(behind);
  ED_SCN2_Load_SelGroups(in, true);
  ED_SCN2_Load_MpGameTypes(in);
  ED_SCN2_Load_RespawnGroups(in);
  ED_SCN2_Load_Water(in);
  const u32 light = in.U32();
  // Both names are read in any case to keep the reader in step, even when the level is another
  // one. The sub level is switched only within the same level, after everything has been read.
  const bool is_same_level = in.TextZ() == GAM_loaded_file;
  const std::string sub_level = in.TextZ();
  ED_scene_state.description = in.TextZ();
  ED_menu_name = in.TextZ();
  LayoutScene(in, ED_scene_state);
  CAM_RestoreLines(in);
  if (is_same_level && sub_level != GAM_sub_level) GAM_UseSubLevel(sub_level);
  ED_LM_RestoreLight(light);
}

// ---- entities ----

// Returns the part that held it. If that is gone, it hangs on the whole model; if that is gone too, on the scene.
s_NOD* FindHolder(const s_NodRef& ref) {
  s_NOD* const part = ref.id ? ED_ent_list.GetSubEntity(ref.entity, ref.id) : nullptr;
  s_NOD* const whole = ref.entity ? ED_ent_list.GetNod(ref.entity) : nullptr;
  return part ? part : whole ? whole : ED_ent_list.root_nod;
}

// Goes down through the entity's own parts but stops at each other entity, so only those directly
// attached are listed; what hangs on them is in their own lists.
void CollectBelow(const s_NOD* nod, std::vector<u32>* below) {
  for (const s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY))
      CollectBelow(child, below);
    else if (!ED_AIARRAY_IsBeingDrawn(child->entity))
      below->push_back(child->entity);
}

// Only the slots that hold entities are refilled; parts stay where they are. With children part,
// 5, 3 and the order 3, 5 the result is part, 3, 5.
void PutInOrder(s_NOD* nod, const std::unordered_map<u32, size_t>& places) {
  std::vector<s_NOD*> entities;
  for (s_NOD* child : nod->children)
    if (child->flags & NF_ENTITY)
      entities.push_back(child);
    else
      PutInOrder(child, places);
  std::ranges::stable_sort(entities, {}, [&](const s_NOD* root) {
    const auto place = places.find(root->entity);
    // An entity that the list doesn't know gets a rank behind all known ones, and the stable sort
    // keeps such entities in their present order.
    return place == places.end() ? places.size() : place->second;
  });
  auto next = entities.begin();
  for (s_NOD*& child : nod->children)
    if (child->flags & NF_ENTITY) child = *next++;
}

void PutInOrder(s_NOD* nod, const std::vector<u32>& below) {
  std::unordered_map<u32, size_t> places;
  for (size_t i = 0; i < below.size(); i++) places[below[i]] = i;
  PutInOrder(nod, places);
}

// ---- from one state to another ----

// What something else has moved since stays moved by that.
s_ED_Stand Moved(s_ED_Stand now, const s_ED_Stand& from, const s_ED_Stand& to) {
  // The exact target is returned when nothing else moved it, so repeated undoing and redoing adds
  // no rounding errors.
  if (now == from) return to;
  // Only the difference is applied. If the step went from 4 to 10 and the entity now stands at 12,
  // undoing it gives 12 + (4 - 10) = 6. Scales work the same way with a ratio in place of a
  // difference.
  now.position += to.position - from.position;
  now.rotation += to.rotation - from.rotation;
  for (int i = 0; i < 3; i++) now.scale[i] *= Ratio(to.scale[i], from.scale[i], 1);
  return now;
}

// One pass over a list of changes. The two member pointers choose the sides, so undoing and
// redoing run the same code with `before` and `after` swapped. The list is held by reference and
// must outlive the object.
class c_Restoring {
 public:
  c_Restoring(const std::vector<s_ED_StateChange>& all, s_ED_State s_ED_StateChange::*from_side,
              s_ED_State s_ED_StateChange::*to_side)
      : changes(all), from(from_side), to(to_side) {
    // The set has to be complete before Prepare runs, since Leave asks whether an entity has a
    // change of its own that may come later in the list.
    for (const s_ED_StateChange& change : changes) changed.insert(change.entity);
  }

  void Run() {
    // Each phase finishes for all changes before the next begins: Prepare reads stands and holders
    // that Remove destroys, Hang needs every holder to have been made, and Set orders children
    // that must already hang in place.
    for (const s_ED_StateChange& change : changes) Prepare(change);
    for (const u32 index : leaving) Remove(index);
    for (const s_ED_StateChange& change : changes) Make(change);
    Hang();
    for (const s_ED_StateChange& change : changes) Set(change);
    rooms.Update();
    COM_WAY_RecalculateLengths();
  }

 private:
  struct s_Place {
    s_NodRef holder;
    s_ED_Stand stand;
  };

  // Decides whether the living entity can be kept and only reloaded. Another kind or model file,
  // or a wanted state that doesn't exist, means that it has to go.
  static bool IsThat(const s_NOD* root, const s_ED_State& state) {
    return state.Exists() && root->kind == state.kind &&
           COM_TXT_strings_same(ED_ent_list.Get(root->entity)->bes.c_str(), state.model.c_str());
  }

  void Prepare(const s_ED_StateChange& change) {
    const s_NOD* const root = ED_ent_list.GetNod(change.entity);
    const s_ED_State &was = change.*from, &wanted = change.*to;
    // Only an entity that lives now and existed on the old side keeps later movements; one that
    // has to be made anew takes the remembered stand as it is. The scene, number 0, has no place.
    if (change.entity && wanted.Exists())
      places[change.entity] = {
          wanted.holder, root && was.Exists() ? Moved(ED_NOD_GetStand(root), was.stand, wanted.stand) : wanted.stand};
    if (!root) return;
    rooms.Collect(ED_ent_list.GetNod(change.entity));
    if (!IsThat(root, wanted)) Leave(root);
  }

  // An entity that hangs on it without being changed itself comes back to it, if it comes back.
  void Leave(const s_NOD* root) {
    leaving.push_back(root->entity);
    std::vector<u32> below;
    CollectBelow(root, &below);
    // Entities with their own change are left out, because Prepare gives them the wanted place and
    // this would overwrite it with the present one.
    for (const u32 index : below)
      if (const s_NOD* other = ED_ent_list.GetNod(index); !changed.contains(index))
        places[index] = {ED_MEMORY_GetHolder(other), ED_NOD_GetStand(other)};
  }

  // Areas of the AI's ground and their corners would take each other along.
  static void Remove(u32 index) {
    s_NOD* const root = ED_ent_list.GetNod(index);
    if (root->kind == UDK_AIA_VERTEX) root->value = 0;
    if (s_AIA_PolyData* area = ED_AIARRAY_GetPoly(root)) area->vertices.clear();
    ED_ent_list.DeleteEntity(index);
  }

  void Make(const s_ED_StateChange& change) {
    const s_ED_State& wanted = change.*to;
    // A node that is still there passed IsThat and is kept. New ones are made under their old
    // number, so that holders and lists naming it stay right.
    if (!change.entity || !wanted.Exists() || ED_ent_list.GetNod(change.entity)) return;
    if (ED_SCN2_Make_Entity(wanted.nodes, change.entity, wanted.model, false)) made.insert(change.entity);
  }

  // All leave their old holders first: two may have changed places.
  void Hang() {
    // An entity that didn't come back has no node to hang, and ED_MEMORY_Hang uses the node
    // without a check.
    std::erase_if(places, [](const auto& place) { return !ED_ent_list.GetNod(place.first); });
    // If A hung on B and now B shall hang on A, hanging B at once would close a ring. So
    // everything with a new holder goes to the scene first, and the second loop gives it the real
    // one.
    for (const auto& [index, place] : places)
      if (ED_ent_list.GetNod(index)->parent != FindHolder(place.holder)) ED_MEMORY_Hang(index, {}, place.stand);
    for (const auto& [index, place] : places) ED_MEMORY_Hang(index, place.holder, place.stand);
  }

  void Set(const s_ED_StateChange& change) {
    const s_ED_State &was = change.*from, &wanted = change.*to;
    if (!change.entity) {
      // The scene's data is read again only when its bytes differ, while the order of the entities
      // directly in the scene is set each time.
      if (was.nodes != wanted.nodes) ReadScene(wanted.nodes);
      return PutInOrder(ED_ent_list.root_nod, wanted.below);
    }
    s_NOD* const root = ED_ent_list.GetNod(change.entity);
    if (!root) return;
    // A newly made entity was built from these same bytes. For a kept one the stand is set again
    // after loading, so that the place worked out in Prepare wins over the one in the bytes.
    if (was.nodes != wanted.nodes && !made.contains(change.entity)) {
      ED_SCN2_Load_Entity(wanted.nodes, false, root);
      ED_NOD_SetStand(root, places.at(change.entity).stand);
    }
    PutInOrder(root, wanted.below);
    ED_ent_list.Get(change.entity)->UpdateBounds();
    // The second collection, after the one in Prepare, covers the rooms of the entity in its new
    // state.
    rooms.Collect(root);
  }

  const std::vector<s_ED_StateChange>& changes;
  s_ED_State s_ED_StateChange::*const from;
  s_ED_State s_ED_StateChange::*const to;
  std::set<u32> changed, made;
  std::vector<u32> leaving;
  std::map<u32, s_Place> places;
  c_ED_SectorChanges rooms;
};

std::vector<u8> SectorsOf(s_NOD* root) {
  return Written([root](FILE* file) { ED_SCN2_Save_Entity(root, true, file); });
}

// Rooms that come, go and move take in what stands there, also what was put into others by hand.
void RestoreSectors(const t_ED_SceneMemory& memory) {
  // Goes through the whole memory and not just the changes, as a changed room can affect entities
  // that have no change themselves. Only those whose bytes differ are loaded.
  for (const auto& [entity, state] : memory)
    if (s_NOD* root = ED_ent_list.GetNod(entity); root && SectorsOf(root) != state.sectors)
      ED_SCN2_Load_Entity(state.sectors, true, root);
}

// Kind, holder and stand stay at their defaults here; for number 0 only the bytes and the order of
// the entities count.
s_ED_State OfScene() {
  s_ED_State state;
  CollectBelow(ED_ent_list.root_nod, &state.below);
  state.nodes = Written(WriteScene);
  return state;
}

bool IsSame(const s_ED_State& a, const s_ED_State& b) {
  return a.nodes == b.nodes && a.sectors == b.sectors && a.model == b.model && a.holder.entity == b.holder.entity &&
         a.holder.id == b.holder.id && a.stand == b.stand && a.below == b.below;
}

}  // namespace

// Names the parent by entity and part. The id is 0 when the parent is the root of that entity, and
// the whole reference is empty when the root hangs on the scene.
s_NodRef ED_MEMORY_GetHolder(const s_NOD* root) {
  const i32 holder = ED_GetEntityIndexOfNod(root->parent);
  return holder > 0 ? s_NodRef{static_cast<u32>(holder), root->parent->flags & NF_ENTITY ? 0 : root->parent->id}
                    : s_NodRef();
}

s_ED_State ED_MEMORY_OfEntity(s_NOD* root) {
  s_ED_State state{root->kind, ED_MEMORY_GetHolder(root), ED_NOD_GetStand(root)};
  CollectBelow(root, &state.below);
  state.model = ED_ent_list.Get(root->entity)->bes;
  state.nodes = Written([root](FILE* file) { ED_SCN2_Save_Entity(root, false, file); });
  state.sectors = SectorsOf(root);
  return state;
}

t_ED_SceneMemory ED_MEMORY_Take() {
  t_ED_SceneMemory memory;
  memory[0] = OfScene();
  // Numbers rise, so the hint at the end of the map is right for each insertion. Entities still
  // being drawn are left out, as they are in CollectBelow.
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (s_NOD* root = ED_ent_list.GetNod(i); root && !ED_AIARRAY_IsBeingDrawn(i))
      memory.emplace_hint(memory.end(), i, ED_MEMORY_OfEntity(root));
  return memory;
}

// With 1 and 2 before, and a changed 2 and a new 3 after, the result is 2 with both sides, 3 with
// an empty `before`, then 1 with an empty `after`. The empty side is what Exists() reports as no
// entity.
std::vector<s_ED_StateChange> ED_MEMORY_Compare(const t_ED_SceneMemory& before, const t_ED_SceneMemory& after) {
  std::vector<s_ED_StateChange> changes;
  for (const auto& [entity, now] : after) {
    const auto was = before.find(entity);
    if (was == before.end())
      changes.push_back({entity, {}, now});
    else if (!IsSame(was->second, now))
      changes.push_back({entity, was->second, now});
  }
  for (const auto& [entity, was] : before)
    if (!after.contains(entity)) changes.push_back({entity, was, {}});
  return changes;
}

void ED_MEMORY_Restore(const std::vector<s_ED_StateChange>& changes, s_ED_State s_ED_StateChange::*from,
                       s_ED_State s_ED_StateChange::*to, t_ED_SceneMemory* memory) {
  const s_ED_Unlocked unlocked;
  c_Restoring(changes, from, to).Run();
  // The memory has to be on the new side before RestoreSectors, which compares the scene with it.
  for (const s_ED_StateChange& change : changes) {
    if ((change.*to).Exists())
      (*memory)[change.entity] = change.*to;
    else
      memory->erase(change.entity);
  }
  RestoreSectors(*memory);
}

// The entity must exist. An empty holder means the scene. The transform gets its parent together
// with the node, and the stand is set last because it counts from the new parent.
void ED_MEMORY_Hang(u32 entity, const s_NodRef& holder, const s_ED_Stand& stand) {
  s_NOD *const root = ED_ent_list.GetNod(entity), *const parent = FindHolder(holder);
  BES_NOD_SetParent(root, parent);
  if (root->pos) root->pos->SetParent(parent->pos);
  ED_NOD_SetStand(root, stand);
}
