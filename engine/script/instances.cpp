// Scripts by their handles: loading, binding, running, deleting.
#include <algorithm>
#include <cstring>
#include <deque>
#include <set>
#include <unordered_map>

#include "engine/core/calling_off.h"
#include "engine/core/log.h"
#include "engine/files/paths.h"
#include "engine/script/api.h"
#include "engine/script/machine.h"
#include "engine/script/program_file.h"

namespace {

struct s_InstanceSlot {
  std::unique_ptr<s_SCR_Instance> script;
  // Stays when the script goes, so that the slot's next script gets another handle.
  u32 uses = 0;
};

// Handle: use counter (15 bits) << 16 | slot + 1.
struct s_Scripts {
  std::vector<s_InstanceSlot> slots;
  std::deque<u32> free;  // the longest unused first
  // Only instances keep a program alive. An entry whose program has gone fails to lock, and the
  // next load under that name replaces it.
  std::unordered_map<std::string, std::weak_ptr<s_SCR_Loaded>> programs;
  // How the last run of a script ended that is gone by now.
  u32 last_run = 0;
  std::string last_error;
};

s_Scripts& Scripts() {
  static s_Scripts* scripts = new s_Scripts;
  return *scripts;
}

// Gives 0 when 0xffff slots are in use, since slot + 1 has to fit into 16 bits; the script is then
// destroyed on return.
u32 AddInstance(std::unique_ptr<s_SCR_Instance> script) {
  s_Scripts& all = Scripts();
  u32 index = static_cast<u32>(all.slots.size());
  if (!all.free.empty()) {
    index = all.free.front();
    all.free.pop_front();
  } else if (index < 0xffff) {
    all.slots.emplace_back();
  } else {
    return 0;
  }
  s_InstanceSlot& slot = all.slots[index];
  // Runs from 1 to 0x7fff and then starts at 1 again, so a handle is never 0 and its top bit stays
  // clear. The first script in slot 4 gets 0x10005, the second 0x20005.
  slot.uses = slot.uses % 0x7fff + 1;
  script->handle = slot.uses << 16 | (index + 1);
  slot.script = std::move(script);
  return slot.script->handle;
}

u32 NewInstance(const std::shared_ptr<s_SCR_Loaded>& loaded, const std::string& name) {
  const s_SCR_Program& p = loaded->program;
  auto script = std::make_unique<s_SCR_Instance>();
  script->loaded = loaded;
  script->name = name;
  // Memory holds the variables first and the stack behind them; a run puts its record at top,
  // rounded up to 8.
  script->top = p.variables;
  script->bytes = p.variables + p.stack;
  // A program that is not foreign itself still counts when a foreign script is what loads it.
  if ((loaded->is_foreign || SCR_IsForeign()) && !script->room.Take(script->bytes)) {
    LG(LOG_ERROR, "Script '%s' is not loaded: the user map's scripts want too much memory", name);
    return 0;
  }
  SCR_Spend(script->bytes);
  // Four zeros behind it end every text, also one whose end a run inside of a native call has written over.
  script->memory = std::make_unique<u8[]>(script->bytes + 4);
  // The variables behind the start values begin as zeros, because make_unique clears the array.
  if (!p.start.empty()) memcpy(script->memory.get(), p.start.data(), p.start.size());
  return AddInstance(std::move(script));
}

// Fills a new table, indexed like the program's imports, and leaves the old one alone, since other
// instances may share it. Earlier bindings are kept unless a row with the same signature replaces
// them; among such rows the last wins.
std::shared_ptr<t_SCR_Bindings> Bind(const s_SCR_Instance& s, const s_SCR_Row* rows, u32 count) {
  const s_SCR_Program& p = s.loaded->program;
  auto bound = std::make_shared<t_SCR_Bindings>(p.imports.size());
  if (s.bindings) *bound = *s.bindings;
  std::unordered_multimap<std::string_view, u32> wanted;
  for (u32 i = 0; i < p.imports.size(); i++) wanted.emplace(p.Name(p.imports[i].sig), i);
  for (u32 i = 0; i < count; i++) {
    if (!rows[i].sig) continue;
    const auto [first, last] = wanted.equal_range(rows[i].sig);
    for (auto import = first; import != last; import++) (*bound)[import->second] = rows[i];
  }
  return bound;
}

// Ends what runs++ began. With nested runs only the outermost one frees a deleted script, so the
// caller must not touch it afterwards.
void Finish(s_SCR_Instance* s) {
  if (--s->runs == 0 && s->deleted) delete s;
}

void Tell(const std::string& fault) {
  LG(LOG_WARNING, "%s", fault);
  if (SCR_GetApi().tell) SCR_GetApi().tell(fault);
}

std::string Label(const s_SCR_Instance& s) { return s.label.empty() ? s.name : s.label; }

// The account goes by program: all instances that share one are stopped together.
bool IsStopped(const s_SCR_Instance& s) { return SCR_Machine().account.IsStopped(s.loaded->share); }

}  // namespace

