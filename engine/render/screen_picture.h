// Pictures that are the whole screen.
#pragma once

#include "engine/render/i3d_driver.h"

// Of a movie, or behind a bar that fills. It keeps its shape: where the screen has another, edges go. Square ones are
// painted for 4:3. Without a picture all is black.
void REN_DrawFillingPicture(I3D_TEX);

// What is shown now, without what was drawn over the scene: scaled, rows top down, blue, green and red of each pixel.
void REN_GrabScene(u32 w, u32 h, u8* bgr);
