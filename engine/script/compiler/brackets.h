// Brackets that are missing, too many or of the wrong kind: told where they belong and set right, so that the rest of
// the script reads as it was meant.
#pragma once

#include "engine/script/compiler/tokens.h"

bool SCR_MendBrackets(c_Report& report, std::vector<s_Token>* tokens);  // true: some declaration may be lost
