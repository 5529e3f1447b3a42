// Drops the selection onto what lies below it.
#include "engine/desktop/controls.h"
#include "game/core/dialog.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/selection/align.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/picking.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"
#include "game/scene/scene_queries.h"
#include "game/scene/selection_groups.h"

// The cast turns -1 into a huge number, so one comparison rejects both "no group" and an index
// past the end.
static bool IsGroup(i32 index) { return static_cast<size_t>(index) < ED_sel_groups.groups.size(); }

iptr ED_PARACHUTE_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  constexpr int GROUPS = 1313, OFFSET = 1052;
  // Keeps the last confirmed choice for the next opening. The group may have gone by then, hence
  // the IsGroup check below.
  static s_ED_ParachuteParams last;
  auto* const params = GAM_DialogState<s_ED_ParachuteParams>(dlg, msg, l);
  if (msg == WM_INITDIALOG) {
    ED_FillGroupChooser(GetDlgItem(dlg, GROUPS), IsGroup(last.group) ? last.group : -1);
    ED_SetItemNumber(dlg, OFFSET, "%.2f", last.offset);
    SetFocus(GetDlgItem(dlg, IDOK));
  } else if (msg == WM_COMMAND && LoWord(w) == IDOK) {
    // Row 0 of the list stands for no group, so row 2 means group 1. No selected row gives -1 as
    // well.
    last.group = std::max(LST_Sel(GetDlgItem(dlg, GROUPS)), 0) - 1;
    last.offset = ED_GetItemFloat(dlg, OFFSET);
    *params = last;
    EndDialog(dlg, IDOK);
  } else if (msg == WM_COMMAND && LoWord(w) == IDCANCEL) {
    EndDialog(dlg, 0);
  }
  return 0;
}

// What can fall stands on its lowest point: in the game it would fall through ground that it begins in. All else, such
// as a tree, has its origin at the surface.
float ED_PARACHUTE_DepthOf(s_NOD* nod) {
  // A depth of 0 puts the origin itself on the surface. Otherwise it is the height of the origin
  // above the lowest point: origin at z 5 and box bottom at 4.2 give 0.8.
  if (!ED_NOD_HasMovingPhysics(nod)) return 0;
  s_bound box = ED_NO_BOX;
  c_Matrix world;
  world.SetIdentity();
  ED_NOD_AccumulateBounds(nod, &box, &world);
  return ED_NOD_WorldPos(nod).z - box.min_z;
}

void ED_PARACHUTE_Drop(const s_ED_ParachuteParams& params) {
  std::vector<s_NOD*> falling, ground{ED_ent_list.root_nod};
  // Holds the whole selection, including entries that cannot be moved, and goes to every ray test
  // beside the ground nodes.
  for (const s_ED_SelItem& entry : ED_selection.entries) falling.push_back(entry.Node());
  if (IsGroup(params.group)) ground = ED_sel_groups.groups[params.group].Nodes();
  for (const s_ED_SelItem& entry : ED_SEL_GetMovable()) {
    // Each entry is dropped by its own distance, and one whose ray hits nothing stays where it is.
    // With a hit at 10, a depth of 0.8 and an offset of 0.2 it moves 9 units along the direction.
    float distance = 1e20f;
    if (entry.Node()->pos && ED_NOD_RayHitFaces(ED_NOD_WorldPos(entry.Node()), ground, falling, params.dir, &distance))
      ED_ENT_CommandAll({entry}, EC_MOVE_BY,
                        {{}, params.dir * (distance - ED_PARACHUTE_DepthOf(entry.Node()) - params.offset)});
  }
}
