#include "bindings/quorblet_thermocouple.h"
#include "plugin_system/plugins/thermocouple/thermocouple_panel.h"

namespace thermocouple {

static const RegisterTab<MeasuringTab<QuorbletThermocouple, build_thermocouple>> registered{"thermocouple"};

} // namespace thermocouple
