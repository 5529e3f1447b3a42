// Measures and colours of the menus. Screens are laid out on a grid of 640 x 480 that grows with the display.
#pragma once
#include "game/gui/bitmap.h"
#include "game/gui/object.h"

class c_GMENU_MasterMenu;

class c_GMENU_Window {
 public:
  static constexpr i32 GRID_W = 640, GRID_H = 480;
  static constexpr u32 LINES = 25;  // that every display has room for
  explicit c_GMENU_Window(const c_GMENU_MasterMenu* master);

  bool LoadColorConfig(const char* ini);  // false: no such file; what it does not name stays
  const c_GUI_Style& GetStyle() const { return style; }
  // Neighbouring lines share their frames.
  u32 LinesHeight(u32 lines) const { return lines * static_cast<u32>(style.Line() - 1) + 1; }
  u32 AspectWidth(u32 w, u32 h, u32 height) const;

  const s_GUI_Rect& GetArea() const { return area; }
  i32 Scale(i32 grid) const;
  s_GUI_Rect Scale(const s_GUI_Rect& grid) const;

 private:
  s_GUI_Rect area;
  c_GUI_Style style;
};

namespace GMenuGui {

// The whole display: the picture that a menu ini file names, else hills at dusk in its colours.
class c_MenuBackground : public c_GUI_BasicObject {
 public:
  c_MenuBackground(const s_GUI_CreateInfo& info, const char* looks) : c_GUI_BasicObject(info), ini(looks) {}
  void Cover(const s_GUI_Rect& area) { rect = area; }

 protected:
  void Paint(const c_GUI_Painter& painter) override;

 private:
  void PaintPicture();

  const char* ini;
  t_GUIB_BitmapRef picture;
};

}  // namespace GMenuGui
