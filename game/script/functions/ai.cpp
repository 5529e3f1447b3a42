/*
 * Turns calls from scripts into calls on the level's AI services, on groups found by side and
 * number, and on the minds of single players. Orders to a player get his mind through WhomToOrder,
 * which also reports those that come too early; questions use GM_AiOf and report nothing. Where
 * the target or a needed record is missing, an order has no effect and a question answers 0 or
 * null, or leaves the caller's record as it was. SC_AiRows lists the functions with the signatures
 * under which scripts call them.
 */
#include "game/script/functions/ai.h"

#include "engine/core/messages.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/hideout.h"
#include "game/ai/level_services.h"
#include "game/characters/player.h"
#include "game/core/script/failures.h"
#include "game/level/level.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/making.h"
#include "game/script/functions/rows.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

// ---- the level ----

void SC_AI_GetProps(s_SC_AI_props* out) {
  // The rates belong to s_GM_AiTickets as a whole, not to a group or player. With a null record
  // nothing is read.
  if (out) s_GM_AiTickets::GetRates(out);
}
void SC_AI_SetProps(const s_SC_AI_props* props) {
  if (props) s_GM_AiTickets::SetRates(props);
}

// A null record answers 0, which a script can't tell from a full table.
u32 SC_AI_MovingPeril_Create(const s_SC_AI_MovingPeril* peril) {
  return peril ? GM_level.MovingPeril_Create(peril) : 0;
}
void SC_AI_MovingPeril_Update(u32 id, const s_SC_AI_MovingPeril* peril) {
  if (peril) GM_level.MovingPeril_Update(id, peril);
}
void SC_AI_MovingPeril_Remove(u32 id) { GM_level.MovingPeril_Remove(id); }

// The name has to lead to an AI polygon that carries AIA_POLY_BLOCKER. A polygon without that flag
// is reported as lost just like a name that isn't in the scene, while a null name answers 0
// without a report. `offset` may be null and is passed on as it is.
u32 SC_AI_Blocker_Add(const char* name, const c_Vector3* offset) {
  s_NOD* const nod = BES_GetNodEntity(ED_ent_list.root_nod, name);
  const s_AIA_PolyData* const polygon = ED_AIARRAY_GetPoly(nod);
  if (polygon && polygon->flags & AIA_POLY_BLOCKER) return c_GM_AiBlockers::Add(nod, offset);
  if (name) GAM_SCR_TellLost("AI polygon for blocking", name);
  return 0;
}
int SC_AI_Blocker_Remove(u32 id) { return c_GM_AiBlockers::Remove(id); }
void SC_AI_Blocker_ReleaseAll() { c_GM_AiBlockers::ReleaseAll(); }

// ---- groups ----

static c_GM_AiGroup* Group(u32 side, u32 group) { return GM_level.GetAIGroup(side, group); }

u32 SC_AI_FakeDanger_Add(u32 side, u32 group, const s_SC_AI_FakeDanger* danger) {
  c_GM_AiGroup* const found = Group(side, group);
  // The node is looked up only when both group and record exist, so below a node in hand also
  // proves that `found` and `danger` are not null.
  s_NOD* const nod = found && danger ? BES_GetNod(ED_ent_list.root_nod, danger->name) : nullptr;
  // The limit counts the dangers of this group alone and is asked before adding: with 1000 there
  // already, SC_MayMake gets 1000 against 1000.
  if (nod && !SC_MayMake("feigned dangers", found->fake_dangers.size(), 1000)) return 0;
  if (nod) return found->FakeDanger_Add(nod, danger->time);
  // Reached only when no node was found. A missing group, record or name is no lost node, so those
  // cases answer 0 without this report.
  if (found && danger && danger->name) GAM_SCR_TellLost("node", danger->name);
  return 0;
}
// Answers 0 for a group that doesn't exist, the same as for a danger the group doesn't have.
int SC_AI_FakeDanger_Remove(u32 side, u32 group, u32 id) {
  c_GM_AiGroup* const found = Group(side, group);
  return found ? found->FakeDanger_Remove(id) : 0;
}
void SC_AI_FakeDanger_ReleaseAll(u32 side, u32 group) {
  if (c_GM_AiGroup* found = Group(side, group)) found->FakeDanger_ReleaseAll();
}

