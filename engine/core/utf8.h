// UTF-8, the text form of the host and of the files that people write by hand.
#pragma once
#include <string>
#include <string_view>

std::u16string TXT_FromUtf8(std::string_view text);  // bytes that are no UTF-8 are taken as code page 1252
std::string TXT_ToUtf8(std::u16string_view text);
std::string TXT_NarrowUtf8(std::string_view text);  // what people write outside of the game, as its 8-bit texts
std::string TXT_AsUtf8(std::string_view text);      // and back; what is UTF-8 stays
