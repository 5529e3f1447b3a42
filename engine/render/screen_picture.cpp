#include "engine/render/screen_picture.h"

#include "engine/render/spanned_width.h"

namespace {

constexpr u32 WHITE = 0xFFFFFFFF, BLACK = 0xFF000000;

// `cut`: the share of the picture that goes above and below.
void Draw(float x, float w, float h, float cut, u32 argb, I3D_TEX texture) {
  const s_I3D_VtxS corners[4] = {{x, 0, 0, 1, argb, 0, cut},
                                 {x + w, 0, 0, 1, argb, 1, cut},
                                 {x, h, 0, 1, argb, 0, 1 - cut},
                                 {x + w, h, 0, 1, argb, 1, 1 - cut}};
  I3D_driver->Draw(corners, 2, I3D_FMT_SCREEN_TEX, I3D_TRISTRIP, texture, I3D_MODE_PLAIN, 1, 1);
}

}  // namespace

void REN_DrawWholePicture(I3D_TEX picture) {
  const float w = static_cast<float>(I3D_driver->ScreenWidth()), h = static_cast<float>(I3D_driver->ScreenHeight());
  const float shown = I3D_SpannedWidth(w, h);
  if (shown < w || !picture) Draw(0, w, h, 0, BLACK, 0);
  if (picture) Draw((w - shown) / 2, shown, h, 0, WHITE, picture);
}

void REN_DrawFillingPicture(I3D_TEX picture) {
  const float w = static_cast<float>(I3D_driver->ScreenWidth()), h = static_cast<float>(I3D_driver->ScreenHeight());
  Draw(0, w, h, (1 - I3D_SpannedWidth(w, h) / w) / 2, WHITE, picture);
}
