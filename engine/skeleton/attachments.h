// Nodes carried by a bone: weapons in the hand, helmets, equipment. Their owner keeps them.
#pragma once

#include "engine/skeleton/skeleton.h"

class c_SPO_Walker;
struct s_EQP_File;  // a bone and a place on it

s_EQP_File* EQP_LoadFile(const char* path);  // null = missing
void EQP_Release(s_EQP_File*);
bool EQP_GetMatrix(c_ISKE*, s_EQP_File*, c_Matrix* out);  // false = not ready or unknown bone
bool ISKE_AddAttObjExt(c_ISKE*, s_EQP_File*, s_NOD*);
bool ISKE_RemAttObjExt(c_ISKE*, s_NOD*);             // unknown node is fine
void ISKE_SetWalkerAttObjs(c_ISKE*, c_SPO_Walker*);  // render sectors of all attached nodes; null = take out
void PLT_SKE_PlaceAttObjs(c_ISKE*);
