#include "bindings/quorblet_real_time_clock.h"
#include "plugin_system/plugins/real_time_clock/real_time_clock_panel.h"

namespace real_time_clock {

static void build(ControlRows &panel, const QuorbletRealTimeClock &device) {
    build_real_time_clock(panel, device, "Real-Time Clock Calibration");
    if (panel.tab.firmware_version() >= Version{2, 0, 1})
        return add_alarm(panel, device);
    auto *alarm = new AlarmGroup;
    alarm->setTitle("Alarm (FW Version >= 2.0.1 required)");
    alarm->setEnabled(false);
    panel.add_row(alarm);
}

static const RegisterTab<ControlTab<QuorbletRealTimeClock, build>> registered{"real_time_clock"};

} // namespace real_time_clock
