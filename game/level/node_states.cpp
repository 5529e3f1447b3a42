#include "game/level/node_states.h"

#include <vector>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/block_fields.h"
#include "engine/physics/bodies.h"
#include "engine/physics/doors.h"
#include "engine/scene/node.h"
#include "engine/scene/scene_events.h"
#include "engine/scene/search.h"
#include "game/level/level.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/destruction.h"
#include "game/level/save_format.h"
#include "game/scene/entity_list.h"
#include "game/scene/kept_scene.h"

namespace {

constexpr u32 END = 0xFFFFFFFF;

// Every node of the scene that has a name which another run finds again.
template <class F>
void ForEachNamed(s_NOD* nod, u32 entity, F f) {
  if (nod->flags & NF_ENTITY) entity = nod->entity;
  if (entity) f(nod, entity);
  for (size_t i = 0; i < nod->children.size(); i++) ForEachNamed(nod->children[i], entity, f);
}

}  // namespace

// ---- stages of destruction ----

void GAM_SAV_SaveStages(const s_SAV_Writer& out) {
  ForEachNamed(ED_ent_list.root_nod, 0, [&](const s_NOD* nod, u32 entity) {
    if (nod->dstr == nod) return;
    out(entity, nod->id, nod->dstr ? nod->dstr->id : u64{0});
  });
  out(END);
}

void GAM_SAV_LoadStages(const s_SAV_Reader& in) {
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (entity == END) break;
    const u64 id = in.Get<u64>(), stage_id = in.Get<u64>();
    s_NOD* nod = GAM_SAV_FindNod(entity, id);
    s_NOD* stage = stage_id ? GAM_SAV_FindNod(entity, stage_id) : nullptr;
    if (nod && (stage || !stage_id)) ED_BES_NOD_ChangeDSTR(nod, stage, nullptr, 0, 0);
  }
  GM_level.SyncSoundPortals(ED_ent_list.root_nod);
}

// ---- bodies ----

void GAM_SaveTesmorObjectStates(const s_SAV_Writer& out) {
  ForEachNamed(ED_ent_list.root_nod, 0, [&](const s_NOD* nod, u32 entity) {
    s_NOD* stage = nod->flags & NF_STAGE ? nullptr : nod->dstr;
    u8 state[SAV_BODY_STATE];
    const u32 length = stage && stage->phs ? COM_Tesmor_SaveObjectState(stage, state, sizeof state) : 0;
    if (!length) return;
    out(entity, stage->id);
    out.Block(state, length);
  });
  out(END);
}

void GAM_LoadTesmorObjectStates(const s_SAV_Reader& in) {
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (entity == END) return;
    const u64 id = in.Get<u64>();
    // The state says its own length first.
    const u32 length = s_ByteReader(*in.bytes).U32();
    const u8* state = length <= SAV_BODY_STATE ? in.Take(length) : nullptr;
    if (!state || length < sizeof length) return;
    u32 used = 0;
    COM_Tesmor_LoadObjectState(GAM_SAV_FindNod(entity, id), state, &used);
  }
}

// ---- bodies and joints that are gone ----

static bool IsGone(s_NOD* nod) {
  s_Tesmor_obj_state state;
  if (nod->kind == NK_CONSTRAINT) return !COM_Tesmor_IsConstraintInserted(nod);
  return nod->dstr && nod->dstr->phs && !COM_Tesmor_GetState(nod->dstr, &state);
}

void GAM_SAV_SaveGoneBodies(const s_SAV_Writer& out) {
  ForEachNamed(ED_ent_list.root_nod, 0, [&](s_NOD* nod, u32 entity) {
    if (!(nod->flags & NF_STAGE) && IsGone(nod)) out(entity, nod->id);
  });
  out(END);
}

void GAM_SAV_LoadGoneBodies(const s_SAV_Reader& in) {
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (entity == END) return;
    s_NOD* const nod = GAM_SAV_FindNod(entity, in.Get<u64>());
    if (!nod) continue;
    if (nod->kind == NK_CONSTRAINT)
      COM_Tesmor_DelConstraint(nod);
    else
      GAM_NOD_DeleteBody(nod);
  }
}

// ---- what scripts have moved, hidden and switched ----

enum e_Change : u32 { CHANGED_PLACE = 1, CHANGED_SIGHT = 2, CHANGED_EVENT = 4 };

static s_COM_EventRun* RunOf(const s_NOD* nod) {
  return nod->kind == NK_EVENT ? COM_EVLIST_GetRun(static_cast<const s_BES_Event*>(nod->data)) : nullptr;
}

// Physics and doors say themselves where these are.
static bool IsPlacedByPhysics(s_NOD* nod) {
  s_Tesmor_obj_state state;
  if (nod->phs && nod->phs->door) return !COM_Tesmor_IsDoorMoved(nod);
  return nod->phs && COM_Tesmor_GetState(nod, &state) && state.mass > 0;
}

static u32 ChangesOf(s_NOD* nod) {
  const s_GAM_KeptNode* const was = GAM_GetKeptNode(nod);
  const s_COM_EventRun* const run = RunOf(nod);
  u32 changes = 0;
  if ((nod->flags & s_GAM_KeptNode::SIGHT) != (was ? was->sight : 0)) changes |= CHANGED_SIGHT;
  if (was && ED_NOD_GetStand(nod) != was->stand && !IsPlacedByPhysics(nod)) changes |= CHANGED_PLACE;
  if (run && (run->started || run->off)) changes |= CHANGED_EVENT;
  return changes;
}

