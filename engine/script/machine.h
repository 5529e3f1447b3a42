// Inside of the script machine: instances of programs, the memory they see, and the run under way.
#pragma once

#include <time.h>

#include <atomic>
#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/files/foreign_room.h"
#include "engine/script/account.h"
#include "engine/script/binding.h"
#include "engine/script/byte_code.h"

using t_SCR_Bindings = std::vector<s_SCR_Row>;  // one per import; without `call` when nobody offers it

struct s_SCR_Loaded {
  s_SCR_Program program;
  std::vector<u8> file;  // tells whether another load of the same path finds the same program
  u64 list = 0;          // fingerprints for saved games, made when one is written: of the list of variables
  u64 literals = 0;      // and of the texts that they may point to
  // The last set of rows and what came of it: instances of one program are bound alike.
  const s_SCR_Row* rows = nullptr;
  u32 row_count = 0;
  std::shared_ptr<const t_SCR_Bindings> bindings;
  s_SCR_Share share;
  bool is_foreign = false;        // a user map's
  std::vector<s_SCR_View> views;  // of records that the game has in another form by now

  const s_SCR_View* ViewOf(const s_SCR_Record& record) const {
    for (const s_SCR_View& view : views)
      if (view.name == record.name) return &view;
    return nullptr;
  }
};

struct s_SCR_Instance {
  std::shared_ptr<s_SCR_Loaded> loaded;
  std::shared_ptr<const t_SCR_Bindings> bindings;
  std::unique_ptr<u8[]> memory;  // variables, then stack
  u32 bytes = 0;
  u32 top = 0;  // end of the stack in use
  u32 handle = 0;
  u32 runs = 0;
  bool deleted = false;  // while it runs: freed by the last run
  c_FS_ForeignRoom room;
  std::string name;
  std::string label;
  std::string error;
};

// Changes every few milliseconds; reading it costs next to nothing.
inline i64 SCR_CoarseTime() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
  return now.tv_sec * 1'000'000'000 + now.tv_nsec;
}

// Memory from an address to the end of its piece.
struct s_SCR_Piece {
  u8* start = nullptr;
  u32 left = 0;
  bool writable = false;
};

class c_SCR_Machine {
 public:
  static constexpr u32 NESTED = 32;
  static constexpr u32 BUDGET = 50'000'000;

  // The result is in *answer. Null = ended normally, else what went wrong and where.
  const char* Run(s_SCR_Instance& s, const s_SCR_Record* layout, void* record, u32 bytes, u32* answer);

  s_SCR_Piece Memory(const s_SCR_Instance& s, u32 adr);
  s_SCR_Piece Memory(u32 adr) { return current ? Memory(*current, adr) : s_SCR_Piece{}; }
  const char* Text8(const s_SCR_Piece& piece);  // null when it does not end inside
  const char16_t* Text16(const s_SCR_Piece& piece);
  bool AddressOf(const void* p, u32* adr, u32* left) const;  // false for native memory
  // Bytes from an address of the running script to the end of the variable there; `left` when the program doesn't tell
  // it. With the size of a character: to the end of the text there, if it is one.
  u32 Room(u32 adr, u32 left, u32 char_size) const;
  u32 StoreText(const void* text, u32 bytes);
  u32 Lend(void* p, u32 bytes, bool writable);
  void TakeBack(u32 from);                // what was lent to runs of this depth and deeper
  void NotRun() { TakeBack(depth + 1); }  // the run that something was lent to does not take place
  void* Temporary(size_t bytes);          // zeroed, freed when the native function has returned
  void Spend(u32 bytes) { steps -= bytes / 16; }
  void SpendFromOutside(u32 bytes) { std::atomic_ref(steps).fetch_sub(bytes / 16, std::memory_order_relaxed); }

  // How the running script knows a record; null: as the game has it.
  const s_SCR_View* ViewOf(const s_SCR_Record& record) const {
    return current ? current->loaded->ViewOf(record) : nullptr;
  }

