#include "simulator/devices/led_strip.h"

static const Behaviour led_strip("led_strip", [](SimulatedDevice &device) {
    auto leds = std::make_shared<size_t>(0); // of the last frame
    equip_led_strip(device, "CALLBACK_FRAME_RENDERED", "is_frame_rendered_callback_enabled", [leds] { return *leds; });
    for (const char *setter : {"set_rgb_values", "set_rgbw_values"})
        device.on(setter, [leds](const json &packet) {
            *leds = packet["index"].get<size_t>() + packet["length"].get<size_t>();
        });
});
