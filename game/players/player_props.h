// What players may look and sound like, and what the profile's player has chosen of it.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

struct s_GM_PlProp {
  std::string internal_name;  // profiles keep this
  std::string model;          // "none" = nothing
  u32 text_id = 0;
  std::u16string text;  // with text_id 0
};
using s_GM_PlPropList = std::vector<s_GM_PlProp>;
struct s_GM_PlayerPropsSide {
  s_GM_PlPropList head, headhat, headequip, voice;
};

bool GM_PLPROPS_Create();
void GM_PLPROPS_Release();
const s_GM_PlayerPropsSide* GM_PLPROPS_GetSide(u32 side);  // never null; empty lists for an unknown side

struct s_GM_PlayerSide {
  std::string head, headhat, headequip, voice;  // internal names
};
std::string GAM_PROFILE_ReadPlayer();             // the name that he chose, else his profile's; may be empty
s_GM_PlayerSide* GAM_PROFILE_OpenSide(u32 side);  // 0 and 1; never null
void GAM_PROFILE_ReleaseSide(s_GM_PlayerSide* chosen);
s_GM_PlayerSide GAM_PROFILE_ReadSide(u32 side);  // a copy
void GAM_PROFILE_WritePlayer(const std::string& name);
void GAM_PROFILE_WriteSide(u32 side, const s_GM_PlayerSide& chosen);

struct s_GM_PlPropKind {
  const char* key;
  size_t most;  // that the network can tell apart
  s_GM_PlPropList s_GM_PlayerPropsSide::*list;
  std::string s_GM_PlayerSide::*choice;
  const char* file;  // that must be there
  std::string s_GM_PlProp::*stem;
};
constexpr s_GM_PlPropKind GM_PLPROP_KINDS[] = {
    {"head", 32, &s_GM_PlayerPropsSide::head, &s_GM_PlayerSide::head, "g\\characters\\_heads\\%s\\%s.bes",
     &s_GM_PlProp::model},
    {"headhat", 32, &s_GM_PlayerPropsSide::headhat, &s_GM_PlayerSide::headhat, "g\\equipments\\head gear\\%s.bes",
     &s_GM_PlProp::model},
    {"headequip", 32, &s_GM_PlayerPropsSide::headequip, &s_GM_PlayerSide::headequip, "g\\equipments\\head gear\\%s.bes",
     &s_GM_PlProp::model},
    {"voice", 16, &s_GM_PlayerPropsSide::voice, &s_GM_PlayerSide::voice, "snd2\\genspeech\\%s\\speech.ini",
     &s_GM_PlProp::internal_name},
};