void SC_AI_SetGroupProps(u32 side, u32 group, const s_SC_AI_GroupProps* props) {
  c_GM_AiGroup* const found = Group(side, group);
  if (found && props) found->SetProps(props);
}
void SC_AI_GetGroupProps(u32 side, u32 group, s_SC_AI_GroupProps* out) {
  const c_GM_AiGroup* const found = Group(side, group);
  if (found && out) found->GetProps(out);
}
void SC_AI_SetGroupStealthMode(u32 side, u32 group, int on) {
  if (c_GM_AiGroup* found = Group(side, group)) found->stealth_mode = static_cast<u32>(on);
}
int SC_AI_GetGroupStealthMode(u32 side, u32 group) {
  const c_GM_AiGroup* const found = Group(side, group);
  // A group that doesn't exist answers 0, the same as one that is free to fire.
  return found ? static_cast<int>(found->stealth_mode) : 0;
}

u32 SC_AI_Peril_Add(u32 side, u32 group, const s_SC_AI_Peril* peril) {
  c_GM_AiGroup* const found = Group(side, group);
  // The conditions run from left to right, so SC_MayMake is asked only for an existing group and a
  // given record. The limit of 1000 is for each group on its own.
  return found && peril && SC_MayMake("perils", found->perils.size(), 1000) ? found->Peril_Add(peril) : 0;
}
// Scripts get no answer from this one, so a failure goes to the message instead. A missing group
// and an unknown id give the same text, with the id in hexadecimal: 26 shows as 0000001a.
void SC_AI_Peril_Remove(u32 side, u32 group, u32 id) {
  c_GM_AiGroup* const found = Group(side, group);
  if (!found || !found->Peril_Remove(id)) COM_message("SC_AI_Peril_Remove(%d,%d,%08x) error", side, group, id);
}
void SC_AI_Peril_ReleaseAll(u32 side, u32 group) {
  if (c_GM_AiGroup* found = Group(side, group)) found->Peril_ReleaseAll();
}

// ---- tasks and modes of one player ----

// Who comes into play has a fresh mind: what he was told before is forgotten.
static c_GM_pl_ai* WhomToOrder(c_GNT_player* player) {
  // This only warns. The order still goes to his mind if he has one, and the caller works on with
  // it. A null player isn't reported.
  if (player && !GM_CharacterInPlay(player))
    GAM_SCR_TellLost("person in play, who would remember this, before", "PERSON_RESPAWNED");
  return GM_AiOf(player);
}

// Together with SC_P_Ai_SetScriptMode this keeps a task and script mode apart: each of the two
// refuses while the other is in force, reports it, and leaves the player as he was.
void SC_P_Ai_SetMainTask(c_GNT_player* player, const s_SC_P_Ai_MainTask* task) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  if (!ai || !task) return;
  // Only a task with a nonzero id is refused in script mode; one with id 0 goes through to
  // SetMainTask in either mode.
  if (task->id && ai->IsScriptMode()) {
    const c_GM_player& character = *player->character;
    return COM_message("SC_P_Ai_SetMainTask() error, player %d/%d/%d is in ScriptMode", character.GetSide(),
                       character.GetGroup(), character.GetMember());
  }
  ai->main_task.SetMainTask(task);
}

void SC_P_Ai_SetScriptMode(c_GNT_player* player, int on) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  if (!ai) return;
  // Only switching on can be refused. Switching off goes through whether he has a task or not.
  if (on && ai->main_task.id) {
    return COM_message("SC_P_Ai_SetScriptMode()\nplayer: %d/%d/%d\nerror - player has MainTask", player->info.side,
                       player->info.group, player->info.member);
  }
  // Scripts pass an int, and any nonzero number counts as on.
  ai->SetScriptMode(on != 0);
}
// A player without a mind answers 0, as if script mode were off.
int SC_P_Ai_GetScriptMode(c_GNT_player* player) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  return ai ? ai->IsScriptMode() : 0;
}

