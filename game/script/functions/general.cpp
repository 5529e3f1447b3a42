/*
 * Gives scripts their everyday tools: clearing memory, comparing and formatting texts, logging,
 * difficulty, scene events, keys, text on the screen and the clock. Whatever writes text or zeros
 * into script memory asks SCR_Room how much fits, and costly work is charged to the script with
 * SCR_Spend. Narrow text is treated as UTF-8 and wide text as UTF-16, so the formatting functions
 * convert arguments of the other kind before they write. SC_GeneralRows lists the signatures under
 * which scripts find all this.
 */
#include "game/script/functions/general.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "base/codepage.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/scene/scene_events.h"
#include "game/characters/hud/hud.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/script/load.h"
#include "game/core/system/time.h"
#include "game/script/functions/rows.h"

void SC_ScriptEnableEngineCalls(u32 script) { GAM_SCR_BindApi(script); }

// ---- memory and texts: never more than the script's piece of memory holds ----

void SC_ZeroMem(void* to, u32 bytes) {
  if (!to) return;
  // Cut down before it is charged: asking for 100 bytes where 40 are left clears 40 and pays for
  // 40.
  bytes = std::min(bytes, SCR_Room(to));
  SCR_Spend(bytes);
  memset(to, 0, bytes);
}

// Names of things are UTF-8, while older scripts have them in 8-bit letters.
template <class F>
static int CompareNames(const char* a, const char* b, F compare) {
  // The price covers the conversion alone, which happens only when both texts have letters beyond
  // ASCII. Two such texts of 10 and 12 bytes cost 22 * 32 = 704.
  constexpr u32 READING = 32;  // for each byte
  constexpr auto IS_PLAIN = [](std::string_view text) { return std::ranges::all_of(text, isascii); };
  // One plain text is enough for the short way: it has no byte above 127, so it differs from the
  // other one in either encoding. Null also goes straight to `compare`, which has to cope with it.
  if (!a || !b || IS_PLAIN(a) || IS_PLAIN(b)) return compare(a, b);
  SCR_Spend(static_cast<u32>(strlen(a) + strlen(b)) * READING);
  return compare(TXT_AsUtf8(a).c_str(), TXT_AsUtf8(b).c_str());
}

int SC_StringSame(const char* a, const char* b) { return CompareNames(a, b, COM_TXT_strings_same); }
// The library's strcmp must not be given null, so a missing text counts as an empty one.
int SC_strcmp(const char* a, const char* b) { return CompareNames(a ? a : "", b ? b : "", strcmp); }

int SC_sprintf(char* to, const char* format, s_SCR_Var arguments) {
  if (!to || !format) return 0;
  const int length = FMT_8V(to, SCR_Room(to), format, arguments.a, arguments.n);
  // Charged afterwards, because the length is known only once the text is written.
  SCR_Spend(static_cast<u32>(length));
  return length;
}

int SC_swprintf(char16_t* to, const char16_t* format, s_SCR_Var arguments) {
  if (!to || !format) return 0;
  // A copy, because narrow texts among the arguments are replaced by wide ones below.
  std::vector<s_FMT_Arg> list(arguments.a, arguments.a + arguments.n);
  // A deque keeps its elements in place as it grows. In a vector, growth would move the strings
  // and leave earlier arguments pointing at freed memory.
  std::deque<std::u16string> wide;  // names of things, and what scripts say without an L, are UTF-8
  for (s_FMT_Arg& argument : list)
    if (argument.k == s_FMT_Arg::T8 && argument.t8) argument = wide.emplace_back(TXT_FromUtf8(argument.t8));
  // SCR_Room counts bytes and a wide character takes two: 100 bytes hold 50 characters, the
  // closing 0 included. For the same reason the charge below is doubled.
  const int length = FMT_16V(to, SCR_Room(to) / 2, format, list.data(), arguments.n);
  SCR_Spend(static_cast<u32>(length) * 2);
  return length;
}

char16_t* SC_AnsiToUni(const char* text, char16_t* to) {
  const u32 room = to ? SCR_Room(to) / 2 : 0;
  if (!room) return to;
  const std::u16string wide = TXT_FromUtf8(text ? text : "");
  // copy() answers how many characters it took, which is just where the closing 0 belongs. With
  // room for 5, "mission" becomes "miss" and the 0.
  to[wide.copy(to, room - 1)] = 0;
  return to;
}

