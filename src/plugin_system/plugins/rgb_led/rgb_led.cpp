#include "bindings/quorblet_rgb_led.h"
#include "plugin_system/plugins/rgb_led/rgb_led_panel.h"

namespace rgb_led {

static const RegisterTab<PanelTab<RGBLEDPanel, QuorbletRGBLED, build_rgb_led>> registered{"rgb_led"};

} // namespace rgb_led