void SC_P_Ai_StopMoving(c_GNT_player* player) {
  if (c_GM_pl_ai* ai = WhomToOrder(player)) ai->move.Stop(0, "FromScript_StopMoving");
}
// The target is needed even when a hideout is given: without it nothing happens. The hideout may
// be null, which means he goes to the bare place.
void SC_P_Ai_MoveAt(c_GNT_player* player, const c_Vector3* target, c_GM_Hideout* hideout, u32 callback) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  if (ai && target) ai->script_move.FromScript_MoveAt(target, hideout, callback);
}
void SC_P_Ai_OccupyHideout(c_GNT_player* player, c_GM_Hideout* hideout) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  // A hideout that somebody occupies is left alone without a message, so that two don't end up in
  // one.
  if (ai && hideout && !hideout->occupant) ai->move.OccHO_ForSetPos(hideout);
}
// The order isn't checked for null here, unlike the records of other functions, because null is a
// valid order that ends the watching.
void SC_P_Ai_SetWatchShoot(c_GNT_player* player, const s_SC_P_AI_WatchShoot* order) {
  if (c_GM_pl_ai* ai = WhomToOrder(player)) ai->SetWatchShoot(order);
}

// ---- commands of the local player ----

void SC_P_Ai_TeamCmds_Set(c_GNT_player* player, u32 mode) {
  // The mode is handed on as the script gave it; no range is checked here.
  if (c_GM_pl_ai* ai = WhomToOrder(player)) ai->team_cmd.SetMode(mode);
}
u32 SC_P_Ai_TeamCmds_Get(c_GNT_player* player) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  return ai ? ai->team_cmd.mode : 0;
}
// Works only if he is in the mode AI_TEAM_JOINED and there is a local character to lead him.
// Otherwise nothing happens, and the leader's serial doesn't move.
void SC_P_Ai_TeamCmd_SetModeFollow(c_GNT_player* player) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  c_GM_player* const leader = GM_LocalCharacter();
  // The serial is raised before it is passed, so this command carries a number of its own: if the
  // leader stands at 4, the task gets 5 and the leader keeps 5.
  if (ai && leader && ai->team_cmd.mode == AI_TEAM_JOINED)
    ai->team_cmd.SetTask(TEAMCMD_FOLLOW, nullptr, leader, ++leader->team_cmd.serial, nullptr);
}

// ---- records that are copied ----

void SC_P_Ai_GetProps(c_GNT_player* player, s_SC_P_AI_props* out) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  // The script gets a copy, so changing it has no effect until it is given back with
  // SC_P_Ai_SetProps. Without a mind `out` keeps what it held before.
  if (ai && out) *out = ai->props;
}
void SC_P_Ai_SetProps(c_GNT_player* player, const s_SC_P_AI_props* props) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  // These go through a method of the mind, whereas the styles and script mode values below are
  // plainly assigned.
  if (ai && props) ai->SetProps(props);
}
// Replaces the whole record, also the fields the script left untouched in its own. To change one
// value, read the record with SC_P_Ai_GetMoveStyle first.
void SC_P_Ai_SetMoveStyle(c_GNT_player* player, const s_SC_P_AI_MoveStyle* style) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  if (ai && style) ai->move_style = *style;
}
void SC_P_Ai_GetMoveStyle(c_GNT_player* player, s_SC_P_AI_MoveStyle* out) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  if (ai && out) *out = ai->move_style;
}
// Replaces the whole record in the same way as the move style.
void SC_P_Ai_SetStandStyle(c_GNT_player* player, const s_SC_P_AI_StandStyle* style) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  if (ai && style) ai->stand_style = *style;
}
void SC_P_Ai_GetStandStyle(c_GNT_player* player, s_SC_P_AI_StandStyle* out) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  if (ai && out) *out = ai->stand_style;
}
// Doesn't ask whether he is in script mode, so a script may set these values before it switches
// the mode on.
void SC_P_Ai_SetScriptModeProps(c_GNT_player* player, const s_SC_P_AI_ScriptModeProps* props) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  if (ai && props) ai->script_mode_props = *props;
}
void SC_P_Ai_GetScriptModeProps(c_GNT_player* player, s_SC_P_AI_ScriptModeProps* out) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  if (ai && out) *out = ai->script_mode_props;
}
void SC_P_Ai_Medik_GetProps(c_GNT_player* player, s_SC_P_Ai_Medik* out) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  if (ai && out) *out = ai->errand.medic;
}
// The values are kept with his errands, in the same object that carries out SC_P_Ai_GotoHeal.
void SC_P_Ai_Medik_SetProps(c_GNT_player* player, const s_SC_P_Ai_Medik* props) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  if (ai && props) ai->errand.medic = *props;
}

