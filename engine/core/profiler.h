// Profiler tree and timers. Sections run thousands of times a frame: nothing is measured until somebody looks.
#pragma once
#include <atomic>

#include "base/clock.h"
#include "base/types.h"
#include "engine/core/profiler_sections.h"

struct s_PROF3_Item {
  char name[128] = {};  // a format for the four counters
  u32 id = 0;
  bool group = false;
  u32 counter[4] = {};
  u32 frame_counters = 0;  // how many leading counters each frame clears
  double sec_frame = 0;
  double sec_total = 0;
};

s_PROF3_Item* PROF3_GetRootItem();
// Null parent: the root. Items with equal ids show one common time.
s_PROF3_Item* PROF3_AddChild(s_PROF3_Item* parent, const char* name, u32 id, bool group);
s_PROF3_Item* PROF3_GetItem(u32 id);  // null when unknown
void PROF3_RemoveItem(u32 id);        // with its subtree
u32 PROF3_GetNextFreeItemID();        // from 8192 up, never 0
void PROF3_DoTick(float real_dt);     // ends a frame: times and frame counters start again
void PROF3_InitDialog(bool open);
void PROF3_OpenClose();
void PROF3_ChangeFocus();                   // the tree shows only the next group below the root, after the last one all
bool PROF3_AppendToFile(const char* file);  // the tree as text; true = written

struct s_PROF3_Section {
  u64 start = 0;  // of the outermost Begin
  u64 ticks = 0;  // since the frame began
  u32 depth = 0;
  u32 calls = 0;
};
constexpr u32 PROF3_MAX_ID = 16384;
extern bool g_PROF3_measuring;
extern s_PROF3_Section g_PROF3_sections[PROF3_MAX_ID];

// The processor's own counter: reading the clock would take longer than many sections last.
inline u64 PROF3_Ticks() {
#ifdef __x86_64__
  return __builtin_ia32_rdtsc();
#else
  return clk::Real();
#endif
}

// Sections may nest, also the same id.
inline void PROF3_Begin(u32 id) {
  if (!g_PROF3_measuring || id >= PROF3_MAX_ID) return;
  s_PROF3_Section& section = g_PROF3_sections[id];
  if (section.depth++ == 0) section.start = PROF3_Ticks();
}
inline void PROF3_End(u32 id) {
  if (!g_PROF3_measuring || id >= PROF3_MAX_ID) return;
  s_PROF3_Section& section = g_PROF3_sections[id];
  if (section.depth == 0 || --section.depth != 0) return;
  section.ticks += PROF3_Ticks() - section.start;
  section.calls++;
}

// Measures a section until the end of the block.
class c_PROF3_Scope {
 public:
  explicit c_PROF3_Scope(u32 section) : id(section) { PROF3_Begin(id); }
  ~c_PROF3_Scope() { PROF3_End(id); }
  c_PROF3_Scope(const c_PROF3_Scope&) = delete;
  c_PROF3_Scope& operator=(const c_PROF3_Scope&) = delete;

 private:
  u32 id;
};

// The same for work that several threads share: their times are added up. Does not nest.
class c_PROF3_SharedScope {
 public:
  explicit c_PROF3_SharedScope(u32 section) : id(section), start(g_PROF3_measuring ? PROF3_Ticks() : 0) {}
  ~c_PROF3_SharedScope() {
    if (!start) return;
    std::atomic_ref(g_PROF3_sections[id].ticks).fetch_add(PROF3_Ticks() - start, std::memory_order_relaxed);
    std::atomic_ref(g_PROF3_sections[id].calls).fetch_add(1, std::memory_order_relaxed);
  }
  c_PROF3_SharedScope(const c_PROF3_SharedScope&) = delete;
  c_PROF3_SharedScope& operator=(const c_PROF3_SharedScope&) = delete;

 private:
  u32 id;
  u64 start;
};

void COM_PROF_Init();                           // measure from now on
void COM_PROF_Stop();                           // no more
void COM_PROF_OutputResults(const char* file);  // what was measured between the two

i64 COM_TIMER_Get();
float COM_TIMER_Convert(i64 difference);  // seconds
void COM_TIMING_Begin(int slot);
float COM_TIMING_End(int slot);  // seconds since the slot's begin
