#pragma once

#include <concepts>

#include <QString>

#include "bindings/checked.h"

// Locale-independent number formatting. Ties are rounded to the even digit, based on the exact binary value. In
// contrast, QString::number() rounds 1.25 to 1.3, and prints 21.0 as 21 and 1234567.0 with an exponent.

QString fixed(double value, int decimals); // 1.25, 1 -> "1.2"
QString shortest(double value);            // 21.0 -> "21.0", 0.1 -> "0.1"; never an exponent

QString format_voltage(double volts);   // "500 mV", "1.000 V"
QString format_current(double amperes); // "500 mA", "1.000 A"
QString format_power(double watts);     // "500 mW", "1.000 W"

// Throws std::out_of_range if the result doesn't fit, or if value is NaN.
qint64 round_half_even(double value);

// Division rounded towards minus infinity, and its remainder, which has the sign of the divisor: -15, 10 -> -2 and 5.
template <std::integral T> constexpr T floor_div(T a, T b) {
    const T quotient = a / b;
    return a % b != 0 && (a < 0) != (b < 0) ? quotient - 1 : quotient;
}

template <std::integral T> constexpr T floor_mod(T a, T b) {
    const T remainder = a % b;
    return remainder != 0 && (remainder < 0) != (b < 0) ? remainder + b : remainder;
}
