/*
 * Fits the menus to the display and paints what lies behind them. A window takes its area from the
 * master menu, derives the height of a line from it, and lets a menu ini file replace single
 * colours and the sound in its style. The background paints its picture when first shown, keeps
 * it, and makes it again when its area has another size.
 */
#include "game/menus/window.h"

#include <cmath>

#include "base/format.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "game/core/settings/profile_store.h"
#include "game/menus/master_menu.h"

namespace {

// The file writes colours as AARRGGBB in hexadecimal.
u32 ReadColour(const s_W_CfgTree* ini, const char* key, u32 otherwise) {
  char text[16], *end = nullptr;
  u32 size = sizeof text;
  if (W_CFG_GetString(ini, key, text, &size, 0)) return otherwise;
  const u32 colour = static_cast<u32>(strtoul(text, &end, 16));
  // The whole text must be a number: "FF6B6A45" is taken, while "FF6B6A45 x" or a text without
  // digits gives the fallback.
  return end == text || *end ? otherwise : colour;
}

struct s_Landscape {
  u32 sky = 0xFF0B1518, horizon = 0xFF6B6A45, land = 0xFF070D0A;
};

// Height of a ridge, -1 to 1: long hills with the crowns of trees on them.
float Ridge(float x, float seed) {
  // The weights add up to 1, which keeps the hills within -1 to 1; the trees add at most 0.09.
  const float hills =
      0.6f * std::sin(2.3f * x + seed) + 0.3f * std::sin(5.9f * x + 2 * seed) + 0.1f * std::sin(13 * x + seed);
  return hills + 0.05f * std::abs(std::sin(61 * x + seed)) + 0.04f * std::abs(std::sin(147 * x));
}

// Ridges stand from far to near, with level and height as parts of the picture's height. Even with
// the trees their tops stay between 0.41 and 0.97 of it, so `top` is never negative or below the
// picture.
void PaintLandscape(c_GUIB_Bitmap* picture, const s_Landscape& colours) {
  constexpr struct {
    float level, height, seed;
    u32 nearness;
  } RIDGES[] = {
      {0.52f, 0.10f, 0.6f, 90}, {0.66f, 0.08f, 3.1f, 150}, {0.79f, 0.06f, 5.2f, 205}, {0.93f, 0.04f, 1.7f, 250}};
  const u32 width = picture->GetWidth(), height = picture->GetHeight();
  const float size = static_cast<float>(height);
  u32* const pixels = picture->GetPixels();
  for (u32 y = 0; y < height; y++) {
    // Squaring keeps the upper sky dark for longer. At a height of 480 the glow is full from row
    // 298; row 149, halfway there, gets 63 of 255.
    const float glow = std::min(static_cast<float>(y) / (0.62f * size), 1.0f);
    std::fill_n(pixels + size_t{width} * y, width,
                GUI_Mix(colours.sky, colours.horizon, static_cast<u32>(glow * glow * 255)));
  }
  for (u32 x = 0; x < width; x++) {
    u32 covered_from = height;  // by the nearer ridges, which are drawn first
    for (size_t i = std::size(RIDGES); i-- > 0;) {
      const u32 colour = GUI_Mix(GUI_Mix(colours.horizon, colours.sky, 70), colours.land, RIDGES[i].nearness);
      // x is measured in picture heights, so a wider display shows more hills instead of stretched
      // ones.
      const float top =
          size * (RIDGES[i].level - RIDGES[i].height * Ridge(static_cast<float>(x) / size, RIDGES[i].seed));
      for (u32 y = static_cast<u32>(top); y < covered_from; y++) pixels[size_t{width} * y + x] = colour;
      // A farther ridge fills just the rows above this. If its top is lower than the nearer one,
      // it draws nothing and the limit stays.
      covered_from = std::min(covered_from, static_cast<u32>(top));
    }
  }
}

}  // namespace

c_GMENU_Window::c_GMENU_Window(const c_GMENU_MasterMenu* master) : area(master->GetArea()) {
  constexpr i32 SMALLEST_LINE = 6;
  // Rounded down so that LINES fit: a height of 480 gives 479 / 25 + 1 = 20, and 25 lines with
  // shared frames take 25 * 19 + 1 = 476.
  style = c_GUI_Style(std::max((Scale(GRID_H) - 1) / static_cast<i32>(LINES) + 1, SMALLEST_LINE));
}

