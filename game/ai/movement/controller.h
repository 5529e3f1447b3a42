// Takes a computer-controlled character to a point: plans the way, walks it point by point, and tells how it ended.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "game/ai/navigation/obstacle.h"

class c_GM_AiArray;
class c_GM_Hideout;
class c_GM_pl_ai;
class c_GM_player;
struct s_GM_AiArrayPoly;
struct s_ByteReader;
struct s_GM_pl_input;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GM_pl_ai_pace : i32 { AI_PACE_KEEP = -1, AI_PACE_NORMAL = 0, AI_PACE_SPRINT = 1, AI_PACE_AIM = 2 };

struct s_GM_pl_ai_moveparams {
  i32 stance = -1;               // e_GM_pl_stance; -1 leaves it as it is
  i32 pace = AI_PACE_KEEP;       // e_GM_pl_ai_pace
  float arrive_radius2 = 0.16f;  // squared, on the ground plane
  float end_radius2 = 0.09f;     // the same for the last point
};

enum e_GM_pl_ai_moveevent : u32 {
  AI_MOVE_FINISHED = 1,
  AI_MOVE_FAILED = 2,
  AI_MOVE_PARAMS = 3,   // every frame: the callback may change them
  AI_MOVE_STOPPED = 4,  // or replaced by another move
};
enum e_GM_pl_ai_movefailure : u32 {
  AI_MOVE_NO_START = 1,  // not on the navigation array
  AI_MOVE_NO_END = 2,
  AI_MOVE_NO_WAY = 3,
  AI_MOVE_GAVE_UP = 4,  // stuck for the third time
  AI_MOVE_STUCK = 5,    // only between the two layers of the controller
};
struct s_GM_pl_ai_movedata {                // what comes with an event
  u32 failure = 0;                          // AI_MOVE_FAILED
  s_GM_pl_ai_moveparams* params = nullptr;  // AI_MOVE_PARAMS
  const char* reason = "";                  // AI_MOVE_STOPPED
};
// Saved games know a callback by its slot in c_GM_CallbackDB.
using t_GM_MoveCallback = bool (*)(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);

constexpr u32 AI_MOVE_EXACT = 2;  // flag of a move: the character ends right on its destination
constexpr u32 AI_MOVE_QUIET = 1;  // the callback of the move that ends hears nothing

struct s_GM_pl_ai_moveorder {
  u32 flags = 0;  // AI_MOVE_EXACT
  const s_GM_pl_ai_moveparams* params = nullptr;
  t_GM_MoveCallback callback = nullptr;
  c_GM_Hideout* hideout = nullptr;  // that it goes to
  float on_arm = -1;                // where on the arm of a corner it is to stand; below 0 nowhere
  bool careful = false;             // may use combat moves
  u32 quiet = 0;                    // AI_MOVE_QUIET, for the move that this one replaces
};

enum e_GM_pl_ai_waystate : u32 { AI_WAY_NONE = 0, AI_WAY_SEARCH = 1, AI_WAY_FOLLOW = 2 };

struct s_GM_pl_ai_waypoint {
  s_GM_AiArrayPoly* poly = nullptr;  // through which the way leads to it
  u32 stamp = 0;                     // its change count when that stretch was last found clear
  c_Vector3 pos;
};

enum e_GM_pl_ai_watchstatus : i32 { AI_WATCH_NOTHING = 0, AI_WATCH_PLAYER = 1, AI_WATCH_POINT = 2 };

struct s_GM_pl_ai_watch {  // what the character looks at while it moves
  u32 on = 0;
  u32 alert = 0;    // a fresh contact: it may shoot
  float timer = 0;  // until it picks anew
  i32 status = AI_WATCH_NOTHING;
  c_GM_player* player = nullptr;
  c_Vector3 pos;
  u32 reserved = 0;
  u32 aim = 0;
  u32 mode = 0;  // 0 or 1, the posture for which targets are tested
};

class c_GM_pl_ai_move {
 public:
  c_GM_pl_ai* owner = nullptr;
  std::string name;

  // The direct layer goes straight to one point.
  u32 direct_state = 0;
  c_Vector3 direct_target;
  bool have_prev_pos = false;
  c_Vector3 prev_pos;
  float no_progress_time = 0;
  float best_dist2 = 0;
  u32 have_direct_params = 0;
  s_GM_pl_ai_moveparams direct_params;
  t_GM_MoveCallback direct_callback = nullptr;

