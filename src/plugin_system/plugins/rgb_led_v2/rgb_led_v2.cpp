#include "bindings/quorblet_rgb_led_v2.h"
#include "plugin_system/plugins/rgb_led/rgb_led_panel.h"

namespace rgb_led_v2 {

using rgb_led::build_rgb_led;
using rgb_led::RGBLEDPanel;

static const RegisterTab<PanelTab<RGBLEDPanel, QuorbletRGBLEDV2, build_rgb_led>> registered{"rgb_led_v2"};

} // namespace rgb_led_v2
