// Line figures and translucent shapes for what has no look of its own.
#include <algorithm>
#include <cmath>

#include "engine/render/scene_draw.h"
#include "engine/render/scene_view.h"
#include "engine/render/spanned_width.h"
#include "engine/scene/node.h"

namespace {

using t_Vertices = std::vector<s_I3D_VtxW>;

u32 Opaque(u32 argb) { return argb | 0xFF000000; }
// A colour with no alpha is taken as opaque: 0x00C0C0 becomes 0xFF00C0C0, while 0x66FF60C0 stays
// as it is.
u32 Visible(u32 argb) { return argb >> 24 ? argb : Opaque(argb); }

void DrawLines(const t_Vertices& v) {
  if (I3D_driver && !v.empty())
    I3D_driver->Draw(v.data(), static_cast<u32>(v.size() / 2), I3D_FMT_WORLD, I3D_LINES, 0, I3D_MODE_PLAIN);
}
void DrawTriangles(const t_Vertices& v) {
  if (I3D_driver && !v.empty())
    I3D_driver->Draw(v.data(), static_cast<u32>(v.size() / 3), I3D_FMT_WORLD, I3D_TRIS, 0, I3D_MODE_PLAIN);
}

// Figures whose points are already in world space pass a null matrix, so the transform must take
// null as no change.
c_Vector3 Place(const c_Matrix* m, c_Vector3 p) {
  GAM_MAT_TransformPointSafe(&p, p, m);
  return p;
}

void AddLine(t_Vertices* out, const c_Matrix* m, c_Vector3 a, c_Vector3 b, u32 argb) {
  out->push_back({Place(m, a), argb});
  out->push_back({Place(m, b), argb});
}

void AddBoxEdges(t_Vertices* out, const c_Matrix* m, const s_bound& b, u32 argb) {
  // Corner numbers are three bits, one per axis, and an edge joins two corners that differ in one
  // bit. Starting only where that bit is clear gives each of the 12 edges once: corner 0 starts
  // three, corner 7 none.
  for (int i = 0; i < 8; i++)
    for (int axis = 1; axis <= 4; axis *= 2)
      if (!(i & axis)) AddLine(out, m, BoxCorner(b, i), BoxCorner(b, i | axis), argb);
}

void AddBoxSides(t_Vertices* out, const c_Matrix* m, const s_bound& b, u32 argb) {
  // Corners run around the rim of a side, each one bit from the next, so that 0, 1, 2 and 0, 2, 3
  // split it into two triangles without overlap.
  static constexpr u8 SIDES[6][4] = {{0, 1, 3, 2}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                     {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 3, 7, 5}};
  for (const u8* side : SIDES)
    for (int i : {0, 1, 2, 0, 2, 3}) out->push_back({Place(m, BoxCorner(b, side[i])), argb});
}

// False beside the view and where it would be a mere dot: levels have thousands of marks.
bool Shows(const c_Matrix* m, float reach) {
  constexpr float LEAST = 1;  // pixels from its middle
  if (!m || !I3D_driver) return true;
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  const float width = static_cast<float>(I3D_driver->ScreenWidth()),
              height = static_cast<float>(I3D_driver->ScreenHeight());
  const float pixels = I3D_SpannedWidth(width, height) / 2 / std::tan(camera.fov / 2);  // of a metre, a metre away
  // Tangent of the angle between the middle of the view and a corner of the screen; the view is
  // treated as a round cone through the corners.
  const float corner = std::hypot(width, height) / 2 / pixels;
  const c_Vector3 way = m->Row(3) - camera.pos;
  // Rounding can push the difference just below zero for a point on the axis, and the root of that
  // would be NaN.
  const float depth = way.Dot(camera.dir), aside = std::sqrt(std::max(way.Length2() - depth * depth, 0.0f));
  reach *= std::max({m->Row(0).Length(), m->Row(1).Length(), m->Row(2).Length()});
  // Drops what lies wholly behind, outside the widened cone, or too small. With 500 pixels for a
  // metre at one metre, a reach of 0.3 gives 150, so the figure is dropped from 150 metres on. The
  // margin reach * (1 + corner) is never less than the exact reach * sqrt(1 + corner * corner), so
  // the cone test errs towards drawing.
  return depth > -reach && aside < std::max(depth, 0.0f) * corner + reach * (1 + corner) &&
         reach * pixels > depth * LEAST;
}

const c_Matrix* WorldOf(c_POS* pos) { return pos ? pos->GetWorldMatrixPtr() : nullptr; }

}  // namespace

