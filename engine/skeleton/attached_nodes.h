// One node carried by a bone, and what the instance does with them.
#pragma once

#include <string>

#include "engine/skeleton/skeleton.h"

struct s_EQP_File {
  std::string bone;
  c_Matrix place;  // in the bone's axes
};
struct s_SKE_Attached {
  s_NOD* nod = nullptr;
  i32 bone = -1;   // -1 = the skeleton has no such bone
  c_Matrix place;  // in its axes
};
void ATT_ReleaseAll(c_ISKE*);  // gives the nodes their own placement back
