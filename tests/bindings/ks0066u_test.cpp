#include "bindings/ks0066u.h"

#include <gtest/gtest.h>

TEST(KS0066U, ConvertsCharacters) {
    const struct {
        std::u32string text;
        std::string codes;
    } CASES[] = {
        {U"", ""},
        {U"Hello, World! {|}", "Hello, World! {|}"},
        {U"\\~\u00A5\u2192\u2190", "\xA4\x2D\x5C\x7E\x7F"},
        {U"\u00C4\u00E4\u00D6\u00F6\u00DC\u00FC\u00DF", "\xE1\xE1\xEF\xEF\xF5\xF5\xE2"},
        {U"\u00B5\u03BC\u03A9\u03A3\u03C0\u2C60\u03F4", "\xE4\xE4\xF4\xF6\xF7\xED\xF2"},
        {U"\uFF60\uFF61\uFF9F\uFFA0", "\xFF\xA1\xDF\xFF"},
        {U"\b\u00E9\u20AC\U0001F600", "\x08\xE9\xFF\xFF"},
    };
    for (const auto &[text, codes] : CASES)
        EXPECT_EQ(unicode_to_ks0066u(text), codes);
}

TEST(KS0066U, MergesAnOverlineWithTheCharacterBefore) {
    EXPECT_EQ(unicode_to_ks0066u(U"ax\u0304b"), "a\xF8"
                                                "b");
    EXPECT_EQ(unicode_to_ks0066u(U"ba\u0304"), "b\xFF");
    EXPECT_EQ(unicode_to_ks0066u(U"\u0304"), "\xFF");
    EXPECT_EQ(unicode_to_ks0066u(U"x\u00F8"), "\xF8");
}
