// The face expressions of the game's sets file.
#pragma once
#include <array>
#include <string>
#include <vector>

#include "base/types.h"

constexpr char FACE_SETS_FILE[] = "ini\\xichty.dat";

struct s_FACE_Set {
  std::string name;
  u32 flags = 0;
  std::array<float, 10> weights = {};
};
bool FACE_ReadSets(const std::vector<u8>& file, std::vector<s_FACE_Set>* out);  // false = broken, or a newer version
std::vector<u8> FACE_WriteSets(const std::vector<s_FACE_Set>&);

void FACE_LoadSets();                              // reads the file again; a bad one leaves the old sets
const s_FACE_Set* FACE_FindSet(const char* name);  // without case; null = unknown
