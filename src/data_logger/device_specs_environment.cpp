#include "bindings/quorblet_ambient_light.h"
#include "data_logger/device_rows.h"

// Light, air and weather.
std::vector<KindSpec> environment_specs() {
    return {
        kind<QuorbletAmbientLight>({
            value("Illuminance", &QuorbletAmbientLight::get_illuminance, "lx/10"),
            value("Analog Value", &QuorbletAmbientLight::get_analog_value),
        }),
    };
}
