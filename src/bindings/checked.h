#pragma once

#include <concepts>
#include <limits>
#include <stdexcept>
#include <string>
#include <type_traits>

template <class F>
concept WholeNumber = std::integral<F> || (std::is_enum_v<F> && std::is_convertible_v<F, long long>);

// Not part of checked(), so that the code inlined into the callers stays small.
template <std::integral T, WholeNumber F> [[noreturn]] void refuse_number(F value) {
    throw std::out_of_range(std::to_string(value) + " is not between " + std::to_string(std::numeric_limits<T>::min()) +
                            " and " + std::to_string(std::numeric_limits<T>::max()));
}

// Narrows a number; throws std::out_of_range instead of wrapping around.
template <std::integral T, WholeNumber F> constexpr T checked(F value) {
    const T result = static_cast<T>(value);
    if (static_cast<F>(result) != value || (result < T{}) != (value < F{}))
        refuse_number<T>(value);
    return result;
}

// Parameter type for numbers that are stored in a narrower field. It accepts any integer, so callers don't need a cast,
// which would wrap around: passing 300 for a Checked<uint8_t> throws std::out_of_range.
template <std::integral T> class Checked {
public:
    template <WholeNumber F> constexpr Checked(F value) : value_(checked<T>(value)) {}
    constexpr operator T() const { return value_; }

private:
    T value_;
};
