// A move that a script has ordered, and the answers that wait for the script.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_GM_Hideout;
class c_GM_pl_ai;
class c_GNT_player;
struct s_GM_pl_ai_movedata;

struct s_GM_pl_ai_answer {
  u32 number = 0;
  u32 result = 0;  // 1 arrived, 2 failed, 3 stopped or replaced
};

struct s_GM_pl_ai_scriptmove {
  c_GM_pl_ai* owner = nullptr;
  u32 callback = 0;  // the script's number for it; 0: it has ended
  std::vector<s_GM_pl_ai_answer> answers;

  void FromScript_MoveAt(const c_Vector3* target, c_GM_Hideout* hideout, u32 number);
  static bool ScriptMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);
  static bool DeliverAnswers(c_GNT_player* to);  // true: there were some
};