// ---- what it knows ----

int SC_P_Ai_GetStatus(c_GNT_player* player, s_SC_P_AI_status* out) {
  // Stricter than the other questions: having a mind is not enough, his character has to be in
  // play. Otherwise the answer is 0 and `out` is left unchanged.
  const c_GM_pl_ai* const ai = GM_CharacterInPlay(player) ? GM_AiOf(player) : nullptr;
  return ai && out ? ai->GetStatus(out) : 0;
}
// `tables` is a set of bits, so values add up: 1 + 4 = 5 forgets known and glimpsed enemies and
// keeps the others.
void SC_P_Ai_Situation_Forget(c_GNT_player* player, u32 tables) {
  if (c_GM_pl_ai* ai = WhomToOrder(player)) ai->situation.Forget(tables);
}
// 0 also stands for a missing mind or a null enemy, not just for an enemy he knows nothing of.
u32 SC_P_Ai_Situation_KnowsAbout(c_GNT_player* player, c_GNT_player* enemy) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  return ai && enemy ? ai->situation.KnowsAbout(enemy) : 0;
}
// Takes the number of a single table, not bits as SC_P_Ai_Situation_Forget does: 3 means glimpsed
// here, but known and suspected there. If he has no mind, `distance` isn't written, so look at the
// answer before using it.
c_GNT_player* SC_P_Ai_Situation_GetNearest(c_GNT_player* player, u32 table, float range, float* distance) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  return ai ? ai->situation.GetNearest(table, range, distance) : nullptr;
}
void SC_P_Ai_Situation_UpdateEnemy(c_GNT_player* player, c_GNT_player* enemy) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  if (ai && enemy) ai->situation.UpdateEnemy(enemy);
}
int SC_P_Ai_CanSeePlayer(c_GNT_player* player, c_GNT_player* other, float range) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  // The other one needs a character, not just an entry as a player; without one the answer is 0.
  return ai && GM_CharacterOf(other) ? ai->situation.CanSeePlayer(other, range, true) : 0;
}

// ---- special tasks ----

void SC_P_Ai_EnterVehicle(c_GNT_player* player, s_NOD* vehicle, u32 seat) {
  if (c_GM_pl_ai* ai = WhomToOrder(player)) ai->errand.SpecTask_EnterVehicle(GM_vehicles.FindById(vehicle), seat);
}
// He is turned away when he has no mind, when the node is no mounted gun, when somebody uses the
// gun, or when it is already claimed; the last keeps two soldiers from setting out for the same
// one. 1 means that the errand has begun, not that he has reached the gun.
int SC_P_Ai_EnterMwp(c_GNT_player* player, s_NOD* gun) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  c_GM_mwp* const found = GM_mwps.FindByNod(gun);
  if (!ai || !found || found->GetUser() || ai->errand.IsMwpClaimed(found)) return 0;
  ai->errand.SpecTask_EnterMwp(found);
  return 1;
}
void SC_P_Ai_GotoHeal(c_GNT_player* player, c_GNT_player* patient) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  // GM_CharacterOf is asked first because the next step reads the patient's character. Nothing
  // here checks whether he is hurt.
  if (ai && GM_CharacterOf(patient)) ai->errand.SpecTask_GotoHeal(patient->character);
}
void SC_P_Ai_GiveAmmo(c_GNT_player* player, c_GNT_player* receiver) {
  c_GM_pl_ai* const ai = WhomToOrder(player);
  // The receiver's character is checked before it is read, as for healing.
  if (ai && GM_CharacterOf(receiver)) ai->errand.SpecTask_GiveAmmo(receiver->character);
}
// Translates the errand's own task values into numbers that scripts can rely on, so the enum may
// change without touching scripts. A player without a mind answers 0, like one who has no errand.
u32 SC_P_Ai_GetSpecTask(c_GNT_player* player) {
  const c_GM_pl_ai* const ai = GM_AiOf(player);
  if (!ai) return 0;
  switch (ai->errand.task) {
    case AI_TASK_NONE:
      return 0;
    case AI_TASK_HEAL:
      return 1;
    case AI_TASK_GIVE_AMMO:
      return 2;
    default:
      // Takes in tasks that have no number of their own; one added later reads as 255 until it
      // gets a case above.
      return 255;
  }
}

