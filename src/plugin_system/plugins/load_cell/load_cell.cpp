#include "bindings/quorblet_load_cell.h"
#include "plugin_system/plugins/load_cell/load_cell_panel.h"

namespace load_cell {

static void build(MeasuringPanel &panel, const QuorbletLoadCell &device) {
    auto *led = panel.add_settings(led_access(device));
    build_load_cell(panel, device, {.memory = "EEPROM", .gain_can_be_set = false});
    led->add({}, flag("Enable LED"));
}

static const RegisterTab<MeasuringTab<QuorbletLoadCell, build>> registered{"load_cell"};

} // namespace load_cell
