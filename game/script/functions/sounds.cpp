#include "game/script/functions/sounds.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_SoundRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_PreloadSound(unsignedlong,int)void", SC_PreloadSound),
      SCR_ROW("SC_FadeSoundPlayer(unsignedlong,float,float)void", SC_FadeSoundPlayer),
      SCR_ROW("SC_SND_SetEnvironment(unsignedlong,unsignedlong,float)int", SC_SND_SetEnvironment),
      SCR_ROW("SC_SND_Ambient_Play(unsignedlong)void", SC_SND_Ambient_Play),
      SCR_ROW("SC_SND_Ambient_Stop(void)void", SC_SND_Ambient_Stop),
      SCR_ROW("SC_SND_GetSoundLen(unsignedlong)float", SC_SND_GetSoundLen),
      SCR_ROW("SC_SND_GetMissileDropSound(unsignedlong,unsignedlong)unsignedlong", SC_SND_GetMissileDropSound),
      SCR_ROW("SC_SND_PlaySound3D(unsignedlong,*c_Vector3)void", SC_SND_PlaySound3D),
      SCR_ROW("SC_SND_PlaySound3DVolume(unsignedlong,*c_Vector3,float)void", SC_SND_PlaySound3DVolume),
      SCR_ROW("SC_SND_PlaySound2D(unsignedlong)void", SC_SND_PlaySound2D),
      SCR_ROW("SC_SND_PlaySound3Dpl(unsignedlong,unsignedlong,unsignedlong)void", SC_SND_PlaySound3Dpl),
      SCR_ROW("SC_SND_PlaySound3DSpec(unsignedlong,*c_Vector3,unsignedlong)void", SC_SND_PlaySound3DSpec),
      SCR_ROW("SC_SND_PlaySound2DSpec(unsignedlong,unsignedlong)void", SC_SND_PlaySound2DSpec),
      SCR_ROW("SC_SND_PlaySound3Dlink(unsignedlong,unsignedlong)void", SC_SND_PlaySound3Dlink),
      SCR_ROW("SC_SND_PlaySound3Demitor(unsignedlong,unsignedlong)void", SC_SND_PlaySound3Demitor),
      SCR_ROW("SC_SND_SetHearableRatio(float)void", SC_SND_SetHearableRatio),
      SCR_ROW("SC_Music_Play(*char,unsignedlong)unsignedlong", SC_Music_Play),
      SCR_ROW("SC_Music_Stop(unsignedlong,float)void", SC_Music_Stop),
      SCR_ROW("SC_Music_ChangeVolume(unsignedlong,float,float)void", SC_Music_ChangeVolume),
      SCR_ROW("SC_Music_GetUserParam(unsignedlong,unsignedlong)float", SC_Music_GetUserParam),
  };
  return rows;
}
