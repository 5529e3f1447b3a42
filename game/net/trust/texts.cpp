/*
 * Cleans text in place: control characters become spaces, and names also lose repeated spaces and
 * those at either end.
 */
#include "game/net/trust/texts.h"

#include <algorithm>
#include <cstring>

// Without the cast, bytes from 128 up would be negative where char is signed, and letters in UTF-8
// would become spaces.
static bool IsControl(char c) { return static_cast<unsigned char>(c) < ' ' || c == 127; }

void GNT_CleanText(char* text) { std::replace_if(text, text + strlen(text), IsControl, ' '); }
void GNT_CleanText(std::string* text) { std::ranges::replace_if(*text, IsControl, ' '); }

void GNT_CleanName(char* name) {
  GNT_CleanText(name);
  char* end = name;
  for (const char* c = name; *c; c++)
    if (*c != ' ' || (end != name && end[-1] != ' ')) *end++ = *c;
  if (end != name && end[-1] == ' ') end--;
  *end = 0;
}
