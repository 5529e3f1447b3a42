/*
 * Draws the figures that stand for the game's own node kinds in the editor and passes on node
 * events to the AI array tools. Control enters at ED_UDNOD_Follow, which picks a branch by
 * operation: plain figures for a node in view, axes and extents for a selected one, or the camera
 * path of an event. The two selected-only branches test IsSelectedRoot and hold a c_KeepState
 * while they draw. Spectator camera colours come from a table that is filled from an ini file on
 * first use and then kept for later frames.
 */
#include "game/editor/view/node_drawing.h"

#include <array>

#include "base/format.h"
#include "engine/files/ini.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/grid.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/editor_tools/camera_editor/editor.h"
#include "game/editor_tools/mp_limits.h"
#include "game/editor_tools/special_object_guides.h"
#include "game/scene/camera_paths/camera_paths.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"

namespace {

// This value has alpha 0x44 and no colour. It is the answer for an unknown group or camera
// character, and VertexColour also uses it to supply the alpha.
constexpr u32 NO_COLOUR = 0x44000000;

struct s_CameraColour {
  char character = 0;
  u32 argb = 0;
};
std::vector<s_CameraColour> camera_colours;
bool camera_colours_read;

// Index 0 and below count as no entity. The null second member asks for the entity as a whole, so
// a selected sub-node does not make its root count.
bool IsSelectedRoot(const s_NOD* nod) {
  const i32 entity = ED_ent_list.FindEntityOfNod(nod);
  return entity > 0 && ED_selection.IsSelected({static_cast<u32>(entity), nullptr});
}

// ---- lines and faces ----

void DrawWorld(const std::vector<s_I3D_VtxW>& vertices, u32 prims, u32 type) {
  I3D_driver->SetWorld(nullptr);
  I3D_driver->Draw(vertices.data(), prims, I3D_FMT_WORLD, type, 0, I3D_MODE_PLAIN);
}

class c_KeepState {  // figures are lines and faces of plain colour, seen from both sides
 public:
  // Saves each state before zeroing it. The object must stay in scope until the last draw call,
  // because its destructor puts the old values back, on early returns as well.
  c_KeepState() {
    for (u32 i = 0; i < old.size(); i++) old[i] = I3D_driver->GetRenderState(ids[i]);
    for (u32 id : ids) I3D_driver->SetRenderState(id, 0);
  }
  ~c_KeepState() {
    for (u32 i = 0; i < old.size(); i++) I3D_driver->SetRenderState(ids[i], old[i]);
  }

