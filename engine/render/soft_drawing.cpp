// The drawing half of the software renderer: primitives from memory and meshes.
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "engine/core/profiler.h"
#include "engine/render/soft_driver.h"
#include "engine/render/sprites.h"

namespace {

constexpr float LIE_ON_TOP = 1.004f;  // how much nearer than the face below a mark or line counts
// Values of pull, like LIE_ON_TOP: ItemState gives the first to a mesh drawn in front of the scene
// and the second to a background.
constexpr float BEFORE_ALL = 64, BEHIND_ALL = 0;
// Scales a colour byte to 0 to 128, where 128 is neutral. Light colours in AddCorners are not
// scaled by it, so a light byte above 128 brightens the texture.
constexpr float FULL = 128.0f / 255;  // a colour byte of 255 leaves the texture as it is

// Takes the bytes from the lowest up, so blue comes first and alpha last: 0xFF804020 becomes about
// 16, 32, 64 and 128.
void SetColour(float bgra[4], u32 argb) {
  for (int i = 0; i < 4; i++) bgra[i] = static_cast<float>(argb >> (i * 8) & 255) * FULL;
}

// Calls `triangle(a, b, c)` with the corner indices of each triangle of a list, strip or fan.
template <class F>
void ForTriangles(u32 type, u32 prims, F triangle) {
  for (u32 i = 0; i < prims; i++) {
    if (type == I3D_TRIS) triangle(i * 3, i * 3 + 1, i * 3 + 2);
    // Odd triangles of a strip swap their last two corners, or they would turn the other way round
    // and be culled: i = 0 gives 0, 1, 2, and i = 1 gives 1, 3, 2.
    if (type == I3D_TRISTRIP) triangle(i, i + 1 + (i & 1), i + 2 - (i & 1));
    if (type == I3D_FAN) triangle(0, i + 1, i + 2);
  }
}

// Four triangles need 12 corners as a list but 6 as a strip or fan. An unknown type gives 0, which
// makes Draw return before it reads any memory.
u32 CountVertices(u32 type, u32 prims) {
  switch (type) {
    case I3D_LINES:
      return prims * 2;
    case I3D_LINESTRIP:
      return prims + 1;
    case I3D_TRIS:
      return prims * 3;
    case I3D_TRISTRIP:
    case I3D_FAN:
      return prims + 2;
    default:
      return 0;
  }
}

// How much farther the edges of a patch count: they lie behind its middle, but before the ground a millimetre below.
float PullBehindItself(float distance) {
  // A factor just below 1. From a distance of 150 on it follows the distance, so at 300 it is 1 -
  // 0.000001; nearer than that MOST caps it, also when the distance is 0.
  constexpr float LOWER = 0.0003f, MOST = 0.000002f;
  return 1 - std::min(LOWER / distance, MOST);
}

bool IsLine(u32 type) { return type == I3D_LINES || type == I3D_LINESTRIP; }

}  // namespace

// The common base: ScreenPrims, WorldPrims, ItemState and AddEdges start from it and then change
// what differs, so a setting added here reaches all four.
s_RasterState c_SoftDriver::State(u32 mode) const {
  s_RasterState s;
  s.blend = mode == I3D_MODE_GLOW ? e_Blend::add : e_Blend::alpha;
  s.filtered = filtered;
  s.sizes = !view.is_off[I3D_OFF_MIPMAPS];
  s.ztest = render_state[I3D_RS_ZTEST] != 0;
  s.pull = mode == I3D_MODE_GROUND ? LIE_ON_TOP : 1;
  s.once = mode == I3D_MODE_GROUND;
  if (fog.on && !view.is_off[I3D_OFF_FOG]) {
    s.fog_argb = fog.argb;
    s.fog_start = fog.start;
    // Fog from 100 to 300 gives 0.005. The lower limit keeps equal or swapped distances from
    // dividing by zero or turning the sign. Callers that want no fog set the scale back to 0.
    s.fog_scale = 1 / std::max(fog.end - fog.start, 0.01f);
  }
  return s;
}

