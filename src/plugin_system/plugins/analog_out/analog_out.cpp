#include "bindings/quorblet_analog_out.h"
#include "plugin_system/parts/control_rows.h"

namespace analog_out {

static void build(ControlRows &rows, const QuorbletAnalogOut &device) {
    using Dev = QuorbletAnalogOut;
    auto *voltage =
        rows.add_settings(access(device, &Dev::get_voltage, &Dev::set_voltage), {.on_failure = OnFailure::ignore});
    auto *mode = rows.add_settings(access(device, &Dev::get_mode, &Dev::set_mode),
                                   {.write_back = WriteBack::changed, .on_failure = OnFailure::ignore});
    // Writing the normal mode back would switch off a voltage that another program has set.
    mode->write_back_if([](uint8_t told) { return told != Dev::MODE_ANALOG_VALUE; });

    mode->add("Mode:",
              choice({"Normal", "1 kOhm Resistor to GND", "100 kOhm Resistor to GND", "500 kOhm Resistor to GND"}));
    rows.center_controls();
    rows.next_control_row();
    voltage->add("Output Voltage [mV]:", number(0, 5000, 0));
    rows.center_controls();

    voltage->link(mode);
    const auto show = [voltage, mode](uint16_t new_voltage, uint8_t new_mode) {
        voltage->show_values(new_voltage);
        mode->show_values(new_mode);
    };
    voltage->on_written([show](uint16_t written) { show(written, Dev::MODE_ANALOG_VALUE); });
    mode->on_written([show](uint8_t written) { show(0, written); });
}

static const RegisterTab<ControlTab<QuorbletAnalogOut, build>> registered{"analog_out"};

} // namespace analog_out
