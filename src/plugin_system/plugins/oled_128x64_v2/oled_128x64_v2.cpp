#include "bindings/quorblet_oled_128x64_v2.h"
#include "plugin_system/plugins/oled_128x64_v2/readable_display.h"

namespace oled_128x64_v2 {

static void build(ControlRows &rows, const QuorbletOLED128x64V2 &device) {
    oled::build_readable_display(rows, device, new ScribbleWidget(128, 64, 5, Qt::white, Qt::black, {}, false), 255,
                                 OnFailure::count);
}

static const RegisterTab<ControlTab<QuorbletOLED128x64V2, build>> registered{"oled_128x64_v2"};

} // namespace oled_128x64_v2
