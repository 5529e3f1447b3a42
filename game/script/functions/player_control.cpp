#include "game/script/functions/player_control.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_PlayerControlRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_P_ScriptMessage(unsignedlong,unsignedlong,unsignedlong)void", SC_P_ScriptMessage),
      SCR_ROW("SC_P_ScriptMessage(unsignedlong,unsignedlong,unsignedlong,unsignedlong,*c_Vector3)void",
              SC_P_ScriptMessageEx),
      SCR_ROW("SC_PC_GetControl(*s_SC_PC_Control)void", SC_PC_GetControl),
      SCR_ROW("SC_PC_SetControl(*s_SC_PC_Control)void", SC_PC_SetControl),
      SCR_ROW("SC_PC_FillControlAllOn(*s_SC_PC_Control)void", SC_PC_FillControlAllOn),
      SCR_ROW("SC_PC_GetCommandMenu(*s_SC_PC_CmdMenu)void", SC_PC_GetCommandMenu),
      SCR_ROW("SC_PC_SetCommandMenu(*s_SC_PC_CmdMenu)void", SC_PC_SetCommandMenu),
      SCR_ROW("SC_PC_SetFpvCameraFrom3pvAnim(int)void", SC_PC_SetFpvCameraFrom3pvAnim),
      SCR_ROW("SC_P_PC_SetMainTask(unsignedlong,*s_SC_P_PC_MainTask)void", SC_P_PC_SetMainTask),
      SCR_ROW("SC_P_SetMoveSpeed(unsignedlong,unsignedlong,unsignedlong,float)void", SC_P_SetMoveSpeed),
      SCR_ROW("SC_P_SetSystemAnim(unsignedlong,char,unsignedlong,*char)void", SC_P_SetSystemAnim),
      SCR_ROW("SC_P_Play3pvAnim(unsignedlong,*char)float", SC_P_Play3pvAnim),
      SCR_ROW("SC_P_Play3pvAnimLooped(unsignedlong,*char,unsignedlong)float", SC_P_Play3pvAnimLooped),
      SCR_ROW("SC_P_Stop3pvAnimLooped(unsignedlong,unsignedlong)void", SC_P_Stop3pvAnimLooped),
      SCR_ROW("SC_P_Play3pvAnimExt(unsignedlong,*s_SC_P_Play3pvAnim)float", SC_P_Play3pvAnimExt),
      SCR_ROW("SC_P_Stop3pvAnimExt(unsignedlong,unsignedlong)void", SC_P_Stop3pvAnimExt),
      SCR_ROW("SC_P_SetAnimsVariations(unsignedlong,unsignedlong)void", SC_P_SetAnimsVariations),
      SCR_ROW("SC_P_GetAnimsVariations(unsignedlong)unsignedlong", SC_P_GetAnimsVariations),
      SCR_ROW("SC_P_SendWeapScriptMsg(unsignedlong,unsignedlong,*void,unsignedlong)void", SC_P_SendWeapScriptMsg),
      SCR_ROW("SC_P_SetInteraction(unsignedlong,*s_SC_P_Interaction)void", SC_P_SetInteraction),
      SCR_ROW("SC_P_GenSpch_Play(unsignedlong,unsignedlong)void", SC_P_GenSpch_Play),
      SCR_ROW("SC_P_GenSpch_Set(unsignedlong,unsignedlong)void", SC_P_GenSpch_Set),
      SCR_ROW("SC_P_GenSpch_Get(unsignedlong)unsignedlong", SC_P_GenSpch_Get),
      SCR_ROW("SC_P_Grimace_Set(unsignedlong,*char,float,float)void", SC_P_Grimace_Set),
  };
  return rows;
}
