/*
 * Aligns the selected nodes with a target in position, rotation and scale, previewing while a
 * dialog is open. ED_ALIGN_Run takes each step: start, choice of the target, preview, keep and
 * finish. TakeTarget notes where the items stand and opens the dialog, whose buttons come back
 * through ED_ALIGN_Run. Previews write transforms directly; only Finish either reports the result
 * to the scene or puts the items back. The shared state `align` lasts from Start to Finish.
 */
#include "game/editor/selection/align.h"

#include <algorithm>

#include "base/format.h"
#include "engine/render/i3d_driver.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor/toolbar.h"
#include "game/editor/view/modes.h"
#include "game/editor/view/orbit.h"
#include "game/frame/frame.h"
#include "game/scene/entity_list.h"
#include "game/scene/placements.h"
#include "game/scene/scene_queries.h"

namespace {

enum : int { KEEP = 3, POSITION_X = 1003, ROTATION_X = 1006, SCALE_X = 1009, ITEM_POINT = 1083, TARGET_POINT = 1087 };

struct s_AlignedItem {
  s_NodRef name;
  s_POS_Transform base, initial;  // where previews start from; where Cancel goes back to
};

struct s_ED_AlignState {
  i32 return_mode = MODE_SELECT;
  s_NodRef target;
  std::vector<s_AlignedItem> items;
  c_ED_SectorChanges sectors;
} align;

// Looks each item up by name every time, and passes over those no longer found.
template <class F>
void ForItems(F f) {
  for (s_AlignedItem& item : align.items)
    if (const s_ED_SelItem entry = ED_SEL_Find(item.name); entry.entity) f(item, entry);
}

void Place(const s_ED_SelItem& entry, const s_POS_Transform& place) { ED_NOD_SetTransform(entry.Node(), place); }

bool ED_ALIGN_BoxCorners(s_NOD* nod, c_Vector3 corners[8]) {
  s_bound box;
  if (!ED_NOD_GetOwnBox(nod, &box)) return false;
  ED_ENT_GetBoxCorners(&box, nod, corners);
  return true;
}

bool ED_ALIGN_EntityBoxCorners(const s_ED_SelItem& entry, c_Vector3 corners[8]) {
  s_bound box;
  if (!ED_SEL_GetBox({entry.entity, nullptr}, &box)) return false;
  ED_ENT_GetBoxCorners(&box, entry.Node(), corners);
  return true;
}

// What has no extent has only its pivot.
c_Vector3 ReferencePoint(const s_ED_SelItem& entry, u32 which) {
  // Takes the node's own box first, then that of its entity, and the pivot if neither has one.
  c_Vector3 corners[8];
  if (which == ALIGN_PIVOT ||
      !(ED_ALIGN_BoxCorners(entry.Node(), corners) || ED_ALIGN_EntityBoxCorners(entry, corners)))
    return ED_NOD_WorldPos(entry.Node());
  c_Vector3 low = corners[0], high = corners[0], sum;
  for (const c_Vector3& corner : corners) {
    sum += corner;
    for (int i = 0; i < 3; i++) {
      low[i] = std::min(low[i], corner[i]);
      high[i] = std::max(high[i], corner[i]);
    }
  }
  // Low and high are the extremes along the world axes, so they need not be a corner of a turned
  // box. The middle is the mean of the eight corners.
  return which == ALIGN_LOW_CORNER ? low : which == ALIGN_HIGH_CORNER ? high : sum * 0.125f;
}

// Unit axes at right angles: x as given, y as near to the given one as can be.
c_Matrix Axes(c_Vector3 x, c_Vector3 y) {
  x.Normalize();
  // Removes from y its share along x: with x (1, 0, 0) and y (1, 1, 0), the products give (0, 0,
  // 1) and then (0, 1, 0).
  y = x.Cross(y).Cross(x);
  y.Normalize();
  c_Matrix axes;
  GAM_MAT_FromAxes(x, y, x.Cross(y), &axes);
  return axes;
}

c_Matrix WorldAxes(c_POS* pos) { return Axes(pos->GetWorldMatrixPtr()->Row(0), pos->GetWorldMatrixPtr()->Row(1)); }

void TurnOnto(c_POS* pos, int axis, c_Vector3 wanted) {
  c_Matrix axes = WorldAxes(pos);
  const c_Vector3 across = wanted.Cross(axes.Row(axis));
  const float sine = across.Length();
  // Parallel directions have no axis to turn about, and dividing by their sine would spoil the
  // angles.
  if (!(sine > 0)) return;
  const c_Vector3 about = across.DivBy(sine);
  // Rounding can push the sine slightly above 1, where asin gives no number.
  const float angle = -std::asin(std::min(sine, 1.0f));
  axes = Axes(ED_TurnedAbout(about, angle, axes.Row(0)), ED_TurnedAbout(about, angle, axes.Row(1)));
  c_Matrix to_parent;
  // SetRot takes angles relative to the parent, so the world axes are brought into the parent's,
  // again without its scale.
  if (pos->parent) axes.MulAssign(*GAM_MAT_Inverse(WorldAxes(pos->parent), &to_parent));
  c_Vector3 angles, unused;
  GAM_MAT_Decompose(axes, &angles.x, &angles.y, &angles.z, &unused.x, &unused.y, &unused.z, &unused.x, &unused.y,
                    &unused.z);
  pos->SetRot(angles);
}

// The host's loop stands still behind a modal dialog.
void RedrawView() {
  GAM_DoTick(true, nullptr);
  I3D_driver->Present();
}

void Preview(const s_ED_AlignSettings& settings) {
  const s_ED_SelItem target = ED_SEL_Find(align.target);
  if (!target.entity) return;
  // Every preview starts from the base, or offsets of earlier settings would add up. The target is
  // measured only after this, because it may be one of the items or hang below one.
  ForItems([](s_AlignedItem& item, const s_ED_SelItem& entry) { Place(entry, item.base); });
  const c_Vector3 point = ReferencePoint(target, settings.target_point), scale = target.Node()->pos->transform->scale;
  const c_Matrix axes = WorldAxes(target.Node()->pos);
  ForItems([&](s_AlignedItem&, const s_ED_SelItem& entry) {
    c_Vector3 offset = point - ReferencePoint(entry, settings.item_point);
    s_POS_Transform place = *entry.Node()->pos->transform;
    for (int i = 0; i < 3; i++) {
      // Cleared in world axes, before the offset is turned into the parent's: with only x ticked,
      // (4, 1, -1) becomes (4, 0, 0).
      if (!settings.position[i]) offset[i] = 0;
      if (settings.scale[i]) place.scale[i] = scale[i];
    }
    place.position += ED_NOD_OffsetInParent(entry.Node(), offset);
    Place(entry, place);
    // Comes after Place, since TurnOnto reads the node's world matrix and writes only its angles.
    for (int i = 0; i < 3; i++)
      if (settings.rotation[i]) TurnOnto(entry.Node()->pos, i, axes.Row(i));
  });
  RedrawView();
}

s_ED_AlignSettings ReadSettings(s_WND* dlg) {
  s_ED_AlignSettings settings;
  for (int i = 0; i < 3; i++) {
    settings.position[i] = IsDlgButtonChecked(dlg, POSITION_X + i);
    settings.rotation[i] = IsDlgButtonChecked(dlg, ROTATION_X + i);
    settings.scale[i] = IsDlgButtonChecked(dlg, SCALE_X + i);
  }
  for (u32 point = ALIGN_LOW_CORNER; point <= ALIGN_HIGH_CORNER; point++) {
    // Each group's buttons must have consecutive ids in the order of the points, for the id is the
    // group's first one plus the point.
    if (IsDlgButtonChecked(dlg, ITEM_POINT + point)) settings.item_point = point;
    if (IsDlgButtonChecked(dlg, TARGET_POINT + point)) settings.target_point = point;
  }
  return settings;
}

iptr ED_ALIGN_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    SetWindowText(dlg, reinterpret_cast<const char*>(l));
    for (const int first : {ITEM_POINT, TARGET_POINT}) CheckRadioButton(dlg, first, first + 3, first);
    return 1;
  }
  if (msg == WM_MOVE || msg == WM_SIZE) RedrawView();
  if (msg != WM_COMMAND) return 0;
  const u32 id = LoWord(w);
  if (id == IDOK || id == IDCANCEL) {
    // The dialog's handle serves only as a non-null argument that means keep; Cancel passes null.
    ED_ALIGN_Run(ALIGN_FINISH, id == IDOK ? dlg : nullptr);
    EndDialog(dlg, id == IDOK);
  } else {
    // Whatever other control reports, all switches are read again and shown at once.
    s_ED_AlignSettings settings = ReadSettings(dlg);
    ED_ALIGN_Run(id == KEEP ? ALIGN_KEEP : ALIGN_PREVIEW, &settings);
  }
  return 1;
}

