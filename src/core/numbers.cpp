#include "core/numbers.h"

#include <charconv>
#include <cmath>

namespace {

// Enough for the longest number without an exponent: 309 digits before the decimal point, 1074 after it.
constexpr std::size_t LONGEST_NUMBER = 1400;

QString format_with_unit(double value, const char *unit) {
    if (std::abs(value) < 1)
        return QString("%1 m%2").arg(round_half_even(value * 1000)).arg(unit);
    return QString("%1 %2").arg(fixed(value, 3), unit);
}

} // namespace

QString fixed(double value, int decimals) {
    char text[LONGEST_NUMBER];
    const auto [end, error] = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, decimals);
    if (error != std::errc{})
        throw std::invalid_argument("Too many decimals: " + std::to_string(decimals));
    return QString::fromLatin1(text, end - text);
}

QString shortest(double value) {
    char text[LONGEST_NUMBER];
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr;
    const auto result = QString::fromLatin1(text, end - text);
    return result.contains('.') || !std::isfinite(value) ? result : result + ".0";
}

QString format_voltage(double volts) {
    return format_with_unit(volts, "V");
}

QString format_current(double amperes) {
    return format_with_unit(amperes, "A");
}

QString format_power(double watts) {
    return format_with_unit(watts, "W");
}

qint64 round_half_even(double value) {
    const double rounded = std::nearbyint(value);
    constexpr double limit = 9223372036854775808.0; // 2^63
    if (!(rounded >= -limit && rounded < limit))
        throw std::out_of_range("Not a whole number of 64 bits: " + std::to_string(value));
    return static_cast<qint64>(rounded);
}
