// Names of other subsystems whose headers are still being written. Goes away with the last of them.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct I3D_CameraProp;
class c_GM_player;
class c_GNT_player;
class c_GNT_srvmain;
class c_GNT_clnmain;
struct s_sphere;

class c_GAM_options {
 public:
  virtual int SetViewMode(int mode);
  virtual int GetViewMode();
  u32 player_view, pause, teleport_frames, listener_teleport_frames;
  void Reset();
  void ReleaseWalker();
};
extern c_GAM_options GAM_options;
void GAM_Camera_Update(float dt);
void GAM_Camera_Teleported();
