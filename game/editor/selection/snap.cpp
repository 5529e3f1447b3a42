// Snap mode: the selection follows the cursor and catches on grid points, faces, edges and vertices.
#include <algorithm>
#include <utility>

#include "engine/input/input.h"
#include "game/core/module.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/selection/transform_operation.h"
#include "game/editor/toolbar.h"
#include "game/editor/view/grid.h"
#include "game/editor/view/modes.h"
#include "game/scene/placements.h"

namespace {

// Ids of dialog controls; the ids of the four catch switches stand in SWITCHES.
enum : int { DISTANCE = 1001, AXIS_KEYS = 1010 };
constexpr u32 GRID_COLOUR = 0xFF44AAFF, VERTEX_COLOUR = 0xFFFFAA44, EDGE_COLOUR = 0xFF44FFAA, FACE_COLOUR = 0xFFFA00E6;

// The dialog and the frame step share this one state: a switch flipped in the dialog is what Catch
// and Drag read in the next frame.
struct s_ED_SnapState {
  bool grid = true, vertex = false, edge = false, face = false, axis_keys = false;
  bool held = false;                // the mouse, in the frame before
  float distance = 10;              // pixels
  // Empty while nothing is held; Tick passes a frame on to Drag only when it is set.
  std::optional<c_Vector3> source;  // the point by which the selection is held
  c_Vector3 grab;                   // where the cursor pointed in the frame before
  s_WND* window = nullptr;
} snap;

struct s_Caught {
  c_Vector3 point;
  u32 colour = 0;  // of its marker; 0 = a free point of the working plane
};

const s_ED_View& View() { return ED_grid.view; }

// ---- vertices and edges ----

// Keeps the candidate that is nearest to the picked point on the screen.
struct s_Search {
  s_ED_ScreenPoint picked;
  std::optional<c_Vector3> found{};
  float best = 1e20f;