 private:
  static constexpr std::array<u32, 3> ids{I3D_RS_CULL, I3D_RS_ALPHATEST, I3D_RS_LIGHTING};
  std::array<u32, 3> old{};
};

// Takes the points -1 and +1 on each local axis through the node's transform, so the lines follow
// its rotation. That gives six vertices for three lines.
void DrawAxes(c_POS* pos) {
  std::vector<s_I3D_VtxW> lines;
  for (int axis = 0; axis < 3; axis++) {
    for (float end : {-1.0f, 1.0f}) {
      c_Vector3 local, at;
      local[axis] = end;
      pos->LocalToWorld(&at, local);
      lines.push_back({at, ED_AXIS_COLOURS[axis]});
    }
  }
  DrawWorld(lines, 3, I3D_LINES);
}

// Bits 0, 1 and 2 of a corner number choose the sign on x, y and z: corner 5 is binary 101, so
// (+x, -y, +z). The ends of an edge differ in one bit, and each face lists its corners in order
// around the rim.
void DrawBox(c_POS* pos, const float half[3]) {
  static constexpr u8 FACES[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                     {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  static constexpr u8 EDGES[12][2] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3},
                                      {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
  c_Vector3 corner[8];
  for (u32 i = 0; i < 8; i++) {
    const auto side = [&](u32 axis) { return i >> axis & 1 ? half[axis] : -half[axis]; };
    pos->LocalToWorld(&corner[i], {side(0), side(1), side(2)});
  }
  std::vector<s_I3D_VtxW> vertices;
  // Every four-cornered face splits into triangles 0-1-2 and 0-2-3, so six faces give twelve
  // triangles. The see-through faces are drawn first and the opaque edges over them.
  for (const auto& face : FACES)
    for (u32 i : {0, 1, 2, 0, 2, 3}) vertices.push_back({corner[face[i]], 0x55FF8888});
  DrawWorld(vertices, 12, I3D_TRIS);
  vertices.clear();
  for (const auto& edge : EDGES)
    for (u8 i : edge) vertices.push_back({corner[i], 0xFFFF8888});
  DrawWorld(vertices, 12, I3D_LINES);
}

// ---- colours ----

u32 GroupColour(i32 group) {
  for (const s_ED_RespawnGroup& row : ED_respawn_groups)
    if (row.id == group) return row.colour;
  return NO_COLOUR;
}

void GAM_UDNOD_LoadSpecCameraTable() {
  camera_colours_read = true;  // a missing file is not asked for in each frame
  camera_colours.clear();
  s_COM_IFB ini;
  if (!COM_IFB_InitOptional(&ini, ED_SPEC_CAMERA_FILE)) return;
  for (const s_COM_IFB_Group& group : ini.groups) {
    s_CameraColour row;
    char text[64];
    if (COM_IFB_GetGroupKeyNthParam(&ini, group.name.c_str(), "char", 0, text, sizeof text)) {
      row.character = text[0];
      // Alpha goes in first and is pushed up by three shifts of eight bits: parts 255, 128 and 0
      // end as 0x44FF8000. A colour part absent from the file counts as 255, and just the low
      // eight bits of a part are kept.
      row.argb = 0x44;
      for (int i = 0; i < 3; i++) {
        i32 part = 255;
        if (COM_IFB_GetGroupKeyNthParam(&ini, group.name.c_str(), "color", i, text, sizeof text))
          FMT_ReadInt(text, &part);
        row.argb = row.argb << 8 | (static_cast<u32>(part) & 0xFF);
      }
    }
    // A group without a "char" key is stored too, with character 0, which CameraColour skips.
    camera_colours.push_back(row);
  }
  COM_IFB_Release(&ini);
}

u32 CameraColour(i32 character) {
  if (!camera_colours_read) GAM_UDNOD_LoadSpecCameraTable();
  for (const s_CameraColour& row : camera_colours)
    if (row.character && row.character == character) return row.argb;
  return NO_COLOUR;
}

u32 VertexColour(s_NOD* nod) {
  // The grey stands if the manager leaves the value alone. Any alpha it sets is replaced by 0x44.
  u32 argb = 0x888888;
  GAM_ED_AIARRAY_Manager(AIA_COMMAND_GET_POLY_COLOR, nod, &argb);
  return (argb & 0xFFFFFF) | NO_COLOUR;
}

}  // namespace

static void GAM_UDNOD_Draw(s_NOD* nod) {
  // The switches are read anew at each draw, so a change shows in the next frame.
  const auto shown = [](u32 kind) { return ED_show_switches.now[kind] != 0; };
  switch (nod->kind) {
    case UDK_PLAYER:
      if (shown(SHOW_PLAYER)) BES_DoRenderDummy(nod->pos, 0xAAFF00, 0.25f, 1);
      break;
    case UDK_FAUNA:
      if (shown(SHOW_FAUNA)) BES_DoRenderDummy(nod->pos, 0x88AA88, 0.4f, 0);
      break;
    case UDK_MP_HELPER:
      if (shown(SHOW_MP_HELPER) && nod->data) BES_DoRenderDummy(nod->pos, 0xCCAAFF, 0.4f, 0);
      break;
    case UDK_RESPAWN_POINT:
      // For this kind the node's value holds the respawn group id, which picks the colour.
      if (shown(SHOW_RESPAWN_POINT)) BES_DoRenderDummy(nod->pos, GroupColour(static_cast<i32>(nod->value)), 0.4f, 1);
      break;
    case UDK_SPECTATOR_CAMERA:
      if (shown(SHOW_SPECTATOR_CAMERA) && nod->data)
        BES_DoRenderLvlCamera(nod->pos, CameraColour(static_cast<s_GAM_CameraNod*>(nod->data)->character), 0.8f);
      break;
    case UDK_NORTHSTAR:
      if (shown(SHOW_NORTHSTAR)) BES_DoRenderNorthstar(nod->pos, 0x44FF0000, 1);
      break;
    case UDK_AIA_VERTEX:
      if (shown(SHOW_AI_ARRAY)) BES_DoRenderDummy(nod->pos, VertexColour(nod), 0.1f, 0);
      break;
    case UDK_AIA_POLY:
      if (shown(SHOW_AI_ARRAY)) GAM_ED_AIARRAY_Manager(AIA_COMMAND_RENDER, nod, nullptr);
      break;
    default:
      break;
  }
}

static void GAM_UDNOD_DrawSelected(s_NOD* nod) {
  if (!nod->pos || !IsSelectedRoot(nod)) return;
  c_KeepState keep;
  DrawAxes(nod->pos);
  // Only script helpers with data have an extent to show; other selected nodes end with their
  // axes.
  if (nod->kind != NK_SCRIPT_HELPER || !nod->data) return;
  const auto& helper = *static_cast<const s_BES_ScrHelper*>(nod->data);
  // The sphere takes just the node's world position and uses the radius as it stands, while the
  // box corners go through the whole transform.
  if (helper.flags & SH_SPHERE) {
    s_sphere sphere{{}, helper.radius};
    nod->pos->GetWorldPos(&sphere.center);
    COM_RenderSphere(&sphere, 20, nullptr, 0x88FF8888);
  } else {
    DrawBox(nod->pos, helper.half);
  }
}

static void GAM_UDNOD_DrawPath(const s_BES_Event& event) {
  if (!event.nod || !event.nod->pos || !event.anim || !IsSelectedRoot(event.nod)) return;
  c_KeepState keep;
  CAM_ANM_Render(*event.anim);
  c_Vector3 here, nearest;
  event.nod->pos->GetWorldPos(&here);
  // Joins the event to the nearest point of its path, so that one can see which path belongs to
  // it. Without such a point there is no line.
  if (event.anim->NearestPathPoint(here, &nearest))
    DrawWorld({{here, 0xFFFFFFFF}, {nearest, 0xFFFFFFFF}}, 1, I3D_LINES);
  if (!event.has_point) return;
  const s_sphere point{event.point, 0.3f};
  COM_RenderSphere(&point, 8, nullptr, 0xFFFFFFFF);
}

void ED_UDNOD_Follow(s_NOD* nod, u32 operation, void* data) {
  switch (operation) {
    case UD_RELEASE:
      if (nod->kind == UDK_AIA_VERTEX) GAM_ED_AIARRAY_Manager(AIA_COMMAND_VERTEX_DELETED, nod, nullptr);
      if (nod->kind == UDK_AIA_POLY) GAM_ED_AIARRAY_Manager(AIA_COMMAND_POLY_DELETED, nod, nullptr);
      break;
    case UD_COPY:
      if (nod->kind == UDK_AIA_POLY) GAM_ED_AIARRAY_Manager(AIA_COMMAND_POLY_DUPLICATED, nod, nullptr);
      break;
    case UD_DRAW:
      if (nod) GAM_UDNOD_Draw(nod);
      break;
    case UD_DRAW_SELECTED:
      return GAM_UDNOD_DrawSelected(nod);
    case UD_DRAW_SPECIAL:
      return ED_SpecialObj_DrawHelpers(nod);
    case UD_DRAW_PATH:
      // The path must be loaded before the next line, since GAM_UDNOD_DrawPath returns at once
      // when the event has no anim.
      if (IsSelectedRoot(nod)) GAM_EVENT_LoadPath(static_cast<s_BES_Event*>(data));  // in the editor nobody has yet
      return GAM_UDNOD_DrawPath(*static_cast<const s_BES_Event*>(data));
    default:
      break;
  }
}
