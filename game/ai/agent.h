// The mind of a computer-controlled character: it learns, decides, and fills the same input record as the controls.
#pragma once

#include <string>

#include "base/math.h"
#include "base/types.h"
#include "game/ai/agent/barrier.h"
#include "game/ai/agent/control.h"
#include "game/ai/agent/log.h"
#include "game/ai/agent/peace.h"
#include "game/ai/agent/perils.h"
#include "game/ai/agent/script_move.h"
#include "game/ai/combat/battle.h"
#include "game/ai/combat/corner.h"
#include "game/ai/combat/cover.h"
#include "game/ai/combat/danger.h"
#include "game/ai/combat/situation.h"
#include "game/ai/combat/watch_places.h"
#include "game/ai/movement/controller.h"
#include "game/ai/movement/door.h"
#include "game/ai/tasks/errand.h"
#include "game/ai/tasks/gunner.h"
#include "game/ai/tasks/main_task.h"
#include "game/ai/tasks/team_commands.h"
#include "game/core/script/sc_records.h"

struct s_GM_pl_hit;
struct s_GM_pl_input;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GM_pl_ai_mode : u32 {
  AI_PEACE = 0,
  AI_DANGER = 1,  // watches a fake danger
  AI_ALERT = 2,
  AI_BATTLE = 3,
  AI_OWN_MODES,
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

// Consists of parts, whose order in a frame agent/tick.cpp has. What one part alone knows or does is asked of it.
class c_GM_pl_ai {
 public:
  c_GM_player* player = nullptr;
  s_SC_P_AI_props props;  // SetProps sets them
  u32 mode = AI_PEACE;    // e_GM_pl_ai_mode
  std::string note;
  s_GM_pl_ai_log debug_log;

  // --- what it knows ---
  c_GM_pl_ai_situation situation;
  s_GM_pl_ai_watchplaces watch_places;
  s_GM_pl_ai_moveperil move_peril;
  s_GM_pl_ai_peril peril;
  c_GM_pl_ai_spots spots;

  // --- what it does, by its mode ---
  s_GM_pl_ai_peace peace;
  s_GM_pl_ai_danger danger;
  s_GM_pl_ai_battle battle;  // when alert too
  s_SC_P_AI_ScriptModeProps script_mode_props;

  // --- what it was told to do ---
  s_GM_pl_ai_maintask main_task;
  s_GM_pl_ai_errand errand;
  c_GM_pl_ai_teamcmd team_cmd;
  s_GM_pl_ai_scriptmove script_move;
  s_SC_P_AI_WatchShoot watch_shoot;

  // --- how it moves and stands ---
  s_GM_pl_ai_wish wish;  // what the behaviours want of the body
  c_GM_pl_ai_move move;
  s_GM_pl_ai_turnanim turn_anim;
  s_GM_pl_ai_door door;
  s_GM_pl_ai_barrier barrier;
  s_GM_pl_ai_hidepose hide_pose;
  u32 ladder_dir = 0;  // e_GM_pl_ai_ladderdir
  s_SC_P_AI_MoveStyle move_style;
  s_SC_P_AI_StandStyle stand_style;

  // --- how it shoots ---
  s_GM_pl_ai_shootreq shoot_req;
  s_GM_pl_ai_lasttarget last_target;
  s_GM_pl_ai_aimpoint aim_point;
  s_GM_pl_ai_steadiness steadiness;
  s_GM_pl_ai_weaponchoice weapon_choice;
  float burst_sound_timer = 0;  // seconds left of the sound of its last burst
  s_GM_pl_ai_vehicle gunner;    // and passenger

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

  // ---- what happens to it; `situation` is told what it could see and hear ----
  void OnDamaged(const s_GM_pl_hit* hit);
  void OnBumped(c_GM_player* other, const c_Vector3& contact);
  void OnAimedPast(const c_Vector3& eye, const c_Vector3& line);            // by its leader: it steps aside
  void AimPastComrades(const c_Vector3& point, const c_GM_player* target);  // steps to where none is before its muzzle
  void ForgetPlayer(const c_GM_player* gone);
  void ForgetFakeDanger(const s_GM_AiFakeDanger* gone);

  // ---- what it is told ----
  void SetProps(const s_SC_P_AI_props* record);
  void SetScriptMode(bool on);
  void SetWatchShoot(const s_SC_P_AI_WatchShoot* order);
  void MoveTo(const char* name, const c_Vector3& target, const s_GM_pl_ai_moveorder& order = {});
  void FindLadder();  // gets on one that leads nearer to where it goes
  void Say(u32 speech_group) const;

  // ---- what it is asked ----
  bool IsScriptMode() const { return mode == AI_SCRIPT; }
  bool IsFighting() const { return mode == AI_ALERT || mode == AI_BATTLE; }
  bool IsDangerWatchPose() const {
    return mode == AI_DANGER && danger.HasView() && danger.sub_kind == AI_DANGER_WATCHING;
  }
  c_Vector3 GetEye() const;
  bool MayFire() const;  // else a script or the ambush of his group forbids it
  int GetStatus(s_SC_P_AI_status* out) const;
  void MoveStyle_Apply(i32* pace, i32* stance) const;  // changes them as its style of the current mode wants

 private:
  friend class c_GM_pl_ai_move;  // asks on the way where to look and whether to shoot

  // --- agent/tick.cpp ---
  void DoTick_OnFoot(float dt);
  void UpdateMode(float dt);
  void SetDefaultProps();  // agent/orders.cpp

  // --- agent/input.cpp, agent/trigger.cpp: the wishes, and the keys that fulfil them ---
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
  void SetShootReq(const s_GM_pl_ai_shootreq& request);
  bool _Fill_Shoot(s_GM_pl_input* input, float dt);
  float GetMaxTurnRate() const;
};

bool AI_IsUnnoticeable(const c_GM_player& character);  // no mind sees or hears of him
