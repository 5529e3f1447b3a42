/*
 * Covers the ground of a level with one kind of plant. InitFromFiles loads the models and drops a
 * jittered grid of points onto the faces; Read instead restores models and instances that Write
 * stored. Either way the models come first, because an instance refers to its model by index.
 * Instances lie in a grid of squares, and bounds, columns and rows must be set before FindSquare
 * can place a point in it.
 */
#include "game/scene/vegetation/grow_type.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/calling_off.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/physics/geometry.h"
#include "engine/physics/level_faces.h"
#include "engine/render/lightmaps.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "game/core/level_folder.h"
#include "game/core/running_game.h"
#include "game/scene/entity_list.h"
#include "game/scene/preparation.h"
#include "game/scene/scene_queries.h"
#include "game/scene/vegetation/vegetation.h"

constexpr u32 BES_LOAD_PLANT = 4;
// Negative, so that ReadSquares can tell it from a real light value.
constexpr float NOT_LIT_YET = -1;
// The square size serves the memory figure in the log alone. An instance is also 24 bytes when
// stored: 12 for the position and 4 each for angle, model and light.
constexpr u32 SQUARE_SIZE = 12, INSTANCE_SIZE = 24;  // bytes
constexpr float MOST_SQUARES = 1 << 22;

// One node serves all instances of a model, so position, rotation and scale are all set and
// nothing remains from the instance before.
void s_GAM_GROW_instance::Place(s_NOD* model_nod) const {
  model_nod->pos->SetPos(pos);
  model_nod->pos->SetRot(0, 0, angle);
  model_nod->pos->SetScale(1, 1, 1);
}

// ---- light ----

static float SunlightAbove(const c_Vector3& ground) {
  const c_Vector3 at = ground + c_Vector3(0, 0, 1.2f);
  // Must come before the query, which takes no argument and answers for the point set here.
  COM_SHM_InitPos(&at);
  return COM_SHM_IsLightActive();
}

// Adds up the light at the object nodes of the tree. Other nodes are not counted, but their
// children are still visited.
static void SumLight(const s_NOD* nod, float* sum, u32* objects) {
  if (nod->kind == NK_OBJECT && nod->pos) {
    c_Vector3 at;
    nod->pos->GetWorldPos(&at);
    *sum += LMG_GetLightingInSpace(&at);
    ++*objects;
  }
  for (const s_NOD* child : nod->children) SumLight(child, sum, objects);
}

static float ComputeLight(const s_GAM_GROW_instance& instance, const std::vector<s_GAM_GROW_model>& models) {
  if (instance.model >= models.size()) {
    COM_message("c_GAM_GROW_sq::Save() error 1");
    return NOT_LIT_YET;
  }
  s_NOD* nod = models[instance.model].nod.get();
  instance.Place(nod);
  float sum = 0;
  u32 objects = 0;
  SumLight(nod, &sum, &objects);
  // The mean over the objects, with 0 as the fallback for a model that has none.
  return Ratio(sum, static_cast<float>(objects), 0);
}

// ---- models ----

bool c_GAM_GROW_type::AddModel(const std::string& file) {
  s_NOD* loaded = BES_Load(file.c_str(), BES_LOAD_PLANT);
  if (!loaded) return false;
  s_GAM_GROW_model& model = models.emplace_back();
  model.file = file;
  // The type owns a duplicate because Place moves it about; the loaded node is given back.
  model.nod.reset(BES_NOD_Duplicate(loaded, nullptr, false, 0));
  BES_ReleaseNOD(loaded);

  s_bound box{};
  c_Matrix identity;
  identity.SetIdentity();
  ED_NOD_AccumulateBounds(model.nod.get(), &box, &identity);
  // Measured from the origin, not from the middle of the box: from (-1, -4, 0) to (3, 2, 0) the
  // farthest reaches are 3, 4 and 0, so the radius is 5.
  model.radius =
      c_Vector3(std::max(-box.min_x, box.max_x), std::max(-box.min_y, box.max_y), std::max(-box.min_z, box.max_z))
          .Length();
  GAM_PREP_CollectEffectSpheres(model.nod.get(), &model.spheres);
  return true;
}

void c_GAM_GROW_type::InitFromFiles() {
  const std::string mask = FMT_Text("%s\\grow\\%c\\*.bes", GAM_GetLevelSubDir(), type.letter);
  s_BF_FindFile find;
  for (const char* file = BF_FindFirstFile(mask.c_str(), false, &find); file; file = BF_FindNextFile(&find)) {
    AddModel(file);
    // Models count here, not files: one that fails to load uses up no place.
    if (models.size() < GROW_MODELS) continue;
    COM_message("Growtype files limit reached: %d", GROW_MODELS);
    break;
  }
  BF_FindFileStop(&find);
  _InitSqs();
}

