// Variables of scripts in saved games.
#include <algorithm>
#include <cstring>
#include <map>
#include <set>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/files/block_fields.h"
#include "engine/script/machine.h"
#include "engine/script/script.h"

namespace {

// Writes the variables of scripts as raw bytes behind a short head, and brings them back even into
// a program that has changed. The head names the list of types that the bytes were laid out by;
// the lists themselves are saved apart, once each. On loading, SCR_LoadLists or SCR_KnowVariables
// must have filled Lists() before SCR_LoadScriptGlobals meets values of another list than the
// program's own. An unchanged program gets its bytes copied, otherwise a carrier moves them from
// the old layout to the new one.
constexpr u32 SAVED_WHOLE = 0x31564753;  // "SGV1": fingerprint, size, values
constexpr u32 SAVED = 0x32564753;        // "SGV2": list, literals, size, values

// By their own fingerprint, and by that of a program's variables, which older saves hold. The last type is the record
// of all variables.
std::map<u64, s_SCR_Types>& Lists() {
  // Never deleted, so it can still be used while other static objects are being destroyed at exit.
  static auto* lists = new std::map<u64, s_SCR_Types>;
  return *lists;
}

std::vector<u8> ListOf(const s_SCR_Program& p) {
  s_ByteWriter w;
  // Ends with the type at p.list, which makes the record of all variables the last one; Restore
  // finds it there by the size of the list.
  p.types.Write(&w, p.list + 1);
  return std::move(w.bytes);
}

void MakeFingerprints(s_SCR_Loaded* loaded) {
  const s_SCR_Program& p = loaded->program;
  // Made once per program. Without a list both stay 0, so Restore has to look at p.list before it
  // trusts a match.
  if (loaded->list || !p.list) return;
  const std::vector<u8> list = ListOf(p);
  loaded->list = SCR_ContentHash(list.data(), list.size());
  loaded->literals = SCR_ContentHash(p.literals.data(), p.literals.size());
}

// What a saved game says of the variables before their values.
struct s_Saved {
  bool is_whole = false;
  u64 list = 0;
  u64 literals = 0;
  const u8* values = nullptr;
  u32 bytes = 0;
  u32 taken = 0;  // with the head
};

bool ReadHead(const void* data, u32 size, s_Saved* out) {
  s_ByteReader in(data, size);
  const u32 form = in.U32();
  if (form != SAVED && form != SAVED_WHOLE) return false;
  out->is_whole = form == SAVED_WHOLE;
  // The old form has a fingerprint of 32 bits and none of the literals. With 100 bytes of values
  // it takes 4+4+4+100 = 112 bytes, the newer one 4+8+8+4+100 = 124.
  out->list = out->is_whole ? in.U32() : in.U64();
  if (!out->is_whole) out->literals = in.U64();
  out->bytes = in.U32();
  out->values = static_cast<const u8*>(data) + in.position;
  in.Skip(out->bytes);
  out->taken = static_cast<u32>(in.position);
  return !in.failed;
}

}  // namespace

// Each list once and in a fixed order: whatever ran before, the same game saves the same.
void SCR_SaveLists(const s_SAV_Writer& out) {
  // The set drops doubles and sorts by content, so the order in which programs were loaded does
  // not show in the file.
  std::set<std::pair<u32, std::vector<u8>>> met;  // fingerprint and list
  for (const s_SCR_Loaded* const loaded : SCR_GetPrograms())
    if (const s_SCR_Program& p = loaded->program; p.list && p.variables) met.emplace(p.fingerprint, ListOf(p));
  const std::vector lists(met.begin(), met.end());
  out.Each("programs", lists, [&](const auto& one) {
    const u32 fingerprint = one.first;
    const std::vector<u8>& list = one.second;
    out(NAMED(fingerprint, list));
  });
}

void SCR_LoadLists(const s_SAV_Reader& in) {
  in.Each("programs", [&] {
    u32 fingerprint = 0;
    std::vector<u8> list;
    in(NAMED(fingerprint, list));
    s_SCR_Types types;
    s_ByteReader from(list);
    if (!types.Read(&from) || types.all.size() <= VALUES) return in.Fail();
    // Under two keys: the hash of the list is what an "SGV2" head holds, the fingerprint what an
    // "SGV1" head holds. The copy has to come before the move.
    Lists()[SCR_ContentHash(list.data(), list.size())] = types;
    Lists()[fingerprint] = std::move(types);
  });
}

