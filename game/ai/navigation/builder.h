// Turns the polygons that a level's designer drew into the ground of the arrays: what is walkable, less what is
// blocked, and a body's width away from every border.
#pragma once

#include <string>

#include "base/types.h"
#include "game/ai/navigation/outline.h"

class c_GM_AiArray;

struct s_AIA_Flaw {  // for which nobody could walk anywhere
  std::string text;
  u32 entity = 0;  // whose polygon it is
};

class c_GM_AiArrayBuilder {
 public:
  struct s_Polygon {
    outline::t_Ring points;  // counter-clockwise
    u32 flags = 0;
    std::string name;  // for the log, with the place: many are called alike
    u32 entity = 0;    // of the scene
  };

  void SetShrink(float distance) { shrink = distance; }
  // Corners that turn by more than these are cut off instead of drawn out to a point.
  void SetBlockedCornerAngle(float angle) { blocked_cosine = std::cos(angle); }
  void SetWalkableCornerAngle(float angle) { walkable_cosine = std::cos(angle); }
  // Degenerate polygons are left out with a log line.
  void AddWalkable(outline::t_Points points, u32 flags, const std::string& name, u32 entity = 0);
  void AddBlocked(outline::t_Points points, const std::string& name);

  bool Run(s_AIA_Flaw* flaw = nullptr);  // false: a walkable polygon crosses itself; the log names it
  const std::vector<s_Polygon>& GetResult() const { return result; }
  // Builds an empty array from the result. For each of its polygons the place in the result that it was made of.
  std::vector<size_t> Fill(c_GM_AiArray* array) const;
  // Names in the log the ground that overlaps other ground, and each island. Both can be walked on.
  void ReportFlaws(c_GM_AiArray* array, std::span<const size_t> origins) const;

 private:
  void ShrinkWalkable();
  void GrowRing(outline::t_Ring* ring) const;
  void SubtractAll(const s_Polygon& ground, std::span<const s_bound> blocked_bounds);

  std::vector<s_Polygon> walkable, blocked, result;
  float shrink = 0;
  float blocked_cosine = 1, walkable_cosine = 1;
};
