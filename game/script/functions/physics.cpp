#include "game/script/functions/physics.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_PhysicsRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_Tesmor_Impuls(unsignedlong,*c_Vector3,*c_Vector3)void", SC_Tesmor_Impuls),
      SCR_ROW("SC_Tesmor_FallAsleep(unsignedlong)void", SC_Tesmor_FallAsleep),
      SCR_ROW("SC_Tesmor_WakeUp(unsignedlong)void", SC_Tesmor_WakeUp),
      SCR_ROW("SC_Tesmor_GetState(unsignedlong,*s_SC_TesmorObjState)void", SC_Tesmor_GetState),
      SCR_ROW("SC_Tesmor_SetState(unsignedlong,*s_SC_TesmorObjState)void", SC_Tesmor_SetState),
      SCR_ROW("SC_Tesmor_IsValid(unsignedlong)int", SC_Tesmor_IsValid),
      SCR_ROW(
          "SC_Tesmor_SetRelativePlacement(*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement)void",
          SC_Tesmor_SetRelativePlacement),
      SCR_ROW(
          "SC_Tesmor_GetRelativePlacement(*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement)void",
          SC_Tesmor_GetRelativePlacement),
      SCR_ROW("SC_Tesmor_SetRelativePlacement2(unsignedlong,unsignedlong,*s_SC_Tesmor_Placement)void",
              SC_Tesmor_SetRelativePlacement2),
      SCR_ROW("SC_Tesmor_GetRelativePlacement2(unsignedlong,unsignedlong,*s_SC_Tesmor_Placement)void",
              SC_Tesmor_GetRelativePlacement2),
      SCR_ROW("SC_Tesmor_InterpolatePlacements(*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement,float,*s_SC_Tesmor_"
              "Placement)void",
              SC_Tesmor_InterpolatePlacements),
      SCR_ROW("SC_Tesmor_IsMpSynchro(unsignedlong)int", SC_Tesmor_IsMpSynchro),
      SCR_ROW("SC_Tesmor_MakeStatic(unsignedlong)void", SC_Tesmor_MakeStatic),
      SCR_ROW("SC_Tesmor_MakeDynamic(unsignedlong)void", SC_Tesmor_MakeDynamic),
      SCR_ROW("SC_Tesmor_IkJoint_Add(unsignedlong)void", SC_Tesmor_IkJoint_Add),
      SCR_ROW("SC_Tesmor_IkJoint_Remove(unsignedlong)int", SC_Tesmor_IkJoint_Remove),
      SCR_ROW("SC_Tesmor_IkJoint_IsInserted(unsignedlong)int", SC_Tesmor_IkJoint_IsInserted),
      SCR_ROW("SC_P_IK_Impulse(unsignedlong,unsignedlong,*c_Vector3)void", SC_P_IK_Impulse),
      SCR_ROW("SC_Tesmor_Delete(unsignedlong)void", SC_Tesmor_Delete),
      SCR_ROW("SC_Tesmor_CanBeRestored(unsignedlong,unsignedlong)int", SC_Tesmor_CanBeRestored),
      SCR_ROW("SC_Tesmor_GlassBreaker_Add(unsignedlong)void", SC_Tesmor_GlassBreaker_Add),
      SCR_ROW("SC_Tesmor_GlassBreaker_Remove(unsignedlong)void", SC_Tesmor_GlassBreaker_Remove),
  };
  return rows;
}
