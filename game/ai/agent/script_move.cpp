/*
 * Carries out a move that a script has ordered and keeps its outcome until it can be handed back.
 * An order goes to the owner's MoveTo with ScriptMoveCallback, which puts the script's number and
 * a result into answers. DeliverAnswers later empties that queue into the player's script object.
 */
#include "game/ai/agent/script_move.h"

#include <utility>

#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/players/player.h"

void s_GM_pl_ai_scriptmove::FromScript_MoveAt(const c_Vector3* target, c_GM_Hideout* hideout, u32 number) {
  owner->main_task.hideout = nullptr;
  owner->main_task.StayHere();
  s_GM_pl_ai_errand& errand = owner->errand;  // he leaves the body that he was on his way to
  if (errand.task == AI_TASK_SEARCH_BODY && errand.stage < AI_STAGE_PREPARING) errand.task = AI_TASK_NONE;
  owner->MoveTo("FromScript_MoveAt", *target,
                {.flags = hideout ? AI_MOVE_EXACT : 0, .callback = ScriptMoveCallback, .hideout = hideout});
  callback = number;  // only now: the move that it replaces has answered with its own
}

bool s_GM_pl_ai_scriptmove::ScriptMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data) {
  constexpr u32 RESULT_STOPPED = 3;
  s_GM_pl_ai_scriptmove& order = ai->script_move;
  if (event == AI_MOVE_PARAMS) {
    data.params->stance = ai->script_mode_props.moveStance;
    data.params->pace = ai->script_mode_props.movePace;
  } else if (order.callback) {
    // Zeroing the number as it is queued lets each number be answered once at most; later events
    // find 0 and add nothing.
    order.answers.push_back({std::exchange(order.callback, 0), event == AI_MOVE_STOPPED ? RESULT_STOPPED : event});
  }
  return true;
}

bool s_GM_pl_ai_scriptmove::DeliverAnswers(c_GNT_player* to) {
  c_GM_pl_ai* const ai = to->character ? to->character->ai.get() : nullptr;
  if (!ai || ai->script_move.answers.empty()) return false;
  // The queue is moved out before the calls, so a script that orders another move from its
  // callback adds to a fresh list, not to the one being walked.
  for (const s_GM_pl_ai_answer& answer : std::exchange(ai->script_move.answers, {}))
    if (to->info.script) to->info.script->_Call_AI_MoveAt_Callback(answer.number, answer.result);
  return true;
}
