#include "simulator/devices/led_strip.h"

#include <set>

static const Behaviour led_strip_v2("led_strip_v2", [](SimulatedDevice &device) {
    struct Strip {
        std::array<uint8_t, 6144> values{};
        size_t length = 0; // of the last frame
    };
    auto strip = std::make_shared<Strip>();
    equip_led_strip(device, "CALLBACK_FRAME_STARTED", "get_frame_started_callback_configuration", [&device, strip] {
        const int mapping = device.get("get_channel_mapping"); // mappings with white have their own numbers
        const bool is_rgb = std::set{6, 9, 18, 24, 33, 36}.contains(mapping);
        return strip->length / (is_rgb ? 3 : 4);
    });

    device.on("set_led_values_low_level", [strip](const json &chunk) {
        const size_t index = chunk["index"], length = chunk["value_length"], offset = chunk["value_chunk_offset"];
        const json &values = chunk["value_chunk_data"];
        strip->length = index + length;
        for (size_t i = 0; i < values.size() && offset + i < length && index + offset + i < strip->values.size(); ++i)
            strip->values[index + offset + i] = values[i];
    });
    device.live("get_led_values", [strip](const json &request) {
        const size_t index = request["index"], length = request["length"];
        std::vector<uint8_t> values;
        for (size_t i = index; i < std::min(index + length, strip->values.size()); ++i)
            values.push_back(strip->values[i]);
        return json(values);
    });
});
