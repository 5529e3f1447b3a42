// Sounds that a level brings along: "snd.dat".
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

struct s_ED_SndSingle {
  u32 id = 9000;
  std::string file;  // without folder
  float setting1 = 50, frequency = 22050, setting2 = 100;
  u32 reaction = 0;  // on fights
  u32 loop = 0;
  std::string name = "newsoundname";
};
struct s_ED_SndMulti {
  u32 id = 13000;
  std::vector<u32> members;  // ids of single sounds
  std::string name = "newsoundname";
};
struct s_ED_SndDb {  // the newest first, which is also the last of a file
  std::vector<s_ED_SndSingle> singles;
  std::vector<s_ED_SndMulti> multis;
};

constexpr u32 ED_SND_LEVEL_SLOT = 5;  // where the sound system keeps them

std::string ED_SND_GetFolder();  // of the present sub-level
std::string ED_SND_GetDbFile();
bool ED_SND_FreeDb(s_ED_SndDb*);
bool ED_SND_IsDbComplete(const s_ED_SndDb&);              // each sound has a file, each multisound a member
bool ED_SND_LoadDb(const char* path, s_ED_SndDb* out);    // false = missing or damaged
bool ED_SND_SaveDb(const char* path, const s_ED_SndDb&);  // incomplete sounds are left out
