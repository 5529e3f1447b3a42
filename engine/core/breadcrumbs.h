// Crash breadcrumbs: plain stores that say what the program was doing. A fatal signal writes them to crash.txt.
#pragma once
#include <cstring>

#include "base/types.h"

struct s_COM_EXCP {
  static constexpr u32 SLOTS = 16;
  u32 number[SLOTS] = {};
  const char* pointer[SLOTS] = {};
  char text[SLOTS][256] = {};
  u32 gnet_version = 0;
};
extern s_COM_EXCP g_COM_EXCP;

inline void COM_EXCP_SetProc(u32 slot, u32 value) {
  if (slot < s_COM_EXCP::SLOTS) g_COM_EXCP.number[slot] = value;
}
// Keeps the pointer: literals only.
inline void COM_EXCP_SetTxtPtrProc(u32 slot, const char* text) {
  if (slot < s_COM_EXCP::SLOTS) g_COM_EXCP.pointer[slot] = text;
}
inline void COM_EXCP_SetTxtProc(u32 slot, const char* text) {
  if (slot >= s_COM_EXCP::SLOTS) return;
  char* const out = g_COM_EXCP.text[slot];
  const size_t length = text ? strnlen(text, sizeof(g_COM_EXCP.text[slot]) - 1) : 0;
  if (length) memcpy(out, text, length);
  out[length] = 0;
}
// After this call a fatal signal leaves a report, until COM_DebugerRelease.
void COM_EXPC_SetGnetVersion(u32 version);
void COM_DebugerRelease();