  // Distances are in screen pixels, not in the world. With a range of 10, candidates at 12, 7 and
  // 7 pixels leave the first one at 7: the 12 is out of range and an equal distance does not
  // replace what was found.
  void Offer(c_Vector3 point, s_ED_ScreenPoint seen) {
    const float distance = seen.Distance(picked);
    if (distance <= snap.distance && distance < best) {
      found = point;
      best = distance;
    }
  }
};

void ED_SNAP_FindVertex(const c_Vector3 (&triangle)[3], s_Search* search) {
  for (const c_Vector3& vertex : triangle) {
    const auto seen = ED_SNAP_ProjectToScreen(View(), vertex);
    // The dot product is the depth along the view direction, so a vertex behind the camera is not
    // offered even if it has a place on the screen.
    if (seen && (vertex - View().position).Dot(View().direction) > 0) search->Offer(vertex, *seen);
  }
}

// False when nothing of the segment lies in front of the plane.
bool ED_SNAP_ClipSegment(c_Vector3* a, c_Vector3* b, c_Vector3 on_plane, c_Vector3 normal) {
  const float height_a = (*a - on_plane).Dot(normal), height_b = (*b - on_plane).Dot(normal);
  if (height_a >= 0 && height_b >= 0) return true;
  // Past this test one height is above zero and the other below, so the division below can't be by
  // zero. Heights 3 and -1 give 3 / 4: the end behind the plane moves to three quarters of the way
  // from a to b.
  if (height_a <= 0 && height_b <= 0) return false;
  *(height_a < 0 ? a : b) = *a + (*b - *a) * (height_a / (height_a - height_b));
  return true;
}

s_ED_ScreenPoint NearestOnSegment(s_ED_ScreenPoint a, s_ED_ScreenPoint b, s_ED_ScreenPoint to) {
  const float dx = b.x - a.x, dy = b.y - a.y, length2 = dx * dx + dy * dy;
  // For a = (0, 0), b = (10, 0) and the point (4, 3), t is 40 / 100 and the result (4, 0); a point
  // at x = 14 is clamped to b. A segment seen end on has no length and yields a.
  const float t = length2 > 0 ? std::clamp(((to.x - a.x) * dx + (to.y - a.y) * dy) / length2, 0.0f, 1.0f) : 0;
  return {a.x + dx * t, a.y + dy * t};
}

void ED_SNAP_FindEdgePoint(const c_Vector3 (&triangle)[3], s_Search* search) {
  const s_ED_View& view = View();
  for (int i = 0; i < 3; i++) {
    c_Vector3 a = triangle[i], b = triangle[(i + 1) % 3];
    // Cuts the edge at the near plane first, so that an edge reaching behind the camera still
    // offers its visible part.
    if (!ED_SNAP_ClipSegment(&a, &b, view.position + view.direction * view.near, view.direction)) continue;
    const auto seen_a = ED_SNAP_ProjectToScreen(view, a), seen_b = ED_SNAP_ProjectToScreen(view, b);
    if (!seen_a || !seen_b) continue;
    const s_ED_ScreenPoint seen = NearestOnSegment(*seen_a, *seen_b, search->picked);
    // A fraction measured on the screen is not the same fraction of the edge in space, because of
    // perspective. So the screen point becomes a ray again, and the edge is cut with the plane
    // that goes through the eye, contains the ray and has `across` as its normal.
    const c_Vector3 edge = b - a, ray = ED_SNAP_ScreenToRay(view, seen), across = edge.Cross(ray).Cross(ray);
    // The product is zero when the edge runs along the ray or has no length; there is no single
    // cut then, and nothing is offered.
    if (edge.Dot(across) != 0) search->Offer(a - edge * ((a - view.position).Dot(across) / edge.Dot(across)), seen);
  }
}

using t_Finder = void (*)(const c_Vector3 (&)[3], s_Search*);

// Searches the triangles that face the camera. Entities that hang below the node are picked by themselves.
void SearchTree(const s_NOD* nod, t_Finder find, s_Search* search) {
  for (const s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) SearchTree(child, find, search);
  // The children were searched before this test, so a node without a mesh of its own still passes
  // the search on to them.
  if (nod->kind != NK_OBJECT || !nod->obj || !nod->mesh) return;
  const c_Matrix world = ED_NOD_WorldMatrix(nod);
  for (const s_I3D_Item& item : nod->mesh->items) {
    // Indices left over after the last full triple are ignored: with 7 of them, the triangles
    // start at 0 and 3.
    for (size_t first = 0; first + 2 < item.idx.size(); first += 3) {
      c_Vector3 t[3];
      for (int i = 0; i < 3; i++) GAM_MAT_TransformPoint(&t[i], item.pos[item.idx[first + i]], world);
      // Positive when the camera is on the side to which the winding of the corners points. A
      // triangle without area gives zero and is skipped too.
      if ((t[1] - t[0]).Cross(t[2] - t[0]).Dot(View().position - t[0]) > 0) find(t, search);
    }
  }
}

// A vertex goes before an edge, an edge before a face, all of them before `point` of the working plane.
std::optional<s_Caught> Catch(std::optional<s_ED_GridPoint> point, u32 filter) {
  std::optional<s_Caught> caught;
  // The fallback that stays in force when picking finds nothing. A point that did not snap gets
  // colour 0, by which Drag later knows a free move.
  if (point) caught = {point->point, point->snapped ? GRID_COLOUR : 0};
  if (!snap.vertex && !snap.edge && !snap.face) return caught;
  // The cursor counts from the middle of the view with y upwards, picking from the top left corner
  // with y downwards. In a view of 800 by 600, the cursor (100, 50) becomes (500, 250).
  const float x = std::floor(View().width / 2) + View().cursor.x, y = std::floor(View().height / 2) - View().cursor.y;
  s_ED_SelItem entry;
  c_Vector3 surface;
  if (!ED_selection.PickAtScreen(x, y, &entry, filter) ||
      !ED_selection.PickScreenPoint(x, y, &surface, nullptr, filter))
    return caught;
  if (snap.face) caught = {surface, FACE_COLOUR};
  // Each kind gets a search of its own and a later find overwrites an earlier one, so kinds do not
  // compete by distance: a vertex 9 pixels away wins over an edge 1 pixel away. The order of the
  // calls below is therefore the priority.
  const auto look_for = [&](t_Finder find, u32 colour) {
    s_Search search{View().cursor};
    SearchTree(entry.Node(), find, &search);
    if (search.found) caught = {*search.found, colour};
  };
  if (snap.edge) look_for(ED_SNAP_FindEdgePoint, EDGE_COLOUR);
  if (snap.vertex) look_for(ED_SNAP_FindVertex, VERTEX_COLOUR);
  return caught;
}

// ---- the frame ----

void ED_SNAP_DrawMarker(const s_Caught& caught) {
  const auto seen = ED_SNAP_ProjectToScreen(View(), caught.point);
  if (!seen || !caught.colour) return;
  // Half the side equals the catch distance, so a distance of 10 draws a square 20 pixels wide.
  const float x = View().width / 2 + seen->x, y = View().height / 2 - seen->y, half = snap.distance;
  const auto corner = [&](float right, float down) {
    return s_I3D_VtxSC{x + right * half, y + down * half, 0, 1, caught.colour};
  };
  // The first corner is repeated to close the strip: five points make four lines.
  const s_I3D_VtxSC square[] = {corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1), corner(-1, -1)};
  I3D_driver->Draw(square, 4, I3D_FMT_SCREEN, I3D_LINESTRIP, 0, I3D_MODE_PLAIN);
}

