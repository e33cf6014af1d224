#pragma once

#include "plugin_system/parts/operator_input.h"
#include "widgets/knob_widget.h"

namespace rotary_encoder {

// Returns the dial, on which the caller has to show the initial state of the encoder's button.
template <class Dev> KnobWidget *build_rotary_encoder(MeasuringPanel &panel, const Dev &device) {
    constexpr qint64 STEPS_PER_TURN = 24;
    auto *dial = new KnobWidget;
    dial->set_total_angle(360);
    dial->set_range(0, STEPS_PER_TURN);
    dial->set_scale(2, 2);
    dial->set_scale_text_visible(false);
    dial->set_scale_arc_visible(false);
    dial->set_knob_radius(25);
    dial->set_value(0);

    ValuePlot *plot = panel.add_plot({"Count", "Count", 1}, HAND_PLOT);
    const auto show_count = [dial, plot](qint64 count) {
        plot->set_value(0, count);
        dial->set_value(double(floor_mod(count + STEPS_PER_TURN / 2, STEPS_PER_TURN))); // 0 is in the middle
    };
    PluginBase &tab = panel.tab;
    tab.poll([device] { return device.get_count(false); }, show_count, HAND_PERIOD_MS);
    add_picture(panel, dial, button("Reset Count", [&tab, device, show_count] {
                    tab.queue([device] { device.get_count(true); }, [show_count] { show_count(0); });
                }));
    follow_button<Dev>(tab, dial);
    return dial;
}

} // namespace rotary_encoder