// Gives -1 only for an empty selection; 0 stands both for a start and for an alignment already
// running.
int Start() {
  if (ED_mode.align_lock || ED_mode.mode == MODE_ALIGN) return 0;
  if (ED_selection.entries.empty()) {
    ED_TB_CheckButton(TOOL_ALIGN, false);
    return -1;
  }
  align = {};
  // Read before the mode changes, as Finish goes back to it.
  align.return_mode = ED_mode.mode;
  ED_ChangeMode(MODE_ALIGN, true);
  ED_TB_CheckButton(TOOL_SELECT, true);  // lets the other mode buttons come up
  ED_TB_CheckButton(TOOL_SELECT, false);
  ED_mode.align_lock = true;
  ED_STBAR_SetSelectionPart("Target: NOTHING!");
  return 0;
}

void TakeTarget(const s_ED_SelItem& target) {
  // Only the first target counts, and it needs a transform to align with.
  if (align.target.entity || !target.entity || !ED_NOD_HasTransform(target.Node())) return;
  for (const s_ED_SelItem& entry : ED_selection.entries) {
    if (!ED_NOD_HasTransform(entry.Node()) || !ED_NOD_MayEdit(entry.Root())) continue;
    const s_POS_Transform& place = *entry.Node()->pos->transform;
    align.items.push_back({entry.Name(), place, place});
    // Collects the old places; TellScene adds the new ones, so that one update covers both.
    align.sectors.Collect(entry.Node());
  }
  align.target = target.Name();
  std::string text = FMT_Text("Target: '%s'", target.Root()->dev_name);
  if (target.nod) text += FMT_Text(" : '%s'", target.nod->dev_name);
  ED_STBAR_SetSelectionPart(text.c_str());
  // The title is a temporary that lives until this call returns, so the dialog can read it through
  // the plain pointer.
  ED_RunDialog("#115", ED_ALIGN_DlgProc, FMT_Text("Align - [%s]", text).data());
}

