// Where the drops of one rain area land: found once, then kept in "rain%d.dat".
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "base/bytes.h"
#include "base/drawn_aside.h"
#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/loader.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/water.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/core/level_folder.h"
#include "game/level/rain.h"
#include "game/scene/entity_list.h"
#include "game/scene/special_objects.h"

namespace {

constexpr u32 FILE_VERSION = 3;
constexpr u32 CELL_HEAD_SIZE = 28, POINT_SIZE = 10;  // bytes in the file
constexpr float NEIGHBOUR_OFFSET = 0.333f;           // of the spacing
// Kept as floats, to be compared before anything is cast to whole numbers.
constexpr float MOST_CELLS = 1 << 20, MOST_POINTS = 1 << 24;

enum e_RainValue {  // of the rain object's record
  CELL_SIZE,
  SPACING,
  START_HEIGHT,
  HEIGHT_TOLERANCE,
  SPREAD,
  FALL_SPEED,
  INTERVAL,
  MARGIN,
  SIDEWAYS,
};

c_Vector3 ToWorld(const s_NOD* nod, const c_Vector3& local) {
  c_Vector3 at;
  nod->pos->LocalToWorld(&at, local);
  return at;
}

// ---- finding the ground ----

struct s_Landing {
  c_Vector3 pos;
  u8 splash = 0, neighbours = 0;
  float rise[8] = {};  // of the neighbours
};

// Takes the sectors of the whole tree under the node. One may come up twice, which does no harm as
// the list is just searched.
void CollectSectors(const s_NOD* nod, std::vector<const c_SPO_Sector*>* out) {
  if (nod->obj)
    for (const s_I3D_obj_seclink* link = nod->obj->sectors; link; link = link->next) out->push_back(link->sector);
  for (const s_NOD* child : nod->children) CollectSectors(child, out);
}

// Drops test rays on the level to find where rain reaches the ground. It keeps a reference to the
// area, whose nodes, slant, spacing and cell size must be set before and which must outlive it.
class c_GroundSearch {
 public:
  c_GroundSearch(const s_GAM_rain& rain, float top_z, float bottom_z) : area(rain), top(top_z), bottom(bottom_z) {
    // The area is the unit square around the centre of `array`, kept as one corner and two sides
    // in the world, so it may be turned, tilted or skewed.
    corner = ToWorld(area.array, {-0.5f, -0.5f, 0});
    side_x = ToWorld(area.array, {0.5f, -0.5f, 0}) - corner;
    side_y = ToWorld(area.array, {-0.5f, 0.5f, 0}) - corner;
    CollectSectors(area.nod, &sectors);
    // The null entry lets places for which no sector is found count as wet too.
    if (sectors.empty()) sectors = {ED_GetWorldSector(), nullptr};  // linked with no room: it stands in the open
  }

  // Tries one point in each square of a grid, moved a little so that no pattern shows. Cell size 4
  // and spacing 0.5 make 8 steps and 64 tries, the first near 0.25 from the cell's edge. Misses
  // and dry places are left out, so a cell may end up empty.
  std::vector<s_Landing> SearchCell(float left, float front) const {
    constexpr float JITTER = 0.15f;
    const u32 steps = static_cast<u32>(area.cell_size / area.spacing + 0.5f);
    const auto along = [this](u32 i) { return (static_cast<float>(i) + 0.5f + GAM_FRandSym(JITTER)) * area.spacing; };
    std::vector<s_Landing> found;
    for (u32 i = 0; i < steps * steps; i++) {
      s_Landing landing;
      const c_cface* face = nullptr;
      if (!Fall({left + along(i % steps), front + along(i / steps), top}, &landing.pos, &face)) continue;
      if (!IsWet(landing.pos)) continue;
      if (face && face->mat) landing.splash = static_cast<u8>(face->mat->splash);
      FindNeighbours(&landing);
      found.push_back(landing);
    }
    return found;
  }

 private:
  // Follows a drop down with the wind, to ground or water.
  bool Fall(const c_Vector3& from, c_Vector3* ground, const c_cface** face) const {
    // The whole way down to `bottom`, of which `t` is the part covered. From z 20 to -5 it is 25
    // long in z, and t = 0.4 lands at z 10. The factor is negative, so a slant of 0.1 carries the
    // drop 2.5 towards lower x over the full way.
    const c_Vector3 way = c_Vector3(area.slant_x, area.slant_y, 1) * (bottom - from.z);
    float t = 1, water_t = 1;
    const c_cface* water = nullptr;
    const bool solid = COL_GetLineFirstCollision(&from, &way, &t, face);
    const bool wet = WAT_GetLineFirstCollision(&from, &way, &water_t, &water);
    // Water counts when nothing solid lies above it, so a bridge keeps the drop from the river.
    if (wet && (!solid || water_t < t)) {
      t = water_t;
      *face = water;
    }
    *ground = from + way * t;
    return solid || wet;
  }

