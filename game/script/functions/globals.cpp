/*
 * Ties the script signatures of the calls declared in globals.h to their functions, in a static
 * table that outlives the call.
 */
#include "game/core/script/globals.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_GlobalRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_sgi(unsignedlong,int)void", SC_sgi),
      SCR_ROW("SC_ggi(unsignedlong)int", SC_ggi),
      SCR_ROW("SC_sgf(unsignedlong,float)void", SC_sgf),
      SCR_ROW("SC_ggf(unsignedlong)float", SC_ggf),
      SCR_ROW("SC_MP_Gvar_SetSynchro(unsignedlong)void", SC_MP_Gvar_SetSynchro),
  };
  return rows;
}
