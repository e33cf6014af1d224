#include "core/numbers.h"

#include <cmath>
#include <cstdint>

#include <gtest/gtest.h>

TEST(Numbers, TextsRoundTheStoredValueAndNeverUseAnExponent) {
    EXPECT_EQ(fixed(1.25, 1), "1.2");
    EXPECT_EQ(fixed(12.3456, 3), "12.346");
    EXPECT_EQ(fixed(2.5, 0), "2");
    EXPECT_EQ(fixed(1e21, 1), "1000000000000000000000.0");
    EXPECT_EQ(shortest(21), "21.0");
    EXPECT_EQ(shortest(0.1), "0.1");
    EXPECT_EQ(shortest(1234567), "1234567.0");
    EXPECT_EQ(shortest(0.00001), "0.00001");
    EXPECT_EQ(shortest(INFINITY), "inf");
    EXPECT_EQ(shortest(-1.7976931348623157e308).size(), 1 + 309 + 2);
    EXPECT_EQ(shortest(5e-324).size(), 326);
}

TEST(Numbers, VoltsAndAmperesBelowOneAreShownInThousandths) {
    EXPECT_EQ(format_voltage(0.5), "500 mV");
    EXPECT_EQ(format_voltage(1.0), "1.000 V");
    EXPECT_EQ(format_voltage(-0.25), "-250 mV");
    EXPECT_EQ(format_voltage(12.3456), "12.346 V");
    EXPECT_EQ(format_current(0.0125), "12 mA");
    EXPECT_EQ(format_current(-2), "-2.000 A");
}

TEST(Numbers, RoundHalfEven) {
    EXPECT_EQ(round_half_even(0.5), 0);
    EXPECT_EQ(round_half_even(1.5), 2);
    EXPECT_EQ(round_half_even(-2.5), -2);
    EXPECT_EQ(round_half_even(-9223372036854775808.0), INT64_MIN);
    EXPECT_THROW(round_half_even(9223372036854775808.0), std::out_of_range);
    EXPECT_THROW(round_half_even(NAN), std::out_of_range);
}

TEST(Numbers, FloorDivisionRoundsDownAndTheRemainderFollowsTheDivisor) {
    for (int a : {-20, -15, -1, 0, 1, 15, 20})
        for (int b : {-10, -3, 3, 10}) {
            EXPECT_EQ(floor_div(a, b), static_cast<int>(std::floor(a / static_cast<double>(b)))) << a << " / " << b;
            EXPECT_EQ(floor_div(a, b) * b + floor_mod(a, b), a);
        }
    EXPECT_EQ(floor_mod(-15, 10), 5);
    EXPECT_EQ(floor_mod(15, -10), -5);
}

TEST(Numbers, CheckedThrowsInsteadOfWrapping) {
    EXPECT_EQ(checked<std::uint8_t>(255), 255);
    EXPECT_EQ(checked<std::int16_t>(std::uint64_t{32767}), 32767);
    EXPECT_THROW(checked<std::uint8_t>(256), std::out_of_range);
    EXPECT_THROW(checked<std::uint8_t>(-1), std::out_of_range);
    EXPECT_THROW(checked<std::uint32_t>(-1), std::out_of_range);
    EXPECT_THROW(checked<std::int32_t>(std::uint32_t{0x80000000}), std::out_of_range);
    EXPECT_THROW(checked<std::int64_t>(UINT64_MAX), std::out_of_range);
}