  // The way layer hands it one way point after the other.
  u32 way_state = AI_WAY_NONE;
  c_Vector3 way_target;
  u32 careful = 0;  // may use combat moves
  u32 stuck_count = 0;
  c_Vector3 start_pos;
  u32 have_way_params = 0;
  s_GM_pl_ai_moveparams way_params;
  t_GM_MoveCallback way_callback = nullptr;
  float user_value = 0;  // where on the arm of a corner it is to stand; below 0 nowhere
  u32 way_flags = 0;
  u32 way_index = 0;
  std::vector<s_GM_pl_ai_waypoint> way_points;
  float check_timer = 0;

  c_GM_Hideout* hideout = nullptr;  // held for the move, and after it
  c_Vector3 hideout_pos;
  c_GM_Hideout* prev_hideout = nullptr;  // still held until the character has left it
  c_Vector3 prev_hideout_pos;

  s_GM_pl_ai_watch watch;
  float blend_left = 0, blend_time = 0;  // of the slide onto an exact destination
  c_Vector3 blend_target, blend_start;
  struct s_Closed {  // where he got stuck
    std::vector<std::unique_ptr<s_GM_AiObstaclePoly>> areas;
    float time = 0;

    void Add(const c_Vector3& from, const c_Vector3& to, const c_Vector3& depth);
  } closed;
  std::vector<u8> pushed;  // the move that waits while a door is opened, as it is saved

  void Init(c_GM_pl_ai* ai);
  void Release() { *this = {}; }
  void DoTick(float dt);
  bool Fill_UserInput(s_GM_pl_input* input, c_GM_pl_ai* ai);  // false: it makes for no point and wrote nothing

  // Behaviours start their moves through c_GM_pl_ai::MoveTo.
  void Go(const char* move_name, const c_Vector3& target, const s_GM_pl_ai_moveorder& order);
  bool Stop(u32 quiet, const char* reason);  // the answer of the callback, false without one
  void Finish();
  void Halt();  // ends the move without a word and leaves the door behaviour alone
  void CancelPosBlend() { blend_left = 0; }

  bool IsFollowingWay() const { return way_state == AI_WAY_FOLLOW; }
  bool IsUnderWay() const { return way_state != AI_WAY_NONE; }  // or still looks for the way
  bool IsIdle() const { return way_state == AI_WAY_NONE && !direct_state; }
  bool GetTarget(c_Vector3* out) const;
  bool GetDirToTarget(c_Vector3* out) const;
  float GetSpeedLimit(float max_speed, bool* at_end) const;
  static bool DirectEventCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data);

  // --- watch.cpp ---
  void Watch_Battle(u32 mode, bool init);
  void Watch_Repick(u32 mode, bool init);

  // --- occupation.cpp ---
  void OccHO_ForSetPos(c_GM_Hideout* cover);
  void OccHO_Release();

  // --- closing.cpp ---
  void TickClosed(float dt);  // also while he serves a gun or rides

  // --- save.cpp ---
  void Save(const s_SAV_Writer& out) const;
  bool Load(const s_SAV_Reader& in);  // false: the record is damaged, the controller is fresh
  void PushState();                   // while a door is opened
  void PopState();

 private:
  c_GM_player& Player() const;
  bool Tell(t_GM_MoveCallback callback, u32 event, const s_GM_pl_ai_movedata& data = {}) const;
  void Fail(u32 failure);
  void PlanAgain();
  void CloseAhead();
  void SearchWay();
  u32 SearchOn(c_GM_AiArray* array, float bound);
  void TakeWay(const c_GM_AiArray& array);
  void FollowWay(float dt);
  bool CheckWayAhead(float max_dist);
  void OnPointReached();
  void GoDirect(const c_Vector3& target, const s_GM_pl_ai_moveparams* params, t_GM_MoveCallback callback);
  s_GM_pl_ai_moveparams AskParams() const;
  bool HasArrived(float radius2) const;
  void DoTick_Direct(float dt);
  void DoTick_PosBlend(float dt);

  void DoTick_Watch(float dt);
  void Watch_Danger(u32 mode, bool init);
  void Fill_Watch();
  void SetWatch(c_GM_player* who, const c_Vector3& pos, float seconds, bool aim, bool alert);
  bool IsNearTarget() const;

  void OccHO_New(c_GM_Hideout* cover, const c_Vector3& pos);
  void OccHO_SearchWayFailed();
  void OccHO_MoveStopped();
  void OccHO_MoveFinished();
  void OccHO_DoTick();

  bool DoTick_SpecialMove();
  bool TrySpecialMove(bool combat);
  bool RunsStraight(c_Vector3 direction) const;

  bool LookAheadForDoor();
  void AbandonDoor();

  template <class IO>
  void Layout(const IO& io);
  std::vector<u8> GetRecord() const;
  void GivePushedNames(const s_SAV_Reader& in);
};
