// Scripts keep the numbers of objects in their variables, and a saved game the variables: there each object gets the
// number back that they know it by.
#pragma once

#include <utility>
#include <vector>

#include "engine/script/handles.h"

std::vector<std::pair<const void*, u32>> SCR_GetNumbers(u32 kind);  // all objects of this kind that have one
void SCR_GiveNumber(const void* p, u32 kind, u32 number);           // the one it has now stays good as well
