// What every script uses: memory and texts, messages, difficulty, events, keys, text on the screen, time, the kind of
// game.
#pragma once

#include "engine/script/binding.h"
#include "game/core/script/sc_records.h"

void SC_ScriptEnableEngineCalls(u32 script);  // another script may call the game's functions too

void SC_ZeroMem(void* to, u32 bytes);
int SC_StringSame(const char* a, const char* b);
int SC_strcmp(const char* a, const char* b);
// Both write as much as the buffer holds.
int SC_sprintf(char* to, const char* format, s_SCR_Var arguments);
int SC_swprintf(char16_t* to, const char16_t* format, s_SCR_Var arguments);
char16_t* SC_AnsiToUni(const char* text, char16_t* to);
const char* SC_Utxt(u32 text);
const char16_t* SC_Wtxt(u32 text);  // in the player's language

void SC_message(const char* format, s_SCR_Var arguments);
void SC_Log(u32 level, const char* format, s_SCR_Var arguments);
void SC_Osi(const char* format, s_SCR_Var arguments);  // information line on the screen

u32 SC_GetDifficulty();
void SC_SetDifficulty(u32 level);
void SC_EventImpuls(const char* name);
void SC_EventEnable(const char* name, int enable);

int SC_KeyJustPressed(u32 key);
int SC_KeyPressed(u32 key);
int SC_GetUserKeyName(u32 kind, char16_t* to, u32 size);  // the key that the player has chosen for it

void SC_Fnt_Write(float x, float y, const char* text, float scale, u32 colour);
float SC_Fnt_GetWidth(const char* text, float scale);
void SC_Fnt_WriteW(float x, float y, const char16_t* text, float scale, u32 colour);
float SC_Fnt_GetWidthW(const char16_t* text, float scale);
void SC_GetScreenRes(float* width, float* height);

void SC_GetSystemTime(s_SC_systime* out);
int SC_IsMpClient();  // a multiplayer game whose server is another machine
int SC_IsMpGame();