// Previews go past the entity commands; one that moves by nothing brings bounds and sectors up to date.
void TellScene() {
  const s_ED_Unrecorded unrecorded;
  ForItems([](s_AlignedItem&, const s_ED_SelItem& entry) {
    ED_ent_list.Get(entry.entity)->Command(EC_MOVE_BY, entry.nod, c_Vector3());
    align.sectors.Collect(entry.Node());
    // Marked by hand, because nothing is recorded in the journal here.
    ED_scene.MarkChanged();
  });
  align.sectors.Update();
}

void Finish(bool keep) {
  if (keep)
    TellScene();
  else
    ForItems([](s_AlignedItem& item, const s_ED_SelItem& entry) { Place(entry, item.initial); });
  ED_mode.align_lock = false;
  ED_ChangeMode(align.return_mode, true);
  ED_TB_CheckButton(TOOL_ALIGN, false);
  // Comes last, since the items and the return mode are needed above. After Cancel this also drops
  // the collected sectors, which need no update.
  align = {};
  ED_STBAR_SelectionText();
}

}  // namespace

int ED_ALIGN_Run(u32 operation, void* argument) {
  if (operation == ALIGN_START) return Start();
  // Outside the align mode everything but a start is ignored. What `argument` points to depends on
  // the operation, so callers must pass the matching type.
  if (ED_mode.mode != MODE_ALIGN) return 0;
  if (operation == ALIGN_FINISH) Finish(argument != nullptr);
  if (operation == ALIGN_TARGET && argument) TakeTarget(*static_cast<const s_ED_SelItem*>(argument));
  if (operation == ALIGN_PREVIEW && argument) Preview(*static_cast<const s_ED_AlignSettings*>(argument));
  if (operation == ALIGN_KEEP)
    ForItems([](s_AlignedItem& item, const s_ED_SelItem& entry) { item.base = *entry.Node()->pos->transform; });
  return 0;
}
