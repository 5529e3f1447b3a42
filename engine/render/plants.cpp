/*
 * Grows grass on the level's faces around the camera and keeps the table of plant kinds.
 * COM_GRASS_Render has Refill plant anew once the eye has left the last centre by more than a few
 * metres, then draws the stored tufts by moving a few shared models about. Tufts follow from the
 * grid cell they stand in, so they can be thrown away and made again. The plant kinds are one list
 * for the whole program, replaced by COM_GROW_Init or COM_GROW_LoadTypes.
 */
#include "engine/render/plants.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>
#include <vector>

#include "base/random.h"
#include "engine/files/archive.h"
#include "engine/physics/level_faces.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"

struct s_GRASS {
  std::vector<s_NOD*> models;
  u32 most = 0;
  float time = 0;
  struct s_Tuft {
    c_Vector3 pos;
    float angle, size;
    u32 model;
  };
  std::vector<s_Tuft> tufts;  // around `centre`
  // So far away that the first render finds the eye out of range and plants.
  c_Vector3 centre{1e9f, 0, 0};
};

namespace {

// Tufts are planted up to 18 m out but drawn only to 18 - 4 = 14 m, so the eye can move the 4 m
// before a refill without the planted edge coming into view.
constexpr float GRASS_REACH = 18, GRASS_STEP = 0.7f, GRASS_REFILL = 4;  // metres
constexpr u32 FACES = 2000;
constexpr float SWAY_RATE = 1.7f;  // radians per second

std::vector<s_COM_GROW_type> grow_types;

// The same place always holds the same tuft, whichever way the camera came.
void Plant(s_GRASS* g, const c_cface& face) {
  // Floor and not a plain cast: -0.35 m lies in cell -1, while a cast would put it into cell 0
  // together with +0.35 m.
  const auto cell = [](float v) { return static_cast<i32>(std::floor(v / GRASS_STEP)); };
  const auto range = [&](int axis, auto pick) {
    return cell(pick({face.v[0][axis], face.v[1][axis], face.v[2][axis]}));
  };
  const auto low = [](std::initializer_list<float> v) { return std::min(v); };
  const auto high = [](std::initializer_list<float> v) { return std::max(v); };
  const i32 reach = cell(GRASS_REACH);
  const i32 x0 = std::max(range(0, low), cell(g->centre.x) - reach),
            x1 = std::min(range(0, high), cell(g->centre.x) + reach);
  const i32 y0 = std::max(range(1, low), cell(g->centre.y) - reach),
            y1 = std::min(range(1, high), cell(g->centre.y) + reach);
  for (i32 y = y0; y <= y1; y++)
    for (i32 x = x0; x <= x1; x++) {
      if (g->tufts.size() >= g->most) return;
      // The seed depends on the cell alone. The draws below must keep their number and order, or
      // every tuft changes its place, turn, size or model.
      s_CRT_Rand dice{static_cast<u32>(x) * 73856093u ^ static_cast<u32>(y) * 19349663u};
      dice.Next();
      c_Vector3 p{(static_cast<float>(x) + dice.Share()) * GRASS_STEP,
                  (static_cast<float>(y) + dice.Share()) * GRASS_STEP, 0};
      bool inside = true;  // seen from above, to the same side of all three edges
      for (int i = 0; i < 3 && inside; i++) {
        const c_Vector3 a = face.v[i], b = face.v[(i + 1) % 3];
        inside = (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x) >= 0;
      }
      if (!inside) continue;
      // Height of the face's plane at p. Refill passes only normals with z above 0.6, so the
      // divisor is never 0. From z 2 with normal (0.6, 0, 0.8), one metre along x gives 2 - 0.6 /
      // 0.8 = 1.25.
      p.z = face.v[0].z - ((p.x - face.v[0].x) * face.n.x + (p.y - face.v[0].y) * face.n.y) / face.n.z;
      const float angle = dice.Share() * TWO_PI, size = 0.75f + 0.5f * dice.Share();
      g->tufts.push_back({p, angle, size, static_cast<u32>(dice.Next()) % static_cast<u32>(g->models.size())});
    }
}

void Refill(s_GRASS* g, const c_Vector3& eye) {
  g->centre = eye;
  g->tufts.clear();
  std::vector<const c_cface*> faces(FACES);
  const s_sphere around{eye, GRASS_REACH};
  faces.resize(std::min(COL_OCT_GetFaces_Low(&around, faces.data(), FACES), FACES));
  for (const c_cface* face : faces)
    if (face->n.z > 0.6f && face->mat && face->mat->grow_type) Plant(g, *face);
}

}  // namespace