void c_SoftDriver::Draw(const void* v, u32 prims, u32 fmt, u32 type, I3D_TEX t, u32 mode) {
  fmt &= 0x7FFFFFFF;  // the top bit only marks pictures drawn by the program itself
  const u32 n = CountVertices(type, prims);
  // From here on there is at least one vertex, which NotePlace relies on when it reads the colour
  // of the first.
  if (!v || !prims || !n) return;
  if (IsLine(type)) t = 0;
  const bool on_screen = fmt == I3D_FMT_SCREEN || fmt == I3D_FMT_SCREEN_TEX;
  if (on_screen)
    TakeScreenVertices(v, n, fmt);
  else
    TakeWorldVertices(v, n, fmt);
  // The record is made before the test of raster_on, so the log is also complete when nothing is
  // painted. For that the vertices have to be taken first, as NotePlace measures them.
  s_DrawRec& rec = log.emplace_back();
  rec.fmt = fmt;
  rec.type = type;
  rec.prims = prims;
  if (const s_SoftTexture* used = textures.Get(t)) rec.texture = used->name;
  NotePlace(on_screen, &rec);
  if (!raster_on) return;
  if (on_screen)
    ScreenPrims(screen_vtx.data(), prims, type, t, mode);
  else
    WorldPrims(world_vtx.data(), prims, type, t, mode);
}

// Brings both screen formats into screen_vtx, so that the code behind it knows a single layout.
// Vertices without a texture get 0 for both texture coordinates.
void c_SoftDriver::TakeScreenVertices(const void* v, u32 n, u32 fmt) {
  if (fmt == I3D_FMT_SCREEN_TEX) {
    const auto* textured = static_cast<const s_I3D_VtxS*>(v);
    return screen_vtx.assign(textured, textured + n);
  }
  const auto* plain = static_cast<const s_I3D_VtxSC*>(v);
  screen_vtx.resize(n);
  for (u32 i = 0; i < n; i++) screen_vtx[i] = {plain[i].x, plain[i].y, plain[i].z, 1, plain[i].argb, 0, 0};
}

// Any format but I3D_FMT_WORLD is read here as textured vertices, so a new format needs its own
// branch.
void c_SoftDriver::TakeWorldVertices(const void* v, u32 n, u32 fmt) {
  if (fmt == I3D_FMT_WORLD) {
    const auto* plain = static_cast<const s_I3D_VtxW*>(v);
    world_vtx.resize(n);
    for (u32 i = 0; i < n; i++) world_vtx[i] = {plain[i].p, plain[i].argb, 0, 0};
  } else {
    const auto* textured = static_cast<const s_I3D_VtxWT*>(v);
    world_vtx.assign(textured, textured + n);
  }
  // After this world_vtx holds places in the world, which both NotePlace and WorldPrims expect.
  // Meshes do not come through here; they bring their own matrix.
  for (s_I3D_VtxWT& p : world_vtx) GAM_MAT_TransformPoint(&p.p, p.p, world);
}

// Where the present vertices lie on the screen, and the colour of the first.
void c_SoftDriver::NotePlace(bool on_screen, s_DrawRec* rec) {
  // The box starts inside out. If no vertex lies before the camera nothing widens it, left stays
  // greater than right, and the record keeps the place it was created with.
  float left = 1e9f, top = 1e9f, right = -1e9f, bottom = -1e9f;
  const auto widen = [&](float x, float y) {
    left = std::min(left, x);
    top = std::min(top, y);
    right = std::max(right, x);
    bottom = std::max(bottom, y);
  };
  if (on_screen) {
    for (const s_I3D_VtxS& p : screen_vtx) widen(p.x, p.y);
    rec->argb = screen_vtx[0].argb;
  } else {
    float x, y;
    for (const s_I3D_VtxWT& p : world_vtx)
      if (ProjectPoint(p.p, &x, &y)) widen(x, y);
    rec->argb = world_vtx[0].argb;
  }
  if (left > right) return;
  rec->x = left;
  rec->y = top;
  rec->left = left;
  rec->top = top;
  rec->right = right;
  rec->bottom = bottom;
}

