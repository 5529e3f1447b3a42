#include "game/script/functions/display.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_DisplayRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_SetMovieBorders(int,int)void", SC_SetMovieBorders),
      SCR_ROW("SC_MANM_Create(*char)unsignedlong", SC_MANM_Create),
      SCR_ROW("SC_MANM_Release(unsignedlong)void", SC_MANM_Release),
      SCR_ROW("SC_MANM_GetIndex(unsignedlong,*char)unsignedlong", SC_MANM_GetIndex),
      SCR_ROW("SC_MANM_Set(unsignedlong,unsignedlong,unsignedlong,float)void", SC_MANM_Set),
      SCR_ROW("SC_MANM_SetRelative(unsignedlong,unsignedlong,unsignedlong,float)void", SC_MANM_SetRelative),
      SCR_ROW("SC_MANM_GetLength(unsignedlong,unsignedlong)float", SC_MANM_GetLength),
      SCR_ROW("SC_MANM_Camera_Set(unsignedlong,unsignedlong,float)void", SC_MANM_Camera_Set),
      SCR_ROW("SC_CedMovie_Play(*char,*char)unsignedlong", SC_CedMovie_Play),
      SCR_ROW("SC_CedMovie_Stop(void)unsignedlong", SC_CedMovie_Stop),
      SCR_ROW("SC_HUD_InfoIcon_Add(unsignedlong,unsignedlong,float)void", SC_HUD_InfoIcon_Add),
      SCR_ROW("SC_HUD_InfoIcon_Remove(unsignedlong)void", SC_HUD_InfoIcon_Remove),
      SCR_ROW("SC_ScreenInfo_Set(*s_SC_ScreenInfo)void", SC_ScreenInfo_Set),
      SCR_ROW("SC_HintSet(*unsignedshort)void", SC_HintSet),
      SCR_ROW("SC_HUD_AddStateText(*unsignedshort,float,float,unsignedlong,unsignedlong)void", SC_HUD_AddStateText),
      SCR_ROW("SC_HUD_SetLeftTopIcon(unsignedlong,unsignedlong,*unsignedshort)void", SC_HUD_SetLeftTopIcon),
      SCR_ROW("SC_FadeTo(int,float)void", SC_FadeTo),
      SCR_ROW("SC_Speech_BatchBegin(unsignedlong)void", SC_Speech_BatchBegin),
      SCR_ROW("SC_Speech_BatchEnd(void)void", SC_Speech_BatchEnd),
      SCR_ROW("SC_Speech_Add(*s_SC_SpeechAdd)void", SC_Speech_Add),
      SCR_ROW("SC_Speech_Remove(*s_SC_Speech_Author,int)void", SC_Speech_Remove),
      SCR_ROW("SC_Speech_RemoveAll(int)void", SC_Speech_RemoveAll),
      SCR_ROW("SC_Speech_IsTalking(*s_SC_Speech_Author)int", SC_Speech_IsTalking),
      SCR_ROW("SC_Speech_GetTalkTime(*s_SC_Speech_Author)float", SC_Speech_GetTalkTime),
      SCR_ROW("SC_Speech_GetProps(*s_SC_SpeechProps)void", SC_Speech_GetProps),
      SCR_ROW("SC_Speech_SetProps(*s_SC_SpeechProps)void", SC_Speech_SetProps),
      SCR_ROW("SC_SP_SetObjectives(unsignedlong,*s_SC_SP_Objective)void", SC_SP_SetObjectives),
      SCR_ROW("SC_Radar_SetProps(*s_SC_RadarProp)void", SC_Radar_SetProps),
      SCR_ROW("SC_Radar_GetProps(*s_SC_RadarProp)void", SC_Radar_GetProps),
      SCR_ROW("SC_Radar_SetTarget(*c_Vector3)void", SC_Radar_SetTarget),
      SCR_ROW("SC_Radar_ItemAdd(*c_Vector3,unsignedlong,float,unsignedlong)unsignedlong", SC_Radar_ItemAdd),
      SCR_ROW("SC_Radar_ItemRemove(unsignedlong)void", SC_Radar_ItemRemove),
      SCR_ROW("SC_Radar_ItemUpdatePos(unsignedlong,*c_Vector3)void", SC_Radar_ItemUpdatePos),
  };
  return rows;
}
