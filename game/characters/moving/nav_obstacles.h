// What characters put into the AI's navigation arrays: their own body while they stand still, and the line of fire of
// the local player.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/ai/navigation/obstacle.h"

class c_GM_Hideout;
class c_GM_player;
struct s_SAV_Reader;
struct s_SAV_Writer;

struct s_GM_pl_blocker {
  s_GM_pl_blocker(c_GM_player* player, float half_size) : owner(player), size(half_size) {}

  u32 in_array = 0;
  c_GM_player* const owner;
  float size;       // half the side of its square
  float timer = 0;  // until the next check
  c_Vector3 pos;
  s_GM_AiObstaclePoly polygon;
  c_Vector3 corners[4];

  void SetPos(const c_Vector3& centre);
  void ReleaseIfNear(const c_Vector3& point);
  void DoTick(float dt, bool standing);
  void Add();
  void RemoveFromArray();
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
};

struct s_GM_pl_hideout {  // one that a human stands in: the AI plans without it
  c_GM_Hideout* place = nullptr;
  float timer = 1;                          // until the next look for one
  c_Vector3 checked_pos{1e9f, 1e9f, 1e9f};  // at first nowhere
};

struct s_GM_pl_fireline {
  c_GM_player* owner = nullptr;
  float place_time = 0;            // until it may be placed anew
  float hold_time = 0;             // until it is taken away
  float ask_time = 0;              // until he may ask again
  s_GM_AiObstaclePoly polygon[2];  // near, far

  void Init(c_GM_player* player);
  void Release();
  void Set(const c_Vector3& eye, const c_Vector3& aim);
  void DoTick(float dt);
  void RemoveIfExpired();
  bool IsAllyInLine(const c_Vector3& start, const c_Vector3& dir) const;

 private:
  void AskAside();
};
