/*
 * Keeps a tree of named items and shows it as text on the screen or in a file. Sections add up
 * ticks and calls under their id in g_PROF3_sections, and PROF3_DoTick, due once a frame, moves
 * these into the items with the same id and clears them. Measuring is on while the view is open or
 * a recording runs, and each switch between on and off clears the sections. The stopwatch
 * functions at the end are independent of all this.
 */
#include "engine/core/profiler.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "base/format.h"
#include "engine/core/profiler_view.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"

bool g_PROF3_measuring = false;
s_PROF3_Section g_PROF3_sections[PROF3_MAX_ID];

namespace {

constexpr u32 FIRST_FREE_ID = 8192;

// Items are created here as s_Node and handed out as s_PROF3_Item, so PROF3_AddChild can cast a
// parent back; it must be one that came from here. Children are held by pointer, so their
// addresses stay the same when the list grows.
struct s_Node : s_PROF3_Item {
  std::vector<std::unique_ptr<s_Node>> children;
  u32 shown[4] = {};  // counters of the last whole frame
  u32 calls = 0;
};

s_Node g_root;
s_Node* g_by_id[PROF3_MAX_ID];  // the first item of each id
u32 g_next_free = FIRST_FREE_ID;
size_t g_focus = 0;  // 0 the whole tree, n the root's group n - 1
bool g_dialog = false;
bool g_recording = false;
double g_frame_seconds = 0;
u64 g_ticks_at = 0;
u64 g_real_at = 0;

// Groups have the id 0, which is also the first message counter: only that one is found by it.
bool IsFound(const s_Node& item, u32 id) { return item.id == id && (id != 0 || !item.group); }

template <class F>
void ForEach(s_Node& node, F take) {
  for (const auto& child : node.children) {
    take(*child);
    ForEach(*child, take);
  }
}

// For ids too large for g_by_id. ForEach cannot stop early, so the first hit is kept while the
// rest of the tree is still walked.
s_Node* FindInTree(u32 id) {
  s_Node* found = nullptr;
  ForEach(g_root, [&](s_Node& item) {
    if (!found && IsFound(item, id)) found = &item;
  });
  return found;
}

void Measure() {
  const bool on = g_dialog || g_recording;
  // Opening the view during a recording, or the reverse, changes nothing here, so the measurement
  // goes on undisturbed.
  if (on == g_PROF3_measuring) return;
  // A section that was open when measuring stopped has missed its End. Without this its old depth
  // would keep it from ever closing again.
  memset(static_cast<void*>(g_PROF3_sections), 0, sizeof g_PROF3_sections);
  g_ticks_at = PROF3_Ticks();
  g_real_at = clk::Real();
  g_PROF3_measuring = on;
}

double SecondsPerTick() {
  const u64 ticks = PROF3_Ticks() - g_ticks_at;
  // Compares both clocks over the whole time since measuring began: 6e9 ticks in 2 s give 1/3e9 s
  // per tick. The longer it runs, the less the error of a single reading matters.
  return ticks ? static_cast<double>(clk::Real() - g_real_at) * 1e-9 / static_cast<double>(ticks) : 0;
}

std::string ItemLine(const s_Node& item, size_t depth) {
  constexpr size_t NAME_COLUMNS = 44;
  std::string line(2 * depth, ' ');
  line += FMT_Text(item.name, item.shown[0], item.shown[1], item.shown[2], item.shown[3]);
  if (item.group || item.sec_total <= 0) return line;
  // Times start at column 44, or one blank after a longer name: 20 characters are filled up to 44,
  // 50 become 51.
  line.resize(std::max(line.size() + 1, NAME_COLUMNS), ' ');
  return line + FMT_Text("%8.3f ms %5.1f %% %6u calls %10.3f s in all", item.sec_frame * 1000,
                         g_frame_seconds > 0 ? item.sec_frame / g_frame_seconds * 100 : 0.0, item.calls,
                         item.sec_total);
}

bool IsIdle(const s_Node& item) {
  // A parent that never ran itself still counts as busy when something below it did, so the busy
  // child keeps its place in the tree.
  return item.sec_total <= 0 && std::ranges::count(item.shown, 0u) == std::ssize(item.shown) &&
         std::ranges::all_of(item.children, [](const auto& child) { return IsIdle(*child); });
}

void AddLines(const s_Node& item, size_t depth, bool with_idle, std::vector<std::string>* out) {
  // Top groups have depth 0 and are listed even when idle.
  if (!with_idle && depth && IsIdle(item)) return;
  out->push_back(ItemLine(item, depth));
  for (const auto& child : item.children) AddLines(*child, depth + 1, with_idle, out);
}

std::vector<std::string> TreeLines(size_t focus, bool with_idle) {
  std::vector<std::string> lines;
  for (size_t i = 0; i < g_root.children.size(); i++)
    if (focus == 0 || focus == i + 1) AddLines(*g_root.children[i], 0, with_idle, &lines);
  return lines;
}

bool WriteTree(const char* file, const char* mode) {
  std::string text;
  for (const std::string& line : TreeLines(0, true)) text += line + '\n';
  FILE* const out = FS_fopen(file, mode);
  if (!out) return false;
  const bool written = fwrite(text.data(), 1, text.size(), out) == text.size();
  // Buffered text may reach the disk only in fclose, so its result counts too. It comes first in
  // the condition so that the file is closed even after a short write.
  return fclose(out) == 0 && written;
}

// Takes over what the sections gathered; `show` is off while the picture is frozen.
void TakeFrame(bool show) {
  const double seconds_per_tick = g_PROF3_measuring ? SecondsPerTick() : 0;
  ForEach(g_root, [&](s_Node& item) {
    if (show) memcpy(item.shown, item.counter, sizeof item.shown);
    // Only the leading counters start again; with frame_counters 2 the last two run on from frame
    // to frame.
    for (u32 i = 0; i < item.frame_counters && i < 4; i++) item.counter[i] = 0;
    if (!g_PROF3_measuring || item.id >= PROF3_MAX_ID || item.group) return;
    const s_PROF3_Section& section = g_PROF3_sections[item.id];
    const double seconds = static_cast<double>(section.ticks) * seconds_per_tick;
    // The total grows even while the picture is frozen; only the shown time and calls stand still.
    item.sec_total += seconds;
    if (!show) return;
    item.sec_frame = seconds;
    item.calls = section.calls;
  });
  if (!g_PROF3_measuring) return;
  // Cleared after the walk, not during it, because several items may read the same section. Start
  // and depth stay: a section open across the end of the frame counts in the frame in which it
  // closes.
  for (s_PROF3_Section& section : g_PROF3_sections) {
    section.ticks = 0;
    section.calls = 0;
  }
}

}  // namespace

