#include "simulator/devices/can_bus.h"

namespace {

enum FilterMode { DISABLED, ACCEPT_ALL, MATCH_STANDARD, MATCH_STANDARD_AND_DATA, MATCH_EXTENDED };

bool matches(const CANFrame &frame, const json &filter) {
    const int mode = filter["mode"];
    if (mode <= ACCEPT_ALL)
        return true;
    if (frame.is_extended() != (mode == MATCH_EXTENDED))
        return false;
    uint32_t bits = frame.identifier;
    for (size_t i = 0; mode == MATCH_STANDARD_AND_DATA && i < std::min<size_t>(frame.data.size(), 2); ++i)
        bits |= uint32_t(frame.data[i]) << (11 + 8 * i);
    const uint32_t mask = filter["mask"];
    return ((bits ^ filter["filter1"].get<uint32_t>()) & mask) == 0 ||
           ((bits ^ filter["filter2"].get<uint32_t>()) & mask) == 0;
}

json to_bytes(std::vector<uint8_t> data) {
    data.resize(8);
    return data;
}

} // namespace

static const Behaviour can("can", [](SimulatedDevice &device) {
    device.set("get_configuration", {3, 0, 0}); // 125 kbit/s
    device.set("get_read_filter", {ACCEPT_ALL, 0, 0, 0});
    auto bus = std::make_shared<CANBus>(
        device, CANBus::Form{"write_frame",
                             [&device] { return device.get("get_configuration")["transceiver_mode"].get<int>(); },
                             [&device] { return device.get("is_frame_read_callback_enabled") == true; },
                             [&device](const CANFrame &frame) { return matches(frame, device.get("get_read_filter")); },
                             [](const CANFrame &frame) {
                                 return json{frame.type, frame.identifier, to_bytes(frame.data), frame.data.size()};
                             }});
    device.answer("write_frame", [bus](const json &frame) {
        std::vector<uint8_t> data = frame["data"];
        data.resize(frame["length"]);
        return bus->write({frame["frame_type"], frame["identifier"], data});
    });
    device.answer("read_frame", [bus] {
        CANFrame frame;
        const bool success = bus->read(frame);
        return json{success, frame.type, frame.identifier, to_bytes(frame.data), frame.data.size()};
    });
});