bool SCR_KnowVariables(const char* declarations) {
  s_SCR_Program p;
  if (!SCR_ReadDeclarations(declarations, &p)) return false;
  // Cuts off types behind the record of all variables, since Restore takes the last one for it.
  p.types.all.resize(p.list + 1);
  Lists()[p.fingerprint] = std::move(p.types);
  return true;
}

bool SCR_SaveScriptGlobals(u32 h, void* buf, u32* size) {
  if (!size) return false;
  const u32 room = *size;
  *size = 0;
  const s_SCR_Instance* s = SCR_Find(h);
  if (!s) return false;
  const s_SCR_Program& p = s->loaded->program;
  if (!p.variables) return true;
  MakeFingerprints(s->loaded.get());
  s_ByteWriter w;
  if (p.list) {
    w.U32(SAVED);
    w.U64(s->loaded->list);
    w.U64(s->loaded->literals);
  } else {
    w.U32(SAVED_WHOLE);
    w.U32(p.fingerprint);
  }
  w.U32(p.variables);
  // So far `w` holds just the head, hence the sum. A null buffer fails like a small one, with
  // *size at 0, so the size needed is not told.
  if (!buf || room < w.bytes.size() + p.variables) return false;
  w.Block(s->memory.get(), p.variables);
  memcpy(buf, w.bytes.data(), w.bytes.size());
  *size = static_cast<u32>(w.bytes.size());
  return true;
}

// False when nobody knows what the values are called.
static bool Restore(const s_Saved& saved, s_SCR_Loaded* loaded, u8* values, s_SCR_Found* found) {
  const s_SCR_Program& p = loaded->program;
  if (saved.is_whole && saved.list == p.fingerprint && saved.bytes == p.variables) {
    // The same program: even addresses of texts stay right. `found` keeps its zeros here, which
    // does not mean that variables were lost.
    memcpy(values, saved.values, saved.bytes);
    return true;
  }
  MakeFingerprints(loaded);
  const bool is_own = saved.list == loaded->list;
  const auto known = Lists().find(saved.list);
  if (!p.list || (!is_own && known == Lists().end())) return false;
  const s_SCR_Types& types = is_own ? p.types : known->second;
  const u32 all = is_own ? p.list : static_cast<u32>(types.all.size() - 1);
  // The carrier reads the saved bytes by this record, so a differing size would lead it past them
  // or to wrong places.
  if (types.all[all].size != saved.bytes) return false;
  // Equal types do not suffice for addresses of literals: a changed text may have shifted the
  // others.
  const bool has_same_texts = is_own && saved.literals == loaded->literals;
  found->saved = static_cast<u32>(types.all[all].parts.size());
  c_SCR_Carrier carrier(types, p.types, has_same_texts);
  found->found = carrier.CarryRecord(all, saved.values, p.list, values);
  for (const std::string& name : carrier.GetLost()) found->lost += " " + name;
  found->may_miss = carrier.MayMissValues();
  return true;
}

int SCR_LoadScriptGlobals(u32 h, const void* data, u32 size, s_SCR_Found* count) {
  s_SCR_Instance* const s = SCR_Find(h);
  if (!s || (!data && size)) return -1;
  // Works on a copy that begins with the program's start values: variables that the save lacks
  // keep those, and a failure leaves the script as it was. Size 0 thus resets all variables and
  // answers 0.
  std::vector<u8> values = s->loaded->program.start;
  values.resize(s->loaded->program.variables);
  s_Saved saved;
  s_SCR_Found found;
  if (size && !(ReadHead(data, size, &saved) && Restore(saved, s->loaded.get(), values.data(), &found))) {
    LG(LOG_WARNING, "Saved game: the variables of %s are damaged, or of a script that is not known", s->name);
    return -1;
  }
  if (!found.lost.empty()) LG(LOG_WARNING, "Saved game: %s has no place for%s", s->name, found.lost);
  // Only the variables are overwritten; the stack behind them in the same memory is left alone.
  std::copy(values.begin(), values.end(), s->memory.get());
  if (count) *count = found;
  return static_cast<int>(saved.taken);
}
