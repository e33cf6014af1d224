#include "bindings/quorblet_temperature_ir_v2.h"
#include "plugin_system/plugins/temperature_ir/temperature_ir_panel.h"

namespace temperature_ir_v2 {

static const RegisterTab<MeasuringTab<QuorbletTemperatureIRV2, build_temperature_ir>> registered{"temperature_ir_v2"};

} // namespace temperature_ir_v2
