#include "simulator/devices/gps_receiver.h"

// GLONASS has its own satellites, numbered from 65 on.
static const Behaviour gps_v2("gps_v2", [](SimulatedDevice &device) {
    constexpr int GLONASS = 1;
    const GpsReceiver receiver(device);
    const auto phase = [](const json &system) { return system == GLONASS ? 0.3 : 0; };

    device.live("get_coordinates", [receiver] { return receiver.get_coordinates(); });
    device.live("get_status", [=] {
        return json{receiver.has_fix(),
                    receiver.find_satellites(5, phase(0)).size() + receiver.find_satellites(5, phase(GLONASS)).size()};
    });
    device.live("get_satellite_status", [=](const json &request) {
        return receiver.get_satellite(request["satellite_number"], phase(request["satellite_system"]));
    });
    device.live("get_satellite_system_status_low_level", [=](const json &system) {
        if (!receiver.has_fix())
            return json{0, json::array(), 1, 0, 0, 0};
        std::vector<int> numbers = receiver.find_satellites(45, phase(system));
        numbers.resize(std::min<size_t>(numbers.size(), 12));
        for (int &number : numbers)
            number += system == GLONASS ? 64 : 0;
        return json{numbers.size(), numbers, 3, 180, 100, 150};
    });
    device.every("pulse", 1s, [=, &device] {
        if (receiver.has_fix())
            device.callback("CALLBACK_PULSE_PER_SECOND");
    });
});
