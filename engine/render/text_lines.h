// Texts that are longer than their place is wide.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

// Lines end at "\n", else at the last blank that fits, between ideographs anywhere. An empty text is an empty line.
std::vector<std::u16string> REN_BreakText(const std::u16string& text, u32 font, float width);
