#include "game/script/functions/general.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_GeneralRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_ScriptEnableEngineCalls(unsignedlong)void", SC_ScriptEnableEngineCalls),
      SCR_ROW("SC_ZeroMem(*void,unsignedlong)void", SC_ZeroMem),
      SCR_ROW("SC_GetDifficulty(void)unsignedlong", SC_GetDifficulty),
      SCR_ROW("SC_SetDifficulty(unsignedlong)void", SC_SetDifficulty),
      SCR_ROW("SC_message(*char,...)void", SC_message),
      SCR_ROW("SC_Log(unsignedlong,*char,...)void", SC_Log),
      SCR_ROW("SC_Osi(*char,...)void", SC_Osi),
      SCR_ROW("SC_StringSame(*char,*char)int", SC_StringSame),
      SCR_ROW("sprintf(*char,*constchar,...)int", SC_sprintf),
      SCR_ROW("swprintf(*unsignedshort,*unsignedshort,...)int", SC_swprintf),
      SCR_ROW("strcmp(*char,*char)int", SC_strcmp),
      SCR_ROW("SC_EventImpuls(*char)void", SC_EventImpuls),
      SCR_ROW("SC_EventEnable(*char,int)void", SC_EventEnable),
      SCR_ROW("SC_KeyJustPressed(unsignedlong)int", SC_KeyJustPressed),
      SCR_ROW("SC_KeyPressed(unsignedlong)int", SC_KeyPressed),
      SCR_ROW("SC_Fnt_Write(float,float,*char,float,unsignedlong)void", SC_Fnt_Write),
      SCR_ROW("SC_Fnt_GetWidth(*char,float)float", SC_Fnt_GetWidth),
      SCR_ROW("SC_Fnt_WriteW(float,float,*unsignedshort,float,unsignedlong)void", SC_Fnt_WriteW),
      SCR_ROW("SC_Fnt_GetWidthW(*unsignedshort,float)float", SC_Fnt_GetWidthW),
      SCR_ROW("SC_GetScreenRes(*float,*float)void", SC_GetScreenRes),
      SCR_ROW("SC_Utxt(unsignedlong)*char", SC_Utxt),
      SCR_ROW("SC_Wtxt(unsignedlong)*unsignedshort", SC_Wtxt),
      SCR_ROW("SC_GetSystemTime(*s_SC_systime)void", SC_GetSystemTime),
      SCR_ROW("SC_IsMpClient(void)int", SC_IsMpClient),
      SCR_ROW("SC_IsMpGame(void)int", SC_IsMpGame),
      SCR_ROW("SC_AnsiToUni(*char,*unsignedshort)*unsignedshort", SC_AnsiToUni),
      SCR_ROW("SC_GetUserKeyName(unsignedlong,*unsignedshort,unsignedlong)int", SC_GetUserKeyName),
  };
  return rows;
}
