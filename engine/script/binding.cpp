/*
 * Turns the arguments of a script into native pointers and records before a call, and carries back
 * afterwards what the handler changed. Two translations can follow each other: a view leads from
 * the form that the running script knows to the one the game has, then a walk over the fields
 * turns addresses and handles into pointers. A bad argument marks the call as refused, and the
 * typed wrapper then doesn't run the function.
 */
#include "engine/script/binding.h"

#include <algorithm>
#include <cstring>

#include "engine/script/machine.h"

void SCR_Refuse(c_SCR_Call& call, u32 index) {
  // Only the first refusal is remembered; later ones must not hide which argument began it.
  if (call.ok) call.bad = index + 1;
  call.ok = false;
}

void* SCR_ArgMemory(c_SCR_Call& call, u32 index, u32 bytes, u32 align, bool write) {
  const u32 adr = call.r[index];
  if (!adr) return nullptr;
  const s_SCR_Piece piece = SCR_Machine().Memory(adr);
  // The alignment is tested on the real address, because the handler reads and writes right there.
  const bool good =
      piece.left >= bytes && (piece.writable || !write) && reinterpret_cast<uptr>(piece.start) % align == 0;
  if (!good) SCR_Refuse(call, index);
  return good ? piece.start : nullptr;
}

u32 SCR_SizeInScript(const s_SCR_Record& record) {
  const s_SCR_View* const view = SCR_Machine().ViewOf(record);
  return view ? view->script_size : record.script_size;
}

void* SCR_ArgRecord(c_SCR_Call& call, u32 index, const s_SCR_Record& record, u32 align, bool write) {
  const s_SCR_View* const view = SCR_Machine().ViewOf(record);
  auto* const seen = static_cast<u8*>(SCR_ArgMemory(call, index, SCR_SizeInScript(record), align, write));
  if (!view || !seen) return seen;
  // Room for two: the handler gets the first half, the second stays as it was for SCR_KeepRecord
  // to compare with. A game_size of 24 takes 48 bytes, with the untouched half at 24.
  auto* const copy = static_cast<u8*>(SCR_Machine().Temporary(view->game_size * size_t{2}));
  view->ToGame(seen, copy);
  memcpy(copy + view->game_size, copy, view->game_size);  // shows what the handler changes
  return copy;
}

void SCR_KeepRecord(u32 adr, const s_SCR_Record& record, const void* given) {
  const s_SCR_View* const view = SCR_Machine().ViewOf(record);
  // Without a view the handler worked in the script's own memory and nothing is left to do. With
  // one, `given` must be the double copy from SCR_ArgRecord, as its second half is read below.
  if (!view || !given) return;
  const s_SCR_Piece piece = SCR_Machine().Memory(adr);
  const auto* const copy = static_cast<const u8*>(given);
  for (const s_SCR_View::s_Move& m : view->moves)
    if (memcmp(copy + m.game, copy + view->game_size + m.game, m.bytes))
      memcpy(piece.start + m.script, copy + m.game, m.bytes);
}

const char* SCR_ArgText8(c_SCR_Call& call, u32 index) {
  if (!call.r[index]) return nullptr;
  const char* text = SCR_Machine().Text8(SCR_Machine().Memory(call.r[index]));
  if (!text) SCR_Refuse(call, index);
  return text;
}

const char16_t* SCR_ArgText16(c_SCR_Call& call, u32 index) {
  if (!call.r[index]) return nullptr;
  const char16_t* text = SCR_Machine().Text16(SCR_Machine().Memory(call.r[index]));
  if (!text) SCR_Refuse(call, index);
  return text;
}

u32 SCR_TextAddress(const void* text, u32 char_size) {
  if (!text) return 0;
  u32 adr = 0, left = 0;
  // A text that already lies in script memory keeps its address; others are stored, with their
  // terminator.
  if (SCR_Machine().AddressOf(text, &adr, &left)) return adr;
  constexpr u32 LONGEST = 1 << 20;
  const size_t length = char_size == 1 ? strnlen(static_cast<const char*>(text), LONGEST)
                                       : std::char_traits<char16_t>::length(static_cast<const char16_t*>(text));
  // Also catches an 8-bit text without an end within the limit, since strnlen stops there.
  if (length >= LONGEST) return 0;
  return SCR_Machine().StoreText(text, static_cast<u32>(length + 1) * char_size);
}

