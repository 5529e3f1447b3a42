// What the database and the libraries can put into the scene: model files and the built-in kinds of objects.
#pragma once

#include <span>

#include "game/editor/panel/database.h"

struct s_ED_Insertable {
  const char* name;     // in the database
  const char* library;  // in libraries; null = not offered there
  const char* title;    // in messages
  u32 node_kind;        // decides the rights that it needs
  u32 entity_kind;      // e_ED_CreateEnt
  const char* model;    // null = made without a file
  e_ED_DbImage image;
};
std::span<const s_ED_Insertable> ED_GetInsertables();
const s_ED_Insertable* ED_FindInsertable(const char* name);  // by either of its names; null = none

// Puts the object ahead of the camera and selects it alone. False = nothing was made.
bool ED_InsertBuiltIn(const s_ED_Insertable&);
bool ED_InsertModel(const char* file);
