// Volumes around the bones tell which part of a body a line goes through.
#pragma once

#include "engine/skeleton/skeleton.h"

enum e_ISKE_Part : i8 {
  ISKE_BODY,
  ISKE_HEAD,
  ISKE_LEFT_ARM,
  ISKE_RIGHT_ARM,
  ISKE_LEFT_LEG,
  ISKE_RIGHT_LEG,
  ISKE_PARTS
};

struct s_ISKE_LineHit {
  i8 part;
  float t;
};
struct s_ISKE_LineQuery {
  const c_Vector3* start = nullptr;
  const c_Vector3* seg = nullptr;  // to the end of the line
  float tolerance = 0.0f;          // widens the volumes
  u32 count = 0;
  s_ISKE_LineHit hit[8] = {};  // at most one for each part, nearest first, t in 0..1 along seg
};

c_ISKE_COL* ISKE_COL_Duplicate(c_ISKE_COL*);                // null in, null out
bool ISKE_COL_LineCollideThru(c_ISKE*, s_ISKE_LineQuery*);  // true = hit
// Fills `col`, with the human's volumes when the file is missing.
bool COM_MSHDEF_LoadHitSpheres(c_ISKE*, const char* hsp);
