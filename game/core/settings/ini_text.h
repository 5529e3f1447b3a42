// Values of parsed ini files as texts.
#pragma once

#include <string>

#include "engine/core/utf8.h"
#include "engine/files/ini.h"

// False when the key has no such value. Longer ones are cut. People write these files by hand, in UTF-8, and so this
// comes: for words that are only shown.
template <u32 LONGEST = 255>
bool GAM_IniUtf8(const s_COM_IFB* ini, const char* group, const char* key, int n, std::string* out) {
  char text[LONGEST * 3 + 1];  // the bytes of as many letters
  if (!COM_IFB_GetGroupKeyNthParam(ini, group, key, n, text, sizeof text)) return false;
  *out = TXT_ToUtf8(TXT_FromUtf8(text).substr(0, LONGEST));
  return true;
}

// As all else keeps texts.
template <u32 LONGEST = 255>
bool GAM_IniText(const s_COM_IFB* ini, const char* group, const char* key, int n, std::string* out) {
  if (!GAM_IniUtf8<LONGEST>(ini, group, key, n, out)) return false;
  *out = TXT_NarrowUtf8(*out);
  return true;
}

inline bool GAM_IniHas(const s_COM_IFB* ini, const char* group, const char* key) {
  return COM_IFB_GetGroupKeyNumParams(ini, group, key) > 0;
}
