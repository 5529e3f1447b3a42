// The standing order of a computer-controlled character to get somewhere, and how far it has come.
#pragma once

#include <memory>

#include "base/math.h"
#include "base/types.h"
#include "game/ai/area.h"

class c_GM_Hideout;
class c_GM_pl_ai;
class c_GM_player;
struct s_GM_pl_ai_movedata;
struct s_SC_P_Ai_MainTask;

enum e_GM_pl_ai_taskflag : u32 {  // of a main task
  AI_MAIN_ANY_COVER = 1,          // when none hides
  AI_MAIN_KEEP = 2,               // when done
  AI_MAIN_ALERT_TESTS = 4,        // in battle too
  AI_MAIN_APPROACH = 8,           // each cover is nearer than the one before
  AI_MAIN_WAIT_FOR_CHECKS = 0x10,
  AI_MAIN_TOWARDS_ENEMIES = 0x20,
  AI_MAIN_TOWARDS_SUSPECTS = 0x40,
  AI_MAIN_ONLY_CALM = 0x80,  // no steps when alert or in battle
  AI_MAIN_LEASH_WAY = 0x100,
  AI_MAIN_NO_COVER_MOVES = 0x200,
  AI_MAIN_QUIET_DONE = 0x400,
  AI_MAIN_QUIET_STEP = 0x800,
  AI_MAIN_DONE = 0x10000,  // and kept
  AI_MAIN_FRESH = 0x20000,
  AI_MAIN_AWAY = 0x40000,  // done, but something else has taken him from there, until he is back
};
enum e_GM_pl_ai_taskstate : u32 { AI_MAIN_WAITING = 1, AI_MAIN_STEPPING = 2 };

struct s_GM_pl_ai_maintask {  // how far it has come, then what was ordered
  c_GM_pl_ai* owner = nullptr;
  u32 state = 0;  // e_GM_pl_ai_taskstate
  float step_timer = 0;
  c_GM_Hideout* hideout = nullptr;  // of the last step
  float approach = 0;               // its way to the goal
  float wait = 0;
  u32 id = 0;                     // 0 = none
  u32 flags = 0;                  // e_GM_pl_ai_taskflag
  c_GM_player* player = nullptr;  // whom it follows
  c_Vector3 pos;
  std::unique_ptr<s_GM_area> area;
  float stepDist = 0, radius = 0, height = 0, keepNear = 0;
  float arriveDist = 0, arriveHeight = 0;
  float battleMoveDist = 0, battleHoldDist = 0, alertMoveDist = 0, alertHoldDist = 0;
  float percent = 0, leash2 = 0, waitMin = 0, waitRand = 0;

  void SetMainTask(const s_SC_P_Ai_MainTask* record);
  void DoTick(float dt);
  void Interrupt();       // afterwards he comes back to where he is to stay
  void StayHere();        // where a script or a vehicle has taken him meanwhile
  void End(bool silent);  // silent: only the level script hears of it
  void Drop();            // nobody does
  static bool MainTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);

 private:
  bool IsDone() const;
  bool CheckDone(bool silent);
  bool Step();  // false: not now
};
