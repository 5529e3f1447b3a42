// Writes pictures: png, bmp, jpg.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

// Pixels are 0xAARRGGBB, rows top down; the alpha is left out.
std::vector<u8> PIC_EncodePng(const u32* pixels, u32 w, u32 h);
std::vector<u8> PIC_EncodeBmp(const u32* pixels, u32 w, u32 h);
std::vector<u8> PIC_EncodeJpg(const u32* pixels, u32 w, u32 h, u32 quality);  // quality 1..100

// The extension of the game path says the format, bmp for an unknown one. Makes the folder; true = written whole.
bool PIC_Save(const char* path, const u32* pixels, u32 w, u32 h);
