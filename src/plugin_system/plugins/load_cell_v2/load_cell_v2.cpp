#include "bindings/quorblet_load_cell_v2.h"
#include "plugin_system/plugins/load_cell/load_cell_panel.h"

namespace load_cell_v2 {

static void build(MeasuringPanel &panel, const QuorbletLoadCellV2 &device) {
    using Dev = QuorbletLoadCellV2;
    auto *led = panel.add_settings(access(device, &Dev::get_info_led_config, &Dev::set_info_led_config));
    build_load_cell(panel, device, {.memory = "flash", .gain_can_be_set = true});
    led->add("Info LED:", choice({"Off", "On", "Heartbeat"}));
    led->on_written([led](int) { led->read(); });
}

static const RegisterTab<MeasuringTab<QuorbletLoadCellV2, build>> registered{"load_cell_v2"};

} // namespace load_cell_v2
