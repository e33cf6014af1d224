#pragma once

#include <cstdint>
#include <optional>
#include <tuple>
#include <vector>

// The ID of a callback and the types of the values that its handler receives. Data that is sent in chunks arrives as
// one optional vector, which is nullopt if chunks were lost.
template <class... Values> struct Callback {
    int id;
};

// A period of 0 switches the callback off.
struct CallbackPeriod {
    uint32_t period;
    bool value_has_to_change;

    bool operator==(const CallbackPeriod &) const = default;
    auto as_tuple() { return std::tie(period, value_has_to_change); }
    auto as_tuple() const { return std::tie(period, value_has_to_change); }
};

template <class T> struct CallbackThreshold {
    char option;
    T min, max;

    bool operator==(const CallbackThreshold &) const = default;
    auto as_tuple() { return std::tie(option, min, max); }
    auto as_tuple() const { return std::tie(option, min, max); }
};

template <class T> struct CallbackConfiguration {
    uint32_t period;
    bool value_has_to_change;
    char option;
    T min, max;

    bool operator==(const CallbackConfiguration &) const = default;
    auto as_tuple() { return std::tie(period, value_has_to_change, option, min, max); }
    auto as_tuple() const { return std::tie(period, value_has_to_change, option, min, max); }
};
