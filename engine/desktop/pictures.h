// Pictures in memory and painting into them: fills and copies, no more.
#pragma once

#include "engine/desktop/windows.h"

s_BMP* CreateBitmap(int w, int h, int bpp);  // null: a size or depth that cannot be
s_BMP* LoadBitmapFile(const char* path);
void DeleteObject(s_BMP* bmp);

// Rows of 24 bits, padded to 4 bytes, the lowest first; the lines copied.
int SetDIBits(s_BMP* bmp, int first, int lines, const void* rows24);
void StretchDIBits(s_DC* dc, int x, int y, int w, int h, const void* rows24, int sw, int sh, int top_down);
void StretchBlt(s_DC* dc, const RECT* rc, s_BMP* bmp);
void FillRect(s_DC* dc, const RECT* rc, u32 colour);  // 0x00BBGGRR

s_DC* GetDC(s_WND* wnd);
void ReleaseDC(s_WND* wnd, s_DC* dc);
