// What the editor's view draws; the game shows the same scene without its helper figures.
#include "game/editor/view/view_rendering.h"

#include <algorithm>
#include <cmath>

#include "engine/input/input.h"
#include "engine/physics/bodies.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/scene_events.h"
#include "engine/scene/waypoints.h"
#include "game/ai/hideout.h"
#include "game/ai/navigation/array.h"
#include "game/characters/camera/camera.h"
#include "game/core/frame_time.h"
#include "game/editor/frame_calls.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/grid.h"
#include "game/editor/view/menu_switches.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/frame/frame.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"
#include "game/scene/placements.h"

s_ED_RubberBand ED_rubber_band;
s_ED_LodPreview ED_lod_preview;
bool ED_DrawEventRadii = true;

constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000, GREEN = 0xFF00FF00, DARK_GREEN = 0xFF00AA00, OLIVE = 0xFFAFAF00;

// ---- figures ----

void ED_DrawLine(c_Vector3 from, c_Vector3 to, u32 argb) {
  // The ends are already in world coordinates, so the world matrix is cleared first; one left from
  // an earlier draw would shift the line.
  const s_I3D_VtxW ends[] = {{from, argb}, {to, argb}};
  I3D_driver->SetWorld(nullptr);
  I3D_driver->Draw(ends, 1, I3D_FMT_WORLD, I3D_LINES, 0, I3D_MODE_PLAIN);
}

// The shaft reaches as far behind the position as in front of it, so it is twice as long as the
// direction. The two barbs start at nine tenths of the way to the tip, 0.1 units to either side.
void ED_DrawArrow(c_Vector3 position, c_Vector3 direction) {
  c_Vector3 side{-direction.y, direction.x, 0};
  // A vertical direction has no sideways part in the xy plane, and a zero vector cannot be
  // normalised, so the y axis steps in.
  if (side == c_Vector3()) side.y = 1;
  side.Normalize();
  const c_Vector3 tip = position + direction, neck = position + direction * 0.9f;
  for (c_Vector3 end : {position - direction, neck + side * 0.1f, neck - side * 0.1f}) ED_DrawLine(tip, end, WHITE);
}

// One side over the limit is enough: a drag of 21 by 0 pixels is a rectangle, one of 20 by 20 is
// still a click.
bool s_ED_RubberBand::IsRectangle() const {
  constexpr i32 CLICK = 20;  // pixels
  return std::abs(x1 - x0) > CLICK || std::abs(y1 - y0) > CLICK;
}

void ED_RUBBERBAND_Draw(u32 argb) {
  const s_ED_RubberBand& band = ED_rubber_band;
  if (!band.IsRectangle()) return;
  const auto at = [argb](i32 x, i32 y) {
    return s_I3D_VtxSC{static_cast<float>(x), static_cast<float>(y), 0, 1, argb};
  };
  // The first corner comes again at the end, so that four segments close the outline.
  const s_I3D_VtxSC strip[] = {at(band.x0, band.y0), at(band.x1, band.y0), at(band.x1, band.y1), at(band.x0, band.y1),
                               at(band.x0, band.y0)};
  I3D_driver->Draw(strip, 4, I3D_FMT_SCREEN, I3D_LINESTRIP, 0, I3D_MODE_PLAIN);
}

// ---- the selection ----

static void DrawOutline(const c_ED_entity& entity, s_NOD* sub, u32 argb, u32 polygon_argb) {
  constexpr u32 STANDS_ON_EDGE = 3;  // of an object's DB types
  // An AI polygon's outline is left to the array manager. The colour travels in the pointer
  // argument as a plain number and is not an address.
  if (!sub && entity.nod->kind == UDK_AIA_POLY) {
    GAM_ED_AIARRAY_Manager(AIA_COMMAND_DRAW_OUTLINE, entity.nod, reinterpret_cast<void*>(uptr{polygon_argb}));
    return;
  }
  s_bound box;
  // Stays 0 for a root or a sub-node without an object, so only a sub-node's object can ask for
  // the edge form.
  u32 type = 0;
  if (sub && sub->obj) sub->obj->Prop(I3D_PROP_GET_DB_TYPE, &type);
  if (ED_SEL_GetBox({entity.nod->entity, sub}, &box))
    REN_Bbox_Render(&box, (sub ? sub : entity.nod)->pos, argb, type == STANDS_ON_EDGE);
}

