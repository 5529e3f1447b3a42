// The editor's grid: construction lines around the point of the working plane that the cursor shows.
#pragma once

#include <optional>
#include <vector>

#include "engine/render/i3d_driver.h"

inline constexpr u32 ED_AXIS_COLOURS[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF};  // x, y, z

// Pixels from the middle of the view, y upwards.
struct s_ED_ScreenPoint {
  float x = 0, y = 0;
  bool operator==(const s_ED_ScreenPoint&) const = default;
  float Distance(s_ED_ScreenPoint) const;  // the larger of the two differences
};

// Camera and cursor, as grid and snapping see them.
struct s_ED_View {
  s_ED_ScreenPoint cursor;
  float width = 640, height = 480;
  c_Vector3 position, direction{1, 0, 0}, up{0, 0, 1};
  float near = 0.25f, far = 100, near_width = 0.36f, near_height = 0.27f;
  bool operator==(const s_ED_View&) const = default;

  c_Vector3 Right() const { return direction.Cross(up); }
};
s_ED_View ED_GetView();                                             // the renderer's, now
c_Vector3 ED_SNAP_ScreenToRay(const s_ED_View&, s_ED_ScreenPoint);  // from the camera to that pixel of the near plane
std::optional<s_ED_ScreenPoint> ED_SNAP_ProjectToScreen(const s_ED_View&, c_Vector3);  // none beside the camera

enum e_ED_GridPlane : u32 { GRID_XY = 1, GRID_XZ = 2, GRID_YZ = 4, GRID_AXES = 8 };

struct s_ED_GridSettings {
  float unit = 1;  // metres between two lines; stored as a whole number
  i32 block = 10;  // units between two major lines
  i32 field = 5;   // blocks across the patch
  i32 level = 0;   // height of the working plane in units
  u32 major_colour = 0xFFA0A0A0;
  u32 planes = GRID_XY | GRID_AXES;
  bool operator==(const s_ED_GridSettings&) const = default;
};

struct s_ED_GridPoint {
  c_Vector3 point;
  bool snapped = false;
};

class c_ED_Grid {
 public:
  s_ED_GridSettings settings;
  s_ED_View view;

  void Setup(const s_ED_GridSettings&, const s_ED_View&);
  void Reset() { Setup({}, {}); }
  void SetUnit(float);  // these two leave the setting alone for a value that is too small
  void SetBlock(i32);
  void CheckCamera() { view = ED_GetView(); }  // and the cursor
  void ReadProps();
  void WriteProps() const;
  const std::vector<s_I3D_VtxW>& BuildLines();  // two vertices for each; kept while view and settings stay
  void Draw();

  // Where the cursor meets the working plane, or the grid point that is within `threshold` pixels of it.
  std::optional<s_ED_GridPoint> SnapToGrid(float threshold) const;
  std::optional<s_ED_GridPoint> SnapVertical(float threshold, c_Vector3 reference) const;  // straight above or below it

 private:
  float BlockSize() const { return settings.unit * settings.block; }
  float FieldSize() const { return BlockSize() * settings.field; }
  std::optional<c_Vector3> CursorOnPlane() const;
  void AddAxis(int axis);
  void AddLines(c_Vector3 start, int across, int along);

  std::vector<s_I3D_VtxW> lines;
  std::optional<std::pair<s_ED_GridSettings, s_ED_View>> built_for;
};
extern c_ED_Grid ED_grid;

void ED_GRID_Init();  // with the stored settings; sets the check marks of its menu
void ED_GRID_Release();
void ED_GRID_UpdateMenu();

void ED_DrawLineList(const std::vector<s_I3D_VtxW>&);

int GAM_ED_SnapManager(u32 command, void* data);