void REN_Bbox_Render(const s_bound* b, const c_POS* pos, u32 argb, bool turned) {
  if (!b) return;
  c_Matrix m;
  if (pos)
    m = *const_cast<c_POS*>(pos)->GetWorldMatrixPtr();
  else
    m.SetIdentity();
  s_bound box = *b;
  if (turned) {  // stands on its edge: turned an eighth around its own middle
    const c_Vector3 mid{(b->min_x + b->max_x) * 0.5f, (b->min_y + b->max_y) * 0.5f, 0};
    c_Matrix turn;
    GAM_MAT_RotationZ(&turn, PI / 4);
    // Adds the shift that brings the middle back to where it was, so the turn is around the middle
    // and not around the origin. It goes in front of m, in the box's own frame.
    turn.SetRow(3, mid - GAM_MAT_TransformVector(mid, turn));
    turn.MulAssign(m);
    m = turn;
  }
  t_Vertices lines;
  AddBoxEdges(&lines, &m, box, Visible(argb));
  DrawLines(lines);
}

// Climbs from the node to its root and links each pair that has positions on both ends; a pair
// without them is skipped, but the climb goes on.
void BES_RenderNOD_HIE(s_NOD* nod) {
  t_Vertices lines;
  for (; nod && nod->parent; nod = nod->parent)
    if (nod->pos && nod->parent->pos)
      AddLine(&lines, nullptr, REN_WorldMatrix(nod).Row(3), REN_WorldMatrix(nod->parent).Row(3), 0xFFFFFF00);
  DrawLines(lines);
}

void BES_DoRenderDummy(c_POS* pos, u32 argb, float size, u32 solid) {
  const float half = size * 0.5f;
  const s_bound box{-half, half, -half, half, -half, half};
  const c_Matrix* m = WorldOf(pos);
  // The axis lines reach size from the middle and the box corners about 0.87 of it, so size bounds
  // the whole figure.
  if (!Shows(m, size)) return;
  t_Vertices lines, sides;
  AddBoxEdges(&lines, m, box, Opaque(argb));
  for (int axis = 0; axis < 3; axis++) {
    c_Vector3 a, b;
    a[axis] = -size;
    b[axis] = size;
    AddLine(&lines, m, a, b, Opaque(argb));
  }
  if (solid) AddBoxSides(&sides, m, box, argb >> 24 ? argb : argb | 0x66000000);
  DrawTriangles(sides);
  DrawLines(lines);
}

void BES_DoRenderLvlCamera(c_POS* pos, u32 argb, float size) {
  const c_Matrix* m = WorldOf(pos);
  const float s = size * 0.5f;
  const s_bound body{-s * 0.4f, s * 0.4f, -s, 0, -s * 0.4f, s * 0.4f};
  t_Vertices lines, sides;
  AddBoxEdges(&lines, m, body, Opaque(argb));
  const c_Vector3 lens[4] = {{-s, s, -s * 0.75f}, {s, s, -s * 0.75f}, {s, s, s * 0.75f}, {-s, s, s * 0.75f}};
  for (int i = 0; i < 4; i++) {
    AddLine(&lines, m, {0, 0, 0}, lens[i], Opaque(argb));
    AddLine(&lines, m, lens[i], lens[(i + 1) % 4], Opaque(argb));
  }
  AddBoxSides(&sides, m, body, Visible(argb));
  DrawTriangles(sides);
  DrawLines(lines);
}

