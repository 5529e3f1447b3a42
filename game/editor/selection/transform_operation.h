// Moving, turning and scaling the whole selection step by step, as one record of the journal.
#pragma once

#include "base/math.h"
#include "base/types.h"

// Changes the selection at once; `type` is one of JT_SEL_*. Steps of one type add up until they are recorded, so the
// turns among them must keep their axis and their pivot.
void ED_TRANSFORM_AddOperation(u32 type, c_Vector3 by, c_Vector3 pivot = {});
bool ED_TRANSFORM_IsUnderWay();       // there are steps that are not recorded yet
void ED_TRANSFORM_RecordOperation();  // nothing when the steps come to nothing
