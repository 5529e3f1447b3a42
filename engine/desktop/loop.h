// The message loop with its timers, the mouse and the keys as windows see them, and the shell.
#pragma once

#include "engine/desktop/windows.h"

uptr SetTimer(s_WND* wnd, uptr id, u32 ms);  // the same id again: a new period; 0 failed
void KillTimer(s_WND* wnd, uptr id);
bool PumpMessages();  // posted messages, due timers, paints; false after PostQuitMessage
void PostQuitMessage();
void TakeBackQuitMessage();               // somebody has to be asked something before the end
u32 MsgWaitForMultipleObjectsEx(u32 ms);  // pumps, waiting up to ms for something to do

void GetCursorPos(POINT* out);
void SetCursorPos(int x, int y);
int ShowCursor(bool on);  // counts; shown from 0 up
i16 GetKeyState(int vk);  // negative: down
s_WND* WindowFromPoint(POINT screen);

struct s_CURSOR;
s_CURSOR* LoadCursor(int std);
s_CURSOR* LoadCursorFile(const char* path);
s_CURSOR* SetCursor(s_CURSOR* cursor);  // the one before
void DestroyCursor(s_CURSOR* cursor);

// The call is only noted in the driver's log: no program is ever started.
int ShellExecuteA(const char* verb, const char* target, int show);
