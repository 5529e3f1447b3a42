/*
 * Reads the address and key of the online services from an ini file into the global service
 * settings, and tests whether a key would survive being written there.
 */
#include "engine/online/services_file.h"

#include <string>

#include "engine/files/ini.h"
#include "engine/online/service_hosts.h"

// Commas need no backslash here: there is one key.
static std::string ReadKey(const s_COM_IFB& ini) {
  std::string key;
  char part[256];
  // The reader splits at commas, so they are put back: parts "a" and "b" give "a,b".
  for (int i = 0; COM_IFB_GetGroupKeyNthParam(&ini, "Online", "key", i, part, sizeof part); i++)
    key += (i ? "," : "") + std::string(part);
  return key;
}

bool GSU_ReadServiceFile(const char* path) {
  s_COM_IFB ini;
  char host[256] = "";
  const bool found = COM_IFB_InitOptional(&ini, path) &&
                     COM_IFB_GetGroupKeyNthParam(&ini, "Online", "host", 0, host, sizeof host) && *host;
  if (found) GSU_SetServiceHost(host);
  if (found) GSU_SetServiceKey(ReadKey(ini).c_str());
  COM_IFB_Release(&ini);
  return found;
}

bool GSU_FitsServiceFile(const char* key) {
  s_COM_IFB ini;
  // Write, parse and compare: a key fits if the same text comes back.
  const std::string text = "[Online]\nkey = " + COM_IFB_Escape(key);
  return COM_IFB_InitText(&ini, text.data(), text.size()) && ReadKey(ini) == key;
}
