#include "bindings/quorblet_hall_effect.h"
#include "plugin_system/parts/measuring_panel.h"
#include "widgets/fixed_size_label.h"

namespace hall_effect {

struct Reading {
    uint32_t count;
    bool value; // whether there is a magnetic field
};

static Reading read(const QuorbletHallEffect &device, bool reset) {
    const uint32_t count = device.get_edge_count(reset); // the count before the reset
    return {reset ? 0 : count, device.get_value()};
}

static void build(MeasuringPanel &panel, const QuorbletHallEffect &device) {
    auto *count = named(new FixedSizeLabel("Count"), "Count");
    auto *plot = panel.add_plot({"Value", "Value", 0}, {.extra_key_widgets = {count}, .update_interval = 0.05});
    plot->widget()->set_fixed_y_scale(0, 1, 1, 1);

    const auto show = [count, plot](const Reading &reading) {
        count->setText(QString("Count: %1").arg(reading.count));
        plot->set_value(0, reading.value);
    };
    panel.tab.poll([device] { return read(device, false); }, show, 50);

    using Config = QuorbletHallEffect::EdgeCountConfig;
    panel
        .add_settings(
            access(device, &QuorbletHallEffect::get_edge_count_config, &QuorbletHallEffect::set_edge_count_config))
        ->add("Edge Type:", &Config::edge_type, choice({"Rising", "Falling", "Both"}))
        ->add("Debounce Period [ms]:", &Config::debounce, number(0, 255, 100));
    panel.add_control(button(
        "Reset Count", [&tab = panel.tab, device, show] { tab.queue([device] { return read(device, true); }, show); }));
}

static const RegisterTab<MeasuringTab<QuorbletHallEffect, build>> registered{"hall_effect"};

} // namespace hall_effect
