// Lining the selection up with another node.
#pragma once

#include "base/types.h"

enum e_ED_AlignOp : u32 {
  ALIGN_START = 1,
  ALIGN_FINISH = 2,  // non-null keeps the result
  ALIGN_TARGET = 3,  // s_ED_SelItem
  ALIGN_KEEP = 4,
  ALIGN_PREVIEW = 5,  // s_ED_AlignSettings
};
int ED_ALIGN_Run(u32 operation, void* argument);
