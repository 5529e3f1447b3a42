/*
 * Gathers the single steps of a move, turn or scaling of the selection into one journal record.
 * ED_TRANSFORM_AddOperation changes the selection at once and adds the step to `pending`; a step
 * of another type, or another selection serial, first closes what is pending.
 * ED_TRANSFORM_RecordOperation hands the total to the journal or, if the steps cancel out, puts
 * the nodes back as they stood. Whoever ends a gesture has to call it, or the steps stay pending.
 */
#include "game/editor/selection/transform_operation.h"

#include <utility>

#include "engine/core/messages.h"
#include "engine/physics/rotation.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/file/scene_file.h"

namespace {

// Holds a name and not a pointer; the node is looked up again when its stand is put back.
struct s_Before {
  s_NodRef name;
  s_ED_Stand stand;
};
struct s_ED_TransformOp {
  s_ED_JournalRecord record;  // type 0 = nothing is pending
  u32 selection = 0;          // its serial
  std::vector<s_Before> nodes{};
} pending;

// The total before the first step: factors multiply from 1, all other types add from 0.
c_Vector3 Neutral(u32 type) { return type == JT_SEL_MULT_SCALE ? c_Vector3(1, 1, 1) : c_Vector3(); }

void Begin(u32 type, c_Vector3 pivot) {
  // Entries are dropped before the stands are noted and the serial is read, so that both describe
  // the selection which the steps will really change.
  ED_SEL_DropUnplaceable();
  if (type == JT_SEL_MULT_SCALE) ED_SEL_DropVariantEntries();
  std::vector<s_Before> nodes;
  for (const s_ED_SelItem& entry : ED_SEL_GetMovable()) nodes.push_back({entry.Name(), ED_NOD_GetStand(entry.Node())});
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (entry.nod && !ED_SCN2_KeepsPart(entry.nod->kind))
      OSI_Set("'%s' stands where its model's file has it.", entry.nod->dev_name);
  pending = {{.type = type, .vector = Neutral(type), .pivot = pivot}, ED_selection_serial, nodes};
}

void ChangeSelection(u32 type, c_Vector3 by, c_Vector3 pivot) {
  // Lives until the function returns and so covers the whole change; the journal gets the total
  // later instead of each step.
  const s_ED_Unrecorded unrecorded;
  switch (type) {
    case JT_SEL_MOVE:
      return ED_selection.SelMoveBy(by);
    case JT_SEL_ROTATE:
      return ED_selection.SelRotateBy(by);
    case JT_SEL_MULT_SCALE:
      return ED_selection.SelMultScale(by);
    case JT_SEL_WORLD_ROT:
      return ED_selection.SelChangeWorldRot(by);
    case JT_SEL_LOCAL_ROT:
      return ED_selection.SelChangeLocalRot(by);
    case JT_SEL_ROTATE_AROUND:
      return ED_selection.SelRotateAround({pivot, by});
    case JT_SEL_ROTATE_AROUND_LOCAL:
      return ED_selection.SelRotateAroundLocal({pivot, by});
  }
}

}  // namespace

void ED_TRANSFORM_AddOperation(u32 type, c_Vector3 by, c_Vector3 pivot) {
  if (type != pending.record.type || pending.selection != ED_selection_serial) {
    ED_TRANSFORM_RecordOperation();
    Begin(type, pivot);
  }
  c_Vector3& whole = pending.record.vector;
  // Moves of 1 and 2 along x total 3; scalings by 2 and 1.5 total 3 as well, but as a product.
  whole = type == JT_SEL_MULT_SCALE ? Times(whole, by) : whole + by;
  // Uses the pivot noted by Begin. One that is passed with a later step of the same operation has
  // no effect.
  ChangeSelection(type, by, pending.record.pivot);
}

bool ED_TRANSFORM_IsUnderWay() { return pending.record.type; }

void ED_TRANSFORM_RecordOperation() {
  constexpr float NOTHING = 1e-7f;
  // Empties `pending` before anything else runs, so that a call from within the journal finds
  // nothing to record a second time.
  const auto [record, selection, nodes] = std::exchange(pending, {});
  if (nodes.empty()) return;
  // Moves by 5 and by -5 end here as zero, scalings by 2 and by 0.5 as one. No record is made
  // then, and the noted stands are restored exactly.
  if (!GAM_VEC_IsNear(record.vector, Neutral(record.type), NOTHING)) {
    ED_scene.Add(record);
    return;
  }
  // What rounding has left of a way there and back.
  for (const auto& [name, stand] : nodes)
    if (s_NOD* nod = ED_SEL_Find(name).Node()) ED_NOD_SetStand(nod, stand);
}
