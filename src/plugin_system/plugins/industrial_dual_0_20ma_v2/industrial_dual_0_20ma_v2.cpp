#include "bindings/quorblet_industrial_dual_0_20ma_v2.h"
#include "plugin_system/parts/channel_led.h"
#include "plugin_system/plugins/industrial_dual_0_20ma/current_loops_panel.h"

namespace industrial_dual_0_20ma_v2 {

static void build(MeasuringPanel &panel, const QuorbletIndustrialDual020mAV2 &device) {
    using Dev = QuorbletIndustrialDual020mAV2;
    build_current_loops(panel, device, "Channel");
    panel
        .add_settings(access(device, &Dev::get_gain, &Dev::set_gain),
                      {.write_back = WriteBack::changed, .on_failure = OnFailure::count})
        ->add("Gain:", choice({"x1", "x2", "x4", "x8"}));

    const auto make_limit = [] { return new DecimalSpinBox({0, 22.5, 3, 0.5, " mA"}, 1'000'000); };
    add_channel_leds(panel, device, make_limit,
                     {.config = {.write_back = WriteBack::always}, .status = {.write_back = WriteBack::always}});
}

static const RegisterTab<MeasuringTab<QuorbletIndustrialDual020mAV2, build>> registered{"industrial_dual_0_20ma_v2"};

} // namespace industrial_dual_0_20ma_v2
