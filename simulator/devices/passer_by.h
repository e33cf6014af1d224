#pragma once

#include "simulator/behaviour.h"

// A person passes by from time to time. The beginning and the end of each motion are reported.
inline void equip_passer_by(SimulatedDevice &device) {
    device.live("get_motion_detected", [&] { return wave(device, 12s) > 0.3 ? 1 : 0; });

    auto last = std::make_shared<json>(device.get("get_motion_detected"));
    const auto tell = [&device, last] {
        const json motion = device.get("get_motion_detected");
        if (motion != std::exchange(*last, motion))
            device.callback(motion == 1 ? "CALLBACK_MOTION_DETECTED" : "CALLBACK_DETECTION_CYCLE_ENDED");
    };
    device.on_change("get_motion_detected", tell);
    device.every("passer-by", 50ms, tell);
}