// The one whose field of the properties page has the focus.
static void DrawFaunaRange(s_NOD* root) {
  // HEIGHT is one more bit after 1, 2, 4 and 8, and it marks the range that is drawn as a box.
  constexpr u32 SEGMENTS = 10, HEIGHT = 0x10, SEE_THROUGH = 0x55000000;
  constexpr float NO_LIMIT = 0.001f;
  auto& fauna = *static_cast<s_GAM_FaunaNod*>(root->data);
  const c_Vector3 centre = ED_NOD_WorldPos(root);
  // Leaves out fauna without a positive radius and fauna beyond its clip distance. The clip value
  // is compared with a squared distance, so a limit of 100 units is stored as 10000; values under
  // 0.001 mean no limit.
  if (!(fauna.radius > 0) || (root->clip2 >= NO_LIMIT && centre.Dist2(REN_Get_REN_camera()->pos) > root->clip2)) return;
  // Each row ties a field of the page to its bit, size and colour. The alert range is derived:
  // radius 20 with factor 1.5 gives 30.
  const struct {
    int field;
    u32 bit;
    float size;
    u32 argb;
  } ranges[] = {{1196, 1, fauna.radius, 0x88AA88},
                {1219, 2, fauna.predator_radius, 0x888888},
                {1221, 4, fauna.shoot_radius, 0x888800},
                {1201, 8, fauna.radius * fauna.alert_radius_factor, 0x880088},
                {1232, HEIGHT, fauna.max_height, 0x88FF0000}};
  // The choice is written into the node's data, so the range remains on view after the focus has
  // moved elsewhere. The open tab is tested first, because the field numbers belong to that page.
  for (const auto& range : ranges)
    if (ED_win.open_kind == TAB_PROPERTIES && GetFocus() && GetFocus() == GetDlgItem(ED_win.page, range.field))
      fauna.shown_radius = range.bit;
  // A range marked as unused leaves 0 here, which matches no row, so nothing is drawn.
  const u32 shown = fauna.shown_radius & ~fauna.unused_ranges;
  for (const auto& range : ranges) {
    if (range.bit != shown) continue;
    const s_sphere sphere{centre, range.size};
    // Relative to the node: the box spreads by the radius to each side and rises from 0 to the
    // maximum height.
    const s_bound box{-fauna.radius, fauna.radius, -fauna.radius, fauna.radius, 0, range.size};
    if (shown == HEIGHT)
      REN_Bbox_Render(&box, root->pos, range.argb, false);
    else
      COM_RenderSphere(&sphere, SEGMENTS, nullptr, SEE_THROUGH | range.argb);
  }
}

// The event radii, light arrow, waypoint ways and fauna range belong to a whole entity, so a
// sub-node gets no more than its outline.
void ED_ENT_DrawSelected(const c_ED_entity& entity, s_NOD* sub) {
  DrawOutline(entity, sub, sub ? OLIVE : RED, RED);
  if (sub) return;
  s_NOD* root = entity.nod;
  if (root->kind == NK_EVENT && ED_DrawEventRadii) COM_EVENT_RenderRads(root);
  // The arrow takes the first row of the world matrix, the light's local x axis, as its direction.
  if (ED_GetNodeKindMask(root) & KM_SPOT_LIGHT) ED_DrawArrow(ED_NOD_WorldPos(root), ED_NOD_WorldMatrix(root).Row(0));
  if (root->kind == NK_WAYPOINT) COM_WP_RenderWays(static_cast<u16>(root->value));
  if (root->kind == UDK_FAUNA && root->data) DrawFaunaRange(root);
}

void ED_ENT_DrawBox(const c_ED_entity& entity, s_NOD* sub, u32 argb) { DrawOutline(entity, sub, argb, DARK_GREEN); }

static void DrawRotationAxis(const s_ED_SelItem& entry, c_Vector3 through) {
  c_POS* pos = entry.Node()->pos;
  s_bound box;
  if (!pos || !pos->transform || !ED_SEL_GetBox({entry.entity, nullptr}, &box)) return;
  // World axes and own axes share one numbering, and the remainder by 3 gives x, y or z in both.
  const int axis = static_cast<int>(ED_mode.rotate_axis % 3);
  c_Vector3 way;
  way[axis] = 1;
  if (ED_mode.rotate_axis >= FIRST_OWN_AXIS) {
    way = pos->GetWorldMatrixPtr()->Row(axis);
    // The matrix row carries the node's scale. It is taken out here because the length below
    // brings in the scale itself.
    way.Normalize();
  }
  const c_Vector3 size{box.max_x - box.min_x, box.max_y - box.min_y, box.max_z - box.min_z};
  // Half the line is half the scaled size plus half the unscaled one, so that it sticks out of the
  // box. Size 2 at scale 3 gives 4, where half the scaled box is 3.
  way *= size[axis] * (pos->transform->scale[axis] + 1) / 2;
  ED_DrawLine(through - way, through + way, ED_AXIS_COLOURS[axis]);
}

