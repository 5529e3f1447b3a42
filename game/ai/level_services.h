// What level scripts ask of the AI as a whole. One of each for the level.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_Hideout;
struct s_GM_area;
struct s_NOD;
struct s_SC_AI_props;

// Drawn polygons that scripts make obstacles of: a closed gate, a barricade.
class c_GM_AiBlockers {
 public:
  static u32 Add(s_NOD* polygon, const c_Vector3* offset);  // its id; `offset` may be null
  static int Remove(u32 id);
  static void ReleaseAll();
};

enum e_GM_loudshotflag : u32 { LOUD_SHOT_LOCAL_HUMAN = 1, LOUD_SHOT_STAYS = 2 };

// Areas that tell the level script of shots in them.
class c_GM_LoudShots {
 public:
  static void Add(const s_GM_area* area, u32 value, u32 flags);  // e_GM_loudshotflag
  static int Remove(u32 value);                                  // 1 = there was one
  static void ReleaseAll();
};

// How many characters may look and decide in a second.
struct s_GM_AiTickets {
  static void GetRates(s_SC_AI_props* out);
  static void SetRates(const s_SC_AI_props* props);
};
