// How the scene was after the last step, as its file would say it. The journal compares it with how it is now, and so
// whatever a page or a tool sets can be undone without its help. Places have records of their own.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/scene/node.h"
#include "game/scene/entity_commands.h"

struct s_ED_State {
  s_NodRef holder{};    // what the entity hangs on: a node of another one, or entity 0, the scene
  s_ED_Stand stand{};   // there; not compared, nor is
  size_t place = 0;     // among those that hang beside it
  std::string model{};  // its file
  std::vector<u8> settings{}, sectors{};
  // A polygon of the AI's ground: `settings` has all of it with its corners, or is empty where there is none.
  bool is_ground = false;
};
using t_ED_SceneMemory = std::map<u32, s_ED_State>;  // by entity; 0: what belongs to the whole scene

struct s_ED_StateChange {
  u32 entity;
  s_ED_State before, after;
};

s_ED_State ED_MEMORY_OfScene();
s_ED_State ED_MEMORY_OfEntity(s_NOD* root);
t_ED_SceneMemory ED_MEMORY_Take();
// Of what is in both, and polygons that came or went. Things that were `placed` have other sectors by themselves.
std::vector<s_ED_StateChange> ED_MEMORY_Compare(const t_ED_SceneMemory& before, const t_ED_SceneMemory& after,
                                                bool placed);
void ED_MEMORY_Restore(u32 entity, const s_ED_State&);
