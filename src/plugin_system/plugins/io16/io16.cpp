#include "bindings/quorblet_io16.h"
#include "plugin_system/plugins/industrial_digital_in_4/debounce_row.h"
#include "plugin_system/plugins/io16/pin_masks.h"

namespace io16 {

// Pins 0 to 7 belong to port a, the others to port b.
static char port_of(int pin) {
    return pin < 8 ? 'a' : 'b';
}

static MonoflopPort port_monoflops(const QuorbletIO16 &device) {
    return {
        .start =
            [device](int pin, int value, uint32_t time_ms) {
                device.set_port_monoflop(port_of(pin), 1 << pin % 8, value << pin % 8, time_ms);
            },
        .read =
            [device](int pin) {
                const auto [value, time_ms, time_remaining_ms] = device.get_port_monoflop(port_of(pin), pin % 8);
                return MonoflopPort::State{value, time_ms, time_remaining_ms};
            },
        .listen =
            [device](PluginBase &tab, MonoflopPort::Done done) {
                tab.on_callback(device.CALLBACK_MONOFLOP_DONE, [done](char port, uint8_t selection, uint8_t values) {
                    for (int pin = 0; pin < 8; ++pin) {
                        if (selection >> pin & 1)
                            done(port == 'a' || port == 'A' ? pin : pin + 8, values >> pin & 1);
                    }
                });
            },
    };
}

static void build(ControlRows &panel, const QuorbletIO16 &device) {
    QStringList pins;
    for (const char port : {'A', 'B'}) {
        for (int pin = 0; pin < 8; ++pin)
            pins += QString("%1%2").arg(port).arg(pin);
    }
    new PinPanel(panel,
                 {
                     .pin_label = "Pin:",
                     .configuration_label = "Config:",
                     .pins = pins,
                     .read_levels = [device] { return to_bits(device.get_port('a') | device.get_port('b') << 8, 16); },
                     .read_configurations =
                         [device](int first) { return to_pins(device.get_port_configuration(port_of(first)), 8); },
                     .pins_per_read = 8,
                     .pins_per_table = 8,
                     .write =
                         [device](int pin, const PinDevice::Configuration &configuration) {
                             device.set_port_configuration(port_of(pin), 1 << pin % 8, direction(configuration),
                                                           configuration.value);
                         },
                     .monoflop = port_monoflops(device),
                     .starts_with_level = true,
                 });
    add_debounce_row(panel, device, "Save", OnFailure::count);
}

static const RegisterTab<ControlTab<QuorbletIO16, build>> registered{"io16"};

} // namespace io16