s_PROF3_Item* PROF3_GetRootItem() { return &g_root; }

s_PROF3_Item* PROF3_AddChild(s_PROF3_Item* parent, const char* name, u32 id, bool group) {
  auto item = std::make_unique<s_Node>();
  // The array starts zeroed and its last byte is never written, so a name that is cut still ends.
  strncpy(item->name, name ? name : "", sizeof item->name - 1);
  item->id = id;
  item->group = group;
  s_Node* const added = item.get();
  (parent ? static_cast<s_Node*>(parent) : &g_root)->children.push_back(std::move(item));
  // With equal ids the item added first keeps the entry.
  if (id < PROF3_MAX_ID && !g_by_id[id] && IsFound(*added, id)) g_by_id[id] = added;
  return added;
}

s_PROF3_Item* PROF3_GetItem(u32 id) { return id < PROF3_MAX_ID ? g_by_id[id] : FindInTree(id); }

static bool RemoveBelow(s_Node& parent, const s_PROF3_Item* item) {
  for (size_t i = 0; i < parent.children.size(); i++) {
    if (parent.children[i].get() == item) {
      // Destroys the item with all below it, so pointers to any of them are dead. The loop must
      // end here, as the list has shifted.
      parent.children.erase(parent.children.begin() + static_cast<ptrdiff_t>(i));
      return true;
    }
    if (RemoveBelow(*parent.children[i], item)) return true;
  }
  return false;
}

