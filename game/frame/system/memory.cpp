/*
 * Puts heap blocks, virtual memory and small number helpers on top of the C library and mmap.
 * W_VMEM_Alloc maps a region and notes its length in `reservations`; later calls with an address
 * and another mode open pages of it. W_VMEM_Free closes pages again or unmaps the whole region by
 * the noted length.
 */
#include "game/frame/system/memory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>

#include "base/random.h"

namespace {

// Reservations go as a whole: nobody tells their length when they are freed.
std::mutex reservations_lock;
std::map<void*, size_t> reservations;

size_t PageSize() { return static_cast<size_t>(sysconf(_SC_PAGESIZE)); }

}  // namespace

// One byte at least: malloc(0) may return null, which would read as a failure.
void* W_MEM_Alloc(size_t size) { return malloc(std::max<size_t>(size, 1)); }
void* W_MEM_AllocDbg(size_t size, const char*, u32) { return W_MEM_Alloc(size); }
void W_MEM_Free(void* block) { free(block); }

u32 W_MEM_Zero(void* block, size_t size) {
  if (block) memset(block, 0, size);
  return 0;
}

void W_MEM_Copy(void* to, const void* from, size_t size) {
  if (to && from) memmove(to, from, size);
}
void W_MEM_MoveBack(void* to, const void* from, size_t size) { W_MEM_Copy(to, from, size); }

void W_MEM_Fill(void* block, u32 element_size, size_t count, u32 value) {
  if (!block) return;
  if (element_size != 4 && element_size != 2) element_size = 1;
  for (size_t i = 0; i < count; i++) memcpy(static_cast<u8*>(block) + i * element_size, &value, element_size);
}

void* W_VMEM_Alloc(void* address, size_t size, u32 mode) {
  if (!size) return nullptr;
  if (mode != W_VMEM_RESERVE && address) {  // pages of a reservation
    // mprotect wants a page start: with 4096-byte pages, 0x5010 and size 0x100 become 0x5000 and
    // 0x110.
    const uptr offset = reinterpret_cast<uptr>(address) % PageSize();
    u8* const page = static_cast<u8*>(address) - offset;
    return mprotect(page, size + offset, PROT_READ | PROT_WRITE) ? nullptr : page;
  }
  const int access = mode == W_VMEM_RESERVE ? PROT_NONE : PROT_READ | PROT_WRITE;
  void* const block = mmap(address, size, access, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (block == MAP_FAILED) return nullptr;
  const std::lock_guard lock(reservations_lock);
  reservations[block] = size;
  return block;
}

i32 W_VMEM_Free(void* address, size_t size, u32 mode) {
  if (!address) return -1;
  if (mode != W_VMEM_RESERVE) {
    // Drops the contents too, so pages that are opened again read as zeros.
    if (madvise(address, size, MADV_DONTNEED)) return -1;
    return mprotect(address, size, PROT_NONE) ? -1 : 0;
  }
  // Held over munmap and erase: otherwise another thread could get the same address, note it, and
  // lose its entry to this erase.
  const std::lock_guard lock(reservations_lock);
  const auto found = reservations.find(address);
  if (found == reservations.end()) return -1;
  const int freed = munmap(address, found->second);
  reservations.erase(found);
  return freed ? -1 : 0;
}

u32 W_RAND_Int(u32 n) { return n * static_cast<u32>(crt_rand()) >> 15; }
// Negated as unsigned, since -INT32_MIN overflows; INT32_MIN comes back as it is.
i32 W_MATH_Abs(i32 v) { return v < 0 ? static_cast<i32>(0u - static_cast<u32>(v)) : v; }
float W_MATH_Round(float v) { return std::trunc(v); }

i32 W_MATH_RoundToInt(float v) {
  constexpr float LIMIT = 2147483648.0f;
  // Written as a negation so that NaN lands here too, and gives INT32_MIN.
  if (!(v > -LIMIT && v < LIMIT)) return v > 0 ? INT32_MAX : INT32_MIN;
  return static_cast<i32>(std::nearbyint(v));
}
