// The numbers by which the scripts of a saved game know objects, places, people and things: they find them again.
#pragma once

#include <string>

#include "base/types.h"

class c_GM_PL_script;
class c_MANM_Animation;
class c_weap;
struct s_GM_item;
struct s_SAV_Reader;
struct s_SAV_Writer;

void GAM_SAV_SaveScriptNumbers(const s_SAV_Writer& out);
void GAM_SAV_LoadScriptNumbers(const s_SAV_Reader& in);  // the scene's objects and places get theirs at once

// Whatever is made again gets its number then. `place`: the one that it had in its list.
void GAM_SAV_GiveNumbers(const s_GM_item* item, u32 place);  // its nodes, too
void GAM_SAV_GiveNumber(const c_GM_PL_script* script, u32 place);
void GAM_SAV_GiveNumber(const c_weap* weapon);
void GAM_SAV_GivePeopleNumbers();

// A script has loaded them from that file: they will be there, too.
void GAM_SAV_NoteKeyFrames(const c_MANM_Animation* anim, const std::string& file);
