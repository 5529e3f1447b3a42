// Which controls of the properties page belong to which kinds of nodes, and where they stand.
#pragma once

#include <vector>

#include "engine/desktop/windows.h"

// Stacks the groups of these kinds (e_ED_KindMask) and moves the others out of sight; answers the controls in sight.
std::vector<int> ED_PROPTAB_LayoutPage(s_WND* page, u32 kinds);
