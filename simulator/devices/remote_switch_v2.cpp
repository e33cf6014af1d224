#include "simulator/devices/transmitter.h"

// A user switches a lamp on and off with a remote control, and holds the button for a second. The remote control has
// the type that the module is configured for.
static const Behaviour remote_switch_v2("remote_switch_v2", [](SimulatedDevice &device) {
    equip_transmitter(device, {"switch_socket_a", "switch_socket_b", "dim_socket_b", "switch_socket_c"});
    device.set("get_remote_configuration", {{"minimum_repeats", 2}});

    const std::pair<std::string, json> remotes[] = {{"a", {17, 1}}, {"b", {1234567, 3}}, {"c", {"D", 9}}};
    for (int type = 0; type < 3; ++type) {
        const auto &[letter, code] = remotes[type];
        const std::string getter = "get_remote_status_" + letter;
        device.live(getter, [&device, type, code = code] {
            constexpr int INTERVAL = 8;
            json status = code;
            const int press = int(device.seconds() / INTERVAL);
            const double held = std::min(1.0, device.seconds() - press * INTERVAL);
            status.push_back(press % 2);
            if (type == 1)
                status.push_back(0); // it doesn't dim
            const bool heard = device.get("get_remote_configuration")["remote_type"] == type;
            status.push_back(heard ? 1 + int(15 * held) : 0);
            return status;
        });
        device.every("remote " + letter, 50ms,
                     [&device, getter, callback = std::string("CALLBACK_REMOTE_STATUS_") + char('A' + type),
                      last = json()]() mutable {
                         const json configuration = device.get("get_remote_configuration"), status = device.get(getter);
                         if (status == std::exchange(last, status) || configuration["callback_enabled"] == false ||
                             status["repeats"] == 0 || status["repeats"] < configuration["minimum_repeats"])
                             return;
                         device.callback(callback, status);
                     });
    }
});
