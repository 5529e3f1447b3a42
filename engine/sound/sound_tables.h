// What is known of sounds before they play: the global database, the slots of levels and editors, speech recordings.
#pragma once

#include <string>

#include "engine/sound/sounds.h"

struct s_SND_Entry {
  u32 id = 0;
  u32 flags = 0;           // e_SNDS_SoundFlags
  float distance = 50.0f;  // hearing distance in metres
  float volume = 1.0f;
  std::string file;          // game path, empty = no recording
  i32 length = -1;           // ms, -1 = that of its file
  i32 slot = -1;             // -1 = global
  std::vector<u32> members;  // of a multisound
};

s_SND_Entry* TAB_Find(u32 id);                // slots hide the global database; null = unknown
u32 TAB_GetLength(s_SND_Entry*);              // ms
s_SND_Entry* TAB_ChooseMember(s_SND_Entry*);  // a random member of a multisound, itself for a single one
void TAB_LoadGlobal();
void TAB_Clear();
std::string TAB_FindVoiceOver(u32 text_id);  // path of the recording or of its length file; empty = none
std::string TAB_FindGenSpeech(const char* name);
