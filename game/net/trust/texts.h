// Names and lines that others type, before anybody reads them: on a terminal and in a log control characters do harm.
#pragma once

#include <string>

void GNT_CleanText(char* text);
void GNT_CleanText(std::string* text);
void GNT_CleanName(char* name);  // and no spaces by which it would only seem to be somebody else's
