#include "simulator/devices/can_bus.h"

namespace {

enum FilterMode { ACCEPT_ALL, MATCH_STANDARD_ONLY, MATCH_EXTENDED_ONLY, MATCH_STANDARD_AND_EXTENDED };

bool matches(const CANFrame &frame, const json &filter) {
    const int mode = filter["filter_mode"];
    if (mode == ACCEPT_ALL)
        return true;
    if (mode != MATCH_STANDARD_AND_EXTENDED && frame.is_extended() != (mode == MATCH_EXTENDED_ONLY))
        return false;
    uint32_t identifier = frame.identifier, mask = filter["filter_mask"];
    if (mode == MATCH_STANDARD_AND_EXTENDED && !frame.is_extended()) {
        identifier <<= 18;
        mask &= ~0x3ffffu;
    }
    return ((identifier ^ filter["filter_identifier"].get<uint32_t>()) & mask) == 0;
}

// Returns whether any read buffer for such frames accepts this one. Those for remote frames have negative sizes.
bool is_accepted(SimulatedDevice &device, const CANFrame &frame) {
    const json queues = device.get("get_queue_configuration_low_level");
    for (size_t buffer = 0; buffer < queues["read_buffer_sizes_length"]; ++buffer) {
        const bool takes_remote = queues["read_buffer_sizes_data"][buffer] < 0;
        if (takes_remote == frame.is_remote() && matches(frame, device.get("get_read_filter_configuration", buffer)))
            return true;
    }
    return false;
}

} // namespace

static const Behaviour can_v2("can_v2", [](SimulatedDevice &device) {
    device.set("get_transceiver_configuration", {125'000, 625, 0});
    device.set("get_queue_configuration_low_level", {8, 0, 384, 2, {16, -8}, 384});
    device.set("get_communication_led_config", 3);
    device.set("get_error_led_config", 3);
    const auto flag_overflows = [&device] { // one flag per read buffer
        device.store("get_error_log_low_level",
                     {{"read_buffer_overflow_error_occurred_length",
                       device.get("get_queue_configuration_low_level")["read_buffer_sizes_length"]}});
    };
    device.on_change("get_queue_configuration_low_level", flag_overflows);
    flag_overflows();

    auto bus = std::make_shared<CANBus>(
        device,
        CANBus::Form{"write_frame_low_level",
                     [&device] { return device.get("get_transceiver_configuration")["transceiver_mode"].get<int>(); },
                     [&device] { return device.get("get_frame_read_callback_configuration") == true; },
                     [&device](const CANFrame &frame) { return is_accepted(device, frame); },
                     [](const CANFrame &frame) { return json{frame.type, frame.identifier, frame.data}; }});
    device.answer("write_frame_low_level", [bus](const json &frame) {
        std::vector<uint8_t> data = frame["data_data"];
        data.resize(frame["data_length"]);
        return bus->write({frame["frame_type"], frame["identifier"], data});
    });
    device.answer("read_frame_low_level", [bus] {
        CANFrame frame;
        const bool success = bus->read(frame);
        return json{success, frame.type, frame.identifier, frame.data.size(), frame.data};
    });
});
