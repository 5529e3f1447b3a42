// File fingerprints that must be equal on all machines.
#pragma once
#include "base/types.h"

int CRPT_GetHash(const void* data, u64 size, u8 out[20]);             // 1 = done
int CRPT_GetFileHash(const char* file, u64 first_bytes, u8 out[20]);  // of at most first_bytes; 0 = unreadable