s_GRASS* COM_GRASS_Create(const char* folder, u32 max) {
  auto g = std::make_unique<s_GRASS>();
  g->most = max;
  s_BF_FindFile find;
  const std::string mask = std::string(folder ? folder : "") + "\\grass\\*.bes";
  for (const char* file = BF_FindFirstFile(mask.c_str(), 0, &find); file; file = BF_FindNextFile(&find))
    if (s_NOD* model = BES_Load(file, 0)) g->models.push_back(model);
  return g->models.empty() ? nullptr : g.release();
}

void COM_GRASS_Release(s_GRASS* g) {
  if (!g) return;
  for (s_NOD* model : g->models) BES_ReleaseNOD(model);
  delete g;
}

void COM_GRASS_UpdateTimer(s_GRASS* g, float dt) {
  // Whole turns of the sine, about 3.7 s each, are taken off: the sway goes on without a jump and
  // the float stays small enough to be precise.
  if (g && dt > 0) g->time = std::fmod(g->time + dt, TWO_PI / SWAY_RATE);
}

void COM_GRASS_Render(s_GRASS* g) {
  if (!g) return;
  const c_Vector3 eye = REN_Get_REN_camera()->pos;
  if (eye.Dist(g->centre) > GRASS_REFILL) Refill(g, eye);
  for (const s_GRASS::s_Tuft& t : g->tufts) {
    const float dist = eye.Dist(t.pos);
    const s_sphere sphere{t.pos, 0.6f};
    if (dist > GRASS_REACH - GRASS_REFILL || !REN_sphere_visible(&sphere)) continue;
    s_NOD* model = g->models[t.model];
    if (!model->pos || !model->pos->transform) continue;
    const float sway = std::sin(g->time * SWAY_RATE + t.pos.x * 0.8f + t.pos.y * 0.5f) * 0.06f;
    // Many tufts share one model, so place, turn and size are all set again before each draw.
    model->pos->SetPos(t.pos);
    model->pos->SetRot(sway, sway * 0.6f, t.angle);
    model->pos->SetScale(t.size, t.size, t.size);
    // Fades over the last 3 m: at 12.5 m this is (14 - 12.5) / 3 = 0.5, drawn with 127.
    const float fade = std::clamp((GRASS_REACH - GRASS_REFILL - dist) / 3, 0.0f, 1.0f);
    BES_RenderGrow(model, static_cast<u32>(fade * 255), 1);
  }
}

// One kind of plants for each folder of models that is named by a letter.
bool COM_GROW_Init(const char* folder) {
  grow_types.clear();
  if (!folder) return false;
  for (char letter = 'a'; letter <= 'z'; letter++) {
    s_BF_FindFile find;
    const std::string mask = std::string(folder) + "\\" + letter + "\\*.bes";
    if (!BF_FindFirstFile(mask.c_str(), 0, &find)) continue;
    s_COM_GROW_type type;
    type.letter = letter;
    type.flags = COM_GROW_DRAWN;
    type.density = 4;
    type.square = 32;
    grow_types.push_back(type);
  }
  return !grow_types.empty();
}

u32 COM_GROW_GetTypes(s_COM_GROW_type** first) {
  if (first) *first = grow_types.data();
  return static_cast<u32>(grow_types.size());
}

void COM_GROW_LoadTypes(u32 n, const u8* data, u32* pos) {
  static_assert(sizeof(s_COM_GROW_type) == 24);
  grow_types.assign(n, {});
  // The structs are filled byte for byte, so their layout must stay that of the files. With n at 0
  // the data is not touched.
  if (n) memcpy(grow_types.data(), data + *pos, size_t{n} * sizeof(s_COM_GROW_type));
  *pos += n * static_cast<u32>(sizeof(s_COM_GROW_type));
}
