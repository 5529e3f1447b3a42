// A picture that is the whole screen: of a movie, or behind a bar that fills. Square ones are painted for 4:3.
#pragma once

#include "engine/render/i3d_driver.h"

// It keeps its shape: where the screen has another, edges go. Without a picture all is black.
void REN_DrawFillingPicture(I3D_TEX);
