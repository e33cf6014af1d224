#include "bindings/quorblet_rs232.h"

#include <atomic>

#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/rs232/rs232_panel.h"

namespace rs232 {

using Configuration = RS232Panel::Configuration;
using Message = std::array<char, 60>;

constexpr int MAX_BYTES = std::tuple_size_v<Message>;

// Instead of a choice, this generation has a flag for each kind of flow control.
static Access<Configuration> configuration_access(const QuorbletRS232 &device) {
    // There is no item for both flags at once, so they leave the selection unchanged.
    const auto selected = std::make_shared<std::atomic<uint8_t>>(QuorbletRS232V2::FLOWCONTROL_OFF);
    return {[=]() -> Configuration {
                const auto answer = device.get_configuration();
                if (!answer.hardware_flowcontrol || !answer.software_flowcontrol)
                    *selected = answer.hardware_flowcontrol   ? QuorbletRS232V2::FLOWCONTROL_HARDWARE
                                : answer.software_flowcontrol ? QuorbletRS232V2::FLOWCONTROL_SOFTWARE
                                                              : QuorbletRS232V2::FLOWCONTROL_OFF;
                return {answer.baudrate, answer.parity, answer.stopbits, answer.wordlength, *selected};
            },
            [=](const Configuration &configuration) {
                *selected = configuration.flowcontrol;
                device.set_configuration(configuration.baudrate, configuration.parity, configuration.stopbits,
                                         configuration.wordlength,
                                         configuration.flowcontrol == QuorbletRS232V2::FLOWCONTROL_HARDWARE,
                                         configuration.flowcontrol == QuorbletRS232V2::FLOWCONTROL_SOFTWARE);
            }};
}

static size_t write(const QuorbletRS232 &device, const std::vector<char> &text) {
    Message message{};
    std::copy(text.begin(), text.end(), message.begin());
    return device.write(message, text.size());
}

class RS232 final : public DeviceTab<QuorbletRS232> {
public:
    RS232(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *panel =
            new RS232Panel(*this, {.input = MAX_BYTES - 2, .history = 100, .ending_digits = 2},
                           {"RS 232", MAX_BYTES, [device = device](const auto &text) { return write(device, text); }},
                           read_callback(device));
        on_callback(device.CALLBACK_READ, [panel](const Message &message, int length) {
            panel->console()->append({message.data(), std::min(length, MAX_BYTES)});
        });

        QComboBox *baudrate =
            choice({"300 baud", "600 baud", "1200 baud", "2400 baud", "4800 baud", "9600 baud", "14400 baud",
                    "19200 baud", "28800 baud", "38400 baud", "57600 baud", "115200 baud", "230400 baud"});
        panel->add_configuration(configuration_access(device), baudrate,
                                 {"None", "Odd", "Even", "Forced Parity 1", "Forced Parity 0"});
        if (firmware_version() >= Version{2, 0, 1})
            count_errors(panel);
    }

private:
    void count_errors(RS232Panel *panel) {
        const std::vector<std::pair<int, ErrorCounter *>> counters = {
            {device.ERROR_OVERRUN, panel->add_counter("Overrun Error:")},
            {device.ERROR_PARITY, panel->add_counter("Parity Error:")},
            {device.ERROR_FRAMING, panel->add_counter("Framing Error:")}};
        on_callback(device.CALLBACK_ERROR, [counters](int errors) {
            for (const auto &[error, counter] : counters) {
                if (errors & error)
                    counter->increase();
            }
        });
    }
};

static const RegisterTab<RS232> registered{"rs232"};

} // namespace rs232