// Takes hold without moving anything. All entities are picked here, the selection included, so
// that it can be held by one of its own vertices; Drag leaves the selection out, or it would catch
// on itself.
void Press() {
  const std::optional<s_ED_GridPoint> on_plane = ED_grid.SnapToGrid(0);
  const std::optional<s_Caught> caught = Catch(on_plane, PICK_ALL);
  snap.source = caught ? std::optional(caught->point) : std::nullopt;
  // The plane's point is preferred because free moves are measured on the plane. Starting from a
  // point on a surface would make the selection jump in the first frame of the drag.
  snap.grab = on_plane ? on_plane->point : snap.source.value_or(c_Vector3());
}

void Drag(float threshold) {
  const c_Vector3 axes = snap.axis_keys ? ED_AxesOfKeys() : c_Vector3(1, 1, 1);
  // The working plane can't give a height, so a move along z alone takes its target from
  // SnapVertical.
  const bool vertical = axes == c_Vector3(0, 0, 1);
  const std::optional<s_Caught> target =
      Catch(vertical ? ED_grid.SnapVertical(threshold, *snap.source) : ED_grid.SnapToGrid(threshold), PICK_UNSELECTED);
  if (!target) return;
  ED_SNAP_DrawMarker(*target);
  // A caught target pulls the held point exactly onto itself, while a free one passes on just the
  // way of the cursor. With the target at x = 50, the source at 42 and the grab at 40, that is 8
  // when caught and 10 when free.
  c_Vector3 offset = target->point - (target->colour ? *snap.source : snap.grab);
  for (int i = 0; i < 3; i++) offset[i] *= axes[i];
  *snap.source += offset;
  // Takes the whole target, blocked axes too, so that movement which the axis keys held back is
  // not made up for when they are let go.
  snap.grab = target->point;
  // A resting cursor must not start an operation; the state above is up to date by then.
  if (offset == c_Vector3()) return;
  ED_TRANSFORM_AddOperation(JT_SEL_MOVE, offset);  // which ends with the button
}

