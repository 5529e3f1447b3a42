// Music lists and the music channels of the host.
#pragma once

#include <functional>

#include "base/types.h"

struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

void SNDS_Music_PauseAll();
void SNDS_Music_UnPauseAll();
void SNDS_Music_StopAll();
void SNDS_Music_StopFade(u32 channel, u32 ms);  // unknown channel is fine
// The id, 0 = failure; the name may be null. With a node it is heard from there, and ends with it.
u32 COM_MusicMng_Play(const char* list, s_NOD* nod);
bool COM_MusicMng_IsPlaying(u32 id);
void COM_MusicMng_Stop(u32 id, float seconds);
void COM_MusicMng_ChangeVolume(u32 id, float volume, float seconds);
float COM_MusicMng_GetUserParam(u32 id, u32 index);  // 0 when unknown
void COM_MusicMng_SetVolumeFadeAll(float volume, float seconds, bool stop_at_end);
void COM_MusicMng_DoTick(float dt);
void COM_MusicMng_ForgetEndedScripts();  // what they have begun
void COM_MusicMng_Release();             // level end: all ids invalid
void COM_MusicMng_Save(const s_SAV_Writer& out);
// `find` knows nodes by the entity they belong to and their number in it.
void COM_MusicMng_Load(const s_SAV_Reader& in, const std::function<s_NOD*(u32 entity, u64 id)>& find);
