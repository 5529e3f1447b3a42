// Sounds and music.
#pragma once

#include "game/core/script/sc_records.h"

void SC_PreloadSound(u32 sound, int unused);
void SC_FadeSoundPlayer(u32 player, float volume, float seconds);
int SC_SND_SetEnvironment(u32 a, u32 b, float value);
void SC_SND_Ambient_Play(u32 sound);
void SC_SND_Ambient_Stop();
float SC_SND_GetSoundLen(u32 sound);
u32 SC_SND_GetMissileDropSound(u32 index, u32 table);
void SC_SND_PlaySound3D(u32 sound, const c_Vector3* pos);
void SC_SND_PlaySound3DVolume(u32 sound, const c_Vector3* pos, float volume);
void SC_SND_PlaySound2D(u32 sound);
void SC_SND_PlaySound3Dpl(u32 sound, c_GNT_player* player, u32 place);
void SC_SND_PlaySound3DSpec(u32 sound, const c_Vector3* pos, u32 player);
void SC_SND_PlaySound2DSpec(u32 sound, u32 player);
void SC_SND_PlaySound3Dlink(u32 sound, s_NOD* nod);
void SC_SND_PlaySound3Demitor(u32 sound, u32 emitter);
void SC_SND_SetHearableRatio(float ratio);
u32 SC_Music_Play(const char* name, s_NOD* nod);
void SC_Music_Stop(u32 id, float seconds);
void SC_Music_ChangeVolume(u32 id, float volume, float seconds);
float SC_Music_GetUserParam(u32 id, u32 index);
