// Selection files (".sce"): entities as their models' names and what the scene has set for each of their nodes.
//
// version, count, then for each entity: model file, kind, the records of its nodes depth first, the place of its
// parent.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "engine/scene/node.h"
#include "game/editor/selection/entity_commands.h"

struct s_NOD;

// Waypoints are named by their place among the file's waypoints. Parents stand before their children.
struct s_ED_SCE_Export {
  s_ByteWriter out;
  std::vector<u32> waypoints;  // their numbers in the scene
};
struct s_ED_SCE_Import {
  s_ByteReader in;
  std::vector<u32> entities{};  // those that are complete, by their place; 0 = left out
  t_ED_Copies copies{};
  // What can only be resolved when all are there.
  std::map<u32, std::vector<u16>> waypoint_links{};  // by entity
  std::map<u32, u32> vertex_places{};                // by entity: its place in its polygon
};

// The node and what belongs to its entity below it. False = a kind that has no record; reading: also a damaged record.
bool ED_SCE_WriteNode(const s_NOD*, s_ED_SCE_Export*);
bool ED_SCE_ReadNode(s_NOD*, s_ED_SCE_Import*);

// Writes or reads a text: first its length with the zero; an empty one has length 0.
template <class LENGTH>
void ED_SCE_WriteText(s_ByteWriter& out, const std::string& text) {
  out.Value(static_cast<LENGTH>(text.empty() ? 0 : text.size() + 1));
  if (!text.empty()) out.TextZ(text);
}
template <class LENGTH>
std::string ED_SCE_ReadText(s_ByteReader& in) {
  std::string text;
  in.Text(text, in.Get<LENGTH>());
  return text;
}
std::string ED_SCE_ReadPath(s_ByteReader&, u32 length);  // one that leads out of the game's folder is a failure
