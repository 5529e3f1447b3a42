// What the player is shown and told: HUD, radar, fades, speech, key-frame animations, cutscenes.
#pragma once

#include "engine/script/binding.h"
#include "game/core/script/sc_records.h"

void SC_SetMovieBorders(int on, int at_once);
void SC_FadeTo(int target, float rate);
void SC_HintSet(const char16_t* text);
void SC_ScreenInfo_Set(const s_SC_ScreenInfo* info);
void SC_SP_SetObjectives(u32 count, t_SCR_Arr<s_SC_SP_Objective> objectives);
void SC_HUD_InfoIcon_Add(u32 icon, u32 colour, float seconds);
void SC_HUD_InfoIcon_Remove(u32 icon);
void SC_HUD_AddStateText(const char16_t* text, float queued, float alone, u32 colour, u32 sound);
void SC_HUD_SetLeftTopIcon(u32 slot, u32 icon, const char16_t* text);

void SC_Radar_SetProps(const s_SC_RadarProp* props);
void SC_Radar_GetProps(s_SC_RadarProp* out);
void SC_Radar_SetTarget(const c_Vector3* pos);
u32 SC_Radar_ItemAdd(const c_Vector3* pos, u32 icon, float seconds, u32 flags);
void SC_Radar_ItemRemove(u32 id);
void SC_Radar_ItemUpdatePos(u32 id, const c_Vector3* pos);

void SC_Speech_BatchBegin(u32 number);
void SC_Speech_BatchEnd();
void SC_Speech_Add(s_SC_SpeechAdd* line);
void SC_Speech_Remove(const s_SC_Speech_Author* author, int also_playing);
void SC_Speech_RemoveAll(int also_playing);
int SC_Speech_IsTalking(const s_SC_Speech_Author* author);
float SC_Speech_GetTalkTime(const s_SC_Speech_Author* author);
void SC_Speech_GetProps(s_SC_SpeechProps* out);
void SC_Speech_SetProps(const s_SC_SpeechProps* props);

c_MANM_Animation* SC_MANM_Create(const char* file);
void SC_MANM_Release(c_MANM_Animation* anim);
u32 SC_MANM_GetIndex(c_MANM_Animation* anim, const char* name);
void SC_MANM_Set(c_MANM_Animation* anim, u32 index, s_NOD* nod, float time);
void SC_MANM_SetRelative(c_MANM_Animation* anim, u32 index, s_NOD* nod, float time);
float SC_MANM_GetLength(c_MANM_Animation* anim, u32 index);
void SC_MANM_Camera_Set(c_MANM_Animation* anim, u32 index, float time);
u32 SC_CedMovie_Play(const char* movie, const char* animation);
u32 SC_CedMovie_Stop();
