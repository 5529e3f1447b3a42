/*
 * Scatters plants over a level once, keeps them in grow.dat and draws those around the camera.
 * GAM_GROW_InitLevel fills `types` from that file, or sows from the level's grow folder and writes
 * the file anew. In a frame GAM_GROW_Tick has to come before GAM_GROW_Render, because it decides
 * whether the spheres are gathered again. Render passes visible plants to the renderer,
 * GAM_GROW_DrawInstance draws one of them, and GAM_GROW_CollectSpheres answers from the last
 * gathered list.
 */
#include "game/scene/vegetation/vegetation.h"

#include <algorithm>

#include "base/drawn_aside.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/physics/geometry.h"
#include "engine/physics/level_faces.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "game/core/level_folder.h"
#include "game/scene/vegetation/grow_type.h"

s_GRASS* GAM_level_grass;
bool GAM_grow_shadows = true;

// Raise it when the layout written by GAM_GROW_Write changes: a file with another number is not
// read further, and GAM_GROW_InitLevel sows anew.
constexpr u32 FILE_VERSION = 1;
constexpr u32 PATTERN = 7;               // on all machines the same plants hide who crouches behind them
constexpr float SPHERES_PERIOD = 0.15f;  // seconds

static std::vector<c_GAM_GROW_type> types;
static std::vector<s_COM_EffSph> near_spheres;
static float spheres_timer;
static bool refresh_spheres;  // in this frame

// ---- "grow.dat" ----

static std::string FilePath() { return FMT_Text("%s\\grow.dat", GAM_GetLevelSubDir()); }
static std::string FolderPath() { return FMT_Text("%s\\grow", GAM_GetLevelSubDir()); }

// Copies the engine's table, so COM_GROW_LoadTypes or COM_GROW_Init has to run before it. Of 140
// kinds the first 132 stay.
static void TakeEngineTypes() {
  s_COM_GROW_type* records = nullptr;
  const u32 count = COM_GROW_GetTypes(&records);
  if (count > GROW_TYPES) LG(LOG_ERROR, "The level has %d kinds of plants, only %d are used", count, GROW_TYPES);
  types.resize(std::min(count, GROW_TYPES));
  for (size_t i = 0; i < types.size(); i++) types[i].type = records[i];
}

static std::vector<u8> GAM_GROW_Write(bool compute_light) {
  s_ByteWriter out;
  out.U32(FILE_VERSION);
  out.U32(static_cast<u32>(types.size()));
  for (const c_GAM_GROW_type& kind : types) out.Block(&kind.type, sizeof kind.type);
  // A second pass, because reading hands the records of all kinds to the engine as one block
  // before the kinds read their plants.
  for (const c_GAM_GROW_type& kind : types) kind.Write(out, compute_light);
  return out.bytes;
}

static e_GAM_GROW_Read GAM_GROW_ReadFile(const char* path, u64* sign) {
  using enum e_GAM_GROW_Read;
  std::vector<u8> bytes;
  if (!COL_ReadCache(path, &bytes, sign)) return build_anew;
  s_ByteReader in(bytes);
  if (const u32 version = in.U32(); version != FILE_VERSION) {
    LG(LOG_INFO, "Grow.dat different version: %d ( current: %d)", version, FILE_VERSION);
    return build_anew;
  }
  const u32 count = in.Count(sizeof(s_COM_GROW_type));
  if (in.failed || count > GROW_TYPES) return build_anew;
  u32 position = static_cast<u32>(in.position);
  COM_GROW_LoadTypes(count, bytes.data(), &position);
  in.position = position;
  TakeEngineTypes();
  for (c_GAM_GROW_type& kind : types) {
    const e_GAM_GROW_Read result = kind.Read(in);
    if (result != loaded) {
      // Kinds before the failed one are already filled, so all are dropped rather than leaving
      // half a level.
      GAM_GROW_ReleaseAll();
      return result;
    }
  }
  if (in.Left()) COM_message("Grow Load error");
  return loaded;
}

static bool IsPlant(const std::string& file) {
  s_NOD* const nod = BES_Load(file.c_str(), 0);
  if (!nod) return false;
  BES_ReleaseNOD(nod);
  return true;
}

// False: some have come into the level's folder since the file was written, with a newer map.
static bool HasAllPlants() {
  COM_GROW_Init(FolderPath().c_str());
  // The engine's count is cut as in TakeEngineTypes: with 140 kinds in the folder, 132 <= 132
  // holds and the file stays in use.
  return std::min(COM_GROW_GetTypes(nullptr), GROW_TYPES) <= types.size() &&
         std::ranges::all_of(types, [](const c_GAM_GROW_type& kind) {
           s_BF_FindFile find;
           BF_FindFirstFile(FMT_Text("%s\\%c\\*.bes", FolderPath(), kind.type.letter).c_str(), false, &find);
           const size_t sown = kind.models.size();
           // Cheap tests go first, since IsPlant loads a model. With 5 files for 4 sown models the
           // file still passes if one of the 5 doesn't load.
           return sown == GROW_MODELS || find.names.size() <= sown ||
                  static_cast<size_t>(std::ranges::count_if(find.names, IsPlant)) <= sown;
         });
}

// ---- life ----

void GAM_GROW_ReleaseAll() {
  types.clear();
  near_spheres.clear();
  spheres_timer = 0;
}

