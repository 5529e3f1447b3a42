// Scripts of levels, objects, characters, weapons and game modes: compiling, loading, running, saving.
// Game thread only. A script is named by its handle: 0 = none, and a stale one never reaches a newer script.
#pragma once

#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "base/types.h"
#include "engine/script/binding.h"
#include "engine/script/handles.h"

struct s_SAV_Reader;
struct s_SAV_Writer;

// ---- loading, running, deleting ----

// Compiled script with its extension. It is compiled first where its source has changed since, or what the game offers.
// 0 = missing or refused, the log says why.
u32 SCR_LoadScript(const char* path);
bool SCR_HasChanged(u32 h);               // loading it again would give another program
bool SCR_ScriptExists(const char* path);  // compiled, or its source
u32 SCR_LoadScript2(u32 h);               // another instance of the same program: own variables, same bindings; 0 for 0
u32 SCR_LoadMem(const void* data, u32 size, const char* name);

// Runs the script's entry with a copy of the record, which is copied back also after a failure.
// Answers the word that the script returns, 1 when it returns none, 0 after a failure: then
// SCR_GetExecError has a text. `layout`: of a record that scripts may know in an earlier form.
int SCR_ExecScriptN(u32 h, void* record, u32 bytes, const s_SCR_Record* layout = nullptr);
template <class T>
int SCR_ExecScript(u32 h, T* record) {
  static_assert(std::is_trivially_copyable_v<T> && sizeof(T) % 4 == 0, "event records are plain 32-bit words");
  return SCR_ExecScriptN(h, record, sizeof(T), t_SCR_Data<T>::record);
}

const char* SCR_GetExecError(u32 h);  // never null; "" = the last run ended normally; valid until the next run

constexpr u32 SCR_EXC_LABEL = 0xffff;  // the text names the script in error reports
bool SCR_MakeException(u32 code, u32 h, const char* text);

bool SCR_DeleteScript(u32 h);   // the handle dies at once; what still runs ends first
u32 SCR_Current();              // the running script or 0
bool SCR_IsForeign();           // it is a user map's: what is made for it takes room, see foreign_room.h
void SCR_SetBudget(u32 steps);  // backward jumps and calls allowed in one outermost run; 0 = the normal 50 million

// In what a script makes: a level that begins anew keeps it only while that script goes on.
struct s_SCR_Maker {
  u32 script = SCR_Current();
  bool HasEnded() const;
};

// ---- what all scripts together may work ----

constexpr const char* SCR_RAN_TOO_LONG = "ran too long";  // how the error of such a run begins

// Whose program takes most of it and leaves the others nothing is stopped until the next level: then its runs do
// nothing and answer 0.

void SCR_BeginFrame();
void SCR_BeginLevel();             // much more until the next frame: all that the level has begins now
void SCR_Stop(u32 h);              // at once, because of one run that was SCR_RAN_TOO_LONG
std::string SCR_StoppedAt(u32 h);  // "FILE(LINE)" where its program was at work; empty: it was not stopped
std::string SCR_TakeStopped();     // the same of the next one since this was asked last
bool SCR_WasCalledOff();           // a long event of this level, halfway: the program was to end
std::string SCR_AllStoppedAt();    // one program after the other had taken all, so all are stopped; empty: they run

// ---- variables of a script in a saved game ----

// What variables are called and made of stands once for each script; whoever loads a game reads it before their values.
void SCR_SaveLists(const s_SAV_Writer& out);
void SCR_LoadLists(const s_SAV_Reader& in);
// For games that were saved without them: the variables of an earlier script as it declared them, with their records.
bool SCR_KnowVariables(const char* declarations);

// `size`: room in, bytes out. False with size 0 when they don't fit.
bool SCR_SaveScriptGlobals(u32 h, void* buf, u32* size);
// Variables that the script still has get their values back, also in other places; the others begin anew. So do, in a
// script that has changed, addresses of texts and variables. Answers the bytes taken; -1 = damaged or of a script whose
// list nobody knows, and nothing has changed.
struct s_SCR_Found {
  u32 saved = 0, found = 0;  // variables
  std::string lost;          // names of what has no place any more
  bool may_miss = false;     // it may have another name: a variable has come that the saved game doesn't know
};
int SCR_LoadScriptGlobals(u32 h, const void* data, u32 size = ~0u, s_SCR_Found* count = nullptr);

// ---- functions that scripts may call ----

bool SCR_EnableRows(u32 h, const s_SCR_Row* rows, u32 count);
template <class F>
bool SCR_EnableFnToScript(u32 h, const char* sig, F fn) {
  const s_SCR_Row row = SCR_MakeRow(sig, fn);
  return row.call && SCR_EnableRows(h, &row, 1);
}
// What the game offers to all scripts. It is kept by pointer.
struct s_SCR_Api {
  std::span<const s_SCR_Row> rows;
  const char* records = "";         // struct declarations
  const char* first_records = "";   // as they were when compiled scripts didn't say yet which ones they know
  const char* include_folder = "";  // for all sources
  void (*tell)(const std::string& fault) = nullptr;  // about scripts that cannot do what their author wanted
};
void SCR_SetApi(const s_SCR_Api& api);

// ---- compiling ----

// True = there, of this version and of the source beside it, and no source has changed since.
bool SCR_IsScriptCompiled(const char* target);
// Null = good, else the error lines "file(line,column): text", each with the source line below it.
const char* SCR_CompileScript(const char* folder, const char* src, const char* dst);
const char* SCR_CompileText(const char* name, const char* text, std::vector<u8>* out);
const char* SCR_ReturnWarnings();  // null = none; reading clears them

// ---- memory of scripts, for owners and handlers ----

u32 SCR_Share(void* p, u32 bytes, bool writable);  // lends native memory to the next run; taken back when it returns
void* SCR_Ptr(u32 h, u32 adr, u32 bytes);  // script address to memory; null unless all bytes are inside; h 0 = running
const char* SCR_Text8(u32 h, u32 adr);     // "" for a bad address
const char16_t* SCR_Text16(u32 h, u32 adr);
u32 SCR_Address(const void* p);  // where scripts see it; 0 for native memory
// Bytes from p to the end of its variable, or of its text within one; in lent and other memory to the end of that
// piece; ~0u for native memory.
u32 SCR_Room(const void* p);
u32 SCR_Room(const char* text);
u32 SCR_Room(const char16_t* text);
void SCR_Spend(u32 bytes);                     // see spend.h
bool SCR_IsLasting(const void* p, u32 bytes);  // lies in the running script's variables, so it outlives the call
