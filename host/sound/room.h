// The echo of the room that the ear is in, on its way to that of the next one. Needs OpenAL's context.
#pragma once

#include <AL/al.h>
#include <AL/efx-presets.h>

class c_Room {
 public:
  c_Room();
  ~c_Room();
  c_Room(const c_Room&) = delete;
  void Follow(double seconds);              // towards the engine's environment
  ALuint GetSlot() const { return slot; }   // placed sounds go there too
  float GetWater() const { return water; }  // 1: the ear is under water

 private:
  ALuint effect = 0, slot = 0;
  EFXEAXREVERBPROPERTIES echo;
  float water = 0;
  bool is_settled = false;
};