s_SCR_Instance* SCR_Find(u32 h) {
  const s_Scripts& all = Scripts();
  // For handle 0 this wraps to 0xffffffff, which lies beyond all slots.
  const u32 index = (h & 0xffff) - 1;
  if (index >= all.slots.size()) return nullptr;
  s_SCR_Instance* script = all.slots[index].script.get();
  // The slot may have a newer script by now; comparing the whole handle, with its use count, turns
  // old ones away.
  return script && script->handle == h ? script : nullptr;
}

std::vector<s_SCR_Loaded*> SCR_GetPrograms() {
  std::set<s_SCR_Loaded*> met;
  std::vector<s_SCR_Loaded*> programs;
  for (const s_InstanceSlot& slot : Scripts().slots)
    if (slot.script && met.insert(slot.script->loaded.get()).second) programs.push_back(slot.script->loaded.get());
  return programs;
}

u32 SCR_LoadMem(const void* data, u32 size, const char* name) {
  const std::string key = name ? name : "";
  // Stays valid while Tell runs, even if that loads other scripts: a rehash does not move the
  // map's values.
  std::weak_ptr<s_SCR_Loaded>& known = Scripts().programs[key];
  const auto* bytes = static_cast<const u8*>(data);
  // Same name and same bytes share one program. If the file has changed, a new program is made,
  // and older instances keep theirs.
  if (const auto loaded = known.lock();
      loaded && loaded->file.size() == size && !memcmp(loaded->file.data(), data, size)) {
    return NewInstance(loaded, key);
  }
  auto loaded = std::make_shared<s_SCR_Loaded>();
  if (const char* wrong = SCR_ReadProgram(data, size, &loaded->program)) {
    Tell(FMT_Text("%s cannot be used: %s", key, wrong));
    return 0;
  }
  loaded->views = SCR_FindChangedRecords(loaded->program);
  const std::string missing = SCR_FindMissingFunctions(loaded->program);
  // Loading goes on all the same; a call to a function without a binding fails when a run reaches
  // it.
  if (!missing.empty()) Tell(FMT_Text("%s wants what this version of the game lacks: %s", key, missing));
  loaded->file.assign(bytes, bytes + size);
  loaded->is_foreign = FS_IsForeign(key.c_str());
  known = loaded;
  return NewInstance(loaded, key);
}

u32 SCR_LoadScript(const char* path) {
  const s_SCR_ProgramFile file = path ? SCR_ReadProgramFile(path) : s_SCR_ProgramFile();
  if (!file.errors.empty()) Tell(file.errors);
  if (const char* const warnings = file.is_new ? SCR_ReturnWarnings() : nullptr) LG(LOG_WARNING, "%s", warnings);
  if (!file.bytes.empty()) return SCR_LoadMem(file.bytes.data(), static_cast<u32>(file.bytes.size()), path);
  if (file.errors.empty()) LG(LOG_WARNING, "Script '%s' not found", path);
  return 0;
}

// False also when the file yields no bytes, so one that is missing or does not compile does not
// count as changed.
bool SCR_HasChanged(u32 h) {
  const s_SCR_Instance* const s = SCR_Find(h);
  const std::vector<u8> now = s ? SCR_ReadProgramFile(s->name).bytes : std::vector<u8>();
  return !now.empty() && now != s->loaded->file;
}

// The copy shares program and bindings but starts with fresh variables, and without the label and
// error of the first.
u32 SCR_LoadScript2(u32 h) {
  const s_SCR_Instance* first = SCR_Find(h);
  if (!first) return 0;
  const auto bindings = first->bindings;
  const u32 copy = NewInstance(first->loaded, first->name);
  if (copy) SCR_Find(copy)->bindings = bindings;
  return copy;
}

