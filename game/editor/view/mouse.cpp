// What clicks and drags in the view do in each mode.
#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "engine/render/i3d_driver.h"
#include "engine/render/spanned_width.h"
#include "game/core/frame_time.h"
#include "game/editor/panel/object_library.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/align.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/picking.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/selection/transform_operation.h"
#include "game/editor/toolbar.h"
#include "game/editor/view/host_views.h"
#include "game/editor/view/modes.h"
#include "game/editor/view/view_rendering.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"

namespace {

// The values are those of the number that ED_MOUSE_Event receives.
enum e_Event : int { MOVED, PRESSED, RELEASED };
// These are bits, so both keys together give 3.
enum e_Key : u32 { SHIFT = 1, CTRL = 2 };
// A drag of 100 pixels turns by one radian or scales by e, about 2.72.
constexpr float PER_PIXEL = 0.01f;  // radians of a turn, logarithm of a scale

struct s_Mouse {
  float x, y;
  u32 keys;
};

// A drag changes the selection step by step and becomes one record at its end.
struct s_Drag {
  u32 type;  // of the record
  // Stays where it was when the button went down; the path since then is in moved.
  c_Vector3 pivot;
  // Where the last step was taken, so each step covers only the distance since then.
  s_Mouse last;
  float metres_per_pixel = 0;
  int axis = 0;
  c_Vector3 moved{};
};
// Empty unless the button went down with something placeable selected.
std::optional<s_Drag> drag;
bool held = false;
bool was_changed = false;   // the scene, before the button went down
bool has_moved = false;     // since the button went down; a click selects
bool has_selected = false;  // as it went down

// ---- selecting ----

struct s_Spot {
  s_Mouse mouse;
  c_Vector3 eye, dir;
  s_ED_SelItem taken;
};
// Counts only as long as the camera, the spot and the selection are still the same.
std::optional<s_Spot> last_click;

// What is clicked; a second click on the same spot means what lies behind it, and the last one the first again.
s_ED_SelItem FindClicked(const s_Mouse& mouse) {
  constexpr float SAME = 4;  // pixels
  const std::vector<s_ED_SelItem> below = ED_selection.PickAllAtScreen(mouse.x, mouse.y);
  // Taken out at once, so a click on nothing also ends the sequence.
  const std::optional<s_Spot> before = std::exchange(last_click, std::nullopt);
  if (below.empty()) return {};
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  size_t next = 0;
  // With Ctrl the selection is being added to, so the click means the front entry again.
  if (before && !(mouse.keys & CTRL) && before->eye == camera.pos && before->dir == camera.dir &&
      std::hypot(before->mouse.x - mouse.x, before->mouse.y - mouse.y) < SAME &&
      ED_selection.entries == std::vector{before->taken})
    next = static_cast<size_t>(std::ranges::find(below, before->taken) - below.begin()) + 1;
  // With A, B and C under the cursor and A taken, the index is 1 and B follows; after C it is 3
  // and wraps to A. An entry that is no longer in the list gives an index past the end too, and so
  // also starts over.
  last_click = s_Spot{mouse, camera.pos, camera.dir, below[next < below.size() ? next : 0]};
  return last_click->taken;
}

void SelectAt(const s_Mouse& mouse) {
  const s_ED_SelItem hit = FindClicked(mouse);
  // Without Ctrl nothing is left selected here, so the hit is always added. With Ctrl a hit is
  // toggled and a miss changes nothing.
  if (!(mouse.keys & CTRL)) ED_selection.DeselectAll();
  if (!hit.entity) return;
  if (ED_selection.IsSelected(hit))
    ED_selection.Deselect(hit);
  else
    ED_selection.Select(hit);
  // Polygons that meet have a vertex each at that place; they move together.
  if (c_Vector3 at = ED_NOD_WorldPos(hit.Root()); hit.Root()->kind == UDK_AIA_VERTEX && ED_selection.IsSelected(hit))
    GAM_ED_AIARRAY_Manager(AIA_COMMAND_SELECT_NEAR, &at, nullptr);
}

// A press starts the rubber band, each event moves its free corner, and the release decides
// between a click and a rectangle.
void SelectByMouse(e_Event event, const s_Mouse& mouse) {
  s_ED_RubberBand& band = ED_rubber_band;
  const i32 x = static_cast<i32>(mouse.x), y = static_cast<i32>(mouse.y);
  if (event == PRESSED) band = {true, x, y};
  band.x1 = x;
  band.y1 = y;
  // ED_MOUSE_LetGo deactivates the band, so a release after it selects nothing.
  if (event != RELEASED || !band.active) return;
  if (!band.IsRectangle()) return SelectAt(mouse);
  if (!(mouse.keys & CTRL)) ED_selection.DeselectAll();
  const float x0 = static_cast<float>(band.x0), y0 = static_cast<float>(band.y0);
  const c_ED_SelectingMany many;
  for (const s_ED_SelItem& entry : ED_selection.PickRectangle(x0, y0, mouse.x, mouse.y)) ED_selection.Select(entry);
}

// ---- dragging ----

u32 RecordTypeOfDrag(u32 keys) {
  if (ED_mode.mode == MODE_SCALE) return JT_SEL_MULT_SCALE;
  if (ED_mode.mode != MODE_ROTATE) return JT_SEL_MOVE;
  const bool local = ED_mode.rotate_axis >= FIRST_OWN_AXIS;
  // The view draws the same axis: several entries turn about their middle, with Ctrl each about its own.
  if (ED_selection.entries.size() > 1 && !(keys & CTRL))
    return local ? JT_SEL_ROTATE_AROUND_LOCAL : JT_SEL_ROTATE_AROUND;
  return local ? JT_SEL_LOCAL_ROT : JT_SEL_WORLD_ROT;
}

// This lets what is dragged keep pace with the cursor.
float MetresPerPixelAt(c_Vector3 point) {
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  // The near plane is the least depth, so a point beside the camera doesn't give a step of zero.
  const float depth = std::max(camera.near_, std::fabs((point - camera.pos).Dot(camera.dir)));
  return depth * std::tan(camera.fov / 2) * 2 /
         I3D_SpannedWidth(static_cast<float>(I3D_driver->ScreenWidth()),
                          static_cast<float>(I3D_driver->ScreenHeight()));
}

void BeginDrag(const s_Mouse& mouse) {
  has_moved = false;
  // With nothing selected, the press itself selects, so one gesture can pick and drag. Act reads
  // this flag so that the release doesn't select a second time.
  has_selected = ED_selection.entries.empty() && !(mouse.keys & CTRL);
  if (has_selected) SelectAt(mouse);
  // This may empty the selection, so it comes before the test and before the pivot is taken.
  ED_SEL_DropUnplaceable();
  if (ED_selection.entries.empty()) return;
  const c_Vector3 pivot = ED_SEL_GetPivot();
  // The node's own axes 3 to 5 fold onto 0 to 2, as the record type already tells them from the
  // world's: 4 becomes 1, the y axis.
  const u32 axis = ED_mode.mode == MODE_SCALE ? ED_mode.scale_axis : ED_mode.rotate_axis % 3;
  drag = s_Drag{RecordTypeOfDrag(mouse.keys), pivot, mouse, MetresPerPixelAt(pivot), static_cast<int>(axis)};
}

// What that pixel shows at that height, unless it is near the horizon.
std::optional<c_Vector3> PointAtHeight(float x, float y, float height) {
  constexpr float FARTHEST = 0.2f;  // of the ray
  const s_ED_RayPick ray = ED_SEL_RayAtScreen(x, y);
  // The part of the ray at which the height is reached: from 10 down a segment of -100 to height 0
  // it is 0.1, which is accepted.
  const float share = (height - ray.start.z) / ray.segment.z;
  // A level ray divides by zero; the infinity or NaN that results fails this test as well.
  if (!(share > 0 && share < FARTHEST)) return std::nullopt;
  return ray.start + ray.segment * share;
}

// No key: along the ground; Shift: x alone; Ctrl: y alone; both: up and down.
c_Vector3 OffsetOf(float right, float up, u32 keys) {
  const c_Vector3 place = drag->pivot + drag->moved;
  float x = 0, y = 0;
  // The place is projected, shifted by the mouse's path and cast back to the same height, so it
  // stays under the cursor. If that fails, the pixels are converted by the scale from the drag's
  // start.
  if (!keys && I3D_driver->ProjectPoint(place, &x, &y))
    if (const std::optional<c_Vector3> there = PointAtHeight(x + right, y - up, place.z)) return *there - place;
  right *= drag->metres_per_pixel;
  up *= drag->metres_per_pixel;
  if (keys == (SHIFT | CTRL)) return {0, 0, up};
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  const c_Vector3 side = camera.dir.Cross(camera.up);
  // The side vector turned by 90 degrees in the ground plane points away from the viewer: (1, 0)
  // becomes (0, 1).
  const c_Vector3 offset = side * right + c_Vector3{-side.y, side.x, 0} * up;
  return {keys == CTRL ? 0 : offset.x, keys == SHIFT ? 0 : offset.y, 0};
}

// Turns the mouse's path since the last step into a move, scale or turn and adds it to the running
// operation.
void ContinueDrag(const s_Mouse& mouse) {
  constexpr float SHAKING = 3;  // pixels of a hand that only clicks
  const float right = mouse.x - drag->last.x, up = drag->last.y - mouse.y;
  // The last position isn't advanced here, so slow movement adds up, and the first real step
  // covers the whole path since the press.
  if (!has_moved && std::max(std::fabs(right), std::fabs(up)) < SHAKING) return;
  // The copy waits for the first real movement, so a mere click makes none, and it is made once in
  // a drag.
  if (!std::exchange(has_moved, true) && ED_mode.mode == MODE_DUPLICATE) ED_selection.DuplicateSelected(1, {});
  drag->last = mouse;
  if (right == 0 && up == 0) return;
  c_Vector3 step;
  if (drag->type == JT_SEL_MOVE) {
    step = OffsetOf(right, up, mouse.keys);
    drag->moved += step;
  } else if (drag->type == JT_SEL_MULT_SCALE) {
    // The exponential makes the way back exact: 50 pixels right scale by about 1.65, and 50 left
    // undo it. Axis 0 scales all three; otherwise the others get a factor of 1.
    for (int i = 0; i < 3; i++) step[i] = !drag->axis || drag->axis == i + 1 ? std::exp(right * PER_PIXEL) : 1;
  } else {
    step[drag->axis] = right * PER_PIXEL;
  }
  ED_TRANSFORM_AddOperation(drag->type, step, drag->pivot);
  ED_WIN_FollowScene();
}

// ---- clicks ----

// These modes ask for a target, which is outlined while the mouse is over it.
s_ED_SelItem PointAtTarget(const s_Mouse& mouse) {
  // A reference to the shared mark, so picking the target also moves the outline.
  s_ED_SelItem& marked = ED_selection.marked;
  if (ED_mode.mode != MODE_SELECT_SECTOR) {
    ED_selection.PickAtScreen(mouse.x, mouse.y, &marked, PICK_UNSELECTED);
    return marked;
  }
  s_ED_RayPick ray = ED_SEL_RayAtScreen(mouse.x, mouse.y);
  ray.sought = e_ED_Sought::everything;
  // The ray may hit anything inside a sector, so the nearest sector among its parents is taken.
  s_NOD* nod = ED_SEL_RayPickScene(ray).nod;
  while (nod && nod->kind != NK_SECTOR) nod = nod->parent;
  marked = ED_SEL_EntryOf(nod);
  return marked;
}

void TakeTarget(s_ED_SelItem target) {
  if (ED_mode.mode == MODE_SET_PARENT)
    ED_selection.SetParentOfSelected(static_cast<i32>(target.entity));
  else if (ED_mode.mode == MODE_SELECT_SECTOR)
    ED_selection.ComSel_AddToSector(target.Node());
  else
    ED_ALIGN_Run(ALIGN_TARGET, &target);
}

// Each press adds the stretch from the last pin: pins 3 and then 4 metres apart bring the sum to 3
// and 7. Where the mouse hits nothing, the last measurement stays.
void Measure(e_Event event, const s_Mouse& mouse) {
  c_Vector3 point;
  if (!ED_selection.PickScreenPoint(mouse.x, mouse.y, &point, nullptr, PICK_ALL)) return;
  ED_ruler.measured = point;
  if (event == PRESSED) {
    if (ED_ruler.pin) ED_ruler.sum += ED_ruler.pin->Dist(point);
    ED_ruler.pin = point;
  }
  ED_WIN_FollowScene();
}

void TakeColour(const s_Mouse& mouse) {
  const u32 width = I3D_driver->ScreenWidth(), height = I3D_driver->ScreenHeight();
  // A negative coordinate becomes a huge unsigned number, so the one comparison below rejects both
  // sides.
  const u32 x = static_cast<u32>(static_cast<i32>(mouse.x)), y = static_cast<u32>(static_cast<i32>(mouse.y));
  if (x >= width || y >= height) return;
  std::vector<u8> picture(size_t{width} * height * 3);
  I3D_driver->GrabPicture(width, height, picture.data());
  // Pixels lie row by row with three bytes each, blue first: at a width of 800, x 2 and y 1 start
  // at byte 2406.
  const u8* bgr = &picture[(size_t{y} * width + x) * 3];
  ED_PICK_Finish(bgr[2], bgr[1], bgr[0]);
}

void Plant(const s_Mouse& mouse) {
  const s_ED_RayPick ground = ED_SEL_RayPickGround(ED_SEL_RayAtScreen(mouse.x, mouse.y));
  if (ground.nod) ED_LIB_PlaceMarked(ground.point);
}

void Act(e_Event event, const s_Mouse& mouse) {
  switch (ED_mode.mode) {
    case MODE_SELECT:
      return SelectByMouse(event, mouse);
    case MODE_MOVE:
    case MODE_ROTATE:
    case MODE_SCALE:
    case MODE_DUPLICATE:
      if (event == PRESSED) BeginDrag(mouse);
      // A button that went down and up without a drag is a click, unless the press has already
      // selected.
      if (event == RELEASED && !has_moved && !has_selected) SelectAt(mouse);
      return ED_TB_UpdateAxisButtons();
    case MODE_SET_PARENT:
    case MODE_SELECT_SECTOR:
    case MODE_ALIGN:
      // The target is looked up on every event to keep the outline current, but taken only on a
      // press.
      if (const s_ED_SelItem target = PointAtTarget(mouse); target.entity && event == PRESSED) TakeTarget(target);
      return;
    case MODE_PLACEATOR:
      if (event == PRESSED) Plant(mouse);
      return;
    case MODE_RULER:
      return Measure(event, mouse);
    case MODE_PIPETA:
      if (event == PRESSED) TakeColour(mouse);
      return;
  }
}

}  // namespace

