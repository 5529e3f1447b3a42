// Names, parents and rest positions of a skeleton's bones, and the built-in human.
#pragma once

#include <string>

#include "engine/skeleton/skeleton.h"

struct s_SKE_Bone {
  std::string name;
  i32 parent = -1;   // always a smaller number than the bone's own
  c_Vector3 rest;    // joint in model space
  c_Vector3 offset;  // from the parent's joint
};
struct s_SKE_Bones {
  std::vector<s_SKE_Bone> bone;
  float scale = 1.0f;
};

std::shared_ptr<const s_SKE_Bones> SKE_GetHuman();
std::shared_ptr<const s_SKE_Bones> SKE_LoadBones(const char* path);  // the human when the file is missing or broken
int SKE_FindBone(const s_SKE_Bones&, const char* name_or_number);    // -1 = unknown
