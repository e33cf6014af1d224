#include "bindings/quorblet_io4.h"
#include "plugin_system/plugins/industrial_digital_in_4/debounce_row.h"
#include "plugin_system/plugins/io16/pin_masks.h"

namespace io4 {

static void build(ControlRows &panel, const QuorbletIO4 &device) {
    new PinPanel(panel, {
                            .pin_label = "Pin:",
                            .configuration_label = "Config:",
                            .pins = {"0", "1", "2", "3"},
                            .read_levels = [device] { return to_bits(device.get_value(), 4); },
                            .read_configurations = [device](int) { return to_pins(device.get_configuration(), 4); },
                            .pins_per_read = 4,
                            .write =
                                [device](int pin, const PinDevice::Configuration &configuration) {
                                    device.set_configuration(1 << pin, direction(configuration), configuration.value);
                                },
                            .monoflop = bitmask_monoflop(device),
                            .starts_with_level = true,
                        });
    add_debounce_row(panel, device, "Save", OnFailure::count);
}

static const RegisterTab<ControlTab<QuorbletIO4, build>> registered{"io4"};

} // namespace io4
