// Memory, random numbers and rounding of the system layer.
#pragma once

#include <cstddef>

#include "base/types.h"

void* W_MEM_Alloc(size_t size);
void* W_MEM_AllocDbg(size_t size, const char* caller, u32 word);
void W_MEM_Free(void* block);  // also frees what other code of the module allocated with malloc
u32 W_MEM_Zero(void* block, size_t size);
void W_MEM_Copy(void* to, const void* from, size_t size);                 // forwards
void W_MEM_MoveBack(void* to, const void* from, size_t size);             // backwards, for ranges that overlap upwards
void W_MEM_Fill(void* block, u32 element_size, size_t count, u32 value);  // elements of 4, 2 or 1 bytes

constexpr u32 W_VMEM_RESERVE = 1;  // else pages are committed
void* W_VMEM_Alloc(void* address, size_t size, u32 mode);
i32 W_VMEM_Free(void* address, size_t size, u32 mode);

u32 W_RAND_Int(u32 n);  // in [0, n)
i32 W_MATH_Abs(i32 v);
float W_MATH_Round(float v);     // towards zero
i32 W_MATH_RoundToInt(float v);  // halves to the even neighbour
