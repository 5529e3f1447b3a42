// Files that the editor's tools read: models for previews, groups of items, whole folders.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "base/types.h"

struct s_FINDDATA;
struct s_NOD;

struct s_ED_NamedModel {
  s_NOD *loaded = nullptr, *copy = nullptr;
  std::string name;
};
class c_ED_NamedModelTable {
 public:
  std::vector<s_ED_NamedModel> models;
  i32 FindOrLoad(const char* name);  // its index; -1 = it cannot be loaded
  void Release();
};
extern c_ED_NamedModelTable ED_preview_models;

struct s_ED_ItemGroup {
  std::string name;
  std::vector<std::pair<i32, i32>> items;
};
extern std::vector<s_ED_ItemGroup> ED_item_groups;
bool ED_ITEMGRP_Load();  // false = missing or damaged; the groups before the damage are kept

// Every file in and below the folder that ends like the pattern, "*.dds".
void ED_WalkFilesByExtension(const char* folder, const char* pattern,
                             const std::function<void(const char* folder, const s_FINDDATA&)>& found);
bool ED_ParseTrailingHex64(const char* text, u64* out);  // false = the text does not end in a hexadecimal digit
