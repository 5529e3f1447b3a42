// Save-game blocks: {u32 id, u32 size with these 8 bytes, data}. A block's reader (engine/files/block_fields.h) takes
// exactly what its writer wrote.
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
bool GAM_SAV_End(FILE* file);         // true = written
u8* GAM_SAV_GetBlockCopy(u32* size);  // with the head; the caller frees it with free()
void GAM_SAV_Release();
