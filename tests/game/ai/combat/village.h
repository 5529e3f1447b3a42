// Walls and huts for fights: a wall from (-2, -30) to (2, -30), with open ground to its south.
#pragma once

#include "engine/core/angles.h"
#include "game/ai/agent/measures.h"
#include "game/script/functions/ai.h"
#include "tests/game/ai/mind/field.h"

class Village : public c_Field {
 protected:
  static constexpr c_Vector3 BEHIND_WALL{0, -29.2f, 0}, OPEN_GROUND{0, -46, 0};

  void SetUp() override { Open("levels\\village\\village.sco"); }

  static bool Faces(const c_GM_player* who, const c_Vector3& point, float within = 0.1f) {
    return std::fabs(COM_hlp_GetAnglesDiff(who->view.yaw, AI_Heading(point - who->pos))) < within;
  }
  c_GM_player* Target(u32 side, c_Vector3 at) {  // a dummy that outlasts the test
    c_GM_player* const target = Dummy(side, at);
    target->health.SetFull(1e5f);
    target->health.Restore();
    return target;
  }
  static void Walk(c_GM_player* who, c_Vector3 to, i32 stance, i32 pace) {
    const s_GM_pl_ai_moveparams params{stance, pace};
    who->ai->MoveTo("test", to, {.params = &params});
  }
};
