// Lines of equal height over the selected objects, for whoever draws the level's map.
#include <algorithm>
#include <array>

#include "engine/core/messages.h"
#include "engine/physics/shapes.h"
#include "game/editor/dialog_fields.h"
#include "game/editor/grid.h"
#include "game/editor/placements.h"
#include "game/editor/small_dialogs.h"
#include "game/exports.h"
#include "game/scene/entity_list.h"

namespace {

constexpr int SWITCH_COMMAND = 1;
constexpr size_t MAX_VERTICES = 25000;
constexpr u32 WHITE = 0xFFFFFFFF;

using t_Triangle = std::array<c_Vector3, 3>;  // in the world, from the lowest corner to the highest

float step = 5;                 // metres
std::vector<s_I3D_VtxW> lines;  // empty = switched off

void CollectTriangles(const s_NOD* nod, std::vector<t_Triangle>* out) {
  for (const s_NOD* child : nod->children) CollectTriangles(child, out);
  if (nod->kind != NK_OBJECT || !nod->cfaces) return;
  for (const c_cface& face : *nod->cfaces) {
    out->push_back({ED_NOD_ToWorld(nod, face.v[0]), ED_NOD_ToWorld(nod, face.v[1]), ED_NOD_ToWorld(nod, face.v[2])});
    std::ranges::sort(out->back(), {}, &c_Vector3::z);
  }
}

c_Vector3 AtHeight(c_Vector3 from, c_Vector3 to, float z) {
  return from + (to - from) * ((z - from.z) / (to.z - from.z));
}

// The planes lie whole steps above `base`; one that only touches the triangle gives no line.
void Cut(const t_Triangle& triangle, double base) {
  const auto& [low, middle, high] = triangle;
  for (double plane = std::floor((low.z - base) / step) + 1; lines.size() < MAX_VERTICES; plane++) {
    const float z = static_cast<float>(base + plane * step);
    if (!(z < high.z)) return;
    if (z <= low.z) continue;
    lines.push_back({AtHeight(low, high, z), WHITE});
    lines.push_back({z < middle.z ? AtHeight(low, middle, z) : AtHeight(middle, high, z), WHITE});
  }
}

void ED_MAP_ComputeContours() {
  std::vector<t_Triangle> triangles;
  for (const s_ED_SelItem& entry : ED_ent_list.selection) CollectTriangles(entry.Node(), &triangles);
  float base = 1e20f;
  for (const t_Triangle& triangle : triangles) base = std::min(base, triangle[0].z);
  for (const t_Triangle& triangle : triangles) Cut(triangle, base);
  // Each once more from its other end: a drawn line leaves out its last pixel.
  const std::vector<s_I3D_VtxW> cuts = lines;
  lines.insert(lines.end(), cuts.rbegin(), cuts.rend());
}

iptr ED_MAP_ContourDlgProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  constexpr int STEP = 1052;
  if (msg == WM_INITDIALOG) return ED_SetItemNumber(dlg, STEP, "%f", step), 1;
  if (msg == WM_COMMAND && LoWord(w) == IDCANCEL) EndDialog(dlg, 0);
  if (msg != WM_COMMAND || LoWord(w) != IDOK) return 0;
  const float typed = ED_GetItemFloat(dlg, STEP);
  const bool valid = typed > 0.001f;
  if (valid)
    step = typed;
  else
    COM_message("ERROR: value not valid! Insert value greater than 0.001");
  EndDialog(dlg, valid);
  return 1;
}

}  // namespace

int GAM_ED_MAP_ContourLinesManager(int command) {
  if (command != SWITCH_COMMAND)
    ED_DrawLineList(lines);
  else if (!lines.empty())
    lines = {};
  else if (ED_RunDialog("#177", ED_MAP_ContourDlgProc) == 1)
    ED_MAP_ComputeContours();
  return 0;
}
