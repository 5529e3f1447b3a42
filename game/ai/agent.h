// The mind of a computer-controlled character: it learns, decides, and fills the same input record as the controls.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "game/ai/agent/control.h"
#include "game/ai/area.h"
#include "game/ai/combat/battle.h"
#include "game/ai/combat/situation.h"
#include "game/ai/movement/controller.h"
#include "game/ai/movement/door.h"
#include "game/ai/tasks/tasks.h"
#include "game/core/script/sc_records.h"

class c_GM_vehicle;
class c_weap;
struct c_ske_stream;
struct s_GM_pl_animstate;
struct s_GM_pl_input;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GM_pl_ai_mode : u32 {
  AI_PEACE = 0,
  AI_DANGER = 1,  // watches a fake danger
  AI_ALERT = 2,
  AI_BATTLE = 3,
  AI_SCRIPT = 100,  // a level script steers it
};

enum e_GM_pl_ai_propflag : u32 {  // s_SC_P_AI_props::flags
  AI_PROP_NO_SIGHT = 1,
  AI_PROP_DEAF = 2,
  AI_PROP_NO_SHARE = 4,    // tells its group nothing
  AI_PROP_NO_RECEIVE = 8,  // is told nothing
  AI_PROP_NO_FIRE = 0x10,
  AI_PROP_FRIENDLY_HITS = 0x20,
  AI_PROP_UNNOTICEABLE = 0x40,
};

enum e_GM_pl_ai_ladderdir : u32 { AI_LADDER_UP = 1, AI_LADDER_DOWN = 2 };
// How far the step is that carries out a script's order to watch or shoot.
enum e_GM_pl_ai_orderresult : int { AI_ORDER_IDLE = 0, AI_ORDER_REQUESTED = 1, AI_ORDER_HIDDEN = 2 };

struct s_GM_pl_ai_peace {
  float glance_timer = 0;
  float chat_timer = AI_NOT_STARTED;
  float peace_time = 0;  // seconds since the last alarm
  u32 was_moving = 0;
  float stand_up_timer = 0;
  float search_timer = 0;  // to the next look for bodies
};

struct s_GM_pl_ai_answer {  // to the script, about a move that it ordered
  u32 number = 0;
  u32 result = 0;  // 1 arrived, 2 failed, 3 stopped or replaced
};

class c_GM_pl_ai {
 public:
  c_GM_player* player = nullptr;
  s_SC_P_AI_props props;
  u32 mode = AI_PEACE;  // e_GM_pl_ai_mode
  std::string note;
  s_GM_pl_ai_log debug_log;

  // --- what it knows ---
  c_GM_pl_ai_situation situation;
  s_GM_pl_ai_lasttarget last_target;
  s_GM_pl_ai_watchplaces watch_places;
  float watch_rate = 1;  // how fast looks at them are used up
  s_GM_pl_ai_moveperil move_peril;

  // --- what it does, by its mode ---
  s_GM_pl_ai_peace peace;
  s_GM_pl_ai_danger danger;
  s_GM_pl_ai_battle battle;
  s_GM_pl_ai_hidepose hide_pose;
  s_GM_pl_ai_peril peril;

  // --- what it was told to do ---
  s_GM_pl_ai_maintask main_task;
  s_GM_pl_ai_errand errand;  // interrupts everything else
  c_GM_pl_ai_teamcmd team_cmd;
  s_GM_pl_ai_firemark cover_fire_mark;
  s_SC_P_AI_ScriptModeProps script_mode_props;
  s_SC_P_AI_WatchShoot watch_shoot;
  s_SC_P_AI_MoveStyle move_style;
  s_SC_P_AI_StandStyle stand_style;
  u32 move_at_callback = 0;
  std::vector<s_GM_pl_ai_answer> answers;
  s_SC_P_Ai_Medik medic;
  float medic_timer = 0;

