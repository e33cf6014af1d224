#include "simulator/devices/serial_cable.h"

static const Behaviour rs232("rs232", [](SimulatedDevice &device) {
    device.set("get_configuration", {11, 0, 1, 8, 0, 0}); // 115200 baud
    device.set("write", 60);

    auto waiting = std::make_shared<std::string>(); // received, but not requested yet
    device.answer("write", [&device, waiting](const json &request) {
        std::string text = accept_text(device, "write", request["message"], request["length"]);
        if (device.get("is_read_callback_enabled") != true)
            *waiting += text;
        else if (!text.empty())
            device.callback("CALLBACK_READ", {text, text.size()});
        return text.size();
    });
    device.answer("read", [waiting] {
        std::string text = waiting->substr(0, 60);
        waiting->erase(0, 60);
        return json{{"message", text}, {"length", text.size()}};
    });
});
