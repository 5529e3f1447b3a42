#include "game/script/functions/world.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_WorldRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_CreatePtc(unsignedlong,*c_Vector3)void", SC_CreatePtc),
      SCR_ROW("SC_CreatePtc_Ext(unsignedlong,unsignedlong,float,float,float,float)void", SC_CreatePtc_Ext),
      SCR_ROW("SC_CreatePtcVec_Ext(unsignedlong,*c_Vector3,float,float,float,float)void", SC_CreatePtcVec_Ext),
      SCR_ROW("SC_CreatePtcInNodSpace_Ext(unsignedlong,unsignedlong,float,float,float,float)void",
              SC_CreatePtcInNodSpace_Ext),
      SCR_ROW("SC_CreateFpvPtcInNodSpace_Ext(unsignedlong,unsignedlong,float,float,float,float)void",
              SC_CreateFpvPtcInNodSpace_Ext),
      SCR_ROW("SC_SetSceneVisibilityMult(float,float,float)void", SC_SetSceneVisibilityMult),
      SCR_ROW("SC_SwitchSceneSCS(*char,float)void", SC_SwitchSceneSCS),
      SCR_ROW("SC_CreateLight(*s_SC_light)unsignedlong", SC_CreateLight),
      SCR_ROW("SC_UpdateLight(unsignedlong,*s_SC_light)void", SC_UpdateLight),
      SCR_ROW("SC_Explosion_Make(*s_SC_Expl_CreateInfo)void", SC_Explosion_Make),
      SCR_ROW("SC_Geff_Make(unsignedlong,*c_Vector3,*c_Vector3,*c_Vector3)void", SC_Geff_Make),
      SCR_ROW("SC_PreloadBES(unsignedlong,*char)void", SC_PreloadBES),
      SCR_ROW("SC_Emitor_Create(*s_SC_Emitor_Create)unsignedlong", SC_Emitor_Create),
      SCR_ROW("SC_Emitor_Update(unsignedlong,*c_Vector3)void", SC_Emitor_Update),
      SCR_ROW("SC_Emitor_Remove(unsignedlong)void", SC_Emitor_Remove),
      SCR_ROW("SC_Flare_Create(*s_SC_FlareInfo)unsignedlong", SC_Flare_Create),
      SCR_ROW("SC_Flare_Remove(unsignedlong)void", SC_Flare_Remove),
      SCR_ROW("SC_Ladder_Enable(unsignedlong,int)void", SC_Ladder_Enable),
      SCR_ROW("SC_Door_SetState(unsignedlong,unsignedlong)void", SC_Door_SetState),
      SCR_ROW("SC_Door_GetState(unsignedlong)unsignedlong", SC_Door_GetState),
      SCR_ROW("SC_Door_GetOpenState(unsignedlong,*float)float", SC_Door_GetOpenState),
      SCR_ROW("SC_Door_Impulse(unsignedlong,float)void", SC_Door_Impulse),
      SCR_ROW("SC_Door_SetOpenState(unsignedlong,float)void", SC_Door_SetOpenState),
      SCR_ROW("SC_InitSide(*s_SC_InitSide)void", SC_InitSide),
      SCR_ROW("SC_SetSideAlly(unsignedlong,unsignedlong,int)void", SC_SetSideAlly),
      SCR_ROW("SC_GetRndHideout(*s_SC_Area,unsignedlong,*c_Vector3)unsignedlong", SC_GetRndHideout),
      SCR_ROW("SC_LoudShot_Add(*s_SC_Area,unsignedlong)void", SC_LoudShot_Add),
      SCR_ROW("SC_LoudShot_AddEx(*s_SC_Area,unsignedlong,unsignedlong)void", SC_LoudShot_AddEx),
      SCR_ROW("SC_LoudShot_Remove(unsignedlong)BOOL", SC_LoudShot_Remove),
      SCR_ROW("SC_LoudShot_ReleaseAll(void)void", SC_LoudShot_ReleaseAll),
      SCR_ROW("SC_PlDet_Create(unsignedlong,*s_SC_Area,unsignedlong)unsignedlong", SC_PlDet_Create),
      SCR_ROW("SC_PlDet_Remove(unsignedlong)void", SC_PlDet_Remove),
      SCR_ROW("SP_PlDet_ReleaseAll(void)void", SP_PlDet_ReleaseAll),
      SCR_ROW("SC_ActiveObj_Create(unsignedlong,float,unsignedlong)void", SC_ActiveObj_Create),
      SCR_ROW("SC_ActiveObj_Remove(unsignedlong)void", SC_ActiveObj_Remove),
  };
  return rows;
}
