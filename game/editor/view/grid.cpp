/*
 * Draws construction lines around the spot that the cursor shows on the working plane, and snaps
 * points to the same grid. In each frame ED_EditorViewTick takes camera and cursor into `view`,
 * and BuildLines makes the vertices from `view` and `settings` unless both are unchanged. Snapping
 * reads the same two, so it fits the lines on the screen as long as `view` is fresh. Settings come
 * from the registry in ED_GRID_Init and go back with WriteProps.
 */
#include "game/editor/view/grid.h"

#include <algorithm>

#include "engine/desktop/loop.h"
#include "engine/files/registry.h"
#include "engine/render/spanned_width.h"
#include "game/core/host_menu.h"
#include "game/editor/frame_calls.h"
#include "game/editor/panel/panel.h"

c_ED_Grid ED_grid;

constexpr i32 MAX_LINES_ACROSS = 2000;

// ---- the view ----

float s_ED_ScreenPoint::Distance(s_ED_ScreenPoint to) const {
  return std::max(std::fabs(x - to.x), std::fabs(y - to.y));
}

// The ray is not normalised: its part along the view direction is `near`. So `ray * t` lies at the
// depth `t * near`, which CursorOnPlane uses.
c_Vector3 ED_SNAP_ScreenToRay(const s_ED_View& view, s_ED_ScreenPoint at) {
  return view.direction * view.near + view.Right() * (at.x / view.width * view.near_width) +
         view.up * (at.y / view.height * view.near_height);
}

std::optional<s_ED_ScreenPoint> ED_SNAP_ProjectToScreen(const s_ED_View& view, c_Vector3 point) {
  const c_Vector3 away = point - view.position;
  const float depth = away.Dot(view.direction);
  if (depth == 0) return std::nullopt;
  // Shrinks the offset until it ends on the near plane, then turns metres into pixels. With the
  // default view, a point 10 ahead and 1 to the right lands at 0.025 m, or about 44 pixels right
  // of the middle.
  const c_Vector3 on_near_plane = away * (view.near / depth);
  return {{on_near_plane.Dot(view.Right()) * view.width / view.near_width,
           on_near_plane.Dot(view.up) * view.height / view.near_height}};
}

s_ED_View ED_GetView() {
  const i32 width = static_cast<i32>(I3D_driver->ScreenWidth()), height = static_cast<i32>(I3D_driver->ScreenHeight());
  POINT cursor;
  GetCursorPos(&cursor);
  ScreenToClient(ED_MainWindow(), &cursor);
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);

  s_ED_View view;
  // From the top left corner with y downwards to the middle with y upwards: in a view of 1280 x
  // 720, (640, 0) becomes (0, 360).
  view.cursor = {static_cast<float>(cursor.x - width / 2), static_cast<float>(height / 2 - cursor.y)};
  view.width = static_cast<float>(width);
  view.height = static_cast<float>(height);
  view.position = camera.pos;
  view.direction = camera.dir;
  view.up = camera.up;
  view.near = camera.near_;
  // The grid reaches as far as the scene when the far view of the toolbar is on.
  view.far = camera.far_ * I3D_driver->ViewDistanceFactor();
  // Pixels are square, as for the renderer.
  const float spanned = I3D_SpannedWidth(view.width, view.height);
  // Size of a pixel on the near plane. The field of view covers `spanned` pixels, not always the
  // full width, so both sides are scaled from this one size.
  const float pixel = spanned > 0 ? 2 * std::tan(camera.fov / 2) * camera.near_ / spanned : 0;
  view.near_width = view.width * pixel;
  view.near_height = view.height * pixel;
  return view;
}

// ---- settings ----

static u32 Stored(const char* name, u32 otherwise) {
  u32 value = otherwise;
  COM_REG_GetDword(name, &value, otherwise);
  return value;
}

