// Sounds that a body makes: steps, landings, water.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/sound/sounds.h"

class c_GM_player;

enum e_GM_pl_soundflags : u32 {  // how it is played
  PL_SOUND_PLACED = SNDS_PLACED | SNDS_PRIO_BODY,
  PL_SOUND_OWN = PL_SOUND_PLACED | SNDS_AT_LISTENER,  // made by whoever looks through his eyes: everywhere
  PL_SOUND_VOLUME = SNDS_OWN_VOLUME,
};

// Plays a sound at a place, in the sound sector there; the local human needs no sector. Null volume: the sound's own.
void GM_PL_PlaySound(const c_GM_player& player, u32 sound, const c_Vector3& at, u32 flags,
                     const float* volume = nullptr, const void* owner = nullptr);
float GM_PL_StepVolume(const c_GM_player& player);
