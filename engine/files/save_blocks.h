// Save-game blocks: {u32 id, u32 size with these 8 bytes, data}. A block's reader takes exactly what its writer wrote.
#pragma once
#include <cstdio>

#include "base/types.h"

struct s_NOD;

void GAM_SAV_Begin(u32 id);  // empties the buffer, writes the head
void GAM_SAV_Extend(const void* data, u32 size);
void GAM_SAV_ExtendNod(s_NOD* nod);  // u32 entity index, then u64 node id only when the index is not 0
// u32 count of characters with the terminating zero, then the characters; null writes 0.
void GAM_SAV_ExtendStr(const char* text);
void GAM_SAV_ExtendStrU(const char16_t* text);
int GAM_SAV_End(FILE* file);          // 1 = written
u8* GAM_SAV_GetBlockCopy(u32* size);  // with the head; the caller frees it with free()
void GAM_SAV_Release();

// The reader announces each buffer it hands out (null: forget). Reads beyond it give zeros and mark the failure.
void GAM_SAV_SetReadData(const u8* data, u32 size);
int GAM_SAV_ReadFailed();
void GAM_SAV_Get(void* dst, const u8* data, u32* pos, u32 size);
// Moves on and gives the bytes where they lie; null when they are not all there.
const u8* GAM_SAV_Take(const u8* data, u32* pos, u32 size);
// A stored number of entries of at least `entry_size` bytes; more than can follow is a failure and 0.
u32 GAM_SAV_GetCount(const u8* data, u32* pos, u32 entry_size);
int GAM_SAV_GetStr(char* dst, u32 cap, const u8* data,
                   u32* pos);                         // cut to cap; the position moves by the stored length
char* GAM_SAV_GetStrAlloc(const u8* data, u32* pos);  // null for a stored null; freed with free()
char16_t* GAM_SAV_GetStrUAlloc(const u8* data, u32* pos);
