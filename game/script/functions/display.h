// What the player is shown and told: HUD, radar, fades, speech, key-frame animations, cutscenes.
#pragma once

#include "engine/script/binding.h"
#include "game/core/script/sc_records.h"

// Shows black bars above and below, as in a film.
void SC_SetMovieBorders(int on, int at_once);
// Fades the picture to black (1) or back (0); `rate` per second, 0 = at once.
void SC_FadeTo(int target, float rate);
// Shows the player a hint, until null takes it away.
void SC_HintSet(const char16_t* text);
// Types lines onto the screen: where and when the mission begins.
void SC_ScreenInfo_Set(const s_SC_ScreenInfo* info);
// Sets the list of what is to be done.
void SC_SP_SetObjectives(u32 count, t_SCR_Arr<s_SC_SP_Objective> objectives);
// Adds an icon to the row of those that say what goes on, for `seconds`, 0 = for good. They are counted in the picture
// g/hud/hud_01, from 100 on in g/hud/hud_02. `colour` RRGGBB.
void SC_HUD_InfoIcon_Add(u32 icon, u32 colour, float seconds);
// Removes an icon from the row of those that say what goes on.
void SC_HUD_InfoIcon_Remove(u32 icon);
// Shows a large text in the middle, one after the other: for `alone` seconds, for `queued` when more wait.
void SC_HUD_AddStateText(const char16_t* text, float queued, float alone, u32 colour, u32 sound);
// Shows an icon, counted in the picture g/hud/hud_mp_ico, with a text in a corner: `slot` 0 to 7, and 100 more to let
// it blink. Icon -1: none.
void SC_HUD_SetLeftTopIcon(u32 slot, u32 icon, const char16_t* text);

// Sets how many metres the radar shows.
void SC_Radar_SetProps(const s_SC_RadarProp* props);
// Reads how many metres the radar shows.
void SC_Radar_GetProps(s_SC_RadarProp* out);
// Shows on the radar where the player should go; null: nowhere.
void SC_Radar_SetTarget(const c_Vector3* pos);
// Adds a mark to the radar for `seconds`, below 0 for good, 0 for one frame; answers its number, 0 = there are too
// many. `icon`: 7 a friend, 12 a medic, 13 ammunition, -1 none; `flags`: 1 a ring round it, 2 fades towards the edge, 4
// shows also when the HUD shows little. What is to be seen from far away needs SC_Radar_SetTarget.
u32 SC_Radar_ItemAdd(const c_Vector3* pos, u32 icon, float seconds, u32 flags);
// Removes a mark from the radar.
void SC_Radar_ItemRemove(u32 id);
// Moves a mark on the radar.
void SC_Radar_ItemUpdatePos(u32 id, const c_Vector3* pos);

// The lines that follow are one conversation: it ends when a speaker falls. 1: what he says is still finished.
void SC_Speech_BatchBegin(u32 number);
// Ends the conversation that SC_Speech_BatchBegin began.
void SC_Speech_BatchEnd();
// Somebody says something after `delay` seconds, whoever else speaks; at its end LEVEL_SPEECH_ENDED tells its `notice`.
void SC_Speech_Add(s_SC_SpeechAdd* line);
// Takes away all that he still has to say; `also_playing`: also what he says now.
void SC_Speech_Remove(const s_SC_Speech_Author* author, int also_playing);
// Takes away all that anybody still has to say; `also_playing`: also what they say now.
void SC_Speech_RemoveAll(int also_playing);
// 1 while he speaks.
int SC_Speech_IsTalking(const s_SC_Speech_Author* author);
// Tells how many seconds he will still speak, with all that waits.
float SC_Speech_GetTalkTime(const s_SC_Speech_Author* author);
// Reads how far away one still reads subtitles, and where voices are heard.
void SC_Speech_GetProps(s_SC_SpeechProps* out);
// Sets how far away one still reads subtitles, and where voices are heard.
void SC_Speech_SetProps(const s_SC_SpeechProps* props);

// Loads key frames (.manm); 0 = there is no such file. Its script releases them.
c_MANM_Animation* SC_MANM_Create(const char* file);
// Releases the key frames of SC_MANM_Create.
void SC_MANM_Release(c_MANM_Animation* anim);
// Finds a part of the animation by its name and answers its number.
u32 SC_MANM_GetIndex(c_MANM_Animation* anim, const char* name);
// Puts an object where the part is at that time, as the object's parent sees it.
void SC_MANM_Set(c_MANM_Animation* anim, u32 index, s_NOD* nod, float time);
// Puts an object where the part is at that time in the world, whatever its parent.
void SC_MANM_SetRelative(c_MANM_Animation* anim, u32 index, s_NOD* nod, float time);
// Tells for how many seconds the part moves.
float SC_MANM_GetLength(c_MANM_Animation* anim, u32 index);
// Puts the script's camera where the part is at that time.
void SC_MANM_Camera_Set(c_MANM_Animation* anim, u32 index, float time);
// Plays a cutscene: LEVEL_CUTSCENE tells its steps. Enemies go on shooting meanwhile: SC_SetSideAlly stops them.
u32 SC_CedMovie_Play(const char* movie, const char* animation);
// Ends the cutscene.
u32 SC_CedMovie_Stop();
