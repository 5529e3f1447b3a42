// The state of a character as it travels between machines, with the difference between two states.
#pragma once

#include <array>

#include "base/math.h"
#include "base/types.h"
#include "game/characters/moving/special_moves.h"
#include "game/characters/player_kinds.h"

class c_GM_player;
struct s_GNT_BitStream;

enum e_GNT_Change : u32 {
  GNT_CHG_POSITION = 1,  // and `in_air`
  GNT_CHG_STANCE = 2,
  GNT_CHG_PITCH = 4,
  GNT_CHG_YAW = 8,
  GNT_CHG_PRONE_YAW = 16,
  GNT_CHG_AIM2 = 32,
  GNT_CHG_AIM = 64,
  GNT_CHG_LEAN = 128,
  GNT_CHG_DIAGONAL = 256,
  GNT_CHG_EXTRA = 512,  // a time follows that belongs to the message, not to the state
  GNT_CHG_MODE = 1024,
  GNT_CHG_ALL = 1535,
};

struct s_GNT_Angles {  // of a gun or of a seat
  float yaw = 0, pitch = 0;
};
struct s_GNT_LadderState {
  u32 ladder = 0;  // place in the level's list
  u32 rung = 0, phase = 0;
  float pitch = 0, yaw = 0;
};
struct s_GNT_CrawlState {
  u8 direction[9] = {};  // three directions, packed
};
struct s_GNT_SpecialMove {
  c_Vector3 start;
  u32 animation = 0;
  float heading = 0, time = 0;
  c_Vector3 target, travel;
};

struct s_GNT_PlayerSnapshot {
  float time = 0;           // the owner's seconds in play
  u32 mask = 0;             // e_GNT_Change
  u32 mode = PL_MODE_FOOT;  // e_GM_pl_movemode
  s_GM_pl_barcopy barrier;
  s_GNT_Angles gun;
  s_GNT_Angles seat;
  s_GNT_LadderState ladder;
  s_GNT_CrawlState crawl;
  s_GNT_SpecialMove special;
  c_Vector3 position;
  u32 stance = 0;    // e_GM_pl_stance
  u32 diagonal = 0;  // moves forward or back and sideways at once
  float pitch = 0, yaw = 0;
  float prone_yaw = 0;      // view against body while lying
  float aim2 = 0, aim = 0;  // 0 to 1
  float lean = 0;
  u32 in_air = 0;

  void Capture(const c_GM_player* character);
  // This is the state sent last: takes what differs from `now` and tells it in `mask`.
  void Diff(const s_GNT_PlayerSnapshot& now, bool complete);
  bool IsNews(const s_GNT_PlayerSnapshot& now) const;      // false: `now` tells the same again
  void Write(s_GNT_BitStream* stream, float extra) const;  // extra: 0 = none
  // Changes this state by what arrived. False: cut off or impossible; then this state is not to be used.
  bool Read(s_GNT_BitStream* stream, float* extra);
  // Only who sits can tell how he sits, and he neither climbs nor crawls: his link is told by messages that arrive.
  bool IsPossible(const c_GM_player* character) const;
};

// What one machine has told another of a character. Any message can get lost on the way, so each change is told some
// times more, at growing pauses; later messages don't wait for it. A line that loses nothing needs that only for the
// last state before a rest.
struct s_GNT_ToldState {
  s_GNT_PlayerSnapshot sent;

  bool Update(const s_GNT_PlayerSnapshot& now, bool line_loses);  // once for each turn to speak. False: nothing to tell
  void UpdateAll(const s_GNT_PlayerSnapshot& now) { sent.Diff(now, true); }  // by a message that will arrive
  bool IsSettled() const { return settled; }                                 // nothing waits to be told again

 private:
  // Bits of the mask; turns after which a change is old: they take longer than a line can be dead.
  static constexpr u32 PARTS = 11, LAST = 128;
  std::array<u8, PARTS> age = {LAST, LAST, LAST, LAST, LAST, LAST, LAST, LAST, LAST, LAST, LAST};  // in turns
  bool settled = true;
};
