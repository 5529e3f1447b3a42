// Sounds and music.
#pragma once

#include "game/core/script/sc_records.h"

// Loads a sound before it is needed.
void SC_PreloadSound(u32 sound, int unused);
// Fades a whole group of sounds to a volume: 0 the world, 1 spoken lines, 4 the player's own body, 5
// SC_SND_Ambient_Play, 6 and 7 the groups of SC_SND_PlaySound3DSpec, 8 what things knock against, 9 music.
void SC_FadeSoundPlayer(u32 player, float volume, float seconds);
// Lets every place sound like one room (`eax_id` of ini/sndsecpre.ini) with a `share`, 0 to 1, and another with the
// rest. 0 and 0: each place sounds as the level has it.
int SC_SND_SetEnvironment(u32 room, u32 other, float share);
// Plays a sound of the surroundings, heard everywhere.
void SC_SND_Ambient_Play(u32 sound);
// Ends the sounds that SC_SND_Ambient_Play has begun.
void SC_SND_Ambient_Stop();
// Tells the sound's length in seconds.
float SC_SND_GetSoundLen(u32 sound);
// Reads the sound out of a script's table of eight entries, ten words each.
u32 SC_SND_GetMissileDropSound(u32 index, u32 table);
// Plays a sound at a place; without one at the listener.
void SC_SND_PlaySound3D(u32 sound, const c_Vector3* pos);
// Plays a sound at a place with a volume, 0 to 1.
void SC_SND_PlaySound3DVolume(u32 sound, const c_Vector3* pos, float volume);
// Plays a sound that is heard everywhere alike.
void SC_SND_PlaySound2D(u32 sound);
// Plays a sound that goes along with somebody, until he dies or, with `also_dead`, also then.
void SC_SND_PlaySound3Dpl(u32 sound, c_GNT_player* player, u32 also_dead);
// Plays a sound at a place, in one of two groups (0, 1) that can be faded alone.
void SC_SND_PlaySound3DSpec(u32 sound, const c_Vector3* pos, u32 player);
// Plays a sound that is heard everywhere alike, in one of two groups (0, 1) that can be faded alone.
void SC_SND_PlaySound2DSpec(u32 sound, u32 player);
// Plays a sound that goes along with an object.
void SC_SND_PlaySound3Dlink(u32 sound, s_NOD* nod);
// Plays a sound that goes along with an emitter, which has one sound at a time.
void SC_SND_PlaySound3Demitor(u32 sound, u32 emitter);
// Sets how far all sounds carry, 1 = as usual.
void SC_SND_SetHearableRatio(float ratio);
// Plays a list of music, such as ini/sp/menumusic.ini; answers its number, 0 = there is none. With an object it comes
// from there.
u32 SC_Music_Play(const char* name, s_NOD* nod);
// Fades the music out.
void SC_Music_Stop(u32 id, float seconds);
// Fades the music to a volume.
void SC_Music_ChangeVolume(u32 id, float volume, float seconds);
// Reads a number that the list of music gives for scripts.
float SC_Music_GetUserParam(u32 id, u32 index);
