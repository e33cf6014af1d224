#include "simulator/devices/segment_counter.h"

static json get_bits(uint8_t digit) {
    json bits;
    for (int i = 0; i < 8; ++i)
        bits.push_back((digit >> i & 1) != 0);
    return bits;
}

static const Behaviour segment_display_4x7_v2("segment_display_4x7_v2", [](SimulatedDevice &device) {
    const ShowSegments show = [&](const auto &digits) {
        device.store("get_segments", {{"digit0", get_bits(digits[0])},
                                      {"digit1", get_bits(digits[1])},
                                      {"digit2", get_bits(digits[2])},
                                      {"digit3", get_bits(digits[3])}});
    };
    device.set("get_brightness", 7);
    device.on("set_segments", [&] { stop_segment_counter(device); });
    device.on("set_numeric_value", [&device, show](const json &digits) {
        stop_segment_counter(device);
        show({get_segments_of(digits[0]), get_segments_of(digits[1]), get_segments_of(digits[2]),
              get_segments_of(digits[3])});
    });
    equip_segment_counter(device, show);
});
