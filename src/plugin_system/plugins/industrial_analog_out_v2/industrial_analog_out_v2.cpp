#include "bindings/quorblet_industrial_analog_out_v2.h"
#include "plugin_system/parts/channel_led.h"
#include "plugin_system/plugins/industrial_analog_out/linked_output.h"

namespace industrial_analog_out_v2 {

using Dev = QuorbletIndustrialAnalogOutV2;

static void add_out_led(PluginBase &tab, const Dev &device, LinkedOutput *output) {
    const std::array<QSpinBox *, 2> limits = {number(0, 10000, 0, " mV"), number(0, 10000, 0, " mV")};
    const auto led = add_led<Dev::OutLEDStatusConfig>(
        tab, [output](const QString &label, QWidget *control, const QString &) { add_row(output, label, control); },
        {access(device, &Dev::get_out_led_config, &Dev::set_out_led_config),
         access(device, &Dev::get_out_led_status_config, &Dev::set_out_led_status_config)},
        limits[0], limits[1],
        {.state_text = "Show Out Status",
         .config = {.write_back = WriteBack::changed, .on_failure = OnFailure::ignore},
         .status = {.on_failure = OnFailure::ignore}});
    led.config->write_back_if([](uint8_t config) { return config != LED_SHOWS_STATE; });
    output->enabled()->enable_if(led.status->widgets(), [](bool enabled) { return enabled; });
    // Limits outside the output's range are shown as the nearest allowed ones. The next write sends these.
    led.status->follow([status = led.status, limits](Dev::OutLEDStatusConfig values) {
        const auto reported = std::pair(values.min, values.max);
        for (uint16_t *limit : {&values.min, &values.max})
            *limit = checked<uint16_t>(std::clamp<int>(*limit, limits[0]->minimum(), limits[0]->maximum()));
        if (reported != std::pair(values.min, values.max))
            status->amend(values);
    });
    led.config->on_written([status = led.status](uint8_t config) {
        if (config == LED_SHOWS_STATE)
            status->edit([](const Dev::OutLEDStatusConfig &) {}); // writes the values as shown
    });

    QObject::connect(output, &LinkedOutput::limits_changed, output, [=](int minimum, int maximum, const QString &unit) {
        led.status->set_limits([&] {
            for (QSpinBox *limit : limits) {
                limit->setRange(minimum, maximum);
                limit->setSuffix(unit);
            }
        });
        led.status->read();
    });
}

static void build(ControlRows &rows, const Dev &device) {
    auto *output = new LinkedOutput(
        rows.tab, make_linked_output_device(device, access(device, &Dev::get_enabled, &Dev::set_enabled)),
        {{"Output Voltage:", " mV"}, {"Output Current:", " µA"}}, OnFailure::ignore);
    add_out_led(rows.tab, device, output);
    rows.add_row(output);
}

static const RegisterTab<ControlTab<Dev, build>> registered{"industrial_analog_out_v2"};

} // namespace industrial_analog_out_v2
