// What the program tells or asks its user. Nothing here ever waits when nobody sits in front of it: a message is logged
// and kept in the desktop's list of shown boxes, a question takes the next prepared answer, else no.
#pragma once
#include "base/format.h"
#include "base/types.h"

void COM_messageV(const char* fmt, const s_FMT_Arg* args, u32 count);
template <class... A>
void COM_message(const char* fmt, const A&... args) {
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  COM_messageV(fmt, list, sizeof...(A));
}
bool COM_questionV(const char* fmt, const s_FMT_Arg* args, u32 count);
template <class... A>
bool COM_question(const char* fmt, const A&... args) {  // true = yes
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  return COM_questionV(fmt, list, sizeof...(A));
}
bool COM_WIN_ChangeDword(u32* value);  // asks for a number; true = confirmed, false = cancelled and unchanged

// A host with a real window shows boxes itself: answers true for yes. Never installed on a dedicated server.
void COM_SetMessageBox(bool (*show)(const char* text, bool is_question));

// The info line on the screen: some seconds of text.
void OSI_Init();
void OSI_Release();
void OSI_DoTick(float dt);
void OSI_SetV(const char* fmt, const s_FMT_Arg* args, u32 count);
template <class... A>
void OSI_Set(const char* fmt, const A&... args) {
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  OSI_SetV(fmt, list, sizeof...(A));
}
void OSI_Render();      // over the finished picture
const char* OSI_Get();  // what it shows now, "" for nothing
