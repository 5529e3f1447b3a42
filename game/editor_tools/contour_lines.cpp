// Lines of equal height over the selected objects, for whoever draws the level's map.
#include <algorithm>
#include <array>

#include "engine/core/messages.h"
#include "engine/physics/shapes.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/grid.h"
#include "game/editor_tools/tool_windows.h"
#include "game/scene/placements.h"

namespace {

constexpr bool SWITCH_COMMAND = true;
constexpr size_t MAX_VERTICES = 25000;
constexpr u32 WHITE = 0xFFFFFFFF;

using t_Triangle = std::array<c_Vector3, 3>;  // in the world, from the lowest corner to the highest

struct s_HeightRange {
  float low = 1e20f, high = -1e20f;
};

float step = 5;                 // metres
std::vector<s_I3D_VtxW> lines;  // empty = switched off

std::vector<t_Triangle> TrianglesOf(const s_NOD* nod) {
  std::vector<t_Triangle> triangles;
  if (nod->kind != NK_OBJECT || !nod->cfaces) return triangles;
  for (const c_cface& face : *nod->cfaces) {
    triangles.push_back(
        {ED_NOD_ToWorld(nod, face.v[0]), ED_NOD_ToWorld(nod, face.v[1]), ED_NOD_ToWorld(nod, face.v[2])});
    std::ranges::sort(triangles.back(), {}, &c_Vector3::z);
  }
  return triangles;
}

void ED_MAP_AddNodeHeightRange(const s_NOD* nod, s_HeightRange* range) {
  for (const s_NOD* child : nod->children) ED_MAP_AddNodeHeightRange(child, range);
  for (const auto& [low, middle, high] : TrianglesOf(nod))
    *range = {std::min(range->low, low.z), std::max(range->high, high.z)};
}

s_HeightRange ED_MAP_GetHeightRange() {
  s_HeightRange range;
  for (const s_ED_SelItem& entry : ED_selection.entries) ED_MAP_AddNodeHeightRange(entry.Node(), &range);
  return range;
}

c_Vector3 AtHeight(c_Vector3 from, c_Vector3 to, float z) {
  return from + (to - from) * ((z - from.z) / (to.z - from.z));
}

// The planes lie whole steps above the range's low end; one that only touches the triangle gives no line.
void Cut(const t_Triangle& triangle, const s_HeightRange& range) {
  const auto& [low, middle, high] = triangle;
  const double base = range.low, first = std::floor((low.z - base) / step) + 1;
  // Counted, because far out a step no longer changes the height.
  for (size_t plane = 0; plane < MAX_VERTICES && lines.size() < MAX_VERTICES; plane++) {
    const float z = static_cast<float>(base + (first + plane) * step);
    if (!(z < high.z)) return;
    if (z <= low.z) continue;
    lines.push_back({AtHeight(low, high, z), WHITE});
    lines.push_back({z < middle.z ? AtHeight(low, middle, z) : AtHeight(middle, high, z), WHITE});
  }
}

void ED_MAP_CutNode(const s_NOD* nod, const s_HeightRange& range) {
  for (const s_NOD* child : nod->children) ED_MAP_CutNode(child, range);
  for (const t_Triangle& triangle : TrianglesOf(nod)) Cut(triangle, range);
}

void ED_MAP_ComputeContours() {
  const s_HeightRange range = ED_MAP_GetHeightRange();
  for (const s_ED_SelItem& entry : ED_selection.entries) ED_MAP_CutNode(entry.Node(), range);
  // Each line is drawn once more from its other end: a drawn line leaves out its last pixel.
  const std::vector<s_I3D_VtxW> cuts = lines;
  lines.insert(lines.end(), cuts.rbegin(), cuts.rend());
}

iptr ED_MAP_ContourDlgProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  constexpr int STEP = 1052;
  if (msg == WM_INITDIALOG) {
    ED_SetItemNumber(dlg, STEP, "%f", step);
    return 1;
  }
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

void ED_MAP_ForgetContourLines() { lines = {}; }

bool GAM_ED_MAP_ContourLinesManager(bool command) {
  if (command != SWITCH_COMMAND)
    ED_DrawLineList(lines);
  else if (!lines.empty())
    lines = {};
  else if (ED_RunDialog("#177", ED_MAP_ContourDlgProc) == 1)
    ED_MAP_ComputeContours();
  return false;
}
