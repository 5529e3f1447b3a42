// Named values that outlive the program: one text file, cfg\registry.txt, loaded once and written at each change.
// Names ignore case.
#pragma once
#include "base/types.h"

struct s_REGKEY;

enum : int { REG_TEXT = 1, REG_BINARY = 3, REG_DWORD = 4 };

s_REGKEY* REG_Open(const char* path, bool create);  // null when missing and not to be created
void REG_Close(s_REGKEY* key);
// True = found. `size` holds the room in `out`, then the value's size (a text's with its zero); a null `out` only asks
// for size and kind. Too little room: false and the size that is needed.
bool REG_Get(s_REGKEY* key, const char* name, void* out, u32* size, int* kind);
bool REG_Set(s_REGKEY* key, const char* name, int kind, const void* data, u32 size);  // true = stored

bool COM_REG_GetDword(const char* name, u32* out, u32 def);  // true = stored value, false = default
bool COM_REG_SetDword(const char* name, u32 value);

struct s_VER_Info {
  u32 version = 0;
  u32 product = 0;     // selects the registry root
  u32 less_blood = 0;  // 1: the edition offers it in two levels only
  u32 region = 0;      // some read subtitles from the start; VER_REGION_NO_BLOOD has none
};
constexpr u32 VER_REGION_NO_BLOOD = 2;
void VER_GetVersionInfo(s_VER_Info* out);
const char* VER_GetRegistryRoot();
const char* LOG_GetRegistryRoot();  // key of the value "runs"

struct s_COM_WPOS {  // window places; slots 0 the editor itself, 3 panel, 4 toolbar, 5 animation editor, 6 camera
                     // editor
  struct {
    i32 l = 0, t = 0, r = 0, b = 0;
    u32 value = 0;
  } slot[7];
  u32 panel_open = 0;
  u32 toolbar_open = 0;
};
bool COM_WPOS_Get(u32 slot, i32 rect[4], u32* value = nullptr);
void COM_WPOS_Set(u32 slot, const i32 rect[4], u32 value = 0);
s_COM_WPOS* COM_WPOS_GetPtr();
void COM_WPOS_Store();  // writes what changed through the pointer
