// The list of weapons: commands that begin with `, each with its values, over any number of lines.
#pragma once

#include <string_view>
#include <vector>

#include "base/types.h"

struct s_WeaponCommand {
  std::string_view name;  // empty: values that stand before the first command
  std::vector<std::string_view> values{};
  u32 line = 0;
};
std::vector<s_WeaponCommand> SplitWeapons(std::string_view text);
