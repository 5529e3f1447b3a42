// Long work asks here between its steps whether it is still wanted: somebody may have ended the program meanwhile.
#pragma once

#include <functional>

void COM_CALLOFF_Ask(std::function<bool()> who);  // he is asked some times in a second; true: it is not wanted any more
bool COM_IsCalledOff();                           // quick: may be asked all the time
