// How far a computer-controlled character has come with a fight, a suspicious place, and what it wants to look at.
#pragma once

#include <string_view>

#include "game/ai/combat/cover.h"
#include "game/ai/table.h"

struct s_GM_AiFakeDanger;
struct s_GM_AiUse;

constexpr float AI_NEVER = 77777776.0f;  // of timers
constexpr float AI_NOT_STARTED = -1;     // of the timers of talk

enum e_GM_pl_ai_battlestate : u32 {
  AI_BATTLE_UNDECIDED = 0,
  AI_BATTLE_MOVING = 1,
  AI_BATTLE_ARRIVED = 2,
  AI_BATTLE_OPEN = 3,
  AI_BATTLE_COVERED = 4,
  AI_BATTLE_CHARGING = 5,  // with a knife alone, wherever the enemy goes
};
enum e_GM_pl_ai_shootstate : u32 {
  AI_SHOOT_IDLE = 0,
  AI_SHOOT_CHOOSING = 1,
  AI_SHOOT_ENEMY = 2,
  AI_SHOOT_SUSPECT = 3,  // only aims
};
enum e_GM_pl_ai_firephase : u32 { AI_FIRE_POSTURE = 1, AI_FIRE_AIMING = 2, AI_FIRE_FIRING = 3, AI_FIRE_PAUSE = 4 };

struct s_GM_pl_ai_shooting {
  u32 shoot_state = AI_SHOOT_IDLE;
  bool quick_shot = false;  // from the hip: suppression doesn't stop it
  float shoot_timer = 0;
  s_GM_pl_ai_firepose fire_pose;
  c_GM_player* shoot_player = nullptr;
  c_Vector3 shoot_pos;
  const s_GM_AiUse* fire_entry = nullptr;  // the rhythm of the bursts
  u32 fire_phase = 0;                      // e_GM_pl_ai_firephase
  float phase_timer = 0;
  u32 bursts_left = 0;

  bool HasTarget() const { return shoot_state == AI_SHOOT_ENEMY || shoot_state == AI_SHOOT_SUSPECT; }
};

struct s_GM_pl_ai_battle {
  u32 state = AI_BATTLE_UNDECIDED;
  float move_timer = 0;    // to the next test of the spot
  float ticket_timer = 0;  // to the next search for a better one
  u32 ticket = 0;
  s_GM_pl_ai_firepose pose;  // in which the spot hides
  s_GM_pl_ai_shooting shooting;
  c_GM_player* target = nullptr;  // whom the test of the spot could hit
  c_Vector3 target_pos;
  bool target_is_suspect = false;
  float speech_timer = AI_NOT_STARTED;
  float cover_hold = 0;  // above 0 it looks for no better spot
  float glance_delay = 0, glance_cooldown = 0;

  bool IsInPlace() const { return state == AI_BATTLE_OPEN || state == AI_BATTLE_COVERED; }
  static bool OnBattleMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);
};

bool AI_Charge(c_GM_pl_ai* ai);  // false: he knows of no enemy
float PlayHiddenIdle(c_GM_player* player, float time);  // answers how long it takes

enum e_GM_pl_ai_dangerkind : u32 {
  AI_DANGER_NONE = 0,
  AI_DANGER_MOVING = 1,
  AI_DANGER_NEW = 2,  // the spot is still to be judged
  AI_DANGER_OPEN_BLIND = 3,
  AI_DANGER_OPEN_VIEW = 4,
  AI_DANGER_HIDDEN_BLIND = 5,
  AI_DANGER_HIDDEN_VIEW = 6,
};
enum e_GM_pl_ai_dangersub : u32 { AI_DANGER_HIDING = 1, AI_DANGER_WATCHING = 2 };

struct s_GM_pl_ai_danger {
  u32 kind = AI_DANGER_NONE;
  float step_timer = 0;
  u32 settle_steps = 0;  // that only judge the spot
  float hold_timer = 0;  // above 0 it takes up no other danger
  float move_timer = 0;
  float elapsed = 0;  // searching for a view of `elapsedDanger`
  s_GM_AiFakeDanger* elapsed_danger = nullptr;
  s_GM_AiFakeDanger* danger = nullptr;
  s_GM_pl_ai_firepose hiding_pose, watch_pose;
  c_Vector3 point;
  u32 sub_kind = 0;  // e_GM_pl_ai_dangersub, with a view
  u32 reserved = 0;
  float sub_timer = 0;

  bool HasView() const { return kind == AI_DANGER_OPEN_VIEW || kind == AI_DANGER_HIDDEN_VIEW; }
  bool IsBlind() const { return kind == AI_DANGER_OPEN_BLIND || kind == AI_DANGER_HIDDEN_BLIND; }
  static bool OnDangerMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);
};

enum e_GM_pl_ai_loglevel : u32 { AI_LOG_ERROR = 0, AI_LOG_WARNING = 1, AI_LOG_INFO = 2 };

struct s_GM_pl_ai_log {  // the last things that went wrong; saved as it lies
  static constexpr u32 LINES = 16, LINE_SIZE = 160;
  u32 next = 0;
  char lines[LINES][LINE_SIZE] = {};
  u32 text_start[LINES] = {};  // behind level and time
  u32 repeats[LINES] = {};
  float last_time[LINES] = {};

  void Add(u32 level, std::string_view message);
};

enum e_GM_pl_ai_itemresult : u32 { AI_ITEM_TAKEN = 1, AI_ITEM_HELD = 2, AI_ITEM_MISSING = 3 };

struct s_GM_pl_ai_weaponchoice {
  c_GM_pl_ai* owner = nullptr;
  float period_timer = 0;
  float now_timer = 0;  // above 0 it is counted instead

  void DoTick(float dt);
  u32 TakeItemInHand(u32 type);  // e_GM_pl_ai_itemresult
};

enum e_GM_pl_ai_placekind : u32 { AI_PLACE_NEW = 1, AI_PLACE_LOOK = 2, AI_PLACE_CHECK = 3 };
enum e_GM_pl_ai_placeflag : u32 {
  AI_PLACE_AT_ONCE = 1,   // for as long as it stays in sight
  AI_PLACE_POSE = 2,      // carries a posture
  AI_PLACE_STANDING = 4,  // not while it walks
};

struct s_GM_pl_ai_watchplace {
  u32 kind = AI_PLACE_NEW;
  u32 flags = 0;
  c_GM_player* player = nullptr;
  c_Vector3 point;
  float delay = 0;
  float look_time = 0;
  float check_delay = 0;  // how long the suspect must have been quiet
  s_GM_pl_ai_firepose pose;
  float recheck_timer = 0;
  u32 blocked_count = 0;
};

struct s_GM_pl_ai_watchplaces {
  c_GM_pl_ai* owner = nullptr;
  t_GM_AiTable<s_GM_pl_ai_watchplace, 3> places;

  bool Add(c_GM_player* player, const c_Vector3& point, float delay, float look_time, u32 flags);
  void RemovePlayer(const c_GM_player* player);
  int FindLooking() const;  // its index, or -1
  void DoTick(float dt);

 private:
  // Each answers whether the place stays.
  bool Step(s_GM_pl_ai_watchplace* place, float dt);
  bool Look(s_GM_pl_ai_watchplace* place, float dt);
  bool Check(s_GM_pl_ai_watchplace* place);
  void Begin(s_GM_pl_ai_watchplace* place);
};
