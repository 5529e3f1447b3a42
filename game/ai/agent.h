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
  s_SC_P_AI_props props;  // SetProps sets them
  u32 mode = AI_PEACE;    // e_GM_pl_ai_mode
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
  c_GM_pl_ai_spots spots;

  // --- what it was told to do ---
  s_GM_pl_ai_maintask main_task;
  s_GM_pl_ai_errand errand;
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

  // ---- its life ----
  void Init(c_GM_player* owner);
  void DoTick(float dt);
  void Fill_UserInput(s_GM_pl_input* input, float dt);
  void ResetInput();  // wishes what the character does now
  void OnReleaseAlive();
  void Save(const s_SAV_Writer& out) const;
  // False: the record is damaged, the mind is fresh, and nothing after it can be read.
  bool Load(const s_SAV_Reader& in);
  static bool Skip(const s_SAV_Reader& in);  // the record of a character that is gone

  // ---- what happens to it; `situation` has what it sees and hears ----
  void OnDamaged(const s_GM_pl_hit* hit);
  void OnBumped(c_GM_player* other, const c_Vector3& contact);
  void ForgetPlayer(const c_GM_player* gone);
  void ForgetFakeDanger(const s_GM_AiFakeDanger* gone);

  // ---- what it is told; `main_task`, `errand` and `team_cmd` take orders too ----
  void SetProps(const s_SC_P_AI_props* record);
  void SetScriptMode(bool on);
  void SetWatchShoot(const s_SC_P_AI_WatchShoot* order);
  void FromScript_MoveAt(const c_Vector3* target, c_GM_Hideout* hideout, u32 callback);
  static bool DeliverAnswers(c_GNT_player* to);  // true: there were some
  // `params`, `callback` and `hideout` may be null; `value` is the place on the arm of a corner, below 0 none.
  void MoveTo(const char* name, const c_Vector3& target, u32 flags, const s_GM_pl_ai_moveparams* params,
              t_GM_MoveCallback callback, c_GM_Hideout* hideout, bool careful, float value, u32 quiet);
  void FindLadder();  // gets on one that leads nearer to where it goes
  void Say(u32 speech_group) const;

  // ---- what it is asked ----
  bool IsScriptMode() const { return mode == AI_SCRIPT; }
  bool IsFighting() const { return mode == AI_ALERT || mode == AI_BATTLE; }
  bool IsDangerWatchPose() const {
    return mode == AI_DANGER && danger.HasView() && danger.sub_kind == AI_DANGER_WATCHING;
  }
  int GetStatus(s_SC_P_AI_status* out) const;
  c_Vector3 GetEye() const;
  float GetFireTime(const c_weap* weapon) const;  // seconds of a burst; null: the weapon in hand
  void MoveStyle_Apply(i32* pace, i32* stance);
  // At a corner: what others can see of it, at most 6 points, and how it stands there. 0 and false: it is at none.
  u32 GetCornerPoints(c_Vector3* out) const;
  bool GetHidePoseAnim(s_GM_pl_animstate* out);

 private:
  friend class c_GM_CallbackDB;
  friend class c_GM_pl_ai_move;  // asks on the way where to look and whether to shoot

  // --- agent/tick.cpp ---
  void DoTick_OnFoot(float dt);
  void UpdateMode(float dt);

  // --- agent/peace.cpp ---
  void _DoTick_Peace(float dt);
  void LookForBodies(float dt, float factor);
  float IdleGlance();  // seconds to the next one

  // --- agent/input.cpp ---
  bool ChooseWishes(s_GM_pl_input* input, float dt);
  void PressKeys(s_GM_pl_input* input, float dt);
  bool _Fill_SpecTask(s_GM_pl_input* input);
  void _Fill_Linked(s_GM_pl_input* input, float dt);
  int _Fill_WatchShoot();  // e_GM_pl_ai_orderresult
  void _Fill_Standing();
  void _Fill_SpeechLook();
  void _Fill_LookPoint();
  void _Fill_Peace();
  void _Fill_Danger();
  void _Fill_Battle();
  void _Fill_Script();
  bool _Fill_WatchPlace();
  float GetMaxTurnRate() const;
  void StartTurnAnim(float angle);
  void DoTick_TurnAnim(float dt);

  // --- agent/trigger.cpp ---
  void SetShootReq(const s_GM_pl_ai_shootreq& request);
  bool _Fill_Shoot(s_GM_pl_input* input, float dt);

  // --- agent/orders.cpp ---
  void SetDefaultProps();
  static bool ScriptMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);

  // --- combat/ ---
  void _DoTick_Battle(float dt);
  void DecayCoverHold(float dt);
  void Battle_Shoot(float dt, bool covered);
  void _DoTick_Danger(float dt);
  void FakeDanger_Step();
  void FakeDanger_WatchStep(float dt, bool has_cover);
  void Corner_DoTick(float dt);

  // --- movement/door.cpp ---
  void DoTick_Door(float dt);

  // --- tasks/ ---
  void _DoTick_MedicCheck(float dt);
  void _DoTick_MwpSearch(float dt);
  bool _DoTick_OnMwp(float dt);  // false: it has left the gun
};

bool AI_IsUnnoticeable(const c_GM_player& character);  // no mind sees or hears of him
