// The online profile that the player has signed in with, as the menus' store keeps it.
#pragma once
#include <string>

#include "base/types.h"

inline const char* GAM_ONLINE_GetProfilePath() { return "player\\online_profile"; }
inline const char* GAM_ONLINE_EmailKey() { return "email"; }
inline const char* GAM_ONLINE_PasswordKey() { return "password"; }
inline const char* GAM_ONLINE_NickKey() { return "nick"; }
inline const char* GAM_ONLINE_ProfileIdKey() { return "profile.id"; }

// "" when missing.
std::string GAM_ONLINE_ReadEmail();
std::string GAM_ONLINE_ReadPassword();
std::string GAM_ONLINE_ReadNick();
i32 GAM_ONLINE_ReadProfileId();  // -1 when there is none
