#include "bindings/quorblet_oled_128x64.h"
#include "plugin_system/plugins/oled_128x64/paged_display.h"

namespace oled_128x64 {

static void build(ControlRows &rows, const QuorbletOLED128x64 &device) {
    oled::build_paged_display(rows, device,
                              {.width = 128, .height = 64, .scale = 5, .positions = 26, .map_position = 8});
}

static const RegisterTab<ControlTab<QuorbletOLED128x64, build>> registered{"oled_128x64"};

} // namespace oled_128x64
