// Messages to the scripts of characters; controls, animation, speech and interaction of players.
#pragma once

#include "game/core/script/sc_records.h"

// Sends a message to his script: PERSON_MESSAGE.
void SC_P_ScriptMessage(c_GNT_player* player, u32 p1, u32 p2);
// Sends a longer message to his script: PERSON_MESSAGE.
void SC_P_ScriptMessageEx(c_GNT_player* player, u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
// Sends a message to the script of a weapon that he carries, which may answer into `data`: WEAPON_MESSAGE.
void SC_P_SendWeapScriptMsg(c_GNT_player* player, u32 weapon, void* data, u32 message);

// Reads what the player may do now.
void SC_PC_GetControl(s_SC_PC_Control* out);
// Allows or forbids him to move, look, shoot and so on: 1 or 0 for each of the 13.
void SC_PC_SetControl(const s_SC_PC_Control* control);
// Fills the record so that it allows everything.
void SC_PC_FillControlAllOn(s_SC_PC_Control* out);
// Reads the command menu's own lines and the ranges of calls for help.
void SC_PC_GetCommandMenu(s_SC_PC_CmdMenu* out);
// Sets the command menu's own lines; a chosen one tells the level script LEVEL_COMMAND.
void SC_PC_SetCommandMenu(const s_SC_PC_CmdMenu* menu);
// The player's view follows the head of his animated body.
void SC_PC_SetFpvCameraFrom3pvAnim(int on);
// The player secures the places of SC_AI_FakeDanger_Add by looking there.
void SC_P_PC_SetMainTask(c_GNT_player* player, const s_SC_P_PC_MainTask* task);
// Offers others up to 8 texts to address him with; the chosen one comes as PERSON_ADDRESSED. Null: none.
void SC_P_SetInteraction(c_GNT_player* player, const s_SC_P_Interaction* interaction);

// Sets one of his speeds in m/s, 0 = the usual one; on the server for all machines. `stance`: 0 stands, 1 crouches,
// 2 lies; `field`: 0 runs, 1 walks, 2 back, 3 aside, 4 aims, 5 aims and goes back, 6 aims and goes aside.
void SC_P_SetMoveSpeed(c_GNT_player* player, u32 stance, u32 field, float speed);
// Sets another animation for one of his movements, null = the usual one; on the server for all machines. Its `slot` is
// the letter and its `number` the digits of a name in g/anims/system/soldier.moves: 'A' and 30 for a030; 'X' any
// letter.
void SC_P_SetSystemAnim(c_GNT_player* player, int slot, u32 number, const char* file);

// Plays an animation of his body; answers its length in seconds.
float SC_P_Play3pvAnim(c_GNT_player* player, const char* file);
// Plays an animation again and again until SC_P_Stop3pvAnimLooped with the same number, not 0.
float SC_P_Play3pvAnimLooped(c_GNT_player* player, const char* file, u32 loop);
// Ends the animation that SC_P_Play3pvAnimLooped has begun with this number.
void SC_P_Stop3pvAnimLooped(c_GNT_player* player, u32 loop);
// Plays a part of an animation, with its own speed and fades; PERSON_ANIMATED tells its `id`.
float SC_P_Play3pvAnimExt(c_GNT_player* player, const s_SC_P_Play3pvAnim* anim);
// Ends the animation that SC_P_Play3pvAnimExt has begun with this `id`.
void SC_P_Stop3pvAnimExt(c_GNT_player* player, u32 id);
// Sets what he leaves out: 1 fidgeting, 2 varied steps, 4 vaulting and climbing by himself.
void SC_P_SetAnimsVariations(c_GNT_player* player, u32 value);
// Reads what he leaves out: 1 fidgeting, 2 varied steps, 4 vaulting and climbing by himself.
u32 SC_P_GetAnimsVariations(c_GNT_player* player);

// Lets him shout one of the remarks that soldiers make by themselves: a number of snd2/genspeech/va/speech.ini.
void SC_P_GenSpch_Play(c_GNT_player* player, u32 speech);
// Sets which of the remarks that soldiers make by themselves he leaves out: 1 cries of pain (1 to 7), 2 those from 10
// to 25 and 27 to 29, 4 the others up to 70, 8 all above.
void SC_P_GenSpch_Set(c_GNT_player* player, u32 set);
// Reads which of the remarks that soldiers make by themselves he leaves out, as SC_P_GenSpch_Set has it.
u32 SC_P_GenSpch_Get(c_GNT_player* player);
// His face shows `expression`, a name of ini/xichty.faces, within `seconds` and keeps it for `hold`.
void SC_P_Grimace_Set(c_GNT_player* player, const char* expression, float seconds, float hold);
