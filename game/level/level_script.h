// The level's own script: mission logic and map logic.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_GNT_player;
struct s_GAM_LevelScriptEvent;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GM_LevelEvent : u32 {
  LEV_TICK = 1,
  LEV_SPEECH_ENDED = 2,
  LEV_LOUD_SHOT = 4,
  LEV_SCENE_INIT = 5,
  LEV_RELEASE = 6,
  LEV_RESTORED = 7,
  LEV_SHOWN = 9,
  LEV_MESSAGE = 10,
  LEV_DETECTOR = 12,
  LEV_MAIN_TASK_FINISHED = 13,
  LEV_COMMAND = 14,
  LEV_CUTSCENE = 15,
  LEV_VEHICLE_ANIM_END = 16,
  LEV_SKIP = 17,
  LEV_TEAM_COMMAND = 18,
};

class c_GM_LevelScript {
 public:
  bool Load(bool force);  // false = wanted and not loaded
  void Release();
  void Tick(float dt);
  void PostMessage(u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
  bool DispatchMessages();             // true = at least one was sent
  void Save(const s_SAV_Writer& out);  // save block 3
  void LoadSave(const s_SAV_Reader& in);

  // There is one for each event; without a script nothing happens.
  void SceneInit();
  void OnLevelShown();
  void RaiseSpeechEvent(u32 notice, u32 finished);
  void OnLoudShot(u32 area, c_GM_player* shooter, const c_Vector3& position, u32 missile);
  void OnDetector(u32 value, c_GNT_player*, u32 detector);
  void OnMainTaskFinished(u32 side, u32 group, u32 task);
  void RaiseCommandEvent(u32 choice);
  void RaiseCedEvent(u32 kind, u32 index, u32 frame);
  void OnVehicleAnimEnd(s_NOD* vehicle);
  void OnSkip();
  bool AskTeamCommand(u32 command, const c_Vector3& target);  // false = refused

  u32 script = 0;  // handle, 0 = the level has none

 private:
  struct s_Message {
    u32 p1 = 0, p2 = 0, p3 = 0;
    c_Vector3 vector;
  };
  void Raise(s_GAM_LevelScriptEvent&);
  void Raise(u32 code, u32 p1 = 0, u32 p2 = 0, u32 p3 = 0, const c_Vector3& vector = {});

  float elapsed = 0, interval = 0;  // seconds
  std::vector<s_Message> messages;
};
extern c_GM_LevelScript GM_level_script;
