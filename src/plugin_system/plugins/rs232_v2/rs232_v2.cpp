#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/rs232/rs232_panel.h"
#include "widgets/readable_color.h"

namespace rs232_v2 {

constexpr int BAUDRATE_MAX_RS232 = 250'000;

class RS232V2 final : public DeviceTab<QuorbletRS232V2> {
public:
    RS232V2(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        constexpr int MAX_BYTES = 65535;
        auto *panel =
            new RS232Panel(*this, {.input = MAX_BYTES - 2, .history = 65534},
                           {"RS 232", MAX_BYTES, [device = device](const auto &text) { return device.write(text); }},
                           read_callback(device));

        QLabel *only_ttl = add_note(
            panel, "NOTE: Baudrate above 250k is supported only on the TTL interface and not on the RS232 interface.");
        QLabel *only_rs232 =
            add_note(panel, "NOTE: Hardware flow control (RTS/CTS) is applicable only for the the RS232 interface.");
        panel
            ->add_configuration(
                access(device, &QuorbletRS232V2::get_configuration, &QuorbletRS232V2::set_configuration),
                number(100, 2'000'000, 115'200), {"None", "Odd", "Even"})
            ->follow([=](const Configuration &configuration) {
                only_ttl->setVisible(configuration.baudrate > BAUDRATE_MAX_RS232);
                only_rs232->setVisible(configuration.flowcontrol == FLOWCONTROL_HARDWARE);
            });

        ErrorCounter *overrun_errors = panel->add_counter("Overrun Error:");
        ErrorCounter *parity_errors = panel->add_counter("Parity Error:");
        on_callback(device.CALLBACK_ERROR_COUNT, [=](uint32_t overrun, uint32_t parity) {
            overrun_errors->set_count(overrun);
            parity_errors->set_count(parity);
        });
        show_received(*this, device, panel->console(), panel->add_counter("Stream Error:"));
    }

private:
    using Configuration = QuorbletRS232V2::Configuration;
    static constexpr int FLOWCONTROL_HARDWARE = QuorbletRS232V2::FLOWCONTROL_HARDWARE;

    static QLabel *add_note(RS232Panel *panel, const QString &text) {
        auto *note = new QLabel(text);
        note->setStyleSheet("QLabel { color: " + readable_name("#ff5500") + "; font-weight: bold }");
        note->setWordWrap(true);
        note->hide();
        panel->add_row(note);
        return note;
    }
};

static const RegisterTab<RS232V2> registered{"rs232_v2"};

} // namespace rs232_v2
