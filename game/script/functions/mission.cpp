#include "game/script/functions/mission.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_MissionRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_MissionSave(*s_SC_MissionSave)void", SC_MissionSave),
      SCR_ROW("SC_MissionEnd(unsignedlong)void", SC_MissionEnd),
      SCR_ROW("SC_MissionEndEx(*s_SC_MissionEnd)void", SC_MissionEndEx),
      SCR_ROW("SC_QuickSaveEnable(int)void", SC_QuickSaveEnable),
      SCR_ROW("SC_SetObjectScript(unsignedlong,*char)void", SC_SetObjectScript),
      SCR_ROW("SC_ObjScript_GetFlags(unsignedlong)unsignedlong", SC_ObjScript_GetFlags),
      SCR_ROW("SC_ObjScript_SetFlags(unsignedlong,unsignedlong)void", SC_ObjScript_SetFlags),
      SCR_ROW("SC_PlayBinkMovie(*char)void", SC_PlayBinkMovie),
      SCR_ROW("SC_MovieSkipEnable(int)void", SC_MovieSkipEnable),
      SCR_ROW("SC_GetScriptHelper(*char,*s_sphere,*c_BoxOriented)unsignedlong", SC_GetScriptHelper),
      SCR_ROW("SC_ScriptHelperMsg(*char,unsignedlong,unsignedlong)void", SC_ScriptHelperMsg),
      SCR_ROW("SC_ScriptHelperMsg(*char,unsignedlong,unsignedlong,unsignedlong,*c_Vector3)void", SC_ScriptHelperMsgEx),
      SCR_ROW("SC_LevelScriptMsg(unsignedlong,unsignedlong)void", SC_LevelScriptMsg),
      SCR_ROW("SC_LevelScriptMsg(unsignedlong,unsignedlong,unsignedlong,*c_Vector3)void", SC_LevelScriptMsgEx),
      SCR_ROW("SC_ObjectScriptMessage(unsignedlong,unsignedlong,unsignedlong)void", SC_ObjectScriptMessage),
      SCR_ROW("SC_ObjectScriptMessage(unsignedlong,unsignedlong,unsignedlong,unsignedlong,*c_Vector3)void",
              SC_ObjectScriptMessageEx),
      SCR_ROW("SC_ObjectScriptMessage_toSRV(unsignedlong,*void,unsignedlong)void", SC_ObjectScriptMessage_toSRV),
      SCR_ROW("SC_ObjectScriptMessage_NodToSRV(unsignedlong,*void,unsignedlong)void", SC_ObjectScriptMessage_NodToSRV),
      SCR_ROW("SC_ObjectScriptMessage_NodToCLNs(unsignedlong,*void,unsignedlong)void",
              SC_ObjectScriptMessage_NodToCLNs),
      SCR_ROW("SC_Scene_InsertBES(unsignedlong,*char,int,*char)int", SC_Scene_InsertBES),
      SCR_ROW("SC_PlScr_Add(*char)int", SC_PlScr_Add),
      SCR_ROW("SC_PlScr_GetInfo(unsignedlong,*s_SC_Plscr_info)void", SC_PlScr_GetInfo),
  };
  return rows;
}
