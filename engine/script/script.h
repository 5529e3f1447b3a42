// Scripts of levels, objects, characters, weapons and game modes: compiling, loading, running, saving.
// Game thread only. A script is named by its handle: 0 = none, and a stale one never reaches a newer script.
#pragma once

#include <type_traits>
#include <vector>

#include "base/types.h"
#include "engine/script/binding.h"
#include "engine/script/handles.h"

// ---- loading, running, deleting ----

u32 SCR_LoadScript(const char* path);  // compiled script with its extension; 0 = missing or refused, the log says why
u32 SCR_LoadScript2(u32 h);            // another instance of the same program: own variables, same bindings; 0 for 0
u32 SCR_LoadMem(const void* data, u32 size, const char* name);

// Runs the script's entry with a copy of the record, which is copied back also after a failure.
// Answers the word that the script returns, 1 when it returns none, 0 after a failure: then
// SCR_GetExecError has a text.
int SCR_ExecScriptN(u32 h, void* record, u32 bytes);
template <class T>
int SCR_ExecScript(u32 h, T* record) {
  static_assert(std::is_trivially_copyable_v<T> && sizeof(T) % 4 == 0, "event records are plain 32-bit words");
  return SCR_ExecScriptN(h, record, sizeof(T));
}

const char* SCR_GetExecError(u32 h);  // never null; "" = the last run ended normally; valid until the next run

constexpr u32 SCR_EXC_LABEL = 0xffff;  // the text names the script in error reports
bool SCR_MakeException(u32 code, u32 h, const char* text);

bool SCR_DeleteScript(u32 h);   // the handle dies at once; what still runs ends first
u32 SCR_Current();              // the running script or 0
void SCR_SetBudget(u32 steps);  // backward jumps and calls allowed in one outermost run; 0 = the normal 50 million

// ---- what all scripts together may work ----

// Whose program takes most of it and leaves the others nothing is stopped until the next level: then its runs do
// nothing and answer 0.

void SCR_BeginFrame();
void SCR_BeginLevel();             // much more until the next frame: all that the level has begins now
std::string SCR_StoppedAt(u32 h);  // "FILE(LINE)" where its program was at work; empty: it was not stopped
std::string SCR_TakeStopped();     // the same of the next one since this was asked last
std::string SCR_AllStoppedAt();    // one program after the other had taken all, so all are stopped; empty: they run

// ---- variables of a script in a saved game ----

// `size`: room in, bytes out. False with size 0 when they don't fit.
bool SCR_SaveScriptGlobals(u32 h, void* buf, u32* size);
// Answers the bytes taken; -1 = the data are not this script's, and nothing has changed.
int SCR_LoadScriptGlobals(u32 h, const void* data, u32 size = ~0u);

// ---- functions that scripts may call ----

bool SCR_EnableRows(u32 h, const s_SCR_Row* rows, u32 count);
template <class F>
bool SCR_EnableFnToScript(u32 h, const char* sig, F fn) {
  const s_SCR_Row row = SCR_MakeRow(sig, fn);
  return row.call && SCR_EnableRows(h, &row, 1);
}
// Declares functions and records (struct declarations as text) to the script compiler. Both are kept by pointer.
void SCR_SetApi(const s_SCR_Row* rows, u32 count, const char* records);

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
u32 SCR_Address(const void* p);                // where scripts see it; 0 for native memory
u32 SCR_Room(const void* p);                   // bytes from p to the end of its piece of memory; ~0u for native memory
void SCR_Spend(u32 bytes);                     // see spend.h
bool SCR_IsLasting(const void* p, u32 bytes);  // lies in the running script's variables, so it outlives the call
