// How far a computer-controlled character has come with a fight: where it stands, at whom it shoots, and with what.
#pragma once

#include "game/ai/agent/timers.h"
#include "game/ai/combat/cover.h"

class c_weap;
struct s_GM_AiUse;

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
  c_GM_pl_ai* owner = nullptr;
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
  float charge_pause = 0;  // after he could not get at his enemy

  bool MayMove() const;
  bool MayGoTo(const c_Vector3& place) const;  // to fight from there
  bool IsInPlace() const { return state == AI_BATTLE_OPEN || state == AI_BATTLE_COVERED; }
  void DoTick(float dt);
  void DecayCoverHold(float dt);
  void DropTargets();
  void ForgetPlayer(const c_GM_player* gone);
  float GetFireTime(const c_weap* weapon) const;  // seconds of a burst; null: the weapon in hand
  static bool OnBattleMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);

 private:
  void Shoot(float dt, bool covered);
};

bool AI_Charge(c_GM_pl_ai* ai);                         // false: there is none that he could or may run to
float PlayHiddenIdle(c_GM_player* player, float time);  // answers how long it takes

enum e_GM_pl_ai_itemresult : u32 { AI_ITEM_TAKEN = 1, AI_ITEM_HELD = 2, AI_ITEM_MISSING = 3 };

struct s_GM_pl_ai_weaponchoice {
  c_GM_pl_ai* owner = nullptr;
  float period_timer = 0;
  float now_timer = 0;  // above 0 it is counted instead

  void DoTick(float dt);
  u32 TakeItemInHand(u32 type);  // e_GM_pl_ai_itemresult
};
