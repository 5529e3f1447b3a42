/*
 * Plays a body's sounds at a place, with a control that holds the position and, if given, the
 * volume. Sound 0 plays nothing.
 */
#include "game/characters/body/body_sounds.h"

#include "engine/sound/controls.h"
#include "engine/sound/sectors.h"
#include "game/characters/player.h"

void GM_PL_PlaySound(const c_GM_player& player, u32 sound, const c_Vector3& at, u32 flags, const float* volume,
                     const void* owner) {
  if (!sound) return;
  const u32 kind = volume ? SND_CTRL_POS_VOLUME : SND_CTRL_POS;
  c_SNDEXT_SectorPtr* sector = player.IsLocalHuman() ? nullptr : SNDEXT_CreateSectorPtrStatic(&at);
  // The volume goes along as an address, not as a number.
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(&at, kind, reinterpret_cast<uptr>(volume)), kind, owner,
                 volume ? flags | PL_SOUND_VOLUME : flags, sector, 0);
  // Gives back the reference taken above.
  if (sector) sector->Release();
}

float GM_PL_StepVolume(const c_GM_player& player) { return player.gait.sprinting < 0.5f ? 0.85f : 1.0f; }
