#include "bindings/quorblet_io4_v2.h"
#include "plugin_system/plugins/io16_v2/pin_channels.h"

namespace io4_v2 {

static void build(ControlRows &panel, const QuorbletIO4V2 &device) {
    PinDevice pins = pin_channels(device, {"0", "1", "2", "3"});
    pins.write_ends_monoflop = [&tab = panel.tab] { return tab.firmware_version() >= Version{2, 0, 3}; };
    pins.switch_output = [device](int channel, bool high) { device.set_selected_value(channel, high); };
    new PinPanel(panel, pins);
}

static const RegisterTab<ControlTab<QuorbletIO4V2, build>> registered{"io4_v2"};

} // namespace io4_v2