  bool IsWet(const c_Vector3& ground) const {
    const c_Vector3 d = ground - corner;
    const float whole = side_x.Cross(side_y).z;
    // Place of the ground within the area as seen from above, 0 to 1 along both sides. With sides
    // (10, 0) and (0, 20), a point at (5, 5) from the corner gives u = 100 / 200 and v = 50 / 200.
    // A slanted drop can leave the area on its way, hence the test at the landing.
    const float u = Ratio(d.Cross(side_y).z, whole, -1), v = Ratio(side_x.Cross(d).z, whole, -1);
    if (u < 0 || u > 1 || v < 0 || v > 1) return false;
    // Ground in a sector that the rain object is not linked with stays dry.
    return std::ranges::find(sectors, COM_SPO_FindSectorFromPoint(&ground)) != sectors.end();
  }

  void FindNeighbours(s_Landing* landing) const {
    const float offset = area.spacing * NEIGHBOUR_OFFSET;
    for (u32 k = 0; k < 8; k++) {
      const c_Vector3 aside(RAIN_NEIGHBOURS[k][0] * offset, RAIN_NEIGHBOURS[k][1] * offset, 0);
      c_Vector3 ground;
      const c_cface* face = nullptr;
      // Starts 1 above the landing and upwind by the slant, so without `aside` the ray would come
      // back to the landing itself.
      if (!Fall(landing->pos + aside + c_Vector3(area.slant_x, area.slant_y, 1), &ground, &face)) continue;
      const float rise = ground.z - landing->pos.z;
      // A neighbour beyond a ledge or on top of a wall is left out, or drops would land in the air
      // or inside it.
      if (!(std::fabs(rise) < area.height_tolerance)) continue;
      landing->neighbours |= static_cast<u8>(1 << k);
      landing->rise[k] = rise;
    }
  }

  const s_GAM_rain& area;
  float top, bottom;
  c_Vector3 corner, side_x, side_y;
  std::vector<const c_SPO_Sector*> sectors;
};

// ---- packing ----

s_GAM_RainPoint PackPoint(const s_GAM_rain& area, const s_GAM_RainCell& cell, const s_Landing& landing) {
  // Counts steps from the cell's lowest corner. PackCell picks the steps so that x and y fit in 0
  // to 255 and z in 0 to 65535.
  const auto steps = [&](int axis) {
    return std::lround(Ratio(landing.pos[axis] - cell.origin[axis], cell.step[axis], 0));
  };
  s_GAM_RainPoint point;
  point.x = static_cast<u8>(steps(0));
  point.y = static_cast<u8>(steps(1));
  point.height = static_cast<u16>(steps(2));
  point.neighbours = landing.neighbours;
  point.splash = landing.splash;
  // A random first wait, so the points do not all let go at once. Pause 80 and range 40 give 0 to
  // 99; the clamp avoids a modulus of 0 and keeps the result within a byte.
  point.phase = static_cast<u8>(static_cast<u32>(crt_rand()) % std::clamp(area.pause + area.pause_range / 2, 1u, 256u));
  for (u32 k = 0; k < 8; k++) {
    // Sorts a rise between minus and plus the tolerance into eight classes. With tolerance 0.2 a
    // rise of 0.1 gives 0.5 * 4 + 4 = 6, in bits 110: the low bit 0 goes to `height_low`, the
    // upper 3 to `height_high`.
    const u32 level =
        static_cast<u32>(std::clamp(Ratio(landing.rise[k], area.height_tolerance, 0) * 4 + 4, 0.0f, 7.0f));
    point.height_low |= static_cast<u8>((level & 1) << k);
    point.height_high |= static_cast<u16>(level / 2 << 2 * k);
  }
  return point;
}

s_GAM_RainCell PackCell(const s_GAM_rain& area, const std::vector<s_Landing>& landings) {
  s_GAM_RainCell cell;
  // A cell where nothing lands keeps its place in the grid, since cells are found by row and
  // column.
  if (landings.empty()) return cell;
  cell.origin = landings.front().pos;
  c_Vector3 most = cell.origin;
  for (const s_Landing& landing : landings)
    for (int i = 0; i < 3; i++) {
      cell.origin[i] = std::min(cell.origin[i], landing.pos[i]);
      most[i] = std::max(most[i], landing.pos[i]);
    }
  c_Vector3 range = most - cell.origin;
  // On flat ground the step would be next to nothing, or 0, and not fit to divide by.
  if (range.z < 0.1f) range.z += 1;
  // A cell with landings spread over 5.1 in x has steps of 0.02, so one at 1.02 is stored as 51.
  cell.step = {range.x / 255, range.y / 255, range.z / 65535};
  for (const s_Landing& landing : landings) cell.points.push_back(PackPoint(area, cell, landing));
  return cell;
}

// ---- layouts of the file ----

constexpr float FRAME[4][3] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};  // these points tell where the area stood

