#include "bindings/quorblet_analog_in.h"
#include "plugin_system/parts/quantities.h"

namespace analog_in {

static void build(MeasuringPanel &panel, const QuorbletAnalogIn &device) {
    using Dev = QuorbletAnalogIn;
    panel.plot_value([device] { return device.get_voltage(); }, VOLTAGE);

    const bool has_averaging = panel.tab.firmware_version() >= Version{2, 0, 3};
    if (panel.tab.firmware_version() < Version{2, 0, 1})
        return;
    std::vector<std::pair<QString, int>> ranges = {{"Automatic", Dev::RANGE_AUTOMATIC},
                                                   {"0 - 6.05 V", Dev::RANGE_UP_TO_6V},
                                                   {"0 - 10.32 V", Dev::RANGE_UP_TO_10V},
                                                   {"0 - 36.30 V", Dev::RANGE_UP_TO_36V},
                                                   {"0 - 45.00 V", Dev::RANGE_UP_TO_45V}};
    if (has_averaging)
        ranges.insert(ranges.begin() + 1, {"0 - 3.30 V", Dev::RANGE_UP_TO_3V});
    panel
        .add_settings(access(device, &Dev::get_range, &Dev::set_range),
                      {.write_back = WriteBack::changed, .on_failure = OnFailure::count})
        ->add("Range:", choice_of_values(ranges));
    if (has_averaging)
        panel.add_settings(access(device, &Dev::get_averaging, &Dev::set_averaging))
            ->add("Average Length:", number(0, 255, 50));
    panel.center_controls();
}

static const RegisterTab<MeasuringTab<QuorbletAnalogIn, build>> registered{"analog_in"};

} // namespace analog_in
