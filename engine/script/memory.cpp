// Addresses of scripts and the native memory behind them.
#include <algorithm>
#include <cstring>

#include "engine/script/machine.h"
#include "engine/script/script.h"

// Turns the 32-bit addresses of scripts into native memory and back, and keeps the store of texts
// and the table of lent memory that some of them lead to. The range of an address decides what it
// means: a script's own memory, its program's literals, a stored text or a lent slot. A lookup
// yields the piece from there to its end, so callers can compare lengths before they touch it.
// Lent slots answer only the running script, at the depth they were lent for: Lend comes before
// the run, TakeBack after it.
s_SCR_Piece c_SCR_Machine::Memory(const s_SCR_Instance& s, u32 adr) {
  const auto within = [adr](u32 first, u8* start, size_t bytes, bool writable) -> s_SCR_Piece {
    if (adr - first >= bytes) return {};
    return {start + (adr - first), static_cast<u32>(bytes - (adr - first)), writable};
  };
  if (adr < SCR_ADR_OWN || adr >= 0x80000000u) return {};
  if (adr < SCR_ADR_LITERALS) return within(SCR_ADR_OWN, s.memory.get(), s.bytes, true);
  if (adr < SCR_ADR_TEXTS) {
    std::vector<u8>& literals = s.loaded->program.literals;
    return within(SCR_ADR_LITERALS, literals.data(), literals.size(), false);
  }
  if (adr < SCR_ADR_LENT) return within(SCR_ADR_TEXTS, texts.get(), texts ? TEXTS : 0, false);
  const u32 slot = (adr - SCR_ADR_LENT) / LENT_BYTES;
  if (slot >= LENT || !lent[slot].start || lent[slot].depth != depth || &s != current) return {};
  return within(SCR_ADR_LENT + slot * LENT_BYTES, lent[slot].start, lent[slot].bytes, lent[slot].writable);
}

// The search is paid for also when no zero turns up: 160 bytes without an end cost 10 steps and
// give null.
const char* c_SCR_Machine::Text8(const s_SCR_Piece& piece) {
  const void* end = piece.left ? memchr(piece.start, 0, piece.left) : nullptr;
  if (!end) {
    Spend(piece.left);
    return nullptr;
  }
  Spend(static_cast<u32>(static_cast<const u8*>(end) - piece.start));
  return reinterpret_cast<const char*>(piece.start);
}

// Odd native addresses are refused, as char16_t needs even ones. Of 7 bytes only 3 whole
// characters are searched; an empty piece gives null.
const char16_t* c_SCR_Machine::Text16(const s_SCR_Piece& piece) {
  if (reinterpret_cast<uptr>(piece.start) % 2) return nullptr;
  const auto* text = reinterpret_cast<const char16_t*>(piece.start);
  const char16_t* end = std::find(text, text + piece.left / 2, u'\0');
  Spend(static_cast<u32>(end - text) * 2);
  return end == text + piece.left / 2 ? nullptr : text;
}

bool c_SCR_Machine::AddressOf(const void* p, u32* adr, u32* left) const {
  const auto at = reinterpret_cast<uptr>(p);
  const auto within = [&](u32 first, const u8* start, size_t bytes) {
    // Unsigned, so a pointer before the start wraps to a huge offset and one comparison covers
    // both ends.
    const uptr offset = at - reinterpret_cast<uptr>(start);
    if (!start || offset >= bytes) return false;
    *adr = first + static_cast<u32>(offset);
    *left = static_cast<u32>(bytes - offset);
    return true;
  };
  if (!current) return false;
  // What was lent to an outer run has no address here, just as Memory would refuse it at this
  // depth.
  for (const u32 slot : lent_now) {
    const s_Lent& l = lent[slot];
    if (l.depth == depth && within(SCR_ADR_LENT + slot * LENT_BYTES, l.start, l.bytes)) return true;
  }
  const std::vector<u8>& literals = current->loaded->program.literals;
  return within(SCR_ADR_OWN, current->memory.get(), current->bytes) ||
         within(SCR_ADR_LITERALS, literals.data(), literals.size()) ||
         within(SCR_ADR_TEXTS, texts.get(), texts ? TEXTS : 0);
}

