#include "engine/render/screen_picture.h"

#include <algorithm>

#include "engine/render/spanned_width.h"

namespace {

constexpr u32 WHITE = 0xFFFFFFFF, BLACK = 0xFF000000;

struct s_Cut {
  float aside = 0, above = 0;
};

// `cut`: the share of the picture that goes at each side, and above and below.
void Draw(float x, float w, float h, s_Cut cut, u32 argb, I3D_TEX texture) {
  const s_I3D_VtxS corners[4] = {{x, 0, 0, 1, argb, cut.aside, cut.above},
                                 {x + w, 0, 0, 1, argb, 1 - cut.aside, cut.above},
                                 {x, h, 0, 1, argb, cut.aside, 1 - cut.above},
                                 {x + w, h, 0, 1, argb, 1 - cut.aside, 1 - cut.above}};
  I3D_driver->Draw(corners, 2, I3D_FMT_SCREEN_TEX, I3D_TRISTRIP, texture, I3D_MODE_PLAIN, 1, 1);
}

}  // namespace

void REN_DrawWholePicture(I3D_TEX picture) {
  const float w = static_cast<float>(I3D_driver->ScreenWidth()), h = static_cast<float>(I3D_driver->ScreenHeight());
  const float shown = I3D_SpannedWidth(w, h);
  if (shown < w || !picture) Draw(0, w, h, {}, BLACK, 0);
  if (picture) Draw((w - shown) / 2, shown, h, {}, WHITE, picture);
}

void REN_DrawFillingPicture(I3D_TEX picture) {
  const float w = static_cast<float>(I3D_driver->ScreenWidth()), h = static_cast<float>(I3D_driver->ScreenHeight());
  u32 columns = 0, rows = 0;
  I3D_driver->TextureSize(picture, &columns, &rows);
  const float shape = columns == rows || !rows ? 4.0f / 3 : static_cast<float>(columns) / static_cast<float>(rows);
  const float wider = w / h / shape;  // than the picture
  Draw(0, w, h, {std::max(0.0f, (1 - wider) / 2), std::max(0.0f, (1 - 1 / wider) / 2)}, WHITE, picture);
}
