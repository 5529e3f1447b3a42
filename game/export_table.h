// Every function of exports.h by its name, so that a command line, a script or a menu can call it.
#pragma once

#include <span>
#include <string>
#include <vector>

struct s_EXPORT_CALL {
  std::vector<std::string> args;
  std::string answer;  // what the function gave back, as text
  std::string error;   // why it was not called
};

struct s_EXPORT {
  const char* name;
  // Null: part of the program's own life, or it hands out a secret; not to be called from outside.
  void (*call)(s_EXPORT_CALL* call);
  const void* address;  // keeps a reference even to what is never called by name
  size_t args;          // that a caller gives
  const char* menu;     // text in the editor's menu of tools, "Sub-menu|Text" too; null: none
  bool edits = false;   // that item is refused while a game runs
};

std::span<const s_EXPORT> GAM_Exports();
const s_EXPORT* GAM_FindExport(const char* name);  // without regard to case
