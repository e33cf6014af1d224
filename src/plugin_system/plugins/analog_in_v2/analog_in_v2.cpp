#include "bindings/quorblet_analog_in_v2.h"
#include "plugin_system/parts/quantities.h"

namespace analog_in_v2 {

static void build(MeasuringPanel &panel, const QuorbletAnalogInV2 &device) {
    using Dev = QuorbletAnalogInV2;
    panel.plot_value([device] { return device.get_voltage(); }, VOLTAGE);
    panel.add_settings(access(device, &Dev::get_moving_average, &Dev::set_moving_average))
        ->add("Moving Average Length:", number(1, 50, 50));
    panel.center_controls();
}

static const RegisterTab<MeasuringTab<QuorbletAnalogInV2, build>> registered{"analog_in_v2"};

} // namespace analog_in_v2
