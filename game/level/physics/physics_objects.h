// Movable objects of a level: the physics world's start, who collides with whom, start places, objects that let a
// character out, and objects that break the glass they fly through.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/physics/bodies.h"

struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

void GAM_PHS_Start(t_TesmorCb on_round);
void GAM_PHS_InitCollisionGroups();
u32 GAM_PHS_GroupFlagsToMask(u32 phs_flags);  // a group's number, 0 to 31
u32 GAM_PHS_GetGroupCollideMask(u32 group);   // bit j: it collides with group j
// What every body of the game tells: it moves, rests, touches something, leaves the level.
int GM_AIGA_OnTesmorState(u32 event, void* data);

c_Vector3 GAM_PHS_WorldPos(const s_NOD*);  // the origin for one without a place

struct s_GAM_PhsStartState {
  s_NOD* nod = nullptr;
  c_Vector3 position, rotation;
};

class c_GAM_PhsObjects {
 public:
  void Tick(float dt);
  void AddSleeper(s_NOD*);  // characters pass through it for two seconds
  void AddGlassBreaker(s_NOD*);
  void RemoveGlassBreaker(s_NOD*);

  void AddStartState(s_NOD*);
  bool HasStartState(const s_NOD*) const;
  void RestoreNod(s_NOD*);
  void RestoreAll();
  void GetStartWorldMatrix(s_NOD*, c_Matrix* out) const;

  void Save(const s_SAV_Writer& out);  // save block 37
  void Load(const s_SAV_Reader& in);
  void Release();
  void Forget(const s_NOD*);  // the node goes

 private:
  struct s_Sleeper {
    s_NOD* nod = nullptr;
    float time = 0;
    u32 flags = 0;  // of its physics state before
  };
  struct s_GlassBreaker {
    s_NOD* nod = nullptr;
    float time = 0;
    c_Vector3 last;
  };
  static void Restore(const s_GAM_PhsStartState&);
  static void BreakGlass(const c_Vector3& from, const c_Vector3& to);
  const s_GAM_PhsStartState* Find(const s_NOD*) const;
  void TickSleepers(float dt);
  void TickGlassBreakers(float dt);

  std::vector<s_GAM_PhsStartState> start_states;
  std::vector<s_Sleeper> sleepers;
  std::vector<s_GlassBreaker> breakers;
};
extern c_GAM_PhsObjects GAM_phs_objects;
