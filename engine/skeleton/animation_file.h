// Animation streams: loading, sharing and converting their files.
#pragma once

#include "engine/skeleton/skeleton.h"

void SKE_Init();                                                           // reads the face sets
void SKE_Release();                                                        // forgets all shared keys
c_ske_stream* SKE_LoadAnimData(const char* path, void* events = nullptr);  // null = missing or broken file
void ISKE_ReleaseAnimData(c_ske_stream*);                                  // null allowed; never frees `events`
bool SKE_BVHtoSTG(const char* bvh, const char* stg, c_ISKE*);  // motion capture to animation; true = written
c_Vector3 PLT_SKE_RootKey(const c_ske_stream*, bool last);     // first or last root key, zero for null
float PLT_SKE_Duration(const c_ske_stream*);                   // GetDuration that also takes null
