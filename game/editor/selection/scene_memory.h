// How the scene was after the last step, as its file would say it. The journal compares it with how it is now, and so
// whatever a command, a page or a tool does can be undone without its help.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/scene/node.h"
#include "game/scene/entity_commands.h"

struct s_ED_State {
  u32 kind = 0;                        // of the root
  s_NodRef holder{};                   // what the entity hangs on: a node of another one, or entity 0, the scene
  s_ED_Stand stand{};                  // there
  std::vector<u32> below{};            // entities that hang on it or on its parts, in their order
  std::string model{};                 // its file
  std::vector<u8> nodes{}, sectors{};  // no nodes: there is no such entity

  bool Exists() const { return !nodes.empty(); }
};
using t_ED_SceneMemory = std::map<u32, s_ED_State>;  // by entity; 0: what belongs to the whole scene

struct s_ED_StateChange {
  u32 entity;
  s_ED_State before, after;
};

s_NodRef ED_MEMORY_GetHolder(const s_NOD* root);
s_ED_State ED_MEMORY_OfEntity(s_NOD* root);
t_ED_SceneMemory ED_MEMORY_Take();
std::vector<s_ED_StateChange> ED_MEMORY_Compare(const t_ED_SceneMemory& before, const t_ED_SceneMemory& after);
// Takes the scene, and `memory` with it, from one side of the changes to the other. Whatever else has moved since stays
// moved.
void ED_MEMORY_Restore(const std::vector<s_ED_StateChange>&, s_ED_State s_ED_StateChange::*from,
                       s_ED_State s_ED_StateChange::*to, t_ED_SceneMemory* memory);
// Hangs an entity of the scene on a node, without a look at where it stands in the world.
void ED_MEMORY_Hang(u32 entity, const s_NodRef& holder, const s_ED_Stand&);