void c_ED_Selection::RenderSelection() {
  constexpr int MOST_EVENT_RADII = 10;
  constexpr float JUST_LINKED = 0.5f;
  // With Ctrl held, each entry shows its axis through its own position instead of the common
  // pivot.
  const bool each_alone = INP_GetKey(KEY_LCTRL) || INP_GetKey(KEY_RCTRL);
  const c_Vector3 pivot = ED_SEL_GetPivot();
  // Must be settled before the loop, as ED_ENT_DrawSelected reads the flag. Ten selected events
  // still show their radii; with eleven none does.
  ED_DrawEventRadii = std::ranges::count(entries, NK_EVENT, [](const s_ED_SelItem& entry) {
                        return entry.Node()->kind;
                      }) <= MOST_EVENT_RADII;
  for (const s_ED_SelItem& entry : entries) {
    const c_ED_entity* entity = ED_ent_list.Get(entry.entity);
    if (ED_mode.mode == MODE_ROTATE) DrawRotationAxis(entry, each_alone ? ED_NOD_WorldPos(entry.Node()) : pivot);
    if (!entity->TakesCommands(entry.nod)) continue;
    ED_ENT_DrawSelected(*entity, entry.nod);
    if (ED_view_debug[ED_MVD_HIEARCHY].state) BES_RenderNOD_HIE(entry.Node());
  }
  // The marked item is drawn after the selection: white while its weight is above 0.5, dark green
  // at or below that.
  const c_ED_entity* target = marked.Root() ? ED_ent_list.Get(marked.entity) : nullptr;
  if (target && target->TakesCommands(marked.nod))
    ED_ENT_DrawBox(*target, marked.nod, marked_weight > JUST_LINKED ? WHITE : DARK_GREEN);
}

// ---- the two passes ----

void ED_PROPTAB_ApplyLodPreview(bool apply) {
  // A page that still shows another selection has nothing to say about this one.
  if (apply && (ED_win.open_kind != TAB_PROPERTIES || ED_win.followed_selection != ED_selection_serial)) return;
  // With apply false the page check above is passed over, so forcing can be lifted whichever page
  // is open.
  const u32 mask = ED_SEL_GetKindMask();
  const s_NOD* first = ED_selection.GetFirstNode();
  if (mask & KM_OBJECT_LODS) {
    s_I3D_LodRec& lod = *first->obj->lod;
    // A stage of -1 forces nothing. It is also written when the preview is off, which clears a
    // stage forced by an earlier frame.
    lod.forced = apply && ED_lod_preview.on ? ED_lod_preview.stage : -1;
    // For an object only bit 0 is the page's switch and the others are kept: 6 becomes 7 when it
    // is on. A LOD node's field is overwritten whole below.
    if (apply) lod.sw = (lod.sw & ~1u) | u32{ED_lod_preview.second_switch};
  } else if (mask & KM_LOD && first->data) {
    s_BES_LodNod& lod = *static_cast<s_BES_LodNod*>(first->data);
    lod.forced = apply && ED_lod_preview.on ? ED_lod_preview.stage : -1;
    if (apply) lod.sw = ED_lod_preview.second_switch;
  }
}

u32 ED_HiddenKinds() {
  constexpr std::pair<u32, u32> FLAGS_OF_SWITCHES[] = {{SHOW_BES, HIDE_OBJECTS},
                                                       {SHOW_DUMMY, HIDE_DUMMIES},
                                                       {SHOW_LIGHT, HIDE_LIGHTS},
                                                       {SHOW_COLLISION, HIDE_COLLISION},
                                                       {SHOW_EVENT, HIDE_EVENTS},
                                                       {SHOW_WAYPOINT, HIDE_WAYPOINTS},
                                                       {SHOW_SECTOR, HIDE_SECTORS},
                                                       {SHOW_OCCLUDER, HIDE_OCCLUDERS},
                                                       {SHOW_EFFECT_SPHERE, HIDE_EFFECT_SPHERES},
                                                       {SHOW_SOUND_EVENT, HIDE_SOUND_EVENTS},
                                                       {SHOW_WALK_COLLISION, HIDE_WALK_COLLISION},
                                                       {SHOW_MISSILE_COLLISION, HIDE_MISSILE_COLLISION},
                                                       {SHOW_STAGE_14, HIDE_STAGE_14},
                                                       {SHOW_STAGE_16, HIDE_STAGE_16},
                                                       {SHOW_SCRIPT_HELPER, HIDE_SCRIPT_HELPERS},
                                                       {SHOW_VARIANT, HIDE_VARIANTS}};
  // Starts from the far levels, hidden unless ED_used_lods is set, then adds a flag for each kind
  // whose switch is off.
  u32 flags = ED_used_lods ? 0u : HIDE_FAR_LODS;
  for (const auto& [show, flag] : FLAGS_OF_SWITCHES)
    if (!ED_show_switches.now[show]) flags |= flag;
  return flags;
}

bool ED_view_is_plain = false;

// The flag holds for just this one tick. While it is set, ScenePass hides helpers and special
// objects, and the overlay pass is skipped.
void ED_DrawPlainView() {
  ED_view_is_plain = true;
  GAM_Render_DoTick();
  ED_view_is_plain = false;
}

