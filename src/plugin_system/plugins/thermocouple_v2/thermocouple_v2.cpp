#include "bindings/quorblet_thermocouple_v2.h"
#include "plugin_system/plugins/thermocouple/thermocouple_panel.h"

namespace thermocouple_v2 {

static const RegisterTab<MeasuringTab<QuorbletThermocoupleV2, build_thermocouple>> registered{"thermocouple_v2"};

} // namespace thermocouple_v2