void GAM_GROW_InitLevel() {
  const c_DrawnAside aside;
  crt_srand(PATTERN);
  GAM_GROW_ReleaseAll();
  const e_GAM_GROW_Read read = GAM_GROW_ReadFile(FilePath().c_str(), nullptr);
  // `none` ends here with no plants and nothing written; build_anew, or a loaded file that lacks
  // plants, goes on to sowing.
  if (read == e_GAM_GROW_Read::none || (read == e_GAM_GROW_Read::loaded && HasAllPlants())) return;
  GAM_GROW_ReleaseAll();
  COM_GROW_Init(FolderPath().c_str());
  TakeEngineTypes();
  for (c_GAM_GROW_type& kind : types) kind.InitFromFiles();
  COL_WriteCache(FilePath().c_str(), GAM_GROW_Write(false));
}

void GAM_GROW_UpdateFile() {
  GAM_GROW_ReleaseAll();
  const std::string path = FilePath();
  u64 sign = 0;
  // A failed read stops at the &&, so the file on disk is not overwritten then.
  const bool done = GAM_GROW_ReadFile(path.c_str(), &sign) == e_GAM_GROW_Read::loaded &&
                    COL_WriteCache(path.c_str(), GAM_GROW_Write(true), &sign);
  COM_message(done ? "Grow.dat updated" : "Grow.dat update failed");
  GAM_GROW_ReleaseAll();
}

// ---- each frame ----

void GAM_GROW_Tick(float dt) {
  spheres_timer -= dt;
  // True for a single frame, then false until the time has run out. With dt 0.04 the timer goes
  // 0.15, 0.11, 0.07, 0.03, -0.01: every fourth frame gathers.
  refresh_spheres = spheres_timer < 0;
  if (refresh_spheres) spheres_timer = SPHERES_PERIOD;
}

static void AddSpheres(const s_GAM_GROW_model& model, const s_GAM_GROW_instance& instance) {
  if (model.spheres.empty() || near_spheres.size() >= GROW_SPHERES) return;
  c_Matrix place;
  GAM_MAT_FromEulerPos(&place, 0, 0, instance.angle, instance.pos.x, instance.pos.y, instance.pos.z);
  for (const s_COM_EffSph& sphere : model.spheres) {
    if (near_spheres.size() >= GROW_SPHERES) return;
    GAM_MAT_TransformPoint(&near_spheres.emplace_back(sphere).pos, sphere.pos, place);
  }
}

// Plants are whole up to three quarters of the way, and gone at its end.
static u32 Alpha(float distance, float reach) {
  // With a reach of 40 a plant gets 255 at distance 30, 127 at 35 and 0 at 40; the clamp holds
  // nearer ones at 255.
  return static_cast<u32>(std::clamp(255 - (distance - 0.75f * reach) * 1020 / reach, 0.0f, 255.0f));
}

static void RenderSquare(const c_GAM_GROW_type& kind, const c_GAM_GROW_sq& square, const c_Vector3& camera) {
  const float reach = kind.type.square;
  for (const s_GAM_GROW_instance& instance : square.instances) {
    const float distance = instance.pos.Dist(camera);
    if (!(distance <= reach)) continue;
    const s_GAM_GROW_model& model = kind.models[instance.model];
    // Comes before the visibility test, so plants behind the camera give spheres too.
    if (refresh_spheres) AddSpheres(model, instance);
    const s_sphere sphere{instance.pos, model.radius};
    if (!REN_sphere_visible(&sphere)) continue;
    // `inst` points into the square's own list, so `types` must not change until
    // GAM_GROW_DrawInstance has used it.
    const s_REN_Special special{.nod = model.nod.get(),
                                .inst = &instance,
                                .dist = distance,
                                .angle = instance.angle,
                                .light = instance.light,
                                .flag = kind.type.flags & COM_GROW_DRAWN,
                                .alpha = Alpha(distance, reach)};
    COM_REN_AddSpecial(&special);
  }
}

void GAM_GROW_Render() {
  // The camera's own square first: its spheres matter most when the list gets full.
  static constexpr float AROUND[9][2] = {{0, 0}, {-1, -1}, {-1, 0}, {-1, 1}, {0, -1}, {0, 1}, {1, -1}, {1, 0}, {1, 1}};
  if (refresh_spheres) near_spheres.clear();
  const c_Vector3 camera = REN_Get_REN_camera()->pos;
  for (const c_GAM_GROW_type& kind : types) {
    for (const auto& [dx, dy] : AROUND) {
      // The step equals the distance at which plants vanish: with squares of 20 and the camera at
      // x 50, it looks at 30, 50 and 70. A negative answer means there is no square.
      const i64 square = kind.FindSquare(camera.x + dx * kind.type.square, camera.y + dy * kind.type.square);
      if (square >= 0) RenderSquare(kind, kind.squares[static_cast<size_t>(square)], camera);
    }
  }
}

void GAM_GROW_DrawInstance(const s_REN_Special* special) {
  // Plants of one model share its node, so it has to be placed for this plant right before
  // drawing.
  static_cast<const s_GAM_GROW_instance*>(special->inst)->Place(special->nod);
  BES_RenderGrow(special->nod, special->alpha, special->light);
}

u32 GAM_GROW_CollectSpheres(const c_Vector3& origin, const c_Vector3& vector, s_COM_EffSph** out, u32 cap) {
  const float length = vector.Length();
  c_Vector3 direction = vector;
  direction.Normalize();
  u32 count = 0;
  for (s_COM_EffSph& near : near_spheres) {
    const s_sphere sphere{near.pos, near.radius};
    float t = 0;
    // Spheres come in list order, not by nearness, and the rest is passed over once `cap` is
    // reached. The pointers lead into near_spheres and hold only until the next gathering or
    // GAM_GROW_ReleaseAll.
    if (count < cap && CALC_InterLineGlobeOpt(&origin, &direction, length, &sphere, &t)) out[count++] = &near;
  }
  return count;
}
