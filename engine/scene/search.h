// Finding nodes by name, id and place in the tree. Names are compared without letter case, depth first through the
// descendants; the start node itself counts only when nothing below matches. All give null for a null node.
#pragma once

#include "base/types.h"

class I3D_obj;
struct s_NOD;

s_NOD* BES_GetNod(s_NOD*, const char* name);              // anywhere below
s_NOD* BES_GetNodNoEntity(s_NOD*, const char* name);      // does not enter other entities
s_NOD* BES_GetNodEntity(s_NOD* root, const char* name);   // entity roots only
s_NOD* BES_NOD_GetEntity(s_NOD* root, const char* name);  // the same
s_NOD* BES_GetChild(s_NOD*, const char* name);            // direct children only
// The first node whose name begins with `len` characters of `begin`; with `entities` it also enters other entities.
s_NOD* BES_FindNodNameBegin(s_NOD*, const char* begin, int len, bool entities);

// Start node first, then depth first without entering other entities: two instances of a model hold the same ids.
s_NOD* BES_GetSubEntity(s_NOD* root, u64 id);
s_NOD* BES_FindSubEntity(s_NOD* root, u64 id);  // the same

s_NOD* BES_GetParentEntity(s_NOD*);             // the node itself or the nearest entity root above
s_NOD* BES_NOD_FindParentScript(s_NOD*);        // the node itself or the nearest one above with an object script
bool BES_NOD_Is_Child(s_NOD* top, s_NOD* nod);  // nod lies below top
bool BES_NOD_IsNoLowDstr(s_NOD*);               // false for stages and levels of detail that do not stand now
I3D_obj* BES_OBJ_GetCurLodDstr(I3D_obj*);       // the object drawn now: level of detail, destruction stage
