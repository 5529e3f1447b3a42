// What is done for a script counts against its budget: whatever may take long says here how long it is, alike on every
// machine.
#pragma once

#include "base/types.h"

void SCR_Spend(u32 bytes);  // as long as it takes to copy so many: 16 in a step. By any thread, also when none runs