template <class IO>
static void LayoutChanges(const IO& io, u32 changes, s_NOD* nod) {
  u32 sight = nod->flags & s_GAM_KeptNode::SIGHT;
  s_ED_Stand stand = ED_NOD_GetStand(nod);
  s_COM_EventRun none, *run = RunOf(nod);
  if (changes & CHANGED_SIGHT) io(sight);
  if (changes & CHANGED_PLACE) io(stand.position, stand.rotation, stand.scale);
  if (changes & CHANGED_EVENT) {
    if (!run) run = &none;
    io(run->started, run->wait, run->off);
  }
  if (!IO::reading) return;
  nod->flags = (nod->flags & ~s_GAM_KeptNode::SIGHT) | (sight & s_GAM_KeptNode::SIGHT);
  if (changes & CHANGED_PLACE) ED_NOD_SetStand(nod, stand);
}

void GAM_SAV_SaveNodeChanges(const s_SAV_Writer& out) {
  ForEachNamed(ED_ent_list.root_nod, 0, [&](s_NOD* nod, u32 entity) {
    const u32 changes = ChangesOf(nod);
    if (!changes) return;
    out(entity, nod->id, changes);
    LayoutChanges(out, changes, nod);
  });
  out(END);
}

// The bodies know their places already, but for doors, which know how far they stand open.
static void JoinBodies(s_NOD* nod) {
  if (nod->phs && nod->phs->door)
    COM_Tesmor_FollowNode(nod, true);
  else
    COM_Tesmor_MoveNode(nod);
  for (s_NOD* const child : nod->children) JoinBodies(child);
}

void GAM_SAV_LoadNodeChanges(const s_SAV_Reader& in) {
  std::vector<s_NOD*> moved;
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (entity == END) break;
    s_NOD nobody, *const nod = GAM_SAV_FindNod(entity, in.Get<u64>());
    const u32 changes = in.Word();
    LayoutChanges(in, changes, nod ? nod : &nobody);
    if (nod && changes & CHANGED_PLACE) moved.push_back(nod);
  }
  for (s_NOD* const nod : moved) JoinBodies(nod);
}

// ---- scripts of objects ----

void GAM_SAV_SaveGivenScripts(const s_SAV_Writer& out) {
  ForEachNamed(ED_ent_list.root_nod, 0, [&](const s_NOD* nod, u32 entity) {
    const s_GAM_ObjScript* const link = nod->obj_script;
    if (link ? link->given.empty() : !GAM_OBJSCR_HasOwn(nod)) return;
    out(entity, nod->id, link ? link->given : std::string());
  });
  out(END);
}

void GAM_SAV_LoadGivenScripts(const s_SAV_Reader& in) {
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (entity == END) return;
    s_NOD* const nod = GAM_SAV_FindNod(entity, in.Get<u64>());
    std::string name;
    in(name);
    if (nod && !name.empty()) GAM_OBJSCR_Give(nod, name.c_str());
    if (nod && name.empty()) GAM_OBJSCR_DeleteLink(nod);
  }
}

void GAM_SAV_NOD_ScriptsSave(const s_SAV_Writer& out, s_NOD* root, u32 entity) {
  ForEachNamed(root, entity, [&](const s_NOD* nod, u32 owner) {
    if (!nod->obj_script) return;
    out(owner, nod->id, nod->obj_script->elapsed, nod->obj_script->interval);
    if (!GAM_SAV_ExtendScript(out, nod->obj_script->script)) COM_message("GAM_SAV_NOD_ScriptsSave() error");
  });
}

void GAM_SAV_EntScriptsLoad(const s_SAV_Reader& in) {
  while (!in.Failed()) {
    const u32 entity = in.Word();
    if (!entity) return;
    const u64 id = in.Get<u64>();
    const float elapsed = in.Get<float>(), interval = in.Get<float>();
    s_NOD* nod = GAM_SAV_FindNod(entity, id);
    s_GAM_ObjScript* link = nod ? nod->obj_script : nullptr;
    GAM_SAV_GetScript(link ? link->script : 0, in, SAV_SCRIPT_OF_THING);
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
    GM_level.ObjScr_Restored(nod);
  }
}

void GAM_SAV_SaveScriptFlags(const s_SAV_Writer& out) {
  ForEachNamed(ED_ent_list.root_nod, 0, [&](const s_NOD* nod, u32 entity) {
    if (nod->obj_script && nod->obj_script->flags) out(entity, nod->id, nod->obj_script->flags);
  });
  out(u32{0});
}

void GAM_SAV_LoadScriptFlags(const s_SAV_Reader& in) {
  while (const u32 entity = in.Word()) {
    const u64 id = in.Get<u64>();
    const u32 flags = in.Word();
    if (s_NOD* const nod = GAM_SAV_FindNod(entity, id)) GAM_OBJSCR_SetFlags(nod, flags);
  }
}

s_NOD* GAM_SAV_GetSubNod(s_NOD* root, const s_SAV_Reader& in) {
  return in.Word() ? BES_GetSubEntity(root, in.Get<u64>()) : nullptr;
}
