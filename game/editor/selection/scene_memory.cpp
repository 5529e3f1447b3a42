#include "game/editor/selection/scene_memory.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/search.h"
#include "engine/scene/waypoints.h"
#include "game/core/level_folder.h"
#include "game/editor/menu_entry.h"
#include "game/editor/selection/selection.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/lighting.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"
#include "game/scene/scenes.h"

namespace {

template <class WRITE>
std::vector<u8> Written(const WRITE& write) {
  char* text = nullptr;
  size_t size = 0;
  FILE* const file = open_memstream(&text, &size);
  if (!file) return {};
  write(file);
  fclose(file);
  std::vector<u8> bytes(text, text + size);
  free(text);
  return bytes;
}

// ---- the scene's own ----

template <class IO, class T>
void LayoutScene(IO& io, T& state) {
  io.Value(state.bitmap_scale), io.Value(state.detail_level);
}

void WriteScene(FILE* file) {
  ED_SCS_Write(file);
  ED_SCN2_Save_SelGroups(file, 0);
  ED_SCN2_Save_MpGameTypes(ED_mp_game_types.get(), file);
  ED_SCN2_Save_RespawnGroups(file);
  ED_SCN2_Save_Water(file);
  s_ByteWriter out;
  out.TextZ(GAM_sub_level), out.TextZ(ED_scene_state.description), out.TextZ(ED_menu_name);
  LayoutScene(out, ED_scene_state);
  SCO_Write(out, file);
}

void ReadScene(const std::vector<u8>& bytes) {
  s_ByteReader in(bytes);
  const u32 behind = COM_REN_GetBackgroudFogColor();  // belongs to the background's node
  in.Skip(ED_SCS_Load(nullptr, bytes.data(), static_cast<u32>(bytes.size()), nullptr));
  COM_REN_SetBackgroudFogColor(behind);
  ED_SCN2_Load_SelGroups(in);
  ED_SCN2_Load_MpGameTypes(in);
  ED_SCN2_Load_RespawnGroups(in);
  ED_SCN2_Load_Water(in);
  const std::string sub_level = in.TextZ();
  ED_scene_state.description = in.TextZ();
  ED_menu_name = in.TextZ();
  LayoutScene(in, ED_scene_state);
  if (sub_level == GAM_sub_level) return;
  GAM_SetSubLevel(sub_level.c_str());
  if (I3D_driver) I3D_driver->SetSubLevel(sub_level.c_str());
}

// ---- entities ----

s_NOD* FindHolder(const s_NodRef& ref) {
  if (!ref.entity) return ED_ent_list.root_nod;
  return ref.id ? ED_ent_list.GetSubEntity(ref.entity, ref.id) : ED_ent_list.GetNod(ref.entity);
}

// Whatever was made anew is the last one.
void PutAt(size_t place, s_NOD* root) {
  std::vector<s_NOD*>& all = root->parent->children;
  std::erase(all, root);
  all.insert(all.begin() + static_cast<i64>(std::min(place, all.size())), root);
}

void HangAsBefore(u32 index, const s_ED_State& state) {
  s_NOD* const root = ED_ent_list.GetNod(index);
  s_NOD* const holder = FindHolder(state.holder);
  if (!holder || root->parent == holder) return;
  ED_ent_list.Get(index)->Command(EC_SET_PARENT, nullptr, holder);
  ED_NOD_SetStand(root, state.stand);
}

void RestoreGround(u32 index, const s_ED_State& state) {
  const c_ED_KeepSelection keep;
  ED_ent_list.DeleteEntity(index);
  if (!state.settings.empty() && ED_SCN2_Load_Whole(state.settings)) PutAt(state.place, ED_ent_list.GetNod(index));
}

}  // namespace

s_ED_State ED_MEMORY_OfScene() {
  s_ED_State state;
  state.settings = Written(WriteScene);
  return state;
}

s_ED_State ED_MEMORY_OfEntity(s_NOD* root) {
  s_ED_State state;
  const std::vector<s_NOD*>& all = root->parent->children;
  state.place = static_cast<size_t>(std::ranges::find(all, root) - all.begin());
  state.is_ground = root->kind == UDK_AIA_POLY;
  if (state.is_ground) {
    state.settings = Written([root](FILE* file) { ED_SCN2_Save_Whole(root, file); });
    return state;
  }
  if (const i32 holder = ED_GetEntityIndexOfNod(root->parent); holder > 0)
    state.holder = {static_cast<u32>(holder), root->parent->flags & NF_ENTITY ? 0 : root->parent->id};
  state.stand = ED_NOD_GetStand(root);
  state.model = ED_ent_list.Get(root->entity)->bes;
  state.settings = Written([root](FILE* file) { ED_SCN2_Save_Settings(root, false, file); });
  state.sectors = Written([root](FILE* file) { ED_SCN2_Save_Settings(root, true, file); });
  return state;
}

t_ED_SceneMemory ED_MEMORY_Take() {
  t_ED_SceneMemory memory;
  memory[0] = ED_MEMORY_OfScene();
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (s_NOD* root = ED_ent_list.GetNod(i); root && root->kind != UDK_AIA_VERTEX)
      memory.emplace_hint(memory.end(), i, ED_MEMORY_OfEntity(root));
  return memory;
}

std::vector<s_ED_StateChange> ED_MEMORY_Compare(const t_ED_SceneMemory& before, const t_ED_SceneMemory& after,
                                                bool placed) {
  std::vector<s_ED_StateChange> changes;
  for (const auto& [entity, now] : after) {
    const auto found = before.find(entity);
    if (found == before.end() && now.is_ground) changes.push_back({entity, {.is_ground = true}, now});
    if (found == before.end() || found->second.is_ground != now.is_ground) continue;
    const s_ED_State& was = found->second;
    const bool same = was.settings == now.settings && was.model == now.model &&
                      was.holder.entity == now.holder.entity && was.holder.id == now.holder.id;
    if (!same || (!placed && was.sectors != now.sectors)) changes.push_back({entity, was, now});
  }
  for (const auto& [entity, was] : before)
    if (was.is_ground && !after.contains(entity)) changes.push_back({entity, was, {.is_ground = true}});
  return changes;
}

void ED_MEMORY_Restore(u32 index, const s_ED_State& state) {
  if (!index) return ReadScene(state.settings);
  if (state.is_ground) return RestoreGround(index, state);
  const s_NOD* root = ED_ent_list.GetNod(index);
  if (!root) return;
  const bool other_model = state.model != ED_ent_list.Get(index)->bes;
  if (other_model)
    ED_ent_list.ChangeBES_File(index, root->flags & NF_VARIANT ? ENT_VARIANT : ENT_BES,
                               state.model == ED_EMPTY_BES ? nullptr : state.model.c_str(), 1, 1);
  HangAsBefore(index, state);
  if (other_model) PutAt(state.place, ED_ent_list.GetNod(index));
  ED_SCN2_Load_Settings(state.settings, false, ED_ent_list.GetNod(index));
  ED_ent_list.Get(index)->UpdateBounds();
  ED_SCN2_Load_Settings(state.sectors, true, ED_ent_list.GetNod(index));
}
