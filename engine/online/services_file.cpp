#include "engine/online/services_file.h"

#include "engine/files/ini.h"
#include "engine/online/service_hosts.h"

bool GSU_ReadServiceFile(const char* path) {
  s_COM_IFB ini;
  char host[256] = "", key[32] = "";
  const bool found = COM_IFB_InitOptional(&ini, path) &&
                     COM_IFB_GetGroupKeyNthParam(&ini, "Online", "host", 0, host, sizeof host) && *host;
  if (found) GSU_SetServiceHost(host);
  if (found && COM_IFB_GetGroupKeyNthParam(&ini, "Online", "key", 0, key, sizeof key)) GSU_SetServiceKey(key);
  COM_IFB_Release(&ini);
  return found;
}
