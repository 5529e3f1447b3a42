/*
 * Renders a small picture of a model in software, for files whose stored picture is of a single
 * colour. ED_PaintModel loads the model and lets Gather turn each visible mesh into lit triangles
 * in view space. Fit then scales them to pixels, and Paint fills them one by one against a depth
 * buffer. Corners therefore change their meaning on the way: x and y are view units until Fit has
 * run and pixels afterwards, while z stays the distance ahead.
 */
#include "game/editor/dialogs/model_picture.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <memory>
#include <vector>

#include "engine/render/i3d_driver.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "game/scene/nodes.h"
#include "game/scene/placements.h"

namespace {

constexpr u32 SIDE = 128;
constexpr float MARGIN = 4;
// Alpha limits: a pixel below OPAQUE is not painted, and a texture with no pixel at or above SOLID
// counts as a shadow.
constexpr u32 OPAQUE = 128, SOLID = 240;    // of a texture
constexpr u8 BACKGROUND[3] = {58, 54, 52};  // blue first

// Looked at from the front, from the right and a little from above.
const c_Vector3 AHEAD = [] {
  c_Vector3 v(-0.55f, 0.8f, -0.4f);
  v.Normalize();
  return v;
}();
// AHEAD, RIGHT and UP are built from one another and must stay in this order, as constants of one
// file are initialised from top to bottom.
const c_Vector3 RIGHT = [] {
  c_Vector3 v = AHEAD.Cross({0, 0, 1});
  v.Normalize();
  return v;
}();
// Needs no normalizing, since both factors have length 1 and are perpendicular.
const c_Vector3 UP = RIGHT.Cross(AHEAD);

struct s_Corner {
  c_Vector3 at;  // to the right, up and ahead; later in pixels from the upper left corner
  float u = 0, v = 0;
};
struct s_Triangle {
  s_Corner corner[3];
  u32 texture = 0;
  float light = 1;
};

// Without a texture, or when the lock gives nothing, pixels stays null: At then returns a plain
// light grey and IsShadow is false.
struct s_Texture {
  const u32* pixels = nullptr;
  u32 w = 1, h = 1;

