// Sounds of a level's rooms, the sector scene they come from, and how doors sound.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "base/random.h"
#include "base/types.h"
#include "game/core/spans.h"

class c_SNDEXT_SectorPtr;
struct s_ISNDSEC_scene;

int GAM_SNDSEC_BuildScene(s_ISNDSEC_scene*);  // 0 = a portal has no other half
bool GAM_SNDSEC_CheckWorldSectorsCount();
bool GAM_SNDSEC_CheckUnlinkedCount();

struct s_GAM_SectorSoundsNow {
  struct s_Loop {
    u32 sound = 0;
    float weight = 0;
  };
  std::vector<s_Loop> loops;  // playing now, at most 2
  float random_timer = 1, loop_timer = 0.1f;
};

class c_GAM_SectorSounds : public GM_OfLevel<s_GAM_SectorSoundsNow, GM_NotSaved<"rooms begin to sound by themselves">> {
 public:
  void Init();
  void Release();
  void Tick(float dt, c_SNDEXT_SectorPtr* listener);
  float GetLoopWeight(u32 sound) const;  // 0 = does not play now

 private:
  struct s_Definition {
    float radius = 0, radius_range = 0;
    float pause = 0, pause_random = 0;  // seconds
    std::vector<u32> sounds;
  };
  void TickRandomSounds(const c_SNDEXT_SectorPtr*);
  void TickLoops(const c_SNDEXT_SectorPtr*);

  std::vector<s_Definition> definitions;  // by id
  std::vector<u32> loop_sounds;           // by id
  // Of its own, so that what one hears changes nothing in the game, and no load brings the same bird back.
  s_CRT_Rand chance;
};
extern c_GAM_SectorSounds GAM_sector_sounds;

enum e_GAM_DoorSound : u32 { DOOR_SND_HANDLE = 0, DOOR_SND_LOCKED = 1, DOOR_SND_MOVE = 2, DOOR_SND_SLAM = 3 };

struct s_GAM_DoorSound {
  std::string name;
  u32 sound[4] = {};  // e_GAM_DoorSound
  float pitch_factor = 1, highest_pitch = 1, lowest_pitch = 1;
  float full_volume_speed = 0, zero_volume_speed = 0, start_speed = 0;
  float slam_full_speed = 0, slam_lowest_speed = 0;
};
class c_GAM_DoorSounds {
 public:
  void Load(const char* path);
  void Release();
  u32 FindByName(const char* name) const;  // 0, also when there is none
  const s_GAM_DoorSound* Get(u32 index) const { return index < sounds.size() ? &sounds[index] : nullptr; }

 private:
  std::vector<s_GAM_DoorSound> sounds;
};
extern c_GAM_DoorSounds GAM_door_sounds;
