// What the files of the scene share among themselves.
#pragma once

#include "base/types.h"

struct s_NOD;

u32 NOD_Changes();          // grows whenever a node leaves its place: what is remembered of the tree is old then
void NOD_LinkLods(s_NOD*);  // lists the objects of the lower levels of detail in the object's record
