// Keys as the user's own keyboard names them.
#pragma once

#include "base/types.h"

void INP_HostKeyName(u32 scan, char letter);  // what is written on it; INP_KeyName tells that from now on