void c_SoftDriver::ScreenPrims(const s_I3D_VtxS* v, u32 prims, u32 type, I3D_TEX t, u32 mode) {
  s_RasterState s = State(mode);
  // What is given in screen coordinates is painted over the scene in the order of the calls: it
  // neither tests nor writes depth, and fog does not touch it.
  s.ztest = false;
  s.zwrite = false;
  s.fog_scale = 0;
  float scale_u = 1, scale_v = 1;
  if (s_SoftTexture* picture = textures.Get(t)) {
    s.picture = &textures.ScreenLevel(picture);
    // The level may differ in size from the texture. With 100 pixels in a level 128 wide the scale
    // is 0.78, so a u of 1 ends 100 pixels into the level.
    scale_u = static_cast<float>(picture->w) / static_cast<float>(s.picture->w);
    scale_v = static_cast<float>(picture->h) / static_cast<float>(s.picture->h);
  }
  c_Shapes& shapes = raster.Shapes();
  shapes.Use(s);
  // Turns screen units into pixels with the factors that Resize worked out.
  const auto corner = [&](const s_I3D_VtxS& p) {
    s_RasterVtx r{p.x * pixels_across, p.y * pixels_down, 1, p.u * scale_u, p.v * scale_v};
    SetColour(r.bgra, p.argb);
    return r;
  };
  if (IsLine(type)) {
    const u32 step = type == I3D_LINES ? 2 : 1;
    for (u32 i = 0; i < prims; i++) shapes.ScreenLine(corner(v[i * step]), corner(v[i * step + 1]));
    return;
  }
  // The shapes may still hold corners of earlier calls, so indices are counted from here: with 40
  // corners present, triangle 0, 1, 2 becomes 40, 41, 42.
  const u32 first = static_cast<u32>(shapes.corners.size());
  for (u32 i = 0; i < CountVertices(type, prims); i++) shapes.Add(corner(v[i]));
  ForTriangles(type, prims, [&](u32 a, u32 b, u32 c) { shapes.ScreenTriangle(first + a, first + b, first + c); });
}

void c_SoftDriver::WorldPrims(const s_I3D_VtxWT* v, u32 prims, u32 type, I3D_TEX t, u32 mode) {
  s_RasterState s = State(mode);
  s_SoftTexture* picture = textures.Get(t);
  // Has to come before has_alpha is read below, because a texture knows its alpha only once its
  // levels are made.
  if (picture) s.picture = &textures.SceneLevels(picture);
  const u32 n = CountVertices(type, prims);
  // Decides whether the primitives may hide what is drawn later. A single corner with an alpha
  // below 255 is enough to make the whole call leave the depth alone.
  bool solid = mode != I3D_MODE_GLOW && mode != I3D_MODE_GROUND && (!picture || !picture->has_alpha);
  c_Shapes& shapes = raster.Shapes();
  std::vector<s_ViewVtx>& corners = shapes.scratch;
  // Cut to exactly n, since the whole vector is added below; AddCorners lets it grow and passes
  // the count instead.
  corners.resize(n);
  for (u32 i = 0; i < n; i++) {
    corners[i].p = shapes.view.ToView(v[i].p);
    corners[i].u = v[i].u;
    corners[i].v = v[i].v;
    SetColour(corners[i].bgra, v[i].argb);
    solid = solid && v[i].argb >> 24 == 255;
  }
  const u32 first = shapes.Add(corners);
  s.zwrite = solid && render_state[I3D_RS_ZWRITE];
  if (IsLine(type)) s.pull = LIE_ON_TOP;
  shapes.Use(s);
  if (IsLine(type)) {
    const u32 step = type == I3D_LINES ? 2 : 1;
    for (u32 i = 0; i < prims; i++) shapes.Line(corners[i * step], corners[i * step + 1]);
    return;
  }
  ForTriangles(type, prims, [&](u32 a, u32 b, u32 c) { shapes.Triangle(corners.data(), first, a, b, c); });
}

