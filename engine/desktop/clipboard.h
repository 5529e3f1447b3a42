// The text that was copied last, here or in another program.
#pragma once

#include <functional>
#include <string>

#include "base/types.h"

void CLP_Copy(const std::string& text);
std::u16string CLP_GetLine();  // its first line, each letter as TXT_Typed has it

enum class e_CLP_COMMAND : u8 { none, copy, cut, paste };
e_CLP_COMMAND CLP_CommandOf(u32 virtual_key);  // with Ctrl as it is held now

// A window shares its display's text, as UTF-8. Empty functions: the program has its own again.
void CLP_Share(std::function<std::string()> get, std::function<void(const std::string&)> set);
