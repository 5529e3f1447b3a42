// What the AI of a level shares, and what scripts ask of it as a whole. One of each.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/ai/movement/controller.h"
#include "game/core/spans.h"

class c_GM_player;
struct s_GM_area;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_AI_props;

// Drawn polygons that scripts make obstacles of: a closed gate, a barricade.
class c_GM_AiBlockers {
 public:
  static u32 Add(s_NOD* polygon, const c_Vector3* offset);  // its id, 0 for a broken one; `offset` may be null
  static bool Remove(u32 id);
  static void ReleaseAll();
  static void ForgetEndedScripts();  // what they have closed
  static void Save(const s_SAV_Writer& out);
  static void Load(const s_SAV_Reader& in);
};

enum e_GM_loudshotflag : u32 { LOUD_SHOT_LOCAL_HUMAN = 1, LOUD_SHOT_STAYS = 2 };

// Areas that tell the level script of shots in them.
class c_GM_LoudShots {
 public:
  static void Add(const s_GM_area* area, u32 value, u32 flags);  // e_GM_loudshotflag
  static bool Remove(u32 value);                                 // true = there was one
  static void ReleaseAll();
  static void ForgetEndedScripts();  // their areas
  static void OnShot(const c_Vector3& at, c_GM_player* shooter, u32 kind);
  static void Save(const s_SAV_Writer& out);
  static void Load(const s_SAV_Reader& in);
  static void SaveFlags(const s_SAV_Writer& out);  // of the areas in their order, in a block of their own
  static void LoadFlags(const s_SAV_Reader& in);
};

// The numbers by which saved games know the callbacks of moves; 0 is none.
class c_GM_CallbackDB {
 public:
  static constexpr u32 SLOTS = 32;
  static constexpr u32 TESTER_SLOT = 9;  // of the developers' tester of ways, which sets it
  static void Set(u32 id, t_GM_MoveCallback callback);
  static u32 GetId(t_GM_MoveCallback callback);
  static t_GM_MoveCallback Get(u32 id);
};

// How many characters may look and decide in a second: each draws a number and waits for it.
struct s_GM_AiTickets {
  struct s_Channel {
    float acc = 0;
    u32 served = 0, issued = 0;

    u32 Take() { return ++issued; }
    bool IsServed(u32 ticket) const { return ticket <= served; }
    void DoTick(float dt, float period);
  };
  s_Channel sight, battle;

  void DoTick(float dt);
  static void GetRates(s_SC_AI_props* out);
  static void SetRates(const s_SC_AI_props* props);
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
};
extern GM_OfLevel<s_GM_AiTickets, GM_SavedIn<SAV_AI>> GM_ai_tickets;

struct s_GM_AiPace {  // seconds between two; what scripts set lasts from mission to mission
  float sight = 0.03f, battle = 0.15f;
};
extern GM_OfGame<s_GM_AiPace, GM_SavedIn<SAV_AI>> GM_ai_pace;

enum e_GM_AiStat : u32 {
  AI_STAT_MOVE_TO_COVER = 1,
  AI_STAT_FIND_HIDEOUT,
  AI_STAT_FIND_ANY_HIDEOUT,
  AI_STAT_CAN_USE_HIDEOUT,
  AI_STAT_OWN_SPOT,
  AI_STAT_SPOT,
  AI_STAT_SEE_KNOWN,
  AI_STAT_PASS,  // and the next three: those that look further
  AI_STAT_SECTORS = AI_STAT_PASS + 4,
};

// How often the costly questions are asked, and answered with yes.
struct s_GM_AiStats {
  static constexpr u32 ENTRIES = 20;
  static const char* const names[ENTRIES];  // null: unused
  struct s_Count {
    u32 hits = 0, calls = 0;
  };
  float acc = 0;
  s_Count current[ENTRIES], last_second[ENTRIES], shown[ENTRIES];

  bool Count(u32 entry, bool hit) {
    current[entry].calls++;
    current[entry].hits += hit;
    return hit;
  }
  void DoTick(float dt);
};
extern GM_OfLevel<s_GM_AiStats, GM_NotSaved<"for developers">> GM_ai_stats;
