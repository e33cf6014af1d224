#pragma once

#include "simulator/behaviour.h"

// Returns the lit segments as a mask. digit is 0 to 15 for 0 to F, -1 for a blank digit, and -2 for a minus sign.
inline uint8_t get_segments_of(int digit) {
    static const uint8_t SEGMENTS[] = {0x40, 0x00, 0x3f, 0x06, 0x5b, 0x4f, 0x66, 0x6d, 0x7d,
                                       0x07, 0x7f, 0x6f, 0x77, 0x7c, 0x39, 0x5e, 0x79, 0x71};
    if (digit < -2 || digit > 15)
        throw Refusal{1};
    return SEGMENTS[digit + 2];
}

using ShowSegments = std::function<void(const std::array<uint8_t, 4> &digits)>;

inline void show_number(int number, const ShowSegments &show) {
    std::array<uint8_t, 4> digits{};
    int rest = std::abs(number);
    size_t place = digits.size();
    do
        digits[--place] = get_segments_of(rest % 10);
    while ((rest /= 10) > 0 && place > 0);
    if (number < 0 && place > 0)
        digits[place - 1] = get_segments_of(-2);
    show(digits);
}

inline void count(SimulatedDevice &device, const ShowSegments &show, int value, const json &request) {
    const int to = request["value_to"], increment = request["increment"];
    show_number(value, show);
    if (increment > 0 ? value + increment > to : value + increment < to) {
        device.store("get_counter_value", 0);
        device.callback("CALLBACK_COUNTER_FINISHED");
        return;
    }
    device.store("get_counter_value", uint16_t(value));
    device.after("counter", milliseconds(request["length"].get<int64_t>()),
                 [=, &device] { count(device, show, value + increment, request); });
}

// A counter that is displayed while it runs. Setting the segments stops it.
inline void equip_segment_counter(SimulatedDevice &device, const ShowSegments &show) {
    device.on("start_counter", [=, &device](const json &request) {
        if (request["increment"] != 0)
            count(device, show, request["value_from"], request);
    });
}

inline void stop_segment_counter(SimulatedDevice &device) {
    device.cancel("counter");
    device.store("get_counter_value", 0);
}