// Soot: darkest in the middle of the map, gone at its edge.
void c_SoftDriver::DrawMappedFaces(const s_I3D_VtxMap* v, u32 faces) {
  // Goes through Draw, so the soot is logged too and the matrix of SetWorld applies to its
  // corners.
  std::vector<s_I3D_VtxWT> soot(size_t{faces} * 3);
  for (size_t i = 0; i < soot.size(); i++) soot[i] = {v[i].p, v[i].argb, v[i].u, v[i].v};
  Draw(soot.data(), faces, I3D_FMT_WORLD_TEX, I3D_TRIS, SPR_Get(this, e_Sprite::soot), I3D_MODE_GROUND);
}

void c_SoftDriver::DrawMeshes(u32 count, const std::function<s_I3D_MeshDraw(u32)>& get, u32 largest) {
  if (!IsPainting()) return;
  constexpr u32 WORTH_SHARING = 8, PARTS_FOR_EACH = 4;  // some meshes take longer than others
  if (count < WORTH_SHARING) {
    for (u32 i = 0; i < count; i++) AddMesh(get(i), &raster.Shapes());
    return;
  }
  // With 4 cores, 100 meshes make 16 parts and 10 meshes make 10, so no part is empty.
  const u32 parts = std::min(count, raster.Cores() * PARTS_FOR_EACH);
  // For mesh 50 of 100 in 16 parts this is 815 / 100 = 8, and part 8 holds the meshes 50 to 55.
  const u32 longest = ((largest + 1) * parts - 1) / count;  // the part that the largest one falls into
  raster.MakeShapes(parts, longest, [&](u32 part, c_Shapes& shapes) {
    // The end of a part is computed just like the start of the next, so no mesh is missed or drawn
    // twice. The products are 64 bits wide to keep large counts from overflowing.
    const u32 end = static_cast<u32>(u64{count} * (part + 1) / parts);
    for (u32 i = static_cast<u32>(u64{count} * part / parts); i < end; i++) AddMesh(get(i), &shapes);
  });
}

void c_SoftDriver::AddMesh(const s_I3D_MeshDraw& draw, c_Shapes* out) {
  if (!draw.mesh || !draw.world || !draw.alpha) return;
  const c_PROF3_SharedScope measured(PROF_DRAW_OBJECT);
  c_Matrix to_view;
  draw.world->Mul(out->view.matrix, &to_view);
  const float far_z = out->view.far_z;
  // The view belongs to the shapes and serves later meshes as well, so the old distance is put
  // back at the end. Don't return between the two.
  if (draw.background) out->view.far_z = FLT_MAX;  // the sky shows however short the view is
  const u32* light = draw.light;
  for (size_t i = 0; i < draw.mesh->items.size(); i++) {
    const s_I3D_Item& item = draw.mesh->items[i];
    // Textures given with the draw replace those of the materials, by the item's index; 0 means
    // none.
    const I3D_TEX t = draw.tex ? draw.tex[i] : item.mat ? item.mat->tex[0] : 0;
    if (draw.items & (IsSeeThrough(t) ? I3D_ITEMS_SEE_THROUGH : I3D_ITEMS_SOLID))
      AddItem(item, to_view, light, draw, t, out);
    // The light is one array for all items in order, so it also moves on past items left out of
    // this pass. If the first has 100 vertices, the second starts at light[100].
    if (light) light += item.pos.size();
  }
  out->view.far_z = far_z;
}

