// Values that outlive the program, with the system layer's error codes.
#pragma once

#include "engine/files/registry.h"
#include "game/core/system/errors.h"

// Null for a null path.
s_REGKEY* W_REG_OpenKey(const char* path);
s_REGKEY* W_REG_CreateKey(const char* path);
u32 W_REG_CloseKey(s_REGKEY* key);
u32 W_REG_GetValueSize(s_REGKEY* key, const char* name, u32* size);
// The true size is not handed back; W_REG_GetValueSize tells it.
u32 W_REG_ReadValue(s_REGKEY* key, const char* name, void* buffer, u32 size);
// A null text is stored as an empty one.
u32 W_REG_WriteString(s_REGKEY* key, const char* name, const char* text);
u32 W_REG_WriteDword(s_REGKEY* key, const char* name, u32 value);
// Null data gives W_BAD_ARGUMENT, even with size 0.
u32 W_REG_WriteBinary(s_REGKEY* key, const char* name, const void* data, u32 size);
