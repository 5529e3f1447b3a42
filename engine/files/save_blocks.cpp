/*
 * Builds save blocks in one growing buffer and reads them back with bounds checks. A writer calls
 * GAM_SAV_Begin, then the Extend functions, then GAM_SAV_End or GAM_SAV_GetBlockCopy, which fill
 * in the size. A reader announces its buffer with GAM_SAV_SetReadData; the reads go through Take,
 * which moves the caller's position and notes a failure in g_read. Both sides use shared globals,
 * so one block is built and one buffer read at a time.
 */
#include "engine/files/save_blocks.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "base/box.h"
#include "engine/files/save_io.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"

namespace {

constexpr u32 HEAD = 8;

std::vector<u8> g_block;

struct s_ReadData {
  const u8* data = nullptr;
  u32 size = 0;
  bool failed = false;
} g_read;

// Fills bytes 4 to 7 of the head, which GAM_SAV_Begin left zero; the size is known only when the
// block is complete.
void StoreSize() {
  const u32 size = static_cast<u32>(g_block.size());
  memcpy(g_block.data() + sizeof(u32), &size, sizeof size);
}

template <class C>
void ExtendText(const C* text) {
  // u"ab" gives the count 3 and 6 bytes of characters; an empty text gives 1, which keeps it apart
  // from null.
  const u32 count = text ? static_cast<u32>(std::char_traits<C>::length(text)) + 1 : 0;
  GAM_SAV_Extend(&count, sizeof count);
  GAM_SAV_Extend(text, count * static_cast<u32>(sizeof(C)));
}

// Moves over `size` bytes and gives them; null when they are not all there, which ends the reading of this buffer.
const u8* Take(const u8* data, u32* pos, u64 size) {
  // `data` may also point into the middle of the announced buffer; `room` then counts from there.
  const bool known = g_read.data && data >= g_read.data && data <= g_read.data + g_read.size;
  const u32 room = known ? static_cast<u32>(g_read.data + g_read.size - data) : 0;
  // Subtracting avoids an overflow of *pos + size: with room 10 and position 8, a size of 4
  // exceeds the 2 left.
  if (*pos <= room && size <= room - *pos) {
    const u8* const from = data + *pos;
    *pos += static_cast<u32>(size);
    return from;
  }
  g_read.failed = true;
  if (known) *pos = room;
  return nullptr;
}

template <class C>
C* TakeText(const u8* data, u32* pos) {
  u32 count = 0;
  GAM_SAV_Get(&count, data, pos, sizeof count);
  const u8* const from = count ? Take(data, pos, u64{count} * sizeof(C)) : nullptr;
  if (!from) return nullptr;
  // One character more than stored, so that the text ends even if the stored zero is damaged.
  C* const text = static_cast<C*>(malloc((size_t{count} + 1) * sizeof(C)));
  memcpy(text, from, count * sizeof(C));
  text[count] = 0;
  return text;
}

}  // namespace

void GAM_SAV_MarkFailed() { g_read.failed = true; }

void GAM_SAV_Begin(u32 id) {
  g_block.assign(HEAD, 0);
  memcpy(g_block.data(), &id, sizeof id);
}

void GAM_SAV_Extend(const void* data, u32 size) {
  const auto* bytes = static_cast<const u8*>(data);
  g_block.insert(g_block.end(), bytes, bytes + size);
}

void GAM_SAV_ExtendNod(s_NOD* nod) {
  const s_NOD* const entity = nod ? BES_GetParentEntity(nod) : nullptr;
  const u32 index = entity ? entity->entity : 0;
  GAM_SAV_Extend(&index, sizeof index);
  // The id follows a nonzero index only, so a reader must look at the index before it takes 8 more
  // bytes.
  if (index) GAM_SAV_Extend(&nod->id, sizeof nod->id);
}

void GAM_SAV_ExtendStr(const char* text) { ExtendText(text); }
void GAM_SAV_ExtendStrU(const char16_t* text) { ExtendText(text); }

int GAM_SAV_End(FILE* file) {
  if (!file || g_block.size() < HEAD) return 0;
  StoreSize();
  return fwrite(g_block.data(), 1, g_block.size(), file) == g_block.size();
}

u8* GAM_SAV_GetBlockCopy(u32* size) {
  *size = 0;
  if (g_block.size() < HEAD) return nullptr;
  StoreSize();
  *size = static_cast<u32>(g_block.size());
  return static_cast<u8*>(memcpy(malloc(g_block.size()), g_block.data(), g_block.size()));
}

void GAM_SAV_Release() { g_block = {}; }

// Null keeps the failure flag, so it can still be asked for after the buffer is forgotten; a new
// buffer clears it.
void GAM_SAV_SetReadData(const u8* data, u32 size) { g_read = {data, data ? size : 0, data ? false : g_read.failed}; }
int GAM_SAV_ReadFailed() { return g_read.failed; }

void GAM_SAV_Get(void* dst, const u8* data, u32* pos, u32 size) {
  if (size == 0) return;
  if (const u8* const from = Take(data, pos, size))
    memcpy(dst, from, size);
  else
    memset(dst, 0, size);
}

const u8* GAM_SAV_Take(const u8* data, u32* pos, u32 size) { return Take(data, pos, size); }

u32 GAM_SAV_GetCount(const u8* data, u32* pos, u32 entry_size) {
  u32 count = 0;
  GAM_SAV_Get(&count, data, pos, sizeof count);
  // A trial on a copy of the position: the entries must fit but are not consumed. A count of 1000
  // with entries of 4 bytes fails when 100 bytes are left, and the position then goes to the end.
  u32 end = *pos;
  if (Take(data, &end, u64{count} * entry_size)) return count;
  *pos = end;
  return 0;
}

int GAM_SAV_GetStr(char* dst, u32 cap, const u8* data, u32* pos) {
  char* const text = TakeText<char>(data, pos);
  // With a cap of 4, "abcdef" becomes "abc" and its zero.
  const size_t length = text && cap ? std::min<size_t>(strlen(text), cap - 1) : 0;
  if (length) memcpy(dst, text, length);
  if (cap) dst[length] = 0;
  free(text);
  // False also after an earlier failure in the same buffer.
  return !g_read.failed;
}

char* GAM_SAV_GetStrAlloc(const u8* data, u32* pos) { return TakeText<char>(data, pos); }
char16_t* GAM_SAV_GetStrUAlloc(const u8* data, u32* pos) { return TakeText<char16_t>(data, pos); }

void c_BoxOriented::Save() const { s_SAV_Writer()(center, axis_x, axis_y, axis_z, half_x, half_y, half_z); }
// The fields must stay in the order of Save, as nothing in the data names them.
void c_BoxOriented::Load(const u8* data, u32* position) {
  s_SAV_Reader{data, position}(center, axis_x, axis_y, axis_z, half_x, half_y, half_z);
}
