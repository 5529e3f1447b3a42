/*
 * Stores and finds the named fields of saved games: a name lies there as its 32-bit hash, then
 * come the length and the bytes. Enter finds a field and narrows the shared reader to it, and
 * Leave puts the reader back, so an Enter that returned true needs its Leave. Blocks without names
 * have no hashes to search; a table made from a text list tells which fields their records hold.
 */
#include "engine/files/block_fields.h"

#include <charconv>
#include <utility>

#include "base/hash.h"
#include "engine/core/log.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"

// ---- writing ----

void s_SAV_Writer::Name(std::string_view name) const { Value(Fnv32(name)); }

void GAM_SAV_ExtendNod(const s_SAV_Writer& out, s_NOD* nod) {
  const s_NOD* const entity = nod ? BES_GetParentEntity(nod) : nullptr;
  const u32 index = entity ? entity->entity : 0;
  out.Value(index);
  if (index) out.Value(nod->id);
}

// ---- reading ----

c_SAV_NamelessFields::c_SAV_NamelessFields(std::string_view list) {
  // Record names in a row share the fields after them: `A: B: x:12 y*3` keeps 12 bytes for A:x and
  // B:x, and 3 entries for A:y and B:y. The next record name after a field starts a new group.
  std::vector<std::string> records;
  bool is_new = true;
  while (!list.empty()) {
    const std::string_view word = list.substr(0, list.find_first_of(" \n"));
    list.remove_prefix(std::min(word.size() + 1, list.size()));
    if (word.empty()) continue;
    const bool names_record = word.back() == ':';
    if (names_record) {
      if (is_new) records.clear();
      records.emplace_back(word.substr(0, word.size() - 1));
    } else {
      const size_t end = std::min(word.find_first_of(":*"), word.size());
      s_Held of_field;
      if (end < word.size()) {
        u32& size = word[end] == ':' ? of_field.bytes : of_field.entries;
        std::from_chars(word.data() + end + 1, word.data() + word.size(), size);
      }
      for (const std::string& record : records) held.emplace(record + ":" + std::string(word.substr(0, end)), of_field);
    }
    is_new = !names_record;
  }
}

const c_SAV_NamelessFields::s_Held* c_SAV_NamelessFields::Find(const std::string& record,
                                                               std::string_view field) const {
  const auto found = held.find(record + ":" + std::string(field));
  return found == held.end() ? nullptr : &found->second;
}

// A length beyond the end is cut to what is left and marks the reader as failed.
void s_SAV_Reader::Narrow(size_t length, s_Around* around) const {
  s_ByteReader& in = *bytes;
  const u8* const begin = in.data + in.position;
  if (length > in.Left()) {
    in.failed = true;
    length = in.Left();
  }
  // Moved on before the copy is kept, so Leave resumes behind the field however little of it was
  // read.
  in.position += length;
  around->bytes = in;
  in = s_ByteReader(begin, length);
  in.failed = around->bytes.failed;
}

bool s_SAV_Reader::Enter(std::string_view name, s_Around* around) const {
  if (Failed()) return false;
  if (nameless) return EnterNameless(name, around);
  if (EnterNamed(Fnv32(name), around)) return true;
  LG(LOG_INFO, "Saved game: it has no field %s", std::string(name));
  return false;
}

// Looks from here to the end, then from the beginning: mostly the fields are read as they lie.
bool s_SAV_Reader::EnterNamed(u32 name, s_Around* around) const {
  s_ByteReader& in = *bytes;
  const size_t here = in.position;
  for (const bool from_begin : {false, true}) {
    if (from_begin) in.position = 0;
    while (from_begin ? in.position < here : in.Left() > 0) {
      const u32 number = in.U32(), length = in.U32();
      if (number == name) {
        Narrow(length, around);
        return true;
      }
      in.Skip(length);
      if (in.failed) return false;
    }
  }
  in.position = here;
  return false;
}

// A block that ends early is older still than the last fields.
bool s_SAV_Reader::EnterNameless(std::string_view name, s_Around* around) const {
  const c_SAV_NamelessFields::s_Held* held = nameless->fields->Find(nameless->record, name);
  if (!held || !bytes->Left()) return false;
  // Only the last part of the path is kept: field c in record a/b makes the record b/c.
  const std::string above = nameless->record.substr(nameless->record.rfind('/') + 1);
  around->record = std::exchange(nameless->record, above + "/" + std::string(name));
  nameless->entries = held->entries;
  // Without a known size nothing is narrowed, and Leave keeps the position that reading has
  // reached.
  if (held->bytes) Narrow(held->bytes, around);
  return true;
}

void s_SAV_Reader::Leave(const s_Around& around) const {
  if (nameless) nameless->record = around.record;
  if (!around.bytes.data) return;
  // Kept aside because the reader put back carries the flag from before the field was read.
  const bool failed = Failed();
  *bytes = around.bytes;
  if (failed) Fail();
}

void s_SAV_Reader::CheckFields() const {
  if (nameless) return;
  // Walks a copy, so the reader itself stays where it is.
  s_ByteReader ahead = *bytes;
  while (ahead.Left()) {
    ahead.U32();
    ahead.Skip(ahead.U32());
  }
  if (ahead.failed) Fail();
}
