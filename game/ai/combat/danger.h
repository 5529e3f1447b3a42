// How far a computer-controlled character has come with checking a suspicious place.
#pragma once

#include "game/ai/combat/cover.h"

struct s_GM_AiFakeDanger;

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
  c_GM_pl_ai* owner = nullptr;
  u32 kind = AI_DANGER_NONE;
  float step_timer = 0;
  u32 settle_steps = 0;  // that only judge the spot
  float hold_timer = 0;  // above 0 it takes up no other danger
  float move_timer = 0;
  float search_time = 0;  // for a view of `searched`
  s_GM_AiFakeDanger* searched = nullptr;
  s_GM_AiFakeDanger* watched = nullptr;  // null: there is none for him
  s_GM_pl_ai_firepose hiding_pose, watch_pose;
  c_Vector3 point;
  u32 sub_kind = 0;  // e_GM_pl_ai_dangersub, with a view
  u32 reserved = 0;
  float sub_timer = 0;

  bool HasView() const { return kind == AI_DANGER_OPEN_VIEW || kind == AI_DANGER_HIDDEN_VIEW; }
  bool IsBlind() const { return kind == AI_DANGER_OPEN_BLIND || kind == AI_DANGER_HIDDEN_BLIND; }
  void DoTick(float dt);
  static bool OnDangerMoveEvent(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);

 private:
  void FakeDanger_Step();
  void FakeDanger_WatchStep(float dt, bool has_cover);
};
