// Small text configurations: groups, keys, values.
#pragma once

#include <string>
#include <vector>

#include "game/core/system/errors.h"

struct s_W_CfgKey {
  std::string name;
  std::vector<std::string> values;
};
struct s_W_CfgGroup {
  std::string name;
  std::vector<s_W_CfgKey> keys;
};
struct s_W_CfgTree {
  std::vector<s_W_CfgGroup> groups;
  i32 selected = -1;
};

u32 W_CFG_Parse(s_W_CfgTree* tree, const char* text, u32 length);  // the line of a syntax error, which leaves it empty
u32 W_CFG_FindGroup(s_W_CfgTree* tree, const char* group);         // selects it
// size: room in bytes, then the room that the value needs.
u32 W_CFG_GetString(const s_W_CfgTree* tree, const char* key, char* buffer, u32* size, u32 index);
u32 W_CFG_GetInt(const s_W_CfgTree* tree, const char* key, i32* out, u32 index);
u32 W_CFG_GetFloat(const s_W_CfgTree* tree, const char* key, float* out, u32 index);
void W_CFG_Release(s_W_CfgTree* tree);
