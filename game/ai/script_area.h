// Areas as scripts describe them, copied for whoever keeps them beyond the call.
#pragma once

#include "game/ai/area.h"
#include "game/core/script/sc_records.h"

inline s_GM_area SC_CopyArea(const s_SC_Area* area) {
  s_GM_area copy;
  if (area && area->spheres) copy.spheres.assign(area->spheres, area->spheres + area->nSpheres);
  if (area && area->boxes) copy.boxes.assign(area->boxes, area->boxes + area->nBoxes);
  return copy;
}
