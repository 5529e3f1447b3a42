#include "engine/script/machine.h"

#include <algorithm>
#include <cstring>

#include "base/clock.h"
#include "engine/core/breadcrumbs.h"
#include "engine/core/calling_off.h"
#include "engine/script/place.h"
#include "engine/script/script.h"

c_SCR_Machine& SCR_Machine() {
  static c_SCR_Machine* machine = new c_SCR_Machine;  // outlives whatever still drops handles at the end
  return *machine;
}

// ---- the budget ----

constexpr i64 SLICE = 1 << 16, FIRST_SLICE = 1 << 12, SHORTEST_SLICE = 1 << 10;
constexpr u64 USUAL = clk::MILLISECOND;     // for a slice
constexpr u64 LONGEST_STEP = 100;           // nanoseconds; ten times what it takes on a machine of today
constexpr i64 LONG_RUN = clk::SECOND / 25;  // a shorter one comes to its end also when the program does

void c_SCR_Machine::BeginSlice(i64 size) {
  slice = steps = settled = std::min(rest, size);
  rest -= steps;
}

// Whoever raises short events without end is to blame for them, not who answers. A long one pays for itself.
void c_SCR_Machine::Settle() {
  const i64 lost = settled - steps;
  settled = steps;
  run->cost += lost;
  if (run->cost > SLICE) run->payer = run->script;
  account.Charge(run->payer->loaded, lost);
}

const char* c_SCR_Machine::NextSlice(const s_SCR_Instance& s, const s_SCR_Op* pc) {
  looked_coarsely = SCR_CoarseTime();
  if (!began) began = looked_coarsely;
  const u64 now = clk::OfThread(), before = std::exchange(looked_at, now), took = before ? now - before : 0;
  // What the game's functions do is counted, alike on all machines. The time only tells what was forgotten there.
  steps = std::min(steps, slice - static_cast<i64>(took / LONGEST_STEP));
  s.loaded->share.busy_at = static_cast<u32>(pc - s.loaded->program.code.data());
  Settle();
  rest += std::exchange(steps, 0);  // below 0, unless a long call has ended the slice
  settled = 0;
  if (looked_coarsely - began >= LONG_RUN && COM_IsCalledOff()) {
    was_called_off = true;
    return "called off";
  }
  if (rest <= 0) return SCR_RAN_TOO_LONG;
  if (account.IsStopped(s.loaded->share)) return "stopped";
  BeginSlice(took > USUAL ? std::max(SLICE * static_cast<i64>(USUAL) / static_cast<i64>(took), SHORTEST_SLICE) : SLICE);
  return nullptr;
}

// ---- runs ----

const char* c_SCR_Machine::Run(s_SCR_Instance& s, const s_SCR_Record* layout, void* record, u32 bytes, u32* answer) {
  const s_SCR_View* const view = layout ? s.loaded->ViewOf(*layout) : nullptr;
  if (view) bytes = view->script_size;
  if (depth >= NESTED) {
    NotRun();
    return Fail("%s: nested too deep", Place());
  }
  const u32 place = SCR_AlignUp(s.top, 8);
  if (place + u64{bytes} > s.bytes) {
    NotRun();
    return "stack full";
  }

  s_SCR_Instance* const outer = current;
  s_Frame* const first_frame = frame_top;
  if (outer) {
    outer->loaded->share.busy_at = static_cast<u32>(calling - outer->loaded->program.code.data());
    Settle();
  } else {
    rest = budget;
    looked_at = began = 0;
    BeginSlice(FIRST_SLICE);
  }
  s_Run now{run, &s, run ? run->payer : &s, 0, place, place + bytes, register_top, frame_top, calling, s.top};
  run = &now;
  depth++;
  current = &s;
  COM_EXCP_SetTxtProc(CRUMB_SCRIPT, s.name.c_str());
  u8* const seen = s.memory.get() + place;
  if (view) {
    memset(seen, 0, bytes);
    view->ToScript(static_cast<const u8*>(record), seen);
  } else {
    memcpy(seen, record, bytes);
  }

  u32* const clean_before = std::exchange(clean, now.registers);
  const char* failure = "stack full";
  if (Clean(now.registers + SCR_MAX_REGISTERS)) {
    now.registers[0] = SCR_ADR_OWN + place;
    failure = Execute(s, now.registers, place + bytes);
    *answer = failure ? 0 : now.registers[0];
  }

  Settle();
  if (outer && now.payer != &s) now.outer->cost += now.cost;
  if (view)
    view->ToGame(seen, static_cast<u8*>(record));
  else
    memcpy(record, seen, bytes);
  TakeBack(depth);
  register_top = now.registers;
  // What the caller writes there from now on is its own: no call of its functions may clean that away.
  std::fill(now.registers, std::min(clean, clean_before), 0u);
  clean = clean_before;
  frame_top = first_frame;
  calling = now.calling;
  run = now.outer;
  s.top = now.top;
  current = outer;
  COM_EXCP_SetTxtProc(CRUMB_SCRIPT, outer ? outer->name.c_str() : nullptr);
  depth--;
  return failure;
}

