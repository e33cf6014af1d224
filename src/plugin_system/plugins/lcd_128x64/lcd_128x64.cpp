#include "plugin_system/plugins/lcd_128x64/touch_scribble_widget.h"
#include "plugin_system/plugins/oled_128x64_v2/readable_display.h"

namespace lcd_128x64 {

static void build(ControlRows &rows, const QuorbletLCD128x64 &device) {
    auto *canvas = new TouchScribbleWidget;
    oled::build_readable_display(rows, device, canvas, 63, OnFailure::report);
    rows.tab.poll([device] { return device.get_touch_position(); },
                  [canvas](const auto &position) { canvas->touch_position(position); }, 25);
    rows.tab.poll([device] { return device.get_touch_gesture(); },
                  [canvas](const auto &gesture) { canvas->touch_gesture(gesture); }, 25);
}

static const RegisterTab<ControlTab<QuorbletLCD128x64, build>> registered{"lcd_128x64"};

} // namespace lcd_128x64
