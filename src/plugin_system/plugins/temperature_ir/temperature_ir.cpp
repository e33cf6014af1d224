#include "bindings/quorblet_temperature_ir.h"
#include "plugin_system/plugins/temperature_ir/temperature_ir_panel.h"

namespace temperature_ir {

static const RegisterTab<MeasuringTab<QuorbletTemperatureIR, build_temperature_ir>> registered{"temperature_ir"};

} // namespace temperature_ir
