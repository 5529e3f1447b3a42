// Libraries of objects, one file each in "dev\libs", and the page that places them.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"

constexpr const char* ED_DEFAULT_LIBRARY = "!basics";  // the built-in kinds; can't be changed

class c_ED_lib {
 public:
  struct s_Item {
    std::string text;  // a model file in lower case, or a built-in kind: "*light"
    bool marked = false;
  };
  std::string name;  // lower case; empty = none is open
  std::vector<s_Item> items;
  size_t turn = 0;  // of the item to be placed next, if it is marked

  void Clear() { *this = {}; }
  bool Save() const;               // false after a message
  void AddItem(const char* path);  // marked; one that it has stays as it is
  std::string MakeDisplayName(size_t index) const;
  void MarkAll();
  void UnmarkAll();
  void InvertMarks();
  const char* GetSingleMarked() const;  // null unless exactly one is
  const char* TakeNextMarked();         // in turn; null: none is
  void RemoveMarked();
};
extern c_ED_lib ED_lib;

std::vector<std::string> ED_LIB_List();
void ED_LIB_Load(const std::string& name);  // in place of the open one
void ED_LIB_Delete(const std::string& name);
void ED_LIB_SaveDefaultLib();
void ED_LIB_Release();                     // empties the library and deletes library files without items
void ED_LIB_PlaceMarked(c_Vector3 point);  // a click of the Placeator

// The page's own values.
void ED_LIB_ResetCreationProps();
void ED_LIB_ResetSceneValues();  // a scene begins
