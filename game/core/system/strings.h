// Text operations of the system layer. Null texts count as empty ones.
#pragma once

#include <cstring>
#include <string>

#include "base/format.h"
#include "game/core/system/errors.h"

u32 W_STR_Copy(char* to, const char* from);  // the length
u32 W_STR_Length(const char* text);
// 0 equal, 1 the first is greater, 2 smaller; n -1: whole texts.
u32 W_STR_CompareN(const char* a, const char* b, i32 n);
u32 W_STR_CompareNoCaseN(const char* a, const char* b, i32 n);
u32 W_STR_Upper(char* text);
u32 W_STR_Lower(char* text);
u32 W_STR_Split(char* out, const char* text, const char* separators);  // parts one after another, each with its zero
u32 W_STR_FormatSize(char* out, u64 bytes);                            // "2.00 KB"
u32 W_STR_ToInt(i32* out, const char* text);
u32 W_STR_ToFloat(float* out, const char* text);
u32 W_STR_StripComments(char* to, const char* from, u32* in_comment);  // line by line
u32 W_STR_FromWide(char* to, const char16_t* from);
u32 W_STR_FromWideN(char* to, const char16_t* from, u32 n);  // `to` holds n + 1

u32 W_WSTR_Copy(char16_t* to, const char16_t* from);
u32 W_WSTR_Length(const char16_t* text);
u32 W_WSTR_CompareN(const char16_t* a, const char16_t* b, i32 n);
u32 W_WSTR_FromStr(char16_t* to, const char* from);
u32 W_WSTR_ToFloat(float* out, const char16_t* text);

constexpr u32 W_FORMAT_ROOM = 0x10000;  // callers know their buffers
inline int W_STR_FormatV(char* out, const char* format, const s_FMT_Arg* args, u32 count) {
  return FMT_8V(out, W_FORMAT_ROOM, format, args, count);
}
template <class... A>
int W_STR_Format(char* out, const char* format, const A&... args) {
  return FMT_8(out, W_FORMAT_ROOM, format, args...);
}
template <class... A>
int W_WSTR_Format(char16_t* out, const char16_t* format, const A&... args) {
  return FMT_16(out, W_FORMAT_ROOM, format, args...);
}
