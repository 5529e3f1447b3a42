// Which level is loaded, and the scenes opened last.
#pragma once

#include <array>
#include <string>

extern std::string GAM_level_dir;    // "levels\NAME", empty when none
extern std::string GAM_sub_level;    // its data folder is GAM_level_dir\data\GAM_sub_level
extern std::string GAM_loaded_file;  // scene that was opened last, as it was named then; empty: none

std::string GAM_SAV_GetCurrentLevel();  // the same from the game's root: saved games go on in it
std::string GAM_GetLevelPath();         // and in lower case, by which levels are compared

void GAM_UseSubLevel(const std::string& name);  // the renderer looks for textures there, too

// The same for callers with buffers of their own.
void GAM_SetLevelDir(const char* text);
void GAM_SetSubLevel(const char* text);
void GAM_Set_LoadedFilename(const char* text);
void GAM_GetLevelDir(char* out);
void GAM_GetSubLevel(char* out);
void GAM_Get_LoadedFilename(char* out);
void GAM_GetLevelSubDir(char* out);
const char* GAM_GetLevelSubDir();  // of the level's data
bool GAM_GetLevelNameForVobra(char* out);

constexpr int GAM_LAST_FILES = 9;
const std::array<std::string, GAM_LAST_FILES>& GAM_LF_Get();  // the newest first
void GAM_LF_Add(const char* path);
