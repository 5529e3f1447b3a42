// The records behind `s_NOD::data`, one for each kind: made, copied and freed in one place.
#pragma once

#include "base/types.h"

struct s_NOD;

void NOD_CreateData(s_NOD*, u32 type);                         // `type` of lights and events
void NOD_CopyData(s_NOD* copy, const s_NOD* src, bool links);  // links: also those with sectors
void NOD_RemapData(s_NOD* copy, s_NOD* (*copied)(s_NOD*));     // nodes that the record names become their copies
void NOD_ReleaseData(s_NOD*);                                  // null data is fine
