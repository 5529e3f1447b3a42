/*
 * Wraps the C heap, page mappings, the random generator and some arithmetic in the calls of the
 * system layer. Address space is reserved without access, then committed and decommitted in pages
 * by changing the protection, and given back as a whole. The length of each mapping is kept under
 * a mutex until then.
 */
#include "game/core/system/memory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <span>

#include "base/random.h"

namespace {

// Reservations go as a whole: nobody tells their length when they are freed.
std::mutex reservations_lock;
std::map<void*, size_t> reservations;

// Widens a block to the beginning of its first page; the system rounds the end by itself.
std::span<u8> WholePages(void* address, size_t size) {
  // With pages of 4096 bytes, address 0x12345 and size 0x100 become 0x12000 and 0x445.
  const uptr offset = reinterpret_cast<uptr>(address) % static_cast<uptr>(sysconf(_SC_PAGESIZE));
  return {static_cast<u8*>(address) - offset, size + offset};
}

}  // namespace

// At least one byte, as malloc(0) may return null, which would look like a failure.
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
  // Elements of 2 or 1 bytes take the first bytes of value in memory, its low ones on a
  // little-endian machine.
  if (element_size != 4 && element_size != 2) element_size = 1;
  for (size_t i = 0; i < count; i++) memcpy(static_cast<u8*>(block) + i * element_size, &value, element_size);
}

void* W_VMEM_Alloc(void* address, size_t size, u32 mode) {
  if (!size) return nullptr;
  if (mode != W_VMEM_RESERVE && address) {  // pages of a reservation
    const std::span<u8> pages = WholePages(address, size);
    return mprotect(pages.data(), pages.size(), PROT_READ | PROT_WRITE) ? nullptr : pages.data();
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
    const std::span<u8> pages = WholePages(address, size);
    // Private anonymous pages lose their contents here and read as zeros once they are committed
    // again.
    if (madvise(pages.data(), pages.size(), MADV_DONTNEED)) return -1;
    return mprotect(pages.data(), pages.size(), PROT_NONE) ? -1 : 0;
  }
  const std::lock_guard lock(reservations_lock);
  const auto found = reservations.find(address);
  if (found == reservations.end()) return -1;
  const int freed = munmap(address, found->second);
  reservations.erase(found);
  return freed ? -1 : 0;
}

u32 W_RAND_Int(u32 n) { return n * static_cast<u32>(crt_rand()) >> 15; }
// The negation is unsigned because that of INT32_MIN would overflow; that value comes back
// unchanged.
i32 W_MATH_Abs(i32 v) { return v < 0 ? static_cast<i32>(0u - static_cast<u32>(v)) : v; }
float W_MATH_Round(float v) { return std::trunc(v); }

i32 W_MATH_RoundToInt(float v) {
  constexpr float LIMIT = 2147483648.0f;
  // Written as a negation so that NaN, which fails both comparisons, ends here too and gives
  // INT32_MIN.
  if (!(v > -LIMIT && v < LIMIT)) return v > 0 ? INT32_MAX : INT32_MIN;
  return static_cast<i32>(std::nearbyint(v));
}
