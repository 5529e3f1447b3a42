/*
 * Draws one texture over the whole screen as a strip of two triangles, cutting edges off through
 * the texture coordinates instead of stretching it.
 */
#include "engine/render/screen_picture.h"

#include <algorithm>

void REN_DrawFillingPicture(I3D_TEX picture) {
  const float w = static_cast<float>(I3D_driver->ScreenWidth()), h = static_cast<float>(I3D_driver->ScreenHeight());
  u32 columns = 0, rows = 0;
  I3D_driver->TextureSize(picture, &columns, &rows);
  // A height of 0 also takes 4:3, which avoids dividing by zero.
  const float shape = columns == rows || !rows ? 4.0f / 3 : static_cast<float>(columns) / static_cast<float>(rows);
  const float wider = w / h / shape;  // than the picture
  // Half a pixel goes in any case: beyond it the picture begins again.
  const float aside = std::max(0.5f / static_cast<float>(std::max(columns, 1u)), (1 - wider) / 2);
  // A square picture on 1920 x 1080: wider is 1.33, so an eighth goes at the top and at the
  // bottom, half a pixel at the sides.
  const float above = std::max(0.5f / static_cast<float>(std::max(rows, 1u)), (1 - 1 / wider) / 2);
  const u32 argb = picture ? 0xFFFFFFFF : 0xFF000000;
  const s_I3D_VtxS corners[4] = {{0, 0, 0, 1, argb, aside, above},
                                 {w, 0, 0, 1, argb, 1 - aside, above},
                                 {0, h, 0, 1, argb, aside, 1 - above},
                                 {w, h, 0, 1, argb, 1 - aside, 1 - above}};
  I3D_driver->Draw(corners, 2, I3D_FMT_SCREEN_TEX, I3D_TRISTRIP, picture, I3D_MODE_PLAIN);
}
