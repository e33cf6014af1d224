#pragma once

#include <string>
#include <string_view>

// Converts text to the character codes of the 16x2 and 20x4 displays. Characters above U+00FF that the ROM lacks become
// a full block. Others that it lacks keep their code, as do 8 to 15, the custom characters.
std::string unicode_to_ks0066u(std::u32string_view text);
