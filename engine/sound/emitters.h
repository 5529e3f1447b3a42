// Sound emitters that scripts place and move.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/script/script.h"

class c_SNDEXT_SectorPtr;
struct s_SAV_Reader;
struct s_SAV_Writer;

constexpr u32 SCR_EMITTER_DOPPLER = 1;  // the frequency follows the movement

struct c_ScrEmitor {
  u32 id = 0;
  c_Vector3 pos;
  i32 value = 0;
  u32 flags = 0;
  u32 sound = 0;  // the looped sound playing from it, 0 = free; written by the script functions
  c_SNDEXT_SectorPtr* sector = nullptr;
  c_Vector3 last_pos, speed;  // measured by the tick
  s_SCR_Maker maker;
};

u32 COM_ScrEmitor_Add(const c_Vector3* pos, i32 value, u32 flags);  // id from 1
c_ScrEmitor* COM_ScrEmitor_Get(u32 id);                             // null = unknown
void COM_ScrEmitor_SetPos(c_ScrEmitor*, const c_Vector3*);
void COM_ScrEmitor_Remove(u32 id);                                       // its sound ends by itself
float COM_ScrEmitor_GetFreqMult(c_ScrEmitor*, const c_Vector3* camera);  // 0.5..2
void COM_ScrEmitor_ForgetEndedScripts();                                 // those that they have made
void COM_ScrEmitors_DoTick();                                            // measures the speed
void COM_ScrEmitor_ReleaseCheck();                                       // level end: frees and logs what scripts left
void COM_ScrEmitor_Save(const s_SAV_Writer& out);
void COM_ScrEmitor_Load(const s_SAV_Reader& in);
