#include "ks0066u.h"

#include <algorithm>

static constexpr unsigned char FULL_BLOCK = 0xFF, X_WITH_OVERLINE = 0xF8;

static constexpr struct {
    char32_t character;
    unsigned char code;
} ROM[] = {
    {U'\\', 0xA4}, // the ROM has a yen sign and arrows in the places of these two
    {U'~', 0x2D},  {U'¥', 0x5C}, {U'→', 0x7E}, {U'←', 0x7F}, {U'°', 0xDF}, {U'α', 0xE0},
    {U'Ä', 0xE1},  {U'ä', 0xE1}, {U'ß', 0xE2}, {U'ε', 0xE3}, {U'µ', 0xE4}, {U'μ', 0xE4},
    {U'ς', 0xE5},  {U'ρ', 0xE6}, {U'√', 0xE8}, {U'¹', 0xE9}, {U'¤', 0xEB}, {U'¢', 0xEC},
    {U'Ɫ', 0xED},  {U'ñ', 0xEE}, {U'Ö', 0xEF}, {U'ö', 0xEF}, {U'ϴ', 0xF2}, {U'∞', 0xF3},
    {U'Ω', 0xF4},  {U'Ü', 0xF5}, {U'ü', 0xF5}, {U'Σ', 0xF6}, {U'π', 0xF7}, {U'\u0304', X_WITH_OVERLINE},
    {U'÷', 0xFD},  {U'■', 0xFF},
};

static unsigned char find_code(char32_t character) {
    constexpr char32_t FIRST_KATAKANA = 0xFF61, LAST_KATAKANA = 0xFF9F;
    if (character >= FIRST_KATAKANA && character <= LAST_KATAKANA)
        return static_cast<unsigned char>(character - FIRST_KATAKANA + 0xA1);
    for (const auto &entry : ROM)
        if (entry.character == character)
            return entry.code;
    return static_cast<unsigned char>(std::min<char32_t>(character, FULL_BLOCK));
}

std::string unicode_to_ks0066u(std::u32string_view text) {
    std::string codes;
    for (char32_t character : text) {
        unsigned char code = find_code(character);
        // A combining overline belongs to the character before it, and the ROM has only the x with one.
        if (code == X_WITH_OVERLINE) {
            if (!codes.ends_with('x'))
                code = FULL_BLOCK;
            if (!codes.empty())
                codes.pop_back();
        }
        codes += char(code);
    }
    return codes;
}
