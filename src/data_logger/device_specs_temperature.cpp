#include "bindings/quorblet_industrial_ptc.h"
#include "bindings/quorblet_ptc.h"
#include "bindings/quorblet_ptc_v2.h"
#include "bindings/quorblet_temperature.h"
#include "bindings/quorblet_temperature_ir.h"
#include "bindings/quorblet_temperature_ir_v2.h"
#include "bindings/quorblet_temperature_v2.h"
#include "bindings/quorblet_thermal_imaging.h"
#include "bindings/quorblet_thermocouple.h"
#include "bindings/quorblet_thermocouple_v2.h"
#include "data_logger/device_rows.h"

// Throws if there is no sensor, because the device would return arbitrary values of its open inputs.
template <class D> static auto with_sensor(int32_t (D::*getter)() const) {
    return [getter](const D &device) {
        if (!device.is_sensor_connected())
            throw std::runtime_error("No sensor");
        return (device.*getter)();
    };
}

template <class D> static KindSpec ptc() {
    return kind<D>(
        {
            value("Temperature", with_sensor(&D::get_temperature), "°C/100"),
            value("Resistance", with_sensor(&D::get_resistance)),
            chip_temperature(),
        },
        {setting(&D::set_wire_mode, &D::get_wire_mode,
                 choice("Wire Mode",
                        {{"2-Wire", D::WIRE_MODE_2}, {"3-Wire", D::WIRE_MODE_3}, {"4-Wire", D::WIRE_MODE_4}},
                        "2-Wire"))});
}

template <class D> static KindSpec thermocouple() {
    return kind<D>(
        {
            value("Temperature", &D::get_temperature, "°C/100"),
            value("Error State", &D::get_error_state, {"Over/Under Voltage", "Open Circuit"}),
            chip_temperature(),
        },
        {setting(&D::set_configuration, &D::get_configuration,
                 choice("Averaging",
                        {{"1", D::AVERAGING_1},
                         {"2", D::AVERAGING_2},
                         {"4", D::AVERAGING_4},
                         {"8", D::AVERAGING_8},
                         {"16", D::AVERAGING_16}},
                        "16"),
                 choice("Thermocouple Type",
                        {{"B", D::TYPE_B},
                         {"E", D::TYPE_E},
                         {"J", D::TYPE_J},
                         {"K", D::TYPE_K},
                         {"N", D::TYPE_N},
                         {"R", D::TYPE_R},
                         {"S", D::TYPE_S},
                         {"T", D::TYPE_T},
                         {"G8", D::TYPE_G8},
                         {"G32", D::TYPE_G32}},
                        "K"),
                 choice("Filter", {{"50Hz", D::FILTER_OPTION_50HZ}, {"60Hz", D::FILTER_OPTION_60HZ}}, "50Hz"))});
}

template <class D> static KindSpec temperature_ir() {
    return kind<D>(
        {
            value("Ambient Temperature", &D::get_ambient_temperature, "°C/10"),
            value("Object Temperature", &D::get_object_temperature, "°C/10"),
            chip_temperature("°C/10"),
        },
        {setting(&D::set_emissivity, &D::get_emissivity, integer("Emissivity", 6553, 65'535, 65'535))});
}

std::vector<KindSpec> temperature_specs() {
    return {
        ptc<QuorbletIndustrialPTC>(),
        ptc<QuorbletPTC>(),
        ptc<QuorbletPTCV2>(),
        kind<QuorbletTemperature>({value("Temperature", &QuorbletTemperature::get_temperature, "°C/100")},
                                  {setting(&QuorbletTemperature::set_i2c_mode, &QuorbletTemperature::get_i2c_mode,
                                           choice("I2C Mode",
                                                  {{"400kHz", QuorbletTemperature::I2C_MODE_FAST},
                                                   {"100kHz", QuorbletTemperature::I2C_MODE_SLOW}},
                                                  "400kHz"))}),
        kind<QuorbletTemperatureV2>({
            value("Temperature", &QuorbletTemperatureV2::get_temperature, "°C/100"),
            chip_temperature(),
        }),
        temperature_ir<QuorbletTemperatureIR>(),
        temperature_ir<QuorbletTemperatureIRV2>(),
        kind<QuorbletThermalImaging>({chip_temperature()}),
        thermocouple<QuorbletThermocouple>(),
        thermocouple<QuorbletThermocoupleV2>(),
    };
}