static void ScenePass(bool editor) {
  if (!ED_ent_list.root_nod) return;
  // Comes before the render call, so that the forced stage already counts in this frame.
  if (editor) ED_PROPTAB_ApplyLodPreview(true);
  const bool plain = !editor || ED_view_is_plain;
  BES_RenderNOD(ED_ent_list.root_nod, plain ? HIDE_HELPERS | HIDE_SPECIAL_OBJECTS : ED_HiddenKinds());
}

static void OverlayPass(bool editor) {
  if (editor) {
    if (!ED_SCN_HasModels()) {  // something to hold on to
      ED_grid.CheckCamera();
      ED_grid.Draw();
    }
    ED_selection.RenderSelection();
    if (ED_rubber_band.active) ED_RUBBERBAND_Draw(GREEN);
    // Both ends are pointers, and the line waits until the pinned and the measured point exist.
    if (ED_ruler.pin && ED_ruler.measured) ED_DrawLine(*ED_ruler.pin, *ED_ruler.measured, WHITE);
  }
  if (ED_view_debug[ED_MVD_WPPATHS].state && AIGA_DynamicArray) AIGA_DynamicArray->DebugDraw();
  if (!ED_view_debug[ED_MVD_HIDEOUTS].state) return;
  const I3D_CameraProp* camera = REN_Get_REN_camera();
  // One debug switch serves two views: waypoint ways in the editor, and in the game the hideouts,
  // given the camera's position and far distance.
  if (editor)
    COM_WPs_RenderWays();
  else
    GM_entities.DrawHideouts({camera->pos, camera->far_});
}

// The caller chooses the pass: true renders the node tree, false lays the grid, selection and
// debug lines over it. The state is read on each call, so the same function serves editor and
// game.
void ED_SCN_RenderEditorView(bool scene_pass) {
  const bool editor = GAM_state == GAM_STATE_EDITOR;
  if (scene_pass)
    ScenePass(editor);
  else if (!ED_view_is_plain)
    OverlayPass(editor);
}

// ---- finding the selection ----

void ED_LocateSelected(u32 how) {
  enum : u32 { LOOK_AT = 1, GO_TO = 2, FROM_ABOVE = 3 };
  // Adding 1 to SIZE_MAX wraps to 0, so the first call takes the first entry. Later calls step on:
  // three entries give 0, 1, 2, 0. The remainder also keeps the index in range after the selection
  // has shrunk.
  static size_t turn = SIZE_MAX;
  if (ED_selection.entries.empty()) return;
  turn = (turn + 1) % ED_selection.entries.size();
  const s_ED_SelItem entry = ED_selection.entries[turn];
  c_POS* pos = entry.Node()->pos;
  s_bound box;
  if (!pos || !ED_SEL_GetBox(entry, &box)) return;
  const c_Vector3 low{box.min_x, box.min_y, box.min_z}, high{box.max_x, box.max_y, box.max_z};
  c_Vector3 centre, size;
  // The box is in the node's own space, so its middle goes through the transform, and its sides
  // are multiplied by the world scale.
  pos->LocalToWorld(&centre, (low + high) * 0.5f);
  pos->GetWorldScale(&size);
  for (int axis = 0; axis < 3; axis++) size[axis] *= high[axis] - low[axis];

  s_GAM_FreeCamera& camera = GAM_free_camera;
  if (how == LOOK_AT || how == GO_TO) {
    constexpr float LEAST_PITCH = 0.3f;  // from the height of what lies on the ground one sees below it
    // A camera exactly at the centre has no direction to look along, so it keeps its old one.
    if (centre != camera.position) GAM_FreeCam_LookAlong(centre - camera.position);
    // Any pitch nearer to level than 0.3 is raised to it, slightly upward ones too: -0.1 becomes
    // 0.3.
    if (how == GO_TO && std::fabs(camera.pitch) < LEAST_PITCH) camera.pitch = LEAST_PITCH;
    c_Vector3 direction;
    // Worked out again from the angles, because the pitch may just have changed. Backing off along
    // this direction by the box diagonal keeps the centre in the middle of the view; sides of 3, 4
    // and 0 give 5 units.
    COM_I3DCamera_DirUp_From_RXYZ(camera.pitch, 0, camera.yaw, &direction, nullptr);
    if (how == GO_TO) camera.position = centre - direction * size.Length();
  } else if (how == FROM_ABOVE) {
    // The camera stands one box diagonal above the centre, a hair to the side, and the pitch of
    // 1.5 stops just short of a right angle (about 1.571), so the view is never quite vertical.
    camera.position = centre + c_Vector3{0.001f, 0.001f, size.Length()};
    camera.yaw = 0;
    camera.pitch = 1.5f;
  }
}
