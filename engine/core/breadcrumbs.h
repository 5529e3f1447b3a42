// What a crash report tells beside the functions that were running: plain stores. A fatal signal writes crash.txt.
#pragma once
#include <cstring>

#include "base/types.h"

enum e_COM_Crumb : u32 {
  CRUMB_STEP,          // of a level's start
  CRUMB_LEVEL,         // read last
  CRUMB_FILE,          // that a script or an animation asked for last
  CRUMB_SENDER,        // client whose message was read last
  CRUMB_MESSAGE,       // its number
  CRUMB_SCRIPT,        // that is running
  CRUMB_SCRIPT_EVENT,  // that it is running for, or 0
  CRUMBS
};

struct s_COM_EXCP {
  u32 number[CRUMBS] = {};
  char text[CRUMBS][256] = {};
  u32 gnet_version = 0;
};
extern s_COM_EXCP g_COM_EXCP;

inline void COM_EXCP_SetProc(e_COM_Crumb crumb, u32 value) { g_COM_EXCP.number[crumb] = value; }
inline void COM_EXCP_SetTxtProc(e_COM_Crumb crumb, const char* text) {
  char* const out = g_COM_EXCP.text[crumb];
  const size_t length = text ? strnlen(text, sizeof(g_COM_EXCP.text[crumb]) - 1) : 0;
  if (length) memcpy(out, text, length);
  out[length] = 0;
}
// After this call a fatal signal leaves a report, until COM_DebugerRelease.
void COM_EXPC_SetGnetVersion(u32 version);
void COM_DebugerRelease();