void Tick() {
  if (ED_mode.mode != MODE_SNAP || ED_selection.entries.empty()) return;
  ED_grid.CheckCamera();
  ED_TB_UpdateAxisButtons();
  // Zero turns snapping to the grid off and leaves the free point of the plane.
  const float threshold = snap.grid ? snap.distance : 0;
  const bool held = ED_MOUSE_IsHeldInView();
  // The exchange has to stay first in the condition, since it must run in frames without the
  // button as well. Otherwise `held` would stay true after a release and the next press would go
  // unnoticed.
  if (!std::exchange(snap.held, held) && held) return Press();
  // A press that found no point leaves the source empty; the frames until the release then just
  // show the marker.
  if (held && snap.source) return Drag(threshold);
  snap.source.reset();
  if (const std::optional<s_Caught> caught = Catch(ED_grid.SnapToGrid(threshold), PICK_ALL))
    ED_SNAP_DrawMarker(*caught);
}

// ---- the dialog ----

const struct {
  u32 id;
  const char* picture;
  // Points into `snap`, so the buttons have no state of their own.
  bool* on;
} SWITCHES[] = {
    {1004, "grid", &snap.grid}, {1006, "vertex", &snap.vertex}, {1007, "edge", &snap.edge}, {1008, "face", &snap.face}};

void Command(s_WND* dlg, u32 id) {
  for (const auto& kind : SWITCHES) {
    if (kind.id != id) continue;
    *kind.on = !*kind.on;
    CheckDlgButton(dlg, id, *kind.on);
    // The button is drawn by WM_DRAWITEM, so it has to be invalidated for its other picture to
    // appear.
    InvalidateRect(GetDlgItem(dlg, id), nullptr, 0);
  }
  if (id == AXIS_KEYS) snap.axis_keys = IsDlgButtonChecked(dlg, AXIS_KEYS);
  // At least one pixel, because a threshold of 0 means no snapping.
  if (id == DISTANCE) snap.distance = std::max(ED_GetItemFloat(dlg, DISTANCE), 1.0f);
  if (id == IDCANCEL) GAM_ED_SnapManager(SNAP_CLOSE, nullptr);
}

iptr ED_SNAP_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  switch (msg) {
    case WM_INITDIALOG:
      for (const auto& kind : SWITCHES) CheckDlgButton(dlg, kind.id, *kind.on);
      CheckDlgButton(dlg, AXIS_KEYS, snap.axis_keys);
      ED_SetItemNumber(dlg, DISTANCE, "%.0f", std::floor(snap.distance));
      break;
    case WM_DRAWITEM:
      for (const auto& kind : SWITCHES)
        if (kind.id == reinterpret_cast<const s_DRAWITEM*>(l)->id)
          ED_DrawItemPicture(l, FMT_Text("chkbx_%s_%s.bmp", kind.picture, *kind.on ? "on" : "off").c_str());
      break;
    case WM_COMMAND:
      // The notification code in the high word is dropped, so every notification of the distance
      // field reads it anew.
      Command(dlg, LoWord(w));
      break;
    case WM_DESTROY:
      // Cleared here and not by the caller, so that the dialog can be opened again however its
      // window went.
      snap.window = nullptr;
      snap.source.reset();
      break;
  }
  return 0;
}

}  // namespace

int GAM_ED_SnapManager(u32 command, void*) {
  if (command == SNAP_OPEN && !snap.window) {
    // WM_INITDIALOG runs before this assignment, which is why the dialog's code works with the
    // handle it is given.
    snap.window = CreateDialogParam(GAM_instance, "#229", ED_MainWindow(), ED_SNAP_DlgProc, 0);
    if (!snap.window) return -1;
    ShowWindow(snap.window, SW_SHOW);
  } else if (command == SNAP_CLOSE && snap.window) {
    DestroyWindow(snap.window);
    INP_Clear();
  } else if (command == SNAP_TICK) {
    Tick();
  }
  return 0;
}
