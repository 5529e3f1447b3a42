// What every script uses: memory and texts, messages, difficulty, events, keys, text on the screen, time, the kind of
// game.
#pragma once

#include "engine/script/binding.h"
#include "game/core/script/sc_records.h"

// Another script may call the game's functions too.
void SC_ScriptEnableEngineCalls(u32 script);

// Fills it with 0.
void SC_ZeroMem(void* to, u32 bytes);
// 1 when the two are alike, whatever the case of the letters.
int SC_StringSame(const char* a, const char* b);
// 0 when the two are alike, else which comes first.
int SC_strcmp(const char* a, const char* b);
// Writes as much as `to` holds: %d, %f, %s and so on.
int SC_sprintf(char* to, const char* format, s_SCR_Var arguments);
// The same for the game's texts.
int SC_swprintf(char16_t* to, const char16_t* format, s_SCR_Var arguments);
// Makes a text of the game of a plain one.
char16_t* SC_AnsiToUni(const char* text, char16_t* to);
// Only says that SC_Wtxt is the one to use.
const char* SC_Utxt(u32 text);
// A text by its number, in the player's language.
const char16_t* SC_Wtxt(u32 text);

// A message for the developer; it stops the game until he has read it.
void SC_message(const char* format, s_SCR_Var arguments);
// A line in the log. `level`: 0 a fault, 1 an error, 2 a warning, 3 information.
void SC_Log(u32 level, const char* format, s_SCR_Var arguments);
// A line on the screen.
void SC_Osi(const char* format, s_SCR_Var arguments);

// 0 easy to 3 hardest.
u32 SC_GetDifficulty();
// Sets that.
void SC_SetDifficulty(u32 level);
// Fires an event of the scene once.
void SC_EventImpuls(const char* name);
// Whether it comes by itself.
void SC_EventEnable(const char* name, int enable);

// 1 in the frame in which the key goes down.
int SC_KeyJustPressed(u32 key);
// 1 while it is down.
int SC_KeyPressed(u32 key);
// The key for: 1 use, 2 fire, 3 aim, 4 fire mode, 5 information, 6 reload, 7 commands.
int SC_GetUserKeyName(u32 kind, char16_t* to, u32 size);

// Writes onto the picture, for one frame.
void SC_Fnt_Write(float x, float y, const char* text, float scale, u32 colour);
// How wide that gets.
float SC_Fnt_GetWidth(const char* text, float scale);
// The same for the game's texts.
void SC_Fnt_WriteW(float x, float y, const char16_t* text, float scale, u32 colour);
// How wide that gets.
float SC_Fnt_GetWidthW(const char16_t* text, float scale);
// The size of the picture.
void SC_GetScreenRes(float* width, float* height);

// The time of day at the player's.
void SC_GetSystemTime(s_SC_systime* out);
// 1 in a multiplayer game whose server is another machine.
int SC_IsMpClient();
// 1 in a multiplayer game.
int SC_IsMpGame();