  // --- how it moves ---
  s_GM_pl_ai_wish wish;  // what the behaviours want of the body
  c_GM_pl_ai_move move;
  s_GM_pl_ai_turnanim turn_anim;
  s_GM_pl_ai_door door;
  s_GM_pl_ai_barrier barrier;
  u32 ladder_dir = 0;  // e_GM_pl_ai_ladderdir

  // --- how it shoots ---
  s_GM_pl_ai_shootreq shoot_req;
  s_GM_pl_ai_aimpoint aim_point;
  s_GM_pl_ai_steadiness steadiness;
  s_GM_pl_ai_weaponchoice weapon_choice;
  float burst_sound_timer = 0;  // seconds left of the sound of its last burst
  s_GM_pl_ai_vehicle vehicle;
  s_GM_pl_ai_mwpstate mwp_state;
  float mwp_timer = 0;

  // --- agent/tick.cpp ---
  void Init(c_GM_player* owner);
  void DoTick(float dt);
  void ResetInput();  // wishes what the character does now
  void ReleaseMove() { move.Release(); }
  void ForgetPlayer(const c_GM_player* gone);
  void ForgetFakeDanger(const s_GM_AiFakeDanger* gone);
  void OnDamaged(const s_GM_pl_hit* hit);
  bool IsScriptMode() const { return mode == AI_SCRIPT; }
  bool IsFighting() const { return mode == AI_ALERT || mode == AI_BATTLE; }
  u32 CountEnemies() const { return situation.known.count + situation.suspects.count; }
  void Say(u32 speech_group) const;
  c_Vector3 GetEye() const;

  // --- agent/peace.cpp ---
  float IdleGlance();  // seconds to the next one

  // --- agent/input.cpp ---
  void Fill_UserInput(s_GM_pl_input* input, float dt);
  int _Fill_WatchShoot();  // e_GM_pl_ai_orderresult
  void Face(const c_Vector3& from, const c_Vector3& point);
  void LookTo(float heading) { wish.yaw = heading; }
  u32 GetTurnAnimId() const { return turn_anim.id; }
  bool IsDangerWatchPose() const {
    return mode == AI_DANGER && danger.HasView() && danger.sub_kind == AI_DANGER_WATCHING;
  }

  // --- agent/trigger.cpp ---
  void SetShootReq(const s_GM_pl_ai_shootreq& request);
  bool HasPosture(u32 parts, u32 stance, float aim, float lean) const;  // parts: e_GM_pl_ai_reqflag
  void SetLastTarget(const c_Vector3& point, c_GM_player* target, float validity);
  bool GetLastTarget(c_Vector3* point, c_GM_player** target) const;
  // False: a friend other than `excluded` stands near the first metres of the line.
  bool IsFireLineFree(const c_Vector3& start, const c_Vector3& direction, const c_GM_player* excluded) const;

