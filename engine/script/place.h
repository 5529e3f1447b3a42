// The place in its source where the running script is.
#pragma once

#include <string>

std::string SCR_Place();  // "FILE(LINE)" of the call that it waits for; empty when none runs