// Reader and writer share this and LayoutCell, so their order cannot drift apart. A change to
// either needs a new FILE_VERSION, or old files would be read wrongly.
template <class IO, class T>
void LayoutGrid(IO& io, T& area) {
  io.Value(area.min_x);
  io.Value(area.max_x);
  io.Value(area.min_y);
  io.Value(area.max_y);
  io.Value(area.columns);
  io.Value(area.rows);
}

// The points must have been counted before. Origin and step take 24 bytes, which with the count
// make CELL_HEAD_SIZE; the fields of a point add up to POINT_SIZE.
template <class IO, class T>
void LayoutCell(IO& io, T& cell) {
  io.Value(cell.origin);
  io.Value(cell.step);
  for (auto& point : cell.points) {
    io.Value(point.height);
    io.Value(point.x);
    io.Value(point.y);
    io.Value(point.neighbours);
    io.Value(point.phase);
    io.Value(point.splash);
    io.Value(point.height_low);
    io.Value(point.height_high);
  }
}

void TakeSettings(s_GAM_rain* area, const s_ED_RainData& data) {
  const float* v = data.values;
  area->cell_size = v[CELL_SIZE];
  area->spacing = v[SPACING];
  area->start_height = v[START_HEIGHT];
  area->height_tolerance = v[HEIGHT_TOLERANCE];
  area->spread = v[SPREAD];
  area->fall_speed = v[FALL_SPEED];
  area->margin = v[MARGIN];
  area->sideways = v[SIDEWAYS];
  // The floor keeps the divisions below from 0. A larger value means more rain: 1 gives pauses of
  // 80 to 119 hundredths, 2 gives 40 to 59.
  const float interval = std::max(v[INTERVAL], 0.01f);
  area->pause = static_cast<u32>(80 / interval);
  // At least 1, because NextPause takes a remainder by it.
  area->pause_range = std::max(static_cast<u32>(40 / interval), 1u);
  area->colour = u32{data.colour[3]} << 24 | u32{data.colour[0]} << 16 | u32{data.colour[1]} << 8 | data.colour[2];
}

}  // namespace

c_Vector3 s_GAM_RainCell::GetPlace(const s_GAM_RainPoint& point) const {
  return origin + c_Vector3(point.x * step.x, point.y * step.y, point.height * step.z);
}

c_Vector3 s_GAM_rain::GetNeighbourOffset(const s_GAM_RainPoint& point, u32 k) const {
  // Puts the three bits together again and takes the middle of the class: 6 with tolerance 0.2
  // gives 2.5 / 4 * 0.2 = 0.125, for rises from 0.1 to 0.15.
  const int level = (point.height_low >> k & 1) | (point.height_high >> 2 * k & 3) << 1;
  const float offset = spacing * NEIGHBOUR_OFFSET;
  return {RAIN_NEIGHBOURS[k][0] * offset, RAIN_NEIGHBOURS[k][1] * offset,
          (static_cast<float>(level) - 3.5f) / 4 * height_tolerance};
}

bool s_GAM_rain::Init(s_NOD* rain_nod) {
  nod = rain_nod;
  array = BES_GetNodNoEntity(nod, "Array");
  const s_ED_RainData& data = nod->special->rain;
  // Values that are not numbers must go here, as they would slip through the test for zero or less
  // further down.
  if (!array || !array->pos || !std::ranges::all_of(data.values, [](float v) { return IsFinite(v); })) return false;
  TakeSettings(this, data);
  if (cell_size <= 0 || spacing <= 0) return false;
  const c_Vector3 middle = ToWorld(array, {});
  plane_normal = ToWorld(array, {0, 0, 1}) - middle;
  plane_normal.Normalize();
  plane_distance = plane_normal.Dot(middle);
  // Makes (slant_x, slant_y, 1) parallel to the normal, so tilting `array` tilts the rain: a
  // normal of (0.6, 0, 0.8) gives slant_x 0.75.
  slant_x = Ratio(plane_normal.x, plane_normal.z, 0);
  slant_y = Ratio(plane_normal.y, plane_normal.z, 0);

  const std::string path = FMT_Text("%s\\rain%d.dat", GAM_GetLevelSubDir(), nod->entity);
  const c_DrawnAside aside;
  // Needs the settings from above, as it compares them with those in the file. A failed read may
  // leave the grid half filled, but _InitData sets all of it anew.
  if (ReadFile(path.c_str())) return true;
  if (!_InitData()) {
    COM_INFW_SetText("Init rain : initdata failed");
    return false;
  }
  COM_INFW_SetText("Init rain : saving");
  WriteFile(path.c_str());
  return true;
}

