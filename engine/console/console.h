// The in-game console: text history, command line, list of commands and their execution. Works without a window.
#pragma once

#include "base/format.h"
#include "base/types.h"

struct s_CNS_init_info {
  float width = 0;     // of the screen, pixels
  u32 lines = 18;      // visible lines
  float speed = 1200;  // sliding, pixels per second
  u32 columns = 160;   // longest command line
  // Tells a client what is wrong with his line; without it the text stands in this console.
  void (*answer)(u32 client, const char* text) = nullptr;
};

enum e_CNS_PARAM : u32 { CNS_NUMBER = 1, CNS_NUMBER2 = 2, CNS_FLOAT = 3, CNS_TEXT = 4 };
struct s_CNS_param {
  u32 kind = 0, spare = 0;
};

union t_CNS_arg {
  i32 i;
  u32 u;
  float f;
  const char* s;
};

// An executed command as its callback gets it. The texts live until the callback returns.
struct s_CNS_exec {
  u32 id = 0;
  t_CNS_arg arg[8] = {};  // from the second word on
  u32 count = 0;
  u32 client = 0;  // who typed it; 0 = this machine's console
  const char* text = nullptr;
};

enum e_CNS_FLAG : u32 {
  CNS_HIDDEN = 3,  // not listed and not completed
  CNS_SECRET = 4,  // its arguments are never shown or kept
};
struct s_CNS_command {
  u32 id = 0;
  bool (*callback)(const s_CNS_exec* command, uptr context) = nullptr;
  uptr context = 0;
  const char* name = nullptr;
  u32 count = 0;
  const s_CNS_param* param = nullptr;
  const char* help = nullptr;
  u32 flags = 0;
};

void CNS_Init(const s_CNS_init_info* info);
void CNS_Release();
void CNS_Open(bool ingame = false);
void CNS_Close(bool quiet);  // quiet: without sliding
bool CNS_IsOpen();
bool CNS_IsIngame();
void CNS_Render(float dt);
void CNS_KeyDown(u32 virtual_key);
void CNS_KeyPressed(u32 character);
// What can't be kept is not taken, for it may be a part of a password: then the console says so.
bool CNS_TakesLetter(u32 typed);                    // as TXT_Typed has it
std::string CNS_TakeUtf8(const std::string& line);  // as CNS_AddCmdTxt wants it; empty: not taken

constexpr int CNS_LINE_SIZE = 92;  // of a history line, with its terminating zero
void CNS_AddLines(const char* text);
void CNS_AddLinesSysTime(const char* text);  // with "hh:mm:ss " in front
template <class... A>
void CNS_AddTxt(const char* fmt, const A&... args) {
  if (!fmt) return;
  CNS_AddLines(FMT_Text(fmt, args...).c_str());
}
template <class... A>
void CNS_AddTxtSysTime(const char* fmt, const A&... args) {
  if (!fmt) return;
  CNS_AddLinesSysTime(FMT_Text(fmt, args...).c_str());
}
int CNS_GetHistoryline(u32 index, char* out, u32 size);  // 1 copied, 0 not written yet, -1 no longer kept
u32 CNS_GetHistoryEnd();                                 // the index that the next line gets

bool CNS_AddCommand(const s_CNS_command* command);
bool CNS_DelCommand(const s_CNS_command* command);
void CNS_ListCommands();
const char* CNS_GetFirstCommandByString(const char* start);  // alphabetical; null at the end
const char* CNS_GetNextCommandByString(const char* start);

bool CNS_CanRun(const char* line);                                     // true: a command takes it
void CNS_AddCmdTxt(const char* line, u32 client, const char* prefix);  // waits for the next CNS_GetCommand
const s_CNS_exec* CNS_GetCommand();  // runs all that wait; one that nobody handled, else null
void CNS_RelCommand(const s_CNS_exec* command);

bool CNS_HistoryCmdCrsBack();
bool CNS_HistoryCmdCrsNext();
bool CNS_GetCmdCrsHistoryLine(char* out, u32 size);
