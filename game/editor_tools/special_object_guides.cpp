/*
 * Draws guide lines between the parts of special objects and switches their helper shapes on and
 * off. ED_SpecialObj_RefreshHelpers walks the entity list and sets the shapes that depend on the
 * selection, while ED_SpecialObj_DrawHelpers works on one node and picks its guide by the type in
 * the node's record. Sound objects also swap between a right and a wrong shape while they are
 * drawn, according to their parent and not to the selection.
 */
#include "game/editor_tools/special_object_guides.h"

#include "engine/scene/node.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/view_rendering.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"
#include "game/scene/special_objects.h"

namespace {

constexpr u32 RED = 0xFFFF0000, WHITE = 0xFFFFFFFF, BLUE = 0xFF00AAFF;

// Compares entities, not nodes, so a selected item counts even when it is another node of the same
// entity.
bool HasSelectedPart(const s_NOD* root) {
  for (const s_ED_SelItem& item : ED_selection.entries)
    if (item.entity == root->entity) return true;
  return false;
}

void DrawDangerLines(s_NOD* nod) {
  const s_NOD* const icon = ED_SpecialObj_FindShape(nod, "Icon");
  for (const s_ED_DangerArea& area : ED_danger_areas) {
    // The shape flags choose the name that is looked up; a shape that is switched off gets no
    // line.
    const s_NOD* const shape = ED_SpecialObj_FindShape(nod, area.Shape(nod->special->shape_flags));
    if (icon && shape && !(shape->flags & NF_INACTIVE_SHAPE))
      ED_DrawLine(ED_NOD_WorldPos(icon), ED_NOD_WorldPos(shape), RED);
  }
}

void DrawSectorLines(const s_NOD* sector) {
  bool selected = HasSelectedPart(sector) || ED_SEL_IsNodeSelected(sector);
  // A selected child is enough: choosing one portal shows the lines of its whole sector.
  for (const s_NOD* child : sector->children) selected = selected || ED_SEL_IsNodeSelected(child);
  if (!selected) return;
  for (const s_NOD* child : sector->children) {
    // 0 stands for a child without a record and falls below the range tested next.
    const u32 type = child->special ? child->special->type : 0u;
    if (type < ED_SOT_SOUND_PORTAL || type > ED_SOT_SOUND_INCLUDER || ED_SpecialObj_IsKindHidden(child)) continue;
    ED_DrawLine(ED_NOD_WorldPos(sector), ED_NOD_WorldPos(child), type == ED_SOT_SOUND_PORTAL ? WHITE : BLUE);
  }
}

// What belongs into a sound sector looks wrong outside one.
void ShowWhetherInSector(s_NOD* nod, const char* right, const char* wrong) {
  // GetOwn accepts a null parent, so a node without one gets the wrong shape.
  const bool in_sector = ED_SpecialObj_GetOwn(nod->parent, ED_SOT_SOUND_SECTOR);
  ED_SpecialObj_ShowShape(nod, right, in_sector);
  ED_SpecialObj_ShowShape(nod, wrong, !in_sector);
}

}  // namespace

void ED_SpecialObj_RefreshHelpers() {
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    s_NOD* const nod = ED_ent_list.GetNod(i);
    if (!nod || !nod->special) continue;
    const s_ED_SpecialObjData& data = *nod->special;
    if (data.type == ED_SOT_INTEREST_POINT) ED_SpecialObj_ShowShape(nod, "Interest_array", HasSelectedPart(nod));
    if (data.type == ED_SOT_RAIN) ED_SpecialObj_ShowShape(nod, "Array", HasSelectedPart(nod));
    if (data.type == ED_SOT_EXPECT_DANGER) ED_SpecialObj_ShowDangerShapes(nod, HasSelectedPart(nod));
  }
}

void ED_SpecialObj_DrawHelpers(s_NOD* nod) {
  if (!nod->special) return;
  switch (nod->special->type) {
    case ED_SOT_EXPECT_DANGER:
      return DrawDangerLines(nod);
    case ED_SOT_SOUND_SECTOR:
      return DrawSectorLines(nod);
    case ED_SOT_SOUND_PORTAL:
      // The line runs from the portal to the point one unit along its local negative Y axis.
      if (c_Vector3 ahead; nod->pos && HasSelectedPart(nod))
        ED_DrawLine(ED_NOD_WorldPos(nod), *nod->pos->LocalToWorld(&ahead, {0, -1, 0}), RED);
      return ShowWhetherInSector(nod, "Portal", "Portal_wrong");
    case ED_SOT_SOUND_DUMMY:
    case ED_SOT_SOUND_OCCLUDER:
    case ED_SOT_SOUND_INCLUDER:
      return ShowWhetherInSector(nod, "Icon", "Icon_wrong");
    default:
      return;
  }
}
