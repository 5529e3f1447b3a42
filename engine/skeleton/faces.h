// Faces: expressions, eyes, lips.
#pragma once

#include "engine/skeleton/skeleton.h"

struct s_MSHDEF_XData;  // extra mesh data, kept for the renderer

const char* COM_XICHT_GetXicht(const c_xic_interface*);                     // "" = none yet
bool COM_XICHT_SetXicht(c_xic_interface*, const char* set, float seconds);  // true; false = unknown set
void COM_XICHT_SetEyes(c_xic_interface*, float left, float right);          // lids: 0 open, 1 closed
void XIC_DoTick(c_xic_interface*, float dt);
void XIC_SetWeights(c_xic_interface*, const float* weights, u32 count);  // at once
bool ISKE_LoadXTL(c_ISKE*, int text_id);                                 // lip file of a voice-over; -1 stops
bool ISKE_LoadXTL(c_ISKE*, const char* file);                            // lip file of generated speech
void ISKE_ReloadXichter(c_ISKE* body, const char* head);
void COM_MSHDEF_GetEyeTexShiftRanges(float lower[2], float upper[2]);
void COM_MSHDEF_SetEyeTexShift(c_ISKE*, const float shift[2]);                    // null = straight ahead
bool COM_MSHDEF_GetEyeTexShift(c_ISKE*, const c_Vector3* world, float shift[2]);  // false = behind the head
bool COM_MSHDEF_GetEyeWorldPos(c_ISKE*, c_Vector3* out);                          // false = not ready
s_MSHDEF_XData* COM_MSHDEF_XLoadData(const char* xdt);                            // null = missing
void COM_MSHDEF_XDataRelease(s_MSHDEF_XData*);
