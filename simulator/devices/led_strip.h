#pragma once

#include "simulator/behaviour.h"

// Common parts of both generations. Once per frame duration, the strip shows the data it has received, and reports the
// number of LEDs if the callback is enabled.
inline void equip_led_strip(SimulatedDevice &device, const std::string &callback,
                            const std::string &is_callback_enabled, std::function<size_t()> count_leds) {
    device.set("get_chip_type", 2801);
    device.set("get_channel_mapping", 36); // BGR
    device.set("get_clock_frequency", 1'666'666);
    device.set("get_frame_duration", 100);
    device.set(is_callback_enabled, true);
    device.live("get_supply_voltage", [&] { return 5000 + 40 * wave(device, 20s); });

    const auto start = [=, &device] {
        const milliseconds duration(std::max(1, device.get("get_frame_duration").get<int>()));
        device.every("frame", duration, [=, &device] {
            if (device.get(is_callback_enabled) == true)
                device.callback(callback, count_leds());
        });
    };
    start();
    device.on_change("get_frame_duration", start);
}
