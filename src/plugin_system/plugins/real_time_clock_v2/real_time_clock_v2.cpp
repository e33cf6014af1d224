#include "bindings/quorblet_real_time_clock_v2.h"
#include "plugin_system/plugins/real_time_clock/real_time_clock_panel.h"

namespace real_time_clock_v2 {

static void build(ControlRows &panel, const QuorbletRealTimeClockV2 &device) {
    real_time_clock::build_real_time_clock(panel, device, "Real-Time Clock 2.0 Calibration");
    real_time_clock::add_alarm(panel, device);
}

static const RegisterTab<ControlTab<QuorbletRealTimeClockV2, build>> registered{"real_time_clock_v2"};

} // namespace real_time_clock_v2