void ED_MOUSE_Event(int what, int x, int y, u32 keys) {
  const auto event = static_cast<e_Event>(std::clamp(what, int{MOVED}, int{RELEASED}));
  const s_Mouse mouse{static_cast<float>(x), static_cast<float>(y), keys & (SHIFT | CTRL)};
  if (event != MOVED) held = event == PRESSED;
  // Kept before anything acts on the press, so ED_MOUSE_CallOff can restore the flag.
  if (event == PRESSED) was_changed = ED_scene.flags & JF_MODIFIED;
  // Runs before the drag ends, so the path up to the release still counts.
  if (drag && event != PRESSED) ContinueDrag(mouse);
  // A press also closes a drag whose release never came, and it must do so before Act begins a new
  // one.
  if (event != MOVED) ED_MOUSE_EndDrag();
  if (GAM_state == GAM_STATE_EDITOR && !GAM_camera_editor_open) Act(event, mouse);
  // Only after Act, because SelectByMouse needs the band to be active on the release.
  if (event == RELEASED) ED_rubber_band.active = false;
}

bool ED_MOUSE_IsHeldInView() { return held; }

void ED_MOUSE_LetGo() {
  ED_MOUSE_EndDrag();
  ED_rubber_band.active = false;
  held = false;
  has_moved = true;  // so that the button's release selects nothing
}

bool ED_MOUSE_CallOff() {
  // A number being pulled goes first; if there was one, the mouse's own drag is left alone.
  if (ED_scene.TakeBackPull()) {
    ED_WIN_FollowScene();
    ED_WIN_RefreshPage();
    return true;
  }
  const bool pulls_place = !drag && ED_TRANSFORM_IsUnderWay();  // on its page
  if (!drag && !ED_rubber_band.active && !pulls_place) return false;
  // A pull on a page came with no press in the view, so the flag is taken now instead.
  if (pulls_place) was_changed = ED_scene.flags & JF_MODIFIED;
  ED_MOUSE_LetGo();
  const size_t before = ED_scene.cursor;
  ED_scene.RecordSettings();
  if (ED_scene.cursor > before) ED_scene.Undo();
  // The scene counts as unmodified again only if it was so before.
  if (!was_changed) ED_scene.flags &= ~u32{JF_MODIFIED};
  if (pulls_place) ED_TRANSFORM_EndPull();
  ED_WIN_FollowScene();
  return true;
}

// Also called when nothing is dragged, as on every press, release and change of mode.
void ED_MOUSE_EndDrag() {
  drag.reset();
  ED_TRANSFORM_RecordOperation();
}