// The grid is wiped before the arguments are read, so they must not refer to its own members. That
// also drops the finished lines.
void c_ED_Grid::Setup(const s_ED_GridSettings& wanted, const s_ED_View& seen) {
  *this = {};
  settings = wanted;
  view = seen;
}

void c_ED_Grid::SetUnit(float unit) {
  constexpr float SMALLEST = 0.001f;
  // The unit is a divisor in snapping, so zero and negative values must stay out; NaN fails the
  // test too.
  if (unit >= SMALLEST) settings.unit = unit;
}

void c_ED_Grid::SetBlock(i32 block) {
  if (block > 0) settings.block = block;
}

void c_ED_Grid::ReadProps() {
  const s_ED_GridSettings usual;
  settings.unit = static_cast<float>(std::max(Stored("KSE_ED_PROP_GRID_CONST", 1), 1u));
  settings.block = std::clamp<i32>(Stored("KSE_ED_PROP_GRID_BLOCK", usual.block), 1, MAX_LINES_ACROSS);
  // Block times field is the number of gaps across the patch and stays within 2000: a block of 10
  // allows a field of up to 200. The block is clamped first, so it can't be 0 here.
  settings.field = std::clamp<i32>(Stored("KSE_ED_PROP_GRID_FIELD", usual.field), 1, MAX_LINES_ACROSS / settings.block);
  settings.major_colour = Stored("KSE_ED_PROP_GRID_COLORB", usual.major_colour);
  settings.planes = Stored("KSE_ED_PROP_GRID_PLANES", usual.planes);
  // A negative level is stored as a large unsigned number; the cast brings it back, 0xFFFFFFFD as
  // -3.
  settings.level = static_cast<i16>(Stored("KSE_ED_PROP_GRID_LEVEL", usual.level));
}

void c_ED_Grid::WriteProps() const {
  constexpr float LARGEST_UNIT = 1e6f;
  // The fraction is cut off: 2.5 is stored as 2, and 0.5 as 0, which ReadProps raises to 1. The
  // cap keeps the cast within range.
  COM_REG_SetDword("KSE_ED_PROP_GRID_CONST", static_cast<u32>(std::min(settings.unit, LARGEST_UNIT)));
  COM_REG_SetDword("KSE_ED_PROP_GRID_BLOCK", settings.block);
  COM_REG_SetDword("KSE_ED_PROP_GRID_FIELD", settings.field);
  COM_REG_SetDword("KSE_ED_PROP_GRID_COLORB", settings.major_colour);
  COM_REG_SetDword("KSE_ED_PROP_GRID_PLANES", settings.planes);
  COM_REG_SetDword("KSE_ED_PROP_GRID_LEVEL", settings.level);
}

void ED_GRID_UpdateMenu() {
  for (u32 bit = 0; bit < 4; bit++) ED_MENU_Check(HOST_FIRST_GRID_PLANE + bit, ED_grid.settings.planes >> bit & 1);
}

void GAM_ED_OnGridPlaneChange(u32 bits) {
  u32& planes = ED_grid.settings.planes;
  // If even one of the bits is set, all of them are cleared; otherwise all are set. With planes 9,
  // bits 1 gives 8, and once more 9.
  planes = planes & bits ? planes & ~bits : planes | bits;
  ED_grid.WriteProps();
  ED_GRID_UpdateMenu();
}

void ED_GRID_Init() {
  ED_grid.Setup({}, ED_GetView());
  // After Setup, which would put the defaults back over the stored settings.
  ED_grid.ReadProps();
  ED_GRID_UpdateMenu();
}

void ED_GRID_Release() { ED_grid.Reset(); }

// ---- lines ----

// Darker than a light colour, lighter than a dark one.
static u32 MinorColour(u32 major) {
  // Light means that some channel is 128 or more: 0xA0 becomes 0x80. In a dark colour no channel
  // passes 127, so 1.25 times it, at most 158, still fits its byte.
  const bool light = major & 0x808080;
  u32 minor = 0xFF000000;
  for (const u32 shift : {16, 8, 0})
    minor |= static_cast<u32>((major >> shift & 255) * (light ? 0.8f : 1.25f)) << shift;
  return minor;
}

