#include "bindings/quorblet_lcd_20x4.h"
#include "plugin_system/plugins/lcd_16x2/character_display.h"

namespace lcd_20x4 {

// Each hardware version has its own firmware.
static PluginBase::Naming get_naming(const Version &hardware) {
    return {.base_name = QuorbletLCD20x4::DEVICE_DISPLAY_NAME,
            .url_part = QString("lcd_20x4_v%1%2").arg(hardware.major).arg(hardware.minor),
            .with_hardware_version = true};
}

class LCD20x4 final : public DeviceTab<QuorbletLCD20x4> {
public:
    LCD20x4(IPConnection &ipcon, const std::shared_ptr<DeviceInfo> &info)
        : DeviceTab(ipcon, info, get_naming(info->hardware_version)) {
        const bool has_fourth_button = info->hardware_version > Version{1, 1, 0};
        character_display::build_character_display(
            *new ControlRows(*this), device,
            {.lines = 4,
             .columns = 20,
             .buttons = 4,
             .present_buttons = has_fourth_button ? 4 : 3,
             .unread = {"Querying backlight status...", "Querying cursor status...", "Querying blink status..."}});
    }
};

static const RegisterTab<LCD20x4> registered{"lcd_20x4"};

} // namespace lcd_20x4
