// 8-bit texts are code page 1252, 16-bit texts UTF-16.
#pragma once
#include <string>

char16_t TXT_Widen(char c);
std::u16string TXT_WidenText(const std::string& text);
char TXT_Narrow(char16_t c);  // "?" for what has no 8-bit form
char TXT_Plain(char c);       // without its accent: 7-bit, as texts travel between machines
std::string TXT_Plain(std::string text);
std::string TXT_Lower(std::string text);  // A-Z only