std::optional<c_Vector3> c_ED_Grid::CursorOnPlane() const {
  if (view.width <= 0 || view.height <= 0) return std::nullopt;
  const c_Vector3 ray = ED_SNAP_ScreenToRay(view, view.cursor);
  if (ray.z == 0) return std::nullopt;
  const float t = (settings.level * settings.unit - view.position.z) / ray.z;
  // No corner of the patch is farther from the hit than this; the extra block allows for moving
  // the middle to a block's edge. The hit may lie beyond `far` by that much: with default settings
  // by 49.5, as part of the patch can still be seen.
  const float half_diagonal = (FieldSize() * 0.5f + BlockSize()) * 1.41421f;
  if (t < 0 || !(t * view.near - half_diagonal < view.far)) return std::nullopt;
  return view.position + ray * t;
}

// The stretch of a world axis that lies inside the view.
void c_ED_Grid::AddAxis(int axis) {
  const c_Vector3 sideways = view.Right() * view.near, upwards = view.up * view.near;
  const c_Vector3 wide = view.direction * (view.near_width / 2), high = view.direction * (view.near_height / 2);
  const struct {
    c_Vector3 normal;
    // Distance of a point of the plane from the camera, along the view direction. All normals
    // point into the view; the four side planes pass through the camera itself.
    float ahead;
  } planes[] = {{view.direction, view.near}, {-view.direction, view.far}, {wide - sideways, 0},
                {wide + sideways, 0},        {high - upwards, 0},         {high + upwards, 0}};
  float low = -1e20f, top = 1e20f;
  for (const auto& [normal, ahead] : planes) {
    const float offset = normal.Dot(view.position + view.direction * ahead);
    // A plane that faces along the axis limits its start, one that faces against it its end. From
    // x = -5, looking along x with near 0.25 and far 100, these two planes leave -4.75 to 95.
    if (normal[axis] > 0) low = std::max(low, offset / normal[axis]);
    if (normal[axis] < 0) top = std::min(top, offset / normal[axis]);
  }
  if (low >= top) return;
  for (const float t : {low, top}) {
    lines.push_back({{}, ED_AXIS_COLOURS[axis]});
    lines.back().p[axis] = t;
  }
}

// Lines along one axis, a unit apart across another.
void c_ED_Grid::AddLines(c_Vector3 start, int across, int along) {
  constexpr float ON_AXIS = 0.00001f;
  const u32 minor = MinorColour(settings.major_colour);
  for (i32 n = 0; n <= settings.block * settings.field; n++) {
    c_Vector3 from = start;
    from[across] += n * settings.unit;
    c_Vector3 to = from;
    to[along] += FieldSize();
    // The indices of the three axes add up to 3, so `3 - across - along` is the remaining one. A
    // line with both other coordinates at zero is the world axis and takes its colour.
    const bool on_axis = std::fabs(from[across]) < ON_AXIS && std::fabs(from[3 - across - along]) < ON_AXIS;
    // Every block-th line is major, counted from the start, which BuildLines therefore puts a
    // whole number of blocks from the middle.
    const u32 colour = on_axis ? ED_AXIS_COLOURS[along] : n % settings.block ? minor : settings.major_colour;
    lines.insert(lines.end(), {{from, colour}, {to, colour}});
  }
}

