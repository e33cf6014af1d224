#include "bindings/quorblet_lcd_16x2.h"
#include "plugin_system/plugins/lcd_16x2/character_display.h"

namespace lcd_16x2 {

static void build(ControlRows &rows, const QuorbletLCD16x2 &device) {
    character_display::build_character_display(rows, device,
                                               {.lines = 2, .columns = 16, .buttons = 3, .present_buttons = 3});
}

static const RegisterTab<ControlTab<QuorbletLCD16x2, build>> registered{"lcd_16x2"};

} // namespace lcd_16x2