void PROF3_RemoveItem(u32 id) {
  const s_PROF3_Item* const item = PROF3_GetItem(id);
  if (!item) return;
  RemoveBelow(g_root, item);
  // Built anew because the subtree may have held many ids, and a remaining item with one of them
  // can now take its entry.
  memset(g_by_id, 0, sizeof g_by_id);
  ForEach(g_root, [](s_Node& left) {
    if (left.id < PROF3_MAX_ID && !g_by_id[left.id] && IsFound(left, left.id)) g_by_id[left.id] = &left;
  });
}

u32 PROF3_GetNextFreeItemID() {
  for (u32 tried = FIRST_FREE_ID; tried < PROF3_MAX_ID; tried++) {
    const u32 id = g_next_free;
    // Goes on from the last number given and wraps from 16383 to 8192, so a freed id is not handed
    // out again at once. Nothing is reserved until an item is added with it.
    g_next_free = id + 1 < PROF3_MAX_ID ? id + 1 : FIRST_FREE_ID;
    if (!g_by_id[id]) return id;
  }
  return g_next_free;
}

void PROF3_DoTick(float real_dt) {
  // A step of 0 keeps the last frame length, so the percentages still fit the frozen times.
  if (real_dt > 0) g_frame_seconds = real_dt;
  TakeFrame(real_dt > 0);
}

void PROF3_InitDialog(bool open) {
  g_dialog = open;
  if (!g_dialog) g_focus = 0;
  Measure();
}

void PROF3_OpenClose() { PROF3_InitDialog(!g_dialog); }
// With three groups the focus runs 0, 1, 2, 3 and back to 0.
void PROF3_ChangeFocus() { g_focus = g_focus < g_root.children.size() ? g_focus + 1 : 0; }
bool PROF3_AppendToFile(const char* file) { return WriteTree(file, "ab"); }

// The screen has no room for what has never run.
void PROF3_Render() {
  constexpr u32 FONT = 1, BACK = 0xC0101810, WHITE = 0xFFFFFFFF;
  if (!g_dialog || !I3D_driver) return;
  const float step = I3D_driver->FontHeight(FONT), width = static_cast<float>(I3D_driver->ScreenWidth());
  const size_t room = static_cast<size_t>(static_cast<float>(I3D_driver->ScreenHeight()) / step);
  std::vector<std::string> lines = TreeLines(g_focus, false);
  // The last line that fits gives way to the hint. Without the test of room, back() could be
  // called on an empty list.
  if (room && lines.size() > room) {
    lines.resize(room);
    lines.back() = "... Shift+I shows one group after the other";
  }
  const float height = step * static_cast<float>(lines.size());
  const s_I3D_VtxSC back[4] = {
      {0, 0, 0, 1, BACK}, {width, 0, 0, 1, BACK}, {0, height, 0, 1, BACK}, {width, height, 0, 1, BACK}};
  I3D_driver->Draw(back, 2, I3D_FMT_SCREEN, I3D_TRISTRIP, 0, I3D_MODE_PLAIN);
  for (size_t i = 0; i < lines.size(); i++)
    I3D_driver->Text(4, step * static_cast<float>(i), FONT, 1, 1, WHITE, lines[i].c_str());
}

void COM_PROF_Init() {
  ForEach(g_root, [](s_Node& item) { item.sec_total = 0; });
  g_recording = true;
  Measure();
}

void COM_PROF_Stop() {
  // Must come before Measure, which clears the sections and with them the time since the last
  // tick.
  TakeFrame(true);
  g_recording = false;
  Measure();
}

void COM_PROF_OutputResults(const char* file) { WriteTree(file, "wb"); }

static u64 g_timing[32];

i64 COM_TIMER_Get() { return static_cast<i64>(clk::Now()); }
// Subtracted ticks turn to seconds in double first; only the small result is rounded to float.
float COM_TIMER_Convert(i64 difference) { return static_cast<float>(static_cast<double>(difference) * 1e-9); }

// Any slot lands in the array: 33 shares the place of 1, and -1 that of 31.
void COM_TIMING_Begin(int slot) { g_timing[static_cast<u32>(slot) % std::size(g_timing)] = clk::Now(); }

float COM_TIMING_End(int slot) {
  return COM_TIMER_Convert(static_cast<i64>(clk::Now() - g_timing[static_cast<u32>(slot) % std::size(g_timing)]));
}
