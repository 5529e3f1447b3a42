// Pictures: tga (plain and run-length), bmp, dds.
#pragma once
#include <vector>

#include "base/types.h"

struct s_DC;

struct s_IMG {  // rows top down, packed, 3 bytes a pixel: red, green, blue
  u32 w = 0;
  u32 h = 0;
  u8* pix = nullptr;
};
struct s_IMG_Info {
  u32 w = 0;
  u32 h = 0;
  u32 mips = 0;
  u32 format = 0;  // bits 1, 2, 4, 8, 0x10: block-compressed kinds 1 to 5
};

bool IMG_LoadImage(const char* file, s_IMG* out);  // true = loaded; free with IMG_Free
void IMG_Free(s_IMG* image);
// A few bytes can stand for a thousand pixels: a user map's picture has no more of them. Its header says how many.
constexpr u64 IMG_MOST_FOREIGN_PIXELS = 4096 * 4096;
bool IMG_GetImageInfo(const char* file, s_IMG_Info* out);                    // reads the header only
bool IMG_LoadARGB(const char* file, std::vector<u32>* out, u32* w, u32* h);  // 0xAARRGGBB, rows top down
void COM_DrawImageHDC(s_DC* dc, const char* file, int x, int y);             // into what a dialog control draws on
