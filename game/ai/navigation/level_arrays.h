// The navigation arrays of the running level, made from the polygons of its scene, and the objects that lie on them.
#pragma once

#include <memory>
#include <vector>

#include "game/ai/navigation/obstacle.h"

struct s_AIA_Flaw;
struct s_NOD;

bool GM_AIGA_Init(s_AIA_Flaw* flaw = nullptr);  // true = built, else the log names the ground that crosses itself
void GM_AIGA_Release();                         // with the obstacles of objects

// World positions of the vertices of an "AIA poly" node; false and a log line when one of them is missing.
bool GM_AIGA_GetPolygonPoints(const s_NOD* polygon, std::vector<c_Vector3>* out);
c_Vector3 ED_AIARRAY_SumVertexPositions();  // of all "AIA vertex" nodes: changes when the ground is edited

// Movable objects stand in the way while they rest.
class c_GM_AiDynObstacles {
 public:
  void AddNod(s_NOD* nod);
  void RemoveNod(const s_NOD* nod);
  void UpdateNod(const s_NOD* nod);        // the object has come to rest
  void ReleaseNodPolys(const s_NOD* nod);  // the object moves
  void UpdateAll();                        // bodies that were loaded tell nobody whether they rest
  void ReleaseAll() { entries.clear(); }

 private:
  struct s_GM_AiDynObstacle {
    s_NOD* nod = nullptr;
    std::vector<std::unique_ptr<s_GM_AiObstaclePoly>> obstacles;
  };
  s_GM_AiDynObstacle* Find(const s_NOD* nod);

  std::vector<s_GM_AiDynObstacle> entries;
};
extern c_GM_AiDynObstacles GM_ai_dyn_obstacles;
