// The body of a character that lies: it crawls by itself, or follows received places.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct c_SNEAK2;
struct s_COM_COL_sphdo;
struct s_GNT_CrawlState;
struct s_GNT_PlayerSnapshot;

// Level where there is room for it, else along the ground; null: neither. `own`: it doesn't meet that. `up`: from the
// ground that it is laid on.
c_SNEAK2* GM_PL_CreateLyingBody(const c_Vector3& at, float heading, s_COM_COL_sphdo* own, c_Vector3* up);

struct s_GM_pl_lying {
  c_SNEAK2* body = nullptr;  // of one that this machine moves
  bool remote = false;       // crawls by received places, without a body of its own
  c_Vector3 remote_pos[3];
  c_Vector3 normal{0, 0, 1};
  float yaw = 0;              // of the view against the body
  c_Vector3 eye, eye_angles;  // last ones of the body

  float GetPitch() const;  // of the body, on a slope; that of the view comes on top

  // For other machines. False when it lies in another way.
  bool PackProneNormals(s_GNT_CrawlState* out) const;       // with a body
  bool PackReplicatedNormals(s_GNT_CrawlState* out) const;  // by received places
  // Lies between two received states; `at`: on the ground.
  void UnpackProneNormals(const c_Vector3& at, const s_GNT_PlayerSnapshot& a, const s_GNT_PlayerSnapshot& b,
                          float weight_a, float weight_b);
};
