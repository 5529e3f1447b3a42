#include "game/level/node_states.h"

#include <vector>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/block_fields.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/level/level.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/destruction.h"
#include "game/level/save_format.h"
#include "game/scene/entity_list.h"

namespace {

constexpr u32 END = 0xFFFFFFFF;
constexpr u32 BODY_STATE = 4096;  // bytes

// Every node of the scene that has a name which another run finds again.
template <class F>
void ForEachNamed(s_NOD* nod, u32 entity, F f) {
  if (nod->flags & NF_ENTITY) entity = nod->entity;
  if (entity) f(nod, entity);
  for (size_t i = 0; i < nod->children.size(); i++) ForEachNamed(nod->children[i], entity, f);
}

}  // namespace

// ---- stages of destruction ----

void GAM_SAV_SaveStages() {
  ForEachNamed(ED_ent_list.root_nod, 0, [](const s_NOD* nod, u32 entity) {
    if (nod->dstr == nod) return;
    GAM_SAV_Put(entity, nod->id, nod->dstr ? nod->dstr->id : u64{0});
  });
  GAM_SAV_Put(END);
}

void GAM_SAV_LoadStages(const s_SAV_Reader& in) {
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (entity == END) break;
    const u64 id = in.Get<u64>(), stage_id = in.Get<u64>();
    s_NOD* nod = ED_ent_list.GetSubEntity(entity, id);
    s_NOD* stage = stage_id ? ED_ent_list.GetSubEntity(entity, stage_id) : nullptr;
    if (nod && (stage || !stage_id)) ED_BES_NOD_ChangeDSTR(nod, stage, nullptr, 0, 0);
  }
  GM_level.SyncSoundPortals(ED_ent_list.root_nod);
}

// ---- bodies ----

void GAM_SaveTesmorObjectStates() {
  ForEachNamed(ED_ent_list.root_nod, 0, [](const s_NOD* nod, u32 entity) {
    s_NOD* stage = nod->flags & NF_STAGE ? nullptr : nod->dstr;
    u8 state[BODY_STATE];
    const u32 length = stage && stage->phs ? COM_Tesmor_SaveObjectState(stage, state, sizeof state) : 0;
    if (!length) return;
    GAM_SAV_Put(entity, stage->id);
    GAM_SAV_Extend(state, length);
  });
  GAM_SAV_Put(END);
}

void GAM_LoadTesmorObjectStates(const s_SAV_Reader& in) {
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (entity == END) return;
    const u64 id = in.Get<u64>();
    // The state says its own length first.
    const u32 length = s_ByteReader(*in.bytes).U32();
    const u8* state = length <= BODY_STATE ? in.Take(length) : nullptr;
    if (!state || length < sizeof length) return;
    u32 used = 0;
    COM_Tesmor_LoadObjectState(ED_ent_list.GetSubEntity(entity, id), state, &used);
  }
}

// ---- scripts of objects ----

void GAM_SAV_NOD_ScriptsSave(s_NOD* root, u32 entity) {
  ForEachNamed(root, entity, [](const s_NOD* nod, u32 owner) {
    if (!nod->obj_script) return;
    GAM_SAV_Put(owner, nod->id, nod->obj_script->elapsed, nod->obj_script->interval);
    if (!GAM_SAV_ExtendScript(nod->obj_script->script)) COM_message("GAM_SAV_NOD_ScriptsSave() error");
  });
}

void GAM_SAV_EntScriptsLoad(const s_SAV_Reader& in) {
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (!entity) return;
    const u64 id = in.Get<u64>();
    const float elapsed = in.Get<float>(), interval = in.Get<float>();
    s_NOD* nod = ED_ent_list.GetSubEntity(entity, id);
    s_GAM_ObjScript* link = nod ? nod->obj_script : nullptr;
    u32 size = 0;
    const int taken = GAM_SAV_GetScript(link ? link->script : 0, in, &size);
    if (!nod) {
      COM_message("GAM_SAV_EntScriptsLoad()\nSubentity not found: %d / %d / %d", entity, id >> 32, id & 0xFFFFFFFF);
      continue;
    }
    LG(LOG_INFO, "load script for: %s", nod->dev_name);
    if (!link) {
      COM_message("GAM_SAV_EntScriptsLoad()\nEntity without script: %s", nod->dev_name);
      continue;
    }
    link->elapsed = elapsed;
    link->interval = interval;
    if (taken != static_cast<int>(size))
      COM_message("GAM_SAV_EntScriptsLoad()\nSCR_LoadScriptGlobals() failed [ %d / %d ]", taken, size);
    GM_level.ObjScr_Restored(nod);
  }
}

void GAM_SAV_SaveScriptFlags() {
  ForEachNamed(ED_ent_list.root_nod, 0, [](const s_NOD* nod, u32 entity) {
    if (nod->obj_script && nod->obj_script->flags) GAM_SAV_Put(entity, nod->id, nod->obj_script->flags);
  });
  GAM_SAV_Put(u32{0});
}

void GAM_SAV_LoadScriptFlags(const s_SAV_Reader& in) {
  while (const u32 entity = in.Word()) {
    const u64 id = in.Get<u64>();
    const u32 flags = in.Word();
    if (s_NOD* const nod = ED_ent_list.GetSubEntity(entity, id)) GAM_OBJSCR_SetFlags(nod, flags);
  }
}

s_NOD* GAM_SAV_GetSubNod(s_NOD* root, const s_SAV_Reader& in) {
  return in.Word() ? BES_GetSubEntity(root, in.Get<u64>()) : nullptr;
}
