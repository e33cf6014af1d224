#include "bindings/quorblet_industrial_dual_analog_in_v2.h"
#include "plugin_system/parts/channel_led.h"
#include "plugin_system/plugins/industrial_dual_analog_in/dual_analog_in_panel.h"

namespace industrial_dual_analog_in_v2 {

static void build(MeasuringPanel &panel, const QuorbletIndustrialDualAnalogInV2 &device) {
    build_dual_analog_in(panel, device, {.on_failure = OnFailure::count});
    add_channel_leds(panel, device, [] { return number(-35000, 35000, 0, " mV"); });
}

static const RegisterTab<MeasuringTab<QuorbletIndustrialDualAnalogInV2, build>> registered{
    "industrial_dual_analog_in_v2"};

} // namespace industrial_dual_analog_in_v2