bool SCR_DeleteScript(u32 h) {
  s_SCR_Instance* script = SCR_Find(h);
  if (!script) return false;
  s_Scripts& all = Scripts();
  const u32 index = (h & 0xffff) - 1;
  if (script->runs) {
    // A run further up still uses the instance, so it only leaves its slot here. Its handle names
    // nothing from now on.
    script->deleted = true;
    (void)all.slots[index].script.release();  // Finish frees it
  } else {
    all.slots[index].script.reset();
  }
  all.free.push_back(index);
  return true;
}

bool SCR_EnableRows(u32 h, const s_SCR_Row* rows, u32 count) {
  s_SCR_Instance* s = SCR_Find(h);
  if (!s || (!rows && count)) return false;
  s_SCR_Loaded& loaded = *s->loaded;
  // Tables are told apart by address and count alone: changed rows at the same address go
  // unnoticed.
  if (s->bindings && s->bindings == loaded.bindings && loaded.rows == rows && loaded.row_count == count) return true;
  if (s->bindings || count < 2) {
    s->bindings = Bind(*s, rows, count);
    return true;
  }
  if (loaded.rows != rows || loaded.row_count != count) {
    // The instance has no bindings of its own here, so nothing private gets into the table that
    // others will share.
    loaded.bindings = Bind(*s, rows, count);
    loaded.rows = rows;
    loaded.row_count = count;
  }
  s->bindings = loaded.bindings;
  return true;
}

// Gives 0 for a failure as well as for an answer of 0; SCR_GetExecError tells them apart, except
// that a stopped or called off script leaves an empty error.
int SCR_ExecScriptN(u32 h, void* record, u32 bytes, const s_SCR_Record* layout) {
  s_Scripts& all = Scripts();
  s_SCR_Instance* s = SCR_Find(h);
  if (!s || !record) {
    SCR_Machine().NotRun();
    all.last_run = h;
    all.last_error = "no script";
    return 0;
  }
  if (IsStopped(*s)) {
    SCR_Machine().NotRun();
    s->error.clear();
    return 0;
  }
  // Has to come before the run: a script that deletes itself is then only marked.
  s->runs++;
  u32 answer = 0;
  const char* failure = SCR_Machine().Run(*s, layout, record, bytes, &answer);
  const bool is_fault = failure && !IsStopped(*s) && !COM_IsCalledOff();  // SCR_TakeStopped tells of the stopped ones
  s->error = is_fault ? failure + (", " + Label(*s)) : "";
  // Must be read before Finish, which may free the script.
  if (s->deleted) {
    all.last_run = h;
    all.last_error = s->error;
  }
  Finish(s);
  return failure ? 0 : static_cast<int>(answer);
}

// The text is good only until the next run or deletion changes it, so callers that keep it need a
// copy.
const char* SCR_GetExecError(u32 h) {
  if (const s_SCR_Instance* s = SCR_Find(h)) return s->error.c_str();
  return h && h == Scripts().last_run ? Scripts().last_error.c_str() : "no script";
}

bool SCR_MakeException(u32 code, u32 h, const char* text) {
  s_SCR_Instance* s = SCR_Find(h);
  if (!s) return false;
  // Other codes change nothing and still give true. The label replaces the name in error texts.
  if (code == SCR_EXC_LABEL) s->label = text ? text : "";
  return true;
}

bool SCR_IsForeign() { return SCR_Machine().current && SCR_Machine().current->loaded->is_foreign; }
u32 SCR_Current() { return SCR_Machine().current ? SCR_Machine().current->handle : 0; }

bool s_SCR_Maker::HasEnded() const { return script && !SCR_Find(script); }

void SCR_BeginFrame() { SCR_Machine().account.BeginFrame(); }
void SCR_BeginLevel() {
  SCR_Machine().account.BeginLevel();
  SCR_Machine().was_called_off = false;
}
bool SCR_WasCalledOff() { return SCR_Machine().was_called_off; }
void SCR_Stop(u32 h) {
  if (const s_SCR_Instance* const s = SCR_Find(h)) SCR_Machine().account.Stop(s->loaded.get());
}
std::string SCR_StoppedAt(u32 h) {
  const s_SCR_Instance* const s = SCR_Find(h);
  return s ? SCR_Machine().account.StoppedAt(s->loaded->share) : "";
}
std::string SCR_AllStoppedAt() { return SCR_Machine().account.AllStoppedAt(); }
std::string SCR_TakeStopped() { return SCR_Machine().account.TakeStopped(); }

// 0 brings back the default. A run under way keeps its budget, as only an outermost run reads this
// when it starts.
void SCR_SetBudget(u32 steps) { SCR_Machine().budget = steps ? steps : c_SCR_Machine::BUDGET; }