// A function is open to scripts only if it has a row here, since GAM_SCR_GetRows builds the common
// table from these lists. The text has to follow the C++ parameters in number and order, with the
// result at the end and a pointer's star before its type. Players, nodes and hideouts stand as
// unsignedlong, because a script holds them as plain numbers: the third parameter of
// SC_P_Ai_MoveAt is its hideout.
t_SC_Rows SC_AiRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_AI_FakeDanger_Add(unsignedlong,unsignedlong,*s_SC_AI_FakeDanger)unsignedlong", SC_AI_FakeDanger_Add),
      SCR_ROW("SC_AI_FakeDanger_Remove(unsignedlong,unsignedlong,unsignedlong)int", SC_AI_FakeDanger_Remove),
      SCR_ROW("SC_AI_FakeDanger_ReleaseAll(unsignedlong,unsignedlong)void", SC_AI_FakeDanger_ReleaseAll),
      SCR_ROW("SC_AI_SetGroupProps(unsignedlong,unsignedlong,*s_SC_AI_GroupProps)void", SC_AI_SetGroupProps),
      SCR_ROW("SC_AI_GetGroupProps(unsignedlong,unsignedlong,*s_SC_AI_GroupProps)void", SC_AI_GetGroupProps),
      SCR_ROW("SC_AI_SetGroupStealthMode(unsignedlong,unsignedlong,int)void", SC_AI_SetGroupStealthMode),
      SCR_ROW("SC_AI_GetGroupStealthMode(unsignedlong,unsignedlong)int", SC_AI_GetGroupStealthMode),
      SCR_ROW("SC_AI_Peril_Add(unsignedlong,unsignedlong,*s_SC_AI_Peril)unsignedlong", SC_AI_Peril_Add),
      SCR_ROW("SC_AI_Peril_Remove(unsignedlong,unsignedlong,unsignedlong)void", SC_AI_Peril_Remove),
      SCR_ROW("SC_AI_Peril_ReleaseAll(unsignedlong,unsignedlong)void", SC_AI_Peril_ReleaseAll),
      SCR_ROW("SC_AI_MovingPeril_Create(*s_SC_AI_MovingPeril)unsignedlong", SC_AI_MovingPeril_Create),
      SCR_ROW("SC_AI_MovingPeril_Update(unsignedlong,*s_SC_AI_MovingPeril)void", SC_AI_MovingPeril_Update),
      SCR_ROW("SC_AI_MovingPeril_Remove(unsignedlong)void", SC_AI_MovingPeril_Remove),
      SCR_ROW("SC_AI_Blocker_Add(*char,*c_Vector3)unsignedlong", SC_AI_Blocker_Add),
      SCR_ROW("SC_AI_Blocker_Remove(unsignedlong)int", SC_AI_Blocker_Remove),
      SCR_ROW("SC_AI_Blocker_ReleaseAll(void)void", SC_AI_Blocker_ReleaseAll),
      SCR_ROW("SC_AI_GetProps(*s_SC_AI_props)void", SC_AI_GetProps),
      SCR_ROW("SC_AI_SetProps(*s_SC_AI_props)void", SC_AI_SetProps),
      SCR_ROW("SC_P_Ai_SetMainTask(unsignedlong,*s_SC_P_Ai_MainTask)void", SC_P_Ai_SetMainTask),
      SCR_ROW("SC_P_Ai_GetProps(unsignedlong,*s_SC_P_AI_props)void", SC_P_Ai_GetProps),
      SCR_ROW("SC_P_Ai_SetProps(unsignedlong,*s_SC_P_AI_props)void", SC_P_Ai_SetProps),
      SCR_ROW("SC_P_Ai_TeamCmds_Set(unsignedlong,unsignedlong)void", SC_P_Ai_TeamCmds_Set),
      SCR_ROW("SC_P_Ai_TeamCmds_Get(unsignedlong)unsignedlong", SC_P_Ai_TeamCmds_Get),
      SCR_ROW("SC_P_Ai_TeamCmd_SetModeFollow(unsignedlong)void", SC_P_Ai_TeamCmd_SetModeFollow),
      SCR_ROW("SC_P_Ai_SetMoveStyle(unsignedlong,*s_SC_P_AI_MoveStyle)void", SC_P_Ai_SetMoveStyle),
      SCR_ROW("SC_P_Ai_GetMoveStyle(unsignedlong,*s_SC_P_AI_MoveStyle)void", SC_P_Ai_GetMoveStyle),
      SCR_ROW("SC_P_Ai_SetStandStyle(unsignedlong,*s_SC_P_AI_StandStyle)void", SC_P_Ai_SetStandStyle),
      SCR_ROW("SC_P_Ai_GetStandStyle(unsignedlong,*s_SC_P_AI_StandStyle)void", SC_P_Ai_GetStandStyle),
      SCR_ROW("SC_P_Ai_SetScriptMode(unsignedlong,int)void", SC_P_Ai_SetScriptMode),
      SCR_ROW("SC_P_Ai_GetScriptMode(unsignedlong)int", SC_P_Ai_GetScriptMode),
      SCR_ROW("SC_P_Ai_SetScriptModeProps(unsignedlong,*s_SC_P_AI_ScriptModeProps)void", SC_P_Ai_SetScriptModeProps),
      SCR_ROW("SC_P_Ai_GetScriptModeProps(unsignedlong,*s_SC_P_AI_ScriptModeProps)void", SC_P_Ai_GetScriptModeProps),
      SCR_ROW("SC_P_Ai_StopMoving(unsignedlong)void", SC_P_Ai_StopMoving),
      SCR_ROW("SC_P_Ai_MoveAt(unsignedlong,*c_Vector3,unsignedlong,unsignedlong)void", SC_P_Ai_MoveAt),
      SCR_ROW("SC_P_Ai_OccupyHideout(unsignedlong,unsignedlong)void", SC_P_Ai_OccupyHideout),
      SCR_ROW("SC_P_Ai_SetWatchShoot(unsignedlong,*s_SC_P_AI_WatchShoot)void", SC_P_Ai_SetWatchShoot),
      SCR_ROW("SC_P_Ai_GetStatus(unsignedlong,*s_SC_P_AI_status)int", SC_P_Ai_GetStatus),
      SCR_ROW("SC_P_Ai_Situation_Forget(unsignedlong,unsignedlong)void", SC_P_Ai_Situation_Forget),
      SCR_ROW("SC_P_Ai_Situation_KnowsAbout(unsignedlong,unsignedlong)unsignedlong", SC_P_Ai_Situation_KnowsAbout),
      SCR_ROW("SC_P_Ai_Situation_GetNearest(unsignedlong,unsignedlong,float,*float)unsignedlong",
              SC_P_Ai_Situation_GetNearest),
      SCR_ROW("SC_P_Ai_Situation_UpdateEnemy(unsignedlong,unsignedlong)void", SC_P_Ai_Situation_UpdateEnemy),
      SCR_ROW("SC_P_Ai_CanSeePlayer(unsignedlong,unsignedlong,float)int", SC_P_Ai_CanSeePlayer),
      SCR_ROW("SC_P_Ai_EnterVehicle(unsignedlong,unsignedlong,unsignedlong)void", SC_P_Ai_EnterVehicle),
      SCR_ROW("SC_P_Ai_EnterMwp(unsignedlong,unsignedlong)int", SC_P_Ai_EnterMwp),
      SCR_ROW("SC_P_Ai_Medik_GetProps(unsignedlong,*s_SC_P_Ai_Medik)void", SC_P_Ai_Medik_GetProps),
      SCR_ROW("SC_P_Ai_Medik_SetProps(unsignedlong,*s_SC_P_Ai_Medik)void", SC_P_Ai_Medik_SetProps),
      SCR_ROW("SC_P_Ai_GotoHeal(unsignedlong,unsignedlong)void", SC_P_Ai_GotoHeal),
      SCR_ROW("SC_P_Ai_GiveAmmo(unsignedlong,unsignedlong)void", SC_P_Ai_GiveAmmo),
      SCR_ROW("SC_P_Ai_GetSpecTask(unsignedlong)unsignedlong", SC_P_Ai_GetSpecTask),
  };
  // The array is static, so the rows stay in place after the return.
  return rows;
}
