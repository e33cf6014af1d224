#include "core/latin1.h"

#include <stdexcept>

#include <gtest/gtest.h>

static std::string refusal(const QString &text, Content content = Content::plain) {
    try {
        return latin1(text, content);
    } catch (const std::invalid_argument &error) {
        return error.what();
    }
}

TEST(Latin1, IsOneByteForEachCharacter) {
    EXPECT_EQ(latin1("50 µm"), "50 \xb5m");
    EXPECT_EQ(from_latin1("50 \xb5m"), "50 µm");
    EXPECT_EQ(refusal("5 €"), "Invalid string value: '5 €'");
    EXPECT_EQ(refusal("5 €", Content::secret), "Invalid string value");
}
