#include "bindings/quorblet_barometer.h"
#include "plugin_system/plugins/barometer/barometer_panel.h"
#include "widgets/fixed_size_label.h"

namespace barometer {

static void build(MeasuringPanel &panel, const QuorbletBarometer &device) {
    using Dev = QuorbletBarometer;
    using Averaging = Dev::Averaging;
    SettingsGroup<Averaging> *averaging = nullptr;
    if (panel.tab.firmware_version() >= Version{2, 0, 2})
        averaging = panel.add_settings(access(device, &Dev::get_averaging, &Dev::set_averaging));

    auto *temperature = named(new FixedSizeLabel, "Chip Temperature");
    build_barometer(panel, device, {100, 2, 100, {10, 1200, 3, 1, {}}, {{}, temperature}});
    panel.tab.poll([device] { return device.get_chip_temperature(); },
                   [temperature](int value) { temperature->setText("Chip Temperature: " + temperature_text(value)); },
                   100);
    if (!averaging)
        return;
    panel.next_control_row();
    averaging->add("Air Pressure Moving Average Length:", &Averaging::moving_average_pressure, number(0, 25, 25))
        ->add("Air Pressure Average Length:", &Averaging::average_pressure, number(0, 10, 10));
    panel.next_control_row();
    averaging->add("Temperate Average Length:", &Averaging::average_temperature, number(0, 255, 10));
    panel.center_controls();
}

static const RegisterTab<MeasuringTab<QuorbletBarometer, build>> registered{"barometer"};

} // namespace barometer
