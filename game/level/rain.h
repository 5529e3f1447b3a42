// Rain over the areas that the level's rain objects mark.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_NOD;

constexpr u32 RAIN_DROPS = 4096;  // at most in the air

// Where a drop can land, packed as in "rain%d.dat": places are fractions of the cell.
struct s_GAM_RainPoint {
  u16 height = 0;
  u8 x = 0, y = 0;
  u8 neighbours = 0;    // bit k: a drop may land at RAIN_NEIGHBOURS[k] as well
  u8 phase = 0;         // hundredths of a second until the next drop
  u8 splash = 0;        // of the ground's material, 0 = none
  u8 height_low = 0;    // height classes of the neighbours: lowest bit each ...
  u16 height_high = 0;  // ... and the upper two
};

// Where the eight neighbours of a point or a cell lie.
constexpr float RAIN_NEIGHBOURS[8][2] = {{-1, -1}, {-1, 0}, {-1, 1}, {0, -1}, {0, 1}, {1, -1}, {1, 0}, {1, 1}};

struct s_GAM_RainCell {
  c_Vector3 origin, step;
  std::vector<s_GAM_RainPoint> points;

  c_Vector3 GetPlace(const s_GAM_RainPoint&) const;
};

struct s_GAM_rain {
  float start_height = 0;  // above the camera
  float height_tolerance = 0;
  float slant_x = 0, slant_y = 0;
  float spread = 0, fall_speed = 0;
  u32 pause = 0, pause_range = 1;  // hundredths of a second
  float margin = 0, sideways = 0;
  u32 colour = 0;
  float spacing = 1, cell_size = 1;
  float min_x = 0, min_y = 0, max_x = 0, max_y = 0;
  u32 columns = 0, rows = 0;
  std::vector<s_GAM_RainCell> cells;
  s_NOD *nod = nullptr, *array = nullptr;
  c_Vector3 plane_normal;  // no rain above the plane of `array`
  float plane_distance = 0;

  bool Init(s_NOD*);  // from the rain object's settings and its file, which is made when needed; false = no rain here
  c_Vector3 GetNeighbourOffset(const s_GAM_RainPoint&, u32 k) const;

 private:
  bool _InitData();
  bool ReadFile(const char* path);
  void WriteFile(const char* path) const;
};

struct s_GAM_RainDrop {
  c_Vector3 start, direction, sideways;
  float splash_time = 0, splash_start = 0, splash_end = 0;
  float length = 0, speed = 0, margin = 0, travelled = 0;
  u32 colour = 0;
  float splash_size = 1;
  u8 splash = 0, variant = 0, ground = 0;
};

class c_GAM_RainManager {
 public:
  void Init();
  void Tick(float dt);
  void Render();
  void Release();
  const std::vector<s_GAM_RainDrop>& GetDrops() const { return drops; }
  const std::vector<s_GAM_rain>& GetAreas() const { return areas; }

 private:
  void LetFall(const std::vector<s_GAM_RainDrop>& fresh, float seconds);

  std::vector<s_GAM_rain> areas;
  std::vector<s_GAM_RainDrop> drops;
  u32 texture = 0;
  float rest = 0;  // seconds that did not make a whole hundredth yet
};
extern c_GAM_RainManager GAM_rain;
