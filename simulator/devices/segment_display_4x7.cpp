#include "simulator/devices/segment_counter.h"

static const Behaviour segment_display_4x7("segment_display_4x7", [](SimulatedDevice &device) {
    device.set("get_segments", {{"brightness", 7}});
    device.on("set_segments", [&] { stop_segment_counter(device); });
    equip_segment_counter(device, [&](const auto &digits) { device.store("get_segments", {{"segments", digits}}); });
});
