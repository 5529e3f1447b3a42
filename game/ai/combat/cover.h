// The questions that are asked about cover: does this spot hide me, where is one, whom can I hit from here.
#pragma once

#include <span>

#include "base/math.h"
#include "game/ai/hideout.h"
#include "game/ai/movement/controller.h"

class c_GM_pl_ai;
class c_GM_player;
struct c_SPO_Sector;
struct s_GM_AiPeril;
struct s_GM_area;

struct s_GM_pl_ai_firepose {
  u32 valid = 0;  // taken around a corner
  u32 stance = 0;
  float aim = 0;   // 1 or 0
  float lean = 0;  // -1 left, 1 right
  float yaw = 0;
};

enum e_GM_pl_ai_coverflag : u32 {
  AI_COVER_HIDE_ONLY = 1,     // no shot is needed, or tested
  AI_COVER_ELSE_HIDE = 2,     // a search that finds no shot takes what only hides
  AI_COVER_NO_HIDING = 4,     // every spot counts as hidden: crouching,
  AI_COVER_FROM_HIP = 8,      //
  AI_COVER_UPRIGHT = 0x10,    // or standing
  AI_COVER_NO_LEAN = 0x20,    //
  AI_COVER_FACE_MAIN = 0x40,  // on a circle, get behind it from the main threat first
};
enum e_GM_pl_ai_stances : u32 { AI_MAY_STAND = 1, AI_MAY_CROUCH = 2, AI_MAY_BOTH = 3 };
enum e_GM_pl_ai_masks : u32 { AI_MASK_THREATS = 1, AI_MASK_TARGETS = 2 };  // test one point for each direction

constexpr u32 AI_MAX_THREATS = 64;  // and targets

struct s_GM_pl_ai_exposure {  // what a spot must hide from
  std::span<const c_Vector3> threats;
  const s_GM_area* const* threat_areas = nullptr;  // optional; a threat with an area counts only for spots inside
  const u8* threat_skip = nullptr;                 // optional
  std::span<const s_GM_AiPeril> perils;

  bool Counts(u32 threat, const c_Vector3& spot) const;
};

struct s_GM_pl_ai_targets {  // what one wants to hit from it
  std::span<const c_Vector3> targets;
  const u8* target_skip = nullptr;          // optional
  c_SPO_Sector** target_sectors = nullptr;  // optional; filled as they are looked up
};

struct s_GM_pl_ai_spottest : s_GM_pl_ai_exposure, s_GM_pl_ai_targets {
  u32 flags = 0;  // e_GM_pl_ai_coverflag
  c_Vector3 pos;
  u32 stances = 0;  // e_GM_pl_ai_stances

  // The answer.
  bool can_shoot = false;
  s_GM_pl_ai_firepose fire_pose;
  s_GM_pl_ai_firepose hiding_pose;
  u32 target_index = 0;
};

constexpr u32 AI_WAY_CHECKS = 4;

struct s_GM_pl_ai_cover {  // what a search for cover has found
  c_Vector3 spot;
  bool can_shoot = false;
  u32 stance = 0;  // in which it hides
  c_GM_Hideout* hideout = nullptr;
  float corner_param = -1;  // along the arm of a corner
  float way_len[AI_WAY_CHECKS] = {};
};

struct s_GM_pl_ai_coverreq : s_GM_pl_ai_exposure, s_GM_pl_ai_targets, s_GM_pl_ai_cover {
  u32 flags = 0;  // e_GM_pl_ai_coverflag
  c_Vector3 centre;
  float radius = 0;
  float max_height_diff = 0;  // 0: any
  const s_GM_area* area = nullptr;
  u32 main_threat = 0;
  u32 way_count = 0;  // the hideout must be within way_max[i] of way_from[i], on foot
  float way_max[AI_WAY_CHECKS] = {};
  c_Vector3 way_from[AI_WAY_CHECKS];
  const c_GM_Hideout* excluded = nullptr;

  u32 AddWayCheck(const c_Vector3& from, float limit) {
    way_from[way_count] = from;
    way_max[way_count] = limit;
    return way_count++;
  }
};

enum e_GM_pl_ai_targetflag : u32 {
  AI_TARGET_PREFERRED = 1,
  AI_TARGET_FROM_HIP = 2,
  AI_TARGET_ALARMS = 4,  // alarming suspects are candidates too
  AI_TARGET_UPRIGHT = 8,
};

struct s_GM_pl_ai_targetreq {
  u32 flags = 0;    // e_GM_pl_ai_targetflag
  u32 stances = 0;  // e_GM_pl_ai_stances
  u32 max_targets = 0;
  c_GM_player* pref_player = nullptr;
  c_Vector3 pref_pos;
  bool pref_is_suspect = false;
  float max_dist = 0;                                                          // 0: as far as it sees
  bool (*filter)(c_GM_pl_ai* ai, const c_Vector3& point, u32* aim) = nullptr;  // whether to aim at a candidate

  // The answer.
  s_GM_pl_ai_firepose fire_pose;
  c_GM_player* player = nullptr;
  c_Vector3 pos;
  bool is_suspect = false;
};

// Asks the level about the spots around a character: does one hide it, where is a better one, whom can it hit?
class c_GM_pl_ai_spots {
 public:
  c_GM_pl_ai* owner = nullptr;

  // --- spot_test.cpp ---
  bool IsInHideout(s_GM_pl_ai_spottest* test, const s_GM_pl_ai_cornerref* corner);
  bool IsInHideout_FillActual(s_GM_pl_ai_spottest* test, bool with_alarms);  // where it stands, with whom it fights
  bool FindShootTarget(s_GM_pl_ai_targetreq* request);

  // --- cover_search.cpp ---
  s_GM_pl_ai_coverreq NewCoverRequest(float radius, float height) const;  // around itself, where its task lets it go
  bool FindHideout(s_GM_pl_ai_coverreq* request, u32 masks, bool allow_static);
  bool FindHideoutBestCover(s_GM_pl_ai_coverreq* request, bool allow_static);
  // The free hideout nearest to the centre of the request, whatever it hides from.
  c_GM_Hideout* FindHideoutNear(const s_GM_pl_ai_coverreq& request, float way_limit, c_Vector3* spot);
  bool RefuseWayThroughPeril(const s_GM_pl_ai_cover& cover);  // true: it must not go there
  void GoTo(const char* name, const s_GM_pl_ai_cover& cover, i32 near_stance, t_GM_MoveCallback callback, bool careful);

 private:
  bool IsHiddenAt(const c_Vector3& pos, u32 stance, const s_GM_pl_ai_exposure& to, const s_GM_pl_ai_cornerref* corner);
  bool FindHidingStance(s_GM_pl_ai_spottest* test, const s_GM_pl_ai_cornerref* corner);
  bool CanShootFrom(const c_Vector3& pos, s_GM_pl_ai_firepose* pose, const s_GM_pl_ai_targets& at, u32* index);
  bool CanShootFromCorner(const s_GM_pl_ai_cornerref& corner, const s_GM_pl_ai_targets& at, u32* index);
  bool FindFirePose(s_GM_pl_ai_spottest* test, u32 stance);
  bool CanUseHideout(s_GM_pl_ai_coverreq* request, c_GM_Hideout* hideout, u32 masks);
};

// Sets the byte of each point that lies, from the reference, in the direction of an earlier one. True: there was one.
bool MarkSameDirections(std::span<const c_Vector3> points, const c_Vector3& reference, u8* mask);