// Leaves painted on a flat card would show as a line of smeared colours.
static bool IsSeenFromItsEdge(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c) {
  // The eye is at the origin, so the sine is the distance of the eye from the plane divided by
  // that to the nearest corner. A plane 0.4 away with a corner at 10 gives 0.04, and the triangle
  // is dropped. Both sides are squared to save the roots.
  constexpr float LEAST = 0.05f;  // sine of the angle at the nearest corner
  const c_Vector3 across = (b - a).Cross(c - a);
  const float height = across.Dot(a), nearest2 = std::min({a.Dot(a), b.Dot(b), c.Dot(c)});
  return height * height < LEAST * LEAST * across.Dot(across) * nearest2;
}

s_RasterState c_SoftDriver::ItemState(const s_I3D_MeshDraw& draw, const s_SoftTexture* picture) const {
  s_RasterState s = State(I3D_MODE_PLAIN);
  const bool see_through = draw.alpha < 255 || (picture && picture->has_soft_alpha);
  s.blend = see_through || draw.patch == e_I3D_Patch::edges ? e_Blend::alpha : e_Blend::none;
  // Alpha that is not blended cuts holes instead, and then depth can still be written.
  s.cutout = picture && picture->has_alpha && s.blend == e_Blend::none;
  s.no_edges = draw.patch == e_I3D_Patch::middle;
  if (draw.patch == e_I3D_Patch::edges) s.pull = PullBehindItself(draw.world->Row(3).Dist(camera.pos));
  s.cull = !see_through;  // water is also seen from below; leaves bring their own back sides
  s.zwrite = !see_through && !draw.background;
  if (draw.background || draw.in_front) s.fog_scale = 0;
  if (draw.in_front) s.pull = BEFORE_ALL;
  // Comes after in_front, so a mesh with both flags counts as background. The depth test is on
  // here whatever the render state says.
  if (draw.background) {
    s.ztest = true;
    s.pull = BEHIND_ALL;
  }
  return s;
}

// Answers whether the texture repeats.
bool c_SoftDriver::AddCorners(const s_I3D_Item& item, const c_Matrix& to_view, const u32* light,
                              const s_I3D_MeshDraw& draw, bool has_picture, c_Shapes* out) {
  const c_PROF3_SharedScope measured(PROF_DRAW_STREAMS);
  const float shift_v = item.mat && item.mat->flags & I3D_MAT_SCROLL && item.mat->scroll ? item.mat->scroll[1] : 0;
  const float plain = has_picture ? 1 : 0.7f;  // grey without a picture
  const size_t n = item.pos.size();
  // A list too short for all vertices is not used at all, and they get 0 instead of values read
  // past its end.
  const bool has_uv = has_picture && item.uv[0].size() >= n * 2;
  std::vector<s_ViewVtx>& corners = out->scratch;
  // The vector only grows, so entries from n on are left over from earlier items. Hence Add gets
  // the count, and AddItem checks indices against the item.
  if (corners.size() < n) corners.resize(n);
  const c_Vector3 r0 = to_view.Row(0), r1 = to_view.Row(1), r2 = to_view.Row(2), r3 = to_view.Row(3);
  // A sky lies beyond the far plane. Drawn nearer and smaller it looks the same, and it has no depth.
  constexpr float FARTHEST_SKY = 2000;
  float least = 0, most = 1;  // of the places in the texture
  const float nearer = draw.background ? std::min(out->view.far_z / FARTHEST_SKY, 1.0f) : 1;
  for (size_t i = 0; i < n; i++) {
    s_ViewVtx& v = corners[i];
    const c_Vector3 p = item.pos[i];
    v.p = (r0 * p.x + r1 * p.y + r2 * p.z + r3) * nearer;
    v.u = has_uv ? item.uv[0][i * 2] : 0;
    v.v = has_uv ? item.uv[0][i * 2 + 1] + shift_v : 0;
    least = std::min({least, v.u, v.v});
    most = std::max({most, v.u, v.v});
    // Without light the grey of 128 leaves the texture as it is.
    const u32 lit = light ? light[i] : 0xFF808080;
    for (int k = 0; k < 3; k++) v.bgra[k] = static_cast<float>(lit >> (k * 8) & 255) * plain;
    v.bgra[3] = static_cast<float>(draw.alpha) * FULL;
  }
  out->Add({corners.data(), n});
  constexpr float ROUNDING = 0.001f;
  // The range starts as 0 to 1, so only places outside it matter: 1.0005 still passes as rounding,
  // 1.2 repeats.
  return least < -ROUNDING || most > 1 + ROUNDING;
}

