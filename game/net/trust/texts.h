// Names and lines that others type, before anybody reads them: on a terminal and in a log control characters do harm.
#pragma once

#include <string>

void GNT_CleanText(char* text);
void GNT_CleanText(std::string* text);