  explicit s_Texture(u32 texture) {
    s_I3D_Lock lock;
    lock.tex = texture;
    pixels = texture ? static_cast<const u32*>(I3D_driver->LockTexture(&lock)) : nullptr;
    if (pixels) I3D_driver->TextureSize(texture, &w, &h);
  }
  // Soft shadows on the ground would make all else small.
  bool IsShadow() const {
    return pixels && std::all_of(pixels, pixels + size_t{w} * h, [](u32 argb) { return argb >> 24 < SOLID; });
  }
  u32 At(float u, float v) const {
    // The check for finite values has to come first, because casting such a float to an integer is
    // undefined.
    if (!pixels || !std::isfinite(u) || !std::isfinite(v)) return 0xFFB0B0B0;
    const auto place = [](float share, u32 size) {
      // Repeats the texture: -0.25 becomes 0.75, which is column 96 of 128. A tiny negative share
      // can round up to exactly 1, and the min keeps that inside the last column.
      return std::min(static_cast<u32>((share - std::floor(share)) * static_cast<float>(size)), size - 1);
    };
    return pixels[size_t{place(v, h)} * w + place(u, w)];
  }
};

// Climbs the whole chain of parents, so a node deep inside a farther level is left out too, not
// just the direct child of the NK_LOD node.
bool IsForAfar(const s_NOD* nod) {  // another level of detail than the first
  for (; nod->parent; nod = nod->parent)
    if (nod->parent->kind == NK_LOD && nod->parent->children[0] != nod) return true;
  return false;
}

void Gather(s_NOD* nod, std::vector<s_Triangle>* out) {
  if (nod->flags & (NF_NOT_RENDERED | NF_HIERARCHY_OFF | NF_STAGE_SLEEPS) || IsForAfar(nod)) return;
  if (nod->kind != NK_OBJECT || !nod->obj || !nod->mesh || nod->obj->kind == I3D_OBJ_MEMBER) return;
  const c_Matrix world = ED_NOD_WorldMatrix(nod);
  for (const s_I3D_Item& item : nod->mesh->items) {
    if (item.mat && s_Texture(item.mat->tex[0]).IsShadow()) continue;
    // An incomplete triple at the end of the indices is ignored.
    for (size_t first = 0; first + 2 < item.idx.size(); first += 3) {
      s_Triangle triangle;
      triangle.texture = item.mat ? item.mat->tex[0] : 0;
      c_Vector3 at[3];
      for (int i = 0; i < 3; i++) {
        const size_t vertex = item.idx[first + i];
        GAM_MAT_TransformPoint(&at[i], item.pos[vertex], world);
        s_Corner& corner = triangle.corner[i];
        // Projects onto the three view axes, so a smaller z means nearer to the viewer.
        corner.at = {at[i].Dot(RIGHT), at[i].Dot(UP), at[i].Dot(AHEAD)};
        // Coordinates lie in pairs, so vertex 5 needs entries 10 and 11; a vertex without its pair
        // keeps 0, 0.
        if (item.uv[0].size() > vertex * 2 + 1) {
          corner.u = item.uv[0][vertex * 2];
          corner.v = item.uv[0][vertex * 2 + 1];
        }
      }
      c_Vector3 normal = (at[1] - at[0]).Cross(at[2] - at[0]);
      // A triangle without area has no direction, and normalizing it would divide by zero.
      if (normal.Length() == 0) continue;
      normal.Normalize();
      // Brightness depends on the world normal alone: straight up gives 1, towards negative y 0.9,
      // towards positive y 0.75 and straight down 0.5.
      triangle.light = 0.75f + 0.25f * (normal.z - 0.6f * normal.y * (normal.y < 0 ? 1.0f : 0.0f));
      out->push_back(triangle);
    }
  }
}

// Makes the triangles as large as fits.
void Fit(std::vector<s_Triangle>* triangles) {
  float low[2] = {FLT_MAX, FLT_MAX}, high[2] = {-FLT_MAX, -FLT_MAX};
  for (const s_Triangle& triangle : *triangles)
    for (const s_Corner& corner : triangle.corner)
      for (int i = 0; i < 2; i++) {
        low[i] = std::min(low[i], corner.at[i]);
        high[i] = std::max(high[i], corner.at[i]);
      }
  // One scale for both axes keeps the proportions. A model 2 wide and 1 high gets 120 / 2 = 60 and
  // fills 120 x 60 pixels around the centre. The 1e-6 avoids dividing by zero when all corners
  // coincide.
  const float widest = std::max({high[0] - low[0], high[1] - low[1], 1e-6f}), scale = (SIDE - 2 * MARGIN) / widest;
  for (s_Triangle& triangle : *triangles)
    for (s_Corner& corner : triangle.corner) {
      corner.at.x = SIDE / 2.0f + (corner.at.x - (low[0] + high[0]) / 2) * scale;
      // Subtracted because rows count downwards while UP points upwards.
      corner.at.y = SIDE / 2.0f - (corner.at.y - (low[1] + high[1]) / 2) * scale;
    }
}

void Paint(const s_Triangle& triangle, const s_Texture& texture, std::vector<float>* depth, std::vector<u8>* bgr) {
  const auto& [a, b, c] = triangle.corner;
  // Twice the area, with a sign that depends on the winding. Dividing by it below makes the shares
  // positive inside for either winding, so both sides of a face are painted.
  const float area = (b.at.x - a.at.x) * (c.at.y - a.at.y) - (c.at.x - a.at.x) * (b.at.y - a.at.y);
  // Written as a negation so that NaN is rejected along with slivers.
  if (!(std::fabs(area) > 1e-6f)) return;
  const auto pixel = [](float place) { return static_cast<u32>(std::clamp(place, 0.0f, SIDE - 1.0f)); };
  for (u32 y = pixel(std::min({a.at.y, b.at.y, c.at.y})); y <= pixel(std::max({a.at.y, b.at.y, c.at.y})); y++)
    for (u32 x = pixel(std::min({a.at.x, b.at.x, c.at.x})); x <= pixel(std::max({a.at.x, b.at.x, c.at.x})); x++) {
      // Samples at the pixel's centre.
      const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
      const float of_b = ((px - a.at.x) * (c.at.y - a.at.y) - (c.at.x - a.at.x) * (py - a.at.y)) / area;
      const float of_c = ((b.at.x - a.at.x) * (py - a.at.y) - (px - a.at.x) * (b.at.y - a.at.y)) / area;
      const float of_a = 1 - of_b - of_c;
      if (of_a < 0 || of_b < 0 || of_c < 0) continue;
      const size_t at = size_t{y} * SIDE + x;
      const float far = a.at.z * of_a + b.at.z * of_b + c.at.z * of_c;
      if (far >= (*depth)[at]) continue;
      const u32 argb = texture.At(a.u * of_a + b.u * of_b + c.u * of_c, a.v * of_a + b.v * of_b + c.v * of_c);
      // Must precede the write to depth, or a transparent pixel would hide what lies behind it.
      if (argb >> 24 < OPAQUE) continue;  // between leaves
      (*depth)[at] = far;
      for (u32 i = 0; i < 3; i++)
        (*bgr)[at * 3 + i] = static_cast<u8>(static_cast<float>(argb >> (8 * i) & 0xFF) * triangle.light);
    }
}

// Compares each byte with the one three before it, the same channel of the previous pixel. One
// colour throughout gives false, and so does an empty picture.
bool HasPicture(const s_BES_Info& info) {
  for (size_t i = 3; i < info.bgr.size(); i++)
    if (info.bgr[i] != info.bgr[i - 3]) return true;
  return false;
}

}  // namespace

// Expects info to be filled from the same file already. Every return of false happens before info
// is changed, so the caller can still fall back to the stored preview.
bool ED_PaintModel(const char* file, s_BES_Info* info) {
  if (HasPicture(*info) || !I3D_driver) return false;
  const std::unique_ptr<s_NOD, void (*)(s_NOD*)> model(BES_Load(file, 0), BES_ReleaseNOD);
  if (!model) return false;
  std::vector<s_Triangle> triangles;
  ED_NOD_ForTree(model.get(), [&](s_NOD* nod) { Gather(nod, &triangles); });
  if (triangles.empty()) return false;
  Fit(&triangles);
  info->w = info->h = SIDE;
  info->bgr.resize(SIDE * SIDE * 3);
  for (size_t i = 0; i < info->bgr.size(); i++) info->bgr[i] = BACKGROUND[i % 3];
  // FLT_MAX is farther than any corner, so the first triangle to cover a pixel wins it.
  std::vector<float> depth(SIDE * SIDE, FLT_MAX);
  // Brings triangles of one texture together, so that the loop locks each texture once instead of
  // at every change; the depth test makes the painting order free for this.
  std::ranges::stable_sort(triangles, {}, &s_Triangle::texture);
  s_Texture texture(0);
  for (size_t i = 0; i < triangles.size(); i++) {
    if (i == 0 || triangles[i].texture != triangles[i - 1].texture) texture = s_Texture(triangles[i].texture);
    Paint(triangles[i], texture, &depth, &info->bgr);
  }
  return true;
}
