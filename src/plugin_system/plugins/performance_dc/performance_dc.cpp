#include "bindings/quorblet_performance_dc.h"
#include "plugin_system/parts/gpio_triggers.h"
#include "plugin_system/plugins/dc/dc_drive_panel.h"

namespace performance_dc {

using Dev = QuorbletPerformanceDC;

static void add_leds(PluginBase &tab, const Dev &device) {
    const auto choices = [](const QStringList &texts) {
        PluginBase::Choices choices;
        for (const QString &text : QStringList{"Off", "On", "Show Heartbeat"} + texts)
            choices.emplace_back(text, int(choices.size()));
        return choices;
    };
    tab.add_choice(
        1, "Error LED:", choices({"Show Error"}), [device] { return device.get_error_led_config(); },
        [device](int config) { device.set_error_led_config(config); });
    tab.add_choice(
        2, "CW LED:", choices({"Show CW As Forward", "Show CW As Backward"}),
        [device] { return device.get_cw_led_config(); }, [device](int config) { device.set_cw_led_config(config); });
    tab.add_choice(
        2, "CCW LED:", choices({"Show CCW As Forward", "Show CCW As Backward"}),
        [device] { return device.get_ccw_led_config(); }, [device](int config) { device.set_ccw_led_config(config); });
    for (int channel = 0; channel < 2; ++channel)
        tab.add_choice(
            3, QString("GPIO%1 LED:").arg(channel), choices({"Show GPIO Active High", "Show GPIO Active Low"}),
            [=] { return device.get_gpio_led_config(channel); },
            [=](int config) { device.set_gpio_led_config(channel, config); });
}

static void build(DcDrivePanel &panel, const Dev &device) {
    auto *temperature = add_row(panel.above_dial, "Temperature:", new FixedSizeLabel("0°C"));
    add_drive_v2(panel, device, [temperature](const Dev::PowerStatistics &power) {
        temperature->setText(fixed(power.temperature / 10.0, 1) + "°C");
    });
    panel.below_sliders->addWidget(
        new GpioTriggers(panel.tab, device, {.state_period_ms = 200, .keeps_callbacks = true}));
    add_leds(panel.tab, device);
}

static const RegisterTab<PanelTab<DcDrivePanel, Dev, build>> registered{"performance_dc"};

} // namespace performance_dc
