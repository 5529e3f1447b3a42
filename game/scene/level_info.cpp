/*
 * Reads a level's settings from level.ini and its maps from level.tga. Load first releases what
 * was set before, then strikes out requested maps that the settings turn off, and LoadMaps splits
 * the picture's channels into those that remain. Water records write straight into the collision
 * materials, so Remember keeps the former values and Release puts them back. LookupVisibility
 * turns a world position into a pixel of the visibility map.
 */
#include "game/scene/level_info.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/images.h"
#include "engine/files/ini.h"
#include "engine/physics/materials.h"
#include "engine/physics/water.h"
#include "game/core/level_folder.h"
#include "game/scene/scenes.h"

constexpr float DEFAULT_WATER_DEPTH = 5;

c_GAM_LevelInfo GAM_level_info;
float GAM_LevelWaterDepth = DEFAULT_WATER_DEPTH;

struct c_GAM_LevelInfo::s_Overwritten {
  c_COM_ColMat* material = nullptr;
  u32 fog_on = 0, fog_colour = 0;
  std::array<float, 5> water{};
  i32 sound = 0;
};

// Defined down here because destroying the list of s_Overwritten needs the complete type.
c_GAM_LevelInfo::c_GAM_LevelInfo() = default;
c_GAM_LevelInfo::~c_GAM_LevelInfo() = default;

// ---- records ----

template <class F>
static void ForEachRecord(const char* path, const char* key, const char* format, F read) {
  u32 size = 0;
  // Strings take 64 bytes in a record and other letters 4, so "siiifffff" makes 64 + 8 * 4 = 96. A
  // format with wider values would break the stepping below.
  for (const char* c = format; *c; c++) size += *c == 's' ? 64 : 4;
  void* records = nullptr;
  u32 count = 0;
  if (!INI_read_file(path, key, format, &records, &count)) return;
  for (u32 i = 0; i < count; i++) {
    s_ByteReader in(static_cast<const u8*>(records) + i * size, size);
    read(in);
  }
  INI_release(records);
}

// The last of equal records holds.
static float LastFloat(const char* path, const char* key) {
  float value = 0;
  ForEachRecord(path, key, "f", [&](s_ByteReader& in) { in.Value(value); });
  return value;
}
static i32 LastInt(const char* path, const char* key) {
  i32 value = 0;
  ForEachRecord(path, key, "i", [&](s_ByteReader& in) { in.Value(value); });
  return value;
}

static c_COM_ColMat* FindMaterial(const std::string& name) {
  if (name.size() < 2) return nullptr;
  // The first two characters form the key, the first one lowest: "WA" gives 0x4157. The u8 casts
  // keep characters above 127 from spreading their sign into the upper bits.
  return COM_COLMAT_GetFromName(static_cast<u8>(name[0]) | u32{static_cast<u8>(name[1])} << 8, true);
}

// ---- settings ----

void c_GAM_LevelInfo::Load(u32 requested) {
  // Has to come before LoadWater: otherwise Remember could take the former level's values for the
  // materials' own.
  Release(LMAP_RAIN | LMAP_VISIBILITY | LMAP_AI);
  flags = 0;
  lower = upper = 0;
  use_everywhere = 0;
  knife_marks_stay = 0;
  visibility = 1;
  GAM_LevelWaterDepth = DEFAULT_WATER_DEPTH;
  const std::string path = std::string(GAM_GetLevelSubDir()) + "\\level.ini";
  if (!BF_FileExist(path.c_str())) return;
  const char* file = path.c_str();
  // A missing key reads as 0 and so drops the map. Written as a negation, the test drops it for a
  // NaN as well.
  if (requested & LMAP_RAIN && !(LastFloat(file, "RAIN_visibility") >= 0.1f)) requested &= ~LMAP_RAIN;
  if (requested & LMAP_VISIBILITY && !LastInt(file, "VIS_use")) requested &= ~LMAP_VISIBILITY;
  if (requested & LMAP_VISIBILITY)
    ForEachRecord(file, "VIS_ext", "iff", [this](s_ByteReader& in) {
      in.Value(use_everywhere);
      in.Value(lower);
      in.Value(upper);
    });
  if (requested & LMAP_AI && !LastInt(file, "AI_use")) requested &= ~LMAP_AI;
  // Water doesn't depend on `requested`: it is loaded even when no map is wanted.
  LoadWater(file);
  knife_marks_stay = static_cast<u32>(LastInt(file, "KNIFEMARK_forever"));
  if (requested) LoadMaps((std::string(GAM_GetLevelSubDir()) + "\\level.tga").c_str(), requested);
}

void c_GAM_LevelInfo::Remember(c_COM_ColMat* m) {
  // Only the first call for a material counts. With a WATER_fog and then a WATER_sound record for
  // the same one, a second entry would hold the level's fog as the original.
  for (const s_Overwritten& old : overwritten)
    if (old.material == m) return;
  s_Overwritten old{m, m->fog_on, m->fog_colour, {}, m->water_sound};
  std::copy_n(m->water, old.water.size(), old.water.begin());
  overwritten.push_back(old);
}

