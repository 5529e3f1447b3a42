#include "game/script/functions/nodes.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_NodeRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_NOD_GetName(unsignedlong)*char", SC_NOD_GetName),
      SCR_ROW("SC_NOD_SetDSTR(unsignedlong,*char,*char)void", SC_NOD_SetDSTR),
      SCR_ROW("SC_NOD_SetDSTR2(unsignedlong,*char,*char,unsignedlong,unsignedlong)void", SC_NOD_SetDSTR2),
      SCR_ROW("SC_NOD_Restore(unsignedlong)void", SC_NOD_Restore),
      SCR_ROW("SC_NOD_GetDSTR(unsignedlong)unsignedlong", SC_NOD_GetDSTR),
      SCR_ROW("SC_NOD_GetPivotWorld(unsignedlong,*c_Vector3)void", SC_NOD_GetWorldPos),
      SCR_ROW("SC_NOD_GetWorldPos(unsignedlong,*c_Vector3)void", SC_NOD_GetWorldPos),
      SCR_ROW("SC_NOD_TransformToWorldSpace(unsignedlong,*c_Vector3,*c_Vector3)void", SC_NOD_TransformToWorldSpace),
      SCR_ROW("SC_NOD_TransformToObjectSpace(unsignedlong,*c_Vector3,*c_Vector3)void", SC_NOD_TransformToObjectSpace),
      SCR_ROW("SC_NOD_GetDummySph(unsignedlong,*char,*s_sphere)void", SC_NOD_GetDummySph),
      SCR_ROW("SC_NOD_Get(unsignedlong,*char)unsignedlong", SC_NOD_Get),
      SCR_ROW("SC_NOD_GetNoMessage(unsignedlong,*char)unsignedlong", SC_NOD_GetNoMessage),
      SCR_ROW("SC_NOD_GetNoMessage_Entity(*char)unsignedlong", SC_NOD_GetNoMessage_Entity),
      SCR_ROW("SC_NOD_GetTransform(unsignedlong,*s_SC_NOD_transform)void", SC_NOD_GetTransform),
      SCR_ROW("SC_NOD_SetTransform(unsignedlong,*s_SC_NOD_transform)void", SC_NOD_SetTransform),
      SCR_ROW("SC_NOD_Hide(unsignedlong,int)void", SC_NOD_Hide),
      SCR_ROW("SC_NOD_GetPosInOtherSpace(unsignedlong,unsignedlong,*c_Vector3)void", SC_NOD_GetPosInOtherSpace),
      SCR_ROW("SC_NOD_Set_DoNotRender(unsignedlong,int)void", SC_NOD_Hide),
      SCR_ROW("SC_DUMMY_Set_DoNotRenHier(*char,int)void", SC_DUMMY_Set_DoNotRenHier),
      SCR_ROW("SC_DUMMY_Set_DoNotRenHier2(unsignedlong,int)void", SC_DUMMY_Set_DoNotRenHier2),
      SCR_ROW("SC_NOD_GetWorldRotZ(unsignedlong)float", SC_NOD_GetWorldRotZ),
      SCR_ROW("SC_NOD_SetFromANM(*char,float,unsignedlong)void", SC_NOD_SetFromANM),
      SCR_ROW("SC_ANM_GetFrameTime(*char,int)float", SC_ANM_GetFrameTime),
      SCR_ROW("SC_NOD_GetPosFromANM(*char,float,*c_Vector3)int", SC_NOD_GetPosFromANM),
      SCR_ROW("SC_Get_NodHandle(unsignedlong,*s_SC_NodHandle)void", SC_Get_NodHandle),
      SCR_ROW("SC_Get_NodByHandle(*s_SC_NodHandle)unsignedlong", SC_Get_NodByHandle),
      SCR_ROW("SC_NOD_FillRespawnPos(unsignedlong,*s_SC_P_RespawnPos)void", SC_NOD_FillRespawnPos),
  };
  return rows;
}
