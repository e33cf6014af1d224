#include "bindings/quorblet_hall_effect_v2.h"
#include "plugin_system/measuring_panel.h"
#include "widgets/fixed_size_label.h"

namespace hall_effect_v2 {

static void build(MeasuringPanel &panel, const QuorbletHallEffectV2 &device) {
    panel.plot_value([device] { return device.get_magnetic_flux_density(); },
                     {"Magnetic Flux Density", "Magnetic Flux Density [µT]", 1, 1, plain_text(" µT")}, {}, 25);

    auto *counter = new FixedSizeLabel("0");
    const auto show_count = [counter](uint32_t count) { counter->setText(QString::number(count)); };
    panel.tab.poll([device] { return device.get_counter(false); }, show_count, 100);
    panel.add_control({"Counter: ", counter});
    panel.add_control(button("Reset Counter", [&tab = panel.tab, device, show_count] {
        tab.queue([device] { device.get_counter(true); }, [show_count] { show_count(0); });
    }));

    panel.next_control_row();
    panel.add_settings(
        {number("Low Threshold:", {-10000, 10000, -10000, " µT"}),
         number("High Threshold:", {-10000, 10000, -10000, " µT"}), number("Debounce:", {100, 1000000, 100, " µs"})},
        [device] {
            const auto c = device.get_counter_config();
            return Values{c.low_threshold, c.high_threshold, c.debounce};
        },
        [device](const Values &v) { device.set_counter_config(v[1], v[0], v[2]); });
}

static const RegisterTab<MeasuringTab<QuorbletHallEffectV2, build>> registered{"hall_effect_v2"};

} // namespace hall_effect_v2
