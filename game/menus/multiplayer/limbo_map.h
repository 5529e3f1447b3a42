// The level from above, with what a side knows of it: its players, its places to start from, the mode's items.
#pragma once
#include <map>

#include "base/math.h"
#include "game/gui/controls.h"

// Takes no focus: the list of places beside it does for the keyboard what a click does here.
class c_GMENU_LimboMap : public c_GUI_BasicObject {
 public:
  using c_GUI_BasicObject::c_GUI_BasicObject;
  void ShowSide(u32 shown_side, u32 chosen_group);
  std::function<void(u32 group)> on_group_clicked;

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  void OnMouse(const s_GUI_Mouse& mouse) override;

 private:
  const c_GUIB_Bitmap& GetPicture(const std::string& file);
  s_GUI_Rect GetPictureRect();
  s_GUI_Rect PlaceOf(const c_Vector3& world, i32 size);
  void PaintIcon(const c_GUI_Painter& painter, const c_Vector3& world, const std::string& file);
  void PaintThings(const c_GUI_Painter& painter);
  void PaintGroups(const c_GUI_Painter& painter);
  void PaintPlayers(const c_GUI_Painter& painter);

  std::map<std::string, t_GUIB_BitmapRef> pictures;  // also those that could not be read
  u32 side = 0, group = 0;
};