bool s_GAM_rain::_InitData() {
  float top = -FLT_MAX, bottom = FLT_MAX;
  min_x = min_y = FLT_MAX;
  max_x = max_y = -FLT_MAX;
  for (int i = 0; i < 4; i++) {
    // The two low bits of `i` choose the corner.
    const c_Vector3 corner = ToWorld(array, {i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, 0});
    if (!IsFinite(corner)) return false;
    min_x = std::min(min_x, corner.x);
    max_x = std::max(max_x, corner.x);
    min_y = std::min(min_y, corner.y);
    max_y = std::max(max_y, corner.y);
    bottom = std::min(bottom, corner.z);
    top = std::max(top, corner.z);
  }
  // Rays must reach the lowest ground of the level, not just the lowest corner of the area; the 2
  // taken off below lets them pass through it.
  if (s_bound level; COL_CFaces_GetSceneBound(&level)) bottom = std::min(bottom, level.min_z);
  const float across = 1 + (max_x - min_x) / cell_size, along = 1 + (max_y - min_y) / cell_size;
  const float steps = cell_size / spacing;
  // An area of 200 by 100 with cell size 10 and spacing 1 makes 21 * 11 = 231 cells and 23100
  // tries. The negated test also refuses infinite results before the casts.
  if (!(across * along <= MOST_CELLS && across * along * steps * steps <= MOST_POINTS)) return false;
  columns = static_cast<u32>(across);
  rows = static_cast<u32>(along);

  const c_GroundSearch search(*this, top, bottom - 2);
  cells.clear();
  for (u32 row = 0; row < rows; row++) {
    for (u32 column = 0; column < columns; column++) {
      COM_INFW_SetText("s_GAM_rain::_InitData [%d / %d]  [%d / %d]", column, columns, row, rows);
      const float left = min_x + static_cast<float>(column) * cell_size;
      cells.push_back(PackCell(*this, search.SearchCell(left, min_y + static_cast<float>(row) * cell_size)));
    }
  }
  return true;
}

bool s_GAM_rain::ReadFile(const char* path) {
  constexpr float SAME = 0.01f;
  std::vector<u8> bytes;
  if (!COL_ReadCache(path, &bytes)) return false;
  s_ByteReader in(bytes);
  if (in.U32() != FILE_VERSION) return false;
  for (const auto& [x, y, z] : FRAME)
    if (!GAM_VEC_IsNear(in.Vec3(), ToWorld(array, {x, y, z}), SAME)) return false;
  if (!(std::fabs(in.F32() - height_tolerance) <= SAME) || in.F32() != spacing || in.F32() != cell_size) return false;
  LayoutGrid(in, *this);
  // Checked before the resize, so a damaged count cannot ask for huge memory. The product is taken
  // in 64 bits, where it cannot overflow.
  if (u64{columns} * rows > in.Left() / CELL_HEAD_SIZE) return false;
  cells.resize(size_t{columns} * rows);
  for (s_GAM_RainCell& cell : cells) {
    cell.points.resize(in.Count(POINT_SIZE));
    LayoutCell(in, cell);
    if (!IsFinite(cell.origin) || !IsFinite(cell.step)) return false;
  }
  return !in.failed;
}

// The head must keep the order in which ReadFile takes it, and the count of points comes before
// its cell because the reader sizes the list from it.
void s_GAM_rain::WriteFile(const char* path) const {
  s_ByteWriter out;
  out.U32(FILE_VERSION);
  for (const auto& [x, y, z] : FRAME) out.Vec3(ToWorld(array, {x, y, z}));
  out.F32(height_tolerance);
  out.F32(spacing);
  out.F32(cell_size);
  LayoutGrid(out, *this);
  for (const s_GAM_RainCell& cell : cells) {
    out.U32(static_cast<u32>(cell.points.size()));
    LayoutCell(out, cell);
  }
  COL_WriteCache(path, std::move(out.bytes));
}