void c_GAM_LevelInfo::LoadWater(const char* path) {
  ForEachRecord(path, "WATER_fog", "siiifffff", [&](s_ByteReader& in) {
    std::string name;
    in.Text(name, 64);
    const u32 red = in.U32(), green = in.U32(), blue = in.U32();
    c_COM_ColMat* material = FindMaterial(name);
    // Leaves only this record; the next ones are still read.
    if (!material) return COM_message("WATER_fog: material %s is not found", name.substr(0, 2));
    Remember(material);
    material->fog_on = 1;
    // 10, 20, 30 gives 0x0A141E. Parts above 255 would carry into their neighbour.
    material->fog_colour = (red << 16) + (green << 8) + blue;
    for (float& value : material->water) in.Value(value);
    // Ends as the greatest depth among the records, and at least DEFAULT_WATER_DEPTH.
    GAM_LevelWaterDepth = std::max(GAM_LevelWaterDepth, material->water[WAT_DEPTH]);
  });
  ForEachRecord(path, "WATER_sound", "si", [&](s_ByteReader& in) {
    std::string name;
    in.Text(name, 64);
    c_COM_ColMat* material = FindMaterial(name);
    if (!material) return COM_message("WATER_sound: material is not found");
    Remember(material);
    in.Value(material->water_sound);
  });
}

void c_GAM_LevelInfo::Release(u32 which) {
  if (which & LMAP_RAIN) rain_map = {};
  if (which & LMAP_VISIBILITY) {
    visibility_map = {};
    visibility = 1;
  }
  if (which & LMAP_AI) ai_map = {};
  flags &= ~which;
  // Materials go back on each call, whichever maps `which` names.
  for (const s_Overwritten& old : overwritten) {
    old.material->fog_on = old.fog_on;
    old.material->fog_colour = old.fog_colour;
    std::copy_n(old.water.begin(), old.water.size(), old.material->water);
    old.material->water_sound = old.sound;
  }
  overwritten.clear();
}

// ---- maps ----

static bool IsWhite(const u8* pixel) { return pixel[0] == 255 && pixel[1] == 255 && pixel[2] == 255; }

// White pixels mark the level's origin; the map gets what stands beside them.
static void PaintOver(u8* pixels, size_t at, size_t count) {
  // Looks ahead first, across row ends too, and goes back only if all the rest is white. For 10,
  // white, white, 20 both white pixels become 20.
  size_t from = at;
  while (from < count && IsWhite(pixels + from * 3)) from++;
  if (from == count)
    for (from = at; from > 0 && IsWhite(pixels + from * 3);) from--;
  std::copy_n(pixels + from * 3, 3, pixels + at * 3);
}

void c_GAM_LevelInfo::LoadMaps(const char* path, u32 wanted) {
  s_IMG image;
  if (!BF_FileExist(path) || !IMG_LoadImage(path, &image)) return;
  LG(LOG_INFO, "Loading level info bitmap: %s", path);
  width = image.w;
  height = image.h;
  zero_x = zero_y = -1;
  const size_t count = size_t{width} * height;
  for (size_t i = 0; i < count; i++) {
    if (!IsWhite(image.pix + i * 3)) continue;
    const i32 x = static_cast<i32>(i % width), y = static_cast<i32>(i / width);
    if (zero_x < 0) {
      zero_x = x;
      zero_y = y;
      LG(LOG_INFO, "Zeromark found at [%d,%d]", x, y);
    } else {
      LG(LOG_ERROR, "Next zeromark found at [%d,%d]", x, y);
    }
    // Must be done before the channels are taken, or the mark would enter each map as 255.
    PaintOver(image.pix, i, count);
  }
  if (zero_x < 0) LG(LOG_ERROR, "No zeromark found");

  const auto take = [&](u32 map, int channel, std::vector<u8>* out) {
    if (!(wanted & map)) return;
    out->resize(count);
    for (size_t i = 0; i < count; i++) (*out)[i] = image.pix[i * 3 + static_cast<size_t>(channel)];
    if (map != LMAP_RAIN && std::find(out->begin(), out->end(), 255) != out->end()) COM_message("255!");
    flags |= map;
  };
  take(LMAP_RAIN, 2, &rain_map);
  take(LMAP_VISIBILITY, 1, &visibility_map);
  take(LMAP_AI, 0, &ai_map);
  IMG_Free(&image);
  std::array<u32, 256> points{};
  for (u8 type : rain_map) points[type]++;
  for (u32 type = 0; type < points.size(); type++)
    if (points[type]) LG(LOG_INFO, "Rain type %d : points count %d", type, points[type]);
}

float c_GAM_LevelInfo::LookupVisibility(float x, float y, float at_height) {
  visibility = 1;
  if (!(flags & LMAP_VISIBILITY) || visibility_map.empty()) return 1;
  // With lower >= upper the height doesn't matter.
  if (lower < upper && (at_height < lower || at_height > upper)) return 1;
  const float scale = ED_scene_state.bitmap_scale;
  // Rows count downwards while the world's y goes up, hence the minus. With a scale of 0.5 and the
  // mark at (100, 200), the point (10, 20) falls on column 105, row 190.
  const float px = scale * x + static_cast<float>(zero_x), py = static_cast<float>(zero_y) - scale * y;
  // clamp lets a NaN through, and turning that into an index is undefined.
  if (!IsFinite(px) || !IsFinite(py)) return 1;
  const auto pixel = [this](float column, float row) {
    const auto inside = [](float v, u32 size) {
      // Beyond the picture its edge pixels go on.
      return static_cast<size_t>(std::clamp(v, 0.0f, static_cast<float>(size - 1)));
    };
    return static_cast<float>(visibility_map[inside(row, height) * width + inside(column, width)]);
  };
  // floor, not a cast, keeps the fractions in 0 to 1 left of the picture too: -0.25 gives column
  // -1 and fx 0.75.
  const float left = std::floor(px), top = std::floor(py), fx = px - left, fy = py - top;
  const float upper_row = pixel(left, top) * (1 - fx) + pixel(left + 1, top) * fx;
  const float lower_row = pixel(left, top + 1) * (1 - fx) + pixel(left + 1, top + 1) * fx;
  // Map values are percentages: halfway between pixels of 50 and 100 the result is 0.75.
  visibility = (upper_row * (1 - fy) + lower_row * fy) * 0.01f;
  return visibility;
}
