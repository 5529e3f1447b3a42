// Compiles the weapon definition text: a flat stream of keywords with their arguments, which fill the types of weapons,
// ammunition and missiles.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

class c_tweap;
struct s_GM_MissileType;
struct s_GM_RecoilForce;
struct s_GM_ShotEvent;
struct s_GM_WeapBatch;

class c_GM_WeapCompiler {
 public:
  int Compile(const char* path);  // 0: the file could not be read
  void CompileText(std::string definitions);
  std::string GetToken();                           // empty at the end
  int FindKeyword(const std::string& token) const;  // number of the command, -1 = none

  int errors = 0;  // reported since the start

 private:
  enum class e_Target { none, batch, butt_hit, bayonet };

  void Run(int command);
  i32 Int();
  float Real();
  float Angle();  // degrees in the text
  void Error(const char* keyword, i32 value);
  u32 Index(const char* keyword, u32 limit);  // 0 with an error when it reaches the limit

  std::string text;
  size_t position = 0;
  int wants_keyword = 0;
  int line = 1;

  c_tweap* weapon = nullptr;
  e_Target target = e_Target::none;  // which fire mode of the weapon is being filled
  size_t batch_index = 0;
  int has_shot = 0;  // its last shot event
  s_GM_MissileType* missile = nullptr;
};