  s_SCR_Instance* current = nullptr;
  std::string Place() const;  // "FILE(LINE)" where it calls the game
  u32 budget = BUDGET;
  bool was_called_off = false;
  c_SCR_Account account;

 private:
  struct s_Frame {
    const s_SCR_Op* pc;
    u32 stack;   // bytes that the called function took
    u32 window;  // registers before its first
  };
  struct s_Run {
    s_Run* outer = nullptr;
    const s_SCR_Instance* script = nullptr;
    const s_SCR_Instance* payer = nullptr;  // who has raised the event
    i64 cost = 0;                           // with that of short events which it has raised
    u32 record = 0, end = 0;                // of the event, in the script's memory
    // What ends with the run: first register and frame, and what the outer one and this script had before.
    u32* registers = nullptr;
    const s_Frame* frames = nullptr;
    const s_SCR_Op* calling = nullptr;
    u32 top = 0;
  };
  struct s_Lent {
    u8* start = nullptr;
    u32 bytes = 0;
    u32 depth = 0;  // the run that may use it
    bool writable = false;
  };
  static constexpr u32 NATIVE_STEPS = 32;  // a function of the game may search a whole level
  static constexpr u32 REGISTERS = 1 << 16;
  static constexpr u32 FRAMES = 1 << 14;
  static constexpr u32 LENT = 256;
  static constexpr u32 LENT_BYTES = 1 << 20;
  static constexpr u32 TEXTS = 16 << 20;

  const char* Execute(s_SCR_Instance& s, u32* r, u32 sp);
  u32 StackRoom(u32 at, u32 char_size) const;
  const char* Native(s_SCR_Instance& s, u32 import, u32 tags);
  const char* FurtherArguments(const u32* words, u32 tags, s_FMT_Arg* out, u32* count, u32* bad);
  void BeginSlice(i64 size);
  void Settle();  // what the slice has lost goes to the account of who pays for the run
  const char* NextSlice(const s_SCR_Instance& s, const s_SCR_Op* pc);  // null: the run goes on with new steps
  const char* Fail(const char* format, const s_FMT_Arg& a = 0, const s_FMT_Arg& b = 0);
  std::string Where(const s_SCR_Program& program, const s_SCR_Op* pc, const s_Frame* first, const s_Frame* last) const;
  bool Clean(u32* end);
  u8* Slow(const s_SCR_Instance& s, u32 adr, u32 bytes, bool write);
  const char* BadAddress(const s_SCR_Instance& s, u32 adr, bool write);

  std::unique_ptr<u32[]> registers = std::make_unique<u32[]>(REGISTERS);
  std::unique_ptr<s_Frame[]> frames = std::make_unique<s_Frame[]>(FRAMES);
  // Where the next run may begin; the running function writes them before it leaves for native code.
  u32* register_top = registers.get();
  u32* clean = registers.get();  // registers before it hold nothing of other runs
  s_Frame* frame_top = frames.get();
  const s_SCR_Op* calling = nullptr;
  s_Run* run = nullptr;
  // The outermost run's budget comes in slices.
  i64 slice = 0;                       // length of this one
  i64 steps = 0;                       // left of it
  i64 settled = 0;                     // so much was left when it was last settled
  i64 rest = 0;                        // behind it
  u64 looked_at = 0;                   // the thread's time when it began; 0: in a run's first slice
  i64 looked_coarsely = 0, began = 0;  // `began`: 0 until the outermost run first looks
  u32 depth = 0;
  std::string error;

  s_Lent lent[LENT];
  std::vector<u32> lent_now;
  u32 next_lent = 0;
  std::unique_ptr<u8[]> texts;
  u32 texts_end = 0;
  std::unordered_map<u64, u32> text_places;
  std::vector<std::unique_ptr<u8[]>> temporary;
};

c_SCR_Machine& SCR_Machine();
s_SCR_Instance* SCR_Find(u32 h);
std::vector<s_SCR_Loaded*> SCR_GetPrograms();  // of all scripts that are there
// A program that has nothing but variables, whose records stand in the text too.
bool SCR_ReadDeclarations(const char* text, s_SCR_Program* out);
