#include "bindings/quorblet_hall_effect_v2.h"
#include "plugin_system/parts/measuring_panel.h"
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
    using Config = QuorbletHallEffectV2::CounterConfig;
    panel
        .add_settings(
            access(device, &QuorbletHallEffectV2::get_counter_config, &QuorbletHallEffectV2::set_counter_config))
        ->add("Low Threshold:", &Config::low_threshold, number(-10000, 10000, -10000, " µT"))
        ->add("High Threshold:", &Config::high_threshold, number(-10000, 10000, -10000, " µT"))
        ->add("Debounce:", &Config::debounce, number(100, 1000000, 100, " µs"));
}

static const RegisterTab<MeasuringTab<QuorbletHallEffectV2, build>> registered{"hall_effect_v2"};

} // namespace hall_effect_v2
