// UTF-8, the text form of the host and of the files that people write by hand.
#pragma once
#include <string>
#include <string_view>

std::u16string TXT_FromUtf8(std::string_view text);  // bytes that are no UTF-8 are taken as code page 1252
std::string TXT_ToUtf8(std::u16string_view text);
std::string_view TXT_SkipMark(std::string_view file);     // some editors write one in front of UTF-8
std::string TXT_AsUtf8(std::string_view text);            // 8-bit texts, too; what is UTF-8 stays
size_t TXT_FitUtf8(std::string_view text, size_t bytes);  // how much of it fits without parting a letter

// A letter that people type, as the 8-bit texts keep it: one that only they lack comes without its accent. Above 255 it
// is itself, since they have nothing for it.
char16_t TXT_Typed(char16_t letter);
inline bool TXT_IsKept(char16_t typed) { return typed <= 0xFF; }

// What people write outside of the game, as if they had typed it there; "?" for what is not kept.
std::string TXT_NarrowUtf8(std::string_view text);
bool TXT_HasLetters(std::string_view text);  // all of it is kept
