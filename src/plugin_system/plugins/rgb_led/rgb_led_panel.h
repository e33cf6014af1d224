#pragma once

#include <QFormLayout>

#include "plugin_system/parts/confirm_while_running.h"
#include "plugin_system/parts/control_rows.h"

namespace rgb_led {

struct Color {
    uint8_t r, g, b;
};

// Sets the colour of an LED: by its channels, by hue, saturation and lightness, or to one of eight presets.
class RGBLEDPanel : public QWidget {
public:
    explicit RGBLEDPanel(PluginBase &tab);

    PluginBase &tab;
    QFormLayout *const above_pickers;

    // While the tab runs, the device confirms every colour, so that errors are noticed.
    void connect_led(const Access<Color> &color, int setter_id, OnFailure on_failure);

private:
    QWidget *make_presets();
    void set_color(const QColor &color);
    QColor get_hsl() const; // the colour that the HSL controls show
    void show(const Color &color);

    SliderSpinRow *red_, *green_, *blue_, *hue_, *saturation_, *lightness_;
    QLabel *const swatch_;
    SettingsGroup<Color> *color_ = nullptr;
};

template <class Dev> void build_rgb_led(RGBLEDPanel &panel, const Dev &device) {
    panel.connect_led({[device] {
                           const auto [r, g, b] = device.get_rgb_value();
                           return Color{r, g, b};
                       },
                       [device](const Color &color) { device.set_rgb_value(color.r, color.g, color.b); }},
                      Dev::FUNCTION_SET_RGB_VALUE, OnFailure::report);
}

} // namespace rgb_led
