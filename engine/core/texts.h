// The text table: every text that a player sees has a number from 1 to 19999. A built-in English wording is overridden
// and extended by ini\txt\texts.txt: the shipped one, then somebody's own. That of a user map only adds.
#pragma once
#include "base/format.h"
#include "base/types.h"

constexpr const char* TXT_FILE = "ini\\txt\\texts.txt";

const char16_t* WTXT_Get(u32 number);         // never null, empty when unknown, stays valid for the whole run
const char16_t* WTXT_GetEnglish(u32 number);  // the built-in wording, for machines that lack the letters of others
u32 WTXT_Add(const char* text);  // one that a player has written, in UTF-8: its number for this run, above all others
// Fills that text in as a format; answers the length written.
template <class... A>
int WTXT_Format(char16_t* out, u32 cap, u32 number, const A&... args) {
  return FMT_16(out, cap, WTXT_Get(number), args...);
}
// True when the line names a recipient.
bool UTXT_GetSayTo(u32 number, u32* side, u32* group, u32* member);
void UTXT_SetNrWrite(bool on);  // texts show their number in front, for translators
void UTXT_Release();            // the next call reads the file again
