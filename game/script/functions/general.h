// What every script uses: memory and texts, messages, difficulty, events, keys, text on the screen, time, the kind of
// game.
#pragma once

#include "engine/script/binding.h"
#include "game/core/script/sc_records.h"

// Lets another script call the game's functions too.
void SC_ScriptEnableEngineCalls(u32 script);

// Fills a variable with 0.
void SC_ZeroMem(void* to, u32 bytes);
// 1 when the two texts are alike, whatever the case of their letters.
int SC_StringSame(const char* a, const char* b);
// 0 when the two texts are alike, below 0 when `a` comes first in the alphabet, else above 0.
int SC_strcmp(const char* a, const char* b);
// Writes a text with %d, %f, %s and so on, as much of it as `to` holds.
int SC_sprintf(char* to, const char* format, s_SCR_Var arguments);
// Writes a text of the game (wide characters) with %d, %f, %s and so on, as much of it as `to` holds.
int SC_swprintf(char16_t* to, const char16_t* format, s_SCR_Var arguments);
// Makes a text of the game of a plain one.
char16_t* SC_AnsiToUni(const char* text, char16_t* to);
// Only says that SC_Wtxt is the one to use.
const char* SC_Utxt(u32 text);
// Finds a text by its number, in the player's language.
const char16_t* SC_Wtxt(u32 text);

// Writes an error into the log; the editor's test game also shows it for some seconds. The game goes on.
void SC_message(const char* format, s_SCR_Var arguments);
// Writes a line into the log. `level`: 0 a fault, 1 an error, 2 a warning, 3 information. Of what players on other
// machines cause, a server writes ten lines a second.
void SC_Log(u32 level, const char* format, s_SCR_Var arguments);
// Shows a line on the screen.
void SC_Osi(const char* format, s_SCR_Var arguments);

// Tells how hard the game is: 0 easy to 3 hardest.
u32 SC_GetDifficulty();
// Sets how hard the game is: 0 easy to 3 hardest.
void SC_SetDifficulty(u32 level);
// Fires an event of the scene once.
void SC_EventImpuls(const char* name);
// Sets whether an event of the scene comes by itself: 0 ends its sound too, 1 plays it now and from then on.
void SC_EventEnable(const char* name, int enable);

// 1 in the frame in which the key goes down: its scan code, as for SC_KeyPressed.
int SC_KeyJustPressed(u32 key);
// 1 while the key is down: 1 Escape, 2 to 11 the digits, 16 on Q W E, 30 on A S D, 44 on Z X C, 57 space, 59 on F1 F2.
int SC_KeyPressed(u32 key);
// Names the key for: 1 use, 2 fire, 3 aim, 4 fire mode, 5 information, 6 reload, 7 commands.
int SC_GetUserKeyName(u32 kind, char16_t* to, u32 size);

// Writes onto the picture, for one frame. `colour` AARRGGBB: with AA 0 nobody sees it.
void SC_Fnt_Write(float x, float y, const char* text, float scale, u32 colour);
// Tells how wide SC_Fnt_Write writes a text.
float SC_Fnt_GetWidth(const char* text, float scale);
// Writes a text of the game (wide characters) onto the picture, for one frame.
void SC_Fnt_WriteW(float x, float y, const char16_t* text, float scale, u32 colour);
// Tells how wide SC_Fnt_WriteW writes a text.
float SC_Fnt_GetWidthW(const char16_t* text, float scale);
// Tells the size of the picture.
void SC_GetScreenRes(float* width, float* height);

// Tells the time of day where the player is.
void SC_GetSystemTime(s_SC_systime* out);
// 1 in a multiplayer game whose server is another machine.
int SC_IsMpClient();
// 1 in a multiplayer game.
int SC_IsMpGame();
