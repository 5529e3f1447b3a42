/*
 * Writes what has become of the scene's nodes into a saved game and puts it back. Each saving
 * function walks the tree from the root and makes entries just for nodes with something to tell,
 * named by entity and id; its loading partner reads entry by entry and looks the node up again. A
 * node that is not found still has its fields read, so that the next entry is met at its right
 * place. Bodies have a second, nameless form for replays, which the loader of saved bodies also
 * understands.
 */
#include "game/level/node_states.h"

#include <span>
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
#include "game/weapons/items.h"

namespace {

// The script blocks end with 0 instead, which is no valid entity either, since nodes without one
// are not listed.
constexpr u32 END = 0xFFFFFFFF;  // behind the last one, in blocks without names

// Every node of the scene that has a name which another run finds again.
template <class F>
void ForEachNamed(s_NOD* nod, u32 entity, F f) {
  // A node without an entity of its own goes under the nearest one above it: below entity 7, a
  // plain child is named 7 and its own id. Nodes above the first entity are passed over, but their
  // children are still visited.
  if (nod->flags & NF_ENTITY) entity = nod->entity;
  if (entity) f(nod, entity);
  for (size_t i = 0; i < nod->children.size(); i++) ForEachNamed(nod->children[i], entity, f);
}

// Lists each of them that `write` has anything to say of.
template <class F>
void SaveNodes(const s_SAV_Writer& out, F write, s_NOD* root = ED_ent_list.root_nod, u32 above = 0) {
  // `write` gets each node and a function `entry`; only calling that makes an entry, with the name
  // first and then the fields that the caller adds. A node for which it is not called leaves no
  // trace.
  out.Field("nodes", [&] {
    ForEachNamed(root, above, [&](s_NOD* nod, u32 entity) {
      const auto entry = [&](auto fields) {
        out.Entry([&] {
          const u64 id = nod->id;
          out(NAMED(entity, id));
          fields();
        });
      };
      write(nod, entry);
    });
  });
}

struct s_NodeName {
  u32 entity = 0;
  u64 id = 0;
  s_NOD* Find() const { return GAM_SAV_FindNod(entity, id); }
};

// `read` has to take all fields of its entry, even if Find() gives null. In a block without names
// the next entry begins right behind them.
template <class F>
void LoadNodes(const s_SAV_Reader& in, u32 end, F read) {
  in.EachUntil(end, "nodes", [&] {
    s_NodeName name;
    in(NAMED(name.entity, name.id));
    read(name);
  });
}

}  // namespace

// ---- stages of destruction ----

void GAM_SAV_SaveStages(const s_SAV_Writer& out) {
  SaveNodes(out, [&](const s_NOD* nod, auto entry) {
    // 0 says that no stage is left. A node that is its own stage is as the level made it and needs
    // no entry.
    const u64 stage = nod->dstr ? nod->dstr->id : 0;
    if (nod->dstr != nod) entry([&] { out(NAMED(stage)); });
  });
}

void GAM_SAV_LoadStages(const s_SAV_Reader& in) {
  LoadNodes(in, END, [&](const s_NodeName& name) {
    u64 stage = 0;
    in(NAMED(stage));
    // The stage is looked up under the node's own entity. If it is named but not found, the node
    // stays as it is; null is passed on only when 0 was saved.
    s_NOD *const nod = name.Find(), *const part = stage ? GAM_SAV_FindNod(name.entity, stage) : nullptr;
    if (nod && (part || !stage)) ED_BES_NOD_ChangeDSTR(nod, part, nullptr, 0, 0);
  });
  // Once for the whole scene, after the last stage has changed.
  GM_level.SyncSoundPortals(ED_ent_list.root_nod);
}

// ---- bodies ----