const std::vector<s_I3D_VtxW>& c_ED_Grid::BuildLines() {
  // The view includes the cursor, so moving the mouse also builds the lines anew. The returned
  // reference shows the new lines after the next build.
  if (built_for == std::pair(settings, view)) return lines;
  built_for = {settings, view};
  lines.clear();
  for (int axis = 0; axis < 3 && settings.planes & GRID_AXES && view.width > 0; axis++) AddAxis(axis);
  const std::optional<c_Vector3> hit = CursorOnPlane();
  if (!hit) return lines;
  // Whole division: for a field of 5, two blocks lie before the middle one and two after it. With
  // blocks of 10 m, a hit at x = 37 gives the middle 30 and a patch from 10 to 60.
  const float size = BlockSize(), half = (settings.field / 2) * size;
  const c_Vector3 middle{std::floor(hit->x / size) * size, std::floor(hit->y / size) * size,
                         settings.level * settings.unit};
  static constexpr struct {
    u32 bit;
    int first, second;
  } PLANES[] = {{GRID_XY, 0, 1}, {GRID_XZ, 0, 2}, {GRID_YZ, 1, 2}};
  for (const auto& [bit, first, second] : PLANES) {
    if (!(settings.planes & bit)) continue;
    c_Vector3 start = middle;
    start[first] -= half;
    start[second] -= half;
    AddLines(start, first, second);
    AddLines(start, second, first);
  }
  return lines;
}

void ED_DrawLineList(const std::vector<s_I3D_VtxW>& vertices) {
  if (vertices.empty()) return;
  I3D_driver->SetTexture(0);
  I3D_driver->SetWorld(nullptr);
  // Draw gets the number of lines, which is half that of the vertices.
  I3D_driver->Draw(vertices.data(), static_cast<u32>(vertices.size() / 2), I3D_FMT_WORLD, I3D_LINES, 0, I3D_MODE_PLAIN);
}

void c_ED_Grid::Draw() { ED_DrawLineList(BuildLines()); }

void ED_EditorViewTick(bool before_scene) {
  // Before drawing, or the lines would follow the camera and cursor of the frame before.
  ED_grid.CheckCamera();
  ED_grid.Draw();
  ED_ANIMED_RenderPreview(before_scene);
}

// ---- snapping ----

std::optional<s_ED_GridPoint> c_ED_Grid::SnapToGrid(float threshold) const {
  const std::optional<c_Vector3> hit = CursorOnPlane();
  if (!hit) return std::nullopt;
  const float unit = settings.unit;
  const c_Vector3 nearest{std::round(hit->x / unit) * unit, std::round(hit->y / unit) * unit, hit->z};
  const auto seen = ED_SNAP_ProjectToScreen(view, nearest);
  // Measured in pixels, so the reach in metres grows with the distance from the camera. Out of
  // reach, the hit itself is returned, not snapped.
  return seen && seen->Distance(view.cursor) <= threshold ? s_ED_GridPoint{nearest, true} : s_ED_GridPoint{*hit};
}

std::optional<s_ED_GridPoint> c_ED_Grid::SnapVertical(float threshold, c_Vector3 reference) const {
  // Normal of the plane through the camera that holds the cursor's ray and the view's sideways
  // direction. Where it cuts the vertical line through `reference` is the height, so moving the
  // cursor sideways in the view changes nothing.
  const c_Vector3 normal = ED_SNAP_ScreenToRay(view, view.cursor).Cross(view.Right()), away = reference - view.position;
  // With a zero z the plane is itself vertical and gives no single height.
  if (!(std::fabs(normal.z) > 0)) return std::nullopt;
  const c_Vector3 hit{reference.x, reference.y, view.position.z - (normal.x * away.x + normal.y * away.y) / normal.z};
  const c_Vector3 nearest{hit.x, hit.y, std::round(hit.z / settings.unit) * settings.unit};
  const auto seen = ED_SNAP_ProjectToScreen(view, hit), seen_nearest = ED_SNAP_ProjectToScreen(view, nearest);
  // Compares the two points with each other, not with the cursor, which may be far to the side of
  // the vertical line.
  return seen && seen_nearest && seen->Distance(*seen_nearest) <= threshold ? s_ED_GridPoint{nearest, true}
                                                                            : s_ED_GridPoint{hit};
}
