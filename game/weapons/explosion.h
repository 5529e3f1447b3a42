// A blast: where, how strong, who caused it, what it shows. The server carries it out and tells the clients.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct s_GNT_BitStream;

enum e_GM_ExplosionFlag : u32 {
  EXPL_MARKED = 1,  // the damage makes no team kills
  EXPL_NO_IMPULSES = 2,
  EXPL_THROUGH_WALLS = 4,          // for physics objects
  EXPL_THROUGH_WALLS_PLAYERS = 8,  // for characters
  EXPL_NO_SCORCH = 0x10,
};

struct s_GM_explosion {
  u32 flags = 0;   // e_GM_ExplosionFlag
  u32 player = 0;  // who caused it, 0 = nobody
  c_Vector3 center;
  float radius = 0;
  float damage = 0;   // at the centre
  float impulse = 0;  // on physics objects
  float budget = 0;   // what it may lose in what stands in its way
  u32 weapon = 0;
  u32 particles = 0, sound = 0;
  u32 script_value = 0;  // for the scripts of objects
  // A blast may be limited to one direction: up and down, and around. Radians; without an angle it goes everywhere.
  float elevation = 0, elevation_half = 0;
  float heading = 0, heading_half = 0;

  // ComputeDirs makes these of the four angles, before the blast is queued.
  float heading_cos = 1, elevation_cos = 1;
  c_Vector3 heading_dir, elevation_dir;

  void ComputeDirs();
  bool IsInCone(const c_Vector3& offset) const;  // from the centre
  void WriteBits(s_GNT_BitStream* stream) const;
  bool ReadBits(s_GNT_BitStream* stream);  // false: cut off or not to be believed
  // What is left of the blast at a point, 0 behind what it does not pass. `ignore`: an object or a character.
  float GetSight(const c_Vector3& offset, const void* ignore, u32 max_hits) const;
};
template <class IO>
void Layout(IO& io, s_GM_explosion& e);