void BES_DoRenderNorthstar(c_POS* pos, u32 argb, float size) {
  const c_Matrix* m = WorldOf(pos);
  // Both x and y change sign, which is a half turn and not a mirror image, so the letter still
  // reads right.
  const float s = -size;  // north lies along the marker's -y
  static constexpr c_Vector3 ARROW[] = {{0, 1, 0}, {0.25f, 0, 0}, {0, -0.3f, 0}, {-0.25f, 0, 0}, {0, 1, 0}};
  static constexpr c_Vector3 LETTER[] = {{-0.12f, 1.1f, 0}, {-0.12f, 1.5f, 0}, {0.12f, 1.1f, 0}, {0.12f, 1.5f, 0}};
  t_Vertices lines, sides;
  for (int i = 0; i < 4; i++) AddLine(&lines, m, ARROW[i] * s, ARROW[i + 1] * s, Opaque(argb));
  for (int i = 0; i < 3; i++) AddLine(&lines, m, LETTER[i] * s, LETTER[i + 1] * s, Opaque(argb));
  for (int i : {0, 1, 2, 0, 2, 3}) sides.push_back({Place(m, ARROW[i] * s), Visible(argb)});
  DrawTriangles(sides);
  DrawLines(lines);
}

void COM_RenderSphere(const s_sphere* sphere, u32 segments, const c_Matrix* m, u32 argb) {
  if (!sphere) return;
  // With 8 segments there are 4 rings of 45 degrees and 8 steps of 45; the lower limit keeps n / 2
  // and n / 4 above zero, both of which are divisors below.
  const u32 n = std::clamp(segments, 4u, 48u);
  const auto point = [&](u32 ring, u32 step) {
    const float down = PI * static_cast<float>(ring) / static_cast<float>(n / 2);
    const float around = TWO_PI * static_cast<float>(step) / static_cast<float>(n);
    const c_Vector3 dir{std::sin(down) * std::cos(around), std::sin(down) * std::sin(around), std::cos(down)};
    return Place(m, sphere->center + dir * sphere->radius);
  };
  t_Vertices lines, sides;
  for (u32 ring = 0; ring < n / 2; ring++)
    for (u32 step = 0; step < n; step++) {
      const c_Vector3 a = point(ring, step), b = point(ring, step + 1), c = point(ring + 1, step + 1),
                      d = point(ring + 1, step);
      for (const c_Vector3& p : {a, b, c, a, c, d}) sides.push_back({p, Visible(argb)});
      if (ring == n / 4) AddLine(&lines, nullptr, a, b, Opaque(argb));
      if (step % std::max(n / 4, 1u) == 0) AddLine(&lines, nullptr, a, d, Opaque(argb));
    }
  DrawTriangles(sides);
  DrawLines(lines);
}

void REN_DrawHelperFigure(s_NOD* nod) {
  switch (nod->kind) {
    case NK_DUMMY:
      return BES_DoRenderDummy(nod->pos, 0x55FFFFFF, std::max(nod->radius, 0.1f), 0);
    case NK_LIGHT: {
      // The centre is already in world space, hence the null matrix in the call below.
      const s_sphere bulb{REN_WorldMatrix(nod).Row(3), 0.15f};
      return COM_RenderSphere(&bulb, 8, nullptr, 0xCCFFE060);
    }
    case NK_EVENT:
      return BES_DoRenderDummy(nod->pos, 0x66FF60C0, 0.3f, 1);
    case NK_WAYPOINT:
      return BES_DoRenderDummy(nod->pos, 0x6660C0FF, 0.3f, 1);
    case NK_SCRIPT_HELPER:
      return BES_DoRenderDummy(nod->pos, 0x66FF8888, 0.4f, 1);
    case NK_ITEM:
      return BES_DoRenderDummy(nod->pos, 0x6680FF80, 0.3f, 1);
    default:
      if (!nod->mesh) return;  // the world's own sector has no walls
      const c_Vector3 lo = nod->mesh->min, hi = nod->mesh->max;
      const s_bound box{lo.x, hi.x, lo.y, hi.y, lo.z, hi.z};
      REN_Bbox_Render(&box, nod->pos, nod->kind == NK_OCCLUDER ? 0xFFFF8000 : 0xFF00C0C0, false);
  }
}
