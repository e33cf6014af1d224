#include "bindings/quorblet_oled_64x48.h"
#include "plugin_system/plugins/oled_128x64/paged_display.h"

namespace oled_64x48 {

static void build(ControlRows &rows, const QuorbletOLED64x48 &device) {
    oled::build_paged_display(rows, device,
                              {.width = 64, .height = 48, .scale = 7, .positions = 13, .map_position = 3});
}

static const RegisterTab<ControlTab<QuorbletOLED64x48, build>> registered{"oled_64x48"};

} // namespace oled_64x48