// Goes back from the innermost function to the one whose frame it is, also through runs around this one.
u32 c_SCR_Machine::StackRoom(u32 at, u32 char_size) const {
  const s_SCR_Program& p = current->loaded->program;
  const s_Frame* frame = frame_top;
  const s_SCR_Op* pc = calling;
  u32 end = current->top, type = 0, offset = 0;
  // From the innermost run outwards. The same script may stand in several of them, each further
  // down in one memory, with runs of other scripts between.
  for (const s_Run* r = run; r; r = r->outer) {
    const bool is_here = r->script == current && at >= r->record && at < end;
    if (is_here && at < r->end) return r->end - at;
    while (is_here) {
      // Example: the record ends at 1016, the stack at 1100, and the inner function took 40 bytes,
      // so it starts at 1060. 1072 is its offset 12; 1040 belongs to the caller, which starts at
      // 1016 if it is the run's first, at offset 24. That first start is r->end, which `at` is not
      // below, so the loop always returns.
      const u32 start = frame == r->frames ? r->end : end - frame[-1].stack;
      if (at >= start) {
        const bool found = p.FindLocal(static_cast<u32>(pc - p.code.data()), at - start, &type, &offset);
        return found ? p.types.Room(type, offset, char_size) : ~0u;
      }
      end = start;
      pc = (--frame)->pc - 1;
    }
    // Only a run of this script tells where its stack ended before; the top of another script
    // counts in other memory.
    if (r->script == current) end = r->top;
    frame = r->frames;
    pc = r->calling;
  }
  return ~0u;
}

u32 c_SCR_Machine::Room(u32 adr, u32 left, u32 char_size) const {
  const s_SCR_Program& p = current->loaded->program;
  const u32 at = adr - SCR_ADR_OWN;
  // `at` has wrapped for an address below SCR_ADR_OWN, so the address itself is tested too.
  // Without a list of types, the end of the piece is all there is to tell.
  if (adr < SCR_ADR_OWN || at >= current->bytes || !p.list) return left;
  // Behind the variables lies the stack. StackRoom answers ~0u where it finds nothing, and the
  // minimum then leaves `left`.
  if (at >= p.variables) return std::min(left, StackRoom(at, char_size));
  u32 type = 0, offset = 0;
  return p.types.FindPart(p.list, at, &type, &offset) ? p.types.Room(type, offset, char_size) : left;
}

// Equal texts share a place. When the store is full it begins anew, so the oldest go first.
u32 c_SCR_Machine::StoreText(const void* text, u32 bytes) {
  if (!texts) texts = std::make_unique<u8[]>(TEXTS);
  const u64 hash = SCR_ContentHash(text, bytes);
  const auto known = text_places.find(hash);
  // The hash only finds a candidate, the bytes decide. The bound is tested first, so that memcmp
  // does not read past the store.
  if (known != text_places.end() && known->second + bytes <= TEXTS &&
      !memcmp(texts.get() + known->second, text, bytes)) {
    return SCR_ADR_TEXTS + known->second;
  }
  if (texts_end + bytes > TEXTS - 2) {
    // Both are reset together: a place remembered from before would soon hold another text. An
    // address that a script still keeps stays readable, but shows what has been written there
    // since.
    texts_end = 0;
    text_places.clear();
  }
  const u32 place = texts_end;
  memcpy(texts.get() + place, text, bytes);
  // Texts begin at multiples of 4, so 16-bit ones pass the test for even addresses in Text16. 5
  // bytes at place 0 put the next text at 8.
  texts_end = SCR_AlignUp(place + bytes, 4);
  text_places[hash] = place;
  return SCR_ADR_TEXTS + place;
}

