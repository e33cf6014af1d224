#include "simulator/behaviour.h"

namespace {

enum Mode { MASTER, SLAVE };

// Returns a frame of a lighting desk on the same cable: a wave of light that runs along the lamps.
json make_frame(const SimulatedDevice &device) {
    json frame;
    for (int channel = 0; channel < 512; ++channel)
        frame.push_back(int(127.5 + 127 * std::sin(2 * M_PI * (device.seconds() / 6 - channel / 128.0))));
    return frame;
}

} // namespace

// As a master, it reports the start of each frame. As a slave, it passes on the frames of the lighting desk.
static const Behaviour dmx("dmx", [](SimulatedDevice &device) {
    device.set("get_frame_duration", 100);
    device.set("get_communication_led_config", 3);
    device.set("get_error_led_config", 3);
    device.live("read_frame", [&device] {
        return device.get("get_dmx_mode") == MASTER ? json(std::vector<int>(512)) : make_frame(device);
    });

    const auto set_pace = [&device] {
        const milliseconds duration = std::max(23ms, milliseconds(device.get("get_frame_duration").get<int>()));
        device.every("frame", duration, [&device, number = 0]() mutable {
            const json callbacks = device.get("get_frame_callback_config");
            if (device.get("get_dmx_mode") == MASTER) {
                if (callbacks["frame_started_callback_enabled"] == true)
                    device.callback("CALLBACK_FRAME_STARTED");
            } else if (callbacks["frame_callback_enabled"] == true) {
                device.callback("CALLBACK_FRAME", {make_frame(device), ++number});
            }
        });
    };
    device.on_change("get_frame_duration", set_pace);
    set_pace();
});