void SCR_ResultVector(c_SCR_Call& call, const void* vector) { memcpy(call.r, vector, SCR_VECTOR_WORDS * 4); }

void SCR_ResultFromFirst(c_SCR_Call& call, u32 adr) {
  const s_SCR_Piece piece = SCR_Machine().Memory(adr);
  if (piece.left >= SCR_VECTOR_WORDS * 4) return SCR_ResultVector(call, piece.start);
  // Zeros, so that the script doesn't take leftover arguments for the vector.
  std::fill_n(call.r, SCR_VECTOR_WORDS, 0u);
}

namespace {

u32 Word(const u8* from) {
  u32 word = 0;
  memcpy(&word, from, 4);
  return word;
}

template <class P>
void Put(u8* native, P p) {
  memcpy(native, &p, sizeof p);
}

bool ArrayIn(u32 adr, const s_SCR_Field& f, u8* native, const void** out) {
  if (!adr && f.count != SCR_ONE) Put(native + f.count, u32{0});  // handlers go by the count alone
  // Read from the native record, where the count must already stand. SCR_ONE means a single entry
  // without a count field.
  const u32 count = f.count == SCR_ONE ? 1 : Word(native + f.count);
  *out = nullptr;
  if (!adr || !count) return true;
  const u32 entry = f.record ? SCR_SizeInScript(*f.record) : f.entry;
  const s_SCR_Piece piece = SCR_Machine().Memory(adr);
  const u32 align = entry % 4 == 0 ? 4 : entry % 2 == 0 ? 2 : 1;
  // Divides so that a huge count can't overflow a product: with 100 bytes left and entries of 12,
  // up to 8 fit. The alignment follows from the entry size: 12 asks for 4, 6 for 2, 5 for 1.
  if (piece.left / entry < count || reinterpret_cast<uptr>(piece.start) % align) return false;
  // Entries that look the same on both sides are used where they lie, so writes reach the script
  // at once. Others are converted into temporary copies, and writes to those stay there.
  if (!f.record || (f.record->plain && !SCR_Machine().ViewOf(*f.record))) {
    *out = piece.start;
    return true;
  }
  auto* entries = static_cast<u8*>(SCR_Machine().Temporary(size_t{count} * f.record->native_size));
  // The script pays for the conversion by the entry: 10 entries spend 640.
  SCR_Machine().Spend(count * 64);
  for (u32 i = 0; i < count; i++) {
    if (!SCR_RecordIn(adr + i * entry, *f.record, entries + size_t{i} * f.record->native_size)) return false;
  }
  *out = entries;
  return true;
}

bool FieldIn(const u8* from, const s_SCR_Field& f, u8* native) {
  c_SCR_Machine& m = SCR_Machine();
  const u32 word = Word(from);
  u8* to = native + f.native;
  switch (f.what) {
    case e_SCR_Field::plain:
      break;
    case e_SCR_Field::object:
      // Handles take 4 bytes each, native pointers sizeof(void*): with 8-byte pointers the third
      // is read at 8 and written at 16.
      for (u32 i = 0; i < f.items; i++) Put(to + i * sizeof(void*), SCR_ObjectOf(Word(from + i * 4), f.kind));
      break;
    case e_SCR_Field::object_any:
      // SCR_NOBODY becomes the pointer -1, which a handler can tell from null.
      Put(to, word == SCR_NOBODY ? reinterpret_cast<void*>(iptr{-1}) : SCR_ObjectOf(word, f.kind));
      break;
    case e_SCR_Field::text: {
      const char* text = word ? m.Text8(m.Memory(word)) : nullptr;
      // Address 0 is a valid null text; any other address without a readable text fails the whole
      // record.
      if (word && !text) return false;
      Put(to, text);
      break;
    }
    case e_SCR_Field::wide: {
      const char16_t* text = word ? m.Text16(m.Memory(word)) : nullptr;
      if (word && !text) return false;
      Put(to, text);
      break;
    }
    case e_SCR_Field::array: {
      const void* entries = nullptr;
      if (!ArrayIn(word, f, native, &entries)) return false;
      Put(to, entries);
      break;
    }
  }
  return true;
}

u32 PointerOut(const s_SCR_Field& f, const void* p) {
  if (f.what == e_SCR_Field::object || f.what == e_SCR_Field::object_any) return SCR_HandleOf(p, f.kind);
  if (f.what == e_SCR_Field::text) return SCR_TextAddress(p, 1);
  if (f.what == e_SCR_Field::wide) return SCR_TextAddress(p, 2);
  // An array is never copied into script memory: a pointer to anywhere else becomes 0.
  u32 adr = 0, left = 0;
  return SCR_Machine().AddressOf(p, &adr, &left) ? adr : 0;
}

template <class Visit>
bool EachField(const s_SCR_Record& record, Visit visit) {
  u32 at = 0;
  for (u32 i = 0; i < record.count; i++) {
    const s_SCR_Field& f = record.fields[i];
    // Offsets on the script's side are worked out on the way: after a field of 1 byte, one aligned
    // to 4 begins at 4. Native offsets stand in the field itself.
    at = SCR_AlignUp(at, f.align);
    if (!visit(f, at)) return false;
    at += f.bytes;
  }
  return true;
}

// A record in the running script's memory, in the form in which the game has it.
class c_Present {
 public:
  c_Present(u32 adr, const s_SCR_Record& record)
      : piece(SCR_Machine().Memory(adr)), view(SCR_Machine().ViewOf(record)) {
    // Measured in the script's own form, since that is what lies in its memory.
    if (piece.left < (view ? view->script_size : record.script_size)) return;
    start = piece.start;
    if (!view) return;
    copy.resize(view->game_size);
    view->ToGame(piece.start, copy.data());
    start = copy.data();
  }
  void Keep() const {
    // Without a view `start` is the script's memory itself, so the writes have already arrived.
    if (view) view->ToScript(start, piece.start);
  }

