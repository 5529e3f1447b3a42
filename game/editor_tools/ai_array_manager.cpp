// The tools with which AI polygons are drawn and mended, behind one dispatcher.
#include <algorithm>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/loop.h"
#include "engine/input/input.h"
#include "engine/render/scene_draw.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/picking.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/ai_array_polygons.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"

namespace {

// One tool at a time. CREATE collects corners, TARGET waits for a vertex to move the selected ones
// to, INSERT puts vertices on edges.
enum e_AIA_State : i32 { AIA_STATE_IDLE = -1, AIA_STATE_CREATE = 0, AIA_STATE_TARGET = 1, AIA_STATE_INSERT = 2 };

// The one state of all the tools. It outlives them, so distances and the last kind carry over from
// one tool to the next.
struct s_Manager {
  e_AIA_State state = AIA_STATE_IDLE;
  s_WND* tab = nullptr;
  i32 previous_mode = MODE_SELECT;
  u32 new_kind = AIA_WALKABLE;
  // In the order of the ring. These are already entities of the scene, so giving up an area means
  // deleting them too.
  std::vector<u32> clicked;  // vertices of the polygon under construction
  bool leave_soon = false;   // ending a tool may make entities, which must not happen inside a release or a copy
  // Compared with squared distances as they are; RunSetting converts at the border. The defaults
  // stand for 1, 0.2 and 0.001.
  float weld2 = 1, snap2 = 0.04f, pick2 = 0.000001f;  // squared
  u32 select_near = 1;
  std::string told;  // of what the mouse points at
} manager;

// ---- drawing ----

constexpr u32 OPAQUE = 0xFF000000, SEE_THROUGH = 0x44000000;

// Without alpha bits: the drawing code adds OPAQUE or SEE_THROUGH itself.
u32 KindColour(u32 kind) { return kind == AIA_WALKABLE ? 0xFF8833 : 0x3333FF; }

// The count is of primitives, not points: a strip of n points has n - 1 lines, a list of n points
// has n / 3 triangles.
void Draw(const t_AIA_Ring& points, size_t prims, u32 type, u32 argb) {
  constexpr c_Vector3 LIFT{0, 0, 0.01f};  // a polygon may lie exactly on the ground
  std::vector<s_I3D_VtxW> vertices;
  for (const c_Vector3& point : points) vertices.push_back({point + LIFT, argb});
  // The driver's state is shared with whatever is drawn next, so the old culling is put back
  // below.
  const u32 culling = I3D_driver->GetRenderState(I3D_RS_CULL);
  I3D_driver->SetRenderState(I3D_RS_CULL, 0);  // rings wind either way
  I3D_driver->SetWorld(nullptr);
  I3D_driver->Draw(vertices.data(), static_cast<u32>(prims), I3D_FMT_WORLD, type, 0, I3D_MODE_PLAIN);
  I3D_driver->SetRenderState(I3D_RS_CULL, culling);
}

void ED_AIARRAY_DrawFilled(const s_NOD* poly) {
  const s_AIA_PolyData* const data = ED_AIARRAY_GetPoly(poly);
  if (!data) return;
  t_AIA_Ring corners;
  for (const t_AIA_Triangle& triangle : ED_AIARRAY_Triangulate(ED_AIARRAY_GetRing(data->vertices)))
    corners.insert(corners.end(), triangle.begin(), triangle.end());
  if (corners.empty()) return;
  I3D_driver->Switch(true);
  Draw(corners, corners.size() / 3, I3D_TRIS, SEE_THROUGH | KindColour(data->kind));
}

void ED_AIARRAY_DrawOutline(const s_NOD* poly, u32 argb) {
  const s_AIA_PolyData* const data = ED_AIARRAY_GetPoly(poly);
  t_AIA_Ring ring = data ? ED_AIARRAY_GetRing(data->vertices) : t_AIA_Ring();
  if (ring.empty()) return;
  // Repeating the first corner closes the strip: four corners become five points and four lines.
  ring.push_back(ring.front());
  Draw(ring, ring.size() - 1, I3D_LINESTRIP, argb);
}

void DrawEdgeMarker(c_Vector3 at) {
  // The renderer wants a placed node, so one is made for this single draw and released right
  // after.
  auto* const place = new c_POS;
  place->Init(nullptr, 0);
  place->SetPos(at);
  BES_DoRenderDummy(place, SEE_THROUGH | 0xAA3333, 0.1f, 0);
  place->ReleaseChild(nullptr);
}

// The colour of the polygon comes first. While an area is being drawn, its first corner stands
// out, since clicking it closes the area. A vertex without a polygon is reported as an error only
// when no tool is at work.
u32 VertexColour(const s_NOD* vertex) {
  constexpr u32 GREY = 0xFF888888, FIRST = 0xFF0088;
  if (const s_AIA_PolyData* data = ED_AIARRAY_GetPolyOfVertex(vertex)) return KindColour(data->kind);
  if (manager.state == AIA_STATE_CREATE && !manager.clicked.empty())
    return vertex->entity == manager.clicked.front() ? FIRST : KindColour(manager.new_kind);
  if (manager.state == AIA_STATE_IDLE)
    LG(LOG_ERROR, "GAM_ED_AIARRAY_Manager() : case AIA_COMMAND_GET_POLY_COLOR: - FAILED(NO_DATA)! (node name: '%s')",
       vertex->dev_name);
  return GREY;
}

// ---- starting and ending tools ----

int ToolBox() {
  // Derived from the state, so it has to be asked before the state goes back to idle, as Leave
  // does.
  if (manager.state == AIA_STATE_CREATE) return manager.new_kind == AIA_WALKABLE ? AIA_BOX_WALKABLE : AIA_BOX_HOLE;
  return manager.state == AIA_STATE_TARGET ? AIA_BOX_TARGET : AIA_BOX_INSERT;
}

void Enter(e_AIA_State state) {
  // Read before the mode changes, for Leave to return to. Waiting is no mode to return to, so
  // selecting takes its place.
  manager.previous_mode = ED_mode.mode == MODE_WAIT ? MODE_SELECT : ED_mode.mode;
  ED_ChangeMode(MODE_AI_MODIFIER, true);
  // Set after the change of mode, so that a command which arrives during that change does not yet
  // meet the new tool.
  manager.state = state;
  manager.leave_soon = false;
}

void Leave() {
  CheckDlgButton(manager.tab, ToolBox(), 0);
  manager.state = AIA_STATE_IDLE;  // first: the change of mode comes back here
  ED_ChangeMode(static_cast<u32>(manager.previous_mode), true);
}

e_AIA_retval StartPolygon(u32 kind) {
  if (!ED_settings.HasClassRights(ED_GetNodeTypeRights(UDK_AIA_VERTEX, nullptr))) {
    COM_message("SORRY: You have NOT valid rights to create AI polygon.");
    // The click has already checked the box, so a refusal has to clear it again; which of the two
    // it was is not asked.
    for (int box : {AIA_BOX_WALKABLE, AIA_BOX_HOLE}) CheckDlgButton(manager.tab, box, 0);
    return AIA_RETVAL_NO_RIGHTS;
  }
  manager.new_kind = kind;
  manager.clicked.clear();
  Enter(AIA_STATE_CREATE);
  return AIA_RETVAL_OK;
}

void DiscardClicked() {
  if (manager.clicked.empty()) return;  // and what is selected stays
  // The list is emptied before the first deletion. A deletion reported back through
  // AIA_COMMAND_VERTEX_DELETED would otherwise erase from the list that is being walked.
  for (u32 vertex : std::exchange(manager.clicked, {})) ED_ent_list.DeleteEntity(vertex);
  ED_selection.entries.clear();
  ED_selection.SelectionChanged();
}

// Ends the current piece of work, and with `stay` false the tool as well. Two corners are thrown
// away, three or more become a polygon. When the polygon can't be made, the corners and the tool
// both stay, even if leaving was asked for.
void Finish(bool stay) {
  if (manager.state == AIA_STATE_CREATE) {
    if (manager.clicked.size() < 3)
      DiscardClicked();
    else if (!ED_AIARRAY_CreatePoly(manager.new_kind, manager.clicked))
      return;
    // After a success the vertices belong to the polygon, so they are only forgotten here, not
    // deleted.
    manager.clicked.clear();
  }
  if (!stay) Leave();
}

// ---- the mouse ----

struct s_Pointed {
  s_NOD* nod = nullptr;  // entity root, null = nothing
  c_Vector3 point, normal;
};

// Two steps: the pick says which entity is meant, the ray says where its surface was met. Areas
// are met by a ray through the scene, anything else by one against the ground. If the ray meets
// nothing, the result counts as nothing pointed at, whatever was picked.
s_Pointed UnderCursor() {
  POINT cursor;
  GetCursorPos(&cursor);
  if (!ED_IsCursorInView()) return {};
  ScreenToClient(ED_MainWindow(), &cursor);
  const float x = static_cast<float>(cursor.x), y = static_cast<float>(cursor.y);
  s_ED_SelItem item;
  if (!ED_selection.PickAtScreen(x, y, &item)) return {};
  s_NOD* const root = item.Root();
  const bool is_area = root->kind == UDK_AIA_VERTEX || root->kind == UDK_AIA_POLY;
  const s_ED_RayPick ray = ED_SEL_RayAtScreen(x, y),
                     met = is_area ? ED_SEL_RayPickScene(ray) : ED_SEL_RayPickGround(ray);
  return {met.nod ? root : nullptr, met.point, met.normal};
}

// Walkable ground floats a little above what was clicked, holes a little above that.
c_Vector3 PlaceOfNewVertex(const s_Pointed& at) {
  constexpr float LIFT = 0.05f;
  // On the ground a walkable corner is raised by 0.05 and a hole's by 0.1. On an existing polygon
  // or vertex, which already floats, the walkable one gets 0 and the hole's 0.05.
  const float own_lift = manager.new_kind == AIA_WALKABLE ? 0 : LIFT;
  if (at.nod->kind == UDK_AIA_VERTEX) return ED_NOD_WorldPos(at.nod) + c_Vector3(0, 0, own_lift);
  const c_Vector3 up = at.normal.z < 0 ? -at.normal : at.normal;  // a face's normal follows its winding
  return at.point + up * (at.nod->kind == UDK_AIA_POLY ? own_lift : own_lift + LIFT);
}

// A selected vertex is itself among those to be moved, so it can't be the goal.
bool IsTarget(const s_NOD* nod) {
  return nod->kind == UDK_AIA_VERTEX && !ED_selection.IsSelected({nod->entity, nullptr});
}

// What is told meanwhile, such as that the scene is saved, stays until the mouse points at something else.
void TellPointed(const s_NOD* nod) {
  const bool closes = !manager.clicked.empty() && nod->entity == manager.clicked.front();
  const bool takes = manager.state == AIA_STATE_TARGET && IsTarget(nod);
  const std::string text = FMT_Text("%s%s", closes ? "[CLOSING]" : takes ? "[TARGET]" : "", nod->dev_name);
  // Written when the text differs from the last one or when the line has gone empty.
  if (std::exchange(manager.told, text) != text || !*OSI_Get()) OSI_Set("%s", text);
}

void CreateStep(const s_Pointed& at, bool click) {
  if (!click) return;
  const s_NOD* const first = manager.clicked.empty() ? nullptr : ED_AIARRAY_GetVertex(manager.clicked.front());
  // Compares places, not entities, so another vertex lying on the first corner closes the area as
  // well. Closing with fewer than three corners discards them, and the tool stays for the next
  // area.
  if (first && at.nod->kind == UDK_AIA_VERTEX && ED_NOD_WorldPos(at.nod).Dist2(ED_NOD_WorldPos(first)) <= manager.pick2)
    return Finish(true);
  if (const u32 vertex = ED_AIARRAY_CreateVertex(PlaceOfNewVertex(at))) manager.clicked.push_back(vertex);
}

void TargetStep(const s_Pointed& at, bool click) {
  if (!click || !IsTarget(at.nod)) return;
  // Works once: the move leaves the selection empty, so there is nothing more to move and the tool
  // ends.
  ED_AIARRAY_MoveSelectedTo(ED_NOD_WorldPos(at.nod));
  Leave();
}

void InsertStep(const s_Pointed& at, bool click) {
  if (!click) return;
  // A click farther from an edge than the snap distance does nothing. The tool stays, so several
  // vertices can be put in one after another.
  if (const auto where = ED_AIARRAY_FindEdgePoint(at.nod, at.point, manager.snap2))
    ED_AIARRAY_InsertVertexOnEdge(at.nod, *where);
}

void MouseStep() {
  // Here the postponed ending is carried out, outside the deletion or copy that asked for it. It
  // goes before the click is read, so a click in the same step is not used.
  if (manager.leave_soon) return Finish(false);
  const s_Pointed at = UnderCursor();
  if (!at.nod) return;
  TellPointed(at.nod);
  const bool click = INP_GetMouseState()->click;
  if (manager.state == AIA_STATE_CREATE) return CreateStep(at, click);
  if (manager.state == AIA_STATE_TARGET) return TargetStep(at, click);
  InsertStep(at, click);
}

void DrawTool() {
  if (manager.state == AIA_STATE_CREATE) {
    const t_AIA_Ring line = ED_AIARRAY_GetRing(manager.clicked);
    // The line is left open: the edge back to the first corner isn't drawn until the polygon
    // exists.
    if (line.size() > 1) Draw(line, line.size() - 1, I3D_LINESTRIP, OPAQUE | KindColour(manager.new_kind));
  } else if (manager.state == AIA_STATE_INSERT) {
    const s_Pointed at = UnderCursor();
    // The same search with the same reach as InsertStep, so the marker shows where a click would
    // put the vertex.
    if (const auto where = ED_AIARRAY_FindEdgePoint(at.nod, at.point, manager.snap2)) DrawEdgeMarker(where->point);
  }
}

// ---- commands ----

float& Float(void* argument) { return *static_cast<float*>(argument); }
s_NOD* Nod(void* argument) { return static_cast<s_NOD*>(argument); }
u32 Number(void* argument) { return static_cast<u32>(reinterpret_cast<uptr>(argument)); }
float Square(float value) { return value * value; }

// Commands that can't run beside a tool. Asking for the target or insert mode that is already on
// doesn't end it, and RunAtWork then ignores the command. The range test relies on the three
// selecting commands having successive numbers.
bool EndsTool(e_AIA_command command) {
  if (command == AIA_COMMAND_TARGET_MODE) return manager.state != AIA_STATE_TARGET;
  if (command == AIA_COMMAND_INSERT_MODE) return manager.state != AIA_STATE_INSERT;
  return command == AIA_COMMAND_CREATE_POLY || command == AIA_COMMAND_WELD_SELECTED ||
         (command >= AIA_COMMAND_SELECT_POLYS_OF_VERTICES && command <= AIA_COMMAND_KEEP_VERTICES_OF_SELECTED_POLYS);
}

void RunInAnyState(e_AIA_command command, void* a, void* b) {
  switch (command) {
    case AIA_COMMAND_RENDER:
      return a ? ED_AIARRAY_DrawFilled(Nod(a)) : DrawTool();
    case AIA_COMMAND_VERTEX_DELETED:
      // While an area is drawn, losing a vertex costs at most a corner and the tool goes on. In
      // the other states the flag is set; if no tool is at work it has no effect, since Enter
      // clears it.
      std::erase(manager.clicked, Nod(a)->entity);
      manager.leave_soon |= manager.state != AIA_STATE_CREATE;
      return;
    case AIA_COMMAND_POLY_DELETED:
    case AIA_COMMAND_POLY_DUPLICATED:
      manager.leave_soon = true;
      return;
    case AIA_COMMAND_RAY_TEST:
      // Without a polygon the request is left as it came, so its result stays at whatever the
      // caller put there.
      if (auto* ray = static_cast<s_AIA_RayTest*>(a); ray->polygon)
        ED_AIARRAY_RayPolygon(ED_AIARRAY_GetRing(ray->polygon->vertices), ray);
      return;
    // Needs both arguments: the caller guarantees the node `a`, but `b` is written without a test.
    case AIA_COMMAND_GET_POLY_COLOR:
      *static_cast<u32*>(b) = VertexColour(Nod(a));
      return;
    default:
      return;
  }
}

void RunSetting(e_AIA_command command, void* a) {
  // Comes before the test for null, because the number 0, which switches it off, arrives as a null
  // pointer.
  if (command == AIA_COMMAND_SET_AUTOSELECT) manager.select_near = Number(a);
  if (!a) return;
  if (command == AIA_COMMAND_GET_AUTOSELECT) *static_cast<u32*>(a) = manager.select_near;
  const struct {
    e_AIA_command get, set;
    float& squared;
  } distances[] = {{AIA_COMMAND_GET_WELD_DIST, AIA_COMMAND_SET_WELD_DIST, manager.weld2},
                   {AIA_COMMAND_GET_PICK_DIST, AIA_COMMAND_SET_PICK_DIST, manager.pick2},
                   {AIA_COMMAND_GET_SNAP_DIST, AIA_COMMAND_SET_SNAP_DIST, manager.snap2}};
  for (const auto& distance : distances) {
    // Callers deal in plain distances: setting 0.2 stores 0.04, and getting it returns 0.2 again.
    if (command == distance.get) Float(a) = std::sqrt(distance.squared);
    if (command == distance.set) distance.squared = Square(Float(a));
  }
}

void RunAtWork(e_AIA_command command, void* a, void* b) {
  const bool creates = manager.state == AIA_STATE_CREATE;
  if (command == AIA_COMMAND_MOUSE) MouseStep();
  // While creating, either argument that is not null keeps the tool. The other tools stay only for
  // the number 1 in `a`.
  if (command == AIA_COMMAND_FINISH) Finish(creates ? a || b : Number(a) == 1);
  if (command == AIA_COMMAND_CANCEL_POLY && creates) {
    DiscardClicked();
    // The corners are gone by now, so this makes no polygon; it only decides whether the tool
    // ends.
    Finish(a || b);
  }
}

void RunIdle(e_AIA_command command, void* a, void* b) {
  switch (command) {
    case AIA_COMMAND_SET_DIALOG:
      // Heard only while idle, so a page that closes has to finish its tool before it withdraws
      // its window.
      manager.tab = static_cast<s_WND*>(a);
      return;
    case AIA_COMMAND_TARGET_MODE:
      return Enter(AIA_STATE_TARGET);
    case AIA_COMMAND_INSERT_MODE:
      return Enter(AIA_STATE_INSERT);
    case AIA_COMMAND_WELD_SELECTED:
      return ED_AIARRAY_WeldSelected(manager.weld2);
    case AIA_COMMAND_SELECT_NEAR:
      if (a && manager.select_near == 1) ED_AIARRAY_SelectNear(*static_cast<c_Vector3*>(a), manager.pick2);
      return;
    case AIA_COMMAND_DRAW_OUTLINE:
      return ED_AIARRAY_DrawOutline(Nod(a), Number(b));
    case AIA_COMMAND_SELECT_POLYS_OF_VERTICES:
      return ED_AIARRAY_SelectPolysOfVertices();
    case AIA_COMMAND_SELECT_VERTICES_OF_POLYS:
      return ED_AIARRAY_SelectVerticesOfPolys();
    case AIA_COMMAND_KEEP_VERTICES_OF_SELECTED_POLYS:
      return ED_AIARRAY_KeepVerticesOfSelectedPolys();
    default:
      return;
  }
}

}  // namespace