u32 c_SCR_Machine::Lend(void* p, u32 bytes, bool writable) {
  if (!p || !bytes) return 0;
  for (u32 tried = 0; tried < LENT; tried++) {
    // The search goes on behind the slot used last, so an address that was just taken back is not
    // given out again at once.
    const u32 slot = next_lent;
    next_lent = (next_lent + 1) % LENT;
    if (lent[slot].start) continue;
    // A slot spans LENT_BYTES of addresses, and what is longer is cut to that, or it would run
    // into the next slot. The depth is that of the run to come, so the lender cannot reach it by
    // address itself.
    lent[slot] = {static_cast<u8*>(p), std::min<u32>(bytes, LENT_BYTES), depth + 1, writable};
    lent_now.push_back(slot);
    return SCR_ADR_LENT + slot * LENT_BYTES;
  }
  return 0;
}

void c_SCR_Machine::TakeBack(u32 from) {
  // Stops at the first entry of a lesser depth, which relies on lent_now being ordered by depth.
  while (!lent_now.empty() && lent[lent_now.back()].depth >= from) {
    lent[lent_now.back()] = {};
    lent_now.pop_back();
  }
}

void* c_SCR_Machine::Temporary(size_t bytes) {
  // The pointer stays good when the vector grows, because only the owners move, not their blocks.
  temporary.push_back(std::make_unique<u8[]>(bytes));
  return temporary.back().get();
}

u32 SCR_Share(void* p, u32 bytes, bool writable) { return SCR_Machine().Lend(p, bytes, writable); }

void* SCR_Ptr(u32 h, u32 adr, u32 bytes) {
  const s_SCR_Instance* s = h ? SCR_Find(h) : SCR_Machine().current;
  if (!s) return nullptr;
  const s_SCR_Piece piece = SCR_Machine().Memory(*s, adr);
  return piece.left >= bytes ? piece.start : nullptr;
}

const char* SCR_Text8(u32 h, u32 adr) {
  const s_SCR_Instance* s = h ? SCR_Find(h) : SCR_Machine().current;
  const char* text = s ? SCR_Machine().Text8(SCR_Machine().Memory(*s, adr)) : nullptr;
  return text ? text : "";
}

const char16_t* SCR_Text16(u32 h, u32 adr) {
  const s_SCR_Instance* s = h ? SCR_Find(h) : SCR_Machine().current;
  const char16_t* text = s ? SCR_Machine().Text16(SCR_Machine().Memory(*s, adr)) : nullptr;
  return text ? text : u"";
}

u32 SCR_Address(const void* p) {
  u32 adr = 0, left = 0;
  return SCR_Machine().AddressOf(p, &adr, &left) ? adr : 0;
}

static u32 Room(const void* p, u32 char_size) {
  u32 adr = 0, left = 0;
  return SCR_Machine().AddressOf(p, &adr, &left) ? SCR_Machine().Room(adr, left, char_size) : ~0u;
}
u32 SCR_Room(const void* p) { return Room(p, 0); }
u32 SCR_Room(const char* text) { return Room(text, 1); }
u32 SCR_Room(const char16_t* text) { return Room(text, 2); }

// Subtracts atomically, so calls at the same moment lose none of each other's steps. Parts of 16
// bytes are dropped: 40 bytes cost 2.
void SCR_Spend(u32 bytes) { SCR_Machine().SpendFromOutside(bytes); }

bool SCR_IsLasting(const void* p, u32 bytes) {
  u32 adr = 0, left = 0;
  if (!SCR_Machine().AddressOf(p, &adr, &left) || adr >= SCR_ADR_LITERALS) return false;
  // Behind the variables comes the stack, which does not last. With 100 bytes of variables, 4
  // bytes at offset 96 last and 8 do not. The sum has 64 bits, so a huge size cannot wrap into
  // range.
  return adr - SCR_ADR_OWN + u64{bytes} <= SCR_Machine().current->loaded->program.variables;
}
