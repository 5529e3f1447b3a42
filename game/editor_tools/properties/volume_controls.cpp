// Properties of the spheres and boxes that scripts watch; the radius can be dragged.
#include <algorithm>
#include <utility>

#include "engine/desktop/controls.h"
#include "engine/desktop/loop.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor_tools/properties/choosers.h"
#include "game/editor_tools/properties/controls.h"

namespace prop {

namespace {

enum : int { EDIT_RADIUS = 1164, EDIT_SCRIPT = 1347 };

// Looked up anew on each call, so the lambdas below keep no reference to a volume's data between
// calls.
s_BES_ScrHelper& Volume() { return DataOf<s_BES_ScrHelper>(First()); }
bool IsSphere() { return Volume().flags & SH_SPHERE; }
// A volume that carries neither shape flag counts as a box.
bool IsBox() { return !IsSphere(); }

// Clears both shape bits before setting one, so exactly one remains. Row 0 is the sphere, any
// other row the box, in the order of the names in the combo.
void SetShape(i32 row) { Volume().flags = (Volume().flags & ~(SH_BOX | SH_SPHERE)) | (row ? SH_BOX : SH_SPHERE); }

// The data holds half lengths while the edit shows whole ones: a half of 1.5 reads 3.00, and
// typing 5 stores 2.5.
s_Control Side(int id, int axis) {
  const auto set = [axis](float length) { Volume().half[axis] = length / 2; };
  return Real(
             id, "%2.2f", [axis] { return Volume().half[axis] * 2; }, set)
      .EnabledIf(IsBox);
}

void SetScript(const std::string& script) {
  if (!script.empty()) Volume().script = script;
}

void ChooseScript() {
  const std::string path = ED_ChooseScriptFile("");
  if (!path.empty()) Type(EDIT_SCRIPT, ED_PathBelow(path, ""));
}

// ---- dragging ----

struct s_ValueDrag {
  WNDPROC plain = nullptr;  // what the arrows do by themselves
  bool dragging = false;
  std::optional<i32> last_y;  // none before the first move
  float value = 0;
} drag;

// The edit gets three decimals, but drag.value keeps the unrounded radius, so a long drag doesn't
// pile up rounding errors. Negative radii become 0.
void SetRadius(float radius) {
  drag.value = std::max(radius, 0.0f);
  Type(EDIT_RADIUS, FMT_Text("%.3f", drag.value));
  SendMessage(page.window, WM_COMMAND, 0, 0);
}

// The cursor that leaves the screen at its upper or lower edge comes in again at the other.
void Drag() {
  constexpr i32 EDGE = 10;
  constexpr float METRES_PER_PIXEL = 0.001f;
  POINT cursor;
  GetCursorPos(&cursor);
  // The first move of a drag starts from the radius in the edit; later ones go on from the
  // unrounded value.
  if (!drag.last_y) drag.value = ED_GetItemFloat(page.window, EDIT_RADIUS);
  // Screen y grows downwards, so moving up gives a positive way. The first move has no earlier
  // position and gives 0.
  const float way = static_cast<float>(drag.last_y.value_or(cursor.y) - cursor.y) * METRES_PER_PIXEL;
  const i32 lowest = GetSystemMetrics(1) - EDGE;
  // The position after the wrap is what is remembered, so the jump itself isn't counted as a way.
  // On a screen 1080 high, a cursor at 5 goes to 1070, and the next move is measured from there.
  drag.last_y = cursor.y < EDGE ? lowest : cursor.y > lowest ? EDGE : cursor.y;
  if (drag.last_y != cursor.y) SetCursorPos(cursor.x, *drag.last_y);
  // Fast moves count for more: 10 pixels in one move add about 0.01, but 1000 add 1 * (1 + 1) = 2.
  if (way != 0) SetRadius(drag.value + way * (way * way + 1));
}

void Step(const s_NOTIFY& arrows) {
  SetRadius(ED_GetItemFloat(page.window, EDIT_RADIUS) + static_cast<float>(arrows.delta));
  // The cap keeps the conversion to int in range for a huge radius.
  RNG_SetPos(arrows.from, static_cast<int>(std::min(drag.value, 1e6f)));
  drag.last_y.reset();
}

}  // namespace

// The page must be open and the arrows must exist, because their own procedure is kept here for
// ED_PROPTAB_ValueDragProc to call.
void StartValueDrag() { drag.plain = SetWndProc(page.Control(SPIN_RADIUS), ED_PROPTAB_ValueDragProc); }

// May be called when nothing is dragged: the capture is released only if a drag was on.
void EndValueDrag() {
  if (std::exchange(drag.dragging, false)) ReleaseCapture();
}

// Both shapes share one list, and the conditions enable the radius or the sides. SetShape touches
// flags alone, so the measures of the other shape survive a switch and come back with it.
t_Controls VolumeControls() {
  return {
      Combo(
          1346, Names({"Bounding Sphere", "Bounding Box"}), [] { return i32{IsBox()}; }, SetShape),
      Real(
          EDIT_RADIUS, "%2.2f", [] { return Volume().radius; }, [](float radius) { Volume().radius = radius; })
          .EnabledIf(IsSphere),
      s_Control{SPIN_RADIUS}.EnabledIf(IsSphere),
      Side(1184, 0),
      Side(1185, 1),
      Side(1186, 2),
      Edit(
          EDIT_SCRIPT, [] { return Volume().script; }, SetScript),
      Button(1348, ChooseScript),
  };
}

}  // namespace prop

iptr ED_PROPTAB_ValueDragProc(s_WND* window, u32 message, uptr w, iptr l) {
  using namespace prop;
  if (message == WM_NOTIFY) {
    Step(*reinterpret_cast<const s_NOTIFY*>(l));
    return 1;
  }
  if (message == WM_MOUSEMOVE && drag.dragging) {
    Drag();
    return 0;
  }
  if (message == WM_LBUTTONUP) EndValueDrag();
  if (message == WM_LBUTTONDOWN) {
    SetCapture(window);
    drag.dragging = true;
    drag.last_y.reset();
  }
  // Button presses and releases get here too, after the drag has begun or ended, so the arrows
  // still do their own work.
  return CallWindowProc(drag.plain, window, message, w, l);
}
