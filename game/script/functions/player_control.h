// Messages to the scripts of characters; controls, animation, speech and interaction of players.
#pragma once

#include "game/core/script/sc_records.h"

void SC_P_ScriptMessage(c_GNT_player* player, u32 p1, u32 p2);
void SC_P_ScriptMessageEx(c_GNT_player* player, u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
void SC_P_SendWeapScriptMsg(c_GNT_player* player, u32 weapon, void* data, u32 message);

void SC_PC_GetControl(s_SC_PC_Control* out);
void SC_PC_SetControl(const s_SC_PC_Control* control);
void SC_PC_FillControlAllOn(s_SC_PC_Control* out);
void SC_PC_GetCommandMenu(s_SC_PC_CmdMenu* out);
void SC_PC_SetCommandMenu(const s_SC_PC_CmdMenu* menu);
void SC_PC_SetFpvCameraFrom3pvAnim(int on);
void SC_P_PC_SetMainTask(c_GNT_player* player, const s_SC_P_PC_MainTask* task);
void SC_P_SetInteraction(c_GNT_player* player, const s_SC_P_Interaction* interaction);

// On the server of a multiplayer game these two also change the character on the other machines.
void SC_P_SetMoveSpeed(c_GNT_player* player, u32 stance, u32 field, float speed);
void SC_P_SetSystemAnim(c_GNT_player* player, int slot, u32 number, const char* file);

float SC_P_Play3pvAnim(c_GNT_player* player, const char* file);
float SC_P_Play3pvAnimLooped(c_GNT_player* player, const char* file, u32 loop);
void SC_P_Stop3pvAnimLooped(c_GNT_player* player, u32 loop);
float SC_P_Play3pvAnimExt(c_GNT_player* player, const s_SC_P_Play3pvAnim* anim);
void SC_P_Stop3pvAnimExt(c_GNT_player* player, u32 id);
void SC_P_SetAnimsVariations(c_GNT_player* player, u32 value);
u32 SC_P_GetAnimsVariations(c_GNT_player* player);

void SC_P_GenSpch_Play(c_GNT_player* player, u32 speech);
void SC_P_GenSpch_Set(c_GNT_player* player, u32 set);
u32 SC_P_GenSpch_Get(c_GNT_player* player);
void SC_P_Grimace_Set(c_GNT_player* player, const char* expression, float seconds, float hold);