void c_SoftDriver::AddItem(const s_I3D_Item& item, const c_Matrix& to_view, const u32* light,
                           const s_I3D_MeshDraw& draw, I3D_TEX t, c_Shapes* out) {
  const auto measured = [](e_PROF_Section section, auto step) {
    const c_PROF3_SharedScope scope(section);
    step();
  };
  s_SoftTexture* picture = nullptr;
  const s_TexLevels* levels = nullptr;
  measured(PROF_DRAW_TEXTURES, [&] {
    picture = textures.Get(t);
    // Levels stay null without coordinates or with textures switched off. The picture still
    // decides about blending, and its alpha is known because AddMesh has asked IsSeeThrough
    // before.
    if (picture && !item.uv[0].empty() && !view.is_off[I3D_OFF_TEXTURE]) levels = &textures.SceneLevels(picture);
  });
  s_RasterState s;
  measured(PROF_DRAW_FLAGS, [&] {
    s = ItemState(draw, picture);
    s.picture = levels;
  });
  // Has to be read before AddCorners, which appends the item's corners from this index on.
  const u32 first = static_cast<u32>(out->corners.size());
  // AddCorners must stay on the left of the ||, since it has to run whatever the answer. Only
  // cutouts that keep within their texture do not repeat.
  s.repeats = AddCorners(item, to_view, light, draw, levels != nullptr, out) || !s.cutout;
  out->Use(s);
  if (view.draw_mode == 1) return AddEdges(item, out);
  // A mirrored object turns its front sides around.
  const bool mirrored = to_view.Row(0).Cross(to_view.Row(1)).Dot(to_view.Row(2)) > 0;
  measured(PROF_DRAW_PRIMITIVES, [&] {
    const size_t n = item.pos.size();
    const std::vector<s_ViewVtx>& corners = out->scratch;
    for (size_t i = 0; i + 2 < item.idx.size(); i += 3) {
      const u16 a = item.idx[i], b = item.idx[i + 1], c = item.idx[i + 2];
      if (a >= n || b >= n || c >= n) continue;
      if (s.cutout && IsSeenFromItsEdge(corners[a].p, corners[b].p, corners[c].p)) continue;
      // Swapping two corners turns the triangles of a mirrored object back, so that culling drops
      // the right sides.
      out->Triangle(corners.data(), first, a, mirrored ? c : b, mirrored ? b : c);
    }
  });
  if (view.draw_mode == 2) AddEdges(item, out);
}

// Works on the corners that AddCorners left in scratch, so nothing may refill it in between.
void c_SoftDriver::AddEdges(const s_I3D_Item& item, c_Shapes* out) const {
  s_RasterState s = State(I3D_MODE_PLAIN);
  s.pull = LIE_ON_TOP;
  out->Use(s);
  const std::vector<s_ViewVtx>& corners = out->scratch;
  for (size_t i = 0; i + 2 < item.idx.size(); i += 3)
    for (size_t k = 0; k < 3; k++) {
      const u16 a = item.idx[i + k], b = item.idx[i + (k + 1) % 3];
      // Neighbouring triangles usually run along a shared edge in opposite directions, so a < b
      // draws it once. The third edge is drawn regardless: of 5, 2, 7 the edge 5-2 is left out,
      // 2-7 and 7-5 are drawn.
      if (a < item.pos.size() && b < item.pos.size() && (a < b || k == 2)) out->Line(corners[a], corners[b]);
    }
}
