/*
 * Wraps the engine's registry calls and turns their yes-or-no results into error codes. Null paths
 * and names, and null keys on reading and writing, are answered here without calling the engine.
 * The three typed writers all go through Write.
 */
#include "game/core/system/registry.h"

#include <cstring>

s_REGKEY* W_REG_OpenKey(const char* path) { return path ? REG_Open(path, false) : nullptr; }
s_REGKEY* W_REG_CreateKey(const char* path) { return path ? REG_Open(path, true) : nullptr; }

u32 W_REG_CloseKey(s_REGKEY* key) {
  REG_Close(key);
  return 0;
}

u32 W_REG_GetValueSize(s_REGKEY* key, const char* name, u32* size) {
  return key && name && REG_Get(key, name, nullptr, size, nullptr) ? W_SUCCESS : W_OTHER;
}

// `size` is a copy here, so the caller never learns how many bytes the value had.
u32 W_REG_ReadValue(s_REGKEY* key, const char* name, void* buffer, u32 size) {
  return key && name && REG_Get(key, name, buffer, &size, nullptr) ? W_SUCCESS : W_OTHER;
}

// The name is tested first: a null name gives W_BAD_ARGUMENT, a null key or a refused write
// W_OTHER.
static u32 Write(s_REGKEY* key, const char* name, int kind, const void* data, size_t size) {
  if (!name) return W_BAD_ARGUMENT;
  return key && REG_Set(key, name, kind, data, static_cast<u32>(size)) ? W_SUCCESS : W_OTHER;
}

u32 W_REG_WriteString(s_REGKEY* key, const char* name, const char* text) {
  if (!text) text = "";
  // The ending zero is stored too, so "abc" takes 4 bytes.
  return Write(key, name, REG_TEXT, text, strlen(text) + 1);
}

u32 W_REG_WriteDword(s_REGKEY* key, const char* name, u32 value) {
  return Write(key, name, REG_DWORD, &value, sizeof value);
}

u32 W_REG_WriteBinary(s_REGKEY* key, const char* name, const void* data, u32 size) {
  return data ? Write(key, name, REG_BINARY, data, size) : u32{W_BAD_ARGUMENT};
}