// Makes registers up to `end` usable: zeroed, so that a run sees nothing of others.
bool c_SCR_Machine::Clean(u32* end) {
  u32* const last = registers.get() + REGISTERS;
  if (end > last) return false;
  u32* const until = std::min(end + 256, last);
  if (until > clean) {
    std::fill(clean, until, 0u);
    clean = until;
  }
  return true;
}

const char* c_SCR_Machine::Fail(const char* format, const s_FMT_Arg& a, const s_FMT_Arg& b) {
  const s_FMT_Arg args[] = {a, b};
  error = FMT_TextV(format, args, 2);
  return error.c_str();
}

const char* c_SCR_Machine::BadAddress(const s_SCR_Instance& s, u32 adr, bool write) {
  if (write && Memory(s, adr).left) return "write to constant";
  return Fail("bad address %08x", adr);
}

std::string c_SCR_Machine::Place() const {
  if (!current || !calling) return {};
  const s_SCR_Program& p = current->loaded->program;
  const s_SCR_Line* line = p.LineAt(static_cast<u32>(calling - p.code.data()));
  return line ? FMT_Text("%s(%d)", p.Name(p.sources[line->file].name), line->line) : current->name;
}

std::string SCR_Place() { return SCR_Machine().Place(); }

std::string c_SCR_Machine::Where(const s_SCR_Program& p, const s_SCR_Op* pc, const s_Frame* first,
                                 const s_Frame* last) const {
  const auto at = static_cast<u32>(pc - p.code.data());
  const s_SCR_Line* line = p.LineAt(at);
  std::string text = error;  // first: a line on the screen may end before the path does
  if (line) text += FMT_Text(" at %s(%d)", p.Name(p.sources[line->file].name), line->line);
  text += FMT_Text(" (%s", p.Name(p.functions[p.FunctionAt(at)].name));
  constexpr int CALLERS = 8;
  for (int n = 0; last > first; n++) {
    last--;
    if (n == CALLERS) {
      text += " < ...";
      break;
    }
    text += FMT_Text(" < %s", p.Name(p.functions[p.FunctionAt(static_cast<u32>(last->pc - p.code.data()) - 1)].name));
  }
  return text + ")";
}

// The address leaves the instance's own memory, or the last bytes of it are too few for the quick way.
u8* c_SCR_Machine::Slow(const s_SCR_Instance& s, u32 adr, u32 bytes, bool write) {
  const s_SCR_Piece piece = Memory(s, adr);
  return piece.left >= bytes && (piece.writable || !write) ? piece.start : nullptr;
}

// Reads the further arguments of a call as the compiler has marked them.
const char* c_SCR_Machine::FurtherArguments(const u32* words, u32 tags, s_FMT_Arg* out, u32* count, u32* bad) {
  *count = std::bit_width(tags) / 2;
  for (u32 i = 0; i < *count; i++) {
    const u32 word = words[i];
    const u32 tag = tags >> (*count - 1 - i) * 2 & 3;
    if (tag == TAG_NUMBER) {
      out[i] = s_FMT_Arg::Raw32(word);
    } else if (tag == TAG_FLOAT) {
      out[i] = SCR_F(word);
    } else if (tag == TAG_TEXT) {
      const char* text = word ? Text8(Memory(word)) : nullptr;
      if (word && !text) {
        *bad = i + 1;
        return "text";
      }
      out[i] = text;
    } else {
      const char16_t* text = word ? Text16(Memory(word)) : nullptr;
      if (word && !text) {
        *bad = i + 1;
        return "text";
      }
      out[i] = text;
    }
  }
  return nullptr;
}

const char* c_SCR_Machine::Native(s_SCR_Instance& s, u32 import, u32 tags) {
  const s_SCR_Import& imported = s.loaded->program.imports[import];
  const char* sig = s.loaded->program.Name(imported.sig);
  const s_SCR_Row* row = s.bindings ? &(*s.bindings)[import] : nullptr;
  if (!row || !row->call) return Fail("function not available: %s", sig);

  u32* const r = register_top;
  c_SCR_Call call;
  call.r = r;
  call.fn = row->fn;
  call.sig = sig;
  union s_Further {
    s_FMT_Arg all[SCR_MAX_FURTHER];
    s_Further() {}  // most functions have none: filling them would take longer than the call
  } further;
  if (imported.further) {
    u32 bad = 0;
    if (FurtherArguments(r + imported.arguments, tags, further.all, &call.nvar, &bad)) {
      return Fail("bad argument %d of %s", imported.arguments + bad, sig);
    }
    call.var = further.all;
  }
  // A run that starts in there begins behind our arguments.
  register_top = r + std::max(imported.arguments + call.nvar, SCR_VECTOR_WORDS);
  if (!began) began = looked_coarsely = SCR_CoarseTime();
  const size_t kept = temporary.size();
  row->call(call);
  if (temporary.size() > kept) temporary.resize(kept);
  return call.ok ? nullptr : Fail("bad argument %d of %s", call.bad, sig);
}