// ---- scattering ----

i64 c_GAM_GROW_type::FindSquare(float x, float y) const {
  const float column = Ratio(x - bounds.min_x, type.square, -1), row = Ratio(y - bounds.min_y, type.square, -1);
  // The range is checked while the values are still floats, since casting one that does not fit is
  // undefined. The negated form also turns away NaN.
  if (!(column >= 0 && column < static_cast<float>(columns) && row >= 0 && row < static_cast<float>(rows))) return -1;
  // Squares are numbered row by row: with 10 columns, column 2 of row 1 is 12.
  return static_cast<i64>(column) + static_cast<i64>(row) * columns;
}

static void Widen(s_bound* box, const c_cface& face) {
  for (const c_Vector3& corner : face.v) ED_BOX_Grow(box, corner);
}

// All faces share one grid, so that plants stand as evenly across their edges as inside them.
void c_GAM_GROW_type::Scatter(const c_cface& face, float spacing) {
  constexpr float JITTER = 0.2f;
  const c_Vector3 down(0, 0, -1000);
  s_bound box = ED_NO_BOX;
  Widen(&box, face);
  // Cells are counted from the corner of the whole ground, not of this face.
  const auto cell = [spacing](float from_edge) { return static_cast<i32>(from_edge / spacing); };
  const auto middle = [spacing](i32 number) {
    // The middle of the cell, shifted by up to a fifth of the spacing: cell 3 at spacing 2 gives
    // 7, give or take 0.4.
    return (static_cast<float>(number) + 0.5f + GAM_FRandSym(JITTER)) * spacing;
  };
  // Calling off is noticed between rows; plants already set stay in their squares.
  for (i32 row = cell(box.min_y - bounds.min_y); row <= cell(box.max_y - bounds.min_y) && !COM_IsCalledOff(); row++) {
    for (i32 column = cell(box.min_x - bounds.min_x); column <= cell(box.max_x - bounds.min_x); column++) {
      // The line starts 1 above the highest corner of the face and runs 1000 down.
      const c_Vector3 above{bounds.min_x + middle(column), bounds.min_y + middle(row), box.max_z + 1};
      const i64 square = FindSquare(above.x, above.y);
      float t = 0;
      // The cells cover the box around the face, so those beside the triangle miss it and get no
      // plant.
      if (square < 0 || !CALC_InterLineCface(&above, &down, &face, &t)) continue;
      const c_Vector3 ground = above + down * t;
      // Needs at least one model for the remainder; _InitSqs returns early when there is none.
      squares[static_cast<size_t>(square)].instances.push_back(
          {ground, GAM_FRandSym(PI), static_cast<u32>(static_cast<size_t>(crt_rand()) % models.size()),
           GAM_grow_shadows ? SunlightAbove(ground) : 1});
    }
  }
}

// Few faces are enough for a forest that no memory holds.
static bool HasRoom(const std::vector<const c_cface*>& faces, float density) {
  constexpr double MOST_CELLS = 1 << 24;
  double cells = 0;
  for (const c_cface* face : faces) {
    s_bound box = ED_NO_BOX;
    Widen(&box, *face);
    // Density is the ground area per plant: a box of 10 by 20 at density 4 counts as 50. The box,
    // not the triangle, is measured, as Scatter walks the box too.
    cells += double{box.max_x - box.min_x} * (box.max_y - box.min_y) / density;
  }
  if (!(cells <= MOST_CELLS)) return false;
  // Foreign level files must also fit into the room that the entity list still grants; for others
  // the limit above is enough.
  return !FS_IsForeign(GAM_loaded_file.c_str()) || ED_ent_list.room.Take(static_cast<u64>(cells) * INSTANCE_SIZE);
}