// The tighter direction decides, so shapes are kept: on 1920 x 1080 a width of 640 becomes 1440,
// not 1920.
i32 c_GMENU_Window::Scale(i32 grid) const { return std::min(grid * area.w / GRID_W, grid * area.h / GRID_H); }

s_GUI_Rect c_GMENU_Window::Scale(const s_GUI_Rect& grid) const {
  // Scales edges instead of sizes, so neighbours still meet after rounding. On 1000 x 750, x = 1
  // with width 1 becomes 1 to 3, and the next one starts at 3.
  const i32 x = Scale(grid.x), y = Scale(grid.y);
  return {x, y, Scale(grid.Right()) - x, Scale(grid.Bottom()) - y};
}

u32 c_GMENU_Window::AspectWidth(u32 w, u32 h, u32 height) const {
  constexpr u32 WITHOUT_SHAPE = 4;
  // Rounds to the nearest: 16 by 9 at a height of 100 gives 1604 / 9 = 178. The product is made in
  // 64 bits so that it can't overflow.
  return w && h ? static_cast<u32>((u64{height} * w + h / 2) / h) : WITHOUT_SHAPE;
}

bool c_GMENU_Window::LoadColorConfig(const char* path) {
  constexpr struct {
    const char* key;
    u32 property;
  } COLOURS[] = {{"Text", GUI_ST_TEXT},     {"Back", GUI_ST_BACK},         {"Frame", GUI_ST_FRAME},
                 {"Select", GUI_ST_SELECT}, {"Disabled", GUI_ST_DISABLED}, {"Field", GUI_ST_FIELD},
                 {"Button", GUI_ST_BUTTON}, {"Note", GUI_ST_NOTE}};
  const auto ini = GMENU_ReadConfigFile(path);
  if (!ini) return false;
  // These calls return 0 on success. A key that is absent or unreadable gets the style's present
  // colour back.
  if (!W_CFG_FindGroup(ini.get(), "Colors"))
    for (const auto& row : COLOURS)
      style.Set(row.property, static_cast<i32>(ReadColour(ini.get(), row.key, style.Colour(row.property))));
  i32 sound = 0;
  if (!W_CFG_FindGroup(ini.get(), "Sounds") && !W_CFG_GetInt(ini.get(), "Press", &sound, 0))
    style.Set(GUI_ST_SOUND, sound);
  return true;
}

void GMenuGui::c_MenuBackground::Paint(const c_GUI_Painter& painter) {
  // Cover changes just the rectangle; the difference in size is noticed here, at the next
  // painting.
  if (!picture || GetArea().w != static_cast<i32>(picture->GetWidth()) ||
      GetArea().h != static_cast<i32>(picture->GetHeight()))
    PaintPicture();
  painter.Blit(0, 0, *picture);
}

void GMenuGui::c_MenuBackground::PaintPicture() {
  picture.reset(new c_GUIB_Bitmap(static_cast<u32>(rect.w), static_cast<u32>(rect.h)));
  s_Landscape colours;
  char file[260] = {};
  u32 size = sizeof file;
  const auto looks = GMENU_ReadConfigFile(ini);
  if (looks && !W_CFG_FindGroup(looks.get(), "Background")) {
    colours = {ReadColour(looks.get(), "Sky", colours.sky), ReadColour(looks.get(), "Horizon", colours.horizon),
               ReadColour(looks.get(), "Land", colours.land)};
    W_CFG_GetString(looks.get(), "Picture", file, &size, 0);
  }
  // The hills come first, so they remain when there is no picture to put over them.
  PaintLandscape(picture.get(), colours);
  if (*file && !FS_FileExists(file)) LOG_BadFile(ini, FMT_Text("wants %s, which is missing", file));
  const t_GUIB_BitmapRef painted(new c_GUIB_Bitmap(file));
  const i32 w = static_cast<i32>(painted->GetWidth()), h = static_cast<i32>(painted->GetHeight());
  // Also keeps the divisions below from dividing by zero.
  if (!w || !h) return;
  // Fills the area without distortion and lets the rest stick out: 800 x 600 on 1920 x 1080
  // becomes 1920 x 1440, with 360 rows too many.
  const s_GUI_Rect filled = GetArea().Centred(std::max(rect.w, rect.h * w / h), std::max(rect.h, rect.w * h / w));
  c_GUI_Painter(picture.get(), GetArea()).Stretch(filled, *painted);
}
