#include "bindings/quorblet_dc_v2.h"
#include "plugin_system/plugins/dc/dc_drive_panel.h"

namespace dc_v2 {

static void build(DcDrivePanel &panel, const QuorbletDCV2 &device) {
    add_drive_v2(panel, device);
}

static const RegisterTab<PanelTab<DcDrivePanel, QuorbletDCV2, build>> registered{"dc_v2"};

} // namespace dc_v2