void c_GAM_GROW_type::_InitSqs() {
  // The first call asks for the number alone, the second fills the list and has to agree with it.
  const int count = COM_COL_GR_GetTypeFaces(&type, nullptr);
  if (count <= 0) return COM_message("c_GAM_GROW_type::_InitSqs() failed 001");
  std::vector<const c_cface*> faces(static_cast<size_t>(count));
  if (COM_COL_GR_GetTypeFaces(&type, faces.data()) != count)
    return COM_message("c_GAM_GROW_type::_InitSqs() failed 002");
  bounds = ED_NO_BOX;
  for (const c_cface* face : faces) Widen(&bounds, *face);
  // Without models or sensible sizes there are no squares, and with 0 columns FindSquare answers
  // -1 for any point.
  if (models.empty() || !(type.density > 0) || !(type.square > 0)) return;

  // The added 1 makes up for cutting to whole numbers and gives the far edge a square: a width of
  // 45 at squares of 20 gives 3.25, so 3 columns; 40 gives 3 as well.
  const float across = (bounds.max_x - bounds.min_x) / type.square + 1;
  const float along = (bounds.max_y - bounds.min_y) / type.square + 1;
  if (!(across * along <= MOST_SQUARES)) return LG(LOG_ERROR, "type: %c  its ground is too large", type.letter);
  if (!HasRoom(faces, type.density)) return LG(LOG_ERROR, "type: %c  too many plants would stand there", type.letter);
  columns = static_cast<u32>(across);
  rows = static_cast<u32>(along);
  squares.resize(size_t{columns} * rows);
  // The root turns area per plant into distance between plants: 4 gives 2.
  for (const c_cface* face : faces) Scatter(*face, std::sqrt(type.density));

  size_t plants = 0;
  for (const c_GAM_GROW_sq& square : squares) plants += square.instances.size();
  LG(LOG_INFO, "type: %c  faces: %d  grows: %d   [ %2.2fMB]", type.letter, count, plants,
     static_cast<float>(squares.size() * SQUARE_SIZE + plants * INSTANCE_SIZE) / (1 << 20));
}

// ---- its share of "grow.dat" ----

template <class IO, class T>
static void LayoutGrid(IO& io, T& kind) {
  // Write and ReadSquares share this order, so both change together.
  auto& box = kind.bounds;
  io.Value(box.min_x);
  io.Value(box.max_x);
  io.Value(box.min_y);
  io.Value(box.max_y);
  io.Value(box.min_z);
  io.Value(box.max_z);
  io.Value(kind.columns);
  io.Value(kind.rows);
}

template <class IO>
static void LayoutInstance(IO& io, s_GAM_GROW_instance& instance) {
  io.Value(instance.pos);
  io.Value(instance.angle);
  io.Value(instance.model);
  io.Value(instance.light);
}

void c_GAM_GROW_type::Write(s_ByteWriter& out, bool compute_light) const {
  out.U32(static_cast<u32>(models.size()));
  for (const s_GAM_GROW_model& model : models) {
    // The stored length includes the terminating zero that TextZ adds.
    out.U32(static_cast<u32>(model.file.size()) + 1);
    out.TextZ(model.file);
  }
  LayoutGrid(out, *this);
  out.U32(static_cast<u32>(squares.size()));
  for (const c_GAM_GROW_sq& square : squares) {
    out.U32(static_cast<u32>(square.instances.size()));
    // A copy, so the light goes into the output while the instance in memory keeps its own.
    for (s_GAM_GROW_instance instance : square.instances) {
      instance.light = compute_light ? ComputeLight(instance, models) : NOT_LIT_YET;
      LayoutInstance(out, instance);
    }
  }
}

bool c_GAM_GROW_type::ReadSquares(s_ByteReader& in) {
  LayoutGrid(in, *this);
  squares.resize(in.Count(sizeof(u32)));
  // Multiplied in 64 bits, as 65536 * 65536 would wrap to 0 in 32 and match an empty list.
  // FindSquare relies on this size for its indexes.
  if (squares.size() != u64{columns} * rows) return false;
  for (c_GAM_GROW_sq& square : squares) {
    square.instances.resize(in.Count(INSTANCE_SIZE));
    for (s_GAM_GROW_instance& instance : square.instances) {
      LayoutInstance(in, instance);
      // Checked here because ComputeLight and others index the models with it, and a single bad
      // number would spread into the placing.
      if (instance.model >= models.size() || !IsFinite(instance.pos) || !IsFinite(instance.angle)) return false;
      // Catches NOT_LIT_YET and NaN alike and replaces them with the sunlight at that place.
      if (!(instance.light >= 0)) instance.light = SunlightAbove(instance.pos);
    }
  }
  return !in.failed;
}

e_GAM_GROW_Read c_GAM_GROW_type::Read(s_ByteReader& in) {
  using enum e_GAM_GROW_Read;
  const u32 count = in.U32();
  // The same limit that InitFromFiles keeps to, checked before anything is loaded.
  if (count > GROW_MODELS) return build_anew;
  for (u32 i = 0; i < count; i++) {
    std::string file;
    in.Text(file, in.Count(1));
    if (in.failed) return build_anew;
    if (!BF_FileExist(file.c_str())) {
      if (GNT_game.IsMultiplayer()) return build_anew;  // a newer map has others, and all need the same
      // Outside multiplayer the user decides: yes builds the plants anew, no leaves this kind
      // without them.
      return COM_question("Grow load, file not found: %s\nDo you want to generate grow.dat again?", file) ? build_anew
                                                                                                          : none;
    }
    if (!AddModel(file)) return build_anew;
  }
  // All models are in place by now, as ReadSquares checks the instances against their number.
  return ReadSquares(in) ? loaded : build_anew;
}
