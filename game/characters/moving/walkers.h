// Where the level's sectors know a character to be: for drawing and for its sounds.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_SNDEXT_SectorPtr;
struct c_SPO_Walker;

struct s_GM_pl_walkers {
  explicit s_GM_pl_walkers(c_GM_player* player) : owner(player) {}

  c_GM_player* const owner;
  c_SPO_Walker* seen = nullptr;
  float seen_time = 0;  // since its last jump
  c_Vector3 seen_pos;   // where it goes back to after a test
  c_SNDEXT_SectorPtr* heard = nullptr;
  c_Vector3 heard_pos;
  float visibility = 0;  // on screen, 0 to 1

  void UpdateSpoWalker(bool teleport);  // both follow the body
  void TickVisibilityWeight(float dt);
  bool IsPointSeenByWalker(const c_Vector3& point) const;
  c_SPO_Walker* ReleaseWalker();  // taken out of all nodes; the caller frees it
  // For a test whether it would be seen somewhere else.
  void TeleportWalker(const c_Vector3& to, u32 in_stance);
  void RestoreWalker();

 private:
  void UpdateSoundWalker(bool teleport);
};
