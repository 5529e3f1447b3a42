// Small round pictures for particles, flares, blood and soot, made by the program itself.
#pragma once

#include "engine/render/i3d_driver.h"

enum class e_Sprite : u8 { disc, puff, splat, soot, count };
I3D_TEX SPR_Get(I3D_Driver*, e_Sprite);
