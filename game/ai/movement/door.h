// How far a computer-controlled character has come with a closed door on its way.
#pragma once

#include "base/types.h"

class c_GM_pl_ai;
class c_GNT_Door;
struct s_GM_pl_ai_movedata;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GM_pl_ai_doorstate : u32 {
  AI_DOOR_FIND_PLACE = 0,
  AI_DOOR_WALK = 1,
  AI_DOOR_ARRIVED = 2,
  AI_DOOR_PUSH = 3,
  AI_DOOR_DONE = 4,
  AI_DOOR_WAIT = 5,  // for another one who opens it
};

struct s_GM_pl_ai_door {
  u32 active = 0;
  u32 state = AI_DOOR_FIND_PLACE;
  float value = 0;  // walking: how far the door was open at the start; pushing: the heading to it
  float timer = 0;
  c_GNT_Door* door_rec = nullptr;
  float push = 0;
  const c_GNT_Door* ignored = nullptr;  // no place to stand was found beside it
  float ignore_time = 0;

  bool IsPushing() const { return active && state == AI_DOOR_PUSH; }
  void DoTick(c_GM_pl_ai* ai, float dt);
  static bool DoorMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&);
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
};