// Calls `put` with each body's entity, id and state.
template <class F>
static void ForEachBody(F put) {
  ForEachNamed(ED_ent_list.root_nod, 0, [&](const s_NOD* nod, u32 entity) {
    // Stages are passed over here because the node that owns them speaks for them through `dstr`.
    // The name given to `put` is that of the current stage, not of its owner, so stages must be
    // restored before bodies for the right one to stand there.
    s_NOD* stage = nod->flags & NF_STAGE ? nullptr : nod->dstr;
    u8 state[SAV_BODY_STATE];
    const u32 length = stage && stage->phs ? COM_Tesmor_SaveObjectState(stage, state, sizeof state) : 0;
    if (length) put(entity, stage->id, std::span<const u8>(state, length));
  });
}

void GAM_SAV_SaveBodies(const s_SAV_Writer& out) {
  out.Field("nodes", [&] {
    ForEachBody([&](u32 entity, u64 id, std::span<const u8> state) {
      out.Entry([&] {
        out(NAMED(entity, id));
        out.Field("state", [&] { out.Block(state.data(), state.size()); });
      });
    });
  });
}

void GAM_SAV_LoadBodies(const s_SAV_Reader& in) {
  // The nameless block has the layout of a replay: entity, id and state in turn, then END.
  if (in.nameless) return GAM_LoadTesmorObjectStates(in.bytes);
  LoadNodes(in, END, [&](const s_NodeName& name) {
    in.Field("state", [&] {
      // Read through a copy of the reader, so that the length stays part of the state that Take()
      // hands over. A state whose length differs from what the field holds is left out.
      const u32 length = s_ByteReader(*in.bytes).U32();
      u32 used = 0;
      if (length == in.Left()) COM_Tesmor_LoadObjectState(name.Find(), in.Take(length), &used);
    });
  });
}

void GAM_SaveTesmorObjectStates(s_ByteWriter* out) {
  ForEachBody([&](u32 entity, u64 id, std::span<const u8> state) {
    out->U32(entity);
    out->U64(id);
    out->Block(state.data(), state.size());
  });
  // Tells the loader where to stop, as the number of bodies is not written.
  out->U32(END);
}

void GAM_LoadTesmorObjectStates(s_ByteReader* in) {
  while (!in->failed) {
    const u32 entity = in->U32();
    if (entity == END) return;
    const u64 id = in->U64();
    const u32 length = s_ByteReader(*in).U32();  // the state says its own length first
    // Taken before Skip() moves on, but used only when the check below has shown that the whole
    // state lies within the data.
    const u8* const state = in->data + in->position;
    in->Skip(length);
    // The length counts itself, so anything below 4 bytes is broken. The rest is then given up,
    // since nothing tells where the next body would begin.
    if (in->failed || length < sizeof length || length > SAV_BODY_STATE) return;
    u32 used = 0;
    COM_Tesmor_LoadObjectState(GAM_SAV_FindNod(entity, id), state, &used);
  }
}

// ---- bodies and joints that are gone ----

static bool IsGone(s_NOD* nod) {
  // A joint is gone when the physics no longer holds it. Any other node is gone when its current
  // stage is described as a body but the physics has no state for it.
  s_Tesmor_obj_state state;
  if (nod->kind == NK_CONSTRAINT) return !COM_Tesmor_IsConstraintInserted(nod);
  return nod->dstr && nod->dstr->phs && !COM_Tesmor_GetState(nod->dstr, &state);
}

void GAM_SAV_SaveGoneBodies(const s_SAV_Writer& out) {
  SaveNodes(out, [&](s_NOD* nod, auto entry) {
    // The name alone is the message, so the entry has no fields.
    if (!(nod->flags & NF_STAGE) && IsGone(nod)) entry([] {});
  });
}

void GAM_SAV_LoadGoneBodies(const s_SAV_Reader& in) {
  LoadNodes(in, END, [&](const s_NodeName& name) {
    s_NOD* const nod = name.Find();
    if (nod) nod->kind == NK_CONSTRAINT ? void(COM_Tesmor_DelConstraint(nod)) : GAM_NOD_DeleteBody(nod);
  });
}

// ---- what scripts have moved, hidden and switched ----

