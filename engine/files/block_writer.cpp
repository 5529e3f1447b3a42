/*
 * Builds one block at a time in a shared buffer: the id, the total size, then what the Extend
 * functions append. GAM_SAV_Begin starts it over and has to come first. GAM_SAV_End and
 * GAM_SAV_GetBlockCopy fill in the size and keep the content, so both can be used on one block.
 */
#include "engine/files/block_writer.h"

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "engine/scene/node.h"
#include "engine/scene/search.h"

namespace {

constexpr u32 HEAD = 8;

std::vector<u8> g_block;

void StoreSize() {
  // The head counts too: a block with a single u32 in it stores 12.
  const u32 size = static_cast<u32>(g_block.size());
  memcpy(g_block.data() + sizeof(u32), &size, sizeof size);
}

template <class C>
void ExtendText(const C* text) {
  // Null gives a count of 0, an empty text 1 for its terminating zero.
  const u32 count = text ? static_cast<u32>(std::char_traits<C>::length(text)) + 1 : 0;
  GAM_SAV_Extend(&count, sizeof count);
  GAM_SAV_Extend(text, count * static_cast<u32>(sizeof(C)));
}

}  // namespace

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
  if (index) GAM_SAV_Extend(&nod->id, sizeof nod->id);
}

void GAM_SAV_ExtendStr(const char* text) { ExtendText(text); }
void GAM_SAV_ExtendStrU(const char16_t* text) { ExtendText(text); }

bool GAM_SAV_End(FILE* file) {
  if (!file || g_block.size() < HEAD) return false;
  StoreSize();
  return fwrite(g_block.data(), 1, g_block.size(), file) == g_block.size();
}

// The copy comes from malloc and is the caller's to free; null when no block is begun.
u8* GAM_SAV_GetBlockCopy(u32* size) {
  *size = 0;
  if (g_block.size() < HEAD) return nullptr;
  StoreSize();
  *size = static_cast<u32>(g_block.size());
  return static_cast<u8*>(memcpy(malloc(g_block.size()), g_block.data(), g_block.size()));
}

void GAM_SAV_Release() { g_block = {}; }
