#include "bindings/quorblet_air_quality.h"
#include "bindings/quorblet_ambient_light.h"
#include "bindings/quorblet_ambient_light_v2.h"
#include "bindings/quorblet_ambient_light_v3.h"
#include "bindings/quorblet_barometer.h"
#include "bindings/quorblet_barometer_v2.h"
#include "bindings/quorblet_co2.h"
#include "bindings/quorblet_co2_v2.h"
#include "bindings/quorblet_color.h"
#include "bindings/quorblet_color_v2.h"
#include "bindings/quorblet_dust_detector.h"
#include "bindings/quorblet_humidity.h"
#include "bindings/quorblet_humidity_v2.h"
#include "bindings/quorblet_moisture.h"
#include "bindings/quorblet_outdoor_weather.h"
#include "bindings/quorblet_particulate_matter.h"
#include "bindings/quorblet_sound_intensity.h"
#include "bindings/quorblet_sound_pressure_level.h"
#include "bindings/quorblet_uv_light.h"
#include "bindings/quorblet_uv_light_v2.h"
#include "data_logger/device_rows.h"

#include <cmath>

template <class D> static OptionSpec illuminance_range(int unlimited) {
    return choice("Illuminance Range",
                  {{"Unlimited", unlimited},
                   {"64000Lux", D::ILLUMINANCE_RANGE_64000LUX},
                   {"32000Lux", D::ILLUMINANCE_RANGE_32000LUX},
                   {"16000Lux", D::ILLUMINANCE_RANGE_16000LUX},
                   {"8000Lux", D::ILLUMINANCE_RANGE_8000LUX},
                   {"1300Lux", D::ILLUMINANCE_RANGE_1300LUX},
                   {"600Lux", D::ILLUMINANCE_RANGE_600LUX}},
                  "8000Lux");
}

template <class D> static KindSpec ambient_light(int unlimited_range, const char *integration_time) {
    return kind<D>({value("Illuminance", &D::get_illuminance, "lx/100")},
                   {setting(&D::set_configuration, &D::get_configuration, illuminance_range<D>(unlimited_range),
                            choice("Integration Time",
                                   {{"50ms", D::INTEGRATION_TIME_50MS},
                                    {"100ms", D::INTEGRATION_TIME_100MS},
                                    {"150ms", D::INTEGRATION_TIME_150MS},
                                    {"200ms", D::INTEGRATION_TIME_200MS},
                                    {"250ms", D::INTEGRATION_TIME_250MS},
                                    {"300ms", D::INTEGRATION_TIME_300MS},
                                    {"350ms", D::INTEGRATION_TIME_350MS},
                                    {"400ms", D::INTEGRATION_TIME_400MS}},
                                   integration_time))});
}

