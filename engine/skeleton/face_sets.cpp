/*
 * Reads and writes the table of face expressions and keeps the loaded one in a single list for
 * lookups. FACE_LoadSets parses into a fresh list and swaps it in after the last set was read
 * well, so a failed reload changes nothing. Reader and writer share one layout: four header words,
 * the group sizes, then the sets as flags, weights, name length and name.
 */
#include "engine/skeleton/face_sets.h"

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"

namespace {

// GROUPS adds up to ten, the size of s_FACE_Set::weights. Change both together, or the file would
// announce another number of weights than FACE_WriteSets puts out.
constexpr u32 MARK = 0x37563275, VERSION = 1, GROUPS[] = {5, 3, 1, 1};  // weights in each group
constexpr u64 MOST_WEIGHTS = 1000;
std::vector<s_FACE_Set> g_sets;

bool ReadSet(s_ByteReader* in, u64 weights, s_FACE_Set* out) {
  out->flags = in->U32();
  for (u64 i = 0; i < weights && !in->failed; i++) {
    const float weight = in->F32();
    if (!IsFinite(weight)) return false;
    // Surplus weights are still read, to reach the name behind them, and then dropped; absent ones
    // stay 0.
    if (i < out->weights.size()) out->weights[i] = weight;
  }
  in->Text(out->name, in->Count(1));
  return !in->failed;
}

}  // namespace

bool FACE_ReadSets(const std::vector<u8>& bytes, std::vector<s_FACE_Set>* out) {
  s_ByteReader in(bytes);
  in.U32();  // a mark that no reader checks
  if (in.U32() > VERSION) return false;
  const u32 count = in.U32();
  const u32 groups = in.Count(4);
  u64 weights = 0;
  for (u32 i = 0; i < groups; i++) weights += in.U32();
  if (in.failed || weights > MOST_WEIGHTS) return false;
  // A count that is too large ends at the first set the bytes cannot fill. On false, out may
  // already hold the sets before the bad one.
  for (u32 i = 0; i < count; i++) {
    s_FACE_Set set;
    if (!ReadSet(&in, weights, &set)) return false;
    out->push_back(std::move(set));
  }
  return true;
}

std::vector<u8> FACE_WriteSets(const std::vector<s_FACE_Set>& sets) {
  s_ByteWriter out;
  for (const u32 word : {MARK, VERSION, static_cast<u32>(sets.size()), u32{std::size(GROUPS)}}) out.U32(word);
  for (const u32 size : GROUPS) out.U32(size);
  for (const s_FACE_Set& set : sets) {
    out.U32(set.flags);
    for (const float weight : set.weights) out.F32(weight);
    out.U32(static_cast<u32>(set.name.size()));
    out.Block(set.name.data(), set.name.size());
  }
  return std::move(out.bytes);
}

void FACE_LoadSets() {
  std::vector<u8> bytes;
  std::vector<s_FACE_Set> sets;
  if (!FS_ReadAll(FACE_SETS_FILE, &bytes)) return LOG_BadFile(FACE_SETS_FILE, "no face expressions");
  if (!FACE_ReadSets(bytes, &sets)) return LOG_BadFile(FACE_SETS_FILE, "broken face expressions, the old ones stay");
  g_sets = std::move(sets);
}

// The pointer leads into g_sets and dies with the next successful FACE_LoadSets.
const s_FACE_Set* FACE_FindSet(const char* name) {
  for (const s_FACE_Set& set : g_sets)
    if (COM_TXT_strings_same(set.name.c_str(), name)) return &set;
  return nullptr;
}
