#pragma once

#include <string>
#include <string_view>

// A text in the codes of the character ROM of the 16x2 and 20x4 displays. A character that the ROM lacks becomes a full
// block. The codes 8 to 15, the custom characters, stay as they are.
std::string unicode_to_ks0066u(std::u32string_view text);
