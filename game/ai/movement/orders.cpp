// What the behaviours and the body ask of the movement: moves, corners, ladders, styles.
#include "base/random.h"
#include "engine/console/console.h"
#include "engine/scene/ladders.h"
#include "game/ai/agent.h"
#include "game/ai/hideout.h"
#include "game/characters/player.h"

// A move along the arm on which it stands is a step in its pose; every other one leaves the corner.
static void LeaveCorner(s_GM_pl_ai_hidepose* pose, const c_GM_Hideout* hideout, const c_Vector3& target, float param) {
  u32 end;
  float unused;
  if (hideout != pose->hideout || !hideout->Extended()->FindNearestEnd(target, &end, &unused) || end != pose->end) {
    pose->hideout = nullptr;
    return;
  }
  pose->phase = param < pose->param ? AI_CORNER_STEP_IN : AI_CORNER_STEP_OUT;
  pose->progress = 0;
}

void c_GM_pl_ai::MoveTo(const char* name, const c_Vector3& target, const s_GM_pl_ai_moveorder& order) {
  if (hide_pose.hideout) LeaveCorner(&hide_pose, order.hideout, target, order.on_arm);
  if (player->link.type == PL_LINK_GUN) player->link.UnlinkMwp(true);
  move.Go(name, target, order);
}

void c_GM_pl_ai::FindLadder() {
  constexpr float OTHER_FLOOR = 1.5f;
  if (!move.direct_state || std::fabs(player->pos.z - move.direct_target.z) < OTHER_FLOOR) return;
  bool from_below = false;
  c_BES_Ladder* const ladder = COM_LADDER_GetForAI(&player->pos, &move.direct_target, &from_below);
  if (!ladder) return;
  ladder_dir = from_below ? AI_LADDER_UP : AI_LADDER_DOWN;
  player->AttachLadder(ladder, !from_below);
}

void c_GM_pl_ai::OnReleaseAlive() {
  move.OccHO_Release();
  move.closed = {};
  hide_pose.hideout = nullptr;
  main_task.End(true);
}

// The chance decides for or against one stance; the others stay when it is against.
static void DrawStance(i32* stance, i32 drawn, float chance) {
  if (GAM_FRand() < chance) {
    if (*stance >= i32{PL_STAND} && *stance <= i32{PL_PRONE}) *stance = drawn;
  } else if (*stance == drawn) {
    *stance = PL_STAND;
  }
}

void c_GM_pl_ai::MoveStyle_Apply(i32* pace, i32* stance) const {
  enum : u32 { DECIDES_SPRINT = 1, DECIDES_PRONE = 2, DECIDES_CROUCH = 4 };
  if (mode >= std::size(move_style.mode)) return CNS_AddTxt("c_GM_pl_ai::MoveStyle_Apply() error");
  const s_SC_AI_ModeStyle& style = move_style.mode[mode];
  if (style.flags & DECIDES_SPRINT) *pace = GAM_FRand() < style.sprintChance ? AI_PACE_SPRINT : AI_PACE_NORMAL;
  if (style.flags & DECIDES_PRONE) DrawStance(stance, PL_PRONE, style.proneChance);
  if (style.flags & DECIDES_CROUCH) DrawStance(stance, PL_CROUCH, style.crouchChance);
}