enum e_Change : u32 { CHANGED_PLACE = 1, CHANGED_SIGHT = 2, CHANGED_EVENT = 4 };

// Null for nodes that are no events, and also for events that the event list has no run of.
static s_COM_EventRun* RunOf(const s_NOD* nod) {
  return nod->kind == NK_EVENT ? COM_EVLIST_GetRun(static_cast<const s_BES_Event*>(nod->data)) : nullptr;
}

// Physics and doors say themselves where these are.
static bool IsPlacedByPhysics(s_NOD* nod) {
  // A door counts as placed by physics until it has been moved as a whole; from then on its place
  // is saved here. Bodies without mass are not moved by physics, so theirs is saved too.
  s_Tesmor_obj_state state;
  if (nod->phs && nod->phs->door) return !COM_Tesmor_IsDoorMoved(nod);
  return nod->phs && COM_Tesmor_GetState(nod, &state) && state.mass > 0;
}

// Compares the node with what was kept of it when the scene was new. Without such a record any
// sight flag that is set counts as a change, and the place never does. A node that was both moved
// and hidden gives 1 | 2 = 3.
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
  // Start from the node's present values, so that whatever `changes` does not name is written back
  // unchanged when reading.
  u32 sight = nod->flags & s_GAM_KeptNode::SIGHT;
  s_ED_Stand stand = ED_NOD_GetStand(nod);
  s_COM_EventRun none, *run = RunOf(nod);
  if (changes & CHANGED_SIGHT) io(NAMED(sight));
  if (changes & CHANGED_PLACE) io(NAMED(stand.position, stand.rotation, stand.scale));
  if (changes & CHANGED_EVENT) {
    // The event may have no run in this scene; its fields are then read into `none`, to keep the
    // reader in step.
    if (!run) run = &none;
    io(NAMED(run->started, run->wait, run->off));
  }
  if (!IO::reading) return;
  // Only the sight bits come from the save; the node's other flags stay.
  nod->flags = (nod->flags & ~s_GAM_KeptNode::SIGHT) | (sight & s_GAM_KeptNode::SIGHT);
  if (changes & CHANGED_PLACE) ED_NOD_SetStand(nod, stand);
}

void GAM_SAV_SaveNodeChanges(const s_SAV_Writer& out) {
  SaveNodes(out, [&](s_NOD* nod, auto entry) {
    const u32 changes = ChangesOf(nod);
    if (!changes) return;
    entry([&] {
      out(NAMED(changes));
      LayoutChanges(out, changes, nod);
    });
  });
}

// The bodies know their places already, but for doors, which know how far they stand open.
static void JoinBodies(s_NOD* nod) {
  if (nod->phs && nod->phs->door)
    COM_Tesmor_FollowNode(nod, true);
  else
    COM_Tesmor_MoveNode(nod);
  // Children have moved along with their parent, so their bodies must follow as well.
  for (s_NOD* const child : nod->children) JoinBodies(child);
}

void GAM_SAV_LoadNodeChanges(const s_SAV_Reader& in) {
  std::vector<s_NOD*> moved;
  LoadNodes(in, END, [&](const s_NodeName& name) {
    // `nobody` takes the fields of a node that no longer exists.
    s_NOD nobody, *const nod = name.Find();
    u32 changes = 0;
    in(NAMED(changes));
    LayoutChanges(in, changes, nod ? nod : &nobody);
    if (nod && changes & CHANGED_PLACE) moved.push_back(nod);
  });
  // Only now do all nodes stand where they belong. Joining a parent's bodies earlier would put a
  // child's body at a place that the child's own entry changes afterwards.
  for (s_NOD* const nod : moved) JoinBodies(nod);
}

// ---- scripts of objects ----