  // --- agent/orders.cpp: what scripts order and ask ---
  void GetProps(s_SC_P_AI_props* out) const { *out = props; }
  void SetProps(const s_SC_P_AI_props* record);
  void SetScriptMode(bool on);
  void GetScriptModeProps(s_SC_P_AI_ScriptModeProps* out) const { *out = script_mode_props; }
  void SetScriptModeProps(const s_SC_P_AI_ScriptModeProps* record) { script_mode_props = *record; }
  void SetWatchShoot(const s_SC_P_AI_WatchShoot* order);
  void FromScript_MoveAt(const c_Vector3* target, c_GM_Hideout* hideout, u32 callback);
  bool FromScript_StopMoving();
  static bool ScriptMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);
  static bool DeliverAnswers(c_GNT_player* to);  // true: there were some
  int GetStatus(s_SC_P_AI_status* out) const;

  // --- agent/save.cpp ---
  void Save(const s_SAV_Writer& out) const;
  // False: the record is damaged, the mind is fresh, and nothing after it can be read.
  bool Load(const s_SAV_Reader& in);
  static bool Skip(const s_SAV_Reader& in);  // the record of a character that is gone

  // --- agent/perils.cpp ---
  s_GM_pl_ai_coverreq NewCoverRequest(float radius, float height) const;  // around itself, where its task lets it go

  // --- combat/sight.cpp, combat/hearing.cpp ---
  float GetSightRange(bool use_fog) const;
  float GetViewCone(float distance, float* sharpness = nullptr, float* factor = nullptr) const;  // its full angle
  float GetViewAngle(float distance) const { return GetViewCone(distance); }
  bool CanSeePlayer(c_GNT_player* other, float range, bool view_cone) const;
  void OnNoise(const s_sphere& noise, c_GM_player* maker, c_SNDEXT_SectorPtr* sector);
  void OnShotLine(const c_Vector3& start, const c_Vector3& delta, c_GM_player* shooter);
  void OnPlayerHit(c_GM_player* victim, const c_Vector3& at, c_GM_player* attacker, const c_Vector3& from);
  void OnBumped(c_GM_player* other, const c_Vector3& contact);

  // --- combat/battle.cpp ---
  void BattleMove(bool full);
  bool BattleMoveToCover(const s_sphere& sphere, u32 flags, bool with_alarms, bool any_cover);
  static bool OnBattleMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);
  bool Battle_LookAtEnemy();
  float PlayHiddenIdle(float time);  // answers how long it takes

  // --- combat/danger.cpp ---
  bool FakeDanger_MoveToWatchPos(const s_GM_AiFakeDanger* watched, u32 variant, float radius);
  static bool OnDangerMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);

  // --- combat/shooting.cpp ---
  bool Battle_Glance(float time);
  float GetFireTime(const c_weap* weapon) const;  // seconds of a burst; null: the weapon in hand

  // --- combat/spot_test.cpp ---
  bool IsInHideout(s_GM_pl_ai_spottest* test, const s_GM_pl_ai_cornerref* corner);
  bool IsHiddenAt(const c_Vector3& pos, u32 stance, const s_GM_pl_ai_exposure& to, const s_GM_pl_ai_cornerref* corner);
  bool CanShootFrom(const c_Vector3& pos, s_GM_pl_ai_firepose* pose, const s_GM_pl_ai_targets& at, u32* index);
  bool FindShootTarget(s_GM_pl_ai_targetreq* request);
  static bool LookAimFilter(c_GM_pl_ai* ai, const c_Vector3& point, u32* aim);

  // --- combat/cover_search.cpp ---
  bool FindHideout(s_GM_pl_ai_coverreq* request, u32 masks, bool allow_static);
  bool FindHideoutBestCover(s_GM_pl_ai_coverreq* request, bool allow_static);
  // The free hideout nearest to the centre of the request, whatever it hides from.
  c_GM_Hideout* FindHideoutNear(const s_GM_pl_ai_coverreq& request, float way_limit, c_Vector3* spot);

  // --- combat/corner.cpp ---
  bool IsOnWayObject() const { return hide_pose.hideout != nullptr; }
  // Each answers false when it holds no place at a corner.
  bool GetCornerView(c_Vector3* eye, c_Vector3* angles) const;  // the angles may be null
  u32 GetCornerPoints(c_Vector3* out) const;                    // what others can see of it there, at most 6
  bool GetHidePoseAnim(s_GM_pl_animstate* out);

  // --- combat/watch_places.cpp ---
  void LookAt(const c_Vector3& point, float delay, float seconds) {
    watch_places.Add(nullptr, point, delay, seconds, 0);
  }

  // --- movement/ ---
  // `params`, `callback` and `hideout` may be null; `value` is the place on the arm of a corner, below 0 none.
  void MoveTo(const char* name, const c_Vector3& target, u32 flags, const s_GM_pl_ai_moveparams* params,
              t_GM_MoveCallback callback, c_GM_Hideout* hideout, bool careful, float value, u32 quiet);
  void Corner_StartAfterMove();
  void FindLadder();  // gets on one that leads nearer to where it goes
  void OnReleaseAlive(bool keep_body);
  bool GetMoveTarget(c_Vector3* out) const { return move.GetTarget(out); }
  float GetMoveSpeedLimit(float limit, bool* at_end) { return move.GetSpeedLimit(limit, at_end); }
  bool GetDirToTarget(c_Vector3* out) const { return move.GetDirToTarget(out); }
  bool IsFollowingWay() const { return move.way_state == AI_WAY_FOLLOW; }
  bool IsMoveIdle() const { return move.way_state == AI_WAY_NONE && !move.direct_state; }
  void CancelPosBlend() { move.CancelPosBlend(); }
  void StopMove(const char* reason) { move.Stop(0, reason); }
  void FinishMove() { move.Finish(); }
  void OccHO_ForSetPos(c_GM_Hideout* hideout) { move.OccHO_ForSetPos(hideout); }

  u32 StartDoor(c_GNT_Door* closed);
  static bool DoorMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);
  bool FindDoorStandPos(c_Vector3* out);

  void GetMoveStyle(s_SC_P_AI_MoveStyle* out) const { *out = move_style; }
  void SetMoveStyle(const s_SC_P_AI_MoveStyle* record) { move_style = *record; }
  void GetStandStyle(s_SC_P_AI_StandStyle* out) const { *out = stand_style; }
  void SetStandStyle(const s_SC_P_AI_StandStyle* record) { stand_style = *record; }
  void MoveStyle_Apply(i32* pace, i32* stance, i32 of_mode);  // mode -1: the current one

  // --- tasks/main_task.cpp ---
  void SetMainTask(const s_SC_P_Ai_MainTask* record);
  bool HasMainTask() const { return main_task.id != 0; }
  void _DoTick_MainTask(float dt);
  static bool MainTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);
  void DropMainTask();  // nobody does
  void DelayMainTask(float seconds) { main_task.wait = std::max(main_task.wait, seconds); }

  // --- tasks/special_tasks.cpp, tasks/supplies.cpp, tasks/body_search.cpp ---
  bool HasSpecialTask() const { return errand.task != AI_TASK_NONE; }
  void SpecTask_Walk(const char* name, const c_Vector3& goal, const s_GM_pl_ai_moveparams* params);
  void SpecTask_Abort(const char* reason);
  // He has got in. An order that was repeated while the server answered would take him back as soon as he leaves.
  void EndEntering();
  static bool SpecTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);
  void SpecTask_EnterVehicle(c_GM_vehicle* to_enter, u32 seat);
  void SpecTask_EnterMwp(c_GM_mwp* gun);
  bool IsMwpClaimed(const c_GM_mwp* gun) const;  // somebody is on the way to it, or nobody can be
  void SpecTask_GotoHeal(c_GM_player* patient);
  void SpecTask_GiveAmmo(c_GM_player* receiver);
  u32 TakeItemInHand(u32 type);  // e_GM_pl_ai_itemresult
  void GetMedikProps(s_SC_P_Ai_Medik* out) const { *out = medic; }
  void SetMedikProps(const s_SC_P_Ai_Medik* record) { medic = *record; }
  // Without `from` the spot is on the given side; otherwise on the nearer side that can be reached.
  bool FindSpotBeside(const c_GM_player* other, c_Vector3* out, u32* side, const c_Vector3* from);

  // --- tasks/gunner.cpp ---
  void GiveUpGun() { mwp_state = {10, 1}; }  // the local human wants it
  float GetGunnerRange() const { return props.mwpRange; }

 private:
  // --- agent/tick.cpp ---
  void UpdateMode(float dt);
  c_ske_stream* FindAnim(u32 number) const;  // for the weapon in hand; null: there is none
  u32 GetAnimClass() const;                  // of the weapon in hand

  // --- agent/peace.cpp ---
  void _DoTick_Peace(float dt);
  void LookForBodies(float dt, float factor);

  // --- agent/input.cpp ---
  float GetMaxTurnRate() const;
  void StartTurnAnim(float angle);
  void DoTick_TurnAnim(float dt);

  // --- agent/trigger.cpp ---
  bool _Fill_Shoot(s_GM_pl_input* input, float dt);

  // --- agent/orders.cpp: what scripts order and ask ---
  void SetDefaultProps();
  // The script hears it after the character's tick, when it can order the next move.
  void PostAnswer(u32 number, u32 result) { answers.push_back({number, result}); }

  // --- agent/perils.cpp ---
  std::span<const s_GM_AiPeril> GetPerils() const;
  bool RefuseWayThroughPeril(const c_Vector3& to, c_GM_Hideout* hideout);

  // --- combat/battle.cpp ---
  void _DoTick_Battle(float dt);
  void DecayCoverHold(float dt);
  void SetBattlePose(const s_GM_pl_ai_firepose& pose) { battle.pose = pose; }
  c_Vector3 Battle_LookPointOnWay(const c_Vector3& point);
  s_GM_pl_ai_moveparams GetCoverMoveParams(const s_GM_pl_ai_cover& cover, i32 near_stance);
  void ResetSubStates();

  // --- combat/danger.cpp ---
  void _DoTick_Danger(float dt);
  void FakeDanger_Step();
  void FakeDanger_WatchStep(float dt, bool has_cover);

  // --- combat/shooting.cpp ---
  void Battle_Shoot(float dt, bool covered);

  // --- combat/spot_test.cpp ---
  bool IsInHideout_FillActual(s_GM_pl_ai_spottest* test, bool with_alarms);
  bool CanShootFromCorner(const s_GM_pl_ai_cornerref& corner, const s_GM_pl_ai_targets& at, u32* index);

  // --- combat/cover_search.cpp ---
  bool CanUseHideout(s_GM_pl_ai_coverreq* request, c_GM_Hideout* hideout, u32 masks);

  // --- combat/corner.cpp ---
  void Corner_DoTick(float dt);
  static void Corner_GetBasePos(c_Vector3* pos, c_Vector3* direction, const s_GM_pl_ai_hidepose& place);
  static void Corner_GetWorldViewPos(c_Vector3* pos, c_Vector3* angles, const s_GM_pl_ai_hidepose& place);

  // --- movement/ ---
  void DoTick_Door(float dt);
  c_GM_player* FindDoorOpener(const c_GNT_Door* closed) const;

  // --- tasks/main_task.cpp ---
  bool _MainTask_Move();
  bool IsMainTaskDone() const;
  bool CheckMainTaskDone(bool silent);
  void EndMainTask(bool silent);  // silent: only the level script hears of it
  bool IsNewSpot(const c_GM_Hideout* hideout, const c_Vector3& pos) const;

  // --- tasks/special_tasks.cpp, tasks/supplies.cpp, tasks/body_search.cpp ---
  bool _DoTick_SpecTask(float dt);  // false: there is none
  void StartSpecTask(u32 task);
  void _DoTick_SpecTask_Supply(float dt);
  void _DoTick_MedicCheck(float dt);
  void MoveAwayAfterUse(const c_GM_player* target);
  void SpecTask_SearchKilled(float factor);
  void _DoTick_SpecTask_SearchKilled(float dt);

  // --- tasks/gunner.cpp ---
  void _DoTick_MwpSearch(float dt);
  bool _DoTick_OnMwp(float dt);  // false: it has left the gun
  bool MoveAwayFromMwp(c_GM_mwp* gun);

  void DoTick_OnFoot(float dt);
  bool ChooseWishes(s_GM_pl_input* input, float dt);
  void PressKeys(s_GM_pl_input* input, float dt);
  bool _Fill_SpecTask(s_GM_pl_input* input);
  void _Fill_Linked(s_GM_pl_input* input, float dt);
  void _Fill_Standing();
  void TakePose(const s_GM_pl_ai_firepose& pose);
  void _Fill_SpeechLook();
  void _Fill_LookPoint();
  void _Fill_Peace();
  void _Fill_Danger();
  void _Fill_Battle();
  void _Fill_Script();
  bool _Fill_WatchPlace();
};

bool AI_IsUnnoticeable(const c_GM_player& character);  // no mind sees or hears of him
