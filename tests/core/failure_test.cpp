#include "core/failure.h"

#include <gmock/gmock.h>

#include "bindings/error.h"

using testing::HasSubstr;

static constexpr int THROW_LINE = __LINE__ + 2;
__attribute__((noinline)) static void throw_from_here(int error_code) {
    throw Error(error_code, "Not connected");
}

static Failure failure_of(std::function<void()> f) {
    try {
        f();
    } catch (...) {
        return Failure::current();
    }
    return {};
}

TEST(Failure, KnowsItsTextItsCodeAndWhereItWasThrown) {
    const Failure failure = failure_of([] { throw_from_here(Error::NOT_CONNECTED); });
    EXPECT_EQ(failure.text(), "Not connected (-8)");
    EXPECT_TRUE(failure.is(Error::NOT_CONNECTED));
    EXPECT_FALSE(failure.is(Error::TIMEOUT));
    const std::string report = failure.report().toStdString();
    EXPECT_THAT(report, HasSubstr("throw_from_here"));
    EXPECT_THAT(report, HasSubstr("(failure_test.cpp:" + std::to_string(THROW_LINE) + ")"));
    EXPECT_THAT(report, testing::EndsWith("\nError: Not connected (-8)"));
    EXPECT_THAT(report, testing::Not(HasSubstr("_Z")));
}

TEST(Failure, ANestedExceptionDoesNotLendItsTrace) {
    const Failure failure = failure_of([] {
        try {
            throw std::runtime_error("outer");
        } catch (...) {
            guard([] { throw_from_here(Error::TIMEOUT); });
            throw;
        }
    });
    EXPECT_EQ(failure.text(), "outer");
    EXPECT_THAT(failure.report().toStdString(), testing::Not(HasSubstr("throw_from_here")));
}

TEST(Failure, AnythingCanBeThrown) {
    const Failure failure = failure_of([] { throw 42; });
    EXPECT_EQ(failure.text(), "int");
    EXPECT_FALSE(failure.is(42));
}
