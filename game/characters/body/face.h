// A character's face: expression, eyes, lids.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;

enum e_GM_pl_expression : u32 {
  PL_FACE_NORMAL,
  PL_FACE_HAPPY,
  PL_FACE_UNHAPPY,
  PL_FACE_DEATH,
  PL_FACE_AIM,
  PL_FACE_AGGRESSIVE,
  PL_FACE_PAIN,
  PL_FACE_SURPRISE,
};
const char* GAM_PL_ExpressionName(u32 expression);

struct s_GM_pl_eyes {
  c_GM_player* owner = nullptr;
  float shift[2] = {};                 // of the eyes' texture
  float lower[2] = {}, upper[2] = {};  // its range
  c_GM_player* look_at = nullptr;
  c_Vector3 look_pos;
  float look_time = 0;  // seconds left
  u32 looking = 0;
  float target[2] = {};   // a place without meaning
  float target_time = 0;  // how long the eyes stay there
  float next_search = 0;  // until another character's eyes may be sought

  void Init(c_GM_player* player);
  void DoTick(float dt);
  void MoveTowards(float dt, const float to[2], float speed);
  void PickRandomTarget();
  void SeekEyeContact();
};

struct s_GM_pl_blink {
  u32 state = 0;  // 0 open, 1 closing, 2 closed, 3 opening
  float time = 0;
  float lid = 1;  // 1 open, 0 closed

  void Tick(float dt);
};

struct s_GM_pl_face {
  c_GM_player* owner = nullptr;  // null = no face yet
  s_GM_pl_blink blink;
  float word = 1;
  float hold_time = 0;  // until the expression is "normal" again
  float aggressive_time = 0;
  s_GM_pl_eyes eyes;

  void Init(c_GM_player* player);
  void DoTick(float dt);
  void SetExpression(u32 expression, float hold, float blend);
  bool SetExpression(const char* expression, float hold, float blend);  // false = the face doesn't know it
  void UpdateEyelids();
  // The eyes follow a character or, without one, stay on a point.
  void SetLookRequest(c_GM_player* at, const c_Vector3* point, float seconds, u32 looking);
};