  const s_SCR_Piece piece;
  u8* start = nullptr;  // null: it doesn't lie whole in there

 private:
  const s_SCR_View* view;
  std::vector<u8> copy;
};

}  // namespace

bool SCR_RecordIn(u32 adr, const s_SCR_Record& record, void* native) {
  const c_Present present(adr, record);
  if (!present.start) return false;
  auto* to = static_cast<u8*>(native);
  // Numbers first: arrays need their counts.
  EachField(record, [&](const s_SCR_Field& f, u32 at) {
    if (f.what == e_SCR_Field::plain) memcpy(to + f.native, present.start + at, f.bytes);
    return true;
  });
  // A plain record is complete after the first pass. For others one bad field fails it all, and
  // `native` may then be partly filled.
  return record.plain ||
         EachField(record, [&](const s_SCR_Field& f, u32 at) { return FieldIn(present.start + at, f, to); });
}

// Writes back only what the handler has changed: a script that ran meanwhile may have written the rest.
void SCR_RecordOut(u32 adr, const s_SCR_Record& record, const void* native, const void* before) {
  // Built after the call, so a converted copy holds what the script has now, and Keep doesn't
  // bring back old values.
  const c_Present present(adr, record);
  if (!present.start || !present.piece.writable) return;
  const auto* now = static_cast<const u8*>(native);
  const auto* old = static_cast<const u8*>(before);
  EachField(record, [&](const s_SCR_Field& f, u32 at) {
    if (f.what == e_SCR_Field::plain) {
      if (memcmp(now + f.native, old + f.native, f.bytes)) memcpy(present.start + at, now + f.native, f.bytes);
      return true;
    }
    for (u32 i = 0; i < f.items; i++) {
      const u32 place = f.native + i * static_cast<u32>(sizeof(void*));
      // An unchanged pointer leaves the script's word alone: one to a converted copy would not
      // lead back to the script's own array.
      if (!memcmp(now + place, old + place, sizeof(void*))) continue;
      const void* p = nullptr;
      memcpy(&p, now + place, sizeof p);
      const u32 word = PointerOut(f, p);
      memcpy(present.start + at + i * 4, &word, 4);
    }
    return true;
  });
  present.Keep();
}
