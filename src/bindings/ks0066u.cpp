#include "bindings/ks0066u.h"

#include <algorithm>

static constexpr unsigned char FULL_BLOCK = 0xFF, X_WITH_OVERLINE = 0xF8;

static constexpr struct {
    char32_t character;
    unsigned char code;
} ROM[] = {
    {U'\\', 0xA4}, // the ROM has the yen sign and an arrow at the codes of these two
    {U'~', 0x2D},
    {U'\u00A5', 0x5C},            // yen sign
    {U'\u2192', 0x7E},            // rightwards arrow
    {U'\u2190', 0x7F},            // leftwards arrow
    {U'\u00B0', 0xDF},            // degree sign
    {U'\u03B1', 0xE0},            // greek small letter alpha
    {U'\u00C4', 0xE1},            // latin capital letter a with diaeresis
    {U'\u00E4', 0xE1},            // latin small letter a with diaeresis
    {U'\u00DF', 0xE2},            // latin small letter sharp s
    {U'\u03B5', 0xE3},            // greek small letter epsilon
    {U'\u00B5', 0xE4},            // micro sign
    {U'\u03BC', 0xE4},            // greek small letter mu
    {U'\u03C2', 0xE5},            // greek small letter final sigma
    {U'\u03C1', 0xE6},            // greek small letter rho
    {U'\u221A', 0xE8},            // square root
    {U'\u00B9', 0xE9},            // superscript one
    {U'\u00A4', 0xEB},            // currency sign
    {U'\u00A2', 0xEC},            // cent sign
    {U'\u2C60', 0xED},            // latin capital letter l with double bar
    {U'\u00F1', 0xEE},            // latin small letter n with tilde
    {U'\u00D6', 0xEF},            // latin capital letter o with diaeresis
    {U'\u00F6', 0xEF},            // latin small letter o with diaeresis
    {U'\u03F4', 0xF2},            // greek capital theta symbol
    {U'\u221E', 0xF3},            // infinity
    {U'\u03A9', 0xF4},            // greek capital letter omega
    {U'\u00DC', 0xF5},            // latin capital letter u with diaeresis
    {U'\u00FC', 0xF5},            // latin small letter u with diaeresis
    {U'\u03A3', 0xF6},            // greek capital letter sigma
    {U'\u03C0', 0xF7},            // greek small letter pi
    {U'\u0304', X_WITH_OVERLINE}, // combining macron
    {U'\u00F7', 0xFD},            // division sign
    {U'\u25A0', 0xFF},            // black square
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
        // A combining overline modifies the character before it. The ROM only has an x with an overline.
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