const char* SC_Utxt(u32) { return "Use SC_Wtxt"; }
const char16_t* SC_Wtxt(u32 text) { return WTXT_Get(text); }

// ---- messages ----

// A line in the log costs as much as many steps, so that a script in a loop cannot fill the disk.
constexpr u32 LINE_COST = 1 << 17;

// What these write is UTF-8, and so are the texts for players in it.
template <class F>
static void WriteUtf8(const char* format, const s_SCR_Var& arguments, F write) {
  // The mirror image of SC_swprintf: wide arguments become UTF-8, and then `write` gets the
  // format, the list and its length. The converted texts die when this returns, so `write` must be
  // done with them by then.
  if (!format) return;
  std::vector<s_FMT_Arg> list(arguments.a, arguments.a + arguments.n);
  std::deque<std::string> texts;
  for (s_FMT_Arg& argument : list)
    if (argument.k == s_FMT_Arg::T16 && argument.t16) argument = texts.emplace_back(TXT_ToUtf8(argument.t16));
  write(format, list.data(), arguments.n);
}

void SC_message(const char* format, s_SCR_Var arguments) {
  // Paid before the format is looked at, so a call with a null format costs the same.
  SCR_Spend(LINE_COST);
  WriteUtf8(format, arguments, COM_messageV);
}

void SC_Log(u32 level, const char* format, s_SCR_Var arguments) {
  SCR_Spend(LINE_COST);
  // The lambda holds the level, so that WriteUtf8 can call every writer with the same three
  // arguments.
  WriteUtf8(format, arguments, [level](auto... line) { LOG_WriteV(level, line...); });
}

void SC_Osi(const char* format, s_SCR_Var arguments) { WriteUtf8(format, arguments, OSI_SetV); }

// ---- difficulty and events ----

u32 SC_GetDifficulty() { return GM_rules.difficulty; }
void SC_SetDifficulty(u32 level) { GM_rules.difficulty = level; }

void SC_EventImpuls(const char* name) {
  s_BES_Event* event = COM_EVLIST_Find(name);
  if (!event) return LG(LOG_WARNING, "SC_EventImpuls: event not found: %s", name);
  // Only raises the flag. Nothing is played or run at this point.
  event->fired = 1;
}

void SC_EventEnable(const char* name, int enable) {
  s_BES_Event* event = COM_EVLIST_Find(name);
  if (!event) return LG(LOG_WARNING, "SC_EventEnable: event not found: %s", name);
  COM_EVENT_Enable(event, enable != 0);
}

// ---- keys ----

int SC_KeyJustPressed(u32 key) { return INP_GetKeyJustPressed(key); }
int SC_KeyPressed(u32 key) { return INP_GetKey(key); }

int SC_GetUserKeyName(u32 kind, char16_t* to, u32 size) {
  // The order is the numbering that scripts use, from 1: kind 3 is CTL_AIM. A new control belongs
  // at the end, or the others change their numbers.
  constexpr u32 CONTROLS[] = {CTL_USE, CTL_FIRE, CTL_AIM, CTL_FIRE_MODE, CTL_HUD_PANEL, CTL_RELOAD, CTL_TEAM_COMMAND};
  if (!to || !size) return 0;
  // Kind 0 must be caught before 1 is subtracted, since an unsigned 0 would wrap round to a huge
  // index. Unknown kinds leave an empty text and answer 0.
  if (kind < 1 || kind > std::size(CONTROLS)) {
    *to = 0;
    return 0;
  }
  // The script's own size is not taken at its word: 64 characters asked for, with 20 bytes left,
  // gives 10.
  GAM_HUD_FormatKeyName(&GAM_controls.ctl[CONTROLS[kind - 1]], to, std::min(size, SCR_Room(to) / 2));
  return 1;
}

// ---- text on the screen ----

constexpr u32 FONT = 1;
// A flat price of 32768 for each text, however long. Four of them cost as much as one line in the
// log.
constexpr u32 DRAWING = 32 << 10;