template <class D> static Settings<D> reference_air_pressure() {
    return setting(&D::set_reference_air_pressure, &D::get_reference_air_pressure,
                   integer("Reference Air Pressure", 10'000, 1'200'000, 1'013'250, " hPa/1000"));
}

static KindSpec barometer() {
    using D = QuorbletBarometer;
    return kind<D>(
        {
            value("Air Pressure", &D::get_air_pressure, "hPa/1000"),
            value("Altitude", &D::get_altitude, "cm"),
            chip_temperature("°C/100"),
        },
        {
            reference_air_pressure<D>(),
            setting(&D::set_averaging, &D::get_averaging, integer("Moving Average Length (Air Pressure)", 0, 25, 25),
                    integer("Average Length (Air Pressure)", 0, 10, 10),
                    integer("Average Length (Temperature)", 0, 255, 10)),
        });
}

static KindSpec barometer_v2() {
    using D = QuorbletBarometerV2;
    return kind<D>(
        {
            value("Air Pressure", &D::get_air_pressure, "hPa/1000"),
            value("Altitude", &D::get_altitude, "mm"),
            value("Temperature", &D::get_temperature, "°C/100"),
            chip_temperature(),
        },
        {
            reference_air_pressure<D>(),
            setting(&D::set_moving_average_configuration, &D::get_moving_average_configuration,
                    integer("Moving Average Length (Air Pressure)", 1, 1000, 100),
                    integer("Moving Average Length (Temperature)", 1, 1000, 100)),
            setting(&D::set_sensor_configuration, &D::get_sensor_configuration,
                    choice("Data Rate",
                           {{"Off", D::DATA_RATE_OFF},
                            {"1 Hz", D::DATA_RATE_1HZ},
                            {"10 Hz", D::DATA_RATE_10HZ},
                            {"25 Hz", D::DATA_RATE_25HZ},
                            {"50 Hz", D::DATA_RATE_50HZ},
                            {"75 Hz", D::DATA_RATE_75HZ}},
                           "50 Hz"),
                    choice("Air Pressure Low Pass Filter",
                           {{"Off", D::LOW_PASS_FILTER_OFF},
                            {"1/9th", D::LOW_PASS_FILTER_1_9TH},
                            {"1/20th", D::LOW_PASS_FILTER_1_20TH}},
                           "1/9th")),
        });
}

static auto get_configuration(const QuorbletColor &device) {
    return device.get_config();
}

static auto get_configuration(const QuorbletColorV2 &device) {
    return device.get_configuration();
}

// The device returns a raw value that is proportional to gain and integration time. Converts it to lx/10.
template <class D> static int64_t get_color_illuminance(const D &device) {
    static const std::map<int, double> gains = {{D::GAIN_1X, 1}, {D::GAIN_4X, 4}, {D::GAIN_16X, 16}, {D::GAIN_60X, 60}};
    static const std::map<int, double> times = {{D::INTEGRATION_TIME_2MS, 2.4},
                                                {D::INTEGRATION_TIME_24MS, 24},
                                                {D::INTEGRATION_TIME_101MS, 101},
                                                {D::INTEGRATION_TIME_154MS, 154},
                                                {D::INTEGRATION_TIME_700MS, 700}};
    auto configuration = get_configuration(device);
    double gain = gains.at(configuration.gain), time = times.at(configuration.integration_time);
    return std::llround(device.get_illuminance() * 7000.0 / gain / time);
}

template <class D>
static KindSpec color(void (D::*configure)(Checked<uint8_t>, Checked<uint8_t>) const, const Settings<D> &more = {}) {
    return kind<D>(
        {
            value("Color", &D::get_color, {"Red", "Green", "Blue", "Clear"}),
            value("Color Temperature", &D::get_color_temperature, "K"),
            value("Illuminance", &get_color_illuminance<D>, "lx/10"),
        },
        {
            setting(
                configure, [](const D &device) { return get_configuration(device); },
                choice("Gain", {{"1x", D::GAIN_1X}, {"4x", D::GAIN_4X}, {"16x", D::GAIN_16X}, {"60x", D::GAIN_60X}},
                       "60x"),
                choice("Integration Time",
                       {{"2.4ms", D::INTEGRATION_TIME_2MS},
                        {"24ms", D::INTEGRATION_TIME_24MS},
                        {"101ms", D::INTEGRATION_TIME_101MS},
                        {"154ms", D::INTEGRATION_TIME_154MS},
                        {"700ms", D::INTEGRATION_TIME_700MS}},
                       "154ms")),
            more,
        });
}

static std::string get_wind_direction_name(size_t direction) {
    static const std::array names = {"N", "NNE", "NE", "ENE", "E", "ESE", "SE", "SSE",
                                     "S", "SSW", "SW", "WSW", "W", "WNW", "NW", "NNW"};
    return direction < names.size() ? names[direction] : "Wind Direction Error";
}

static Reading read_stations(const QuorbletOutdoorWeather &device) {
    Reading reading;
    for (uint8_t station : device.get_station_identifiers()) {
        auto data = device.get_station_data(station);
        std::vector<std::string> texts = raw_texts(data);
        texts[5] = get_wind_direction_name(data.wind_direction);
        reading.push_back({std::to_string(station), texts});
    }
    if (reading.empty())
        throw std::runtime_error("No stations found");
    return reading;
}

static Reading read_sensors(const QuorbletOutdoorWeather &device) {
    Reading reading;
    for (uint8_t sensor : device.get_sensor_identifiers())
        reading.push_back({std::to_string(sensor), raw_texts(device.get_sensor_data(sensor))});
    if (reading.empty())
        throw std::runtime_error("No sensors found");
    return reading;
}

static KindSpec outdoor_weather() {
    return kind<QuorbletOutdoorWeather>({
        value("Station Data", read_stations,
              {{"Temperature", "°C/10"},
               {"Humidity", "%RH"},
               {"Wind Speed", "m/10s"},
               {"Gust Speed", "m/10s"},
               {"Rain", "mm/10"},
               {"Wind Direction"},
               {"Battery Low"},
               {"Last Change", "s"}}),
        value("Sensor Data", read_sensors, {{"Temperature", "°C/10"}, {"Humidity", "%RH"}, {"Last Change", "s"}}),
        chip_temperature(),
    });
}

static KindSpec sound_pressure_level() {
    using D = QuorbletSoundPressureLevel;
    return kind<D>({value("Decibel", &D::get_decibel, "dB/10"), chip_temperature()},
                   {setting(&D::set_configuration, &D::get_configuration,
                            choice("FFT Range",
                                   {{"128", D::FFT_SIZE_128},
                                    {"256", D::FFT_SIZE_256},
                                    {"512", D::FFT_SIZE_512},
                                    {"1024", D::FFT_SIZE_1024}},
                                   "1024"),
                            choice("Weighting",
                                   {{"A", D::WEIGHTING_A},
                                    {"B", D::WEIGHTING_B},
                                    {"C", D::WEIGHTING_C},
                                    {"D", D::WEIGHTING_D},
                                    {"Z", D::WEIGHTING_Z},
                                    {"ITU R 468", D::WEIGHTING_ITU_R_468}},
                                   "A"))});
}

static KindSpec uv_light_v2() {
    using D = QuorbletUVLightV2;
    return kind<D>(
        {
            value("UVA", &D::get_uva, "1/10 mW/m²"),
            value("UVB", &D::get_uvb, "1/10 mW/m²"),
            value("UVI", &D::get_uvi, "1/10"),
            chip_temperature(),
        },
        {setting(&D::set_configuration, &D::get_configuration,
                 choice("Integration Time",
                        {{"50ms", D::INTEGRATION_TIME_50MS},
                         {"100ms", D::INTEGRATION_TIME_100MS},
                         {"200ms", D::INTEGRATION_TIME_200MS},
                         {"400ms", D::INTEGRATION_TIME_400MS},
                         {"800ms", D::INTEGRATION_TIME_800MS}},
                        "400ms"))});
}

// Light, air, sound and weather.
std::vector<KindSpec> environment_specs() {
    return {
        kind<QuorbletAirQuality>(
            {
                value("IAQ Index", &QuorbletAirQuality::get_iaq_index, {"Value", "Accuracy"}),
                value("Temperature", &QuorbletAirQuality::get_temperature, "°C/100"),
                value("Humidity", &QuorbletAirQuality::get_humidity, "%RH/100"),
                value("Air Pressure", &QuorbletAirQuality::get_air_pressure, "hPa/100"),
                chip_temperature(),
            },
            {setting(&QuorbletAirQuality::set_temperature_offset, &QuorbletAirQuality::get_temperature_offset,
                     integer("Temperature Offset", INT32_MIN, INT32_MAX, 0, "°C/100"))}),
        kind<QuorbletAmbientLight>({
            value("Illuminance", &QuorbletAmbientLight::get_illuminance, "lx/10"),
            value("Analog Value", &QuorbletAmbientLight::get_analog_value),
        }),
        ambient_light<QuorbletAmbientLightV2>(6, "200ms"), // there is no constant for "Unlimited"
        ambient_light<QuorbletAmbientLightV3>(QuorbletAmbientLightV3::ILLUMINANCE_RANGE_UNLIMITED, "150ms"),
        barometer(),
        barometer_v2(),
        kind<QuorbletCO2>({value("CO2 Concentration", &QuorbletCO2::get_co2_concentration, "ppm")}),
        kind<QuorbletCO2V2>({
            value("CO2 Concentration", &QuorbletCO2V2::get_co2_concentration, "ppm"),
            value("Temperature", &QuorbletCO2V2::get_temperature, "°C/100"),
            value("Humidity", &QuorbletCO2V2::get_humidity, "%RH/100"),
            value("All Values", &QuorbletCO2V2::get_all_values,
                  {{"CO2 Concentration", "ppm"}, {"Temperature", "°C/100"}, {"Humidity", "%RH/100"}}),
        }),
        color(&QuorbletColor::set_config),
        color(&QuorbletColorV2::set_configuration,
              setting(&QuorbletColorV2::set_light, is_on_or_unwanted(&QuorbletColorV2::get_light),
                      boolean("Enable Light", false))),
        kind<QuorbletDustDetector>(
            {value("Dust Density", &QuorbletDustDetector::get_dust_density, "µg/m³")},
            {setting(&QuorbletDustDetector::set_moving_average, &QuorbletDustDetector::get_moving_average,
                     integer("Moving Average Length", 0, 100, 100))}),
        kind<QuorbletHumidity>({
            value("Humidity", &QuorbletHumidity::get_humidity, "%RH/10"),
            value("Analog Value", &QuorbletHumidity::get_analog_value),
        }),
        kind<QuorbletHumidityV2>({
            value("Humidity", &QuorbletHumidityV2::get_humidity, "%RH/100"),
            value("Temperature", &QuorbletHumidityV2::get_temperature, "°C/100"),
            chip_temperature(),
        }),
        kind<QuorbletMoisture>({value("Moisture Value", &QuorbletMoisture::get_moisture_value)},
                               {setting(&QuorbletMoisture::set_moving_average, &QuorbletMoisture::get_moving_average,
                                        integer("Moving Average Length", 0, 100, 100))}),
        outdoor_weather(),
        kind<QuorbletParticulateMatter>({
            value("Get PM Concentration", &QuorbletParticulateMatter::get_pm_concentration, {"PM10", "PM25", "PM100"},
                  "µg/m³"),
            value("Get PM Count", &QuorbletParticulateMatter::get_pm_count,
                  {"Greater03um", "Greater05um", "Greater10um", "Greater25um", "Greater50um", "Greater100um"}),
            chip_temperature(),
        }),
        kind<QuorbletSoundIntensity>({value("Intensity", &QuorbletSoundIntensity::get_intensity)}),
        sound_pressure_level(),
        kind<QuorbletUVLight>({value("UV Light", &QuorbletUVLight::get_uv_light, "µW/cm²")}),
        uv_light_v2(),
    };
}