void GAM_SAV_SaveGivenScripts(const s_SAV_Writer& out) {
  SaveNodes(out, [&](const s_NOD* nod, auto entry) {
    const s_GAM_ObjScript* const link = nod->obj_script;
    const std::string given = link ? link->given : std::string();
    const bool has_none = !link;
    // Two cases need an entry: a link with a given script, and no link where the node has a script
    // of its own, which was thus taken away. A node that runs its own script needs none.
    if (link ? !given.empty() : GAM_OBJSCR_HasOwn(nod)) entry([&] { out(NAMED(given, has_none)); });
  });
}

void GAM_SAV_LoadGivenScripts(const s_SAV_Reader& in) {
  LoadNodes(in, END, [&](const s_NodeName& name) {
    s_NOD* const nod = name.Find();
    std::string given;
    bool has_none = !GM_items.FindByNod(nod);  // earlier loads have lost the scripts of things that can be taken
    in(NAMED(given, has_none));
    // A given script replaces whatever was bound; without one, `has_none` removes the script that
    // binding the scene has just loaded.
    if (nod && !given.empty()) GAM_OBJSCR_Give(nod, given.c_str());
    if (nod && given.empty() && has_none) GAM_OBJSCR_DeleteLink(nod);
  });
}

void GAM_SAV_NOD_ScriptsSave(const s_SAV_Writer& out, s_NOD* root, u32 entity) {
  const auto save = [&](const s_NOD* nod, auto entry) {
    const s_GAM_ObjScript* const link = nod->obj_script;
    if (!link) return;
    entry([&] {
      out(NAMED(link->elapsed, link->interval));
      out.Field("script", [&] {
        if (!GAM_SAV_ExtendScript(out, link->script)) COM_message("GAM_SAV_NOD_ScriptsSave() error");
      });
    });
  };
  // `entity` names the nodes from `root` down to the next one that is an entity itself.
  SaveNodes(out, save, root, entity);
}

void GAM_SAV_EntScriptsLoad(const s_SAV_Reader& in) {
  LoadNodes(in, 0, [&](const s_NodeName& name) {
    s_NOD* const nod = name.Find();
    // If the node or its script is missing, the saved state is read into `nobody` and dropped,
    // with a message.
    s_GAM_ObjScript nobody, *const link = nod ? nod->obj_script : nullptr;
    s_GAM_ObjScript& saved = link ? *link : nobody;
    in(NAMED(saved.elapsed, saved.interval));
    in.Field("script", [&] { GAM_SAV_GetScript(saved.script, in, SAV_SCRIPT_OF_THING); });
    if (!nod)
      return COM_message("GAM_SAV_EntScriptsLoad()\nSubentity not found: %d / %d / %d", name.entity, name.id >> 32,
                         name.id & 0xFFFFFFFF);
    LG(LOG_INFO, "load script for: %s", nod->dev_name);
    if (!link) return COM_message("GAM_SAV_EntScriptsLoad()\nEntity without script: %s", nod->dev_name);
    // Told at once, entry by entry: the script may find that objects further on in the block do
    // not have their state back yet.
    GM_level.ObjScr_Restored(nod);
  });
}

void GAM_SAV_SaveScriptFlags(const s_SAV_Writer& out) {
  SaveNodes(out, [&](const s_NOD* nod, auto entry) {
    const u32 flags = nod->obj_script ? nod->obj_script->flags : 0;
    // Nodes not listed have no flags set.
    if (flags) entry([&] { out(NAMED(flags)); });
  });
}

void GAM_SAV_LoadScriptFlags(const s_SAV_Reader& in) {
  LoadNodes(in, 0, [&](const s_NodeName& name) {
    u32 flags = 0;
    in(NAMED(flags));
    // This also tells the physics which bodies are listened to; a node without a script is left
    // alone.
    if (s_NOD* const nod = name.Find()) GAM_OBJSCR_SetFlags(nod, flags);
  });
}

s_NOD* GAM_SAV_GetSubNod(s_NOD* root, const s_SAV_Reader& in) {
  // The id follows only if the word before it is not 0.
  return in.Word() ? BES_GetSubEntity(root, in.Get<u64>()) : nullptr;
}
