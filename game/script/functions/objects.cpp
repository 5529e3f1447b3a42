#include "game/script/functions/objects.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_ObjectRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_ItemType_Preload(unsignedlong)void", SC_ItemType_Preload),
      SCR_ROW("SC_Item_Create(*s_SC_ItemCreate)unsignedlong", SC_Item_Create),
      SCR_ROW("SC_Item_Release(unsignedlong)void", SC_Item_Release),
      SCR_ROW("SC_Item_IsValid(unsignedlong)int", SC_Item_IsValid),
      SCR_ROW("SC_Item_GetData(unsignedlong,*unsignedchar,*unsignedlong)void", SC_Item_GetData),
      SCR_ROW("SC_Item_SetData(unsignedlong,*unsignedchar)void", SC_Item_SetData),
      SCR_ROW("SC_Item_InitData(unsignedlong,*unsignedchar,unsignedlong)void", SC_Item_InitData),
      SCR_ROW("SC_Item_SynchroData(unsignedlong,unsignedlong,unsignedlong)void", SC_Item_SynchroData),
      SCR_ROW("SC_Item_GetTesmorNod(unsignedlong)unsignedlong", SC_Item_GetTesmorNod),
      SCR_ROW("SC_Item_GetScriptNod(unsignedlong)unsignedlong", SC_Item_GetScriptNod),
      SCR_ROW("SC_Item_PickupEnable(unsignedlong,int)void", SC_Item_PickupEnable),
      SCR_ROW("SC_Item_PickupIsEnabled(unsignedlong)int", SC_Item_PickupIsEnabled),
      SCR_ROW("SC_Item_Find(unsignedlong,*void,unsignedlong)unsignedlong", SC_Item_Find),
      SCR_ROW("SC_Item_IsAlreadyInitialized(unsignedlong)int", SC_Item_IsAlreadyInitialized),
      SCR_ROW("SC_Item_EnableRendering(unsignedlong,int)void", SC_Item_EnableRendering),
      SCR_ROW("SC_Items_RemoveAll(unsignedlong,*s_SC_Area)void", SC_Items_RemoveAll),
      SCR_ROW("SC_VEH_Create(*s_SC_VehicleInit)int", SC_VEH_Create),
      SCR_ROW("SC_VEH_Remove(unsignedlong)int", SC_VEH_Remove),
      SCR_ROW("SC_VEH_AddSeat(unsignedlong,*s_SC_VehicleSeatInit)int", SC_VEH_AddSeat),
      SCR_ROW("SC_VEH_EnableSeatForPC(unsignedlong,unsignedlong,int)void", SC_VEH_EnableSeatForPC),
      SCR_ROW("SC_VEH_ChangeStativAnimation(unsignedlong,unsignedlong,*char,int)float", SC_VEH_ChangeStativAnimation),
      SCR_ROW("SC_VEH_WheelControlInit(*s_SC_Vehicle_WheelControl)void", SC_VEH_WheelControlInit),
      SCR_ROW("SC_VEH_AddTrack(*s_SC_Vehicle_TrackDefinition)void", SC_VEH_AddTrack),
      SCR_ROW("SC_VEH_StartAnim(unsignedlong,*char)float", SC_VEH_StartAnim),
      SCR_ROW("SC_VEH_StopAnim(unsignedlong)void", SC_VEH_StopAnim),
      SCR_ROW("SC_VEH_GetAnimCurTime(unsignedlong)float", SC_VEH_GetAnimCurTime),
      SCR_ROW("SC_VEH_SetAnimCurTime(unsignedlong,float)int", SC_VEH_SetAnimCurTime),
      SCR_ROW("SC_VEH_SetAtEndAndStopAnim(unsignedlong)void", SC_VEH_SetAtEndAndStopAnim),
      SCR_ROW("SC_VEH_SetHealthInfo(unsignedlong,float)void", SC_VEH_SetHealthInfo),
      SCR_ROW("SC_VEH_GetHealthInfo(unsignedlong)float", SC_VEH_GetHealthInfo),
      SCR_ROW("SC_VEH_DoRepair(unsignedlong,float)void", SC_VEH_DoRepair),
      SCR_ROW("SC_VEH_GetName(unsignedlong)*unsignedshort", SC_VEH_GetName),
      SCR_ROW("SC_MWP_Create(*s_SC_MWP_Create)void", SC_MWP_Create),
      SCR_ROW("SC_MWP_Remove(unsignedlong)void", SC_MWP_Remove),
      SCR_ROW("SC_MWP_GetEntryPoint(unsignedlong,*c_Vector3)int", SC_MWP_GetEntryPoint),
      SCR_ROW("SC_MWP_GetUsing(unsignedlong)unsignedlong", SC_MWP_GetUsing),
      SCR_ROW("SC_MWP_PlaceIngame(*char,*c_Vector3,float,unsignedlong,unsignedlong)void", SC_MWP_PlaceIngame),
  };
  return rows;
}
