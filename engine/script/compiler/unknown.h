// Whether the text of an included file declares a name for those who include it.
#pragma once

#include <string>

bool SCR_Declares(const std::string& text, const std::string& name);
