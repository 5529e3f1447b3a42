// Finding nodes along a ray and inside a rectangle of the view.
#pragma once

#include <cfloat>
#include <vector>

#include "game/editor/selection/selection.h"

enum class e_ED_Sought {
  seen,        // what the view shows
  choice,      // what the designer may point at: parts of models, too, that have no look, when he selects those
  ground,      // what things can stand on: no plants, lights, people, sounds
  everything,  // rooms, too, and whatever else is drawn for nobody
};

struct s_ED_RayPick {
  c_Vector3 start, segment;
  u32 filter = PICK_ALL;
  e_ED_Sought sought = e_ED_Sought::seen;
  float best = FLT_MAX;  // share of the segment
  s_NOD* nod = nullptr;  // null = no hit
  c_Vector3 point{}, normal{};
};
struct s_ED_RectPick {
  float rect[4] = {};  // left, top, right, bottom
  u32 entity = 0;      // the one that is being asked
  std::vector<s_ED_SelItem> found;

  void PickList_Push(s_NOD*);
};

s_ED_RayPick ED_SEL_RayAtScreen(float x, float y);   // from the camera (or the map's top) through a pixel, 1000 m deep
s_ED_RayPick ED_SEL_RayPickScene(s_ED_RayPick ray);  // the nearest hit of all entities
s_ED_RayPick ED_SEL_RayPickGround(s_ED_RayPick ray);
void ED_SEL_RayPickTree(s_NOD* root, s_ED_RayPick*);
void ED_SEL_RectPickTree(s_NOD* root, s_ED_RectPick*);

// The nearest hit face of the trees along the ray, without the sky, hidden nodes and what is or lies below `excluded`.
// True when it is nearer than `nearest` was, counted in lengths of `direction`.
bool ED_NOD_RayHitFaces(c_Vector3 origin, const std::vector<s_NOD*>& trees, const std::vector<s_NOD*>& excluded,
                        c_Vector3 direction, float* nearest);
