// Short ways for tests to play the game like a person: keys, mouse, console, one frame after the other.
#pragma once

#include <string>

#include "base/types.h"

void TST_Frames(u32 n, float dt = 0.02f);   // on the manual clock
void TST_Press(u32 scan, u32 frames = 1);   // down, frames, up, one frame
void TST_Type(const char* text);            // into the open console or chat line
void TST_Look(i32 dx, i32 dy);              // relative movement
std::string TST_Command(const char* line);  // runs it in one frame; the console lines that it printed
