#include "bindings/quorblet_multi_touch_v2.h"
#include "plugin_system/plugins/multi_touch/multi_touch_panel.h"

namespace multi_touch_v2 {

using Dev = QuorbletMultiTouchV2;

static void build(ControlRows &panel, const Dev &device) {
    multi_touch::InputGrid *grid = multi_touch::build_multi_touch(
        panel, device, access(device, &Dev::get_electrode_config, &Dev::set_electrode_config));
    panel.tab.poll([device] { return device.get_touch_state(); },
                   [grid](const multi_touch::Inputs &touched) { grid->show_touched(touched); }, 100);
}

static const RegisterTab<ControlTab<Dev, build>> registered{"multi_touch_v2"};

} // namespace multi_touch_v2