bool ED_AIARRAY_IsBeingDrawn(u32 vertex) { return std::ranges::count(manager.clicked, vertex) != 0; }

bool ED_AIARRAY_IsDrawing() { return !manager.clicked.empty(); }

bool ED_AIARRAY_TakeBackCorner() {
  if (manager.clicked.empty()) return false;
  const u32 last = manager.clicked.back();
  // Taken off the list before the deletion, so that a report of the deletion finds nothing left to
  // erase.
  manager.clicked.pop_back();
  ED_ent_list.DeleteEntity(last);
  return true;
}

std::vector<c_Vector3> ED_AIARRAY_EndDrawing() {
  // The places are read first, since finishing empties the list and may delete the vertices they
  // come from.
  const t_AIA_Ring corners = ED_AIARRAY_GetRing(manager.clicked);
  if (!corners.empty()) Finish(true);
  return corners;
}

std::vector<c_Vector3> ED_AIARRAY_TakeBegun() {
  const t_AIA_Ring corners = ED_AIARRAY_GetRing(manager.clicked);
  DiscardClicked();
  return corners;
}

void ED_AIARRAY_GoOn(const std::vector<c_Vector3>& corners) {
  // Restarts the tool with the last kind if it has ended meanwhile; without the rights for it the
  // corners are not restored.
  if (corners.empty() || (manager.state != AIA_STATE_CREATE && StartPolygon(manager.new_kind) != AIA_RETVAL_OK)) return;
  manager.leave_soon = false;  // because of areas that went meanwhile
  for (const c_Vector3& corner : corners)
    if (const u32 vertex = ED_AIARRAY_CreateVertex(corner)) manager.clicked.push_back(vertex);
}

e_AIA_retval GAM_ED_AIARRAY_Manager(e_AIA_command command, void* a, void* b) {
  // Ending the old tool first lets the new command start from idle. If its polygon can't be made,
  // the tool is still there, and the command goes to RunAtWork, which drops it.
  if (manager.state != AIA_STATE_IDLE && EndsTool(command)) Finish(false);
  if (manager.state != AIA_STATE_IDLE)
    RunAtWork(command, a, b);
  else if (command == AIA_COMMAND_CREATE_POLY)
    return StartPolygon(Number(a));
  else
    RunIdle(command, a, b);
  RunSetting(command, a);
  // The handlers behind this use `a` without testing it; rendering is the exception, where null
  // asks for the tool's own figures.
  if (a || command == AIA_COMMAND_RENDER) RunInAnyState(command, a, b);
  return AIA_RETVAL_OK;
}
