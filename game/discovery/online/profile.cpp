/*
 * Reads the stored online profile one value at a time, from the store on every call; a missing id
 * becomes -1, on which LoadOnlineProfile starts no login.
 */
#include "game/discovery/online/profile.h"

#include "game/core/settings/profile_store.h"

static std::string Read(const char* key) { return GMENU_SaveDir_ReadText(GAM_ONLINE_GetProfilePath(), key); }

std::string GAM_ONLINE_ReadEmail() { return Read(GAM_ONLINE_EmailKey()); }
std::string GAM_ONLINE_ReadPassword() { return Read(GAM_ONLINE_PasswordKey()); }
std::string GAM_ONLINE_ReadNick() { return Read(GAM_ONLINE_NickKey()); }

i32 GAM_ONLINE_ReadProfileId() {
  return GMENU_SaveDir_ReadInt(GAM_ONLINE_GetProfilePath(), GAM_ONLINE_ProfileIdKey()).value_or(-1);
}