void SC_Fnt_Write(float x, float y, const char* text, float scale, u32 colour) {
  SCR_Spend(DRAWING);
  if (I3D_driver && text) I3D_driver->Text(x, y, FONT, scale, scale, colour, text);
}
void SC_Fnt_WriteW(float x, float y, const char16_t* text, float scale, u32 colour) {
  SCR_Spend(DRAWING);
  if (I3D_driver && text) I3D_driver->Text(x, y, FONT, scale, scale, colour, text);
}
float SC_Fnt_GetWidth(const char* text, float scale) {
  // Measures with the same font and scale that SC_Fnt_Write draws with. The two must stay alike,
  // or centred texts shift.
  return I3D_driver && text ? I3D_driver->TextWidth(FONT, scale, text) : 0;
}
float SC_Fnt_GetWidthW(const char16_t* text, float scale) {
  return I3D_driver && text ? I3D_driver->TextWidth(FONT, scale, text) : 0;
}

void SC_GetScreenRes(float* width, float* height) {
  // Either pointer may be null when only one size is wanted. Without a driver the answer is 0.
  if (width) *width = I3D_driver ? static_cast<float>(I3D_driver->ScreenWidth()) : 0;
  if (height) *height = I3D_driver ? static_cast<float>(I3D_driver->ScreenHeight()) : 0;
}

// ---- time and kind of the game ----

void SC_GetSystemTime(s_SC_systime* out) {
  if (!out) return;
  s_W_Time now;
  W_GetLocalTime(&now);
  *out = {now.hour, now.minute, now.second, now.ms};
}

int SC_IsMpClient() { return GNT_game.IsMpClient(); }
int SC_IsMpGame() { return GNT_game.IsMultiplayer(); }

t_SC_Rows SC_GeneralRows() {
  // sprintf, swprintf and strcmp keep their C names for scripts, while the functions here carry a
  // prefix that keeps them apart from the library's. A signature ending in "..." goes with an
  // s_SCR_Var parameter.
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_ScriptEnableEngineCalls(unsignedlong)void", SC_ScriptEnableEngineCalls),
      SCR_ROW("SC_ZeroMem(*void,unsignedlong)void", SC_ZeroMem),
      SCR_ROW("SC_GetDifficulty(void)unsignedlong", SC_GetDifficulty),
      SCR_ROW("SC_SetDifficulty(unsignedlong)void", SC_SetDifficulty),
      SCR_ROW("SC_message(*char,...)void", SC_message),
      SCR_ROW("SC_Log(unsignedlong,*char,...)void", SC_Log),
      SCR_ROW("SC_Osi(*char,...)void", SC_Osi),
      SCR_ROW("SC_StringSame(*char,*char)int", SC_StringSame),
      SCR_ROW("sprintf(*char,*constchar,...)int", SC_sprintf),
      SCR_ROW("swprintf(*unsignedshort,*unsignedshort,...)int", SC_swprintf),
      SCR_ROW("strcmp(*char,*char)int", SC_strcmp),
      SCR_ROW("SC_EventImpuls(*char)void", SC_EventImpuls),
      SCR_ROW("SC_EventEnable(*char,int)void", SC_EventEnable),
      SCR_ROW("SC_KeyJustPressed(unsignedlong)int", SC_KeyJustPressed),
      SCR_ROW("SC_KeyPressed(unsignedlong)int", SC_KeyPressed),
      SCR_ROW("SC_Fnt_Write(float,float,*char,float,unsignedlong)void", SC_Fnt_Write),
      SCR_ROW("SC_Fnt_GetWidth(*char,float)float", SC_Fnt_GetWidth),
      SCR_ROW("SC_Fnt_WriteW(float,float,*unsignedshort,float,unsignedlong)void", SC_Fnt_WriteW),
      SCR_ROW("SC_Fnt_GetWidthW(*unsignedshort,float)float", SC_Fnt_GetWidthW),
      SCR_ROW("SC_GetScreenRes(*float,*float)void", SC_GetScreenRes),
      SCR_ROW("SC_Utxt(unsignedlong)*char", SC_Utxt),
      SCR_ROW("SC_Wtxt(unsignedlong)*unsignedshort", SC_Wtxt),
      SCR_ROW("SC_GetSystemTime(*s_SC_systime)void", SC_GetSystemTime),
      SCR_ROW("SC_IsMpClient(void)int", SC_IsMpClient),
      SCR_ROW("SC_IsMpGame(void)int", SC_IsMpGame),
      SCR_ROW("SC_AnsiToUni(*char,*unsignedshort)*unsignedshort", SC_AnsiToUni),
      SCR_ROW("SC_GetUserKeyName(unsignedlong,*unsignedshort,unsignedlong)int", SC_GetUserKeyName),
  };
  return rows;
}
