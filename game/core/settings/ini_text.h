// Values of parsed ini files as texts.
#pragma once

#include <string>

#include "engine/core/utf8.h"
#include "engine/files/ini.h"

// False when the key has no such value. Longer ones are cut. People write these files by hand, in UTF-8.
template <u32 LONGEST = 255>
bool GAM_IniText(const s_COM_IFB* ini, const char* group, const char* key, int n, std::string* out) {
  char text[LONGEST + 1];
  if (!COM_IFB_GetGroupKeyNthParam(ini, group, key, n, text, sizeof text)) return false;
  *out = TXT_NarrowUtf8(text);
  return true;
}

inline bool GAM_IniHas(const s_COM_IFB* ini, const char* group, const char* key) {
  return COM_IFB_GetGroupKeyNumParams(ini, group, key) > 0;
}
